#include "engine/commands/views/LitCmdChangeActorView.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"

CLitCmdChangeActorView::CLitCmdChangeActorView(CLitViewportManager* manager)
    : m_pManager(manager) {}

CLitCmdChangeActorView::~CLitCmdChangeActorView() = default;

void CLitCmdChangeActorView::RemoveObjectFromView(CLitKAssyGroup* object, CLitView* view) {
    if (!object || !view) return;
    std::int32_t state = CLitView::STATE_COUNT - 1;
    while (state >= 0 && !view->GetActorState(state).m_objects.Contains(object))
        --state;
    CLitPropertySet* const values = view->GetPropertyMap().FindObjectSet(object);
    if (state >= 0 || values) m_entries.push_back({view, object, state, values});
}

void CLitCmdChangeActorView::RemoveObjectsFromViews(const std::set<CLitKAssyGroup*>& objects) {
    if (!m_pManager) return;
    for (std::int32_t type = CLitView::LIT_VIEW; type <= CLitView::LIT_CAD_PMI_VIEW; ++type)
        for (const LitRef<CLitView>& view : m_pManager->GetViews(type))
            for (CLitKAssyGroup* const object : objects)
                RemoveObjectFromView(object, view.get());
    if (const CLitVornic* const core = m_pManager->GetVornic())
        for (CLitKAssyGroup* const object : objects)
            RemoveObjectFromView(object, core->GetViewOfAnimation());
}

void CLitCmdChangeActorView::AddActorToView(CLitActor& actor, CLitView& view) {
    m_entries.push_back({&view, &actor, actor.GetVisibilityMode(), nullptr});
    m_bAdds = true;
}

bool CLitCmdChangeActorView::Apply() {
    if (!m_pManager || m_entries.empty()) return false;
    bool configurations = false;
    std::vector<CLitKAssyGroup*> gone;
    for (std::size_t i = 0; i < m_entries.size(); ++i) {
        Entry& entry = m_entries[i];
        CLitView& view = *entry.m_view;
        if (i == 0 || m_entries[i - 1].m_view != entry.m_view)
            LitNoteEdited(m_pManager->GetVornic(), view.GetName());
        configurations = configurations || view.GetType() == CLitView::LIT_LAYER;
        if (m_bAdds) {
            if (entry.m_nState >= 0) view.AddToState(entry.m_nState, entry.m_object.get());
            if (entry.m_values)
                view.GetPropertyMap().SetObjectSet(entry.m_object.get(), entry.m_values);
            continue;
        }
        // Steps before this one, done again, have made the record anew.
        entry.m_values = view.GetPropertyMap().FindObjectSet(entry.m_object.get());
        gone.push_back(entry.m_object.get());
        if (i + 1 < m_entries.size() && m_entries[i + 1].m_view == entry.m_view) continue;
        view.RemoveObjects(gone);
        gone.clear();
    }
    if (!m_bAdds) RemoveEmptyConfigurations();
    if (!IsNotifying()) return true;
    m_pManager->Send(&CLitIObsViewportManager::OnViewsChanged, m_pManager, m_pManager->GetViews(),
                     false);
    if (configurations)
        m_pManager->Send(&CLitIObsViewportManager::OnConfigurationsChanged, m_pManager,
                         m_pManager->GetViews(CLitView::LIT_LAYER));
    return true;
}

// One that shows nothing any more is of no use.
void CLitCmdChangeActorView::RemoveEmptyConfigurations() {
    const auto command = LitMake<CLitCmdChangeListViews>(m_pManager);
    bool found = false;
    for (const LitRef<CLitView>& view : m_pManager->GetViews(CLitView::LIT_LAYER)) {
        if (view->m_bBuiltIn || !view->GetActorState(LIT_MODE_SHOWN).m_objects.IsEmpty() ||
            !view->GetActorState(LIT_MODE_GHOSTED).m_objects.IsEmpty())
            continue;
        command->RemoveView(view.get());
        found = true;
    }
    CLitVornic* const core = m_pManager->GetVornic();
    if (found && core && core->GetCommandManager()) core->GetCommandManager()->PushCommand(command);
}

bool CLitCmdChangeActorView::Swap() {
    m_bAdds = !m_bAdds;
    return true;
}
