#include "Products/cadhost/conversion/LitFormerExport.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitVersionHistory.h"
#include "engine/storage/package/LitVRKPackage.h"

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

/// "Screw-2" is the second instance of "Screw".
struct InstanceName {
    QString m_part;
    /// 0 for none.
    int m_nNumber = 0;
};

/// One of the equal nodes of a group.
struct Present {
    CLitAssyNode* m_pNode;
    int m_nNumber;
    CLitFrame m_place;
};
struct Former {
    XmlElement m_node;
    QString m_identifier;
    CLitFrame m_place;
};
struct EqualNodes {
    std::vector<Present> m_present;
    /// By the numbers that the CAD program gave them.
    std::multimap<int, Former> m_former;
};

/// The nodes that were there before.
struct KnownNodes {
    void Add(const Present& node, const Former& former) {
        m_identifiers.emplace(node.m_pNode, former.m_identifier);
        if (CLitAssyGroup* const group = node.m_pNode->AsGroup())
            m_groups.emplace_back(former.m_node, group);
    }

    LitFormerExport::Identifiers m_identifiers;
    /// What they were, and what they are: to be looked through.
    std::vector<std::pair<XmlElement, CLitAssyGroup*>> m_groups;
};

InstanceName SplitName(QString name) {
    // The first body is called after its part when there is no other.
    static const QRegularExpression s_firstBody(QStringLiteral("-body-1(?=$|_\\d+$)"));
    static const QRegularExpression s_numbered(QStringLiteral("^(.*)-(\\d{1,9})$"));
    name.remove(s_firstBody);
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

InstanceName GetName(const XmlElement& node) {
    const XmlElement values = node.child("Neutral");
    // The user may have given it another name, or the export one without a number.
    QString text = values.child("Meta.BKInstanceName").attribute("Value");
    if (text.isEmpty()) text = values.child("Actor.Name").attribute("Value");
    InstanceName name = SplitName(text);
    if (name.m_nNumber == 0 && name.m_part == text) name.m_nNumber = GetNumber(node);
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

/// What stands in a group now, and what stood there.
struct GroupNodes {
    /// By the names of their parts.
    std::unordered_map<QString, EqualNodes> m_parts;
    Placed<CLitFrame> m_present, m_former;
};

/// Where numbers stay with their instances, those that have gone leave gaps.
bool AreCountedThrough(const std::set<int>& numbers) {
    return !numbers.empty() && *numbers.begin() == 1 && *numbers.rbegin() == int(numbers.size());
}

/// Some programs count the instances of a part anew each time: there the places tell which is
/// which.
void MatchNodes(EqualNodes& nodes, KnownNodes& known) {
    auto& [present, former] = nodes;
    if (former.empty()) return;
    std::set<int> numbers, formerNumbers;
    for (const Present& node : present)
        numbers.insert(node.m_nNumber);
    int lastFormer = 0;
    for (const auto& [number, node] : former) {
        formerNumbers.insert(number);
        lastFormer = std::max({lastFormer, number, GetNumber(node.m_node)});
    }
    const bool mayBeCountedAnew = AreCountedThrough(numbers);

    const auto take = [&](const auto& find) {
        std::erase_if(present, [&](const Present& node) {
            const auto found = find(node);
            if (found == former.end()) return false;
            known.Add(node, found->second);
            former.erase(found);
            return true;
        });
    };
    const auto isThere = [](const Present& node, const Former& other) {
        return IsSamePlace(other.m_place, node.m_place);
    };
    take([&](const Present& node) {
        auto [next, end] = former.equal_range(node.m_nNumber);
        while (next != end && !isThere(node, next->second))
            ++next;
        return next == end ? former.end() : next;
    });
    if (mayBeCountedAnew)
        take([&](const Present& node) {
            return std::ranges::find_if(
                former, [&](const auto& other) { return isThere(node, other.second); });
        });
    take([&](const Present& node) { return former.find(node.m_nNumber); });

    // What is left is new, though its number may be that of a part that has gone.
    if (!mayBeCountedAnew || !AreCountedThrough(formerNumbers)) return;
    int last = std::max(lastFormer, *numbers.rbegin());
    for (const Present& node : present) {
        const QString name = node.m_pNode->GetName(), number = QString::number(node.m_nNumber);
        if (node.m_nNumber <= lastFormer && name.endsWith(u'-' + number))
            node.m_pNode->SetName(name.chopped(number.size()) + QString::number(++last));
    }
}

/// Labels and the like may have the name of a part.
bool IsGeometry(const XmlElement& node) {
    return node.rawName() == "CLitAssyGroup" || node.rawName() == "CLitActorMesh";
}

/// Of all that a node holds, whatever it is called.
struct Size {
    double m_fVolume = 0;
    double m_fArea = 0;

    void Add(const Size& other) {
        m_fVolume += std::max(other.m_fVolume, 0.0);
        m_fArea += std::max(other.m_fArea, 0.0);
    }
    bool IsSame(const Size& other) const {
        const auto isSame = [](double a, double b) { return std::abs(a - b) <= 1e-4 * a; };
        return m_fArea > 0 && isSame(m_fArea, other.m_fArea) && isSame(m_fVolume, other.m_fVolume);
    }
};

Size GetSize(const XmlElement& node) {
    const XmlElement values = node.child("Neutral");
    Size size;
    size.Add({values.child("Actor.Prop.Volume").attribute("Value").toDouble(),
              values.child("Actor.Prop.Area").attribute("Value").toDouble()});
    for (const XmlElement& child : node)
        if (IsGeometry(child)) size.Add(GetSize(child));
    return size;
}

Size GetSize(CLitAssyNode& node) {
    Size size;
    const CLitAssyGroup* const group = node.AsGroup();
    if (!group) return size;
    size.Add({group->GetVolume(), group->GetArea()});
    for (CLitAssyNode& child : group->GetChildren())
        size.Add(GetSize(child));
    return size;
}

/// A part that has another name since, or that another one has replaced, stands where it stood. In
/// some models all parts have one place: there it is also as large.
void MatchRenamed(const GroupNodes& all, KnownNodes& known) {
    Placed<std::pair<Size, const Former*>> gone;
    for (const auto& [name, nodes] : all.m_parts)
        for (const auto& [number, former] : nodes.m_former)
            gone.emplace(former.m_place.GetOrigin().x, std::pair(GetSize(former.m_node), &former));
    if (gone.empty()) return;
    for (const auto& [name, nodes] : all.m_parts)
        for (const Present& node : nodes.m_present) {
            const Size size = GetSize(*node.m_pNode);
            const bool isAlone =
                !HasSeveral(all.m_present, node.m_place) && !HasSeveral(all.m_former, node.m_place);
            const auto near = GetNear(gone, node.m_place);
            const auto same = std::ranges::find_if(near, [&](const auto& placed) {
                const auto& [formerSize, former] = placed.second;
                return (isAlone || size.IsSame(formerSize)) &&
                       IsSamePlace(former->m_place, node.m_place);
            });
            if (same == near.end()) continue;
            known.Add(node, *same->second.second);
            gone.erase(same);
        }
}

GroupNodes CollectNodes(const XmlElement& former, const CLitAssyGroup& group) {
    GroupNodes all;
    for (CLitAssyNode& child : group.GetChildren()) {
        const InstanceName name = SplitName(child.GetName());
        std::vector<Present>& present = all.m_parts[name.m_part].m_present;
        const CLitKAssyGroup* const placed = child.AsKGroup();
        present.push_back({&child, name.m_nNumber ? name.m_nNumber : int(present.size()) + 1,
                           placed ? placed->GetLocalFrame() : CLitFrame()});
        all.m_present.emplace(present.back().m_place.GetOrigin().x, present.back().m_place);
    }
    std::unordered_set<QString> identifiers;
    int count = 0;
    for (const XmlElement& child : former) {
        if (!child.hasAttribute("Ident")) continue;
        // Older documents have equal ones, which get numbers when they are read.
        const QString own = child.attribute("Ident");
        QString identifier = own;
        for (int number = ++count; !identifiers.insert(identifier).second; ++number)
            identifier = LitAppendNumber(own, number);
        if (!IsGeometry(child)) continue;
        const InstanceName name = GetName(child);
        auto& nodes = all.m_parts[name.m_part].m_former;
        const auto added = nodes.emplace(name.m_nNumber ? name.m_nNumber : int(nodes.size()) + 1,
                                         Former{child, identifier, GetPlace(child)});
        all.m_former.emplace(added->second.m_place.GetOrigin().x, added->second.m_place);
    }
    return all;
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

LitFormerExport::Identifiers LitFormerExport::FindIdentifiers(CLitAssyGroup& root) const {
    KnownNodes known;
    for (const XmlElement& section : m_document.documentElement())
        if (const XmlElement tree = section.child("CLitAssyRoot"))
            known.m_groups.emplace_back(tree, &root);
    while (!known.m_groups.empty()) {
        const auto [former, group] = known.m_groups.back();
        known.m_groups.pop_back();
        GroupNodes all = CollectNodes(former, *group);
        for (auto& [name, nodes] : all.m_parts)
            MatchNodes(nodes, known);
        MatchRenamed(all, known);
    }
    return std::move(known.m_identifiers);
}
