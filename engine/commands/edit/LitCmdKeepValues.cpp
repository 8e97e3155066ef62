/*
 * Writes values into the neutral set of objects or into the records of views, and puts back what
 * was there. SetAtRest and SetInView queue entries, Capture reads the former value of each, and
 * Apply goes through the queue. Swap moves no values: it turns a flag by which Apply picks the new
 * or the former one.
 */
#include "engine/commands/edit/LitCmdKeepValues.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewPicture.h"
#include "Fennix/property/LitPropertySet.h"

#include <set>

struct CLitCmdKeepValues::Entry {
    // Null takes the value away again. The look is updated only for a value at rest, as the branch
    // for a view returns before that.
    void Set(const LitRef<CLitProperty>& value) const {
        if (m_view) return m_view->SetRecord(*m_object, m_nId, value);
        if (value)
            m_object->PutNeutralProperty(value);
        else if (m_object->GetNeutralSet())
            m_object->GetNeutralSet()->RemoveProperty(m_nId);
        LitUpdateLookFromRest(*m_object, m_nId);
    }

    LitRef<CLitModifiable> m_object;
    /// Null for the value at rest.
    LitRef<CLitView> m_view;
    // Kept apart from the values, because the former one may be null and its removal still needs
    // the id.
    std::int32_t m_nId;
    LitRef<CLitProperty> m_value;
    LitRef<CLitProperty> m_before;
};

CLitCmdKeepValues::CLitCmdKeepValues(const CLitPropertyManager* manager) : m_manager(manager) {}

CLitCmdKeepValues::~CLitCmdKeepValues() = default;

std::size_t CLitCmdKeepValues::GetMemoryUsage() const {
    return m_entries.capacity() * sizeof(Entry);
}

void CLitCmdKeepValues::SetAtRest(CLitModifiable& object, const LitRef<CLitProperty>& value) {
    m_entries.push_back({&object, nullptr, value->GetNameID(), LitClone(*value), nullptr});
}

void CLitCmdKeepValues::SetInView(CLitView& view, CLitModifiable& object,
                                  const LitRef<CLitProperty>& value) {
    // Unlike in SetAtRest the value isn't cloned, so the entry refers to the caller's own
    // property.
    m_entries.push_back({&object, &view, value->GetNameID(), value, nullptr});
}

bool CLitCmdKeepValues::Apply() {
    std::set<CLitView*> views;
    for (const Entry& entry : m_entries) {
        if (entry.m_view)
            LitNoteEdited(entry.m_view->GetVornic(), entry.m_view->GetName());
        else
            LitNoteEdited(*entry.m_object);
        entry.Set(m_bSwapped ? entry.m_before : entry.m_value);
        // Looks at the new value even in an undo, since the former may be null. The set makes sure
        // that a view with many entries drops its picture once, after all values are in.
        if (entry.m_view && !entry.m_view->m_bBuiltIn &&
            LitShowsInPicture(*entry.m_object, *entry.m_value))
            views.insert(entry.m_view.get());
        // Compared in between, only the first of many objects are looked at closely.
        if (CLitModifiable::Watcher* const watcher = CLitModifiable::GetWatcher();
            watcher && m_manager && !m_manager->IsApplying())
            watcher->OnChanged();
    }
    for (CLitView* const view : views)
        LitDropViewPicture(*view);
    return true;
}

bool CLitCmdKeepValues::Swap() {
    m_bSwapped = !m_bSwapped;
    return true;
}

void CLitCmdKeepValues::Capture() {
    // All are read before any is written, so two entries for the same value note the same former
    // one, and undoing them in queue order still ends with it.
    for (Entry& entry : m_entries)
        entry.m_before = entry.m_view ? entry.m_view->GetRecord(*entry.m_object, entry.m_nId)
                                      : entry.m_object->GetNeutralProperty(entry.m_nId);
}
