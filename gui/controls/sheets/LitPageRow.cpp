/*
 * Builds the rows of a page's table. Factories fix the kind of control and what that kind can't do
 * without, and modifiers chained onto them overwrite single fields that otherwise keep their
 * defaults. A modifier returns the same row as an rvalue, so a chain works on one temporary; keep
 * its result by value, as a reference would outlive the row. No control is made and no setting is
 * read here: a row just records numbers, texts and callbacks. When two calls fill the same field,
 * the later one counts.
 */
#include "gui/controls/sheets/LitPageRow.h"

#include <cassert>

LitPageRow LitPageRow::Button(int id, std::function<void()> onClick) {
    // The click handler lies in the field of the edit handler, so a further OnChange() on a button
    // replaces it.
    return LitPageRow(Kind::Button, id).OnChange(std::move(onClick));
}

LitPageRow LitPageRow::Radios(int id, Key key, Items items) {
    LitPageRow row(Kind::Radios, id, key);
    row.m_items = std::move(items);
    return row;
}

LitPageRow LitPageRow::Choice(int id, Key key, Items items) {
    LitPageRow row(Kind::Choice, id, key);
    row.m_items = std::move(items);
    return row;
}

// The number kind stays at its default, Signed.
LitPageRow LitPageRow::Integer(int id, Key key) { return {Kind::Number, id, key}; }

LitPageRow LitPageRow::Unsigned(int id, Key key) {
    LitPageRow row(Kind::Number, id, key);
    row.m_numberKind = LitNumberKind::Unsigned;
    return row;
}

LitPageRow LitPageRow::Real(int id, Key key, int decimals) {
    LitPageRow row(Kind::Number, id, key);
    row.m_numberKind = LitNumberKind::Real;
    row.m_nDecimals = decimals;
    return row;
}

LitPageRow LitPageRow::Path(int id, Key key, int buttonId, const platform::FilePrompt& prompt) {
    LitPageRow row(Kind::Path, id, key);
    row.m_nButtonId = buttonId;
    row.m_prompt = prompt;
    return row;
}

LitPageRow LitPageRow::Slider(int id, Key key, int minimum, int maximum) {
    LitPageRow row(Kind::Slider, id, key);
    row.m_bAlwaysRounds = true;
    // Range() refers to the local row, from which the result is moved before that row ends. Its
    // assertion also rules out a slider with a single position.
    return row.Range(minimum, maximum);
}

LitPageRow LitPageRow::Custom(int id, std::function<QWidget*()> create, Key key) {
    LitPageRow row(Kind::Custom, id, key);
    row.m_create = std::move(create);
    return row;
}

LitPageRow&& LitPageRow::Beside() {
    m_bBeside = true;
    return std::move(*this);
}

LitPageRow&& LitPageRow::Grows(int stretch) {
    m_nStretch = stretch;
    return std::move(*this);
}

LitPageRow&& LitPageRow::Indented(int levels) {
    m_nIndent = levels;
    return std::move(*this);
}

LitPageRow&& LitPageRow::Wide(int characters) {
    m_nWidth = characters;
    return std::move(*this);
}

LitPageRow&& LitPageRow::InColumns(int columns) {
    assert(columns > 0);
    m_nColumns = columns;
    return std::move(*this);
}

LitPageRow&& LitPageRow::Labelled(const QString& label) {
    m_label = label;
    return std::move(*this);
}

LitPageRow&& LitPageRow::ShownIf(bool shown) {
    m_bShown = shown;
    return std::move(*this);
}

LitPageRow&& LitPageRow::EnabledBy(int checkBox, bool inverted) {
    m_nEnabledBy = checkBox;
    m_bEnabledWhileOff = inverted;
    return std::move(*this);
}

LitPageRow&& LitPageRow::EnabledIf(std::function<bool()> condition) {
    m_isEnabled = std::move(condition);
    return std::move(*this);
}

LitPageRow&& LitPageRow::ReadOnly() {
    m_bReadOnly = true;
    return std::move(*this);
}

LitPageRow&& LitPageRow::Range(double minimum, double maximum) {
    assert(minimum < maximum);
    m_range = {minimum, maximum};
    return std::move(*this);
}

LitPageRow&& LitPageRow::Unit(std::function<QString()> getUnit) {
    m_getUnit = std::move(getUnit);
    return std::move(*this);
}

LitPageRow&& LitPageRow::Unit(const QString& unit) {
    // Captures the text by value, so the row doesn't depend on the caller's string.
    return Unit([unit] { return unit; });
}

LitPageRow&& LitPageRow::Converted(Conversion toShown, Conversion toStored) {
    // Both directions are replaced together. Converted(), Scaled() and Inverted() therefore don't
    // add up: the last one in the chain wins.
    m_toShown = std::move(toShown);
    m_toStored = std::move(toStored);
    return std::move(*this);
}

LitPageRow&& LitPageRow::Scaled(double factor) {
    // The way back divides by the factor.
    assert(factor != 0);
    // With a factor of 100 a stored 0.25 is shown as 25, and an entered 50 is stored as 0.5.
    return Converted([factor](const QVariant& stored) { return stored.toDouble() * factor; },
                     [factor](const QVariant& shown) { return shown.toDouble() / factor; });
}

LitPageRow&& LitPageRow::Inverted() {
    // Negation undoes itself, so one function serves both directions.
    const auto invert = [](const QVariant& value) { return !value.toBool(); };
    return Converted(invert, invert);
}

LitPageRow&& LitPageRow::ExactUntilMoved() {
    m_bAlwaysRounds = false;
    return std::move(*this);
}

LitPageRow&& LitPageRow::Via(std::function<QVariant(const CLitPropertySet&)> get,
                             std::function<void(CLitPropertySet&, const QVariant&)> set) {
    m_get = std::move(get);
    m_set = std::move(set);
    return std::move(*this);
}

LitPageRow&& LitPageRow::OnChange(std::function<void()> handler) {
    m_onChange = std::move(handler);
    return std::move(*this);
}
