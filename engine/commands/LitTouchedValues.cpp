/*
 * Remembers the property values that touched objects have at one frame and puts them back later at
 * that same frame. Clear fixes the frame and empties the store, Add files one property set per
 * object, and Restore writes a set back through the object's modifiers. CaptureAll and RestoreAll
 * do the same for all touched or all stored objects.
 */
#include "engine/commands/LitTouchedValues.h"

#include "engine/animation/LitUntrackedChange.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/LitPropertySet.h"

LitTouchedValues::LitTouchedValues() = default;

LitTouchedValues::~LitTouchedValues() = default;

void LitTouchedValues::Clear(const CLitKeyframer& keyframer) {
    m_values.clear();
    m_nFrame = int(keyframer.GetTime());
}

void LitTouchedValues::Add(const CLitKeyframer& keyframer, CLitModifiable& object) {
    if (!keyframer.GetTouchedObjects().contains(&object)) return;
    // Only what has a value at rest, or a track, can be put back by others.
    std::vector<std::int32_t> ids;
    std::vector<CLitProperty*> neutral;
    if (object.GetNeutralSet()) object.GetNeutralSet()->GetProperties(neutral);
    for (const CLitProperty* const rest : neutral)
        ids.push_back(rest->GetID());
    for (const auto& [id, track] : object.GetTracks())
        ids.push_back(id);
    // An id with both a value at rest and a track is in the list twice. Restore sorts its ids too
    // before it visits the modifiers.
    std::ranges::sort(ids);

    const auto values = LitMake<CLitPropertySet>();
    LitVisitModifiers(object, ids, true, [&values](const CLitIModifier& modifier) {
        if (modifier.GetProperty()) values->SetProperty(modifier.GetProperty());
    });
    // A second Add for the same object replaces its earlier set.
    m_values[&object] = values;
}

void LitTouchedValues::CaptureAll(const CLitKeyframer& keyframer) {
    Clear(keyframer);
    for (const LitRef<CLitModifiable>& object : keyframer.GetTouchedObjects())
        Add(keyframer, *object);
}

void LitTouchedValues::Restore(CLitKeyframer& keyframer, CLitModifiable& object) const {
    const auto found = m_values.find(&object);
    // Only whole frames are compared: values taken at 12.0 still return at 12.7, but not at 13.0.
    if (found == m_values.end() || int(keyframer.GetTime()) != m_nFrame) return;
    const CLitPropertySet& values = *found->second;
    std::vector<CLitProperty*> properties;
    values.GetProperties(properties);
    std::vector<std::int32_t> ids;
    for (const CLitProperty* const value : properties)
        ids.push_back(value->GetID());
    std::ranges::sort(ids);

    // Stays in force until the end of the method, so it covers TouchObject as well.
    const LitUntrackedChange untracked(&keyframer);
    LitVisitModifiers(object, ids, true, [&values](CLitIModifier& modifier) {
        // Values that are equal already are skipped. The others are applied as clones, so the
        // stored set remains as it was captured and can be restored again.
        const CLitProperty* const value = values.FindProperty(modifier.GetPropertyID());
        if (value && !value->IsEqual(modifier.GetProperty()))
            modifier.Apply(LitClone(*value).get());
    });
    keyframer.TouchObject(&object);
}

void LitTouchedValues::RestoreAll(CLitKeyframer& keyframer) const {
    for (const auto& [object, values] : m_values)
        Restore(keyframer, *object);
}

std::size_t LitTouchedValues::GetMemoryUsage() const {
    std::size_t bytes = 0;
    for (const auto& [object, values] : m_values)
        bytes += values->GetObjectSize() + values->GetMemoryUsage();
    return bytes;
}
