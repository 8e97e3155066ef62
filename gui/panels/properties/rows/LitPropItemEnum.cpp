/*
 * Rows with a drop-down list. UpdateControl lets the subclass fill the list and then selects the
 * entry whose data matches GetChoice; a choice made by the user sends that data, the key, and not
 * the visible text. The subclasses remember in m_listed what the list holds and refill it only
 * when the items differ.
 */
#include "gui/panels/properties/rows/LitPropItemEnum.h"

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/panels/properties/rows/LitEnumPictures.h"
#include "platform/Texts.h"

#include <map>

namespace {

constexpr int TEXT_OWN_STRING = 14477;
constexpr int WIDEST_DROP_DOWN = 300;
constexpr int MOST_VISIBLE_CHOICES = 20;
constexpr int PICTURE_PADDING = 7;

/// Returns the index of the new entry.
template <class Item>
int AddChoice(CLitComboBox& list, const QString& text, const QVariant& value, const Item& item) {
    const int index = list.count();
    list.addItem(text, value);
    if (item.isBold) list.SetItemCaption(index);
    if (!item.isSelectable) list.SetItemSelectable(index, false);
    return index;
}

/// Measures its items when it opens: most lists never do.
class PropChoiceList : public CLitComboBox {
public:
    void showPopup() override {
        FitDroppedWidth(WIDEST_DROP_DOWN);
        CLitComboBox::showPopup();
    }
};

} // namespace

QString CLitPropItemChoice::FormatValue() const {
    // The list is the source of the text, so a row whose control hasn't been created has none.
    return GetControl() ? m_pList->currentText() : QString();
}

void CLitPropItemChoice::OnButtonClick() {
    BeginEdit();
    if (IsEditable()) m_pList->showPopup();
}

QWidget* CLitPropItemChoice::CreateControl() {
    m_pList = new PropChoiceList;
    m_pList->SetFlat(true);
    m_pList->setMaxVisibleItems(MOST_VISIBLE_CHOICES);
    m_pList->m_onChoice = [this](int index) {
        // A negative index stands for no entry and is not sent.
        if (index >= 0) SendChoice(m_pList->itemData(index));
    };
    return m_pList;
}

void CLitPropItemChoice::UpdateControl() {
    // Filling has to come first: it may clear the list, and findData searches its entries.
    // Disagreeing objects, or a value that isn't listed, give index -1 and a blank list.
    FillItems(*m_pList);
    m_pList->setEnabled(IsEditable());
    m_pList->setCurrentIndex(IsDefined() ? m_pList->findData(GetChoice()) : -1);
}

int CLitPropItemEnum::GetLeastHeight() const {
    const LitEnumPictures* const pictures = LitEnumPictures::Find(GetProperty().GetName());
    // Pictures 20 pixels high ask for a row of 27; without pictures there is no demand.
    return pictures ? pictures->m_size.height() + PICTURE_PADDING : 0;
}

QString CLitPropItemEnum::GetItemText(const CLitPropEnum::Item& item) const {
    const QString& key = GetProperty().GetName();
    if ((key == u"Actor.LinkedToolTipProperty" && item.label == u"Label String") ||
        (key == u"Text.LinkedProperty" && item.label == u"Text String"))
        return platform::text(TEXT_OWN_STRING);
    // A negative labelId means that there is no text to look up, and the label is shown as it is.
    return item.labelId >= 0 ? platform::text(item.labelId) : item.label;
}

void CLitPropItemEnum::FillItems(CLitComboBox& list) {
    // Spares rebuilding entries, icons and line patterns on each update when only the value has
    // changed.
    if (m_listed == As<CLitPropEnum>().GetItems()) return;
    m_listed = As<CLitPropEnum>().GetItems();
    const LitEnumPictures* const pictures = LitEnumPictures::Find(GetProperty().GetName());
    const bool patterns = HasLinePatterns(GetProperty().GetName());

    list.clear();
    if (pictures) list.setIconSize(pictures->m_size);
    for (auto item = m_listed.cbegin(); item != m_listed.cend(); ++item) {
        const int index = AddChoice(list, GetItemText(*item), item.key(), *item);
        if (pictures) list.setItemIcon(index, pictures->GetIcon(item.key()));
        if (patterns && item->image >= 0)
            list.SetItemLinePattern(index, GetStipplePattern(item->image),
                                    GetStippleFactor(item->image));
    }
}

void CLitPropItemEnumString::FillItems(CLitComboBox& list) {
    const auto& choice = As<CLitPropEnumString>();
    // A copy, since the present value may be added to it without changing the property's own
    // items.
    CLitPropEnumString::Items items = choice.GetItems();
    // A value may be older than the list, or come from another product.
    if (const QString key = choice.GetValue();
        IsDefined() && !key.isEmpty() && !items.contains(key))
        items.insert(key, {key});
    // Compared after the value was added, so the extra entry comes and goes with it. With items A
    // and B and the value C, the list shows all three; once A is chosen, C is gone at the next
    // update.
    if (m_listed == items) return;
    m_listed = items;
    // Sorts the entries by their text. A multimap keeps items that share a text but have different
    // keys, where a map would drop all but one.
    std::multimap<QString, QString> keyByText;
    for (auto item = m_listed.cbegin(); item != m_listed.cend(); ++item)
        keyByText.emplace(item->text, item.key());

    list.clear();
    for (const auto& [text, key] : keyByText)
        AddChoice(list, text, key, m_listed.value(key));
}
