/*
 * Runs the reader's main window: it builds the menus, opens, saves and closes the document and
 * keeps the undo and redo steps that plug-ins hand over. A step points to a page of the document
 * and to a record that its handler frees, so steps must go before the document does. Opening a
 * menu or changing the selection leads to updateActions, which asks plug-ins and document anew
 * what is possible.
 */
#include "hosts/reader/ReaderWindow.h"

#include "hosts/reader/PlugIns.h"

#include <QCloseEvent>
#include <QFileDialog>
#include <QFileInfo>
#include <QMenuBar>
#include <QMessageBox>
#include <QStatusBar>

#include <algorithm>

namespace pdf = platform::pdf;

namespace {

ReaderWindow* g_window = nullptr;
constexpr double kZoomStep = 1.25;

} // namespace

// A window must have been constructed before this is called; until then the pointer is null.
ReaderWindow& ReaderWindow::instance() { return *g_window; }

ReaderWindow::ReaderWindow() : m_view(new pdf::PageView(this)) {
    g_window = this;
    setCentralWidget(m_view);
    resize(900, 800);

    QMenu* file = addMenu(tr("&File"), QStringLiteral("File"), nullptr);
    file->addAction(tr("&Open..."), QKeySequence::Open, this, [this] { browse(); });
    m_saveAction = file->addAction(tr("&Save"), QKeySequence::Save, this, [this] { save(); });
    file->addAction(tr("&Quit"), QKeySequence::Quit, this, [this] { close(); });

    QMenu* edit = addMenu(tr("&Edit"), QStringLiteral("Edit"), nullptr);
    m_undoAction = edit->addAction(tr("Undo"), QKeySequence::Undo, this, [this] { undo(); });
    m_redoAction = edit->addAction(tr("Redo"), QKeySequence::Redo, this, [this] { redo(); });
    m_deleteAction = edit->addAction(tr("&Delete"), QKeySequence::Delete, this,
                                     [this] { m_view->deleteSelected(); });
    QAction* select = edit->addAction(tr("&Select annotations"), Qt::Key_F4);
    select->setCheckable(true);
    connect(select, &QAction::toggled, m_view, &pdf::PageView::setSelecting);

    QMenu* view = addMenu(tr("&View"), QStringLiteral("View"), nullptr);
    view->addAction(tr("&Next page"), Qt::CTRL | Qt::Key_PageDown, this, [this] { turnPage(1); });
    view->addAction(tr("&Previous page"), Qt::CTRL | Qt::Key_PageUp, this,
                    [this] { turnPage(-1); });
    view->addAction(tr("Zoom &in"), QKeySequence::ZoomIn, this, [this] { zoom(kZoomStep); });
    view->addAction(tr("Zoom &out"), QKeySequence::ZoomOut, this, [this] { zoom(1 / kZoomStep); });

    QMenu* help = addMenu(tr("&Help"), QStringLiteral("Help"), nullptr);
    // Given a parent, our addMenu only creates and names the menu; QMenu's own addMenu then puts
    // it under Help.
    help->addMenu(addMenu(tr("About &plug-ins"), QStringLiteral("AboutExtensions"), help));

    m_reason = new QLabel;
    statusBar()->addWidget(m_reason);

    m_view->onSelected = [this] { updateActions(); };
    // This must come last, since it uses the four actions and the label, which have no value until
    // they are created above.
    updateActions();
}

ReaderWindow::~ReaderWindow() { closeDocument(); }

pdf::Menu* ReaderWindow::addMenu(const QString& title, const QString& name, QWidget* parent) {
    auto* menu = new pdf::Menu(title, parent ? parent : this);
    menu->setObjectName(name);
    // What a plug-in does or a document allows is asked when the user looks.
    connect(menu, &QMenu::aboutToShow, this, [this] { updateActions(); });
    if (!parent) menuBar()->addMenu(menu);
    return menu;
}

pdf::Menu* ReaderWindow::findMenu(const QString& name) {
    // Menu has no meta-object of its own, so the search is for QMenu. The cast holds because menus
    // get their names in addMenu, which creates them as Menu.
    return static_cast<pdf::Menu*>(findChild<QMenu*>(name));
}

void ReaderWindow::browse() {
    const QString path =
        QFileDialog::getOpenFileName(this, tr("Open"), {}, tr("PDF documents (*.pdf)"));
    if (!path.isEmpty() && mayClose()) open(path);
}

void ReaderWindow::open(const QString& path) {
    QString reason;
    std::unique_ptr<pdf::Document> document =
        pdf::Document::open(QFileInfo(path).absoluteFilePath(), reason);
    // The old document is still open here, so a file that can't be read leaves the window as it
    // was.
    if (!document) {
        QMessageBox::warning(this, {}, tr("%1 can't be opened: %2").arg(path, reason));
        return;
    }
    closeDocument();
    m_document = std::move(document);
    // Qt shows [*] as an asterisk while the window is marked as modified, which updateActions sees
    // to.
    setWindowTitle(QFileInfo(path).fileName() + QStringLiteral("[*]"));
    PlugIns::instance().notify(PlugIns::instance().documentOpened, m_document.get());
    m_view->setPage(&m_document->pages.front());
    updateActions();
}

// The order matters: plug-ins hear of the closing while document and records still exist, then the
// records are freed, then the view lets go of its page, and only then is the document destroyed.
// Without a document nothing happens, so open and the destructor needn't check.
void ReaderWindow::closeDocument() {
    if (!m_document) return;
    PlugIns::instance().notify(PlugIns::instance().documentClosing, m_document.get());
    clear(m_undo);
    clear(m_redo);
    m_view->setPage(nullptr);
    m_document.reset();
}

// Needs a document: the Save action is enabled only while one has changes, and mayClose checks
// first. False, after a refusal or a failed write, makes mayClose keep the document open.
bool ReaderWindow::save() {
    if (m_document->isFileChanged() &&
        QMessageBox::question(this, {},
                              tr("%1 was changed by another program since it was opened here. "
                                 "Do you want to replace it?")
                                  .arg(m_document->path),
                              QMessageBox::Yes | QMessageBox::No,
                              QMessageBox::No) != QMessageBox::Yes)
        return false;
    QString reason;
    const bool isSaved = m_document->save(reason);
    if (!isSaved)
        QMessageBox::warning(this, {}, tr("%1 can't be saved: %2").arg(m_document->path, reason));
    updateActions();
    return isSaved;
}

bool ReaderWindow::mayClose() {
    if (!m_document || !m_document->isChanged) return true;
    const auto answer =
        QMessageBox::question(this, {}, tr("Save the changes to %1?").arg(m_document->path),
                              QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel);
    return answer == QMessageBox::Discard || (answer == QMessageBox::Save && save());
}

void ReaderWindow::closeEvent(QCloseEvent* event) { event->setAccepted(mayClose()); }

void ReaderWindow::turnPage(int by) {
    if (!m_document) return;
    const auto page = std::ranges::find_if(
        m_document->pages, [this](const pdf::Page& each) { return &each == m_view->page(); });
    // With three pages and the last one shown, a step of 1 gives index 3, which is out of range,
    // and the view stays where it is.
    const auto next = page - m_document->pages.begin() + by;
    if (next >= 0 && next < std::ptrdiff_t(m_document->pages.size()))
        m_view->setPage(&m_document->pages[std::size_t(next)]);
}

void ReaderWindow::zoom(double by) {
    // From the initial 4/3, eight steps in give about 7.95; the ninth would give 9.93 and is held
    // at 8.
    m_view->setScale(std::clamp(m_view->scale() * by, 0.25, 8.0));
}

// Takes over the record, which clear later frees through the handler. Steps that were undone no
// longer fit the changed document, so they are dropped first.
void ReaderWindow::addUndoStep(const pdf::UndoHandler* handler, void* record) {
    clear(m_redo);
    m_undo.push_back({handler, record, m_view->page(), m_document->rectOf(m_view->selected())});
    updateActions();
}

void ReaderWindow::clear(std::vector<Step>& steps) {
    // The list is emptied before the plug-ins are called, so nothing that runs meanwhile can find
    // a step whose record is being freed.
    for (const Step& step : std::exchange(steps, {}))
        PlugIns::instance().call(step.handler->free, step.record);
}

void ReaderWindow::undo() {
    // A copy, because pop_back ends the element. The list can't be empty here, as the action is
    // enabled only when there is a step that can be undone. If the handler fails, the step stays
    // where it is and can be tried again.
    const Step step = m_undo.back();
    if (PlugIns::instance().call(step.handler->undo, step.record)) {
        m_undo.pop_back();
        m_redo.push_back(step);
        m_view->reveal(step.page, step.place);
    }
    updateActions();
}

void ReaderWindow::redo() {
    const Step step = m_redo.back();
    if (PlugIns::instance().call(step.handler->redo, step.record)) {
        m_redo.pop_back();
        m_undo.push_back(step);
        m_view->reveal(step.page, step.place);
    }
    updateActions();
}

void ReaderWindow::updateActions() {
    PlugIns& plugIns = PlugIns::instance();
    // The handler may replace this title; if it leaves it alone, the plain word stays.
    pdf::Text title{tr("Undo")};
    bool isPossible = false;
    if (!m_undo.empty()) {
        const Step& step = m_undo.back();
        isPossible = plugIns.call(step.handler->canUndo, step.record);
        plugIns.call(step.handler->getUndoTitle, step.record, &title);
    }
    m_undoAction->setText(title.value);
    m_undoAction->setEnabled(isPossible);

    title.value = tr("Redo");
    isPossible = false;
    if (!m_redo.empty()) {
        const Step& step = m_redo.back();
        isPossible = plugIns.call(step.handler->canRedo, step.record);
        plugIns.call(step.handler->getRedoTitle, step.record, &title);
    }
    m_redoAction->setText(title.value);
    m_redoAction->setEnabled(isPossible);

    const pdf::Annotation selected = m_view->selected();
    const bool isSelected = selected != pdf::Annotation();
    // An empty reason means that the annotation may go. The label's text therefore also decides
    // below whether Delete is enabled.
    m_reason->setText(isSelected ? m_document->reasonToKeep(selected) : QString());
    m_deleteAction->setEnabled(isSelected && m_reason->text().isEmpty());
    const bool isChanged = m_document && m_document->isChanged;
    m_saveAction->setEnabled(isChanged);
    setWindowModified(isChanged);
}
