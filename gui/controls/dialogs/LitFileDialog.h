#pragma once

#include "platform/Prompts.h"

#include <memory>

class CLitHistoryCombo;
class CLitTreePropSheetCtrl;

/// Asks for a file or folder. It offers the folders in which files were chosen before, and may hold
/// pages of options, which are applied before it closes.
class CLitFileDialog {
public:
    enum Control { ID_RECENT_FOLDERS = 10002, ID_OPTIONS = 10003 };

    explicit CLitFileDialog(platform::FilePrompt prompt);
    virtual ~CLitFileDialog();

    void SetTitle(int text);
    /// False when the user cancelled.
    virtual bool DoModal();

    QString GetPathName() const { return m_answer.path(); }
    /// The chosen one, or that of the chosen file; empty without one.
    QString GetFolderPath() const;
    /// From 1; while the dialog is open, that of the type shown.
    int GetFilterIndex() const { return m_answer.filterIndex; }
    /// Whether the options mean anything for the chosen type of file.
    virtual bool CanApplyOptions() const { return true; }

    platform::FilePrompt m_prompt;
    bool m_bShowRecentFolders = true;

protected:
    /// Derived dialogs set their options panel before they call this one.
    virtual void OnInitDialog(QFileDialog& dialog);
    /// At the opening, and when the user chooses another type of file.
    virtual void OnTypeChange() {}
    /// The name is complete and may be overwritten. False keeps the dialog open.
    virtual bool OnFileNameOK();

    void SetOptionsPanel(std::unique_ptr<CLitTreePropSheetCtrl> panel);
    /// Null without one, and while the dialog isn't open.
    CLitTreePropSheetCtrl* GetOptionsPanel() const { return m_panel.get(); }

    int m_nOptionsHeight = 230;

private:
    void AddRecentFolders(QFileDialog& dialog);
    void AddOptionsPanel(QFileDialog& dialog);

    platform::FileAnswer m_answer;
    std::unique_ptr<CLitTreePropSheetCtrl> m_panel;
};

/// Begins at the folder that the path names; false, and the path stays, when the user cancelled.
bool BrowseForFolder(QString& path, bool allowNewFolder, QWidget* owner = nullptr);
