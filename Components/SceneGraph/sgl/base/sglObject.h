#pragma once

#include "sgl/base/sglRef.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <ostream>
#include <string>
#include <string_view>

/// Bits of the mode that clone and copy operations take.
enum sglCopyMode : unsigned {
    SGL_COPY_STRUCTURE = 1, ///< copies what lies below the object
    SGL_COPY_USER_DATA = 2, ///< the copy shares the source's user data
};

/// Base class of data that the engine attaches to scene-graph objects; reference-counted like them.
class sglUserData {
public:
    sglUserData() = default;
    sglUserData(const sglUserData&) {}
    sglUserData& operator=(const sglUserData&) { return *this; }
    virtual ~sglUserData() = default;

    virtual void print(std::ostream& stream, const std::string& indent) const;

    std::uint32_t getRefCount() const { return m_refCount.load(std::memory_order_relaxed); }
    void addRef() const { m_refCount.fetch_add(1, std::memory_order_relaxed); }
    void release() const {
        if (m_refCount.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
    }

private:
    mutable std::atomic<std::uint32_t> m_refCount{0};
};

/// Root class of the scene graph. Holders keep objects in an sglRef; the last one to let go
/// deletes the object. Plain pointers are for what is only looked at. Whoever keeps an object by
/// value declares it as sglValue<T>, so that a passing sglRef never deletes it.
class sglObject {
public:
    sglObject() = default;
    sglObject(const sglObject&) = delete;
    sglObject& operator=(const sglObject&) = delete;
    virtual ~sglObject() = 0;

    /// Writes the object for a reader of logs, each line beginning with the indent.
    virtual void print(std::ostream& stream, const std::string& indent) const;

    sglUserData* getUserData() const { return m_userData.get(); }
    void setUserData(sglRef<sglUserData> userData) { m_userData = std::move(userData); }

    /// Empty unless somebody gave one.
    const std::string& getName() const;
    bool hasName() const { return m_name != nullptr; }
    void setName(std::string name);

    /// Name of the object's own class, as in the source.
    std::string getClassName() const;

    /// Copies the name and, when the mode asks for it, shares the user data.
    void copyTo(sglObject& destination, unsigned mode) const;

    std::uint32_t getRefCount() const { return m_refCount.load(std::memory_order_relaxed); }
    void addRef() const {
        if (m_refCount.fetch_add(1, std::memory_order_relaxed) == 0) onFirstReference();
    }
    void release() const {
        if (m_refCount.fetch_sub(1, std::memory_order_acq_rel) == 1) onLastReference();
    }

protected:
    /// For objects that an engine counts too: the scene graph's references together are one of the
    /// engine's, taken with the first and given back with the last.
    /// @{
    virtual void onFirstReference() const {}
    virtual void onLastReference() const { delete this; }
    /// @}

    /// Lets go without deleting: for an object that lives in a member, or is being destroyed.
    static void dropReference(const sglObject& object) {
        object.m_refCount.fetch_sub(1, std::memory_order_acq_rel);
    }

private:
    mutable std::atomic<std::uint32_t> m_refCount{0};
    sglRef<sglUserData> m_userData;
    /// Null for the many objects without a name.
    std::unique_ptr<const std::string> m_name;
};

/// A scene-graph object held by value, with a reference of its own for as long as it lives.
template <typename T>
class sglValue : public T {
public:
    template <typename... Args>
    explicit sglValue(Args&&... args) : T(std::forward<Args>(args)...) {
        this->addRef();
    }
    ~sglValue() override { sglObject::dropReference(*this); }
};
