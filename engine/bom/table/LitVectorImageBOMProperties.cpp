/*
 * Fills in the property side of the table widget: which properties it offers, how setting them
 * reaches its fields, and how they travel to and from the document's settings and its XML. Two
 * property tables, built once and shared, tie keys to fields or handlers, and GetModifiers appends
 * them between the panel and shadow properties. A change that alters the written drawing calls
 * Invalidate, so that the next Rebuild writes it anew, while placement changes update the handles.
 * Settings come in through ApplySettings and go out through CopySettingsTo, and AppendChanges
 * turns differences into a property map without touching the widget.
 */
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/settings/document/LitBOMPropSet.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropLogFont.h"
#include "platform/Xml.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <utility>

namespace {

using BomWidget = CLitVectorImageBOM;

// The numbers don't follow LitBomPosition: top comes before bottom here, but after it there.
enum BomTableLabel : std::int32_t {
    BOM_LABEL_FONT = 11040,
    BOM_LABEL_SIZE = 11041,
    BOM_LABEL_UPDATE = 11616,
    BOM_LABEL_POSITION = 11617,
    BOM_LABEL_FREE = 11618,
    BOM_LABEL_TOP = 11619,
    BOM_LABEL_BOTTOM = 11620,
    BOM_LABEL_LEFT = 11621,
    BOM_LABEL_RIGHT = 11622,
    BOM_LABEL_PERCENTAGE = 11623,
    BOM_LABEL_CALLOUT_FILTER = 11635,
    BOM_LABEL_HEADER_FILL = 21030,
    BOM_LABEL_ODD_FILL = 21031,
    BOM_LABEL_EVEN_FILL = 21032,
    BOM_LABEL_ROW_TEXT = 21033,
    BOM_LABEL_HEADER_TEXT = 21034,
    BOM_LABEL_HIGHLIGHTING = 21040
};

constexpr std::int32_t BOM_GROUP_TEXT = 21, BOM_GROUP_COLORS = 97;
// Shared by the range of the property and by the clamp in OnPercentageChanged, so that the two
// agree.
constexpr std::int32_t BOM_LEAST_PERCENTAGE = 10, BOM_MOST_PERCENTAGE = 90;

// These keys are used both to build the tables and by AppendChanges to find the properties again.
constexpr QStringView BOM_POSITION = u"Widget.BOM.Position",
                      BOM_PERCENTAGE = u"Widget.BOM.Percentage",
                      BOM_CALLOUT_FILTER = u"Widget.BOM.FilterOnVisibleCallouts";

// Names the owner for AddField when the field lies in the widget itself; the colours lie one level
// deeper, in m_colors.
BomWidget* GetBomWidget(BomWidget& widget) { return &widget; }

} // namespace

// A number above LIT_BOM_RIGHT is ignored and the former position stays: 4 docks to the right, 5
// changes nothing. The parameter is unsigned, so no lower bound is needed.
void BomWidget::OnPositionChanged(std::uint32_t position) {
    if (position <= LIT_BOM_RIGHT) m_nPosition = LitBomPosition(position);
}

// Out of range values are pulled to the nearest bound: 5 becomes 10 and 95 becomes 90.
void BomWidget::OnPercentageChanged(std::int32_t percentage) {
    m_nPercentage = std::clamp(percentage, BOM_LEAST_PERCENTAGE, BOM_MOST_PERCENTAGE);
}

// Documents keep the size in the font.
void BomWidget::OnTextHeightChanged(std::uint32_t points) {
    // Compares by value even if the two types differ in sign.
    if (std::cmp_equal(points, m_font.GetPointSize())) return;
    // The size is put into a copy of the whole font, which keeps its other traits, and is then set
    // as Text.Font. Text.Height thus needs no storage of its own.
    CLitLogFont font = m_font;
    font.SetPointSize(points);
    const auto property = LitMake<CLitPropLogFont>(u"Text.Font");
    property->SetValue(font);
    ChangeProperty(property, false);
}

// Built on the first call and kept for all widgets; it therefore holds member pointers and
// functions, not values of one widget.
const LitPropertyTable<BomWidget>& BomWidget::GetPlacementProperties() {
    static const auto s_properties = [] {
        LitPropertyTable<BomWidget> table;
        // The labels must stand in the order of LitBomPosition, since the getter passes the
        // enumerator's number as the choice: 1 is bottom, 2 is top.
        table.Add(
            MakeChoicePrototype(
                BOM_POSITION, {BOM_LABEL_POSITION, LIT_GROUP_PLACEMENT, 1, LIT_PROP_ANIMATABLE},
                {BOM_LABEL_FREE, BOM_LABEL_BOTTOM, BOM_LABEL_TOP, BOM_LABEL_LEFT, BOM_LABEL_RIGHT}),
            [](BomWidget& widget) { return std::uint32_t(widget.m_nPosition); },
            &BomWidget::OnPositionChanged);
        // The percentage means something only while docked, hence the condition. Setting goes
        // through the handler and is clamped there.
        table
            .Add(MakePropertyPrototype<CLitPropNumerical<std::int32_t>, LitPlainUnit::Percent>(
                     BOM_PERCENTAGE,
                     {BOM_LABEL_PERCENTAGE, LIT_GROUP_PLACEMENT, 2, LIT_PROP_ANIMATABLE},
                     BOM_LEAST_PERCENTAGE, BOM_MOST_PERCENTAGE),
                 &BomWidget::m_nPercentage, &BomWidget::OnPercentageChanged)
            .When(&BomWidget::IsDocked);
        // Counted from entry 0, this covers position and percentage alike: docking decides whether
        // the widget is resizable. Invalidate isn't needed, as Rebuild notices a new size by
        // itself.
        table.Since(0).Then(&BomWidget::UpdateHandles);
        return table;
    }();
    return s_properties;
}

const LitPropertyTable<BomWidget>& BomWidget::GetTableProperties() {
    static const auto s_properties = [] {
        LitPropertyTable<BomWidget> table;
        // The order number follows from the entries added so far: the font gets 30, the text
        // height 31, the highlighting switch 32. An entry inserted in between shifts those after
        // it.
        const auto look = [&table](BomTableLabel label, std::int32_t group = 0, int off = 0) {
            return LitPropertyLook{label, group, std::uint16_t(30 + table.GetSize()),
                                   LIT_PROP_ANIMATABLE | off};
        };
        // Colours are written into the drawing, so changing one makes it out of date.
        const auto addColor = [&](QStringView key, BomTableLabel label, auto field) {
            table
                .AddField(
                    MakePropertyPrototype<CLitPropColor>(key, look(label, BOM_GROUP_COLORS)),
                    [](BomWidget& widget) { return &widget.m_colors; }, field)
                .Then(&BomWidget::Invalidate);
        };
        table
            .AddField(MakePropertyPrototype<CLitPropLogFont>(u"Text.Font",
                                                             look(BOM_LABEL_FONT, BOM_GROUP_TEXT)),
                      GetBomWidget, &BomWidget::m_font)
            .Then(&BomWidget::Invalidate);
        // Has no Invalidate of its own, because the handler passes the size on as Text.Font, which
        // has one.
        table.Add(
            MakePropertyPrototype<CLitPropNumerical<std::uint32_t>, LitPlainUnit::Point>(
                u"Text.Height", look(BOM_LABEL_SIZE, BOM_GROUP_TEXT, LIT_PROP_SAVE), 1, 72),
            [](BomWidget& widget) { return std::uint32_t(widget.m_font.GetPointSize()); },
            &BomWidget::OnTextHeightChanged);
        // Needs no Invalidate: it governs the highlighting of rows under the pointer, not the
        // drawing.
        table.AddField(MakePropertyPrototype<CLitProp<bool>>(u"Widget.BOM.AdvancedHighlightEnabled",
                                                             look(BOM_LABEL_HIGHLIGHTING)),
                       GetBomWidget, &BomWidget::m_bModelHighlighting);
        using Colors = LitBomTableColors;
        addColor(u"Widget.BOM.TextLabelColor", BOM_LABEL_HEADER_TEXT, &Colors::m_titleText);
        addColor(u"Widget.BOM.LabelCellColor", BOM_LABEL_HEADER_FILL, &Colors::m_titleBackground);
        addColor(u"Widget.BOM.TextCellColor", BOM_LABEL_ROW_TEXT, &Colors::m_lineText);
        addColor(u"Widget.BOM.OddCellColor", BOM_LABEL_ODD_FILL, &Colors::m_oddBackground);
        addColor(u"Widget.BOM.EvenCellColor", BOM_LABEL_EVEN_FILL, &Colors::m_evenBackground);
        // A button rather than a value: it reads as false, and setting it, to whatever value,
        // discards the record of what the drawing was built for.
        table.Add(
            MakePropertyPrototype<CLitPropAction>(u"Widget.BOM.Refresh",
                                                  look(BOM_LABEL_UPDATE, 0, LIT_PROP_SAVE)),
            [](BomWidget&) { return false; }, [](BomWidget& widget, bool) { widget.Invalidate(); });
        // The filter isn't part of Inputs, so Rebuild wouldn't notice its change without
        // Invalidate.
        table
            .AddField(MakePropertyPrototype<CLitProp<bool>>(BOM_CALLOUT_FILTER,
                                                            look(BOM_LABEL_CALLOUT_FILTER)),
                      GetBomWidget, &BomWidget::m_bFilterOnVisibleCallouts)
            .Then(&BomWidget::Invalidate);
        return table;
    }();
    return s_properties;
}

// With `all`, properties are listed even if they don't apply at the moment; AppendChanges depends
// on that.
void BomWidget::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    AppendPanelModifiers(list, all,
                         {u"Actor.Name", u"Actor.ToolTip", u"Actor.Alpha", u"Widget.Freeze"});
    GetPlacementProperties().Append(*this, list, all);
    // The rollback lasts until the end of this block. The placement properties above and the table
    // properties below are therefore appended with the real position.
    if (all || !IsDocked()) {
        // Their values are those of the free widget, which docking mustn't replace.
        const QScopedValueRollback undocked(m_nPosition, LIT_BOM_FREE);
        AppendPanelModifiers(list, all,
                             {u"Widget.Left", u"Widget.Top", u"Widget.Width", u"Widget.Height"});
    }
    GetTableProperties().Append(*this, list, all);
    AppendShadowModifiers(list, all);
}

// The document's settings

void BomWidget::ApplySettings(const CLitBOMPropSet& settings) {
    // The place goes straight to the drawable, but position and percentage pass through their
    // handlers, so that odd settings are held in range: a percentage of 0 becomes 10, and a
    // position of 7 leaves the present one.
    GetDrawable()->SetPosition(settings.GetWidgetBOMLeft(), settings.GetWidgetBOMTop());
    GetDrawable()->SetSize(settings.GetWidgetBOMWidth(), settings.GetWidgetBOMHeight());
    OnPositionChanged(settings.GetWidgetBOMPosition());
    OnPercentageChanged(settings.GetWidgetBOMPercentage());
    m_bFilterOnVisibleCallouts = settings.GetWidgetBOMFilterOnVisibleCallouts();
}

// The counterpart of ApplySettings; a value added to one belongs in the other and in
// AppendChanges.
void BomWidget::CopySettingsTo(CLitBOMPropSet& settings) const {
    const LitWidgetData& place = *GetDrawable();
    settings.SetWidgetBOMPosition(std::uint32_t(m_nPosition));
    settings.SetWidgetBOMPercentage(m_nPercentage);
    settings.SetWidgetBOMLeft(place.m_fLeft);
    settings.SetWidgetBOMTop(place.m_fTop);
    settings.SetWidgetBOMWidth(place.m_fWidth);
    settings.SetWidgetBOMHeight(place.m_fHeight);
    settings.SetWidgetBOMFilterOnVisibleCallouts(m_bFilterOnVisibleCallouts);
}

void BomWidget::AppendChanges(const CLitBOMPropSet& settings, CLitPropertyMap& changes) {
    // Value must be exactly the type that the property holds, or the cast to a reference throws
    // std::bad_cast. That is why the calls below convert explicitly.
    const auto append = [&]<class Value>(QStringView key, Value value) {
        // Asks for all modifiers, since the percentage may be left out while the widget is free,
        // and left, top, width and height while it is docked.
        const auto modifier = FindModifier(CLitPropIDServer::Instance().GetID(key), true);
        // Works on a clone, so that the widget keeps its value until the map is applied.
        const LitRef<CLitProperty> property = LitClone(*modifier->GetProperty());
        auto& typed = dynamic_cast<CLitProp<Value>&>(*property);
        // With 25 in the widget and 40 in the settings, the map gets an entry of 40; with 25 in
        // both it gets none.
        if (typed.GetValue() == value) return;
        typed.SetValue(value);
        changes.SetProperty(this, property);
    };
    append(BOM_POSITION, std::uint32_t(settings.GetWidgetBOMPosition()));
    append(BOM_PERCENTAGE, std::int32_t(settings.GetWidgetBOMPercentage()));
    append(u"Widget.Left", float(settings.GetWidgetBOMLeft()));
    append(u"Widget.Top", float(settings.GetWidgetBOMTop()));
    append(u"Widget.Width", float(settings.GetWidgetBOMWidth()));
    append(u"Widget.Height", float(settings.GetWidgetBOMHeight()));
    append(BOM_CALLOUT_FILTER, settings.GetWidgetBOMFilterOnVisibleCallouts());
}

void BomWidget::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (!context || !context->m_bModifiables) return;
    CLitVectorImage::SaveXML(parent, context);
    const platform::XmlElement element = parent.child(GetClassName());
    if (!element) return;
    // An empty default equals no state, so once the document has spoken the attribute isn't
    // removed. While the state still equals the user's default, the document stays silent; a
    // living table that departs from the default is stated outright, or it would read as silent.
    if (GetVisibilityState() == m_defaultVisibility)
        element.removeAttribute("NeutralVisibility");
    else if (GetVisibilityState() == LIT_LIVING)
        element.setAttribute("NeutralVisibility", "1");
}

// Without the attribute the default stays in force. With it the default is dropped, which makes
// SaveXML keep the attribute from then on, and the viewport manager is told the state just read.
void BomWidget::ReadVisibility(const platform::XmlElement& element) {
    if (!element.hasAttribute("NeutralVisibility")) return;
    ReadNeutralVisibility(element);
    m_defaultVisibility.reset();
    m_pVornic->GetViewportManager()->SetActorVisibilityMode(this, GetVisibilityState());
}
