/*
 * Fills a dock pane with four tabs: the view list and three trees, two of them wrapped in sortable
 * column windows. CreateChild makes them all, so the methods that pass on a document or show a tab
 * need it to have run before.
 */
#include "gui/player/LitDiapoBar.h"

#include "gui/controls/lists/LitColumnTreeWnd.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "gui/panels/trees/LitCollabTreeCtrl.h"

#include "gui/panels/trees/LitBOMTreeCtrl.h"
#include "platform/Texts.h"

namespace {

constexpr int TEXT_VIEWS = 13501;
constexpr int TEXT_ASSEMBLY_TAB = 13738;
constexpr int TEXT_COLLABORATION_TAB = 13932;
constexpr int TEXT_BOM_TAB = 10618;

} // namespace

CLitDiapoBar::CLitDiapoBar(QWidget* parent)
    : CLitSizingTabCtrlBar(platform::text(TEXT_VIEWS), QStringLiteral("Views"), parent) {
    setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
}

// The order of the AddPage calls gives the tab numbers that callers use: 0 for views up to 3 for
// the bill of materials.
QWidget* CLitDiapoBar::CreateChild() {
    m_pViewList = new CLitViewListCtrl;
    AddPage(platform::text(TEXT_VIEWS), m_pViewList);

    m_pAssemblyTree = new CLitAssemblyTreeCtrl;
    auto* const assembly = new CLitColumnTreeWnd(m_pAssemblyTree);
    assembly->SetSortable(true);
    AddPage(platform::text(TEXT_ASSEMBLY_TAB), assembly);

    m_pCollabTree = new CLitCollabTreeCtrl;
    AddPage(platform::text(TEXT_COLLABORATION_TAB), m_pCollabTree);

    m_pBOMTree = new CLitBOMTreeCtrl;
    auto* const bom = new CLitColumnTreeWnd(m_pBOMTree);
    bom->SetSortable(true);
    AddPage(platform::text(TEXT_BOM_TAB), bom);
    return CLitSizingTabCtrlBar::CreateChild();
}

// Dereferences all three trees unchecked, so it must not run before CreateChild.
void CLitDiapoBar::SetTreesVornic(CLitVornic* core) {
    m_pAssemblyTree->SetVornic(core);
    m_pCollabTree->SetVornic(core);
    m_pBOMTree->SetVornic(core);
}

void CLitDiapoBar::SetTabVisible(int tab, bool visible) {
    ShowTab(tab, visible);
    // Hiding may have taken away the tab that was selected, so the selection is settled after each
    // change.
    SelectValidTab();
}
