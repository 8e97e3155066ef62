#pragma once

// Objects that another program creates by name, calls by name and listens to. A library describes
// its members with platform/DispatchTable.h and its classes with platform/ClassModule.h.

#include <QColor>
#include <QRect>
#include <QStringList>
#include <QUrl>
#include <QVariant>

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

class QPainter;
class QWidget;

namespace platform {

/// The outcome of a call. Failures are negative.
enum class Status : std::int32_t {
    Ok = 0,
    /// Succeeded, but the answer is no or there was nothing to do.
    False = 1,
    Failed = -1,
    OutOfMemory = -2,
    MemberNotFound = -3,
    BadParameterCount = -4,
    TypeMismatch = -5,
    ClassNotRegistered = -6,
    ClassNotAvailable = -7,
    LibraryNotLoaded = -8,
    NotImplemented = std::int32_t(0x80004001),
    TypeLibraryNotRegistered = std::int32_t(0x80040200),
    ClassRegistrationFailed = std::int32_t(0x80040201),
};

constexpr bool succeeded(Status status) { return std::int32_t(status) >= 0; }

enum class ValueType { Void, Bool, Short, Long, UnsignedLong, Float, Double, Text, Bytes };

/// Converts as a script expects: texts are read as numbers in the C locale, fractions are rounded
/// to the nearest integer (ties to even), true counts as -1, an empty value as 0 or "". Returns
/// nothing when the value is not of that type's kind or is out of its range.
std::optional<QVariant> convertValue(const QVariant& value, ValueType type);

struct ParameterInfo {
    QString name;
    ValueType type = ValueType::Void;
};

struct MemberInfo {
    enum class Kind { Method, Property, Event };

    std::int32_t id = 0;
    QString name;
    Kind kind = Kind::Method;
    /// A method's result or a property's value.
    ValueType type = ValueType::Void;
    std::vector<ParameterInfo> parameters;
    QString help;
    /// Can be called, but is not offered by browsers of the interface.
    bool hidden = false;
};

/// What an interface offers: members and events by id, and the constants of its enumerations.
struct TypeInfo {
    using Enumeration = std::vector<std::pair<QString, std::int32_t>>;

    std::map<std::int32_t, MemberInfo> members;
    std::map<std::int32_t, MemberInfo> events;
    std::map<QString, Enumeration> enumerations;
};

enum class InvokeKind { Get, Put, Call };

struct InvokeResult {
    Status status = Status::Ok;
    QVariant value = {};
    /// With TypeMismatch, the position of the argument that could not be converted.
    int badArgument = -1;
};

/// The base of all that a class factory creates; its interfaces are found by dynamic cast.
class AutomationObject {
public:
    virtual ~AutomationObject() = default;
};

/// An object whose members are reached by name or id. Calls may be re-entrant; the caller holds a
/// reference to the object for the length of a call.
class Dispatch : public AutomationObject {
public:
    /// Case is ignored.
    virtual std::optional<std::int32_t> idOfName(const QString& name) const = 0;
    /// Put takes the new value as its one argument. Call also reads a property.
    virtual InvokeResult invoke(std::int32_t id, InvokeKind kind,
                                const QVariantList& arguments) = 0;
    virtual const TypeInfo& typeInfo() const = 0;

    InvokeResult invokeByName(const QString& name, InvokeKind kind,
                              const QVariantList& arguments = {}) {
        const auto id = idOfName(name);
        return id ? invoke(*id, kind, arguments) : InvokeResult{Status::MemberNotFound};
    }
};

class EventSink {
public:
    virtual ~EventSink() = default;
    /// The handler answers through the arguments that the event declares for that.
    virtual void onEvent(std::int32_t id, QVariantList& arguments) = 0;
};

/// The sinks that listen to one object. A sink unsubscribes before it is destroyed.
class EventSource {
public:
    /// Returns the cookie of the subscription, never 0.
    std::uint32_t subscribe(EventSink& sink);
    bool unsubscribe(std::uint32_t cookie);
    bool hasSinks() const { return !m_sinks->empty(); }

    /// Calls the sinks in the order of subscription and returns the arguments as they left them. A
    /// handler may subscribe, unsubscribe, fire again or destroy this source.
    QVariantList fire(std::int32_t id, QVariantList arguments = {}) const;

    EventSource() = default;
    ~EventSource() { m_sinks->clear(); }
    EventSource(const EventSource&) = delete;
    EventSource& operator=(const EventSource&) = delete;

private:
    using Sinks = std::map<std::uint32_t, EventSink*>;
    std::shared_ptr<Sinks> m_sinks = std::make_shared<Sinks>();
    std::uint32_t m_lastCookie = 0;
};

/// The settings of a control as its container stores them. Case is ignored in names.
class PropertyBag {
public:
    using Entry = std::pair<QString, QVariant>;

    /// The version that wrote the entries. Pages written by hand have none: all their entries
    /// count.
    std::optional<std::uint32_t> version;

    /// Nothing when the entry is missing or can't be converted.
    std::optional<QVariant> read(const QString& name, ValueType type) const;
    void write(const QString& name, const QVariant& value);
    /// In the order in which they were first written.
    const std::vector<Entry>& entries() const { return m_entries; }

private:
    std::vector<Entry> m_entries;
};

/// Services that a container offers to the control in it.
class Site {
public:
    virtual ~Site() = default;

    virtual QWidget* parentWidget() const = 0;
    virtual std::optional<QColor> ambientBackColor() const { return {}; }
    /// Base folder of relative file names; may be empty.
    virtual QUrl baseAddress() const { return {}; }
    /// While true, the control drops its events.
    virtual bool eventsFrozen() const { return false; }
    /// The control's persistent properties have changed.
    virtual void onModified() {}
    /// Without a window, the control draws something else from now on.
    virtual void onPictureChanged() {}
    /// The control has taken the keyboard, or given it up.
    virtual void onUiActivated(bool /*active*/) {}
};

/// An object with a window, events and persistent properties. A container sets the site, then
/// resets or loads, then activates.
class Control : public Dispatch {
public:
    static constexpr std::int32_t readyStateChangeEvent = -609;
    static constexpr std::int32_t errorEvent = -608;
    static constexpr std::int32_t ambientBackColorId = -701;

    virtual QString classId() const = 0;
    virtual EventSource& events() = 0;
    /// The site stays alive until it is replaced; null detaches the control.
    virtual void setSite(Site* site) = 0;
    virtual void onAmbientChanged(std::int32_t id) = 0;

    /// Gives every persistent property its default.
    void reset() { load({}); }
    virtual void load(const PropertyBag& bag) = 0;
    virtual void save(PropertyBag& bag) = 0;
    virtual bool isModified() const = 0;

    /// The size that the control asks for, in pixels.
    virtual QSize extent() const = 0;
    /// Creates the control's window in the site's parent widget; null when that fails. A
    /// QCloseEvent asks the window whether its user has something to save, or would rather stay.
    /// Who lets the control go without it leaves him the choice to save, but not to stay.
    virtual QWidget* activate() = 0;
    /// Destroys the window.
    virtual void deactivate() = 0;
    /// There is no window, but unsaved work from the last one. The next one shows it, and asks
    /// about it when it is closed.
    virtual bool hasWaitingWork() const = 0;
    /// The document lies in the container alone, and what was saved in it is lost unless the
    /// container saves the control.
    virtual bool hasWorkForContainer() const = 0;
    /// Draws the control where it has no window: while inactive, or on paper.
    virtual void draw(QPainter& painter, const QRect& bounds) = 0;

    /// The class ids of the property pages, in the order shown.
    virtual QStringList propertyPages() const = 0;
};

/// A page on which a designer edits an object's properties.
class PropertyPage : public AutomationObject {
public:
    virtual QString title() const = 0;
    /// Creates the page's widget, which its parent owns, showing the object's present values.
    virtual QWidget* open(std::shared_ptr<Dispatch> object, QWidget* parent) = 0;
    /// Writes the values back to the object.
    virtual Status apply() = 0;
};

class ClassFactory {
public:
    virtual ~ClassFactory() = default;
    /// Null when memory is exhausted.
    virtual std::shared_ptr<AutomationObject> create() const = 0;
};

/// The types of a library's C entries. The factory lives as long as the library.
using GetClassObjectEntry = Status(const char* classId, const ClassFactory** factory);
/// DllCanUnloadNow, DllRegisterServer and DllUnregisterServer.
using ServerEntry = Status();

/// Creates an object of a registered class, given its ProgID or its class id in braces. The user's
/// classes go before the machine's. The class's library stays loaded. Null on failure.
std::shared_ptr<AutomationObject> createObject(const QString& name, Status* status = nullptr);

/// Null also when the object lacks the interface.
template <class Interface>
std::shared_ptr<Interface> createObject(const QString& name, Status* status = nullptr) {
    auto object = createObject(name, status);
    auto wanted = std::dynamic_pointer_cast<Interface>(object);
    if (object && !wanted && status) *status = Status::TypeMismatch;
    return wanted;
}

/// Loads the library at this path and has it register or unregister its classes.
Status registerLibrary(const QString& path);
Status unregisterLibrary(const QString& path);

} // namespace platform
