#pragma once

#include <QString>

/// Tells the file of a product from others of the same name. Documents keep it, and strangers read
/// those: it doesn't say in which folder the file lay.
class LitProductFile {
public:
    /// The file that lies there; none for an empty path.
    explicit LitProductFile(const QString& path);
    /// As ToText has written it. Older documents only have the name.
    static LitProductFile FromText(const QString& text);
    QString ToText() const;

    bool IsNone() const { return m_name.isEmpty(); }
    /// It has been changed since, or has been moved together with the document.
    bool IsSame(const LitProductFile& other) const;

private:
    QString m_name;
    /// Hashes; empty where they aren't known.
    /// @{
    QString m_place;
    QString m_content;
    /// @}
};
