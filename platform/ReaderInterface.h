#pragma once

#include <cstddef>
#include <cstdint>

/// How a PDF reader and its plug-ins call each other. A plug-in exports `PlugInMain` and fetches
/// the reader's functions in tables, by name and version. Everything runs on the reader's
/// user-interface thread; texts are UTF-8.
///
/// A reader's function that fails returns null, false, 0 or nothing drawn, and leaves the reason
/// for `Core::takeError`. Null arguments make it fail, so that a plug-in may check the last result
/// only.
extern "C" {
namespace platform::pdf {

/// A text as a number: equal texts give equal atoms.
using Atom = std::uint32_t;
constexpr Atom kNoAtom = Atom(-1);

// The reader's objects. Documents, pages and page views live until the document closes, menus as
// long as the reader.
struct Document;
struct Page;
struct PageView;
struct Menu;
/// A number, name, text, array, dictionary or stream of a PDF file. Valid until the plug-in's
/// procedure returns to the reader; null stands for the null object.
struct Object;
/// Bytes that are read once, from the start to the end.
struct Stream;
/// A text that a procedure of the plug-in fills for the reader.
struct Text;

/// The number and generation of its dictionary; both are 0 where there is none. One that was
/// removed from its page stays valid until the document closes, so that undo steps can refer to it.
struct Annotation {
    std::uint32_t number = 0;
    std::uint32_t generation = 0;

    bool operator==(const Annotation&) const = default;
};

/// In points, from the page's lower left corner up.
struct PageRect {
    double left = 0;
    double bottom = 0;
    double right = 0;
    double top = 0;
};

/// In pixels, downwards. A page view's own rectangles start where its page does, seen or not; those
/// of its window start at the aperture, the part of the page view that the window shows.
struct ViewRect {
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t right = 0;
    std::int32_t bottom = 0;
};

struct Core {
    static constexpr char kName[] = "Core";
    static constexpr std::uint32_t kVersion = 0x50000;

    std::uint32_t version;
    Atom (*atomOf)(const char* text);
    /// Null for a number that is no atom.
    const char* (*textOf)(Atom atom);
    /// The table of that name, if the reader has that version or one that replaces it.
    const void* (*findTable)(Atom name, std::uint32_t version);
    /// Forgets the first failure since the last call and gives its text, cut to the size. False
    /// when there was none.
    bool (*takeError)(char* text, std::size_t size);
};

struct AcroSupport {
    static constexpr char kName[] = "AcroSupport";
    static constexpr std::uint32_t kVersion = 0x60000;

    std::uint32_t version;
    Stream* (*openFile)(const char* path);
    /// The memory must stay until the stream is closed.
    Stream* (*openMemory)(const void* data, std::size_t size);
    std::size_t (*sizeOf)(Stream* stream);
    /// How many bytes were read: 0 at the end.
    std::size_t (*read)(Stream* stream, void* buffer, std::size_t size);
    void (*close)(Stream* stream);
};

enum class ObjectKind : std::int32_t {
    Null,
    Boolean,
    Number,
    Name,
    String,
    Array,
    Dictionary,
    Stream
};

struct Cos {
    static constexpr char kName[] = "Cos";
    static constexpr std::uint32_t kVersion = 0x60000;

    std::uint32_t version;
    ObjectKind (*kindOf)(Object* object);
    /// Of a dictionary, or of a stream's dictionary. Null when it has no such entry, which is no
    /// failure; nor is it to ask null.
    Object* (*get)(Object* dictionary, const char* key);
    bool (*put)(Object* dictionary, const char* key, Object* value);
    bool (*append)(Object* array, Object* value);
    Atom (*nameOf)(Object* name);
    /// Stays as long as the object.
    const char* (*textOf)(Object* string);
    /// The decoded data of a stream.
    Stream* (*openData)(Object* stream);

    Object* (*newName)(const char* text);
    Object* (*newInteger)(std::int64_t value);
    Object* (*newArray)();
    Object* (*newDictionary)();
    /// Reads all data at once; the attributes become the stream's dictionary.
    Object* (*newStream)(Document* document, Stream* data, Object* attributes);
    /// The object as one that others refer to, so that it may stand in several places.
    Object* (*share)(Document* document, Object* object);
};

struct PDModel {
    static constexpr char kName[] = "PDModel";
    static constexpr std::uint32_t kVersion = 0x60000;

    std::uint32_t version;
    Document* (*documentOf)(Page* page);
    bool (*isValid)(Document* document, Annotation annotation);
    PageRect (*rectOf)(Document* document, Annotation annotation);
    /// -1 when the annotation isn't on the page.
    std::int32_t (*indexOf)(Page* page, Annotation annotation);
    Object* (*dictionaryOf)(Document* document, Annotation annotation);
    /// On top of the others. The reader gives it a name of its own.
    Annotation (*add)(Page* page, Atom subtype, PageRect rect);
    bool (*remove)(Page* page, Annotation annotation);
    /// From 1. Readers have it since this version of the table.
    static constexpr std::uint32_t kWithPageNumbers = 0x60001;
    std::int32_t (*numberOf)(Page* page);
    /// Puts one that was removed back on its page, before the one that has that index now. Readers
    /// have it since this version of the table.
    static constexpr std::uint32_t kWithReturn = 0x60002;
    bool (*putBack)(Page* page, Annotation annotation, std::int32_t index);
    /// The one that has that index, of any type; none beyond the end. Readers have it since this
    /// version of the table.
    static constexpr std::uint32_t kWithAnnotations = 0x60003;
    Annotation (*annotationAt)(Page* page, std::int32_t index);
};

/// User actions on a selected annotation.
enum class Operation : std::int32_t { Delete };

/// What a plug-in does for the annotations of its type. The first argument is always the handler.
struct AnnotationHandler {
    /// The subtype of its annotations.
    Atom (*getType)(const AnnotationHandler*);
    /// The type's name for the user.
    const char* (*getName)(const AnnotationHandler*);
    /// Annotations of a higher layer are drawn later.
    double (*getLayer)(const AnnotationHandler*, PageView*, Annotation);
    ViewRect (*getViewBox)(const AnnotationHandler*, PageView*, Annotation);
    void (*draw)(const AnnotationHandler*, PageView*, Annotation);
    /// True when the reader has nothing more to do for this click. The place is the page view's.
    bool (*click)(const AnnotationHandler*, PageView*, Annotation, std::int32_t x, std::int32_t y,
                  std::uint32_t modifiers, std::int32_t count);
    /// The pointer is over the annotation. True when the handler has set the cursor.
    bool (*adjustCursor)(const AnnotationHandler*, PageView*, Annotation);
    void (*addedToSelection)(const AnnotationHandler*, PageView*, Annotation);
    void (*removedFromSelection)(const AnnotationHandler*, PageView*, Annotation);
    /// Before the reader does it. True when the handler has done it in the reader's place.
    bool (*operate)(const AnnotationHandler*, PageView*, Annotation, Operation);
};

/// Steps of the reader's undo list that a plug-in has made. The argument is the plug-in's record.
struct UndoHandler {
    const char* name;
    bool (*canUndo)(void*);
    /// False leaves the step where it was.
    bool (*undo)(void*);
    bool (*canRedo)(void*);
    bool (*redo)(void*);
    void (*getUndoTitle)(void*, Text*);
    void (*getRedoTitle)(void*, Text*);
    /// The reader has dropped the step.
    void (*free)(void*);
};

struct AcroView {
    static constexpr char kName[] = "AcroView";
    static constexpr std::uint32_t kVersion = 0x60000;

    std::uint32_t version;
    /// Another page, place or scale: the page view is drawn again afterwards.
    void (*onPageViewChanging)(void (*notify)(PageView*));
    void (*onDocumentOpened)(void (*notify)(Document*));
    void (*onDocumentClosing)(void (*notify)(Document*));
    /// Kept, not copied.
    void (*registerHandler)(const AnnotationHandler* handler);

    Menu* (*findMenu)(const char* name);
    /// A position beyond the end is the end.
    bool (*addMenuItem)(Menu* menu, const char* title, const char* name, std::int32_t position,
                        void (*execute)());
    /// Shows a text with an OK button, and waits for it.
    void (*showNote)(const char* text);

    Page* (*pageOf)(PageView* view);
    /// The number by which the window system knows its window; 0 without one.
    std::uintptr_t (*windowOf)(PageView* view);
    ViewRect (*apertureOf)(PageView* view);
    ViewRect (*toView)(PageView* view, PageRect rect);
    /// Only while the handler draws. Null draws nothing.
    void (*drawAppearance)(PageView* view, Object* appearance, ViewRect rect);
    void (*invalidate)(PageView* view, ViewRect rect);
    void (*setDefaultCursor)(PageView* view);

    /// The reader owns the record until it calls `free`. Not while a step is undone or redone.
    void (*addUndoStep)(Document* document, const UndoHandler* handler, void* record);
};

struct PDSRead {
    static constexpr char kName[] = "PDSRead";
    static constexpr std::uint32_t kVersion = 0x60000;

    std::uint32_t version;
};

struct ASExtra {
    static constexpr char kName[] = "ASExtra";
    static constexpr std::uint32_t kVersion = 0x60000;

    std::uint32_t version;
    void (*setText)(Text* text, const char* value);
};

/// Where a plug-in's developer reads what it does. Readers needn't have it.
struct DebugWindow {
    static constexpr char kName[] = "ADBE:DebugWindow";
    static constexpr std::uint32_t kVersion = 1;

    std::uint32_t version;
    void (*write)(const char* line);
};

/// What the plug-in tells the reader of itself. The reader calls the four in this order, the last
/// when it ends; false from one of the others unloads the plug-in.
struct PlugIn {
    Atom name;
    bool (*exportTables)();
    bool (*importAndRegister)();
    bool (*initialise)();
    bool (*unload)();
};

constexpr std::uint32_t kHandshakeVersion = 0x20000;

struct Handshake {
    std::uint32_t version;
    const Core* core;
    /// Filled by the set-up.
    bool (*introduce)(std::uint32_t version, PlugIn* plugIn);
};

/// False when the reader lacks what the plug-in needs.
using SetUp = bool (*)(std::uint32_t version, Handshake* handshake);

/// The type of `PlugInMain`: the plug-in answers the highest handshake version that both know.
using PlugInEntry = bool (*)(std::uint32_t offered, std::uint32_t* version, SetUp* setUp);

} // namespace platform::pdf
}
