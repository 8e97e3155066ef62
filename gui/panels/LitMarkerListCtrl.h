#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "gui/controls/LitIObsUIEvent.h"

#include <QListWidget>

/// The markers of the document's animation; a click goes to one.
class CLitMarkerListCtrl : public QListWidget, public CLitIObsUIEvent, public CLitIObsKeyframer {
public:
    explicit CLitMarkerListCtrl(QWidget* parent = nullptr);

    void SetVornic(CLitVornic* core) override;
    void Fill();
    QSize sizeHint() const override { return {400, 80}; }
    /// Observes the core's markers, or no longer.
    void Attach(CLitVornic& core, bool on);

    void OnMarkersChanged(CLitObject* sender, const CLitMarkerMap& markers) override;
    void OnMarkerChanged(CLitObject* sender, const CLitMarker* marker) override;
    void OnPlayMarkerChanged(CLitObject* sender, const CLitMarker* marker) override;

private:
    void GoTo(int time);
    void Highlight(const CLitMarker* marker);
};
