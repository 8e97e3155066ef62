#pragma once

#include "Fennix/object/LitRef.h"
#include "gui/controls/frame/LitCommandTarget.h"

#include <QWidget>

#include <functional>

class CLitPropertySet;
class CLitPropListCtrl;
class CLitVornic;

/// Settings in a property grid, under a toolbar that sorts them and restricts them to the advanced
/// ones.
class CLitSettingsGrid : public QWidget, public CLitCommandTarget {
public:
    /// Numbers are shown in the units of the core, which may be null.
    CLitSettingsGrid(CLitVornic* core, bool advancedOnly);

    /// Lists the visible properties of the set, which it labels and keeps.
    void Show(const LitRef<CLitPropertySet>& set);
    /// What has been typed counts.
    void EndEditing();

    bool IsAdvancedOnly() const { return m_bAdvancedOnly; }
    CLitPropListCtrl& GetList() const { return *m_pList; }

    /// The owner lists the settings anew.
    std::function<void()> m_onFilterChanged;

private:
    CLitPropListCtrl* m_pList; // a child
    bool m_bAdvancedOnly;
};

/// Where both sets have the key, and their values differ.
void CopySettingValue(const CLitPropertySet& from, CLitPropertySet& to, QStringView key);
