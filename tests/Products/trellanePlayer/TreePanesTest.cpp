/*
 * Drives a running player with real mouse and keyboard input and checks its tree panes: selecting
 * and renaming parts, going to views, the menu of the captions, the right to see trees, and the
 * search dialog. The fixture writes a sample document into the user folder, starts the player,
 * opens the document and shows the assembly tree, so a test begins with a painted view. Input
 * takes effect through the event loop, so most results are awaited with waitFor and not read at
 * once. The helpers look up the core and the tree anew at each call, because a test may open
 * another document.
 */
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/panels/dialogs/LitDlgFindActor.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QHeaderView>
#include <QMenu>
#include <QTimer>

namespace {

class TreePanesTest : public testing::Test {
protected:
    // The file has to exist before it is opened, and the frame has to be active before a test
    // sends keys to it. A fatal failure here keeps the test body from running.
    void SetUp() override {
        ASSERT_TRUE(WriteSample(m_user.path("sample.vrk")));
        ASSERT_TRUE(m_player.InitInstance({}));
        ASSERT_TRUE(showActive(GetFrame()));
        Open("sample.vrk");
        ASSERT_TRUE(GetFrame().GetCommands().Run(COMMAND_ASSEMBLY_TREE));
    }
    void TearDown() override { m_player.ExitInstance(); }

    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitAssemblyTreeCtrl& GetTree() {
        return dynamic_cast<CLitAssemblyTreeCtrl&>(*GetFrame().m_pAssemblyTree);
    }

    // Returns once the new document is on the screen. The path is part of the condition because
    // the view of the former document counts as painted too while the new one is still being read.
    void Open(const QString& name) {
        GetFrame().OpenDocument(m_user.path(name), false);
        ASSERT_TRUE(waitFor([&] {
            return GetFrame().GetView() && GetCore().GetDocumentPath().endsWith(name) &&
                   GetFrame().GetView()->GetViewport()->WasPainted();
        }));
        // Set after the wait, because the viewport manager is that of the document just opened.
        // Without a smoothing time a test can compare cameras without waiting for a movement to
        // end.
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    }

    /// Really clicks the first row with that text.
    void ClickRow(const QString& text, const QString& click) {
        CLitAssemblyTreeCtrl& tree = GetTree();
        // A wanted update could still exchange or move the rows, and the place worked out below
        // would then belong to something else.
        ASSERT_TRUE(waitFor([&] { return tree.isVisible() && !tree.IsUpdateWanted(); }));
        QModelIndex item = tree.GetFirstItem();
        // Goes through the rows in the order of the tree and stops at the first match, so of
        // several rows with the same text the upper one is taken. Without a match the index ends
        // up invalid and the next check fails.
        while (item.isValid() && item.data() != text)
            item = tree.GetNextItemInOrder(item);
        ASSERT_TRUE(item.isValid());
        // The rectangle of a row is in coordinates of the tree's viewport, so the row must be
        // scrolled into sight before it is measured and clicked.
        tree.scrollTo(item);
        const QRect row = tree.visualRect(item);
        ASSERT_TRUE(sendInput(
            *tree.viewport(),
            {QStringLiteral("at %1,%2").arg(row.left() + 60).arg(row.center().y()), click}));
    }

    // Members are destroyed in reverse order, so the player is gone before the folder that holds
    // its open files.
    UserFolder m_user;
    CtrellanePlayerApp m_player;
};

TEST_F(TreePanesTest, the_tree_selects_the_parts_of_the_sample_and_applies_its_views) {
    ClickRow("Coil 3", "click 1");
    CLitKSelectionManager& selecting = *GetCore().GetSelectionManager();
    ASSERT_TRUE(waitFor([&] { return selecting.GetSingleSelectedGroup(); }));
    EXPECT_EQ(
        GetCore().GetBOMManager()->GetQuantity(selecting.GetSingleSelectedGroup()->GetBomId()), 6);
    // The Return that ends a name doesn't also go to the part.
    const auto getEye = [this] {
        // Fetched through the core at each call and returned by value, so a former position can be
        // kept and compared.
        return GetCore().GetCurrentViewport()->GetCamera()->GetFrame().GetOrigin();
    };
    const sglVec3f eye = getEye();
    ASSERT_TRUE(waitFor([this] { return GetTree().hasFocus(); }));
    // F2 opens the name for editing, the letters replace it and Return ends the edit, all sent as
    // one row of keys to the tree that has the focus.
    ASSERT_TRUE(sendInput(*GetTree().viewport(), {"key F2 c o i l Return"}));
    EXPECT_TRUE(
        waitFor([&] { return selecting.GetSingleSelectedGroup()->GetDisplayName() == "coil"; }));
    // A movement of the camera that Return might have started gets its chance here. Without this
    // the comparison could pass just because nothing had happened yet.
    runEvents();
    EXPECT_LT(getEye().distance(eye), 0.001f);

    const auto isShown = [this](const char* view) {
        return waitFor([&] {
            return GetCore().GetCurrentView() &&
                   GetCore().GetCurrentView()->GetDisplayName() == view;
        });
    };
    // There are two ways to go to a view: a single click followed by Return, and a double click
    // alone.
    ClickRow("Inside", "click 1");
    ASSERT_TRUE(sendInput(*GetTree().viewport(), {"key Return"}));
    EXPECT_TRUE(isShown("Inside"));
    ClickRow("Gear train", "click --repeat 2 --delay 60 1");
    EXPECT_TRUE(isShown("Gear train"));
    EXPECT_EQ(GetTree().GetFirstItem().data(Qt::CheckStateRole), Qt::PartiallyChecked);
}

TEST_F(TreePanesTest, captions_have_the_menu_of_their_tree) {
    ASSERT_TRUE(GetFrame().GetCommands().Run(COMMAND_BOM_TREE));
    runEvents();
    int menus = 0;
    // The timer looks for a popup every 20 ms while the menu is open and closes it from within. It
    // checks the first action, counts the menu and so lets the loop below go on to the next
    // header.
    QTimer timer;
    timer.callOnTimeout([&] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu) return;
        EXPECT_EQ(GetCommandOfAction(menu->actions().first()), COMMAND_SHOW_VISIBLE_ACTORS_ONLY);
        ++menus;
        menu->close();
    });
    timer.start(20);
    for (const QHeaderView* const captions : GetFrame().findChildren<QHeaderView*>()) {
        if (!captions->isVisible()) continue;
        // The count before the click is kept, so the wait ends with the menu of this header and
        // not with an earlier one.
        const int former = menus;
        ASSERT_TRUE(sendInput(*captions->viewport(), {"at 20,8", "click 3"}));
        EXPECT_TRUE(waitFor([&] { return menus > former; }));
    }
    EXPECT_EQ(menus, 2); // of the tree itself and of the further columns
}

TEST_F(TreePanesTest, the_tree_follows_to_the_next_document_if_that_allows_trees) {
    ASSERT_TRUE(GetFrame().GetCommands().Run(COMMAND_PROPERTIES_PANE));
    // The document with the right comes first and the one without it second. So the loop ends with
    // a document that forbids trees, which the commands after it depend on.
    for (const std::uint32_t rights : {std::uint32_t(LIT_RIGHT_TREES), 0u}) {
        const QString name = QStringLiteral("rights%1.vrk").arg(rights);
        const LitRef<CLitVornic> core = MakeDocument();
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "P", "Only part", 0);
        TakeInEverything(*core);
        // The flag says that the record holds rights at all. With it set, a mask of 0 means that
        // nothing is granted, and not that nothing was said.
        core->GetIOManager()->m_record.m_bHasRights = true;
        core->GetIOManager()->m_record.m_nRights = rights;
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path(name), {}));
        Open(name);

        EXPECT_EQ(GetFrame().IsTabShown(CMainFrame::LIT_TAB_ASSEMBLY), rights != 0);
        EXPECT_EQ(GetTree().isVisible(), rights != 0);
        if (rights) {
            ClickRow("Only part", "click 1");
            EXPECT_TRUE(
                waitFor([this] { return GetCore().GetSelectionManager()->HasSelectedActor(); }));
        }
    }
    // The document without rights is still open. The commands must refuse to run, and the pane of
    // properties, opened at the start of the test, must have been hidden.
    for (const int command :
         {COMMAND_ASSEMBLY_TREE, COMMAND_COLLABORATION_TREE, COMMAND_BOM_TREE,
          COMMAND_SEARCH_ACTORS, COMMAND_SEARCH_NEXT_ACTOR, COMMAND_PROPERTIES_PANE})
        EXPECT_FALSE(GetFrame().GetCommands().Run(command)) << command;
    EXPECT_FALSE(GetFrame().m_pPropertiesPanel->isVisible());
}

TEST_F(TreePanesTest, search_finds_parts_by_name_by_id_and_by_a_number_as_it_is_shown) {
    // Three properties are prepared on different parts: an angle of 1.5 on the first, a count of 6
    // on the last and a tiny length of 1.18e-7 on the second. The first also gets a Gap without a
    // value, which a search has to pass by.
    const auto zenith = LitMake<CLitMetaPropertyDef>(u"Meta.Zenith");
    zenith->SetType("float");
    zenith->SetUnit("Angle");
    zenith->SetDefaultLabel("Zenith");
    GetCore().GetPropertyManager()->AddDefinition(zenith);
    const auto angle = zenith->CreateProperty();
    dynamic_cast<CLitProp<float>&>(*angle).SetValue(1.5f);
    CLitActor& part =
        *GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).front();
    part.AddMetaProperty(angle);
    const auto teeth = LitMake<CLitMetaPropertyDef>(u"Meta.Teeth");
    teeth->SetType("int");
    teeth->SetDefaultLabel("Teeth");
    GetCore().GetPropertyManager()->AddDefinition(teeth);
    const auto count = teeth->CreateProperty();
    dynamic_cast<CLitProp<std::int32_t>&>(*count).SetValue(6);
    CLitActor& gear =
        *GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).back();
    gear.AddMetaProperty(count);
    const auto gap = LitMake<CLitMetaPropertyDef>(u"Meta.Gap");
    gap->SetType("float");
    gap->SetDefaultLabel("Gap");
    GetCore().GetPropertyManager()->AddDefinition(gap);
    const auto none = gap->CreateProperty(), narrow = gap->CreateProperty();
    dynamic_cast<CLitProp<float>&>(*narrow).SetValue(1.18e-7f);
    part.AddMetaProperty(none);
    CLitActor& close = *GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY)[1];
    close.AddMetaProperty(narrow);

    // True as soon as exactly one group is selected and has this name. A search shows its hit by
    // selecting it, so the selection before a search must differ from the expected hit.
    const auto finds = [this](const QString& name) {
        return waitFor([&] {
            const CLitKAssyGroup* const part =
                GetCore().GetSelectionManager()->GetSingleSelectedGroup();
            return part && part->GetDisplayName() == name;
        });
    };
    ASSERT_TRUE(sendInput(GetFrame(), {"key ctrl+f"}));
    CLitDlgFindActor* dialog = nullptr;
    ASSERT_TRUE(waitFor(
        [&] { return dialog = dynamic_cast<CLitDlgFindActor*>(QApplication::activeWindow()); }));
    // Return is pressed twice, so the search goes on from its first hit to the second one, Coil 2.
    ASSERT_TRUE(sendInput(*dialog, {"key c o i l Return Return"}));
    EXPECT_TRUE(finds("Coil 2"));
    const ScriptedPrompts prompts;
    // The letter is added to the text that is still in the field, which makes it coils. The
    // prompts are scripted from here on, so the message is recorded and doesn't wait for a user.
    ASSERT_TRUE(sendInput(*dialog, {"key s", "key Return"}));
    EXPECT_TRUE(waitFor([&] { return prompts.texts == QStringList("coils was not found."); }));
    for (const auto& [copied, name] :
         {std::pair("Rotor core\r\n", "Rotor core"), {"Fan cover ", "Fan cover"}}) {
        // Copied text often ends with a line break or a blank. The names are expected without
        // them, so the search must cut them off.
        QApplication::clipboard()->setText(copied);
        ASSERT_TRUE(sendInput(*dialog, {"key ctrl+a ctrl+v Return"}));
        EXPECT_TRUE(finds(name)) << copied;
    }

    // By the identifier; the keys go on searching with the dialog closed.
    FindControl(*dialog, CLitDlgFindActor::ID_PROPERTY)->setFocus();
    // The list of properties has the focus, so the key b chooses an entry there and the text stays
    // 13.
    FindControl<QComboBox>(*dialog, CLitDlgFindActor::ID_TEXT)->setEditText("13");
    ASSERT_TRUE(sendInput(*dialog, {"key b", "key Escape"}));
    ASSERT_TRUE(
        waitFor([&] { return dialog->isHidden() && QApplication::activeWindow() == &GetFrame(); }));
    // Brings the states of the commands up to date after the dialog has closed, so that F3 doesn't
    // depend on when that would happen by itself.
    GetFrame().GetCommands().UpdateStates();
    ASSERT_TRUE(sendInput(GetFrame(), {"key F3"}));
    EXPECT_TRUE(finds("Fan cover"));

    ASSERT_TRUE(sendInput(GetFrame(), {"key ctrl+f"}));
    ASSERT_TRUE(waitFor([&] { return dialog->isActiveWindow(); }));
    FindControl(*dialog, CLitDlgFindActor::ID_PROPERTY)->setFocus();
    FindControl<QComboBox>(*dialog, CLitDlgFindActor::ID_TEXT)->setEditText("9 0");
    // End goes to the list of properties again and takes its last entry. A number is wanted there,
    // so neither 9 0 nor a length such as 1.5 mm can be searched for.
    ASSERT_TRUE(sendInput(*dialog, {"key End"}));
    EXPECT_TRUE(waitFor([&] { return !dialog->CanSearch(); }));
    FindControl<QComboBox>(*dialog, CLitDlgFindActor::ID_TEXT)->setEditText("1.5 mm");
    EXPECT_FALSE(dialog->CanSearch());
    CLitKUnitManager& units = *GetCore().GetUnitManager();
    // 1.5 rad are 85.943... degrees, which are shown as 85.94 with two places and as 85.9 with
    // one. Each text has to match the value as it is shown with that precision, or with its unit
    // written out.
    for (const char* const zenith : {"85.94", "1.5 rad", "85.9"}) {
        CLitUnit shown = units.GetAngleUnit();
        shown.m_nPrecision = zenith == std::string("85.9") ? 1 : 2;
        units.SetAngleUnit(shown);
        // Selecting another part first makes sure that the wait isn't satisfied by the hit of the
        // round before.
        GetCore().GetSelectionManager()->Select(&gear);
        FindControl<QComboBox>(*dialog, CLitDlgFindActor::ID_TEXT)->setEditText(zenith);
        ASSERT_TRUE(sendInput(*dialog, {"key Return"}));
        EXPECT_TRUE(finds(part.GetDisplayName())) << zenith;
    }

    auto& properties = *FindControl<QComboBox>(*dialog, CLitDlgFindActor::ID_PROPERTY);
    properties.setCurrentIndex(properties.findData(teeth->GetName()));
    // setCurrentIndex doesn't emit activated, which Qt keeps for a choice by the user, so the
    // signal is sent by hand.
    emit properties.activated(properties.currentIndex());
    auto& operators = *FindControl<QComboBox>(*dialog, CLitDlgFindActor::ID_OPERATOR);
    operators.setCurrentIndex(operators.findData(LIT_OPERATOR_SUP));
    // The property is an integer, the limit isn't: 6 is greater than 5.5, but it wouldn't be if
    // the text were rounded to 6.
    FindControl<QComboBox>(*dialog, CLitDlgFindActor::ID_TEXT)->setEditText("5.5");
    ASSERT_TRUE(sendInput(*dialog, {"key Return"}));
    EXPECT_TRUE(finds(gear.GetDisplayName()));

    properties.setCurrentIndex(properties.findData(gap->GetName()));
    emit properties.activated(properties.currentIndex());
    operators.setCurrentIndex(operators.findData(LIT_OPERATOR_EQUAL));
    FindControl<QComboBox>(*dialog, CLitDlgFindActor::ID_TEXT)->setEditText("1.18e-07");
    ASSERT_TRUE(sendInput(*dialog, {"key Return"}));
    EXPECT_TRUE(finds(close.GetDisplayName()));
    // The settings are one instance for the whole process, so the next tests would otherwise start
    // with what this one has left in them.
    CLitGUISettings::Instance().SetDefaults();
}

} // namespace
