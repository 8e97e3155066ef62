#include "gui/player/LitPropertyBar.h"

#include "gui/panels/properties/LitPropList.h"
#include "platform/Texts.h"

namespace {

constexpr int TEXT_PROPERTIES_PANE = 13516;

} // namespace

CLitPropertyBar::CLitPropertyBar(QWidget* parent)
    : CLitSizingControlBar(platform::text(TEXT_PROPERTIES_PANE), QStringLiteral("Properties"),
                           parent) {
    setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
}

QWidget* CLitPropertyBar::CreateChild() {
    m_pList = new CLitPropList(this);
    return m_pList;
}
