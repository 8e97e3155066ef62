#pragma once

#include "Fennix/object/LitObject.h"

#include <cstdint>
#include <vector>

class CLit2dWidgetArea;
class CLitActor;
class CLitView;
class CLitViewport;
template <class T>
class CLitFList;

/// Hears of a document's viewports and of its lists of views. The sender is the viewport manager.
class CLitIObsViewportManager : public virtual CLitObject {
public:
    virtual void OnLayoutDisplayChanged(CLitObject* /*sender*/, std::int32_t /*layout*/,
                                        bool /*shown*/) {}

    /// Actors were shown, hidden or ghosted, all of them in one way or another, or all in the same
    /// way.
    /// @{
    virtual void OnVisibilityChanged(CLitObject* /*sender*/,
                                     const std::vector<CLitActor*>& /*actors*/) {}
    virtual void OnVisibilityModeChanged(CLitObject* /*sender*/, std::int32_t /*mode*/,
                                         const std::vector<CLitActor*>& /*actors*/) {}
    /// @}

    /// Lists of views
    /// @{
    virtual void OnViewsChanged(CLitObject* /*sender*/, const CLitFList<CLitView>& /*views*/,
                                bool /*flag*/) {}
    virtual void OnViewsReordered(CLitObject* /*sender*/, const CLitFList<CLitView>& /*views*/) {}
    virtual void OnConfigurationsChanged(CLitObject* /*sender*/,
                                         const CLitFList<CLitView>& /*configurations*/) {}
    /// These took the places of others.
    virtual void OnViewsUpdated(CLitObject* /*sender*/, const CLitFList<CLitView>& /*views*/) {}
    /// @}

    /// One view; the sender is the command that applies it.
    /// @{
    virtual void OnViewApplying(CLitObject* /*sender*/, const CLitView& /*view*/) {}
    virtual void OnConfigurationApplying(CLitObject* /*sender*/, const CLitView& /*view*/) {}
    virtual void OnConfigurationApplied(CLitObject* /*sender*/, const CLitView& /*view*/) {}
    virtual void OnViewApplied(CLitObject* /*sender*/, const CLitView& /*view*/) {}
    virtual void OnViewThumbnailChanged(CLitObject* /*sender*/, const CLitView& /*view*/) {}
    /// @}

    /// Wishes to whoever lists the views
    /// @{
    virtual void OnSelectViews(CLitObject* /*sender*/, const CLitFList<CLitView>& /*views*/) {}
    virtual void OnScrollToView(CLitObject* /*sender*/, const CLitView& /*view*/) {}
    /// @}

    /// A viewport shows its first picture.
    virtual void OnFirstPaint(CLitObject* /*sender*/) {}
    virtual void OnCurrentViewportChanged(CLitObject* /*sender*/, CLitViewport* /*viewport*/) {}
    /// Its size, or the zoom or pan of its paper.
    virtual void OnViewportZoomChanged(CLitObject* /*sender*/, CLitViewport* /*viewport*/) {}
    virtual void OnWidgetAreaChanged(CLitObject* /*sender*/, CLit2dWidgetArea* /*area*/) {}
};
