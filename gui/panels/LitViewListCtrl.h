#pragma once

#include "engine/viewport/LitIObsViewportManager.h"
#include "gui/controls/LitIObsUIEvent.h"
#include "gui/controls/LitThumbnailListCtrl.h"

/// The document's views; choosing one shows it.
class CLitViewListCtrl : public CLitThumbnailListCtrl,
                         public CLitIObsUIEvent,
                         public CLitIObsViewportManager {
public:
    explicit CLitViewListCtrl(QWidget* parent = nullptr);

    void SetVornic(CLitVornic* core) override;
    void Fill();
    /// Observes the core's views, or no longer.
    void Attach(CLitVornic& core, bool on);
    /// Chooses the next view, or with -1 the previous one; behind the last comes the first.
    void Step(int way);

    QSize sizeHint() const override { return {250, 400}; }

    void OnViewsChanged(CLitObject*, const CLitFList<CLitView>&, bool) override { Fill(); }
    void OnViewsReordered(CLitObject*, const CLitFList<CLitView>&) override { Fill(); }
    void OnViewThumbnailChanged(CLitObject*, const CLitView&) override { Fill(); }
    void OnViewChanged(CLitObject*, const CLitView&) override { Fill(); }
    void OnViewApplied(CLitObject* sender, const CLitView& view) override;

protected:
    /// The value is the view's place in the document's list.
    void OnChosen(int place) override;
};
