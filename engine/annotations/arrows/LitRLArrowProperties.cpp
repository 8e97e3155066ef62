/*
 * Describes an arrow's editable properties as a table of rows that join a prototype to a getter
 * and setter or to a field of the drawable's data. The helpers append their rows to one table;
 * MakeProperties fixes the order and sets conditions and follow-up calls on whole runs of rows
 * through Since. The table is built once and shared, so its callbacks receive the actor as an
 * argument. GetModifiers and FindModifier combine it with the table from GetKindProperties.
 */
#include "engine/annotations/arrows/LitRLArrow.h"

#include "engine/annotations/arrows/LitDrawRLArrow.h"
#include "engine/annotations/redlines/LitRedlineRows.h"

#include <algorithm>

namespace {

enum ArrowLabel : std::int32_t {
    ARROW_LABEL_EXTREMITY = 10548,
    ARROW_LABEL_LENGTH = 11035,
    ARROW_LABEL_BOTH = 11285,
    ARROW_LABEL_GRADIENT = 11446,
    ARROW_LABEL_WIDTH = 11700,
    ARROW_LABEL_HEAD_SHAPE = 21014,
    ARROW_LABEL_HEAD_WIDTH = 21015,
    ARROW_LABEL_HEAD_LENGTH = 21016,
    ARROW_LABEL_SIZING = 76403,
    ARROW_LABEL_ABSOLUTE = 76404,
    ARROW_LABEL_WORLD = 76405,
    ARROW_LABEL_SCREEN = 76406
};

using ArrowRows = LitRedlineRows<CLitRLArrow>;

constexpr std::int32_t ARROW_FILL_GROUP = 6;
// Serves twice: as the way from an actor to the object that holds a field, and as a condition,
// where a null drawable counts as false.
constexpr auto ARROW_DRAWABLE = &CLitRLArrow::GetArrowDrawable;

double GetArrowThickness(CLitRLArrow& actor) {
    return actor.GetArrowDrawable() ? actor.GetArrowDrawable()->m_dThickness : 0;
}

// Two rows with the same label present one value, first in whole pixels, then as a length.
// IsWorldSized decides which of them applies, so their conditions have to change together.
void AddArrowThickness(ArrowRows::Table& table, std::int32_t group) {
    table
        .Add(
            MakePropertyPrototype<CLitPropUChar, LitPlainUnit::Pixel>(u"Actor.Thickness",
                                                                      {ARROW_LABEL_WIDTH}),
            [](CLitRLArrow& actor) {
                // A double outside the range of uint8_t has no defined conversion, so it is
                // clamped first: 300.5 gives 255, and 12.8 is cut to 12.
                return std::uint8_t(std::clamp(GetArrowThickness(actor), 0.0, 255.0));
            },
            [](CLitRLArrow& actor, std::uint8_t pixels) {
                if (pixels != 0 && actor.IsArrowMarked() && !actor.IsWorldSized())
                    actor.GetArrowDrawable()->SetThickness(pixels);
            })
        .When([](CLitRLArrow&) { return false; })
        .Adjust([](CLitRLArrow& actor, CLitProperty& pixels) {
            pixels.SetVisible(!actor.IsWorldSized());
        });
    table
        .Add(MakeLengthPrototype<double>(u"Actor.Thickness2", {ARROW_LABEL_WIDTH, group, 9}),
             GetArrowThickness,
             [](CLitRLArrow& actor, double thickness) {
                 // NaN fails the comparison with zero. Finiteness is tested on the float, since a
                 // double such as 1e39 is finite but too large for one. An exact zero is stored as
                 // 0.0001.
                 if (actor.IsWorldSized() && thickness >= 0 && std::isfinite(float(thickness)))
                     actor.GetArrowDrawable()->SetThickness(thickness == 0 ? 0.0001f
                                                                           : float(thickness));
             })
        .When(&CLitRLArrow::IsWorldSized);
}

void AddArrowHead(ArrowRows::Table& table, std::int32_t group) {
    table.AddField(
        MakeChoicePrototype(u"ActorArrow.Extremity", {ARROW_LABEL_EXTREMITY, group, 3},
                            {LIT_LABEL_START, LIT_LABEL_END, ARROW_LABEL_BOTH, LIT_LABEL_NONE}),
        ARROW_DRAWABLE, &LitArrowData::m_nExtremity);
    // Taken after the extremity row, so the condition below covers the three head dimensions and
    // leaves the choice of ends alone.
    const std::size_t sizes = table.GetSize();
    table.AddField(MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Share>(
                       u"ActorArrow.Extremity.x", {ARROW_LABEL_HEAD_SHAPE, group, 4}, -1.0f, 1.0f),
                   ARROW_DRAWABLE, &LitArrowData::m_fHeadBack);
    table.AddField(
        MakeLengthPrototype(u"ActorArrow.Extremity.y", {ARROW_LABEL_HEAD_WIDTH, group, 5}),
        ARROW_DRAWABLE, &LitArrowData::m_fHeadHalfWidth);
    table.AddField(
        MakeLengthPrototype(u"ActorArrow.Extremity.Head", {ARROW_LABEL_HEAD_LENGTH, group, 6}),
        ARROW_DRAWABLE, &LitArrowData::m_fHeadLength);
    // The head follows the width in pixels, too.
    table.Since(sizes).When([](CLitRLArrow& actor) {
        const CLitDrawRLArrow* const arrow = actor.GetArrowDrawable();
        return !actor.IsArrowMarked() && arrow && arrow->m_nAspectRatio != LIT_SIZING_ABSOLUTE;
    });
}

void AddArrowLook(ArrowRows::Table& table) {
    table
        .AddField(MakePropertyPrototype<CLitProp<bool>>(u"Actor.Gradient",
                                                        {ARROW_LABEL_GRADIENT, ARROW_FILL_GROUP}),
                  ARROW_DRAWABLE, &LitArrowData::m_bGradient)
        .When([](CLitRLArrow& actor) {
            // Holds for exactly one head: start only or end only passes, while both or none
            // compare equal and fail.
            const CLitDrawRLArrow* const arrow = actor.GetArrowDrawable();
            return arrow && arrow->HasStartHead() != arrow->HasEndHead();
        });
    ArrowRows::AddStayOnTop(table);
    const auto getStyle = [](CLitRLArrow& actor) {
        return actor.GetArrowDrawable() ? &*actor.GetArrowDrawable()->m_style : nullptr;
    };
    LitStrokeBinder<CLitRLArrow>{getStyle, &CLitDrawLineStyle::m_pBorderStroke}.AddTo(
        table, {.m_nGroup = 2,
                .m_show = {u"ActorArrow.Border", 40},
                .m_width = {u"ActorArrow.Border.Width", 41},
                .m_opacity = {u"ActorArrow.Border.Opacity", 42},
                .m_color = {u"ActorArrow.Border.Color", 43},
                .m_type = {u"ActorArrow.Border.Type", 44}});
    ArrowRows::AddBackgroundOpacity(table, ARROW_DRAWABLE, &LitArrowData::m_nBgOpacity);
}

} // namespace

CLitRLArrow::Table CLitRLArrow::MakeProperties() {
    constexpr int HIDDEN = LIT_PROP_ANIMATABLE | LIT_PROP_VISIBLE;
    Table table;
    // It decides which thickness counts, so it comes before them.
    table
        .AddField(MakeChoicePrototype(
                      u"ActorArrow.AspectRatio", {.m_nLabel = ARROW_LABEL_SIZING, .m_nOff = HIDDEN},
                      {ARROW_LABEL_ABSOLUTE, ARROW_LABEL_WORLD, ARROW_LABEL_SCREEN}),
                  ARROW_DRAWABLE, &LitArrowData::m_nAspectRatio)
        .Then(&CLitRLArrow::OnShapeChanged);
    // The sizing row lies before this mark and so stays out of the drawable condition set below.
    const std::size_t drawn = table.GetSize();
    ArrowRows::AddName(table);
    ArrowRows::AddLocation(table);
    ArrowRows::AddAlpha(table);
    ArrowRows::AddColor(table, ARROW_FILL_GROUP);
    // From here to the last head row a change has to call OnShapeChanged; name, location, alpha
    // and color lie before the mark.
    const std::size_t sizes = table.GetSize();
    table.AddField(MakePropertyPrototype<CLitProp<bool>>(u"ActorArrow.OldVersion",
                                                         {-1, SIZE_GROUP, 0, HIDDEN}),
                   ARROW_DRAWABLE, &LitArrowData::m_bOldVersion);
    AddArrowThickness(table, SIZE_GROUP);
    AddArrowHead(table, SIZE_GROUP);
    table.Since(sizes).Then(&CLitRLArrow::OnShapeChanged);
    AddArrowLook(table);
    // Has to run before the common and meta rows are added, or they would depend on a drawable as
    // well.
    table.Since(drawn).When(ARROW_DRAWABLE);
    ArrowRows::AddCommon(table);
    ArrowRows::AddMetaProperties(table);
    return table;
}

const CLitRLArrow::Table& CLitRLArrow::GetProperties() {
    static const Table table = MakeProperties();
    return table;
}

void CLitRLArrow::AddLengthRow(Table& table, QStringView key, float LitArrowData::*field) {
    table
        .AddField(MakeLengthPrototype(key, {ARROW_LABEL_LENGTH, SIZE_GROUP}), ARROW_DRAWABLE, field)
        .Then(&CLitRLArrow::OnShapeChanged);
}

// With `all`, both tables are asked whatever the arrow's state. Otherwise an arrow with updates
// disabled adds nothing, and one without a drawable adds from the shared table alone.
void CLitRLArrow::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    GetProperties().Append(*this, list, all);
    if (all || GetArrowDrawable()) GetKindProperties().Append(*this, list, all);
}

LitRef<CLitIModifier> CLitRLArrow::FindModifier(std::int32_t id, bool all) {
    if (!all && !IsUpdateEnabled()) return nullptr;
    // The kind's table is asked first, so its row wins if both know the id; GetModifiers appends
    // them the other way round.
    const LitRef<CLitIModifier> own =
        all || GetArrowDrawable() ? GetKindProperties().Find(*this, id, all) : nullptr;
    return own ? own : GetProperties().Find(*this, id, all);
}
