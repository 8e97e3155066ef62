#pragma once

#include "gui/controls/frame/LitSizingControlBar.h"

class CLitPropList;

/// The pane with the properties of the selected objects.
class CLitPropertyBar : public CLitSizingControlBar {
public:
    explicit CLitPropertyBar(QWidget* parent = nullptr);

    /// Once the pane has been created.
    CLitPropList& GetPropList() const { return *m_pList; }

protected:
    QWidget* CreateChild() override;

private:
    CLitPropList* m_pList = nullptr; // a child
};
