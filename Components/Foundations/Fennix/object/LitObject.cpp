/*
 * Implements naming, class-name lookup and reference counting for the root class. AddRef and
 * ReleaseRef only move the atomic count; Release builds on ReleaseRef and deletes the object once
 * the count is zero or less.
 */
#include "Fennix/object/LitObject.h"

#include <cstdlib>
#include <typeindex>
#include <typeinfo>
#include <unordered_map>

#include <cxxabi.h>

CLitObject::~CLitObject() = default;

void CLitObject::SetName(const QString& name) {
    // A null name is stored as an empty, non-null one, so GetName returns null only for an object
    // never named.
    const QString text = name.isNull() ? QString(QLatin1String("")) : name;
    if (m_pName)
        *m_pName = text;
    else
        m_pName = std::make_unique<QString>(text);
}

QString CLitObject::GetClassName() const {
    // Looked up once a class and thread: lists are searched by class name.
    thread_local std::unordered_map<std::type_index, QString> names;
    QString& name = names[typeid(*this)];
    if (name.isEmpty()) {
        const char* symbol = typeid(*this).name();
        int status = 0;
        // The demangler allocates its result with malloc, so free must release it.
        const std::unique_ptr<char, decltype(&std::free)> declared(
            abi::__cxa_demangle(symbol, nullptr, nullptr, &status), &std::free);
        name = QString::fromUtf8(status == 0 ? declared.get() : symbol);
    }
    return name;
}

std::int32_t CLitObject::AddRef(std::int32_t count) const {
    const std::int32_t n = std::abs(count);
    return m_nRefCount.fetch_add(n, std::memory_order_relaxed) + n;
}

std::int32_t CLitObject::ReleaseRef(std::int32_t count) const {
    const std::int32_t n = std::abs(count);
    // Acquire-release order lets the thread that deletes the object see what other threads wrote
    // before letting go.
    return m_nRefCount.fetch_sub(n, std::memory_order_acq_rel) - n;
}

bool CLitObject::Release(std::int32_t count) const {
    if (ReleaseRef(count) > 0) return false;
    delete this;
    return true;
}
