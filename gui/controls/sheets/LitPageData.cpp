#include "gui/controls/sheets/LitPageData.h"

#include "gui/controls/sheets/LitPageLayout.h"

#include <algorithm>
#include <cassert>

namespace {

template <class Fields>
auto& GetFieldOfId(Fields& fields, int id) {
    const auto place = std::ranges::find_if(
        fields, [id](const CLitPageField& field) { return field.GetRow().m_nId == id; });
    assert(place != fields.end());
    return *place;
}

} // namespace

// The controls refer to the fields.
CLitPageData::~CLitPageData() {
    for (const CLitPageField& field : m_fields)
        if (field.GetControl()) field.GetControl()->blockSignals(true);
}

void CLitPageData::AddRows(std::vector<Row> rows) {
    assert(!HasControls());
    for (Row& row : rows) {
        if (row.m_nEnabledBy) AddDependency(row.m_nEnabledBy, row.m_nId, row.m_bEnabledWhileOff);
        m_fields.emplace_back(std::move(row));
    }
}

const QVariant& CLitPageData::GetValue(int id) const {
    return GetFieldOfId(m_fields, id).GetValue();
}

void CLitPageData::SetValue(int id, const QVariant& value) {
    GetFieldOfId(m_fields, id).SetValue(value);
}

void CLitPageData::LoadRows(const CLitPropertySet& set) {
    for (CLitPageField& field : m_fields)
        field.Load(set);
    if (HasControls()) EnableControls(IsEditable());
}

void CLitPageData::SaveRows(CLitPropertySet& set) const {
    for (const CLitPageField& field : m_fields)
        field.Save(set);
}

void CLitPageData::CollectEditedProperties(std::set<QString>& keys) const {
    for (const CLitPageField& field : m_fields)
        if (!field.GetRow().m_key.isEmpty()) keys.insert(field.GetRow().m_key);
}

void CLitPageData::OnInitDialog() {
    std::vector<CLitPageField*> shown;
    for (CLitPageField& field : m_fields)
        if (field.GetRow().m_bShown) shown.push_back(&field);
    if (shown.empty()) return;

    CLitPageLayout placer(*this);
    for (std::size_t place = 0; place < shown.size(); ++place) {
        CLitPageField& field = *shown[place];
        QStringList texts = GetText(field.GetRow().m_nId).split(u'\n');
        if (!field.GetRow().m_label.isEmpty()) texts.first() = field.GetRow().m_label;
        field.CreateControl(texts.first(), texts.value(1), [this] { OnEdited(); })->setParent(this);
        placer.Add(field, texts, place + 1 < shown.size() && shown[place + 1]->GetRow().m_bBeside);
    }
    placer.Finish();
    EnableControls(IsEditable());
}

void CLitPageData::OnEdited() {
    EnableControls(IsEditable());
    if (m_onEdited) m_onEdited();
}

void CLitPageData::EnableControls(bool enable) {
    for (const CLitPageField& field : m_fields)
        if (QWidget* const control = field.GetControl())
            control->setEnabled(enable || field.GetRow().m_bReadOnly);
    if (!enable) return;
    UpdateAllDependents(*this);
    for (const CLitPageField& field : m_fields) {
        const Row& row = field.GetRow();
        if (!field.GetControl() || !row.m_isEnabled || row.m_isEnabled()) continue;
        field.GetControl()->setEnabled(false);
        DisableDependents(*this, row.m_nId);
    }
}

bool CLitPageData::UpdatePageData(bool save) {
    return !save || std::ranges::all_of(m_fields, [this](const CLitPageField& field) {
        return field.CheckInput(m_bReportErrors);
    });
}
