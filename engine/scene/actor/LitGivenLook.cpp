/*
 * Decides how much of the colour and opacity of the groups above an object is seen on it.
 * LitNoteGiven and LitNoteGivenOver go through a property map before it is applied and add hidden
 * marks to it: that an object was given a look, and over which look of its groups. LitGetSeenColor
 * and LitGetSeenAlpha later use these marks through GetGiven and GetOver, and mix what is
 * inherited with what was given. The neutral properties of the groups hold their look at rest,
 * against which a change such as a fade is measured.
 */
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
using Over = CLitPropNumerical<std::uint32_t>;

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

/// Documents keep it at rest, and nothing else does.
const LitRef<Over>& GetOverPrototype(LitLook look) {
    constexpr LitPropertyLook hidden{.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_MERGEABLE |
                                               LIT_PROP_ANIMATABLE};
    static const auto s_color = MakePropertyPrototype<Over>(LIT_COLOR_GIVEN_OVER, hidden);
    static const auto s_alpha = MakePropertyPrototype<Over>(LIT_ALPHA_GIVEN_OVER, hidden);
    return look == LitLook::COLOR ? s_color : s_alpha;
}

// The value is read from the object's neutral properties alone; 0 stands both for none and for
// groups at rest.
std::uint32_t GetOver(const CLitAssyGroup& object, LitLook look) {
    const auto* const over =
        dynamic_cast<const Over*>(object.GetNeutralProperty(GetOverPrototype(look)->GetNameID()));
    return over ? over->GetValue() : 0;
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
    // Stops at the group or at the nearest linked document, whichever comes first. With a group A
    // around a linked document L around a part P, the walk from P ends at L, so A and L give true;
    // a group between L and P gives false.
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
    // Rest 128 and now 64 give 128, now 200 gives 200, and rest 0 gives 255. The result is thus at
    // least 1, and GetFading can divide by it.
    const int rest = GetAlphaAtRest(group);
    // What rests unseen is to fade in.
    return rest > 0 ? std::max<int>(rest, group.GetAlpha()) : 255;
}

/// What the group will have once the map is applied.
CLitColor GetComing(CLitAssyGroup& group, const CLitPropertyMap& map) {
    CLitColor coming = group.GetOwnColor();
    const CLitPropertySet* const values = map.FindObjectSet(&group);
    if (!values) return coming;
    if (const auto* const color =
            dynamic_cast<const CLitPropColor*>(values->FindProperty(GetId(LitLook::COLOR)))) {
        // The colour value brings an alpha along, which must not replace the opacity: that has its
        // own property, read below.
        const std::uint8_t alpha = coming.m_nAlpha;
        coming = color->GetValue();
        coming.m_nAlpha = alpha;
    }
    if (const auto* const alpha =
            dynamic_cast<const CLitPropUChar*>(values->FindProperty(GetId(LitLook::OPACITY))))
        coming.m_nAlpha = alpha->GetValue();
    return coming;
}

/// With that colour and opacity.
bool HasLook(const CLitAssyGroup& group, const CLitColor& own, LitLook look) {
    // Actors don't pass on what is their own.
    if (group.IsActor()) return false;
    // For opacity the rest counts too: a group that rests at 128 and is at 255 now has been
    // changed, and Above has to hear of it.
    return look == LitLook::COLOR ? own.m_bDefined
                                  : own.m_nAlpha < 255 || GetAlphaAtRest(group) < 255;
}

bool IsAtRest(const CLitAssyGroup& group, const CLitColor& own, LitLook look) {
    if (look == LitLook::OPACITY) return GetAlphaAtRest(group) == own.m_nAlpha;
    const auto* const rest =
        dynamic_cast<const CLitPropColor*>(group.GetNeutralProperty(GetId(look)));
    return !rest || rest->GetValue().IsEqualRGB(own);
}

/// What groups have together that an object in them can overrule: their opacity or colour, never 0.
class Above {
public:
    explicit Above(LitLook look) : m_nLook(look) {}

    /// From the innermost one outwards.
    void Add(const CLitAssyGroup& group, const CLitColor& own) {
        if (!HasLook(group, own, m_nLook)) return;
        // Opacities multiply, while each colour replaces the one before, so that the outermost
        // wins. Two groups of 128 give 255 * 0.252, rounded to 64.
        m_fOpacity *= own.m_nAlpha / 255.0;
        // Shifted by 1, since 0 is kept for groups at rest; Get lifts a fully faded opacity to 1
        // for the same reason.
        m_nColor = 1 + own.GetColorRef();
        m_bAtRest &= IsAtRest(group, own, m_nLook);
    }
    std::uint32_t Get() const {
        return m_nLook == LitLook::COLOR
                   ? m_nColor
                   : std::max(std::uint32_t(std::lround(255 * m_fOpacity)), 1u);
    }
    bool AreAtRest() const { return m_bAtRest; }

private:
    const LitLook m_nLook;
    double m_fOpacity = 1;
    std::uint32_t m_nColor = 1;
    bool m_bAtRest = true;
};

// Gives the groups as they are now, for comparison with what GetComingOver had noted. Both have to
// add the groups in the same order, or equal looks would differ.
std::uint32_t GetAboveNow(const CLitAssyGroup& object, LitLook look) {
    Above above(look);
    for (const CLitAssyGroup* group = object.GetParent(); group; group = group->GetParent())
        above.Add(*group, group->GetOwnColor());
    return above.Get();
}

/// Of an object that is given its own with the map.
std::uint32_t GetComingOver(const CLitAssyGroup& object, const CLitPropertyMap& map, LitLook look) {
    Above above(look);
    for (CLitAssyGroup* group = object.GetParent(); group; group = group->GetParent())
        above.Add(*group, GetComing(*group, map));
    return above.AreAtRest() ? 0 : above.Get();
}

/// What an object shows that was given its colour: that, unless a group covers it all the same.
CLitColor GetGivenColor(const CLitAssyGroup& object) {
    CLitColor color = object.GetOwnColor();
    // Goes outwards and lets later groups overwrite, so the outermost one that isn't overruled
    // decides.
    for (const CLitAssyGroup* group = object.GetParent(); group; group = group->GetParent())
        if (HasLook(*group, group->GetOwnColor(), LitLook::COLOR) &&
            !LitIsOverruled(*group, object, LitLook::COLOR))
            color = group->GetOwnColor();
    return color;
}

/// By what the groups multiply an opacity that the object was given, now or when none of them has
/// been faded: only as far as they have since.
double GetFading(const CLitAssyGroup& object, bool isUnfaded) {
    const std::uint32_t over = GetOver(object, LitLook::OPACITY);
    double fading = 1;
    for (const CLitAssyGroup* group = object.GetParent(); group; group = group->GetParent()) {
        if (group->IsActor()) continue;
        // When unfaded, now equals full: a group within the object's document then has no effect,
        // and one around it keeps full / 255. Otherwise a group that rests at 128 and is at 64
        // gives 64 / 128 = 0.5 within the document, but 64 / 255, about 0.25, around it.
        const int full = GetFullAlpha(*group), now = isUnfaded ? full : group->GetAlpha();
        if (now < 255 && !over)
            fading *= now / (IsAroundDocument(*group, object) ? 255.0 : double(full));
    }
    // With a noted look the groups count together instead of one by one: noted 128 and now 64 give
    // 0.5. The bound of 1 keeps groups that have become more opaque from lifting the object above
    // its own opacity.
    if (over && !isUnfaded)
        fading *= std::min(double(GetAboveNow(object, LitLook::OPACITY)) / over, 1.0);
    return fading;
}

bool IsGiven(CLitAssyGroup& object, const CLitPropertyMap& map, LitLook look) {
    const CLitPropertySet* const values = map.FindObjectSet(&object);
    return values && values->HasProperty(GetId(look));
}

template <class Property, class Value>
void Add(CLitPropertyMap& map, CLitAssyGroup& object, const LitRef<Property>& prototype,
         Value value) {
    const LitRef<Property> property = CopyWithValue(prototype, value);
    property->SetChanged(true);
    map.SetProperty(&object, property);
}

/// What objects have been given over a former look of the group counts as older than the new one,
/// which may also be the same again.
void CoverBelow(CLitAssyGroup& group, CLitPropertyMap& map, LitLook look) {
    for (CLitAssyNode& node : group.GetChildren()) {
        CLitAssyGroup* const child = node.AsGroup();
        if (!child) continue;
        // Objects that get this look with the same map are left out, as a 0 could replace what
        // LitNoteGivenOver has noted for them. The walk still goes on below them.
        if (GetOver(*child, look) && !IsGiven(*child, map, look))
            Add(map, *child, GetOverPrototype(look), 0u);
        CoverBelow(*child, map, look);
    }
}

std::uint8_t Mix(double from, double to, double share) {
    return std::uint8_t(std::lround(from + (to - from) * share));
}

/// What would be seen of that opacity of the object if no group had been faded.
double GetUnfadedAlpha(const CLitAssyGroup& object, double own) {
    const CLitAssyGroup* above = object.GetParent();
    while (above && above->IsActor())
        above = above->GetParent();
    // Groups enter with their full opacity. For an own 200 in a single group that rests at 128,
    // seen is 200 * 128 / 255, about 100; within one document, a share of 1 brings it back to 200,
    // since GetFading then gives 1.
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

LitRef<CLitIModifier> LitMakeGivenOverModifier(CLitKAssyGroup& object, LitLook look) {
    // Nothing is stored in the object, as GetOver reads the value from the neutral properties; the
    // look merely has to be worked out anew.
    constexpr auto set = [](CLitKAssyGroup& owner, Over*) { owner.SetDirty(LIT_NODE_APPEARANCE); };
    return LitBind<set>(&object, CopyWithValue(GetOverPrototype(look), GetOver(object, look)));
}

void LitAppendGivenModifiers(CLitKAssyGroup& object, std::vector<LitRef<CLitIModifier>>& list) {
    for (const LitLook look : {LitLook::COLOR, LitLook::OPACITY}) {
        if (object.GetGiven(look) != 0 || object.HasNeutralProperty(GetPrototype(look)->GetID()))
            list.push_back(LitMakeGivenModifier(object, look));
        if (object.HasNeutralProperty(GetOverPrototype(look)->GetID()))
            list.push_back(LitMakeGivenOverModifier(object, look));
    }
}

/// For each look that the map is about to give to an object.
template <class Visit>
static void VisitGiven(const CLitPropertyMap& map, const Visit& visit) {
    // The objects are listed first, since the visitors add properties to the same map, also for
    // objects that weren't in it.
    std::vector<CLitModifiable*> objects;
    map.CollectObjects(objects);
    for (CLitModifiable* const object : objects) {
        auto* const given = dynamic_cast<CLitAssyGroup*>(object);
        if (!given || !LitTakesLook(*given)) continue;
        for (const LitLook look : {LitLook::COLOR, LitLook::OPACITY})
            if (IsGiven(*given, map, look)) visit(*given, look);
    }
}

void LitNoteGiven(CLitPropertyMap& map) {
    VisitGiven(map, [&map](CLitAssyGroup& given, LitLook look) {
        // A view may know it alone.
        if (given.GetGiven(look) == 1 && given.GetTrack(GetPrototype(look)->GetNameID())) return;
        // In its next version, a linked product may have groups with a look.
        CLitAssyGroup* group = given.GetParent();
        // Ends at the nearest group with a look, now or once the map is applied, or at a linked
        // document. If it reaches the top, there is nothing to hold out against, and no mark is
        // made.
        while (group && !HasLook(*group, group->GetOwnColor(), look) &&
               !HasLook(*group, GetComing(*group, map), look) &&
               group->GetInstanceOfPath().isEmpty())
            group = group->GetParent();
        if (group) Add(map, given, GetPrototype(look), 1.0f);
    });
}

void LitNoteGivenOver(CLitPropertyMap& map) {
    VisitGiven(map, [&map](CLitAssyGroup& given, LitLook look) {
        const std::uint32_t over = GetComingOver(given, map, look);
        // Added only where it differs from what is noted, which includes a return to 0.
        if (over != GetOver(given, look)) Add(map, given, GetOverPrototype(look), over);
        if (!given.IsActor()) CoverBelow(given, map, look);
    });
}

bool LitTakesLook(const CLitAssyGroup& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return !object.IsSpecialActor() && !(group && group->HasKind(LIT_KIND_POINT));
}

bool LitIsOverruled(const CLitAssyGroup& group, const CLitAssyGroup& object, LitLook look) {
    const std::uint32_t over = GetOver(object, look);
    // All groups together must look just as noted. Once that differs, it is up to this group alone
    // and whether it is at rest.
    if (over && over == GetAboveNow(object, look)) return true;
    return !IsAroundDocument(group, object) && IsAtRest(group, group.GetOwnColor(), look);
}

void LitUpdateLookFromRest(CLitModifiable& object, std::int32_t id) {
    const auto isLook = [id](LitLook look) {
        return id == GetId(look) || id == GetOverPrototype(look)->GetNameID();
    };
    auto* const group = dynamic_cast<CLitAssyGroup*>(&object);
    if (group && (isLook(LitLook::COLOR) || isLook(LitLook::OPACITY)))
        group->SetDirty(LIT_NODE_APPEARANCE);
}

CLitColor LitGetSeenColor(const CLitKAssyGroup& object) {
    const CLitColor inherited = object.GetInheritedColor();
    if (!inherited.m_bDefined) return object.GetOwnColor();
    const double share = object.GetGiven(LitLook::COLOR);
    if (share == 0) return inherited;
    // An undefined colour can't be mixed by channels, so the change comes at once when the share
    // reaches 1.
    const CLitColor given = GetGivenColor(object);
    // The colours of the geometry may be many.
    if (!given.m_bDefined) return share < 1 ? inherited : given;
    return {Mix(inherited.m_nRed, given.m_nRed, share),
            Mix(inherited.m_nGreen, given.m_nGreen, share),
            Mix(inherited.m_nBlue, given.m_nBlue, share)};
}

std::uint8_t LitGetSeenAlpha(const CLitKAssyGroup& object) {
    const int own = object.GetAlpha(), above = object.GetParentAlpha();
    if (above == 255 || !LitTakesLook(object)) return object.GetAlpha();
    // Adding 127 rounds to the nearest: own 200 under 128 gives 25727 / 255 = 100. With a share of
    // 1 and one group in the same document that rests at 128, 200 is seen; once that group is at
    // 64, GetFading gives 0.5 and 100 is seen.
    const std::uint8_t seen((own * above + 127) / 255);
    const double share = object.GetGiven(LitLook::OPACITY);
    return share == 0 ? seen : Mix(seen, own * GetFading(object, false), share);
}

void LitStoreAlpha(CLitKAssyGroup& object, std::uint8_t alpha) {
    // Read before the effective opacity is replaced. The own opacity has to be set before
    // LitGetSeenAlpha works out the new one.
    const bool wasSeen = object.GetEffectiveAlpha() != 0;
    object.SetOwnAlpha(alpha);
    object.SetEffectiveAlpha(LitGetSeenAlpha(object));
    // What has no opacity has no bound and no section.
    if (wasSeen != (object.GetEffectiveAlpha() != 0)) object.SetDirty(LIT_NODE_APPEARANCE);
}

LitRef<CLitProperty> LitToSeenLook(const CLitModifiable& object,
                                   const LitRef<CLitProperty>& value) {
    const std::int32_t id = value ? value->GetNameID() : 0;
    if (id != GetId(LitLook::COLOR) && id != GetId(LitLook::OPACITY)) return value;
    const auto* const part = dynamic_cast<const CLitActor*>(&object);
    if (!part || !LitTakesLook(*part)) return value;
    const auto show = [&value]<class Property>(const Property& own, const auto& seen) {
        // Hands back the caller's property where nothing differs. Otherwise a clone is altered, so
        // that the given one stays as it is, and the clone takes over its changed flag.
        if (own.GetValue() == seen) return value;
        const LitRef<Property> shown = LitClone(own);
        shown->SetValue(seen);
        shown->SetChanged(own.IsChanged());
        return LitRef<CLitProperty>(shown);
    };
    if (const auto* const color = dynamic_cast<const CLitPropColor*>(value.get())) {
        CLitColor seen = LitGetSeenColor(*part);
        // With the alpha of the property itself, the comparison in show is up to the colour alone.
        seen.m_nAlpha = color->GetValue().m_nAlpha;
        return show(*color, seen);
    }
    const auto* const alpha = dynamic_cast<const CLitPropUChar*>(value.get());
    return alpha ? show(*alpha, std::uint8_t(std::lround(GetUnfadedAlpha(*part, part->GetAlpha()))))
                 : value;
}
