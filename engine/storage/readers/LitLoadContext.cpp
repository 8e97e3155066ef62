#include "engine/storage/readers/LitLoadContext.h"

// A file may be read into a group, or beside nodes that have the names of its own. What it says of
// its objects is then translated into their identifiers in the document.

QString CLitLoadContext::GetFullPath(const QString& identifier) const {
    if (identifier == u"-1") return m_identifierPrefix.isEmpty() ? identifier : m_identifierPrefix;
    const QStringView top =
        QStringView(identifier)
            .first(identifier.contains(u'.') ? identifier.indexOf(u'.') : identifier.size());
    const auto name = m_nodeNames.find(top);
    const QString path =
        name == m_nodeNames.end() ? identifier : name->second + identifier.sliced(top.size());
    return m_identifierPrefix.isEmpty() ? path : m_identifierPrefix + u'.' + path;
}
