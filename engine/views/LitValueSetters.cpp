/*
 * Remembers for each object and property whether a page or the user has set it, and the user's
 * values step by step. Note and Forget follow the steps as they are done and undone, LeaveOut
 * marks what is there, and FindOthers turns all this into the values to use in place of the
 * present ones.
 */
#include "engine/views/LitValueSetters.h"

#include "engine/commands/history/LitCommand.h"
#include "engine/selection/LitPropertyWatcher.h"
#include "engine/views/LitSamePlace.h"
#include "Fennix/property/LitProperty.h"

#include <algorithm>
#include <ranges>

void LitValueSetters::Note(const CLitModifiable& object, std::int32_t id, const CLitCommand& step) {
    const LitRef<CLitProperty> present = object.GetPropertyById(id);
    const CLitProperty* const former = LitFindFormer(object, id);
    // Pages give a viewport all that they have read of it, with one other value in it.
    if (!present || (former && LitIsSameValue(object, *present, former))) return;
    // The entry is made only now, so that values which haven't really changed leave none.
    Setters& setters = m_objects[&object][id];
    if (step.IsByScript()) {
        setters.m_bByPage = true;
        return;
    }
    setters.m_bLeftOut = false;
    // One entry for each run of the same step: if it sets 1, 2 and then 3, only 3 remains, and a
    // single undo removes it.
    if (!setters.m_ofUser.empty() && setters.m_ofUser.back().first == &step)
        setters.m_ofUser.pop_back();
    setters.m_ofUser.emplace_back(&step, present);
}

void LitValueSetters::Forget(const CLitModifiable& object, std::int32_t id,
                             const CLitCommand& step) {
    const auto values = m_objects.find(&object);
    if (values == m_objects.end() || !values->second.contains(id) || step.IsByScript()) return;
    Setters& setters = values->second.at(id);
    setters.m_bLeftOut = false;
    // Searched from the back, as the latest entry of the step is the one undone.
    const auto last = std::ranges::find(setters.m_ofUser | std::views::reverse, &step,
                                        [](const auto& value) { return value.first; });
    // The base of a reverse iterator is one past its element. With steps a, b, c and b found, it
    // points to c, and std::prev leads back to b.
    if (last != setters.m_ofUser.rend()) setters.m_ofUser.erase(std::prev(last.base()));
}

bool LitValueSetters::HasOfUser(const CLitModifiable& object) const {
    const auto values = m_objects.find(&object);
    return values != m_objects.end() && std::ranges::any_of(values->second, [](const auto& value) {
               return !value.second.m_ofUser.empty();
           });
}

void LitValueSetters::LeaveOut() {
    for (auto& [object, values] : m_objects)
        for (auto& [id, setters] : values)
            setters.m_bLeftOut = true;
}

std::vector<LitValueSetters::Value> LitValueSetters::FindOthers(const CLitModifiable& object,
                                                                bool onlyNews) const {
    std::vector<Value> others;
    const auto values = m_objects.find(&object);
    if (values == m_objects.end()) return others;
    // If only the user has set a value, it isn't listed: the present one stands.
    for (const auto& [id, setters] : values->second)
        if ((onlyNews && setters.m_bLeftOut) || (setters.m_bByPage && setters.m_ofUser.empty()))
            others.emplace_back(id, nullptr);
        else if (setters.m_bByPage)
            others.emplace_back(id, setters.m_ofUser.back().second);
    return others;
}
