/*
 * Checks what the viewport's render mode, outlines and pointer do to the look of a mesh. The
 * fixture hangs one triangle mesh under a group, takes it into the scene and shows the window.
 * Tests then pass values through an object's modifiers and read the outcome from the mesh itself:
 * its first material, the number of drawables in its geode or its texture frame.
 */
#include "engine/actors/LitActorMesh.h"
#include "engine/geometry/LitFrameTex.h"
#include "engine/render/LitRenderer.h"
#include "engine/render/LitTexture.h"
#include "engine/render/LitTextureManager.h"
#include "engine/scene/LitOutlineTools.h"
#include "engine/viewport/LitMaterial.h"
#include "Fennix/LitPropColor.h"
#include "Fennix/LitPropEnum.h"
#include "Fennix/LitPropString.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QScopeGuard>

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

    // The value travels in a property of its own to the modifier with the same ID, which applies
    // it to the object. The scene root is fetched for the sake of the call, as its result is
    // dropped.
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
    // color is what the property gets, shown what the material has to hold in that mode. Blue
    // comes out white, black comes out as gray 191 in the color illustration, and the last row
    // paints the group instead of the mesh.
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
        // The assignment does two jobs: the group gets alpha 100, and the color expected below
        // becomes shown with that alpha. The binding is a copy, so the table stays as it is.
        Set<CLitPropUChar>(*m_group, u"Actor.Alpha", shown.m_nAlpha = 100);
        EXPECT_EQ(GetShownColor(), shown) << "while its group fades";
        Set<CLitPropUChar>(*m_group, u"Actor.Alpha", 255);
        // The illustration may only cover the color set during it, so the smooth mode has to bring
        // that color out.
        m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
        EXPECT_EQ(GetShownColor(), color);
    }
}

TEST_F(LitMeshInViewportTest, AStyleWithOutlineBringsItInTheCustomMode) {
    LitOutlineTools& tools = LitOutlineTools::Instance();
    // The tools are one instance for the whole process. former is a copy made before the stubs go
    // in, and the guard writes it back even when an assertion ends the test early.
    const auto restore = qScopeGuard([&tools, former = tools] { tools = former; });
    tools.m_outlineSet = [](sglGeoSet&, float) { return sglMake<sglLineStripSet>(); };
    tools.m_outlineAll = [](const auto&, float, LitDrawableList& sharp, auto&) {
        sharp.push_back(sglMake<sglLineStripSet>());
    };
    GetScene().RebuildOutlines();
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    for (const std::uint32_t style :
         {LIT_RENDERING_SMOOTH, LIT_RENDERING_TECHNICAL, LIT_RENDERING_SMOOTH}) {
        Set<CLitPropEnum>(*m_mesh, u"Actor.Rendering", style);
        GetManager().DrawCurrent();
        // The triangle alone gives 1, the triangle with its outline 2; this counts on the smooth
        // style being 0. Smooth comes a second time to show that the outline goes away again.
        EXPECT_EQ(m_mesh->GetGeometryGeode()->getNumGeometries(), style ? 2u : 1u);
    }
}

TEST_F(LitMeshInViewportTest, AFirstPictureFacesTheViewerAndADragTurnsItByTheViewsWidth) {
    CLitFrame turned;
    turned.RotateAround({}, {0, 1, 0}, 0.5f);
    m_mesh->SetLocalFrame(turned);
    Set<CLitPropPath>(*m_mesh, u"Texture.Map.Path", CLitTextureManager::GetMapPath("TexCheck.bmp"));
    ASSERT_TRUE(m_mesh->GetShownTexture());
    const CLitFrameTex& projection = m_mesh->GetTextureFrame();
    EXPECT_EQ(projection.GetProjectionMode(), LIT_PROJECTION_PLANAR);
    // The projection's axis is in the mesh's coordinates. Taken through the turned frame it must
    // give the world's z, so the mesh's own turn is made up for.
    EXPECT_TRUE(turned.VectorToGlobal(projection.GetZAxis()).equals({0, 0, 1}, 1e-4));

    m_core->SetInteractionMode(LIT_INTERACTION_TURN_TEXTURE);
    // Half the width makes half a turn, which takes an x axis of {1, 0, 0} to {-1, 0, 0}.
    m_mesh->OnMouseMove(m_viewport.get(), {50, 50}, {50 + WIDTH / 2, 50});
    EXPECT_TRUE(m_mesh->GetShownTexture()->GetFrame().GetXAxis().equals({-1, 0, 0}, 1e-4));
}

} // namespace
