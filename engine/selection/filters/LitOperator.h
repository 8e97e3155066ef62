#pragma once

#include "Fennix/property/LitProperty.h"

#include <array>

class CLitPropertySet;

/// What an operator asks of the tested value. Files and the user's settings store the numbers.
enum LitOperatorKind : std::int32_t {
    LIT_OPERATOR_EQUAL = 1,
    /// The strict kinds always respect the case of letters.
    LIT_OPERATOR_STRICTEQUAL = 2,
    LIT_OPERATOR_DIFF = 3,
    LIT_OPERATOR_STRICTDIFF = 4,
    /// The tested value is greater than the reference.
    LIT_OPERATOR_SUP = 5,
    LIT_OPERATOR_SUPEQUAL = 6,
    LIT_OPERATOR_INF = 7,
    LIT_OPERATOR_INFEQUAL = 8,
    LIT_OPERATOR_CONTAIN = 9,
    /// The reference is a pattern in which "*" stands for any text.
    LIT_OPERATOR_JOKERMATCH = 10,
    /// The reference is a regular expression.
    LIT_OPERATOR_MATCH = 11,
    /// The tested path or link names a file.
    LIT_OPERATOR_EXIST = 12,
    LIT_OPERATOR_NOTEXIST = 13,
    /// The object has the property, whatever its value.
    LIT_OPERATOR_PROPERTYFOUND = 14
};

/// Whether comparisons of texts respect the case of letters; a search sets it while it runs.
inline bool g_bFilterCaseSensitive = false;

/// One condition of a filter: compares the value of an object's property with a reference value.
/// A subclass serves one type of value, with every kind of comparison that the type has.
class CLitOperator : public CLitObject {
public:
    enum Operand { LIT_REFERENCE = 0, LIT_TESTED = 1 };

    /// By the "Type" of an "Operator" element, in any case; null for an unknown type.
    static LitRef<CLitOperator> CreateByType(QStringView type);
    /// Null when values of the property's class can't be compared that way.
    static LitRef<CLitOperator> CreateForProperty(const CLitProperty* property, std::int32_t kind);
    /// Label for lists, such as "=" or "contains"; empty for an unknown kind.
    static QString GetKindLabel(std::int32_t kind);

    /// `family` is the first word of the type text, a literal.
    CLitOperator(const char* family, LitOperatorKind kind) : m_pFamily(family), m_eKind(kind) {}

    /// The copy shares the operands.
    CLitOperator* Clone() const override = 0;

    LitOperatorKind GetKind() const { return m_eKind; }
    /// "StringEqual", "FloatSup".
    QString GetTypeName() const;

    /// False, and nothing changes, for an index that is no Operand.
    bool SetOperand(int index, const LitRef<CLitProperty>& property);
    /// Null for an empty place and for an index that is no Operand.
    CLitProperty* GetOperand(int index) const;

    /// The operands that the test reads are there, are of its type and have been given a value.
    virtual bool IsComplete() const = 0;
    /// Only for a complete operator.
    virtual bool Test() const = 0;

    /// Appends an "Operator" element that holds the reference value.
    bool SaveXml(const platform::XmlElement& parent) const;
    /// Reads the operands from an "Operator" element. `known` holds a property of each name that
    /// may occur; false for another name and for an element without operands.
    bool LoadXml(const platform::XmlElement& element, const CLitPropertySet* known);

protected:
    /// Null unless the operand is of that class and has been given a value.
    template <class Property>
    const Property* GetValued(Operand index) const {
        const auto* const property = dynamic_cast<const Property*>(m_vOperands[index].get());
        return property && property->IsChanged() ? property : nullptr;
    }

private:
    const char* m_pFamily;
    LitOperatorKind m_eKind;
    std::array<LitRef<CLitProperty>, 2> m_vOperands;
};
