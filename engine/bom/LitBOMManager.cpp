/*
 * Sets up the part of a bill of materials that isn't its lines, and keeps the sort order as two
 * settings of the property set itself, column key and direction. SetSort writes both through the
 * single setters, column first.
 */
#include "engine/bom/LitBOMManager.h"

#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitBOMSet.h"
#include "engine/settings/preferences/LitSetting.h"

LIT_DEFINE_SETTING(CLitBOMManager, Text, SortPropertyName, "BOM.Sort.PropertyName", LIT_NO_GROUP,
                   LIT_BOM_DESCRIPTION.toString())

static const LitSetting<CLitProp<bool>>& SortAscendingSetting() {
    static const LitSetting<CLitProp<bool>> setting(u"BOM.Sort.Ascendant", LIT_NO_GROUP, true);
    return setting;
}

CLitBOMManager::CLitBOMManager()
    : CLitColumnTreeList(QStringLiteral("_BOMDefault")), m_pBOMInfo(LitMake<CLitBOMInfo>()) {
    m_pBOMInfo->SetName(QStringLiteral("BOMInfo"));
    SetPruneOnRead(false);
    // Qualified because overrides in derived classes can't run during construction; the order
    // starts as description, ascending.
    CLitBOMManager::SetSort(LIT_BOM_DESCRIPTION.toString(), true);
}

CLitBOMManager::~CLitBOMManager() = default;

bool CLitBOMManager::IsSortAscending() const { return SortAscendingSetting().Get(*this); }

void CLitBOMManager::SetSortAscending(bool ascending) {
    SortAscendingSetting().Set(*this, ascending);
}

void CLitBOMManager::SetSort(const QString& key, bool ascending) {
    SetSortPropertyName(key);
    SetSortAscending(ascending);
}

LitRef<CLitProfileProperties> CLitBOMManager::NewSet() const { return LitMake<CLitBOMSet>(); }
