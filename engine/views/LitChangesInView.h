#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/scene/group/LitHandleT.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <set>
#include <utility>
#include <vector>

class CLitCommand;
class CLitModifiable;
class CLitProperty;
class CLitPropertySet;
class LitViewObjects;

/// What people and pages have changed in a view since it was shown, by the numbers of their steps
/// (CLitCommand::GetNumber).
class LitChangesInView {
public:
    /// The step has just shown or hidden the object, or given it these values.
    void Note(CLitModifiable& object, const CLitCommand& step, const CLitPropertySet* values);
    /// By the user.
    void Note(CLitModifiable& object, std::uint64_t step);
    /// The step was undone.
    void Forget(const CLitModifiable& object, const CLitCommand& step);
    /// The user doesn't want the view to have what he has changed. What is undone at that time
    /// isn't meant, nor what he has only shown or hidden, unless it is shown otherwise than in the
    /// view.
    void LeaveOut(const LitViewObjects& shownOtherwise);

    bool IsEmpty() const { return m_objects.empty(); }
    /// By the user. `onlyNews` passes over what he has left out.
    bool IsChanged(const CLitModifiable* object, bool onlyNews) const;
    /// A value of the object, by the user
    bool IsSet(const CLitModifiable& object, std::int32_t id) const;
    /// Values that the view is to have in place of the object's present ones: what the user had set
    /// before a page has, or null for what the view has already.
    using Value = std::pair<std::int32_t, LitForwardRef<CLitProperty>>;
    std::vector<Value> FindOthers(const CLitModifiable& object, bool onlyNews) const;
    /// For the view that takes those of the user.
    LitChangesInView GetOfPages() const;

    std::size_t GetMemoryUsage() const;

private:
    struct Setters {
        bool m_bByPage = false;
        /// What the user has set, by step.
        std::vector<std::pair<std::uint64_t, LitForwardRef<CLitProperty>>> m_ofUser;
    };
    struct Object {
        /// Empty once the object is gone: another one may have its address then.
        LitRef<CLitHandle> m_self;
        /// Those of the user.
        std::vector<std::uint64_t> m_steps;
        std::map<std::int32_t, Setters> m_values;
    };
    /// Null for an object that hasn't been noted.
    const Object* Find(const CLitModifiable* object) const;
    Object& Take(CLitModifiable& object);

    std::map<const CLitModifiable*, Object> m_objects;
    // Steps, also those that were undone since: they may be redone.
    std::set<std::uint64_t> m_leftOut;
};
