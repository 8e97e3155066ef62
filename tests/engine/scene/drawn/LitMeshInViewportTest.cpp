/*
 * Watches a mesh in a live viewport: how render modes, colours, fades, outlines and pictures
 * change what is drawn, and what mouse drags do to it. SetUp() hangs one red triangle in a group
 * below the root, lets the scene take it in and shows the window. Tests then change properties
 * with Set() and switch render modes on the viewport's renderer. Colours are judged by the drawn
 * materials and colour arrays and not by the property values, since an illustration shows other
 * colours than the parts have.
 */
#include "engine/geometry/math/LitFrameTex.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/mesh/LitToColor.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QScopeGuard>

#include <array>

namespace {

/// A red part in a group, in a window.
class LitMeshInViewportTest : public ViewportFixture {
protected:
    void SetUp() override {
        ViewportFixture::SetUp();
        GetRoot().AddChild(m_group.get());
        m_mesh->SetGeode(MakeGeode({MakeLitTriangle()}).get());
        m_group->AddChild(m_mesh.get());
        LitActorList actors;
        GetScene().TakeIn({m_group.get()}, actors);
        GetScene().UpdateScene();
        Show();
    }

    // Applies a value straight through the object's modifier, without a command, and then asks for
    // the scene root so that the drawn state is up to date when a test reads it.
    template <class Property, class Value>
    void Set(CLitModifiable& object, QStringView name, const Value& value) {
        const auto property = LitMake<Property>(name);
        property->SetValue(value);
        object.FindModifier(property->GetID(), true)->Apply(property.get());
        GetScene().GetSceneRoot();
    }
    CLitColor GetShownColor() const { return CLitMaterial(*m_mesh->GetFirstMaterial()).m_diffuse; }

    LitRef<CLitKAssyGroup> m_group = LitMake<CLitKAssyGroup>(m_core.get());
    LitRef<CLitActorMesh> m_mesh = LitMake<CLitActorMesh>(m_core.get());
};

TEST_F(LitMeshInViewportTest, IllustrationsKeepTheirLookWhileColoursChange) {
    const CLitColor white(255, 255, 255), black(0, 0, 0), blue(0, 0, 255);
    // The coloured illustration lifts black to three quarters, 0.75 * 255 = 191.25, hence 191; the
    // other two show white. In the last row the group's blue covers the black that the row before
    // left on the mesh.
    const struct {
        std::int32_t mode;
        CLitModifiable* painted;
        CLitColor color, shown;
    } cases[] = {{LIT_RENDER_ILLUSTRATION, m_mesh.get(), blue, white},
                 {LIT_RENDER_COLOR_ILLUSTRATION, m_mesh.get(), black, {191, 191, 191}},
                 {LIT_RENDER_PLAIN_ILLUSTRATION, m_group.get(), blue, white}};
    for (auto [mode, painted, color, shown] : cases) {
        SCOPED_TRACE(mode);
        m_viewport->GetRenderer().ApplyRenderMode(mode);
        Set<CLitPropColor>(*painted, u"Actor.Color", color);
        EXPECT_EQ(GetShownColor(), shown);
        // The assignment sets the expected alpha and passes 100 on in one go, so the next check
        // wants the illustration's colour at the group's alpha. shown is a copy, so the table
        // stays as it is.
        Set<CLitPropUChar>(*m_group, u"Actor.Alpha", shown.m_nAlpha = 100);
        EXPECT_EQ(GetShownColor(), shown) << "while its group fades";
        Set<CLitPropUChar>(*m_group, u"Actor.Alpha", 255);
        m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
        EXPECT_EQ(GetShownColor(), color);
    }
}

TEST_F(LitMeshInViewportTest, OutlinesInTheColoursOfThePartsFollowThese) {
    m_core->GetViewportSettings()->SetOutlineColorPerActor(true);
    // Read before the switch to an illustration, under which the material would be white.
    const CLitColor red = GetShownColor(), green(0, 255, 0), blue(0, 0, 255);
    const auto expectOutline = [&](const CLitColor& color) {
        const LitDrawableList lines = m_mesh->SelectOutline(m_mesh->GetOutlineMode());
        ASSERT_FALSE(lines.empty());
        const auto& set = dynamic_cast<const sglGeoSet&>(*lines.front());
        EXPECT_TRUE(LitToColor(set.getColors().getColor(0)).IsEqualRGB(color));
    };
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_PLAIN_ILLUSTRATION);
    m_mesh->BuildRepresentation(m_mesh->GetOutlineMode());
    expectOutline(red);
    Set<CLitPropColor>(*m_mesh, u"Actor.Color", blue);
    expectOutline(blue);
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
    expectOutline(blue);
    Set<CLitPropColor>(*m_mesh, u"Actor.Color", green);
    expectOutline(green);
}

TEST_F(LitMeshInViewportTest, AColouredIllustrationLightensEachColourOfAPart) {
    const auto blue = MakeLitTriangle(), green = MakeLitTriangle();
    FindMaterial(*blue)->setDiffuse(0, 0, 1, GL_FRONT_AND_BACK);
    // This triangle takes its colour from an array per vertex and not from its material, so the
    // lightening must handle both sources.
    FindMaterial(*green)->setColorMaterial(GL_FRONT_AND_BACK, GL_DIFFUSE);
    green->setColors(SGL_PER_VERTEX, MakeArray(std::vector<sglVec4f>(3, {0, 1, 0, 1})));
    const auto part = LitMake<CLitActorMesh>(m_core.get());
    part->SetGeode(MakeGeode({MakeLitTriangle(), blue, green}).get());
    m_group->AddChild(part.get());
    GetScene().AddActor(part.get());
    const auto getColors = [&] {
        return std::array{FindMaterial(*part->GetDrawables().front())->getDiffuse(),
                          FindMaterial(*blue)->getDiffuse(), green->getColors().getColor(2)};
    };
    const auto own = getColors();
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_COLOR_ILLUSTRATION);
    Set<CLitPropUChar>(*m_group, u"Actor.Alpha", 100);
    const auto array = green->getColors().getHolder();
    Set<CLitPropUChar>(*m_group, u"Actor.Alpha", 255);
    EXPECT_EQ(green->getColors().getHolder(), array) << "a fade converts every colour anew";
    const auto shown = getColors();
    // Channels at 1 stay there and those at 0 rise to 0.75, so red (1, 0, 0) is expected as (1,
    // 0.75, 0.75).
    for (std::size_t i = 0; i < own.size(); ++i)
        for (int channel = 0; channel < 3; ++channel)
            EXPECT_NEAR(shown[i][channel], own[i][channel] ? 1 : 0.75f, 0.01f) << i;
    {
        // While stored exists, the part has its own colours again; its destructor at the end of
        // the block brings the lightened ones back.
        const CLitActor::OwnLook stored(*part);
        EXPECT_EQ(getColors(), own);
    }
    EXPECT_EQ(getColors(), shown);
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
    EXPECT_EQ(getColors(), own);
}

TEST_F(LitMeshInViewportTest, AStyleWithOutlineBringsItInTheCustomMode) {
    GetScene().RebuildOutlines();
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    for (const std::uint32_t style :
         {LIT_RENDERING_SMOOTH, LIT_RENDERING_TECHNICAL, LIT_RENDERING_SMOOTH}) {
        Set<CLitPropEnum>(*m_mesh, u"Actor.Rendering", style);
        GetManager().DrawCurrent();
        // Counts the surface and, if there is one, its outline. The condition relies on the smooth
        // style being zero; that style comes twice to show that the outline also goes away again.
        EXPECT_EQ(m_mesh->GetGeometryGeode()->getNumGeometries(), style ? 2u : 1u);
    }
}

TEST_F(LitMeshInViewportTest, AFirstPictureFacesTheViewer) {
    CLitFrame turned;
    turned.RotateAround({}, {0, 1, 0}, 0.5f);
    m_mesh->SetLocalFrame(turned);
    Set<CLitPropPath>(*m_mesh, u"Texture.Map.Path", CLitTextureManager::GetMapPath("TexCheck.bmp"));
    ASSERT_TRUE(m_mesh->GetShownTexture());
    const CLitFrameTex& projection = m_mesh->GetTextureFrame();
    EXPECT_EQ(projection.GetProjectionMode(), LIT_PROJECTION_PLANAR);
    // The projection is kept in the part's own axes, so its Z axis is first taken out into the
    // scene, where it must be (0, 0, 1) although the part is turned by 0.5.
    EXPECT_TRUE(turned.VectorToGlobal(projection.GetZAxis()).equals({0, 0, 1}, 1e-4));
}

TEST_F(LitMeshInViewportTest, ADragMovesOrTurnsThePicture) {
    Set<CLitPropPath>(*m_mesh, u"Texture.Map.Path", CLitTextureManager::GetMapPath("TexCheck.bmp"));
    // The part is one unit wide, which is 50 pixels.
    m_core->SetInteractionMode(LIT_INTERACTION_MOVE_TEXTURE);
    // 25 pixels at 50 to the unit make 0.5.
    m_mesh->OnMouseMove(m_viewport.get(), {110, 40}, {135, 40});
    EXPECT_NEAR(m_mesh->GetTexture(0)->GetFrame().GetOrigin().x, 0.5f, 1e-3);

    m_core->SetInteractionMode(LIT_INTERACTION_TURN_TEXTURE);
    LitValue<CLitPropertyMap> changes;
    // The result is read from the map that the release fills. Half a turn takes the X axis from 1
    // to cos(pi) = -1.
    m_mesh->OnMouseUp(m_viewport.get(), {0, 0}, {WIDTH / 2, 0}, &*changes);
    const CLitPropertySet* const change = changes->FindObjectSet(m_mesh.get());
    ASSERT_TRUE(change);
    const auto* const frame = change->Find<CLitProp<CLitFrame>>(u"Texture.Frame.2D");
    ASSERT_TRUE(frame);
    EXPECT_NEAR(frame->GetValue().GetXAxis().x, -1, 1e-5) << "half the width is half a turn";

    m_core->SetInteractionMode(LIT_INTERACTION_NONE);
    // Without a picture mode a drag moves the part itself: 50 pixels, so one unit.
    // PublishChanges() comes before the world frame is read.
    m_mesh->OnMouseMove(m_viewport.get(), {110, 40}, {160, 40});
    GetRoot().PublishChanges();
    EXPECT_NEAR(m_mesh->GetWorldFrame().GetOrigin().x, 1, 1e-3);
}

} // namespace
