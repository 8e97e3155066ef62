#pragma once

#include "engine/views/navigation/LitPropVertical.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropEnumString.h"
#include "gui/panels/properties/rows/LitPropItem.h"

#include <QVariant>

class CLitComboBox;

/// A value that is chosen from a drop-down list.
class CLitPropItemChoice : public CLitPropItem {
public:
    QString FormatValue() const override;
    void OnButtonClick() override;

protected:
    QWidget* CreateControl() override;
    void UpdateControl() override;

    /// Fills the list, unless it has the property's items already.
    virtual void FillItems(CLitComboBox& list) = 0;
    virtual QVariant GetChoice() const = 0;
    virtual void SendChoice(const QVariant& value) = 0;

private:
    CLitComboBox* m_pList = nullptr; // the control
};

class CLitPropItemEnum : public CLitPropItemChoice {
public:
    int GetLeastHeight() const override;

protected:
    void FillItems(CLitComboBox& list) override;
    QVariant GetChoice() const override { return As<CLitPropEnum>().GetValue(); }
    void SendChoice(const QVariant& value) override { SendValue<CLitPropEnum>(value.toUInt()); }

private:
    QString GetItemText(const CLitPropEnum::Item& item) const;

    CLitPropEnum::Items m_listed;
};

/// Axes that a view keeps have an item of their own, so that the nearest of the world's can be
/// chosen.
class CLitPropItemVertical : public CLitPropItemEnum {
protected:
    QVariant GetChoice() const override {
        return As<CLitPropVertical>().GetAxes() ? CLitPropVertical::OWN
                                                : CLitPropItemEnum::GetChoice();
    }
};

/// Its items stand in the order of their texts.
class CLitPropItemEnumString : public CLitPropItemChoice {
protected:
    void FillItems(CLitComboBox& list) override;
    QVariant GetChoice() const override { return As<CLitPropEnumString>().GetValue(); }
    void SendChoice(const QVariant& value) override {
        SendValue<CLitPropEnumString>(value.toString());
    }

private:
    CLitPropEnumString::Items m_listed;
};
