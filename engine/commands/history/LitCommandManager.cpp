/*
 * Keeps commands in one list: the first m_nDone entries of m_history are in effect, the rest are
 * undone and wait for a redo. PushCommand numbers a command, captures the former state, inserts
 * the command at m_nDone and runs it; what it pushes and runs meanwhile is chained to it. A step
 * is thus one main command with the chained ones behind it. Undo and Redo move m_nDone over whole
 * steps, and PutOnTop first brings an older step to the end of the done ones. Depth counters mark
 * nested calls, and Settle puts off a clearing until they are over.
 */
#include "engine/commands/history/LitCommandManager.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitFluxManager.h"
#include "engine/commands/history/LitTouchedValues.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/Input.h"
#include "platform/Prompts.h"

#include <QScopedValueRollback>
#include <QScopeGuard>

#include <algorithm>
#include <numeric>
#include <ranges>
#include <span>
#include <utility>

namespace {

const LitManagerRegistrar<CLitCommandManager, CLitIObsCommands> s_commandManagerRegistrar;

/// The log shows what happens within a command.
class LogBlock {
public:
    explicit LogBlock(const QString& text) : m_text(text) {
        CLitXmlLog::Instance().OpenBlock(m_text, QStringLiteral("LitCommandManager.cpp"), __LINE__);
    }
    ~LogBlock() { CLitXmlLog::Instance().CloseBlock(m_text, __LINE__); }
    LogBlock(const LogBlock&) = delete;
    LogBlock& operator=(const LogBlock&) = delete;

private:
    QString m_text;
};

std::size_t MeasureBytes(const CLitCommand& command) {
    return command.GetObjectSize() + command.GetMemoryUsage();
}

/// Not in answer to what the user does.
bool IsScriptByItself() {
    return platform::Unattended::isScriptAtWork() && platform::getHandledAction() == 0;
}

/// A script has moved the time by itself, away from the view that the user has seen.
bool HasLeftView(const CLitCommand& command) {
    return command.IsByScript() && command.GetAction() == 0 &&
           dynamic_cast<const CLitCmdChangeTimePos*>(&command);
}

bool HaveCommon(const LitValueIds& ids, const LitValueIds& others) {
    return std::ranges::any_of(others, [&ids](const auto& id) { return ids.contains(id); });
}

// Looks into nested composites as well. A property change that keeps the redo is left out, so two
// steps that share only such values don't count as bound to each other.
void CollectChanged(const CLitCommand& command, LitValueIds& ids) {
    if (const auto* const composite = dynamic_cast<const CLitCmdComposite*>(&command))
        for (const LitRef<CLitCommand>& inner : composite->GetCommands())
            CollectChanged(*inner, ids);
    const auto* const change = dynamic_cast<const CLitCmdChangePropertyMap*>(&command);
    if (change && !change->KeepsRedo()) change->CollectChanged(ids);
}

void CollectHolders(CLitCommand& command, std::vector<LitTouchedValues*>& holders) {
    if (const auto* const composite = dynamic_cast<const CLitCmdComposite*>(&command))
        for (const LitRef<CLitCommand>& inner : composite->GetCommands())
            CollectHolders(*inner, holders);
    auto* const holder = dynamic_cast<LitTouchedHolder*>(&command);
    if (holder && !holder->GetTouchedValues().IsEmpty())
        holders.push_back(&holder->GetTouchedValues());
}

/// Undone in another order, commands don't bring back what others have changed before or after.
void ForgetChanged(std::span<const LitRef<CLitCommand>> commands,
                   std::span<const LitRef<CLitCommand>> others) {
    std::vector<LitTouchedValues*> holders;
    for (const LitRef<CLitCommand>& command : commands)
        CollectHolders(*command, holders);
    // Without holders the walk through the other commands, which may be a long stretch of the
    // history, is spared.
    if (holders.empty()) return;
    LitValueIds changed;
    for (const LitRef<CLitCommand>& other : others)
        CollectChanged(*other, changed);
    for (LitTouchedValues* const values : holders)
        values->Forget(changed);
}

/// Counts for as long as it lives. The manager may be reset meanwhile.
class Depth {
public:
    explicit Depth(std::uint32_t& depth) : m_nDepth(depth), m_nFormer(depth++) {}
    // Puts the former count back instead of subtracting one. If Reset has zeroed the counter
    // during a command, a decrement would wrap the unsigned value round to 4294967295, and the
    // manager would seem busy from then on.
    ~Depth() { m_nDepth = m_nFormer; }
    Depth(const Depth&) = delete;
    Depth& operator=(const Depth&) = delete;

private:
    std::uint32_t& m_nDepth;
    std::uint32_t m_nFormer;
};

} // namespace

CLitCommandManager::CLitCommandManager() = default;

CLitCommandManager::~CLitCommandManager() = default;

CLitCommandManager* CLitCommandManager::Clone() const {
    auto* const copy = new CLitCommandManager;
    // Commands may pass the manager on while they are applied.
    copy->AddRef();
    copy->CopyFrom(*this);
    copy->ReleaseRef();
    return copy;
}

bool CLitCommandManager::ExecuteCommand(CLitCommand* command) {
    if (!command || m_history.empty()) return false;
    // It may reset the manager.
    const LitRef<CLitCommand> held = command;
    // Declared ahead of the depth counter, so it runs after that is restored: a clearing that is
    // asked for within the command takes place when the outermost call ends. The command is still
    // held then.
    const auto clear = qScopeGuard([this] { Settle(); });
    // Held here because a Reset from within the command lets go of m_recorder.
    const LitRef<CLitFluxManager> recorder = m_recorder;
    if (m_nExecuting > 0) command->SetChained(true);
    const Depth executing(m_nExecuting);
    const QScopedValueRollback<const CLitCommand*> running(m_pRunning, command);
    bool applied;
    {
        const LogBlock block(command->GetClassName());
        applied = command->Apply();
    }
    // The count is 1 only for the outermost command, so those that it pushes aren't recorded on
    // their own.
    if (recorder && m_nExecuting == 1) recorder->RecordCommand(command);
    return applied;
}

void CLitCommandManager::PushCommand(const LitRef<CLitCommand>& command, bool execute) {
    // What is pushed in answer to an undo is neither run nor kept: StepBack undoes the chained
    // commands itself.
    if (!command || m_nUndoing > 0) return;
    // The caller may hold it in something that the command changes.
    const LitRef<CLitCommand> held = command;
    held->SetNumber(TakeNumber());
    const auto run = [&] {
        if (ExecuteCommand(held.get()))
            Send(&CLitIObsCommands::OnCommandExecuted, this, held.get());
    };
    // In a redo the commands that follow from this one already stand behind it in the history. A
    // pushed one is run, but not entered a second time.
    if (m_nRedoing > 0) {
        held->SetByScript(platform::Unattended::isScriptAtWork());
        if (execute) run();
        return;
    }

    AnnounceChange(IsScriptByItself() && held->IsIndependent() && !held->KeepsRedo());
    // What follows from a command belongs to its edit, or isn't one either. What a script does when
    // it hears of the command doesn't follow from it.
    const platform::Unattended* const script = platform::Unattended::getScript();
    const bool isOwnEdit = (m_nExecuting == 0 || (script && script != m_pScript)) && held->IsEdit();
    if (m_nExecuting == 0) {
        // Noted for the outermost command only. What it pushes takes the same action and origin,
        // so that a whole chain belongs to one answer.
        m_nAction = script ? platform::getHandledAction() : 0;
        m_bByItself = IsScriptByItself();
    }
    if (m_nExecuting == 0 || isOwnEdit) m_bLooking = held->IsLook();
    held->SetAside(m_bByItself && held->IsIndependent());
    if (held->IsAside()) {
        // Nothing leads back to where it was before.
        if (isOwnEdit) SetModified(true);
    } else {
        // A new step makes the undone ones unreachable, so they go. They stay for a command that
        // keeps the redo, and for a mere look while real work waits among them; Redo takes such
        // looks back before it goes on.
        if (!held->KeepsRedo() && !(m_bLooking && HasUndoneWork())) Drop(m_nDone, m_history.size());
    }
    held->SetEditNumber(isOwnEdit && !held->IsAside() ? held->GetNumber() : 0);
    held->SetByScript(script);
    held->SetAction(m_nAction);
    const QScopedValueRollback call(m_pScript, script);
    // Has to come before the run, since it takes down the state that an undo brings back.
    held->Capture();
    // m_nDone goes up before the run, so that commands pushed meanwhile land behind this one. With
    // three commands done, this one gets place 3 and the first that it pushes gets place 4.
    const auto place = std::ptrdiff_t(m_nDone++);
    m_history.insert(m_history.begin() + place, held);
    // m_sizes covers only a leading part of the history. Within that part a size has to be
    // inserted to keep both lists in line; beyond it TrimHistory measures the command later.
    if (std::size_t(place) < m_sizes.size())
        m_sizes.insert(m_sizes.begin() + place, MeasureBytes(*held));
    if (execute)
        run();
    else if (m_recorder && m_nExecuting == 0)
        m_recorder->RecordCommand(held.get());
    if (m_nExecuting == 0 && m_bByItself) DropAsides(MAX_ASIDES);
    // Counting takes as long as there are steps, and one answer may have thousands.
    if (!IsSameAnswer(m_nDone - 1) || m_nDone % 16 == 0) TrimHistory();
}

void CLitCommandManager::PushWithNewestStep(const LitRef<CLitCommand>& command) {
    command->SetChained(true);
    PushCommand(command);
    // The command isn't found if it was pushed during an undo or a redo, because it wasn't entered
    // then.
    const auto pushed = std::ranges::find(m_history, command);
    if (pushed == m_history.end()) return;
    // What scripts have done by themselves since then stays apart.
    auto end = std::size_t(pushed - m_history.begin());
    while (end > 0 && IsAside(FindStep(end), end))
        end = FindStep(end);
    // Takes along what the command has pushed itself. After an edit E and two asides, E, A1, A2, P
    // becomes E, P, A1, A2, so that P is chained to E and not to A2.
    std::rotate(m_history.begin() + std::ptrdiff_t(end), pushed,
                m_history.begin() + std::ptrdiff_t(m_nDone));
    // From end onwards the sizes no longer belong to their places; TrimHistory measures these
    // commands again.
    m_sizes.resize(std::min(m_sizes.size(), end));
}

// Counts edits, and main commands that are neither looks nor keep the redo. PushCommand asks this
// to decide whether a look may leave the undone steps in place.
bool CLitCommandManager::HasUndoneWork() const {
    return std::any_of(m_history.begin() + std::ptrdiff_t(m_nDone), m_history.end(),
                       [](const LitRef<CLitCommand>& command) {
                           return command->GetEditNumber() != 0 ||
                                  !(command->IsChained() || command->IsLook() ||
                                    command->KeepsRedo());
                       });
}

bool CLitCommandManager::UndoCommand(CLitCommand& command) {
    const Depth undoing(m_nUndoing);
    const QScopedValueRollback<const CLitCommand*> running(m_pRunning, &command);
    // If the swap fails, the change stays in effect although the command counts as undone. No
    // place in the history then stands for the saved state, so a failed edit marks the document as
    // modified.
    if (!command.Swap()) {
        if (command.GetEditNumber() != 0) SetModified(command.IsOfScript());
        return false;
    }
    // Recorded between the two swaps, while the command holds the former state. The second swap
    // makes it ready for a redo.
    if (m_recorder && m_nExecuting == 0) m_recorder->RecordCommand(&command);
    bool undone;
    {
        const LogBlock block(QStringLiteral("Undo - ") + command.GetClassName());
        undone = command.Apply();
        if (undone) Send(&CLitIObsCommands::OnCommandUndone, this, &command);
    }
    command.Swap();
    return undone;
}

// Capturing again makes the next undo lead to what stands now, not to what stood there at the
// first run.
bool CLitCommandManager::RedoCommand(CLitCommand& command) {
    const Depth redoing(m_nRedoing);
    // Others like it may have come before it meanwhile.
    if (command.KeepsRedo() || LitStoresEdit(command)) command.Capture();
    return ExecuteCommand(&command);
}

// Undoes the newest step from its last command to its first and returns how the first one, the
// main command, went. m_nDone goes down before each undo, so observers find the command among the
// undone ones. A Reset on the way sets it to 0, which ends the loop.
bool CLitCommandManager::StepBack() {
    const std::size_t first = FindStep(m_nDone);
    bool undone = false;
    while (m_nDone > first) {
        const LitRef<CLitCommand> command = m_history[--m_nDone];
        undone = UndoCommand(*command);
    }
    return undone;
}

// Moves the done step that begins at first behind all other done steps, so that StepBack can undo
// it alone: A, B, C, D becomes B, C, D, A. Steps that changed the same values are undone and
// redone in the new order, because each holds the state that it found.
void CLitCommandManager::PutOnTop(std::size_t first) {
    const std::size_t end = FindEnd(first);
    if (end == m_nDone) return;
    using Step = std::vector<LitRef<CLitCommand>>;
    const auto getStep = [this](std::size_t from, std::size_t to) {
        return Step(m_history.begin() + std::ptrdiff_t(from),
                    m_history.begin() + std::ptrdiff_t(to));
    };
    const auto listChanged = [](const Step& step) {
        LitValueIds ids;
        for (const LitRef<CLitCommand>& command : step)
            CollectChanged(*command, ids);
        return ids;
    };
    std::vector<Step> steps{getStep(first, end)};
    const Step passed = getStep(end, m_nDone);
    ForgetChanged(steps[0], passed);
    ForgetChanged(passed, steps[0]);
    LitValueIds changed = listChanged(steps[0]);
    // Collects the later steps that are bound to the moved one, directly or through another. If A
    // changes x, B changes x and y, C changes y and D changes z, then B adds y to the set, y
    // brings in C, and D is left alone.
    for (std::size_t next = end, last; !changed.empty() && next < m_nDone; next = last) {
        last = FindEnd(next);
        Step later = getStep(next, last);
        LitValueIds ids = listChanged(later);
        if (!HaveCommon(changed, ids)) continue;
        changed.merge(ids);
        steps.push_back(std::move(later));
    }
    const auto begin = m_history.begin();
    std::rotate(begin + std::ptrdiff_t(first), begin + std::ptrdiff_t(end),
                begin + std::ptrdiff_t(m_nDone));
    m_sizes.resize(std::min(m_sizes.size(), first));
    // Without shared values the document is the same in either order, and the new places in the
    // list are enough.
    if (steps.size() == 1) return;
    // Each knows what was there before it.
    for (const Step& step : steps | std::views::reverse)
        for (const LitRef<CLitCommand>& command : step | std::views::reverse)
            UndoCommand(*command);
    // The moved step goes last. A, B and C, undone as C, B, A, are redone as B, C, A, which is the
    // order that the history has by now.
    std::ranges::rotate(steps, steps.begin() + 1);
    for (const Step& step : steps)
        for (const LitRef<CLitCommand>& command : step)
            RedoCommand(*command);
}

// Only the outermost call is announced, before it alters anything; what commands do within it
// belongs to the same change.
void CLitCommandManager::AnnounceChange(bool aside) {
    if (IsExecuting() || IsUndoing() || IsRedoing()) return;
    m_bChangingAside = aside;
    Send(&CLitIObsCommands::OnHistoryChanging, this);
}

bool CLitCommandManager::Undo() {
    const bool isForUser = !IsScriptByItself();
    // Serves the announcement only. Observers may change the history when they hear of it, so the
    // loop looks for its step again.
    const std::size_t newest = FindNextUndo();
    AnnounceChange(!isForUser && newest != NOWHERE && m_history[newest]->IsAside() &&
                   !m_history[newest]->KeepsRedo());
    if (m_history.empty()) return false;
    if (!CanUndo()) return isForUser;
    const auto settle = qScopeGuard([this] { Settle(); });
    // A script knows how many steps it has made.
    const bool isWhole = !platform::Unattended::isScriptAtWork();
    std::uint64_t action = 0;
    // Each pass undoes one step. Without an action the loop ends at the first success, and a step
    // that can't be undone leads on to an older one. For the user all steps of one answer go
    // together: with the actions 5, 7, 7 from old to new, both 7s are undone and the 5 stops the
    // loop.
    for (std::size_t next; (next = FindNextUndo()) != NOWHERE;) {
        const LitRef<CLitCommand> step = m_history[next];
        if (action != 0 && step->GetAction() != action) break;
        PutOnTop(next);
        const bool undone = StepBack();
        // Such a change of time is no step of the user. It is undone, taken out of what can be
        // redone, and the loop goes on to the step that he means.
        if (isForUser && HasLeftView(*step) && CanUndo()) {
            if (CanRedo() && m_history[m_nDone] == step) Drop(m_nDone, FindEnd(m_nDone));
            continue;
        }
        if (isWhole) action = step->GetAction();
        if (undone && action == 0) break;
    }
    return true;
}

bool CLitCommandManager::Redo() {
    AnnounceChange(false);
    const auto settle = qScopeGuard([this] { Settle(); });
    const bool isForUser = !IsScriptByItself();
    const bool isWhole = !platform::Unattended::isScriptAtWork();
    if (isForUser) DropAsides(MAX_ASIDES);
    // A script that works by itself can't redo what the user has done.
    if (!CanRedo() || (!isForUser && !m_history[m_nDone]->IsByScript())) return false;
    // It is done again where it was done.
    while (HasLookedSinceUndo() && DropNewest()) {
    }
    // Counts over all commands below, so that a clearing asked for by one of them waits. The guard
    // above was declared earlier and therefore settles after this count is restored.
    const Depth redoing(m_nRedoing);
    const auto next = [this] {
        const LitRef<CLitCommand> command = m_history[m_nDone];
        const bool applied = RedoCommand(*command);
        // The command may have reset the manager.
        m_nDone = std::min(m_nDone + 1, m_history.size());
        return applied;
    };
    // Only the result of the main command is returned. Its chained commands follow, and for the
    // user also the further steps of the same answer, as in Undo.
    const bool redone = next();
    while (CanRedo() && (m_history[m_nDone]->IsChained() || (isWhole && IsSameAnswer(m_nDone))))
        next();
    return redone;
}

void CLitCommandManager::TakeBack() {
    AnnounceChange(false);
    if (DropNewest()) Settle();
}

// Takes a step out from among the done ones, provided that nothing later relies on it: the
// commands after it have to be independent and must not change a value that it changes. Otherwise,
// or if the command isn't among the done ones, nothing happens and the result is false.
bool CLitCommandManager::TakeBack(const CLitCommand& command) {
    const auto done = m_history.begin() + std::ptrdiff_t(m_nDone);
    const auto found = std::find(m_history.begin(), done, &command);
    if (found == done) return false;
    const auto first = std::size_t(found - m_history.begin());
    const auto end = m_history.begin() + std::ptrdiff_t(FindEnd(first));
    LitValueIds changed;
    std::for_each(found, end, [&](const auto& own) { CollectChanged(*own, changed); });
    const auto mayDepend = [&changed](const auto& later) {
        LitValueIds ids;
        CollectChanged(*later, ids);
        return !later->IsIndependent() || HaveCommon(changed, ids);
    };
    if (std::any_of(end, done, mayDepend)) return false;
    AnnounceChange(false);
    // A file that was saved after a later step has this one, too.
    for (Edits* const edits : {&m_edits, &m_userEdits})
        if (edits->m_nSaved > command.GetEditNumber()) edits->m_nSaved = NO_EDIT;
    DropStep(first);
    Settle();
    return true;
}

bool CLitCommandManager::DropNewest() {
    const std::size_t newest = FindNewest(false);
    if (newest == NOWHERE) return false;
    DropStep(newest);
    return true;
}

void CLitCommandManager::DropStep(std::size_t first) {
    PutOnTop(first);
    // Counts the undone commands so that they survive. With five commands, four of them done,
    // undoing a step of one leaves m_nDone at 3; Drop then removes place 3 alone, and the last
    // command stays for a redo.
    const std::size_t undoneBefore = m_history.size() - m_nDone;
    StepBack();
    Drop(m_nDone, m_history.size() - undoneBefore);
}

bool CLitCommandManager::HasLookedSinceUndo() const {
    // What is aside can be undone in any order.
    if (!CanRedo() || m_history[m_nDone]->IsAside()) return false;
    // Numbers tell the order in which commands were first done. A look with a higher number came
    // after the step that would be redone, although it stands before it.
    const std::uint64_t undone = m_history[m_nDone]->GetNumber();
    return std::any_of(m_history.begin(), m_history.begin() + std::ptrdiff_t(m_nDone),
                       [undone](const LitRef<CLitCommand>& command) {
                           return command->GetNumber() > undone && command->IsLook() &&
                                  !command->IsChained() && !command->IsAside();
                       });
}

// IsSameAnswer relies on the 0 for places outside the history. For place 0 it asks for place - 1,
// which wraps round to the largest value and so matches no action.
std::uint64_t CLitCommandManager::GetAction(std::size_t place) const {
    return place < m_history.size() ? m_history[place]->GetAction() : 0;
}

bool CLitCommandManager::IsSameAnswer(std::size_t place) const {
    return GetAction(place) != 0 && GetAction(place) == GetAction(place - 1);
}

// Finds where the step that ends before end begins. If only the second and third of four commands
// are chained, 3 gives 0 and 4 gives 3.
std::size_t CLitCommandManager::FindStep(std::size_t end) const {
    while (end > 0 && m_history[--end]->IsChained()) {
    }
    return end;
}

// Stops at m_nDone as well, because chained commands from there on are undone and no part of what
// is done.
std::size_t CLitCommandManager::FindEnd(std::size_t first) const {
    do
        ++first;
    while (first < m_history.size() && first != m_nDone && m_history[first]->IsChained());
    return first;
}

bool CLitCommandManager::IsAside(std::size_t first, std::size_t end) const {
    const auto begin = m_history.begin();
    return std::all_of(begin + std::ptrdiff_t(first), begin + std::ptrdiff_t(end),
                       [](const LitRef<CLitCommand>& command) { return command->IsAside(); });
}

// Goes back by whole steps. A step is aside only if each of its commands is, so a single ordinary
// one makes it count for the user.
std::size_t CLitCommandManager::FindNewest(bool aside) const {
    for (std::size_t end = m_nDone; end > 0;) {
        const std::size_t first = FindStep(end);
        // What is just being done counts in any case.
        if (IsExecuting() || IsAside(first, end) == aside) return first;
        end = first;
    }
    return NOWHERE;
}

std::size_t CLitCommandManager::FindNextUndo() const {
    // Who clicks a program's own button means what he has done himself.
    if (!IsScriptByItself()) return FindNewest(false);
    if (m_nDone == 0) return NOWHERE;
    // A script by itself gets the newest step if a script made it. If the user did, the search
    // goes back to the newest step that is aside, which may be none.
    const std::size_t newest = FindStep(m_nDone);
    // What the user has done since stays.
    return m_history[newest]->IsByScript() ? newest : FindNewest(true);
}

const CLitCommand* CLitCommandManager::GetNewestStep() const {
    const std::size_t newest = FindNewest(false);
    return newest == NOWHERE ? nullptr : m_history[newest].get();
}

void CLitCommandManager::DropAsides(std::size_t kept) {
    // Somebody may want to find it again, or take it back.
    const auto isHeld = [](const LitRef<CLitCommand>& command) { return command->AddRef(0) > 1; };
    std::size_t bytes = 0;
    // Goes from the newest step to the oldest, so that dropping one doesn't shift the places still
    // to be visited.
    for (std::size_t end = m_history.size(), first; end > 0; end = first) {
        first = FindStep(end);
        if (!IsAside(first, end) || std::any_of(m_history.begin() + std::ptrdiff_t(first),
                                                m_history.begin() + std::ptrdiff_t(end), isHeld))
            continue;
        for (std::size_t place = first; place < std::min(end, m_sizes.size()); ++place)
            bytes += m_sizes[place];
        // A done step stays while the number and a quarter of the byte limit allow it. The sum
        // only grows on the way back, so once it is too large, older asides go too unless they are
        // held. Undone ones go at once.
        if (first < m_nDone && kept > 0 && bytes <= MAX_BYTES / 4)
            --kept;
        else
            Drop(first, end);
    }
}

// Names the present state by its newest done edit. If that has left the history, m_nDropped still
// holds its number.
std::uint64_t CLitCommandManager::GetEditNumber(const Edits& edits) const {
    for (std::size_t place = m_nDone; place > 0; --place)
        if (edits.Has(*m_history[place - 1])) return m_history[place - 1]->GetEditNumber();
    return edits.m_nDropped;
}

void CLitCommandManager::SetSaved() {
    // What the user has saved is his from then on, whoever did it.
    if (!platform::Unattended::isScriptAtWork()) {
        for (std::size_t place = 0; place < m_nDone; ++place)
            m_history[place]->SetSavedByUser();
        // Commands that were dropped can't be marked any more, so the number of the last dropped
        // edit is taken over for the user.
        m_userEdits.m_nDropped = m_edits.m_nDropped;
    }
    SetOpened();
    if (!IsExecuting()) return;
    // A script saves when it hears of a change. An edit of the user isn't complete then.
    const auto begin = m_history.begin();
    const bool isEditing =
        IsRedoing() ||
        std::any_of(begin + std::ptrdiff_t(FindStep(m_nDone)), begin + std::ptrdiff_t(m_nDone),
                    [this](const auto& command) { return m_userEdits.Has(*command); });
    // If only a script's change is under way, the user's own edits still count as saved.
    SetModified(!isEditing);
}

void CLitCommandManager::SetOpened() {
    for (Edits* const edits : {&m_edits, &m_userEdits})
        edits->m_nSaved = GetEditNumber(*edits);
}

void CLitCommandManager::SetModified() { SetModified(platform::Unattended::isScriptAtWork()); }

void CLitCommandManager::SetModified(bool byScript) {
    m_edits.m_nSaved = NO_EDIT;
    if (!byScript) m_userEdits.m_nSaved = NO_EDIT;
}

void CLitCommandManager::SetUndoLimit(std::uint32_t limit) {
    m_nLimit = limit;
    TrimHistory();
}

void CLitCommandManager::TrimHistory() {
    // Dropping commands now would shift places that a running call still uses.
    if (m_nExecuting > 0 || m_nUndoing > 0) return;
    while (m_sizes.size() < m_history.size())
        m_sizes.push_back(MeasureBytes(*m_history[m_sizes.size()]));
    // What was undone can be redone only after all that was done before it.
    std::size_t first = m_nDone;
    std::size_t bytes =
        std::accumulate(m_sizes.begin() + std::ptrdiff_t(m_nDone), m_sizes.end(), std::size_t(0));
    // A script may edit, select or turn the view any number of times.
    constexpr std::size_t MAX_STEPS = 1000;
    std::size_t steps = 0;
    // Walks back from m_nDone until a limit is reached; first ends up at the oldest step that
    // stays. With a limit of 0 the loop isn't entered and all done steps go, while the undone ones
    // remain.
    for (std::uint32_t edits = 0; first > 0 && edits < m_nLimit && steps < MAX_STEPS;) {
        std::size_t step = first;
        bool isEdit = false;
        do {
            const CLitCommand& command = *m_history[--step];
            if (!command.IsAside()) bytes += m_sizes[step];
            isEdit |= command.GetEditNumber() != 0 && !command.IsOfScript();
        } while (step > 0 && m_history[step]->IsChained());
        // The newest one stays whatever it holds.
        if (first < m_nDone && bytes > MAX_BYTES) break;
        // Three steps of one answer count as one: the two newer ones are passed over and the
        // oldest is counted.
        first = step;
        // What scripts do by themselves has a limit of its own.
        if (IsSameAnswer(first) || m_history[first]->IsAside()) continue;
        edits += isEdit;
        ++steps;
    }
    Drop(0, first);
}

void CLitCommandManager::Drop(std::size_t first, std::size_t last) {
    const auto begin = m_history.begin() + std::ptrdiff_t(first);
    const auto end = m_history.begin() + std::ptrdiff_t(last);
    // Whatever goes with a command finds the history without it.
    const std::vector<LitRef<CLitCommand>> dropped(begin, end);
    // Only done edits are noted, since undone ones aren't part of the present state. The last one
    // noted is the newest.
    for (std::size_t place = first; place < std::min(last, m_nDone); ++place)
        for (Edits* const edits : {&m_edits, &m_userEdits})
            if (edits->Has(*m_history[place]))
                edits->m_nDropped = m_history[place]->GetEditNumber();
    m_history.erase(begin, end);
    const auto sizes = m_sizes.begin();
    m_sizes.erase(sizes + std::ptrdiff_t(std::min(first, m_sizes.size())),
                  sizes + std::ptrdiff_t(std::min(last, m_sizes.size())));
    // Takes off the removed places that were done. With 5 done, Drop(0, 2) leaves 3; with 3 done,
    // Drop(2, 5) leaves 2.
    if (m_nDone > first) m_nDone = std::max(m_nDone, last) - last + first;
}

void CLitCommandManager::ClearHistory() {
    m_bClearAsked = true;
    Settle();
}

void CLitCommandManager::Settle() {
    if (IsExecuting() || IsUndoing() || IsRedoing()) return;
    // The request is withdrawn before the commands go, so that a further Settle on the way doesn't
    // clear again.
    if (std::exchange(m_bClearAsked, false)) Drop(0, m_history.size());
}

void CLitCommandManager::Reset() {
    // The counters go first, even in the midst of a command, because Settle would otherwise put
    // off the clearing.
    m_nExecuting = m_nUndoing = m_nRedoing = 0;
    ClearHistory();
    m_nLimit = DEFAULT_LIMIT;
    m_recorder.reset();
}

void CLitCommandManager::SetRecorder(const LitRef<CLitFluxManager>& recorder) {
    m_recorder = recorder;
}

void CLitCommandManager::CopyFrom(const CLitCommandManager& other) {
    if (&other == this) return;
    Reset();
    m_nLimit = other.m_nLimit;
    // A copy of the list, because a command that is applied may change the other history, and that
    // would invalidate the iterators of the loop.
    const std::deque<LitRef<CLitCommand>> history = other.m_history;
    for (const LitRef<CLitCommand>& command : history)
        PushCommand(command);
}
