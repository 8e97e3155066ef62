/*
 * Checks that undo and redo lead back to exactly the states the document had before. SetUp writes
 * the showcase to a file once, and Open reads it into a fresh document and window and brings it
 * into one of three situations. Steps are then made through property edits, commands on the
 * history or commands sent to the window. DocumentState records the document before and after, and
 * its list of differences has to be empty. Redraw comes before the recordings that follow a
 * change, so they see the document after it was drawn.
 */
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "gui/player/LitOGLWnd.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/ChangedValues.h"
#include "tests/samples/DocumentState.h"
#include "tests/support/ScriptedPrompts.h"

#include <array>
#include <random>

namespace {

enum class Situation { ANIMATED, IN_VIEW, LATER };
constexpr Situation SITUATIONS[] = {Situation::ANIMATED, Situation::IN_VIEW, Situation::LATER};

/// The showcase in a window of the player, with a view of everything and a marker.
class UndoneShowcaseTest : public testing::Test {
protected:
    // Runs once for each test, while Open may run several times in it. The document made here is
    // let go at the end; the tests work on what Open reads back from m_path.
    void SetUp() override {
        CLitPreferences::GetInstance().SetHardwareSupportOGL(true); // as the player finds it
        const LitRef<CLitVornic> core = MakeDocument();
        MakeShowcase(*core, m_folder.path());
        core->GetKeyframer()->AddMarker(LitMake<CLitMarker>(MARKER_TIME, QStringLiteral("Lifted")));
        core->GetSceneManager()->GetSceneRoot();
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_path, {}));
    }

    // Starts from nothing on each call, so one situation cannot leave traces in the next. The old
    // window must go first, because it was given a plain pointer to the document that is replaced
    // on the next line.
    void Open(Situation situation) {
        m_window.reset();
        m_core = MakeDocument();
        m_core->GetSceneManager()->CreateScene();
        m_window = std::make_unique<CLitOGLWnd>();
        m_window->SetVornic(m_core.get());
        ASSERT_TRUE(m_window->Create());
        m_core->GetIOManager()->OpenModel(m_path);
        m_core->GetSceneManager()->UpdateScene();
        m_window->ShowDocument();
        m_window->resize(640, 480);
        m_window->show();
        QApplication::processEvents();
        if (situation == Situation::LATER) GoTo(MARKER_TIME);
        if (situation == Situation::IN_VIEW) m_window->OnCmdMsg(COMMAND_FIRST_VIEW + 1, nullptr);
        // Going to the marker pushes a command of its own. Clearing the history afterwards makes
        // the situation itself the point where undoing ends.
        m_core->GetCommandManager()->ClearHistory();
        // Leaves room for long chains, so that the first steps are not dropped before they are
        // undone.
        m_core->GetCommandManager()->SetUndoLimit(1000);
        Redraw();
    }
    void TearDown() override { m_window.reset(); }

    // Redraws at once and then handles waiting events, so work put off until a painting or the
    // event loop is done before a state is recorded.
    void Redraw() {
        m_core->RedrawAll();
        m_window->GetViewport()->RedrawNow();
        QApplication::processEvents();
    }
    // Moves the time by a command on the history, which makes it a step that can be undone like
    // the others.
    void GoTo(std::int32_t frame) {
        const auto command =
            LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(m_core->GetKeyframer()));
        command->SetFrame(frame);
        m_core->GetCommandManager()->PushCommand(command);
    }

    /// Of each class the first, and of the document itself.
    std::vector<CLitModifiable*> ListKinds() const {
        std::vector<CLitModifiable*> kinds;
        std::set<QString> classes;
        // insert tells whether the class name is new, so later nodes of a class already seen are
        // left out.
        for (CLitAssyNode* const node : same::ListNodes(*m_core))
            if (classes.insert(node->GetClassName()).second) kinds.push_back(node);
        // Hot spots are not picked by class: each of them is added, and the current viewport
        // stands for the settings of the document.
        for (const auto& hotSpot : m_core->GetHotSpotManager()->GetHotSpots())
            kinds.push_back(hotSpot.get());
        kinds.push_back(m_core->GetCurrentViewport());
        return kinds;
    }

    /// Something that a person may do; says what.
    QString DoAnything(std::mt19937& random) {
        // Listed anew for each step, since an earlier one may have deleted, pasted or moved nodes.
        const std::vector<CLitAssyNode*> nodes = same::ListNodes(*m_core);
        // Takes the remainder of the generator's raw value. A seed thus gives the same picks with
        // any standard library, which the standard distributions do not promise.
        const auto pick = [&random](const auto& list) { return list[random() % std::size(list)]; };
        const auto pickNode = [&] { return pick(nodes)->AsKGroup(); };
        CLitCommandManager& history = *m_core->GetCommandManager();
        // Changes of properties have two chances in nine, through 0 and 1, and so have the window
        // commands, through 7 and 8. The other kinds have one each.
        switch (random() % 9) {
        case 0:
        case 1: {
            LitValue<CLitPropertyMap> changes;
            QString text = "set";
            for (std::size_t more = random() % 3 + 1; more > 0; --more) {
                // One time in eight the viewport is changed instead of a node. The cast gives both
                // branches the same type.
                CLitModifiable* const object =
                    random() % 8 ? pickNode()
                                 : static_cast<CLitModifiable*>(m_core->GetCurrentViewport());
                std::vector<CLitProperty*> others;
                const LitRef<CLitPropertySet> set = m_others.MakeOthers(*object);
                set->GetProperties(others);
                // An object without other values is passed over, so the map can hold fewer changes
                // than were drawn, or none.
                if (others.empty()) continue;
                CLitProperty* const other = pick(others);
                text += ' ' + object->GetIdent() + ' ' + other->GetName();
                changes->SetProperty(object, other);
            }
            ChangedValues::Edit(*m_core, *changes);
            return text;
        }
        case 2: {
            LitValue<CLitSelection> selection;
            QString text = "select";
            for (std::size_t more = random() % 3 + 1; more > 0; --more) {
                CLitKAssyGroup* const node = pickNode();
                selection->Add(node);
                text += ' ' + node->GetIdent();
            }
            const auto select = LitMake<CLitKCmdChangeSelection>(m_core->GetSelectionManager());
            select->SetSelection(*selection);
            // Choosing what is already selected pushes nothing, so this step may leave the history
            // as it was.
            if (select->ChangesAnything()) history.PushCommand(select);
            return text;
        }
        case 3: {
            CLitKAssyGroup* const node = pickNode();
            // Put together before the deletion, while the node is surely still there to be asked.
            const QString text = "delete " + node->GetIdent();
            // A node without a parent is the top of the tree and stays. The text names it all the
            // same, though nothing was done.
            if (node->GetParent())
                CLitUICommands(m_window->GetViewport(), m_core.get()).DeleteActors({node});
            return text;
        }
        case 4: {
            // The two picks are independent, so node and target can be the same object or one can
            // lie within the other.
            CLitKAssyGroup *const node = pickNode(), *const target = pickNode();
            const QString text = "move " + node->GetIdent() + " to " + target->GetIdent();
            LitValue<CLitSelection> selection;
            selection->Add(node);
            const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
            move->MoveActors(*selection, target);
            history.PushCommand(move);
            return text;
        }
        case 5: {
            const std::int32_t frame = pick(std::array{0, 20, 40, 80});
            GoTo(frame);
            return QString("to frame %1").arg(frame);
        }
        case 6: {
            // Once a step has left the animation, this case leads back to it first; a view is
            // applied when the document is in the animation already.
            if (!m_core->IsAnimationMode()) {
                m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
                return QStringLiteral("back to the animation");
            }
            const auto& views = m_core->GetViewportManager()->GetViews();
            const LitRef<CLitView> view(views[random() % views.GetCount()]);
            CLitUICommands(m_window->GetViewport(), m_core.get()).ApplyView(*view);
            return "view " + view->GetName();
        }
        default: {
            static constexpr int COMMANDS[] = {COMMAND_FIRST_VIEW,
                                               COMMAND_FIRST_VIEW + 1,
                                               COMMAND_FIRST_VIEW + 3,
                                               COMMAND_RESTORE_ANIMATION_PROPERTIES,
                                               COMMAND_COPY,
                                               COMMAND_PASTE,
                                               COMMAND_CUT,
                                               COMMAND_HIDE_SELECTION,
                                               COMMAND_GHOST_SELECTION,
                                               COMMAND_ISOLATE_SELECTION,
                                               COMMAND_ISOLATE_SELECTION_WITH_GHOSTS,
                                               COMMAND_SHOW_ALL,
                                               COMMAND_INVERT_VISIBILITY,
                                               COMMAND_UNGHOST,
                                               COMMAND_TOGGLE_COLLABORATION,
                                               COMMAND_RENDER_ILLUSTRATION,
                                               COMMAND_RENDER_SMOOTH,
                                               COMMAND_RENDER_CUSTOM,
                                               COMMAND_GROUND,
                                               COMMAND_SHADOW,
                                               COMMAND_MIRROR,
                                               COMMAND_TOGGLE_GROUND_GRID,
                                               COMMAND_PERSPECTIVE_MODE,
                                               COMMAND_CORNER_X_Y_Z,
                                               COMMAND_ZOOM_FIT_ALL,
                                               COMMAND_NEXT_MARKER,
                                               COMMAND_EDIT_DELETE,
                                               COMMAND_EDIT_SELECT_ALL};
            const int command = pick(COMMANDS);
            // Goes through the window like a choice from the menu, so the command decides itself
            // whether and how it enters the history.
            m_window->OnCmdMsg(command, nullptr);
            return QString("command %1").arg(command);
        }
        }
    }

    void Undo() { Step(COMMAND_UNDO); }
    void Redo() { Step(COMMAND_REDO); }
    // Undoes and redoes by the window's commands instead of calling the history, then redraws so
    // that the next comparison sees a drawn document.
    void Step(int command) {
        m_window->OnCmdMsg(command, nullptr);
        Redraw();
    }

    static constexpr std::int32_t MARKER_TIME = 40;
    QTemporaryDir m_folder;
    // Members are set up in the order they are declared: the path and the other values need the
    // folder to exist already.
    const QString m_path = m_folder.filePath("showcase.vrk");
    const ChangedValues m_others{m_folder.path()};
    LitRef<CLitVornic> m_core;
    std::unique_ptr<CLitOGLWnd> m_window;
};

} // namespace

// Gives one object of each kind other values for its properties, one edit for each object, then
// goes through the whole history twice in each situation.
TEST_F(UndoneShowcaseTest, changes_of_everything_come_back) {
    for (const Situation situation : SITUATIONS) {
        SCOPED_TRACE(int(situation));
        Open(situation);
        const CLitCommandManager& history = *m_core->GetCommandManager();
        // Recorded right after Open has cleared the history, so undoing until nothing is left must
        // arrive at this state.
        const DocumentState before(*m_core);
        for (CLitModifiable* const object : ListKinds()) {
            const LitRef<CLitPropertySet> others = m_others.MakeOthers(*object);
            LitValue<CLitPropertyMap> changes;
            changes->SetObjectSet(object, others);
            ChangedValues::Edit(*m_core, *changes);
        }
        Redraw();
        const DocumentState changed(*m_core);
        // In the first round there is nothing to redo yet, so its first comparison shows that two
        // recordings of the same state agree. After the undoing, the second round really redoes
        // the edits and takes them back once more.
        for (int round = 0; round < 2; ++round) {
            while (history.CanRedo())
                Redo();
            EXPECT_EQ(changed.ListDifferences(DocumentState(*m_core)), "") << "redone";
            while (history.CanUndo())
                Undo();
            EXPECT_EQ(before.ListDifferences(DocumentState(*m_core)), "");
        }
    }
}

// A look may be changed while something else covers it: another render mode, ghosting or hiding.
// Once that is over, the object must have the same values as after the same change in plain sight.
TEST_F(UndoneShowcaseTest, looks_that_were_changed_unseen_show_later) {
    static constexpr QStringView LOOKS[] = {u"Actor.Color", u"Actor.Alpha", u"Actor.Emission",
                                            u"Actor.Shininess"};
    // Each pair holds the command that covers the looks and the one that ends it. With three
    // situations this makes nine runs, each on a freshly opened document.
    static constexpr std::pair<int, int> WAYS[] = {
        {COMMAND_RENDER_ILLUSTRATION, COMMAND_RENDER_SMOOTH},
        {COMMAND_GHOST_SELECTION, COMMAND_SHOW_ALL},
        {COMMAND_HIDE_SELECTION, COMMAND_SHOW_ALL}};
    for (const Situation situation : SITUATIONS)
        for (const auto& [away, back] : WAYS) {
            Open(situation);
            LitValue<CLitSelection> objects;
            LitValue<CLitPropertyMap> changes;
            for (CLitAssyNode* const node : same::ListNodes(*m_core)) {
                if (const QString& name = node->GetDisplayName();
                    name != "Pin" && name != "Arrow 1")
                    continue;
                objects->Add(node);
                const LitRef<CLitPropertySet> others = m_others.MakeOthers(*node);
                for (const QStringView look : LOOKS)
                    if (CLitProperty* const other = others->FindPropertyByName(look))
                        changes->SetProperty(node, other);
            }
            // Ghosting and hiding work on the selection. It is pushed before the edit, so the
            // single Undo below takes back the edit and leaves the objects selected.
            const auto select = LitMake<CLitKCmdChangeSelection>(m_core->GetSelectionManager());
            select->SetSelection(*objects);
            m_core->GetCommandManager()->PushCommand(select);

            // Writes the current values as text, in a fixed order of objects and looks, so two
            // moments can be compared as strings and a failure shows the values.
            const auto describe = [&] {
                const platform::XmlDocument document;
                const platform::XmlElement root = document.root().appendElement("Looks");
                for (const CLitModifiable* const object : objects->GetList())
                    for (const QStringView look : LOOKS)
                        if (const LitRef<CLitProperty> value = object->GetPropertyById(IdOf(look)))
                            value->WriteXml(root);
                return document.toText().toStdString();
            };
            // The first edit is made uncovered and gives the expected text, then it is undone. The
            // same map is applied again between the two commands, and the description after the
            // second one must match.
            ChangedValues::Edit(*m_core, *changes);
            const std::string expected = describe();
            Undo();
            m_window->OnCmdMsg(away, nullptr);
            ChangedValues::Edit(*m_core, *changes);
            m_window->OnCmdMsg(back, nullptr);
            Redraw();
            EXPECT_EQ(describe(), expected) << int(situation) << " command " << away;
        }
}

TEST_F(UndoneShowcaseTest, a_hidden_coordinate_system_in_use_is_so_after_a_look_elsewhere) {
    Open(Situation::IN_VIEW);
    const auto nodes = same::ListNodes(*m_core);
    const auto datum = std::ranges::find(nodes, QString("Datum"), &CLitAssyNode::GetIdent);
    ASSERT_NE(datum, nodes.end());
    LitValue<CLitPropertyMap> changes;
    // Gives the coordinate system the other value of this property while a view is applied, which
    // is the change that the look elsewhere must not lose.
    changes->SetProperty(
        *datum, m_others.MakeOthers(**datum)->FindPropertyByName(u"CoordinateSystem.Enabled"));
    ChangedValues::Edit(*m_core, *changes);
    Redraw();
    // Recorded after the edit. The one Undo below has to take back the whole applied view and must
    // leave the edit in place.
    const DocumentState before(*m_core);
    const LitRef<CLitView> view(m_core->GetViewportManager()->GetViews()[1]);
    CLitUICommands(m_window->GetViewport(), m_core.get()).ApplyView(*view);
    Undo();
    EXPECT_EQ(before.ListDifferences(DocumentState(*m_core)), "");
}

// LIT_ROUNDS asks for more of them, LIT_SEED for others.
TEST_F(UndoneShowcaseTest, chains_of_steps_come_back_and_go_again) {
    // An unset or unreadable number counts as 0, so LIT_ROUNDS can raise the number but not lower
    // it: 2 still gives 3 rounds, 20 gives 20.
    const int rounds = std::max(qEnvironmentVariableIntValue("LIT_ROUNDS"),
                                qEnvironmentVariableIsSet("LIT_TEST_LONG") ? 9 : 3);
    const int first = qEnvironmentVariableIntValue("LIT_SEED");
    CLitCommandManager* history = nullptr;
    for (int round = first; round < first + rounds; ++round) {
        // Each round has a generator of its own, seeded with its number. A failing seed can thus
        // be run again as the first round by giving it as LIT_SEED.
        std::mt19937 random{std::uint32_t(round)};
        // The seed chooses the situation too: by default 0, 1 and 2 go through all three, and 7
        // gives the second, as 7 % 3 is 1.
        Open(SITUATIONS[std::size_t(round) % std::size(SITUATIONS)]);
        history = m_core->GetCommandManager();
        std::vector<DocumentState> states;
        // Runs in step with the states: entry 0 is the start and entry i the history after i
        // steps, so eight steps give nine entries in both. The numbers are needed because a step
        // may push no command or several.
        std::vector<std::size_t> counts{history->GetDoneCount()};
        QStringList steps;
        states.emplace_back(*m_core);
        for (int step = 0; step < 8; ++step) {
            steps << DoAnything(random);
            Redraw();
            states.emplace_back(*m_core);
            counts.push_back(history->GetDoneCount());
        }
        std::string fault;
        // Keeps the first difference and ignores later ones, which may merely follow from it. The
        // text begins with the place, such as "undone to 3:".
        const auto compare = [&](std::size_t step, const char* how) {
            if (!fault.empty()) return;
            fault = states[step].ListDifferences(DocumentState(*m_core));
            if (!fault.empty()) fault = how + std::to_string(step) + ":\n" + fault;
        };
        for (const bool forth : {false, true, false})
            for (std::size_t i = 1; i < states.size(); ++i) {
                // Going back, i from 1 to 8 gives the steps 7 down to 0; going forth it gives 1 to
                // 8. The state where a pass begins is the one the pass before ended with.
                const std::size_t step = forth ? i : states.size() - 1 - i;
                // Moves until the history is as long as it was after that step. When a step left
                // the length unchanged nothing moves, and the comparison then demands that the
                // step did not change the document either.
                while (forth ? history->GetDoneCount() < counts[step]
                             : history->GetDoneCount() > counts[step])
                    forth ? Redo() : Undo();
                compare(step, forth ? "redone to " : "undone to ");
            }
        // Tells the seed and the steps in words, which is what it takes to repeat and follow a
        // failed chain.
        EXPECT_EQ(fault, "") << "seed " << round << '\n' << qPrintable(steps.join('\n'));
    }
}
