/*
 * Keeps in the file's XML which annotations stayed behind and which places only follow from a
 * linked document, and decides from that whether a place is taken over. ReadLeftBehind and
 * ReadPlaces fill two members keyed by object pointer, which Follows then looks up. A list that is
 * absent differs from an empty one: without it, no annotation that lacks a place gets one.
 */
#include "engine/scene/group/LitTakenAlong.h"

#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "Fennix/property/LitPropIDServer.h"

#include <QStringList>

static constexpr char LEFT_BEHIND[] = "LeftBehind";

LitTakenAlong::LeftBehind LitTakenAlong::GetLeftBehind(const platform::XmlElement& list) {
    if (!list.hasAttribute(LEFT_BEHIND)) return {};
    const QStringList idents = list.attribute(LEFT_BEHIND).split(u'#', Qt::SkipEmptyParts);
    return std::set(idents.begin(), idents.end());
}

void LitTakenAlong::SetLeftBehind(const platform::XmlElement& list, const LeftBehind& idents) {
    if (idents)
        list.setAttribute(LEFT_BEHIND, QStringList(idents->begin(), idents->end()).join(u'#'));
}

void LitTakenAlong::AddMissing(std::set<QString>& idents, const LeftBehind& former,
                               CLitAssyGroup& root) {
    std::vector<CLitAssyNode*> nodes;
    root.CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes) {
        const CLitAssyGroup* const group = node->AsGroup();
        if (!group || !LitLacksContent(*group)) continue;
        const QString ident = group->GetIdent(), below = ident + u'.';
        if (!former || former->contains(ident)) {
            idents.insert(ident);
            continue;
        }
        // The set is sorted, so the entries with this prefix stand together: for the document 3
        // these are 3.1 and 3.2, while 31 fails on the dot.
        for (auto known = former->lower_bound(below);
             known != former->end() && known->startsWith(below); ++known)
            idents.insert(*known);
    }
}

void LitTakenAlong::ReadLeftBehind(
    const platform::XmlElement& list,
    const std::function<std::vector<CLitModifiable*>(const QString&)>& find) {
    // Returning before emplace keeps m_leftBehind unset, which Follows takes as not knowing.
    const LeftBehind idents = GetLeftBehind(list);
    if (!idents) return;
    m_leftBehind.emplace();
    for (const QString& ident : *idents)
        for (const CLitModifiable* const object : find(ident))
            m_leftBehind->insert(object);
}

void LitTakenAlong::ReadPlaces(const platform::XmlElement& element,
                               const CLitModifiable& annotation) {
    for (const QString& name : element.attribute(PLACES).split(u' ', Qt::SkipEmptyParts))
        m_places[&annotation].insert(CLitPropIDServer::Instance().GetID(name));
}

// One entry covers all that hangs below it, hence the walk up. The list must exist; Follows checks
// that first.
bool LitTakenAlong::IsLeftBehind(const CLitAssyNode& annotation) const {
    for (const CLitAssyNode* node = &annotation; node; node = node->GetParent())
        if (m_leftBehind->contains(node)) return true;
    return false;
}

bool LitTakenAlong::Follows(const CLitAssyNode& annotation, std::int32_t id, bool hasPlace) const {
    if (!hasPlace) return m_leftBehind && !IsLeftBehind(annotation);
    const auto places = m_places.find(&annotation);
    return places != m_places.end() && places->second.contains(id);
}
