#pragma once

#include "engine/selection/filters/LitOperator.h"
#include "Fennix/services/LitRegExp.h"

#include <optional>

class CLitVornic;

/// Compares texts, searches them, or looks for the file that they name. Where both are numbers, the
/// larger one is greater; else their code units decide.
class CLitOpText : public CLitOperator {
public:
    using CLitOperator::CLitOperator;

    bool IsComplete() const override;
    bool Test() const override;
    bool IsExistenceTest() const;

    /// The document of the tested object, from which its files are looked for; null without one.
    const CLitVornic* m_pDocument = nullptr;

protected:
    /// What the text names is there.
    virtual bool Exists(const QString& text) const = 0;
    /// Null unless the operand is of the class that the operator serves, and has a value.
    virtual const QString* GetText(Operand index) const = 0;

private:
    bool Matches(const QString& value, const QString& reference) const;

    // Compiled once for all the objects that are tested against one reference.
    struct Compiled {
        QString m_reference;
        bool m_bCaseSensitive;
        LitRegExp m_expression;
    };
    mutable std::optional<Compiled> m_compiled;
};

/// For texts and paths.
class CLitOpString final : public CLitOpText {
public:
    using CLitOpText::CLitOpText;

    CLitOpString* Clone() const override { return new CLitOpString(*this); }

protected:
    bool Exists(const QString& text) const override;
    const QString* GetText(Operand index) const override;
};

using CLitOpPath = CLitOpString;

/// For the targets of links.
class CLitOpLink final : public CLitOpText {
public:
    using CLitOpText::CLitOpText;

    CLitOpLink* Clone() const override { return new CLitOpLink(*this); }

protected:
    bool Exists(const QString& text) const override;
    const QString* GetText(Operand index) const override;
};
