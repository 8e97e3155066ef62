/*
 * Edits single keys in the tracks of objects, as a list of track, frame and value. The filling
 * methods append to the list, and SetKeys makes missing tracks at once, as an edit needs a key map
 * to refer to. Capture looks up the values that the edits are about to replace, Swap exchanges the
 * lists, and Apply changes the key maps in place, attaches the tracks again and tells the
 * observers. Capture has to run between the filling and the first Apply.
 */
#include "engine/commands/keys/LitCmdMoveKeys.h"

#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitObjectState.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"

#include <algorithm>
#include <unordered_map>

/// The object has what the track gives it at that time, as after an edit that sets keys: it needn't
/// be set again.
static bool HasValue(CLitTrack& track, float time) {
    const CLitModifiable* const owner = track.GetOwner();
    const LitRef<CLitProperty> value = owner && !track.IsEmpty() ? track.GetValueAt(time) : nullptr;
    const LitRef<CLitProperty> present =
        value ? owner->GetPropertyById(track.GetPropertyId()) : nullptr;
    return present && LitObjectState::HaveSameValue(*value, *present);
}

CLitCmdMoveKeys::CLitCmdMoveKeys(const LitRef<CLitKeyframer>& keyframer) : m_keyframer(keyframer) {}

CLitCmdMoveKeys::~CLitCmdMoveKeys() = default;

// Attaches an empty track directly, while the command is still being filled. Without a modifier,
// or for a property that isn't saved, no track is made, and SetKeys then skips that property.
void CLitCmdMoveKeys::EnsureTrack(CLitModifiable& object, std::int32_t propertyId) {
    if (object.GetTrack(propertyId)) return;
    const LitRef<CLitIModifier> modifier = object.FindModifier(propertyId, true);
    if (!modifier || !modifier->GetProperty() || !modifier->GetProperty()->ShouldSave()) return;
    const auto track = LitMake<CLitTrack>(modifier);
    track->SetKeyMap(LitMake<CLitKeyMap>());
    object.SetTrack(track);
}

void CLitCmdMoveKeys::SetKeys(std::int32_t time, const CLitPropertyMap& values) {
    if (time == -1) return;
    for (const auto& [object, set] : values.GetObjectSets()) {
        std::vector<CLitProperty*> properties;
        set->GetProperties(properties);
        for (CLitProperty* property : properties) {
            EnsureTrack(*object, property->GetID());
            CLitTrack* const track = object->GetTrack(property->GetID());
            if (track && track->GetKeyMap())
                m_target.push_back({track, property->IsAnimatable() ? time : 0, property});
        }
    }
}

void CLitCmdMoveKeys::SetKeysAt(const CLitPropertyMap& values, std::int32_t time) {
    // Without a keyframer the -1 stays, and SetKeys does nothing.
    if (time == -1 && m_keyframer) time = std::int32_t(m_keyframer->GetTime());
    SetKeys(time, values);
}

void CLitCmdMoveKeys::KeyObjects(std::int32_t time, const CLitModifiableSet& objects) {
    const auto values = LitMake<CLitPropertyMap>();
    for (const LitRef<CLitModifiable>& object : objects) {
        if (!object->IsAnimated()) continue;
        CLitModifierList modifiers;
        object->GetModifiers(modifiers, true);
        for (const LitRef<CLitIModifier>& modifier : modifiers)
            if (CLitProperty* property = modifier->GetProperty();
                property && property->ShouldSave())
                values->SetProperty(object.get(), property);
    }
    SetKeys(time, *values);
}

void CLitCmdMoveKeys::RemoveKeysOf(const CLitCmdMoveKeys& other) {
    // Only keys that the other one sets count, not those that it removes. The frames come from its
    // edits, where SetKeys has already put 0 for a property that can't be animated.
    for (const Edit& edit : other.m_target)
        if (edit.m_value) m_target.push_back({edit.m_track, edit.m_nTime, nullptr});
}

void CLitCmdMoveKeys::Capture() {
    m_before.clear();
    m_beforeOrigins.clear();
    for (const Edit& edit : m_target) {
        // A null value noted here means removal after a swap. Two edits of the same frame both
        // note the value from before the command, so an undo doesn't depend on their order.
        m_before.push_back(
            {edit.m_track, edit.m_nTime, edit.m_track->GetKeyMap()->GetValueAt(edit.m_nTime)});
        m_beforeOrigins[edit.m_track] = edit.m_track->GetOrigin();
    }
}

bool CLitCmdMoveKeys::Swap() {
    m_target.swap(m_before);
    m_targetOrigins.swap(m_beforeOrigins);
    return true;
}

bool CLitCmdMoveKeys::Apply() {
    if (!m_keyframer) return false;
    // Removals go first, so a frame that is both cleared and set ends up with its key, whatever
    // the order of the calls. Keys that are set stay in order, and the last one wins.
    const auto set = std::stable_partition(m_target.begin(), m_target.end(),
                                           [](const Edit& edit) { return !edit.m_value; });
    std::reverse(m_target.begin(), set);

    std::vector<CLitTrack*> changed;
    std::set<CLitTrack*> known;
    for (const Edit& edit : m_target) {
        CLitKeyMap& keys = *edit.m_track->GetKeyMap();
        if (edit.m_value)
            keys.AddKeyValue(edit.m_nTime, edit.m_value);
        else
            keys.RemoveKey(edit.m_nTime);
        if (known.insert(edit.m_track.get()).second) changed.push_back(edit.m_track.get());
    }
    // Setting one property may change others.
    std::unordered_map<const CLitModifiable*, std::size_t> counts;
    for (const CLitTrack* const track : changed)
        ++counts[track->GetOwner()];
    for (CLitTrack* track : changed) {
        // Only an object with a single changed track can be left as it is: with two, attaching one
        // could upset the value that the other had already matched.
        const LitRef<CLitModifiable> settled =
            counts[track->GetOwner()] == 1 && HasValue(*track, m_keyframer->GetTime())
                ? track->GetOwner()
                : nullptr;
        // Put back afterwards rather than simply ended, so that a suspension from outside lasts.
        const bool wasSuspended = settled && settled->AreModifiersSuspended();
        if (settled) settled->SuspendModifiers(true);
        if (m_bLeavesView)
            m_keyframer->AttachTracks({track});
        else
            m_keyframer->AddTrack(track);
        if (settled) settled->SuspendModifiers(wasSuspended);
        // At first m_targetOrigins is empty, so an edit makes the track the document's own; the
        // undo gives back the origin that Capture has noted.
        const auto origin = m_targetOrigins.find(track);
        track->SetOrigin(origin == m_targetOrigins.end() ? nullptr : origin->second);
    }
    m_keyframer->Send(&CLitIObsKeyframer::OnTracksChanged, this, changed);
    return true;
}
