#include "gui/controls/sheets/LitPageField.h"

#include "Fennix/values/LitWrittenNumber.h"
#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/controls/dialogs/LitFileDialog.h"
#include "gui/controls/inputs/LitColorButton.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/controls/inputs/LitEdit.h"
#include "gui/controls/inputs/LitLinesEdit.h"
#include "gui/controls/inputs/LitSeparator.h"
#include "gui/controls/inputs/LitSliderCtrl.h"
#include "gui/controls/inputs/LitStatic.h"
#include "gui/controls/sheets/LitPropertyValue.h"

#include <QGridLayout>
#include <QLineEdit>
#include <QRadioButton>
#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>

namespace {

/// In characters and in lines.
constexpr int NUMBER_FIELD_WIDTH = 10, CHOICE_FIELD_WIDTH = 18, LEAST_TEXT_LINES = 2;
constexpr int SLIDER_FIELD_WIDTH = 240;
/// A float that stands for a whole number may lie this far below it.
constexpr double SLIDER_TOLERANCE = 1e-4;

/// As high as the page lets it be, instead of making the page scroll.
class LinesField : public CLitLinesEdit {
public:
    QSize minimumSizeHint() const override {
        return {QPlainTextEdit::minimumSizeHint().width(),
                (LEAST_TEXT_LINES + 1) * fontMetrics().lineSpacing()};
    }
    QSize sizeHint() const override { return minimumSizeHint(); }
};

} // namespace

void SetFieldReadOnly(QWidget& field, bool readOnly) {
    field.setProperty("readOnly", readOnly);
    QPalette palette;
    if (readOnly) palette.setColor(QPalette::Base, palette.color(QPalette::Window));
    field.setPalette(palette);
}

// Values

void CLitPageField::SetValue(const QVariant& value) {
    m_value = value;
    const QScopedValueRollback showing(m_bShowing, true);
    if (m_showValue && m_value.isValid()) m_showValue();
}

QVariant CLitPageField::ReadSetting(const CLitPropertySet& set) const {
    if (m_row.m_get) return m_row.m_get(set);
    return m_row.m_key.isEmpty() ? QVariant() : GetPageValue(set.FindPropertyByName(m_row.m_key));
}

void CLitPageField::Load(const CLitPropertySet& set) {
    const QVariant stored = ReadSetting(set);
    if (!stored.isValid()) return;
    QVariant shown = m_row.m_toShown ? m_row.m_toShown(stored) : stored;
    if (m_row.m_kind == LitPageRow::Kind::Slider)
        shown = std::floor(shown.toDouble() + SLIDER_TOLERANCE);
    else if (m_row.m_kind == LitPageRow::Kind::Number && m_row.m_numberKind != LitNumberKind::Real)
        shown = std::floor(shown.toDouble() + 0.5);
    m_loaded = stored;
    m_loadedShown = shown;
    SetValue(shown);
}

QVariant CLitPageField::GetStoredValue() const {
    if (m_value == m_loadedShown && !m_row.m_bAlwaysRounds) return m_loaded;
    return m_row.m_toStored ? m_row.m_toStored(m_value) : m_value;
}

void CLitPageField::Save(CLitPropertySet& set) const {
    const QVariant present = ReadSetting(set);
    if (!m_value.isValid() || !present.isValid()) return;
    const QVariant stored = GetStoredValue();
    if (stored == present) return;
    if (m_row.m_set)
        m_row.m_set(set, stored);
    else
        SetPageValue(set.FindPropertyByName(m_row.m_key), stored);
}

void CLitPageField::OnUserChanged(const QVariant& value) {
    if (m_bShowing) return;
    m_value = value;
    if (m_row.m_onChange) m_row.m_onChange();
    m_onEdited();
}

bool CLitPageField::CheckInput(bool report) const {
    if (m_row.m_kind != LitPageRow::Kind::Number || !m_pControl || !m_pControl->isEnabled())
        return true;
    const auto& line = static_cast<const QLineEdit&>(*m_pControl);
    // A document may hold what could not be typed here.
    if (m_value.isValid() && m_value == m_loadedShown && line.text() == FormatValue()) return true;
    return ReadNumber(report).has_value();
}

std::optional<double> CLitPageField::ReadNumber(bool report) const {
    return ReadNumberField(static_cast<QLineEdit&>(*m_pControl), m_row.m_numberKind, m_row.m_range,
                           m_row.m_getUnit ? m_row.m_getUnit() : m_unit, report);
}

void CLitPageField::Browse() {
    platform::FilePrompt prompt = m_row.m_prompt;
    prompt.owner = m_pControl->window();
    if (prompt.path.isEmpty()) prompt.path = m_value.toString();
    CLitFileDialog dialog(prompt);
    if (!dialog.DoModal()) return;
    // The file that is shown may have been corrected.
    if (dialog.GetPathName() == m_value.toString()) return OnUserChanged(m_value);
    static_cast<QLineEdit*>(m_pControl)->setText(dialog.GetPathName());
}

// Controls

QWidget* CLitPageField::CreateControl(const QString& text, const QString& unit,
                                      std::function<void()> onEdited) {
    m_onEdited = std::move(onEdited);
    m_unit = unit;
    m_pControl = CreateOfKind(text);
    SetControlId(*m_pControl, m_row.m_nId);
    SetValue(m_value);
    return m_pControl;
}

QWidget* CLitPageField::CreateOfKind(const QString& text) {
    using enum LitPageRow::Kind;
    switch (m_row.m_kind) {
    case Heading:
        return new CStaticSeparator(text);
    case Label: {
        auto* const label = new CLitStatic(text);
        m_showValue = [this, label] { label->setText(m_value.toString()); };
        return label;
    }
    case Button: {
        auto* const button = new QPushButton(text);
        button->setAutoDefault(false);
        QObject::connect(button, &QPushButton::clicked, [this] { OnUserChanged({}); });
        return button;
    }
    case Check:
    case CheckHeading:
        return CreateCheckBox(text);
    case Radios:
        return CreateRadios();
    case Choice:
        return CreateChoice();
    case Number:
    case Text:
    case Password:
    case Path:
        return CreateLine();
    case Lines:
        return CreateLines();
    case Slider:
        return CreateSlider();
    case Colour:
        return CreateColour();
    case Custom:
        break;
    }
    return m_row.m_create();
}

QWidget* CLitPageField::CreateCheckBox(const QString& text) {
    QCheckBox* const box = m_row.m_kind == LitPageRow::Kind::Check ? new QCheckBox(text)
                                                                   : new CCheckBoxSeparator(text);
    m_showValue = [this, box] { box->setChecked(m_value.toBool()); };
    QObject::connect(box, &QCheckBox::toggled, [this](bool on) { OnUserChanged(on); });
    return box;
}

QWidget* CLitPageField::CreateRadios() {
    auto* const group = new QWidget;
    auto* const grid = new QGridLayout(group);
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(16);
    const int columns = m_row.m_nColumns ? m_row.m_nColumns : int(m_row.m_items.size());
    std::vector<QRadioButton*> buttons;
    for (const LitPageRow::Item& item : m_row.m_items) {
        const int place = int(buttons.size());
        grid->addWidget(buttons.emplace_back(new QRadioButton(item.m_text)), place / columns,
                        place % columns);
        QObject::connect(buttons.back(), &QRadioButton::clicked,
                         [this, value = item.m_fValue] { OnUserChanged(value); });
    }
    m_showValue = [this, buttons] {
        for (std::size_t place = 0; QRadioButton* const button : buttons) {
            // An exclusive button can't be switched off.
            button->setAutoExclusive(false);
            button->setChecked(m_row.m_items[place++].m_fValue == m_value.toDouble());
            button->setAutoExclusive(true);
        }
    };
    return group;
}

QWidget* CLitPageField::CreateChoice() {
    auto* const list = new CLitComboBox;
    const int characters = m_row.m_nWidth ? m_row.m_nWidth : CHOICE_FIELD_WIDTH;
    list->setMinimumWidth(characters * list->fontMetrics().averageCharWidth());
    list->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    for (const LitPageRow::Item& item : m_row.m_items)
        list->addItem(item.m_text, item.m_fValue);
    list->setMinimumWidth(std::max(list->minimumWidth(), list->sizeHint().width()));
    m_showValue = [this, list] { list->setCurrentIndex(list->findData(m_value.toDouble())); };
    list->m_onChoice = [this, list](int) { OnUserChanged(list->currentData()); };
    return list;
}

QString CLitPageField::FormatValue() const {
    if (m_row.m_kind != LitPageRow::Kind::Number) return m_value.toString();
    const double number = m_value.toDouble();
    if (m_row.m_numberKind != LitNumberKind::Real) return QString::number(number, 'f', 0);
    return m_row.m_nDecimals < 0 ? FormatForPeople(number)
                                 : FormatForPeople(number, 'f', m_row.m_nDecimals);
}

QWidget* CLitPageField::CreateLine() {
    auto* const line = new QLineEdit;
    const bool numeric = m_row.m_kind == LitPageRow::Kind::Number;
    SetFieldReadOnly(*line, m_row.m_bReadOnly);
    if (m_row.m_kind == LitPageRow::Kind::Password) line->setEchoMode(QLineEdit::Password);
    if (numeric)
        line->setFixedWidth(NUMBER_FIELD_WIDTH * line->fontMetrics().horizontalAdvance(u'0'));
    m_showValue = [this, line] { line->setText(FormatValue()); };
    QObject::connect(line, &QLineEdit::textChanged, [this, line, numeric] {
        if (!numeric) return OnUserChanged(GetTypedLine(*line));
        if (const auto number = ReadNumber(false)) OnUserChanged(*number);
    });
    return line;
}

QWidget* CLitPageField::CreateLines() {
    auto* const lines = new LinesField;
    SetFieldReadOnly(*lines, m_row.m_bReadOnly);
    lines->setTabChangesFocus(true);
    m_showValue = [this, lines] { lines->setPlainText(m_value.toString()); };
    QObject::connect(lines, &QPlainTextEdit::textChanged, [this, lines] {
        OnUserChanged(lines->GetText().replace(u'\n', QStringLiteral("\r\n")));
    });
    return lines;
}

QWidget* CLitPageField::CreateSlider() {
    auto* const slider = new CLitSliderCtrl;
    slider->setFixedWidth(SLIDER_FIELD_WIDTH);
    slider->SetValueRange(float(m_row.m_range->m_fMin), float(m_row.m_range->m_fMax));
    slider->SetValueTip(true);
    m_showValue = [this, slider] { slider->SetValue(m_value.toFloat()); };
    slider->m_onChanged = [this](float value, bool) { OnUserChanged(double(value)); };
    return slider;
}

QWidget* CLitPageField::CreateColour() {
    auto* const button = new CLitColorButton;
    button->OfferAutomatic(false);
    m_showValue = [this, button] { button->SetColour(m_value.value<QColor>()); };
    button->m_onChanged = [this](QColor colour) {
        colour.setAlpha(m_value.value<QColor>().alpha());
        OnUserChanged(colour);
    };
    return button;
}
