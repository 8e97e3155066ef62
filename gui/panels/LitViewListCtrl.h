#pragma once

#include "engine/viewport/LitIObsViewportManager.h"
#include "gui/controls/LitIObsUIEvent.h"

#include <QListWidget>

/// The document's views; a click shows one.
class CLitViewListCtrl : public QListWidget,
                         public CLitIObsUIEvent,
                         public CLitIObsViewportManager {
public:
    explicit CLitViewListCtrl(QWidget* parent = nullptr);

    void SetVornic(CLitVornic* core) override;
    void Fill();
    QSize sizeHint() const override { return {220, 400}; }
    /// Observes the core's views, or no longer.
    void Attach(CLitVornic& core, bool on);

    void OnViewsChanged(CLitObject* sender, const CLitFList<CLitView>& views, bool flag) override;
    void OnViewChanged(CLitObject* sender, const CLitView& view) override;
};
