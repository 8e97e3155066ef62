/*
 * Checks which properties a mesh offers, how values set through its modifiers reach its material
 * and render states, and how it measures itself. Tests make meshes with MakeMesh, which puts them
 * under the root and into the scene. Set changes a value by way of the property's modifier, and
 * the results are read from the mesh, its drawables or its properties. Measures are checked under
 * a stretched frame, since what is shown follows the size in the world while what is stored
 * doesn't.
 */
#include "engine/scene/drawn/LitActorMesh.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/state/sglColorMask.h"
#include "sgl/state/sglLighting.h"
#include "tests/engine/geometry/GeoSets.h"
#include "tests/engine/scene/ActorFixture.h"

#include <numbers>

namespace {

std::int32_t Id(QStringView name) { return CLitPropIDServer::Instance().GetID(name); }

class LitActorMeshTest : public ActorFixture {
protected:
    LitRef<CLitActorMesh> MakeMesh(const LitDrawableList& drawables = {MakeTriangle()}) {
        const auto mesh = LitMake<CLitActorMesh>(m_core.get());
        // The count is taken before the mesh is added, so meshes made one after another get
        // different names.
        mesh->SetName(QStringLiteral("M%1").arg(GetRoot().GetChildCount()));
        mesh->SetGeode(MakeGeode(drawables).get());
        GetRoot().AddChild(mesh.get());
        GetScene().AddActor(mesh.get());
        return mesh;
    }

    template <class Property, class Value>
    static void Set(CLitActorMesh& mesh, QStringView name, const Value& value) {
        const auto property = LitMake<Property>(name);
        property->SetValue(value);
        // Asks for all modifiers, so a value can be set even while the mesh doesn't offer it. The
        // assertion leaves only this function: a test goes on after a failure here.
        const auto modifier = mesh.FindModifier(property->GetID(), true);
        ASSERT_TRUE(modifier) << qPrintable(name.toString());
        modifier->Apply(property.get());
    }

    static void Stretch(CLitActorMesh& mesh, const sglVec3f& scale) {
        sglMatrixf matrix;
        // The elements 0, 5 and 10 are the diagonal of the 4 x 4 matrix. The frame is set as a
        // whole, so a new stretch replaces the last one instead of adding to it.
        for (int i = 0; i < 3; ++i)
            matrix[5 * i] = scale[i];
        CLitFrame frame;
        frame.SetMatrix(matrix);
        mesh.SetLocalFrame(frame);
    }

    static QStringList ListNames(CLitActorMesh& mesh, bool all = false) {
        CLitModifierList list;
        mesh.GetModifiers(list, all);
        QStringList names;
        for (const auto& modifier : list)
            names << modifier->GetProperty()->GetName();
        return names;
    }
};

TEST_F(LitActorMeshTest, OffersWhatItsReflectionsLeaveVisible) {
    const auto mesh = MakeMesh();
    // Gold and chromic hide colour, shininess and texture, metal hides none of them. The 9 stands
    // for an effect without a case of its own and is treated like metal.
    const struct {
        std::uint32_t effect;
        bool color, texture, map;
    } cases[] = {{LIT_ENV_NONE, true, true, false},
                 {LIT_ENV_METAL, true, true, true},
                 {LIT_ENV_GOLD, false, false, true},
                 {LIT_ENV_CHROMIC, false, false, true},
                 {9, true, true, true}};
    for (const auto& c : cases) {
        Set<CLitPropEnum>(*mesh, u"Actor.Env.Effect", c.effect);
        const QStringList names = ListNames(*mesh);
        EXPECT_EQ(names.contains("Actor.Color"), c.color) << c.effect;
        EXPECT_EQ(names.contains("Actor.Shininess"), c.color) << c.effect;
        EXPECT_EQ(names.contains("Texture.Activation"), c.texture) << c.effect;
        EXPECT_EQ(names.contains("Actor.Env.Map.Path"), c.map) << c.effect;
        EXPECT_FALSE(names.contains("Texture.Map.Path")) << c.effect;
        // The list and the search differ: a colour that isn't offered under gold is still found,
        // even without asking for all.
        EXPECT_TRUE(mesh->FindModifier(Id(u"Actor.Color"), false)) << c.effect;
    }
    const QStringList all = ListNames(*mesh, true);
    // A set drops duplicates, so equal sizes mean that no name is listed twice.
    EXPECT_EQ(QSet<QString>(all.begin(), all.end()).size(), all.size());
    for (const QString& name : all)
        EXPECT_TRUE(mesh->FindModifier(Id(name), true)) << qPrintable(name);

    // With updates off nothing is listed and an ordinary search fails; only one for all modifiers
    // still finds something.
    mesh->SetUpdateEnabled(false);
    EXPECT_TRUE(ListNames(*mesh).empty());
    EXPECT_FALSE(mesh->FindModifier(Id(u"Actor.Name"), false));
    EXPECT_TRUE(mesh->FindModifier(Id(u"Actor.Emission"), true));
}

TEST_F(LitActorMeshTest, ShinesAsItIsTold) {
    const auto mesh = MakeMesh({MakeTriangle(0, 0.5f)});
    Set<CLitPropNumerical<float>>(*mesh, u"Actor.Emission", 0.5f);
    Set<CLitPropNumerical<float>>(*mesh, u"Actor.Shininess", 100.0f);
    // The material holds 0.25 for the 0.5 that was given, yet the property reads 0.5 again below.
    // The two are on different scales, and reading has to turn the value back.
    EXPECT_NEAR(mesh->GetFirstMaterial()->getEmission().x, 0.25f, 0.01f);
    EXPECT_EQ(mesh->GetFirstMaterial()->getShininess(), 100);
    const auto emission = mesh->GetPropertyById(Id(u"Actor.Emission"));
    EXPECT_NEAR(static_cast<CLitPropNumerical<float>&>(*emission).GetValue(), 0.5f, 0.01f);
}

TEST_F(LitActorMeshTest, PartsOfAnyColourHaveTheEmissionThatTheyAreGiven) {
    const auto mesh = MakeMesh({MakeTriangle(0, 0.5f)});
    // Stops at 254, because a std::uint8_t can't get past 255 and a loop up to and including it
    // would never end.
    for (std::uint8_t red = 1; red < 255; ++red) {
        Set<CLitPropColor>(*mesh, u"Actor.Color", CLitColor(red, 90, 20));
        for (const float given : {0.1f, 0.66f}) {
            Set<CLitPropNumerical<float>>(*mesh, u"Actor.Emission", given);
            const auto emission = mesh->GetPropertyById(Id(u"Actor.Emission"));
            // Compared exactly, unlike in the test above: the value read must be the one given,
            // with no trace of rounding, whatever the colour.
            ASSERT_EQ(static_cast<CLitPropNumerical<float>&>(*emission).GetValue(), given) << red;
        }
    }
}

TEST_F(LitActorMeshTest, InstancesShareTheAngleOfTheirOutline) {
    const auto server = LitMake<CLitObjGlobalServer>();
    server->PushRoot(&GetRoot());
    const auto mesh = MakeMesh(), stranger = MakeMesh();
    server->RegisterGeode(mesh->GetGeometryGeode());
    const auto twin = LitClone(*mesh);
    // Set after the twin was cloned, so the twin can't have the angle from copying. The stranger
    // has geometry of its own and keeps its angle.
    Set<CLitPropNumerical<float>>(*mesh, u"Actor.Outline.Angle", 1.25f);
    EXPECT_EQ(twin->GetOutlineAngle(), 1.25f);
    EXPECT_NE(stranger->GetOutlineAngle(), 1.25f);

    // The opacity of the outline is its own.
    Set<CLitPropColor>(*mesh, u"Actor.Outline.Color", CLitColor(1, 2, 3, 4));
    EXPECT_EQ(mesh->GetOutlineColor(), CLitColor(1, 2, 3, 128));
}

TEST_F(LitActorMeshTest, SilhouettesWriteDepthOnly) {
    const auto mesh = MakeMesh();
    const auto hasColorMask = [&] {
        return FindStatelet<sglColorMask>(*mesh->GetDrawables().front()) != nullptr;
    };
    // Dereferences what it finds, so it is called only once the render states have been put on the
    // drawables.
    const auto isLit = [&] {
        return FindStatelet<sglLighting>(*mesh->GetDrawables().front())->isOn();
    };
    CLitMaterial material;
    mesh->UpdateRenderStates(mesh->GetMaterial(material));
    Set<CLitPropEnum>(*mesh, u"Actor.Rendering", std::uint32_t(LIT_RENDERING_SILHOUETTE));
    EXPECT_TRUE(mesh->HasOutlinedRendering());
    EXPECT_FALSE(hasColorMask()) << "other render modes draw all objects alike";

    m_core->GetViewportManager()->SetModeOfParts(LIT_RENDER_CUSTOM);
    // The silhouette was stored while another mode ruled. Applying the same rendering again after
    // the change of mode brings it to the drawables. In custom mode Set alone is enough, as the
    // switch to technical below shows.
    mesh->ApplyRendering(mesh->GetRendering());
    EXPECT_TRUE(hasColorMask());
    EXPECT_FALSE(isLit());
    Set<CLitPropEnum>(*mesh, u"Actor.Rendering", std::uint32_t(LIT_RENDERING_TECHNICAL));
    EXPECT_FALSE(hasColorMask());
    EXPECT_TRUE(isLit());
}

TEST_F(LitActorMeshTest, MeasuresPipesAlongTheirAxis) {
    // Three rings of four vertices about the x axis; the second stretch turns.
    std::vector<sglVec3f> vertices;
    for (const float x : {0.0f, 3.0f, 7.0f})
        for (int i = 0; i < 4; ++i) {
            const float angle = float(i) * std::numbers::pi_v<float> / 2;
            vertices.push_back({x, std::cos(angle), std::sin(angle)});
        }
    // The rings are the vertices 0 to 3, 4 to 7 and 8 to 11. Each strip goes back and forth
    // between two neighbouring rings, so its pairs, such as 0 and 4, run along the pipe.
    const auto pipe = test::MakeStrips({{0, 4, 1, 5, 2, 6, 3, 7}, {4, 8, 5, 9, 6, 10, 7, 11}});
    pipe->setVertices(test::MakeArray(vertices));
    const auto mesh = MakeMesh({pipe});
    sglVec3f middle;
    EXPECT_EQ(mesh->GetCurveLength(), -1);
    EXPECT_FALSE(mesh->GetCurveMidPoint(middle));
    Set<CLitPropEnum>(*mesh, u"Actor.GeometryType", 3u);
    // The stretches of 3 and 4 add up to 7. Before the type was set, the same geometry gave -1 and
    // no middle.
    EXPECT_NEAR(mesh->GetCurveLength(), 7, 1e-4);
    EXPECT_TRUE(mesh->GetCurveMidPoint(middle));
    // Half of 7 is 3.5, which lies 0.5 into the second stretch. The point is on the edge through
    // the first vertex of each ring, hence y = 1, and not on the axis.
    EXPECT_EQ(middle, (sglVec3f{3.5f, 1, 0}));

    // As long as it is seen.
    Stretch(*mesh, {2, 2, 2});
    EXPECT_NEAR(mesh->GetCurveLength(), 14, 1e-4);

    // Five indices can't be split into pairs from ring to ring, so there is no length even with
    // the type set.
    const auto odd = MakeMesh({test::MakeStrips({{0, 1, 2, 3, 4}})});
    Set<CLitPropEnum>(*odd, u"Actor.GeometryType", 3u);
    EXPECT_EQ(odd->GetCurveLength(), -1);
}

TEST_F(LitActorMeshTest, OffersAreaAndVolumeAsLargeAsItIsSeen) {
    // Stretched by 2 all round, the area grows by 4 from 6 to 24 and the volume by 8 from 10 to
    // 80. Stretched along x alone, the volume still follows, 10 times 2, but the area depends on
    // how the faces lie and can't be found from the total, so its text is empty.
    const struct {
        sglVec3f scale;
        QString area, volume;
    } cases[] = {{{1, 1, 1}, "6.000000", "10.000000"},
                 {{2, 2, 2}, "24.000000", "80.000000"},
                 {{2, 1, 1}, "", "20.000000"}};
    const auto mesh = MakeMesh();
    mesh->StoreArea(6);
    mesh->StoreVolume(10);
    const auto getText = [&](QStringView name) {
        return GetPropertyDisplayText(FindShownProperty(*mesh, Id(name)).get(), nullptr);
    };
    for (const auto& c : cases) {
        Stretch(*mesh, c.scale);
        EXPECT_EQ(getText(u"Actor.Prop.Area"), c.area);
        EXPECT_EQ(getText(u"Actor.Prop.Volume"), c.volume);
    }
    // What is saved doesn't grow.
    EXPECT_EQ(
        GetPropertyDisplayText(mesh->GetPropertyById(Id(u"Actor.Prop.Volume")).get(), nullptr),
        "10.000000");
}

} // namespace
