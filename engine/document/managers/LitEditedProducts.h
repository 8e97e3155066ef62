#pragma once

#include "Fennix/object/LitRef.h"

#include <QSet>
#include <QString>

#include <cstdint>
#include <map>
#include <vector>

class CLitAssyGroup;
class CLitAssyNode;
class CLitProperty;

/// How a group refers to the document that it is an instance of.
struct LitInstanceReference {
    explicit LitInstanceReference(const CLitAssyGroup& group);
    void Apply(CLitAssyGroup& group) const;

    QString m_reference;
    QString m_resolvedPath;
    bool m_bResolved;
    QSet<QString> m_content;
};

/// Groups that were instances of other documents until somebody gave objects in them other values.
/// Once these have their former values again, the groups can go back to being instances.
class LitEditedProducts {
public:
    LitEditedProducts();
    ~LitEditedProducts();

    /// Null: the group is an instance, or has changed in a way that no values take back.
    void SetReference(CLitAssyGroup& group, const LitInstanceReference* reference);
    const LitInstanceReference* FindReference(const CLitAssyGroup& group) const;
    /// Before the object changes: how it rests now counts, unless that is known already. What it
    /// will get as a value at rest for these ids is what it has there now.
    void KeepFormer(CLitAssyNode& object, const std::vector<std::int32_t>& ids = {});
    bool HasFormer(CLitAssyNode& object) const;
    /// Groups in which everything rests as it did.
    std::vector<CLitAssyGroup*> ListUnchanged() const;

private:
    struct Resting {
        explicit Resting(CLitAssyNode& object);
        bool IsPresent(CLitAssyNode& object) const;

        struct Value {
            LitRef<CLitProperty> m_value;
            /// Objects have no value at rest where nobody has ever set one.
            bool m_bIsStored;
        };
        std::int32_t m_nVisibility = 0;
        bool m_bVisibilityAlone = false;
        std::map<std::int32_t, Value> m_values;
    };

    struct Edited {
        LitRef<CLitAssyGroup> m_group;
        LitInstanceReference m_reference;
    };

    /// By plain pointers: nobody may count a group that is still being made, and looked for here.
    std::map<const CLitAssyGroup*, Edited> m_edited;
    std::map<LitRef<CLitAssyNode>, Resting> m_former;
};
