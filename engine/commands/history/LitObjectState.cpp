/*
 * Holds what one object was like at a moment, so that a change can be undone: its property values,
 * its neutral values, its untold parts and whether the keyframer counts it as touched. A state is
 * taken before the change, and KeepDifferences then reduces it to what the change has altered.
 * Merge joins two states of one object, and CapturePresent reads the present counterpart of what
 * is left. The Restore methods write back separately, so that a caller can restore the values of
 * all objects before the untold and neutral parts. Lists are kept in the order of their ids, on
 * which the binary searches and merges rely.
 */
#include "engine/commands/history/LitObjectState.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitPropertySet.h"

namespace {

CLitKeyframer* FindKeyframerOf(const CLitModifiable& object) {
    const auto* const handler = dynamic_cast<const CLitVornicHandler*>(&object);
    return handler && handler->GetVornic() ? handler->GetVornic()->GetKeyframer() : nullptr;
}

bool IsTouched(CLitModifiable& object) {
    const CLitKeyframer* const keyframer = FindKeyframerOf(object);
    return keyframer && keyframer->GetTouchedObjects().contains(&object);
}

// Neutral entries are pairs that carry their id in front, while properties are asked for theirs.
// One projection thus serves the sorting, searching and merging of both.
constexpr auto idOf = [](const auto& entry) -> std::int32_t {
    if constexpr (requires { entry.first; })
        return entry.first;
    else
        return entry->GetID();
};

/// Adds what the list lacks; both are in the order of their ids.
template <class List>
void MergeById(List& list, List& others) {
    // For an id in both lists, set_union takes the entry of the first: {1, 4} and {4, 7} give {1,
    // 4, 7} with the 4 of `list`. Entries are moved out of `others`, which must not be used
    // afterwards.
    List merged;
    merged.reserve(list.size() + others.size());
    std::ranges::set_union(
        std::make_move_iterator(list.begin()), std::make_move_iterator(list.end()),
        std::make_move_iterator(others.begin()), std::make_move_iterator(others.end()),
        std::back_inserter(merged), {}, idOf, idOf);
    list = std::move(merged);
}

/// In the order of their ids.
std::vector<LitRef<CLitProperty>> ListValues(CLitModifiable& object) {
    CLitModifierList modifiers;
    object.GetModifiers(modifiers, true);
    std::vector<LitRef<CLitProperty>> values;
    values.reserve(modifiers.size());
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        if (modifier && modifier->GetProperty()) values.emplace_back(modifier->GetProperty());
    std::ranges::stable_sort(values, {}, idOf);
    return values;
}

std::vector<LitRef<CLitProperty>> ListValues(CLitModifiable& object,
                                             const std::vector<std::int32_t>& ids) {
    std::vector<LitRef<CLitProperty>> values;
    LitVisitModifiers(object, ids, true, [&values](const CLitIModifier& modifier) {
        if (modifier.GetProperty()) values.emplace_back(modifier.GetProperty());
    });
    std::ranges::stable_sort(values, {}, idOf);
    return values;
}

std::vector<CLitProperty*> GetNeutralValues(const CLitModifiable& object) {
    std::vector<CLitProperty*> values;
    if (const CLitPropertySet* const set = object.GetNeutralSet()) set->GetProperties(values);
    return values;
}

} // namespace

bool LitObjectState::HaveSameValue(const CLitProperty& value, const CLitProperty& other) {
    if (value.IsEqual(&other)) return true;
    // With the same base, the inequality found above is one of the value itself. Otherwise a copy
    // gets the base of `value`, so that the second comparison leaves the base out and `other`
    // stays as it is.
    if (value.IsSameBase(other)) return false;
    const LitRef<CLitProperty> copy = LitClone(other);
    copy->CopyBase(value);
    return value.IsEqual(copy.get());
}

LitObjectState::LitObjectState(CLitModifiable& object)
    : m_object(&object), m_values(ListValues(object)) {
    TakeRest();
}

// Holds only the values of these ids. KeepDifferences then compares no others, and AddValues can
// still extend the list.
LitObjectState::LitObjectState(CLitModifiable& object, const std::vector<std::int32_t>& ids)
    : m_object(&object), m_values(ListValues(object, ids)), m_bWhole(false) {
    TakeRest();
}

void LitObjectState::TakeRest() {
    m_bTouched = IsTouched(*m_object);
    m_neutral = ListNeutral();
    m_object->AppendUntold(m_untold);
}

// To be called before the new values are set, as it reads the present ones. Ids already held keep
// their earlier value: with 2 and 5 held, asking for 5 and 9 reads only 9.
void LitObjectState::AddValues(const std::vector<std::int32_t>& ids) {
    if (m_bWhole) return;
    std::vector<std::int32_t> missing;
    std::ranges::copy_if(ids, std::back_inserter(missing), [this](std::int32_t id) {
        return !std::ranges::binary_search(m_values, id, {}, idOf);
    });
    if (missing.empty()) return;
    Values added = ListValues(*m_object, missing);
    MergeById(m_values, added);
}

void LitObjectState::CollectIds(std::set<std::int32_t>& ids) const {
    for (const LitRef<CLitProperty>& value : m_values)
        ids.insert(value->GetID());
}

// Null when the id isn't held. The result belongs to this state and lasts only while the value
// stays in it.
const CLitProperty* LitObjectState::FindValue(std::int32_t id) const {
    const auto value = std::ranges::lower_bound(m_values, id, {}, idOf);
    return value != m_values.end() && (*value)->GetID() == id ? value->get() : nullptr;
}

LitObjectState::LitObjectState(LitObjectState&& other) noexcept = default;

LitObjectState& LitObjectState::operator=(LitObjectState&& other) noexcept = default;

LitObjectState::~LitObjectState() = default;

// Drops what is the same as before. True when something is left to restore, even if only the
// touched mark differs.
bool LitObjectState::KeepDifferences() {
    std::vector<std::int32_t> ids;
    std::ranges::transform(m_values, std::back_inserter(ids), idOf);
    const Values present = m_bWhole ? ListValues(*m_object) : ListValues(*m_object, ids);
    // Both lists are in the order of their ids, so each search can go on from where the last one
    // stopped. A value whose property is gone by now counts as different and is kept.
    auto next = present.begin();
    std::erase_if(m_values, [&](const LitRef<CLitProperty>& value) {
        next = std::ranges::lower_bound(next, present.end(), value->GetID(), {}, idOf);
        return next != present.end() && (*next)->GetID() == value->GetID() &&
               HaveSameValue(*value, **next);
    });
    m_values.shrink_to_fit();

    // A neutral value that wasn't there before is noted as null, which means removal on restoring.
    // This has to come before unchanged entries are erased below: they would look new otherwise,
    // and an undo would remove them.
    std::vector<Neutral> added;
    for (const CLitProperty* const rest : GetNeutralValues(*m_object))
        if (!std::ranges::binary_search(m_neutral, rest->GetNameID(), {}, idOf))
            added.emplace_back(rest->GetNameID(), nullptr);
    // Also what is the same again: the commands that follow take back their share only.
    std::erase_if(m_neutral, [&](const Neutral& former) {
        return m_object->GetNeutralProperty(former.first) == former.second.get();
    });
    MergeById(m_neutral, added);
    m_neutral.shrink_to_fit();

    std::erase_if(m_untold, [](const auto& untold) { return untold->IsPresent(); });
    m_untold.shrink_to_fit();
    return !m_values.empty() || !m_neutral.empty() || !m_untold.empty() ||
           m_bTouched != IsTouched(*m_object);
}

// Narrower than the result of KeepDifferences: the touched mark doesn't count. A neutral value
// that is new counts only if it differs from the object's present property, since putting the same
// value at rest changes nothing visible.
bool LitObjectState::HasEffect() const {
    return !m_values.empty() || !m_untold.empty() ||
           std::ranges::any_of(m_neutral, [this](const Neutral& former) {
               const CLitProperty* const rest = m_object->GetNeutralProperty(former.first);
               const LitRef<CLitProperty> expected =
                   former.second ? former.second : m_object->GetPropertyById(former.first);
               return !rest || !expected || !HaveSameValue(*rest, *expected);
           });
}

// What this state holds already wins over `later`, which only fills in missing ids and kinds. The
// touched mark stays that of this state.
void LitObjectState::Merge(LitObjectState&& later) {
    MergeById(m_values, later.m_values);
    MergeById(m_neutral, later.m_neutral);
    // Of one kind the first is enough. It is to be restored last.
    std::erase_if(later.m_untold, [this](const std::unique_ptr<LitUntold>& untold) {
        const LitUntold& other = *untold;
        return std::ranges::any_of(m_untold, [&other](const std::unique_ptr<LitUntold>& former) {
            const LitUntold& own = *former;
            return typeid(own) == typeid(other);
        });
    });
    m_untold.insert(m_untold.begin(), std::make_move_iterator(later.m_untold.begin()),
                    std::make_move_iterator(later.m_untold.end()));
}

// Pairs each recorded value with the property that the object has now. Recorded values without a
// present property are passed over. The search relies on the visit reporting only modifiers with
// the ids asked for.
template <class Visitor>
static void VisitValues(CLitModifiable& object, const std::vector<LitRef<CLitProperty>>& values,
                        const Visitor& visit) {
    std::vector<std::int32_t> ids;
    ids.reserve(values.size());
    std::ranges::transform(values, std::back_inserter(ids), idOf);
    LitVisitModifiers(object, ids, true, [&](const CLitIModifier& modifier) {
        const auto value = std::ranges::lower_bound(values, modifier.GetPropertyID(), {}, idOf);
        if (CLitProperty* const present = modifier.GetProperty()) visit(**value, *present);
    });
}

// Covers just the ids recorded here. A neutral value that is missing now is noted as null, so
// restoring the result removes it again. Untold parts and the touched mark aren't taken.
LitObjectState LitObjectState::CapturePresent() const {
    LitObjectState present;
    present.m_object = m_object;
    VisitValues(*m_object, m_values, [&present](const CLitProperty&, CLitProperty& value) {
        present.m_values.emplace_back(&value);
    });
    std::ranges::stable_sort(present.m_values, {}, idOf);
    for (const auto& [id, rest] : m_neutral)
        present.m_neutral.emplace_back(id, m_object->GetNeutralProperty(id));
    return present;
}

void LitObjectState::RestoreValues(CLitPropertyMap& map) const {
    // Collected first and applied afterwards, so that no setter runs while the modifiers are being
    // visited.
    std::vector<const CLitProperty*> values;
    VisitValues(*m_object, m_values, [&values](const CLitProperty& value, const CLitProperty&) {
        values.push_back(&value);
    });
    for (const CLitProperty* const former : values) {
        // The setters of others may have changed it meanwhile, or restored it.
        const LitRef<CLitIModifier> modifier = m_object->FindModifier(former->GetID(), true);
        const CLitProperty* const present = modifier ? modifier->GetProperty() : nullptr;
        if (!present || HaveSameValue(*former, *present)) continue;
        // The recorded value must stay as it was for another undo or redo, so a copy is marked as
        // changed and applied. The map gathers these copies, from which the caller can tell
        // observers once for all objects.
        const LitRef<CLitProperty> value = LitClone(*former);
        value->SetChanged(true);
        modifier->Apply(value.get());
        map.SetProperty(m_object.get(), value);
    }
}

// Takes back a touched mark that has come since, but never sets one that was lost.
void LitObjectState::RestoreUntold() {
    for (const auto& untold : m_untold)
        if (!untold->IsPresent()) untold->Restore();
    if (m_bTouched) return;
    if (CLitKeyframer* const keyframer = FindKeyframerOf(*m_object))
        keyframer->UntouchObject(m_object.get());
}

// What has been animated since returns to it.
static void RemoveNeutral(CLitModifiable& object, std::int32_t id) {
    CLitPropertySet* const set = object.GetTrack(id) ? nullptr : object.GetNeutralSet();
    // An object whose last neutral value goes has no set at all afterwards, rather than an empty
    // one.
    if (set && set->RemoveProperty(id) && set->GetCount() == 0) object.SetNeutralSet(nullptr);
}

// Null stands for a value that wasn't there. The look is brought up to date in both cases.
static void SetNeutral(CLitModifiable& object, std::int32_t id, const LitRef<CLitProperty>& rest) {
    if (rest)
        object.PutNeutralProperty(rest);
    else
        RemoveNeutral(object, id);
    LitUpdateLookFromRest(object, id);
}

std::vector<LitObjectState::Neutral> LitObjectState::ListNeutral() const {
    std::vector<Neutral> values;
    for (CLitProperty* const rest : GetNeutralValues(*m_object))
        values.emplace_back(rest->GetNameID(), rest);
    return values;
}

// `others` is the list from before the values were restored, in the order of ids. Side effects of
// the setters are undone first, and the recorded values come last so that they win. With A for id
// 3 in `others`, B for 3 and C for 5 at present, and null recorded for 3: 5 is removed, 3 becomes
// A again and is then removed. Ids that have a track keep their neutral value when removal is
// asked for.
void LitObjectState::RestoreNeutral(const std::vector<Neutral>& others) const {
    for (const auto& [id, rest] : ListNeutral())
        if (!std::ranges::binary_search(others, id, {}, idOf)) SetNeutral(*m_object, id, nullptr);
    for (const auto& [id, rest] : others)
        if (m_object->GetNeutralProperty(id) != rest.get()) SetNeutral(*m_object, id, rest);
    for (const auto& [id, rest] : m_neutral)
        SetNeutral(*m_object, id, rest);
}

// Counts what the state refers to, without the state itself, which LitEditRecord adds. Null
// neutral entries cost only their place in the list.
std::size_t LitObjectState::GetMemoryUsage() const {
    std::size_t bytes = m_values.capacity() * sizeof(m_values[0]) +
                        m_neutral.capacity() * sizeof(Neutral) +
                        m_untold.capacity() * sizeof(m_untold[0]);
    for (const LitRef<CLitProperty>& value : m_values)
        bytes += value->GetObjectSize() + value->GetMemoryUsage();
    for (const auto& [id, rest] : m_neutral)
        if (rest) bytes += rest->GetObjectSize() + rest->GetMemoryUsage();
    for (const auto& untold : m_untold)
        bytes += untold->GetMemoryUsage();
    return bytes;
}
