/*
 * Renders a lit white square with pictures laid on it and checks pixels, properties and texture
 * objects. Values go in and out through the modifiers of the mesh, by way of Set and Get, so the
 * tests take the path of a property change and not a shortcut into the mesh. Pictures are written
 * to a temporary folder first, since the texture properties take file paths. Texture 0 is the
 * picture on the part and texture 1 its reflection, and the last tests show how the two depend on
 * each other.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/math/LitPropFrameTex.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/draw/sglCapabilities.h"
#include "sgl/io/sglImageFile.h"
#include "sgl/texture/sglTexturingStatelet.h"
#include "tests/engine/scene/ActorFixture.h"
#include "tests/sgl/SceneFixture.h"

#include <QImage>
#include <QScopeGuard>
#include <QTemporaryDir>

namespace {

/// A square part in the middle of the view, and pictures to lay on it.
class LitActorTexturesTest : public SceneFixture, protected ActorTools {
protected:
    // The order matters: the scene must exist before a mesh can be added to it, and the view is
    // handed the finished scene.
    void SetUp() override {
        SceneFixture::SetUp();
        CreateScene();
        m_mesh = MakeMesh();
        view->setSceneAndPlatform(GetScene().GetScene(), platform.get());
        glEnable(GL_LIGHT0);
    }

    LitRef<CLitActorMesh> MakeMesh() {
        const auto set = sglMake<sglTriangleSet>();
        set->setNumPrimitives(2);
        // Two triangles make a square from -1 to 1 at z = -5. The normals point along +z, towards
        // the viewer.
        set->setVertices(MakeArray<sglVec3f>(
            {{-1, -1, -5}, {1, -1, -5}, {1, 1, -5}, {-1, -1, -5}, {1, 1, -5}, {-1, 1, -5}}));
        set->setNormals(SGL_PER_VERTEX, MakeArray(std::vector<sglVec3f>(6, sglVec3f{0, 0, 1})));
        const auto material = sglMake<sglMaterial>();
        // Without an ambient share the square gets its brightness from the light alone. That is
        // why white is compared with a wide margin of 60.
        material->setAmbient(0, 0, 0, GL_FRONT_AND_BACK);
        material->setDiffuse(1, 1, 1, GL_FRONT_AND_BACK);
        set->setStatelets(0, {material});
        const auto mesh = LitMake<CLitActorMesh>(m_core.get());
        mesh->SetName("Square");
        mesh->SetGeode(MakeGeode({set}).get());
        // The mesh is entered twice, in the tree below the root and in the scene's list of actors.
        GetRoot().AddChild(mesh.get());
        GetScene().AddActor(mesh.get());
        return mesh;
    }

    /// Left half of one colour, right half of another.
    QString WritePicture(const char* name, GlPixel left, GlPixel right) {
        std::vector<std::uint8_t> pixels;
        for (int i = 0; i < 64 * 64; ++i) {
            // The column is i % 64, and columns 0 to 31 get the left colour. A row has 64 * 3 =
            // 192 bytes, a multiple of four, so it needs no padding.
            const GlPixel& color = i % 64 < 32 ? left : right;
            for (const int channel : {color.red, color.green, color.blue})
                pixels.push_back(std::uint8_t(channel));
        }
        const QString path = m_folder.filePath(name);
        EXPECT_TRUE(
            sglWriteImageFile(path.toStdString(), pixels.data(), 64, 64, GL_RGB, GL_UNSIGNED_BYTE));
        return path;
    }

    template <class Property, class Value>
    void Set(QStringView name, const Value& value) {
        const auto property = LitMake<Property>(name);
        property->SetValue(value);
        const auto modifier = m_mesh->FindModifier(property->GetID(), true);
        // A failing assertion ends only this helper, not the test that called it, so the test goes
        // on with the value unset.
        ASSERT_TRUE(modifier);
        modifier->Apply(property.get());
    }

    template <class Property>
    auto Get(QStringView name) {
        // Fetches the modifier anew for each reading, so the value is the present one. A wrong
        // Property type throws std::bad_cast.
        const auto modifier = m_mesh->FindModifier(CLitPropIDServer::Instance().GetID(name), true);
        return dynamic_cast<Property&>(*modifier->GetProperty()).GetValue();
    }

    QTemporaryDir m_folder;
    LitRef<CLitActorMesh> m_mesh;
};

const GlPixel RED{255, 0, 0}, GREEN{0, 255, 0}, WHITE{255, 255, 255};

TEST_F(LitActorTexturesTest, APictureCoversThePart) {
    render();
    EXPECT_TRUE(pixel(25, 50).near(WHITE, 60)) << pixel(25, 50);

    const QString path = WritePicture("two.rgb", RED, GREEN);
    // Setting the path is enough to switch the texture on; the next line checks this without
    // having set the activation.
    Set<CLitPropPath>(u"Texture.Map.Path", path);
    EXPECT_TRUE(Get<CLitProp<bool>>(u"Texture.Activation"));
    Set<CLitPropEnum>(u"Texture.Projection.Mode", std::uint32_t(LIT_PROJECTION_PLANAR));
    // Without blending the light doesn't tint the picture, so a margin of 10 is enough.
    Set<CLitProp<bool>>(u"Texture.Blending.Mode", false);
    render();
    EXPECT_TRUE(pixel(20, 50).near(RED, 10)) << pixel(20, 50);
    EXPECT_TRUE(pixel(80, 50).near(GREEN, 10)) << pixel(80, 50);

    // Twice as many pictures: 48 on the slider.
    Set<CLitPropNumerical<float>>(u"Texture.UV.Scale", 48.0f);
    EXPECT_NEAR(Get<CLitPropNumerical<float>>(u"Texture.UV.Scale"), 48, 1e-3);
    EXPECT_NEAR(Get<CLitPropNumerical<float>>(u"Texture.UV.Ratio"), 50, 1e-3);
    render();
    // Scaling starts from the middle of the part. Pixel 30 is still in the red half of the central
    // picture, while pixel 10 has reached the green half of its neighbour on the left.
    EXPECT_TRUE(pixel(30, 50).near(RED, 10)) << pixel(30, 50);
    EXPECT_TRUE(pixel(10, 50).near(GREEN, 10)) << pixel(10, 50);

    // Once, in the middle of the part, which keeps its colour around it.
    Set<CLitPropPath>(u"Texture.Map.Path", QString());
    render();
    // Measured with the texture off and at the very pixel compared later, so shading cancels out
    // and a margin of 2 will do.
    const GlPixel own = pixel(10, 50);
    Set<CLitPropPath>(u"Texture.Map.Path", path);
    Set<CLitProp<bool>>(u"Texture.Border.Mode", false);
    // Blending goes on, off and on again, so that a state left behind by one mode would show in
    // the next.
    for (const bool blending : {true, false, true}) {
        Set<CLitProp<bool>>(u"Texture.Blending.Mode", blending);
        render();
        EXPECT_TRUE(pixel(30, 50).near(RED, 60)) << pixel(30, 50);
        EXPECT_TRUE(pixel(10, 50).near(own, 2)) << pixel(10, 50) << own;
    }

    Set<CLitProp<bool>>(u"Texture.Activation", false);
    render();
    EXPECT_TRUE(pixel(20, 50).near(WHITE, 60)) << pixel(20, 50);
    Set<CLitProp<bool>>(u"Texture.Activation", true);
    // Switching the texture off and on brings back the same path, so it must be remembered in
    // between.
    EXPECT_EQ(Get<CLitPropPath>(u"Texture.Map.Path"), path);
}

TEST_F(LitActorTexturesTest, APartKeepsItsColourWhereThePictureIsClear) {
    render();
    const GlPixel own = pixel(20, 50);
    QImage picture(64, 64, QImage::Format_RGBA8888);
    // The left half stays fully clear and the right half is opaque red. PNG is used here because
    // the picture needs its alpha channel.
    picture.fill(Qt::transparent);
    for (int y = 0; y < 64; ++y)
        for (int x = 32; x < 64; ++x)
            picture.setPixelColor(x, y, Qt::red);
    const QString path = m_folder.filePath("half.png");
    ASSERT_TRUE(picture.save(path));
    Set<CLitPropPath>(u"Texture.Map.Path", path);
    Set<CLitPropEnum>(u"Texture.Projection.Mode", std::uint32_t(LIT_PROJECTION_PLANAR));
    // Going through both border modes with blending on, off and on covers the changes between the
    // modes as well as the modes themselves.
    for (const bool repeats : {true, false})
        for (const bool blending : {true, false, true}) {
            Set<CLitProp<bool>>(u"Texture.Border.Mode", repeats);
            Set<CLitProp<bool>>(u"Texture.Blending.Mode", blending);
            render();
            EXPECT_TRUE(pixel(20, 50).near(own, 2)) << pixel(20, 50) << own;
            EXPECT_TRUE(pixel(80, 50).near(RED, 60)) << pixel(80, 50);
        }
    // With this set, the clear half of the picture makes the part itself clear, so the pixel has
    // to leave the part's own colour by more than 60.
    Set<CLitProp<bool>>(u"Texture.Transparency", true);
    render();
    EXPECT_FALSE(pixel(20, 50).near(own, 60)) << "one sees through it";
}

TEST_F(LitActorTexturesTest, TheRatioOutlastsTheSmallestScale) {
    using Number = CLitPropNumerical<float>;
    Set<CLitPropPath>(u"Texture.Map.Path", WritePicture("two.rgb", RED, GREEN));
    Set<Number>(u"Texture.UV.Ratio", 70.0f);
    // The scale goes to 100 and back to 50. A ratio worked out only from the scaled values could
    // get lost at the extreme, but 70 must come back.
    for (const float scale : {100.0f, 50.0f}) {
        Set<Number>(u"Texture.UV.Scale", scale);
        EXPECT_EQ(Get<Number>(u"Texture.UV.Scale"), scale);
        EXPECT_NEAR(Get<Number>(u"Texture.UV.Ratio"), 70, 1e-3);
    }
}

TEST_F(LitActorTexturesTest, AMissingPictureKeepsItsName) {
    const QString path = m_folder.filePath("late.rgb");
    Set<CLitPropPath>(u"Texture.Map.Path", path);
    // No texture is shown, yet the path is kept, so that setting it once more can load the file
    // when it has appeared.
    EXPECT_FALSE(m_mesh->GetShownTexture());
    EXPECT_EQ(Get<CLitPropPath>(u"Texture.Map.Path"), path);
    WritePicture("late.rgb", RED, RED);
    Set<CLitPropPath>(u"Texture.Map.Path", Get<CLitPropPath>(u"Texture.Map.Path"));
    EXPECT_TRUE(m_mesh->GetShownTexture());
    // Here the path reads as empty while the texture is switched off.
    Set<CLitProp<bool>>(u"Texture.Activation", false);
    EXPECT_EQ(Get<CLitPropPath>(u"Texture.Map.Path"), QString());
}

TEST_F(LitActorTexturesTest, APictureThatIsMissingChangesNothing) {
    const QString path = WritePicture("one.rgb", RED, RED);
    Set<CLitPropPath>(u"Texture.Map.Path", path);
    // Unlike a missing file on a bare part, one that would replace a working picture is refused
    // and the old path stays.
    Set<CLitPropPath>(u"Texture.Map.Path", m_folder.filePath("none.rgb"));
    EXPECT_EQ(Get<CLitPropPath>(u"Texture.Map.Path"), path);
}

TEST_F(LitActorTexturesTest, UndoTakesATextureOffWithItsProjection) {
    const QString path = WritePicture("one.rgb", RED, RED);
    const auto map = LitMake<CLitPropPath>(u"Texture.Map.Path");
    map->SetValue(path);
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
    command->GetMap().SetProperty(m_mesh.get(), map);
    CLitCommandManager& commands = *m_core->GetCommandManager();
    // Pushing the command also carries it out, as the first round checks the path before any Redo.
    commands.PushCommand(command);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(Get<CLitPropPath>(u"Texture.Map.Path"), path);
        // The command names only the path, but the projection changes along with it from none to
        // spherical. Undo must therefore restore both, and the second round shows that Redo sets
        // both again.
        EXPECT_EQ(m_mesh->GetTextureFrame().GetProjectionMode(), LIT_PROJECTION_SPHERICAL);
        commands.Undo();
        EXPECT_FALSE(m_mesh->GetShownTexture());
        EXPECT_EQ(m_mesh->GetTextureFrame().GetProjectionMode(), LIT_PROJECTION_NONE);
        commands.Redo();
    }
}

TEST_F(LitActorTexturesTest, ReflectionsGoWithoutTheTexture) {
    const QString path = WritePicture("one.rgb", RED, RED);
    Set<CLitPropPath>(u"Texture.Map.Path", path);
    Set<CLitPropEnum>(u"Actor.Env.Effect", std::uint32_t(LIT_ENV_METAL));
    ASSERT_TRUE(m_mesh->GetTexture(1));
    const auto twin = MakeMesh();
    const auto effect = LitMake<CLitPropEnum>(u"Actor.Env.Effect");
    effect->SetValue(std::uint32_t(LIT_ENV_METAL));
    twin->SetEnvEffect(effect.get());
    // Two parts with the same effect use one texture object. The new map is set on the first mesh
    // only and is still found at the twin.
    EXPECT_EQ(twin->GetTexture(1), m_mesh->GetTexture(1));

    const QString map = WritePicture("map.rgb", GREEN, GREEN);
    Set<CLitPropPath>(u"Actor.Env.Map.Path", map);
    EXPECT_EQ(twin->GetTexture(1)->GetImagePath(), map);
    EXPECT_EQ(twin->GetTexture(1)->GetImage()->GetPixel(0, 0)[3], 25) << "a third of its grey";

    // Removing the effect clears texture 1 and must leave the picture in texture 0 alone.
    Set<CLitPropEnum>(u"Actor.Env.Effect", std::uint32_t(LIT_ENV_NONE));
    EXPECT_FALSE(m_mesh->GetTexture(1));
    EXPECT_EQ(Get<CLitPropPath>(u"Texture.Map.Path"), path);
}

TEST_F(LitActorTexturesTest, OneTextureUnitShowsReflectionsUnlessThereIsATexture) {
    const int units = std::exchange(sgl::s_num_texture_units, 1);
    // The number of units is a global that other tests see too. The guard puts it back however the
    // test ends.
    const auto restore = qScopeGuard([units] { sgl::s_num_texture_units = units; });
    // Looks for the very statelet of the texture among those of the first drawable. The texture
    // with this id must exist, whether or not it is shown.
    const auto isShown = [this](unsigned id) {
        const sglStatelet* const own = m_mesh->GetTexture(id)->GetTextureStatelet();
        return std::ranges::any_of(GetStatelets(*m_mesh->GetDrawables().front()),
                                   [own](const auto& shown) { return shown.get() == own; });
    };
    Set<CLitPropEnum>(u"Actor.Env.Effect", std::uint32_t(LIT_ENV_METAL));
    EXPECT_TRUE(isShown(1));
    Set<CLitPropPath>(u"Texture.Map.Path", WritePicture("one.rgb", RED, RED));
    EXPECT_TRUE(isShown(0) && !isShown(1));
    // A change of effect must not push the picture out of the only unit. The reflection waits
    // until the picture has gone.
    Set<CLitPropEnum>(u"Actor.Env.Effect", std::uint32_t(LIT_ENV_PLASTIC));
    EXPECT_TRUE(isShown(0) && !isShown(1));
    Set<CLitPropPath>(u"Texture.Map.Path", QString());
    EXPECT_TRUE(isShown(1));
}

} // namespace
