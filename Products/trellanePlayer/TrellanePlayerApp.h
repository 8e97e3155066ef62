#pragma once

#include "gui/controls/frame/LitCommandTarget.h"

#include <QStringList>

#include <memory>

class CMainFrame;

/// The player program: starts, keeps the list of recent files, and takes the commands that belong
/// to no document.
class CtrellanePlayerApp : public CLitCommandTarget {
public:
    CtrellanePlayerApp();
    ~CtrellanePlayerApp() override;

    /// Shows the main window and opens the document that the arguments name. False ends the
    /// program.
    bool InitInstance(const QStringList& arguments);
    /// Once the window is closed.
    void ExitInstance();

    CMainFrame* GetMainFrame() const { return m_frame.get(); }

    /// From lists and links. False, with a message, when there is no such file.
    bool OpenDocumentFile(const QString& path);

private:
    bool OpenIfExists(const QString& path);
    void OnFileOpen();
    void OnAppAbout();
    void OpenRecentFile(const QString& path);

    std::unique_ptr<CMainFrame> m_frame;
    // Empty where there is none.
    QString m_helpFile;
    QString m_releaseNotes;
};
