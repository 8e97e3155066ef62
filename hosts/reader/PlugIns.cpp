/*
 * Loads plug-ins, finds the handler for an annotation and owns the objects lent to plug-ins.
 * Loading is a fixed run of calls from handshake to initialisation, and a plug-in is recorded for
 * unloading only once all of them have succeeded. Lent objects stay in a deque, which keeps their
 * addresses as it grows, until the outermost call into a plug-in returns.
 */
#include "hosts/reader/PlugIns.h"

#include <QLibrary>

namespace pdf = platform::pdf;

PlugIns& PlugIns::instance() {
    static PlugIns plugIns;
    return plugIns;
}

bool PlugIns::load(const QString& path) {
    const auto entry = reinterpret_cast<pdf::PlugInEntry>(QLibrary::resolve(path, "PlugInMain"));
    std::uint32_t version = 0;
    pdf::SetUp setUp = nullptr;
    if (!entry || !entry(pdf::kHandshakeVersion, &version, &setUp)) return false;
    pdf::Handshake handshake = {version, &coreTable(), nullptr};
    pdf::PlugIn plugIn = {};
    if (!call(setUp, version, &handshake) || !call(handshake.introduce, version, &plugIn) ||
        !call(plugIn.exportTables) || !call(plugIn.importAndRegister) || !call(plugIn.initialise))
        return false;
    m_loaded.push_back(plugIn);
    return true;
}

void PlugIns::unload() {
    // The list is emptied before the calls, so a second unload finds nothing to do.
    for (const pdf::PlugIn& plugIn : std::exchange(m_loaded, {}))
        call(plugIn.unload);
}

const pdf::AnnotationHandler* PlugIns::handlerOf(QPDFObjectHandle annotation) const {
    if (!annotation.isDictionary()) return nullptr;
    QPDFObjectHandle subtype = annotation.getKey("/Subtype");
    if (!subtype.isName()) return nullptr;
    // getName keeps the slash and a handler's type has none: /Square is compared as Square.
    for (const pdf::AnnotationHandler* handler : handlers)
        if (coreTable().textOf(handler->getType(handler)) == subtype.getName().substr(1))
            return handler;
    return nullptr;
}

pdf::Object* PlugIns::lend(QPDFObjectHandle object) {
    if (!object.isInitialized() || object.isNull()) return nullptr;
    return &m_lent.emplace_back(pdf::Object{object, {}});
}

PlugIns::Call::~Call() {
    if (--m_plugIns.m_depth == 0) m_plugIns.m_lent.clear();
}
