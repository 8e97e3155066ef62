// A library with one class that can be registered and created.

#include "platform/ClassModule.h"
#include "platform/DispatchTable.h"

using namespace platform;

namespace {

struct Counter : TableDispatch<Counter> {
    std::int32_t Add(std::int32_t step) { return total += step; }
    std::int32_t total = 0;
};

const MemberRegistrar<Counter> counterMembers([](DispatchTable<Counter>& table) {
    table.method(1, "Add", &Counter::Add, "step");
});

const ClassModule& counterModule() {
    static const ClassModule classes(
        {"{00000000-0000-0000-0000-0000000000AA}", "1.0", "Counter library"},
        {{{.classId = "{00000000-0000-0000-0000-0000000000BB}",
           .name = "Counter",
           .progId = "Test.Counter.1",
           .versionIndependentProgId = "Test.Counter",
           .categories = {{"{00000000-0000-0000-0000-0000000000CC}", QString(200, 'x')}}},
          [] { return std::make_shared<Counter>(); }}});
    return classes;
}

} // namespace

extern "C" {
Status DllGetClassObject(const char* classId, const ClassFactory** factory) {
    return counterModule().getClassObject(classId, factory);
}
Status DllCanUnloadNow() { return counterModule().canUnloadNow(); }
Status DllRegisterServer() { return counterModule().registerServer(); }
Status DllUnregisterServer() { return counterModule().unregisterServer(); }
}
