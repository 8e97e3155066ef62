#pragma once

#include "engine/scene/tree/LitModifiable.h"

#include <cstdint>
#include <vector>

/// Also hears which properties a map, or a setter that changes others, is about to set.
class LitPropertyWatcher : public CLitModifiable::Watcher {
public:
    /// The ids ascend.
    virtual void OnSetting(CLitModifiable& object, const std::vector<std::int32_t>& ids) = 0;
    /// What the object had before the change; null where nothing was set.
    virtual const CLitProperty* FindFormer(const CLitModifiable& object, std::int32_t id) const = 0;

protected:
    ~LitPropertyWatcher() = default;
};

/// What the object had before the edit; null if the edit hasn't set it by a command.
inline const CLitProperty* LitFindFormer(const CLitModifiable& object, std::int32_t id) {
    const auto* const watcher =
        dynamic_cast<const LitPropertyWatcher*>(CLitModifiable::GetWatcher());
    return watcher ? watcher->FindFormer(object, id) : nullptr;
}
