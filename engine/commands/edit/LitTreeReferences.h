#pragma once

#include "engine/scene/tree/LitTextReference.h"
#include "Fennix/object/LitRef.h"

#include <functional>
#include <unordered_map>
#include <vector>

class CLitAssyGroup;
class CLitAssyNode;
class CLitModifiable;
class CLitProperty;
class CLitPropertySet;
class CLitPropString;
class CLitView;
class CLitVornic;

/// A value that names objects among other things.
class LitINamesObjects {
public:
    /// The value with the present identifiers of the objects that are found. Null when it has them.
    virtual LitRef<CLitProperty> MakeMoved(const LitFindTarget& find) const = 0;

protected:
    ~LitINamesObjects() = default;
};

/// What stands in the copy of a group where the object stands in the source; null for null, and for
/// what isn't in the source.
CLitAssyNode* LitFindCopy(const CLitAssyGroup& source, CLitAssyGroup& copy,
                          const CLitAssyNode* object);

/// Values that name objects by their place in the assembly tree, such as a text that shows a
/// property of another part. They name the same objects once these stand elsewhere.
class LitTreeReferences {
public:
    /// While the tree is as the values say.
    explicit LitTreeReferences(CLitVornic& core);
    ~LitTreeReferences();
    LitTreeReferences(const LitTreeReferences&) = delete;
    LitTreeReferences& operator=(const LitTreeReferences&) = delete;

    /// Once the tree has changed.
    void Update() const;
    /// What objects in a copied group say of others in the source is about the copies of these.
    static void MoveIntoCopy(CLitVornic& core, const CLitAssyGroup& source, CLitAssyGroup& copy);

private:
    using Setter = std::function<void(const LitRef<CLitProperty>& value)>;
    struct Reference {
        LitRef<CLitPropString> m_value;
        /// The value with the identifiers that its targets had.
        QString m_former;
        Setter m_set;
    };
    /// One that implements LitINamesObjects, and all who have it.
    struct Names {
        LitRef<CLitProperty> m_value;
        std::vector<Setter> m_setters;
    };

    LitTreeReferences(CLitVornic& core, const std::vector<CLitModifiable*>& objects);
    void AddObject(CLitModifiable& object);
    void AddView(CLitView& view);
    void AddRecords(CLitView& view, CLitModifiable& object, const CLitPropertySet* records);
    void Add(const CLitProperty* value, const Setter& set);
    void AddNames(const CLitProperty& value, const Setter& set);
    CLitModifiable* AddTarget(const QString& identifier);
    /// Null for what has left the tree: it comes back to its place.
    CLitModifiable* FindTarget(const QString& identifier) const;

    const CLitVornic& m_core;
    std::unordered_map<QString, LitRef<CLitModifiable>> m_targets;
    std::vector<Reference> m_references;
    std::vector<Names> m_names;
};
