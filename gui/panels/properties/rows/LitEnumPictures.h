#pragma once

#include <QIcon>
#include <QSize>
#include <QString>

#include <cstdint>

/// The pictures before the items of an enumeration: `resources/icons/choices/<set>-<value>.svg`.
struct LitEnumPictures {
    /// By the property's key; null for an enumeration without pictures.
    static const LitEnumPictures* Find(const QString& key);

    QIcon GetIcon(std::uint32_t value) const;

    const char* m_pSet;
    QSize m_size;
};

/// The image numbers of this enumeration's items are those of line patterns.
bool HasLinePatterns(const QString& key);
