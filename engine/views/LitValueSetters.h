#pragma once

#include "engine/document/core/LitForwardRef.h"

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

class CLitCommand;
class CLitModifiable;
class CLitProperty;

/// Who has given objects the values that they have got since a view was shown.
class LitValueSetters {
public:
    /// The step has just given the object the value that it has now.
    void Note(const CLitModifiable& object, std::int32_t id, const CLitCommand& step);
    /// The step was just undone.
    void Forget(const CLitModifiable& object, std::int32_t id, const CLitCommand& step);
    /// The object has got a value from the user, and he hasn't undone that.
    bool HasOfUser(const CLitModifiable& object) const;
    /// The user doesn't want the view to have his present values.
    void LeaveOut();

    /// Values that the view is to have in place of the object's present ones, as pages have set
    /// those: what the user had set, or null for what the view has already. `onlyNews` adds what he
    /// has left out.
    using Value = std::pair<std::int32_t, LitForwardRef<CLitProperty>>;
    std::vector<Value> FindOthers(const CLitModifiable& object, bool onlyNews) const;

private:
    struct Setters {
        bool m_bByPage = false;
        bool m_bLeftOut = false;
        /// The values that the user has set, by step.
        std::vector<std::pair<const CLitCommand*, LitForwardRef<CLitProperty>>> m_ofUser;
    };
    // Objects and steps are only to be compared with: some may be gone.
    std::map<const CLitModifiable*, std::map<std::int32_t, Setters>> m_objects;
};
