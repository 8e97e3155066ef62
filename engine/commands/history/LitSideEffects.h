#pragma once

#include "engine/scene/actor/LitActorSurface.h"
#include "engine/selection/LitPropertyMap.h"

#include <list>

class CLitPropertyManager;

/// What setting properties changes besides their values, as it was before, for the undo of a
/// command: other properties, values at rest, geometry and joints.
class LitSideEffects {
public:
    /// Of a change that is about to replace the former values by those of `change`.
    LitSideEffects(const CLitPropertyMap& former, const CLitPropertyMap& change);
    ~LitSideEffects();

    /// The property of a tool tip tells what it shows, which may be the name; what it sets is the
    /// text that the actor keeps behind that. The map gets that text.
    static void TakeOwnToolTips(CLitPropertyMap& values);

    /// Anew, before the change is made again.
    void CaptureSurfaces(const CLitPropertyMap& former);
    /// The change has been made, or made again.
    void OnApplied();
    /// Applies the former values and takes back the rest.
    void Undo(CLitPropertyManager& manager, CLitPropertyMap& former);

    std::size_t GetMemoryUsage() const;

private:
    using Places = std::vector<std::pair<CLitModifiable*, std::int32_t>>;
    /// Link settings that a group keeps while it has no link.
    struct Unlinked {
        CLitKAssyGroup* m_pGroup;
        std::int32_t m_nAxis;
        bool m_bBoundariesActive;
    };

    void CaptureFollowers(CLitModifiable& object, const CLitPropertySet& former);
    void CaptureEffectPicture(CLitActor& actor, const CLitPropertySet& change);
    std::vector<std::int32_t> ListNeutral() const;
    void AppendAddedNeutral(const std::vector<std::int32_t>& former, Places& added) const;

    // Those of the change, and those to which they pass it on.
    std::vector<LitRef<CLitModifiable>> m_objects;
    // Those of them that a time change would have left alone.
    std::vector<CLitKAssyGroup*> m_untouched;
    // Former values of what the objects change by themselves together with the properties.
    LitValue<CLitPropertyMap> m_followers;
    // Between undo and redo: the values that they had after it.
    LitValue<CLitPropertyMap> m_followed;
    // Of effects that objects get together with another picture: the picture that the effect had.
    LitValue<CLitPropertyMap> m_effectPictures;
    // Groups whose path centre followed their bound until the change set it.
    std::vector<CLitKAssyGroup*> m_centered;
    std::list<CLitActor::Surface> m_surfaces;
    std::vector<Unlinked> m_unlinked;
    // Until the change is made: ids of the neutral values, a 0 after those of each object.
    std::vector<std::int32_t> m_neutralIds;
    // Neutral values that the change has left.
    Places m_addedNeutral;
};
