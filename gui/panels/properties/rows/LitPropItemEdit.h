#pragma once

#include "gui/panels/properties/rows/LitPropItem.h"

class CLitSliderCtrl;
class LitPropField;

/// A number or a single line of text, typed into a field.
class CLitPropItemEdit : public CLitPropItem {
public:
    /// Empty for a password.
    QString FormatValue() const override;

protected:
    QWidget* CreateControl() override;
    void UpdateControl() override;

    /// Of real numbers.
    virtual int GetDecimals() const;
    /// In the unit shown.
    void SendNumber(double value, bool intermediate);

private:
    bool IsPassword() const { return GetProperty().GetName() == u"Security.Password"; }
    QString GetText() const;
    void OnTyped(const QString& text);

    LitPropField* m_pField = nullptr; // the control, or a part of it
};

/// A number within limits: a field with a slider beside it.
class CLitPropItemSliderEdit : public CLitPropItemEdit {
protected:
    QWidget* CreateControl() override;
    void UpdateControl() override;
    int GetDecimals() const override { return 2; }

private:
    CLitSliderCtrl* m_pSlider = nullptr; // a part of the control
};
