/*
 * Describes the properties of a text in two tables and makes modifiers from them. A row joins a
 * prototype with a reader and a writer, or names a method that makes the modifier, and may carry a
 * condition. GetModifiers appends the main table, the attachment's modifiers and the content
 * table; FindModifier searches the same three in reverse, then asks the base class. Many rows go
 * through the drawable, which may be missing, so the small adapters at the top check for it. The
 * tables are built once and shared between texts, so a row must take its text as an argument and
 * not capture one.
 */
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitLabelProperties.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/tree/LitRestingText.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/values/LitLink.h"

#include <QFileInfo>

#include <algorithm>
#include <array>

namespace {

using TextTable = LitPropertyTable<CLitText>;

/// Text numbers.
enum TextPropertyLabel : std::int32_t {
    LABEL_BACKGROUND_COLOR = 11023,
    LABEL_FONT = 11040,
    LABEL_FONT_SIZE = 11041,
    LABEL_AUTO_SHOW = 11226,
    LABEL_SIZE_IN_PAPER_SPACE = 11294,
    LABEL_AUTO_ALIGNMENT = 11385,
    LABEL_QUANTITY_EXPONENT = 11608,
    LABEL_FONT_RATIO = 11632
};

/// Reads a value from the drawable; there is none without it.
template <class Get>
auto FromLabel(Get get) {
    // std::invoke lets the getter be a member function, a data member or a lambda. The decayed
    // type makes the result a copy even where the getter returns a reference, so nothing points
    // into the drawable afterwards.
    return [get](CLitText& text) {
        CLitDrawText* const label = text.GetDrawText();
        using Value = std::decay_t<std::invoke_result_t<Get, CLitDrawText&>>;
        return label ? std::optional<Value>(std::invoke(get, *label)) : std::nullopt;
    };
}

template <class Set>
auto ToLabel(Set set) {
    // Without a drawable the value is dropped silently, matching FromLabel, which reads none then.
    return [set](CLitText& text, const auto& value) {
        if (CLitDrawText* const label = text.GetDrawText()) std::invoke(set, *label, value);
    };
}

template <class Test>
TextTable::Condition WhenLabel(Test test) {
    // The drawable is checked first, so a test may take its reference without a check of its own.
    return [test](CLitText& text) { return text.GetDrawText() && test(*text.GetDrawText()); };
}

TextTable::Condition WhenAligned(LitTextAlignment alignment) {
    return [alignment](CLitText& text) { return text.GetCalloutAlignment() == alignment; };
}

// Takes more than a defined link: the name must resolve to a file that exists at this moment. A
// folder doesn't count, nor does a link in a text without a document.
bool LinksToFile(CLitText& text) {
    const CLitIOManager* const files =
        text.GetVornic() ? text.GetVornic()->GetIOManager() : nullptr;
    return files && text.GetLink().IsDefined() &&
           QFileInfo(files->FindResourceFile(text.GetLink().m_strValue)).isFile();
}

// Each item pairs the stored value with the number of the text shown for it. The pair ties them,
// not the place in the list, so items may be reordered but a value must keep its own number.
LitRef<CLitPropEnum> MakeChoice(QStringView key, const LitPropertyLook& look,
                                std::initializer_list<std::pair<std::int32_t, int>> items) {
    const auto property = MakePropertyPrototype<CLitPropEnum>(key, look);
    for (const auto& [value, label] : items)
        property->AddItemById(std::uint32_t(value), label);
    return property;
}

// The alignment can't be animated. Its choice also decides whether other rows are offered, such as
// the 2D callout position and staying on top.
LitRef<CLitPropEnum> MakeAlignmentPrototype() {
    return MakeChoice(u"Text.CalloutAlignment",
                      {.m_nLabel = LABEL_AUTO_ALIGNMENT, .m_nOff = LIT_PROP_ANIMATABLE},
                      {{LIT_ALIGN_FREE_2D, 11450},
                       {LIT_ALIGN_FREE_3D, 11451},
                       {LIT_ALIGN_PERIMETRIC, 11452},
                       {LIT_ALIGN_CIRCLE, 11453},
                       {LIT_ALIGN_TOP, 11454},
                       {LIT_ALIGN_TOP_LEFT, 11455},
                       {LIT_ALIGN_TOP_RIGHT, 11456},
                       {LIT_ALIGN_BOTTOM, 11457},
                       {LIT_ALIGN_BOTTOM_TOP, 11458},
                       {LIT_ALIGN_BOTTOM_LEFT, 11459},
                       {LIT_ALIGN_BOTTOM_RIGHT, 11460},
                       {LIT_ALIGN_LEFT, 11461},
                       {LIT_ALIGN_RIGHT, 11462},
                       {LIT_ALIGN_LEFT_RIGHT, 11463},
                       {LIT_ALIGN_RECTANGLE, 11464}});
}

void AddTextColors(TextTable& table) {
    table.AddMaker(u"Actor.Alpha", &CLitText::MakeAlphaModifier);
    table.Add(MakePropertyPrototype<CLitPropColor>(u"Text.Foreground.Color",
                                                   {LIT_LABEL_TEXT_COLOR, LIT_GROUP_TEXT, 5}),
              FromLabel(&CLitDrawText::GetTextColor), ToLabel(&CLitDrawText::SetTextColor));
    table.AddField(MakeBackgroundPrototype({LIT_LABEL_SHAPE, LIT_GROUP_SHAPE, 2}),
                   &CLitText::GetDrawText, &CLitDrawText::m_nBackground);
    // This is the colour of the background, so it is offered only while a background is drawn.
    table.AddMaker(u"Actor.Color", &CLitText::MakeColorModifier)
        .When(WhenLabel(
            [](const CLitDrawText& label) { return label.m_nBackground != LIT_BACKGROUND_NONE; }));
    // Shares its storage with the row above: the opacity is the alpha of the background colour.
    table.Add(MakePropertyPrototype<CLitPropUChar>(u"Text.Bk.Opacity",
                                                   {LIT_LABEL_OPACITY, LIT_GROUP_SHAPE}),
              FromLabel([](const CLitDrawText& label) { return label.GetBkColor().m_nAlpha; }),
              [](CLitText& text, std::uint8_t alpha) {
                  // The colour is rebuilt from its present tone and the new alpha, so setting the
                  // opacity leaves the tone alone.
                  if (CLitDrawText* const label = text.GetDrawText())
                      label->SetBkColor(CLitColor(label->GetBkColor().GetColorRef(), alpha));
              });
}

void AddTextPlacement(TextTable& table) {
    // Not visible to the user, though still a property with a reader and a writer.
    const LitPropertyLook hidden{.m_nOff = LIT_PROP_VISIBLE};
    table
        .Add(MakePropertyPrototype<CLitPropVect>(u"Text.Callout2D", hidden),
             &CLitText::GetCalloutPosition, &CLitText::SetCalloutPosition)
        .When(WhenAligned(LIT_ALIGN_FREE_2D));
    table.Add(MakeAlignmentPrototype(), &CLitText::GetCalloutAlignment,
              &CLitText::SetCalloutAlignment);
}

void AddTextOutline(TextTable& table) {
    // Gives the strokes' binders the style to work on, or null without a drawable. The outline and
    // the halo are two strokes of this one style.
    const auto getStyle = [](CLitText& text) {
        CLitDrawText* const label = text.GetDrawText();
        return label ? &*label->m_BorderStyle : nullptr;
    };
    // Measurements draw with this stroke too, so its keys stay while the outline is off.
    const LitStrokeBinder<CLitText> line{getStyle, &CLitDrawLineStyle::m_pLineStroke};
    // The switch is bound in a call of its own. The next call names no switch, so width, opacity,
    // colour and type aren't tied to it, unlike those of the halo below.
    line.AddTo(table, {.m_nGroup = LIT_GROUP_LABEL_LINE, .m_show = {u"Text.Label.Line.Show", 30}});
    line.AddTo(table, {.m_nGroup = LIT_GROUP_LABEL_LINE,
                       .m_width = {u"Text.LineWidth", 31},
                       .m_opacity = {u"Text.Label.Line.Opacity", 32},
                       .m_color = {u"Text.Label.Line.Color", 33},
                       .m_type = {u"Text.Label.Line.Type", 34}});
    LitStrokeBinder<CLitText>{getStyle, &CLitDrawLineStyle::m_pBorderStroke}.AddTo(
        table, {.m_nGroup = LIT_GROUP_LABEL_HALO,
                .m_show = {u"Text.Halo", 40},
                .m_width = {u"Text.Border.Width", 41},
                .m_opacity = {u"Text.Border.Opacity", 42},
                .m_color = {u"Text.Border.Color", 43}});
}

void AddCalloutExponent(TextTable& table) {
    // Remembers where the rows of this function begin, so that the condition at the end covers
    // them and none added earlier.
    const std::size_t first = table.GetSize();
    table.AddField(MakeChoice(u"Text.Callout.ExponentQuantity",
                              {LABEL_QUANTITY_EXPONENT, LIT_GROUP_CALLOUT_EXPONENT, 0},
                              {{LIT_QUANTITY_NONE, 11609},
                               {LIT_QUANTITY_TOP_RIGHT, 11610},
                               {LIT_QUANTITY_BOTTOM_RIGHT, 11612},
                               {LIT_QUANTITY_TOP_LEFT, 11611},
                               {LIT_QUANTITY_BOTTOM_LEFT, 11613}}),
                   &CLitText::GetDrawText, &CLitDrawText::m_nQuantityCorner);
    table
        .Add(MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Percent>(
                 u"Text.Callout.ExponentSize", {LABEL_FONT_RATIO, LIT_GROUP_CALLOUT_EXPONENT, 1},
                 0.0f, 100.0f),
             FromLabel(&CLitDrawText::m_fQuantityScale),
             ToLabel([](CLitDrawText& label, float percent) {
                 // Limits the value to 0 to 100: 150 becomes 100 and -5 becomes 0. Not-a-number
                 // fails the comparison and becomes 0 as well.
                 label.m_fQuantityScale = percent > 0 ? std::min(percent, 100.0f) : 0;
             }))
        .Adjust([](CLitText& text, CLitProperty& property) {
            const CLitDrawText* const label = text.GetDrawText();
            // While no corner is chosen the size has no effect; it stays in the list but can't be
            // edited.
            if (!label || label->m_nQuantityCorner == LIT_QUANTITY_NONE)
                property.SetMarks(LIT_PROP_READ_ONLY);
        });
    // Both rows make sense for callouts alone. This must follow the last of them, as it applies to
    // the rows present now.
    table.Since(first).When(WhenLabel([](const CLitDrawText& label) { return label.m_bCallout; }));
}

/// Documents and the clipboard hold such values beside those of the properties.
bool IsForOtherPrograms(std::int32_t id) {
    // The numbers are looked up once, at the first call. The keys must be the same as those that
    // the text's export writes.
    static const std::array<std::int32_t, 2> s_ids{
        CLitPropIDServer::Instance().GetID(u"Studio.Text.Value"),
        CLitPropIDServer::Instance().GetID(u"Studio.Text.Pos.3D")};
    return std::ranges::count(s_ids, id);
}

} // namespace

// Being nested, it has a member's access to CLitText, whose private methods and fields the rows
// may therefore name.
struct CLitText::Properties {
    /// Those that are listed before the leader's.
    static const TextTable& GetMain() {
        // Built at the first call and kept. Conditions run against a given text later, so what is
        // offered can change without a new table.
        static const auto s_table = [] {
            TextTable table;
            table.AddMaker(u"Actor.Name", &CLitText::MakeNameModifier);
            table.AddMaker(u"Actor.ToolTip", &CLitText::MakeToolTipModifier)
                .When(&CLitText::HasOwnToolTip);
            table.Add(MakePropertyPrototype<CLitProp<bool>>(
                          u"ActorComposite.AspectRatio",
                          {LABEL_SIZE_IN_PAPER_SPACE, LIT_GROUP_TEXT, 11, LIT_PROP_ANIMATABLE}),
                      &CLitText::IsPublished, &CLitText::SetSizeInPaperSpace);
            table.AddMaker(u"Actor.Location", &CLitText::MakeLocationModifier);
            AddTextColors(table);
            AddPosition(table);
            AddTextPlacement(table);
            AddFont(table);
            AddBehaviour(table);
            table.AddList(&CLitText::AppendAnchorModifiers);
            table.AddMaker(u"Actor.Style", &CLitText::MakeStyleModifier);
            AddTextOutline(table);
            table.AddList(&CLitText::AppendMetaPropertyModifiers);
            return table;
        }();
        return s_table;
    }

    /// Those that say what is shown.
    static const TextTable& GetContent() {
        static const auto s_table = [] {
            // Linking needs the switch and something to link to: the part at the anchor or, when
            // that is missing, the text kept for it.
            const auto canLink = [](CLitText& text) {
                return text.m_bLinkToAnchorPart &&
                       (text.GetAnchorPart() || text.GetTextOfMissingPart());
            };
            const auto string =
                MakeTextStringPrototype({LIT_LABEL_TEXT_STRING, LIT_GROUP_TEXT, 19});
            string->SetLinkedText(true);
            TextTable table;
            // The string is offered for editing unless the text can link and names a property
            // other than LIT_OWN_TEXT.
            table.Add(string, &CLitText::GetTextString, &CLitText::SetString)
                .When([canLink](CLitText& text) {
                    return text.GetDrawText() &&
                           (!canLink(text) || text.m_strLinkedPropertyName == LIT_OWN_TEXT);
                });
            AddCalloutExponent(table);
            // The condition set by Since below is meant for the three linking rows. The exponent's
            // rows come before this index, and the tooltip's rows are added after the call, so
            // neither group gets it.
            const std::size_t linking = table.GetSize();
            table.AddMaker(u"Text.LinkedParentLevel", &CLitText::MakeLinkedParentLevelModifier);
            table.AddMaker(u"Text.LinkedProperty", &CLitText::MakeLinkedPropertyModifier);
            table.Add(MakePropertyPrototype<CLitPropString>(
                          u"Text.LinkedPropertyName",
                          {-1, LIT_GROUP_TEXT, 18, LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
                      &CLitText::GetLinkedPropertyName, &CLitText::SetLinkedPropertyName);
            table.Since(linking).When(canLink);
            table.AddMaker(u"Actor.LinkedToolTipProperty",
                           &CLitText::MakeLinkedToolTipPropertyModifier);
            table.AddMaker(u"Actor.LinkedToolTipPropertyName",
                           &CLitText::MakeLinkedToolTipPropertyNameModifier);
            return table;
        }();
        return s_table;
    }

    // The value is relative to the text's origin: with the origin at x = 10, a text at 14 reads as
    // 4, and writing 4 puts it back at 14. Reader and writer must use the same origin, or a value
    // would drift each time it is read and set.
    static void AddPosition(TextTable& table) {
        table.Add(
            MakePropertyPrototype<CLitPropVect>(u"Text.Position", {.m_nOff = LIT_PROP_VISIBLE}),
            [](CLitText& text) -> std::optional<sglVec3f> {
                const CLitDrawText* const label = text.GetDrawText();
                if (!label) return {};
                return label->GetTextPosition() - text.GetPositionOrigin();
            },
            [](CLitText& text, const sglVec3f& position) {
                text.SetPosition(position + text.GetPositionOrigin());
            });
    }

    static void AddFont(TextTable& table) {
        table.Add(
            MakePropertyPrototype<CLitPropLogFont>(u"Text.Font", {LABEL_FONT, LIT_GROUP_TEXT, 9}),
            FromLabel(&CLitDrawText::GetFont), &CLitText::SetFont);
        // A second way to edit the font, in whole points from 1 to 72. It is marked as not saved,
        // since the font row already carries the size.
        table.Add(MakePropertyPrototype<CLitPropNumerical<std::uint32_t>, LitPlainUnit::Point>(
                      u"Text.Height", {LABEL_FONT_SIZE, LIT_GROUP_TEXT, 10, LIT_PROP_SAVE}, 1, 72),
                  FromLabel([](const CLitDrawText& label) {
                      // The cast cuts off a fraction, so SetHeight has to compare sizes in the
                      // same way.
                      return std::uint32_t(label.GetFont().GetPointSize());
                  }),
                  &CLitText::SetHeight);
    }

    static void AddBehaviour(TextTable& table) {
        // Offered only for free 3D alignment.
        table
            .Add(MakePropertyPrototype<CLitProp<bool>>(u"Text.StayOnTop",
                                                       {LIT_LABEL_STAY_ON_TOP, 0, 7}),
                 FromLabel(&CLitDrawText::IsStayOnTop), ToLabel(&CLitDrawText::SetStayOnTop))
            .When(WhenAligned(LIT_ALIGN_FREE_3D));
        table.Add(MakePropertyPrototype<CLitProp<bool>>(u"Text.AutoShow", {LABEL_AUTO_SHOW, 0, 8}),
                  &CLitText::m_bAutoShow, &CLitText::SetAutoShow);
        // The link itself can be edited at any time; packing its resource is offered only once
        // LinksToFile finds the file.
        table.AddMaker(u"Link", &CLitText::MakeLinkModifier);
        table.AddMaker(u"Link.Resource.Pack", &CLitText::MakeLinkResourcePackModifier)
            .When(LinksToFile);
    }
};

void CLitText::GetModifiers(CLitModifierList& list, bool all) {
    // Unless everything is asked for, a text whose updates are off lists nothing, not even its
    // content.
    if (!all && !IsUpdateEnabled()) return;
    // Without a drawable the main and the leader's properties are left out, while the content
    // table is still asked: its linking rows can apply to a text that has no drawable.
    if (all || GetDrawText()) {
        Properties::GetMain().Append(*this, list, all);
        AppendAttachModifiers(list, all);
    }
    Properties::GetContent().Append(*this, list, all);
}

LitRef<CLitIModifier> CLitText::FindModifier(std::int32_t id, bool all) {
    // The whole list would be made in vain.
    if (IsForOtherPrograms(id)) return nullptr;
    // What is listed at the moment is for the subclass to say.
    if (all) {
        // The first hit wins. The name after the text is tried only when the tables and the
        // attachment don't know the number.
        if (auto modifier = Properties::GetContent().Find(*this, id, true)) return modifier;
        if (auto modifier = FindAttachModifier(id, true)) return modifier;
        if (auto modifier = Properties::GetMain().Find(*this, id, true)) return modifier;
        static const std::int32_t s_name = CLitPropIDServer::Instance().GetID(LIT_NAME_AFTER_TEXT);
        if (id == s_name) return LitMakeRestingText(*this, LIT_NAME_AFTER_TEXT);
    }
    return CLitActorComposite::FindModifier(id, all);
}

// The qualified call bypasses an override in a subclass, so the modifier is the one defined here.
// The key is searched among everything, not only among what is listed at the moment.
LitRef<CLitIModifier> CLitText::MakeOwnModifier(QStringView key) {
    return CLitText::FindModifier(CLitPropIDServer::Instance().GetID(key), true);
}

LitRef<CLitIModifier> CLitText::MakeAlphaModifier() {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropUChar>(u"Actor.Alpha", {LIT_LABEL_OPACITY, 0, 6});
    const CLitDrawText* const label = GetDrawText();
    // A ghost is drawn fainter than it is.
    const bool shown = label && GetVisibilityMode() != LIT_GHOSTLY;
    // Captures nothing and is constexpr, which lets it serve as the template argument below.
    constexpr auto set = [](CLitText& text, CLitPropUChar* property) { text.SetAlpha(property); };
    return LitBind<set>(this,
                        CopyWithValue(s_prototype, shown ? label->GetTextAlpha() : GetAlpha()));
}

// Without a drawable the modifier still exists and holds a default colour.
LitRef<CLitIModifier> CLitText::MakeColorModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropColor>(
        u"Actor.Color", {LABEL_BACKGROUND_COLOR, LIT_GROUP_SHAPE, 3});
    const CLitDrawText* const label = GetDrawText();
    return LitBind<&CLitText::SetColor>(
        this, CopyWithValue(s_prototype, label ? label->GetBkColor() : CLitColor()));
}

// Documents and animations know the font only.
void CLitText::SetHeight(std::uint32_t points) {
    // Turns the height into a change of "Text.Font", so that the size and the font can't disagree.
    // If the font already has 12 whole points, setting 12 does nothing and no change is made.
    const CLitDrawText* const label = GetDrawText();
    if (!label || points == std::uint32_t(label->GetFont().GetPointSize())) return;
    // A copy: the drawable keeps its font until ChangeProperty applies the new one.
    CLitLogFont font = label->GetFont();
    font.SetPointSize(points);
    const auto property = LitMake<CLitPropLogFont>(u"Text.Font");
    property->SetValue(font);
    ChangeProperty(property, false);
}
