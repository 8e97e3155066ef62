#pragma once

#include "gui/pages/LitPagePreferences.h"

class CLitDataPathSet;
class QTreeWidget;

/// The file that lists the folders in which documents, resources and profiles are looked for, what
/// it holds, and how references are saved.
class CLitPageDataPathsSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_FILE = 14313,
        ID_BROWSE = 14312,
        ID_TREE = 14310,
        ID_RESOLVE = 14316,
        ID_RESOLUTION = 14317
    };

    CLitPageDataPathsSettings();

    void LoadFromPreferences(const CLitPreferences& preferences) override;
    /// Another file must hold settings.
    bool Validate(bool report) override;
    /// The folders that the file lists now become those of the program.
    void SaveValues() override;

protected:
    void OnInitDialog() override;

private:
    QWidget* CreateTree();
    void ReadUsedFile();
    /// Unless it shows that file already. With `report` the user is told of a file without
    /// settings.
    void ShowNamedFile(bool report = true);
    void FillDataPathTree(const CLitDataPathSet& paths);

    QTreeWidget* m_pTree = nullptr; // a child
    /// The file whose folders the program uses, and the one whose folders the tree shows.
    QString m_strUsedFile;
    std::optional<QString> m_shownFile;
};
