/*
 * Checks when the player asks about unsaved work, what a save writes into the document and its
 * views, and what is there when the file is opened again. Most tests open a sample, change it
 * through commands as a user would, save with scripted answers in m_prompts, and compare the
 * reopened document with what was expected. They tell real edits from looks, such as parts hidden
 * for a moment, and changes by the user from those of a script, which runs while a
 * platform::Unattended object lives. Opening a document replaces its actors and views, so they are
 * looked up by name again after it. The order of steps matters, since a question that was answered
 * isn't put again until something changes.
 */
#include "engine/actors/ground/LitActorGround.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/values/LitLink.h"
#include "gui/panels/dialogs/LitActorSearch.h"
#include "gui/panels/LitMarkerListCtrl.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "gui/panels/trees/LitBOMTreeCtrl.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <QFileInfo>
#include <QStatusBar>

#include <gtest/gtest.h>

#include <array>

using enum platform::PromptAnswer;

namespace {

const QString LABEL = QStringLiteral("Callout 1");

class UnsavedWorkTest : public OpenPlayer {
protected:
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    // Looks through the actors of all categories and returns the first one with that name, or
    // null. Tests use null to see that something is deleted, and they call this again after each
    // opening, since pointers into the former document are of no use then.
    CLitActor* Find(const QString& name) {
        for (CLitActor* const actor :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (actor->GetDisplayName() == name) return actor;
        return nullptr;
    }
    // Replaces the selection with this one actor, so the commands for a selection that follow act
    // on nothing else.
    void Select(const QString& name) {
        const auto selection = LitMake<CLitSelection>();
        selection->Add(Find(name));
        GetCore().GetSelectionManager()->SetSelection(*selection);
    }
    // Goes through the commands of the user interface, so the deletion becomes a step that can be
    // undone. The check after it also requires that no second actor has the same name.
    void Delete(const QString& name) {
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).DeleteActors({Find(name)});
        ASSERT_FALSE(Find(name));
    }
    /// Through the first part that lies on the way to the right.
    void Cut() {
        // The command starts a query that ends with a click on a part. The loop presses and
        // releases the button at half the height, at 0, 40, 80 and so on, until no query is
        // active. Reaching the right edge without a hit is a failure.
        ASSERT_TRUE(Run(COMMAND_CREATE_CUTTING_PLANE));
        CLitViewport& viewport = *GetCore().GetCurrentViewport();
        for (QPoint place(0, viewport.GetSize().height() / 2);
             GetCore().GetQueryManager()->GetActiveQuery(); place.rx() += 40) {
            ASSERT_LT(place.x(), viewport.GetSize().width());
            viewport.OnLButtonDown({place, Qt::LeftButton, {}});
            viewport.OnLButtonUp({place, Qt::NoButton, {}});
        }
    }
    void MoveAndFade(const QString& name) {
        // Pushes two separate commands, a shift by 3 along x and an alpha of 120. A test that gets
        // both back with a single Undo thereby shows that leaving the view has become a step of
        // its own.
        const auto move = LitMake<CLitCmdTransform>(&GetCore());
        move->SetFromWorldMatrix({Find(name)}, sglMatrixf::translation({3, 0, 0}), {});
        GetCore().GetCommandManager()->PushCommand(move);
        const auto alpha = LitMake<CLitPropUChar>(u"Actor.Alpha");
        alpha->SetValue(120);
        const auto look = LitMake<CLitCmdChangePropertyMap>(GetCore().GetPropertyManager());
        look->GetMap().SetProperty(Find(name), alpha);
        GetCore().GetCommandManager()->PushCommand(look);
    }
    template <class List>
    bool Shows() {
        // The search goes over the common base class, and the cast picks the wanted kind of list.
        // A list that exists but is hidden doesn't count.
        return std::ranges::any_of(GetFrame().findChildren<QListWidget*>(), [](const auto* list) {
            return dynamic_cast<const List*>(list) && list->isVisible();
        });
    }
    // Gives the row of the first selected view. value(0) returns an invalid index if nothing is
    // selected, and its row is -1, the same as without a list of views.
    int GetMarkedView() {
        for (const auto* const list : GetFrame().findChildren<QListWidget*>())
            if (dynamic_cast<const CLitViewListCtrl*>(list))
                return list->selectionModel()->selectedIndexes().value(0).row();
        return -1;
    }
};

} // namespace

TEST_F(UnsavedWorkTest, the_player_asks_after_edits_alone) {
    WriteAndOpen("sample.vrk");
    // The cases are one long session and not independent: each begins with the state that the
    // former one has left. Undo after the render mode expects no question because it leads back to
    // the saved state, while Undo after a save leads away from it and asks. New cases have to fit
    // into this order.
    const struct {
        const char* m_name;
        std::function<void()> m_act;
        bool m_asks;
    } cases[] = {
        {"nothing", [] {}, false},
        {"view", [&] { Run(COMMAND_GO_TO_NEXT_VIEW); }, false},
        {"camera", [&] { Run(COMMAND_ZOOM_FIT_ALL); }, false},
        {"selection", [&] { Select("Cable gland"); }, false},
        {"visibility", [&] { Run(COMMAND_HIDE_SELECTION); }, false},
        {"view with labels", [&] { Run(COMMAND_GO_TO_NEXT_VIEW), Run(COMMAND_GO_TO_NEXT_VIEW); },
         false},
        {"one part alone", [&] { Select("Cable gland"), Run(COMMAND_ISOLATE_SELECTION); }, false},
        {"everything", [&] { Run(COMMAND_SHOW_ALL); }, false},
        {"lens", [&] { Run(COMMAND_DIGGER), Run(COMMAND_DIGGER); }, false},
        {"render mode", [&] { Run(COMMAND_RENDER_WIREFRAME); }, true},
        {"former render mode", [&] { Run(COMMAND_UNDO); }, false},
        {"time", [&] { Run(COMMAND_REWIND); }, false},
        {"render mode in the animation", [&] { Run(COMMAND_RENDER_WIREFRAME); }, false},
        {"visibility in the animation", [&] { Run(COMMAND_SHOW_ALL); }, false},
        {"as before", [&] { Run(COMMAND_UNDO); }, false},
        {"deletion", [&] { Delete(LABEL); }, true},
        {"undo", [&] { Run(COMMAND_UNDO); }, false},
        {"redo", [&] { Run(COMMAND_REDO); }, true},
        {"save without what was hidden in views",
         [&] { m_prompts.answers = {platform::PromptAnswer::No}, Run(COMMAND_SAVE); }, false},
        {"undo after the save", [&] { Run(COMMAND_UNDO); }, true},
        {"save again", [&] { Run(COMMAND_SAVE); }, false},
        {"one part alone again", [&] { Select("Cable gland"), Run(COMMAND_ISOLATE_SELECTION); },
         false},
        {"save the look", [&] { Run(COMMAND_SAVE); }, false},
        {"back from the look", [&] { Run(COMMAND_UNDO); }, false},
        {"and forth", [&] { Run(COMMAND_REDO); }, false},
        {"everything again", [&] { Run(COMMAND_SHOW_ALL); }, false},
        {"filter of the table", [&] { Run(COMMAND_SHOW_VISIBLE_ACTORS_ONLY); }, true},
        {"save the filter", [&] { Run(COMMAND_SAVE); }, false},
        {"order of the table",
         [&] {
             // The handler is called directly with a column and a direction. The cast leaves out
             // the other trees of the frame.
             for (auto* const tree : GetFrame().findChildren<QTreeView*>())
                 if (auto* const table = dynamic_cast<CLitBOMTreeCtrl*>(tree))
                     table->OnSortChanged(1, false);
         },
         true},
        {"save the order", [&] { Run(COMMAND_SAVE); }, false},
        {"order of the tree", [&] { Run(COMMAND_SORT_ALPHABETICALLY); }, true},
    };
    for (const auto& [name, act, asks] : cases) {
        act();
        // What a command leaves to the event loop has to be done before the player is asked
        // whether it would put its question.
        runEvents();
        EXPECT_EQ(AsksOnClosing(), asks) << name;
    }
}

TEST_F(UnsavedWorkTest, what_the_key_for_annotations_has_hidden_is_there_when_it_is_opened) {
    WriteAndOpen("sample.vrk");
    const QString section = "Cutting plane 1";
    std::vector<QString> shown;
    // Makes everything visible, the section by a command of its own, and notes the names of the
    // visible annotations and sections. Names are kept because the list is compared again with a
    // document that has been reopened.
    const auto showAll = [&] {
        Run(COMMAND_SHOW_ALL);
        Select(section);
        Run(COMMAND_SHOW_SELECTION);
        shown.clear();
        for (const CLitActor* const actor :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if ((actor->IsAnnotationKind() || actor->IsCuttingPlane()) && actor->IsVisible())
                shown.push_back(actor->GetDisplayName());
        // The list must hold the section and at least one annotation. all_of is true for an empty
        // list, so areShown would otherwise prove nothing.
        ASSERT_GT(std::ranges::count(shown, section), 0);
        ASSERT_GT(shown.size(), 1u);
    };
    const auto areShown = [&] {
        return std::ranges::all_of(shown,
                                   [this](const QString& name) { return Find(name)->IsVisible(); });
    };
    const auto saveAndOpen = [this] {
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
        Open("sample.vrk");
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        ASSERT_TRUE(waitFor([this] { return GetCore().GetCurrentViewport()->WasPainted(); }));
    };
    // What only the view shows with which the document begins stays there.
    const CLitView& gears = *GetCore().GetViewportManager()->GetViews()[2];
    ASSERT_EQ(GetCore().GetSceneManager()->ApplyStartView(gears.GetName()), &gears);
    CLitActor* const label = Find("Label Planet gear z18");
    // The key is pressed once per round, so the label is shown, hidden and shown again. After the
    // third press it is hidden, and the fourth one below shows it again.
    for (const bool isShown : {true, false, true}) {
        EXPECT_EQ(label->IsVisible(), isShown);
        Run(COMMAND_TOGGLE_COLLABORATION);
    }
    Run(COMMAND_TOGGLE_COLLABORATION);
    EXPECT_TRUE(label->IsVisible());
    // The label belongs to the view alone. At the start of the animation it is hidden again, so
    // the key hasn't made it visible outside its view.
    Run(COMMAND_REWIND);
    EXPECT_FALSE(label->IsVisible());

    showAll();
    Run(COMMAND_TOGGLE_COLLABORATION);
    ASSERT_FALSE(areShown());
    // Other commands for visibility follow the key before the save. They must not make the save
    // forget that the annotations were hidden by the key alone.
    Select("Ring gear z54");
    Run(COMMAND_ISOLATE_SELECTION);
    Run(COMMAND_SHOW_ALL_GEOMETRY);
    saveAndOpen();
    EXPECT_TRUE(areShown());

    // In the view with which a document begins, too.
    CLitView* const start = GetCore().GetSceneManager()->ApplyStartView({});
    showAll();
    GetCore().GetViewManager()->m_shownForLook.Keep(GetCore());
    Run(COMMAND_TOGGLE_COLLABORATION);
    // Going to the start of the animation leaves the annotations hidden. Choosing the view of the
    // start has to bring them all back.
    Run(COMMAND_REWIND);
    EXPECT_FALSE(areShown());
    CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).ApplyView(*start);
    EXPECT_TRUE(areShown());

    // A section takes the place of one that is only switched off.
    Run(COMMAND_REWIND);
    ASSERT_FALSE(Find(section)->IsVisible());
    const auto& planes = GetCore().GetViewportManager()->GetCuttingPlanes();
    // The sections of the document are switched off at this point. A new cut becomes the one
    // section in the list, and a further cut takes its place instead of adding to it.
    Cut();
    ASSERT_EQ(planes.size(), 1u);
    const CLitActor* const first = planes.front().get();
    Cut();
    ASSERT_EQ(planes.size(), 1u);
    // With the newer section deleted, the key leaves one section in the list again, and it is the
    // very object of the first cut. The file then has one section too.
    Delete(planes.front()->GetDisplayName());
    Run(COMMAND_TOGGLE_COLLABORATION);
    ASSERT_EQ(planes.size(), 1u);
    EXPECT_EQ(planes.front().get(), first);
    saveAndOpen();
    EXPECT_EQ(GetCore().GetViewportManager()->GetCuttingPlanes().size(), 1u);

    // A script means it.
    showAll();
    {
        // The object covers just this call. What is hidden while it lives counts as wanted by a
        // script, so the save keeps it and nothing from the list is visible after opening.
        const platform::Unattended script([](const QString&) {});
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).ToggleCollaboration();
    }
    saveAndOpen();
    EXPECT_FALSE(std::ranges::any_of(
        shown, [this](const QString& name) { return Find(name)->IsVisible(); }));
}

TEST_F(UnsavedWorkTest, a_view_takes_what_was_changed_in_it_when_the_user_saves_and_wants_that) {
    WriteAndOpen("sample.vrk");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    // The answers also say how many questions are expected: none for an empty list and one for a
    // single answer. The save must succeed unless the answer is Cancel.
    const auto save = [this](const std::deque<platform::PromptAnswer>& answers) {
        m_prompts.texts.clear();
        m_prompts.answers = answers;
        EXPECT_EQ(GetFrame().GetView()->OnFileSave(), answers != std::deque{Cancel});
        EXPECT_EQ(m_prompts.texts.size(), answers.size());
    };
    const QString part = "Cable gland";
    const auto show = [this](CLitView& view) {
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).ApplyView(view);
    };
    // Moves the part by a distance from where it is, through the history, as a tool would.
    // getPlace reads the x that results.
    const auto move = [&](float distance) {
        const auto command = LitMake<CLitCmdTransform>(&GetCore());
        command->SetFromWorldMatrix({Find(part)}, sglMatrixf::translation({distance, 0, 0}), {});
        GetCore().GetCommandManager()->PushCommand(command);
    };
    const auto getPlace = [&] { return Find(part)->GetWorldFrame().GetOrigin().x; };
    const auto set = [this](const LitRef<CLitProperty>& value) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(GetCore().GetPropertyManager());
        command->GetMap().SetProperty(GetCore().GetCurrentViewport(), value);
        GetCore().GetCommandManager()->PushCommand(command);
    };
    const auto isGroundShown = [this] {
        return GetCore().GetSceneManager()->GetEnvironmentActor()->IsShown();
    };
    std::vector<CLitView*> views;
    GetCore().GetViewportManager()->CollectUserViews(views);
    // Moving the camera in a view is no change to it, so no view may lead to a question after a
    // zoom.
    for (CLitView* const view : views) {
        SCOPED_TRACE(view->GetDisplayName().toStdString());
        show(*view);
        Run(COMMAND_ZOOM_FIT_ALL);
        save({});
    }
    const auto green = LitMake<CLitPropColor>(u"Viewport.Bk.Color");
    green->SetValue({1, 200, 3});
    set(green);
    // After No the same colour isn't asked about a second time. It stays on the viewport, though,
    // and the next question covers it together with the light.
    save({No});
    save({});
    const auto light = LitMake<CLitPropUChar>(u"Viewport.Lights.Diffuse");
    light->SetValue(220);
    set(light);
    Run(COMMAND_RENDER_ILLUSTRATION);
    save({Yes});
    // Return has no answer of its own in this question, unlike in the one about a hidden part
    // further down, where it means No.
    EXPECT_FALSE(m_prompts.prompts.back().onReturn);
    save({});
    const bool hasGround = isGroundShown();
    // The ground is a further kind of change that a view can take. The next save asks once and the
    // one after it doesn't.
    Run(COMMAND_GROUND);
    EXPECT_NE(isGroundShown(), hasGround);
    save({Yes});
    save({});
    Open("sample.vrk");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    // The pointers collected before belong to the document that was open then, so the list is
    // emptied and filled again.
    views.clear();
    GetCore().GetViewportManager()->CollectUserViews(views);
    show(*views.back());
    // Both values are expected, the colour too, although its first question was answered with No:
    // the later Yes took the view as it was by then.
    for (const LitRef<CLitProperty>& value :
         {LitRef<CLitProperty>(green), LitRef<CLitProperty>(light)})
        EXPECT_TRUE(GetCore()
                        .GetCurrentViewport()
                        ->GetPropertyById(value->GetNameID())
                        ->IsEqual(value.get()));

    CLitView& first = *GetCore().GetViewportManager()->GetFirstUserView();
    show(first);
    Run(COMMAND_SHOW_ALL);
    const float before = getPlace();
    move(3);
    // Cancel stops the save and settles nothing, so the same question comes again with the next
    // save. No settles it, and the third save is silent.
    save({Cancel});
    save({No});
    save({});
    // The answer was for what was shown then.
    show(first);
    Run(COMMAND_SHOW_ALL);
    move(3);
    save({No});
    save({});
    const QString other = "Motor housing";
    EXPECT_TRUE(Find(other)->IsVisible());
    Select(other);
    Run(COMMAND_HIDE_SELECTION);
    // The move was refused just before and the hiding is accepted now. In the reopened file the
    // other part is hidden, while the moved one is back at the x noted at the beginning.
    save({Yes});
    // It may have been for a look. The question isn't about the place.
    EXPECT_EQ(m_prompts.prompts.back().onReturn, No);
    save({});
    Open("sample.vrk");
    show(*GetCore().GetViewportManager()->GetFirstUserView());
    EXPECT_FALSE(Find(other)->IsVisible());
    EXPECT_NEAR(getPlace(), before, 1e-3);
}

TEST_F(UnsavedWorkTest, a_look_that_a_view_has_ended_is_saved_if_the_user_wants_that) {
    const QString part = "Ring gear z54", other = "Cable gland";
    const auto showView = [this] {
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
            .ApplyView(*GetCore().GetViewportManager()->GetFirstUserView());
    };
    // Tries to save with one prepared answer and returns how many questions came. An answer that
    // wasn't needed is replaced at the next call.
    const auto countQuestions = [this](platform::PromptAnswer answer) {
        m_prompts.texts.clear();
        m_prompts.answers = {answer};
        EXPECT_EQ(GetFrame().GetView()->OnFileSave(), answer != Cancel);
        return m_prompts.texts.size();
    };
    // A second way to hide the other parts: the search for a name with m_bHideOthers set. It has
    // to be treated like isolating the selection.
    const auto search = [&] {
        LitActorSearch search;
        const auto name = LitMake<CLitPropString>(u"Actor.Name");
        name->SetValue(part);
        search.m_reference = name;
        search.m_bHideOthers = true;
        EXPECT_TRUE(search.Run(FindPane<CLitAssemblyTreeCtrl>(), LitActorSearch::Way::ALL));
    };
    // Covers No after isolating, No after the search, and Yes after isolating. With No the file is
    // expected to stay whole, which isWhole stands for in the checks below.
    for (const auto& [answer, isSearch] : {std::pair(No, false), {No, true}, {Yes, false}}) {
        const bool isWhole = answer == No;
        WriteAndOpen("sample.vrk");
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        Select(part);
        if (isSearch)
            search();
        else
            Run(COMMAND_ISOLATE_SELECTION);
        EXPECT_FALSE(Find(other)->IsVisible());
        // Choosing the view ends the look, and everything is visible again. The save still has to
        // ask about the parts that were hidden until then.
        showView();
        EXPECT_TRUE(Find(other)->IsVisible());
        EXPECT_EQ(countQuestions(Cancel), 1);
        EXPECT_EQ(countQuestions(answer), 1);
        EXPECT_EQ(m_prompts.prompts.back().onReturn, No);
        EXPECT_EQ(countQuestions(answer), 0);
        // Two steps back and two forward lead to the same state. After No the question comes
        // again, because the look has been there once more, and after Yes there is nothing left to
        // ask.
        for (const int command : {COMMAND_UNDO, COMMAND_UNDO, COMMAND_REDO, COMMAND_REDO})
            Run(command);
        EXPECT_EQ(countQuestions(answer), isWhole ? 1 : 0);
        // The user goes on with what he sees.
        Run(COMMAND_REWIND);
        EXPECT_FALSE(Find(other)->IsVisible());
        Open("sample.vrk");
        EXPECT_EQ(Find(other)->IsVisible(), isWhole);
        // What is as it was needs no question.
        Select(part);
        // Hiding and taking it back leaves nothing changed, so changing to the view afterwards
        // must not cause a question.
        Run(COMMAND_HIDE_SELECTION);
        Run(COMMAND_UNDO);
        showView();
        EXPECT_EQ(countQuestions(answer), 0);
    }
}

TEST_F(UnsavedWorkTest, a_document_opens_without_what_was_hidden_for_a_look) {
    const QString part = "Cable gland", other = "Ring gear z54";
    // Saves as a script does, with nobody there to answer. What the user had hidden for a look has
    // to stay out of the file without a question.
    const auto saveByPage = [this] {
        const platform::Unattended script([](const QString&) {});
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    };
    // Each case is a way to save, with m_bHidden telling whether the other part is hidden in the
    // file afterwards. That is so in two cases: the user says Yes, or a script has hidden the part
    // itself.
    const struct {
        const char* m_name;
        std::function<void()> m_save;
        bool m_bHidden;
    } cases[] = {{"closing",
                  [&] {
                      // Closing asks twice, first whether to save and then whether to keep what is
                      // hidden. The frame is shown again because the next cases go on with the
                      // same player.
                      m_prompts.answers = {platform::PromptAnswer::Save, No};
                      GetFrame().close();
                      EXPECT_TRUE(waitFor([this] { return GetFrame().isHidden(); }));
                      EXPECT_EQ(m_prompts.prompts.back().onReturn, No);
                      GetFrame().show();
                  },
                  false},
                 {"the user wants it", [&] { m_prompts.answers = {Yes}, Run(COMMAND_SAVE); }, true},
                 {"a page saves", saveByPage, false},
                 {"the view has another name by then",
                  [&] {
                      // What was hidden for a look has to be recognised by something other than
                      // the name of the view, which changes here between the hiding and the save.
                      const auto rename =
                          LitMake<CLitCmdChangeListViews>(GetCore().GetViewportManager());
                      rename->RenameView(GetCore().GetCurrentView(), "Overview");
                      GetCore().GetCommandManager()->PushCommand(rename);
                      saveByPage();
                  },
                  false},
                 {"a copy was kept in an emergency",
                  [&] {
                      // Writing the emergency copy must not count as the save that settles the
                      // look, so the normal save after it still leaves the look out.
                      const QString kept = GetFrame().GetView()->KeepUnsavedWork();
                      EXPECT_TRUE(QFileInfo::exists(kept));
                      saveByPage();
                  },
                  false},
                 {"a page means it",
                  [&] {
                      {
                          // The part is already hidden by the user's look, so the script shows it
                          // first and then hides it. The hiding is thereby its own and has to be
                          // saved.
                          const platform::Unattended script([](const QString&) {});
                          Select(other);
                          Run(COMMAND_SHOW_SELECTION);
                          Run(COMMAND_HIDE_SELECTION);
                      }
                      saveByPage();
                  },
                  true}};
    for (const bool isInStartView : {false, true})
        for (const auto& [name, save, isHidden] : cases) {
            SCOPED_TRACE(name);
            SCOPED_TRACE(isInStartView);
            WriteAndOpen("sample.vrk");
            GetCore().GetViewportManager()->SetCameraSmoothTime(0);
            if (isInStartView) GetCore().GetSceneManager()->ApplyStartView({});
            Select(part);
            Run(COMMAND_ISOLATE_SELECTION);
            // He goes on for a long time.
            GetCore().GetCommandManager()->ClearHistory();
            // A real edit next to the look. The label must be missing in the file in each case,
            // whatever becomes of the hidden parts.
            Delete(LABEL);
            save();
            // Leaving the look out of the file must not change what the user sees, so the part is
            // still hidden right after the save.
            EXPECT_FALSE(Find(other)->IsVisible());
            Open("sample.vrk");
            if (isInStartView) GetCore().GetSceneManager()->ApplyStartView({});
            EXPECT_EQ(Find(other)->IsVisible(), !isHidden);
            EXPECT_FALSE(Find(LABEL));
        }
}

TEST_F(UnsavedWorkTest, new_labels_are_saved_also_after_a_hidden_one_is_gone) {
    WriteAndOpen("sample.vrk");
    ASSERT_TRUE(waitFor([this] { return GetCore().GetCurrentViewport()->WasPainted(); }));
    // Builds a label at a fixed pixel and creates it in one composite step, so it can be undone
    // like one that a user has made.
    const auto make = [this](const QString& name) {
        const auto label = CLitQueryText1Point::BuildLabel(
            {*GetCore().GetCurrentViewport(), QPoint(300, 200), LitPlacement::DOCUMENT},
            LitReference::MakePoint({}, nullptr), LitLabelMode::LABEL);
        label->SetDisplayName(name);
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(GetCore());
        AppendCreation(*step, GetCore(), std::array<CLitActor*, 1>{label.get()});
        CommitStep(GetCore(), step);
    };
    make("Hidden");
    Select("Hidden");
    Run(COMMAND_HIDE_SELECTION);
    m_prompts.answers = {Yes};
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    // Undo runs until the label is gone, however many steps lie in between. Then the selection is
    // emptied, so that it no longer refers to the label either.
    while (Find("Hidden"))
        Run(COMMAND_UNDO);
    GetCore().GetSelectionManager()->SetSelection(*LitMake<CLitSelection>());
    // The first ones take the memory that has become free.
    const int count = 10;
    // A new label may get the address of the hidden one. If the document remembered hidden actors
    // by address alone, such a label would be taken for hidden and be missing or cause a question.
    for (int i = 0; i < count; ++i)
        make(QString::number(i));
    m_prompts.texts.clear();
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    EXPECT_EQ(m_prompts.texts, QStringList());
    Open("sample.vrk");
    for (int i = 0; i < count; ++i)
        EXPECT_TRUE(Find(QString::number(i))->IsVisible()) << i;
}

TEST_F(UnsavedWorkTest, a_section_is_saved_as_it_was_left) {
    // Returns a reference to the list of the current core. The return type is needed, since a
    // lambda with plain auto would return a copy. The list is fetched at each use because the core
    // may change with Open.
    const auto getSections = [this]() -> const auto& {
        return GetCore().GetViewportManager()->GetCuttingPlanes();
    };
    const auto show = [this] {
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
            .ApplyView(*GetCore().GetViewportManager()->GetFirstUserView());
    };
    const auto open = [this] {
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        ASSERT_TRUE(waitFor([this] { return GetCore().GetCurrentViewport()->WasPainted(); }));
    };
    // The four rounds combine a section made in a view or outside of one with one left on or
    // switched off. A section that the file doesn't have yet is saved as it was left and without a
    // question. If it was off, the list is empty after opening.
    for (const bool isInView : {false, true})
        for (const bool isOff : {false, true}) {
            SCOPED_TRACE(isInView);
            SCOPED_TRACE(isOff);
            WriteAndOpen("sample.vrk");
            open();
            if (isInView) show();
            Cut();
            Select(getSections().front()->GetDisplayName());
            if (isOff) Run(COMMAND_HIDE_SELECTION);
            EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
            EXPECT_EQ(m_prompts.texts, QStringList());
            Open("sample.vrk");
            open();
            if (isInView) show();
            EXPECT_EQ(getSections().empty(), isOff);
        }
    // What the file has is switched off for a look.
    WriteAndOpen("sample.vrk");
    open();
    Cut();
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    Select(getSections().front()->GetDisplayName());
    Run(COMMAND_HIDE_SELECTION);
    // This section was already in the file when it was switched off. That may be just a look, so
    // the user is asked, and after No the section is there again when the file is opened.
    m_prompts.answers = {No};
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    EXPECT_EQ(m_prompts.texts.size(), 1);
    Open("sample.vrk");
    EXPECT_FALSE(getSections().empty());
}

TEST_F(UnsavedWorkTest, the_view_of_the_start_is_whole_when_it_is_chosen) {
    const QString hidden = "Ring gear z54";
    WriteAndOpen("sample.vrk");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    CLitView& start = *GetCore().GetSceneManager()->ApplyStartView({});
    Select(hidden);
    Run(COMMAND_HIDE_SELECTION);
    CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).ApplyView(start);
    EXPECT_TRUE(Find(hidden)->IsVisible());
    // The history holds two steps, the hiding and the choice of the view. One Undo makes the part
    // hidden again, the second shows it as at the beginning, and Redo goes through the same states
    // forward.
    for (const auto& [command, isShown] : {std::pair(COMMAND_UNDO, false),
                                           {COMMAND_UNDO, true},
                                           {COMMAND_REDO, false},
                                           {COMMAND_REDO, true},
                                           {COMMAND_UNDO, false}}) {
        Run(command);
        EXPECT_EQ(Find(hidden)->IsVisible(), isShown);
        // The view keeps its own list of what is shown. It has to follow each step together with
        // the part, or the view would hide or show the wrong thing when it is chosen next.
        EXPECT_EQ(start.StateContains(LIT_MODE_SHOWN, Find(hidden)), isShown);
    }
}

TEST_F(UnsavedWorkTest, only_looks_are_asked_about_and_left_out) {
    const QString shown = "Cable gland", hidden = "Ring gear z54", section = "Cutting plane 1";
    const auto open = [this] {
        Open("sample.vrk");
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        ASSERT_TRUE(waitFor([this] { return GetCore().GetCurrentViewport()->WasPainted(); }));
    };
    // Returns the questions joined into one text, so an empty string means that none was put.
    const auto save = [this](platform::PromptAnswer answer) {
        m_prompts.texts.clear();
        m_prompts.answers = {answer};
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
        return m_prompts.texts.join(' ');
    };
    const auto showAllInView = [this] {
        const auto& views = GetCore().GetViewportManager()->GetViews();
        const auto view = std::ranges::find(views, "All", &CLitView::GetDisplayName);
        ASSERT_TRUE(view != views.end());
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).ApplyView(**view);
    };
    // Asked for anew each time, because the table belongs to the document that is open at that
    // moment.
    const auto findTable = [this] {
        return static_cast<CLitActor*>(GetCore().GetBOMManager()->GetBOMImage());
    };
    WriteAndOpen("sample.vrk");
    Select(section);
    Run(COMMAND_SHOW_SELECTION);
    const auto show = LitMake<CLitCmdChangeVisibility>(GetCore().GetViewportManager());
    show->SetActorVisibility(findTable(), LIT_MODE_SHOWN);
    GetCore().GetCommandManager()->PushCommand(show);
    // The view All is captured while the section and the table are visible and before any part is
    // hidden. Applying it later ends each look in one step.
    GetCore().GetViewportManager()->GetViews().AddUnique(
        GetCore().GetViewManager()->CaptureView(*GetCore().GetCurrentViewport(), "All", false));
    // After Yes the first part is hidden in the file. The next round so starts with something that
    // can be shown for a look as well as something that can be hidden.
    Select(shown);
    Run(COMMAND_HIDE_SELECTION);
    EXPECT_TRUE(save(Yes).contains(shown));

    open();
    ASSERT_FALSE(Find(shown)->IsVisible());
    Select(shown);
    Run(COMMAND_SHOW_SELECTION);
    Select(hidden);
    Run(COMMAND_HIDE_SELECTION);
    showAllInView();
    // One part was shown and another one hidden before the view changed both. The question counts
    // them together, and after No the file keeps its former state for both: the first stays hidden
    // and the second visible.
    EXPECT_TRUE(save(No).contains(shown + " and 1 more"));
    open();
    EXPECT_FALSE(Find(shown)->IsVisible());
    EXPECT_TRUE(Find(hidden)->IsVisible());

    // A section that another one replaces, and a table that is deleted
    ASSERT_TRUE(Find(section)->IsVisible());
    ASSERT_TRUE(findTable()->IsVisible());
    // Replacing a section and deleting a table are edits and not looks. Even though the view shows
    // both again, nothing is asked, and neither is visible in the reopened document.
    Cut();
    CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).DeleteActors({findTable()});
    showAllInView();
    EXPECT_TRUE(Find(section)->IsVisible());
    EXPECT_TRUE(findTable()->IsVisible());
    EXPECT_EQ(save(No), "");
    open();
    EXPECT_FALSE(Find(section)->IsVisible());
    EXPECT_FALSE(findTable()->IsVisible());

    // Each part is asked about that Undo has hidden again since the last question.
    for (const bool isInView : {false, true}) {
        SCOPED_TRACE(isInView);
        if (isInView) Run(COMMAND_GO_TO_NEXT_VIEW);
        // Hiding the part and showing everything cancel each other for this part, so the first
        // question is about other things. Undo then hides it again, and the next save has to name
        // it, but just once.
        Select(hidden);
        Run(COMMAND_HIDE_SELECTION);
        Run(COMMAND_SHOW_ALL);
        const QString question = save(No);
        EXPECT_FALSE(question.isEmpty() || question.contains(hidden));
        Run(COMMAND_UNDO);
        EXPECT_TRUE(save(No).contains(hidden));
        EXPECT_EQ(save(No), "");
    }
}

TEST_F(UnsavedWorkTest, a_changed_view_goes_on_to_show_what_was_hidden_there_for_a_look) {
    const QString moved = "Cable gland", hidden = "Ring gear z54", more = "Motor housing";
    WriteAndOpen("sample.vrk");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    const auto show = [this](std::size_t place) {
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
            .ApplyView(*GetCore().GetViewportManager()->GetViews()[place]);
    };
    const auto hide = [this](const QString& part) {
        Select(part);
        Run(COMMAND_HIDE_SELECTION);
    };
    // Answers Yes if it is asked and returns the number of questions, so 0 means that the save had
    // nothing to ask.
    const auto save = [this] {
        m_prompts.texts.clear();
        m_prompts.answers = {Yes};
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
        return m_prompts.texts.size();
    };
    show(0);
    const float place = Find(moved)->GetWorldFrame().GetOrigin().x;
    // In the first round the view is still open at the save, in the second it was left before. The
    // moved part and the part hidden for a look have to end up the same way in both.
    for (const bool isLeft : {false, true}) {
        show(0);
        hide(hidden);
        const auto move = LitMake<CLitCmdTransform>(&GetCore());
        move->SetFromWorldMatrix({Find(moved)}, sglMatrixf::translation({1, 0, 0}), {});
        GetCore().GetCommandManager()->PushCommand(move);
        if (isLeft) show(1);
        // Whoever gives up the dialog is asked with the next save.
        m_prompts.texts.clear();
        // This save is given up in its dialog, so it fails without a question and nothing is
        // settled. The prepared No is never used, and save replaces it with Yes.
        m_prompts.answers = {No};
        EXPECT_FALSE(GetFrame().GetView()->OnFileSaveAsDialog());
        EXPECT_TRUE(m_prompts.texts.isEmpty());
        EXPECT_EQ(save(), 1);
        // The question is about the moved part. The hidden one is named in its option, and Yes by
        // itself doesn't make the view hide it.
        EXPECT_TRUE(m_prompts.prompts.back().option.contains(hidden));
        EXPECT_EQ(save(), 0);
        if (!isLeft) {
            // With something else, all of it is asked about.
            hide(more);
            m_prompts.answers = {Cancel};
            EXPECT_FALSE(GetFrame().GetView()->OnFileSave());
            EXPECT_TRUE(m_prompts.texts.back().contains(more + " and 1 more"));
        }
        show(1);
        show(0);
        EXPECT_TRUE(Find(hidden)->IsVisible());
        // The shifts add up, because the first one is saved in the view. The part stands at its
        // old x plus 1 after the first round and plus 2 after the second.
        EXPECT_NEAR(Find(moved)->GetWorldFrame().GetOrigin().x, place + (isLeft ? 2 : 1), 1e-3);
    }
}

TEST_F(UnsavedWorkTest, a_view_that_takes_parts_keeps_its_camera_and_annotations) {
    WriteAndOpen("sample.vrk");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    const auto show = [this] {
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
            .ApplyView(*GetCore().GetViewportManager()->GetViews()[2]);
    };
    show();
    const QString label = "Label Planet gear z18", part = "Ring gear z54";
    const auto getCamera = [this] {
        return GetCore().GetCurrentViewport()->GetNavigator()->GetView();
    };
    // Kept for the comparison at the end, after the camera has been moved and the file opened
    // again.
    const CLitNavigator::View camera = getCamera();
    const auto save = [this](const std::deque<platform::PromptAnswer>& answers) {
        m_prompts.texts.clear();
        m_prompts.answers = answers;
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
        EXPECT_EQ(m_prompts.texts.size(), answers.size());
    };
    ASSERT_TRUE(Find(label)->IsVisible());
    // Three things change here: the annotations through their key, the camera, and one part. The
    // question is about the part, so the view may take just that. The label and the camera have to
    // be as before when the file is opened.
    Run(COMMAND_TOGGLE_COLLABORATION);
    ASSERT_FALSE(Find(label)->IsVisible());
    Run(COMMAND_ZOOM_FIT_ALL);
    Select(part);
    Run(COMMAND_HIDE_SELECTION);
    save({Yes});
    Open("sample.vrk");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    show();
    EXPECT_FALSE(Find(part)->IsVisible());
    EXPECT_TRUE(Find(label)->IsVisible());
    EXPECT_TRUE(getCamera().LooksLike(camera));
}

TEST_F(UnsavedWorkTest, a_view_keeps_annotations_that_are_only_hidden_by_their_key) {
    WriteAndOpen("sample.vrk");
    const QString label = "Label Planet gear z18";
    const auto show = [&] {
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
            .ApplyView(*GetCore().GetViewportManager()->GetViews()[2]);
        EXPECT_TRUE(Find(label)->IsVisible());
    };
    show();
    Run(COMMAND_TOGGLE_COLLABORATION);
    ASSERT_FALSE(Find(label)->IsVisible());
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    EXPECT_EQ(m_prompts.texts, QStringList());
    // The copy for an emergency is checked like the normal file. Just its file name is used, since
    // Open is given names in this test and not paths.
    const QString rescued = QFileInfo(GetFrame().GetView()->KeepUnsavedWork()).fileName();
    for (const QString& file : {QStringLiteral("sample.vrk"), rescued}) {
        SCOPED_TRACE(file.toStdString());
        Open(file);
        show();
    }
}

TEST_F(UnsavedWorkTest,
       who_leaves_a_view_with_changed_parts_is_told_and_gets_them_back_with_one_undo) {
    WriteAndOpen("sample.vrk");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    const CLitView& view = *GetCore().GetViewportManager()->GetFirstUserView();
    const QString part = "Cable gland";
    // Puts the place, the alpha and whether the view is current into one string. A single
    // comparison then shows whether all of it has come back.
    const auto describe = [&] {
        return QStringLiteral("%1 %2 %3")
            .arg(Find(part)->GetWorldFrame().GetOrigin().x)
            .arg(Find(part)->GetAlpha())
            .arg(GetCore().GetCurrentView() == &view);
    };
    const auto getMessage = [this] { return GetFrame().statusBar()->currentMessage(); };
    // Three ways out of a view: to the next one, to the start of the animation, and by changing
    // the mode of the core directly. Each has to tell the user and be undone in the same way.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"next view", [this] { Run(COMMAND_GO_TO_NEXT_VIEW); }},
        {"start of the animation", [this] { Run(COMMAND_REWIND); }},
        {"animation", [this] { GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE); }}};
    for (const auto& [name, leave] : ways) {
        SCOPED_TRACE(name);
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
            .ApplyView(*GetCore().GetViewportManager()->GetFirstUserView());
        // A message from the round before would otherwise satisfy the check for the name of the
        // view.
        GetFrame().statusBar()->clearMessage();
        MoveAndFade(part);
        const QString changed = describe();
        leave();
        EXPECT_NE(describe(), changed);
        EXPECT_TRUE(getMessage().contains(view.GetDisplayName())) << getMessage().toStdString();
        // One Undo leads back into the view with both changes in place, and the message disappears
        // because it no longer applies.
        Run(COMMAND_UNDO);
        EXPECT_EQ(describe(), changed);
        EXPECT_EQ(getMessage(), "");
    }
}

TEST_F(UnsavedWorkTest,
       what_is_changed_in_a_view_that_is_shown_over_the_animation_stays_out_of_it) {
    WriteAndOpen("sample.vrk");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    const QString part = "Cable gland", gear = "Ring gear z54", label = "Label Planet gear z18";
    // Covers both kinds of change, place and alpha of the part, and the visibility of the gear and
    // the label. The state of the animation is noted first, as the measure for the end of the
    // test.
    const auto describe = [&] {
        return QStringLiteral("%1 %2 %3 %4")
            .arg(Find(part)->GetWorldFrame().GetOrigin().x)
            .arg(Find(part)->GetAlpha())
            .arg(Find(gear)->IsVisible())
            .arg(Find(label)->IsVisible());
    };
    Run(COMMAND_REWIND);
    const QString animation = describe();
    // The view is shown while the core stays in animation mode. What is changed now belongs to the
    // view and must not be written into the animation.
    CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).GoToView(2);
    ASSERT_TRUE(GetCore().IsAnimationMode());
    Run(COMMAND_SHOW_ALL);
    MoveAndFade(part);
    Select(gear);
    Run(COMMAND_HIDE_SELECTION);
    const QString changed = describe();
    Run(COMMAND_UNDO);
    Run(COMMAND_REDO);
    EXPECT_EQ(describe(), changed);
    m_prompts.answers = {No};
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    // The one answer has been used, so the save has asked.
    EXPECT_TRUE(m_prompts.answers.empty());
    for (const bool plays : {false, true}) {
        if (plays) {
            // The key starts the animation and it is stopped at once. The exact state isn't
            // compared here, since the animation may have run on a little, but it must differ from
            // the changed view.
            GetCore().GetCurrentViewport()->OnKeyDown(Qt::Key_P);
            GetCore().GetKeyframer()->Stop();
        } else {
            Run(COMMAND_REWIND);
            EXPECT_EQ(describe(), animation);
        }
        EXPECT_NE(describe(), changed);
        Run(COMMAND_UNDO);
        EXPECT_EQ(describe(), changed);
    }
    Open("sample.vrk");
    Run(COMMAND_REWIND);
    EXPECT_EQ(describe(), animation);
}

TEST_F(UnsavedWorkTest, nobody_is_asked_whether_a_view_takes_what_a_script_has_changed) {
    WriteAndOpen("sample.vrk");
    CLitCommandManager& history = *GetCore().GetCommandManager();
    CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
        .ApplyView(*GetCore().GetViewportManager()->GetFirstUserView());
    // Expects a save without any question. The list is cleared afterwards so that a failure isn't
    // reported again by the next call.
    const auto save = [this](const char* when) {
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
        EXPECT_EQ(m_prompts.texts, QStringList()) << when;
        m_prompts.texts.clear();
    };
    const auto addLabel = [&] {
        const auto label = LitMake<CLitCmdChangeActors>(&GetCore());
        label->AddActor(LitMake<CLitText>(&GetCore()).get());
        history.PushCommand(label);
    };
    // The object ends with the lambda, so just these two commands count as done by a script. The
    // save that follows is one by the user.
    const auto changeAsScript = [&](const QString& hidden, float distance) {
        const platform::Unattended script([](const QString&) {});
        Select(hidden);
        Run(COMMAND_HIDE_SELECTION);
        const auto move = LitMake<CLitCmdTransform>(&GetCore());
        move->SetFromWorldMatrix({Find("Terminal lid")}, sglMatrixf::translation({distance, 0, 0}),
                                 {});
        history.PushCommand(move);
    };
    changeAsScript("Cable gland", 3);
    save("after the script");
    // An edit by the user comes after what the script did. It must not turn the earlier changes
    // into something that the user is asked about.
    addLabel();
    save("after a label");
    changeAsScript("Ring gear z54", 5);
    addLabel();
    save("after both");
}

TEST_F(UnsavedWorkTest, the_answer_decides) {
    ASSERT_TRUE(WriteSample(m_user.path("other.vrk")));
    const auto openOther = [this] {
        m_prompts.texts.clear();
        // Stands for a project that waits to be opened. Whatever the answer is, it must not be
        // left over, which the loop checks below.
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        GetFrame().OpenDocument(m_user.path("other.vrk"), false);
        EXPECT_TRUE(waitFor([this] { return !m_prompts.texts.isEmpty(); }));
        runEvents();
        EXPECT_EQ(m_prompts.texts.size(), 1);
        EXPECT_TRUE(m_prompts.texts[0].contains("sample.vrk"));
        // Pressing Return without reading must not throw the work away.
        EXPECT_NE(m_prompts.prompts.back().onReturn, Discard);
    };
    for (const platform::PromptAnswer answer : {Cancel, Save, Discard}) {
        SCOPED_TRACE(int(answer));
        WriteAndOpen("sample.vrk");
        Delete(LABEL);
        m_prompts.answers = {answer};
        openOther();
        const QString open = answer == Cancel ? "sample.vrk" : "other.vrk";
        ASSERT_TRUE(waitFor([&] { return GetFrame().GetView()->GetPath() == m_user.path(open); }));
        EXPECT_TRUE(GetFrame().windowTitle().endsWith(open));
        EXPECT_TRUE(waitFor([] { return !CLitProjectSet::Pending(); }));
        if (answer == Cancel) {
            EXPECT_FALSE(Find(LABEL));
            EXPECT_TRUE(GetCore().GetCommandManager()->CanUndo());
            // Marks the document as saved, so that opening the sample below doesn't put the
            // question once more.
            GetCore().GetCommandManager()->SetSaved();
        }
        Open("sample.vrk");
        // The sample is read from the file again. The label is missing there only if the deletion
        // was saved, so Cancel and Discard both find it.
        EXPECT_EQ(Find(LABEL) == nullptr, answer == Save);
    }
}

TEST_F(UnsavedWorkTest, an_animation_and_views_are_read_into_the_open_document) {
    WriteAndOpen("a.vrkXml");
    // The animation is kept in a file beside the document. Under another name it is no longer read
    // together with it and can be opened later on its own.
    ASSERT_TRUE(QFile::rename(m_user.path("a.vrkSce"), m_user.path("b.vrkSce")));
    QFile file(m_user.path("a.vrkXml"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    QByteArray document = file.readAll();
    // Cuts from the first opening tag to the end of the last closing one. The length is the place
    // of the last closing tag plus its own length minus the start, so all views go at once.
    const qsizetype views = document.indexOf("<CLitView ");
    document.remove(views, document.lastIndexOf("</CLitView>") + qstrlen("</CLitView>") - views);
    document.replace(" FilesBeside=\"vrkSce\"", "");
    m_user.write("a.vrkXml", document);
    Open("a.vrkXml");
    EXPECT_FALSE(Shows<CLitViewListCtrl>());
    EXPECT_FALSE(Shows<CLitMarkerListCtrl>());
    m_user.write("b.vrkView", R"(<ViewsVRK Version="6.9"><Server Type="CLitList">)"
                              R"(<CLitView Ident="new" Name="New"/></Server></ViewsVRK>)");
    // Holds on to the core, so the address compared below can't be that of a new core in the same
    // memory.
    const LitRef<CLitVornic> core = &GetCore();
    for (const char* name : {"b.vrkSce", "b.vrkView"}) {
        // The document counts as saved before each file, so becoming modified shows that something
        // was read into it.
        core->GetCommandManager()->SetSaved();
        GetFrame().OpenDocument(m_user.path(name), true);
        EXPECT_TRUE(waitFor([&] { return core->GetCommandManager()->IsModified(); })) << name;
        ASSERT_EQ(&GetCore(), core.get());
        EXPECT_EQ(GetFrame().GetView()->GetPath(), m_user.path("a.vrkXml"));
        EXPECT_TRUE(Find(LABEL));
    }
    EXPECT_EQ(m_prompts.texts, QStringList());
    EXPECT_TRUE(Shows<CLitViewListCtrl>());
    EXPECT_TRUE(Shows<CLitMarkerListCtrl>());

    // The views of a package stay in its document.
    core->GetCommandManager()->SetSaved();
    // A file without views changes nothing. The user is told so, and the document doesn't count as
    // modified.
    m_user.write("none.vrkView", R"(<ViewsVRK Version="6.9"><Server Type="CLitList"/></ViewsVRK>)");
    GetFrame().OpenDocument(m_user.path("none.vrkView"), true);
    EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() == 1; }));
    runEvents();
    EXPECT_TRUE(m_prompts.texts.value(0).startsWith("No views have come from"));
    EXPECT_FALSE(core->GetCommandManager()->IsModified());
    m_prompts.texts.clear();

    // The next save would write the other one over what is saved.
    core->GetCommandManager()->SetSaved();
    // After No the present animation stays and the document remains unmodified.
    m_prompts.answers = {No};
    GetFrame().OpenDocument(m_user.path("b.vrkSce"), true);
    EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() == 1; }));
    runEvents();
    EXPECT_TRUE(m_prompts.texts.value(0).contains("gets another animation"));
    EXPECT_FALSE(core->GetCommandManager()->IsModified());
    // The only mesh in this animation has an identifier that no part of the document has. It is
    // refused with a message, and the markers of the present animation are still there.
    m_user.write("c.vrkSce", R"(<ScenarioVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                             R"(<CLitActorMesh NetGuid="other"/></Server></ScenarioVRK>)");
    GetFrame().OpenDocument(m_user.path("c.vrkSce"), true);
    EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() == 2; }));
    runEvents();
    EXPECT_TRUE(m_prompts.texts.value(1).contains("none of its parts"));
    EXPECT_FALSE(core->GetCommandManager()->IsModified());
    EXPECT_FALSE(core->GetKeyframer()->GetMarkers().empty());
    m_prompts.texts.clear();

    core->GetCommandManager()->SetSaved();
    // Here a whole document has the extension of an animation. The content is looked at and not
    // just the name, so this leads to a message and changes nothing.
    ASSERT_TRUE(QFile::copy(m_user.path("a.vrkXml"), m_user.path("document.vrkSce")));
    GetFrame().OpenDocument(m_user.path("document.vrkSce"), true);
    EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() == 1; }));
    EXPECT_FALSE(core->GetCommandManager()->IsModified());
    EXPECT_FALSE(core->GetKeyframer()->GetMarkers().empty());

    // Nobody is asked about unsaved work for it.
    Delete(LABEL);
    GetFrame().OpenDocument(m_user.path("document.vrkSce"), true);
    EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() == 2; }));
    EXPECT_EQ(m_prompts.texts.back(), m_prompts.texts.front());

    // Another animation takes away what could be undone, and nothing else.
    m_prompts.answers = {No, Yes};
    GetFrame().OpenDocument(m_user.path("b.vrkSce"), true);
    EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() == 3; }));
    runEvents();
    EXPECT_TRUE(core->GetCommandManager()->CanUndo());
    GetFrame().OpenDocument(m_user.path("b.vrkSce"), true);
    EXPECT_TRUE(waitFor([&] { return !core->GetCommandManager()->CanUndo(); }));
    EXPECT_TRUE(core->GetCommandManager()->IsModified());
    EXPECT_FALSE(Find(LABEL));
}

TEST_F(UnsavedWorkTest, a_view_may_keep_what_was_changed_in_it_before_another_animation_comes) {
    WriteAndOpen("a.vrkXml");
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    ASSERT_TRUE(QFile::copy(m_user.path("a.vrkSce"), m_user.path("b.vrkSce")));
    const QString part = "Cable gland";
    const auto show = [this] {
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
            .ApplyView(*GetCore().GetViewportManager()->GetViews()[5]);
    };
    // Yes comes last because it leaves the part hidden in the view, and each round begins by
    // requiring that the view shows it.
    for (const platform::PromptAnswer answer : {Cancel, No, Yes}) {
        SCOPED_TRACE(int(answer));
        show();
        ASSERT_TRUE(Find(part)->IsVisible());
        Select(part);
        Run(COMMAND_HIDE_SELECTION);
        m_prompts.texts.clear();
        // The first answer accepts the other animation, the second says whether the view keeps its
        // changes. Cancel there stops the whole thing, so just then something can still be undone.
        m_prompts.answers = {Yes, answer};
        GetFrame().statusBar()->clearMessage();
        GetFrame().OpenDocument(m_user.path("b.vrkSce"), true);
        ASSERT_TRUE(waitFor([this] { return m_prompts.answers.empty(); }));
        runEvents();
        EXPECT_EQ(m_prompts.texts.size(), 2);
        EXPECT_EQ(GetCore().GetCommandManager()->CanUndo(), answer == Cancel);
        EXPECT_EQ(GetFrame().statusBar()->currentMessage(), "");
        show();
        EXPECT_EQ(Find(part)->IsVisible(), answer != Yes);
    }
}

TEST_F(UnsavedWorkTest, views_find_parts_that_stand_elsewhere_if_the_user_wants_that) {
    for (const bool wanted : {false, true}) {
        CLitPreferences::GetInstance().SetForceNetGUIDResolutionAtLoading(wanted);
        WriteAndOpen("sample.vrk");
        CLitActor* const part = Find("Cable gland");
        // The view names the part by a path under a parent that the document doesn't have,
        // followed by its real identifier. It is found only if the search by identifier alone is
        // allowed.
        m_user.write("b.vrkView",
                     R"(<ViewsVRK Version="6.9"><Server Type="CLitList"><CLitView Ident="new">)"
                     "<Living>former." +
                         part->GetIdent().toUtf8() + "#</Living></CLitView></Server></ViewsVRK>");
        const CLitFList<CLitView>& views = GetCore().GetViewportManager()->GetViews();
        const auto count = std::ranges::distance(views);
        GetFrame().OpenDocument(m_user.path("b.vrkView"), true);
        // The new view is added at the end of the list, so the wait is for a greater count and the
        // last view is the one to check.
        ASSERT_TRUE(waitFor([&] { return std::ranges::distance(views) > count; }));
        EXPECT_EQ(
            LitViewList(views.begin(), views.end()).back()->StateContains(LIT_MODE_SHOWN, part),
            wanted);
    }
    // The preferences are one instance for the whole process, so later tests need the value put
    // back.
    CLitPreferences::GetInstance().SetForceNetGUIDResolutionAtLoading(false);
}

TEST_F(UnsavedWorkTest, a_file_that_cannot_be_opened_leaves_the_document) {
    ASSERT_TRUE(WriteSample(m_user.path("locked.vrk"), "secret"));
    WriteAndOpen("sample.vrk");
    // Both files exist but can't be read to the end: the first has just two characters and the
    // second an element that is never closed.
    m_user.write("damaged.vrk", "PK");
    m_user.write("damaged.vrkXml", "<DocumentVRK>");
    Run(COMMAND_FIRST_VIEW + 2);
    const int marked = GetMarkedView();
    EXPECT_GE(marked, 0);
    // Unsaved work, so that an attempt may lead to a question. At the end it also shows that the
    // history has survived them all.
    Delete(LABEL);
    const LitRef<CLitVornic> core = &GetCore();
    CLitOGLWnd* const view = GetFrame().GetView();
    const QString title = GetFrame().windowTitle();
    CLitLink link;
    link.m_bAutoLink = true;
    link.m_strValue = "file://gone.vrk";
    const struct {
        std::function<void()> m_try;
        /// What there is to read may take the document's place.
        bool m_asks;
    } attempts[] = {{[&] { GetFrame().OpenDocument(m_user.path("damaged.vrk"), true); }, true},
                    {[&] { GetFrame().OpenDocument(m_user.path("damaged.vrkXml"), true); }, true},
                    {[&] { GetFrame().OpenDocument(m_user.path("locked.vrk"), true); }, true},
                    {[&] { GetFrame().OpenDocument(m_user.path("gone.vrk"), true); }, false},
                    {[&] { core->GetLinkManager()->Activate(link); }, false}};
    for (const auto& attempt : attempts) {
        SCOPED_TRACE(&attempt - attempts);
        m_prompts.texts.clear();
        m_prompts.answers = {Discard};
        m_prompts.passwords = {"wrong"};
        attempt.m_try();
        // A file that exists leads to the question about unsaved work and then to a message, so
        // more than one text is awaited. For a missing file the message alone is enough.
        EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() > qsizetype(attempt.m_asks); }));
        EXPECT_TRUE(waitFor([this] { return !GetFrame().IsOpening(); }));
        EXPECT_EQ(m_prompts.texts.size() > 1, attempt.m_asks);
        // A failed attempt must leave the same core and view in place, with the title, the marked
        // view and the unsaved deletion unchanged.
        ASSERT_EQ(&GetCore(), core.get());
        ASSERT_EQ(GetFrame().GetView(), view);
        EXPECT_EQ(GetFrame().windowTitle(), title);
        EXPECT_TRUE(view->isVisible());
        EXPECT_FALSE(Find(LABEL));
        EXPECT_TRUE(core->GetCommandManager()->IsModified());
        EXPECT_EQ(GetMarkedView(), marked);
    }
    GetFrame().GetCommands().UpdateStates();
    // None of the files that failed may appear in the list of recent files, and the commands for
    // the document still have to work.
    EXPECT_FALSE(GetFrame().GetCommands().GetAction(COMMAND_FIRST_RECENT_FILE)->isVisible());
    EXPECT_TRUE(GetFrame().GetCommands().GetAction(COMMAND_PLAY)->isEnabled());
    Run(COMMAND_UNDO);
    EXPECT_TRUE(Find(LABEL));
    EXPECT_FALSE(core->GetCommandManager()->IsModified());
}
