#include "Products/cadhost/conversion/LitFormerExport.h"

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitVersionHistory.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "Fennix/property/LitPropVect.h"

#include <QRegularExpression>
#include <QTemporaryDir>

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <set>
#include <unordered_set>
#include <utility>
#include <vector>

using platform::XmlElement;

namespace {

/// Of a note in LIT_REMOVED_NODES: the path of the group in which the node was.
constexpr char GROUP[] = "Group";

/// "Screw-2" is the second instance of "Screw".
struct InstanceName {
    QString m_part;
    /// 0 for none.
    int m_nNumber = 0;
};

/// Of all that a node holds, whatever it is called.
struct Size {
    double m_fVolume = 0;
    double m_fArea = 0;
    /// In the node's own coordinates.
    CLitBBox m_box = CLitBBox();

    void Add(Size other, const CLitFrame& place = {}) {
        m_fVolume += std::max(other.m_fVolume, 0.0);
        m_fArea += std::max(other.m_fArea, 0.0);
        if (other.m_box.isEmpty()) return;
        other.m_box.Transform(place.GetMatrix());
        m_box.Merge(other.m_box);
    }
    bool IsSame(const Size& other) const {
        const auto isSame = [](double a, double b) { return std::abs(a - b) <= 1e-4 * a; };
        // Files may hold the points in few steps.
        const float step = m_box.GetDiagonal() / 200;
        return m_fArea > 0 && isSame(m_fArea, other.m_fArea) &&
               isSame(m_fVolume, other.m_fVolume) && m_box.min.distance(other.m_box.min) <= step &&
               m_box.max.distance(other.m_box.max) <= step;
    }
};

/// One of the equal nodes of a group.
struct Present {
    CLitAssyNode* m_pNode;
    int m_nNumber;
    CLitFrame m_place;
    Size m_size;
};
struct Former {
    XmlElement m_node;
    LitFormerExport::Node m_known;
    CLitFrame m_place;
    Size m_size;
};
struct EqualNodes {
    /// Those whose counterparts are still to be found.
    std::vector<Present> m_present;
    /// By the numbers that the CAD program gave them.
    std::multimap<int, Former> m_former;
    /// Of all that are there, and that were there.
    std::set<int> m_numbers, m_formerNumbers;
    int m_nLastFormer = 0;
};

InstanceName SplitName(QString name) {
    // "Bracket-body-2" is the second body of "Bracket". Faces have numbers, too.
    static const QRegularExpression s_body(QStringLiteral("-body((?=-\\d+$)|-1(?=_\\d+$))"));
    static const QRegularExpression s_numbered(QStringLiteral("^(.*)-(\\d{1,9})$"));
    name.remove(s_body);
    const QRegularExpressionMatch match = s_numbered.match(name);
    if (!match.hasMatch()) return {name};
    return {match.captured(1), match.captured(2).toInt()};
}

/// 0 for an identifier that wasn't made from a numbered name.
int GetNumber(const XmlElement& node) {
    // The mark of the group may follow.
    static const QRegularExpression s_numbered(QStringLiteral("-(\\d{1,9})(_[0-9a-f]{8})?$"));
    return s_numbered.match(node.attribute("Ident")).captured(1).toInt();
}

/// Of a node in the group. The only body of a part is called after it: a number at the end isn't
/// the body's.
InstanceName SplitName(const QString& name, const QString& group) {
    const InstanceName split = SplitName(name);
    const bool isOnlyBody =
        split.m_nNumber > 0 && (name == group || name == SplitName(group).m_part);
    return isOnlyBody ? InstanceName{name} : split;
}

InstanceName GetName(const CLitAssyNode& node) {
    const CLitAssyGroup* const group = node.GetParent();
    return SplitName(node.GetName(), group ? group->GetDisplayName() : QString());
}

InstanceName GetName(const XmlElement& node, const XmlElement& group) {
    const auto getValue = [](const XmlElement& element, const char* name) {
        return element.child("Neutral").child(name).attribute("Value");
    };
    // The user may have given it another name, or the export one without a number.
    QString text = getValue(node, "Meta.BKInstanceName");
    if (text.isEmpty()) text = getValue(node, "Actor.Name");
    InstanceName name = SplitName(text, getValue(group, "Actor.Name"));
    if (SplitName(text).m_part == text) name.m_nNumber = GetNumber(node);
    return name;
}

CLitFrame GetPlace(const XmlElement& node) {
    CLitPropLocation place(u"Actor.Location");
    place.ReadXml(node.child("Neutral"), {});
    return place.GetValue().GetFrame();
}

/// How far the origin may be off for what is lost when a document is written.
float GetRounding(const CLitFrame& place) {
    constexpr float MILLIMETRES = 0.01f;
    return std::max(MILLIMETRES, place.GetOrigin().length() * 1e-5f);
}

bool IsSamePlace(const CLitFrame& a, const CLitFrame& b) {
    constexpr float ANGLE = 0.001f;
    return a.GetOrigin().distance(b.GetOrigin()) <= GetRounding(a) &&
           a.GetXAxis().distance(b.GetXAxis()) <= ANGLE &&
           a.GetYAxis().distance(b.GetYAxis()) <= ANGLE;
}

/// By the first coordinates of their places.
template <class Value>
using Placed = std::multimap<float, Value>;

/// Those that may stand there.
template <class Value>
auto GetNear(const Placed<Value>& all, const CLitFrame& place) {
    const float x = place.GetOrigin().x, rounding = GetRounding(place);
    return std::ranges::subrange(all.lower_bound(x - rounding), all.upper_bound(x + rounding));
}

bool HasSeveral(const Placed<CLitFrame>& places, const CLitFrame& place) {
    int count = 0;
    for (const auto& [x, other] : GetNear(places, place))
        if (IsSamePlace(place, other) && ++count > 1) return true;
    return false;
}

CLitFrame Combine(const CLitFrame& group, const CLitFrame& place) {
    CLitFrame combined;
    combined.SetMatrix(group.GetMatrix() * place.GetMatrix());
    return combined;
}

/// Where numbers stay with their instances, those that have gone leave gaps.
bool AreCountedThrough(const std::set<int>& numbers) {
    return numbers.empty() || (*numbers.begin() == 1 && *numbers.rbegin() == int(numbers.size()));
}

/// Labels and the like may have the name of a part.
bool IsGeometry(const XmlElement& node) {
    return node.rawName() == "CLitAssyGroup" || node.rawName() == "CLitActorMesh";
}

CLitFrame GetPlace(CLitAssyNode& node) {
    const CLitKAssyGroup* const placed = node.AsKGroup();
    return placed ? placed->GetLocalFrame() : CLitFrame();
}

sglVec3f ReadVector(const XmlElement& parent, QStringView name) {
    CLitPropVect vector(name);
    vector.ReadXml(parent, {});
    return vector.GetValue();
}

Size GetSize(const XmlElement& node) {
    const XmlElement values = node.child("Neutral");
    const XmlElement box = node.child("MeshAttributes").child("BBox");
    Size size;
    size.Add({values.child("Actor.Prop.Volume").attribute("Value").toDouble(),
              values.child("Actor.Prop.Area").attribute("Value").toDouble(),
              box ? CLitBBox(ReadVector(box, u"Min"), ReadVector(box, u"Max")) : CLitBBox()});
    for (const XmlElement& child : node)
        if (IsGeometry(child)) size.Add(GetSize(child), GetPlace(child));
    return size;
}

Size GetSize(CLitAssyNode& node) {
    Size size;
    const CLitAssyGroup* const group = node.AsGroup();
    if (!group) return size;
    const CLitActor* const actor = node.AsActor();
    size.Add(
        {group->GetVolume(), group->GetArea(), actor ? actor->GetDrawablesBound() : CLitBBox()});
    for (CLitAssyNode& child : group->GetChildren())
        size.Add(GetSize(child), GetPlace(child));
    return size;
}

/// A group as it was, and as it is.
struct GroupPair {
    XmlElement m_former;
    CLitAssyGroup* m_pGroup;
    /// Empty for the root.
    QString m_formerPath;
    /// In the document.
    CLitFrame m_formerPlace, m_place;
};

struct GroupNodes {
    GroupPair m_pair;
    /// By the names of their parts.
    std::unordered_map<QString, EqualNodes> m_parts;
    /// Those that had gone before.
    std::vector<Former> m_removed;
    /// The places of all.
    Placed<CLitFrame> m_present, m_former, m_formerlyRemoved;

    /// In some models all parts have one place: there it was also as large.
    bool StoodThere(const Present& node, const Former& former) const {
        if (!IsSamePlace(former.m_place, node.m_place)) return false;
        const bool isAlone = !HasSeveral(m_present, node.m_place) &&
                             !HasSeveral(m_former, node.m_place) &&
                             !HasSeveral(m_formerlyRemoved, node.m_place);
        return isAlone || node.m_size.IsSame(former.m_size);
    }
};

/// Nodes of one kind and name that have no counterpart in their groups.
struct StrayNodes {
    struct Stray {
        /// In the document.
        CLitFrame m_place;
        Size m_size;
        CLitAssyNode* m_pNode;
        Former m_former;
    };
    Placed<Stray> m_present, m_former;

    /// At the same place. Null when nobody can tell which one it is.
    const Stray* FindFormer(const Stray& node) const {
        std::vector<const Stray*> present = ListAt(m_present, node.m_place),
                                  former = ListAt(m_former, node.m_place);
        // In some models all parts have one place.
        if (present.size() > 1 || former.size() > 1)
            for (auto* const list : {&present, &former})
                std::erase_if(
                    *list, [&](const Stray* other) { return !node.m_size.IsSame(other->m_size); });
        return present.size() == 1 && former.size() == 1 ? former.front() : nullptr;
    }
    /// Wherever it was. Null when there were several, or one of another size.
    const Stray* FindMoved(const Stray& node) const {
        const bool isOnly = m_present.size() == 1 && m_former.size() == 1;
        const Stray* const former = isOnly ? &m_former.begin()->second : nullptr;
        return former && node.m_size.IsSame(former->m_size) ? former : nullptr;
    }

private:
    static std::vector<const Stray*> ListAt(const Placed<Stray>& nodes, const CLitFrame& place) {
        std::vector<const Stray*> found;
        for (const auto& [x, node] : GetNear(nodes, place))
            if (IsSamePlace(node.m_place, place)) found.push_back(&node);
        return found;
    }
};

Former ReadFormer(const XmlElement& node, const QString& identifier, const QString& group) {
    return {node,
            {identifier, group.isEmpty() ? identifier : group + u'.' + identifier,
             node.attribute(LIT_FORMER_PATHS)},
            GetPlace(node),
            GetSize(node)};
}

std::vector<Former> ListFormer(const XmlElement& group, const QString& path) {
    std::vector<Former> nodes;
    std::unordered_set<QString> identifiers;
    int count = 0;
    for (const XmlElement& child : group) {
        if (!child.hasAttribute("Ident")) continue;
        // Older documents have equal ones, which get numbers when they are read.
        const QString own = child.attribute("Ident");
        QString identifier = own;
        for (int number = ++count; !identifiers.insert(identifier).second; ++number)
            identifier = LitAppendNumber(own, number);
        if (IsGeometry(child)) nodes.push_back(ReadFormer(child, identifier, path));
    }
    return nodes;
}

constexpr std::int32_t ASSEMBLY = 2;
bool IsAssembly(const XmlElement& node) { return node.attribute("NodeType").toInt() == ASSEMBLY; }
bool IsAssembly(CLitAssyNode& node) {
    const CLitKAssyGroup* const group = node.AsKGroup();
    return group && group->GetNodeType() == ASSEMBLY;
}

/// Finds the nodes that were there before, beginning with those about which there is no doubt.
class Comparison {
public:
    void Add(const GroupPair& pair) { m_pairs.push_back(pair); }
    void AddRemoved(const XmlElement& note) { m_formerNotes.emplace(note.attribute(GROUP), note); }
    LitFormerExport::Found Run() {
        do {
            while (!m_pairs.empty()) {
                const GroupPair pair = m_pairs.back();
                m_pairs.pop_back();
                Read(pair);
            }
        } while (MatchNumbers(true) || MatchRegrouped(false) || MatchNumbers(false) ||
                 MatchRegrouped(true) || MatchRenamed());
        for (const GroupNodes& group : m_groups)
            for (const auto& [name, nodes] : group.m_parts)
                CountOn(nodes);
        return Finish();
    }

private:
    struct Strays {
        /// By their kinds and names.
        std::unordered_map<QString, StrayNodes> m_nodes;
        /// They are told apart by their numbers, too.
        bool m_bNumbered;

        QString GetKey(bool isActor, const InstanceName& name) const {
            return Comparison::GetKey(isActor, name) +
                   (m_bNumbered ? u'-' + QString::number(name.m_nNumber) : QString());
        }
    };
    /// Groups before what lies in them.
    using StrayOrder = std::vector<std::pair<const StrayNodes*, const StrayNodes::Stray*>>;

    void Read(const GroupPair& pair);
    void Take(CLitAssyNode& node, const CLitFrame& place, const Former& former,
              const CLitFrame& formerPlace);
    /// Answers whether there were any.
    template <class Find>
    bool TakeAll(const GroupNodes& group, EqualNodes& nodes, const Find& find);
    void MatchPlaces(const GroupNodes& group, EqualNodes& nodes);
    void MatchRemoved(const GroupNodes& group);
    bool MatchNumbers(bool assembliesAlone);
    bool MatchRegrouped(bool moved);
    bool MatchRenamed();
    void CountOn(const EqualNodes& nodes) const;
    LitFormerExport::Found Finish();
    XmlElement Note(const Former& former, const XmlElement& parent);
    void AddStray(const Former& former, const CLitFrame& group, Strays& strays) const;
    void AddStray(CLitAssyNode& node, const CLitFrame& group, Strays& strays,
                  StrayOrder& order) const;

    static QString GetKey(bool isActor, const InstanceName& name) {
        return (isActor ? u'A' : u'G') + name.m_part;
    }
    bool IsKnown(const CLitAssyNode& node) const { return m_known.contains(&node); }
    bool IsTaken(const Former& former) const { return m_taken.contains(former.m_known.m_path); }

    LitFormerExport::Nodes m_known;
    /// The paths that they had.
    std::unordered_set<QString> m_taken;
    /// To be looked through.
    std::vector<GroupPair> m_pairs;
    std::vector<GroupNodes> m_groups;
    /// Of the nodes that had gone before, by the paths of their groups.
    std::unordered_multimap<QString, XmlElement> m_formerNotes;
    int m_nNotes = 0;
};

void Comparison::Take(CLitAssyNode& node, const CLitFrame& place, const Former& former,
                      const CLitFrame& formerPlace) {
    m_known.emplace(&node, former.m_known);
    m_taken.insert(former.m_known.m_path);
    if (CLitAssyGroup* const group = node.AsGroup())
        m_pairs.push_back({former.m_node, group, former.m_known.m_path, formerPlace, place});
}

void Comparison::Read(const GroupPair& pair) {
    GroupNodes& all = m_groups.emplace_back();
    all.m_pair = pair;
    for (CLitAssyNode& child : pair.m_pGroup->GetChildren()) {
        const InstanceName name = GetName(child);
        EqualNodes& nodes = all.m_parts[name.m_part];
        const int number = name.m_nNumber ? name.m_nNumber : int(nodes.m_numbers.size()) + 1;
        const CLitFrame place = GetPlace(child);
        nodes.m_numbers.insert(number);
        all.m_present.emplace(place.GetOrigin().x, place);
        if (!IsKnown(child)) nodes.m_present.push_back({&child, number, place, GetSize(child)});
    }
    for (const Former& former : ListFormer(pair.m_former, pair.m_formerPath)) {
        const InstanceName name = GetName(former.m_node, pair.m_former);
        EqualNodes& nodes = all.m_parts[name.m_part];
        const int number = name.m_nNumber ? name.m_nNumber : int(nodes.m_formerNumbers.size()) + 1;
        nodes.m_formerNumbers.insert(number);
        nodes.m_nLastFormer = std::max({nodes.m_nLastFormer, number, GetNumber(former.m_node)});
        all.m_former.emplace(former.m_place.GetOrigin().x, former.m_place);
        if (!IsTaken(former)) nodes.m_former.emplace(number, former);
    }
    const auto [first, last] = m_formerNotes.equal_range(pair.m_formerPath);
    for (auto next = first; next != last; ++next) {
        const XmlElement& note = next->second;
        const Former former = ReadFormer(note, note.attribute("Ident"), pair.m_formerPath);
        int& number = all.m_parts[GetName(note, pair.m_former).m_part].m_nLastFormer;
        number = std::max(number, GetNumber(note));
        all.m_formerlyRemoved.emplace(former.m_place.GetOrigin().x, former.m_place);
        all.m_removed.push_back(former);
    }
    for (auto& [name, nodes] : all.m_parts)
        MatchPlaces(all, nodes);
    MatchRemoved(all);
}

template <class Find>
bool Comparison::TakeAll(const GroupNodes& group, EqualNodes& nodes, const Find& find) {
    return std::erase_if(nodes.m_present, [&](const Present& node) {
        if (IsKnown(*node.m_pNode)) return false;
        const auto found = find(node);
        if (found == nodes.m_former.end()) return false;
        const Former& former = found->second;
        Take(*node.m_pNode, Combine(group.m_pair.m_place, node.m_place), former,
             Combine(group.m_pair.m_formerPlace, former.m_place));
        nodes.m_former.erase(found);
        return true;
    });
}

/// Some programs count the instances of a part anew each time: there the places tell which is
/// which.
void Comparison::MatchPlaces(const GroupNodes& group, EqualNodes& nodes) {
    auto& former = nodes.m_former;
    TakeAll(group, nodes, [&](const Present& node) {
        auto [next, end] = former.equal_range(node.m_nNumber);
        while (next != end && !group.StoodThere(node, next->second))
            ++next;
        return next == end ? former.end() : next;
    });
    if (AreCountedThrough(nodes.m_numbers))
        TakeAll(group, nodes, [&](const Present& node) {
            return std::ranges::find_if(
                former, [&](const auto& other) { return group.StoodThere(node, other.second); });
        });
}

/// What had gone is there again.
void Comparison::MatchRemoved(const GroupNodes& group) {
    for (const Former& former : group.m_removed) {
        const InstanceName name = GetName(former.m_node, group.m_pair.m_former);
        const auto& present = group.m_parts.at(name.m_part).m_present;
        const auto same = std::ranges::find_if(present, [&](const Present& node) {
            return !IsKnown(*node.m_pNode) &&
                   IsAssembly(*node.m_pNode) == IsAssembly(former.m_node) &&
                   group.StoodThere(node, former);
        });
        if (same != present.end())
            Take(*same->m_pNode, Combine(group.m_pair.m_place, same->m_place), former,
                 Combine(group.m_pair.m_formerPlace, former.m_place));
    }
}

/// What has been moved in its group.
bool Comparison::MatchNumbers(bool assembliesAlone) {
    bool isFound = false;
    for (GroupNodes& group : m_groups)
        for (auto& [name, nodes] : group.m_parts)
            isFound |= TakeAll(group, nodes, [&](const Present& node) {
                auto [next, end] = nodes.m_former.equal_range(node.m_nNumber);
                while (next != end && IsTaken(next->second))
                    ++next;
                const bool isWanted = !assembliesAlone || IsAssembly(*node.m_pNode);
                return next == end || !isWanted ? nodes.m_former.end() : next;
            });
    return isFound;
}

void Comparison::AddStray(const Former& former, const CLitFrame& group, Strays& strays) const {
    if (IsTaken(former)) return;
    const CLitFrame place = Combine(group, former.m_place);
    const QString key = strays.GetKey(former.m_node.rawName() != "CLitAssyGroup",
                                      GetName(former.m_node, former.m_node.parent()));
    strays.m_nodes[key].m_former.emplace(place.GetOrigin().x,
                                         StrayNodes::Stray{place, former.m_size, nullptr, former});
    for (const Former& child : ListFormer(former.m_node, former.m_known.m_path))
        AddStray(child, place, strays);
}

void Comparison::AddStray(CLitAssyNode& node, const CLitFrame& group, Strays& strays,
                          StrayOrder& order) const {
    if (IsKnown(node)) return;
    const CLitFrame place = Combine(group, GetPlace(node));
    const auto same = strays.m_nodes.find(strays.GetKey(node.IsActor(), GetName(node)));
    if (same != strays.m_nodes.end()) {
        const auto added = same->second.m_present.emplace(
            place.GetOrigin().x, StrayNodes::Stray{place, GetSize(node), &node, {}});
        order.emplace_back(&same->second, &added->second);
    }
    if (CLitAssyGroup* const inside = node.AsGroup())
        for (CLitAssyNode& child : inside->GetChildren())
            AddStray(child, place, strays, order);
}

/// A part that another group has now stands where it stood in the document. One that was moved,
/// too, is known by its name where no other of that name has stayed.
bool Comparison::MatchRegrouped(bool moved) {
    Strays strays{.m_nodes = {}, .m_bNumbered = moved};
    for (const GroupNodes& group : m_groups)
        for (const auto& [name, nodes] : group.m_parts)
            for (const auto& [number, former] : nodes.m_former)
                AddStray(former, group.m_pair.m_formerPlace, strays);
    if (strays.m_nodes.empty()) return false;
    std::unordered_set<QString> stayed;
    if (moved)
        for (const auto& [node, known] : m_known)
            stayed.insert(GetKey(node->IsActor(), GetName(*node)));
    StrayOrder order;
    for (const GroupNodes& group : m_groups)
        for (const auto& [name, nodes] : group.m_parts)
            for (const Present& node : nodes.m_present)
                AddStray(*node.m_pNode, group.m_pair.m_place, strays, order);

    // What lies in them is compared with what lay there.
    std::unordered_set<const CLitAssyNode*> found;
    for (const auto& [nodes, stray] : order) {
        CLitAssyNode& node = *stray->m_pNode;
        if (!found.contains(node.GetParent())) {
            if (stayed.contains(GetKey(node.IsActor(), GetName(node)))) continue;
            const StrayNodes::Stray* const former =
                moved ? nodes->FindMoved(*stray) : nodes->FindFormer(*stray);
            if (!former || IsTaken(former->m_former)) continue;
            Take(node, stray->m_place, former->m_former, former->m_place);
        }
        found.insert(&node);
    }
    return !found.empty();
}

/// A part that has another name since, or that another one has replaced, stands where it stood. A
/// new assembly may stand there, too.
bool Comparison::MatchRenamed() {
    bool isFound = false;
    for (const GroupNodes& group : m_groups) {
        Placed<const Former*> gone;
        for (const auto& [name, nodes] : group.m_parts)
            for (const auto& [number, former] : nodes.m_former)
                if (!IsTaken(former)) gone.emplace(former.m_place.GetOrigin().x, &former);
        if (gone.empty()) continue;
        for (const auto& [name, nodes] : group.m_parts)
            for (const Present& node : nodes.m_present) {
                if (IsKnown(*node.m_pNode)) continue;
                const auto near = GetNear(gone, node.m_place);
                const auto same = std::ranges::find_if(near, [&](const auto& placed) {
                    return IsAssembly(*node.m_pNode) == IsAssembly(placed.second->m_node) &&
                           group.StoodThere(node, *placed.second);
                });
                if (same == near.end()) continue;
                const Former& former = *same->second;
                Take(*node.m_pNode, Combine(group.m_pair.m_place, node.m_place), former,
                     Combine(group.m_pair.m_formerPlace, former.m_place));
                gone.erase(same);
                isFound = true;
            }
    }
    return isFound;
}

/// What is left is new, though its number may be that of a part that has gone.
void Comparison::CountOn(const EqualNodes& nodes) const {
    if (nodes.m_present.empty() || !AreCountedThrough(nodes.m_numbers) ||
        !AreCountedThrough(nodes.m_formerNumbers))
        return;
    int last = std::max(nodes.m_nLastFormer, *nodes.m_numbers.rbegin());
    for (const Present& node : nodes.m_present) {
        const QString name = node.m_pNode->GetName(), number = QString::number(node.m_nNumber);
        if (!IsKnown(*node.m_pNode) && node.m_nNumber <= nodes.m_nLastFormer &&
            name.endsWith(u'-' + number))
            node.m_pNode->SetName(name.chopped(number.size()) + QString::number(++last));
    }
}

LitFormerExport::Found Comparison::Finish() {
    LitFormerExport::Found found;
    found.m_nodes = std::move(m_known);
    const XmlElement notes = found.m_notes.root().appendElement(LIT_REMOVED_NODES);
    const auto add = [&](const GroupNodes& group, const Former& former) {
        if (const XmlElement note = IsTaken(former) ? XmlElement() : Note(former, notes))
            found.m_removed.emplace_back(group.m_pair.m_pGroup, note);
    };
    // The latest come first, as there may be too many.
    for (const GroupNodes& group : m_groups)
        for (const auto& [name, nodes] : group.m_parts)
            for (const auto& [number, former] : nodes.m_former)
                add(group, former);
    for (const GroupNodes& group : m_groups)
        for (const Former& former : group.m_removed)
            add(group, former);
    return found;
}

/// What tells the node when it is there again. Empty when there are too many.
XmlElement Comparison::Note(const Former& former, const XmlElement& parent) {
    constexpr int MAX_NOTES = 2000;
    if (++m_nNotes > MAX_NOTES) return {};
    const XmlElement& node = former.m_node;
    const XmlElement note = parent.appendElement(node.rawName());
    note.setAttribute("Ident", former.m_known.m_identifier);
    for (const char* const name : {"NodeType", LIT_FORMER_PATHS})
        if (node.hasAttribute(name)) note.setAttribute(name, node.attribute(name));
    const XmlElement values = note.appendElement("Neutral");
    for (const char* const name : {"Meta.BKInstanceName", "Actor.Name", "Actor.Location",
                                   "Actor.Prop.Volume", "Actor.Prop.Area"})
        values.appendCopy(node.child("Neutral").child(name));
    note.appendElement("MeshAttributes").appendCopy(node.child("MeshAttributes").child("BBox"));
    for (const Former& child : ListFormer(node, former.m_known.m_path))
        if (!IsTaken(child)) Note(child, note);
    return note;
}

} // namespace

LitFormerExport::LitFormerExport(const QString& path, const QString& password) {
    const QTemporaryDir folder;
    QString file = path;
    if (CLitIO::GetExtension(path).toLower() != u"vrkxml" &&
        CLitVRKReader::UnpackEntry(path, QString::fromUtf16(LIT_ENTRY_XML), folder.path(), password,
                                   file) != CLitVRKReader::LIT_UNPACKED)
        return;
    m_document.load(file);
}

void LitFormerExport::TakeHistory(CLitIOManager& io) const {
    const XmlElement root = m_document.documentElement();
    io.SetFileIdent(root.attribute("FileIdent"));
    for (const XmlElement& section : root.children("Server"))
        if (section.attribute("Type") == u"CLitIOManager") io.GetVersionHistory()->ReadXml(section);
}

QString LitFormerExport::FindView(const QString& name) const {
    for (const XmlElement& section : m_document.documentElement())
        for (const XmlElement& view : section.children("CLitView"))
            if (view.attribute("Name") == name) return view.attribute("Ident");
    return {};
}

platform::XmlDocument LitFormerExport::Found::NameGroups() const {
    for (const auto& [group, note] : m_removed)
        if (!group->AsRoot()) note.setAttribute(GROUP, group->GetIdent());
    return m_notes;
}

LitFormerExport::Found LitFormerExport::FindNodes(CLitAssyGroup& root) const {
    Comparison comparison;
    for (const XmlElement& note : m_document.documentElement().child(LIT_REMOVED_NODES))
        comparison.AddRemoved(note);
    for (const XmlElement& section : m_document.documentElement())
        if (const XmlElement tree = section.child("CLitAssyRoot"))
            comparison.Add({tree, &root, {}, GetPlace(tree), GetPlace(root)});
    return comparison.Run();
}
