#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/storage/io/LitIObsIOManager.h"
#include "engine/views/LitIObsQueries.h"
#include "Fennix/object/LitRef.h"
#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/controls/frame/LitUIManager.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

class CLitDiapoBar;
class CLitDlgFindActor;
class CLitDlgInputLinkedText;
class CLitMarkerBar;
class CLitOGLWnd;
class CLitProgressBar;
class CLitPropertyBar;
class CLitSceneManager;
class CLitStatusBar;
class CLitTimelineDlg;
class CLitToolBar;
namespace platform {
enum class PromptAnswer;
enum class PromptButtons;
} // namespace platform

/// The player's window, in the program as in every control that embeds it: owns the document core,
/// which it builds anew for each document, the 3D view, the toolbars and the panes.
///
/// What is shown depends on the document too: on what is in it and on the rights that it grants.
class CLitPWFrameWnd : public CLitFrameWnd,
                       public CLitUIManager,
                       public CLitIObsQueries,
                       public CLitIObsIOManager,
                       public CLitIObsSceneManager,
                       public CLitIObsKeyframer {
public:
    CLitPWFrameWnd();
    ~CLitPWFrameWnd() override;

    /// Builds the bars and panes. Before the window is shown.
    virtual void Create();

    /// Gets the commands that neither the view nor the frame takes; not owned.
    void SetApplication(CLitCommandTarget* application) { m_pApplication = application; }

    /// The document
    /// @{
    /// The whole path of the file that a host or a command line means, which may be spelt otherwise
    /// or be given as an address ("file://") and is to be saved under its own name. Other names
    /// stay as they are.
    static QString FindFile(const QString& name);
    /// Soon, when whoever asks is done. What is open stays until then, without playing. An empty
    /// path leaves an empty document.
    virtual void OpenDocument(const QString& path);
    /// Likewise, for a link of the open document.
    void FollowLink(const QString& path);
    /// Of what is open or about to be.
    const QString& GetDocumentPath() const { return m_path; }
    /// A document is being read.
    bool IsOpening() const { return m_bOpening; }
    /// A document was asked for, and isn't being read yet.
    bool IsDocumentAwaited() const { return m_bPathWaits; }
    /// A document is being read, or whoever has opened a dialog still waits for its end: they go on
    /// with the view and the document afterwards.
    bool IsInUse() const;
    /// Null before the first 3D document is opened.
    CLitOGLWnd* GetView() const { return m_pView; }
    /// In frames; -1 before it is known.
    std::int32_t GetAnimationLength() const { return m_nAnimationLength; }
    CLitProgressBar* GetProgressBar() const { return m_progressBar.get(); }
    /// LitDocumentRights that the document grants in this program.
    std::uint32_t GetRights() const;
    /// @}

    /// Panes
    /// @{
    enum Tab { LIT_TAB_VIEWS, LIT_TAB_ASSEMBLY, LIT_TAB_COLLABORATION, LIT_TAB_BOM, LIT_TAB_COUNT };
    static constexpr int s_tabCommands[LIT_TAB_COUNT] = {
        COMMAND_VIEWS_PANE, COMMAND_ASSEMBLY_TREE, COMMAND_COLLABORATION_TREE, COMMAND_BOM_TREE};
    bool IsTabShown(Tab tab) const;
    bool IsMarkerBarShown() const;
    void ShowTab(Tab tab, bool show);
    /// What a host program wants to see, by the command that switches it: a bar, a pane or a tab.
    /// What needs a right of the document appears while that is granted.
    void WantBar(int command, bool wanted);
    /// The tab that the command switches lies in front of the others, if it is there.
    void SelectTab(int command);
    /// For a frame that takes the place of the other one.
    void ShowBarsLike(const CLitPWFrameWnd& other);
    /// While locked, there are no tools for measuring.
    /// @{
    bool AreMeasurementsLocked() const { return m_bMeasurementsLocked; }
    void LockMeasurements(bool locked);
    /// @}
    /// @}

    /// Called by the 3D view once its window is there.
    virtual void OnViewCreated() {}
    /// Called by the 3D view once the document has been saved, also under another name.
    virtual void OnDocumentSaved(const QString& path);
    /// For "Save": puts a document that has no file of its own back where it came from. False when
    /// the user cancelled; nothing where a file is to be saved.
    virtual std::optional<bool> SaveInHost() { return std::nullopt; }

    bool OnCmdMsg(int command, CLitUICommand* state) override;
    void ToggleFullScreen() override;

    void OnQueryStarted(CLitObject* sender, CLitQuery* query) override;
    void OnQueryDone(CLitObject* sender, CLitQuery* query) override;
    void OnNoActiveQuery(CLitObject* sender) override;
    void OnDocumentLoaded(CLitObject* sender, std::uint32_t code) override;
    void OnActorsAdded(CLitObject*, const std::vector<CLitActor*>&) override {}
    void OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>&,
                         const std::set<CLitKAssyGroup*>&) override {}
    void OnUpdateBegin(CLitObject* sender) override;
    void OnUpdateEnd(CLitObject* sender, const std::vector<CLitActor*>& loaded) override;
    void OnTracksChanged(CLitObject* sender, const std::vector<CLitTrack*>& tracks) override;

protected:
    /// The user's wishes for bars and panes are those of the start.
    virtual void ResetBarFlags();
    virtual LitRef<CLitProgressBar> CreateProgressBar();
    /// Replaces the document core and tells everybody who shows the document.
    virtual void CreateVornic();
    /// The core of the next document, with its scene and its objects.
    virtual LitRef<CLitVornic> MakeVornic();
    virtual void ReleaseVornic();
    /// The new core is equipped, and nobody has been told yet.
    virtual void OnVornicReady() {}
    /// Likewise, when the core of the document that was kept is back.
    virtual void OnVornicReturned() {}
    virtual LitRef<CLitSceneManager> CreateSceneManager();
    virtual CLitOGLWnd* CreateView();
    /// Before another document takes the place of this one, or the window closes; false keeps both.
    virtual bool MayLeaveDocument() { return true; }
    /// Before a document that isn't to be left unasked makes room for the next one, though it has
    /// unsaved work. Whoever opens that one elsewhere forgets it here.
    virtual void OnWorkReplaced() {}
    /// Before a file's animation takes the place of the document's, and with it all steps back.
    virtual bool MayReplaceAnimation() { return true; }
    /// The document was changed since it was saved, and may be saved: by whomever, or by the user,
    /// who is asked before that goes.
    /// @{
    bool HasUnsavedChanges() const;
    bool HasUnsavedWork() const;
    /// @}
    /// Asks whether to save what was changed in the document. False when the user would rather stay
    /// or it couldn't be saved.
    bool OfferToSave();
    /// The same where nobody can stay: the document goes when it is saved or given up.
    void OfferToSaveLast();
    /// This document comes back, with all that was changed in it, when the next one can't be read.
    virtual bool IsDocumentKept() const { return false; }
    /// One of its links led to the document that is opened, or waits for it.
    bool IsFollowingLink() const { return m_bFollowsLink; }
    /// The path is another one.
    virtual void OnPathChanged() {}
    /// The document was read, and is shown as far as it could be.
    virtual void OnDocumentOpened() {}
    /// Parts have come that were missing until then.
    virtual void OnPartsLoaded() {}
    /// After every attempt to open or close something. False when it couldn't be read, or the user
    /// would rather stay.
    virtual void OnOpeningEnded(bool /*isRead*/) {}
    /// False when the last one that was to be opened couldn't be read.
    bool IsDocumentRead() const { return m_bLoaded; }
    /// Called after every change of a bar's visibility, with its command.
    virtual void OnBarShown(int /*command*/, bool /*visible*/) {}

    /// Which bars and panes the user wishes to see: by their commands, without showing them.
    void SetBarWanted(int command, bool wanted);
    bool IsBarWanted(int command) const;
    /// Opens the document that waits; later, if something is at work.
    void OnDeferredOpen();
    void ForgetWaitingDocument();
    /// One was read from a file, or built by a script.
    bool HasDocument() const;
    /// The file holds an animation or views for the open document.
    bool JoinsDocument(const QString& path) const;
    /// An animation or views for the open document: whether they were read. Nothing for what is a
    /// document of its own, and where none is open.
    std::optional<bool> ReadIntoDocument(const QString& path);
    /// A new core and a new view, ready to load a document.
    void PrepareNewDocument();
    /// Shows what the loaded document has to show.
    void UpdateAfterLoad();
    /// Shows and hides bars and buttons by the document's rights.
    void UpdateBarsFromDocument();
    void ReshowBars();
    /// Called when panes were shown as wished: may hide some again.
    virtual void MakeRoomForView() {}

    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    /// A bar that can be switched on and off by a command.
    struct Bar {
        int m_nCommand = 0;
        QWidget* m_pBar = nullptr;
        /// Rights that it takes; 0 for none.
        std::uint32_t m_nRights = 0;
        /// Stays in full screen.
        bool m_bAlways = false;
    };

    CLitToolBar* AddBar(int toolBar, int caption, int command, Qt::ToolBarArea area, bool shown,
                        std::uint32_t rights = 0);
    void CreateToolBars();
    void CreatePanes();
    void CreatePropertyBar();
    void AddBarCommands();
    void AddViewListCommands();
    void AddTreeCommands();
    /// Also makes the dialog.
    void AddSearchCommands();
    void AddDocumentCommands();
    Bar* FindBar(int command);
    bool IsBarAllowed(const Bar& bar) const;
    void ToggleBar(Bar& bar);
    void ToggleTab(Tab tab);
    /// Its page can be seen: no other tab lies in front of it.
    bool IsTabInFront(Tab tab) const;
    /// The document has something for it, and allows it.
    bool IsTabAllowed(Tab tab) const;
    void ReportTabs();
    void SetQueryStatusColours(bool active);
    /// Whoever shows the core hears that it is there, or about to go.
    /// @{
    void AnnounceCore();
    void TakeLeaveOfCore();
    /// @}
    /// A document with its view, out of sight while the next one is read.
    struct Former;
    std::unique_ptr<Former> SetAsideDocument();
    void ReturnTo(Former& former);
    void SetCore(CLitVornic* core);
    /// Registers the frame and its panes with the core's managers, or takes them out.
    void AttachPanes(CLitVornic& core, bool on);
    bool CreateViewWindow();
    /// False when there was nothing to be read.
    bool ReadDocument(const QString& path);
    /// The window tells of the document that is open, not of the next one.
    void ShowOpenPath();
    /// Nothing of the present document is drawn any more; or again.
    void KeepStill(bool on);
    /// The window is about to appear.
    bool WaitsForWindow();
    void UpdateAnimationLength();
    platform::PromptAnswer AskWhetherToSave(platform::PromptButtons buttons);
    void MoveCamera(int x, int y);
    /// Gives the keyboard to the next or previous one that is shown; the view counts as one, too.
    void GoToPane(int way);
    /// The user means the frame, or the window in which it stands.
    bool IsConcernedBy(const QObject& receiver, const QEvent& event) const;

    LitRef<CLitVornic> m_core;
    CLitCommandTarget* m_pApplication = nullptr;
    /// Holds the view; empty while nothing was opened.
    QWidget* m_pWorkspace;
    CLitOGLWnd* m_pView = nullptr;
    QString m_path;
    /// The document of that path waits to be read.
    bool m_bPathWaits = false;
    bool m_bFollowsLink = false;
    bool m_bOpening = false;
    /// Null, or the one that isn't drawn.
    LitRef<CLitVornic> m_stillCore;
    /// A model was read since the core was made.
    bool m_bLoaded = false;
    int m_nWaits = 0;
    LitRef<CLitProgressBar> m_progressBar;
    std::int32_t m_nAnimationLength = -1;
    bool m_bUpdatingScene = false;

    // All of them children.
    CLitStatusBar* m_pStatusBar = nullptr;
    CLitToolBar* m_pStandardBar = nullptr;
    CLitToolBar* m_pMain3DBar = nullptr;
    CLitToolBar* m_pCollaborationBar = nullptr;
    CLitDiapoBar* m_pDiapoBar = nullptr;
    CLitMarkerBar* m_pMarkerBar = nullptr;
    CLitPropertyBar* m_pPropertyBar = nullptr;
    CLitDlgFindActor* m_pFindActor = nullptr;
    CLitDlgInputLinkedText* m_pLinkedText = nullptr;
    CLitTimelineDlg* m_pTimeline = nullptr;
    std::vector<Bar> m_bars;
    /// The user's wishes for bars, panes and tabs, by their commands. Bars without rights are
    /// simply there or not.
    std::map<int, bool> m_wanted;
    bool m_bMeasurementsLocked = false;
    // Before full screen.
    QByteArray m_savedDocking;
    std::map<int, bool> m_wantedInWindow;
    int m_nTabInWindow = -1;
    bool m_bStatusBarWasHidden = false;
};
