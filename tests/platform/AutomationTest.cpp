/*
 * Checks the layer through which scripts use C++ objects: conversion of values, calls by name,
 * events, stored properties and classes created from a library. Scripted describes its members in
 * a table; a call finds its member there, has the arguments converted and comes back with a
 * status, even if the member throws. The last test changes the registry step by step and removes
 * its library's classes at the end, so its steps must keep their order.
 */
#include "platform/Automation.h"

#include "platform/ClassModule.h"
#include "platform/DispatchTable.h"
#include "platform/Folders.h"
#include "platform/Registry.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QFile>
#include <QLibrary>
#include <QTemporaryDir>

#include <stdexcept>

using platform::DispatchTable;
using platform::InvokeKind;
using platform::Status;
using platform::ValueType;

namespace {

// Has no dispatch of its own. Its table is included in that of Scripted, through which its method
// is called like the others.
struct ScriptedBase {
    QString Repeat(const QString& text, std::int16_t times) const {
        return prefix + text.repeated(times);
    }
    QString prefix = ">";
};

struct Scripted : platform::TableDispatch<Scripted>, ScriptedBase {
    enum class Mode : std::int16_t { Smooth, Flat };

    float GetScale() const noexcept { return scale; }
    void SetScale(float value) { scale = value; }
    void OnChanged() { ++changes; }
    // Carries a value even when it fails, which lets the test see that the caller of a failed
    // member gets none.
    platform::Outcome<QString> Fetch(bool works) {
        return {works ? Status::Ok : Status::Failed, "fetched"};
    }

    float scale = 1;
    Mode mode = Mode::Smooth;
    bool shown = false;
    int changes = 0;
};

// Built before the tests run, as it stands at namespace scope. The number of each member is the id
// by which invoke and typeInfo find it.
const platform::MemberRegistrar<Scripted> scriptedMembers([](DispatchTable<Scripted>& table) {
    DispatchTable<ScriptedBase> base;
    base.method(1, "Repeat", &ScriptedBase::Repeat, "text", "times");
    table.include(base);
    table.property(2, "Scale", &Scripted::GetScale, &Scripted::SetScale);
    // The third argument is called after a script has put a new value; reading the field doesn't
    // call it.
    table.field(3, "Mode", &Scripted::mode, &Scripted::OnChanged);
    table.field(4, "Shown", &Scripted::shown).hidden();
    table.method(5, "Fetch", &Scripted::Fetch, "works");
    table.method(6, "Decline", [](Scripted&) { return Status::False; });
    table.method(-552, "Throw", [](Scripted&) { throw std::runtime_error("thrown"); });
});

struct FunctionSink : platform::EventSink {
    // The arguments come by reference, so a handler answers by changing them. A handler must be
    // set before the first event, as calling an empty function throws.
    void onEvent(std::int32_t, QVariantList& arguments) override { handler(arguments); }
    std::function<void(QVariantList&)> handler;
};

} // namespace

TEST(AutomationTest, ConvertsValuesAsScriptsExpect) {
    // A row without an expected value must fail to convert, which differs from the empty text that
    // an empty variant gives. Fractions are rounded and not cut off: -3.6 becomes -4, while 2.5
    // goes to 2. True counts as -1, and 32768 is one more than a Short can hold.
    const struct {
        QVariant given;
        ValueType type;
        std::optional<QVariant> expected;
    } cases[] = {{" 1.5", ValueType::Float, 1.5f},    {"1,5", ValueType::Float, {}},
                 {1e300, ValueType::Float, {}},       {"nan", ValueType::Long, {}},
                 {2.5, ValueType::Long, 2},           {"-3.6", ValueType::Long, -4},
                 {true, ValueType::Long, -1},         {32768, ValueType::Short, {}},
                 {-1, ValueType::UnsignedLong, {}},   {"False", ValueType::Bool, false},
                 {"-1", ValueType::Bool, true},       {"maybe", ValueType::Bool, {}},
                 {12.0, ValueType::Text, "12"},       {QVariant(), ValueType::Text, QString()},
                 {QVariantMap(), ValueType::Text, {}}};
    for (const auto& c : cases)
        EXPECT_TRUE(platform::convertValue(c.given, c.type) == c.expected) << &c - cases;
}

TEST(AutomationTest, CallsMembersByNameAndReportsMisuse) {
    Scripted object;
    // The rows share one object and run in order: the scale of 1.5 that one row puts must survive
    // the failed "wide" for the later read to return it. In the first row 7 becomes text and "3" a
    // number, which gives ">" and three sevens, and the case of the name doesn't matter.
    const struct {
        const char* name;
        InvokeKind kind;
        QVariantList arguments;
        Status status;
        QVariant value = {};
    } calls[] = {{"rePEAT", InvokeKind::Call, {7, "3"}, Status::Ok, ">777"},
                 {"Repeat", InvokeKind::Call, {"a"}, Status::BadParameterCount},
                 {"Repeat", InvokeKind::Put, {"a"}, Status::MemberNotFound},
                 {"Missing", InvokeKind::Call, {}, Status::MemberNotFound},
                 {"scale", InvokeKind::Put, {"1.5"}, Status::Ok},
                 {"scale", InvokeKind::Put, {"wide"}, Status::TypeMismatch},
                 {"scale", InvokeKind::Get, {}, Status::Ok, 1.5f},
                 {"Mode", InvokeKind::Put, {1}, Status::Ok},
                 {"Mode", InvokeKind::Call, {}, Status::Ok, 1},
                 {"Fetch", InvokeKind::Call, {1}, Status::Ok, "fetched"},
                 {"Fetch", InvokeKind::Call, {0}, Status::Failed},
                 {"Decline", InvokeKind::Call, {}, Status::False},
                 {"Throw", InvokeKind::Call, {}, Status::Failed}};
    for (const auto& call : calls) {
        const auto result = object.invokeByName(call.name, call.kind, call.arguments);
        EXPECT_EQ(result.status, call.status) << &call - calls;
        EXPECT_TRUE(result.value == call.value) << &call - calls;
    }
    EXPECT_EQ(object.changes, 1);
    // Bad arguments are counted from zero: "a" is a valid text, but "b" is no number for times.
    EXPECT_EQ(object.invoke(1, InvokeKind::Call, {"a", "b"}).badArgument, 1);

    const auto& members = object.typeInfo().members;
    // The members are looked up by id. Mode, 3, appears as the 16-bit type beneath its enum, and
    // Fetch, 5, as the type its outcome carries.
    EXPECT_EQ(members.at(3).type, ValueType::Short);
    EXPECT_EQ(members.at(5).type, ValueType::Text);
    EXPECT_TRUE(members.at(4).hidden);
}

TEST(AutomationTest, HandlersMayAnswerUnsubscribeAndDestroyTheSource) {
    auto source = std::make_unique<platform::EventSource>();
    FunctionSink first, second;
    source->subscribe(first);
    const std::uint32_t cookie = source->subscribe(second);
    // Answers true, so the returned argument tells whether the second sink was reached.
    second.handler = [](QVariantList& arguments) { arguments[0] = true; };

    // A sink that throws must not keep the event from those after it.
    first.handler = [](QVariantList&) { throw std::runtime_error("rejected"); };
    EXPECT_TRUE(source->fire(1, {false})[0].toBool());
    // The second sink is removed while the event is under way, and must not get even this one.
    first.handler = [&](QVariantList&) { source->unsubscribe(cookie); };
    EXPECT_FALSE(source->fire(1, {false})[0].toBool());
    // Subscribed again, so it would answer true if the event went on after its source was
    // destroyed. The arguments must still come back, so fire can't rely on the source once a
    // handler has run.
    source->subscribe(second);
    first.handler = [&](QVariantList&) { source.reset(); };
    EXPECT_FALSE(source->fire(1, {false})[0].toBool());
}

TEST(AutomationTest, TheStoredVersionDecidesWhichEntriesAreRead) {
    platform::PersistenceTable<Scripted> table;
    // Here 2 is the default and 3 the first version that stores the entry, at that time under the
    // name Size. Zoom follows from version 5 on and fills the same field.
    table.entry("Scale", &Scripted::scale, 2, 3).firstNamed("Size");
    table.entry("Zoom", &Scripted::scale, 2, 5);
    platform::PropertyBag bag;
    bag.write("size", "3");
    bag.write("scale", "4");
    bag.write("zoom", "5");

    Scripted object;
    // Version 2 is older than both entries and gives the default 2. Version 3 reads size, 4 reads
    // scale, and 5 or no version at all ends with zoom. For version 4, the entry that is still too
    // new must not put its default over the 4 just read.
    const std::pair<std::optional<std::uint32_t>, float> cases[] = {
        {2, 2}, {3, 3}, {4, 4}, {5, 5}, {std::nullopt, 5}};
    for (const auto& [version, scale] : cases) {
        bag.version = version;
        table.load(object, bag);
        EXPECT_EQ(object.scale, scale);
    }
    table.save(object, bag);
    // Saving overwrites scale and zoom, whose names match in any case, and leaves size alone, so
    // there are still three entries.
    EXPECT_EQ(bag.entries().size(), 3u);
    EXPECT_EQ(bag.read("Scale", ValueType::Long)->toInt(), 5);
}

TEST(AutomationTest, ARegisteredClassIsCreatedFromItsLibrary) {
    EXPECT_EQ(platform::programFolder(), QCoreApplication::applicationDirPath());
    const QString library = platform::programFolder() + "/counterServer.so";
    EXPECT_EQ(platform::registerLibrary(library + ".missing"), Status::LibraryNotLoaded);
    ASSERT_EQ(platform::registerLibrary(library), Status::Ok);
    // Registering a second time must succeed as well.
    ASSERT_EQ(platform::registerLibrary(library), Status::Ok);
    // Asks the library itself whether any of its objects are still alive: False while there are
    // some, Ok when none are left.
    const auto canUnload =
        reinterpret_cast<platform::ServerEntry*>(QLibrary::resolve(library, "DllCanUnloadNow"));

    const char* const names[] = {"Test.Counter", "Test.Counter.1",
                                 "{00000000-0000-0000-0000-0000000000bb}"};
    for (const char* name : names) {
        const auto counter = platform::createObject<platform::Dispatch>(name);
        ASSERT_TRUE(counter) << name;
        // The sum is 2 in each round, so every name gives a new counter and not the one from the
        // round before.
        EXPECT_EQ(counter->invokeByName("add", InvokeKind::Call, {"2"}).value.toInt(), 2);
        EXPECT_EQ(canUnload(), Status::False);
    }
    // The class is no control, so nothing is returned. The check that follows also shows that no
    // object stays behind from the attempt.
    EXPECT_FALSE(platform::createObject<platform::Control>("Test.Counter"));
    EXPECT_EQ(canUnload(), Status::Ok);

    // The one for everybody takes the place of a user's own that has been removed.
    const QTemporaryDir machine;
    const QByteArray usual = qgetenv("XDG_CONFIG_DIRS");
    // Puts the settings for everybody into a temporary folder, so the test doesn't write to those
    // of the machine.
    qputenv("XDG_CONFIG_DIRS", QFile::encodeName(machine.path()));
    const auto server = platform::classesKey().subkey(
        "CLSID\\{00000000-0000-0000-0000-0000000000BB}\\InprocServer32");
    server.setValue({}, library + ".removed");
    Status status = Status::Ok;
    EXPECT_FALSE(platform::createObject("Test.Counter", &status));
    // The class is still registered, only its file is gone, hence this status and not the one for
    // an unknown class.
    EXPECT_EQ(status, Status::LibraryNotLoaded);
    platform::RegistryKey::localMachine().subkey(server.path()).setValue({}, library);
    EXPECT_TRUE(platform::createObject("Test.Counter"));
    // A null value means that the variable wasn't set at all, which differs from an empty one, so
    // it is removed again in that case.
    usual.isNull() ? qunsetenv("XDG_CONFIG_DIRS") : qputenv("XDG_CONFIG_DIRS", usual);

    ASSERT_EQ(platform::unregisterLibrary(library), Status::Ok);
    for (const char* name : names) {
        Status status = Status::Ok;
        EXPECT_FALSE(platform::createObject(name, &status));
        EXPECT_EQ(status, Status::ClassNotRegistered);
    }
    const auto category = platform::classesKey().subkey(
        "Component Categories\\{00000000-0000-0000-0000-0000000000CC}");
    // Unregistering removes the classes but leaves their category. If its text were missing, the
    // size would be 0.
    EXPECT_EQ(category.text("409").value_or(QString()).size(), 127);
}
