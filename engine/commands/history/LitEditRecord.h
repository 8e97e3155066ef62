#pragma once

#include "engine/commands/history/LitObjectState.h"
#include "engine/selection/LitPropertyWatcher.h"

#include <functional>
#include <set>
#include <typeindex>
#include <unordered_map>

class CLitPropertyManager;

/// Values of objects, by the ids of the properties.
using LitValueIds = std::set<std::pair<const CLitModifiable*, std::int32_t>>;

/// Everything that setting properties has changed, on whatever objects: each is compared with how
/// it was before its first property was set. A command keeps it for its undo.
class LitEditRecord final : private LitPropertyWatcher {
public:
    LitEditRecord() = default;
    LitEditRecord(const LitEditRecord&) = delete;
    LitEditRecord& operator=(const LitEditRecord&) = delete;

    /// Objects that are changed together are all looked at before the first change, which may move
    /// others, unless there are more than this.
    static constexpr std::size_t MANY = 256;

    /// While the change is made, for the first time or again.
    void Record(CLitPropertyManager& manager, const std::function<void()>& change);
    /// `undoChange` puts back the values that the change has set; the rest follows.
    void Undo(CLitPropertyManager& manager, const std::function<void()>& undoChange);

    /// The last change has made a difference that a person would notice.
    bool HasEffect() const;
    void CollectChanged(LitValueIds& ids) const;

    std::size_t GetMemoryUsage() const;

private:
    using States = std::vector<LitObjectState>;

    void OnChanging(CLitModifiable& object) override;
    void OnChanged() override;
    void OnSetting(CLitModifiable& object, const std::vector<std::int32_t>& ids) override;
    const CLitProperty* FindFormer(const CLitModifiable& object, std::int32_t id) const override;
    void KeepDifferences();
    void Add(LitObjectState&& state);
    static void RestoreValues(CLitPropertyManager& manager, const States& states);

    // As they were before the change, without what it has left alone.
    States m_before;
    std::unordered_map<const CLitModifiable*, std::size_t> m_places;
    // Of objects that are just being changed.
    States m_open;
    // Their places there.
    std::unordered_map<const CLitModifiable*, std::size_t> m_changing;
    /// What the change has done to the objects of a class.
    struct Effect {
        std::size_t m_nSeen = 0;
        std::set<std::int32_t> m_ids;
    };
    // Of many objects the later ones are only compared in what has changed on the first, and in
    // what is set on themselves.
    std::unordered_map<std::type_index, Effect> m_effects;
    // The values that the change has led to.
    States m_after;
};
