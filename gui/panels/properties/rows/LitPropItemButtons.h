#pragma once

#include "gui/panels/properties/rows/LitPropItem.h"

// Rows whose control is a button of some kind.

/// A check box, in its third state while the objects disagree.
class CLitPropItemBool : public CLitPropItem {
public:
    QString FormatValue() const override;

protected:
    QWidget* CreateControl() override;
    void UpdateControl() override;
};

/// A push button, which always sends true.
class CLitPropItemAction : public CLitPropItem {
protected:
    QWidget* CreateControl() override;
    void UpdateControl() override { GetControl()->setEnabled(IsEditable()); }
};

/// A colour button with a palette.
class CLitColorProp2 : public CLitPropItem {
public:
    QString FormatValue() const override;
    void OnButtonClick() override;

protected:
    QWidget* CreateControl() override;
    void UpdateControl() override;
};

/// A date with a calendar.
class CLitPropItemTime : public CLitPropItem {
public:
    QString FormatValue() const override;

protected:
    QWidget* CreateControl() override;
    void UpdateControl() override;
};
