/*
 * The common part of all filter operators: the names of the kinds, the two operands, and their XML
 * form. SaveXml writes the type and the reference; LoadXml rebuilds operands by cloning prototypes
 * from a set of known properties, so that set must be filled before a filter is read. LoadXml
 * doesn't read the type, so the operator must already be of the right one.
 */
#include "engine/selection/filters/LitOperator.h"

#include "engine/geometry/LitNewId.h"
#include "Fennix/property/LitPropertySet.h"

#include "platform/Texts.h"
#include "platform/Xml.h"

namespace {

// The table is indexed by kind - 1: kind 5 reads entry 4, "Sup". A new kind needs its entry at the
// same place as in the enumeration.
struct OperatorKindNames {
    /// The end of the type text.
    const char* m_suffix;
    int m_nLabelId;
};

/// In the order of LitOperatorKind, which counts from 1.
constexpr OperatorKindNames OPERATOR_KINDS[] = {
    {"Equal", 13571},    {"StrictEqual", 13572},  {"Diff", 13573},  {"StrictDiff", 13574},
    {"Sup", 13575},      {"SupEqual", 14129},     {"Inf", 14130},   {"InfEqual", 14131},
    {"Contain", 14132},  {"JokerMatch", 14133},   {"Match", 14134}, {"Exist", 14135},
    {"NotExist", 14136}, {"PropertyFound", 14137}};

} // namespace

QString CLitOperator::GetKindLabel(std::int32_t kind) {
    if (kind < LIT_OPERATOR_EQUAL || kind > LIT_OPERATOR_PROPERTYFOUND) return {};
    return platform::text(OPERATOR_KINDS[kind - 1].m_nLabelId);
}

// Unlike GetKindLabel, this doesn't check the range, so m_eKind must be a valid kind.
QString CLitOperator::GetTypeName() const {
    return QLatin1String(m_pFamily) + QLatin1String(OPERATOR_KINDS[m_eKind - 1].m_suffix);
}

bool CLitOperator::SetOperand(int index, const LitRef<CLitProperty>& property) {
    if (index != LIT_REFERENCE && index != LIT_TESTED) return false;
    m_vOperands[std::size_t(index)] = property;
    return true;
}

CLitProperty* CLitOperator::GetOperand(int index) const {
    if (index != LIT_REFERENCE && index != LIT_TESTED) return nullptr;
    return m_vOperands[std::size_t(index)].get();
}

bool CLitOperator::SaveXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = parent.appendElement("Operator");
    if (!element) return false;
    element.setAttribute("Type", GetTypeName());
    // Also for properties that documents don't store, such as a part's area.
    const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
    // Only the reference is written; the tested operand is replaced for each object.
    if (const CLitProperty* const reference = GetOperand(LIT_REFERENCE))
        reference->WriteXml(element);
    return true;
}

bool CLitOperator::LoadXml(const platform::XmlElement& element, const CLitPropertySet* known) {
    if (!known) return false;
    int count = 0;
    for (const platform::XmlElement& child : element) {
        if (!child.isElement()) continue;
        // The tag of a child element is the name of its property. One unknown name ends the
        // loading, and operands set before it remain.
        const CLitProperty* const prototype = known->FindPropertyByName(child.baseName());
        if (!prototype) return false;
        const LitRef<CLitProperty> operand = LitClone(*prototype);
        // ReadXml gets the operator's element, not the child, just as WriteXml did. It runs before
        // the renaming, while the operand still bears the name of its element.
        if (operand->ReadXml(element)) operand->SetChanged(true);
        operand->SetName(NewIdString());
        // The operands' places follow the order of the elements; SetOperand ignores an index
        // beyond the two.
        SetOperand(count++, operand);
    }
    return count > 0;
}
