#include "engine/animation/LitTrack.h"
#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

namespace {

bool IsPropertyChanged(const CLitPropertyMap& changes, QStringView key) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    return std::ranges::any_of(changes.GetObjectSets(), [id](const auto& change) {
        return change.second && change.second->HasProperty(id);
    });
}

bool IsOnBomLine(const CLitKAssyGroup* group) { return !group->GetBomId().isEmpty(); }

bool IsNavigatorTrack(const CLitTrack* track) {
    const CLitIModifier* const modifier = track->GetModifier();
    return modifier && dynamic_cast<CLitNavigator*>(modifier->GetOwner());
}

} // namespace

void CLitKBOMManager::InvalidateLines() {
    InvalidateTable();
    if (!m_Quantities) return;
    m_Quantities.reset();
    // Callouts may show the old quantities.
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return;
    for (CLitActor* const text : scene->GetActors(LitActorCategory::LIT_TEXTS))
        if (text->IsCallout()) scene->MarkForRefresh(text);
}

void CLitKBOMManager::NotifyColumnsAndSort() {
    InvalidateLines();
    // An observer that rebuilds its columns may change the sort order meanwhile.
    const QString key = GetSortPropertyName();
    const bool ascending = IsSortAscending();
    CLitDispatcher<CLitIObsTreePropSet>::Send(&CLitIObsTreePropSet::OnTreeColumnsChanged, this,
                                              this);
    SetSort(key, ascending);
    CLitDispatcher<CLitIObsBOMSort>::Send(&CLitIObsBOMSort::OnBOMSortChanged, this, key, ascending);
}

void CLitKBOMManager::OnPropertiesChanged(CLitObject*, CLitPropertyMap* changes) {
    if (!changes) return;
    if (IsPropertyChanged(*changes, LIT_BOM_ID))
        InvalidateLines();
    else if (changes->FindObjectSet(&GetBOMInfo()) || HasColumnPropertyChanged(*changes))
        InvalidateTable();
}

bool CLitKBOMManager::HasColumnPropertyChanged(const CLitPropertyMap& changes) const {
    const auto isShown = [&changes](const QString& key) {
        // A line without a name of its own is described by its first part's.
        return IsPropertyChanged(changes, key == LIT_BOM_DESCRIPTION ? QStringView(u"Actor.Name")
                                                                     : QStringView(key));
    };
    return isShown(GetSortPropertyName()) ||
           std::ranges::any_of(GetColumns(), isShown, &CLitColumnTreePropSet::GetName);
}

void CLitKBOMManager::OnVisibilityChanged(CLitObject*, const std::vector<CLitActor*>&) {
    if (HasFilterFlag(LIT_BOM_VISIBLE_ONLY)) InvalidateLines();
}

// A view may set any property and any visibility.
void CLitKBOMManager::OnViewApplied(CLitObject*, const CLitView&) { InvalidateLines(); }

void CLitKBOMManager::OnActorsAdded(CLitObject*, const std::vector<CLitActor*>& actors) {
    // The groups that came with the actors count too.
    const auto isCounted = [](CLitActor* actor) {
        for (CLitAssyGroup* node = actor; node; node = node->GetParent())
            if (node->AsKGroup() && IsOnBomLine(node->AsKGroup())) return true;
        return false;
    };
    if (std::ranges::any_of(actors, isCounted)) InvalidateLines();
}

void CLitKBOMManager::OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>& actors,
                                      const std::set<CLitKAssyGroup*>& groups) {
    if (std::ranges::any_of(actors, IsOnBomLine) || std::ranges::any_of(groups, IsOnBomLine))
        InvalidateLines();
}

void CLitKBOMManager::OnTimeChanged(CLitObject*, float) { InvalidateTable(); }

void CLitKBOMManager::OnPlayEnd(CLitObject*, float) { InvalidateTable(); }

void CLitKBOMManager::OnTracksChanged(CLitObject*, const std::vector<CLitTrack*>& tracks) {
    if (!std::ranges::all_of(tracks, IsNavigatorTrack)) InvalidateTable();
}

void CLitKBOMManager::OnUnitChanged(CLitObject*, CLitUnit*) { InvalidateTable(); }
