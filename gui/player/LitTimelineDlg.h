#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "gui/controls/frame/LitDialogBarEx.h"

class QSlider;

/// The bar with a slider over the document's animation. Dragging it moves the animation; letting go
/// is one step that can be undone.
class CLitTimelineDlg : public CDialogBarEx,
                        public CLitVornicHandler,
                        public CLitIObsKeyframer,
                        public CLitIObsSceneManager {
public:
    explicit CLitTimelineDlg(QWidget* parent = nullptr);

    void SetVornic(CLitVornic* core) override;
    /// Observes the core's animation, or no longer.
    void Attach(CLitVornic& core, bool on);
    void Refresh();

    bool IsDragging() const { return bool(m_drag); }
    /// Everything is as it was before the drag; the button may still be down.
    void CancelDrag();

    void OnTimeChanged(CLitObject* sender, float time) override;
    void OnPlayTimeChanged(CLitObject* sender, float time) override { OnTimeChanged(sender, time); }
    void OnTracksChanged(CLitObject* sender, const std::vector<CLitTrack*>& tracks) override;
    void OnActorsAdded(CLitObject*, const std::vector<CLitActor*>&) override {}
    void OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>&,
                         const std::set<CLitKAssyGroup*>&) override {}
    void OnUpdateBegin(CLitObject*) override { m_bSuspended = true; }
    void OnUpdateEnd(CLitObject* sender, const std::vector<CLitActor*>& loaded) override;

protected:
    void OnInitDialogBar() override { Refresh(); }

private:
    class Slider;

    void BeginDrag();
    void Drag(int frame);
    void EndDrag();

    Slider* m_pSlider; // a child
    /// Leads back to where the present drag began; null while there is none.
    LitRef<CLitCmdChangeTimePos> m_drag;
    bool m_bSuspended = false;
};
