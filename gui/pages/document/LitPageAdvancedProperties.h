#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

class CLitSettingsGrid;

/// The document's settings in a grid: those that no other page has, to be edited, and those of the
/// other pages as these hold them now, to be looked at.
class CLitPageAdvancedProperties : public CLitPagePropertiesBase {
public:
    enum Control { ID_GRID = 14392 };

    CLitPageAdvancedProperties();
    ~CLitPageAdvancedProperties() override;

    void LoadFromProperties(const CLitVornicPropertiesBase& set) override;
    void SaveToProperties(CLitVornicPropertiesBase& set) override;
    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;
    void PrepareApply(bool /*active*/) override { CommitGrid(); }

protected:
    void OnSetActive() override { RefreshGrid(); }
    void OnKillActive() override { CommitGrid(); }

private:
    std::set<QString> GetKeysOfOtherPages() const;
    /// Of what it edits.
    std::set<QString> GetOwnKeys() const;
    QWidget* CreateGrid();
    void RefreshGrid();
    void CommitGrid();

    /// Its own settings.
    LitRef<CLitPropertySet> m_values;
    CLitSettingsGrid* m_pGrid = nullptr; // a child
};
