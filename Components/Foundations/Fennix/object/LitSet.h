#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <set>
#include <utility>

/// A set of objects in the order of their addresses, with one reference on each.
template <class T>
class CLitSet : public virtual CLitObject {
public:
    CLitSet() = default;
    CLitSet(const CLitSet& other) : CLitObject(), m_members(other.m_members) {}
    CLitSet& operator=(const CLitSet& other) {
        m_members = other.m_members;
        return *this;
    }

    std::size_t GetObjectSize() const override { return sizeof(CLitSet); }
    CLitSet* Clone() const override { return new CLitSet(*this); }

    /// False for null and for a member.
    virtual bool Add(T* object) { return object && m_members.insert(object).second; }
    /// False for null only.
    virtual bool Remove(T* object) {
        if (!object) return false;
        // Let go when it is out of the set: whatever goes with it may ask.
        const auto member = m_members.extract(LitRef<T>(object));
        return true;
    }
    void RemoveAll() { const std::set<LitRef<T>> members = std::exchange(m_members, {}); }

    bool Contains(T* object) const { return object && m_members.count(object); }
    std::size_t GetCount() const { return m_members.size(); }
    bool IsEmpty() const { return m_members.empty(); }
    auto begin() const { return m_members.begin(); }
    auto end() const { return m_members.end(); }

private:
    std::set<LitRef<T>> m_members;
};
