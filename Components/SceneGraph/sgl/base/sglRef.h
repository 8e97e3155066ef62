#pragma once

#include <compare>
#include <cstddef>
#include <functional>
#include <type_traits>
#include <utility>

/// Counted pointer to an sglObject, sglUserData or anything else with addRef() and release().
/// Wrap a new object in the expression that creates it: sglMake<sglGeode>(), or
/// sglRef<sglGeode>(new sglGeode).
template <typename T>
class sglRef {
public:
    using element_type = T;

    sglRef() = default;
    sglRef(std::nullptr_t) {}
    sglRef(T* object) : m_object(object) { acquire(); }
    sglRef(const sglRef& other) : m_object(other.m_object) { acquire(); }
    sglRef(sglRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}

    template <typename U>
    requires std::is_convertible_v<U*, T*> sglRef(const sglRef<U>& other) : m_object(other.get()) {
        acquire();
    }

    template <typename U>
    requires std::is_convertible_v<U*, T*> sglRef(sglRef<U>&& other)
    noexcept : m_object(other.m_object) { other.m_object = nullptr; }

    ~sglRef() {
        if (m_object) m_object->release();
    }

    /// The new object gains its reference before the old one loses its own.
    sglRef& operator=(sglRef other) noexcept {
        swap(other);
        return *this;
    }

    T* get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }

    void reset() noexcept { sglRef().swap(*this); }
    void swap(sglRef& other) noexcept { std::swap(m_object, other.m_object); }

private:
    template <typename U>
    friend class sglRef;

    void acquire() {
        if (m_object) m_object->addRef();
    }

    T* m_object = nullptr;
};

/// Compared by address, with each other and with plain pointers.
template <typename T, typename U>
bool operator==(const sglRef<T>& a, const sglRef<U>& b) noexcept {
    return a.get() == b.get();
}
template <typename T, typename U>
bool operator==(const sglRef<T>& a, U* b) noexcept {
    return a.get() == b;
}
template <typename T>
bool operator==(const sglRef<T>& a, std::nullptr_t) noexcept {
    return !a;
}
template <typename T>
std::strong_ordering operator<=>(const sglRef<T>& a, const sglRef<T>& b) noexcept {
    return std::compare_three_way()(a.get(), b.get());
}

/// A new object, held from the start.
template <typename T, typename... Args>
sglRef<T> sglMake(Args&&... args) {
    return sglRef<T>(new T(std::forward<Args>(args)...));
}

/// A copy of the object in its own class, counted from the start. The mode takes sglCopyMode bits.
template <typename T>
sglRef<T> sglClone(const T& object, unsigned mode) {
    return sglRef<T>(object.clone(mode));
}

/// The same object seen as another class; null when it isn't one.
template <typename T, typename U>
sglRef<T> sglRefCast(const sglRef<U>& ref) {
    return sglRef<T>(dynamic_cast<T*>(ref.get()));
}

template <typename T>
struct std::hash<sglRef<T>> {
    std::size_t operator()(const sglRef<T>& ref) const { return std::hash<T*>()(ref.get()); }
};
