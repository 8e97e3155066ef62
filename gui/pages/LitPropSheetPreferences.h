#pragma once

#include "gui/controls/sheets/LitTreePropSheet.h"

class CLitPreferencesCtrl;
class CLitVornic;

/// The dialog of the application's preferences, which can also be read from a file and written to
/// one. Both change the preferences in memory at once; only OK and Apply store them.
class CLitPropSheetPreferences : public CLitTreePropSheet {
public:
    enum Control { ID_LOAD = 100, ID_SAVE = 103 };

    /// The core may be null.
    explicit CLitPropSheetPreferences(CLitVornic* core, QWidget* parent = nullptr);

    CLitPreferencesCtrl& GetPreferencesCtrl() const;
    void LoadProfile(const QString& path);
    void SaveProfile(const QString& path);

protected:
    void CreateExtraControls(QHBoxLayout& row) override;

private:
    void OnLoadProfile();
    void OnSaveProfile();
};
