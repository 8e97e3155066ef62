/*
 * Keeps names for the content of linked groups, filed under the outermost linked group and the
 * content's path inside it. Set stores a name and Take looks it up by the same path. Names from a
 * file wait in m_read until OnGroupRead hands them to their group, and m_awaited holds those not
 * yet taken. AddNames instead pairs the names of another section with those known here, for the
 * load context.
 */
#include "engine/document/managers/LitContentNames.h"

#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "platform/Xml.h"

#include <utility>

using platform::XmlElement;

namespace {

constexpr char CONTENT[] = "LinkedContent";
constexpr char NAME[] = "Name";

// Climbs to the top without stopping at the first hit: for C inside B inside A, with A and B
// linked, it gives A. If no group above is linked, the group itself is returned, linked or not.
CLitAssyGroup& FindOutermostLinked(CLitAssyGroup& group) {
    CLitAssyGroup* found = &group;
    for (CLitAssyGroup* above = group.GetParent(); above; above = above->GetParent())
        if (!above->GetInstanceOfPath().isEmpty()) found = above;
    return *found;
}

// Relies on a group's ident beginning with that of the group above it. With linked at 1.4, group
// at 1.4.2 and own 7, the result is .2.7; for the linked group itself it is .7.
QString GetPathIn(const CLitAssyGroup& linked, const CLitAssyGroup& group, const QString& own) {
    return group.GetIdent().sliced(linked.GetIdent().size()) + u'.' + own;
}

} // namespace

LitContentNames::Names& LitContentNames::GetNames(CLitAssyGroup& linked) {
    Content& content = m_contents[&linked];
    // The key is a bare address, which a new group can receive after the former one is gone. The
    // handle reveals that, and the entry then starts again without names.
    if (!content.m_group || !content.m_group->GetTarget())
        content = {LitMake<CLitHandle>(&linked), {}};
    return content.m_names;
}

QString LitContentNames::Take(CLitAssyGroup& group, const QString& own) {
    CLitAssyGroup& linked = FindOutermostLinked(group);
    const Names& names = GetNames(linked);
    const auto name = names.find(GetPathIn(linked, group, own));
    if (name == names.end()) return {};
    // The name is no longer awaited but stays in the table, so asking again gives the same one.
    m_awaited.remove(name->second);
    return name->second;
}

void LitContentNames::Set(CLitAssyGroup& group, const QString& own, const QString& name) {
    CLitAssyGroup& linked = FindOutermostLinked(group);
    GetNames(linked)[GetPathIn(linked, group, own)] = name;
}

void LitContentNames::WriteXml(const XmlElement& section, const CLitAssyNode& root) const {
    // So that the same document gives the same file.
    std::map<QString, const Names*> sorted;
    // Entries are left out if their group is gone or stands under another root. The key is
    // followed only once the handle has shown that its target exists.
    for (const auto& [group, content] : m_contents)
        if (auto* const node = dynamic_cast<CLitAssyNode*>(content.m_group->GetTarget());
            node && node->GetRoot() == &root)
            sorted.emplace(group->GetIdent(), &content.m_names);
    for (const auto& [ident, names] : sorted) {
        const XmlElement element = section.appendElement(CONTENT);
        element.setAttribute("Group", ident);
        for (const auto& [own, name] : *names) {
            const XmlElement entry = element.appendElement(NAME);
            entry.setAttribute("Own", own);
            entry.setAttribute("Value", name);
        }
    }
}

void LitContentNames::ReadXml(const XmlElement& section) {
    for (const XmlElement& element : section.children(CONTENT))
        for (const XmlElement& entry : element.children(NAME)) {
            const QString name = entry.attribute("Value");
            // Of two entries with the same value, only the first counts while the name is awaited.
            if (name.isEmpty() || m_awaited.contains(name)) continue;
            m_read[element.attribute("Group")][entry.attribute("Own")] = name;
            m_awaited.insert(name);
        }
}

void LitContentNames::OnGroupRead(CLitAssyGroup& group) {
    const auto names = m_read.find(group.GetIdent());
    if (names == m_read.end()) return;
    // Replaces whatever the group had. The entry is then erased, so a second call for this ident
    // changes nothing.
    GetNames(group) = std::move(names->second);
    m_read.erase(names);
}

void LitContentNames::AddNames(const XmlElement& section, const CLitObjGlobalServer& server,
                               CLitLoadContext& context) {
    for (const XmlElement& element : section.children(CONTENT)) {
        auto* const group = dynamic_cast<CLitAssyGroup*>(
            server.FindModifiable(context.GetFullPath(element.attribute("Group"))));
        if (!group) continue;
        CLitAssyGroup& linked = FindOutermostLinked(*group);
        // The group may lie inside a larger linked group here, so its entries need the way down to
        // it in front: .2 and an entry .7 give .2.7, the form that GetPathIn makes.
        const QString way = group->GetIdent().sliced(linked.GetIdent().size());
        const Names& names = GetNames(linked);
        for (const XmlElement& entry : element.children(NAME))
            if (const auto name = names.find(way + entry.attribute("Own")); name != names.end())
                context.m_names.emplace(entry.attribute("Value"), name->second);
    }
}
