#pragma once

#include "engine/scene/tree/LitObjectMatch.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QString>

#include <cstdint>
#include <map>
#include <set>
#include <vector>

class CLitLoadContext;
class CLitModifiable;
class CLitObjGlobalServer;
class CLitProperty;
class CLitPropertySet;
template <class T>
class CLitHandleT;
namespace platform {
class XmlElement;
}

/// Values of properties of several objects: what a view applies, what a command changes, what a
/// selection has in common. Objects that aren't there (yet) are kept by identifier.
class CLitPropertyMap : public CLitObject {
public:
    using ObjectSets = std::map<LitRef<CLitModifiable>, LitRef<CLitPropertySet>>;
    using NamedSets = std::map<LitRef<CLitHandleT<CLitModifiable>>, LitRef<CLitPropertySet>>;

    CLitPropertyMap();
    /// With values of its own.
    CLitPropertyMap(const CLitPropertyMap& other);
    CLitPropertyMap& operator=(const CLitPropertyMap& other) { return Assign(other); }
    ~CLitPropertyMap() override;

    void Dump() const override;
    std::size_t GetObjectSize() const override { return sizeof(CLitPropertyMap); }
    std::size_t GetMemoryUsage() const override;
    CLitPropertyMap* Clone() const override { return new CLitPropertyMap(*this); }

    using CLitObject::Assign;
    /// Replaces the content by copies of the other map's values.
    virtual CLitPropertyMap& Assign(const CLitPropertyMap& other);
    /// Exchanges the contents.
    void Swap(CLitPropertyMap& other);

    const ObjectSets& GetObjectSets() const { return m_objects; }
    /// Of the objects that aren't there.
    const NamedSets& GetNamedSets() const { return m_named; }
    bool IsEmpty() const { return m_objects.empty() && m_named.empty(); }

    /// Null when there is none.
    CLitPropertySet* FindObjectSet(CLitModifiable* object) const;
    /// These share the set and take the place of an earlier one; null objects are ignored.
    /// @{
    void SetObjectSet(CLitModifiable* object, const LitRef<CLitPropertySet>& set);
    void SetNamedObjectSet(CLitHandleT<CLitModifiable>* handle, const LitRef<CLitPropertySet>& set);
    /// @}
    /// False, and nothing changes, for null and for an object that has a set already.
    /// @{
    bool AddObjectSet(CLitModifiable* object, const LitRef<CLitPropertySet>& set);
    bool AddNamedObjectSet(CLitHandleT<CLitModifiable>* handle, const LitRef<CLitPropertySet>& set);
    /// @}
    /// Stores the property itself.
    void SetProperty(CLitModifiable* object, const LitRef<CLitProperty>& property);
    /// False without a property and for an object that isn't recorded.
    bool RemoveProperty(CLitModifiable* object, const CLitProperty* property);

    /// Takes the object out. With a server and a name the values wait for an object of that name.
    bool RebindByName(CLitModifiable* object, CLitObjGlobalServer* server = nullptr,
                      const QString& name = QString());
    /// Values whose objects have come join those of the objects.
    void ResolveHandles();
    void RemoveAll();
    /// Shares the values that the other map has for objects.
    void MergeFrom(const CLitPropertyMap& other);

    /// Replaces every value by the one that its object has now.
    void CaptureValues();
    void CollectObjects(std::vector<CLitModifiable*>& list) const;
    void CollectObjects(std::set<LitRef<CLitModifiable>>& set) const;
    /// Adds to the set what all objects of a kind have, for every kind. Where values differ, the
    /// property isn't marked changed.
    void CollectCommonProperties(CLitPropertySet& target) const;

    /// XML: a "CLitModifiable" element an object, with an element a property
    /// @{
    /// By identifier, or by display name and then without the objects that aren't there.
    void WriteXml(const platform::XmlElement& parent, bool byIdentifier) const;
    /// Keeps what the map has of other objects. `matches` joins LitObjectMatch values.
    void ReadXml(const platform::XmlElement& element, CLitObjGlobalServer* server,
                 std::uint32_t matches = LIT_MATCH_IDENTIFIER, CLitLoadContext* context = nullptr);
    /// The map as a complete XML document.
    QString ToXmlText(bool byIdentifier) const;
    /// @}

private:
    ObjectSets m_objects;
    NamedSets m_named;
};
