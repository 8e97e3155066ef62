#pragma once

#include "gui/controls/sheets/LitTreePropSheet.h"

class CLitPreferencesCtrl;
class CLitVornic;

/// The dialog of the application's preferences, which can also be read from a file and written to
/// one.
class CLitPropSheetPreferences : public CLitTreePropSheet {
public:
    enum Control { ID_LOAD = 100, ID_SAVE = 103 };

    /// The core may be null.
    explicit CLitPropSheetPreferences(CLitVornic* core, QWidget* parent = nullptr);

    CLitPreferencesCtrl& GetPreferencesCtrl() const;

protected:
    void CreateExtraControls(QHBoxLayout& row) override;

private:
    void OnLoadProfile();
    void OnSaveProfile();
};
