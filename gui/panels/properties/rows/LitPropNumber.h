#pragma once

#include "Fennix/values/LitUnit.h"
#include "gui/controls/inputs/LitNumberText.h"

#include <optional>

class CLitProperty;
class CLitVornic;

/// The value of a number property of any width, in the unit in which the document shows it.
/// Without a document it is as stored.
struct LitPropNumber {
    /// Nothing for a property that is no number.
    static std::optional<LitPropNumber> Read(const CLitProperty& property, const CLitVornic* core);
    /// The number that a person typed for the property, in the unit in which the document shows it.
    /// A unit may stand behind it: 25 mm are 2.5 where centimetres are shown. Nothing for any other
    /// text, such as a unit of another kind.
    static std::optional<double> Parse(const QString& typed, const CLitProperty& property,
                                       const CLitVornic* core);
    /// Stores a shown value, as far as the property's type holds it.
    static void Write(CLitProperty& property, double shown, const CLitVornic* core);

    double m_fValue = 0;
    /// Of a number that is shown with a slider.
    std::optional<LitNumberRange> m_range;
    bool m_bWhole = false;
    /// Of areas and volumes, whose unit differs from that of the lengths beside them.
    QString m_unit;
    /// No more can be typed than the slider reaches.
    bool m_bLimited = false;
    /// In which it is shown; a plain number without one.
    CLitUnit m_quantity{};
};
