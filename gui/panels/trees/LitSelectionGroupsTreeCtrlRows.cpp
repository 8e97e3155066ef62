/*
 * Supplies what the tree shows: which rows there are, their order, keys, texts, icons, check
 * states and parts list cells. A row may stand for a heading, a view, a set of objects or a single
 * object, and the methods find out which by trying one cast after another. The top level comes
 * from the selection manager's groups, and the level below from the members of each group.
 * ListRows and HasRows have to agree on which members count, so both ask IsShownAsMember.
 */
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitIHotSpot.h"
#include "Fennix/property/LitPropIDServer.h"
#include "gui/panels/trees/LitDocumentTreeModel.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"
#include "gui/panels/trees/LitTreeIcons.h"

#include "platform/Texts.h"

#include <algorithm>

// What the rows show.

static bool HoldsAnnotations(const CLitSelection& group) {
    // A family is judged by its kind, so the answer holds even while it is empty. A hot spot never
    // counts, whatever its members are. Any other group counts as soon as one member is a special
    // actor, and an empty one doesn't.
    if (const auto* const family = dynamic_cast<const CLitFamily*>(&group))
        return family->HasKnownKind();
    if (dynamic_cast<const CLitIHotSpot*>(&group)) return false;
    return std::ranges::any_of(group.GetObjects(), [](const LitRef<CLitModifiable>& member) {
        const auto* const node = dynamic_cast<CLitKAssyGroup*>(member.get());
        return node && node->IsSpecialActor();
    });
}

LitTreeRows CLitSelectionGroupsTreeCtrl::ListSelectionGroups(TreeSection section) const {
    LitTreeRows rows;
    const CLitKSelectionManager* const manager = GetSelectionManager();
    if (!manager) return rows;
    const CLitKAssyRoot* const root = m_pVornic->GetSceneManager()->GetAssyRoot();
    // An empty group is kept while the assembly still awaits members of it. Without a root nothing
    // can be awaited, so every empty group is lost.
    const auto isLost = [root](const CLitSelection& group) {
        return group.IsEmpty() && !(root && !ListAwaited(group, *root).empty());
    };
    for (const LitRef<CLitSelection>& group : manager->GetGroups()) {
        const bool isHotSpot = dynamic_cast<CLitIHotSpot*>(group.get());
        // Families stay even when empty. The two comparisons then split the groups: hot spots go
        // to their own section only, and annotation groups only to a tree that lists them.
        if ((group->IsFamily() || !isLost(*group)) &&
            isHotSpot == (section == TreeSection::HOT_SPOTS) &&
            HoldsAnnotations(*group) == ListsAnnotationGroups())
            rows.emplace_back(section, group.get());
    }
    SortTreeRows(rows, [this](const LitTreeRow& row) { return GetItemText(row); });
    return rows;
}

LitTreeRows CLitSelectionGroupsTreeCtrl::ListRows(const LitTreeRow* parent) const {
    if (!parent) return ListSelectionGroups(TreeSection::SETS);
    LitTreeRows rows;
    // For a row that isn't a set the cast gives null, and the list stays empty.
    if (const auto* const group = parent->As<CLitSelection>())
        for (CLitModifiable* const member : group->GetList())
            if (IsShownAsMember(*member)) rows.emplace_back(parent->GetSection(), member);
    SortTreeRows(rows, [this](const LitTreeRow& row) { return GetItemText(row); });
    return rows;
}

bool CLitSelectionGroupsTreeCtrl::HasRows(const LitTreeRow& parent) const {
    // Stops at the first member that would be shown, without building and sorting the rows as
    // ListRows does.
    const auto* const group = parent.GetGroup() ? nullptr : parent.As<CLitSelection>();
    return group && std::ranges::any_of(group->GetObjects(), [](const auto& member) {
               return IsShownAsMember(*member);
           });
}

QString CLitSelectionGroupsTreeCtrl::GetRowKey(const LitTreeRow& row) const {
    // The tag rather than its text, so the key doesn't depend on the wording.
    if (row.IsHeading()) return QString::number(row.GetTag());
    // An object's name identifies it among its siblings.
    const QString name = row.GetObject()->GetName();
    return name.isEmpty() ? GetItemText(row) : name;
}

QModelIndex CLitSelectionGroupsTreeCtrl::FindFirstItem(CLitModifiable* object) const {
    for (int place = 0; place < m_pModel->rowCount(); ++place) {
        const QModelIndex item = m_pModel->index(place, 0);
        if (GetRow(item)->GetObject() == object) return item;
        const auto* const group = GetRow(item)->As<CLitSelection>();
        // The first set that contains the object ends the search, even if later sets contain it
        // too. A row for the object itself is tested before the members of that row.
        if (group && group->Contains(object)) return m_pModel->FindChild(item, object);
    }
    return {};
}

QString CLitSelectionGroupsTreeCtrl::GetItemText(const LitTreeRow& row) const {
    if (row.IsHeading()) return platform::text(row.GetTag());
    // The general cast to CLitModifiable comes last, so that views and sets get the text meant for
    // them.
    if (const auto* const view = row.As<CLitView>()) return view->GetDisplayName();
    if (const auto* const group = row.As<CLitSelection>()) return group->GetName();
    const auto* const object = row.As<CLitModifiable>();
    return object ? object->GetDisplayName() : QString();
}

QIcon CLitSelectionGroupsTreeCtrl::GetItemIcon(const LitTreeRow& row) const {
    if (row.GetGroup()) return GetObjectIcon(*row.GetGroup());
    const auto* const group = row.As<CLitSelection>();
    return group ? GetSelectionGroupIcon(*group) : GetTreeIcon("part");
}

bool CLitSelectionGroupsTreeCtrl::IsItemBold(const LitTreeRow& row) const {
    return row.As<CLitFamily>();
}

std::optional<Qt::CheckState>
CLitSelectionGroupsTreeCtrl::GetCheckState(const LitTreeRow& row) const {
    // An empty result means that the row has no check state at all, which differs from Unchecked.
    if (row.GetSection() == TreeSection::HOT_SPOTS || row.GetSection() == TreeSection::VIEWS)
        return {};
    // Outside the assembly an actor stands for itself, without what lies below it.
    if (const CLitActor* const actor = row.GetActor();
        actor && row.GetSection() != TreeSection::ASSEMBLY)
        return actor->IsVisible() ? Qt::Checked : Qt::Unchecked;
    // Actors of the ASSEMBLY section get here too, and are judged like the assemblies around them.
    if (row.GetGroup()) return GetStates().GetVisibility(*row.GetGroup());
    if (const auto* const group = row.As<CLitSelection>())
        return GetStates().GetVisibility(*group, *m_pVornic->GetSceneManager()->GetAssyRoot());
    return {};
}

QString CLitSelectionGroupsTreeCtrl::GetColumnCaption(const QString& key) const {
    const CLitKBOMManager* const bom = m_pVornic ? m_pVornic->GetBOMManager() : nullptr;
    return bom && !key.isEmpty() ? bom->GetKeyLabel(key) : QString();
}

CLitBOMCell CLitSelectionGroupsTreeCtrl::GetCell(const LitTreeRow& row, const QString& key) const {
    CLitKAssyGroup* const group = row.GetGroup();
    // The root and rows without a group get a cell that knows its key but has no value.
    if (!group || group->AsRoot()) return {{}, {}, key};
    // The number in the parts list may belong to another node than the row's own, so it is read
    // from the owner that FindOwner gives. Other keys are read from the group itself.
    const CLitKAssyGroup& owner = key == LIT_BOM_ID ? LitNumberedParts::FindOwner(*group) : *group;
    const LitRef<CLitProperty> property =
        FindShownProperty(owner, CLitPropIDServer::Instance().GetID(key));
    return LitMakeBOMCell(property.get(), key, m_pVornic->GetUnitManager());
}
