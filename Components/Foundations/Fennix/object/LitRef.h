#pragma once

#include <compare>
#include <concepts>
#include <cstddef>
#include <functional>
#include <utility>

/// Counted pointer to a CLitObject: holds one reference for as long as it points to the object.
/// Wrap a new object in the expression that creates it: `LitMake<CLitFrame>(origin, x, y)`.
/// Never make one of `this` in a constructor or destructor.
template <class T>
class LitRef {
public:
    using element_type = T;

    constexpr LitRef() noexcept = default;
    constexpr LitRef(std::nullptr_t) noexcept {}
    LitRef(T* object) : m_pObject(object) {
        if (m_pObject) m_pObject->AddRef(1);
    }
    LitRef(const LitRef& other) : LitRef(other.m_pObject) {}
    LitRef(LitRef&& other) noexcept : m_pObject(std::exchange(other.m_pObject, nullptr)) {}
    template <class U>
    requires std::convertible_to<U*, T*> LitRef(const LitRef<U>& other) : LitRef(other.get()) {}
    ~LitRef() {
        if (m_pObject) m_pObject->Release(1);
    }

    /// By value: the new object is held before the old one is let go.
    LitRef& operator=(LitRef other) noexcept {
        swap(other);
        return *this;
    }

    T* get() const noexcept { return m_pObject; }
    T& operator*() const noexcept { return *m_pObject; }
    T* operator->() const noexcept { return m_pObject; }
    explicit operator bool() const noexcept { return m_pObject != nullptr; }

    void reset() noexcept { LitRef().swap(*this); }
    void swap(LitRef& other) noexcept { std::swap(m_pObject, other.m_pObject); }

private:
    T* m_pObject = nullptr;
};

/// Compared by address, with each other and with plain pointers.
template <class T, class U>
bool operator==(const LitRef<T>& a, const LitRef<U>& b) noexcept {
    return a.get() == b.get();
}
template <class T, class U>
bool operator==(const LitRef<T>& a, U* b) noexcept {
    return a.get() == b;
}
template <class T>
bool operator==(const LitRef<T>& a, std::nullptr_t) noexcept {
    return !a;
}
template <class T>
std::strong_ordering operator<=>(const LitRef<T>& a, const LitRef<T>& b) noexcept {
    return std::compare_three_way()(a.get(), b.get());
}

template <class T>
struct std::hash<LitRef<T>> {
    std::size_t operator()(const LitRef<T>& ref) const noexcept {
        return std::hash<T*>()(ref.get());
    }
};

/// A new object, counted from the start.
template <class T, class... Args>
LitRef<T> LitMake(Args&&... args) {
    return LitRef<T>(new T(std::forward<Args>(args)...));
}

/// A copy of the object in its own class, counted from the start.
template <class T>
LitRef<T> LitClone(const T& object) {
    return LitRef<T>(object.Clone());
}

/// A CLitObject held by value, as a member or on the stack, with a reference of its own, so that a
/// passing LitRef never deletes it.
template <class T>
class LitValue {
public:
    template <class... Args>
    requires std::constructible_from<T, Args...>
    explicit LitValue(Args&&... args) : m_object(std::forward<Args>(args)...) {
        m_object.AddRef(1);
    }
    LitValue(const LitValue& other) : LitValue(other.m_object) {}
    LitValue& operator=(const LitValue&) = default;

    T& operator*() { return m_object; }
    const T& operator*() const { return m_object; }
    T* operator->() { return &m_object; }
    const T* operator->() const { return &m_object; }

private:
    T m_object;
};
