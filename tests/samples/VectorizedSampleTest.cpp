/*
 * Builds a sample model, adds its geometry to the visibility sets and compares the computed hidden
 * lines with rays, first in a parallel view, then in a perspective one. The fixture's own SetUp
 * runs first, since the later steps use the core, scene and manager it provides.
 */
#include "engine/factories/LitAObjGlobalServer.h"
#include "samples/sample/GearMotor.h"
#include "tests/engine/vectorize/hiddenlines/HiddenLinesFixture.h"

namespace {

class VectorizedSampleTest : public HiddenLinesFixture {
protected:
    void SetUp() override {
        HiddenLinesFixture::SetUp();
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        BuildGearMotor(*m_core);
        GetScene().GetSceneRoot();
        GetManager().AddActorsToVisibilitySets(
            GetScene().GetActors(LitActorCategory::LIT_GEOMETRY));
    }

    void LookAtMotor(bool perspective) {
        const CLitBBox box = GetManager().ComputeSceneBox();
        const sglVec3f back = sglVec3f{1.13f, -2, 0.91f}.normalized();
        CLitFrame frame;
        // The eye stands two box diagonals from the centre. The X axis is up cross back, (2, 1.13,
        // 0) before scaling, so it is horizontal.
        frame.SetFromXAndZAxes(box.GetCenter() + back * 2 * box.GetDiagonal(),
                               sglVec3f{0, 0, 1}.cross(back), back);
        CLitCamera& camera = *m_viewport->GetCamera();
        camera.SetPerspectiveMode(false);
        camera.SetFrame(frame);
        camera.SetTargetPosition(box.GetCenter());
        camera.SetOrthoSize(0.8 * box.GetDiagonal());
        camera.SetPerspectiveMode(perspective);
    }
};

TEST_F(VectorizedSampleTest, HiddenLinesAgreeWithRays) {
    for (const bool perspective : {false, true}) {
        LookAtMotor(perspective);
        ExpectAgreementWithRays(6);
    }
}

} // namespace
