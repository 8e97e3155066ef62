#pragma once

#include "engine/document/LitILinks.h"
#include "gui/player/LitPWFrameWnd.h"

/// The main window of the player program: opens documents, whichever way they come.
class CMainFrame : public CLitPWFrameWnd {
public:
    CMainFrame();

    void Create() override;

    /// Soon, when whoever asks is done. What is open stays until then, without playing.
    void OpenDocument(const QString& path, bool addToRecentList);
    const QString& GetDocumentPath() const { return m_path; }

    /// In front of the document's name in the title.
    void SetFrameTitle(const QString& title);

    /// Gets the paths for the list of recent files.
    void SetRecentFiles(std::function<void(const QString& path)> add) {
        m_addRecent = std::move(add);
    }

protected:
    CLitOGLWnd* CreateView() override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void OnDeferredOpen();
    void OnFileDropped(const QString& path);
    void UpdateTitle();

    std::function<void(const QString&)> m_addRecent;
    QString m_path;
    QString m_title;
};
