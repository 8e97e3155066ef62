#include "engine/views/LitValueSetters.h"

#include "engine/selection/LitPropertyWatcher.h"
#include "engine/views/LitSamePlace.h"
#include "Fennix/property/LitProperty.h"

void LitValueSetters::Note(const CLitModifiable& object, std::int32_t id, bool isByPage) {
    const LitRef<CLitProperty> present = object.GetPropertyById(id);
    const CLitProperty* const former = LitFindFormer(object, id);
    // Pages give a viewport all that they have read of it, with one other value in it.
    if (!present || (former && LitIsSameValue(object, *present, former))) return;
    Values& values = m_values[{&object, id}];
    if (!isByPage)
        values.m_others.push_back(present);
    else if (!std::exchange(values.m_bByPage, true) && former)
        values.m_others.push_back(LitClone(*former));
}

LitSetter LitValueSetters::Find(const CLitModifiable& object, std::int32_t id) const {
    const auto values = m_values.find({&object, id});
    const LitRef<CLitProperty> present =
        values != m_values.end() ? object.GetPropertyById(id) : nullptr;
    if (!present) return LitSetter::UNKNOWN;
    for (const LitForwardRef<CLitProperty>& other : values->second.m_others)
        if (LitIsSameValue(object, *present, other.get())) return LitSetter::USER;
    return values->second.m_bByPage ? LitSetter::PAGE : LitSetter::UNKNOWN;
}
