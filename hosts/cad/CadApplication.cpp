/*
 * Acts as the CAD program towards its add-ins. Each connected add-in gets a cookie, under which it
 * registers a callback target, menu items and file types; the program later calls that target by
 * the names of its members. The target has to be set before an item or a file type is used,
 * because it is looked up only then. Menus and file types belong to a type of document, so the
 * active document decides which of them are offered.
 */
#include "hosts/cad/CadApplication.h"

#include "platform/Prompts.h"
#include "platform/Registry.h"

#include <QApplication>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QStatusBar>

using platform::InvokeKind;
using platform::RegistryKey;
using platform::cad::AddIn;
using platform::cad::DocumentType;

// m_statusBar is initialized from m_window, which must therefore stay declared before it.
CadApplication::CadApplication(QMainWindow* window) : m_window(window) {}

CadApplication::~CadApplication() {
    // The members still exist here, so an add-in can take back its menus and targets while it is
    // disconnected. The cast holds because connectAddIns stores nothing but objects that passed
    // it.
    for (const auto& [cookie, addIn] : m_addIns) {
        bool disconnected = false;
        dynamic_cast<AddIn&>(*addIn).disconnect(disconnected);
    }
}

void CadApplication::connectAddIns() {
    const RegistryKey known = RegistryKey::localMachine().subkey("SOFTWARE\\Blockara\\AddIns");
    const RegistryKey wanted =
        RegistryKey::currentUser().subkey("SOFTWARE\\Blockara\\AddInsStartup");
    std::int32_t cookie = 0;
    for (const QString& classId : known.subkeyNames()) {
        // The machine lists the add-ins, the user's key says which of them to start; a missing
        // number counts as 0, which means no.
        if (wanted.subkey(classId).number({}).value_or(0) == 0) continue;
        const auto object = platform::createObject<platform::Dispatch>(classId);
        auto* const addIn = dynamic_cast<AddIn*>(object.get());
        if (!addIn) continue;
        // Stored before connecting, so the object is held under its cookie during the call. A
        // refused cookie isn't given to the next add-in: if the second of three refuses, 1 and 3
        // remain.
        m_addIns[++cookie] = object;
        bool connected = false;
        addIn->connect(*this, cookie, connected);
        if (!connected) m_addIns.erase(cookie);
    }
}

platform::InvokeResult CadApplication::call(const QString& member, const QVariantList& arguments) {
    // Goes by ascending cookies; the first target that knows the name answers, even if its call
    // fails.
    for (const auto& [cookie, target] : m_targets)
        if (target->idOfName(member))
            return target->invokeByName(member, InvokeKind::Call, arguments);
    return {platform::Status::MemberNotFound};
}

void CadApplication::setActiveDocument(platform::cad::Document* document) {
    m_document = document;
    showMenus();
}

void CadApplication::saveAs() {
    std::vector<SaveAsType> types;
    QString filter;
    for (const SaveAsType& known : m_saveAsTypes) {
        // `types` and the filter grow in step, so that the index of the chosen filter finds its
        // type. The copies also stay valid if add-ins change m_saveAsTypes while the dialog is
        // open.
        if (known.document != documentType()) continue;
        types.push_back(known);
        filter += known.type.description + QStringLiteral("|*.") + known.type.extension + '|';
    }
    if (types.empty()) return;
    const platform::FileAnswer answer =
        platform::askForFile({.task = platform::FileTask::Save,
                              .filter = filter,
                              .defaultExtension = types.front().type.extension,
                              .owner = m_window});
    const QString path = answer.path();
    if (path.isEmpty()) return;
    // The index of the filter counts from 1.
    const SaveAsType& chosen = types.at(std::size_t(answer.filterIndex - 1));
    const platform::Status status =
        m_targets.at(chosen.cookie)
            ->invokeByName(chosen.type.callback, InvokeKind::Call, {path})
            .status;
    if (!platform::succeeded(status)) platform::tell(path + QStringLiteral(" couldn't be saved."));
}

QString CadApplication::programFolder() const { return QApplication::applicationDirPath(); }

// The target isn't owned, so an add-in has to pass null before its target goes away.
void CadApplication::setCallbackTarget(std::int32_t cookie, platform::Dispatch* target) {
    if (target)
        m_targets[cookie] = target;
    else
        m_targets.erase(cookie);
}

void CadApplication::addSaveAsType(std::int32_t cookie, DocumentType type,
                                   const platform::cad::SaveAsType& saved) {
    m_saveAsTypes.push_back({cookie, type, saved});
}

void CadApplication::removeSaveAsType(std::int32_t cookie, DocumentType type,
                                      const platform::cad::SaveAsType& saved) {
    // Description and extension aren't compared: every entry of this add-in with the same document
    // type and callback goes.
    std::erase_if(m_saveAsTypes, [&](const SaveAsType& known) {
        return known.cookie == cookie && known.document == type &&
               known.type.callback == saved.callback;
    });
}

void CadApplication::addMenu(DocumentType type, const QString& title, std::int32_t position) {
    if (!m_window) return;
    // The same title may exist once for each type of document; adding it again changes nothing.
    auto& menu = m_menus[{type, title}];
    if (menu) return;
    menu = std::make_unique<QMenu>(title);
    // Hidden menus count for the position, too. One outside of the list gives a null action,
    // before which Qt appends the menu at the end.
    m_window->menuBar()->insertMenu(m_window->menuBar()->actions().value(position), menu.get());
    showMenus();
}

void CadApplication::addMenuItem(std::int32_t cookie, DocumentType type,
                                 const platform::cad::MenuItem& item) {
    // "Export@Tools" puts the item "Export" into the menu "Tools". Without a window no menu was
    // made, so the item is dropped.
    const auto menu = m_menus.find({type, item.text.section('@', 1)});
    if (menu == m_menus.end()) return;
    QAction* const action = menu->second->addAction(item.text.section('@', 0, 0));
    action->setStatusTip(item.hint);
    // Cookie and item are captured by value, but the target is looked up at each click, so a
    // replaced one is respected.
    QObject::connect(action, &QAction::triggered, action, [=, this] {
        m_targets.at(cookie)->invokeByName(item.callback, InvokeKind::Call);
    });
    QObject::connect(menu->second.get(), &QMenu::aboutToShow, action, [=, this] {
        // Asked each time the menu opens; an answer other than 1 disables the item.
        const auto answer = m_targets.at(cookie)->invokeByName(item.enableMethod, InvokeKind::Call);
        action->setEnabled(answer.value.toInt() == 1);
    });
}

void CadApplication::removeMenu(DocumentType type, const QString& title) {
    // Deleting the menu also takes it off the menu bar and ends its items with their connections.
    m_menus.erase({type, title});
}

void CadApplication::StatusBar::setText(const QString& shown) {
    // Kept before the window is checked, as statusText() must work without one.
    text = shown;
    if (!window) return;
    window->statusBar()->showMessage(text);
    // The program is busy until the add-in is done.
    window->statusBar()->repaint();
}

DocumentType CadApplication::documentType() const {
    return m_document ? m_document->type() : DocumentType::None;
}

void CadApplication::showMenus() {
    // Without a document the type is None, which hides the menus of all other types.
    for (const auto& [key, menu] : m_menus)
        menu->menuAction()->setVisible(key.first == documentType());
}
