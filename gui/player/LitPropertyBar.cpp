/*
 * Sets up the dock pane for properties, which may stand left or right, stores its side in the GUI
 * settings and creates the list inside it.
 */
#include "gui/player/LitPropertyBar.h"

#include "gui/controls/frame/LitGUISettings.h"
#include "gui/panels/properties/LitPropList.h"
#include "platform/Texts.h"

namespace {

constexpr int TEXT_PROPERTIES_PANE = 13516;

} // namespace

CLitPropertyBar::CLitPropertyBar(QWidget* parent)
    : CLitSizingControlBar(platform::text(TEXT_PROPERTIES_PANE), QStringLiteral("Properties"),
                           parent) {
    setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
    // Docking left stores true and right stores false; floating leaves the last side stored.
    connect(this, &QDockWidget::dockLocationChanged, this, [](Qt::DockWidgetArea area) {
        // While it floats it has none.
        if (area == Qt::LeftDockWidgetArea || area == Qt::RightDockWidgetArea)
            CLitGUISettings::Instance().SetPropertyBarDockedToLeft(area == Qt::LeftDockWidgetArea);
    });
}

QWidget* CLitPropertyBar::CreateChild() {
    // GetPropList dereferences this pointer, which is null until here.
    m_pList = new CLitPropList(this);
    return m_pList;
}
