/*
 * Gathers a document's parts into lines by identifier, and sorts, counts, renames and renumbers
 * those lines. ListCountedGroups applies the filter, CollectItems puts its result under the
 * identifiers, and GetSortedItems orders the lines by their cell in the sort column. Quantities
 * are cached until InvalidateLines drops them or the version of the tree or of visibility moves
 * on. RenameItem pushes a command of its own, whereas RenumberLine just adds values to the
 * caller's map.
 */
#include "engine/bom/LitKBOMManager.h"

#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropPropertySet.h"

#include <QFileInfo>
#include <QScopedValueRollback>

#include <algorithm>
#include <cassert>

static const LitManagerRegistrar<CLitKBOMManager> s_bomRegistrar;

CLitKBOMManager::CLitKBOMManager()
    : CLitProfileManager(TITLE_ID, GetProfileExtension()), CLitKProfileManager(LIT_PATH_BOM) {
    SetBOMFilter(CLitVornicPreferences::GetInstance().GetBOMFilter());
}

CLitKBOMManager::~CLitKBOMManager() = default;

void CLitKBOMManager::SetVornic(CLitVornic* core) {
    if (core == m_pVornic) return;
    CLitVornicHandler::SetVornic(core);
    m_pBOMImage = core ? LitMake<CLitVectorImageBOM>(core) : nullptr;
    if (!core) return;
    m_pBOMImage->CaptureNeutralSet();
    GetBOMInfo().CaptureNeutralSet();
}

void CLitKBOMManager::UpdateImageDepth() {
    if (m_pBOMImage) m_pBOMImage->MoveToFront();
}

CLitModifiable* CLitKBOMManager::GetBOMInfoObject() { return &GetBOMInfo(); }

void CLitKBOMManager::AddMissingLines(CLitPropertySet& values) {
    if (const auto* const stored = values.Find<CLitPropPropertySet>(u"GroupInfoPropSet"))
        values.SetProperty(GetBOMInfo().MakeCompleted(*stored));
}

void CLitKBOMManager::RegisterWithObjectServer(CLitObjGlobalServer& server) {
    server.RegisterObject(QStringLiteral("CLitBOMId"), &GetBOMInfo());
    if (m_pBOMImage) server.RegisterObject(m_pBOMImage->GetName(), m_pBOMImage.get());
    InvalidateLines();
    ResetColumns();
}

// Without a document the list is empty. Filtering keeps the order of the tree, on which the choice
// of a line's first part depends.
std::vector<CLitKAssyGroup*> CLitKBOMManager::ListCountedGroups(bool skipEmpty) const {
    std::vector<CLitKAssyGroup*> groups;
    if (CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr)
        scene->ListAssyGroups(groups);
    const bool visibleOnly = HasFilterFlag(LIT_BOM_VISIBLE_ONLY);
    std::erase_if(groups, [&](const CLitKAssyGroup* group) {
        return (skipEmpty && group->GetBomId().isEmpty()) || group->IsSpecialActor() ||
               (visibleOnly && !group->IsVisible());
    });
    return groups;
}

void CLitKBOMManager::CollectItems(ItemMap& items) const { CollectItems(items, false); }

void CLitKBOMManager::CollectItems(ItemMap& items, bool skipEmpty) const {
    for (CLitKAssyGroup* const group : ListCountedGroups(skipEmpty)) {
        LitRef<CLitBOMItem>& item = items[group->GetBomId()];
        if (!item) item = LitMake<CLitBOMItem>();
        item->Add(group);
    }
}

CLitKBOMManager::ItemList CLitKBOMManager::GetSortedItems(bool skipEmpty) const {
    ItemMap items;
    CollectItems(items, skipEmpty);

    struct Line {
        CLitBOMCell m_sortCell;
        LitRef<CLitBOMItem> m_item;
    };
    const QString key = GetSortPropertyName();
    const bool commonRoot = GetColumnCommonRoot(key);
    std::vector<Line> lines;
    // Cells are worked out once per line before sorting, since one cell may need a walk over the
    // line's parts.
    for (const auto& [id, item] : items)
        lines.push_back({GetCell(item.get(), key, commonRoot), item});
    std::ranges::stable_sort(lines, LitBOMCellLess, &Line::m_sortCell);
    // Lines with equal cells are turned round too: if a, b and c, collected in that order, have
    // the cells 2, 1 and 1, ascending gives b, c, a and descending a, c, b.
    if (!IsSortAscending()) std::ranges::reverse(lines);

    ItemList sorted;
    for (const Line& line : lines)
        sorted.push_back(line.m_item);
    return sorted;
}

std::int32_t CLitKBOMManager::GetQuantity(const QString& bomId) const {
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    const CLitKAssyRoot* const root = scene ? scene->GetAssyRoot() : nullptr;
    if (!root) return 0;
    // Not everybody who changes the tree announces it, nor do views that are shown for a picture.
    std::uint32_t version = root->GetStructureVersion();
    // With the filter on, structure 7 and visibility 3 give 10. The sum means something else once
    // the filter is switched, but SetFilterFlags drops the counts then.
    if (const CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
        viewports && HasFilterFlag(LIT_BOM_VISIBLE_ONLY))
        version += viewports->GetVisibilityVersion();
    // After InvalidateLines the quantities are unset, which forces a recount even if the version
    // is the same.
    if (!m_Quantities || m_nCountedVersion != version) {
        m_nCountedVersion = version;
        m_Quantities.emplace();
        LitNumberedParts parts;
        for (const CLitKAssyGroup* const group : ListCountedGroups(true))
            if (parts.Counts(*group)) ++(*m_Quantities)[group->GetBomId()];
    }
    return m_Quantities->value(bomId);
}

void CLitKBOMManager::SetSort(const QString& key, bool ascending) {
    if (key != GetSortPropertyName() || ascending != IsSortAscending()) InvalidateTable();
    CLitBOMManager::SetSort(key, ascending);
}

bool CLitKBOMManager::RenameItem(const QString& bomId, const QString& description) {
    CLitCommandManager* const commands = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    CLitBOMInfo& info = GetBOMInfo();
    const std::vector<CLitKAssyGroup*> parts = ListCountedGroups(true);
    // A part on the line leads to the texts that the line shows. If the filter leaves none there,
    // the entry stored under the identifier is used.
    const auto first = std::ranges::find(parts, bomId, &CLitKAssyGroup::GetBomId);
    CLitBOMInfo::Group group =
        first == parts.end() ? info.GetGroup(bomId) : info.GetGroupOfLine(**first);
    if (!commands || group.m_name == description) return false;
    CLitBOMInfo::Group remembered = group;
    remembered.m_formerId = bomId;
    group.m_name = description;
    CLitBOMInfo::Groups groups = info.GetGroups();
    groups[bomId] = group;
    // It is the name of all that are on the line now, and no longer of those that have left.
    for (const CLitKAssyGroup* const part : parts)
        if (part->GetBomId() == bomId) groups.erase(CLitBOMInfo::GetMemoryId(*part));
    if (!remembered.m_name.isEmpty())
        std::erase_if(groups, [&](const auto& entry) { return entry.second == remembered; });
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    // The groups travel as one value, so that undo brings back the old name and the erased
    // memories together.
    command->GetMap().SetProperty(&info, info.MakeValue(groups));
    commands->PushCommand(command);
    return true;
}

// Swaps two lines: if a part on 3 gets 7, the parts on 3 get 7 and those on 7 get 3. The filter
// isn't applied here, so hidden parts move with their line. A part without an identifier just
// joins the new line.
void CLitKBOMManager::RenumberLine(CLitKAssyGroup& part, const QString& bomId,
                                   CLitPropertyMap& map) {
    assert(!bomId.isEmpty());
    // Writes to the map and not to the group, since the loop below still looks up the old
    // identifiers.
    const auto setId = [&map](CLitKAssyGroup& group, const QString& id) {
        const LitRef<CLitIModifier> modifier = group.MakeBomIdModifier();
        static_cast<CLitPropString*>(modifier->GetProperty())->SetValue(id);
        map.SetProperty(&group, modifier->GetProperty());
    };
    const QString present = part.GetBomId();
    setId(part, bomId);
    if (present == bomId) return;
    const std::map<QString, QString> changes{{present, bomId}, {bomId, present}};
    std::vector<CLitKAssyGroup*> groups;
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    // Parts without an identifier form no line.
    if (scene && !present.isEmpty()) scene->ListAssyGroups(groups);
    for (CLitKAssyGroup* const group : groups) {
        if (group->IsSpecialActor()) continue;
        if (const auto change = changes.find(group->GetBomId()); change != changes.end())
            setId(*group, change->second);
    }
    // Comes last, because it finds out who moves from the identifiers in the map.
    TakeTextsAlong(map);
}

std::uint32_t CLitKBOMManager::GetTableRevision() const {
    // The first part of a line names it, and not everybody who changes the tree announces it.
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    const CLitKAssyRoot* const root = scene ? scene->GetAssyRoot() : nullptr;
    return m_nTableRevision + (root ? root->GetStructureVersion() : 0);
}

void CLitKBOMManager::SetFilterFlags(std::uint32_t set, std::uint32_t clear) {
    const std::uint32_t flags = (GetBOMFilter() & ~clear) | set;
    if (flags == GetBOMFilter()) return;
    SetBOMFilter(flags);
    // Done before the message, so that observers who ask at once get new quantities.
    InvalidateLines();
    // Whoever shows the columns lists other lines below them.
    CLitDispatcher<CLitIObsTreePropSet>::Send(&CLitIObsTreePropSet::OnTreeColumnsChanged, this,
                                              this);
}

void CLitKBOMManager::ToggleFilterFlag(std::uint32_t mask) {
    // With mask 1 and the bit on, set 0 and clear 1 give 0. With the bit off, set 1 and clear 1
    // give 1, as setting comes after clearing.
    SetFilterFlags(HasFilterFlag(mask) ? 0 : mask, mask);
}

void CLitKBOMManager::ResetColumns() {
    const QScopedValueRollback resetting(m_bResettingColumns, true);
    InvalidateTable();
    // Emptied first, since a list that is no longer empty is the sign that a file has supplied
    // columns.
    SetColumnList({});
    // The first file that yields columns wins; a missing one, or one without columns, passes the
    // turn to the next.
    for (const QString& file : GetDefaultFiles()) {
        if (QFileInfo(file).isFile()) LoadFromXmlFile(file);
        if (!GetColumnList().IsEmpty()) return;
    }

    List columns;
    const auto add = [&columns](QStringView key, std::int32_t width, bool commonRoot) {
        columns.AddUnique(LitMake<CLitColumnTreePropPropertySet>(
            LitMake<CLitColumnTreePropSet>(key.toString(), width, commonRoot)));
    };
    add(LIT_BOM_DESCRIPTION, 200, true);
    add(LIT_BOM_ID, 50, false);
    add(LIT_BOM_QUANTITY, 50, false);
    SetColumnList(columns);
}

void CLitKBOMManager::ReadXml(const platform::XmlElement& element) {
    CLitPropertySet::ReadXml(element);
    InvalidateLines();
    // While a reset is reading a file, an empty section stays empty, so that the loop in
    // ResetColumns can try the next file instead of starting over.
    if (!m_bResettingColumns && GetColumnList().IsEmpty()) ResetColumns();
}
