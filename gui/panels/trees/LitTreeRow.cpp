/*
 * Casts the object to a group once, at construction, so that asking a row for its group or actor
 * later costs no further cast.
 */
#include "gui/panels/trees/LitTreeRow.h"

#include "engine/scene/group/LitKAssyGroup.h"

LitTreeRow::LitTreeRow(TreeSection section, CLitObject* object, int tag)
    : m_object(object),
      m_pGroup(dynamic_cast<CLitKAssyGroup*>(object)),
      m_nTag(tag),
      m_eSection(section) {}

LitTreeRow::LitTreeRow(TreeSection section, CLitKAssyGroup* group, int tag)
    : m_object(group), m_pGroup(group), m_nTag(tag), m_eSection(section) {}

CLitActor* LitTreeRow::GetActor() const { return m_pGroup ? m_pGroup->AsActor() : nullptr; }
