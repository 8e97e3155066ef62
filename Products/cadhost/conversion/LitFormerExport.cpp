#include "Products/cadhost/conversion/LitFormerExport.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "platform/Xml.h"

#include <QRegularExpression>
#include <QTemporaryDir>

#include <algorithm>
#include <optional>
#include <set>

using platform::XmlElement;

namespace {

struct Instance {
    CLitKAssyGroup* m_pNode;
    int m_nNumber;
};

/// An identifier up to its number, and that. Nothing for those that aren't numbered.
std::optional<std::pair<QString, int>> SplitIdentifier(const QString& identifier) {
    // The mark of the group may follow.
    static const QRegularExpression s_numbered(QStringLiteral("^(.*-)(\\d{1,9})(_[0-9a-f]{8})?$"));
    const QRegularExpressionMatch match = s_numbered.match(identifier);
    if (!match.hasMatch()) return {};
    return std::pair(match.captured(1), match.captured(2).toInt());
}

QString MakeIdentifier(CLitAssyNode& node) {
    const QString name = node.GetName();
    CLitIO::IdentifierTable none;
    CLitSceneManager::AssignIdents(&node, false, none);
    const QString identifier = node.GetName();
    node.SetName(name);
    return identifier;
}

/// But for what is lost when a document is written.
bool IsSamePlace(const CLitFrame& a, const CLitFrame& b) {
    constexpr float MILLIMETRES = 0.01f, ANGLE = 0.001f;
    return a.GetOrigin().distance(b.GetOrigin()) <=
               std::max(MILLIMETRES, a.GetOrigin().length() * 1e-5f) &&
           a.GetXAxis().distance(b.GetXAxis()) <= ANGLE &&
           a.GetYAxis().distance(b.GetYAxis()) <= ANGLE;
}

/// Where numbers stay with their instances, those that have gone leave gaps.
bool AreCountedAnew(const std::vector<Instance>& instances,
                    const std::map<int, CLitFrame>& former) {
    std::set<int> numbers;
    for (const Instance& instance : instances)
        numbers.insert(instance.m_nNumber);
    return *numbers.begin() == 1 && *numbers.rbegin() == int(instances.size()) &&
           !std::ranges::equal(numbers, former, {}, {}, &std::pair<const int, CLitFrame>::first);
}

} // namespace

LitFormerExport::LitFormerExport(const QString& path) {
    const QTemporaryDir folder;
    QString file = path;
    if (CLitIO::GetExtension(path).toLower() != u"vrkxml" &&
        CLitVRKReader::UnpackEntry(path, QString::fromUtf16(LIT_ENTRY_XML), folder.path(), {},
                                   file) != CLitVRKReader::LIT_UNPACKED)
        return;
    platform::XmlDocument document;
    if (!document.load(file)) return;
    for (const XmlElement& section : document.documentElement())
        if (const XmlElement root = section.child("CLitAssyRoot")) Read(root, {});
}

void LitFormerExport::Read(const XmlElement& group, const QString& identifier) {
    for (const XmlElement& child : group) {
        const QString name = child.attribute("Ident");
        if (name.isEmpty()) continue;
        if (const auto numbered = SplitIdentifier(name)) {
            CLitPropLocation place(u"Actor.Location");
            place.ReadXml(child.child("Neutral"), {});
            m_instances[identifier][numbered->first][numbered->second] =
                place.GetValue().GetFrame();
        }
        Read(child, identifier.isEmpty() ? name : identifier + u'.' + name);
    }
}

void LitFormerExport::KeepNumbers(CLitAssyGroup& group) const {
    const auto former = m_instances.find(group.AsRoot() ? QString() : group.GetIdent());
    if (former == m_instances.end()) return;
    std::map<QString, std::vector<Instance>> present;
    for (CLitAssyNode& child : group.GetChildren())
        if (const auto numbered = SplitIdentifier(MakeIdentifier(child));
            numbered && child.AsKGroup() &&
            child.GetName().endsWith(u'-' + QString::number(numbered->second)))
            present[numbered->first].push_back({child.AsKGroup(), numbered->second});

    for (auto& [part, instances] : present) {
        const auto known = former->second.find(part);
        if (known == former->second.end()) continue;
        const Places& places = known->second;
        if (!AreCountedAnew(instances, places)) continue;
        std::set<int> taken;
        int next = std::max(places.rbegin()->first, int(instances.size())) + 1;
        const auto take = [&](const Instance& instance, int number) {
            taken.insert(number);
            const QString name = instance.m_pNode->GetName();
            instance.m_pNode->SetName(name.left(name.lastIndexOf(u'-') + 1) +
                                      QString::number(number));
            return true;
        };
        const auto isThere = [&](const Instance& instance, const Places::value_type& place) {
            return !taken.contains(place.first) &&
                   IsSamePlace(place.second, instance.m_pNode->GetLocalFrame());
        };
        // Several may stand at one place.
        std::erase_if(instances, [&](const Instance& instance) {
            const auto own = places.find(instance.m_nNumber);
            return own != places.end() && isThere(instance, *own) && take(instance, own->first);
        });
        std::erase_if(instances, [&](const Instance& instance) {
            const auto place = std::ranges::find_if(
                places, [&](const auto& other) { return isThere(instance, other); });
            return place != places.end() && take(instance, place->first);
        });
        // Those that were moved or added. No number of a part that has gone comes back.
        for (const Instance& instance : instances) {
            const int own = instance.m_nNumber;
            const bool isFree =
                !taken.contains(own) && (places.contains(own) || own > places.rbegin()->first);
            take(instance, isFree ? own : next++);
        }
    }
}
