/*
 * Builds a property page out of fields that each pair a widget with a named property, and writes
 * back those the user has changed. open stores the object and lets the derived page add its
 * fields, and Bind notes how to read each one and what it showed. apply compares the two and calls
 * OnWrite just before each write.
 */
#include "Products/activex/pages/TrellaneEmbeddedPage.h"

#include "gui/controls/inputs/LitEdit.h"
#include "platform/Texts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

#include <utility>

using platform::Status;

QWidget* CtrellaneEmbeddedPage::open(std::shared_ptr<platform::Dispatch> object, QWidget* parent) {
    // The object has to be in place before AddFields, because each field reads its property while
    // it is made.
    m_object = std::move(object);
    m_fields.clear();
    m_widget = new QWidget(parent);
    auto* const layout = new QVBoxLayout(m_widget);
    AddFields(*layout);
    layout->addStretch();
    return m_widget;
}

Status CtrellaneEmbeddedPage::apply() {
    // m_widget turns null when the parent deletes it, and the readers in m_fields would then reach
    // for widgets that are gone.
    if (!m_object || !m_widget) return Status::Failed;
    Status result = Status::Ok;
    for (Field& field : m_fields) {
        const QVariant value = field.m_read();
        if (value == field.m_shown) continue;
        OnWrite(field.m_pProperty);
        const auto written =
            m_object->invokeByName(field.m_pProperty, platform::InvokeKind::Put, {value});
        if (platform::succeeded(written.status))
            field.m_shown = value;
        else
            result = written.status;
    }
    // One failure doesn't stop the rest. If the second of three changed fields fails, the other
    // two are written, its status is returned, and the next apply tries that field alone.
    return result;
}

QVariant CtrellaneEmbeddedPage::GetProperty(const char* name) const {
    return m_object->invokeByName(name, platform::InvokeKind::Get).value;
}

void CtrellaneEmbeddedPage::Bind(const char* property, std::function<QVariant()> read) {
    // Read back from the widget and not from the property, so a value that the widget shows in
    // another type or form doesn't look like a change.
    const QVariant shown = read();
    // Only the pointer to the name is kept, so the text must live as long as the page.
    m_fields.push_back({property, std::move(read), shown});
}

void CtrellaneEmbeddedPage::AddCheckBox(QBoxLayout& layout, int label, const char* property) {
    auto* const box = new QCheckBox(platform::text(label));
    box->setObjectName(property);
    box->setChecked(GetProperty(property).toBool());
    layout.addWidget(box);
    Bind(property, [box] { return box->isChecked(); });
}

QLineEdit* CtrellaneEmbeddedPage::AddEdit(QBoxLayout& layout, int label, const char* property) {
    auto* const edit = new QLineEdit(GetProperty(property).toString());
    edit->setObjectName(property);
    auto* const row = new QHBoxLayout;
    row->addWidget(new QLabel(platform::text(label)));
    row->addWidget(edit);
    layout.addLayout(row);
    Bind(property, [edit] { return GetTypedLine(*edit); });
    return edit;
}

void CtrellaneEmbeddedPage::AddList(QBoxLayout& layout, int label, const char* property,
                                    const std::vector<Item>& items) {
    auto* const list = new QComboBox;
    list->setObjectName(property);
    for (const auto& [text, value] : items)
        list->addItem(platform::text(text), value);
    // Empty for a value that the page doesn't know, which it leaves as it is.
    list->setCurrentIndex(list->findData(GetProperty(property).toInt()));
    auto* const row = new QHBoxLayout;
    row->addWidget(new QLabel(platform::text(label)));
    row->addWidget(list, 1);
    layout.addLayout(row);
    Bind(property, [list] { return list->currentData(); });
}
