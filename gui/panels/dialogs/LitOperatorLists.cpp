/*
 * Works out from a property's type which comparisons it offers, and lists them in a combo box.
 * GetOperators gives the kinds in display order, and FillOperatorCombo splits them into two groups
 * without changing the order within each. An entry's item data is its kind, by which the current
 * one is found again.
 */
#include "gui/panels/dialogs/LitOperatorLists.h"

#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/panels/properties/rows/LitPropNumber.h"
#include "platform/Texts.h"

#include <algorithm>

namespace {

constexpr int TEXT_OPERATORS = 14418;
constexpr int TEXT_FUNCTIONS = 14419;

/// Functions are shown by their names, operators by their pictures.
bool IsFunctionKind(LitOperatorKind kind) {
    return kind == LIT_OPERATOR_CONTAIN || kind == LIT_OPERATOR_JOKERMATCH ||
           kind == LIT_OPERATOR_MATCH || kind == LIT_OPERATOR_PROPERTYFOUND;
}

void AddOperatorItem(CLitComboBox& list, LitOperatorKind kind) {
    const QString label = CLitOperator::GetKindLabel(kind);
    if (IsFunctionKind(kind)) return list.addItem(label, int(kind));
    // The picture is named after the kind's number: a kind of value 3 would use operators/3.
    list.addItem(GetNamedIcon(QStringLiteral("operators/%1").arg(kind)), {}, int(kind));
    // The entry has no text, so its label goes to screen readers through this role. The entry just
    // added is the last one.
    list.setItemData(list.count() - 1, label, Qt::AccessibleTextRole);
}

} // namespace

LitOperatorKinds CLitOperatorsByType::GetOperators(const CLitProperty& property) {
    const bool path = dynamic_cast<const CLitPropPath*>(&property) ||
                      dynamic_cast<const CLitProp<CLitLink>*>(&property);
    // Paths and links count as text too, so they get the text comparisons and the order ones as
    // well.
    const bool text = path || dynamic_cast<const CLitPropString*>(&property);
    // Enumerations are ruled out before the number test, so they never get the order comparisons.
    const bool ordered =
        text || dynamic_cast<const CLitProp<QDateTime>*>(&property) ||
        (!dynamic_cast<const CLitPropEnum*>(&property) && LitPropNumber::Read(property, nullptr));

    LitOperatorKinds kinds;
    const auto add = [&kinds](bool offered, std::initializer_list<LitOperatorKind> more) {
        if (offered) kinds.insert(kinds.end(), more);
    };
    // A number ends up with 2 + 4 + 1 = 7 kinds, a plain string with 12 and a path with 14.
    add(path, {LIT_OPERATOR_EXIST, LIT_OPERATOR_NOTEXIST});
    add(true, {LIT_OPERATOR_EQUAL, LIT_OPERATOR_DIFF});
    add(ordered,
        {LIT_OPERATOR_INF, LIT_OPERATOR_INFEQUAL, LIT_OPERATOR_SUP, LIT_OPERATOR_SUPEQUAL});
    add(text, {LIT_OPERATOR_STRICTEQUAL, LIT_OPERATOR_STRICTDIFF, LIT_OPERATOR_CONTAIN,
               LIT_OPERATOR_JOKERMATCH, LIT_OPERATOR_MATCH});
    add(true, {LIT_OPERATOR_PROPERTYFOUND});
    return kinds;
}

int FillOperatorCombo(CLitComboBox& list, const LitOperatorKinds& kinds, std::int32_t current) {
    list.clear();
    for (const bool functions : {false, true}) {
        list.AddCaption(platform::text(functions ? TEXT_FUNCTIONS : TEXT_OPERATORS));
        for (const LitOperatorKind kind : kinds)
            if (IsFunctionKind(kind) == functions) AddOperatorItem(list, kind);
    }
    // findData gives -1 for a missing kind, which becomes 0.
    return std::max(0, list.findData(current));
}
