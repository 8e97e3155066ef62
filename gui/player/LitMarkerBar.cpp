/*
 * Puts the marker list into a dock pane that can stand only at the top or bottom; the list is null
 * until CreateChild has run.
 */
#include "gui/player/LitMarkerBar.h"

#include "gui/panels/LitMarkerListCtrl.h"
#include "platform/Texts.h"

namespace {

constexpr int TEXT_MARKERS = 13502;

} // namespace

CLitMarkerBar::CLitMarkerBar(QWidget* parent)
    : CLitSizingControlBar(platform::text(TEXT_MARKERS), QStringLiteral("Markers"), parent) {
    setAllowedAreas(Qt::TopDockWidgetArea | Qt::BottomDockWidgetArea);
}

QWidget* CLitMarkerBar::CreateChild() {
    m_pList = new CLitMarkerListCtrl(this);
    return m_pList;
}
