#include "engine/commands/history/LitTouchedValues.h"

#include "engine/animation/LitUntrackedChange.h"
#include "engine/scene/actor/LitActorSurface.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitPropertySet.h"

#include <optional>

struct LitTouchedValues::Entry {
    LitRef<CLitPropertySet> m_values;
    /// An actor's own, which its property doesn't tell while the tool tip shows something else.
    QString m_toolTipText;
    /// When the values reach into geometry.
    std::optional<CLitActor::Surface> m_surface;
};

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
    // A camera's location, put back, moves eye and target.
    auto* const actor = dynamic_cast<CLitActor*>(&object);
    if (actor && (actor->GetKinds() & LIT_KIND_CAMERA))
        for (const auto& [id, anchor] : actor->GetAnchorMap())
            ids.push_back(CLitPropAnchor::GetIDOf(id));
    std::ranges::sort(ids);

    const auto values = LitMake<CLitPropertySet>();
    LitVisitModifiers(object, ids, true, [&values](const CLitIModifier& modifier) {
        if (modifier.GetProperty()) values->SetProperty(modifier.GetProperty());
    });
    auto entry = std::make_unique<Entry>();
    entry->m_values = values;
    if (actor) entry->m_toolTipText = actor->GetToolTipText();
    if (actor && CLitActor::Surface::IsChangedBy(*values)) entry->m_surface.emplace(*actor);
    m_values[&object] = std::move(entry);
}

void LitTouchedValues::CaptureAll(const CLitKeyframer& keyframer) {
    Clear(keyframer);
    for (const LitRef<CLitModifiable>& object : keyframer.GetTouchedObjects())
        Add(keyframer, *object);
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

    const LitUntrackedChange untracked(&keyframer);
    const auto restore = [&values](CLitIModifier& modifier) {
        const CLitProperty* const value = values.FindProperty(modifier.GetPropertyID());
        if (value && !value->IsEqual(modifier.GetProperty()))
            modifier.Apply(LitClone(*value).get());
    };
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    const bool wasLinked = group && group->IsLinked();
    LitVisitModifiers(object, ids, true, restore);
    // Only a joint that is there tells its true axis.
    if (group && group->IsLinked() && !wasLinked) LitVisitModifiers(object, ids, true, restore);
    auto* const actor = dynamic_cast<CLitActor*>(&object);
    if (actor && actor->GetToolTipText() != found->second->m_toolTipText)
        actor->SetToolTipText(found->second->m_toolTipText);
    if (found->second->m_surface) found->second->m_surface->Restore();
    keyframer.TouchObject(&object);
}

void LitTouchedValues::RestoreAll(CLitKeyframer& keyframer) const {
    for (const auto& [object, values] : m_values)
        Restore(keyframer, *object);
}

std::size_t LitTouchedValues::GetMemoryUsage() const {
    std::size_t bytes = 0;
    for (const auto& [object, entry] : m_values)
        bytes += sizeof(Entry) + entry->m_values->GetObjectSize() +
                 entry->m_values->GetMemoryUsage() +
                 (entry->m_surface ? entry->m_surface->GetMemoryUsage() : 0);
    return bytes;
}
