#pragma once

#include <QVariant>

class CLitProperty;

/// The values of properties as pages hold them: bool, double for every kind of number, QString and
/// QColor.

/// Invalid for null and for other kinds of property.
QVariant GetPageValue(const CLitProperty* property);
/// Ignores null and other kinds of property. A number is brought into the range of its type.
void SetPageValue(CLitProperty* property, const QVariant& value);
