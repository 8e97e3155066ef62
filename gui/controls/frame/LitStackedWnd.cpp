/*
 * Keeps a list of child pages and shows at most one of them. ShowPane makes each change of page:
 * it asks the former page and then the new one through OnPaneActivate, moves the keyboard focus
 * and reports the result to m_onPageChanged. The navigation keys reach it through ShowFrom, which
 * looks for a reachable page. Pages are addressed by index; IndexOf turns ids into indexes. The
 * show and hide events of the window itself suspend or resume the current page.
 */
#include "gui/controls/frame/LitStackedWnd.h"

#include "gui/controls/frame/LitPageHandler.h"
#include "gui/controls/frame/LitSmartUpdateUI.h"
#include "gui/controls/frame/LitWindowState.h"

#include <QApplication>
#include <QKeyEvent>
#include <QVBoxLayout>

#include <algorithm>
#include <cassert>

/// The page itself, or the first control of one that takes no keys.
static QWidget& FindFirstControl(QWidget& page) {
    if (page.focusProxy() || page.focusPolicy() != Qt::NoFocus) return page;
    QWidget* control = page.nextInFocusChain();
    // The focus chain is a ring that also holds widgets outside the page, hence the test for an
    // ancestor. Back at the start, the page itself is the answer.
    while (control != &page && !(control->focusPolicy() & Qt::TabFocus && control->isEnabled() &&
                                 control->isVisible() && page.isAncestorOf(control)))
        control = control->nextInFocusChain();
    return *control;
}

CLitStackedWnd::CLitStackedWnd(QWidget* parent) : QWidget(parent) {
    (new QVBoxLayout(this))->setContentsMargins({});
}

CLitStackedWnd::~CLitStackedWnd() {
    // NO_PAGE goes through an unsigned number: -1 is stored as 4294967295, and the cast in
    // RememberPage makes it -1 again.
    if (m_key) m_key->setValue(m_strEntry, std::uint32_t(m_nCurrent));
}

int CLitStackedWnd::AddPane(QWidget* page, int id) {
    assert(page && FindPane(page) == NO_PAGE);
    const int index = GetCount();
    m_panes.push_back(page);
    m_indexById[id == NO_PAGE ? index : id] = index;
    page->setParent(this, Qt::Widget);
    page->hide();
    layout()->addWidget(page);
    return index;
}

int CLitStackedWnd::IndexOf(int id) const {
    const auto place = m_indexById.find(id);
    return place == m_indexById.end() ? id : place->second;
}

QWidget* CLitStackedWnd::GetPane(int index) const {
    return index >= 0 && index < GetCount() ? m_panes[index] : nullptr;
}

int CLitStackedWnd::FindPane(const QWidget* page) const {
    const auto place = std::ranges::find(m_panes, page);
    return place == m_panes.end() ? NO_PAGE : int(place - m_panes.begin());
}

bool CLitStackedWnd::ShowPane(int index) {
    if (index == m_nCurrent) return true;
    QWidget* const page = GetPane(index);
    if (!page && index != NO_PAGE) return false;
    auto* const handler = dynamic_cast<CLitPageHandler*>(page);
    if (handler) handler->Create();

    if (QWidget* const former = GetPane(m_nCurrent)) {
        // A refusal here leaves the former page visible and current.
        if (!OnPaneActivate(false, m_nCurrent)) return false;
        // The toolkit would give the keyboard to the next pane or button.
        if (former->isAncestorOf(QApplication::focusWidget())) setFocus();
        former->hide();
        if (auto* const left = dynamic_cast<CLitPageHandler*>(former)) left->Deactivate();
    }
    // The former page is gone by now, so a new page that refuses leaves none current.
    m_nCurrent = NO_PAGE;
    if (!page) return true;
    if (!OnPaneActivate(true, index)) return false;
    m_nCurrent = index;
    if (handler) handler->Activate();
    page->show();
    if (m_onPageChanged) m_onPageChanged(index);
    // The focus is here if the former page had it, since it was handed over above.
    if (hasFocus()) FindFirstControl(*page).setFocus(Qt::ShortcutFocusReason);
    return true;
}

bool CLitStackedWnd::OnPaneActivate(bool activate, int index) {
    // While this window is hidden, a newly chosen page stays suspended until showEvent resumes it.
    CLitSmartUpdateUI::OnWindowShown(GetPane(index), activate && isVisible());
    return true;
}

void CLitStackedWnd::showEvent(QShowEvent*) {
    CLitSmartUpdateUI::OnWindowShown(GetPane(m_nCurrent), true);
}

void CLitStackedWnd::hideEvent(QHideEvent*) {
    CLitSmartUpdateUI::OnWindowShown(GetPane(m_nCurrent), false);
}

void CLitStackedWnd::ShowFrom(int index, int step) {
    // With three pages, going back from page 0 starts at -1, which becomes (-1 + 3) % 3 = 2.
    // Without pages the loop doesn't run, so there is no division by zero.
    for (int tried = 0; tried < GetCount(); ++tried, index += step) {
        index = (index + GetCount()) % GetCount();
        if (m_isReachable && !m_isReachable(index)) continue;
        ShowPane(index);
        return;
    }
}

void CLitStackedWnd::ShowPrevious() {
    if (m_nCurrent != NO_PAGE) ShowFrom(m_nCurrent - 1, -1);
}

void CLitStackedWnd::ShowNext() {
    if (m_nCurrent != NO_PAGE) ShowFrom(m_nCurrent + 1, +1);
}

void CLitStackedWnd::ShowFirst() { ShowFrom(0, +1); }

void CLitStackedWnd::ShowLast() { ShowFrom(GetCount() - 1, -1); }

bool CLitStackedWnd::HandleNavigationKey(const QKeyEvent& event) {
    if (event.type() != QEvent::KeyPress || !(event.modifiers() & Qt::ControlModifier))
        return false;
    switch (event.key()) {
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        event.modifiers() & Qt::ShiftModifier ? ShowPrevious() : ShowNext();
        return true;
    case Qt::Key_PageUp:
        ShowFirst();
        return true;
    case Qt::Key_PageDown:
        ShowLast();
        return true;
    default:
        return false;
    }
}

void CLitStackedWnd::RememberPage(const QString& section, const QString& entry) {
    m_key = GetWindowStateKey(section);
    m_strEntry = entry;
    m_nSavedIndex = std::int32_t(m_key->number(entry).value_or(0));
}
