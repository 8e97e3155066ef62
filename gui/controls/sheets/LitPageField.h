#pragma once

#include "gui/controls/sheets/LitPageRow.h"

class QWidget;

/// For text fields. One that can only be read has the colour of the page.
void SetFieldReadOnly(QWidget& field, bool readOnly);

/// A row of a page at work: its value, which it has with or without a control, and the control,
/// which always shows that value. The control refers to the field, which therefore doesn't move.
class CLitPageField {
public:
    explicit CLitPageField(LitPageRow row) : m_row(std::move(row)) {}
    CLitPageField(const CLitPageField&) = delete;
    CLitPageField& operator=(const CLitPageField&) = delete;

    const LitPageRow& GetRow() const { return m_row; }

    /// The value that the field shows; invalid before the first.
    const QVariant& GetValue() const { return m_value; }
    void SetValue(const QVariant& value);
    void Load(const CLitPropertySet& set);
    /// Touches the setting only if it has another value.
    void Save(CLitPropertySet& set) const;

    /// `text` is the caption of a control that has one, `unit` what is shown behind a number. The
    /// caller gives the control a parent.
    QWidget* CreateControl(const QString& text, const QString& unit,
                           std::function<void()> onEdited);
    /// Null before it is made.
    QWidget* GetControl() const { return m_pControl; }
    /// Asks for the file or folder of a path.
    void Browse();
    /// False when an enabled field for a number holds none that is allowed, and the user typed it.
    bool CheckInput(bool report) const;

private:
    QWidget* CreateOfKind(const QString& text);
    QWidget* CreateCheckBox(const QString& text);
    QWidget* CreateRadios();
    QWidget* CreateChoice();
    QWidget* CreateLine();
    QWidget* CreateLines();
    QWidget* CreateSlider();
    QWidget* CreateColour();
    QString FormatValue() const;
    std::optional<double> ReadNumber(bool report) const;
    void OnUserChanged(const QVariant& value);
    QVariant GetStoredValue() const;
    QVariant ReadSetting(const CLitPropertySet& set) const;

    LitPageRow m_row;
    QVariant m_value;
    /// The setting as it was loaded, and what was shown for it.
    QVariant m_loaded;
    QVariant m_loadedShown;

    QWidget* m_pControl = nullptr; // a child of the page
    QString m_unit;
    std::function<void()> m_showValue;
    std::function<void()> m_onEdited;
    /// The control is being given the value: its signals don't come from the user.
    bool m_bShowing = false;
};
