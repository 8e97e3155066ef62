#include "engine/animation/LitTrack.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

bool IsPropertyChanged(const CLitPropertyMap& changes, QStringView key) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    return std::ranges::any_of(changes.GetObjectSets(), [id](const auto& change) {
        return change.second && change.second->HasProperty(id);
    });
}

bool IsOnBomLine(const CLitKAssyGroup* group) { return !group->GetBomId().isEmpty(); }

/// And labels that show a number of the list.
void RefreshCallouts(CLitVornic* core) {
    CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    if (!scene) return;
    for (CLitActor* const actor : scene->GetActors(LitActorCategory::LIT_TEXTS))
        if (const auto* const text = dynamic_cast<CLitText*>(actor);
            actor->IsCallout() || (text && text->GetLinkedPropertyName() == LIT_BOM_ID))
            scene->MarkForRefresh(actor);
}

bool IsNavigatorTrack(const CLitTrack* track) {
    const CLitIModifier* const modifier = track->GetModifier();
    return modifier && dynamic_cast<CLitNavigator*>(modifier->GetOwner());
}

/// Kinds of parts. Equal ones have the same name or, where their names are numbered, the same
/// geometry.
class PartKinds {
public:
    void Insert(CLitKAssyGroup& part) {
        m_names.insert(part.GetDisplayName());
        if (const QString geometry = GetGeometry(part); !geometry.isEmpty())
            m_geometries.insert(geometry);
    }
    bool Contains(CLitKAssyGroup& part) const {
        return m_names.contains(part.GetDisplayName()) || m_geometries.contains(GetGeometry(part));
    }

private:
    /// Of an assembly, that of all its parts. Empty when one has none that can be recognised.
    static QString GetGeometry(CLitKAssyGroup& part) {
        LitActorList actors;
        part.CollectActors(actors);
        QStringList identifiers;
        for (const CLitActor* const actor : actors)
            if (!actor->IsSpecialActor()) identifiers << actor->GetGeometryId();
        return identifiers.contains(u"-1") ? QString() : identifiers.join(u'#');
    }

    std::set<QString> m_names, m_geometries;
};

/// A line of the bill of materials while parts get other identifiers.
struct BomLine {
    CLitBOMInfo::Group m_texts;
    /// The parts that have these texts, by the line on which they will be.
    std::map<QString, PartKinds> m_owners;
    /// Likewise, of those that remember others.
    std::map<QString, PartKinds> m_others;
    /// Those that will be on it, but come from another line or remember one.
    std::vector<CLitKAssyGroup*> m_guests;
    bool m_bChanges = false;
};
using BomLines = std::map<QString, BomLine>;

/// Null when the part keeps its identifier.
const CLitPropString* FindNewId(const CLitPropertyMap& map, CLitKAssyGroup& part) {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(LIT_BOM_ID);
    const CLitPropertySet* const values = map.FindObjectSet(&part);
    const auto* const id = values ? values->Find<CLitPropString>(s_nId) : nullptr;
    return id && id->GetValue() != part.GetBomId() ? id : nullptr;
}

bool ConcernsBomTexts(const CLitPropertyMap& map, const CLitBOMInfo& info) {
    const bool hasMemories = info.HasMemories();
    return std::ranges::any_of(map.GetObjectSets(), [&](const auto& change) {
        auto* const part = dynamic_cast<CLitKAssyGroup*>(change.first.get());
        const CLitPropString* const id = part ? FindNewId(map, *part) : nullptr;
        return id && !part->IsSpecialActor() &&
               (hasMemories || info.GetGroupOfLine(*part) != CLitBOMInfo::Group() ||
                info.GetGroup(id->GetValue()) != CLitBOMInfo::Group());
    });
}

BomLines FindBomLines(const CLitPropertyMap& map, const CLitBOMInfo& info,
                      CLitSceneManager& scene) {
    std::vector<CLitKAssyGroup*> parts;
    scene.ListAssyGroups(parts);
    const bool hasMemories = info.HasMemories();
    BomLines lines;
    for (CLitKAssyGroup* const part : parts) {
        if (part->IsSpecialActor()) continue;
        const CLitPropString* const id = FindNewId(map, *part);
        const QString present = part->GetBomId(), next = id ? id->GetValue() : present;
        const bool isGuest = hasMemories && info.GetRemembered(*part) != CLitBOMInfo::Group();
        BomLine& line = lines[present];
        if (!present.isEmpty()) {
            if (!isGuest && line.m_owners.empty()) line.m_texts = info.GetGroupOfLine(*part);
            (isGuest ? line.m_others : line.m_owners)[next].Insert(*part);
        }
        if (id || isGuest) lines[next].m_guests.push_back(part);
        if (id) line.m_bChanges = lines[next].m_bChanges = true;
    }
    // Texts whose owners were deleted are those of the parts that still show them.
    for (auto& [id, line] : lines)
        if (line.m_owners.empty() && info.GetGroup(id) != CLitBOMInfo::Group()) {
            line.m_texts = info.GetGroup(id);
            line.m_owners = line.m_others;
        }
    return lines;
}

CLitBOMInfo::Group WithoutLine(CLitBOMInfo::Group texts) {
    texts.m_formerId.clear();
    return texts;
}

void SetBomTexts(CLitBOMInfo::Groups& groups, const QString& id, const CLitBOMInfo::Group& texts) {
    if (texts == CLitBOMInfo::Group())
        groups.erase(id);
    else
        groups[id] = texts;
}

} // namespace

void CLitKBOMManager::InvalidateLines() {
    InvalidateTable();
    if (!m_Quantities) return;
    m_Quantities.reset();
    // Callouts may show the old quantities.
    RefreshCallouts(m_pVornic);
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
    if (IsPropertyChanged(*changes, LIT_BOM_ID)) {
        InvalidateLines();
        // A part's number may stand on its component now, or no longer.
        RefreshCallouts(m_pVornic);
    } else if (changes->FindObjectSet(&GetBOMInfo()) || HasColumnPropertyChanged(*changes)) {
        InvalidateTable();
    }
}

bool CLitKBOMManager::HasColumnPropertyChanged(const CLitPropertyMap& changes) const {
    const auto isShown = [&changes](const QString& key) {
        // What is measured on a part follows its place and that of each group above it.
        if (key.startsWith(u"Actor.Prop.")) return true;
        if (key != LIT_BOM_DESCRIPTION) return IsPropertyChanged(changes, key);
        // A line without a name of its own is described by its first part's.
        return std::ranges::any_of(LitNumberedParts::NAME_KEYS, [&changes](QStringView name) {
            return IsPropertyChanged(changes, name);
        });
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

void CLitKBOMManager::TakeTextsAlong(CLitPropertyMap& map) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    CLitBOMInfo& info = GetBOMInfo();
    // Whoever gives the lines texts as well knows whose they are.
    if (!scene || map.FindObjectSet(&info) || !ConcernsBomTexts(map, info)) return;
    const BomLines lines = FindBomLines(map, info, *scene);
    const auto recall = [&](const CLitKAssyGroup& part) {
        CLitBOMInfo::Group texts = info.GetRemembered(part);
        if (texts != CLitBOMInfo::Group()) return texts;
        const QString present = part.GetBomId();
        texts = lines.at(present).m_texts;
        // A part without an identifier is like a line of its own.
        texts.m_formerId = present.isEmpty() ? CLitBOMInfo::GetMemoryId(part) : present;
        return texts;
    };
    // A line that moves as a whole keeps what it shows, whatever some of its parts remember.
    const auto bring = [&](const CLitKAssyGroup& part, const QString& next) {
        const BomLine& line = lines.at(part.GetBomId());
        if (line.m_owners.size() != 1 || !line.m_owners.contains(next)) return recall(part);
        CLitBOMInfo::Group texts = line.m_texts;
        texts.m_formerId = part.GetBomId();
        return texts;
    };
    // By parts unlike this one.
    const auto areKept = [&lines](const CLitBOMInfo::Group& texts, CLitKAssyGroup& part,
                                  const QString& next) {
        const auto former = lines.find(texts.m_formerId);
        if (former == lines.end() || former->second.m_texts != WithoutLine(texts)) return false;
        const auto& owners = former->second.m_owners;
        return std::ranges::any_of(owners, [&](const auto& own) { return own.first != next; }) &&
               std::ranges::none_of(owners, [&](const auto& own) {
                   return own.first != next && own.second.Contains(part);
               });
    };
    const bool awaitsParts = AwaitsParts();
    CLitBOMInfo::Groups groups = info.GetGroups();
    std::map<QString, QString> movedLines;
    for (const auto& [id, line] : lines) {
        if (!line.m_bChanges) continue;
        CLitBOMInfo::Group texts;
        if (line.m_owners.contains(id)) {
            texts = line.m_texts;
        } else if (awaitsParts && groups.contains(id)) {
            texts = info.GetGroup(id);
        } else if (!id.isEmpty()) {
            for (CLitKAssyGroup* const part : line.m_guests) {
                const CLitBOMInfo::Group own = bring(*part, id);
                if (WithoutLine(own) == CLitBOMInfo::Group() || areKept(own, *part, id)) continue;
                texts = WithoutLine(own);
                movedLines[own.m_formerId] = id;
                break;
            }
            SetBomTexts(groups, id, texts);
        }
        const auto owners = line.m_owners.find(id);
        for (CLitKAssyGroup* const part : line.m_guests) {
            const CLitBOMInfo::Group own = recall(*part);
            // One without texts of its own belongs to its like from now on.
            const bool isAlike = WithoutLine(own) == CLitBOMInfo::Group() &&
                                 owners != line.m_owners.end() && owners->second.Contains(*part);
            SetBomTexts(groups, CLitBOMInfo::GetMemoryId(*part),
                        isAlike || WithoutLine(own) == texts ? CLitBOMInfo::Group() : own);
        }
    }
    for (auto& [id, texts] : groups)
        if (const auto moved = movedLines.find(texts.m_formerId);
            moved != movedLines.end() && CLitBOMInfo::IsMemoryId(id))
            texts.m_formerId = moved->second;
    if (groups != info.GetGroups()) map.SetProperty(&info, info.MakeValue(groups));
}

bool CLitKBOMManager::AwaitsParts() const {
    std::vector<CLitKAssyGroup*> groups;
    m_pVornic->GetSceneManager()->ListAssyGroups(groups);
    const CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
    return loader && std::ranges::any_of(groups, [loader](CLitKAssyGroup* group) {
               return loader->IsBranchAwaited(*group);
           });
}
