/*
 * Lists the document's assembly, scenarios, views, selection sets and hot spots as one tree, and
 * keeps it in step with the document. Rows are made on demand: ListRows looks at the parent's
 * section and hands over to the function for that section, while HasRows answers whether there
 * would be any. Changes reported by the observed managers ask for a new listing or a repaint.
 * After a listing OnRowsListed loads the columns and opens the items that are waiting for it. Sort
 * flags and column widths are kept in the document's display data, not in the tree.
 */
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"

#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/bom/LitKDisplayDataManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "Fennix/object/LitObserve.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/controls/lists/LitColumnTreeWnd.h"
#include "gui/panels/trees/LitDocumentTreeModel.h"
#include "gui/panels/trees/LitTreeIcons.h"
#include "platform/Texts.h"

#include <algorithm>
#include <utility>

namespace {

// These numbers are also the tags of the heading rows, by which ListViews and IsItemBold recognise
// a heading.
enum AssemblyTreeText {
    TEXT_ASSEMBLY_COLUMN = 13738,
    TEXT_SCENARIOS = 14080,
    TEXT_SCENARIOS_TO_RELOAD = 14081,
    TEXT_ALL_VIEWS = 13501,
    TEXT_SELECTION_SETS = 14075,
    TEXT_HOT_SPOTS = 13613,
};

constexpr int ASSEMBLY_TREE_MENU = 13030;

/// The headings below "Views".
constexpr struct ViewHeading {
    // Also the tag of the heading's row, from which ListViews finds the type again.
    int m_nTextId;
    CLitView::Type m_eType;
} VIEW_HEADINGS[] = {{14077, CLitView::LIT_VIEW},
                     {14078, CLitView::LIT_LAYER},
                     {14079, CLitView::LIT_CAD_VIEW},
                     {13583, CLitView::LIT_CAD_PMI_VIEW}};

CLitKAssyRoot* GetRootOf(const CLitVornic* core) {
    const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    return scene ? scene->GetAssyRoot() : nullptr;
}

/// Null for a node without a row in the assembly.
CLitKAssyGroup* AsListedGroup(CLitAssyNode& node) {
    CLitKAssyGroup* const group = node.AsKGroup();
    // A group with children is kept even if it isn't shown itself, since its children could not be
    // reached otherwise.
    return group && (group->HasChildren() || IsShownInBranch(*group)) ? group : nullptr;
}

/// The part or product that a view from CAD data belongs to, else the top of its tree. Null for
/// other views, and for one that stands in no tree.
CLitKAssyGroup* GetViewOwner(CLitView& view) {
    const auto* const node = dynamic_cast<CLitKAssyGroup*>(&view);
    CLitKAssyGroup* owner = nullptr;
    // The walk starts above the view, so a view is never its own owner. The owner is replaced at
    // each step; without a part or product on the way, the last step leaves the top of the tree.
    for (CLitAssyGroup* above = node ? node->GetParent() : nullptr; above;
         above = above->GetParent()) {
        owner = above->AsKGroup();
        if (owner && IsCADPartOrProduct(*owner)) break;
    }
    return owner;
}

} // namespace

CLitAssemblyTreeCtrl::CLitAssemblyTreeCtrl(QWidget* parent) : CLitSelectionGroupsTreeCtrl(parent) {
    SetContextMenu(ASSEMBLY_TREE_MENU);
}

void CLitAssemblyTreeCtrl::SetVornic(CLitVornic* core) {
    // Groups that wait to be opened belong to the document that is being left, and the new root
    // has yet to open.
    m_groupsToExpand.clear();
    m_bRootOpened = false;
    // The base class has not been given the new document yet, so this asks whether there was one
    // before. Column -1 means that no column sorts the rows.
    if (m_pVornic && GetColumnTreeWnd()) GetColumnTreeWnd()->SetSort(-1, true);
    CLitSelectionGroupsTreeCtrl::SetVornic(core);
}

void CLitAssemblyTreeCtrl::Observe(CLitVornic& core, bool on) {
    // Registering and leaving go through the same list, so a source that is added here is also
    // given up when the document changes.
    CLitSelectionGroupsTreeCtrl::Observe(core, on);
    LitObserve<CLitIObsAssy>(GetRootOf(&core), this, on);
    LitObserve<CLitIObsScenario>(core.GetScenarioManager(), this, on);
    LitObserve<CLitIObsTreePropSet>(core.GetDisplayDataManager(), this, on);
    LitObserve<CLitIObsKinematicManager>(core.GetKinematicManager(), this, on);
}

CLitKDisplayDataManager* CLitAssemblyTreeCtrl::GetDisplayData() const {
    return m_pVornic ? m_pVornic->GetDisplayDataManager() : nullptr;
}

// Rows

LitTreeRows CLitAssemblyTreeCtrl::ListRows(const LitTreeRow* parent) const {
    // The functions below rely on this check: past it there are a document, a scene and an
    // assembly root.
    if (!GetRootOf(m_pVornic)) return {};
    if (!parent) return ListSections();
    switch (const TreeSection section = parent->GetSection()) {
    case TreeSection::ASSEMBLY:
        return ListAssembly(*parent->GetGroup());
    case TreeSection::SCENARIOS:
        return ListScenarios(*parent);
    case TreeSection::VIEWS:
        return ListViews(*parent);
    case TreeSection::SETS:
    case TreeSection::HOT_SPOTS:
        // The heading lists the groups of its section; what stands inside a group is left to the
        // base class.
        return parent->IsHeading() ? ListSelectionGroups(section)
                                   : CLitSelectionGroupsTreeCtrl::ListRows(parent);
    default:
        return {};
    }
}

bool CLitAssemblyTreeCtrl::HasRows(const LitTreeRow& parent) const {
    // Stops at the first child that has a row, without building and sorting the list. It must use
    // the same conditions as ListAssembly, or an item could offer to open and then be empty.
    if (parent.GetSection() == TreeSection::ASSEMBLY) {
        for (CLitAssyNode& child : parent.GetGroup()->GetChildren())
            if (AsListedGroup(child)) return true;
        LitTreeRows scenarios;
        AppendScenariosOf(*parent.GetGroup(), scenarios);
        return !scenarios.empty();
    }
    // Here the listing itself gives the answer, so the two can't disagree.
    if (parent.IsHeading() || parent.GetSection() == TreeSection::SCENARIOS ||
        parent.GetSection() == TreeSection::VIEWS)
        return !ListRows(&parent).empty();
    return CLitSelectionGroupsTreeCtrl::HasRows(parent);
}

LitTreeRows CLitAssemblyTreeCtrl::ListSections() const {
    CLitKAssyGroup* const root = GetRootOf(m_pVornic);
    return {{TreeSection::ASSEMBLY, root},
            LitTreeRow::Heading(TreeSection::SCENARIOS, TEXT_SCENARIOS),
            LitTreeRow::Heading(TreeSection::VIEWS, TEXT_ALL_VIEWS),
            LitTreeRow::Heading(TreeSection::SETS, TEXT_SELECTION_SETS),
            LitTreeRow::Heading(TreeSection::HOT_SPOTS, TEXT_HOT_SPOTS)};
}

LitTreeRows CLitAssemblyTreeCtrl::ListAssembly(const CLitKAssyGroup& group) const {
    LitTreeRows rows;
    rows.reserve(std::size_t(group.GetChildCount()));
    for (CLitAssyNode& node : group.GetChildren())
        if (CLitKAssyGroup* const child = AsListedGroup(node))
            rows.emplace_back(TreeSection::ASSEMBLY, child);

    const auto getOrder = [](const LitTreeRow& row) { return row.GetGroup()->GetTreeOrder(); };
    // The sort by name replaces the document's order. Without it the rows are sorted by tree order
    // only if they aren't already, and stably: with the orders 2, 1, 1 the two ones come first and
    // keep their places relative to each other.
    if (GetDisplayData() && GetDisplayData()->GetAlphabeticSort())
        SortTreeRows(rows, [](const LitTreeRow& row) { return row.GetGroup()->GetDisplayName(); });
    else if (!std::ranges::is_sorted(rows, {}, getOrder))
        std::ranges::stable_sort(rows, {}, getOrder);
    // Added after sorting, because both sorts read the group of each row and these rows stand for
    // scenarios. They follow the child groups.
    AppendScenariosOf(group, rows);
    return rows;
}

LitTreeRows CLitAssemblyTreeCtrl::ListScenarios(const LitTreeRow& parent) const {
    const CLitScenarioManager* const manager = m_pVornic->GetScenarioManager();
    LitTreeRows rows;
    // Below a scenario stand its children. The heading has no scenario of its own, so it gets the
    // root scenario, provided that one has a file name.
    if (const auto* const scenario = parent.As<CLitScenario>())
        for (const LitRef<CLitScenario>& child : scenario->GetChildren())
            rows.emplace_back(TreeSection::SCENARIOS, child.get());
    else if (manager && !manager->GetRootScenario().m_strAbsoluteFilename.isEmpty())
        rows.emplace_back(TreeSection::SCENARIOS, &manager->GetRootScenario());
    return rows;
}

void CLitAssemblyTreeCtrl::AppendScenariosOf(const CLitKAssyGroup& group, LitTreeRows& rows) const {
    const CLitScenarioManager* const manager = m_pVornic->GetScenarioManager();
    if (!manager || manager->GetRootScenario().GetChildren().empty()) return;
    const QString identifier = group.GetIdent();
    // Without the check for an empty identifier, a scenario that names no target would appear
    // below each group that has no identifier.
    for (const LitRef<CLitScenario>& scenario : manager->GetRootScenario().GetChildren())
        if (!identifier.isEmpty() && scenario->m_strNetGuid == identifier)
            rows.emplace_back(TreeSection::SCENARIOS, scenario.get());
}

// Below a heading stand its views and their owners. An owner's tag is the type of its views.
LitTreeRows CLitAssemblyTreeCtrl::ListViews(const LitTreeRow& parent) const {
    LitTreeRows rows;
    if (parent.IsHeading() && parent.GetTag() == TEXT_ALL_VIEWS) {
        for (const ViewHeading& heading : VIEW_HEADINGS)
            rows.push_back(LitTreeRow::Heading(TreeSection::VIEWS, heading.m_nTextId));
        return rows;
    }
    // A heading is translated through the table. The search finds an entry, since the headings of
    // this section other than "Views" are made from that table. An owner's row carries the type
    // itself.
    const int type =
        parent.IsHeading()
            ? std::ranges::find(VIEW_HEADINGS, parent.GetTag(), &ViewHeading::m_nTextId)->m_eType
            : parent.GetTag();
    // The row of a view is made without a type, and nothing stands below it.
    if (type == 0) return rows;

    // Owners that have a row already, so that several views of one part add it once.
    std::set<const CLitKAssyGroup*> owners;
    const CLitViewportManager& viewports = *m_pVornic->GetViewportManager();
    for (const LitRef<CLitView>& view : viewports.GetViews(type)) {
        if (!view->IsListed() || viewports.IsFilteredOut(*view)) continue;
        CLitKAssyGroup* const owner = GetViewOwner(*view);
        // A heading has no group, so this takes the views without an owner there, and below an
        // owner those that belong to it. With view A on its own and B and C in part P, the heading
        // lists A and P, and P lists B and C.
        if (owner == parent.GetGroup())
            rows.emplace_back(TreeSection::VIEWS, view.get());
        else if (parent.IsHeading() && owners.insert(owner).second)
            rows.emplace_back(TreeSection::VIEWS, owner, type);
    }
    // Views and owners are sorted together by the text they show.
    if (GetDisplayData() && GetDisplayData()->GetViewsAlphabeticSort())
        SortTreeRows(rows, [this](const LitTreeRow& row) { return GetItemText(row); });
    return rows;
}

// Goes up to the root by recursion and comes back down, looking for each group among the children
// of its parent's item. If an ancestor has no item, the result is an invalid index.
QModelIndex CLitAssemblyTreeCtrl::FindFirstItem(CLitModifiable* object) const {
    auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
    if (!group) return {};
    // A group without a parent is looked for at the top level.
    if (!group->GetParent()) return GetModel().FindChild({}, group);
    const QModelIndex parent = FindFirstItem(group->GetParent());
    return parent.isValid() ? GetModel().FindChild(parent, group) : QModelIndex();
}

QString CLitAssemblyTreeCtrl::GetItemText(const LitTreeRow& row) const {
    if (row.GetSection() != TreeSection::SCENARIOS)
        return CLitSelectionGroupsTreeCtrl::GetItemText(row);
    if (const auto* const scenario = row.As<CLitScenario>())
        return CLitIO::GetFileTitle(scenario->m_strAbsoluteFilename);
    // The heading's text depends on whether the scenarios are modified, which is why
    // OnModifiedChanged needs a repaint but no new listing.
    const CLitScenarioManager* const manager =
        m_pVornic ? m_pVornic->GetScenarioManager() : nullptr;
    return platform::text(manager && manager->IsModified() ? TEXT_SCENARIOS_TO_RELOAD
                                                           : TEXT_SCENARIOS);
}

QIcon CLitAssemblyTreeCtrl::GetItemIcon(const LitTreeRow& row) const {
    CLitKAssyGroup* const group = row.GetGroup();
    switch (row.GetSection()) {
    case TreeSection::SCENARIOS:
        return GetTreeIcon("scenario");
    case TreeSection::VIEWS:
        if (row.IsHeading()) return GetCommandIcon(COMMAND_VIEWS_PANE);
        // An owner that is merely the top of its tree, being neither part nor product, gets the
        // same icon as a view.
        return group && IsCADPartOrProduct(*group) ? GetNodeTypeIcon(*group) : GetTreeIcon("view");
    default:
        // The group comes first, so a group inside a selection set looks as it does in the
        // assembly.
        if (group) return GetAssemblyNodeIcon(*group);
        if (!row.IsHeading()) return CLitSelectionGroupsTreeCtrl::GetItemIcon(row);
        return GetTreeIcon(row.GetSection() == TreeSection::SETS ? "selection-set" : "hot-spot");
    }
}

bool CLitAssemblyTreeCtrl::IsItemBold(const LitTreeRow& row) const {
    // The headings of the single view types stay plain, as they stand one level below "Views".
    if (row.IsHeading())
        return row.GetSection() != TreeSection::VIEWS || row.GetTag() == TEXT_ALL_VIEWS;
    return row.GetSection() == TreeSection::ASSEMBLY && row.GetGroup()->AsRoot();
}

void CLitAssemblyTreeCtrl::OnAssyChanged(CLitObject*, const std::set<CLitAssyGroup*>& groups) {
    // Groups are noted only while updates are suspended. The listing requested below may come much
    // later, and OnRowsListed opens them then.
    if (IsSuspended()) m_groupsToExpand.insert(groups.begin(), groups.end());
    Relist();
}

void CLitAssemblyTreeCtrl::OnRowsListed() {
    // A document brings its own columns, and the user properties that they may show.
    if (GetDisplayData()) LoadColumns(*GetDisplayData(), GetDisplayData()->GetMultiColumn());
    // As long as the root has no children the flag stays false and the next listing tries again.
    // Once it is set, a root that the user has closed stays closed.
    if (const QModelIndex root = GetFirstItem(); !m_bRootOpened && root.isValid()) {
        m_bRootOpened = model()->hasChildren(root);
        expand(root);
    }
    // The member is emptied before anything is expanded, so each group is opened for one listing
    // only. The inner loop goes up to the top, because an open item stays out of sight below a
    // closed parent.
    for (const LitRef<CLitModifiable>& group : std::exchange(m_groupsToExpand, {}))
        for (QModelIndex item = FindFirstItem(group.get()); item.isValid(); item = item.parent())
            expand(item);
}

// Columns and order

QString CLitAssemblyTreeCtrl::GetColumnCaption(const QString& key) const {
    return key.isEmpty() ? platform::text(TEXT_ASSEMBLY_COLUMN)
                         : CLitSelectionGroupsTreeCtrl::GetColumnCaption(key);
}

int CLitAssemblyTreeCtrl::GetColumnWidth(int column) const {
    const CLitKDisplayDataManager* const layout = GetDisplayData();
    if (!layout) return CLitSelectionGroupsTreeCtrl::GetColumnWidth(column);
    // The tree's own column has no property key, so its width is kept apart from the others.
    return column == 0 ? layout->GetTreeColumnWidth()
                       : layout->GetColumnWidth(GetColumnKey(column));
}

void CLitAssemblyTreeCtrl::OnColumnWidthChanged(int column, int width) {
    CLitKDisplayDataManager* const layout = GetDisplayData();
    if (!layout) return;
    if (column == 0)
        layout->SetTreeColumnWidth(width);
    else
        layout->SetColumnWidth(GetColumnKey(column), width);
}

// Flips the flag that ListAssembly reads at the next listing.
void CLitAssemblyTreeCtrl::ToggleAlphabeticSort() {
    CLitKDisplayDataManager* const layout = GetDisplayData();
    if (!layout) return;
    layout->SetAlphabeticSort(!layout->GetAlphabeticSort());
    // The order belongs to the document, so changing it counts as a change to the document.
    m_pVornic->GetCommandManager()->SetModified();
    // The order by a column would hide the new one.
    if (CLitColumnTreeWnd* const window = GetColumnTreeWnd()) window->SetSort(-1, true);
    Relist();
}

void CLitAssemblyTreeCtrl::ToggleViewsAlphabeticSort() {
    CLitKDisplayDataManager* const layout = GetDisplayData();
    if (!layout) return;
    layout->SetViewsAlphabeticSort(!layout->GetViewsAlphabeticSort());
    m_pVornic->GetCommandManager()->SetModified();
    Relist();
}

// Input

bool CLitAssemblyTreeCtrl::IsWorthScrollingTo(CLitKAssyGroup& group) const {
    // Groups that aren't actors, or that have no visible row in their branch, don't make the tree
    // scroll.
    return group.IsActor() && IsShownInBranch(group);
}

bool CLitAssemblyTreeCtrl::CanMoveGroup(const CLitKAssyGroup& group) const {
    // Special actors stay where they are, except for coordinate systems and PMI.
    return !group.IsSpecialActor() || group.IsCoordinateSystem() || group.IsPmi();
}

void CLitAssemblyTreeCtrl::OnItemDoubleClicked(const LitTreeRow& row) {
    // A double click on a view activates it in the current viewport; other rows behave as in the
    // base class.
    if (auto* const view = m_pVornic ? row.As<CLitView>() : nullptr)
        CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).ActivateView(*view);
    else
        CLitSelectionGroupsTreeCtrl::OnItemDoubleClicked(row);
}
