#pragma once

#include "gui/pages/LitPageVornic.h"

class CLitPreferences;

/// A page of the application's preferences. One that consists of rows with keys needs nothing but
/// its constructor.
class CLitPagePreferences : public CLitPageVornic {
public:
    using CLitPageVornic::CLitPageVornic;

    void LoadValues() override;
    void SaveValues() override;

    virtual void LoadFromPreferences(const CLitPreferences& preferences);
    /// After every edit it also saves into a working copy, with m_bReportErrors cleared.
    virtual void SaveToPreferences(CLitPreferences& preferences);

    /// False when the file holds no settings; with `report` the user has been told.
    static bool CheckSettingsFile(const QString& path, bool report = true);

protected:
    /// Asks a question of Yes and No, by the number of its text.
    bool Confirm(int text, const QString& argument = {});
};
