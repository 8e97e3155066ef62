/*
 * Carries document settings between a page and either the defaults or the open document. The
 * defaults are loaded and saved directly. For a document, LoadValues keeps a snapshot in m_known,
 * and SaveValues writes back only if the rows now differ from it or a file was named anew.
 * LoadValues therefore has to run before SaveValues.
 */
#include "gui/pages/LitPagePropertiesBase.h"

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "gui/controls/sheets/LitPropertyValue.h"

#include <cassert>

CLitPagePropertiesBase::CLitPagePropertiesBase(int templateId, int captionId)
    : CLitPageVornic(templateId, captionId) {}

CLitPagePropertiesBase::~CLitPagePropertiesBase() = default;

void CLitPagePropertiesBase::LoadValues() {
    m_namedFiles.clear();
    if (EditsDefaults()) return LoadFromProperties(CLitVornicPreferences::GetInstance());
    m_known = LitMake<CLitVornicProperties>();
    if (GetVornic()) ReadFromDocument(*m_known);
    // Reading leaves marks of change, which would make equal settings look different later.
    m_known->ResetChangedAll();
    LoadFromProperties(*m_known);
}

void CLitPagePropertiesBase::SaveValues() {
    if (EditsDefaults()) return SaveToProperties(CLitVornicPreferences::GetInstance());
    assert(m_known);
    const auto edited = LitMake<CLitVornicProperties>();
    // Starting from the snapshot keeps settings without a row equal to what was loaded.
    edited->CLitPropertySet::Assign(*m_known);
    SaveToProperties(*edited);
    // The mark of an assignment takes part in comparisons.
    edited->ResetChangedAll();
    if (GetVornic() && (!m_namedFiles.empty() || !edited->CLitPropertySet::IsEqual(*m_known))) {
        const LitEditsSettings settings;
        WriteToDocument(*edited);
    }
    // Replaced only after WriteToDocument, because IsChanged compares with the old snapshot and
    // the named files during the write. The next save is measured against this set.
    m_known = edited;
    m_namedFiles.clear();
}

void CLitPagePropertiesBase::TakeRowsAsKnown() {
    if (!m_known) return;
    SaveToProperties(*m_known);
    m_known->ResetChangedAll();
}

void CLitPagePropertiesBase::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    LoadRows(set);
}

void CLitPagePropertiesBase::SaveToProperties(CLitVornicPropertiesBase& set) { SaveRows(set); }

bool CLitPagePropertiesBase::IsChanged(const CLitVornicProperties& set, QStringView key) const {
    const CLitProperty* const property = set.FindPropertyByName(key);
    assert(property);
    // Without a snapshot every setting counts as changed.
    return !m_known || m_namedFiles.contains(key.toString()) ||
           !property->IsEqual(m_known->FindPropertyByName(key));
}

void CLitPagePropertiesBase::CopyEditedProperties(const CLitPropertySet& from,
                                                  CLitPropertySet& to) const {
    std::set<QString> keys;
    // The qualified call bypasses overrides of CollectEditedProperties, so keys that a derived
    // page adds there aren't copied.
    CLitPageData::CollectEditedProperties(keys);
    for (const QString& key : keys)
        if (const QVariant value = GetPageValue(from.FindPropertyByName(key)); value.isValid())
            SetPageValue(to.FindPropertyByName(key), value);
}
