/*
 * Borrows the current viewport to apply saved views, and puts everything back on destruction. The
 * constructor records time, view, camera and zoom, Show applies one view after another, and the
 * destructor undoes this in an order where later steps correct what earlier ones may have moved.
 */
#include "engine/viewport/LitViewTour.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropIDServer.h"

#include <cassert>

namespace {

/// Views rewind the animation, away from the time that the objects show.
CLitVornic& StopPlayback(CLitVornic& core) {
    if (core.GetKeyframer() && core.GetKeyframer()->IsRunning()) core.GetKeyframer()->Stop();
    return core;
}

} // namespace

// StopPlayback runs while the first member is initialised, so playback has ended before m_values
// and the other records are made.
LitViewTour::LitViewTour(CLitVornic& core)
    : m_core(StopPlayback(core)), m_values(core), m_currentView(core.GetCurrentView()) {
    assert(core.GetCurrentViewport() && core.GetCurrentViewport()->GetNavigator());
    if (core.GetKeyframer()) m_fTime = core.GetKeyframer()->GetTime();
    m_shown = core.GetViewportManager()->CaptureView().get();
    m_camera = core.GetCurrentViewport()->GetNavigator()->GetView();
    core.GetCurrentViewport()->SaveZoom();
    core.GetCurrentViewport()->ResetZoom();
}

LitViewTour::~LitViewTour() {
    CLitViewportManager& viewports = *m_core.GetViewportManager();
    m_core.GetCurrentViewport()->RestoreZoom();
    Show(m_shown);
    // Follows Show, so the view recorded at the start remains the current one whatever the command
    // has set.
    m_core.SetCurrentView(m_currentView);
    if (m_core.GetKeyframer() && m_core.IsAnimationMode()) {
        viewports.PushRedrawLockAll(true);
        viewports.BlockNavigatorModifiers();
        m_core.GetKeyframer()->ApplyTimeChange(-1, m_fTime);
        viewports.UnblockNavigatorModifiers();
        viewports.PopRedrawLockAll();
    }
    // Reset by hand: left to the member's own destruction, it would run only after the camera and
    // the final redraw below.
    m_values.reset();
    m_core.GetCurrentViewport()->GetNavigator()->SetView(m_camera);
    viewports.RedrawAll(LIT_REDRAW_FULL);
}

// Takes the property out of both records, m_values and the captured view. If it stayed in m_shown,
// the destructor's Show would bring the old value back.
void LitViewTour::LeaveAtRest(CLitModifiable& object, QStringView key) {
    m_values->Forget(object, CLitPropIDServer::Instance().GetID(key));
    CLitPropertyMap& values = m_shown->GetPropertyMap();
    if (const CLitPropertySet* const set = values.FindObjectSet(&object))
        values.RemoveProperty(&object, set->FindPropertyByName(key));
}

void LitViewTour::Show(const LitRef<CLitView>& view) const {
    m_core.GetViewportManager()->PushRedrawLockAll(true);
    const auto command = LitMake<CLitCmdChangeView>(m_core.GetCurrentViewport());
    command->SetView(view);
    command->SetSmooth(false);
    command->SetNotifying(false);
    command->SetNotifyVisibility(false);
    // Applied directly instead of being pushed to a command manager, so the tour adds no step
    // there.
    command->Apply();
    m_core.GetViewportManager()->PopRedrawLockAll();
}
