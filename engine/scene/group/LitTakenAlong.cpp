#include "engine/scene/group/LitTakenAlong.h"

#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/scene/group/LitMissingContent.h"
#include "Fennix/property/LitPropIDServer.h"

#include <QStringList>

static constexpr char LEFT_BEHIND[] = "LeftBehind";

void LitTakenAlong::WriteLeftBehind(const platform::XmlElement& list,
                                    const std::set<QString>& idents, CLitAssyGroup& root) {
    // Nobody knows which ones are missing.
    if (LitListLinkedDocuments(root).empty() || LitHasMissingContent(root)) return;
    list.setAttribute(LEFT_BEHIND, QStringList(idents.begin(), idents.end()).join(u'#'));
}

void LitTakenAlong::ReadLeftBehind(
    const platform::XmlElement& list,
    const std::function<std::vector<CLitModifiable*>(const QString&)>& find) {
    if (!list.hasAttribute(LEFT_BEHIND)) return;
    m_leftBehind.emplace();
    for (const QString& ident : list.attribute(LEFT_BEHIND).split(u'#', Qt::SkipEmptyParts))
        for (const CLitModifiable* const annotation : find(ident))
            m_leftBehind->insert(annotation);
}

void LitTakenAlong::ReadPlaces(const platform::XmlElement& element,
                               const CLitModifiable& annotation) {
    for (const QString& name : element.attribute(PLACES).split(u' ', Qt::SkipEmptyParts))
        m_places[&annotation].insert(CLitPropIDServer::Instance().GetID(name));
}

bool LitTakenAlong::Follows(const CLitModifiable& annotation, std::int32_t id,
                            bool hasPlace) const {
    if (!hasPlace) return m_leftBehind && !m_leftBehind->contains(&annotation);
    const auto places = m_places.find(&annotation);
    return places != m_places.end() && places->second.contains(id);
}
