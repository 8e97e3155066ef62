#pragma once

#include <QString>

#include <functional>
#include <optional>

class CLitModifiable;

/// Null when nothing is called so.
using LitFindTarget = std::function<CLitModifiable*(const QString& target)>;

/// "$(target#key)" in a text: a property of another object. The target is what names the object,
/// which may hold brackets and "#", too, or says how many levels above it stands.
struct LitTextReference {
    static constexpr QStringView START = u"$(";

    QStringView m_target;
    QStringView m_key;
    /// Of the whole reference.
    qsizetype m_nLength = 0;
    /// Null when the target names none.
    CLitModifiable* m_pObject = nullptr;
    /// How far above the text's own object the other one stands, if the target says that.
    std::optional<int> m_nLevel;

    /// Of what the text begins with, whose names may hold brackets; -1 without an end.
    static qsizetype FindEnd(QStringView text);
    /// The one that the text begins with.
    static std::optional<LitTextReference> Read(QStringView text, const LitFindTarget& find);
};

/// The text of a document that was read into another one: its references name the same objects
/// there. `find` looks for them, and `expect` says what those will be called that aren't there yet.
QString LitMoveTextReferences(const QString& text, const LitFindTarget& find,
                              const std::function<QString(const QString& target)>& expect);
