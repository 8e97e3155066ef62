#pragma once

#include "platform/DispatchTable.h"
#include "platform/Timers.h"
#include "Products/activex/LitFileNamePath.h"
#include "Products/activex/LitIVornicAPI.h"
#include "Products/activex/LitPackedDocument.h"

#include <QImage>
#include <QPointer>
#include <QStringList>

#include <map>
#include <memory>
#include <optional>
#include <vector>

class CtrellaneEmbeddedFrame;
class CLitGLProgressBar;
class CLitViewport;

/// The player as a control of other programs: its window, its settings, and the scripting interface
/// of the document that it shows.
///
/// Scripts may do anything inside an event, also replace the document or let go of the control. So
/// documents are opened when nothing is at work any more, and what is in use lives on until then.
class CtrellaneEmbeddedCtrl
    : public platform::TableDispatch<CtrellaneEmbeddedCtrl, platform::Control>,
      public CLitIVornicAPI,
      public std::enable_shared_from_this<CtrellaneEmbeddedCtrl> {
public:
    CtrellaneEmbeddedCtrl();
    ~CtrellaneEmbeddedCtrl() override;

    /// Members, events and enumerations, with those of the scripting interface.
    static const platform::DispatchTable<CtrellaneEmbeddedCtrl>& GetTable();

    /// For containers
    /// @{
    platform::InvokeResult invoke(std::int32_t id, platform::InvokeKind kind,
                                  const QVariantList& arguments) override;
    QString classId() const override;
    platform::EventSource& events() override { return m_events; }
    void setSite(platform::Site* site) override;
    void onAmbientChanged(std::int32_t id) override;
    void load(const platform::PropertyBag& bag) override;
    void save(platform::PropertyBag& bag) override;
    bool isModified() const override;
    QSize extent() const override { return {500, 300}; }
    QWidget* activate() override;
    void deactivate() override;
    bool hasWaitingWork() const override;
    bool hasWorkForContainer() const override;
    void draw(QPainter& painter, const QRect& bounds) override;
    QStringList propertyPages() const override;
    /// @}

    /// For the frame
    /// @{
    /// Commands of bars and panes, and whether the page wants to see them.
    std::map<int, bool> GetBars() const;
    void OnBarShown(int command, bool visible);
    /// Before the core goes, once the next one is there, or once the former one is back because a
    /// link led to nothing that can be read.
    /// @{
    void ReleaseCore();
    void TakeCore(CLitVornic& shown);
    void ReturnToCore(CLitVornic& shown);
    /// For the document that the frame is about to show; mostly null.
    LitRef<CLitVornic> TakeUnseenCore();
    /// @}
    void OnSceneUpdated();
    void OnDocumentOpened(bool isRead);
    void OnDocumentSaved(const QString& path);
    /// False when the user cancelled; nothing when the document that is shown doesn't lie in the
    /// page alone, or can't be saved there.
    std::optional<bool> SaveShownInPage();
    /// What was shown before a link stays, and so does what lies in the page.
    void OnOpeningFailed();
    void OnFrameDestroyed();
    /// Tells the container that the control has the keyboard now.
    void ActivateUi();
    void AboutBox();
    /// @}

    /// For the scripting interface
    /// @{
    QString GetDocumentPath() const override;
    bool MaySaveTo(const QString& path) const override;
    bool IsFollowingLink() const override;
    QString ResolveName(const QString& name) const override;
    bool IsDeaf() const override;
    void SetModified(bool modified) override;
    void OpenDocument(const QString& path) override;
    void ReportError(std::int32_t code, const QString& description,
                     std::int32_t helpContext) override;
    void WaitForPlayEnd(CLitKeyframer& keyframer) override;
    bool DownloadAndMerge(const QString& name) override;
    void NotifyChangeSelection(const QString& selection) override;
    void NotifyGetHighlight(const QString& actor) override;
    void NotifyLooseHighlight(const QString& actor) override;
    void NotifyClick(const QString& actor) override;
    void NotifyDblClick(const QString& actor) override;
    void NotifyChangeViews(const QString& view) override;
    void NotifyLink(const QString& link, bool autoLink) override;
    void NotifyChangeProperties(const QString& propertyMap) override;
    void NotifyChangePos(float time) override;
    void NotifyPlayChangePos(float time) override;
    void NotifyPlayBegin(float time) override;
    void NotifyPlayEnd(float time) override;
    void NotifyChangeMarker(const QString& marker) override;
    void NotifyPlayChangeMarker(const QString& marker) override;
    void NotifyChangeConfiguration(const QString& configuration) override;
    void NotifyChangeLayer(const QString& layer) override;
    void NotifyAddActors(const QString& actors) override;
    void NotifyRemoveActors(const QString& actors) override;
    void NotifyBeginLoadModel() override;
    void NotifyEndLoadModel(const QString& actors) override;
    void NotifyChangeVisibility(const QString& actors) override;
    /// @}

private:
    using Table = platform::DispatchTable<CtrellaneEmbeddedCtrl>;
    struct Bar;

    /// While one lives, the control and its document stay.
    class Hold {
    public:
        explicit Hold(CtrellaneEmbeddedCtrl& control);
        ~Hold();
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;

    private:
        std::shared_ptr<CtrellaneEmbeddedCtrl> m_control;
        /// The control gets another one with its next window.
        const LitRef<CLitVornic> m_core;
        int& m_nHolds;
    };

    enum ReadyState : std::int32_t { LIT_LOADING = 1, LIT_COMPLETE = 4 };
    enum Timer : int {
        LIT_TIMER_PENDING_FILE = 1,
        LIT_TIMER_LOAD,
        LIT_TIMER_MERGE,
        LIT_TIMER_PLAY,
        LIT_TIMER_UI
    };

    /// While something is at work; in milliseconds.
    static constexpr int s_nBusyPeriod = 10;

    /// What a script has set in a core and finds in the next one, too.
    struct CoreSwitches {
        QStringList m_passwords;
        bool m_bAutoKey = true;
        bool m_bAssemblyMode = false;
        bool m_bAssemblyIndicator = true;
        bool m_bMeasurementsPersist = true;
        bool m_bKinematics = false;
    };

    struct Document {
        /// As the page calls it: relative to the page, an address or a path. Empty for a document
        /// that lies in the page alone.
        QString m_name;
        QString m_file;
        /// In which the file lies, if it was fetched or unpacked.
        std::shared_ptr<const QString> m_workFolder;
        /// What the page holds instead of the name. The file may be gone before the page is saved
        /// again.
        std::optional<LitPackedDocument> m_packed = std::nullopt;
        /// The file is a downloaded copy.
        bool m_bDownloaded = false;
        /// The core was made for it, and holds what was read or what a script has built in its
        /// place. Until then the core is that of the document before.
        bool m_bHasCore = true;
    };

    struct Former {
        Document m_document;
        /// What the page keeps, where links have led away from it.
        std::optional<Document> m_home;

        const Document& GetHome() const { return m_home ? *m_home : m_document; }
    };

    /// Lines of the dispatch table, by subject.
    /// @{
    static void AddFileMembers(Table& table);
    static void AddRenderMembers(Table& table);
    static void AddDocumentMembers(Table& table);
    static void AddBarMembers(Table& table);
    static void AddOtherMembers(Table& table);
    static void AddEvents(Table& table);
    static void AddEnumerations(Table& table);
    /// @}
    static const std::vector<Bar>& GetBarTable();
    /// Made anew, since one default is that of new documents.
    static platform::PersistenceTable<CtrellaneEmbeddedCtrl> MakePersistenceTable();

    void MakeUnseenCore();
    /// The document that the page names doesn't come.
    void ReturnToShownCore();
    void ReturnToFormerDocument();
    void ReturnFromLink();
    CLitViewport* GetCurrentViewport() const;
    /// Also while scripts are already in the next document.
    CLitViewport* GetShownViewport() const;
    void Redraw() const;
    /// The frame while the container gives it a window, otherwise null.
    CtrellaneEmbeddedFrame* GetWindow() const;
    /// Of what there is to see now, for as long as there is no window.
    void TakePicture();
    void TellOfPicture() const;
    void RestFrame();
    void OnWindowLost();
    void WakeFrame(const QWidget& parent);
    void SetReadyState(std::int32_t state);
    void OnFocusChanged(const QWidget* focus);
    void OnTimer(int timer);
    /// Something is at work that needs the document, or the control.
    bool IsBusy() const;

    /// The way to a document
    /// @{
    /// The origin of a link until that leads on.
    /// @{
    Document& GetShown() {
        return m_linkOrigin && !m_document.m_bHasCore ? *m_linkOrigin : m_document;
    }
    const Document& GetShown() const {
        return const_cast<CtrellaneEmbeddedCtrl*>(this)->GetShown();
    }
    /// @}
    /// The one that the page keeps. Who follows a link looks at something else, and changes nothing
    /// in the page.
    /// @{
    Document& GetHome() { return m_home ? *m_home : m_linkOrigin ? *m_linkOrigin : m_document; }
    const Document& GetHome() const { return const_cast<CtrellaneEmbeddedCtrl*>(this)->GetHome(); }
    /// @}
    /// The core has parts, and isn't about to get more.
    bool HasParts() const;
    /// It couldn't be read, or is gone with its frame, and nothing was built in its place.
    bool IsDocumentMissing() const;
    void SetFileName(const QString& name);
    void SetDrawingName(const QString& name);
    void TakeFileName(const QString& name);
    /// Scripts are in the next document at once, whenever that can be read and shown.
    void LeaveDocumentFor(const QString& name);
    void LoadFileName();
    static bool IsDownloaded(const QString& place);
    void OpenLocalFile(const QString& path);
    void LoadDocumentFile(const QString& name);
    /// The user has a window in which he can be asked, or nothing that he could lose.
    bool MayOpen() const;
    /// What waits for that, and the files that are merged after it.
    void ArmDeferredOpen();
    /// Also a document that is missing, once more.
    void OpenPendingFile();
    /// A document is on its way, or a file that is merged.
    bool IsFileAwaited() const;
    void MergeNext();
    void MergeNow(const QString& path);
    void OnDownloadBegin();
    void OnDownloadComplete(const QString& path);
    void OnDownloadFailed(const QString& reason);
    void ShowDownloadProgress(std::uint64_t bytes, std::uint64_t total);
    /// It is shown, and was changed by somebody who may save it.
    bool IsEdited(const Document& document) const;
    /// Saves a document that lies in the page alone, for the page to take it.
    bool SaveInPage(Document& document);
    void UnpackDocument();
    /// Nothing when the file can't be read, or would lack others without which it is worth nothing.
    std::optional<LitPackedDocument> PackDocument(const Document& document) const;
    /// Once for each document, as soon as there is a window.
    void StartAutoPlay();
    void WarnLowColorDepth();
    bool IsLowColorDepth() const;
    void ApplyAmbientBackColor();
    /// @}

    /// What follows from a new value
    /// @{
    void SwitchGround(QStringView key, bool on);
    void OnRenderGroundShadow();
    void OnRenderMode();
    void OnCameraPlayMode();
    void OnGroundGrid();
    void OnAntiAliasingOnIdle();
    void OnCameraSmoothTime();
    void OnNoHighlight();
    void OnBorderMask();
    void OnRedLineTools();
    void OnProgressFrontColor();
    void OnProgressBackColor();
    void ShowBar(int command, bool shown);
    /// @}
    bool IsKinematicActivated() const;
    void SetKinematicActivated(bool on);
    std::int16_t GetApplicationProfile() const;
    void SetApplicationProfile(std::int16_t profile);
    bool LaunchCommandMessage(const QString& code);

    QVariantList Fire(std::int32_t id, QVariantList arguments = {});
    /// What a script's call would have asked or told the user.
    static void LogUnasked(const QString& text);
    /// Long texts go out in pieces.
    void FireText(std::int32_t id, const QString& text);

    platform::Site* m_pSite = nullptr;
    platform::EventSource m_events;
    platform::Timers m_timers;
    CLitFileNamePath m_fileNamePath;
    /// Covers the 3D view from the beginning of a download until the document is opened.
    std::unique_ptr<CLitGLProgressBar> m_progress;
    /// Made with the first window, and stays with its document when the container takes the window
    /// away, which it does without a question to the user. Until the next window scripts go on with
    /// the document; only what somebody has to see or to answer waits, such as another document.
    QPointer<CtrellaneEmbeddedFrame> m_frame;
    /// That of the document that the page names, from the moment when it does so.
    LitRef<CLitVornic> m_core;
    /// The same, until the frame can show that document; then null.
    LitRef<CLitVornic> m_unseenCore;
    CoreSwitches m_coreSwitches;
    std::int32_t m_nReadyState = LIT_LOADING;
    bool m_bModified = false;
    /// While the page's settings are put over a document's, which changes nothing in the page.
    bool m_bAppliesSettings = false;
    bool m_bUiActive = false;
    /// Calls, events and the like that are being carried out.
    int m_nHolds = 0;
    /// Maybe after the playback, in the next document: a page that repeats a sequence plays it
    /// again.
    bool m_bTellsPlayEnd = false;
    /// The time of an end that the page is told when the link has led on.
    std::optional<float> m_playEnd;
    /// What the control showed last, while it has no window.
    QImage m_picture;
    /// A script may have changed what there is to see since.
    bool m_bPictureDue = false;

    /// Shown, or on its way.
    Document m_document;
    /// While a link is followed: what was shown before, and stays if the link leads nowhere.
    std::optional<Document> m_linkOrigin;
    /// While the next document that the page has named is on its way: what is shown or lies in the
    /// page, and stays if that one doesn't come.
    std::optional<Former> m_former;
    bool m_bLinkIsOfScript = false;
    /// While the page hears of a link that it needn't follow itself.
    bool m_bTellsLink = false;
    /// What was shown before links led away from it. The page keeps this one.
    std::optional<Document> m_home;
    QString m_drawingName;
    /// Waits for the control's window, or for a second after that. Empty when the document is only
    /// to be closed, and somebody is to be asked first.
    std::optional<QString> m_pendingFile;
    /// In which it lies, if it was fetched.
    std::shared_ptr<const QString> m_pendingFolder;
    /// Addresses and paths: each waits for the document that was asked for before it, and for those
    /// ahead of it. The first stays while it is fetched.
    QStringList m_merges;
    bool m_bMergeDownload = false;
    /// Of the last one that was fetched.
    std::shared_ptr<const QString> m_mergeFolder;
    bool m_bAutoPlayDue = true;

    /// Settings
    /// @{
    bool m_bBorderMask = false;
    bool m_bAntiAliasingOnIdle = false;
    bool m_bAutoPlay = false;
    bool m_bShowMarkerBar = true;
    bool m_bShowStandardToolBar = true;
    bool m_bShowRenderToolBar = false;
    bool m_bShowCameraToolBar = false;
    bool m_bShowTimelineBar = true;
    bool m_bShowStatusBar = false;
    bool m_bShowCollabToolBar = true;
    bool m_bShowRedlineToolBar = false;
    bool m_bShowAnnotationToolBar = false;
    bool m_bShowMeasurementToolBar = false;
    bool m_bShowCuttingPlaneToolBar = false;
    bool m_bShowGeometryToolBar = false;
    bool m_bShowMain3DToolBar = true;
    bool m_bShowCameraViewToolBar = false;
    bool m_bShowVisibilityToolBar = false;
    bool m_bShowPropertyBar = false;
    bool m_bShowTreesBar = false;
    bool m_bShowViewBar = true;
    bool m_bShowBOMTreeBar = false;
    bool m_bShowAssemblyTreeBar = false;
    bool m_bShowCollabTreeBar = false;
    bool m_bZelvic3DPack = false;
    bool m_bShowRedLining = false;
    std::int16_t m_nRedLineTools = 0;
    QString m_progressFrontColor;
    QString m_progressBackColor;
    bool m_bWarningIfLessThan32Bits = true;
    bool m_bStopIfLessThan32Bits = false;
    std::int32_t m_nOverloadedDocProperties = -1;
    /// @}

    /// What a property bag holds besides the settings, while one is read or written
    /// @{
    std::int32_t m_nStoredEventsMask = 0;
    QString m_storedFileName;
    QByteArray m_storedBytes;
    QString m_storedText;
    /// @}
};
