/*
 * Changes property values, on request with a short animation from the present ones to the new.
 * SetValues plays it before the base class writes the final values, so the outcome is the same
 * whether the animation ran, was skipped or was broken off by input. The tracks that drive it are
 * built for one run and dropped with it.
 */
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/property/LitPropertySet.h"
#include "platform/Input.h"
#include "platform/Xml.h"

#include <QElapsedTimer>

#include <chrono>

namespace {

/// Frame at which a passing track has reached the new value.
constexpr std::int32_t END = 1000;

// Tracks from the present values to those of the set.
void AddTracks(CLitModifiable& object, const CLitPropertySet& values,
               std::vector<LitRef<CLitTrack>>& tracks) {
    std::vector<std::int32_t> ids;
    values.GetIDs(ids, LIT_PROP_CHANGED);
    LitVisitModifiers(object, ids, true, [&](CLitIModifier& modifier) {
        const std::int32_t id = modifier.GetPropertyID();
        const LitRef<CLitProperty> present = modifier.GetProperty();
        CLitProperty* const value = values.FindProperty(id);
        // What can't be blended gets no track and jumps when the base class writes the values.
        if (!present || !value || !value->IsAnimatable()) return;
        // Later the present value will be another one.
        if (!object.HasNeutralProperty(id)) object.SetNeutralValue(present.get());
        // Key times are a scale of their own, not milliseconds: 0 holds the present value, END the
        // new one.
        const auto keys = LitMake<CLitKeyMap>();
        keys->AddKeyValue(0, present);
        keys->AddKeyValue(END, value);
        tracks.push_back(LitMake<CLitTrack>(&modifier));
        tracks.back()->SetKeyMap(keys);
    });
}

} // namespace

CLitKCmdChangePropertyMap::CLitKCmdChangePropertyMap(CLitVornic* core)
    : CLitCmdChangePropertyMap(
          core ? dynamic_cast<CLitPropertyManager*>(core->GetObject<CLitKPropertyManager>())
               : nullptr),
      m_pVornic(core) {}

void CLitKCmdChangePropertyMap::AnimateChange() {
    CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    const CLitViewportPropSet* const settings = m_pVornic->GetViewportSettings();
    // In whole milliseconds: a setting of 500 plays for 250, while 1 is cut to 0 and so gives no
    // animation.
    const qint64 duration = settings ? settings->GetCameraSmoothTime() / 2 : 0;
    if (duration == 0 || !viewports || !viewports->CanDrawCurrent()) return;
    const CLitViewport* const viewport = viewports->GetCurrentViewport();
    // Without a current viewport only this check falls away, not the animation.
    if (viewport && !HasTimeForTransition(*viewport, std::chrono::milliseconds(duration))) return;

    std::vector<LitRef<CLitTrack>> tracks;
    for (const auto& [object, set] : GetMap().GetObjectSets())
        if (set) AddTracks(*object, *set, tracks);
    if (tracks.empty()) return;

    const LitUntrackedChange untracked(m_pVornic->GetKeyframer());
    // The result is handed back after the loop, so no return may come between the two calls.
    const bool inTransition = viewports->SetInTransition(true);
    QElapsedTimer clock;
    clock.start();
    // The clock sets the pace: slow drawing means fewer frames, not a longer wait. With a duration
    // of 250, a frame at 100 ms is evaluated at 100 / 250 * 1000 = 400. The loop ends before END
    // is reached; the last step is left to the base class.
    for (qint64 elapsed = 0; elapsed < duration && !platform::actionWaiting();
         elapsed = clock.elapsed()) {
        for (const LitRef<CLitTrack>& track : tracks)
            track->Evaluate(-1, float(elapsed) / float(duration) * END);
        viewports->DrawCurrent();
        platform::paintChangedWidgets();
    }
    viewports->SetInTransition(inTransition);
}

// The animation starts from the present values, so it has to run before they are overwritten.
void CLitKCmdChangePropertyMap::SetValues(CLitPropertyManager& manager) {
    if (m_bSmooth) AnimateChange();
    CLitCmdChangePropertyMap::SetValues(manager);
}

// Nothing happens without a core, which AnimateChange relies on, too. The redraw doesn't depend on
// what the base class reports.
bool CLitKCmdChangePropertyMap::Apply() {
    if (!m_pVornic) return false;
    const bool applied = CLitCmdChangePropertyMap::Apply();
    if (m_bRefresh) m_pVornic->RedrawAll();
    return applied;
}

// The base class writes inside this element and LoadXml gives it the first child, so no other
// child may be put before it.
void CLitKCmdChangePropertyMap::SaveXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = parent.appendElement("CLitKCmdChangePropertyMap");
    element.setAttribute("SmoothAnimAble", m_bSmooth ? "1" : "0");
    element.setAttribute("Refresh", m_bRefresh ? "1" : "0");
    CLitCmdChangePropertyMap::SaveXml(element);
}

void CLitKCmdChangePropertyMap::LoadXml(const platform::XmlElement& element,
                                        CLitObjGlobalServer* server) {
    m_bSmooth = element.attribute("SmoothAnimAble") == u"1";
    m_bRefresh = element.attribute("Refresh") == u"1";
    CLitCmdChangePropertyMap::LoadXml(element.firstChild(), server);
}
