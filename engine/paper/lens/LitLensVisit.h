#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/paper/lens/LitDigger.h"

class CLitActor;

// The lens lies over a picture that was captured through it. What is done to it there concerns the
// picture alone: it becomes no keys, and is in the history for as long as the lens stays. Later,
// undo and redo pass over it.

/// Has opened the lens over the picture.
class LitLensVisit : public CLitCommand {
public:
    LitLensVisit(CLitDigger& lens, CLitActor& picture);
    ~LitLensVisit() override;

    std::size_t GetObjectSize() const override { return sizeof(LitLensVisit); }
    bool IsEdit() const override { return false; }
    bool KeepsRedo() const override { return true; }
    bool Apply() override;
    bool Swap() override;
    void Capture() override {}

private:
    const LitRef<CLitDigger> m_lens;
    const LitRef<CLitActor> m_picture;
    bool m_bLeaves = false;
    bool m_bPast = false;
};

/// Gives the lens other values there.
class LitLensVisitChange : public CLitCmdChangePropertyMap {
public:
    /// The lens lies over a picture.
    LitLensVisitChange(CLitDigger& lens, CLitPropertyManager* manager);
    ~LitLensVisitChange() override;

    std::size_t GetObjectSize() const override { return sizeof(LitLensVisitChange); }
    bool Apply() override;
    bool Swap() override;

private:
    const LitRef<CLitDigger> m_lens;
    const LitRef<CLitActor> m_picture;
};
