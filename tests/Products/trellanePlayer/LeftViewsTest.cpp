/*
 * Checks what becomes of changes that the user makes in a view and then leaves for another one.
 * Saving asks whether the stored views should take them, printing uses them in any case, and the
 * ways of saving without a question take them in as well. The fixture opens a sample and its
 * helpers change parts through commands in the history, so that undo covers them. The usual order
 * is to show a view, change something, show another view and save; GetRed and StateContains then
 * read the view and not the scene.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitHandDownLook.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLeftChanges.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitUnaskedChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "gui/panels/LitViewListCtrl.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <functional>
#include <map>

using enum platform::PromptAnswer;

namespace {

class LeftViewsTest : public OpenPlayer {
protected:
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        // With no smoothing a view's camera is in place at once; otherwise it could still be on
        // its way when a test compares it.
        GetViewports().SetCameraSmoothTime(0);
        for (CLitActor* const actor :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL)) {
            if (actor->GetDisplayName() == u"Cable gland") m_part = actor;
            if (actor->GetDisplayName() == u"Ring gear z54") m_other = actor;
        }
        ASSERT_TRUE(m_part && m_other);
    }

    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewportManager& GetViewports() { return *GetCore().GetViewportManager(); }
    CLitNavigator& GetNavigator() { return *GetCore().GetCurrentViewport()->GetNavigator(); }
    void Show(std::size_t place) {
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore())
            .ApplyView(*GetViewports().GetViews()[place]);
    }
    void SetRed(CLitKAssyGroup& part, std::uint8_t red) {
        const auto color = LitMake<CLitPropColor>(u"Actor.Color");
        color->SetValue(CLitColor(red, 0, 0));
        Give(part, color);
    }
    void Give(CLitKAssyGroup& part, const LitRef<CLitProperty>& value) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(GetCore().GetPropertyManager());
        command->GetMap().SetProperty(&part, value);
        LitHandDownLook(command->GetMap());
        LitNoteGiven(command->GetMap());
        GetCore().GetCommandManager()->PushCommand(command);
    }
    /// In the view; 0 for the part's own colour.
    int GetRed(std::size_t place, CLitActor& part) {
        // A view without a record for the part gives null and so 0. A recorded red of 0 would look
        // the same, so a test needs another value, such as 11 or 22, to tell the two apart.
        const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Color");
        const auto color = GetViewports().GetViews()[place]->GetRecord(part, id);
        return color ? dynamic_cast<CLitPropColor&>(*color).GetValue().m_nRed : 0;
    }
    // Sets a single answer and clears the texts first, so their number afterwards says whether the
    // save asked. Whoever needs takesOption has to set it before the call; it isn't reset here.
    void Save(platform::PromptAnswer answer) {
        m_prompts.texts.clear();
        m_prompts.answers = {answer};
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    }

    LitRef<CLitActor> m_part;
    LitRef<CLitActor> m_other;
};

class MergedViews : public CLitViewListCtrl {
public:
    using CLitViewListCtrl::OnDropOnItem;
};

} // namespace

TEST_F(LeftViewsTest, take_what_was_changed_there_when_the_user_saves_and_wants_that) {
    CLitCommandManager& history = *GetCore().GetCommandManager();
    const std::size_t steps = history.GetDoneCount();
    const auto editViews = [&](const auto& edit) {
        const auto command = LitMake<CLitCmdChangeListViews>(&GetViewports());
        edit(*command, GetViewports().GetViews()[0]);
        history.PushCommand(command);
    };
    MergedViews views;
    views.SetVornic(&GetCore());
    const LitRef<CLitProperty> ownColor =
        m_part->GetPropertyById(CLitPropIDServer::Instance().GetID(u"Actor.Color"));
    // One letter is one thing the user does, and a case is read from left to right. In 0a1bw the
    // first view gets red 11, the second 22, and the rewind comes last, so the reds after saving
    // are 11 and 22. A letter used in a case needs an entry here, because the result of find is
    // dereferenced straight away.
    const std::map<char, std::function<void()>> actions = {
        {'0', [&] { Show(0); }},
        {'1', [&] { Show(1); }},
        {'w', [&] { Run(COMMAND_REWIND); }},
        {'a', [&] { SetRed(*m_part, 11); }},
        {'b', [&] { SetRed(*m_part, 22); }},
        {'c', [&] { SetRed(*m_other, 33); }},
        {'o', [&] { Give(*m_part, ownColor); }},
        {'h',
         [&] {
             GetCore().GetSelectionManager()->Select(m_part.get());
             Run(COMMAND_HIDE_SELECTION);
         }},
        {'u', [&] { Run(COMMAND_UNDO); }},
        {'r', [&] { Run(COMMAND_REDO); }},
        {'n', [&] { editViews([](auto& list, auto* view) { list.RenameView(view, "New"); }); }},
        {'m', [&] { views.OnDropOnItem(0, {2}); }},
        {'d', [&] { editViews([](auto& list, auto* view) { list.RemoveView(view); }); }},
        {'s', [&] { Save(No); }}};
    // The colours that the part has in the first two views afterwards, and another one in the
    // first, and whether the first one hides it.
    const struct {
        // 0a10 keeps 11, as the first view comes back the way it was left, while 0a00 loses it by
        // applying the same view twice without leaving it. Hiding differs: 0h1 makes the save ask
        // about the part, but after the return in 0h10 nothing is left to ask about.
        const char* m_steps;
        int m_first;
        int m_second;
        int m_other = 0;
        bool m_bHidden = false;
    } cases[] = {{"0a1", 11, 0},           {"0a1bw", 11, 22},   {"0aw", 11, 0},
                 {"0a1uu1", 0, 0},         {"0a1ur", 11, 0},    {"0awur", 11, 0},
                 {"0a1n", 11, 0},          {"0a1b0b1", 22, 22}, {"0a10", 11, 0},
                 {"0a00", 0, 0},           {"0a1sb", 0, 22},    {"0a1d", 0, 0},
                 {"0h1", 0, 0, 0, true},   {"0h10", 0, 0},      {"0h10c", 0, 0, 33},
                 {"0h00", 0, 0},           {"0hs1", 0, 0},      {"0a10c", 11, 0, 33},
                 {"0a10bo", 0, 0},         {"0a10bo1", 0, 0},   {"0a10c1", 11, 0, 33},
                 {"0hc1", 0, 0, 33, true}, {"0hc10", 0, 0, 33}, {"0hc1ur", 0, 0, 33, true},
                 {"0a1m", 11, 0},          {"0am", 11, 0},      {"0a1mu", 11, 0}};
    for (const auto& [list, first, second, other, isHidden] : cases) {
        SCOPED_TRACE(list);
        for (const char* step = list; *step; ++step)
            actions.find(*step)->second();
        // A hidden part alone isn't work to LitFindViewWork, yet the save still asks about it.
        // That is why isHidden counts for the number of texts and not here.
        const bool isWork = first || second || other;
        EXPECT_EQ(LitFindViewWork(GetCore()).empty(), !isWork);
        m_prompts.takesOption = isHidden;
        Save(Yes);
        EXPECT_EQ(m_prompts.texts.size(), isWork || isHidden ? 1 : 0);
        EXPECT_EQ(GetRed(0, *m_part), first);
        EXPECT_EQ(GetRed(1, *m_part), second);
        EXPECT_EQ(GetRed(0, *m_other), other);
        EXPECT_EQ(GetViewports().GetViews()[0]->StateContains(LIT_MODE_SHOWN, m_part.get()),
                  !isHidden);
        while (history.GetDoneCount() > steps)
            Run(COMMAND_UNDO);
        EXPECT_EQ(GetRed(0, *m_part), 0);
    }
}

TEST_F(LeftViewsTest, keep_what_was_hidden_for_a_look_unless_the_user_ticks_that) {
    // The round without the tick has to come first: once the stored view hides the part, it could
    // no longer show it as expected. The red goes from 11 to 22 so that the second round has
    // something new to save.
    for (const bool takesLook : {false, true}) {
        Show(0);
        GetCore().GetSelectionManager()->Select(m_part.get());
        Run(COMMAND_HIDE_SELECTION);
        Show(1);
        SetRed(*m_other, takesLook ? 22 : 11);
        m_prompts.takesOption = takesLook;
        Save(Yes);
        ASSERT_EQ(m_prompts.texts.size(), 1);
        EXPECT_FALSE(m_prompts.prompts.back().onReturn);
        EXPECT_TRUE(m_prompts.prompts.back().option.contains(
            GetViewports().GetViews()[0]->GetDisplayName()));
        EXPECT_EQ(GetRed(1, *m_other), takesLook ? 22 : 11);
        EXPECT_EQ(GetViewports().GetViews()[0]->StateContains(LIT_MODE_SHOWN, m_part.get()),
                  !takesLook);
    }
}

TEST_F(LeftViewsTest, are_printed_as_they_were_left_also_after_a_save_without_that) {
    // LitGetAsSeen gives the view with what was left in it, whereas GetViews gives the stored one.
    // After a No the two differ: the print still hides the part, while the stored view shows it.
    const auto isPrinted = [this] {
        return LitGetAsSeen(*GetViewports().GetViews()[0])
            ->StateContains(LIT_MODE_SHOWN, m_part.get());
    };
    Show(0);
    EXPECT_TRUE(isPrinted());
    GetCore().GetSelectionManager()->Select(m_part.get());
    Run(COMMAND_HIDE_SELECTION);
    Show(1);
    EXPECT_FALSE(isPrinted());
    Save(No);
    EXPECT_FALSE(isPrinted());
    EXPECT_TRUE(GetViewports().GetViews()[0]->StateContains(LIT_MODE_SHOWN, m_part.get()));
}

TEST_F(LeftViewsTest, have_what_was_changed_there_also_in_files_that_are_saved_without_a_question) {
    const auto getWindow = [this]() -> CLitOGLWnd& { return *GetFrame().GetView(); };
    const QString copy = m_user.path("copy.vrk");
    const std::pair<const char*, std::function<QString()>> ways[] = {
        {"copy",
         [&] {
             // Has to live until the copy is written, so it is a named local and not a temporary;
             // it ends with the lambda.
             const LitViewForCopy views(GetCore());
             EXPECT_TRUE(getWindow().SaveDocumentAs(copy, true));
             return copy;
         }},
        {"own file",
         [&] {
             getWindow().TakeIntoViewUnasked();
             EXPECT_TRUE(getWindow().SaveDocumentAs(getWindow().GetPath()));
             EXPECT_FALSE(AsksOnClosing());
             return getWindow().GetPath();
         }},
        {"rescued file", [&] { return getWindow().KeepUnsavedWork(); }}};
    for (const auto& [name, save] : ways) {
        SCOPED_TRACE(name);
        // The way called own file saves over sample.vrk, so each round writes it afresh.
        WriteAndOpen("sample.vrk");
        Show(0);
        Run(COMMAND_RENDER_WIREFRAME);
        Show(1);
        EXPECT_TRUE(AsksOnClosing());
        Open(QFileInfo(save()).fileName());
        Show(0);
        EXPECT_EQ(GetViewports().GetRenderMode(), LIT_RENDER_WIREFRAME);
    }
}

TEST_F(LeftViewsTest, are_as_the_user_has_set_them_last_also_after_a_save_without_a_question) {
    CLitOGLWnd& window = *GetFrame().GetView();
    const int mode = GetViewports().GetRenderMode();
    // The first round leaves the changed view before saving, the second saves while it is still
    // shown. The wireframe that the first save took in must give way to the smooth mode set last,
    // which is also the one the sample starts with.
    for (const int command : {COMMAND_RENDER_WIREFRAME, COMMAND_RENDER_SMOOTH}) {
        Show(0);
        Run(command);
        if (command == COMMAND_RENDER_WIREFRAME) Show(1);
        window.TakeIntoViewUnasked();
        EXPECT_TRUE(window.SaveDocumentAs(window.GetPath()));
        EXPECT_FALSE(AsksOnClosing());
    }
    Show(1);
    EXPECT_FALSE(AsksOnClosing());
    Show(0);
    EXPECT_EQ(GetViewports().GetRenderMode(), mode);
}

TEST_F(LeftViewsTest, show_what_was_coloured_last_in_an_assembly_with_a_colour_of_its_own) {
    LitRef<CLitActor> sibling;
    for (CLitActor* const actor : GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
        if (actor->GetDisplayName() == u"Motor housing") sibling = actor;
    ASSERT_TRUE(sibling);
    // The motor, which both parts are in, though not in the same of its groups
    auto& motor = dynamic_cast<CLitKAssyGroup&>(*m_part->GetParent()->GetParent());
    // The saved 99 of the assembly would hide the colours of its parts if it won. The sibling is
    // coloured before the view is left and the part after the return, so the part's 22 has to hold
    // in a view that already has left work.
    Show(0);
    SetRed(motor, 99);
    Save(Yes);
    SetRed(*sibling, 11);
    Show(1);
    Show(0);
    SetRed(*m_part, 22);
    Save(Yes);
    EXPECT_EQ(m_part->GetEffectiveColor().m_nRed, 22);

    // The same with an assembly that is coloured after its parts and not saved yet: 44 comes last
    // and must beat both the assembly's 33 and the part's earlier 22.
    SetRed(motor, 33);
    Show(1);
    Show(0);
    SetRed(*m_part, 44);
    Save(Yes);
    EXPECT_EQ(m_part->GetEffectiveColor().m_nRed, 44);
}

TEST_F(LeftViewsTest, show_what_was_set_in_an_assembly_with_a_look_of_its_own) {
    LitRef<CLitActor> sibling;
    for (CLitActor* const actor : GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
        if (actor->GetDisplayName() == u"Motor housing") sibling = actor;
    ASSERT_TRUE(sibling);
    const auto makeOpacity = [](std::uint8_t opacity) {
        const auto alpha = LitMake<CLitPropUChar>(u"Actor.Alpha");
        alpha->SetValue(opacity);
        return alpha;
    };
    // The motor, which both parts are in, though not in the same of its groups
    CLitAssyGroup& motor = *m_part->GetParent()->GetParent();
    const auto color = LitMake<CLitPropColor>(u"Actor.Color");
    color->SetValue(CLitColor(99, 0, 0));
    // This look goes straight into the assembly's neutral values and not through a command, so the
    // history has no step for it. Both handles are converted to the base type because the elements
    // of a braced list must share one type.
    for (const LitRef<CLitProperty>& rest :
         {LitRef<CLitProperty>(color), LitRef<CLitProperty>(makeOpacity(150))}) {
        motor.SetNeutralValue(rest.get());
        motor.ResetToNeutral(rest->GetID());
    }
    Show(0);
    SetRed(*sibling, 11);
    Give(*sibling, makeOpacity(40));
    Show(1);
    Show(0);
    SetRed(*m_part, 22);
    Give(*m_part, makeOpacity(60));
    Save(Yes);
    const auto describe = [](const CLitActor& part) {
        return part.GetEffectiveColor().ToText().toStdString();
    };
    // Neither the assembly's red of 99 nor its opacity of 150 may show through, be it for the
    // sibling, set before the view was left, or for the part, set after the return.
    EXPECT_EQ(describe(*sibling), "Color R:11 G:0 B:0 A:40");
    EXPECT_EQ(describe(*m_part), "Color R:22 G:0 B:0 A:60");
}

TEST_F(LeftViewsTest, leave_the_camera_where_it_is_when_the_shown_one_is_updated) {
    Show(0);
    SetRed(*m_part, 11);
    Show(1);
    // The camera of the second view is put into the first one, so that the camera on screen
    // differs from the one that the first view brought. Taking the colour into that view must not
    // make the camera jump back, neither on saving nor on undo and redo.
    const CLitNavigator::View turned = GetNavigator().GetView();
    Show(0);
    GetNavigator().SetView(turned);
    Save(Yes);
    EXPECT_EQ(m_part->GetEffectiveColor().m_nRed, 11);
    EXPECT_TRUE(GetNavigator().GetView().LooksLike(turned));
    Run(COMMAND_UNDO);
    EXPECT_TRUE(GetNavigator().GetView().LooksLike(turned));
    Run(COMMAND_REDO);
    EXPECT_TRUE(GetNavigator().GetView().LooksLike(turned));
}
