/*
 * Records for each object which steps of the user and which values set by pages have changed it in
 * a view. Note enters a step, Forget removes it when it is undone, and LeaveOut marks steps that
 * the view isn't to receive; the queries then weigh the user's values against those of pages.
 * Objects are found by address, so a lookup also checks through the handle that the noted object
 * still exists.
 */
#include "engine/views/LitChangesInView.h"

#include "engine/commands/history/LitCommand.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyWatcher.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

/// What a group has of these covers what lies in it.
static bool CoversInside(std::int32_t id) {
    // Looked up by name on the first call and kept from then on.
    static const std::int32_t s_nColor = CLitPropIDServer::Instance().GetID(u"Actor.Color");
    static const std::int32_t s_nAlpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    return id == s_nColor || id == s_nAlpha;
}

const LitChangesInView::Object* LitChangesInView::Find(const CLitModifiable* object) const {
    const auto known = m_objects.find(object);
    return known != m_objects.end() && known->second.m_self->GetTarget() ? &known->second : nullptr;
}

LitChangesInView::Object& LitChangesInView::Take(CLitModifiable& object) {
    Object& noted = m_objects[&object];
    // A new entry has no handle yet, and an old one may belong to an object that is gone. Both
    // start from nothing, so that this object doesn't inherit steps from a former one at its
    // address.
    if (!noted.m_self || !noted.m_self->GetTarget()) {
        noted = {};
        noted.m_self = LitMake<CLitHandle>(&object);
    }
    return noted;
}

void LitChangesInView::Note(CLitModifiable& object, const CLitCommand& step,
                            const CLitPropertySet* values) {
    // A page's step gets no number here; it only leaves a mark on the values that it has altered.
    if (!step.IsByScript()) Note(object, step.GetNumber());
    std::vector<CLitProperty*> list;
    if (values) values->GetProperties(list);
    for (const CLitProperty* const value : list) {
        const std::int32_t id = value->GetNameID();
        // What is kept is read back from the object, so the step must have been carried out before
        // it is noted.
        const LitRef<CLitProperty> present = object.GetPropertyById(id);
        const CLitProperty* const former = LitFindFormer(object, id);
        // Pages give a viewport all that they have read of it, with one other value in it.
        if (!present || (former && LitIsSameValue(object, *present, former))) continue;
        // The user's values are appended, so the last one is his latest, which FindOthers relies
        // on. If steps 5 and 8 set the same value, the list holds 5 and then 8.
        Setters& setters = Take(object).m_values[id];
        if (step.IsByScript())
            setters.m_bByPage = true;
        else
            setters.m_ofUser.emplace_back(step.GetNumber(), present);
    }
}

void LitChangesInView::Note(CLitModifiable& object, std::uint64_t step) {
    Take(object).m_steps.push_back(step);
}

void LitChangesInView::Forget(const CLitModifiable& object, const CLitCommand& step) {
    const auto known = m_objects.find(&object);
    if (known == m_objects.end()) return;
    std::erase(known->second.m_steps, step.GetNumber());
    // Once step 8 is taken out of 5 and 8, the value from step 5 is the latest again. The mark of
    // a page stays.
    for (auto& [id, setters] : known->second.m_values)
        std::erase_if(setters.m_ofUser,
                      [&](const auto& value) { return value.first == step.GetNumber(); });
}

void LitChangesInView::LeaveOut(const LitViewObjects& shownOtherwise) {
    for (const auto& [object, changes] : m_objects) {
        // The cast gives null for a target that is gone as well as for one that isn't an actor.
        // Steps remain news only for an actor without noted values that is shown as in the view.
        const auto* const actor = dynamic_cast<const CLitActor*>(changes.m_self->GetTarget());
        if (!actor || !changes.m_values.empty() || shownOtherwise.Contains(actor))
            m_leftOut.insert(changes.m_steps.begin(), changes.m_steps.end());
    }
}

bool LitChangesInView::IsChanged(const CLitModifiable* object, bool onlyNews) const {
    const Object* const known = Find(object);
    // One step that still counts is enough: with 5 and 8 noted and only 5 left out, the object is
    // changed.
    return known && std::ranges::any_of(known->m_steps, [&](std::uint64_t step) {
               return !onlyNews || !m_leftOut.contains(step);
           });
}

bool LitChangesInView::IsSet(const CLitModifiable& object, std::int32_t id) const {
    if (IsEmpty()) return false;
    if (const Object* const known = Find(&object)) {
        const auto setters = known->m_values.find(id);
        if (setters != known->m_values.end() && !setters->second.m_ofUser.empty()) return true;
    }
    // Otherwise a group's colour would cover what was given in it since.
    const auto* const group =
        CoversInside(id) ? dynamic_cast<const CLitAssyGroup*>(&object) : nullptr;
    if (!group) return false;
    // The search goes down through nested groups and stops at the first hit, so a colour given to
    // a single part makes each group around it count as set.
    for (const CLitAssyNode& child : group->GetChildren())
        if (IsSet(child, id)) return true;
    return false;
}

std::vector<LitChangesInView::Value> LitChangesInView::FindOthers(const CLitModifiable& object,
                                                                  bool onlyNews) const {
    std::vector<Value> others;
    const Object* const known = Find(&object);
    if (!known) return others;
    for (const auto& [id, setters] : known->m_values) {
        const auto& ofUser = setters.m_ofUser;
        // Only his latest step decides: if 5 is left out and 8 isn't, the value from 8 still goes
        // to the view.
        const bool isLeftOut =
            onlyNews && !ofUser.empty() && m_leftOut.contains(ofUser.back().first);
        // A value that only the user has set, and hasn't left out, isn't listed, because the
        // object's present one is already right.
        if (isLeftOut || (setters.m_bByPage && ofUser.empty()))
            others.emplace_back(id, nullptr);
        else if (setters.m_bByPage)
            others.emplace_back(id, ofUser.back().second);
    }
    return others;
}

// Only the marks of pages go over, and only for objects that still exist. The user's steps, his
// values and what he has left out stay behind.
LitChangesInView LitChangesInView::GetOfPages() const {
    LitChangesInView ofPages;
    for (const auto& [object, changes] : m_objects)
        for (const auto& [id, setters] : changes.m_values)
            if (CLitModifiable* const target = changes.m_self->GetTarget();
                target && setters.m_bByPage)
                ofPages.Take(*target).m_values[id].m_bByPage = true;
    return ofPages;
}

std::size_t LitChangesInView::GetMemoryUsage() const {
    // Of the nodes in which maps keep their elements
    constexpr std::size_t NODE = 4 * sizeof(void*);
    // An estimate: with pointers of 8 bytes, a step that was left out counts 32 + 8 = 40 bytes.
    std::size_t size = m_leftOut.size() * (NODE + sizeof(std::uint64_t));
    for (const auto& [object, changes] : m_objects) {
        size += NODE + sizeof(Object) + changes.m_steps.size() * sizeof(std::uint64_t);
        // The operand of sizeof isn't evaluated, so an empty list does no harm here.
        for (const auto& [id, setters] : changes.m_values)
            size += NODE + sizeof(Setters) + setters.m_ofUser.size() * sizeof(setters.m_ofUser[0]);
    }
    return size;
}
