/*
 * Gives new objects keys that keep them invisible before a frame and visible at it, as a command
 * that goes into a larger step. AppendFadeIn fills a CLitCmdFade with the actors at the
 * keyframer's present time, then may have the shown view keep the same visible values. Ordinary
 * objects are keyed by opacity, cutting planes by an on/off property. Actors have to be added
 * before the command is applied, since Apply and SaveXml work on the set that AddActor collects.
 */
#include "engine/commands/views/LitCmdFade.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

namespace {

// Looked up on the first call and then kept, so that the lookup isn't part of static
// initialisation, whose order between source files is open.
std::int32_t GetFadedId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    return s_nId;
}

const LitCommandRegistrar s_cmdFadeRegistrar("CLitCmdFade", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdFade(core.GetKeyframer(), true));
});

LitRef<CLitProperty> MakeAlpha(std::uint8_t alpha) {
    const auto property = LitMake<CLitPropUChar>(GetFadedId());
    property->SetValue(alpha);
    return property;
}

/// It may have been made translucent.
std::uint8_t GetVisibleAlpha(const CLitModifiable& object) {
    const LitRef<CLitProperty> alpha = object.GetPropertyById(GetFadedId());
    // An object without an alpha property of this type counts as opaque, 255.
    const auto* const value = dynamic_cast<CLitProp<std::uint8_t>*>(alpha.get());
    return value ? value->GetValue() : 255;
}

LitRef<CLitProperty> MakeSwitch(bool on) {
    const auto property = LitMake<CLitProp<bool>>(u"CuttingPlane.Enable");
    property->SetValue(on);
    return property;
}

bool IsSwitched(const CLitModifiable& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return group && group->IsCuttingPlane();
}

LitRef<CLitProperty> MakeVisible(const CLitModifiable& object) {
    return IsSwitched(object) ? MakeSwitch(true) : MakeAlpha(GetVisibleAlpha(object));
}

/// Some views leave to the animation how opaque objects are. What is new there is to be seen all
/// the same, whatever the time.
void AppendToShownView(CLitCmdComposite& step, const CLitVornic& core,
                       std::span<CLitActor* const> actors) {
    CLitView* const view = core.IsViewInAnimation() ? core.GetCurrentView() : nullptr;
    if (!view || !view->m_applied.m_bObject ||
        (view->m_applied.m_nProperties == 1 && !view->m_applied.m_bSelection))
        return;
    const auto keep = LitMake<CLitCmdKeepValues>(core.GetPropertyManager());
    for (CLitActor* const actor : actors)
        keep->SetInView(*view, *actor, MakeVisible(*actor));
    step.AddCommand(keep);
}

} // namespace

CLitCmdFade::CLitCmdFade(const LitRef<CLitKeyframer>& keyframer, bool keyAll)
    : CLitCmdMoveKeys(keyframer), m_bKeyAll(keyAll) {}

void CLitCmdFade::SetKey(std::int32_t time, CLitModifiable* object,
                         const LitRef<CLitProperty>& value) {
    const auto values = LitMake<CLitPropertyMap>();
    values->SetProperty(object, value);
    SetKeys(time, *values);
}

void CLitCmdFade::AddActor(std::int32_t time, CLitModifiable* object) {
    if (!object) return;
    m_objects.insert(object);
    const bool isCuttingPlane = IsSwitched(*object);
    const LitRef<CLitProperty> visible = MakeVisible(*object);
    const LitRef<CLitProperty> invisible = isCuttingPlane ? MakeSwitch(false) : MakeAlpha(0);

    if (m_bKeyAll) KeyObjects(time, {object});
    SetKey(time, object, visible);

    // -1 stands for no earlier key, so that `former + 1` is frame 0. A key at `time` itself
    // doesn't count as an earlier one.
    std::int32_t former = -1;
    const CLitTrack* const track = object->GetTrack(GetFadedId());
    if (track && !track->IsEmpty()) {
        const std::int32_t found = track->GetKeyMap()->FindKeyAtOrBefore(time)->GetTime();
        if (found < time) former = found;
    }
    // With no earlier key and time 30, alpha is 0 at frames 0 and 20 and visible at 30. With an
    // earlier key at 12, the first zero goes to 13 and that key keeps its value. At time 0 there
    // is no room before, and only the visible key is set.
    if (former + 1 < time) SetKey(former + 1, object, invisible);
    // A switch has no values in between, so a cutting plane stays off until one frame before. For
    // others this key holds the zero until the fade begins. It is left out where it would reach
    // frame 0 or the former key: at time 5 the fade runs from 0 to 5, and with a key at 25 and
    // time 30 from 26 to 30.
    const std::int32_t start = time - (isCuttingPlane ? 1 : m_nFadeLength);
    if (start > 0 && start > former) SetKey(start, object, invisible);
}

bool CLitCmdFade::Apply() {
    if (!CLitCmdMoveKeys::Apply()) return false;
    // Uses the keyframer's present time, which needn't be the frame that was keyed.
    GetKeyframer()->ApplyTimeChangeToSet(m_objects, -1, GetKeyframer()->GetTime());
    return true;
}

void CLitCmdFade::SaveXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = XmlAppendElement(parent, "CLitCmdFade");
    XmlSetAttribute(element, "FadeLength", m_nFadeLength);
    // The length and the objects are written here, but not `m_bKeyAll`: a command made through the
    // registrar has it set.
    CLitSaveContext context;
    for (const LitRef<CLitModifiable>& object : m_objects)
        object->SaveXML(element, &context);
}

void AppendFadeIn(CLitCmdComposite& step, const CLitVornic& core,
                  std::span<CLitActor* const> actors, bool keyAll) {
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (!keyframer || !core.IsAnimationMode() || LitFindKeeperOfNew(core) == LitKeeper::VIEW)
        return;
    const auto fade = LitMake<CLitCmdFade>(keyframer, keyAll);
    // Keys get whole frames; a fraction in the present time is cut off, so 12.7 would give 12.
    for (CLitActor* const actor : actors)
        fade->AddActor(std::int32_t(keyframer->GetTime()), actor);
    step.AddCommand(fade);
    AppendToShownView(step, core, actors);
}
