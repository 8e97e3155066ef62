#pragma once

#include "platform/Xml.h"

#include <QString>

#include <cstdint>
#include <string>
#include <vector>

/// Appends an element in its parent's name space, or in the one given. A name that XML doesn't
/// allow gives an empty element, on which everything else has no effect.
inline platform::XmlElement XmlAppendElement(const platform::XmlElement& parent,
                                             const platform::XmlText& name) {
    return parent.appendElement(name);
}
inline platform::XmlElement XmlAppendElementNS(const platform::XmlElement& parent,
                                               const platform::XmlText& name,
                                               const platform::XmlText& nameSpace) {
    return parent.appendElement(name, nameSpace);
}

/// Adds the attribute or replaces its value.
inline void XmlSetAttribute(const platform::XmlElement& element, const platform::XmlText& name,
                            const platform::XmlText& value) {
    element.setAttribute(name, value);
}
/// The number as "%d".
void XmlSetAttribute(const platform::XmlElement& element, const platform::XmlText& name,
                     std::int32_t value);

/// The first child element of that name, or an empty one.
inline platform::XmlElement XmlSelectNode(const platform::XmlElement& node,
                                          const platform::XmlText& name) {
    return node.child(name);
}
inline std::vector<platform::XmlElement> XmlSelectNodes(const platform::XmlElement& node,
                                                        const platform::XmlText& name) {
    return node.children(name);
}

/// Empty when the element has no such attribute.
inline QString XmlGetAttribute(const platform::XmlElement& element, const platform::XmlText& name) {
    return element.attribute(name);
}
/// An integer attribute; 0 when absent.
std::int32_t XmlGetIntAttribute(const platform::XmlElement& element, const platform::XmlText& name);

inline QString XmlGetNodeText(const platform::XmlElement& node) { return node.text(); }
/// Replaces everything below the element by the text.
inline void XmlSetNodeText(const platform::XmlElement& element, const platform::XmlText& text) {
    element.setText(text);
}

/// Numbers of files, whatever the user's locale: the decimal separator is a point or a comma. What
/// follows the number is ignored; a text that doesn't begin with one is 0.
float ParseFloatAnyLocale(const char* text);
float ParseFloatAnyLocale(const QString& text);
double ParseDoubleAnyLocale(const char* text);
double ParseDoubleAnyLocale(const QString& text);

/// A decimal integer up to the first other character, held within 32 bits; 0 without digits.
std::int32_t ParseInteger(const char* text);
std::int32_t ParseInteger(const QString& text);

/// Numbers as printf writes them in the C locale: "%d" and "%.<decimals>f".
std::string FormatInteger(std::int32_t value);
std::string FormatFixed(double value, int decimals);
/// As few digits as read back equal.
std::string FormatExact(float value);
std::string FormatExact(double value);
/// With six decimals, unless these lose some of it.
std::string FormatDecimals(float value);
std::string FormatDecimals(double value);
