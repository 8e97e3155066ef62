#include "Fennix/property/LitModifier.h"

#include "engine/geometry/math/LitPropFrameTex.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "tests/engine/scene/ActorFixture.h"

namespace {

class LitActorTextureFrame : public ActorFixture {
protected:
    void Set(CLitActor& actor, const CLitFrame& frame, std::int32_t mode) {
        const auto property = LitMake<CLitProp<CLitFrameTex>>(u"Texture.Frame.Gen");
        property->SetValue({frame, mode});
        actor.SetTextureFrameGen(property.get());
    }
    /// Where the corner (1, 0, 0) of the triangle lies in the texture; -1 without coordinates.
    static float GetU(sglDrawable& triangle) {
        const auto& coords = triangle.getStateSet(0)->getTexCoords();
        return coords.empty() ? -1 : coords[0].getTexCoord(1).x;
    }
};

} // namespace

TEST_F(LitActorTextureFrame, projects_the_texture_from_its_axes) {
    const auto triangle = MakeTriangle();
    const auto actor = LitMake<PlainPart>(m_core.get());
    actor->SetGeode(MakeGeode({triangle}).get());

    Set(*actor, CLitFrame(), LIT_PROJECTION_IMPORTED);
    EXPECT_EQ(GetU(*triangle), -1);
    EXPECT_EQ(actor->GetTextureFrame().GetProjectionMode(), LIT_PROJECTION_IMPORTED);
    Set(*actor, CLitFrame(), LIT_PROJECTION_PLANAR);
    EXPECT_EQ(GetU(*triangle), 1);
    // Seen from the other side.
    Set(*actor, CLitFrame({0, 0, 0}, {-1, 0, 0}, {0, 1, 0}), LIT_PROJECTION_PLANAR);
    EXPECT_EQ(GetU(*triangle), 0);

    // The origin follows from the bound, so a frame that only lies elsewhere isn't taken.
    const CLitFrameTex before = actor->GetTextureFrame();
    triangle->setTexCoords({});
    Set(*actor, CLitFrame({7, 7, 7}, {-1, 0, 0}, {0, 1, 0}), LIT_PROJECTION_PLANAR);
    EXPECT_EQ(GetU(*triangle), -1);
    EXPECT_TRUE(actor->GetTextureFrame() == before);
}
