#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

#include <QString>

/// Root of the engine's classes: an optional name and a reference count that starts at 0.
/// Whoever keeps an object holds it in a LitRef. An object that is a member or stands on the stack
/// is given one reference by its owner, so that a passing LitRef never deletes it.
/// Derive virtually where a class may inherit it along several paths.
class CLitObject {
public:
    CLitObject() = default;
    /// Name and references belong to one object: copies start without them.
    CLitObject(const CLitObject&) {}
    CLitObject& operator=(const CLitObject&) { return *this; }
    virtual ~CLitObject();

    /// Prints the object's state for debugging.
    virtual void Dump() const {}
    /// Size of the object itself, in bytes.
    virtual std::size_t GetObjectSize() const { return sizeof(CLitObject); }
    /// Heap memory that the object uses beyond its own size, in bytes.
    virtual std::size_t GetMemoryUsage() const { return 0; }

    /// A new object without references; callers use LitClone, which returns it counted.
    virtual CLitObject* Clone() const { return new CLitObject(*this); }
    /// Takes over the state of another object, as far as the class knows it.
    virtual CLitObject& Assign(const CLitObject&) { return *this; }

    virtual bool IsValid() const { return true; }
    bool IsInvalid() const { return !IsValid(); }

    /// Null when no name was ever set.
    QString GetName() const { return m_pName ? *m_pName : QString(); }
    virtual void SetName(const QString& name);

    /// Name of the most derived class as it is declared; files and registries are keyed by it.
    QString GetClassName() const;

    /// These add or subtract the absolute value of `count` and return the new count.
    std::int32_t AddRef(std::int32_t count = 1) const;
    std::int32_t ReleaseRef(std::int32_t count = 1) const;
    /// Deletes the object when no reference is left; true when it did.
    bool Release(std::int32_t count = 1) const;

private:
    std::unique_ptr<QString> m_pName;
    mutable std::atomic<std::int32_t> m_nRefCount{0};
};
