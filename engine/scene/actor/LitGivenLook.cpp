#include "engine/scene/actor/LitGivenLook.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

using Given = CLitPropNumerical<float>;

std::int32_t GetId(LitLook look) {
    static const std::int32_t s_nColor = CLitPropIDServer::Instance().GetID(u"Actor.Color");
    static const std::int32_t s_nAlpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    return look == LitLook::COLOR ? s_nColor : s_nAlpha;
}

const LitRef<Given>& GetPrototype(LitLook look) {
    constexpr LitPropertyLook hidden{.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_MERGEABLE};
    static const auto s_color = MakePropertyPrototype<Given>(LIT_COLOR_GIVEN, hidden);
    static const auto s_alpha = MakePropertyPrototype<Given>(LIT_ALPHA_GIVEN, hidden);
    return look == LitLook::COLOR ? s_color : s_alpha;
}

template <LitLook LOOK>
void SetGiven(CLitKAssyGroup& object, Given* property) {
    if (!property) return;
    const float former = object.GetGiven(LOOK);
    object.SetGiven(LOOK, property->GetValue());
    if (object.GetGiven(LOOK) != former) object.SetDirty(LIT_NODE_APPEARANCE);
}

/// Around the document that the object came with, however many documents are around that.
bool IsAroundDocument(const CLitAssyGroup& group, const CLitAssyGroup& object) {
    const CLitAssyGroup* above = object.GetParent();
    while (above && above != &group && above->GetInstanceOfPath().isEmpty())
        above = above->GetParent();
    return above && !above->GetInstanceOfPath().isEmpty();
}

int GetAlphaAtRest(const CLitAssyGroup& group) {
    const auto* const rest =
        dynamic_cast<const CLitPropUChar*>(group.GetNeutralProperty(GetId(LitLook::OPACITY)));
    return rest ? rest->GetValue() : group.GetAlpha();
}

/// Before the group was faded.
int GetFullAlpha(const CLitAssyGroup& group) {
    const int rest = GetAlphaAtRest(group);
    // What rests unseen is to fade in.
    return rest > 0 ? std::max<int>(rest, group.GetAlpha()) : 255;
}

bool HasLook(const CLitAssyGroup& group, LitLook look) {
    // Actors don't pass on what is their own.
    if (group.IsActor()) return false;
    return look == LitLook::COLOR ? group.GetOwnColor().m_bDefined
                                  : group.GetAlpha() < 255 || GetAlphaAtRest(group) < 255;
}

/// What an object shows that was given its colour: that, unless a group covers it all the same.
CLitColor GetGivenColor(const CLitAssyGroup& object) {
    CLitColor color = object.GetOwnColor();
    for (const CLitAssyGroup* group = object.GetParent(); group; group = group->GetParent())
        if (HasLook(*group, LitLook::COLOR) && !LitIsOverruled(*group, object, LitLook::COLOR))
            color = group->GetOwnColor();
    return color;
}

/// By what the groups multiply an opacity that the object was given, now or when none of them has
/// been faded: only as far as they have.
double GetFading(const CLitAssyGroup& object, bool isUnfaded) {
    double fading = 1;
    for (const CLitAssyGroup* group = object.GetParent(); group; group = group->GetParent()) {
        if (group->IsActor()) continue;
        const int full = GetFullAlpha(*group), now = isUnfaded ? full : group->GetAlpha();
        if (now < 255) fading *= now / (IsAroundDocument(*group, object) ? 255.0 : double(full));
    }
    return fading;
}

std::uint8_t Mix(double from, double to, double share) {
    return std::uint8_t(std::lround(from + (to - from) * share));
}

/// What would be seen of that opacity of the object if no group had been faded.
double GetUnfadedAlpha(const CLitAssyGroup& object, double own) {
    const CLitAssyGroup* above = object.GetParent();
    while (above && above->IsActor())
        above = above->GetParent();
    const double seen = above ? own * GetUnfadedAlpha(*above, GetFullAlpha(*above)) / 255 : own;
    const double share = object.GetGiven(LitLook::OPACITY);
    return share == 0 ? seen : seen + (own * GetFading(object, true) - seen) * share;
}

} // namespace

LitRef<CLitIModifier> LitMakeGivenModifier(CLitKAssyGroup& object, LitLook look) {
    const auto property = CopyWithValue(GetPrototype(look), object.GetGiven(look));
    return look == LitLook::COLOR ? LitBind<&SetGiven<LitLook::COLOR>>(&object, property)
                                  : LitBind<&SetGiven<LitLook::OPACITY>>(&object, property);
}

void LitAppendGivenModifiers(CLitKAssyGroup& object, std::vector<LitRef<CLitIModifier>>& list) {
    for (const LitLook look : {LitLook::COLOR, LitLook::OPACITY})
        if (object.GetGiven(look) != 0 || object.HasNeutralProperty(GetPrototype(look)->GetID()))
            list.push_back(LitMakeGivenModifier(object, look));
}

void LitNoteGiven(CLitPropertyMap& map) {
    std::vector<CLitModifiable*> objects;
    map.CollectObjects(objects);
    for (CLitModifiable* const object : objects) {
        auto* const given = dynamic_cast<CLitAssyGroup*>(object);
        if (!given || !LitTakesLook(*given)) continue;
        for (const LitLook look : {LitLook::COLOR, LitLook::OPACITY}) {
            // A view may know it alone.
            const bool isKnown =
                given->GetGiven(look) == 1 && given->GetTrack(GetPrototype(look)->GetNameID());
            if (isKnown || !map.FindObjectSet(given)->HasProperty(GetId(look))) continue;
            // In its next version, a linked product may have groups with a look.
            const CLitAssyGroup* group = given->GetParent();
            while (group && !HasLook(*group, look) && group->GetInstanceOfPath().isEmpty())
                group = group->GetParent();
            if (!group) continue;
            const LitRef<Given> mark = CopyWithValue(GetPrototype(look), 1.0f);
            mark->SetChanged(true);
            map.SetProperty(given, mark);
        }
    }
}

bool LitTakesLook(const CLitAssyGroup& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return !object.IsSpecialActor() && !(group && group->HasKind(LIT_KIND_POINT));
}

bool LitIsOverruled(const CLitAssyGroup& group, const CLitAssyGroup& object, LitLook look) {
    if (IsAroundDocument(group, object)) return false;
    if (look == LitLook::OPACITY) return GetAlphaAtRest(group) == group.GetAlpha();
    const auto* const rest =
        dynamic_cast<const CLitPropColor*>(group.GetNeutralProperty(GetId(look)));
    return !rest || rest->GetValue().IsEqualRGB(group.GetOwnColor());
}

CLitColor LitGetSeenColor(const CLitKAssyGroup& object) {
    const CLitColor inherited = object.GetInheritedColor();
    if (!inherited.m_bDefined) return object.GetOwnColor();
    const double share = object.GetGiven(LitLook::COLOR);
    if (share == 0) return inherited;
    const CLitColor given = GetGivenColor(object);
    // The colours of the geometry may be many.
    if (!given.m_bDefined) return share < 1 ? inherited : given;
    return {Mix(inherited.m_nRed, given.m_nRed, share),
            Mix(inherited.m_nGreen, given.m_nGreen, share),
            Mix(inherited.m_nBlue, given.m_nBlue, share)};
}

std::uint8_t LitGetSeenAlpha(const CLitKAssyGroup& object) {
    const int own = object.GetAlpha(), above = object.GetParentAlpha();
    if (above == 255) return object.GetAlpha();
    const std::uint8_t seen((own * above + 127) / 255);
    const double share = object.GetGiven(LitLook::OPACITY);
    return share == 0 ? seen : Mix(seen, own * GetFading(object, false), share);
}

LitRef<CLitProperty> LitToSeenLook(const CLitModifiable& object,
                                   const LitRef<CLitProperty>& value) {
    const std::int32_t id = value ? value->GetNameID() : 0;
    if (id != GetId(LitLook::COLOR) && id != GetId(LitLook::OPACITY)) return value;
    const auto* const part = dynamic_cast<const CLitActor*>(&object);
    if (!part || !LitTakesLook(*part)) return value;
    const auto show = [&value]<class Property>(const Property& own, const auto& seen) {
        if (own.GetValue() == seen) return value;
        const LitRef<Property> shown = LitClone(own);
        shown->SetValue(seen);
        shown->SetChanged(own.IsChanged());
        return LitRef<CLitProperty>(shown);
    };
    if (const auto* const color = dynamic_cast<const CLitPropColor*>(value.get())) {
        CLitColor seen = LitGetSeenColor(*part);
        seen.m_nAlpha = color->GetValue().m_nAlpha;
        return show(*color, seen);
    }
    const auto* const alpha = dynamic_cast<const CLitPropUChar*>(value.get());
    return alpha ? show(*alpha, std::uint8_t(std::lround(GetUnfadedAlpha(*part, part->GetAlpha()))))
                 : value;
}
