#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "gui/controls/frame/LitIObsUIEvent.h"
#include "gui/controls/lists/LitThumbnailListCtrl.h"

/// The markers of the document's animation; choosing one goes there.
class CLitMarkerListCtrl : public CLitThumbnailListCtrl,
                           public CLitIObsUIEvent,
                           public CLitIObsKeyframer {
public:
    explicit CLitMarkerListCtrl(QWidget* parent = nullptr);

    void SetVornic(CLitVornic* core) override;
    void Fill();
    /// Observes the core's markers, or no longer.
    void Attach(CLitVornic& core, bool on);

    /// One row.
    QSize sizeHint() const override;

    void OnMarkersChanged(CLitObject*, const CLitMarkerMap&) override { Fill(); }
    void OnMarkerChanged(CLitObject*, const CLitMarker* marker) override { Mark(marker); }
    void OnPlayMarkerChanged(CLitObject*, const CLitMarker* marker) override { Mark(marker); }

protected:
    /// The value is the marker's frame.
    void OnChosen(int frame) override;
    /// The space bar plays on to the next marker, or stops.
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    void Mark(const CLitMarker* marker);
};
