#include "engine/commands/history/LitEditRecord.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitPropertySet.h"

#include <QScopeGuard>

#include <algorithm>

/// Annotations stand where their parts have moved them as soon as the scene is up to date.
static void LetOthersFollow(const CLitPropertyManager& manager) {
    const auto* const handler = dynamic_cast<const CLitVornicHandler*>(&manager);
    const CLitVornic* const core = handler ? handler->GetVornic() : nullptr;
    if (core && core->GetSceneManager()) core->GetSceneManager()->GetSceneRoot();
}

using NeutralValues = std::vector<std::vector<LitObjectState::Neutral>>;

/// Setting values gives them one at rest, too, and may change that of others.
static NeutralValues ListNeutral(const std::vector<LitObjectState>& states) {
    NeutralValues values;
    for (const LitObjectState& state : states)
        values.push_back(state.ListNeutral());
    return values;
}

static void RestoreNeutral(const std::vector<LitObjectState>& states, const NeutralValues& others) {
    for (std::size_t i = 0; i < states.size(); ++i)
        states[i].RestoreNeutral(others[i]);
}

void LitEditRecord::Record(CLitPropertyManager& manager, const std::function<void()>& change) {
    States former = std::exchange(m_before, {});
    m_places.clear();
    m_effects.clear();
    // What follows from an earlier change is no part of this one.
    LetOthersFollow(manager);
    CLitModifiable::Watcher* const outer = CLitModifiable::SetWatcher(this);
    const auto stop = qScopeGuard([outer] { CLitModifiable::SetWatcher(outer); });
    const States after = std::exchange(m_after, {});
    const NeutralValues neutral = ListNeutral(after);
    change();
    // Made again, it may meet other circumstances.
    RestoreValues(manager, after);
    for (std::size_t i = 0; i < after.size(); ++i) {
        after[i].RestoreNeutral(neutral[i]);
        OnChanged();
    }
    KeepDifferences();
    // The first time saw what followed from the change, too, such as keys: they are made again by
    // their own commands. Geometry may be another copy now.
    for (LitObjectState& state : former) {
        state.DropUntold();
        Add(std::move(state));
    }
    for (const LitObjectState& state : m_before)
        m_after.push_back(state.CapturePresent());
}

void LitEditRecord::OnChanging(CLitModifiable& object) {
    // Nobody holds an object that is just being made.
    const bool isNew = object.AddRef() == 1;
    object.ReleaseRef();
    constexpr auto notYetOpen = std::size_t(-1);
    if (isNew || !m_changing.emplace(&object, notYetOpen).second) return;
    LitNoteEditing(object);
    const Effect& effect = m_effects[typeid(object)];
    LitObjectState state = effect.m_nSeen < MANY
                               ? LitObjectState(object)
                               : LitObjectState(object, {effect.m_ids.begin(), effect.m_ids.end()});
    m_changing[&object] = m_open.size();
    m_open.push_back(std::move(state));
}

// Choosing a reflection takes the picture from those few parts that have one.
void LitEditRecord::OnSetting(CLitModifiable& object, const std::vector<std::int32_t>& ids) {
    LitNoteEditing(object, ids);
    OnChanging(object);
    const auto place = m_changing.find(&object);
    if (place != m_changing.end() && place->second < m_open.size())
        m_open[place->second].AddValues(ids);
    // Those that follow are asked for all of it at once.
    m_effects[typeid(object)].m_ids.insert(ids.begin(), ids.end());
}

const CLitProperty* LitEditRecord::FindFormer(const CLitModifiable& object, std::int32_t id) const {
    if (const auto place = m_places.find(&object); place != m_places.end())
        if (const CLitProperty* const former = m_before[place->second].FindValue(id)) return former;
    const auto place = m_changing.find(&object);
    return place != m_changing.end() && place->second < m_open.size()
               ? m_open[place->second].FindValue(id)
               : nullptr;
}

void LitEditRecord::OnChanged() {
    if (m_open.size() > MANY) KeepDifferences();
}

void LitEditRecord::KeepDifferences() {
    m_changing.clear();
    for (LitObjectState& state : std::exchange(m_open, {})) {
        const bool isDifferent = state.KeepDifferences();
        Effect& effect = m_effects[typeid(state.GetObject())];
        ++effect.m_nSeen;
        state.CollectIds(effect.m_ids);
        if (isDifferent) Add(std::move(state));
    }
}

void LitEditRecord::Add(LitObjectState&& state) {
    const auto [place, isFirst] = m_places.emplace(&state.GetObject(), m_before.size());
    if (isFirst)
        m_before.push_back(std::move(state));
    else
        m_before[place->second].Merge(std::move(state));
}

static bool IsSpecial(const LitObjectState& state) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&state.GetObject());
    return group && group->IsSpecialActor();
}

void LitEditRecord::RestoreValues(CLitPropertyManager& manager, const States& states) {
    if (states.empty()) return;
    LitValue<CLitPropertyMap> restored;
    // What is attached to parts is placed relative to them.
    for (const bool special : {false, true}) {
        LetOthersFollow(manager);
        for (const LitObjectState& state : states)
            if (IsSpecial(state) == special) state.RestoreValues(*restored);
    }
    if (!restored->IsEmpty())
        manager.Send(&CLitIObsProperties::OnPropertiesChanged, &manager, &*restored);
}

void LitEditRecord::Undo(CLitPropertyManager& manager, const std::function<void()>& undoChange) {
    const NeutralValues neutral = ListNeutral(m_before);
    undoChange();
    RestoreValues(manager, m_before);
    // Pictures are shared: restoring one object may reach the values of another one.
    for (LitObjectState& state : m_before)
        state.RestoreUntold();
    RestoreNeutral(m_before, neutral);
}

bool LitEditRecord::HasEffect() const {
    return std::ranges::any_of(m_before, &LitObjectState::HasEffect);
}

void LitEditRecord::CollectChanged(LitValueIds& ids) const {
    for (const LitObjectState& state : m_before) {
        std::set<std::int32_t> own;
        state.CollectIds(own);
        for (const std::int32_t id : own)
            ids.emplace(&state.GetObject(), id);
    }
}

std::size_t LitEditRecord::GetMemoryUsage() const {
    std::size_t bytes = m_places.size() * 4 * sizeof(void*);
    for (const States* const states : {&m_before, &m_after})
        for (const LitObjectState& state : *states)
            bytes += sizeof(state) + state.GetMemoryUsage();
    return bytes;
}
