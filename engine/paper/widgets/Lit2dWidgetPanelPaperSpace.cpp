/*
 * Lists and applies the properties of a panel laid out on the sheet, chiefly those of its shadow.
 * A table built once ties the shadow's properties to fields of the paper drawable, which is found
 * by a cast and may be null, so the code that reaches for the shadow checks for that first.
 * Choosing a preset issues one property change for each of four values, and the preset shown later
 * is worked out again from the values themselves. Since a preset and its values can both be held
 * at rest, ApplyNeutralValue decides which of them counts.
 */
#include "engine/paper/widgets/Lit2dWidgetPanelPaperSpace.h"

#include "engine/animation/LitTrack.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/property/LitPropString.h"

namespace {

using PaperPanel = CLit2dWidgetPanelPaperSpace;

enum ShadowLabel : std::int32_t {
    SHADOW_LABEL_USER = 11287,
    SHADOW_LABEL_PRESET = 72910,
    SHADOW_LABEL_DISTANCE = 72911,
    SHADOW_LABEL_ORIENTATION = 72912,
    SHADOW_LABEL_BLUR = 72913,
    SHADOW_LABEL_BOTTOM_RIGHT = 72914,
    SHADOW_LABEL_HALO = 72915,
    SHADOW_LABEL_BOTTOM = 72916,
    SHADOW_LABEL_BUMP = 72917
};

// The table and ApplyShadowPreset share these keys, so a preset changes the same properties that
// the rows edit.
constexpr QStringView SHADOW_PRESET = u"Widget.ShadowPredefType",
                      SHADOW_DISTANCE = u"Widget.ShadowDistance",
                      SHADOW_ORIENTATION = u"Widget.ShadowOrientation",
                      SHADOW_OPACITY = u"Widget.ShadowOpacity", SHADOW_BLUR = u"Widget.ShadowBlur";

// The result points into the drawable, so it must not be kept beyond the drawable's life.
CLitShadowProperties* GetPanelShadow(PaperPanel& panel) {
    return panel.GetPaperDrawable() ? &panel.GetPaperDrawable()->m_shadow : nullptr;
}

const LitPropertyTable<PaperPanel>& GetShadowProperties() {
    static const auto properties = [] {
        LitPropertyTable<PaperPanel> table;
        // Number follows the type of the maximum: 20.0 makes a double property, 360.0f a float one
        // and 255 an int one. The lower limit is 0 for each.
        const auto add = [&]<class Number>(QStringView key, std::int32_t label, Number maximum,
                                           LitPlainUnit unit, auto field) {
            // The place in the group is the number of rows added so far: the distance follows the
            // switch and the preset and gets 2, the blur gets 5. A row inserted earlier moves the
            // later ones.
            const auto prototype = MakePropertyPrototype<CLitPropNumerical<Number>>(
                key, {label, LIT_GROUP_SHADOW, std::uint16_t(table.GetSize())}, 0, maximum);
            prototype->SetPlainUnit(unit);
            table.AddField(prototype, GetPanelShadow, field);
        };
        table.AddField(MakePropertyPrototype<CLitProp<bool>>(u"Widget.ShadowEnable",
                                                             {LIT_LABEL_SHOW, LIT_GROUP_SHADOW, 0}),
                       &PaperPanel::GetPaperDrawable, &CLitDraw2dWidgetPaperSpace::m_bShadow);
        table.Add(
            MakeChoicePrototype(SHADOW_PRESET, {SHADOW_LABEL_PRESET, LIT_GROUP_SHADOW, 1},
                                {SHADOW_LABEL_BOTTOM_RIGHT, SHADOW_LABEL_HALO, SHADOW_LABEL_BOTTOM,
                                 SHADOW_LABEL_BUMP, SHADOW_LABEL_USER}),
            [](PaperPanel& panel) {
                const CLitShadowProperties* const shadow = GetPanelShadow(panel);
                // The preset isn't stored but recognised from the present values, so editing one
                // value by hand can change the answer.
                return shadow ? shadow->FindPreset() : CLitShadowProperties::USER;
            },
            &PaperPanel::ApplyShadowPreset);
        add(SHADOW_DISTANCE, SHADOW_LABEL_DISTANCE, 20.0, LitPlainUnit::Millimetre,
            &CLitShadowProperties::m_fDistance);
        add(SHADOW_ORIENTATION, SHADOW_LABEL_ORIENTATION, 360.0f, LitPlainUnit::Degree,
            &CLitShadowProperties::m_fOrientation);
        add(SHADOW_OPACITY, LIT_LABEL_OPACITY, 255, LitPlainUnit::ByteShare,
            &CLitShadowProperties::m_nOpacity);
        add(SHADOW_BLUR, SHADOW_LABEL_BLUR, 20.0f, LitPlainUnit::Percent,
            &CLitShadowProperties::m_fBlur);
        // Row 0, the switch, is left out of this condition, or a shadow that is off could not be
        // switched on again from the list.
        table.Since(1).When([](PaperPanel& panel) {
            return panel.GetPaperDrawable() && panel.GetPaperDrawable()->m_bShadow;
        });
        return table;
    }();
    return properties;
}

} // namespace

CLit2dWidgetPanelPaperSpace::CLit2dWidgetPanelPaperSpace(CLitVornic* core)
    : CLit2dWidgetPanel(core) {
    // GetUnits yields millimetres or pixels here and doesn't consult this flag.
    m_bRelative = false;
}

void CLit2dWidgetPanelPaperSpace::CopyFrom(const CLitModifiable& source) {
    // The flag is taken before the base class copies, so GetUnits already answers in the source's
    // units meanwhile. A source of another class leaves it as it was.
    if (const auto* const other = dynamic_cast<const PaperPanel*>(&source))
        m_bUnconverted = other->m_bUnconverted;
    CLit2dWidgetPanel::CopyFrom(source);
}

CLitDraw2dWidgetPaperSpace* CLit2dWidgetPanelPaperSpace::GetPaperDrawable() const {
    return dynamic_cast<CLitDraw2dWidgetPaperSpace*>(GetDrawable2d());
}

LitWidgetUnits CLit2dWidgetPanelPaperSpace::GetUnits() const {
    return m_bUnconverted ? LitWidgetUnits::LIT_PIXELS : LitWidgetUnits::LIT_MILLIMETRES;
}

void CLit2dWidgetPanelPaperSpace::ApplyShadowPreset(std::uint32_t key) {
    const CLitShadowProperties* const preset = CLitShadowProperties::GetPreset(key);
    const CLitShadowProperties* const present = GetPanelShadow(*this);
    // Stopping when the values already match the preset avoids four changes that would alter
    // nothing.
    if (!preset || !present || present->FindPreset() == key) return;
    const auto change = [this]<class Number>(QStringView name, Number value) {
        const auto property = LitMake<CLitPropNumerical<Number>>(name);
        property->SetValue(value);
        ChangeProperty(property, false);
    };
    // The cast makes a CLitPropNumerical<double>, the type that the table's prototype got from its
    // maximum of 20.0.
    change(SHADOW_DISTANCE, double(preset->m_fDistance));
    change(SHADOW_OPACITY, preset->m_nOpacity);
    change(SHADOW_BLUR, preset->m_fBlur);
    change(SHADOW_ORIENTATION, preset->m_fOrientation);
}

// The preset at rest may be older than the values at rest, which it would replace.
void CLit2dWidgetPanelPaperSpace::ApplyNeutralValue(CLitIModifier* modifier) {
    static const std::int32_t s_nPreset = CLitPropIDServer::Instance().GetID(SHADOW_PRESET),
                              s_nBlur = CLitPropIDServer::Instance().GetID(SHADOW_BLUR);
    // The blur stands for the values here: once it is held at rest, the preset at rest is skipped.
    // Without it, the preset goes to the base class like other modifiers, as does a null one.
    if (modifier && modifier->GetPropertyID() == s_nPreset && HasNeutralProperty(s_nBlur)) return;
    CLit2dWidgetPanel::ApplyNeutralValue(modifier);
}

QString CLit2dWidgetPanelPaperSpace::GetImageFilePath() const {
    const auto* const path =
        dynamic_cast<const CLitPropPath*>(GetNeutralProperty(GetImagePathPropertyId()));
    // The cast also gives null for a missing property or one that holds no path, and the name is
    // then empty.
    return path ? CLitIO::GetFileName(path->GetValue()) : QString();
}

void CLit2dWidgetPanelPaperSpace::KeepImagePath() {
    const std::int32_t id = GetImagePathPropertyId();
    AddNeutralProperty(id);
    // An animated path would otherwise still start with its old file, so the present one is
    // written at the time of the first key. An empty track has no such key and is left alone.
    if (const CLitTrack* const track = GetTrack(id); track && !track->IsEmpty())
        track->GetKeyMap()->AddKeyValue(track->GetFirstKeyTime(), GetPropertyById(id));
}

void CLit2dWidgetPanelPaperSpace::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    AppendPanelModifiers(list, all,
                         {u"Actor.Name", u"Widget.EnableClippingForTechnicalIllustration",
                          u"Actor.ToolTip", u"Actor.Alpha"});
    // This goes past CLit2dWidgetPanel::GetModifiers, which would add the colour and the
    // rectangle. The calls before and after it set the order of the list.
    CLit2dWidget::GetModifiers(list, all);
    AppendPanelModifiers(list, all,
                         {u"Anchor.4", u"Actor.Style", u"Widget.Freeze", u"Link", u"Actor.Pulse",
                          u"Actor.Pulse.Color", u"Actor.LinkedToolTipProperty",
                          u"Actor.LinkedToolTipPropertyName", u"Link.Resource.Pack"});
    AppendShadowModifiers(list, all);
    AppendAttachModifiers(list, all);
}

void CLit2dWidgetPanelPaperSpace::AppendShadowModifiers(CLitModifierList& list, bool all) {
    GetShadowProperties().Append(*this, list, all);
}
