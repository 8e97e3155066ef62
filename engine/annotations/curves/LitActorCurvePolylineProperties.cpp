/*
 * Describes the properties of a polyline curve in one table that is built at first use and shared
 * by all curves. GetModifiers appends its rows for a curve, and FindModifier looks up a single one
 * by id. Line and back line go through the same functions, with a CurveSide naming the keys,
 * limits and members in which they differ. Values live partly in the line style, which is at hand
 * for each curve, and partly in the drawable, which may be null, so rows that read the drawable
 * have to allow for that.
 */
#include "engine/annotations/curves/LitActorCurvePolyline.h"

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Texts.h"

namespace {

enum CurveLabel : std::int32_t {
    CURVE_LABEL_ADVANCED = 11268,
    // And the three after it.
    CURVE_LABEL_FIRST_SYMBOL = 11269,
    CURVE_LABEL_SYMBOL_SIZE = 11273,
    CURVE_LABEL_SYMBOL_SPACE = 11274,
    CURVE_LABEL_USER_DEFINED = 11468,
    CURVE_LABEL_HIDDEN_STYLE = 11559,
    CURVE_LABEL_SMOOTH = 11699,
    CURVE_LABEL_DASH_PATTERN = 21002,
    CURVE_LABEL_FILL = 21059,
    CURVE_LABEL_CLOSE = 21060,
    CURVE_LABEL_PRESET_IN_PAPER = 76402
};

constexpr std::int32_t CURVE_ENDS_GROUP = 7, CURVE_FILL_GROUP = 98;
constexpr std::uint16_t CURVE_UNORDERED = 0xFFFF;
// Flags that a property is to be without: a fixed one cannot be animated, and a hidden one is not
// shown either.
constexpr int CURVE_FIXED = LIT_PROP_ANIMATABLE, CURVE_HIDDEN = CURVE_FIXED | LIT_PROP_VISIBLE;

/// The line types after the table patterns.
constexpr std::uint32_t LINE_TYPE_DASH_LIST = LIT_STIPPLE_PATTERN_COUNT;
// Both numbers follow from the pattern count. With 10 patterns, 0 to 9 are patterns, 10 is the
// dash list and 11 the motifs, so a new pattern would shift both, also in the values that
// documents keep.
constexpr std::uint32_t LINE_TYPE_MOTIFS = LINE_TYPE_DASH_LIST + 1;

/// What the properties of the line and those of the back line differ in.
struct CurveSide {
    /// Of the motif choices.
    std::size_t m_nIndex;
    QString m_strokePrefix, m_motifPrefix, m_dashKey;
    std::int32_t m_nGroup;
    float m_fSmallestMotif;
    // Pointers to members, so that one description serves every curve: the stroke is found in the
    // line style and the motifs in the drawable.
    LitValue<CLitDrawLineStippleStyle> CLitDrawLineStyle::*m_stroke;
    LitMotifs LitPolylineData::*m_motifs;

    CLitDrawLineStippleStyle& GetStroke(const CLitActorCurvePolyline& curve) const {
        return *(curve.GetLineStyle().*m_stroke);
    }
    /// Null without a drawable.
    LitMotifs* GetMotifs(const CLitActorCurvePolyline& curve) const {
        CLitDrawPolyline* const line = curve.GetPolyline();
        return line ? &(line->*m_motifs) : nullptr;
    }
    std::uint32_t GetType(const CLitActorCurvePolyline& curve) const {
        const LitMotifs* const motifs = GetMotifs(curve);
        // A custom dash list wins over motifs, and motifs win over the pattern. Whoever turns
        // motifs on must therefore clear m_bCustom, or the type would still read as dash list.
        if (GetStroke(curve).m_bCustom) return LINE_TYPE_DASH_LIST;
        if (motifs && motifs->m_bEnabled) return LINE_TYPE_MOTIFS;
        return std::uint32_t(GetStroke(curve).m_nPattern);
    }
};

LitRef<CLitPropEnum> MakeCurveTypePrototype(const QString& key, std::int32_t group, int off) {
    const auto prototype = MakeLineTypePrototype(key, {LIT_LABEL_LINE_TYPE, group, 23, off});
    prototype->AddItemById(LINE_TYPE_DASH_LIST, CURVE_LABEL_USER_DEFINED);
    prototype->AddItemById(LINE_TYPE_MOTIFS, CURVE_LABEL_ADVANCED);
    return prototype;
}

LitRef<CLitPropEnum> MakeMotifPrototype(const QString& key, const LitPropertyLook& look) {
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(key, look);
    const auto add = [&](std::int32_t shape) {
        prototype->AddItemById(std::uint32_t(shape), LitLineEnd::GetLabelId(shape), shape);
    };
    // Lists the small round shape right after the round one instead of at the end, where its
    // number would put it. The loop stops before that number so that it is not added twice. The
    // ids remain the shape numbers, so the order of the list does not affect stored values.
    for (std::int32_t shape = LIT_END_NONE; shape < LIT_END_SMALL_ROUND; ++shape) {
        add(shape);
        if (shape == LIT_END_ROUND) add(LIT_END_SMALL_ROUND);
    }
    return prototype;
}

} // namespace

// As a nested type this may use members of the curve that are not public. Its functions only build
// the table; the rows receive the curve at each call and must keep nothing that belongs to one
// curve.
struct CLitActorCurvePolyline::Properties {
    using Curve = CLitActorCurvePolyline;
    using Table = LitPropertyTable<Curve>;

    static const Table& Get() {
        static const Table table = Build();
        return table;
    }

private:
    static CLitDrawLineStyle* GetStyle(Curve& curve) { return &curve.GetLineStyle(); }

    static Table Build() {
        // Both sides are static because the rows capture them by reference and are used long after
        // Build has returned.
        static const CurveSide front{0,
                                     QStringLiteral("ActorCurve.Line."),
                                     QStringLiteral("ActorCurve.Motif."),
                                     QStringLiteral("Actor.CurveLine.FrontStipplingMotif"),
                                     4,
                                     1,
                                     &CLitDrawLineStyle::m_pLineStroke,
                                     &LitPolylineData::m_motifs};
        static const CurveSide back{1,
                                    QStringLiteral("ActorCurve.BackLine."),
                                    QStringLiteral("ActorCurve.Motif.BackLine."),
                                    QStringLiteral("Actor.CurveLine.BackStipplingMotif"),
                                    5,
                                    5,
                                    &CLitDrawLineStyle::m_pBackLineStroke,
                                    &LitPolylineData::m_backMotifs};
        Table table;
        table.AddMaker(u"Text.StayOnTop", &Curve::MakeStayOnTopModifier);
        LitActorRows<Curve>::AddName(table);
        table.AddMaker(u"Actor.Location", &Curve::MakeLocationModifier);
        table.AddMaker(u"Actor.Alpha", &Curve::MakeAlphaModifier);
        AddSwitch(table, u"ActorCurve.UseHiddenStyle", {CURVE_LABEL_HIDDEN_STYLE},
                  &LitPolylineData::m_bBackLine)
            .When(&Curve::HasDepthTestedLines);
        AddSide(table, front);
        // These conditions come on top of those that AddSide gave to single rows, so a back line
        // row needs depth-tested lines, the back line switched on and its own condition.
        AddSide(table, back)
            .When(&Curve::HasDepthTestedLines)
            .When(IsOn(&LitPolylineData::m_bBackLine));
        LitActorRows<Curve>::AddCurveBorder(table, GetStyle);
        AddShape(table);
        AddEnds(table);
        LitActorRows<Curve>::AddCommon(table);
        AddSwitch(table, u"ActorCurve.PresetInPaper",
                  {CURVE_LABEL_PRESET_IN_PAPER, 0, CURVE_UNORDERED, CURVE_HIDDEN},
                  &LitPolylineData::m_bPresetInPaper);
        LitActorRows<Curve>::AddMetaProperties(table);
        return table;
    }

    static Table::Rows AddSwitch(Table& table, QStringView key, const LitPropertyLook& look,
                                 bool LitPolylineData::*field) {
        return table.AddField(MakePropertyPrototype<CLitProp<bool>>(key, look), &Curve::GetPolyline,
                              field);
    }

    // The member pointer is captured by value, since the condition outlives this call. Without a
    // drawable the answer is no.
    static Table::Condition IsOn(bool LitPolylineData::*field) {
        return [field](Curve& curve) { return curve.GetPolyline() && curve.GetPolyline()->*field; };
    }

    static Table::Rows AddSide(Table& table, const CurveSide& side) {
        // Remembered so that the caller gets all rows of this side, and no earlier ones, to put
        // conditions on.
        const std::size_t first = table.GetSize();
        const auto key = [&](const char* name) { return side.m_strokePrefix + name; };
        const LitStrokeBinder<Curve> stroke{GetStyle, side.m_stroke};
        // The width is added apart from opacity and color because only the width disappears when
        // the line consists of motifs.
        stroke.AddTo(table, {.m_nGroup = side.m_nGroup, .m_width = {key("Width"), 20}})
            .When([&side](Curve& curve) { return side.GetType(curve) != LINE_TYPE_MOTIFS; });
        stroke.AddTo(table, {.m_nGroup = side.m_nGroup,
                             .m_opacity = {key("Opacity"), 21},
                             .m_color = {key("Color"), 22}});
        AddLineType(table, side);
        table
            .Add(
                MakePropertyPrototype<CLitPropString>(
                    side.m_dashKey, {CURVE_LABEL_DASH_PATTERN, side.m_nGroup, 32, CURVE_FIXED}),
                [&side](Curve& curve) { return side.GetStroke(curve).GetDashText(); },
                [&side](Curve& curve, const QString& text) {
                    // The text shows the lengths rounded.
                    CLitDrawLineStippleStyle& own = side.GetStroke(curve);
                    // Writing back the text just read must not replace the exact lengths with the
                    // rounded ones.
                    if (text != own.GetDashText()) own.SetDashText(text);
                })
            .When([&side](Curve& curve) { return side.GetType(curve) == LINE_TYPE_DASH_LIST; });
        AddMotifs(table, side);
        return table.Since(first);
    }

    // The user chooses in one list what documents keep as two values.
    static void AddLineType(Table& table, const CurveSide& side) {
        // Both rows read the type in the same way, so the stored one and the one shown to the user
        // cannot disagree.
        const auto getType = [&side](Curve& curve) { return side.GetType(curve); };
        const auto stored =
            MakeCurveTypePrototype(side.m_strokePrefix + "Type", side.m_nGroup, CURVE_HIDDEN);
        // This row is hidden but saved. It sets the pattern and the custom flag and leaves the
        // motifs alone, whose switch is the other stored value.
        table.Add(stored, getType, [&side](Curve& curve, std::uint32_t type) {
            side.GetStroke(curve).SetPattern(std::int32_t(type));
            side.GetStroke(curve).m_bCustom = type == LINE_TYPE_DASH_LIST;
        });
        // This is the row that the user sees; it is not saved, because it only passes the choice
        // on to the two stored properties.
        table.Add(MakeCurveTypePrototype(side.m_strokePrefix + "Type.Interface", side.m_nGroup,
                                         CURVE_FIXED | LIT_PROP_SAVE),
                  getType, [&side, stored](Curve& curve, std::uint32_t type) {
                      // Choosing the present type again must not change the stored properties.
                      if (type == side.GetType(curve)) return;
                      // The command that sets this property is the step to undo.
                      const auto motifs = LitMake<CLitProp<bool>>(side.m_motifPrefix + "Enable");
                      // From motifs to pattern 3, this turns the motifs off and the stored type
                      // then sets pattern 3 and clears the custom flag, so GetType returns 3. Were
                      // the motifs left on, it would go on returning LINE_TYPE_MOTIFS.
                      motifs->SetValue(type == LINE_TYPE_MOTIFS);
                      curve.ChangeProperty(motifs, false);
                      curve.ChangeProperty(CopyWithValue(stored, type), false);
                  });
    }

    static void AddMotifs(Table& table, const CurveSide& side) {
        const auto key = [&](const char* name) { return side.m_motifPrefix + name; };
        const auto getMotifs = [&side](Curve& curve) { return side.GetMotifs(curve); };
        table
            .AddField(MakePropertyPrototype<CLitProp<bool>>(
                          key("Enable"), {CURVE_LABEL_ADVANCED, side.m_nGroup, 34, CURVE_HIDDEN}),
                      getMotifs, &LitMotifs::m_bEnabled)
            .Then([&side](Curve& curve) {
                // GetType asks for the custom flag first, so motifs show as the type only once it
                // is cleared. Turning motifs off leaves the flag as it is.
                const LitMotifs* const motifs = side.GetMotifs(curve);
                if (motifs && motifs->m_bEnabled) side.GetStroke(curve).m_bCustom = false;
            });
        // The condition at the end starts here and leaves out the switch above, which has to work
        // while motifs are still off.
        const std::size_t details = table.GetSize();
        // Keys count from 1, labels and positions from i. Four choices take positions 35 to 38 and
        // labels 11269 to 11272, right up to those of the size, 39 and 11273, so a fifth would
        // collide with it.
        for (std::size_t i = 0; i < std::tuple_size_v<MotifChoices>; ++i)
            table.Add(
                MakeMotifPrototype(key("Choice.") + QString::number(i + 1),
                                   {CURVE_LABEL_FIRST_SYMBOL + std::int32_t(i), side.m_nGroup,
                                    std::uint16_t(35 + i), CURVE_FIXED}),
                [&side, i](Curve& curve) {
                    // Read from the curve and not from the drawable, whose shapes no longer tell
                    // which choice was left empty.
                    return std::uint32_t(curve.m_motifChoices[side.m_nIndex][i]);
                },
                [&side, i](Curve& curve, std::uint32_t shape) {
                    MotifChoices& choices = curve.m_motifChoices[side.m_nIndex];
                    choices[i] = std::int32_t(shape);
                    // The drawable gets the choices without the empty ones: round, none, small
                    // round, none becomes round, small round. The shapes are built anew from all
                    // choices each time, and without a drawable the choice is still kept in the
                    // curve.
                    if (LitMotifs* const motifs = side.GetMotifs(curve)) {
                        motifs->m_vShapes.assign(choices.begin(), choices.end());
                        std::erase(motifs->m_vShapes, LIT_END_NONE);
                    }
                });
        using Real = CLitPropNumerical<float>;
        // The lower limit depends on the side, 1 for the line and 5 for the back line, while 50 is
        // the upper limit of both.
        table.AddField(MakePropertyPrototype<Real, LitPlainUnit::Millimetre>(
                           key("Size"), {CURVE_LABEL_SYMBOL_SIZE, side.m_nGroup, 39, CURVE_FIXED},
                           side.m_fSmallestMotif, 50.0f),
                       getMotifs, &LitMotifs::m_fSize);
        table.AddField(MakePropertyPrototype<Real, LitPlainUnit::Share>(
                           key("Space"), {CURVE_LABEL_SYMBOL_SPACE, side.m_nGroup, 40, CURVE_FIXED},
                           -0.5f, 1.0f),
                       getMotifs, &LitMotifs::m_fSpacing);
        table.Since(details).When(
            [&side](Curve& curve) { return side.GetType(curve) == LINE_TYPE_MOTIFS; });
    }

    static void AddShape(Table& table) {
        const std::size_t shape = table.GetSize();
        AddSwitch(table, u"ActorCurve.Smooth", {CURVE_LABEL_SMOOTH, 0, 41, CURVE_FIXED},
                  &LitPolylineData::m_bSmooth);
        AddSwitch(table, u"ActorCurve.Close", {CURVE_LABEL_CLOSE, 0, 42, CURVE_FIXED},
                  &LitPolylineData::m_bClose);
        AddSwitch(table, u"ActorCurve.Fill", {CURVE_LABEL_FILL, CURVE_FILL_GROUP, 43, CURVE_FIXED},
                  &LitPolylineData::m_bFill);
        // Covers the three switches above. The fill's color and opacity are added afterwards and
        // so do not count as a change of shape.
        table.Since(shape).Then(&Curve::OnShapeChanged);
        // Null without a drawable, which the rows below must expect. They capture this function by
        // value, as it is local to AddShape.
        const auto getFill = [](Curve& curve) {
            return curve.GetPolyline() ? &curve.GetPolyline()->m_fillColor : nullptr;
        };
        const std::size_t details = table.GetSize();
        table.Add(
            MakePropertyPrototype<CLitPropColor>(u"Actor.Color",
                                                 {LIT_LABEL_COLOR, CURVE_FILL_GROUP}),
            [=](Curve& curve) {
                return getFill(curve) ? std::optional(*getFill(curve)) : std::nullopt;
            },
            [=](Curve& curve, const CLitColor& color) {
                // Passes on only the color reference, since the opacity is kept as m_nAlpha of the
                // same color and has a row of its own.
                if (CLitColor* const fill = getFill(curve)) fill->SetColorRef(color.GetColorRef());
            });
        table.AddField(MakePropertyPrototype<CLitPropUChar>(u"ActorArrow.Bg.Opacity",
                                                            {LIT_LABEL_OPACITY, CURVE_FILL_GROUP}),
                       getFill, &CLitColor::m_nAlpha);
        table.Since(details).When(IsOn(&LitPolylineData::m_bFill));
    }

    // Both ends belong to the line style, so these rows do not depend on a drawable. They have a
    // shape each but share one size.
    static void AddEnds(Table& table) {
        table.AddField(MakeLineEndPrototype(u"ActorCurve.Extremity.Start",
                                            {LIT_LABEL_START, CURVE_ENDS_GROUP, 29, CURVE_FIXED},
                                            false),
                       GetStyle, &CLitDrawLineStyle::m_nStartShape);
        table.AddField(MakeLineEndPrototype(u"ActorCurve.Extremity.End",
                                            {LIT_LABEL_END, CURVE_ENDS_GROUP, 30, CURVE_FIXED},
                                            true),
                       GetStyle, &CLitDrawLineStyle::m_nEndShape);
        table.AddField(MakeLineEndSizePrototype(CURVE_ENDS_GROUP, 31), GetStyle,
                       &CLitDrawLineStyle::m_fShapeSize);
    }
};

// The value shown is the drawable's opacity, or GetAlpha for a ghost and for a curve without a
// drawable. A change goes through SetAlpha in each case.
LitRef<CLitIModifier> CLitActorCurvePolyline::MakeAlphaModifier() {
    static const auto prototype =
        MakePropertyPrototype<CLitPropUChar>(u"Actor.Alpha", {LIT_LABEL_OPACITY});
    // A ghost is drawn fainter than it is.
    const CLitDrawPolyline* const line =
        GetVisibilityMode() == LIT_GHOSTLY ? nullptr : GetPolyline();
    // The prototype is shared by all curves, so the value goes into a copy.
    return LitBind<&CLitAssyGroup::SetAlpha>(
        this, CopyWithValue(prototype, line ? line->m_nOpacity : GetAlpha()));
}

void CLitActorCurvePolyline::GetModifiers(CLitModifierList& list, bool all) {
    // Without `all`, a curve whose updates are disabled adds nothing and the list stays as it was.
    if (all || IsUpdateEnabled()) Properties::Get().Append(*this, list, all);
}

LitRef<CLitIModifier> CLitActorCurvePolyline::FindModifier(std::int32_t id, bool all) {
    // Keeps the same rule as GetModifiers, so a property that is not listed is not found either.
    // The result is then null, which callers have to check.
    return all || IsUpdateEnabled() ? Properties::Get().Find(*this, id, all) : nullptr;
}
