/*
 * Moves the timeline to a frame and, on undo, brings back what was seen before: the touched
 * values, the view and the camera. The target comes from one of the SetTo methods or from LoadXml;
 * Push then gives the command to the command manager, or applies it directly when it would change
 * nothing. Capture notes the former state, and Swap exchanges the two frames and flips m_bSwapped,
 * by which Apply knows whether it also has to put that state back.
 */
#include "engine/commands/keys/LitCmdChangeTimePos.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitView.h"
#include "Fennix/forms/LitXml.h"

#include <algorithm>
#include <utility>

// The name is also that of the element which SaveXml writes.
static const LitCommandRegistrar
    s_cmdChangeTimePosRegistrar("CLitCmdChangeTimePos", [](CLitVornic& core) {
        return LitRef<CLitCommand>(
            new CLitCmdChangeTimePos(LitRef<CLitKeyframer>(core.GetKeyframer())));
    });

// Null without a document.
static CLitVornic* FindCore(const CLitKeyframer& keyframer) {
    const auto* const own = dynamic_cast<const CLitKKeyframer*>(&keyframer);
    return own ? own->GetVornic() : nullptr;
}

// Null without a camera.
static CLitNavigator* FindNavigator(const CLitKeyframer& keyframer) {
    const CLitVornic* const core = FindCore(keyframer);
    const CLitViewport* const viewport = core ? core->GetCurrentViewport() : nullptr;
    return viewport && viewport->GetCamera() ? viewport->GetNavigator() : nullptr;
}

CLitCmdChangeTimePos::CLitCmdChangeTimePos(const LitRef<CLitKeyframer>& keyframer)
    : m_keyframer(keyframer) {}

CLitCmdChangeTimePos::~CLitCmdChangeTimePos() = default;

std::size_t CLitCmdChangeTimePos::GetMemoryUsage() const {
    return m_touched.GetMemoryUsage() + (m_seenView ? m_seenView->GetMemoryUsage() : 0);
}

void CLitCmdChangeTimePos::SetToNextMarker() {
    if (m_keyframer) m_nTarget = m_keyframer->GetNextMarkerTime();
}

void CLitCmdChangeTimePos::SetToPreviousMarker() {
    if (m_keyframer) m_nTarget = m_keyframer->GetPreviousMarkerTime();
}

std::int32_t CLitCmdChangeTimePos::SetToPreviousKey(const CLitModifiableSet& objects,
                                                    const std::set<std::int32_t>* propertyIds) {
    if (!m_keyframer) return m_nTarget;
    const auto present = std::int32_t(m_keyframer->GetTime());
    // Frame 0 is the target when no key lies earlier.
    m_nTarget = 0;
    for (const LitRef<CLitModifiable>& object : objects) {
        for (const auto& [id, track] : object->GetTracks()) {
            if (track->IsEmpty() || (propertyIds && !propertyIds->contains(id))) continue;
            const CLitKeyMap::Keys& keys = track->GetKeyMap()->GetKeys();
            // This finds the first key at or after the present frame, so the one before it is
            // truly earlier. With keys at 0, 10 and 25, frame 10 leads to 0 and frame 12 to 10.
            // Over all tracks the latest such key wins.
            const auto next = keys.lower_bound(present);
            if (next != keys.begin()) m_nTarget = std::max(m_nTarget, std::prev(next)->first);
        }
    }
    return m_nTarget;
}

// Needs a keyframer, which both callers check first. While stepping, a camera that has left the
// animation doesn't count as showing something else.
bool CLitCmdChangeTimePos::ShowsPresentTime() const {
    const CLitNavigator* const navigator = FindNavigator(*m_keyframer);
    return m_keyframer->ShowsPresentTime() &&
           (m_bStepping || !navigator || !navigator->IsAwayFromAnimation());
}

bool CLitCmdChangeTimePos::ChangesAnything() const {
    // After an early capture the timeline may already have moved, so the target is compared with
    // the notes and not with the present state.
    if (m_bCapturedEarly) {
        const CLitNavigator* const navigator = m_keyframer ? FindNavigator(*m_keyframer) : nullptr;
        return m_nTarget != m_nBefore || !m_touched.IsEmpty() || m_seenView ||
               (navigator && m_camera && !navigator->GetView().LooksLike(*m_camera));
    }
    const CLitVornic* const core = m_keyframer ? FindCore(*m_keyframer) : nullptr;
    // The time is compared with its fraction: standing at 12.5 with target 12 still counts as a
    // change.
    return m_keyframer && (m_keyframer->GetTime() != float(m_nTarget) || m_keyframer->IsRunning() ||
                           !ShowsPresentTime() || (core && !core->IsAnimationMode()));
}

bool CLitCmdChangeTimePos::IsIndependent() const {
    const CLitVornic* const core = m_keyframer ? FindCore(*m_keyframer) : nullptr;
    // With a document, this is the very state in which Capture makes no m_seenView, so undo has no
    // view to bring back.
    return core && core->IsAnimationMode() && !core->IsViewInAnimation();
}

void CLitCmdChangeTimePos::Push() {
    const CLitVornic* const core = m_keyframer ? FindCore(*m_keyframer) : nullptr;
    if (core && core->GetCommandManager() && ChangesAnything())
        core->GetCommandManager()->PushCommand(this);
    else
        Apply(); // it still ends a pause
}

void CLitCmdChangeTimePos::CaptureEarly() {
    Capture();
    // Set only now, because Capture returns at once when it finds the flag. From here on a further
    // Capture leaves the early notes alone.
    m_bCapturedEarly = true;
}

void CLitCmdChangeTimePos::Capture() {
    if (!m_keyframer || m_bCapturedEarly) return;
    if (const CLitNavigator* const navigator = FindNavigator(*m_keyframer))
        m_camera = navigator->GetView();
    m_nBefore = std::int32_t(m_keyframer->GetTime());
    m_touched.CaptureAll(*m_keyframer);
    const CLitVornic* const core = FindCore(*m_keyframer);
    if (!core || (core->IsAnimationMode() && !core->IsViewInAnimation())) return;
    m_seenView = LitMake<CLitCmdChangeView>(core->GetCurrentViewport());
    m_seenView->SetView(core->GetCurrentView());
    m_seenView->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    m_seenView->Capture();
    // Apply below makes the forward change itself and uses this command for the way back alone.
    // Swapping it right after its capture turns it round, so that its Apply brings back the view
    // and mode of this moment.
    m_seenView->Swap();
}

bool CLitCmdChangeTimePos::Apply() {
    if (!m_keyframer) return false;
    // The source counts for one Apply; undo and redo name the command itself.
    CLitObject* const source = std::exchange(m_pSource, nullptr);
    m_keyframer->Stop(false);
    m_keyframer->ClearStopFrame(); // leaving is no pause
    CLitVornic* const core = FindCore(*m_keyframer);
    std::optional<CLitNavigator::Stepping> stepping;
    // Once made, it lasts until Apply returns, and so covers the change of mode and of time.
    if (core && !m_bSwapped && m_bStepping) stepping.emplace(*core);
    // On the way back the mode is left to m_seenView.
    if (core && !m_bSwapped) core->ChangeMode(LitVornicMode::LIT_ANIMATION_MODE);
    if (m_seenView) m_seenView->m_leaving.Set(!m_bSwapped);
    const auto time = float(m_nTarget);
    if (time != m_keyframer->GetTime()) {
        m_keyframer->SetTimePos(time, source ? source : this, true);
    } else if (!ShowsPresentTime()) {
        // A view or the user's look shows something else than this frame.
        m_keyframer->RestoreTouchedObjects();
        m_keyframer->ApplyTimeChange(-1, time);
    }
    // The order matters from here. The time has been set already, since touched values are only
    // restored at the frame at which they were taken. They follow the view, so that it can't
    // replace them, and the camera comes last, after anything that the others did to it.
    if (!m_bSwapped) return true;
    if (m_seenView) m_seenView->Apply();
    m_touched.RestoreAll(*m_keyframer);
    if (CLitNavigator* const navigator = FindNavigator(*m_keyframer); navigator && m_camera)
        navigator->SetView(*m_camera);
    return true;
}

bool CLitCmdChangeTimePos::Swap() {
    // From 10 to 50, a Swap makes 10 the target and 50 the former frame. The notes on view, values
    // and camera aren't exchanged, as only the way back uses them.
    std::swap(m_nTarget, m_nBefore);
    m_bSwapped = !m_bSwapped;
    return true;
}

void CLitCmdChangeTimePos::SaveXml(const platform::XmlElement& parent) const {
    // Only the target is written; the former state has to be captured anew after loading.
    XmlSetAttribute(XmlAppendElement(parent, "CLitCmdChangeTimePos"), "NewPos",
                    QString::number(m_nTarget));
}

void CLitCmdChangeTimePos::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer*) {
    m_nTarget = XmlGetIntAttribute(element, "NewPos");
}
