#pragma once

#include "hosts/cad/CadApplication.h"
#include "hosts/cad/Model.h"

#include <QMainWindow>

class QTreeWidget;

/// Shows the tree of the open model, and the menus of the add-ins.
class CadWindow : public QMainWindow {
public:
    CadWindow();
    ~CadWindow() override;

    CadApplication& application() { return m_application; }
    /// Not owned.
    void show(ModelDocument& document);

private:
    QTreeWidget* m_tree;
    CadApplication m_application{this};
};
