#pragma once

#include "gui/controls/frame/LitSizingControlBar.h"

class CLitMarkerListCtrl;

/// The pane with the markers of the animation.
class CLitMarkerBar : public CLitSizingControlBar {
public:
    explicit CLitMarkerBar(QWidget* parent = nullptr);

    CLitMarkerListCtrl* GetMarkerList() const { return m_pList; }

protected:
    QWidget* CreateChild() override;

private:
    CLitMarkerListCtrl* m_pList = nullptr;
};
