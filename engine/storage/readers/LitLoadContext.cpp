#include "engine/storage/readers/LitLoadContext.h"

// A file may be read into a group, or beside nodes that have the names of its own. What it says of
// its objects is then translated into their identifiers in the document.

QString LitRenameTopNode(const QString& identifier,
                         const std::map<QString, QString, std::less<>>& names) {
    if (names.empty()) return identifier;
    for (qsizetype end = identifier.size(); end > 0; end = identifier.lastIndexOf(u'.', end - 1))
        if (const auto name = names.find(QStringView(identifier).first(end)); name != names.end())
            return name->second + identifier.sliced(end);
    return identifier;
}

QString CLitLoadContext::GetFullPath(const QString& identifier) const {
    if (identifier == u"-1") return m_identifierPrefix.isEmpty() ? identifier : m_identifierPrefix;
    const QString path = LitRenameTopNode(identifier, m_nodeNames);
    return m_identifierPrefix.isEmpty() ? path : m_identifierPrefix + u'.' + path;
}
