/*
 * Saves a document whose ghosted part has a half-transparent material, then opens it and checks
 * which opacity the part ends up with. As a ghost it has to take the opacity of the viewport
 * manager, and once it is shown normally it has to get its own back. The second half runs twice on
 * the file that the first block wrote, with and without the setting to load visible actors only.
 */
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/state/sglMaterial.h"
#include "tests/engine/storage/DocumentFixture.h"

TEST(LoadedGhosts, TakeBackTheOpacityOfTheirGeometry) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("ghost.vrk"));
    {
        const LitRef<CLitVornic> core = MakeDocument();
        CLitSceneManager& scene = *core->GetSceneManager();
        scene.CreateScene();
        const auto part = AddPart(*core, *scene.GetAssyRoot(), "a", "a", 0);
        // The 102 expected at the end comes from here: 0.4 * 255 = 102.
        FindMaterial(*part->GetDrawables().front())->setAlpha(0.4f, GL_FRONT_AND_BACK);
        part->SetVisibilityState(LIT_GHOSTLY, true);
        ASSERT_TRUE(scene.SavePackage({}, path, {}));
    }
    for (const bool isGeometryLate : {false, true}) {
        SCOPED_TRACE(isGeometryLate);
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLoadVisibleActorsOnly(isGeometryLate);
        const LitRef<CLitVornic> core = MakeDocument();
        CLitViewportManager& viewports = *core->GetViewportManager();
        const auto viewport = LitMake<CLitViewport>();
        ASSERT_TRUE(viewports.AddViewport(viewport.get()));
        CLitSceneManager& scene = *core->GetSceneManager();
        core->GetIOManager()->OpenModel(path);
        scene.UpdateScene();

        CLitActor& ghost = *scene.GetActors(LitActorCategory::LIT_GEOMETRY).front();
        // Publishes from the root before it reads the material, so that the value follows the
        // visibility mode that was set last.
        const auto getOpacity = [&] {
            scene.GetAssyRoot()->PublishChanges();
            CLitMaterial shown;
            return int(ghost.GetMaterial(shown).m_diffuse.m_nAlpha);
        };
        ASSERT_EQ(ghost.GetVisibilityMode(), LIT_MODE_GHOSTED);
        EXPECT_EQ(getOpacity(), viewports.GetGhostOpacity());
        viewports.SetActorVisibilityMode(&ghost, LIT_MODE_SHOWN);
        EXPECT_EQ(getOpacity(), 102);
        viewports.RemoveViewport(viewport.get());
    }
}
