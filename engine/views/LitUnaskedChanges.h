#pragma once

#include "engine/views/LitLeftChanges.h"

#include <vector>

class CLitVornic;

/// The views take what was found for them, and lose it again with what the user did last. What he
/// has undone can still be redone.
void LitUpdateViewsUnasked(const CLitVornic& core, const LitViewUpdates& updates);

/// While it lives, the views have what was found for them, or else what the user has changed there:
/// for a copy of the document.
class LitViewForCopy {
public:
    explicit LitViewForCopy(const CLitVornic& core) : LitViewForCopy(LitFindViewWork(core)) {}
    explicit LitViewForCopy(const LitViewUpdates& updates);
    ~LitViewForCopy();
    LitViewForCopy(const LitViewForCopy&) = delete;
    LitViewForCopy& operator=(const LitViewForCopy&) = delete;

private:
    struct Former {
        LitForwardRef<CLitView> m_view;
        /// As it is without them
        LitForwardRef<CLitView> m_former;
    };
    std::vector<Former> m_views;
};
