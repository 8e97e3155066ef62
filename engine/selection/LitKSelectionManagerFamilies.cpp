/*
 * Keeps families, pulsing, selection groups and the selection in step with the actors of the
 * document. Added actors are matched against a table of kinds and put straight into their family,
 * with one notification for the batch. Removed actors and groups first leave the interaction, the
 * pulsing and the groups, the last through a command. Only then is a reduced selection set, and
 * only if something selected was among them.
 */
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangeSelectionGroups.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitFamily.h"
#include "engine/selection/LitIsPulsing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"

// Actors that come into the document and leave it.

std::optional<LitFamilyKind> GetFamilyKind(const CLitActor& actor) {
    // A rule applies when the actor has at least one of m_nKinds and none of m_nExceptKinds. An
    // actor that is both annotation and measurement fails the annotation rule through its
    // exception and goes on to LIT_FAMILY_MEASUREMENTS, unless a rule in between, such as that for
    // panels, takes it first.
    struct Rule {
        std::uint32_t m_nKinds;
        LitFamilyKind m_family;
        std::uint32_t m_nExceptKinds = 0;
    };
    // The first that applies decides.
    static constexpr Rule RULES[] = {
        {LIT_KIND_POLYLINE, LIT_FAMILY_MARKUPS},
        {LIT_KIND_CUTTING_PLANE | LIT_KIND_CUTTING_LINE, LIT_FAMILY_CUTTING_PLANES},
        {LIT_KIND_COORDINATE_SYSTEM, LIT_FAMILY_COORDINATE_SYSTEMS},
        {LIT_KIND_LIGHT, LIT_FAMILY_LIGHTS},
        {LIT_KIND_CAMERA, LIT_FAMILY_CAMERAS},
        {LIT_KIND_MAGNET_LINE, LIT_FAMILY_MAGNETIC_LINES},
        {LIT_KIND_GROUND | LIT_KIND_COMPASS, LIT_FAMILY_ENVIRONMENT},
        {LIT_KIND_ANNOTATION, LIT_FAMILY_ANNOTATIONS, LIT_KIND_MEASUREMENT},
        {LIT_KIND_PANEL | LIT_KIND_2D_OVERLAY, LIT_FAMILY_PANELS},
        {LIT_KIND_MEASUREMENT, LIT_FAMILY_MEASUREMENTS},
        {LIT_KIND_PATH, LIT_FAMILY_PATHS},
        {LIT_KIND_COMPOSITE_INTERSECT, LIT_FAMILY_INTERSECTION_LINES},
        {LIT_KIND_CALLOUT, LIT_FAMILY_CALLOUTS},
        {LIT_KIND_PMI, LIT_FAMILY_PMI}};
    const std::uint32_t kinds = actor.GetKinds();
    for (const Rule& rule : RULES)
        if ((kinds & rule.m_nKinds) && !(kinds & rule.m_nExceptKinds)) return rule.m_family;
    // An actor of no listed kind has no family, and OnActorsAdded passes over it.
    return {};
}

// Without a command: undoing the addition removes the actors, and with that their membership.
void CLitKSelectionManager::OnActorsAdded(CLitObject*, const Actors& actors) {
    bool changed = false;
    for (CLitActor* const actor : actors) {
        // One that comes back or is a copy has its pulse already.
        if (actor && LitIsToPulse(*actor)) m_pulsingActors.Add(actor, actor->GetPulsePeriod());
        // The list may hold null, so the actor is tested before each use; a null actor ends up
        // without a family and is skipped below.
        const std::optional<LitFamilyKind> kind = actor ? GetFamilyKind(*actor) : std::nullopt;
        CLitFamily* const family = kind ? FindFamily(*kind) : nullptr;
        if (!family) continue;
        family->Add(actor);
        changed = true;
    }
    if (changed) Send(&CLitIObsSelection::OnFamiliesChanged, this, &GetGroups());
}

void CLitKSelectionManager::OnActorsRemoved(CLitObject*, const Actors& actors,
                                            const std::set<CLitKAssyGroup*>& groups) {
    std::set<CLitKAssyGroup*> removed = groups;
    removed.insert(actors.begin(), actors.end());
    // Null must not stay in the set: LeaveGroups looks up the result of a dynamic_cast, which is
    // null for members of other classes, and would take those out of their groups as well.
    removed.erase(nullptr);

    ForgetInInteraction(removed);
    if (removed.contains(m_lastSelectedActor.get())) m_lastSelectedActor = nullptr;
    // The loop walks a list of its own, because Remove changes the pulsing actors meanwhile.
    for (const auto& actor : LitPulsingActors::List(m_pulsingActors.GetActors()))
        if (removed.contains(actor.get())) m_pulsingActors.Remove(actor.get());
    LeaveGroups(removed);

    LitValue<CLitSelection> deselected;
    for (CLitKAssyGroup* const group : removed) {
        if (GetSelection()->Contains(group)) deselected->Add(group);
        if (GetSelection()->GetMissing().contains(LitRef<CLitModifiable>(group)))
            deselected->AddMissing(*group);
    }
    // When nothing removed was selected or missing from the selection, the selection stays as it
    // is and SetSelection isn't called.
    if (deselected->IsEmpty() && deselected->GetMissing().empty()) return;
    LitValue<CLitSelection> rest(*GetSelection());
    *rest -= *deselected;
    // As after a click beside the model: people see the properties of the view again.
    if (m_pVornic && rest->IsEmpty()) rest->Add(m_pVornic->GetMainViewport());
    SetSelection(*rest);
}

void CLitKSelectionManager::LeaveGroups(const std::set<CLitKAssyGroup*>& removed) {
    if (!m_pVornic) return;
    // Selection sets keep parts that are merely unloaded.
    const bool familiesOnly = LitIsLoadingOnDemand(*m_pVornic) &&
                              !m_pVornic->GetLoadOnDemandManager()->IsExplicitRequest();
    // One command gathers the removals from all groups, so they are applied together, and an empty
    // one is dropped.
    const auto command = LitMake<CLitKCmdChangeModifiableSelection>(m_pVornic);
    for (const LitRef<CLitSelection>& group : GetGroups()) {
        if (familiesOnly && !group->IsFamily()) continue;
        for (const LitRef<CLitModifiable>& member : group->GetObjects())
            if (removed.contains(dynamic_cast<CLitKAssyGroup*>(member.get())))
                command->RemoveMember(member.get(), group.get());
    }
    if (!command->IsEmpty()) LitChainOrApply(*m_pVornic, command);
}
