#pragma once

#include "platform/Automation.h"

#include <QPointer>
#include <QWidget>

#include <functional>
#include <vector>

class QBoxLayout;
class QLineEdit;

/// A page whose fields each show one property of an object, by its name. What the user leaves alone
/// isn't written: some properties do something when they are.
class CtrellaneEmbeddedPage : public platform::PropertyPage {
public:
    QWidget* open(std::shared_ptr<platform::Dispatch> object, QWidget* parent) final;
    platform::Status apply() final;

protected:
    virtual void AddFields(QBoxLayout& layout) = 0;
    /// The user wants the property to have another value, which it gets now.
    virtual void OnWrite(const char* /*property*/) {}

    /// These read the property as it is now. The number is that of the field's label.
    /// @{
    void AddCheckBox(QBoxLayout& layout, int label, const char* property);
    QLineEdit* AddEdit(QBoxLayout& layout, int label, const char* property);
    struct Item {
        int m_nText;
        int m_nValue;
    };
    void AddList(QBoxLayout& layout, int label, const char* property,
                 const std::vector<Item>& items);
    /// @}

private:
    struct Field {
        const char* m_pProperty;
        std::function<QVariant()> m_read;
        QVariant m_shown;
    };

    QVariant GetProperty(const char* name) const;
    void Bind(const char* property, std::function<QVariant()> read);

    std::shared_ptr<platform::Dispatch> m_object;
    /// Owned by its parent.
    QPointer<QWidget> m_widget;
    std::vector<Field> m_fields;
};
