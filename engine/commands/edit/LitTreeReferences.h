#pragma once

#include "Fennix/object/LitRef.h"

#include <QString>

#include <functional>
#include <unordered_map>
#include <vector>

class CLitModifiable;
class CLitProperty;
class CLitPropertySet;
class CLitPropString;
class CLitView;
class CLitVornic;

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

private:
    using Setter = std::function<void(const LitRef<CLitPropString>& value)>;
    struct Reference {
        LitRef<CLitPropString> m_value;
        /// The value with the identifiers that its targets had.
        QString m_former;
        Setter m_set;
    };

    void AddObject(CLitModifiable& object);
    void AddView(CLitView& view);
    void AddRecords(CLitView& view, CLitModifiable& object, const CLitPropertySet* records);
    void Add(const CLitProperty* value, const Setter& set);

    const CLitVornic& m_core;
    std::unordered_map<QString, LitRef<CLitModifiable>> m_targets;
    std::vector<Reference> m_references;
};
