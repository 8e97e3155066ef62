/*
 * A document saved with its own viewport background has to look the same after a page has carried
 * it as text. The test saves a sample with a changed colour, lets a control load it and store it
 * packed in a property bag, and writes the unpacked content back to disk. Both files are then
 * opened in a core with a bare viewport and no window, and the renderer's colour is compared with
 * the one that was set.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Products/activex/LitPackedDocument.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/Products/activex/MadeControl.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

TEST(PackedLookTest, APageKeepsTheAnimatedBackgroundOfADocumentThatNoWindowShows) {
    const UserFolder user;
    ScriptedPrompts prompts;
    const QString parts = user.path("parts.vrkXml");
    const CLitColor background(1, 2, 3);
    {
        const LitRef<CLitVornic> core = MakeSample();
        CLitViewport* const viewport = core->GetViewportManager()->GetFirstViewport();
        ASSERT_TRUE(viewport);
        const auto color = LitMake<CLitPropColor>(u"Viewport.Bk.Color");
        color->SetValue(background);
        const auto change = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
        // The colour is changed by a command on the document, not on a renderer, so that it takes
        // the way of an edit before it is saved.
        change->GetMap().SetProperty(viewport, color);
        core->GetCommandManager()->PushCommand(change);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, parts, {}));
    }

    const auto control = test::MakeControl();
    ASSERT_TRUE(control);
    control->reset();
    control->invokeByName("FileName", platform::InvokeKind::Put, {parts});
    control->invokeByName("Zelvic3DPack", platform::InvokeKind::Put, {true});
    platform::PropertyBag page;
    control->save(page);
    const QVariant text =
        page.read("Zelvic3DString", platform::ValueType::Text).value_or(QVariant());
    const auto document = LitPackedDocument::FromText(text.toString());
    ASSERT_TRUE(document);
    user.write("packed.vrk", document->m_content);

    // The file that was never packed is checked too. If both fail, the fault lies in saving or
    // opening; if only the second one does, it lies in the packing.
    for (const QString& path : {parts, user.path("packed.vrk")}) {
        const LitRef<CLitVornic> core = MakeDocument();
        const auto viewport = LitMake<CLitViewport>();
        core->GetViewportManager()->AddViewport(viewport.get());
        ASSERT_TRUE(core->GetIOManager()->OpenModel(path));
        core->GetSceneManager()->UpdateScene();
        EXPECT_EQ(viewport->GetRenderer().GetBackgroundColor(), background) << path.toStdString();
    }
}
