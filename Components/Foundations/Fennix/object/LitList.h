#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include "platform/Xml.h"

#include <algorithm>
#include <cstddef>
#include <unordered_set>
#include <utility>
#include <vector>

/// An ordered list of objects, each in it once. Copies share the objects; Clone copies them too.
template <class T>
class CLitList : public virtual CLitObject {
public:
    CLitList() = default;
    CLitList(const CLitList& other)
        : CLitObject(), m_items(other.m_items), m_known(other.m_known) {}
    CLitList& operator=(const CLitList& other) {
        m_items = other.m_items;
        m_known = other.m_known;
        return *this;
    }

    void Dump() const override {
        for (const LitRef<T>& item : m_items)
            item->Dump();
    }
    std::size_t GetObjectSize() const override { return sizeof(CLitList); }
    std::size_t GetMemoryUsage() const override { return m_items.capacity() * sizeof(LitRef<T>); }
    CLitList* Clone() const override {
        auto* copy = new CLitList;
        for (const LitRef<T>& item : m_items) {
            // A class that doesn't clone itself has no copy in the list.
            const LitRef clone(item->Clone());
            copy->AddUnique(LitRef<T>(dynamic_cast<T*>(clone.get())));
        }
        return copy;
    }

    using CLitObject::Assign;
    /// Shares the items of another list.
    void Assign(const CLitList& other) { *this = other; }

    /// False for null and for what the list holds already.
    bool AddUnique(const LitRef<T>& item) { return InsertUnique(item, m_items.size()); }
    /// The same before the item at `place`, or at the end when there is none.
    bool InsertUnique(const LitRef<T>& item, std::size_t place) {
        if (!item || Contains(item.get())) return false;
        m_items.insert(m_items.begin() + std::ptrdiff_t(std::min(place, m_items.size())), item);
        if (!m_known.empty()) m_known.insert(item.get());
        return true;
    }
    /// False when the list doesn't hold it.
    bool Remove(const T* item) {
        const auto place = std::find(m_items.begin(), m_items.end(), item);
        if (place == m_items.end()) return false;
        const LitRef<T> held = std::move(*place);
        m_items.erase(place);
        m_known.erase(item);
        return true;
    }
    void Clear() {
        m_known.clear();
        // Emptied first: whatever goes with an item finds the list without it.
        const std::vector<LitRef<T>> items = std::exchange(m_items, {});
    }
    bool Contains(const T* item) const {
        if (m_items.size() < SHORT)
            return std::find(m_items.begin(), m_items.end(), item) != m_items.end();
        if (m_known.empty())
            for (const LitRef<T>& known : m_items)
                m_known.insert(known.get());
        return m_known.contains(item);
    }

    std::size_t GetCount() const { return m_items.size(); }
    bool IsEmpty() const { return m_items.empty(); }
    T* operator[](std::size_t index) const { return m_items[index].get(); }
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }

    /// Appends a "Server" element of type "CLitList" in which every item writes itself.
    virtual void WriteXml(const platform::XmlElement& parent) const;
    /// A plain list has no form to read.
    virtual void ReadXml(const platform::XmlElement& /*element*/) {}

private:
    // From this length on the items are also kept by address.
    static constexpr std::size_t SHORT = 32;

    std::vector<LitRef<T>> m_items;
    mutable std::unordered_set<const T*> m_known;
};

template <class T>
void CLitList<T>::WriteXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = parent.appendElement("Server");
    element.setAttribute("Type", "CLitList");
    if constexpr (requires(const T& item) { item.WriteXml(element); })
        for (const LitRef<T>& item : m_items)
            item->WriteXml(element);
}
