#pragma once

#include "Fennix/property/LitPropertySet.h"
#include "gui/controls/inputs/LitNumberText.h"
#include "platform/Prompts.h"

#include <QVariant>

#include <functional>
#include <vector>

/// One control of a page, and the setting that it edits. A page is a table of rows:
///
///     Row::Check(14119, "IOReduceAccuracy"),
///     Row::Real(14120, "IOReduceAccuracyValue").Beside().EnabledBy(14119),
///
/// A row's texts stand in the resources under the numbers of page and control. The first line is
/// its label, the second follows the control or explains a check box, further ones stand below a
/// slider:
///
///     14066.14068 Animation speed\nFPS (frames per second)
///
/// Values are bool, double, QString or QColor. A row without key, or whose key the set lacks, is
/// the page's own business (CLitPageData::GetValue).
struct LitPageRow {
    enum class Kind {
        Heading,
        Label,
        Button,
        Check,
        CheckHeading,
        Radios,
        Choice,
        Number,
        Text,
        Password,
        Lines,
        Path,
        Slider,
        Colour,
        Custom
    };
    struct Item {
        double m_fValue = 0;
        QString m_text;
    };
    using Items = std::vector<Item>;
    using Key = const char*;
    using Conversion = std::function<QVariant(const QVariant&)>;

    static LitPageRow Heading(int id) { return {Kind::Heading, id}; }
    /// Shows its value once it has one.
    static LitPageRow Label(int id) { return {Kind::Label, id}; }
    static LitPageRow Button(int id, std::function<void()> onClick);
    static LitPageRow Check(int id, Key key = {}) { return {Kind::Check, id, key}; }
    static LitPageRow CheckHeading(int id, Key key = {}) { return {Kind::CheckHeading, id, key}; }
    /// A stored value that no item has selects none, and stays until the user chooses.
    /// @{
    static LitPageRow Radios(int id, Key key, Items items);
    static LitPageRow Choice(int id, Key key, Items items);
    /// @}
    static LitPageRow Integer(int id, Key key = {});
    static LitPageRow Unsigned(int id, Key key = {});
    /// Six significant digits, unless the decimals are given.
    static LitPageRow Real(int id, Key key = {}, int decimals = -1);
    static LitPageRow Text(int id, Key key = {}) { return {Kind::Text, id, key}; }
    static LitPageRow Password(int id, Key key = {}) { return {Kind::Password, id, key}; }
    /// Its line breaks are CR LF. It takes its share of the page's spare height.
    static LitPageRow Lines(int id, Key key = {}) {
        return LitPageRow(Kind::Lines, id, key).Grows();
    }
    /// With a button that asks for the file or folder.
    static LitPageRow Path(int id, Key key, int buttonId, const platform::FilePrompt& prompt);
    /// Of whole numbers. What it stores is rounded to its position even if nobody moved it.
    static LitPageRow Slider(int id, Key key, int minimum, int maximum);
    /// The stored colour keeps its alpha.
    static LitPageRow Colour(int id, Key key = {}) { return {Kind::Colour, id, key}; }
    /// A control that the page fills and reads itself. With a key the row holds its value.
    static LitPageRow Custom(int id, std::function<QWidget*()> create, Key key = {});

    /// Layout
    /// @{
    /// On the line of the row before it.
    LitPageRow&& Beside();
    /// Takes spare height, in proportion to `stretch`.
    LitPageRow&& Grows(int stretch = 1);
    /// Further to the right, below the row that it depends on.
    LitPageRow&& Indented(int levels = 1);
    /// Of a list, in average characters, so that lists below each other line up.
    LitPageRow&& Wide(int characters);
    /// Of radio buttons; at first they stand on one line.
    LitPageRow&& InColumns(int columns);
    /// In place of the first line of its text.
    LitPageRow&& Labelled(const QString& label);
    /// A hidden row has no control; its value passes through the page.
    LitPageRow&& ShownIf(bool shown);
    /// @}

    /// Enabling
    /// @{
    LitPageRow&& EnabledBy(int checkBox, bool inverted = false);
    /// Asked again after every edit on the page.
    LitPageRow&& EnabledIf(std::function<bool()> condition);
    /// A text that can be read and copied, also on a locked page.
    LitPageRow&& ReadOnly();
    /// @}

    /// Values
    /// @{
    /// Of a number as it is shown.
    LitPageRow&& Range(double minimum, double maximum);
    /// In which a number counts, unless the text that follows it is just that. Another one of its
    /// kind may be typed.
    /// @{
    LitPageRow&& Unit(std::function<QString()> getUnit);
    LitPageRow&& Unit(const QString& unit);
    /// @}
    /// A value that the user leaves alone is stored as it was loaded, without rounding.
    LitPageRow&& Converted(Conversion toShown, Conversion toStored);
    /// Shown is the stored number times the factor.
    LitPageRow&& Scaled(double factor);
    LitPageRow&& Inverted();
    /// For a slider: stores its position only once it has been moved.
    LitPageRow&& ExactUntilMoved();
    /// Reads and writes through accessors that do more than find the key.
    /// @{
    LitPageRow&& Via(std::function<QVariant(const CLitPropertySet&)> get,
                     std::function<void(CLitPropertySet&, const QVariant&)> set);
    template <class Set, class Value, class Argument>
    LitPageRow&& Via(Value (Set::*get)() const, void (Set::*set)(Argument)) {
        return Via(
            [get](const CLitPropertySet& from) {
                return QVariant::fromValue((dynamic_cast<const Set&>(from).*get)());
            },
            [set](CLitPropertySet& to, const QVariant& value) {
                (dynamic_cast<Set&>(to).*set)(value.value<Value>());
            });
    }
    /// @}
    /// After the user has changed it.
    LitPageRow&& OnChange(std::function<void()> handler);
    /// @}

    LitPageRow(Kind kind, int id, Key key = {}) : m_kind(kind), m_nId(id), m_key(key) {}

    Kind m_kind;
    int m_nId;
    QString m_key;

    QString m_label;
    bool m_bBeside = false;
    bool m_bShown = true;
    int m_nStretch = 0;
    int m_nIndent = 0;
    int m_nWidth = 0;
    int m_nColumns = 0;

    int m_nEnabledBy = 0;
    bool m_bEnabledWhileOff = false;
    bool m_bReadOnly = false;
    std::function<bool()> m_isEnabled;

    Items m_items;
    LitNumberKind m_numberKind = LitNumberKind::Signed;
    int m_nDecimals = -1;
    std::optional<LitNumberRange> m_range;
    std::function<QString()> m_getUnit;
    int m_nButtonId = 0;
    platform::FilePrompt m_prompt;
    std::function<QWidget*()> m_create;

    Conversion m_toShown;
    Conversion m_toStored;
    bool m_bAlwaysRounds = false;
    std::function<QVariant(const CLitPropertySet&)> m_get;
    std::function<void(CLitPropertySet&, const QVariant&)> m_set;
    std::function<void()> m_onChange;
};
