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

    /// The one that the text begins with.
    static std::optional<LitTextReference> Read(QStringView text, const LitFindTarget& find);
};

/// The text of a document that was read into the group of another one: its references name the same
/// objects there. `find` looks for them below the group. Those that aren't there yet are expected
/// there too, unless the group's name is empty.
QString LitMoveTextReferences(const QString& text, const QString& group, const LitFindTarget& find);
