/*
 * Builds a main window around one tree, and on show() makes the document active in the application
 * and copies its component hierarchy into tree items.
 */
#include "hosts/cad/CadWindow.h"

#include <QMenuBar>
#include <QTreeWidget>

namespace {

using platform::cad::Component;

void addChildren(QTreeWidgetItem& parent, const Component& component) {
    // Features that stand for no component are passed over. Each new item belongs to the item
    // above it, which deletes it.
    for (const platform::cad::Feature* feature : component.features())
        if (const Component* const child = feature->component())
            addChildren(*new QTreeWidgetItem(&parent, {child->ownName()}), *child);
}

} // namespace

CadWindow::CadWindow() : m_tree(new QTreeWidget(this)) {
    m_tree->setHeaderHidden(true);
    setCentralWidget(m_tree);
    QMenu* const file = menuBar()->addMenu(QStringLiteral("&File"));
    file->addAction(QStringLiteral("Save &As..."), this, [this] { m_application.saveAs(); });
    file->addAction(QStringLiteral("E&xit"), this, &QWidget::close);
    resize(800, 600);
}

CadWindow::~CadWindow() = default;

void CadWindow::show(ModelDocument& document) {
    document.m_view.m_window = this;
    m_application.setActiveDocument(&document);
    const QString title = document.title().value_or(QString());
    setWindowTitle(title);
    auto* const top = new QTreeWidgetItem(m_tree, {title});
    // A part has no root component, so it shows as a lone title.
    if (document.rootComponent()) addChildren(*top, *document.rootComponent());
    m_tree->expandAll();
    QMainWindow::show();
}
