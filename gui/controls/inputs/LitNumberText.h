#pragma once

#include <QString>

#include <functional>
#include <optional>

class QLineEdit;

/// Numbers as people type them into fields.

enum class LitNumberKind {
    Signed,
    Unsigned,
    /// As one of the two holds it.
    Whole,
    Real
};

/// The number with which the text begins, such as that of "12 mm"; a comma counts as the decimal
/// point, and a real number may be a ratio, such as 16/9. For whole numbers others are rounded.
/// Nothing when there is none, when more digits follow it, as in "1,250,000" or "1 250", or when
/// its 32-bit kind can't hold it. `rest` gets what follows the number, without spaces around.
std::optional<double> ScanNumber(const QString& typed, LitNumberKind kind, QString* rest = nullptr);

/// Such a number with its unit or without. `convert` gets the value that was typed in a unit, and
/// returns the one that is meant, or nothing for a unit of another kind.
std::optional<double>
ReadTypedNumber(const QString& text, LitNumberKind kind,
                const std::function<std::optional<double>(double, const QString&)>& convert);

struct LitNumberRange {
    double m_fMin = 0;
    double m_fMax = 0;
};

/// The number in a field, within the range if there is one. Behind it may stand `unit`, in which
/// the field counts, or another one of its kind; nothing else. With `report` the user is told what
/// is wrong, and the field gets the focus.
std::optional<double> ReadNumberField(QLineEdit& field, LitNumberKind kind,
                                      const std::optional<LitNumberRange>& range,
                                      const QString& unit, bool report);
