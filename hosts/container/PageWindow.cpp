/*
 * Loads a page, gives each object a holder, runs the scripts and then activates the controls.
 * Changes reported by the holders mark the window as modified, and writing collects the present
 * settings from them again. Closing and the end of the session take the same path: forget earlier
 * changes, let the controls ask their users, then decide whether the page must be saved, may be
 * left or needs a question. Scripts may remove a control during nearly any call into one, so
 * holders are looked up by id again or watched by guarded pointers.
 */
#include "PageWindow.h"

#include "platform/Folders.h"

#include <QApplication>
#include <QCloseEvent>
#include <QCryptographicHash>
#include <QFile>
#include <QFileDialog>
#include <QFileInfo>
#include <QMenuBar>
#include <QMessageBox>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QSessionManager>
#include <QTextStream>
#include <QTimer>
#include <QVBoxLayout>

#include <algorithm>

// Empty when the file can't be read.
static QByteArray hashFile(const QString& path) {
    QFile file(path);
    QCryptographicHash hash(QCryptographicHash::Sha256);
    return file.open(QFile::ReadOnly) && hash.addData(&file) ? hash.result() : QByteArray();
}

PageWindow::PageWindow(const QString& path) : m_path(QFileInfo(path).absoluteFilePath()) {}

PageWindow::~PageWindow() {
    // Scripts hear of nothing that happens while the controls go.
    m_scripts.reset();
    // The holders are also children of the body widget. They have to go before the base class
    // deletes its children, or they would be deleted twice.
    m_holders.clear();
}

QString PageWindow::open() {
    // Before loading: if somebody saves the file between the two steps, its state differs from the
    // remembered one and the user is warned later.
    rememberFile(m_path);
    if (const QString failure = m_page.load(m_path); !failure.isEmpty()) return failure;
    // Qt shows the mark for a modified window in place of "[*]".
    setWindowTitle(m_page.title + "[*]");
    auto* const body = new QWidget;
    auto* const layout = new QVBoxLayout(body);
    setCentralWidget(body);
    m_scripts = std::make_unique<Scripts>(*this);
    // With a file's own address as base, relative names resolve to its folder.
    m_base = m_page.base.isEmpty() ? QUrl::fromLocalFile(m_path) : m_page.base;
    // The desktop logs the user off: the controls ask between this and the page's own question.
    connect(qApp, &QGuiApplication::commitDataRequest, this, &PageWindow::expectSaving);
    for (const Page::Object& object : m_page.objects) {
        auto& holder =
            m_holders.emplace_back(std::make_unique<ControlHolder>(m_page, m_base, object));
        holder->modified = [this] {
            setWindowModified(true);
            m_wasModifiedMeanwhile = true;
        };
        layout->addWidget(holder.get());
        // A control that couldn't be created keeps its place on the page, but scripts don't get
        // it.
        if (holder->control()) m_scripts->add(object.id, holder->control());
    }
    addMenus();
    // Scripts hear of everything from the beginning, and find the controls without windows.
    for (const QString& script : m_page.scripts)
        m_scripts->run(script);
    // Left to itself, the window would take up two thirds of the screen at most.
    resize(sizeHint().boundedTo(screen()->availableSize()));
    show();
    for (const auto& holder : m_holders)
        holder->setActive(true);
    // When the window is closed after that, nobody can answer any more.
    connect(qApp, &QGuiApplication::commitDataRequest, this, [this](QSessionManager& session) {
        // Receivers are called in the order they were connected, so controls that connected while
        // they were created or activated have had their turn by now.
        const bool isDue = wasSavedMeanwhile();
        if (!session.allowsInteraction())
            keepWorkOfControls();
        else if (mayLeave(isDue))
            setWindowModified(false);
        else
            session.cancel();
    });
    return {};
}

void PageWindow::addMenus() {
    QMenu* const file = menuBar()->addMenu("&File");
    file->addAction("&Save", QKeySequence::Save, this, [this] { saveForUser(m_path); });
    file->addAction("Save &As...", this, [this] {
        const QString path = QFileDialog::getSaveFileName(this, {}, m_path);
        if (!path.isEmpty()) saveForUser(path);
    });
    file->addAction("&Quit", QKeySequence::Quit, this, &QWidget::close);
    QMenu* const controls = menuBar()->addMenu("&Controls");
    for (const auto& holder : m_holders) {
        // The actions keep the id, not the holder: the menu stays when a script removes the
        // control, and then finds nothing.
        const QString id = holder->id();
        QMenu* const menu = controls->addMenu(id);
        menu->addAction("&Properties...", this, [this, id] { showProperties(id); });
        QAction* const active = menu->addAction("&Active");
        active->setCheckable(true);
        active->setChecked(true);
        // The click has already flipped the check mark. It is set again to what came of it, since
        // a control may give no window.
        connect(active, &QAction::triggered, this,
                [this, id, active] { active->setChecked(switchActive(id)); });
    }
}

ControlHolder* PageWindow::find(const QString& id) const {
    for (const auto& holder : m_holders)
        if (holder->id() == id) return holder.get();
    return nullptr;
}

void PageWindow::setActive(const QString& id, bool active) {
    if (ControlHolder* const holder = find(id)) holder->setActive(active);
}

bool PageWindow::switchActive(const QString& id) {
    ControlHolder* holder = find(id);
    const bool wasActive = holder && holder->isActive();
    setActive(id, !wasActive);
    // A script may have removed it meanwhile.
    holder = find(id);
    return holder && holder->isActive();
}

void PageWindow::freezeEvents(const QString& id, bool frozen) {
    if (ControlHolder* const holder = find(id)) holder->setEventsFrozen(frozen);
}

void PageWindow::setBackColor(const QString& color) {
    // A name that isn't a colour gives an invalid one: nothing is filled, and the controls are
    // told of no ambient colour.
    m_page.color = QColor(color);
    update();
    for (const auto& holder : m_holders)
        holder->setBackColor(m_page.color);
}

// Not by the palette, which the controls would take over.
void PageWindow::paintEvent(QPaintEvent* event) {
    QMainWindow::paintEvent(event);
    if (m_page.color.isValid()) QPainter(this).fillRect(rect(), m_page.color);
}

void PageWindow::showProperties(const QString& id) {
    if (ControlHolder* const holder = find(id)) holder->showPropertyPages();
}

// Also refreshes the page in memory, from the holders that are left: removed controls vanish from
// the file.
QString PageWindow::write(const QString& path) {
    // The controls hand it over, whatever comes of the file.
    const bool hasWork = hasWorkOfControls();
    m_page.objects.clear();
    for (const auto& holder : m_holders)
        m_page.objects.push_back(holder->save());
    // Elsewhere, relative names still mean the files beside the page that was opened.
    Page page = m_page;
    // A page opened as /a/page.xml and saved as /b/copy.xml gets /a/page.xml as its base. Saved
    // within /a, it gets none added, so the folder can still be moved as a whole.
    if (QFileInfo(path).absolutePath() != QFileInfo(m_base.toLocalFile()).absolutePath())
        page.base = m_base;
    QString failure = page.save(path);
    if (failure.isEmpty()) rememberFile(path);
    setWindowModified(!failure.isEmpty());
    // After a failed attempt the controls may no longer report the work they handed over, so the
    // window remembers it until a write succeeds.
    m_hasUnwrittenWork = hasWork && !failure.isEmpty();
    return failure;
}

void PageWindow::rememberFile(const QString& path) {
    const QFileInfo file(path);
    m_files[file.absoluteFilePath()] = {file.lastModified(), hashFile(path)};
}

// Copying, synchronising and the like may give the same content another time.
bool PageWindow::wasSavedElsewhere(const QString& path) const {
    // A file this window has neither read nor written, or one that is gone, doesn't count. The
    // content is hashed only when the time differs.
    const auto known = m_files.find(path);
    return known != m_files.end() && QFileInfo::exists(path) &&
           QFileInfo(path).lastModified() != known->time && hashFile(path) != known->hash;
}

bool PageWindow::saveForUser(QString path) {
    const QString question =
        QString("%1 was saved elsewhere after it was opened here.\n\nDo you want to replace it?")
            .arg(path);
    if (wasSavedElsewhere(path) &&
        QMessageBox::warning(this, m_page.title, question, QMessageBox::Yes | QMessageBox::Cancel,
                             QMessageBox::Cancel) != QMessageBox::Yes)
        return false;
    // Each failure leads to a choice of another place; cancelling gives an empty path, which ends
    // the loop with false. Only success changes the window's own path, which later saves use.
    while (!path.isEmpty()) {
        const QString failure = write(path);
        if (failure.isEmpty()) {
            m_path = path;
            return true;
        }
        QMessageBox::warning(this, m_page.title,
                             QString("%1 can't be saved: %2").arg(path, failure));
        path = QFileDialog::getSaveFileName(this, {}, path);
    }
    return false;
}

void PageWindow::remove(const QString& id) {
    std::erase_if(m_holders, [&id](const auto& holder) { return holder->id() == id; });
}

void PageWindow::after(int milliseconds, const QJSValue& function) {
    // The window is the timer's context, so a call still waiting when it is destroyed is dropped.
    QTimer::singleShot(milliseconds, this, [function] { reportScriptError(function.call()); });
}

void PageWindow::closeDialog() {
    QWidget* const menu = QApplication::activePopupWidget();
    if (QWidget* const open = menu ? menu : QApplication::activeModalWidget()) open->close();
}

void PageWindow::print(const QString& text) { QTextStream(stdout) << text << Qt::endl; }

void PageWindow::quit() {
    m_quits = true;
    // Closing waits for the event loop, so that the script which called this can return first.
    QTimer::singleShot(0, this, &QWidget::close);
}

void PageWindow::closeEvent(QCloseEvent* event) {
    // The event is accepted from the start, so returning closes the window without asking anybody.
    if (m_quits) return;
    // A script may remove controls meanwhile.
    std::vector<QPointer<ControlHolder>> holders;
    // Asking a control can run scripts that change the list of holders, so the loop goes over a
    // copy. A removed control leaves a null pointer, which counts as agreeing.
    for (const auto& holder : m_holders)
        holders.emplace_back(holder.get());
    expectSaving();
    // Stops at the first control that refuses; those after it aren't asked.
    const bool mayClose = std::ranges::all_of(
        holders, [](const auto& holder) { return !holder || holder->mayClose(); });
    const bool isDue = wasSavedMeanwhile();
    event->setAccepted(mayClose && mayLeave(isDue));
}

// All three must hold: a control reported a change since expectSaving, no write has succeeded
// since, and there is work that only the page holds.
bool PageWindow::wasSavedMeanwhile() const {
    return m_wasModifiedMeanwhile && isWindowModified() && hasWorkOfControls();
}

// When saving is due, the user has already decided in the control, so there is no second question
// unless the file was saved elsewhere or can't be written.
bool PageWindow::mayLeave(bool isDue) {
    return isDue ? saveForUser(m_path) : !isWindowModified() || offerToSave();
}

// Tries the page's own file, then its folder, then the user's documents, until a write succeeds.
// For plan.xml the name is "plan (not saved).xml", or "plan (not saved) 2.xml" if that exists, so
// no earlier copy is overwritten.
void PageWindow::keepWorkOfControls() {
    if (!isWindowModified() || !hasWorkOfControls()) return;
    if (!wasSavedElsewhere(m_path) && write(m_path).isEmpty()) return;
    const QFileInfo page(m_path);
    for (const QString& folder : {page.absolutePath(), platform::documentsFolder()}) {
        const QString title = folder + '/' + page.completeBaseName() + " (not saved)";
        QString path = title + ".xml";
        for (int number = 2; QFileInfo::exists(path); ++number)
            path = title + QString(" %1.xml").arg(number);
        if (write(path).isEmpty()) return;
    }
}

bool PageWindow::hasWorkOfControls() const {
    return m_hasUnwrittenWork || std::ranges::any_of(m_holders, &ControlHolder::hasWorkForPage);
}

bool PageWindow::offerToSave() {
    QString text = "The page has changed.\n\nDo you want to save it for everybody who opens it?";
    if (hasWorkOfControls()) text += " Otherwise what was saved in its documents is lost.";
    const auto answer = QMessageBox::question(
        this, m_page.title, text, QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel,
        QMessageBox::Save);
    // Cancel, or a save that came to nothing, keeps the window open.
    return answer == QMessageBox::Save ? saveForUser(m_path) : answer == QMessageBox::Discard;
}
