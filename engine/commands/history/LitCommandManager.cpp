#include "engine/commands/history/LitCommandManager.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitFluxManager.h"
#include "engine/commands/history/LitIRepeatable.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/Input.h"
#include "platform/Prompts.h"

#include <QScopedValueRollback>
#include <QScopeGuard>

#include <algorithm>
#include <iterator>
#include <numeric>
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

/// Counts for as long as it lives. The manager may be reset meanwhile.
class Depth {
public:
    explicit Depth(std::uint32_t& depth) : m_nDepth(depth), m_nFormer(depth++) {}
    ~Depth() { m_nDepth = m_nFormer; }
    Depth(const Depth&) = delete;
    Depth& operator=(const Depth&) = delete;

private:
    std::uint32_t& m_nDepth;
    std::uint32_t m_nFormer;
};

/// Where the step begins that ends there.
std::size_t FindStep(const std::deque<LitRef<CLitCommand>>& history, std::size_t end) {
    while (end > 0 && history[--end]->IsChained()) {
    }
    return end;
}

/// A script has given objects values by it, or it belongs to such a step. A button may do something
/// else each time.
bool GivesValues(const LitRef<CLitCommand>& command) {
    if (!command->IsOfScript()) return false;
    const auto* const change = dynamic_cast<const CLitCmdChangePropertyMap*>(command.get());
    if (!change) return command->IsChained() && LitStoresEdit(*command);
    if (!command->IsChained() && command->GetEditNumber() == 0) return false;
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : change->GetMap().GetObjectSets())
        set->GetProperties(values);
    return change->GetMap().GetNamedSets().empty() &&
           std::ranges::none_of(values, [](const CLitProperty* value) {
               return dynamic_cast<const CLitPropAction*>(value);
           });
}

/// Joins the steps from the first place to before the end. Returns where the joined one ends.
std::size_t Join(std::deque<LitRef<CLitCommand>>& history, std::deque<std::size_t>& sizes,
                 std::size_t first, std::size_t end) {
    const auto begin = history.begin();
    const std::vector<LitRef<CLitCommand>> joined(begin + std::ptrdiff_t(first),
                                                  begin + std::ptrdiff_t(end));
    std::size_t kept = first;
    for (const LitRef<CLitCommand>& command : joined) {
        std::size_t own = first;
        while (own < kept && !dynamic_cast<LitIRepeatable&>(*history[own]).Absorb(*command))
            ++own;
        if (own == kept) history[kept++] = command;
        if (own != first) history[own]->SetChained(true);
        if (command->GetEditNumber() != 0) history[own]->SetEditNumber(command->GetEditNumber());
    }
    for (std::size_t place = first; place < kept; ++place)
        sizes[place] = MeasureBytes(*history[place]);
    history.erase(begin + std::ptrdiff_t(kept), begin + std::ptrdiff_t(end));
    sizes.erase(sizes.begin() + std::ptrdiff_t(kept), sizes.begin() + std::ptrdiff_t(end));
    return kept;
}

/// A page that shows live data gives objects other values all the time. Of a script's steps in a
/// row that only do that, all before the last few become one.
void JoinFormerValues(std::deque<LitRef<CLitCommand>>& history, std::deque<std::size_t>& sizes) {
    // A person may have chosen these one by one, with the buttons of a page.
    constexpr int KEPT = 10;
    // Joining takes as long as the former step is large: a much smaller one waits for others.
    constexpr std::size_t MUCH = 100;
    const auto giveValues = [&history](std::size_t first, std::size_t end) {
        return std::all_of(history.begin() + std::ptrdiff_t(first),
                           history.begin() + std::ptrdiff_t(end), GivesValues);
    };
    // Somebody may want to find one of them again.
    const auto isHeld = [](const LitRef<CLitCommand>& command) { return command->AddRef(0) > 1; };
    std::size_t end = history.size();
    for (int step = 0; step < KEPT; ++step)
        end = FindStep(history, end);
    if (end == 0 || !giveValues(end, history.size())) return;
    for (;;) {
        const std::size_t later = FindStep(history, end), first = FindStep(history, later);
        if (first == later || sizes[first] > MUCH * sizes[later] || !giveValues(first, end) ||
            std::any_of(history.begin() + std::ptrdiff_t(first),
                        history.begin() + std::ptrdiff_t(end), isHeld))
            return;
        end = Join(history, sizes, first, end);
    }
}

/// Which values of which objects are given, in a fixed order.
using GivenValues = std::vector<std::pair<const CLitModifiable*, std::int32_t>>;

GivenValues Unite(const GivenValues& a, const GivenValues& b) {
    GivenValues both;
    std::ranges::set_union(a, b, std::back_inserter(both));
    return both;
}

GivenValues ListGivenValues(const CLitCommand& command) {
    GivenValues given;
    const auto* const change = dynamic_cast<const CLitCmdChangePropertyMap*>(&command);
    if (!change) return given;
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : change->GetMap().GetObjectSets()) {
        values.clear();
        set->GetProperties(values);
        for (const CLitProperty* const value : values)
            given.emplace_back(object.get(), value->GetNameID());
    }
    std::ranges::sort(given);
    return given;
}

struct ValueStep {
    std::size_t m_nFirst;
    GivenValues m_values;
};

/// A script's steps in a row before that place which only give values, the newest one first.
std::vector<ValueStep> ListValueSteps(const std::deque<LitRef<CLitCommand>>& history,
                                      std::size_t end) {
    std::vector<ValueStep> steps;
    while (end > 0) {
        ValueStep step{FindStep(history, end), {}};
        while (end > step.m_nFirst && GivesValues(history[end - 1]))
            step.m_values = Unite(step.m_values, ListGivenValues(*history[--end]));
        if (end > step.m_nFirst) break;
        steps.push_back(std::move(step));
    }
    return steps;
}

/// What the user has last undone of a page's values. The page goes on by itself if it gives them
/// again before anybody has clicked or typed: a person's choices aren't made like that.
class UndoneValues {
public:
    static UndoneValues& Instance() {
        static UndoneValues values;
        return values;
    }

    void Begin(const CLitCommandManager& history, const GivenValues& undone) {
        m_pHistory = &history;
        m_nActions = platform::countActions();
        m_undone = undone;
        m_again.clear();
    }
    void OnPushed(const CLitCommandManager& history, const LitRef<CLitCommand>& command) {
        if (m_undone.empty() || m_pHistory != &history) return;
        if (!command->IsOfScript() || platform::countActions() != m_nActions)
            m_undone.clear();
        else if (GivesValues(command))
            m_again = Unite(m_again, ListGivenValues(*command));
    }
    /// Null when they weren't all given again.
    const GivenValues* FindGivenAgain(const CLitCommandManager& history) const {
        const bool isAgain =
            !m_undone.empty() && m_pHistory == &history && std::ranges::includes(m_again, m_undone);
        return isAgain ? &m_again : nullptr;
    }

private:
    const CLitCommandManager* m_pHistory = nullptr; // only compared
    std::uint64_t m_nActions = 0;
    GivenValues m_undone;
    GivenValues m_again;
};

/// Before the user undoes the newest step. What a page does by itself all the time goes at once,
/// and his own step before it goes along: the page would never let him get there.
void PrepareUndo(const CLitCommandManager& manager, std::size_t end) {
    const std::deque<LitRef<CLitCommand>>& history = manager.GetHistory();
    const std::vector<ValueStep> steps = ListValueSteps(history, end);
    GivenValues undone;
    if (!steps.empty()) undone = steps.front().m_values;
    std::size_t count = 0;
    if (const GivenValues* const again = UndoneValues::Instance().FindGivenAgain(manager))
        while (count < steps.size() && std::ranges::includes(*again, steps[count].m_values))
            undone = Unite(undone, steps[count++].m_values);
    if (count > 0) {
        const std::size_t first = steps[count - 1].m_nFirst;
        const bool isAfterUser =
            count == steps.size() && first > 0 && !history[first - 1]->IsOfScript();
        for (std::size_t place = first + (isAfterUser ? 0 : 1); place < end; ++place)
            history[place]->SetChained(true);
    }
    UndoneValues::Instance().Begin(manager, undone);
}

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
    const auto clear = qScopeGuard([this] { ClearIfAsked(); });
    const LitRef<CLitFluxManager> recorder = m_recorder;
    if (m_nExecuting > 0) command->SetChained(true);
    const Depth executing(m_nExecuting);
    bool applied;
    {
        const LogBlock block(command->GetClassName());
        applied = command->Apply();
    }
    if (recorder && m_nExecuting == 1) recorder->RecordCommand(command);
    return applied;
}

void CLitCommandManager::PushCommand(const LitRef<CLitCommand>& command, bool execute) {
    if (!command || m_nUndoing > 0) return;
    // The caller may hold it in something that the command changes.
    const LitRef<CLitCommand> held = command;
    const auto run = [&] {
        if (ExecuteCommand(held.get()))
            Send(&CLitIObsCommands::OnCommandExecuted, this, held.get());
    };
    if (m_nRedoing > 0) {
        if (execute) run();
        return;
    }

    AnnounceChange();
    // What follows from a command belongs to its edit, or isn't one either. What a script does when
    // it hears of the command doesn't follow from it.
    const platform::Unattended* const script = platform::Unattended::getScript();
    const bool isOwnEdit = (m_nExecuting == 0 || (script && script != m_pScript)) && held->IsEdit();
    if (m_nExecuting == 0 || isOwnEdit) m_bLooking = held->IsLook();
    if (m_bLooking && CanRedo())
        m_nDoneBeforeLooks = std::min(m_nDoneBeforeLooks, m_nDone);
    else if (!held->KeepsRedo())
        Drop(m_nDone, m_history.size());
    held->SetEditNumber(isOwnEdit ? ++m_nNewestEdit : 0);
    held->SetByScript(script);
    const QScopedValueRollback call(m_pScript, script);
    held->Capture();
    const auto place = std::ptrdiff_t(m_nDone++);
    m_history.insert(m_history.begin() + place, held);
    if (std::size_t(place) < m_sizes.size())
        m_sizes.insert(m_sizes.begin() + place, MeasureBytes(*held));
    if (execute)
        run();
    else if (m_recorder && m_nExecuting == 0)
        m_recorder->RecordCommand(held.get());
    if (m_nExecuting == 0) UndoneValues::Instance().OnPushed(*this, held);
    TrimHistory();
    if (script && m_nExecuting == 0 && !CanRedo()) {
        JoinFormerValues(m_history, m_sizes);
        m_nDone = m_history.size();
    }
}

bool CLitCommandManager::UndoNewest() {
    const LitRef<CLitCommand> command = m_history[--m_nDone];
    const Depth undoing(m_nUndoing);
    if (!command->Swap()) {
        if (command->GetEditNumber() != 0) SetModified(command->IsOfScript());
        return false;
    }
    if (m_recorder && m_nExecuting == 0) m_recorder->RecordCommand(command.get());
    bool undone;
    {
        const LogBlock block(QStringLiteral("Undo - ") + command->GetClassName());
        undone = command->Apply();
        if (undone) Send(&CLitIObsCommands::OnCommandUndone, this, command.get());
    }
    command->Swap();
    return undone && !command->IsChained();
}

void CLitCommandManager::StepBack() {
    const std::size_t former = m_nDone;
    while (m_nDone > 0 && !UndoNewest()) {
    }
    // A redo is for what was undone before.
    if (former > m_nDoneBeforeLooks) Drop(std::max(m_nDone, m_nDoneBeforeLooks), former);
    if (m_nDone <= m_nDoneBeforeLooks) m_nDoneBeforeLooks = NOT_LOOKING;
}

void CLitCommandManager::AnnounceChange() {
    if (!IsExecuting() && !IsUndoing() && !IsRedoing())
        Send(&CLitIObsCommands::OnHistoryChanging, this);
}

bool CLitCommandManager::Undo() {
    AnnounceChange();
    if (m_history.empty()) return false;
    // A script knows how many steps it has made.
    if (!platform::Unattended::isScriptAtWork()) PrepareUndo(*this, m_nDone);
    StepBack();
    ClearIfAsked();
    return true;
}

bool CLitCommandManager::Redo() {
    AnnounceChange();
    if (!CanRedo()) return false;
    const auto clear = qScopeGuard([this] { ClearIfAsked(); });
    while (m_nDone > m_nDoneBeforeLooks)
        StepBack();
    const Depth redoing(m_nRedoing);
    const auto next = [this] {
        const LitRef<CLitCommand> command = m_history[m_nDone];
        // Others like it may have come before it meanwhile.
        if (command->KeepsRedo()) command->Capture();
        const bool applied = ExecuteCommand(command.get());
        // The command may have reset the manager.
        m_nDone = std::min(m_nDone + 1, m_history.size());
        return applied;
    };
    const bool redone = next();
    while (CanRedo() && m_history[m_nDone]->IsChained())
        next();
    return redone;
}

void CLitCommandManager::TakeBack() {
    const std::size_t undoneBefore = m_history.size() - m_nDone;
    Undo();
    Drop(m_nDone, m_history.size() - undoneBefore);
}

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
        m_userEdits.m_nDropped = m_edits.m_nDropped;
    }
    SetOpened();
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
    for (std::uint32_t edits = 0; first > 0 && edits < m_nLimit && steps < MAX_STEPS; ++steps) {
        std::size_t step = first;
        bool isEdit = false;
        do {
            bytes += m_sizes[--step];
            isEdit |= m_history[step]->GetEditNumber() != 0 && !m_history[step]->IsOfScript();
        } while (step > 0 && m_history[step]->IsChained());
        // The newest one stays whatever it holds.
        if (first < m_nDone && bytes > MAX_BYTES) break;
        first = step;
        edits += isEdit;
    }
    Drop(0, first);
}

void CLitCommandManager::Drop(std::size_t first, std::size_t last) {
    const auto begin = m_history.begin() + std::ptrdiff_t(first);
    const auto end = m_history.begin() + std::ptrdiff_t(last);
    // Whatever goes with a command finds the history without it.
    const std::vector<LitRef<CLitCommand>> dropped(begin, end);
    for (std::size_t place = first; place < std::min(last, m_nDone); ++place)
        for (Edits* const edits : {&m_edits, &m_userEdits})
            if (edits->Has(*m_history[place]))
                edits->m_nDropped = m_history[place]->GetEditNumber();
    m_history.erase(begin, end);
    const auto sizes = m_sizes.begin();
    m_sizes.erase(sizes + std::ptrdiff_t(std::min(first, m_sizes.size())),
                  sizes + std::ptrdiff_t(std::min(last, m_sizes.size())));
    if (m_nDone > first) m_nDone = std::max(m_nDone, last) - last + first;
    if (!CanRedo())
        m_nDoneBeforeLooks = NOT_LOOKING;
    else if (m_nDoneBeforeLooks != NOT_LOOKING && m_nDoneBeforeLooks > first)
        m_nDoneBeforeLooks = std::max(m_nDoneBeforeLooks, last) - last + first;
}

void CLitCommandManager::ClearHistory() {
    m_bClearAsked = true;
    ClearIfAsked();
}

void CLitCommandManager::ClearIfAsked() {
    if (IsExecuting() || IsUndoing() || IsRedoing()) return;
    if (std::exchange(m_bClearAsked, false)) Drop(0, m_history.size());
}

void CLitCommandManager::Reset() {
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
    const std::deque<LitRef<CLitCommand>> history = other.m_history;
    for (const LitRef<CLitCommand>& command : history)
        PushCommand(command);
}
