#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// A copy of a document file that a control keeps among its settings, so that the page which holds
/// it needs no other file.
struct LitPackedDocument {
    /// Where the file lay when it was packed.
    QString m_path;
    QByteArray m_content;

    /// Nothing when the file can't be read.
    static std::optional<LitPackedDocument> FromFile(const QString& path);

    /// As bytes, and as text: their Base64 form with two characters in a unit. Both are read in the
    /// form of older controls, too: the path in one byte a character, one character a unit.
    /// @{
    QByteArray ToBytes() const;
    static std::optional<LitPackedDocument> FromBytes(const QByteArray& bytes);
    QString ToText() const;
    static std::optional<LitPackedDocument> FromText(const QString& text);
    /// @}

    /// It is of a kind that is opened.
    bool IsKnown() const;
    /// Writes a file into the folder. Empty when that fails, and for one that isn't known.
    QString Unpack(const QString& folder) const;
};
