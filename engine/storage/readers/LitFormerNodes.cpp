#include "engine/storage/readers/LitFormerNodes.h"

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

#include <QRegularExpression>

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <functional>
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
/// The names that the CAD program gave an instance, and the part or assembly that it is one of.
constexpr char INSTANCE_NAME[] = "Meta.BKInstanceName", COMPONENT_NAME[] = "Meta.BKComponentName";

/// "Screw-2" is the second instance of "Screw".
struct InstanceName {
    QString m_part;
    /// 0 for none.
    int m_nNumber = 0;
    /// The CAD program has written it into the name, and counts anew only when one has gone.
    bool m_bWritten = false;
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
        return !m_box.isEmpty() && isSame(m_fArea, other.m_fArea) &&
               isSame(m_fVolume, other.m_fVolume) && m_box.min.distance(other.m_box.min) <= step &&
               m_box.max.distance(other.m_box.max) <= step;
    }
};

/// One of the equal nodes of a group.
struct Present {
    CLitAssyNode* m_pNode;
    /// The one that it had, once that is known. 0 for a new one among others that were counted
    /// anew.
    int m_nNumber;
    CLitFrame m_place;
    Size m_size;
};
struct Former {
    XmlElement m_node;
    LitFormerNode m_known;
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
    bool m_bNumbersWritten = false;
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
int GetNumber(const QString& identifier) {
    // The mark of the group may follow.
    static const QRegularExpression s_numbered(QStringLiteral("-(\\d{1,9})(_[0-9a-f]{8})?$"));
    return s_numbered.match(identifier).captured(1).toInt();
}
int GetNumber(const XmlElement& node) { return GetNumber(node.attribute("Ident")); }

struct GroupName {
    QString m_name;
    /// Of the part or assembly that it is an instance of.
    QString m_component;
};

/// Of a node in the group. The only body of a part is called after it: a number at the end isn't
/// the body's.
InstanceName SplitName(const QString& name, const GroupName& group) {
    const bool isOnlyBody = name == group.m_name || name == group.m_component;
    return isOnlyBody ? InstanceName{name} : SplitName(name);
}

/// The user may have given it another name, or the export one without a number.
InstanceName SplitName(const QString& name, const GroupName& group, int number) {
    InstanceName split = SplitName(name, group);
    if (SplitName(name).m_part == name) split.m_nNumber = number;
    return split;
}

/// Some CAD programs count instances in names such as "Screw:2" or "Screw<2>". These come with a
/// number of their own, "Screw:2-1". But the part itself may be called "Plate-2". Without a sign
/// before it, the number has to follow the name of the part: "M8" may be a size.
InstanceName SplitInstance(const InstanceName& name, const QString& component) {
    static const QRegularExpression s_counted(
        QStringLiteral("^(.*?\\S) *([-:._<(]?)(?<!\\d)(\\d{1,9})[>)]?$"));
    if (component.isEmpty() || name.m_part == component) return name;
    const QRegularExpressionMatch match = s_counted.match(name.m_part);
    const QString part = match.captured(1);
    const bool isCounted = match.hasMatch() && (!match.captured(2).isEmpty() || part == component);
    return isCounted ? InstanceName{part, match.captured(3).toInt(), true} : name;
}

QString GetValue(const XmlElement& node, const char* name) {
    return node.child("Neutral").child(name).attribute("Value");
}
QString GetValue(const CLitAssyNode& node, const char* name) {
    const auto& values = node.GetMetaProperties();
    const auto found = values.find(CLitPropIDServer::Instance().GetID(QString::fromLatin1(name)));
    const auto* const text =
        found == values.end() ? nullptr : dynamic_cast<const CLitProp<QString>*>(&*found->second);
    return text ? text->GetValue() : QString();
}

InstanceName ReadName(const XmlElement& node, const XmlElement& group) {
    const QString name = GetValue(node, INSTANCE_NAME);
    return SplitInstance(SplitName(name.isEmpty() ? GetValue(node, "Actor.Name") : name,
                                   {GetValue(group, "Actor.Name"), GetValue(group, COMPONENT_NAME)},
                                   GetNumber(node)),
                         GetValue(node, COMPONENT_NAME));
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
/// @{
bool IsGeometry(const XmlElement& node) {
    return node.rawName() == "CLitAssyGroup" || node.rawName() == "CLitActorMesh";
}
bool IsGeometry(CLitAssyNode& node) {
    const CLitKAssyGroup* const group = node.AsKGroup();
    return !group || !group->IsSpecialActor();
}
/// @}

CLitFrame GetPlace(CLitAssyNode& node) {
    static const std::int32_t s_id = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const CLitKAssyGroup* const placed = node.AsKGroup();
    if (!placed) return {};
    const auto* const rest =
        dynamic_cast<const CLitPropLocation*>(placed->GetNeutralProperty(s_id));
    return rest ? rest->GetValue().GetFrame() : placed->GetLocalFrame();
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
        if (IsGeometry(child)) size.Add(GetSize(child), GetPlace(child));
    return size;
}

/// "Plate-2" may be another part than "Plate-3".
bool IsSamePart(const CLitAssyNode& node, const Size& size, const Former& former) {
    return GetValue(node, COMPONENT_NAME) == GetValue(former.m_node, COMPONENT_NAME) ||
           size.IsSame(former.m_size);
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
    /// Of those that have no equal ones.
    std::vector<CLitFrame> m_motions;

    /// In some models all parts have one place: there it was also as large.
    bool StoodThere(const Present& node, const Former& former) const {
        if (!IsSamePlace(former.m_place, node.m_place)) return false;
        const bool isAlone = !HasSeveral(m_present, node.m_place) &&
                             !HasSeveral(m_former, node.m_place) &&
                             !HasSeveral(m_formerlyRemoved, node.m_place);
        return isAlone || node.m_size.IsSame(former.m_size);
    }
    /// In the same way as another part.
    bool WasMovedThere(const Present& node, const Former& former) const {
        return std::ranges::any_of(m_motions, [&](const CLitFrame& motion) {
            return IsSamePlace(Combine(motion, former.m_place), node.m_place);
        });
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
        const bool isOnly = present.size() == 1 && former.size() == 1 &&
                            IsSamePart(*node.m_pNode, node.m_size, former.front()->m_former);
        return isOnly ? former.front() : nullptr;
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

constexpr std::int32_t PART = 1, ASSEMBLY = 2;
bool IsAssembly(const XmlElement& node) { return node.attribute("NodeType").toInt() == ASSEMBLY; }
bool IsAssembly(CLitAssyNode& node) {
    const CLitKAssyGroup* const group = node.AsKGroup();
    return group && group->GetNodeType() == ASSEMBLY;
}

/// Empty for all but parts. A document may hold a single one, which is its root then.
std::vector<CLitAssyNode*> ListBodies(CLitAssyGroup& part) {
    const CLitKAssyGroup* const group = part.AsKGroup();
    if (!group || (group->GetNodeType() != PART && !part.AsRoot())) return {};
    std::vector<CLitAssyNode*> bodies;
    for (CLitAssyNode& child : part.GetChildren()) {
        if (!IsGeometry(child)) continue;
        if (!child.IsActor() || child.AsKGroup()->GetNodeType() != 0) return {};
        bodies.push_back(&child);
    }
    return bodies;
}

/// All its paths, each after a "#", for annotations alone.
QString ListForAnnotations(const LitFormerNode& node) {
    QString list;
    const QString paths = node.m_path + u'#' + node.m_formerPaths;
    for (const QString& path : paths.split(u'#', Qt::SkipEmptyParts)) {
        list += u'#' + path;
        if (!path.endsWith(LIT_FOR_ANNOTATIONS)) list += LIT_FOR_ANNOTATIONS;
    }
    return list;
}

/// Finds the nodes that were there before, beginning with those about which there is no doubt.
class Comparison {
public:
    /// An export is a later state of the same document. Others may have no more in common with it
    /// than some names.
    explicit Comparison(bool isExport) : m_bExport(isExport) {}
    void Add(const GroupPair& pair) { m_pairs.push_back(pair); }
    void AddRemoved(const XmlElement& note) { m_formerNotes.emplace(note.attribute(GROUP), note); }
    LitFoundNodes Run() {
        do {
            while (!m_pairs.empty()) {
                const GroupPair pair = m_pairs.back();
                m_pairs.pop_back();
                Read(pair);
            }
        } while (MatchNumbers(true) || (m_bExport && MatchDetached()) || MatchRegrouped(false) ||
                 (m_bExport && MatchBodies()) || MatchNumbers(false) || MatchRegrouped(true) ||
                 (m_bExport &&
                  (MatchRenamed() || MatchReturned() || MatchReplaced() || FollowRenamed())));
        if (m_bExport)
            for (const GroupNodes& group : m_groups) {
                FollowUnited(group);
                for (const auto& [name, nodes] : group.m_parts)
                    CountOn(nodes);
            }
        return Finish();
    }

private:
    struct Strays {
        /// By their kinds and names.
        std::unordered_map<QString, StrayNodes> m_nodes;
        /// They are told apart by their numbers, too.
        bool m_bNumbered;
        /// Of the present and former ones of a kind and name, whatever their numbers.
        std::unordered_map<QString, int> m_counts;

        QString GetKey(bool isActor, const InstanceName& name) const {
            return Comparison::GetKey(isActor, name) +
                   (m_bNumbered ? u'-' + QString::number(name.m_nNumber) : QString());
        }
    };
    /// Groups before what lies in them.
    using StrayOrder = std::vector<std::pair<const StrayNodes*, const StrayNodes::Stray*>>;

    std::vector<Former> ListRemoved(const QString& group) const;
    void Read(const GroupPair& pair);
    void Take(CLitAssyNode& node, const CLitFrame& place, const Former& former,
              const CLitFrame& formerPlace);
    /// Answers whether there were any.
    template <class Find>
    bool TakeAll(const GroupNodes& group, EqualNodes& nodes, const Find& find);
    void MatchPlaces(const GroupNodes& group, EqualNodes& nodes);
    void MatchRemoved(const GroupNodes& group);
    bool MatchNumbers(bool assembliesAlone);
    struct NamesInCommon {
        std::size_t m_nCount;
        /// Of the assembly that has fewer, and of both.
        std::size_t m_nFewer, m_nAll;
    };
    NamesInCommon Compare(CLitAssyNode& assembly, const XmlElement& former) const;
    bool HasPartOf(CLitAssyNode& assembly, const Former& former) const;
    bool HasOtherOrigin(const CLitAssyNode& node, const Former& former);
    bool MatchRegrouped(bool moved);
    const Present* FindReturned(const GroupNodes& group, const Former& former) const;
    bool MatchReturned();
    bool MatchRenamed();
    bool MatchReplaced();
    bool FollowRenamed();
    bool MatchDetached();
    bool MatchBodies();
    void FollowUnited(const GroupNodes& group);
    void CountOn(const EqualNodes& nodes) const;
    LitFoundNodes Finish();
    XmlElement Note(const Former& former, const XmlElement& parent);
    void AddStray(const Former& former, const CLitFrame& group, Strays& strays) const;
    void AddStray(CLitAssyNode& node, const CLitFrame& group, Strays& strays,
                  StrayOrder& order) const;

    static QString GetKey(bool isActor, const InstanceName& name) {
        return (isActor ? u'A' : u'G') + name.m_part;
    }
    /// Before an export the nodes still have the names of their instances.
    InstanceName GetName(const CLitAssyNode& node) const {
        const CLitAssyGroup* const parent = node.GetParent();
        const GroupName group =
            parent ? GroupName{parent->GetDisplayName(), GetValue(*parent, COMPONENT_NAME)}
                   : GroupName();
        const QString component = GetValue(node, COMPONENT_NAME);
        if (m_bExport) return SplitInstance(SplitName(node.GetName(), group), component);
        const QString name = GetValue(node, INSTANCE_NAME);
        return SplitInstance(SplitName(name.isEmpty() ? node.GetDisplayName() : name, group,
                                       GetNumber(node.GetName())),
                             component);
    }
    bool IsKnown(const CLitAssyNode& node) const { return m_known.contains(&node); }
    bool IsTaken(const Former& former) const { return m_taken.contains(former.m_known.m_path); }

    const bool m_bExport;
    LitFormerNodes m_known;
    /// The paths that they had.
    std::unordered_set<QString> m_taken;
    /// To be looked through.
    std::vector<GroupPair> m_pairs;
    std::deque<GroupNodes> m_groups;
    /// New assemblies, and the paths of those that have gone.
    std::map<std::pair<const CLitAssyGroup*, QString>, bool> m_haveOtherOrigins;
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

/// What had gone from the group before.
std::vector<Former> Comparison::ListRemoved(const QString& group) const {
    std::vector<Former> nodes;
    const auto [first, last] = m_formerNotes.equal_range(group);
    for (const auto& [path, note] : std::ranges::subrange(first, last))
        nodes.push_back(ReadFormer(note, note.attribute("Ident"), group));
    return nodes;
}

void Comparison::Read(const GroupPair& pair) {
    GroupNodes& all = m_groups.emplace_back();
    all.m_pair = pair;
    const std::vector<Former> formerNodes = ListFormer(pair.m_former, pair.m_formerPath);
    for (CLitAssyNode& child : pair.m_pGroup->GetChildren()) {
        if (!IsGeometry(child)) continue;
        const InstanceName name = GetName(child);
        EqualNodes& nodes = all.m_parts[name.m_part];
        const int number = name.m_nNumber ? name.m_nNumber : int(nodes.m_numbers.size()) + 1;
        const CLitFrame place = GetPlace(child);
        nodes.m_numbers.insert(number);
        all.m_present.emplace(place.GetOrigin().x, place);
        if (!IsKnown(child)) nodes.m_present.push_back({&child, number, place, GetSize(child)});
    }
    for (const Former& former : formerNodes) {
        const InstanceName name = ReadName(former.m_node, pair.m_former);
        EqualNodes& nodes = all.m_parts[name.m_part];
        const int number = name.m_nNumber ? name.m_nNumber : int(nodes.m_formerNumbers.size()) + 1;
        nodes.m_formerNumbers.insert(number);
        nodes.m_bNumbersWritten |= name.m_bWritten;
        nodes.m_nLastFormer = std::max({nodes.m_nLastFormer, number, GetNumber(former.m_node)});
        all.m_former.emplace(former.m_place.GetOrigin().x, former.m_place);
        if (!IsTaken(former)) nodes.m_former.emplace(number, former);
    }
    all.m_removed = ListRemoved(pair.m_formerPath);
    for (const Former& former : all.m_removed) {
        int& number = all.m_parts[ReadName(former.m_node, pair.m_former).m_part].m_nLastFormer;
        number = std::max(number, GetNumber(former.m_node));
        all.m_formerlyRemoved.emplace(former.m_place.GetOrigin().x, former.m_place);
    }
    // The only body is the same whatever the CAD program or the user calls it. What was done to it
    // was done to the part, and holds for all bodies that this has now. If one of them has its
    // shape, its annotations stay there, and others may be those that had gone before.
    if (formerNodes.size() == 1 && !IsTaken(formerNodes.front()) &&
        formerNodes.front().m_node.rawName() != "CLitAssyGroup") {
        Former former = formerNodes.front();
        std::vector<CLitAssyNode*> bodies = ListBodies(*pair.m_pGroup);
        const auto hasShape = [&](CLitAssyNode* body) {
            return GetSize(*body).IsSame(former.m_size);
        };
        if (std::ranges::any_of(bodies, hasShape)) MatchRemoved(all);
        std::erase_if(bodies, [this](CLitAssyNode* body) { return IsKnown(*body); });
        former.m_known.m_bDivided = bodies.size() > 1;
        if (m_bExport || (bodies.size() == 1 && !pair.m_pGroup->AsRoot()))
            for (CLitAssyNode* const body : bodies) {
                Take(*body, Combine(pair.m_place, GetPlace(*body)), former,
                     Combine(pair.m_formerPlace, former.m_place));
                if (former.m_known.m_bDivided && hasShape(body))
                    m_known.at(body).m_formerPaths += ListForAnnotations(former.m_known);
            }
    }
    for (const auto& [name, nodes] : all.m_parts)
        if (nodes.m_present.size() == 1 && nodes.m_former.size() == 1) {
            const CLitFrame& former = nodes.m_former.begin()->second.m_place;
            all.m_motions.emplace_back().SetMatrix(nodes.m_present.front().m_place.GetMatrix() *
                                                   former.GetInverseMatrix());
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

/// The way of a point that all equal nodes have in common, and those of two axes. They are the same
/// for all that were moved or turned as a whole. Numbers change in the first value alone.
using Change = std::array<sglVec3f, 3>;

/// How often changes differ in another way from those of the neighbours. Where a row was spread,
/// that is once.
int CountSteps(const std::vector<Change>& changes) {
    // Of a millimetre, or of a number.
    constexpr float ROUNDING = 0.5f;
    std::vector<Change> steps{{}};
    for (std::size_t i = 1; i < changes.size(); ++i) {
        Change step;
        std::ranges::transform(changes[i], changes[i - 1], step.begin(), std::minus());
        const auto isSame = [&](const Change& other) {
            return std::ranges::equal(step, other, [](const sglVec3f& a, const sglVec3f& b) {
                return a.distance(b) < ROUNDING;
            });
        };
        if (std::ranges::none_of(steps, isSame)) steps.push_back(step);
    }
    return int(steps.size()) - 1;
}

/// Of equal nodes that were counted anew, one is new, which is 0 in these former numbers, and one
/// has gone. New ones come before or behind the others, and leave them in their order: if that
/// isn't so, it is the same one, which was moved.
void FindMovedNumber(std::vector<int>& numbers, const std::multimap<int, Former>& former) {
    if (numbers.size() != former.size() || std::ranges::count(numbers, 0) != 1) return;
    std::vector<int> others = numbers;
    std::erase(others, 0);
    const bool isBetween = numbers.front() != 0 && numbers.back() != 0;
    if (!isBetween && std::ranges::is_sorted(others)) return;
    const auto gone = std::ranges::find_if(former, [&others](const auto& node) {
        return std::ranges::count(others, node.first) == 0;
    });
    if (gone != former.end()) std::ranges::replace(numbers, 0, gone->first);
}

/// Either equal nodes have kept their numbers, and some were moved, or the CAD program has counted
/// them anew, which leaves no gaps, and each is the one that stood nearest, if it reaches there.
/// What happened is what leaves fewer new ones and fewer steps from one number to the next; in
/// doubt, all are where they were.
void Comparison::MatchPlaces(const GroupNodes& group, EqualNodes& nodes) {
    auto& former = nodes.m_former;
    struct Body {
        sglVec3f m_center, m_size;
    };
    const auto getBody = [](const auto& node) {
        const CLitBBox& box = node.m_size.m_box;
        return Body{node.m_place.PointToGlobal(box.GetCenter()), box.GetSize()};
    };
    const auto findNearest = [](const std::vector<Body>& bodies, const Body& body) {
        const auto getWay = [&](const Body& other) {
            return other.m_center.distance(body.m_center) + other.m_size.distance(body.m_size);
        };
        return std::size_t(std::ranges::min_element(bodies, {}, getWay) - bodies.begin());
    };
    std::ranges::stable_sort(nodes.m_present, {}, &Present::m_nNumber);
    std::vector<decltype(former.begin())> all;
    std::vector<Body> bodies, formerBodies;
    for (const Present& node : nodes.m_present)
        bodies.push_back(getBody(node));
    for (auto next = former.begin(); next != former.end(); ++next) {
        all.push_back(next);
        formerBodies.push_back(getBody(next->second));
    }

    const auto getMotion = [&](const Present& node, const Body& body, const Former& other) {
        const auto turn = [&](const sglVec3f& vector) {
            return node.m_place.VectorToGlobal(other.m_place.VectorToLocal(vector));
        };
        const sglVec3f middle = formerBodies.front().m_center, x(1000, 0, 0), y(0, 1000, 0);
        return Change{body.m_center + turn(middle - getBody(other).m_center) - middle, turn(x) - x,
                      turn(y) - y};
    };
    std::vector<Change> moved, counted, turned{{}};
    std::vector<int> numbers;
    bool isOtherNearer = false, isOtherThere = false;
    for (const Present& node : nodes.m_present) {
        const Body& body = bodies[numbers.size()];
        auto same = former.find(node.m_nNumber), nearest = same;
        if (same != former.end()) moved.push_back(getMotion(node, body, same->second));
        if (!all.empty() && (same == former.end() || !group.StoodThere(node, same->second))) {
            const std::size_t index = findNearest(formerBodies, body);
            const Former& other = all[index]->second;
            const float way = body.m_center.distance(formerBodies[index].m_center);
            const bool isSame = findNearest(bodies, formerBodies[index]) == numbers.size() &&
                                way <= body.m_size.length() + GetRounding(node.m_place) &&
                                IsSamePart(*node.m_pNode, node.m_size, other);
            nearest = isSame ? all[index] : former.end();
        }
        numbers.push_back(nearest == former.end() ? 0 : nearest->first);
        if (numbers.back() == 0) continue;
        counted.push_back({sglVec3f(float(numbers.back() - node.m_nNumber), 0, 0)});
        turned.push_back(getMotion(node, body, nearest->second));
        turned.back().front() -= body.m_center - getBody(nearest->second).m_center;
        if (nearest == same) continue;
        isOtherNearer = true;
        isOtherThere =
            isOtherThere || (group.StoodThere(node, nearest->second) &&
                             (same == former.end() || !group.WasMovedThere(node, same->second)));
    }
    // Numbers that aren't in the names are always counted anew: what stands exactly where another
    // one stood is rather that one, unless it was moved with other parts. Where there were gaps,
    // numbers seldom are.
    const auto isMovedRather = [&] {
        const int stepsMoved = CountSteps(moved) + (isOtherThere && !nodes.m_bNumbersWritten);
        const int stepsCounted =
            CountSteps(counted) + CountSteps(turned) + !AreCountedThrough(nodes.m_formerNumbers);
        return stepsMoved + counted.size() < stepsCounted + moved.size();
    };
    const bool isMoved = isOtherNearer && (!AreCountedThrough(nodes.m_numbers) || isMovedRather());
    if (isOtherNearer && !isMoved) {
        FindMovedNumber(numbers, former);
        for (std::size_t i = 0; i < numbers.size(); ++i)
            nodes.m_present[i].m_nNumber = numbers[i];
    }
    TakeAll(group, nodes, [&](const Present& node) {
        auto [next, end] = former.equal_range(node.m_nNumber);
        while (next != end && !isMoved && !group.StoodThere(node, next->second))
            ++next;
        return next == end ? former.end() : next;
    });
}

/// What had gone is there again.
void Comparison::MatchRemoved(const GroupNodes& group) {
    for (const Former& former : group.m_removed) {
        const InstanceName name = ReadName(former.m_node, group.m_pair.m_former);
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
    const bool isActor = former.m_node.rawName() != "CLitAssyGroup";
    const InstanceName name = ReadName(former.m_node, former.m_node.parent());
    ++strays.m_counts[GetKey(isActor, name)];
    strays.m_nodes[strays.GetKey(isActor, name)].m_former.emplace(
        place.GetOrigin().x, StrayNodes::Stray{place, former.m_size, nullptr, former});
    for (const Former& child : ListFormer(former.m_node, former.m_known.m_path))
        AddStray(child, place, strays);
}

void Comparison::AddStray(CLitAssyNode& node, const CLitFrame& group, Strays& strays,
                          StrayOrder& order) const {
    if (IsKnown(node)) return;
    const CLitFrame place = Combine(group, GetPlace(node));
    const InstanceName name = GetName(node);
    ++strays.m_counts[GetKey(node.IsActor(), name)];
    const auto same = strays.m_nodes.find(strays.GetKey(node.IsActor(), name));
    if (same != strays.m_nodes.end()) {
        const auto added = same->second.m_present.emplace(
            place.GetOrigin().x, StrayNodes::Stray{place, GetSize(node), &node, {}});
        order.emplace_back(&same->second, &added->second);
    }
    if (CLitAssyGroup* const inside = node.AsGroup())
        for (CLitAssyNode& child : inside->GetChildren())
            if (IsGeometry(child)) AddStray(child, place, strays, order);
}

/// The names of what lies in them. Each counts once: many assemblies have the same screws. Parts
/// have none in common.
Comparison::NamesInCommon Comparison::Compare(CLitAssyNode& assembly,
                                              const XmlElement& former) const {
    CLitAssyGroup* const group = assembly.AsGroup();
    if (!group || !IsAssembly(assembly)) return {};
    std::set<QString> names, formerNames;
    for (const XmlElement& child : former)
        if (IsGeometry(child)) formerNames.insert(ReadName(child, former).m_part);
    for (CLitAssyNode& child : group->GetChildren())
        if (IsGeometry(child)) names.insert(GetName(child).m_part);
    const auto common = std::size_t(std::ranges::count_if(
        names, [&](const QString& name) { return formerNames.contains(name); }));
    return {common, std::min(names.size(), formerNames.size()),
            names.size() + formerNames.size() - common};
}

bool Comparison::HasPartOf(CLitAssyNode& assembly, const Former& former) const {
    for (const CLitAssyNode& child : assembly.AsGroup()->GetChildren())
        if (const auto known = m_known.find(&child);
            known != m_known.end() &&
            known->second.m_path.section(u'.', 0, -2) == former.m_known.m_path)
            return true;
    return false;
}

/// One of the screws of a new assembly isn't one of those of an assembly that has gone, unless this
/// was divided or united with others.
bool Comparison::HasOtherOrigin(const CLitAssyNode& node, const Former& former) {
    CLitAssyGroup* group = node.GetParent();
    while (group && !IsAssembly(*group))
        group = group->GetParent();
    if (!group || group->AsRoot() || IsKnown(*group)) return false;
    const auto getGroup = [](const QString& path) { return path.section(u'.', 0, -2); };
    QString path = getGroup(former.m_known.m_path);
    XmlElement formerGroup = former.m_node.parent();
    for (; !path.isEmpty() && !IsAssembly(formerGroup); path = getGroup(path))
        formerGroup = formerGroup.parent();
    if (path.isEmpty() || m_taken.contains(path)) return false;
    const auto [known, isNew] = m_haveOtherOrigins.try_emplace({group, path});
    if (isNew) {
        const NamesInCommon names = Compare(*group, formerGroup);
        known->second = names.m_nCount * 2 <= names.m_nFewer;
    }
    return known->second;
}

/// A part that another group has now stands where it stood in the document. One that was moved,
/// too, is known by its name where no other of that name has stayed.
bool Comparison::MatchRegrouped(bool moved) {
    Strays strays{.m_nodes = {}, .m_bNumbered = moved, .m_counts = {}};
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
            const QString key = GetKey(node.IsActor(), GetName(node));
            if (stayed.contains(key)) continue;
            // Somebody waits for what is pasted, and all of them may have one place.
            constexpr std::size_t MAX_PAIRS = 1'000'000;
            if (!m_bExport && nodes->m_present.size() * nodes->m_former.size() > MAX_PAIRS)
                continue;
            const StrayNodes::Stray* const former =
                moved ? nodes->FindMoved(*stray) : nodes->FindFormer(*stray);
            if (!former || IsTaken(former->m_former)) continue;
            const bool hasEqual = strays.m_counts.at(key) > 2;
            if (moved && hasEqual && HasOtherOrigin(node, former->m_former)) continue;
            Take(node, stray->m_place, former->m_former, former->m_place);
        }
        found.insert(&node);
    }
    return !found.empty();
}

/// Hidden parts may have been moved or changed before they are there again. CAD programs keep their
/// numbers, unless they counted the equal ones anew that had stayed.
const Present* Comparison::FindReturned(const GroupNodes& group, const Former& former) const {
    const InstanceName name = ReadName(former.m_node, group.m_pair.m_former);
    const EqualNodes& nodes = group.m_parts.at(name.m_part);
    const int number = std::max(name.m_nNumber, 1);
    const std::set<int>& stayed = nodes.m_formerNumbers;
    if (IsTaken(former) || stayed.contains(number) ||
        (!stayed.empty() && AreCountedThrough(stayed)))
        return nullptr;
    const auto same = std::ranges::find_if(nodes.m_present, [&](const Present& node) {
        return !IsKnown(*node.m_pNode) && node.m_nNumber == number &&
               IsAssembly(*node.m_pNode) == IsAssembly(former.m_node);
    });
    return same == nodes.m_present.end() ? nullptr : &*same;
}

bool Comparison::MatchReturned() {
    bool isFound = false;
    for (const GroupNodes& group : m_groups)
        for (const Former& former : group.m_removed) {
            const Present* const node = FindReturned(group, former);
            if (!node) continue;
            Take(*node->m_pNode, Combine(group.m_pair.m_place, node->m_place), former,
                 Combine(group.m_pair.m_formerPlace, former.m_place));
            isFound = true;
        }
    return isFound;
}

/// A part that has another name since, or that another one has replaced, stands where it stood. A
/// new assembly may stand there, too, or a part that had gone, which is known by name and shape.
bool Comparison::MatchRenamed() {
    bool isFound = false;
    for (const GroupNodes& group : m_groups) {
        Placed<const Former*> gone;
        for (const auto& [name, nodes] : group.m_parts)
            for (const auto& [number, former] : nodes.m_former)
                if (!IsTaken(former)) gone.emplace(former.m_place.GetOrigin().x, &former);
        if (gone.empty()) continue;
        std::unordered_set<const CLitAssyNode*> returned;
        for (const Former& former : group.m_removed)
            if (const Present* const node = FindReturned(group, former);
                node && node->m_size.IsSame(former.m_size))
                returned.insert(node->m_pNode);
        for (const auto& [name, nodes] : group.m_parts)
            for (const Present& node : nodes.m_present) {
                if (IsKnown(*node.m_pNode)) continue;
                const auto near = GetNear(gone, node.m_place);
                const auto same = std::ranges::find_if(near, [&](const auto& placed) {
                    return IsAssembly(*node.m_pNode) == IsAssembly(placed.second->m_node) &&
                           group.StoodThere(node, *placed.second) &&
                           (!returned.contains(node.m_pNode) ||
                            node.m_size.IsSame(placed.second->m_size));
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

/// A part that was renamed and moved at once is the only one that has gone, and the only new one.
/// Other instances of what has stayed may have gone or come. An assembly may also have got parts or
/// lost some: what was seen to come from it, among several kinds that both have, tells it from a
/// new one with the same screws. They are half of all kinds at least.
bool Comparison::MatchReplaced() {
    bool isFound = false;
    for (const GroupNodes& group : m_groups) {
        std::vector<const Former*> gone;
        std::vector<const Present*> added;
        for (const auto& [name, nodes] : group.m_parts) {
            // All instances of a part have its new name.
            if (!nodes.m_numbers.empty() && !nodes.m_formerNumbers.empty()) continue;
            for (const auto& [number, former] : nodes.m_former)
                if (!IsTaken(former)) gone.push_back(&former);
            for (const Present& node : nodes.m_present)
                if (!IsKnown(*node.m_pNode)) added.push_back(&node);
        }
        if (gone.size() != 1 || added.size() != 1) continue;
        const Former& former = *gone.front();
        const Present& node = *added.front();
        if (IsAssembly(*node.m_pNode) != IsAssembly(former.m_node)) continue;
        const NamesInCommon names = Compare(*node.m_pNode, former.m_node);
        const bool hasAll = names.m_nCount > 1 && names.m_nCount == names.m_nFewer &&
                            names.m_nCount * 2 >= names.m_nAll;
        if (!node.m_size.IsSame(former.m_size) && names.m_nCount * 2 <= names.m_nAll &&
            !(hasAll && HasPartOf(*node.m_pNode, former)))
            continue;
        Take(*node.m_pNode, Combine(group.m_pair.m_place, node.m_place), former,
             Combine(group.m_pair.m_formerPlace, former.m_place));
        isFound = true;
    }
    return isFound;
}

/// Of several equal parts that were renamed and moved at once, those of the former name are the
/// only ones that have gone with their shape, and those of the new one the only ones that have
/// come. They are compared as if the name had stayed.
bool Comparison::FollowRenamed() {
    bool isFound = false;
    for (GroupNodes& group : m_groups) {
        std::vector<EqualNodes*> gone, added;
        for (auto& [name, nodes] : group.m_parts) {
            std::erase_if(nodes.m_present,
                          [this](const Present& node) { return IsKnown(*node.m_pNode); });
            std::erase_if(nodes.m_former,
                          [this](const auto& former) { return IsTaken(former.second); });
            if (nodes.m_numbers.empty() && !nodes.m_former.empty()) gone.push_back(&nodes);
            if (nodes.m_formerNumbers.empty() && !nodes.m_present.empty()) added.push_back(&nodes);
        }
        constexpr std::size_t MAX_PAIRS = 1'000'000;
        if (gone.size() * added.size() > MAX_PAIRS) continue;
        const auto isSame = [](const EqualNodes* nodes, const EqualNodes* others) {
            const Present& node = nodes->m_present.front();
            const Former& former = others->m_former.begin()->second;
            return IsAssembly(*node.m_pNode) == IsAssembly(former.m_node) &&
                   node.m_size.IsSame(former.m_size);
        };
        std::vector<std::pair<EqualNodes*, EqualNodes*>> renamed;
        for (EqualNodes* const nodes : added) {
            const auto isFormer = [&](const EqualNodes* other) { return isSame(nodes, other); };
            const auto former = std::ranges::find_if(gone, isFormer);
            if (former != gone.end() && std::ranges::count_if(gone, isFormer) == 1 &&
                std::ranges::count_if(
                    added, [&](const EqualNodes* other) { return isSame(other, *former); }) == 1)
                renamed.emplace_back(nodes, *former);
        }
        for (const auto& [nodes, former] : renamed) {
            nodes->m_former = std::exchange(former->m_former, {});
            nodes->m_formerNumbers = former->m_formerNumbers;
            nodes->m_bNumbersWritten = former->m_bNumbersWritten;
            nodes->m_nLastFormer = std::max(nodes->m_nLastFormer, former->m_nLastFormer);
            MatchPlaces(group, *nodes);
            isFound = true;
        }
    }
    return isFound;
}

/// A body that is a part of its own now, or was one, has its shape and stands where it stood. The
/// only body of a part is found with that, unless it was among others.
bool Comparison::MatchDetached() {
    struct Body {
        Former m_former;
        /// In the document.
        CLitFrame m_place;
    };
    using Bodies = std::multimap<double, Body>; // by their areas
    Bodies gone, alone;
    const std::function<void(const Former&, const CLitFrame&, Bodies&)> add =
        [&](const Former& former, const CLitFrame& group, Bodies& bodies) {
            if (IsTaken(former)) return;
            const CLitFrame place = Combine(group, former.m_place);
            if (former.m_node.rawName() != "CLitAssyGroup") {
                bodies.emplace(former.m_size.m_fArea, Body{former, place});
                return;
            }
            const std::vector<Former> inside = ListFormer(former.m_node, former.m_known.m_path);
            for (const Former& child : inside)
                add(child, place, inside.size() == 1 ? alone : gone);
        };
    for (const GroupNodes& group : m_groups)
        for (const auto& [name, nodes] : group.m_parts)
            for (const auto& [number, former] : nodes.m_former)
                add(former, group.m_pair.m_formerPlace, gone);

    bool isFound = false;
    const auto find = [&](CLitAssyNode& body, const CLitFrame& place, Bodies& bodies) {
        if (bodies.empty() || IsKnown(body)) return;
        const Size size = GetSize(body);
        const auto near = std::ranges::subrange(bodies.lower_bound(size.m_fArea * 0.999),
                                                bodies.upper_bound(size.m_fArea * 1.001));
        const auto same = std::ranges::find_if(near, [&](const auto& other) {
            return IsSamePlace(place, other.second.m_place) &&
                   size.IsSame(other.second.m_former.m_size);
        });
        if (same == near.end()) return;
        Take(body, place, same->second.m_former, same->second.m_place);
        bodies.erase(same);
        isFound = true;
    };
    const std::function<void(CLitAssyNode&, const CLitFrame&, bool)> visit =
        [&](CLitAssyNode& node, const CLitFrame& group, bool isAlone) {
            if (IsKnown(node)) return;
            const CLitFrame place = Combine(group, GetPlace(node));
            if (node.IsActor()) {
                find(node, place, gone);
                if (!isAlone) find(node, place, alone);
            } else if (CLitAssyGroup* const inside = node.AsGroup()) {
                const bool hasOne = ListBodies(*inside).size() == 1;
                for (CLitAssyNode& child : inside->GetChildren())
                    if (IsGeometry(child)) visit(child, place, hasOne);
            }
        };
    if (!gone.empty() || !alone.empty())
        for (const GroupNodes& group : m_groups)
            for (const auto& [name, nodes] : group.m_parts)
                for (const Present& node : nodes.m_present)
                    visit(*node.m_pNode, group.m_pair.m_place, false);
    return isFound;
}

/// CAD programs count the bodies of a part anew when one has gone: those that have another shape
/// now are the ones to which they come nearest in size.
bool Comparison::MatchBodies() {
    struct Likeness {
        double m_fRatio;
        CLitAssyNode* m_pBody;
        const Former* m_pFormer;
    };
    bool isFound = false;
    for (const GroupNodes& group : m_groups) {
        const GroupPair& pair = group.m_pair;
        std::vector<CLitAssyNode*> bodies = ListBodies(*pair.m_pGroup);
        std::erase_if(bodies, [this](const CLitAssyNode* body) { return IsKnown(*body); });
        if (bodies.empty()) continue;
        std::vector<Former> formerNodes = ListFormer(pair.m_former, pair.m_formerPath);
        std::erase_if(formerNodes, [this](const Former& former) {
            return former.m_node.rawName() == "CLitAssyGroup" || IsTaken(former);
        });
        constexpr std::size_t MAX_PAIRS = 1'000'000;
        if (bodies.size() * formerNodes.size() > MAX_PAIRS) continue;
        std::vector<Likeness> pairs;
        for (CLitAssyNode* const body : bodies) {
            const double area = GetSize(*body).m_fArea;
            for (const Former& former : formerNodes) {
                const auto [less, more] = std::minmax({area, former.m_size.m_fArea});
                pairs.push_back({more > 0 ? less / more : 1, body, &former});
            }
        }
        std::ranges::stable_sort(pairs, std::greater(), &Likeness::m_fRatio);
        for (const auto& [ratio, body, former] : pairs) {
            if (IsKnown(*body) || IsTaken(*former)) continue;
            Take(*body, Combine(pair.m_place, GetPlace(*body)), *former,
                 Combine(pair.m_formerPlace, former->m_place));
            isFound = true;
        }
    }
    return isFound;
}

/// A body that has grown by those that have gone was united with them: their annotations are its
/// own now. It is shown as it was.
void Comparison::FollowUnited(const GroupNodes& group) {
    std::vector<const Former*> gone;
    for (const auto& [name, nodes] : group.m_parts)
        for (const auto& [number, former] : nodes.m_former)
            if (!IsTaken(former) && former.m_node.rawName() != "CLitAssyGroup")
                gone.push_back(&former);
    if (gone.empty()) return;
    std::unordered_map<QString, double> volumes;
    for (const Former& former : ListFormer(group.m_pair.m_former, group.m_pair.m_formerPath))
        volumes.emplace(former.m_known.m_path, former.m_size.m_fVolume);
    for (CLitAssyNode* const body : ListBodies(*group.m_pair.m_pGroup)) {
        const auto known = m_known.find(body);
        const auto own =
            known == m_known.end() ? volumes.end() : volumes.find(known->second.m_path);
        if (own == volumes.end()) continue;
        const Size size = GetSize(*body);
        double added = 0;
        QString paths;
        for (const Former* const former : gone)
            if (size.m_box.Contains(former->m_size.m_box.GetCenter())) {
                added += former->m_size.m_fVolume;
                paths += ListForAnnotations(former->m_known);
            }
        // They may have reached into each other a little.
        if (added > 0 && std::abs(size.m_fVolume - own->second - added) < added / 10)
            known->second.m_formerPaths += paths;
    }
}

/// What is left is new, though its number may be that of a part that has gone.
void Comparison::CountOn(const EqualNodes& nodes) const {
    if (nodes.m_present.empty() || !AreCountedThrough(nodes.m_numbers) ||
        !AreCountedThrough(nodes.m_formerNumbers))
        return;
    int last = std::max(nodes.m_nLastFormer, *nodes.m_numbers.rbegin());
    for (const Present& node : nodes.m_present) {
        const int count = GetName(*node.m_pNode).m_nNumber;
        const QString name = node.m_pNode->GetName(), number = QString::number(count);
        if (!IsKnown(*node.m_pNode) && count <= nodes.m_nLastFormer && name.endsWith(u'-' + number))
            node.m_pNode->SetName(name.chopped(number.size()) + QString::number(++last));
    }
}

LitFoundNodes Comparison::Finish() {
    LitFoundNodes found;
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
    for (const char* const name : {INSTANCE_NAME, COMPONENT_NAME, "Actor.Name", "Actor.Location",
                                   "Actor.Prop.Volume", "Actor.Prop.Area"})
        values.appendCopy(node.child("Neutral").child(name));
    note.appendElement("MeshAttributes").appendCopy(node.child("MeshAttributes").child("BBox"));
    const QString& path = former.m_known.m_path;
    for (const std::vector<Former>& children : {ListFormer(node, path), ListRemoved(path)})
        for (const Former& child : children)
            if (!IsTaken(child)) Note(child, note);
    return note;
}

/// As documents hold them, but only what tells which they are.
void WriteNode(CLitAssyNode& node, const XmlElement& element) {
    const XmlElement values = element.appendElement("Neutral");
    const auto setValue = [&](const char* name, const QString& value) {
        if (!value.isEmpty()) values.appendElement(name).setAttribute("Value", value);
    };
    for (const char* const name : {INSTANCE_NAME, COMPONENT_NAME})
        setValue(name, GetValue(node, name));
    setValue("Actor.Name", node.GetDisplayName());
    CLitLocation location;
    location.SetFrame(GetPlace(node), false);
    CLitPropLocation place(u"Actor.Location");
    place.SetValue(location);
    place.WriteXml(values);
    CLitAssyGroup* const group = node.AsGroup();
    if (!group) return;
    if (const CLitKAssyGroup* const placed = node.AsKGroup())
        element.setAttribute("NodeType", QString::number(placed->GetNodeType()));
    if (CLitActor* const part = node.AsActor()) {
        setValue("Actor.Prop.Volume", QString::number(group->GetVolume()));
        setValue("Actor.Prop.Area", QString::number(group->GetArea()));
        const CLitBBox bound = part->GetDrawablesBound();
        if (!bound.isEmpty()) {
            const XmlElement box = element.appendElement("MeshAttributes").appendElement("BBox");
            for (const auto& [name, corner] : {std::pair(u"Min", bound.min), {u"Max", bound.max}}) {
                CLitPropVect vector(name);
                vector.SetValue(corner);
                vector.WriteXml(box);
            }
        }
    }
    for (CLitAssyNode& child : group->GetChildren())
        if (IsGeometry(child)) {
            const XmlElement inside =
                element.appendElement(child.IsActor() ? "CLitActorMesh" : "CLitAssyGroup");
            inside.setAttribute("Ident", child.GetPathName());
            WriteNode(child, inside);
        }
}

} // namespace

platform::XmlDocument LitFoundNodes::NameGroups() const {
    for (const auto& [group, note] : m_removed)
        if (!group->AsRoot()) note.setAttribute(GROUP, group->GetIdent());
    return m_notes;
}

CLitIO::IdentifierTable LitFoundNodes::ListIdentifiers() const {
    CLitIO::IdentifierTable used;
    for (const auto& [node, same] : m_nodes)
        used.try_emplace(same.m_identifier, 1);
    for (const auto& [group, note] : m_removed)
        used.try_emplace(note.attribute("Ident"), 1);
    return used;
}

LitFoundNodes FindFormerNodes(const XmlElement& document, CLitAssyGroup& root) {
    Comparison comparison(true);
    for (const XmlElement& note : document.child(LIT_REMOVED_NODES))
        comparison.AddRemoved(note);
    for (const XmlElement& section : document)
        if (const XmlElement tree = section.child("CLitAssyRoot"))
            comparison.Add({tree, &root, {}, GetPlace(tree), GetPlace(root)});
    return comparison.Run();
}

void WriteNodes(CLitAssyGroup& root, const XmlElement& tree) { WriteNode(root, tree); }

LitFormerNodes FindWrittenNodes(const XmlElement& tree, CLitAssyGroup& root) {
    Comparison comparison(false);
    comparison.Add({tree, &root, {}, GetPlace(tree), GetPlace(root)});
    return comparison.Run().m_nodes;
}
