/*
 * Gives tests a document in a viewport, which they fill with solids and annotations, look at
 * without perspective and read back as pixels or property values. Photograph stores the picture
 * that ColorAt reads, so a test has to take a new one after a change. SaveAndOpen and FindTwin
 * show what storage keeps: the one yields a second document, the other finds an object's
 * counterpart in it.
 */
#pragma once

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/interaction/SelectingFixture.h"
#include "tests/engine/storage/DocumentFixture.h"

/// A document that can be saved, seen from above before a plain background.
class StageFixture : public SelectingFixture {
protected:
    using Real = CLitPropNumerical<float>;
    using Flag = CLitProp<bool>;

    void SetUp() override {
        m_core = MakeDocument();
        SelectingFixture::SetUp();
        // One color without any red lies behind everything, so red parts and axes can be told from
        // it by the red channel alone.
        GetRenderer().m_background.m_bGradient = false;
        GetRenderer().m_background.m_color = CLitColor(0, 0, 160);
        Show();
    }

    CLitRenderer& GetRenderer() { return m_viewport->GetRenderer(); }

    // Half the difference of the corners is the scale, their mean the shift. {0.5, -0.8, -1} to
    // {1.9, 0.8, 1} gives {0.7, 0.8, 1} about {1.2, 0, 0}, which fits a cube from -1 to 1.
    LitRef<CLitActorMesh> AddBlock(const sglVec3f& low, const sglVec3f& high,
                                   const CLitColor& color = {255, 0, 0}) {
        const auto block = test::AddSolid(*m_core, test::MakeCubeCorners(),
                                          test::MakeScaled((high - low) / 2, (high + low) / 2));
        block->UpdateRenderStates(CLitMaterial(color));
        return block;
    }
    template <class Actor, class Drawable>
    LitRef<Actor> AddActor() {
        const auto actor = LitMake<Actor>(m_core.get());
        actor->SetGeode(MakeAnnotationGeode(sglMake<Drawable>().get()).get());
        test::AddToScene(*actor, nullptr);
        return actor;
    }

    /// Without perspective, `height` units high.
    void LookFrom(const sglVec3f& eye, float height) {
        CLitCamera& camera = *m_viewport->GetCamera();
        // The cross product with z is null for an eye on the z axis, so x stands in there. From
        // {0, 0, 10}, up then points along y.
        const sglVec3f right = eye.x || eye.y ? sglVec3f{0, 0, 1}.cross(eye) : sglVec3f{1, 0, 0};
        camera.SetFrame({eye, right, eye.cross(right)});
        camera.SetOrthoSizeAndApply(height, 1, 2 * eye.length());
        camera.SetTargetPosition({});
    }
    // Returns m_picture itself, which the next call overwrites. Copy it to compare two pictures.
    const QImage& Photograph() {
        m_picture = m_viewport->ReadPicture()->ToImage();
        m_viewport->RedrawNow();
        return m_picture;
    }
    /// Draws over the window's picture, in the world's coordinates. Look at it before any events
    /// run: a repaint wipes it out.
    void ShowInWorld(const std::function<void()>& draw) {
        m_viewport->ShowWith([&] {
            const LitCurrentDC dc(GetRenderer().GetDC());
            // A failure leaves just this lambda, before anything is there to pop.
            ASSERT_TRUE(GetRenderer().SetupCameraProjection());
            // glClear spares the depth buffer while its mask is off, so the mask comes first.
            // Without the clearing, the scene's depths could hide what is drawn.
            glDepthMask(GL_TRUE);
            glClear(GL_DEPTH_BUFFER_BIT);
            draw();
            CLitRenderer::PopProjectionAndModelView();
        });
    }
    /// In the last picture.
    QPoint PixelOf(const sglVec3f& point) {
        // Uses the renderer's present matrices and cuts off fractions, so the camera must stand as
        // it did for the picture.
        const sglVec3f seen = GetRenderer().GetFrameMatrices().GetProjected(point, true);
        return {int(seen.x), int(seen.y)};
    }
    QColor ColorAt(const sglVec3f& point) { return m_picture.pixelColor(PixelOf(point)); }

    template <class Property>
    static typename Property::ValueType ValueOf(const CLitModifiable& object, QStringView key) {
        // The property has to exist; one of another type throws std::bad_cast.
        return dynamic_cast<Property&>(*object.GetPropertyById(IdOf(key))).GetValue();
    }
    LitRef<CLitVornic> SaveAndOpen() {
        const QString path = m_folder.filePath("stage.vrk");
        EXPECT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        return OpenDocument(path);
    }
    template <class Actor>
    static Actor* FindTwin(const CLitVornic& core, const Actor& actor) {
        // Null if the object found there is of another type, so callers check the result before
        // they use it.
        return dynamic_cast<Actor*>(core.GetObjGlobalServer()->FindModifiable(actor.GetIdent()));
    }

    QImage m_picture;
    QTemporaryDir m_folder;
};

inline testing::AssertionResult IsNearPoint(const sglVec3f& expected, const sglVec3f& actual,
                                            float tolerance = 1e-4f) {
    if ((expected - actual).length() <= tolerance) return testing::AssertionSuccess();
    return testing::AssertionFailure() << actual << " isn't near " << expected;
}
