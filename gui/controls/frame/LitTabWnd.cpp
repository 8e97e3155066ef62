/*
 * Ties a tab bar to a stack of pages by ids. A selection, whether by a click, a key or the
 * program, ends in ShowPane of the stack, whose callback OnPageShown records the id, moves the tab
 * and tells the owner. m_titles knows each page, while the tab bar holds only the visible tabs.
 * Ids, tab indexes and stack indexes can differ, so m_idByIndex leads from a stack index back to
 * the id.
 */
#include "gui/controls/frame/LitTabWnd.h"

#include "platform/Input.h"

#include <QSignalBlocker>
#include <QVBoxLayout>

#include <algorithm>

CLitTabCtrl::CLitTabCtrl(QWidget* parent) : QTabBar(parent) {
    setDocumentMode(true);
    setExpanding(false);
    setElideMode(Qt::ElideRight);
    setUsesScrollButtons(false);
    setFocusPolicy(Qt::TabFocus);
}

int CLitTabCtrl::GetTabId(int index) const {
    const QVariant id = tabData(index);
    return id.isValid() ? id.toInt() : -1;
}

int CLitTabCtrl::FindTab(int id) const {
    for (int index = 0; index < count(); ++index)
        if (GetTabId(index) == id) return index;
    return -1;
}

int CLitTabCtrl::AddTab(const QString& label, int id) {
    int index = 0;
    // Keeps the tabs sorted by id: 5 added to 1, 3 and 7 passes two tabs and gets index 2.
    while (index < count() && GetTabId(index) <= id)
        ++index;
    insertTab(index, label);
    setTabData(index, id);
    setTabToolTip(index, label);
    return index;
}

bool CLitTabCtrl::event(QEvent* event) {
    if (platform::isReachedByKeys(*event)) m_keys.Begin();
    if (event->type() == QEvent::ShortcutOverride && m_keys.ComeFirst()) {
        // Characters look for nothing here, so they stay with the view.
        const auto& key = static_cast<QKeyEvent&>(*event);
        const bool isTab = key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
        // An accepted override makes the key arrive as an ordinary key press instead of triggering
        // a shortcut.
        if (isTab && LitListKeys::IsListKey(key)) event->accept();
    }
    return QTabBar::event(event);
}

CLitTabWnd::CLitTabWnd(QWidget* parent)
    : QWidget(parent), m_pTabs(new CLitTabCtrl(this)), m_pStacked(new CLitStackedWnd(this)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_pTabs);
    column->addWidget(m_pStacked, 1);
    connect(m_pTabs, &QTabBar::currentChanged, this,
            [this](int index) { SelectTab(m_pTabs->GetTabId(index)); });
    m_pStacked->m_onPageChanged = [this](int index) { OnPageShown(index); };
    // The navigation keys skip pages whose tab is hidden.
    m_pStacked->m_isReachable = [this](int index) { return HasTab(m_idByIndex[index]); };
}

int CLitTabWnd::AddPage(const QString& title, QWidget* page, int id) {
    if (id == NO_PAGE) id = int(m_titles.size());
    if (!m_titles.emplace(id, title).second) return NO_PAGE;
    m_pStacked->AddPane(page, id);
    // Must grow in step with the stack, and before ShowTab, which may select the page and so look
    // up its id here.
    m_idByIndex.push_back(id);
    ShowTab(id, true);
    return m_pTabs->FindTab(id);
}

int CLitTabWnd::AddWindowPage(QWidget* page, int id) {
    return AddPage(page->windowTitle(), page, id);
}

QWidget* CLitTabWnd::GetPage(int id) const {
    return HasPage(id) ? m_pStacked->GetPane(m_pStacked->IndexOf(id)) : nullptr;
}

bool CLitTabWnd::SelectTab(int id) {
    if (id == m_nCurrentId) return true;
    return HasTab(id) && m_pStacked->ShowPane(m_pStacked->IndexOf(id));
}

void CLitTabWnd::OnPageShown(int index) {
    // Set before the tab moves: setCurrentIndex signals the change, and SelectTab then finds the
    // id already current and stops.
    m_nCurrentId = m_idByIndex[index];
    m_pTabs->setCurrentIndex(m_pTabs->FindTab(m_nCurrentId));
    // A page that the program selects doesn't take the keys from the 3D view.
    if (m_pTabs->underMouse()) m_pStacked->GetPane(index)->setFocus();
    if (m_onSelected) m_onSelected(m_nCurrentId, m_titles.at(m_nCurrentId));
}

bool CLitTabWnd::ShowTab(int id, bool show) {
    if (!HasPage(id)) return false;
    if (show == HasTab(id)) return true;
    const int index = m_pTabs->FindTab(id);
    {
        // QTabBar picks a new current tab by itself on the first insertion or when the current one
        // is removed. Its signal is held back so that the choice is made below.
        const QSignalBlocker quiet(m_pTabs);
        show ? void(m_pTabs->AddTab(m_titles.at(id), id)) : m_pTabs->removeTab(index);
    }
    if (GetTabCount() == 0) {
        m_nCurrentId = NO_PAGE;
        m_pStacked->ShowPane(NO_PAGE);
    } else if (m_nCurrentId == NO_PAGE) {
        SelectTab(id);
    } else if (m_nCurrentId == id) {
        // After the removal the old index belongs to the next tab. If the last of three goes,
        // min(2, 1) picks the new last one.
        SelectTab(m_pTabs->GetTabId(std::min(index, GetTabCount() - 1)));
    }
    return true;
}

void CLitTabWnd::RestoreSelection() {
    const int saved = m_pStacked->GetSavedIndex();
    // GetPane guards the lookup against a stored index that is out of range, such as -1 or that of
    // a page that no longer exists.
    if (!m_pStacked->GetPane(saved) || !SelectTab(m_idByIndex[saved])) SelectTab(GetFirstTabId());
}
