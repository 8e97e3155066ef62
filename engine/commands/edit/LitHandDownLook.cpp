/*
 * Takes colours and opacities away from the groups above the objects in a map and gives them to
 * the other branches there, in one independent pass for each of the two. A pass first collects the
 * groups above the objects and notes which of their looks the objects don't overrule. It then
 * walks down from the roots, carrying along what has been taken, and gathers new values without
 * touching the map. These enter the map only at the end, and only if the animation doesn't
 * interfere.
 */
#include "engine/commands/edit/LitHandDownLook.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <set>
#include <utility>
#include <vector>

namespace {

/// Hands down one of the two. The alpha of a colour is the opacity.
class Descent {
public:
    Descent(CLitPropertyMap& map, QStringView name, bool isOpacity)
        : m_map(map), m_nId(CLitPropIDServer::Instance().GetID(name)), m_bOpacity(isOpacity) {
        m_none.m_bDefined = false;
    }

    void Run() {
        std::vector<CLitModifiable*> objects;
        m_map.CollectObjects(objects);
        for (CLitModifiable* const object : objects) {
            auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
            if (!group || !LitTakesLook(*group) || !group->GetParent() || !IsGiven(*group))
                continue;
            group->GetParent()->AddWithAncestors(m_above);
            const LitLook look = m_bOpacity ? LitLook::OPACITY : LitLook::COLOR;
            for (CLitAssyGroup* above = group->GetParent(); above; above = above->GetParent())
                if (!IsNone(above->GetOwnColor()) && !LitIsOverruled(*above, *group, look))
                    m_taken.insert(above);
            const CLitVornic* const core = group->GetVornic();
            const CLitKKeyframer* const keyframer = core ? core->GetKeyframer() : nullptr;
            if (!keyframer) continue;
            m_fNow = keyframer->GetTime();
            // The animation would fade all of them until now: the others wouldn't look as before.
            m_bAnimated |= m_bOpacity && m_fNow > 0 && keyframer->IsAutoKey() &&
                           core->IsAnimationMode() && !core->IsViewInAnimation();
        }
        // Each root starts one walk, which follows only the groups above the objects. A group that
        // the map itself gives a value isn't entered.
        for (CLitAssyGroup* const group : m_above)
            if (!group->GetParent() && !IsGiven(*group)) Visit(*group, m_none);
        // A single group in conflict with the animation gives up the whole pass. The values wait
        // in m_values because the conflict may show only at the end of the walk.
        if (m_bAnimated) return;
        for (const auto& [group, value] : m_values)
            m_map.SetProperty(group, value);
    }

private:
    bool IsGiven(CLitAssyGroup& group) const {
        const CLitPropertySet* const values = m_map.FindObjectSet(&group);
        return values && values->HasProperty(m_nId);
    }

    bool IsNone(const CLitColor& color) const {
        return m_bOpacity ? color.m_nAlpha == 255 : !color.m_bDefined;
    }

    /// What is seen of an object below a group that shows itself so.
    static CLitColor Cover(const CLitColor& above, const CLitColor& own) {
        CLitColor seen = above.m_bDefined ? above : own;
        // Adding 127 rounds to the nearest value: 200 below 100 gives 20127 / 255 = 78. With 255
        // on one side the other comes out unchanged.
        seen.m_nAlpha = std::uint8_t((own.m_nAlpha * above.m_nAlpha + 127) / 255);
        return seen;
    }

    /// Of a group above the objects.
    void Visit(CLitAssyGroup& group, const CLitColor& above) {
        // A group keeps its look if the objects overrule it and nothing comes from above. Once
        // something does come from above, its own look has to be merged with that and handed on,
        // or it would be lost. For a red group with A and B, where the map gives A blue, the group
        // loses its red, A is skipped and B gets red.
        const bool isKept = IsNone(above) && !m_taken.contains(&group);
        const CLitColor seen = Cover(above, isKept ? m_none : group.GetOwnColor());
        // Actors don't pass on what is their own.
        const bool isActor = group.IsActor();
        if (!IsNone(seen)) Set(group, isActor ? seen : m_none);
        const CLitColor& below = isActor ? above : seen;
        for (CLitAssyNode& node : group.GetChildren()) {
            CLitAssyGroup* const child = node.AsGroup();
            if (!child || !LitTakesLook(*child) || IsGiven(*child)) continue;
            // Branches without any of the objects get the value at their top and aren't entered,
            // as it covers what lies below.
            if (m_above.contains(child))
                Visit(*child, below);
            else if (!IsNone(below))
                Set(*child, Cover(below, child->GetOwnColor()));
        }
    }

    void Set(CLitAssyGroup& group, CLitColor color) {
        const CLitTrack* const track = group.GetTrack(m_nId);
        // Checked before comparing values, so a later key counts even where the value would stay
        // the same.
        m_bAnimated |= track && float(track->GetLastKeyTime()) > m_fNow;
        const CLitColor& own = group.GetOwnColor();
        if (m_bOpacity) {
            if (color.m_nAlpha == own.m_nAlpha) return;
            const auto opacity = LitMake<CLitPropUChar>(m_nId);
            opacity->SetValue(color.m_nAlpha);
            m_values.emplace_back(&group, opacity);
        } else if (color.IsDifferentRGB(own)) {
            // Alpha belongs to the other pass, so the colour is written with the group's present
            // one.
            color.m_nAlpha = own.m_nAlpha;
            const auto property = LitMake<CLitPropColor>(m_nId);
            property->SetValue(color);
            m_values.emplace_back(&group, property);
        }
    }

    CLitPropertyMap& m_map;
    const std::int32_t m_nId;
    const bool m_bOpacity;
    CLitColor m_none;
    float m_fNow = 0;
    /// The groups in which the objects lie, up to the root.
    std::set<CLitAssyGroup*> m_above;
    /// Those of them that the objects don't overrule.
    std::set<const CLitAssyGroup*> m_taken;
    std::vector<std::pair<CLitAssyGroup*, LitRef<CLitProperty>>> m_values;
    bool m_bAnimated = false;
};

} // namespace

void LitHandDownLook(CLitPropertyMap& map) {
    Descent(map, u"Actor.Color", false).Run();
    Descent(map, u"Actor.Alpha", true).Run();
}
