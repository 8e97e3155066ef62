#pragma once

#include <QString>

#include <optional>

class QLineEdit;

/// Numbers as people type them into fields.

enum class LitNumberKind { Signed, Unsigned, Real };

/// The number with which the text begins; a comma counts as the decimal point. Nothing when there
/// is none, or one that its 32-bit kind can't hold.
std::optional<double> ScanNumber(const QString& text, LitNumberKind kind);

struct LitNumberRange {
    double m_fMin = 0;
    double m_fMax = 0;
};

/// The number in a field, within the range if there is one. With `report` the user is told what is
/// wrong, and the field gets the focus.
std::optional<double> ReadNumberField(QLineEdit& field, LitNumberKind kind,
                                      const std::optional<LitNumberRange>& range, bool report);
