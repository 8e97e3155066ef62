/*
 * Puts the keys and markers made for scenario steps where those steps now come. All steps are
 * gathered first; NoteOwnMovement then limits how long the rest after each step counts as its own,
 * and MoveKeys and MoveMarkers read the outcome through GetFrame, so they come last. Tracks that a
 * moved step animates are moved key by key, other looks by way of GetFrame. Results are new maps,
 * and the tracks and markers passed in stay as they are.
 */
#include "engine/animation/scenario/LitMovedSteps.h"

#include "engine/animation/LitMarker.h"
#include "engine/animation/scenario/LitOwnLook.h"
#include "engine/scene/group/LitKAssyGroup.h"

#include <algorithm>

void LitMovedSteps::Add(const Step& step, const LitScenarioTracks& content) {
    m_steps.push_back(step);
    for (const auto& [object, tracks] : content)
        for (const auto& [id, track] : tracks)
            m_animating[{object.get(), id}].push_back(step);
}

void LitMovedSteps::NoteOwnMovement(CLitTrack& track) {
    // What a moved step animates itself goes along with it, so it ends no rest.
    if (m_animating.contains({track.GetOwner(), track.GetPropertyId()})) return;
    std::vector<std::pair<std::int32_t, std::int32_t>> movements;
    track.AppendChanges(movements);
    // A change that ends after a step cuts its rest off where the change starts, but never before
    // the step's own end. For a step that ends at 100, a change from 150 to 160 gives 150, one
    // from 90 to 120 gives 100.
    for (const auto& [start, end] : movements)
        for (Step& step : m_steps)
            if (end > step.m_nEnd)
                step.m_nRestEnd = std::min(step.m_nRestEnd, std::max(start, step.m_nEnd));
}

std::int32_t LitMovedSteps::GetFrame(std::int32_t time) const {
    const Step* present = nullptr;
    // Rests reach into later steps, so several may fit. The latest start wins, and among equal
    // starts the one added last.
    for (const Step& step : m_steps)
        if (step.m_nStart <= time && time <= step.m_nRestEnd &&
            (!present || present->m_nStart <= step.m_nStart))
            present = &step;
    if (!present) return time;
    // The retiming is asked for no frame past the step's end; the time since then is added
    // unscaled. For a step from 100 to 200, time 230 gives the new frame of its last one plus 30.
    const std::int32_t moving = std::min(time, present->m_nEnd);
    return present->m_retiming.GetFrame(moving - present->m_nStart) + time - moving;
}

/// Labels are put elsewhere for a step; what moves little by little belongs to none.
static bool ChangesAtOnce(CLitTrack& track) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(track.GetOwner());
    std::vector<std::pair<std::int32_t, std::int32_t>> changes;
    if (group && !group->IsCameraActor()) track.AppendChanges(changes);
    // Without changes, all_of would be true, so that case is ruled out first.
    return !changes.empty() && std::ranges::all_of(changes, [](const auto& change) {
        return change.second - change.first == 1;
    });
}

LitRef<CLitKeyMap> LitMovedSteps::MoveKeys(CLitTrack& track) const {
    const auto steps = m_animating.find({track.GetOwner(), track.GetPropertyId()});
    if (steps == m_animating.end())
        return LitIsLook(track) || ChangesAtOnce(track) ? MoveLook(track) : nullptr;
    const auto keys = LitMake<CLitKeyMap>();
    for (const auto& [time, key] : track.GetKeyMap()->GetKeys()) {
        bool stays = true;
        for (const Step& step : steps->second) {
            if (time < step.m_nStart || time > step.m_nEnd) continue;
            const std::int32_t frame = step.m_retiming.GetFrame(time - step.m_nStart);
            // Saving moves the places of keys one by one.
            keys->AddKeyValue(frame, LitClone(*key->GetValue()));
            // Another step may end there, or begin.
            stays &= time == (frame > time ? step.m_nStart : step.m_nEnd);
        }
        // The held value must bridge the gap that a moved step leaves. If a step from 100 to 200
        // comes 50 later, the key at 100 is copied to 150 and also stays, while those at 150 and
        // 200 only move.
        if (stays) keys->AddKeyValue(time, key->GetValue());
    }
    return keys;
}

LitRef<CLitKeyMap> LitMovedSteps::MoveLook(CLitTrack& track) const {
    const CLitKeyMap& former = *track.GetKeyMap();
    std::vector<std::pair<std::int32_t, std::int32_t>> changes, fades;
    track.AppendChanges(changes);
    std::int32_t last = 0;
    for (const auto& [start, end] : changes) {
        // A change that starts at 0 or right where the former one ended is no fade of its own: of
        // 0 to 10, 10 to 20 and 50 to 60, only the last is one.
        if (start > last) fades.emplace_back(start, end);
        last = end;
    }
    const auto keys = LitMake<CLitKeyMap>();
    for (const auto& [time, key] : former.GetKeys())
        if (std::ranges::count(fades, time, &std::pair<std::int32_t, std::int32_t>::first) == 0)
            // What the animation begins with was made for no step.
            keys->AddKeyValue(time == 0 ? 0 : GetFrame(time), key->GetValue());
    // What is there from a step on fades in right before, from what is there by then.
    for (const auto& [start, end] : fades) {
        // A fade keeps its length and is placed by its end, as its start may belong to the step
        // before. If the end of a fade from 99 to 100 goes to 300, the fade starts at 299.
        const std::int32_t frame = GetFrame(end) - (end - start);
        const CLitKey* const before = keys->FindKeyAtOrBefore(frame);
        const bool isSet = before && before->GetTime() <= frame;
        keys->AddKeyValue(frame,
                          LitClone(*(isSet ? before->GetValue() : former.GetValueAt(start))));
    }
    return keys;
}

CLitMarkerMap LitMovedSteps::MoveMarkers(const CLitMarkerMap& markers) const {
    CLitMarkerMap moved;
    for (const auto& [time, marker] : markers) {
        std::int32_t frame = GetFrame(time);
        // Two times can land on the same frame, which holds one marker: the second of two at 40
        // goes to 41.
        while (moved.contains(frame))
            ++frame;
        const LitRef<CLitMarker> copy = LitClone(*marker);
        copy->SetTime(frame);
        moved.emplace(frame, copy);
    }
    return moved;
}
