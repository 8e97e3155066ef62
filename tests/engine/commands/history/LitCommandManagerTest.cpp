/*
 * Puts an undo manager through its paces with commands that write single letters into a short
 * text, so that the text itself shows which commands are in effect. A pushed command captures the
 * old letter and writes the new one; undo and redo exchange the two and write again. Flags on the
 * command let a test make it fail, refuse to be undone, claim memory or pass for a look. The
 * longer tests spell a run of actions as a string, one character per action, with capitals run
 * under platform::Unattended.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandInstanceFactory.h"
#include "engine/commands/history/LitFluxManager.h"
#include "Fennix/object/LitDispatcher.h"
#include "platform/Prompts.h"
#include "platform/Xml.h"

#include <QStringList>

#include <gtest/gtest.h>

#include <functional>
#include <map>

namespace {

/// Sets one letter of a text.
class Write : public CLitCommand {
public:
    Write(QString& text, int place, char letter) : m_text(text), m_nPlace(place), m_new(letter) {}

    // Fails before it touches the text or calls m_applied, so a failing command leaves no trace of
    // its own.
    bool Apply() override {
        if (m_bFails) return false;
        m_text[m_nPlace] = m_new;
        if (m_applied) m_applied();
        return true;
    }
    // Leaves the text alone: the letters change places, and the next Apply writes the old one. For
    // a command that put b over a, the first Swap makes a the letter to write and the second makes
    // it b again. A refusal leaves both as they were.
    bool Swap() override {
        if (m_bFinal) return false;
        std::swap(m_new, m_old);
        return true;
    }
    // Has to run before Apply; afterwards the text holds the new letter, and undo would write that
    // one again.
    void Capture() override { m_old = m_text[m_nPlace]; }
    void SaveXml(const platform::XmlElement& parent) const override {
        parent.appendElement("Write").setAttribute("Letter", QString(m_new));
    }
    // The place isn't in the XML, so a command that is read back writes where its constructor was
    // told to. The attribute must not be empty, as its first character is taken.
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer*) override {
        m_new = element.attribute("Letter")[0];
    }

    // A claimed size for which nothing is allocated, so a test can push a step of 1000 megabytes.
    std::size_t GetMemoryUsage() const override { return m_nBytes; }
    bool KeepsRedo() const override { return m_bKeepsRedo; }
    bool IsLook() const override { return m_bLook; }

    // Runs within Apply once the letter is written, so what it pushes reaches the manager while
    // this command is still being applied. Undo and redo write through Apply and call it again.
    std::function<void()> m_applied;
    std::size_t m_nBytes = 0;
    bool m_bFails = false;
    /// Can't be undone.
    bool m_bFinal = false;
    bool m_bKeepsRedo = false;
    bool m_bLook = false;

private:
    QString& m_text;
    int m_nPlace;
    QChar m_new, m_old;
};

class LitCommandManagerTest : public testing::Test {
protected:
    LitRef<Write> Make(int place, char letter) { return LitMake<Write>(m_text, place, letter); }
    void Push(int place, char letter) { m_manager->PushCommand(Make(place, letter)); }
    /// As one step: one that keeps what can be redone, and another.
    void PushBoth(bool otherKeepsRedo) {
        const auto step = LitMake<CLitCmdComposite>();
        const LitRef<Write> first = Make(2, 'd'), other = Make(3, 'e');
        first->m_bKeepsRedo = true;
        other->m_bKeepsRedo = otherKeepsRedo;
        step->AddCommand(first);
        step->AddCommand(other);
        m_manager->PushCommand(step);
    }
    // Counts steps as the manager groups them: a command and what it pushed while it was applied
    // go back as one.
    int UndoAll() {
        int steps = 0;
        for (; m_manager->CanUndo(); ++steps)
            m_manager->Undo();
        return steps;
    }

    // Declared before the manager and so destroyed after it, because the commands in the history
    // refer to it. Valid places are 0 to 3.
    QString m_text = "....";
    const LitRef<CLitCommandManager> m_manager = LitMake<CLitCommandManager>();
};

} // namespace

TEST_F(LitCommandManagerTest, GoesBackAndForth) {
    EXPECT_FALSE(m_manager->Undo());
    EXPECT_FALSE(m_manager->Redo());
    Push(0, 'a');
    Push(0, 'b');
    Push(1, 'c');
    EXPECT_EQ(m_text, "bc..");
    EXPECT_EQ(UndoAll(), 3);
    EXPECT_EQ(m_text, "....");
    // Nothing is left to undo, yet the result is true, unlike with the empty history above. It
    // doesn't tell whether a step was taken, so loops ask CanUndo.
    EXPECT_TRUE(m_manager->Undo());
    while (m_manager->CanRedo())
        m_manager->Redo();
    EXPECT_EQ(m_text, "bc..");

    // Takes back c and then b, which leaves "a...". The push of d then discards both from what can
    // be redone.
    m_manager->Undo();
    m_manager->Undo();
    Push(3, 'd');
    EXPECT_FALSE(m_manager->CanRedo());
    EXPECT_EQ(m_text, "a..d");
    EXPECT_EQ(UndoAll(), 2);
    EXPECT_EQ(m_text, "....");
}

TEST_F(LitCommandManagerTest, WhatACommandPushesBelongsToIt) {
    const LitRef<Write> outer = Make(0, 'a');
    outer->m_applied = [this] { Push(1, 'b'); };
    Push(3, 'x');
    m_manager->PushCommand(outer);
    Push(2, 'c');
    m_manager->Undo();
    EXPECT_EQ(m_text, "ab.x");
    m_manager->Undo();
    EXPECT_EQ(m_text, "...x");
    m_manager->Redo();
    EXPECT_EQ(m_text, "ab.x");
    m_manager->Redo();
    EXPECT_EQ(m_text, "abcx");
    // These are x, the outer command, its b, and c. Undo and redo have called m_applied again by
    // now, but that has added nothing to the history.
    EXPECT_EQ(m_manager->GetHistory().size(), 4u);

    // Kept or dropped together.
    m_manager->Undo();
    // c is undone at this point. The limit of one step drops x and leaves the outer command with
    // its b, plus c, which still waits to be redone: 4 - 1 = 3.
    m_manager->SetUndoLimit(1);
    EXPECT_EQ(m_manager->GetHistory().size(), 3u);
    EXPECT_TRUE(m_manager->CanRedo());
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(m_text, "...x");
    m_manager->SetUndoLimit(0);
    Push(0, 'z');
    EXPECT_FALSE(m_manager->CanUndo());
}

TEST_F(LitCommandManagerTest, WhatScriptsDoByThemselvesAllTheTimeIsForgotten) {
    Push(0, 'a');
    for (int round = 0; round < 1500; ++round) {
        // Rounds 0, 500 and 1000 first go back and forth once, outside the scope of the script, so
        // old commands must be forgotten after an undo and redo as well as in an unbroken run of
        // pushes.
        if (round % 500 == 0) m_manager->Undo(), m_manager->Redo();
        const platform::Unattended script([](const QString&) {});
        const LitRef<Write> command = Make(1, 'b');
        command->m_bKeepsRedo = true;
        m_manager->PushCommand(command);
    }
    // 1501 commands were pushed, so at least 492 must have been forgotten.
    EXPECT_LT(m_manager->GetHistory().size(), 1010u);
    // One undo gets back past all that the script pushed to the a from before the loop, while the
    // script's b stays in the text.
    m_manager->Undo();
    EXPECT_EQ(m_text, ".b..");
}

TEST_F(LitCommandManagerTest, LargeStepsDriveOutOldOnes) {
    // The newest step stays however large it is, and older ones go when the sum is too much: 200
    // megabytes fit, 300 don't. In the last case the step of 1000 goes when the first small one
    // arrives, which leaves the two small ones.
    const struct {
        std::vector<std::size_t> m_megabytes;
        std::size_t m_nKept;
    } cases[] = {{{100, 100}, 2}, {{100, 100, 100}, 2}, {{1, 1, 1000}, 1}, {{1000, 1, 1}, 2}};
    for (const auto& [megabytes, kept] : cases) {
        m_manager->Reset();
        for (const std::size_t size : megabytes) {
            const LitRef<Write> command = Make(0, 'a');
            command->m_nBytes = size << 20;
            m_manager->PushCommand(command);
        }
        EXPECT_EQ(m_manager->GetHistory().size(), kept);
    }
}

TEST_F(LitCommandManagerTest, WhatWasOnlyLookedAtDrivesOutNoEdit) {
    const auto look = [this](std::size_t megabytes) {
        const LitRef<Write> command = Make(1, 'l');
        command->SetEdit(false);
        command->m_nBytes = megabytes << 20;
        m_manager->PushCommand(command);
    };
    m_manager->SetUndoLimit(2);
    for (const char letter : {'a', 'b', 'c'}) {
        Push(0, letter);
        for (int i = 0; i < 3; ++i)
            look(0);
    }
    // The limit counts edits alone. Of twelve commands, b and c stay with the three looks after
    // each: 2 * (1 + 3) = 8. The a and its looks are out of reach, which is why "al.." remains.
    EXPECT_EQ(UndoAll(), 8);
    EXPECT_EQ(m_text, "al..");
    // Much memory does.
    for (int i = 0; i < 5; ++i)
        look(100);
    // Looks count towards the memory, so two of 100 megabytes are left, as with edits.
    EXPECT_EQ(UndoAll(), 2);
}

TEST_F(LitCommandManagerTest, ScriptsDriveOutNoEditOfTheUser) {
    m_manager->SetUndoLimit(2);
    for (const char letter : {'a', 'b', 'c'}) {
        Push(0, letter);
        // Begins after the push above and ends with the round, so the letters are the user's and
        // each s is the script's.
        const platform::Unattended script([](const QString&) {});
        for (int i = 0; i < 3; ++i)
            Push(1, 's');
    }
    EXPECT_EQ(UndoAll(), 8);
    EXPECT_EQ(m_text, "as..");
}

TEST_F(LitCommandManagerTest, KnowsWhatIsntSaved) {
    const auto look = [this](int place, const std::function<void()>& applied) {
        const LitRef<Write> command = Make(place, 'l');
        command->SetEdit(false);
        command->m_applied = applied;
        m_manager->PushCommand(command);
    };
    // Sets up its own unattended scope, so the edit is a script's even when it's made inside a
    // look of the user.
    const auto editByScript = [this] {
        const platform::Unattended script([](const QString&) {});
        Push(3, 'h');
    };
    const auto saveByScript = [this] {
        const platform::Unattended script([](const QString&) {});
        m_manager->SetSaved();
    };
    const std::map<char, std::function<void()>> actions = {
        {'e', [this] { Push(0, 'e'); }},
        {'v', [&] { look(1, saveByScript); }},
        {'w',
         [&] {
             // The save happens while this edit is still being applied and so doesn't cover it:
             // "w" ends modified. In "ev" the save comes from a look after the edit, and nothing
             // of the user's is left unsaved.
             const LitRef<Write> edit = Make(0, 'w');
             edit->m_applied = saveByScript;
             m_manager->PushCommand(edit);
         }},
        // What follows from looking isn't an edit either.
        {'l', [&] { look(1, [this] { Push(3, 'k'); }); }},
        {'h', [&] { look(1, editByScript); }},
        {'u', [this] { m_manager->Undo(); }},
        {'r', [this] { m_manager->Redo(); }},
        {'s', [this] { m_manager->SetSaved(); }},
        {'o', [this] { m_manager->SetOpened(); }},
        {'c', [this] { m_manager->ClearHistory(); }},
        {'x', [this] { m_manager->SetModified(); }},
        {'f',
         [this] {
             const LitRef<Write> final = Make(2, 'f');
             final->m_bFinal = true;
             m_manager->PushCommand(final);
         }},
        {'1', [this] { m_manager->SetUndoLimit(1); }}};
    // The saved state is a place in the history that undo can leave and redo can reach again:
    // "esu" is modified, "esur" isn't. In "esueu" the new edit discards the saved state for good.
    // In "1eeuu" the limit has dropped the first edit, so undoing can't get back to the start.
    // Looks don't count: "eslu" is still saved.
    const struct {
        const char* m_actions;
        bool m_isModified;
    } cases[] = {{"", false},       {"l", false},     {"e", true},      {"eu", false},
                 {"eur", true},     {"es", false},    {"esl", false},   {"eslu", false},
                 {"eslluu", false}, {"esu", true},    {"esur", false},  {"esue", true},
                 {"esueu", true},   {"lelsu", false}, {"lelsuu", true}, {"ec", true},
                 {"esc", false},    {"esuc", true},   {"euc", false},   {"1eel", true},
                 {"1eels", false},  {"1eeuu", true},  {"x", true},      {"xs", false},
                 {"fu", true},      {"fus", false}};
    // Capital letters are a script's.
    const auto run = [&](const char* steps) {
        // The text isn't set back between runs, since just the modified state is checked here.
        m_manager->Reset();
        m_manager->SetSaved();
        for (const QChar step : QLatin1StringView(steps)) {
            // Lives for one pass of the loop, so the capital covers its own action and not the
            // next.
            std::optional<platform::Unattended> script;
            if (step.isUpper()) script.emplace([](const QString&) {});
            // An unknown character makes at() throw, so a mistyped run can't pass by doing
            // nothing.
            actions.at(step.toLower().toLatin1())();
        }
    };
    for (const auto& [steps, isModified] : cases) {
        run(steps);
        EXPECT_EQ(m_manager->IsModified(), isModified) << steps;
        EXPECT_EQ(m_manager->IsModifiedByUser(), isModified) << steps;
    }
    // Unlike the k that a look pushes in "l", an edit that a script makes during a look does count
    // as a change, though not as one of the user's.
    for (const auto& [steps, isModified] :
         {std::pair("h", true), {"H", true}, {"hu", false}, {"hur", true}, {"hs", false}}) {
        run(steps);
        EXPECT_EQ(m_manager->IsModified(), isModified) << steps;
    }
    // Here the user has nothing unsaved, whatever scripts did. In "Eeu" the user's one edit is
    // undone; in "ESu" the script saved its own edit before the user undid it.
    for (const char* const steps : {"h", "E", "X", "Fu", "Eeu", "esE", "esEu", "esEur", "1esEE",
                                    "ESu", "Esur", "Eou", "ev"}) {
        run(steps);
        EXPECT_FALSE(m_manager->IsModifiedByUser()) << steps;
    }
    // Undoing past a state that the user saved is a change by the user even if a script made the
    // edit: compare "Esu" with "ESu" above.
    for (const char* const steps : {"eE", "EeE", "esEuu", "1eEE", "xE", "Esu", "1EEsu", "w"}) {
        run(steps);
        EXPECT_TRUE(m_manager->IsModifiedByUser()) << steps;
    }
}

TEST_F(LitCommandManagerTest, WhatWasUndoneIsRedoneWhereItWasDoneAfterALookElsewhere) {
    const auto look = [this](const std::function<void()>& applied, char letter = 'l') {
        const LitRef<Write> command = Make(2, letter);
        command->m_bLook = true;
        command->SetEdit(false);
        command->m_applied = applied;
        m_manager->PushCommand(command);
    };
    // A script that hears of it edits.
    const auto editByScript = [this] {
        const platform::Unattended script([](const QString&) {});
        Push(3, 'h');
    };
    const std::map<char, std::function<void()>> actions = {
        {'a', [this] { Push(0, 'a'); }},
        {'b', [this] { Push(1, 'b'); }},
        {'l', [&] { look([this] { Push(3, 'k'); }); }},
        {'m', [&] { look({}, 'm'); }},
        {'h', [&] { look(editByScript); }},
        {'c',
         [this] {
             const LitRef<Write> command = Make(3, 'c');
             command->m_bKeepsRedo = true;
             m_manager->PushCommand(command);
         }},
        {'d', [this] { PushBoth(true); }},
        {'e', [this] { PushBoth(false); }},
        {'u', [this] { m_manager->Undo(); }},
        {'r', [this] { m_manager->Redo(); }},
        {'1', [this] { m_manager->SetUndoLimit(1); }}};
    // Redo first takes back looks made since the undo: "abul" shows "a.lk", and r then gives
    // "ab..". An undone look is itself redone first, so "abulur" shows "a.lk" with b still to
    // come. A command that keeps redo stays if it came before the look ("abuclr" gives "ab.c") but
    // goes with the look if it came after ("abulcr" gives "ab.."). A step of several commands
    // keeps redo just when both of its commands do, as "abud" and "abue" show.
    const struct {
        const char *m_actions, *m_text;
        bool m_canRedo;
    } cases[] = {{"abul", "a.lk", true},     {"abulr", "ab..", false},   {"abullr", "ab..", false},
                 {"abulu", "a...", true},    {"abulur", "a.lk", true},   {"abuluurr", "a.lk", true},
                 {"abuulr", "a...", true},   {"abuulrr", "ab..", false}, {"abula", "a.lk", false},
                 {"abulaur", "a.lk", false}, {"ablur", "ablk", false},   {"abuc", "a..c", true},
                 {"abucr", "ab.c", false},   {"abulcr", "ab..", false},  {"abuclr", "ab.c", false},
                 {"abud", "a.de", true},     {"abudr", "abde", false},   {"abue", "a.de", false},
                 {"abuu1r", "a...", true},   {"abuu1rr", "ab..", false}, {"1aulr", "a...", false},
                 {"1aucu", "....", true},    {"abuhr", "a.lh", false},   {"abuluhr", "a.lh", false},
                 {"abuhur", "a.lh", false},  {"alumur", "a.m.", false},  {"cumu", "....", true},
                 {"abulumur", "a.m.", true}, {"abulurr", "ab..", false}, {"CmUR", "..mc", false}};
    for (const auto& [steps, text, canRedo] : cases) {
        m_manager->Reset();
        // Assigned in place, because the commands refer to this very string.
        m_text = "....";
        for (const QChar step : QLatin1StringView(steps)) {
            std::optional<platform::Unattended> script;
            if (step.isUpper()) script.emplace([](const QString&) {});
            actions.at(step.toLower().toLatin1())();
        }
        EXPECT_EQ(m_text, text) << steps;
        EXPECT_EQ(m_manager->CanRedo(), canRedo) << steps;
    }
}

TEST_F(LitCommandManagerTest, SkipsWhatCannotBeUndone) {
    const LitRef<Write> final = Make(1, 'b');
    final->m_bFinal = true;
    Push(0, 'a');
    m_manager->PushCommand(final);
    EXPECT_TRUE(m_manager->Undo());
    // The b can't be taken back, so the same undo goes on to the a before it.
    EXPECT_EQ(m_text, ".b..");
    m_manager->Redo();
    // The first redo brings back a alone; b is a step of its own that still waits.
    EXPECT_EQ(m_text, "ab..");
    EXPECT_TRUE(m_manager->CanRedo());
    m_manager->Redo();
    // The manager records again.
    Push(2, 'c');
    m_manager->Undo();
    EXPECT_EQ(m_text, "ab..");
}

TEST_F(LitCommandManagerTest, TellsObserversAndTheRecorderWhatSucceeded) {
    struct Log : CLitIObsCommands {
        void OnCommandExecuted(CLitObject*, CLitCommand*) override { m_log += 'x'; }
        void OnCommandUndone(CLitObject*, CLitCommand*) override { m_log += 'u'; }
        QString m_log;
    };
    struct Recorder : CLitFluxManager {
        void RecordCommand(CLitCommand*) override { ++m_nRecorded; }
        int m_nRecorded = 0;
    };
    const auto log = LitMake<Log>();
    const auto recorder = LitMake<Recorder>();
    m_manager->AddObserver(log.get());
    m_manager->SetRecorder(recorder);
    const LitRef<Write> outer = Make(0, 'a'), failing = Make(1, 'b');
    outer->m_applied = [this] { Push(1, 'b'); };
    failing->m_bFails = true;
    m_manager->PushCommand(outer);
    m_manager->PushCommand(failing);
    // With false the command isn't applied, so place 2 keeps its dot.
    m_manager->PushCommand(Make(2, 'c'), false);
    EXPECT_EQ(log->m_log, "xx");
    EXPECT_EQ(recorder->m_nRecorded, 3);
    EXPECT_EQ(m_text, "ab..");
    m_manager->Undo();
    EXPECT_EQ(log->m_log, "xxu");
    // An undo is recorded too, so the recorder's count rises by one.
    EXPECT_EQ(recorder->m_nRecorded, 4);
}

TEST_F(LitCommandManagerTest, ACommandMayClearTheHistory) {
    Push(0, 'a');
    const LitRef<Write> loading = Make(1, 'b');
    loading->m_applied = [this] {
        m_manager->ClearHistory();
        // It would stay behind, chained to nothing.
        Push(1, 'b');
    };
    m_manager->PushCommand(loading);
    // Neither the command that cleared the history nor what it pushed afterwards is kept. The c
    // below is recorded as usual.
    EXPECT_FALSE(m_manager->CanUndo());
    EXPECT_FALSE(m_manager->CanRedo());
    Push(2, 'c');
    m_manager->Undo();
    EXPECT_EQ(m_text, "ab..");
}

TEST_F(LitCommandManagerTest, ACompositeIsUndoneFromItsEnd) {
    const auto composite = LitMake<CLitCmdComposite>();
    const LitRef<Write> second = Make(0, 'b');
    // Both this and the next command write place 0, so the order matters: if b captured a, undoing
    // from the front would leave a there instead of the dot.
    composite->AddCommand(Make(0, 'a'));
    composite->AddCommand(second);
    composite->AddCommand(Make(1, 'c'));
    m_manager->PushCommand(composite);
    // The second round shows that a redo leaves the letters ready for another undo.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(m_text, "bc..");
        m_manager->Undo();
        EXPECT_EQ(m_text, "....");
        m_manager->Redo();
    }
    // One that can't be undone keeps the others from being turned round.
    second->m_bFinal = true;
    // If c stayed swapped after b refused, the redo would write its dot and give "b...".
    m_manager->Undo();
    m_manager->Redo();
    EXPECT_EQ(m_text, "bc..");
}

TEST_F(LitCommandManagerTest, CompositesReadTheCommandsThatTheFactoryKnows) {
    struct Factory : CLitCommandInstanceFactory {
        LitRef<CLitCommand> Create(const QString& name) const override {
            // Place 2 differs from the place 0 of the command that is written, so the result tells
            // that the one made here was applied. The blank is replaced by LoadXml.
            return name == u"Write" ? LitMake<Write>(m_text, 2, ' ') : nullptr;
        }
        explicit Factory(QString& text) : m_text(text) {}
        QString& m_text;
    };
    Factory factory(m_text);
    platform::XmlDocument document;
    const auto written = LitMake<CLitCmdComposite>(), read = LitMake<CLitCmdComposite>(&factory);
    written->AddCommand(Make(0, 'a'));
    written->SaveXml(document.root());
    // The factory returns null for this name, as case counts, and the composite passes over it:
    // one command is read, not two.
    document.documentElement().appendElement("write");
    read->LoadXml(document.documentElement(), nullptr);
    ASSERT_EQ(read->GetCommands().size(), 1u);
    EXPECT_TRUE(read->Apply());
    EXPECT_EQ(m_text, "..a.");
}
