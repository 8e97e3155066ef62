#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <concepts>
#include <cstddef>

/// Counted pointer that can be copied, kept and let go where the class of the object is only
/// declared. It is made from a pointer where the class is known.
template <class T>
class LitForwardRef {
public:
    LitForwardRef(std::nullptr_t = nullptr) {}
    LitForwardRef(T* object) : m_object(object), m_pTyped(object) {}
    template <class U>
    requires std::convertible_to<U*, T*> LitForwardRef(const LitRef<U>& object)
        : LitForwardRef(object.get()) {}

    T* get() const { return m_pTyped; }
    T& operator*() const { return *m_pTyped; }
    T* operator->() const { return m_pTyped; }
    explicit operator bool() const { return m_pTyped != nullptr; }
    const LitRef<CLitObject>& GetObject() const { return m_object; }

private:
    LitRef<CLitObject> m_object;
    T* m_pTyped = nullptr;
};

template <class T>
bool operator==(const LitForwardRef<T>& a, const T* b) {
    return a.get() == b;
}
