/*
 * Describes the properties of a panel once, in tables shared by the panels, and lets each kind of
 * panel pick the ones it lists. AppendPanelModifiers looks up the keys it is given and appends
 * what it finds in the order of those keys, not of the table. Edits travel the other way, through
 * the setters in the rows, which check for a drawable where they need one and wrap changes of the
 * rectangle in ChangeGeometry. The border has its own table, which is appended as a whole.
 */
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "Fennix/property/LitPropVect.h"

namespace {

using PanelTable = LitPropertyTable<CLit2dWidgetPanel>;

// The label for freezing is both the title of the freeze row and the name of its second choice.
enum PanelLabel : std::int32_t {
    PANEL_LABEL_WIDTH = 11178,
    PANEL_LABEL_HEIGHT = 11179,
    PANEL_LABEL_LEFT = 11296,
    PANEL_LABEL_TOP = 11297,
    PANEL_LABEL_FREEZE = 11302,
    PANEL_LABEL_FREEZE_IN_PLAYER = 21023,
    PANEL_LABEL_NO_FREEZE = 21035,
    PANEL_LABEL_VIEWPORT_SIZED = 72902,
    PANEL_LABEL_KEEP_ASPECT = 72903,
    PANEL_LABEL_CLIPPING = 72904
};

// Serves as the getter of the aspect row and, negated, as the condition of the height row. A panel
// without a drawable counts as not keeping its ratio.
bool KeepsPanelAspect(CLit2dWidgetPanel& panel) {
    return panel.GetDrawable2d() && panel.GetDrawable2d()->m_bKeepAspectRatio;
}

// Adds a row for one side or size of the rectangle. The setter may be a lambda or a member
// function, hence std::invoke. The rows are returned so that the caller can add a condition.
template <class Get, class Set>
PanelTable::Rows AddPanelLength(PanelTable& table, QStringView key, PanelLabel label,
                                std::uint16_t order, Get get, Set set) {
    return table
        .Add(MakePropertyPrototype<CLitPropNumerical<float>>(key,
                                                             {label, LIT_GROUP_PLACEMENT, order}),
             get,
             [set](CLit2dWidgetPanel& panel, float value) {
                 // The setters passed in may use the drawable unchecked because it is tested here.
                 // An infinite value or NaN is dropped, as it would spoil later arithmetic on the
                 // rectangle.
                 if (panel.GetDrawable2d() && std::isfinite(value))
                     panel.ChangeGeometry([&] { std::invoke(set, panel, value); });
             })
        .Adjust([](CLit2dWidgetPanel& panel, CLitProperty& length) {
            // One table serves panels with different units, so the unit can't be fixed in the
            // prototype and is asked of the panel at hand. A paper panel gives millimetres, but
            // pixels while it is marked as unconverted.
            const LitWidgetUnits units = panel.GetUnits();
            static_cast<CLitPropNumerical<float>&>(length).SetPlainUnit(
                units == LitWidgetUnits::LIT_PERCENT       ? LitPlainUnit::Percent
                : units == LitWidgetUnits::LIT_MILLIMETRES ? LitPlainUnit::Millimetre
                                                           : LitPlainUnit::Pixel);
        });
}

void AddPanelGeometry(PanelTable& table) {
    using Panel = CLit2dWidgetPanel;
    // Remembers where these rows begin, so that a later step can be attached to them together.
    const std::size_t first = table.GetSize();
    table.Add(MakePropertyPrototype<CLitProp<bool>>(
                  u"Widget.Relative",
                  {PANEL_LABEL_VIEWPORT_SIZED, LIT_GROUP_PLACEMENT, 20, LIT_PROP_ANIMATABLE}),
              &Panel::IsRelative, &Panel::SetRelative);
    table.Add(MakePropertyPrototype<CLitProp<bool>>(
                  u"Widget.KeepAspectRatio",
                  {PANEL_LABEL_KEEP_ASPECT, LIT_GROUP_PLACEMENT, 22, LIT_PROP_ANIMATABLE}),
              KeepsPanelAspect, [](Panel& panel, bool on) {
                  // The change of the ratio runs inside ChangeGeometry like a change of a length,
                  // since it can affect the rectangle.
                  panel.ChangeGeometry([&] { panel.OnKeepAspectRatioChanged(on); });
              });
    AddPanelLength(table, u"Widget.Left", PANEL_LABEL_LEFT, 23, &Panel::GetLeft,
                   [](Panel& panel, float left) { panel.GetDrawable2d()->m_fLeft = left; });
    AddPanelLength(table, u"Widget.Top", PANEL_LABEL_TOP, 24, &Panel::GetTop,
                   [](Panel& panel, float top) { panel.GetDrawable2d()->m_fTop = top; });
    AddPanelLength(table, u"Widget.Width", PANEL_LABEL_WIDTH, 25, &Panel::GetWidth,
                   &Panel::OnWidthChanged);
    // While the ratio is kept, the height is not free to be set apart from the width, so this row
    // depends on the ratio being off.
    AddPanelLength(table, u"Widget.Height", PANEL_LABEL_HEIGHT, 26, &Panel::GetHeight,
                   &Panel::OnHeightChanged)
        .When(std::not_fn(KeepsPanelAspect));
    // Written straight to the field, without ChangeGeometry. The visible flag is taken away from
    // this property.
    table.AddField(
        MakePropertyPrototype<CLitPropVect>(u"Widget.Arrow.Origin", {.m_nOff = LIT_PROP_VISIBLE}),
        &Panel::GetDrawable2d, &LitWidgetData::m_arrowOrigin);
    table
        .Add(MakeChoicePrototype(
                 u"Widget.Freeze", {PANEL_LABEL_FREEZE, 0, 12, LIT_PROP_ANIMATABLE},
                 {PANEL_LABEL_NO_FREEZE, PANEL_LABEL_FREEZE, PANEL_LABEL_FREEZE_IN_PLAYER}),
             &Panel::GetFreezeMode,
             [](Panel& panel, std::uint32_t mode) {
                 // Modes 0 to 2 are accepted, and 3 leaves the present mode. The number is
                 // unsigned, so a negative one converted to it is huge and fails too. The test
                 // keeps the cast within the named modes.
                 if (panel.GetDrawable2d() && mode <= LIT_FREEZE_IN_PLAYER)
                     panel.GetDrawable2d()->m_nFreezeMode = LitFreezeMode(mode);
             })
        .When(&Panel::GetDrawable2d);
    // Comes after the rows it is meant for, from the aspect and length rows to the freeze mode, as
    // these bear on where the handles are or whether they can be used.
    table.Since(first).Then(&Panel::UpdateHandles);
    table.AddField(
        MakePropertyPrototype<CLitProp<bool>>(u"Widget.EnableClippingForTechnicalIllustration",
                                              {PANEL_LABEL_CLIPPING, 0, 13, LIT_PROP_ANIMATABLE}),
        &Panel::GetDrawable2d, &LitWidgetData::m_bClipForTechnicalIllustration);
}

// These rows leave the making of the modifier to a method of the panel instead of binding a field.
void AddPanelActorProperties(PanelTable& table) {
    using Panel = CLit2dWidgetPanel;
    LitActorRows<Panel>::AddName(table);
    table.AddMaker(u"Actor.Color", &Panel::MakeColorModifier);
    table.AddMaker(u"Actor.Alpha", &Panel::MakeAlphaModifier);
    table.AddMaker(u"Actor.Style", &Panel::MakeStyleModifier);
    table.AddMaker(u"Link", &Panel::MakeLinkModifier);
    // Of use just for a link to a file; the pulse colour below likewise depends on a pulse mode
    // other than 0.
    table.AddMaker(u"Link.Resource.Pack", &Panel::MakeLinkResourcePackModifier)
        .When(&Panel::LinksToFile);
    table.AddMaker(u"Actor.Pulse", &Panel::MakePulseModifier);
    table.AddMaker(u"Actor.Pulse.Color", &Panel::MakePulseColorModifier).When(&Panel::GetPulseMode);
    table.AddMaker(u"Actor.LinkedToolTipProperty", &Panel::MakeLinkedToolTipPropertyModifier);
    table.AddMaker(u"Actor.LinkedToolTipPropertyName",
                   &Panel::MakeLinkedToolTipPropertyNameModifier);
    // MakeAnchorModifier takes arguments, so it needs a lambda where the other makers are passed
    // as they are.
    table.AddMaker(u"Anchor.4",
                   [](Panel& panel) { return panel.MakeAnchorModifier(LIT_HANDLE_TARGET, true); });
    table.AddMaker(u"Texture.Map.Path", &Panel::MakeTextureMapPathModifier);
    table.AddMaker(u"Texture.Frame.Gen", &Panel::MakeTextureFrameGenModifier);
}

} // namespace

void CLit2dWidgetPanel::AppendPanelModifiers(CLitModifierList& list, bool all,
                                             std::initializer_list<QStringView> keys) {
    // Built at the first call and kept, so the rows must hold nothing of a particular panel; it is
    // passed in with each lookup.
    static const auto s_properties = [] {
        PanelTable table;
        AddPanelGeometry(table);
        AddPanelActorProperties(table);
        return table;
    }();
    for (const QStringView key : keys)
        if (auto modifier = s_properties.Find(*this, CLitPropIDServer::Instance().GetID(key), all))
            list.push_back(std::move(modifier));
}

void CLit2dWidgetPanel::AppendBorderModifiers(CLitModifierList& list, bool all) {
    static const auto s_properties = [] {
        PanelTable table;
        LitActorRows<CLit2dWidgetPanel>::AddCurveBorder(table, [](CLit2dWidgetPanel& panel) {
            // With `all` set, the table is used even for a panel without a drawable, which is why
            // null is possible here. Otherwise the address is that of the style in the drawable
            // itself.
            return panel.GetDrawable2d() ? &*panel.GetDrawable2d()->m_border : nullptr;
        });
        return table;
    }();
    if (all || GetDrawable2d()) s_properties.Append(*this, list, all);
}

void CLit2dWidgetPanel::GetModifiers(CLitModifierList& list, bool all) {
    // A panel whose updating is off lists nothing, unless everything is asked for.
    if (!all && !IsUpdateEnabled()) return;
    CLit2dWidget::GetModifiers(list, all);
    AppendAttachModifiers(list, all);
    // The freeze mode and the clipping have rows in the table but are not asked for here; the
    // paper panel names them in its own list.
    AppendPanelModifiers(list, all,
                         {u"Actor.Name", u"Actor.ToolTip", u"Actor.Color", u"Actor.Alpha",
                          u"Widget.Relative", u"Widget.KeepAspectRatio", u"Widget.Left",
                          u"Widget.Top", u"Widget.Width", u"Widget.Height", u"Widget.Arrow.Origin",
                          u"Link", u"Link.Resource.Pack", u"Actor.Pulse", u"Anchor.4",
                          u"Actor.Style", u"Actor.LinkedToolTipProperty",
                          u"Actor.LinkedToolTipPropertyName"});
}
