/*
 * Remembers, for each object that the keyframer lists as touched, the properties behind its
 * resting values and tracks, and puts them back later. Clear notes the frame, Add builds one entry
 * per object, Forget takes single properties out again, and Restore hands the rest to the object's
 * modifiers. The frame is set nowhere but in Clear, which CaptureAll calls first, so one of these
 * two has to come before any Restore.
 */
#include "engine/commands/history/LitTouchedValues.h"

#include "engine/animation/LitRestingValues.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/tree/LitUntold.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitPropertySet.h"

#include <limits>

// What is kept of one object: its properties by id, and the list that the object itself fills,
// whose items are asked whether they are present before they are restored.
struct LitTouchedValues::Entry {
    LitRef<CLitPropertySet> m_values;
    LitUntoldList m_untold;
};

LitTouchedValues::LitTouchedValues() = default;

LitTouchedValues::~LitTouchedValues() = default;

void LitTouchedValues::Clear(const CLitKeyframer& keyframer) {
    m_values.clear();
    // Restore cuts the time to a whole frame in the same way, so values taken at 12.7 still fit at
    // 12.2 but not at 13.
    m_nFrame = int(keyframer.GetTime());
}

void LitTouchedValues::Add(const CLitKeyframer& keyframer, CLitModifiable& object) {
    if (!keyframer.GetTouchedObjects().contains(&object)) return;
    // Only what has a value at rest, or a track, can be put back by others.
    std::vector<std::int32_t> ids = LitGetRestingIds(object);
    for (const auto& [id, track] : object.GetTracks())
        ids.push_back(id);
    // A camera's location, put back, moves eye and target.
    const auto* const actor = dynamic_cast<const CLitActor*>(&object);
    if (actor && (actor->GetKinds() & LIT_KIND_CAMERA))
        for (const auto& [id, anchor] : actor->GetAnchorMap())
            ids.push_back(CLitPropAnchor::GetIDOf(id));
    // Sorting puts equal ids side by side but removes none, so an id that comes from several
    // sources stays in the list more than once.
    std::ranges::sort(ids);

    const auto values = LitMake<CLitPropertySet>();
    LitVisitModifiers(object, ids, true, [&values](const CLitIModifier& modifier) {
        if (modifier.GetProperty()) values->SetProperty(modifier.GetProperty());
    });
    auto entry = std::make_unique<Entry>();
    entry->m_values = values;
    object.AppendUntold(entry->m_untold);
    // Adding an object again replaces its entry, so values that Forget took out of the old one may
    // be back.
    m_values[&object] = std::move(entry);
}

void LitTouchedValues::CaptureAll(const CLitKeyframer& keyframer) {
    Clear(keyframer);
    for (const LitRef<CLitModifiable>& object : keyframer.GetTouchedObjects())
        Add(keyframer, *object);
}

void LitTouchedValues::Forget(const LitValueIds& ids) {
    for (const auto& [object, entry] : m_values) {
        // The pairs are sorted by object, then by id, so the search for the lowest possible id
        // lands on the object's first pair. With (A, 5), (A, 9), (B, 2) the loop for A takes 5 and
        // 9 and ends at B.
        constexpr std::int32_t lowest = std::numeric_limits<std::int32_t>::min();
        for (auto at = ids.lower_bound({object.get(), lowest});
             at != ids.end() && at->first == object.get(); ++at)
            entry->m_values->RemoveProperty(at->second);
    }
}

void LitTouchedValues::Restore(CLitKeyframer& keyframer, CLitModifiable& object) const {
    const auto found = m_values.find(&object);
    if (found == m_values.end() || int(keyframer.GetTime()) != m_nFrame) return;
    const CLitPropertySet& values = *found->second->m_values;
    std::vector<CLitProperty*> properties;
    values.GetProperties(properties);
    std::vector<std::int32_t> ids;
    for (const CLitProperty* const value : properties)
        ids.push_back(value->GetID());
    std::ranges::sort(ids);

    // This lives to the end of the method, so both visits, the untold items and TouchObject fall
    // within its life.
    const LitUntrackedChange untracked(&keyframer);
    const auto restore = [&values](CLitIModifier& modifier) {
        const CLitProperty* const value = values.FindProperty(modifier.GetPropertyID());
        // Equal values are left alone. The others go in as clones, so that the kept value stays as
        // it is for the next undo.
        if (value && !value->IsEqual(modifier.GetProperty()))
            modifier.Apply(LitClone(*value).get());
    };
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    const bool wasLinked = group && group->IsLinked();
    LitVisitModifiers(object, ids, true, restore);
    // Only a joint that is there tells its true axis.
    if (group && group->IsLinked() && !wasLinked) LitVisitModifiers(object, ids, true, restore);
    for (const auto& untold : found->second->m_untold)
        if (!untold->IsPresent()) untold->Restore();
    keyframer.TouchObject(&object);
}

void LitTouchedValues::RestoreAll(CLitKeyframer& keyframer) const {
    for (const auto& [object, values] : m_values)
        Restore(keyframer, *object);
}

std::size_t LitTouchedValues::GetMemoryUsage() const {
    std::size_t bytes = 0;
    for (const auto& [object, entry] : m_values) {
        bytes +=
            sizeof(Entry) + entry->m_values->GetObjectSize() + entry->m_values->GetMemoryUsage();
        for (const auto& untold : entry->m_untold)
            bytes += untold->GetMemoryUsage();
    }
    return bytes;
}
