#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/commands/history/LitIObsCommands.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "gui/controls/frame/LitDialogBarEx.h"

class CLitPWFrameWnd;
class QSlider;

/// The bar with a slider over the document's animation. Dragging it moves the animation; letting go
/// is one step that can be undone. So is a turn of the wheel, until something else is done.
class CLitTimelineDlg : public CDialogBarEx,
                        public CLitVornicHandler,
                        public CLitIObsCommands,
                        public CLitIObsKeyframer,
                        public CLitIObsSceneManager {
public:
    explicit CLitTimelineDlg(CLitPWFrameWnd& frame);

    void SetVornic(CLitVornic* core) override;
    /// Observes the core's animation, or no longer.
    void Attach(CLitVornic& core, bool on);
    void Refresh();

    bool IsDragging() const { return bool(m_drag); }
    /// Everything is as it was before the drag; the button may still be down.
    void CancelDrag();

    void OnHistoryChanging(CLitObject*) override { m_wheelStep = nullptr; }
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

    const CLitPWFrameWnd& m_frame;
    Slider* m_pSlider; // a child
    /// Leads back to where the present drag began; null while there is none.
    LitRef<CLitCmdChangeTimePos> m_drag;
    /// The newest step, while the wheel may turn on.
    LitRef<CLitCmdChangeTimePos> m_wheelStep;
    bool m_bSuspended = false;
};
