#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitProperty.h"

#include <QString>
#include <QStringList>

#include <cstdint>
#include <set>
#include <vector>

/// The properties of one object or one group of settings, found by their ids and walked in the
/// order of their ids. The owner creates the members with their defaults; loading fills them in.
/// Base of every manager and settings object.
class CLitPropertySet : public virtual CLitObject {
public:
    CLitPropertySet();
    /// Holds clones of the other set's members.
    CLitPropertySet(const CLitPropertySet& other);
    CLitPropertySet& operator=(const CLitPropertySet& other);
    ~CLitPropertySet() override;

    void Dump() const override;
    std::size_t GetObjectSize() const override { return sizeof(CLitPropertySet); }
    std::size_t GetMemoryUsage() const override;
    /// A plain property set, unless the class overrides it.
    CLitPropertySet* Clone() const override;

    using CLitObject::Assign;
    /// Replaces the members by clones of the other set's.
    virtual CLitPropertySet& Assign(const CLitPropertySet& other);
    /// The same ids with equal properties.
    virtual bool IsEqual(const CLitPropertySet& other) const;
    bool IsDifferent(const CLitPropertySet& other) const { return !IsEqual(other); }

    /// False when there is a member of that id already, or no property.
    virtual bool AddProperty(const LitRef<CLitProperty>& property);
    /// Adds the property or puts it in the place of the member of the same id.
    void SetProperty(const LitRef<CLitProperty>& property);
    /// False when there is no such member.
    virtual bool RemoveProperty(std::int32_t id);
    void RemoveAll();
    /// Shares the other set's members.
    void Merge(const CLitPropertySet& other);
    /// Keeps the members that have one of the flags (of the lower eight).
    void KeepFlagged(std::uint8_t flags);
    void ResetChangedAll();

    std::size_t GetCount() const { return m_members.size(); }
    bool HasProperty(std::int32_t id) const { return FindProperty(id); }
    /// Null when there is no such member.
    virtual CLitProperty* FindProperty(std::int32_t id) const;
    virtual CLitProperty* FindPropertyByName(QStringView name) const;
    /// The member of that id if it is of that class.
    template <class Property>
    Property* Find(std::int32_t id) const {
        return dynamic_cast<Property*>(FindProperty(id));
    }
    template <class Property>
    Property* Find(QStringView name) const {
        return dynamic_cast<Property*>(FindPropertyByName(name));
    }

    /// Appends the members.
    void GetProperties(std::vector<CLitProperty*>& list) const;
    /// These append the names or ids of the members that have one of the flags (of the lower
    /// eight).
    virtual void GetNames(QStringList& names, std::uint8_t flags) const;
    virtual void GetNames(std::set<QString>& names, std::uint8_t flags) const;
    virtual void GetIDs(std::vector<std::int32_t>& ids, std::uint8_t flags) const;
    virtual void GetIDs(std::set<std::int32_t>& ids, std::uint8_t flags) const;

    /// Keeps what both sets have. Where the values differ, the member is no longer marked changed.
    void IntersectWith(const CLitPropertySet& other);
    /// Adds clones of what this set lacks. Where the values differ, the member is no longer marked
    /// changed.
    CLitPropertySet& CombineWith(const CLitPropertySet& other);

    virtual void SaveToRegistry(const platform::RegistryKey& key) const;
    /// True when every member was read; the others keep their values.
    virtual bool LoadFromRegistry(const platform::RegistryKey& key);

    /// Every member that is saved writes its element.
    virtual void WriteXml(const platform::XmlElement& element) const;
    /// Members that the element doesn't hold keep their values.
    virtual void ReadXml(const platform::XmlElement& element);
    /// Members that the element doesn't hold are removed.
    virtual void ReadXmlAndPrune(const platform::XmlElement& element,
                                 const CLitPropertyContext& context = {});
    /// Adds a property for each child element that the server knows a property for.
    void CreateFromXml(const platform::XmlElement& element, CLitIPropertyFactory& server);

    /// Reads a property-set file, or the text itself when there is no such file; members that it
    /// lacks are removed on demand. A file that can't be read changes nothing and is logged.
    void LoadFromXmlFile(const QString& pathOrText, bool prune = false);
    /// Writes the file whole or leaves the old one; then it tells the user, and answers false.
    bool SaveToXmlFile(const QString& path) const;

protected:
    /// The id under which a property is kept: that of its dotted name.
    virtual std::int32_t GetMemberID(const CLitProperty& property) const;

private:
    struct Member {
        std::int32_t m_nID;
        LitRef<CLitProperty> m_property;
    };

    std::vector<Member>::const_iterator Lower(std::int32_t id) const;

    // In the order of their ids.
    std::vector<Member> m_members;
};
