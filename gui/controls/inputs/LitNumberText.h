#pragma once

#include <QString>

#include <optional>

class QLineEdit;

/// Numbers as people type them into fields.

enum class LitNumberKind { Signed, Unsigned, Real };

/// The number with which the text begins, such as that of "12 mm"; a comma counts as the decimal
/// point, and a real number may be a ratio, such as 16/9. Nothing when there is none, when more
/// digits follow it, as in "1,250.5" or "1 250", or when its 32-bit kind can't hold it. `rest` gets
/// what follows the number, without spaces around.
std::optional<double> ScanNumber(const QString& text, LitNumberKind kind, QString* rest = nullptr);

/// The whole number that is meant: a conversion may end just below it.
double DropFraction(double value);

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
