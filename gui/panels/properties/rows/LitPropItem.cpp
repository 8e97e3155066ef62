/*
 * Ties a property row to the grid that owns it. An edit goes through Send, which first shows the
 * new value in the row and then hands the grid a clone. The grid is found by casting the owner
 * list, so in a list of another class these calls do nothing.
 */
#include "gui/panels/properties/rows/LitPropItem.h"

#include "engine/selection/LitPropertyManager.h"
#include "gui/panels/properties/LitPropListCtrl.h"

CLitGroupItem::CLitGroupItem(std::int32_t category)
    : CLitPropRow(CLitPropertyManager::GetGroupInfo(category).m_caption), m_nCategory(category) {}

void CLitPropItem::SetProperty(const LitRef<CLitProperty>& property, const QString& label) {
    assert(property);
    m_property = property;
    m_strLabel = label.isEmpty() ? property->GetName() : label;
    if (GetControl()) UpdateControl();
}

CLitVornic* CLitPropItem::GetVornic() const {
    const auto* const grid = dynamic_cast<CLitPropListCtrl*>(GetOwnerList());
    return grid ? grid->GetVornic() : nullptr;
}

void CLitPropItem::Send(const LitRef<CLitProperty>& edited, bool intermediate) {
    auto* const grid = dynamic_cast<CLitPropListCtrl*>(GetOwnerList());
    if (!grid || !IsEditable()) return;
    // The grid may rebuild its rows while it handles the edit; this reference keeps the row alive
    // until Send returns.
    const LitRef<CLitPropItem> alive = this;
    SetProperty(edited, GetLabel());
    grid->OnPropertyEdited(LitClone(*edited), intermediate);
}

void CLitPropItem::Open(const std::function<void()>& dialog) {
    if (auto* const grid = dynamic_cast<CLitPropListCtrl*>(GetOwnerList()))
        grid->KeepRowsWhile(dialog);
}

void CLitPropItem::TakeBack() {
    if (auto* const grid = dynamic_cast<CLitPropListCtrl*>(GetOwnerList())) grid->TakeBackChanges();
}
