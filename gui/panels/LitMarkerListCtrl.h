#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "Fennix/object/LitIObsVornic.h"
#include "gui/controls/frame/LitIObsUIEvent.h"
#include "gui/controls/lists/LitThumbnailListCtrl.h"

class CLitKKeyframer;

/// The markers of the document's animation; choosing one goes there, a double-click plays from
/// there. The list is disabled while the document shows a view instead of its animation.
class CLitMarkerListCtrl : public CLitThumbnailListCtrl,
                           public CLitIObsUIEvent,
                           public CLitIObsKeyframer,
                           public CLitIObsVornic {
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
    void OnModeApplied(CLitObject*, const LitVornicMode*) override { FollowMode(); }

protected:
    /// A disabled list says how to get back to the animation.
    bool viewportEvent(QEvent* event) override;
    /// The value is the marker's frame.
    void OnChosen(int frame) override;
    void OnDoubleClicked(int row) override;
    QString OnRenamed(int frame, const QString& label) override;
    /// Keys that select a marker go there.
    void keyPressEvent(QKeyEvent* event) override;
    /// The space bar plays on to the next marker, or stops.
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    /// Null without a document.
    CLitKKeyframer* GetKeyframer() const;
    void FollowMode();
    /// By time and label.
    bool ShowsMarkers(const CLitMarkerMap& markers) const;
    void Mark(const CLitMarker* marker);
};
