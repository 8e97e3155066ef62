/*
 * Keeps an object's tracks in a map by property id that lives in its extras; an object without
 * extras counts as having no tracks. Setting a track first makes sure that the property has a
 * neutral value, and removing one can put that value back through the track's modifier. A change
 * of time evaluates the tracks in the order of their ids. The other methods walk the same map to
 * gather tracks, key times or the files that values name.
 */
#include "engine/animation/LitInterpolator.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/scene/tree/LitModifiableExtras.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

// Without extras this is one empty map shared by such objects, so callers can walk the result
// unasked and a mere look creates no extras.
const CLitTrackMap& CLitModifiable::GetTracks() const {
    static const CLitTrackMap s_none;
    return m_extras ? m_extras->m_tracks : s_none;
}

CLitTrack* CLitModifiable::GetTrack(std::int32_t id) const {
    const CLitTrackMap& tracks = GetTracks();
    const auto place = tracks.find(id);
    return place == tracks.end() ? nullptr : place->second.get();
}

// An opacity that will come with the geometry.
static bool IsOpacityUnknown(const CLitModifiable& object, std::int32_t id) {
    static const std::int32_t s_nAlpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha"),
                              s_nColor = CLitPropIDServer::Instance().GetID(u"Actor.Color");
    // For ids other than that of the opacity the cast is skipped and the answer is false.
    const auto* const actor = id == s_nAlpha ? dynamic_cast<const CLitActor*>(&object) : nullptr;
    return actor && actor->GetDrawables().empty() && !actor->GetExternalReference().isEmpty() &&
           (!actor->GetOwnColor().m_bDefined || object.HasNeutralProperty(s_nColor)) &&
           actor->GetAlpha() == 255;
}

// A null track is ignored. A track that the property already has is replaced, while its neutral
// value stays.
void CLitModifiable::SetTrack(const LitRef<CLitTrack>& track) {
    if (!track) return;
    const std::int32_t id = track->GetPropertyId();
    if (!HasNeutralProperty(id)) {
        AddNeutralProperty(id);
        // Until then it isn't saved as if somebody had chosen it.
        if (IsOpacityUnknown(*this, id)) GetNeutralProperty(id)->SetFlag(LIT_PROP_SAVE, false);
    }
    NeedExtras().m_tracks[id] = track;
}

bool CLitModifiable::RemoveTrack(std::int32_t id, bool restore) {
    // This reference keeps the track alive after the erase, because its modifier is still needed
    // to restore the neutral value.
    const LitRef<CLitTrack> track = GetTrack(id);
    if (!track) return false;
    m_extras->m_tracks.erase(id);
    if (restore) ApplyNeutralValue(track->GetModifier());
    return true;
}

bool CLitModifiable::RemoveTrackObject(CLitTrack* track, bool restore) {
    // Another track of the same property stays, since the one in the map must be this very object.
    return track && GetTrack(track->GetPropertyId()) == track &&
           RemoveTrack(track->GetPropertyId(), restore);
}

void CLitModifiable::ReleaseTracks() {
    if (m_extras) m_extras->m_tracks.clear();
}

void CLitModifiable::AppendTracks(std::vector<CLitTrack*>& list) const {
    for (const auto& [id, track] : GetTracks())
        list.push_back(track.get());
}

void CLitModifiable::CollectTracks(std::set<CLitTrack*>& set) const {
    for (const auto& [id, track] : GetTracks())
        set.insert(track.get());
}

std::int32_t CLitModifiable::GetFirstKeyTime() const {
    if (!HasTracks()) return 0;
    // Starting from a real track matters: with first keys at 40 and 60 the result is 40, where a
    // start from 0 would give 0.
    std::int32_t first = GetTracks().begin()->second->GetFirstKeyTime();
    for (const auto& [id, track] : GetTracks())
        first = std::min(first, track->GetFirstKeyTime());
    return first;
}

std::int32_t CLitModifiable::GetLastKeyTime() const {
    if (!HasTracks()) return 0;
    // Likewise, last keys at -20 and -5 give -5 and not 0.
    std::int32_t last = GetTracks().begin()->second->GetLastKeyTime();
    for (const auto& [id, track] : GetTracks())
        last = std::max(last, track->GetLastKeyTime());
    return last;
}

bool CLitModifiable::HasOwnTracks() const {
    return std::any_of(GetTracks().begin(), GetTracks().end(),
                       [](const auto& entry) { return !entry.second->GetOrigin(); });
}

void CLitModifiable::SetKeyMarks(bool on) {
    for (const auto& [id, track] : GetTracks())
        if (CLitKeyMap* keys = track->GetKeyMap()) keys->SetComparedFlags(on);
}

void CLitModifiable::ClearTrackSources() {
    for (const auto& [id, track] : GetTracks())
        track->SetOrigin(nullptr);
}

bool CLitModifiable::RemoveSourcedTracks() {
    // The number of erased tracks becomes the result, so it is true when at least one went.
    return m_extras && std::erase_if(m_extras->m_tracks,
                                     [](const auto& entry) { return entry.second->GetOrigin(); });
}

void CLitModifiable::ApplyTimeChange(float from, float to) {
    if (from == to || !HasTracks()) return;
    // A setter may take tracks away, its own too.
    const CLitTrackMap& tracks = GetTracks();
    for (auto next = tracks.begin(); next != tracks.end();) {
        const std::int32_t id = next->first;
        // The reference keeps the track alive while it is evaluated, even if a setter takes it out
        // of the map.
        const LitRef<CLitTrack> track = next->second;
        track->Evaluate(from, to);
        // Looking up the next id anew avoids an iterator that may be gone. With ids 3, 7 and 9, if
        // evaluating 3 removes 3 and 7, the loop goes on with 9.
        next = tracks.upper_bound(id);
    }
}

LitRef<CLitInterpolator> CLitModifiable::CreateInterpolator(std::int32_t) { return {}; }

void CLitModifiable::SetAnimated(bool on) {
    m_bAnimated = on;
    // Switching on leaves the sync mark as it is.
    if (!on) m_bTracksInSync = false;
}

void CLitModifiable::CollectFileReference(std::set<QString>& files,
                                          const CLitProperty* property) const {
    if (const QString file = GetFileAlong(property); !file.isEmpty()) files.insert(file);
}

void CLitModifiable::CollectFileReferences(std::set<QString>& files) const {
    for (const auto& [id, track] : GetTracks()) {
        // Keys of a track without a modifier aren't searched for files.
        const CLitKeyMap* const keys = track->GetModifier() ? track->GetKeyMap() : nullptr;
        if (!keys) continue;
        for (const auto& [time, key] : keys->GetKeys())
            CollectFileReference(files, key->GetValue());
    }
    if (!m_neutralSet) return;
    std::vector<CLitProperty*> values;
    m_neutralSet->GetProperties(values);
    for (const CLitProperty* value : values)
        CollectFileReference(files, value);
}
