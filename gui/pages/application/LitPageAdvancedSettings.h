#pragma once

#include "Fennix/object/LitRef.h"
#include "gui/pages/LitPagePreferences.h"

class CLitPreferencesCtrl;
class CLitSettingsGrid;

/// Nearly all preferences in a grid. It shows what the other pages hold, and they take over its
/// edits when it is left. It also saves what a preset has changed and no other page shows.
class CLitPageAdvancedSettings : public CLitPagePreferences {
public:
    enum Control { ID_GRID = 14347 };

    CLitPageAdvancedSettings();
    ~CLitPageAdvancedSettings() override;

    void LoadFromPreferences(const CLitPreferences& preferences) override;
    void SaveToPreferences(CLitPreferences& preferences) override;
    void PrepareApply(bool active) override { active ? CommitList() : LoadFromOtherPages(); }

protected:
    void OnSetActive() override { LoadFromOtherPages(); }
    void OnKillActive() override { CommitList(); }

private:
    /// Null in any other dialog.
    CLitPreferencesCtrl* FindPreferencesCtrl() const;
    QWidget* CreateGrid();
    void ShowList();
    void LoadFromOtherPages();
    void CommitList();

    /// A copy without the hidden keys, which the grid edits.
    LitRef<CLitPreferences> m_listed;
    CLitSettingsGrid* m_pGrid = nullptr; // a child
};
