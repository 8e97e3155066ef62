/*
 * Implements the functions that plug-ins call and offers them in tables with versions. A plug-in
 * receives the core table in the handshake and asks its findTable for the others by name. Objects
 * reach a plug-in through lend, so its pointers hold until the outermost call into a plug-in ends,
 * whereas a Stream lives until the plug-in closes it. Functions that run inside attempt turn
 * exceptions into an error text, which waits in g_error for takeError.
 */
#include "hosts/reader/PlugIns.h"
#include "hosts/reader/ReaderWindow.h"

#include <QFile>
#include <QMessageBox>

#include <algorithm>
#include <cstring>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

namespace platform::pdf {

// Bytes with a reading position, which stays between 0 and the size because only readStream moves
// it, by the number of bytes copied. The data may be borrowed, as in openMemory.
struct Stream {
    QByteArray data;
    std::size_t position = 0;
};

} // namespace platform::pdf

namespace pdf = platform::pdf;

namespace {

// Shared by all plug-ins; empty means that there is no error.
std::string g_error;

/// Runs the reader's side of a call: what it throws becomes the plug-ins' last error, if there is
/// none yet, and the call returns a default value.
template <class Act>
auto attempt(Act act) -> decltype(act()) {
    try {
        return act();
    } catch (const std::exception& error) {
        if (g_error.empty()) g_error = error.what();
    }
    // That is null for a pointer, false for a bool and a value-initialised object for a struct. It
    // also compiles for an act that returns nothing, as in drawAppearance.
    return decltype(act())();
}

template <class Type>
Type& need(Type* object) {
    // Use this only inside attempt, which catches the exception before it can reach the plug-in.
    if (!object) throw std::invalid_argument("an object is missing");
    return *object;
}

// A null object comes back as a null pointer, so plug-ins see a missing value as null.
pdf::Object* lend(const QPDFObjectHandle& object) { return PlugIns::instance().lend(object); }

QPDFObjectHandle handleOf(const pdf::Object* object) {
    // The reverse of lend: a null pointer becomes the null object, which callers can question
    // without a check of their own.
    return object ? object->handle : QPDFObjectHandle::newNull();
}

// Core

struct Atoms {
    // An atom is the index of its text in texts, and this map leads back from text to atom. The
    // two grow together in atomOf and nothing is removed, so an atom keeps its meaning until the
    // program ends.
    std::map<std::string, pdf::Atom> numbers;
    std::vector<std::string> texts;
};

Atoms& atoms() {
    static Atoms atoms;
    return atoms;
}

pdf::Atom atomOf(const char* text) {
    const auto next = pdf::Atom(atoms().texts.size());
    // If the text is known, try_emplace changes nothing and gives the earlier number. The first
    // new text gets 0, the next 1.
    const auto [found, isNew] = atoms().numbers.try_emplace(text, next);
    if (isNew) atoms().texts.push_back(text);
    return found->second;
}

const char* textOf(pdf::Atom atom) {
    return atom < atoms().texts.size() ? atoms().texts[atom].c_str() : nullptr;
}

// Fetching the error also clears it, so a second call returns false.
bool takeError(char* text, std::size_t size) {
    const std::string error = std::exchange(g_error, {});
    // copy returns the number of characters written, which is where the closing zero belongs: with
    // a size of 4, the text missing becomes mis. With size 0 nothing is written, but the error is
    // gone all the same.
    if (size > 0) text[error.copy(text, size - 1)] = 0;
    return !error.empty();
}

// Files and streams

pdf::Stream* openFile(const char* path) {
    return attempt([&]() -> pdf::Stream* {
        QFile file(QString::fromUtf8(path));
        if (!file.open(QIODevice::ReadOnly))
            throw std::runtime_error(
                QStringLiteral("%1: %2").arg(file.fileName(), file.errorString()).toStdString());
        // The whole file is read now, so the stream doesn't depend on the QFile, which closes on
        // return. The plug-in owns the stream and must close it.
        return new pdf::Stream{file.readAll()};
    });
}

pdf::Stream* openMemory(const void* data, std::size_t size) {
    // fromRawData doesn't copy: the caller's memory must stay in place and unchanged until the
    // stream is closed.
    return new pdf::Stream{
        QByteArray::fromRawData(static_cast<const char*>(data), qsizetype(size))};
}

std::size_t sizeOf(pdf::Stream* stream) { return stream ? std::size_t(stream->data.size()) : 0; }

std::size_t readStream(pdf::Stream* stream, void* buffer, std::size_t size) {
    // With 10 bytes, position 8 and a size of 4, two bytes are copied and the position becomes 10.
    // The next call returns 0, which marks the end.
    const std::size_t count = std::min(size, sizeOf(stream) - stream->position);
    std::memcpy(buffer, stream->data.constData() + stream->position, count);
    stream->position += count;
    return count;
}

// Ends the streams from openFile, openMemory and openData, which are created with new. Null does
// nothing.
void closeStream(pdf::Stream* stream) { delete stream; }

// Objects

pdf::ObjectKind kindOf(pdf::Object* object) {
    // A null pointer is of the kind Null, and so is whatever fits none of the tests. Integers and
    // reals share one kind.
    QPDFObjectHandle handle = handleOf(object);
    return handle.isBool()                         ? pdf::ObjectKind::Boolean
           : handle.isInteger() || handle.isReal() ? pdf::ObjectKind::Number
           : handle.isName()                       ? pdf::ObjectKind::Name
           : handle.isString()                     ? pdf::ObjectKind::String
           : handle.isArray()                      ? pdf::ObjectKind::Array
           : handle.isDictionary()                 ? pdf::ObjectKind::Dictionary
           : handle.isStream()                     ? pdf::ObjectKind::Stream
                                                   : pdf::ObjectKind::Null;
}

QPDFObjectHandle dictionaryIn(const pdf::Object* object) {
    QPDFObjectHandle handle = handleOf(object);
    // A stream keeps its entries in a dictionary of its own, so getEntry and putEntry work on
    // streams as well.
    return handle.isStream() ? handle.getDict() : handle;
}

pdf::Object* getEntry(pdf::Object* dictionary, const char* key) {
    return attempt([&]() -> pdf::Object* {
        QPDFObjectHandle entries = dictionaryIn(dictionary);
        // Asking in vain is no error: a missing key, or an object without entries, gives null and
        // leaves g_error alone. putEntry, in contrast, reports a missing object.
        if (!key || !entries.isDictionary()) return nullptr;
        return lend(entries.getKey(std::string("/") + key));
    });
}

bool putEntry(pdf::Object* dictionary, const char* key, pdf::Object* value) {
    return attempt([&] {
        // Handles share the object they refer to, so the change reaches the document although
        // dictionaryIn returns a handle by value. Keys come without the slash: Rect becomes /Rect.
        dictionaryIn(&need(dictionary)).replaceKey(std::string("/") + key, need(value).handle);
        return true;
    });
}

bool appendItem(pdf::Object* array, pdf::Object* value) {
    return attempt([&] {
        need(array).handle.appendItem(need(value).handle);
        return true;
    });
}

pdf::Atom nameOf(pdf::Object* name) {
    QPDFObjectHandle handle = handleOf(name);
    // The slash is skipped, so /Highlight gives the same atom as atomOf for Highlight and can be
    // compared with it.
    return handle.isName() ? atomOf(handle.getName().c_str() + 1) : pdf::kNoAtom;
}

const char* stringOf(pdf::Object* string) {
    if (!handleOf(string).isString()) return nullptr;
    // The text is kept in the lent object, because the plug-in gets only a pointer. It holds until
    // the outermost call ends or the same string is asked for again.
    string->text = string->handle.getUTF8Value();
    return string->text.c_str();
}

pdf::Stream* openData(pdf::Object* stream) {
    return attempt([&] {
        // The filters are undone here, and one that qpdf can't undo at this level throws, which
        // gives null and an error. The bytes are copied because the buffer ends with this
        // function.
        const std::shared_ptr<Buffer> data = need(stream).handle.getStreamData(qpdf_dl_specialized);
        return new pdf::Stream{QByteArray(reinterpret_cast<const char*>(data->getBuffer()),
                                          qsizetype(data->getSize()))};
    });
}

pdf::Object* newName(const char* text) {
    return lend(QPDFObjectHandle::newName(std::string("/") + text));
}

pdf::Object* newInteger(std::int64_t value) { return lend(QPDFObjectHandle::newInteger(value)); }

pdf::Object* newArray() { return lend(QPDFObjectHandle::newArray()); }

pdf::Object* newDictionary() { return lend(QPDFObjectHandle::newDictionary()); }

pdf::Object* newStream(pdf::Document* document, pdf::Stream* data, pdf::Object* attributes) {
    return attempt([&] {
        // The data is copied from its beginning, whatever the reading position, and the plug-in
        // still has to close its stream. The bytes go in as they are, so a filter named in the
        // attributes must match them.
        QPDFObjectHandle stream =
            QPDFObjectHandle::newStream(&need(document).objects, need(data).data.toStdString());
        stream.replaceDict(need(attributes).handle);
        return lend(stream);
    });
}

pdf::Object* shareObject(pdf::Document* document, pdf::Object* object) {
    // An indirect object has a number in the document, so several places can refer to the same
    // one.
    return attempt(
        [&] { return lend(need(document).objects.makeIndirectObject(need(object).handle)); });
}

// Pages and annotations

pdf::Document* documentOf(pdf::Page* page) { return page ? page->document : nullptr; }

bool isValid(pdf::Document* document, pdf::Annotation annotation) {
    return document && document->dictionaryOf(annotation).isDictionary();
}

pdf::PageRect rectOf(pdf::Document* document, pdf::Annotation annotation) {
    // On an error the plug-in gets a value-initialised rectangle, so only takeError tells the
    // failure apart.
    return attempt([&] { return need(document).rectOf(annotation); });
}

std::int32_t indexOf(pdf::Page* page, pdf::Annotation annotation) {
    return page ? page->indexOf(annotation) : -1;
}

pdf::Object* dictionaryOf(pdf::Document* document, pdf::Annotation annotation) {
    return attempt([&] { return lend(need(document).dictionaryOf(annotation)); });
}

pdf::Annotation addAnnotation(pdf::Page* page, pdf::Atom subtype, pdf::PageRect rect) {
    // textOf gives null for an unknown atom; need turns that into an error before the page is
    // touched.
    return attempt([&] { return need(page).add(&need(textOf(subtype)), rect); });
}

bool removeAnnotation(pdf::Page* page, pdf::Annotation annotation) {
    return attempt([&] { return need(page).remove(annotation); });
}

bool putBackAnnotation(pdf::Page* page, pdf::Annotation annotation, std::int32_t index) {
    return attempt([&] { return need(page).putBack(annotation, index); });
}

pdf::Annotation annotationAt(pdf::Page* page, std::int32_t index) {
    const std::vector<pdf::Annotation> all =
        page ? page->annotations() : std::vector<pdf::Annotation>();
    // A negative index becomes a huge unsigned number and fails the comparison, as does one past
    // the end. Either way the result is the default Annotation, which stands for none.
    return std::size_t(index) < all.size() ? all[std::size_t(index)] : pdf::Annotation();
}

std::int32_t numberOf(pdf::Page* page) {
    const auto& pages = page->document->pages;
    const auto isMeant = [page](const pdf::Page& each) { return &each == page; };
    // Pages are told apart by address, so the page must be an element of its document's pages.
    // Numbers count from 1: the first page, at index 0, gives 1.
    return std::int32_t(std::ranges::find_if(pages, isMeant) - pages.begin()) + 1;
}

// Windows

pdf::Menu* findMenu(const char* name) {
    return ReaderWindow::instance().findMenu(QString::fromUtf8(name));
}

bool addMenuItem(pdf::Menu* menu, const char* title, const char* name, std::int32_t position,
                 void (*execute)()) {
    if (!menu) return false;
    auto* action = new QAction(QString::fromUtf8(title), menu);
    action->setObjectName(QString::fromUtf8(name));
    // The call goes through PlugIns, so objects lent while the command runs are released when it
    // ends. The action belongs to the menu and is deleted with it.
    QObject::connect(action, &QAction::triggered, menu,
                     [execute] { PlugIns::instance().call(execute); });
    // With three entries, position 1 puts the new one before the second. For a position out of
    // range value gives null, and insertAction then appends.
    menu->insertAction(menu->actions().value(position), action);
    return true;
}

void showNote(const char* text) {
    QMessageBox::information(&ReaderWindow::instance(), {}, QString::fromUtf8(text));
}

pdf::ViewRect viewRectOf(const QRect& rect) {
    // Right and bottom lie just outside the rectangle, unlike in QRect: left 10 and width 5 give
    // 15, where QRect::right() is 14. drawAppearance relies on this when it subtracts to get the
    // size back.
    return {rect.left(), rect.top(), rect.left() + rect.width(), rect.top() + rect.height()};
}

void drawAppearance(pdf::PageView* view, pdf::Object* appearance, pdf::ViewRect rect) {
    attempt([&] {
        // An appearance that is null or not a stream is passed over without an error.
        if (handleOf(appearance).isStream())
            view->drawAppearance(appearance->handle,
                                 {QPoint(rect.left, rect.top),
                                  QSize(rect.right - rect.left, rect.bottom - rect.top)});
    });
}

// What plug-ins ask for by name.

const void* findTable(pdf::Atom name, std::uint32_t version);

// This table contains findTable and findTable lists this table, hence the declaration before it.
constexpr pdf::Core kCore = {.version = pdf::Core::kVersion,
                             .atomOf = atomOf,
                             .textOf = textOf,
                             .findTable = findTable,
                             .takeError = takeError};

constexpr pdf::AcroSupport kSupport = {.version = pdf::AcroSupport::kVersion,
                                       .openFile = openFile,
                                       .openMemory = openMemory,
                                       .sizeOf = sizeOf,
                                       .read = readStream,
                                       .close = closeStream};

constexpr pdf::Cos kCos = {.version = pdf::Cos::kVersion,
                           .kindOf = kindOf,
                           .get = getEntry,
                           .put = putEntry,
                           .append = appendItem,
                           .nameOf = nameOf,
                           .textOf = stringOf,
                           .openData = openData,
                           .newName = newName,
                           .newInteger = newInteger,
                           .newArray = newArray,
                           .newDictionary = newDictionary,
                           .newStream = newStream,
                           .share = shareObject};

constexpr pdf::PDModel kModel = {.version = pdf::PDModel::kWithAnnotations,
                                 .documentOf = documentOf,
                                 .isValid = isValid,
                                 .rectOf = rectOf,
                                 .indexOf = indexOf,
                                 .dictionaryOf = dictionaryOf,
                                 .add = addAnnotation,
                                 .remove = removeAnnotation,
                                 .numberOf = numberOf,
                                 .putBack = putBackAnnotation,
                                 .annotationAt = annotationAt};

// Lambdas without captures serve as plain function pointers. Procedures and handlers are stored as
// pointers, so a plug-in must keep its handler in place as long as the reader may use it.
// invalidate ignores the rectangle and has the whole view drawn again; addUndoStep ignores the
// document, since the window has only one.
constexpr pdf::AcroView kView = {
    .version = pdf::AcroView::kVersion,
    .onPageViewChanging =
        [](auto notify) { PlugIns::instance().pageViewChanging.push_back(notify); },
    .onDocumentOpened = [](auto notify) { PlugIns::instance().documentOpened.push_back(notify); },
    .onDocumentClosing = [](auto notify) { PlugIns::instance().documentClosing.push_back(notify); },
    .registerHandler = [](auto handler) { PlugIns::instance().handlers.push_back(handler); },
    .findMenu = findMenu,
    .addMenuItem = addMenuItem,
    .showNote = showNote,
    .pageOf = [](pdf::PageView* view) { return view->page(); },
    .windowOf = [](pdf::PageView* view) { return std::uintptr_t(view->viewport()->winId()); },
    .apertureOf = [](pdf::PageView* view) { return viewRectOf(view->aperture()); },
    .toView = [](pdf::PageView* view,
                 pdf::PageRect rect) { return viewRectOf(view->toView(rect)); },
    .drawAppearance = drawAppearance,
    .invalidate = [](pdf::PageView* view, pdf::ViewRect) { view->invalidate(); },
    .setDefaultCursor = [](pdf::PageView* view) { view->viewport()->unsetCursor(); },
    .addUndoStep = [](pdf::Document*, const pdf::UndoHandler* handler,
                      void* record) { ReaderWindow::instance().addUndoStep(handler, record); },
};

constexpr pdf::PDSRead kContent = {.version = pdf::PDSRead::kVersion};

constexpr pdf::ASExtra kExtra = {
    .version = pdf::ASExtra::kVersion,
    .setText = [](pdf::Text* text, const char* value) { text->value = QString::fromUtf8(value); }};

const void* findTable(pdf::Atom name, std::uint32_t version) {
    struct Entry {
        const char* name;
        std::uint32_t version;
        const void* table;
    };
    // The tables have different types, so they are handed out as untyped pointers; the name tells
    // the plug-in which type to cast to.
    static constexpr Entry tables[] = {
        {pdf::Core::kName, kCore.version, &kCore},
        {pdf::AcroSupport::kName, kSupport.version, &kSupport},
        {pdf::Cos::kName, kCos.version, &kCos},
        {pdf::PDModel::kName, kModel.version, &kModel},
        {pdf::AcroView::kName, kView.version, &kView},
        {pdf::PDSRead::kName, kContent.version, &kContent},
        {pdf::ASExtra::kName, kExtra.version, &kExtra},
    };
    // A table also serves those who ask for a lower version: one of version 3 is given for 2 but
    // not for 4. Functions in a table must therefore keep their places when it grows.
    for (const Entry& entry : tables)
        if (name == atomOf(entry.name) && version <= entry.version) return entry.table;
    return nullptr;
}

} // namespace

// The one way to these tables from outside: PlugIns::load passes its address in the handshake.
const pdf::Core& coreTable() { return kCore; }
