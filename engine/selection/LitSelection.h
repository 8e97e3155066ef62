#pragma once

#include "Fennix/object/LitList.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QString>

#include <memory>
#include <set>
#include <vector>

class CLitModifiable;
class CLitObjGlobalServer;
class CLitSaveContext;
template <class T>
class CLitHandleT;
namespace platform {
class XmlElement;
}

/// A set of a document's objects in the order of their addresses, if wanted also in the order in
/// which they came. Objects that aren't there can belong to it by identifier: they are among the
/// members as soon as they have come.
///
/// Held by value it wants a LitValue, like every counted object.
class CLitSelection : public virtual CLitObject {
public:
    using ObjectSet = std::set<LitRef<CLitModifiable>>;
    using ObjectList = std::vector<CLitModifiable*>;
    using HandleSet = std::set<LitRef<CLitHandleT<CLitModifiable>>>;

    explicit CLitSelection(bool ordered = false);
    /// Unordered, and without the objects that aren't there.
    CLitSelection(const CLitSelection& other);
    CLitSelection& operator=(const CLitSelection& other) { return Assign(other); }
    ~CLitSelection() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitSelection); }
    std::size_t GetMemoryUsage() const override;
    CLitSelection* Clone() const override { return new CLitSelection(*this); }

    using CLitObject::Assign;
    /// Takes over members, name and the persistent mark.
    virtual CLitSelection& Assign(const CLitSelection& other);
    /// The same members, name and persistent mark.
    bool IsEqual(const CLitSelection& other) const;
    bool IsNotEqual(const CLitSelection& other) const { return !IsEqual(other); }

    /// The name that users see.
    virtual QString GetName() const { return m_name; }
    virtual void SetDisplayName(const QString& name) { m_name = name; }
    /// By which documents refer to the selection, the name of the CLitObject; "-1" for none.
    QString GetIdent() const;
    void SetIdent(const QString& ident) { SetName(ident); }
    /// Written into every document.
    void SetPersistent(bool on) { m_bPersistent = on; }
    bool IsOrdered() const { return m_order != nullptr; }
    /// Made of all objects of a kind, and never written.
    virtual bool IsFamily() const { return false; }

    /// Members
    /// @{
    const ObjectSet& GetObjects() const;
    /// In the order in which they came, in an ordered selection; there without the members that
    /// came by identifier.
    ObjectList GetList() const;
    void AppendTo(ObjectList& list) const;
    bool Contains(CLitModifiable* object) const;
    std::size_t GetCount() const { return GetObjects().size(); }
    bool IsEmpty() const { return GetObjects().empty(); }
    /// The only member if it is a viewport, else null.
    CLitModifiable* GetSingleViewport() const;

    void Add(CLitModifiable* object);
    /// The object joins when it comes.
    void AddHandle(const LitRef<CLitHandleT<CLitModifiable>>& handle);
    /// With a server and an identifier the object comes back when one of that identifier comes.
    /// False when it wasn't a member.
    bool Remove(CLitModifiable* object, CLitObjGlobalServer* server = nullptr,
                const QString& ident = QString());
    /// @{
    void RemoveObjects(const ObjectList& objects, CLitObjGlobalServer* server = nullptr,
                       const QString& ident = QString());
    void RemoveObjects(const ObjectSet& objects, CLitObjGlobalServer* server = nullptr,
                       const QString& ident = QString());
    /// @}
    /// Removes a member and adds what is none.
    void Toggle(CLitModifiable* object);
    void Clear();
    const HandleSet& GetHandles() const { return m_handles; }
    /// Groups that were selected although only parts in them are members: assemblies that somebody
    /// has chosen, and what lacks its content there.
    /// @{
    const ObjectSet& GetMissing() const { return m_missing; }
    void AddMissing(CLitModifiable& group);
    /// @}
    /// @}

    /// Adding, removing and toggling many; the second kind gives a new, unordered selection.
    /// @{
    CLitSelection& operator+=(const ObjectSet& objects);
    CLitSelection& operator+=(const ObjectList& objects);
    CLitSelection& operator+=(const CLitSelection& other);
    CLitSelection& operator-=(const ObjectSet& objects);
    CLitSelection& operator-=(const ObjectList& objects);
    CLitSelection& operator-=(const CLitSelection& other);
    CLitSelection& operator^=(const ObjectSet& objects);
    CLitSelection& operator^=(const ObjectList& objects);
    CLitSelection& operator^=(const CLitSelection& other);
    template <class Objects>
    CLitSelection operator+(const Objects& objects) const {
        CLitSelection result(*this);
        result += objects;
        return result;
    }
    template <class Objects>
    CLitSelection operator-(const Objects& objects) const {
        CLitSelection result(*this);
        result -= objects;
        return result;
    }
    template <class Objects>
    CLitSelection operator^(const Objects& objects) const {
        CLitSelection result(*this);
        result ^= objects;
        return result;
    }
    /// @}

    /// XML
    /// @{
    /// Appends an element with the identifiers of the members, each followed by "#". A selection
    /// that isn't persistent writes only when the context asks for all; no context does.
    virtual void SaveXml(const platform::XmlElement& parent, CLitSaveContext* context) const;
    void SaveXmlDefault(const platform::XmlElement& parent) const { SaveXml(parent, nullptr); }
    /// With an element a member, which holds its display name.
    void SaveNamesXml(const platform::XmlElement& parent) const;
    /// One of the two forms as a whole document.
    QString ToXmlText(bool full) const;
    /// Adds the objects that either form names: the first of each name, or all. An empty name in
    /// the element leaves the selection's own.
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server, bool all);
    /// @}

protected:
    /// The identifiers of the members, each followed by "#".
    QString GetMembersText() const;

private:
    // The members of an ordered selection as they came.
    struct Order;

    // Ambiguous here: SetDisplayName or SetIdent.
    using CLitObject::SetName;

    void ResolveHandles() const;
    bool Erase(CLitModifiable* object);
    platform::XmlElement AppendElement(const platform::XmlElement& parent) const;

    mutable ObjectSet m_objects;
    mutable HandleSet m_handles;
    ObjectSet m_missing;
    std::unique_ptr<Order> m_order;
    QString m_name;
    bool m_bPersistent = true;
};

template <>
void CLitList<CLitSelection>::WriteXml(const platform::XmlElement& parent) const;
