#pragma once

#include "gui/pages/LitPagePreferences.h"

/// The language and the length of the undo history. Programs other than players also offer their
/// toolbars and automatic saving here.
class CLitPageGeneralSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_INTERFACE_HEADING = 14289,
        ID_LANGUAGE = 14297,
        ID_MAX_UNDO = 14270,
        ID_MINI_TOOLBAR = 14150,
        ID_SMART_DOCKING = 13765,
        ID_RESET_PROMPTS = 14298,
        ID_RESET_LAYOUT = 14322,
        ID_AUTO_SAVE = 14314,
        ID_INTERVAL = 14305,
        ID_BACKUP_FOLDER = 14307
    };

    /// The user wants the toolbars and panes back in their first places.
    static inline bool s_bResetGuiLayoutRequested = false;

    CLitPageGeneralSettings();

    void LoadFromPreferences(const CLitPreferences& preferences) override;
    /// Tells the user that another language needs a restart.
    void SaveValues() override;

private:
    QWidget* CreateLanguageList();
    QString GetShownLanguage() const;
};
