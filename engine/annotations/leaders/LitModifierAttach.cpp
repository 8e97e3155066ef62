/*
 * Offers the leader settings of an actor's drawable as editable properties. Two tables, each built
 * once and shared by the actors, tie property keys to the way that the property is made. The first
 * also holds conditions on the actor and serves lists and lookups by id, while the second is used
 * by key only. The accessors and setters ask the actor for its drawable anew, so no pointer to it
 * is kept here between calls.
 */
#include "engine/annotations/leaders/LitModifierAttach.h"

#include "engine/annotations/leaders/LitDrawModifierAttach.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/lines/LitStrokeProperties.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>

namespace {

using AttachTable = LitPropertyTable<CLitModifierAttach>;

constexpr std::int32_t ATTACH_GROUP = CLitModifierAttach::ATTACH_GROUP, ATTACH_BORDER_GROUP = 19;
constexpr std::int32_t ATTACH_KIND_LABEL = 11225, ATTACH_CURVATURE_LABEL = 76400;

// The kinds are copied into a vector because the array behind an initializer list is gone once the
// calling expression ends, while the condition lives on in a static table. Without a drawable the
// condition is false.
AttachTable::Condition IsAttachKind(std::initializer_list<LitAttachKind> list) {
    return [kinds = std::vector(list)](CLitModifierAttach& owner) {
        const CLitDrawModifierAttach* const drawable = owner.GetAttachDrawable();
        return drawable && std::ranges::count(kinds, drawable->m_nAttachKind);
    };
}

bool HasLeader(CLitModifierAttach& owner) {
    const CLitDrawModifierAttach* const drawable = owner.GetAttachDrawable();
    return drawable && drawable->m_nAttachKind != LIT_ATTACH_NONE;
}

bool HasLeaderEnd(CLitModifierAttach& owner) {
    const CLitDrawLineStyle* const style = owner.GetAttachLine();
    return style && style->m_nEndShape != LIT_END_NONE;
}

LitStrokeBinder<CLitModifierAttach> BindLeaderLine() {
    return {&CLitModifierAttach::GetAttachLine, &CLitDrawLineStyle::m_pLineStroke};
}

const AttachTable& GetAttachProperties() {
    static const auto properties = [] {
        using Attach = CLitModifierAttach;
        const auto stroked = IsAttachKind({LIT_ATTACH_MODEL, LIT_ATTACH_VERTEX, LIT_ATTACH_LINE,
                                           LIT_ATTACH_USER, LIT_ATTACH_SIMPLE});
        // Kinds that end in a dot are left out, as DrawLeaderLine draws the dot in place of a
        // chosen end shape.
        const auto withEnd = [](Attach& owner) {
            return owner.GetAttachDrawable() && owner.GetAttachDrawable()->HasLeaderShape();
        };
        const auto curved = IsAttachKind({LIT_ATTACH_ARC_TOOLTIP});
        const auto placed = IsAttachKind({LIT_ATTACH_USER});
        const LitStrokeBinder<Attach> line = BindLeaderLine();
        AttachTable table;
        // A pointer to a virtual maker still calls the actor's override, so actors can replace
        // such a property without touching the table.
        table.AddMaker(u"Text.DrawAnchor", &Attach::MakeDrawAnchorModifier);
        table.AddMaker(u"ActorCurve.Extremity.End", &Attach::MakeExtremityEndModifier)
            .When(withEnd);
        table.AddMaker(u"ActorCurve.Extremity.Size", &Attach::MakeExtremitySizeModifier)
            .When(withEnd)
            .When(HasLeaderEnd);
        // The line's width, type and colour are added in separate calls because each has its own
        // condition. Width also applies to the curved tail, where GetPath derives the breadth of
        // the base from it.
        line.AddTo(table, {.m_nGroup = ATTACH_GROUP, .m_width = {u"Text.Attach.Line.Width", 3}})
            .When([=](Attach& owner) { return stroked(owner) || curved(owner); })
            .Then(&Attach::OnAttachLineResized);
        // The limits match BuildCurvedTail: 100 percent either way is a half circle, and the sign
        // chooses the side to which the tail bends.
        table
            .AddField(MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Percent>(
                          u"Text.Attach.Line.Curvature", {ATTACH_CURVATURE_LABEL, ATTACH_GROUP, 8},
                          -100.0f, 100.0f),
                      &Attach::GetAttachLine, &CLitDrawLineStyle::m_fCurvature)
            .When(curved)
            .Then(&Attach::OnAttachLineResized);
        line.AddTo(table, {.m_nGroup = ATTACH_GROUP, .m_type = {u"Text.Attach.Line.Type", 7}})
            .When(stroked);
        // Colour is offered for every kind except LIT_ATTACH_NONE, wider than the conditions on
        // width and type.
        line.AddTo(table, {.m_nGroup = ATTACH_GROUP, .m_color = {u"Text.Attach.Line.Color", 5}})
            .When(HasLeader);
        table.AddMaker(u"Text.Position.Center", &Attach::MakePositionCenterModifier).When(placed);
        table.AddMaker(u"Text.Position.Middle", &Attach::MakePositionMiddleModifier).When(placed);
        // A second binder on the same style, aimed at the border stroke instead of the line
        // stroke. User-placed and simple leaders are not in its condition.
        LitStrokeBinder<Attach>{&Attach::GetAttachLine, &CLitDrawLineStyle::m_pBorderStroke}
            .AddTo(table, {.m_nGroup = ATTACH_BORDER_GROUP,
                           .m_show = {u"Attach.Border"},
                           .m_width = {u"Attach.Border.Width"},
                           .m_opacity = {u"Attach.Border.Opacity"},
                           .m_color = {u"Attach.Border.Color"},
                           .m_type = {u"Attach.Border.Type"}})
            .When(IsAttachKind({LIT_ATTACH_MODEL, LIT_ATTACH_VERTEX, LIT_ATTACH_LINE}));
        return table;
    }();
    return properties;
}

/// What is made on request only.
const AttachTable& GetUnlistedAttachProperties() {
    static const auto properties = [] {
        AttachTable table;
        // Kept out of the other table so that AppendAttachModifiers doesn't list it;
        // MakeLineAlphaModifier fetches it from here.
        BindLeaderLine().AddTo(
            table, {.m_nGroup = ATTACH_GROUP, .m_opacity = {u"Text.Attach.Line.Alpha", 6}});
        table.AddField(MakeLineEndSizePrototype(ATTACH_GROUP), &CLitModifierAttach::GetAttachLine,
                       &CLitDrawLineStyle::m_fShapeSize);
        return table;
    }();
    return properties;
}

LitRef<CLitPropEnum> MakeAttachKindPrototype() {
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(
        u"Text.DrawAnchor", {ATTACH_KIND_LABEL, ATTACH_GROUP, 1});
    // The values are counted up from 0, so the labels must stay in the order of LitAttachKind. The
    // fifth label, for example, gets the value 4, LIT_ATTACH_TOOLTIP. A new kind needs its label
    // at the matching place.
    std::int32_t kind = LIT_ATTACH_NONE;
    for (const std::int32_t label :
         {10628, 11223, 11224, 11291, 11235, 11063, 11377, 11384, 76401}) {
        prototype->AddItemById(std::uint32_t(kind), label, kind);
        ++kind;
    }
    return prototype;
}

LitRef<CLitPropVect> MakeLeaderPointPrototype(QStringView key) {
    // The visible flag is switched off for both points.
    return MakePropertyPrototype<CLitPropVect>(key, {.m_nOff = LIT_PROP_VISIBLE});
}

} // namespace

CLitDrawLineStyle* CLitModifierAttach::GetAttachLine() const {
    CLitDrawModifierAttach* const drawable = GetAttachDrawable();
    // The pointer leads into the drawable's own style, so writing through it changes the leader
    // directly. It must not outlive the drawable.
    return drawable ? &*drawable->m_lineStyle : nullptr;
}

void CLitModifierAttach::AppendAttachModifiers(CLitModifierList& list, bool all) {
    // With `all` the table is consulted even for an actor without a drawable; the makers below
    // then fall back to default values.
    if (all || GetAttachDrawable()) GetAttachProperties().Append(*this, list, all);
}

void CLitModifierAttach::AppendExtremityModifiers(CLitModifierList& list, bool all) {
    // The end shape is added without looking at the kind of leader or at the drawable, unlike in
    // the table. An actor that calls this decides for itself whether the shape applies.
    list.push_back(MakeExtremityEndModifier());
    if (all || HasLeaderEnd(*this)) list.push_back(MakeExtremitySizeModifier());
}

LitRef<CLitIModifier> CLitModifierAttach::FindAttachModifier(std::int32_t id, bool all) {
    return all || GetAttachDrawable() ? GetAttachProperties().Find(*this, id, all) : nullptr;
}

LitRef<CLitIModifier> CLitModifierAttach::MakeLineWidthModifier() {
    // The key has to match one registered in GetAttachProperties; the same holds for the type,
    // colour and curvature below.
    return GetAttachProperties().Make(*this, u"Text.Attach.Line.Width");
}

LitRef<CLitIModifier> CLitModifierAttach::MakeLineTypeModifier() {
    return GetAttachProperties().Make(*this, u"Text.Attach.Line.Type");
}

LitRef<CLitIModifier> CLitModifierAttach::MakeLineColorModifier() {
    return GetAttachProperties().Make(*this, u"Text.Attach.Line.Color");
}

LitRef<CLitIModifier> CLitModifierAttach::MakeLineCurvatureModifier() {
    return GetAttachProperties().Make(*this, u"Text.Attach.Line.Curvature");
}

LitRef<CLitIModifier> CLitModifierAttach::MakeLineAlphaModifier() {
    return GetUnlistedAttachProperties().Make(*this, u"Text.Attach.Line.Alpha");
}

LitRef<CLitIModifier> CLitModifierAttach::MakeExtremitySizeModifier() {
    // The listed table can't be used here: its entry for this key calls this very method, so the
    // lookup would come back without end. The field itself is therefore bound in the unlisted
    // table.
    return GetUnlistedAttachProperties().Make(*this, u"ActorCurve.Extremity.Size");
}

LitRef<CLitIModifier> CLitModifierAttach::MakeDrawAnchorModifier() {
    // The prototype with its items is built once, at the first call; each property is a copy that
    // carries the actor's current kind. Without a drawable the value is 0, LIT_ATTACH_NONE.
    static const auto prototype = MakeAttachKindPrototype();
    const CLitDrawModifierAttach* const drawable = GetAttachDrawable();
    return LitBind<&CLitModifierAttach::SetDrawAnchor>(
        this, CopyWithValue(prototype, std::uint32_t(drawable ? drawable->m_nAttachKind : 0)));
}

LitRef<CLitIModifier> CLitModifierAttach::MakeExtremityEndModifier() {
    static const auto prototype =
        MakeLineEndPrototype(u"ActorCurve.Extremity.End", {LIT_LABEL_END, ATTACH_GROUP}, true);
    const CLitDrawLineStyle* const style = GetAttachLine();
    // The shape is stored signed but travels as unsigned in the property; SetExtremityEnd converts
    // it back.
    return LitBind<&CLitModifierAttach::SetExtremityEnd>(
        this, CopyWithValue(prototype, std::uint32_t(style ? style->m_nEndShape : 0)));
}

LitRef<CLitIModifier> CLitModifierAttach::MakePositionCenterModifier() {
    static const auto prototype = MakeLeaderPointPrototype(u"Text.Position.Center");
    const CLitDrawModifierAttach* const drawable = GetAttachDrawable();
    // The value is the point at the time of the call. Later moves of the point need a new property
    // to be seen.
    return LitBind<&CLitModifierAttach::SetPositionCenter>(
        this, CopyWithValue(prototype, drawable ? drawable->m_positionCenter : sglVec3f()));
}

LitRef<CLitIModifier> CLitModifierAttach::MakePositionMiddleModifier() {
    static const auto prototype = MakeLeaderPointPrototype(u"Text.Position.Middle");
    const CLitDrawModifierAttach* const drawable = GetAttachDrawable();
    return LitBind<&CLitModifierAttach::SetPositionMiddle>(
        this, CopyWithValue(prototype, drawable ? drawable->m_positionMiddle : sglVec3f()));
}

void CLitModifierAttach::SetDrawAnchor(CLitPropEnum* property) {
    CLitDrawModifierAttach* const drawable = GetAttachDrawable();
    // Only the kind changes. The line style and the two placed points are kept, so switching back
    // to an earlier kind finds its settings again.
    if (drawable && property) drawable->m_nAttachKind = std::int32_t(property->GetValue());
}

void CLitModifierAttach::SetExtremityEnd(CLitPropEnum* property) {
    CLitDrawLineStyle* const style = GetAttachLine();
    // The size is left as it was, even when the shape becomes LIT_END_NONE and the size is no
    // longer listed.
    if (style && property) style->m_nEndShape = std::int32_t(property->GetValue());
}

void CLitModifierAttach::SetPositionCenter(CLitPropVect* property) {
    CLitDrawModifierAttach* const drawable = GetAttachDrawable();
    // Stored as given, in the drawable's coordinates, whatever the current kind; the middle point
    // is independent of it.
    if (drawable && property) drawable->m_positionCenter = property->GetValue();
}

void CLitModifierAttach::SetPositionMiddle(CLitPropVect* property) {
    CLitDrawModifierAttach* const drawable = GetAttachDrawable();
    if (drawable && property) drawable->m_positionMiddle = property->GetValue();
}
