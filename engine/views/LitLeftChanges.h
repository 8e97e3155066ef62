#pragma once

#include "engine/document/core/LitForwardRef.h"

#include <memory>
#include <vector>

class CLitView;
class CLitVornic;
class LitViewObjects;

/// What the user had changed in a view when he left it, and only an update of that view would have
/// kept.
struct LitLeftChanges {
    /// The view as it was then
    /// @{
    LitForwardRef<CLitView> m_former;
    LitForwardRef<CLitView> m_updated;
    /// @}
    /// He prefers to save the view without them.
    bool m_bLeftOut = false;
};

/// Of a step that shows something else than the present view.
class LitViewLeaving {
public:
    /// From then on the view has what the user has changed there: CLitView::m_leftChanges.
    void Leave(const CLitVornic& core);
    /// The step is redone or undone.
    void Set(bool isLeft) const;

private:
    /// Null when nothing was changed there.
    LitForwardRef<CLitView> m_view;
    std::shared_ptr<LitLeftChanges> m_before;
    std::shared_ptr<LitLeftChanges> m_after;
};

/// A view of the document that lacks what the user has changed there.
struct LitViewUpdate {
    LitForwardRef<CLitView> m_view;
    /// The one that is to take its place
    LitForwardRef<CLitView> m_updated;
    /// It is shown again since, without some of the changes.
    bool m_bShownWithout = false;
};
using LitViewUpdates = std::vector<LitViewUpdate>;

/// Of the shown view and of those that were left: all that would be lost without them. `withLook`
/// also takes what was only shown or hidden.
LitViewUpdates LitFindViewUpdates(const CLitVornic& core, bool withLook = true);
/// The same where nobody can ask: without what was shown or hidden.
LitViewUpdates LitFindViewWork(const CLitVornic& core);
/// What one of the views shows otherwise than the other
LitViewObjects LitFindShownOtherwise(const CLitView& view, const CLitView& other);
/// In one step.
void LitUpdateViews(const CLitVornic& core, const LitViewUpdates& updates);
/// The view as the user sees it, or saw it when he left it, but through its own camera.
LitRef<CLitView> LitGetAsSeen(CLitView& view);
/// The user prefers to save these views as they are.
void LitLeaveOutUpdates(const CLitVornic& core, const LitViewUpdates& updates);
