#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QHash>
#include <QString>

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

class CLitModifiable;
class CLitSaveContext;
namespace platform {
class XmlElement;
}

/// Something that keeps objects and writes them into documents.
class CLitObjServer : public virtual CLitObject {
public:
    virtual void SaveXml(const platform::XmlElement& parent, CLitSaveContext* context) const = 0;
};

/// Keeps objects by identifier, with one reference each.
template <class T>
class CLitServer : public CLitObjServer {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitServer); }

    /// Takes the place of an earlier object of that identifier.
    void Register(const QString& identifier, const LitRef<T>& object) {
        m_objects[identifier] = object;
    }
    bool Unregister(const QString& identifier) {
        const auto place = m_objects.find(identifier);
        if (place == m_objects.end()) return false;
        // The object may ask the server while it goes.
        const LitRef<T> object = std::move(place->second);
        m_objects.erase(place);
        return true;
    }
    /// Null when there is none.
    T* Find(const QString& identifier) const {
        const auto place = m_objects.find(identifier);
        return place == m_objects.end() ? nullptr : place->second.get();
    }
    /// Drops the objects that nobody else holds.
    template <class Function>
    void DropUnused(const Function& dropped) {
        for (auto next = m_objects.begin(); next != m_objects.end();) {
            if (next->second->AddRef(0) > 1) {
                ++next;
                continue;
            }
            dropped(next->first);
            next = m_objects.erase(next);
        }
    }
    std::size_t GetCount() const { return m_objects.size(); }

    /// In the order of their identifiers.
    std::vector<std::pair<QString, LitRef<T>>> GetSorted() const {
        std::vector<std::pair<QString, LitRef<T>>> all(m_objects.begin(), m_objects.end());
        std::sort(all.begin(), all.end(),
                  [](const auto& a, const auto& b) { return a.first < b.first; });
        return all;
    }

    /// Only modifiable objects write anything.
    void SaveXml(const platform::XmlElement& /*parent*/,
                 CLitSaveContext* /*context*/) const override {}

private:
    std::unordered_map<QString, LitRef<T>> m_objects;
};

/// In the order of their identifiers, those that are stored here (IsSavedByServer).
template <>
void CLitServer<CLitModifiable>::SaveXml(const platform::XmlElement& parent,
                                         CLitSaveContext* context) const;
