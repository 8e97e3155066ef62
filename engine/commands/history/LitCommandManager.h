#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/commands/history/LitIObsCommands.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitRef.h"

#include <deque>

class CLitFluxManager;
namespace platform {
class Unattended;
}

/// What was done to a document, to be undone and redone. A command that another one pushes while it
/// is applied is chained to it: both go back and forth together.
///
/// What a script does in answer to a click or a key is one step for the user. What it does by
/// itself is none if other steps don't depend on it: he undoes and redoes his own steps beside it,
/// also with a button of the script's. With an undo by itself, the script takes back one of its own
/// steps, and never one of his.
class CLitCommandManager : public CLitDispatcher<CLitIObsCommands> {
public:
    CLitCommandManager();
    ~CLitCommandManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCommandManager); }
    CLitCommandManager* Clone() const override;

    /// Records a command, which takes down the present state, and applies it unless told not to.
    /// What was undone before can't be redone any more, unless the command keeps that.
    ///
    /// While an undo runs, commands are dropped; while a redo runs, they are applied only.
    void PushCommand(const LitRef<CLitCommand>& command, bool execute = true);
    /// Records and applies a command that nobody knows of: it goes back and forth with what the
    /// user did last.
    void PushWithNewestStep(const LitRef<CLitCommand>& command);
    /// Applies a recorded command.
    bool ExecuteCommand(CLitCommand* command);

    /// Skips commands that can't be undone. True when something was undone, and when everything was
    /// already.
    bool Undo();
    bool Redo();
    /// Undoes the newest step, as if it had never been.
    void TakeBack();
    /// The same for the step that begins with this command. False when it isn't done, or when what
    /// was done since then may depend on it.
    bool TakeBack(const CLitCommand& command);
    /// For whoever asks: the user, or a script that is at work.
    bool CanUndo() const { return FindNextUndo() != NOWHERE; }
    bool CanRedo() const { return m_nDone < m_history.size(); }
    /// What the user would undo next: the command that the others of the step follow. Null for
    /// nothing.
    const CLitCommand* GetNewestStep() const;

    /// A command is being applied, an undo or a redo runs. While something is undone or redone,
    /// what follows from it comes back by itself.
    /// @{
    bool IsExecuting() const { return m_nExecuting > 0; }
    bool IsUndoing() const { return m_nUndoing > 0; }
    bool IsRedoing() const { return m_nRedoing > 0; }
    /// @}
    /// The innermost command that is just being done, undone or redone; null for none.
    const CLitCommand* GetRunning() const { return m_pRunning; }
    /// Behind the numbers of all commands so far: for a change that is none.
    std::uint64_t TakeNumber() { return ++m_nNewest; }

    /// While observers hear that the history is changing: a script does something by itself that
    /// leaves the camera and the selection alone. What the user has begun there goes on.
    bool IsChangingAside() const { return m_bChangingAside; }

    /// The content of the document isn't what it was when it was last saved or opened. Undoing back
    /// to that state leads out of it.
    /// @{
    bool IsModified() const { return GetEditNumber(m_edits) != m_edits.m_nSaved; }
    /// The same, but for what scripts did.
    bool IsModifiedByUser() const { return GetEditNumber(m_userEdits) != m_userEdits.m_nSaved; }
    void SetSaved();
    /// Scripts may have changed the document while it was opened.
    void SetOpened();
    /// The content was changed in a way that can't be undone.
    void SetModified();
    /// @}

    /// How many edits can be undone, whatever was looked at: fewer when all that holds much memory.
    void SetUndoLimit(std::uint32_t limit);
    std::uint32_t GetUndoLimit() const { return m_nLimit; }
    void TrimHistory();
    /// From inside a command, an undo or a redo: when that has ended.
    void ClearHistory();
    void Reset();
    /// Oldest first; those from GetDoneCount() on have been undone.
    const std::deque<LitRef<CLitCommand>>& GetHistory() const { return m_history; }
    std::size_t GetDoneCount() const { return m_nDone; }

    /// Gets every command that isn't part of another one, undone ones in their reversed state.
    void SetRecorder(const LitRef<CLitFluxManager>& recorder);
    /// Takes over the limit and does everything that the other one has recorded.
    virtual void CopyFrom(const CLitCommandManager& other);

private:
    static constexpr std::uint32_t DEFAULT_LIMIT = 100;
    static constexpr std::size_t MAX_BYTES = std::size_t(256) << 20;
    static constexpr std::size_t MAX_ASIDES = 1000;
    static constexpr std::uint64_t NO_EDIT = ~std::uint64_t(0);
    static constexpr std::size_t NOWHERE = ~std::size_t(0);

    void AnnounceChange(bool aside);
    /// More can be redone than looks, the camera and the selection.
    bool HasUndoneWork() const;
    /// The next redo is of a step that was done before a look elsewhere.
    bool HasLookedSinceUndo() const;
    /// Takes back the newest step, which can't be redone then. False when there is none.
    bool DropNewest();
    /// The same for the step that begins there.
    void DropStep(std::size_t first);
    bool UndoCommand(CLitCommand& command);
    bool RedoCommand(CLitCommand& command);
    /// Undoes the step that was done last; false when it can't be undone.
    bool StepBack();
    /// The step that begins there becomes the one that was done last. Those that have changed the
    /// same values since are undone and done again, without it.
    void PutOnTop(std::size_t first);
    /// Does what had to wait for the end of a command, an undo or a redo.
    void Settle();

    /// Of the command there; 0 where there is none.
    std::uint64_t GetAction(std::size_t place) const;
    /// A script has done it in answer to the same action as the one before it.
    bool IsSameAnswer(std::size_t place) const;
    /// Where the step begins that ends there.
    std::size_t FindStep(std::size_t end) const;
    /// Where the step ends that begins there.
    std::size_t FindEnd(std::size_t first) const;
    bool IsAside(std::size_t first, std::size_t end) const;
    /// Where the last step begins that is done, of those that scripts did by themselves or of the
    /// others.
    std::size_t FindNewest(bool aside) const;
    /// Where the step begins that an undo would take.
    std::size_t FindNextUndo() const;
    /// Of what scripts did by themselves, only so many of the newest steps stay that are done:
    /// fewer when they hold much memory.
    void DropAsides(std::size_t kept);

    /// Numbers of edits, of all or of the user's alone.
    struct Edits {
        bool m_bUserOnly = false;
        /// The last one that the history has dropped.
        std::uint64_t m_nDropped = 0;
        /// The one after which the document was saved.
        std::uint64_t m_nSaved = 0;

        bool Has(const CLitCommand& command) const {
            return command.GetEditNumber() != 0 && !(m_bUserOnly && command.IsOfScript());
        }
    };
    /// Of the last one that is done.
    std::uint64_t GetEditNumber(const Edits& edits) const;
    void SetModified(bool byScript);
    /// Takes out the entries from the first to before the last.
    void Drop(std::size_t first, std::size_t last);

    LitRef<CLitFluxManager> m_recorder;
    std::deque<LitRef<CLitCommand>> m_history;
    // Bytes that each of them held when it had been done; those of the newest may be missing.
    std::deque<std::size_t> m_sizes;
    std::size_t m_nDone = 0;
    // What is being done: it is one of these, a script does it by itself, or in answer to that.
    bool m_bLooking = false;
    bool m_bByItself = false;
    bool m_bChangingAside = false;
    std::uint64_t m_nAction = 0;
    std::uint32_t m_nLimit = DEFAULT_LIMIT;
    std::uint64_t m_nNewest = 0;
    Edits m_edits;
    Edits m_userEdits{.m_bUserOnly = true};
    // How many of these are running, one inside the other.
    std::uint32_t m_nExecuting = 0;
    std::uint32_t m_nUndoing = 0;
    std::uint32_t m_nRedoing = 0;
    bool m_bClearAsked = false;
    const CLitCommand* m_pRunning = nullptr;
    // The call of a script that has pushed the running command, or null.
    const platform::Unattended* m_pScript = nullptr;
};
