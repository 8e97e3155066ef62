#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <vector>

class CLitActor;
class CLitKAssyGroup;

/// The sections of the document's trees. An object may have a row in several.
enum class TreeSection : std::uint8_t { ASSEMBLY, SETS, HOT_SPOTS, SCENARIOS, VIEWS, BOM };

/// What a row of a document tree stands for. It keeps its object alive while it is shown.
class LitTreeRow {
public:
    LitTreeRow(TreeSection section, CLitObject* object, int tag = 0);
    LitTreeRow(TreeSection section, CLitKAssyGroup* group, int tag = 0);
    /// A row without an object, whose tag is the number of its text.
    static LitTreeRow Heading(TreeSection section, int textId) {
        return {section, static_cast<CLitObject*>(nullptr), textId};
    }

    TreeSection GetSection() const { return m_eSection; }
    bool IsHeading() const { return !m_object; }
    /// Tells rows of the same object in one section apart.
    int GetTag() const { return m_nTag; }

    /// Each is null when the object is no such thing.
    /// @{
    CLitObject* GetObject() const { return m_object.get(); }
    CLitKAssyGroup* GetGroup() const { return m_pGroup; }
    CLitActor* GetActor() const;
    template <class T>
    T* As() const {
        return dynamic_cast<T*>(m_object.get());
    }
    /// @}

private:
    LitRef<CLitObject> m_object;
    CLitKAssyGroup* m_pGroup; // the same object
    int m_nTag;
    TreeSection m_eSection;
};

using LitTreeRows = std::vector<LitTreeRow>;
