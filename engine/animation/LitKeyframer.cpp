/*
 * Moves the present time of an animation and keeps the set of animated objects, their tracks and
 * the markers in step with it. A time change runs through SetTimePos: touched objects are put
 * back, ApplyTimeChangeToSet hands out the new values, and then the observers hear of the time and
 * perhaps of a marker. During playback a cache of motions narrows the work to objects that move
 * between two times, so the functions that add or remove tracks drop that cache. Scoped switches
 * mark value changes that must not become keys.
 */
#include "engine/animation/LitKeyframer.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitMotions.h"
#include "engine/animation/LitRestingValues.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/viewport/LitUnseen.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropertySet.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

/// Sets a switch while it lives.
class Switched {
public:
    // The former state is read before the flag is set and comes back at the end of the scope, so
    // uses may nest and early returns are covered.
    explicit Switched(bool& flag, bool on = true) : m_flag(flag), m_bFormer(flag) { flag = on; }
    ~Switched() { m_flag = m_bFormer; }
    Switched(const Switched&) = delete;
    Switched& operator=(const Switched&) = delete;

private:
    bool& m_flag;
    bool m_bFormer;
};

} // namespace

// Defined here because the unique_ptr member needs CLitMotions as a complete type, which the
// header only declares.
CLitKeyframer::CLitKeyframer() = default;

// Other references may keep the objects alive after this, so their tracks are taken from them
// explicitly.
CLitKeyframer::~CLitKeyframer() {
    for (const LitRef<CLitModifiable>& object : m_animated)
        object->ReleaseTracks();
}

void CLitKeyframer::SetTimePos(float time, CLitObject* source, bool apply) {
    // Files may have keys and markers anywhere; a time has to have a whole frame.
    constexpr float LATEST = 2147483520.0f;
    // Floats of this size are 128 apart: the limit is 2^31 - 128, and the next one, 2^31, would no
    // longer fit the conversions to std::int32_t below.
    time = std::clamp(time, -LATEST, LATEST);
    if (time == m_fTime) return;
    if (apply) RestoreTouchedObjects();
    // The new time is in place before the objects get their values, so whatever asks for the time
    // meanwhile gets the new one.
    const float former = std::exchange(m_fTime, time);
    if (apply) {
        const Switched inTimeChange(m_bInTimeChange);
        // While playing, the former time allows objects that don't move in between to be skipped.
        // Otherwise -1 has all animated objects considered, since a chosen time may follow any
        // state.
        ApplyTimeChange(m_bPlaying ? former : -1, time);
    }
    // A setter may have asked for a pause during the time change. With a pause frame of 40 and a
    // time of 42.3, the time becomes 40 and the observers aren't told of 42.3 here. The exchange
    // clears the request before Stop runs, so it can't count twice.
    if (IsPausing()) {
        m_fTime = float(std::exchange(m_nPauseFrame, -1));
        Stop(true);
        return;
    }
    Send(m_bPlaying ? &CLitIObsKeyframer::OnPlayTimeChanged : &CLitIObsKeyframer::OnTimeChanged,
         source, time);

    // Fractions are cut off before the lookup. With markers at 10 and 20, playing from 19.6 to
    // 20.2 goes from the marker at 10 to that at 20 and is reported; from 20.2 to 20.8 nothing is.
    const CLitMarker* const marker = GetMarkerAtOrBefore(std::int32_t(time));
    // Whoever chooses a time hears of its marker again; nobody does of those passed for pictures.
    if (!LitUnseen::IsOn() &&
        (marker != GetMarkerAtOrBefore(std::int32_t(former)) || (marker && !m_bPlaying)))
        Send(m_bPlaying ? &CLitIObsKeyframer::OnPlayMarkerChanged
                        : &CLitIObsKeyframer::OnMarkerChanged,
             source, marker);
    // A time set from outside a playback step is a jump, and playback has to count from there.
    if (!m_bInPlayStep) m_bRebaseClock = true;
}

std::int32_t CLitKeyframer::GetEnd() const {
    const std::int32_t last = GetLastKeyTime();
    // Markers extend an animation but don't make one: keys up to 50 and a marker at 80 end at 80,
    // while a last key at 0 gives 0 in spite of the marker.
    return last == 0 ? 0 : std::max(last, GetLastMarkerTime());
}

void CLitKeyframer::StayWithinAnimation() {
    if (const auto end = float(GetEnd()); m_fTime > end) SetTimePos(end, this, false);
}

void CLitKeyframer::ApplyTimeChange(float oldTime, float newTime) {
    ApplyTimeChangeToSet(m_animated, oldTime, newTime);
}

void CLitKeyframer::ApplyTimeToObjects(const std::vector<CLitAssyGroup*>& groups, float oldTime,
                                       float newTime) {
    // The set drops duplicates, and null groups are skipped. As it isn't m_animated itself, the
    // shortcut through the motions isn't taken for it.
    CLitModifiableSet objects;
    for (CLitAssyGroup* group : groups)
        if (group) objects.insert(group);
    ApplyTimeChangeToSet(objects, oldTime, newTime);
}

void CLitKeyframer::ApplyTimeChangeToSet(const CLitModifiableSet& objects, float oldTime,
                                         float newTime) {
    if (oldTime == newTime) return;
    // Setters may take objects out of the animation, and bring others into it.
    std::vector<LitRef<CLitModifiable>> changing;
    // The motions are built from m_animated, so they can answer only for that very set, compared
    // by address, and only with a real old time. The result is a list of references of its own,
    // which stays valid when a setter changes the set or drops the motions.
    if (&objects == &m_animated && m_bPlaying && oldTime != -1)
        GetMotions().GetMoving(oldTime, newTime, changing);
    else
        changing.assign(objects.begin(), objects.end());
    const auto last = std::find(changing.begin(), changing.end(), GetLastToApply());
    // Moves that one object to the end and keeps the order of the others: A L B C becomes A B C L.
    // When it isn't among those changing, nothing is added.
    if (last != changing.end()) std::rotate(last, last + 1, changing.end());
    {
        // What a track's value brings about in other properties is nobody's edit.
        const Switched noKeys(m_bAutoKey, false);
        // What is off can still be looked at in dialogs, but not while everything moves. Hidden
        // parts aren't off: others may be fastened to them.
        for (const LitRef<CLitModifiable>& object : changing)
            if (object->IsAnimated() && (object->CLitModifiable::IsShown() || !m_bPlaying))
                object->ApplyTimeChange(oldTime, newTime);
    }
    // The block above has ended, so automatic keys are back in their former state when the
    // observers hear of this.
    Send(&CLitIObsKeyframer::OnObjectsUpdated, this, newTime);
}

const CLitMotions& CLitKeyframer::GetMotions() {
    // Built at first use. The reference holds only until tracks change, as that resets the
    // pointer.
    if (!m_motions) m_motions = std::make_unique<CLitMotions>(m_animated);
    return *m_motions;
}

void CLitKeyframer::SetFPS(std::uint32_t framesPerSecond) {
    const std::uint32_t rate = std::max(framesPerSecond, 1u);
    if (rate == m_nFPS) return;
    m_nFPS = rate;
    Send(&CLitIObsKeyframer::OnFpsChanged, this, rate);
}

void CLitKeyframer::AddTrack(const LitRef<CLitTrack>& track) { AddTrack(track, true); }

void CLitKeyframer::AddTrack(const LitRef<CLitTrack>& track, bool apply) {
    const LitRef<CLitModifiable> owner = track ? track->GetOwner() : nullptr;
    if (!owner) return;
    if (track->IsEmpty()) {
        RemoveTrack(owner.get(), track->GetPropertyId());
        return;
    }
    // Marks left from an earlier comparison may not fit these keys, so the values count as not yet
    // compared.
    track->GetKeyMap()->SetComparedFlags(false);
    m_animated.insert(owner);
    m_motions.reset();
    owner->SetTrack(track);
    // During a time change, an owner that isn't shown gets the track but not its value yet. The
    // old time of -1 has the track evaluated without regard to a former time.
    if (apply && owner->IsAnimated() && (!m_bInTimeChange || owner->IsShown()))
        track->Evaluate(-1, m_fTime);
}

void CLitKeyframer::AddTracks(const std::vector<LitRef<CLitTrack>>& tracks) {
    for (const LitRef<CLitTrack>& track : tracks)
        AddTrack(track);
}

void CLitKeyframer::AttachTracks(const std::vector<LitRef<CLitTrack>>& tracks) {
    // Asked once before the loop, so all tracks of the call are treated alike.
    const bool isShown = ShowsAnimation();
    for (const LitRef<CLitTrack>& track : tracks)
        AddTrack(track, isShown);
}

void CLitKeyframer::RemoveTrack(CLitModifiable* object, std::int32_t propertyId) {
    if (!object) return;
    // Erasing the object from the set may drop the last other reference; this one keeps it alive
    // until the end.
    const LitRef<CLitModifiable> held(object);
    object->RemoveTrack(propertyId, true);
    if (!object->HasTracks()) m_animated.erase(held);
    m_motions.reset();
}

void CLitKeyframer::RemoveObject(CLitModifiable* object) {
    if (!object) return;
    const LitRef<CLitModifiable> held(object);
    // Unlike RemoveTrack, this doesn't ask for a return to neutral values.
    object->ReleaseTracks();
    m_animated.erase(held);
    m_motions.reset();
}

void CLitKeyframer::ClearAllTracks(bool record) { ClearTracks(record, false); }

void CLitKeyframer::ClearTracksExceptGroups(bool record) { ClearTracks(record, true); }

void CLitKeyframer::ClearTracks(bool record, bool keepGroups) {
    // Gathered first, so m_animated isn't walked while tracks are released and entries erased. The
    // set also keeps the objects alive until the observers have been told.
    CLitModifiableSet cleared;
    for (const LitRef<CLitModifiable>& object : m_animated)
        if (!keepGroups || !dynamic_cast<CLitAssyGroup*>(object.get()))
            cleared.insert(cleared.end(), object);
    for (const LitRef<CLitModifiable>& object : cleared)
        object->ReleaseTracks();
    if (record) {
        // The neutral values are set after the tracks are gone and under this switch, so they
        // don't turn into new keys.
        const Switched updating(m_bUpdating);
        RecordNeutral(cleared);
    }
    for (const LitRef<CLitModifiable>& object : cleared)
        m_animated.erase(object);
    m_motions.reset();
    Send(&CLitIObsKeyframer::OnTracksChanged, this, std::vector<CLitTrack*>());
}

std::int32_t CLitKeyframer::GetFirstKeyTime() const {
    std::int32_t first = std::numeric_limits<std::int32_t>::max();
    for (const LitRef<CLitModifiable>& object : m_animated)
        if (object->HasTracks()) first = std::min(first, object->GetFirstKeyTime());
    // The largest integer stands for no object with tracks found, and becomes 0.
    return first == std::numeric_limits<std::int32_t>::max() ? 0 : first;
}

std::int32_t CLitKeyframer::GetLastKeyTime() const {
    std::int32_t last = 0;
    for (const LitRef<CLitModifiable>& object : m_animated)
        last = std::max(last, object->GetLastKeyTime());
    return last;
}

void CLitKeyframer::ResetKeyCaches(bool compared) {
    for (const LitRef<CLitModifiable>& object : m_animated)
        object->SetKeyMarks(compared);
}

void CLitKeyframer::TouchObject(CLitModifiable* object) {
    if (object) m_touched.insert(object);
}

void CLitKeyframer::TouchObjects(const std::vector<CLitModifiable*>& objects) {
    for (CLitModifiable* object : objects)
        TouchObject(object);
}

void CLitKeyframer::RestoreTouchedObjects() {
    // Comes before the early return: a view may have to give way even when no object was touched.
    ReturnToAnimation();
    if (m_touched.empty()) return;
    const Switched updating(m_bUpdating);
    m_bTouchWhileBusy = false;
    // The member is emptied before the loop, so an object touched during the resets enters a new
    // set and doesn't disturb the one being walked.
    const CLitModifiableSet touched = std::exchange(m_touched, {});
    for (const LitRef<CLitModifiable>& object : touched)
        for (const std::int32_t id : LitGetRestingIds(*object))
            object->ResetToNeutral(id);
}

void CLitKeyframer::ReapplyTime() {
    CLitModifiableSet objects;
    // Touched objects keep what they were given: of A, B and C with B touched, A and C get their
    // values. Both sets must share one order for this.
    std::ranges::set_difference(m_animated, m_touched, std::inserter(objects, objects.end()));
    ApplyTimeChangeToSet(objects, -1, m_fTime);
}

void CLitKeyframer::PopTouchedObjects() {
    if (m_savedTouched.empty()) return;
    // Merging adds the saved objects to the present ones, so those touched since the push stay
    // touched as well.
    m_touched.merge(m_savedTouched.front());
    m_savedTouched.pop_front();
}

void CLitKeyframer::AddMarker(const LitRef<CLitMarker>& marker) {
    if (marker) m_markers[marker->GetTime()] = marker;
}

CLitMarker* CLitKeyframer::FindMarker(std::int32_t time) const {
    const auto place = m_markers.find(time);
    return place == m_markers.end() ? nullptr : place->second.get();
}

CLitMarker* CLitKeyframer::GetMarkerAtOrBefore(std::int32_t time) const {
    const auto after = m_markers.upper_bound(time);
    return after == m_markers.begin() ? nullptr : std::prev(after)->second.get();
}

CLitMarker* CLitKeyframer::FindMarkerByReference(const QString& text) const {
    if (m_markers.empty()) return nullptr;
    const bool prefixed = text.startsWith(QLatin1String("ref:"), Qt::CaseInsensitive);
    // The prefix is ignored in any case of letters, but the keywords must be in lower case. They
    // win over labels of the same name, and labels are compared with the whole text, prefix
    // included.
    const QStringView keyword = QStringView(text).mid(prefixed ? 4 : 0);
    CLitMarker* const first = m_markers.begin()->second.get();
    CLitMarker* const last = m_markers.rbegin()->second.get();
    if (keyword == u"first") return first;
    if (keyword == u"last") return last;
    if (keyword == u"previous") {
        // At 20.7 with markers at 10 and 20 this looks up to 19 and finds 10; at 10 it finds none
        // and goes round to the last.
        CLitMarker* const previous = GetMarkerAtOrBefore(std::int32_t(m_fTime) - 1);
        return previous ? previous : last;
    }
    if (keyword == u"next") {
        const auto next = m_markers.upper_bound(std::int32_t(m_fTime));
        return next == m_markers.end() ? first : next->second.get();
    }
    // Walks by frame, so the earliest of several markers with the same label is found.
    const auto place = std::find_if(m_markers.begin(), m_markers.end(), [&](const auto& entry) {
        return entry.second->GetLabel() == text;
    });
    return place == m_markers.end() ? nullptr : place->second.get();
}

std::int32_t CLitKeyframer::GetNextMarkerTime() const {
    const auto next = m_markers.upper_bound(std::int32_t(m_fTime));
    return next == m_markers.end() ? std::int32_t(m_fTime) : next->first;
}

std::int32_t CLitKeyframer::GetPreviousMarkerTime() const {
    // lower_bound passes over a marker at the present frame: at 20 with markers at 10 and 20 the
    // answer is 10. Unlike the "previous" reference, this doesn't go round at the start.
    const auto present = m_markers.lower_bound(std::int32_t(m_fTime));
    return present == m_markers.begin() ? std::int32_t(m_fTime) : std::prev(present)->first;
}

void CLitKeyframer::WriteXml(const platform::XmlElement& parent) const {
    const platform::XmlElement section = XmlAppendElement(parent, "Server");
    XmlSetAttribute(section, "Type", GetClassName());
    const platform::XmlElement play = XmlAppendElement(section, "Play");
    XmlSetAttribute(play, "FPS", std::int32_t(m_nFPS));
    XmlSetAttribute(play, "InterFramesMax", m_nInterFramesMax);
    // Written even without markers, so that ReadXml finds the element and returns true.
    const platform::XmlElement markers = XmlAppendElement(section, "Markers");
    for (const auto& [time, marker] : m_markers)
        marker->WriteXml(markers);
}

bool CLitKeyframer::ReadXml(const platform::XmlElement& section) {
    if (const platform::XmlElement play = XmlSelectNode(section, "Play")) {
        // A negative rate becomes 0 before the conversion to unsigned, where it would turn huge;
        // SetFPS then raises it to 1.
        SetFPS(std::uint32_t(std::max(XmlGetIntAttribute(play, "FPS"), 0)));
        SetInterFramesMax(XmlGetIntAttribute(play, "InterFramesMax"));
    }
    const platform::XmlElement markers = XmlSelectNode(section, "Markers");
    // The playback settings have been taken over by now, even when the answer is false.
    if (!markers) return false;
    for (const platform::XmlElement& element : markers) {
        if (!element.isElement()) continue;
        const auto marker = LitMake<CLitMarker>();
        marker->ReadXml(element);
        // Files the marker under the time it has just read, so of two at the same frame the later
        // one in the section stays.
        AddMarker(marker);
    }
    return true;
}
