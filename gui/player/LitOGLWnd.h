#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitRef.h"
#include "gui/controls/frame/LitCommandTarget.h"
#include "gui/controls/frame/LitViewportContainer.h"

#include <QDateTime>
#include <QTimer>
#include <QWidget>

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

class CLitMenu;
class CLitPWFrameWnd;
class CLitSpaceMouse;
class CLitUICommands;
class CLitViewport;
class QKeyEvent;
class QMimeData;
namespace platform {
enum class PromptAnswer;
}

/// The window in which the player shows a document: hands its input to a viewport, which draws in
/// it, and carries out the commands of the view. What a fixed aspect ratio leaves free has the
/// colour that the viewport says.
class CLitOGLWnd : public QWidget,
                   public CLitCommandTarget,
                   public CLitVornicHandler,
                   public CLitViewportContainer {
public:
    explicit CLitOGLWnd(QWidget* parent = nullptr);
    ~CLitOGLWnd() override;

    /// Once the window has its document core: gives the viewport a surface and the document the
    /// viewport. False when the driver has no OpenGL for it.
    bool Create();
    /// Once a document is loaded; there is nothing to see before.
    void ShowDocument();

    CLitViewport* GetViewport() const { return m_viewport.get(); }
    CLitSpaceMouse& GetSpaceMouse() const { return *m_spaceMouse; }
    /// Of the document as it was last opened or saved; empty for none.
    const QString& GetPath() const { return m_path; }
    /// Version control and synchronisation write files anew with the same content.
    struct FileState {
        QDateTime m_written;
        qint64 m_size = 0;
        std::uint32_t m_checksum = 0;
        bool m_bGeometry = false;
        bool operator==(const FileState& other) const {
            return m_size == other.m_size &&
                   (m_written == other.m_written || m_checksum == other.m_checksum);
        }
    };
    using FileStates = std::vector<FileState>;
    /// Of the document's file, and of those that it names if it is a project. What is as in the
    /// former states isn't read again.
    static FileStates GetFileStates(const QString& path, const FileStates& former = {});
    /// The document is what the files held in that state: others' changes since are noticed before
    /// they are replaced.
    void SetPath(const QString& path, const FileStates& states);
    /// The disk or share with the document isn't mounted any more. It may have left a folder, which
    /// hides what is saved there once it is back.
    bool IsVolumeAway() const;
    /// The frame in which it stands; null without one.
    CLitPWFrameWnd* GetFrame() const;

    /// Saving. These return false when the user cancelled or the file couldn't be written.
    /// @{
    /// Asks for a name unless the document lies in a local, writable file of its own formats, and
    /// before it begins to replace what another program has written there since.
    bool OnFileSave();
    bool OnFileSaveAsDialog();
    /// Saves document XML or a project if the extension asks for it, else a package. The written
    /// file becomes the document's file, unless `keepPath` is set. Asks before it replaces what
    /// another program has written there in the meantime. `asksAboutViews`: as TakeIntoView does.
    bool SaveDocumentAs(const QString& path, bool keepPath = false, bool asksAboutViews = false);
    /// @}
    /// Before a save by the user, or when the present views go: asks whether they are to keep what
    /// he has changed there, and the document what he has shown or hidden for a look. False when he
    /// would rather go on.
    bool TakeIntoView(bool isSave = true);
    /// The same where nobody can be asked, as when a host saves: the views keep it, but for what
    /// was shown or hidden.
    void TakeIntoViewUnasked();
    /// Saves a copy beside the document, or where one would be proposed, and asks nobody: for a
    /// window that is about to go. Returns the file; empty when nothing could be saved.
    QString KeepUnsavedWork();
    /// The path leads to the document's own file, in which another program has written since.
    bool HaveOthersSaved(const QString& path) const;
    /// The document has been saved in this file, which is its own from now on.
    void OnSaved(const QString& path);

    QPoint ScreenToPixel(const QPoint& point) const override;

    /// Puts the keyboard into the view.
    void TakeFocus();
    bool IsUnderPointer() const;
    /// A key that is for the view, though another window gets it; false when it comes here anyway.
    bool TakeKey(const QObject& receiver, QKeyEvent& event);
    /// A command for each view that people may choose; false when there is none.
    bool FillViewsMenu(CLitMenu& menu) const;

    /// Gets files that are dropped on the view.
    void SetDropHandler(std::function<void(const QStringList& paths)> handler) {
        m_onDrop = std::move(handler);
    }

    /// A text that is edited in place takes the edit commands; any other command ends its edit.
    bool OnCmdMsg(int command, CLitUICommand* state) override;

    QSize sizeHint() const override { return {1024, 768}; }
    /// Panes beside it become smaller first.
    QSize minimumSizeHint() const override { return {240, 180}; }

protected:
    /// The view has got the keyboard, or lost it.
    virtual void OnFocusChanged(bool /*gained*/) {}
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    class Surface;

    /// Commands, by what they are about
    /// @{
    void AddViewCommands();
    void AddEditCommands();
    void AddAnimationCommands();
    void AddLookCommands();
    void AddVisibilityCommands();
    void AddNavigationCommands();
    void AddCameraCommands();
    void AddViewListCommands();
    void AddFileCommands();
    void AddToolCommands();
    /// @}
    /// Enabled while there is a document, or a selection in it.
    /// @{
    void AddPlain(int command, const Run& run);
    void AddForSelection(int command, const Run& run);
    /// @}
    /// With a mark while it is on.
    void AddRadio(int command, const Run& run, const std::function<bool()>& isOn);
    CLitUICommands GetUICommands() const;
    void OnSaveImageAs();
    /// Whether a file that another program has written is to be replaced, as the text puts it. No:
    /// the document goes into another one.
    platform::PromptAnswer AskToReplace(int text, const QString& path);
    /// False unless the pixel lies on a text that is being edited.
    bool ShowTextMenu(const QPoint& pixel);
    /// Who edits a text in the view goes on after a menu, a message or a look at another program.
    /// The edit ends when another part of this one gets the keyboard.
    void FollowKeyboard();
    /// The surface lies where the viewport draws.
    void LayOut();
    void ResizeViewport(const QSize& size);

    LitRef<CLitViewport> m_viewport;
    std::unique_ptr<CLitSpaceMouse> m_spaceMouse;
    Surface* m_pSurface = nullptr;   // owned by its container
    QWidget* m_pContainer = nullptr; // a child
    std::function<void(const QStringList&)> m_onDrop;
    QString m_path;
    QString m_volume;
    FileStates m_fileStates;
    /// Runs while the keyboard of an edited text is elsewhere.
    QTimer m_keyboardWatch;
    /// The surface was the last to have it, unless a widget has it now.
    bool m_bHadKeyboard = false;
    /// The last press was the second of a double-click.
    bool m_bDoubleClick = false;
    /// The animation was last played backwards.
    bool m_bReverse = false;
};

/// The local files among what is dragged.
QStringList GetDraggedFiles(const QMimeData* data);
