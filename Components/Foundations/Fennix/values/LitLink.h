#pragma once

#include <QString>

#include <cstdint>

/// What a click on an object opens: a link of the document such as "view://", an address or a file.
class CLitLink {
public:
    CLitLink() = default;
    explicit CLitLink(const QString& value, bool autoLink = true)
        : m_strValue(value), m_bAutoLink(autoLink) {}

    CLitLink& Assign(const CLitLink& other) { return *this = other; }

    bool IsDefined() const { return !m_strValue.isEmpty(); }
    bool IsEqual(const CLitLink& other) const {
        return m_strValue == other.m_strValue && m_bAutoLink == other.m_bAutoLink &&
               m_bResourcePack == other.m_bResourcePack;
    }
    bool operator==(const CLitLink& other) const { return IsEqual(other); }

    QString m_strValue;
    /// The player follows the link by itself.
    bool m_bAutoLink = true;
    /// The file it names travels in the document's package.
    bool m_bResourcePack = true;
};
