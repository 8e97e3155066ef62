#pragma once

#include "engine/measurements/base/LitFormerSizes.h"
#include "engine/views/LitIObsLinkManager.h"
#include "gui/player/LitPWFrameWnd.h"

#include <map>

/// The main window of the player program: opens documents, whichever way they come.
class CMainFrame : public CLitPWFrameWnd, public CLitIObsLinkManager {
public:
    CMainFrame();

    void Create() override;

    using CLitPWFrameWnd::OpenDocument;
    void OpenDocument(const QString& path, bool addToRecentList);

    /// In front of the document's name in the title.
    void SetFrameTitle(const QString& title);

    /// Gets the paths for the list of recent files.
    void SetRecentFiles(std::function<void(const QString& path)> add) {
        m_addRecent = std::move(add);
    }

    /// When nobody can be asked any more. Returns the file, if there was anything to save.
    QString KeepUnsavedWork();

    void OnDocumentSaved(const QString& path) override;
    /// Links to documents open them.
    void OnLinkActivated(CLitObject* sender, const CLitLink& link) override;

protected:
    void CreateVornic() override;
    CLitOGLWnd* CreateView() override;
    bool MayLeaveDocument() override { return OfferToSave(); }
    bool MayReplaceAnimation() override;
    bool IsDocumentKept() const override { return true; }
    void OnPathChanged() override { UpdateTitle(); }
    void OnDocumentOpened() override;
    void OnPartsLoaded() override { TellOfChanges(); }
    bool eventFilter(QObject* object, QEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    /// On the view, or on the bars and panes around it.
    void OnFilesDropped(const QStringList& paths);
    /// Where the pointer is, as far as that is in the view.
    void InsertPictures(const QStringList& paths);
    void UpdateTitle();
    /// Of parts whose files have others now, as far as the user doesn't know it.
    void TellOfChanges();

    std::function<void(const QString&)> m_addRecent;
    /// Joins the recent files when it has been opened.
    QString m_newRecentFile;
    /// By document, of the present reader.
    std::map<QString, LitToldSizes> m_toldSizes;
    QString m_title;
};
