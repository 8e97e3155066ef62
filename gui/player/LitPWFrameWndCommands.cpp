#include "engine/animation/LitKKeyframer.h"
#include "engine/document/LitVornic.h"
#include "engine/settings/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitNavigator.h"
#include "gui/panels/LitMarkerListCtrl.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/player/LitDiapoBar.h"
#include "gui/player/LitMarkerBar.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"

#include <QCloseEvent>
#include <QKeyEvent>
#include <QTimer>

// The way of commands, and those of the frame itself.

bool CLitPWFrameWnd::OnCmdMsg(int command, CLitUICommand* state) {
    return (m_pView && m_pView->OnCmdMsg(command, state)) ||
           CLitFrameWnd::OnCmdMsg(command, state) ||
           (m_pApplication && m_pApplication->OnCmdMsg(command, state));
}

void CLitPWFrameWnd::ToggleBar(Bar& bar) {
    const bool shown = bar.m_pBar->isHidden();
    bar.m_pBar->setVisible(shown);
    bar.m_bWanted = shown;
    OnBarShown(bar.m_nCommand, shown);
}

void CLitPWFrameWnd::AddBarCommands() {
    for (const Bar& bar : m_bars) {
        const int command = bar.m_nCommand;
        AddCommand(
            command, [this, command] { ToggleBar(*FindBar(command)); },
            [this, command](CLitUICommand& state) {
                const Bar& own = *FindBar(command);
                state.Enable(IsBarAllowed(own));
                state.SetCheck(!own.m_pBar->isHidden());
            });
    }
    AddCommand(
        53243,
        [this] {
            m_bMarkersWanted = m_pMarkerBar->isHidden();
            m_pMarkerBar->setVisible(IsMarkerBarShown());
            OnBarShown(53243, m_bMarkersWanted);
        },
        [this](CLitUICommand& state) {
            state.Enable(m_pMarkerBar->GetMarkerList()->count() > 0);
            state.SetCheck(!m_pMarkerBar->isHidden());
        });
    const int tabCommands[] = {53242, 53279, 53283, 53299};
    for (int tab = 0; tab < LIT_TAB_COUNT; ++tab) {
        // The other trees come with their panels.
        if (!m_pDiapoBar->HasTab(tab)) continue;
        const int command = tabCommands[tab];
        AddCommand(
            command, [this, tab, command] { ToggleTab(Tab(tab), command); },
            [this, tab](CLitUICommand& state) {
                const bool wanted = m_tabWanted[tab];
                m_tabWanted[tab] = true;
                state.Enable(IsTabShown(Tab(tab)));
                m_tabWanted[tab] = wanted;
                state.SetCheck(IsTabShown(Tab(tab)) && !m_pDiapoBar->isHidden());
            });
    }
    AddCommand(
        53001, [this] { ToggleFullScreen(); },
        [this](CLitUICommand& state) { state.SetCheck(IsFullScreenMode()); });
}

void CLitPWFrameWnd::ToggleTab(Tab tab, int command) {
    m_tabWanted[tab] = m_pDiapoBar->isHidden() || !m_tabWanted[tab];
    ShowTab(tab, IsTabShown(tab));
    OnBarShown(command, IsTabShown(tab));
}

void CLitPWFrameWnd::AddViewListCommands() {
    const auto update = [this](CLitUICommand& state) {
        state.Enable(m_pDiapoBar->GetViewList()->count() > 1);
    };
    AddCommand(
        53838, [this] { m_pDiapoBar->GetViewList()->Step(-1); }, update);
    AddCommand(
        53839, [this] { m_pDiapoBar->GetViewList()->Step(+1); }, update);
}

void CLitPWFrameWnd::AddDocumentCommands() {
    AddCommand(54087, [this] { MoveCamera(-1, 0); });
    AddCommand(54088, [this] { MoveCamera(+1, 0); });
    AddCommand(54089, [this] { MoveCamera(0, -1); });
    AddCommand(54090, [this] { MoveCamera(0, +1); });
}

void CLitPWFrameWnd::MoveCamera(int x, int y) {
    CLitViewport* const viewport = m_core ? m_core->GetCurrentViewport() : nullptr;
    if (!viewport || !viewport->GetNavigator()) return;
    const auto step = float(CLitPreferences::GetInstance().GetKeyboardTranslation());
    viewport->GetNavigator()->PanByPixels(float(x) * step, float(y) * step);
    m_core->RedrawAll();
}

// The first attempt to close stops what plays, and the next one closes.
void CLitPWFrameWnd::closeEvent(QCloseEvent* event) {
    CLitKKeyframer* const keyframer = m_core ? m_core->GetKeyframer() : nullptr;
    if (!keyframer || !keyframer->IsRunning()) return CLitFrameWnd::closeEvent(event);
    keyframer->Stop();
    event->ignore();
    QTimer::singleShot(0, this, &QWidget::close);
}

bool CLitPWFrameWnd::eventFilter(QObject* object, QEvent* event) {
    return CLitFrameWnd::eventFilter(object, event);
}
