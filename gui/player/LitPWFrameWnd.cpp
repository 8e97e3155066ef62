/*
 * Builds the bars and panes of the player's window and works out which of them can be seen. The
 * constructor sets up the empty workspace and, for the first frame, what all frames share; Create
 * has to follow before the functions that show or hide bars, whose pointers are null until then.
 * Wishes are kept by command in m_wanted, and ReshowBars combines them with the rights of the
 * document, so callers change a wish or the lock first and call it afterwards. Bars that need no
 * right are switched directly. Full screen puts wishes and docking aside and brings them back when
 * it ends.
 */
#include "gui/player/LitPWFrameWnd.h"

#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitDialogHelper.h"
#include "Fennix/services/LitProgressBar.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/frame/LitStatusBar.h"
#include "gui/controls/frame/LitToolBar.h"
#include "gui/controls/transfers/FennixSGUIServices.h"
#include "gui/panels/dialogs/LitDlgFindActor.h"
#include "gui/panels/properties/LitDlgInputLinkedText.h"
#include "gui/panels/properties/LitPropList.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "gui/player/LitDiapoBar.h"
#include "gui/player/LitMain3DToolBar.h"
#include "gui/player/LitMarkerBar.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPropertyBar.h"
#include "gui/player/LitSpaceMouse.h"
#include "gui/player/LitTimelineDlg.h"
#include "platform/HiddenWindows.h"
#include "platform/Input.h"
#include "platform/MotionDevices.h"
#include "platform/Texts.h"

#include <QApplication>
#include <QVBoxLayout>

#include <algorithm>

// The frame's bars and panes.

namespace {

constexpr int MAIN_MENU = 128;
constexpr int VIEW_MENU = 2;
/// By how much the place for the view is darker than the bars around it, in percent.
constexpr int WORKSPACE_SHADE = 110;
// As a mask in Bar::m_nRights this is met by whichever right is granted. It isn't 0, so ReshowBars
// still manages the bar, and hides it when the document grants nothing.
constexpr std::uint32_t ANY_RIGHT = ~0u;
constexpr std::int32_t WRITABLE_DOCUMENTS = 4096;

/// Every frame of the process, for what they share.
std::vector<CLitPWFrameWnd*>& GetFrames() {
    // In the order of construction. The constructor adds a frame and the destructor takes it out,
    // so the pointers are not owned and an empty list means that no frame is there.
    static std::vector<CLitPWFrameWnd*> frames;
    return frames;
}

} // namespace

CLitPWFrameWnd::CLitPWFrameWnd() : m_pWorkspace(new QWidget(this)) {
    // Belongs to itself, not to those who hold it for a moment.
    CLitObject::AddRef();
    setDockOptions(QMainWindow::AnimatedDocks | QMainWindow::AllowNestedDocks |
                   QMainWindow::AllowTabbedDocks);
    auto* const layout = new QVBoxLayout(m_pWorkspace);
    layout->setContentsMargins(0, 0, 0, 0);
    m_pWorkspace->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // Without this the widget wouldn't paint the colour set below. A grey of 220 becomes about 200
    // there, as darker(110) divides the brightness by 1.1.
    m_pWorkspace->setAutoFillBackground(true);
    QPalette workspace = palette();
    workspace.setColor(QPalette::Window, workspace.color(QPalette::Window).darker(WORKSPACE_SHADE));
    m_pWorkspace->setPalette(workspace);
    setCentralWidget(m_pWorkspace);
    // A right click on any bar offers what the view menu has.
    SetContextMenu(MAIN_MENU, VIEW_MENU);
    // On the application, so eventFilter sees the events of all its objects, not only those of
    // this frame, and has to sort out which concern it.
    qApp->installEventFilter(this);
    platform::passOnEarlyKeys();
    platform::keepPointerFromHiddenWindows();
    // Has to be asked before this frame joins the list. Only the first one loads the settings and
    // installs the services; a later one would otherwise replace what the others already use.
    if (GetFrames().empty()) {
        CLitGUISettings& settings = CLitGUISettings::Instance();
        settings.SetRegistryPath(
            QStringLiteral("Software\\Quillon Merquel\\KavroVornic\\Players\\GuiSettings"));
        settings.Load();
        CFennixGUIServices::SetInstance(std::make_unique<CFennixSGUIServices>());
    }
    GetFrames().push_back(this);
    new platform::MotionDevices(
        [this](const std::vector<platform::MotionReport>& reports) {
            if (!GetView()) return;
            // The device speaks to all programs at once: only the one in front listens.
            const QWidget* const front = QApplication::activeWindow();
            // No active window means that another program is in front. A window of this program
            // isn't enough either: input for it must be meant for this frame's window, and no
            // dialog may block input.
            const bool listens = front &&
                                 platform::isInputFor(*window(), *front, QEvent(QEvent::None)) &&
                                 !CLitDialogHelper::IsInputBlocked();
            // A frame that doesn't listen still makes the call, with an empty list, instead of
            // leaving the view with the last reports.
            GetView()->GetSpaceMouse().OnRawInput(listens ? reports
                                                          : std::vector<platform::MotionReport>());
        },
        this);
}

// The order matters: observers hear of the switch while the core still exists, then the view goes,
// then the panes are taken from the core's managers and deleted, and only then is the core
// released.
CLitPWFrameWnd::~CLitPWFrameWnd() {
    CLitGUISettings::Instance().Save();
    if (m_core) Send(&CLitIObsUIEvent::OnVornicSwitch, false, m_core.get());
    // The member is null before the deletion starts, so whatever runs meanwhile, such as the
    // handler for hidden panes in Create, finds no view instead of one that is half destroyed.
    delete std::exchange(m_pView, nullptr);
    if (m_core) {
        AttachPanes(*m_core, false);
        m_core->SetUIManager(nullptr);
        m_core->SetStatusBar({});
    }
    // Panes show the document, and tell the frame.
    delete m_pDiapoBar;
    delete m_pMarkerBar;
    delete m_pPropertyBar;
    delete m_pLinkedText;
    delete m_pFindActor;
    delete m_pTimeline;
    ReleaseVornic();
    // Before the test below, so that the last frame finds the list empty and takes away the
    // services that the first one installed. A frame made after that sets them up again.
    std::erase(GetFrames(), this);
    if (GetFrames().empty()) CFennixGUIServices::SetInstance(nullptr);
}

// Kept apart from the constructor so that the virtual calls, such as ResetBarFlags and
// CreateProgressBar, reach the overrides of derived frames. The status bar comes first because the
// progress bar is built on it.
void CLitPWFrameWnd::Create() {
    m_pStatusBar = new CLitStatusBar(this);
    setStatusBar(m_pStatusBar);
    m_pStatusBar->setHidden(CLitAppInfo::Instance().IsEmbeddedControl());
    m_bars.push_back({COMMAND_STATUS_BAR, m_pStatusBar});
    CreateToolBars();
    CreatePanes();
    CreatePropertyBar();
    // Reaches only the dock widgets that exist by now, so it has to stay behind CreatePanes and
    // CreatePropertyBar. A pane that is made later needs its own connection.
    for (QDockWidget* const pane : findChildren<QDockWidget*>())
        connect(pane, &QDockWidget::visibilityChanged, this, [this, pane] {
            // The toolkit would give the keyboard to the next pane.
            if (pane->isHidden() && pane->isAncestorOf(QApplication::focusWidget()) && m_pView)
                m_pView->TakeFocus();
        });
    ResetBarFlags();
    AddBarCommands();
    AddViewListCommands();
    AddTreeCommands();
    AddSearchCommands();
    AddDocumentCommands();

    m_progressBar = CreateProgressBar();
    m_progressBar->SetMessageWindow(m_pStatusBar);
    GetDataPathSet().LoadFile(CLitPreferences::GetInstance().GetDataPathFile(), false);
}

// Replaces the whole map, so a command that isn't listed, such as the one for the properties,
// counts as not wanted. The listed ones still appear only when the document allows them.
void CLitPWFrameWnd::ResetBarFlags() {
    m_wanted = {{COMMAND_COLLABORATION_TOOLBAR, true},
                {COMMAND_VIEWS_PANE, true},
                {COMMAND_MARKERS_PANE, true}};
}

LitRef<CLitProgressBar> CLitPWFrameWnd::CreateProgressBar() {
    return LitMake<CLitProgressBar>(m_pStatusBar);
}

// For a bar with rights, the parameter for showing it holds only until the next ReshowBars, which
// decides by wish and right. For a bar without rights it stays until somebody switches the bar.
// Only the standard bar is marked here to stay in full screen.
CLitToolBar* CLitPWFrameWnd::AddBar(int toolBar, int caption, int command, Qt::ToolBarArea area,
                                    bool shown, std::uint32_t rights) {
    auto* const bar = command == COMMAND_MAIN_3D_TOOLBAR
                          ? new CLitPWMain3DToolBar(GetCommands(), this)
                          : new CLitToolBar(GetCommands(), this);
    bar->setWindowTitle(platform::text(caption));
    // Under which the frame keeps its place.
    bar->setObjectName(QStringLiteral("ToolBar%1").arg(toolBar));
    bar->LoadToolBar(toolBar);
    addToolBar(area, bar);
    bar->setVisible(shown);
    m_bars.push_back({command, bar, rights, command == COMMAND_STANDARD_TOOLBAR});
    return bar;
}

// The order of the calls is the layout: each break starts a new row at the top. That gives four
// rows: standard and timeline; main and collaboration; visibility and camera views; redlining,
// annotation, measurement and cutting planes. The last two bars stand at the sides.
void CLitPWFrameWnd::CreateToolBars() {
    using enum Qt::ToolBarArea;
    const bool embedded = CLitAppInfo::Instance().IsEmbeddedControl();

    CLitToolBar& standard = *AddBar(13008, 13001, COMMAND_STANDARD_TOOLBAR, TopToolBarArea, true);
    m_pStandardBar = &standard;
    if (embedded) {
        standard.DeleteButton(COMMAND_OPEN);
        standard.AddDropDownButton(COMMAND_ABOUT, 13058);
    }
    standard.AddDropDownButton(COMMAND_TOGGLE_PAPER, 13059);
    m_pTimeline = new CLitTimelineDlg(*this);
    addToolBar(TopToolBarArea, m_pTimeline);
    // Entered by hand, as the timeline isn't made by AddBar. It takes no right and stays in full
    // screen, like the standard bar.
    m_bars.push_back({COMMAND_TIMELINE, m_pTimeline, 0, true});

    addToolBarBreak(TopToolBarArea);
    CLitToolBar& main = *AddBar(13020, 13005, COMMAND_MAIN_3D_TOOLBAR, TopToolBarArea, true);
    m_pMain3DBar = &main;
    main.AddDropDownButton(COMMAND_SHADOW, 13545);
    main.AddDropDownButton(COMMAND_SHOW_ALL, 13547);
    main.AddDropDownButton(COMMAND_SELECT, 13546);
    main.AddDropDownButton(COMMAND_PERSPECTIVE_MODE, 13544);
    main.AddDropDownButton(COMMAND_CHOOSE_VIEW, -1);
    main.KeepButtonImage(COMMAND_CHOOSE_VIEW);

    CLitToolBar& collaboration = *AddBar(13516, 13938, COMMAND_COLLABORATION_TOOLBAR,
                                         TopToolBarArea, false, LIT_RIGHT_ANNOTATIONS);
    m_pCollaborationBar = &collaboration;
    collaboration.AddDropDownButton(COMMAND_REDLINING, 13542);
    collaboration.AddDropDownButton(COMMAND_LABEL, 13541);
    collaboration.AddDropDownButton(COMMAND_LINEAR_LENGTH, 13629);
    collaboration.AddDropDownButton(COMMAND_CREATE_CUTTING_PLANE, 13543);

    addToolBarBreak(TopToolBarArea);
    AddBar(13548, 13008, COMMAND_VISIBILITY_TOOLBAR, TopToolBarArea, false);
    AddBar(13519, 13007, COMMAND_CAMERA_VIEWS_TOOLBAR, TopToolBarArea, false);
    addToolBarBreak(TopToolBarArea);
    AddBar(13515, 13937, COMMAND_REDLINE_TOOLBAR, TopToolBarArea, false, LIT_RIGHT_ANNOTATIONS);
    AddBar(13514, 13935, COMMAND_ANNOTATION_TOOLBAR, TopToolBarArea, false, LIT_RIGHT_ANNOTATIONS);
    AddBar(13549, 13936, COMMAND_MEASUREMENT_TOOLBAR, TopToolBarArea, false, LIT_RIGHT_ANNOTATIONS);
    AddBar(13513, 13934, COMMAND_CUTTING_PLANE_TOOLBAR, TopToolBarArea, false,
           LIT_RIGHT_CUTTING_PLANES);
    AddBar(13520, 13004, COMMAND_RENDER_TOOLBAR, LeftToolBarArea, false);
    AddBar(13518, 13003, COMMAND_NAVIGATE_TOOLBAR, RightToolBarArea, false);
}

// Neither pane gets an entry in m_bars. Their visibility comes from the tabs and from
// IsMarkerBarShown, which is why ReshowBars and ToggleFullScreen treat them separately.
void CLitPWFrameWnd::CreatePanes() {
    m_pDiapoBar = new CLitDiapoBar(this);
    m_pDiapoBar->Create();
    m_pAssemblyTree = &m_pDiapoBar->GetAssemblyTree();
    addDockWidget(Qt::LeftDockWidgetArea, m_pDiapoBar);
    m_pDiapoBar->hide();
    // Closing the pane takes back the wishes for all of its tabs. If one were left, the next
    // ReshowBars could open the pane again.
    m_pDiapoBar->SetCloseHandler([this] {
        for (const int command : s_tabCommands)
            SetBarWanted(command, false);
        ReportTabs();
    });
    m_pMarkerBar = new CLitMarkerBar(this);
    m_pMarkerBar->Create();
    addDockWidget(Qt::BottomDockWidgetArea, m_pMarkerBar);
    m_pMarkerBar->hide();
    m_pMarkerBar->SetCloseHandler([this] {
        SetBarWanted(COMMAND_MARKERS_PANE, false);
        OnBarShown(COMMAND_MARKERS_PANE, false);
    });
}

void CLitPWFrameWnd::CreatePropertyBar() {
    m_pPropertyBar = new CLitPropertyBar(this);
    m_pPropertyBar->Create();
    m_pPropertiesPanel = &m_pPropertyBar->GetPropList();
    const bool left = CLitGUISettings::Instance().GetPropertyBarDockedToLeft();
    addDockWidget(left ? Qt::LeftDockWidgetArea : Qt::RightDockWidgetArea, m_pPropertyBar);
    m_pPropertyBar->hide();
    // Has to be entered after the toolbars and with a right other than 0, so that the pane follows
    // wish and document in ReshowBars instead of being switched directly.
    m_bars.push_back({COMMAND_PROPERTIES_PANE, m_pPropertyBar, ANY_RIGHT});
    m_pPropertyBar->SetCloseHandler([this] {
        SetBarWanted(COMMAND_PROPERTIES_PANE, false);
        OnBarShown(COMMAND_PROPERTIES_PANE, false);
    });

    m_pLinkedTextWnd = m_pLinkedText = new CLitDlgInputLinkedText(this);
    AddObserver(m_pLinkedText);
}

// What is shown

CLitPWFrameWnd::Bar* CLitPWFrameWnd::FindBar(int command) {
    // The result points into the vector, so it is good only until a bar is added. Tabs and the
    // marker pane have no entry and give null.
    const auto place = std::ranges::find(m_bars, command, &Bar::m_nCommand);
    return place == m_bars.end() ? nullptr : &*place;
}

bool CLitPWFrameWnd::IsBarAllowed(const Bar& bar) const {
    if (m_bMeasurementsLocked && bar.m_nCommand == COMMAND_MEASUREMENT_TOOLBAR) return false;
    // One of the bar's rights is enough, not all of them. A bar with 0 is allowed even when the
    // document grants nothing.
    return !bar.m_nRights || GetRights() & bar.m_nRights;
}

void CLitPWFrameWnd::WantBar(int command, bool wanted) {
    (m_bFullScreen ? m_wantedInWindow : m_wanted)[command] = wanted;
    // ReshowBars passes over bars without rights, so they are switched here. In full screen that
    // is done only for those that stay there; the wish for any other is kept in m_wantedInWindow
    // and counts once full screen ends.
    if (const Bar* const bar = FindBar(command);
        bar && !bar->m_nRights && (!m_bFullScreen || bar->m_bAlways))
        bar->m_pBar->setVisible(wanted);
    ReshowBars();
}

void CLitPWFrameWnd::SelectTab(int command) {
    for (int tab = 0; tab < LIT_TAB_COUNT; ++tab)
        if (s_tabCommands[tab] == command) m_pDiapoBar->ActivateTab(tab);
}

void CLitPWFrameWnd::ShowBarsLike(const CLitPWFrameWnd& other) {
    // Full screen has put some aside.
    const bool full = other.m_bFullScreen;
    m_wanted = full ? other.m_wantedInWindow : other.m_wanted;
    m_pStatusBar->setHidden(full ? other.m_bStatusBarWasHidden : other.m_pStatusBar->isHidden());
    // Restores visibility as well as places, as it was in the other frame. ReshowBars has to come
    // after it, so that the rights of this frame's own document decide.
    restoreState(full ? other.m_savedDocking : other.saveState());
    ReshowBars();
}

void CLitPWFrameWnd::LockMeasurements(bool locked) {
    // Set before the update below, which reads it for the button and, through IsBarAllowed, for
    // the toolbar.
    m_bMeasurementsLocked = locked;
    SetContextMenu(MAIN_MENU, VIEW_MENU, locked ? COMMAND_MEASUREMENT_TOOLBAR : -1);
    UpdateBarsFromDocument();
}

// Derives visibility anew from wishes, rights and lock, so it may be called at any time after
// Create and as often as needed. Something shown by hand, but not wished for, can disappear here.
void CLitPWFrameWnd::ReshowBars() {
    for (const Bar& bar : m_bars)
        if (bar.m_nRights) bar.m_pBar->setVisible(IsBarWanted(bar.m_nCommand) && IsBarAllowed(bar));
    for (int tab = 0; tab < LIT_TAB_COUNT; ++tab)
        m_pDiapoBar->SetTabVisible(tab, IsTabShown(Tab(tab)));
    // The pane is only a holder for its tabs: without a visible one it goes, too. The tabs
    // therefore have to be settled first.
    m_pDiapoBar->setVisible(m_pDiapoBar->IsAnyTabVisible());
    m_pMarkerBar->setVisible(IsMarkerBarShown());
    MakeRoomForView();
}

// Writes to the present wishes even in full screen, unlike WantBar, so what is set there is
// dropped when full screen ends.
void CLitPWFrameWnd::SetBarWanted(int command, bool wanted) { m_wanted[command] = wanted; }

bool CLitPWFrameWnd::IsBarWanted(int command) const {
    // A plain lookup, since the index operator would add an entry for each command that is merely
    // asked about.
    const auto place = m_wanted.find(command);
    return place != m_wanted.end() && place->second;
}

// Leaves the wishes alone, so the tab stays this way only until ReshowBars asks IsTabShown again.
void CLitPWFrameWnd::ShowTab(Tab tab, bool show) {
    m_pDiapoBar->SetTabVisible(tab, show);
    if (show) m_pDiapoBar->ActivateTab(tab);
    m_pDiapoBar->setVisible(m_pDiapoBar->IsAnyTabVisible());
}

void CLitPWFrameWnd::ReportTabs() {
    // Asks whether the pane itself was hidden, not whether it is on the screen. Otherwise every
    // tab would be reported as gone while the whole frame isn't shown.
    for (int tab = 0; tab < LIT_TAB_COUNT; ++tab)
        OnBarShown(s_tabCommands[tab], !m_pDiapoBar->isHidden() && IsTabShown(Tab(tab)));
}

void CLitPWFrameWnd::UpdateBarsFromDocument() {
    const std::uint32_t rights = GetRights();
    const bool player = CLitAppInfo::Instance().GetKind() == CLitAppInfo::LIT_APP_PLAYER;
    const bool saves = rights & LIT_RIGHT_SAVE;
    // The flags belong to the whole process, so one frame with the right to save is enough to keep
    // them set, even if this frame's document doesn't grant it.
    const bool anySaves = std::ranges::any_of(GetFrames(), [](const CLitPWFrameWnd* frame) {
        return frame->GetRights() & LIT_RIGHT_SAVE;
    });
    CLitIO::SetFormatFlags(anySaves ? WRITABLE_DOCUMENTS : 0);

    CLitToolBar& standard = *m_pStandardBar;
    // At most one of the two is there: with the right to save, the player has "Save" and every
    // other kind of program "Save as"; without it, both are hidden.
    standard.SetButtonHidden(COMMAND_SAVE, !saves || !player);
    standard.SetButtonHidden(COMMAND_SAVE_AS, !saves || player);
    for (const int command : {COMMAND_UNDO, COMMAND_REDO, COMMAND_PROPERTIES_PANE})
        standard.SetButtonHidden(command, !rights);
    standard.SetButtonHidden(COMMAND_ASSEMBLY_TREE, !(rights & LIT_RIGHT_TREES));
    standard.SetButtonHidden(COMMAND_BOM_TREE, !(rights & LIT_RIGHT_BOM));
    m_pMain3DBar->SetButtonHidden(COMMAND_KINEMATIC_FREE_DRAGGING,
                                  !(rights & LIT_RIGHT_SIMULATION));
    for (const int command : {COMMAND_REDLINING, COMMAND_LABEL, COMMAND_LINEAR_LENGTH})
        m_pCollaborationBar->SetButtonHidden(command, !(rights & LIT_RIGHT_ANNOTATIONS));
    // Has to follow the loop above, which shows the button again whenever annotations are granted.
    if (m_bMeasurementsLocked) m_pCollaborationBar->SetButtonHidden(COMMAND_LINEAR_LENGTH, true);
    m_pCollaborationBar->SetButtonHidden(COMMAND_CREATE_CUTTING_PLANE,
                                         !(rights & LIT_RIGHT_CUTTING_PLANES));
    if (!rights) m_pLinkedText->hide();
    if (!(rights & LIT_RIGHT_TREES)) m_pFindActor->hide();
    ReshowBars();
}

void CLitPWFrameWnd::ToggleFullScreen() {
    if (AskForFullScreen()) return;
    // Taken while the frame is still in its window: the call below changes the state, and these
    // values are what the way back needs.
    if (!m_bFullScreen) {
        m_savedDocking = saveState();
        m_bStatusBarWasHidden = m_pStatusBar->isHidden();
        m_nTabInWindow = m_pDiapoBar->GetCurrentId();
    }
    CLitFrameWnd::ToggleFullScreen();
    if (m_bFullScreen) {
        for (const Bar& bar : m_bars)
            if (!bar.m_bAlways) bar.m_pBar->hide();
        m_pDiapoBar->hide();
        m_pMarkerBar->hide();
        // They only step aside. What the user opens now comes without them.
        m_wantedInWindow = std::exchange(m_wanted, {});
        return ReshowBars();
    }
    // Wishes made in full screen by SetBarWanted are lost here; those that came through WantBar
    // are already in this map. The docking state is restored before ReshowBars, so that rights
    // which changed meanwhile have the last word, and the tab comes to the front once the tabs are
    // visible again.
    m_wanted = m_wantedInWindow;
    m_pStatusBar->setHidden(m_bStatusBarWasHidden);
    restoreState(m_savedDocking);
    ReshowBars();
    m_pDiapoBar->ActivateTab(m_nTabInWindow);
    // What was switched in full screen is as before, too.
    for (const Bar& bar : m_bars)
        if (!bar.m_bAlways && !bar.m_nRights) OnBarShown(bar.m_nCommand, !bar.m_pBar->isHidden());
}

void CLitPWFrameWnd::SetQueryStatusColours(bool active) {
    // A default QColor is invalid, not black; the pane gets it in place of a colour when no query
    // is active.
    const QColor none;
    m_pStatusBar->SetPaneTextColour(0, active ? QColor(Qt::white) : none, false);
    m_pStatusBar->SetPaneFrameColour(0, active ? QColor(Qt::white) : none, false);
    m_pStatusBar->SetPaneBackColour(0, active ? QColor(0, 0, 128) : none);
}
