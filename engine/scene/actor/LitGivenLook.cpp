#include "engine/scene/actor/LitGivenLook.h"

#include "engine/scene/actor/LitActorExtras.h"
#include "engine/scene/actor/LitActorOwnLook.h"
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
using OwnLook = CLitActor::OwnLook;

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
void SetGiven(CLitActor& part, Given* property) {
    if (!property || property->GetValue() == OwnLook::GetGiven(part, LOOK)) return;
    OwnLook::SetGiven(part, LOOK, property->GetValue());
    part.SetDirty(LIT_NODE_APPEARANCE);
}

/// Around the document that the part came with, however many documents are around that.
bool IsAroundDocument(const CLitAssyGroup& group, const CLitActor& part) {
    const CLitAssyGroup* above = part.GetParent();
    while (above && above != &group && above->GetInstanceOfPath().isEmpty())
        above = above->GetParent();
    return above && !above->GetInstanceOfPath().isEmpty();
}

int GetAlphaAtRest(const CLitAssyGroup& group) {
    const auto* const rest =
        dynamic_cast<const CLitPropUChar*>(group.GetNeutralProperty(GetId(LitLook::OPACITY)));
    return rest ? rest->GetValue() : group.GetAlpha();
}

bool HasLook(const CLitAssyGroup& group, LitLook look) {
    // Actors don't pass on what is their own.
    if (group.IsActor()) return false;
    return look == LitLook::COLOR ? group.GetOwnColor().m_bDefined
                                  : group.GetAlpha() < 255 || GetAlphaAtRest(group) < 255;
}

/// What a part shows that was given its colour: that, unless a group covers it all the same.
CLitColor GetGivenColor(const CLitActor& part) {
    CLitColor color = part.GetOwnColor();
    for (const CLitAssyGroup* group = part.GetParent(); group; group = group->GetParent())
        if (HasLook(*group, LitLook::COLOR) && !LitIsOverruled(*group, part, LitLook::COLOR))
            color = group->GetOwnColor();
    return color;
}

/// By what the groups multiply the part's opacity, now or when none of them has been faded. One
/// that the part was given fades only as far as they have.
double GetFading(const CLitActor& part, bool isGiven, bool isUnfaded) {
    double fading = 1;
    for (const CLitAssyGroup* group = part.GetParent(); group; group = group->GetParent()) {
        if (group->IsActor()) continue;
        const int rest = GetAlphaAtRest(*group), now = group->GetAlpha();
        // What rests unseen is to fade in.
        const int full = rest > 0 ? std::max(rest, now) : 255;
        if (full == 255 && (now == 255 || isUnfaded)) continue;
        const bool isOverruled = isGiven && !IsAroundDocument(*group, part);
        fading *= (isUnfaded ? full : now) / (isOverruled ? double(full) : 255.0);
    }
    return fading;
}

std::uint8_t Mix(double from, double to, double share) {
    return std::uint8_t(std::lround(from + (to - from) * share));
}

} // namespace

float CLitActor::OwnLook::GetGiven(const CLitActor& actor, LitLook look) {
    if (!actor.m_extras) return 0;
    return look == LitLook::COLOR ? actor.m_extras->m_fColorGiven : actor.m_extras->m_fAlphaGiven;
}

void CLitActor::OwnLook::SetGiven(CLitActor& actor, LitLook look, float given) {
    Extras& extras = actor.NeedExtras();
    (look == LitLook::COLOR ? extras.m_fColorGiven : extras.m_fAlphaGiven) =
        std::clamp(given, 0.0f, 1.0f);
}

LitRef<CLitIModifier> LitMakeGivenModifier(CLitActor& part, LitLook look) {
    const auto property = CopyWithValue(GetPrototype(look), OwnLook::GetGiven(part, look));
    return look == LitLook::COLOR ? LitBind<&SetGiven<LitLook::COLOR>>(&part, property)
                                  : LitBind<&SetGiven<LitLook::OPACITY>>(&part, property);
}

bool LitKnowsGiven(const CLitActor& part, LitLook look) {
    return OwnLook::GetGiven(part, look) != 0 ||
           part.HasNeutralProperty(GetPrototype(look)->GetID());
}

void LitNoteGiven(CLitPropertyMap& map) {
    std::vector<CLitModifiable*> objects;
    map.CollectObjects(objects);
    for (CLitModifiable* const object : objects) {
        auto* const part = dynamic_cast<CLitActor*>(object);
        if (!part || part->IsSpecialActor()) continue;
        for (const LitLook look : {LitLook::COLOR, LitLook::OPACITY}) {
            // A view may know it alone.
            const bool isKnown = OwnLook::GetGiven(*part, look) == 1 &&
                                 part->GetTrack(GetPrototype(look)->GetNameID());
            if (isKnown || !map.FindObjectSet(part)->HasProperty(GetId(look))) continue;
            // In its next version, a linked product may have groups with a look.
            const CLitAssyGroup* group = part->GetParent();
            while (group && !HasLook(*group, look) && group->GetInstanceOfPath().isEmpty())
                group = group->GetParent();
            if (!group) continue;
            const LitRef<Given> given = CopyWithValue(GetPrototype(look), 1.0f);
            given->SetChanged(true);
            map.SetProperty(part, given);
        }
    }
}

bool LitIsOverruled(const CLitAssyGroup& group, const CLitActor& part, LitLook look) {
    if (IsAroundDocument(group, part)) return false;
    if (look == LitLook::OPACITY) return GetAlphaAtRest(group) == group.GetAlpha();
    const auto* const rest =
        dynamic_cast<const CLitPropColor*>(group.GetNeutralProperty(GetId(look)));
    return !rest || rest->GetValue().IsEqualRGB(group.GetOwnColor());
}

CLitColor LitGetSeenColor(const CLitKAssyGroup& object) {
    const CLitColor inherited = object.GetInheritedColor();
    if (!inherited.m_bDefined) return object.GetOwnColor();
    const CLitActor* const part = const_cast<CLitKAssyGroup&>(object).AsActor();
    const double share = part ? OwnLook::GetGiven(*part, LitLook::COLOR) : 0;
    if (share == 0) return inherited;
    const CLitColor given = GetGivenColor(*part);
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
    const CLitActor* const part = const_cast<CLitKAssyGroup&>(object).AsActor();
    const double share = part ? OwnLook::GetGiven(*part, LitLook::OPACITY) : 0;
    return share == 0 ? seen : Mix(seen, own * GetFading(*part, true, false), share);
}

LitRef<CLitProperty> LitToSeenLook(const CLitModifiable& object,
                                   const LitRef<CLitProperty>& value) {
    const std::int32_t id = value ? value->GetNameID() : 0;
    if (id != GetId(LitLook::COLOR) && id != GetId(LitLook::OPACITY)) return value;
    const auto* const part = dynamic_cast<const CLitActor*>(&object);
    if (!part || part->IsSpecialActor()) return value;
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
    const auto getOpacity = [part](bool isGiven) {
        return part->GetAlpha() * GetFading(*part, isGiven, true);
    };
    const double given = OwnLook::GetGiven(*part, LitLook::OPACITY);
    return alpha ? show(*alpha, Mix(getOpacity(false), getOpacity(true), given)) : value;
}
