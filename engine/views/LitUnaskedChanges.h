#pragma once

#include "Fennix/object/LitRef.h"

class CLitView;
class CLitVornic;

/// The shown view takes what was found for it, and loses it again with what the user did last. What
/// he has undone can still be redone.
void LitUpdateShownView(const CLitVornic& core, CLitView& updated);

/// While it lives, the shown view has these changes: for a copy of the document.
class LitViewForCopy {
public:
    explicit LitViewForCopy(const CLitVornic& core);
    ~LitViewForCopy();
    LitViewForCopy(const LitViewForCopy&) = delete;
    LitViewForCopy& operator=(const LitViewForCopy&) = delete;

private:
    /// Null when there is nothing to keep.
    LitRef<CLitView> m_view;
    LitRef<CLitView> m_former;
};
