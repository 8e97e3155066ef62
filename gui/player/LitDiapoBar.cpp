#include "gui/player/LitDiapoBar.h"

#include "gui/panels/LitViewListCtrl.h"
#include "platform/Texts.h"

#include <QTabWidget>

namespace {

constexpr int TEXT_VIEWS = 13501;

} // namespace

CLitDiapoBar::CLitDiapoBar(QWidget* parent)
    : CLitSizingControlBar(platform::text(TEXT_VIEWS), QStringLiteral("Views"), parent) {
    setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
}

QWidget* CLitDiapoBar::CreateChild() {
    m_pTabs = new QTabWidget(this);
    m_pTabs->setDocumentMode(true);
    m_pTabs->setTabBarAutoHide(true);
    m_pViewList = new CLitViewListCtrl(m_pTabs);
    m_pTabs->addTab(m_pViewList, platform::text(TEXT_VIEWS));
    connect(m_pTabs, &QTabWidget::currentChanged, this,
            [this](int tab) { setWindowTitle(m_pTabs->tabText(tab)); });
    return m_pTabs;
}

bool CLitDiapoBar::HasTab(int tab) const { return m_pTabs && tab < m_pTabs->count(); }

bool CLitDiapoBar::IsTabVisible(int tab) const { return HasTab(tab) && m_pTabs->isTabVisible(tab); }

void CLitDiapoBar::SetTabVisible(int tab, bool visible) {
    if (HasTab(tab)) m_pTabs->setTabVisible(tab, visible);
}

void CLitDiapoBar::ActivateTab(int tab) {
    if (HasTab(tab)) m_pTabs->setCurrentIndex(tab);
}

bool CLitDiapoBar::IsAnyTabVisible() const {
    for (int tab = 0; HasTab(tab); ++tab)
        if (IsTabVisible(tab)) return true;
    return false;
}
