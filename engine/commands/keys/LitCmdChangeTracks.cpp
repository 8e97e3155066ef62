/*
 * Replaces tracks as a whole, with undo by exchange. The filling methods record one new track for
 * each pair of object and property; Capture then notes what the objects have at the same places,
 * and Apply attaches the recorded tracks and tells the observers. Swap exchanges the two maps, so
 * that the next Apply leads back. Capture has to come after the filling and before Apply, or the
 * former tracks are lost.
 */
#include "engine/commands/keys/LitCmdChangeTracks.h"

#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"

#include <algorithm>

CLitCmdChangeTracks::CLitCmdChangeTracks(CLitKeyframer* keyframer) : m_keyframer(keyframer) {}

CLitCmdChangeTracks::~CLitCmdChangeTracks() = default;

void CLitCmdChangeTracks::AddTrack(const LitRef<CLitTrack>& track) {
    if (track && track->GetOwner())
        m_target.try_emplace({track->GetOwner(), track->GetPropertyId()}, track);
}

LitRef<CLitTrack> CLitCmdChangeTracks::GetOrCopyTrack(CLitModifiable& object,
                                                      std::int32_t propertyId) {
    // A copy, so that changes to it leave the object's own track as it is until Apply, and Capture
    // still finds the former keys there.
    if (const CLitTrack* const track = object.GetTrack(propertyId)) return LitClone(*track);
    const LitRef<CLitIModifier> modifier = object.FindModifier(propertyId, true);
    return modifier ? LitMake<CLitTrack>(modifier) : nullptr;
}

void CLitCmdChangeTracks::RemovePropertyTracks(const CLitModifiableSet& objects,
                                               std::int32_t propertyId) {
    for (const LitRef<CLitModifiable>& object : objects)
        if (const CLitTrack* const track = object->GetTrack(propertyId))
            AddTrack(LitMake<CLitTrack>(LitRef<CLitIModifier>(track->GetModifier())));
}

void CLitCmdChangeTracks::ShiftTracks(const std::vector<CLitTrack*>& tracks, std::int32_t offset) {
    if (offset == 0) return;
    for (const CLitTrack* const track : tracks) {
        CLitModifiable* const owner = track ? track->GetOwner() : nullptr;
        if (!owner) continue;
        const auto recorded = m_target.find({owner, track->GetPropertyId()});
        // A track that is recorded already is shifted further, in place: by 5 and then by 3 makes
        // 8. AddTrack below then changes nothing.
        const LitRef<CLitTrack> shifted = recorded != m_target.end()
                                              ? recorded->second
                                              : GetOrCopyTrack(*owner, track->GetPropertyId());
        if (shifted && shifted->GetKeyMap()) {
            // A new map, since a moved key could otherwise overwrite one that is still to be
            // moved: with keys at 0 and 5, a shift by 5 would do so at once.
            const auto keys = LitMake<CLitKeyMap>();
            for (const auto& [time, key] : shifted->GetKeyMap()->GetKeys()) {
                // Added in 64 bits, so that the sum can't overflow before it is clamped. Keys at
                // 3, 7 and 20 shifted by -10 get the frames 0, 0 and 10.
                const auto frame = std::clamp<std::int64_t>(
                    std::int64_t(time) + offset, 0, std::numeric_limits<std::int32_t>::max());
                keys->AddKeyValue(std::int32_t(frame), key->GetValue());
            }
            shifted->SetKeyMap(keys);
        }
        AddTrack(shifted);
    }
}

void CLitCmdChangeTracks::ShiftObjectTracks(const CLitModifiableSet& objects, std::int32_t offset) {
    std::vector<CLitTrack*> tracks;
    for (const LitRef<CLitModifiable>& object : objects)
        object->AppendTracks(tracks);
    ShiftTracks(tracks, offset);
}

void CLitCmdChangeTracks::Capture() {
    m_before.clear();
    // An empty track stands for none, so that after a swap Apply removes what the command had
    // added.
    for (const auto& [place, track] : m_target) {
        const LitRef<CLitTrack> present = place.first->GetTrack(place.second);
        m_before[place] =
            present ? present : LitMake<CLitTrack>(LitRef<CLitIModifier>(track->GetModifier()));
    }
}

bool CLitCmdChangeTracks::Swap() {
    m_target.swap(m_before);
    return true;
}

bool CLitCmdChangeTracks::Apply() {
    if (!m_keyframer) return false;
    std::vector<LitRef<CLitTrack>> tracks;
    for (const auto& [place, track] : m_target)
        tracks.push_back(track);
    // Removals first, and backwards: the neutral values that they restore override no keys.
    const auto withKeys = std::stable_partition(tracks.begin(), tracks.end(),
                                                [](const auto& track) { return track->IsEmpty(); });
    std::reverse(tracks.begin(), withKeys);
    m_keyframer->AttachTracks(tracks);

    std::vector<CLitTrack*> changed;
    for (const LitRef<CLitTrack>& track : tracks)
        changed.push_back(track.get());
    m_keyframer->Send(&CLitIObsKeyframer::OnTracksChanged, this, changed);
    return true;
}

void CLitCmdChangeKeys::SaveXml(const platform::XmlElement& parent) const {
    XmlAppendElement(parent, "CLitCmdChangeKeys");
}
