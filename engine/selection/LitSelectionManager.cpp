/*
 * Holds a document's current selection and its groups, and tells observers when the selection
 * changes. The constructor puts one family for each kind in its table into the group list, and the
 * two finders walk that same list from the front. SetSelection compares first, then copies the old
 * members, overwrites the selection in place and sends up to three notices: the general one, what
 * left, what entered.
 */
#include "engine/selection/LitSelectionManager.h"

#include "engine/geometry/LitNewId.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/selection/LitFamily.h"

#include <algorithm>

CLitSelectionManager::CLitSelectionManager() {
    constexpr LitFamilyKind kinds[] = {LIT_FAMILY_ANNOTATIONS,
                                       LIT_FAMILY_CUTTING_PLANES,
                                       LIT_FAMILY_MARKUPS,
                                       LIT_FAMILY_PANELS,
                                       LIT_FAMILY_MEASUREMENTS,
                                       LIT_FAMILY_PATHS,
                                       LIT_FAMILY_INTERSECTION_LINES,
                                       LIT_FAMILY_COORDINATE_SYSTEMS,
                                       LIT_FAMILY_CALLOUTS,
                                       LIT_FAMILY_PMI,
                                       LIT_FAMILY_LIGHTS,
                                       LIT_FAMILY_CAMERAS,
                                       LIT_FAMILY_ENVIRONMENT,
                                       LIT_FAMILY_MAGNETIC_LINES};
    // Each family gets an ident of its own here, but no name, so FindFamily looks for the kind
    // instead.
    for (const LitFamilyKind kind : kinds) {
        const auto family = LitMake<CLitFamily>();
        family->SetKind(kind);
        family->SetIdent(NewIdString());
        m_groups->AddUnique(family);
    }
}

CLitSelectionManager::~CLitSelectionManager() = default;

bool CLitSelectionManager::SetSelection(const CLitSelection& selection) {
    if (m_selection->IsEqual(selection)) return false;
    // This must be a copy made before Assign, which overwrites the set in place; both differences
    // below are taken against it.
    const CLitSelection::ObjectSet former = m_selection->GetObjects();
    m_selection->Assign(selection);
    Send(&CLitIObsSelection::OnSelectionChanged, this, &*m_selection);

    // Against the members of that moment: an observer may have selected something else.
    const CLitSelection::ObjectSet& members = m_selection->GetObjects();
    // Going from {A, B} to {B, C}, the first call sends {A} as deselected and the second {C} as
    // selected; B is in neither. std::set_difference needs both sets sorted in the same order. An
    // empty difference sends nothing.
    const auto tell = [this](const auto& from, const auto& without, auto handler) {
        CLitSelection::ObjectSet objects;
        std::set_difference(from.begin(), from.end(), without.begin(), without.end(),
                            std::inserter(objects, objects.end()));
        if (objects.empty()) return;
        LitValue<CLitSelection> difference;
        *difference += objects;
        Send(handler, this, &*difference);
    };
    tell(former, members, &CLitIObsSelection::OnObjectsDeselected);
    tell(members, former, &CLitIObsSelection::OnObjectsSelected);
    return true;
}

CLitFamily* CLitSelectionManager::FindFamily(std::int32_t kind) const {
    // IsFamily has to come before the static_cast, which checks nothing at run time. The first
    // family of the kind wins.
    for (const LitRef<CLitSelection>& group : *m_groups)
        if (group->IsFamily())
            if (auto* family = static_cast<CLitFamily*>(group.get()); family->GetKind() == kind)
                return family;
    return nullptr;
}

CLitSelection* CLitSelectionManager::FindGroupByName(const QString& name) const {
    for (const LitRef<CLitSelection>& group : *m_groups)
        if (group->GetName() == name) return group.get();
    return nullptr;
}

void CLitSelectionManager::NotifyDisplayChanged() {
    Send(&CLitIObsSelection::OnSelectionDisplayChanged, static_cast<CLitObject*>(nullptr),
         static_cast<CLitModifiable*>(nullptr));
}
