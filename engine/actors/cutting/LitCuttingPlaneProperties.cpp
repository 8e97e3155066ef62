/*
 * Offers the settings of the plane as a list of modifiers and takes the changed values back. Each
 * modifier binds a property, filled with the present value, to a setter; the setter stores the
 * value in m_settings and, where needed, marks the sections stale or passes the value to other
 * planes. The list follows the state of the plane, so capping details appear once capping is on,
 * while `all` overrides such conditions. Opacities and some capping settings are meant to agree
 * between planes, which ShareWithPlanesOff and DecideLike see to.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/cutting/LitDrawCuttingPlane.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/gl/LitRC.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/values/LitUnit.h"

namespace {

using PlaneSwitch = CLitProp<bool>;
using PlaneCount = CLitPropNumerical<std::uint32_t>;

enum PlaneLabel : std::int32_t {
    LABEL_LINE_SHOWN = 11077,
    LABEL_LINE_COLOR = 11078,
    LABEL_FRONT_OPACITY = 11079,
    LABEL_BACK_OPACITY = 11080,
    LABEL_LINE_THICKNESS = 11081,
    LABEL_CAPPING_SHOWN = 11082,
    LABEL_AUTO_FLIP = 11085,
    LABEL_PLANE_DEPTH = 11086,
    LABEL_PLANE_AXIS = 11087,
    LABEL_PLANE_OFFSET = 11168,
    LABEL_OFFSET_REF = 11169,
    LABEL_HATCH_ANGLE = 11170,
    LABEL_CUT_INVISIBLE = 11194,
    LABEL_CUT = 11206,
    LABEL_CAPPING_COLOR = 11242,
    LABEL_HATCH_LINES = 11354,
    LABEL_ACTOR_COLOR = 11595,
    LABEL_CAPPING_LIGHT = 11600,
    LABEL_HATCH_BY_ACTOR = 11639,
    LABEL_INIT_ANGLES = 11641,
    LABEL_INIT_SPACING = 11642
};
/// "User", "X", "Y", "Z", "X -", "Y -", "Z -"
constexpr std::int32_t AXIS_LABELS[] = {11088, 11089, 11090, 11091, 10580, 10582, 10584};

enum PlaneGroup : std::int32_t {
    GROUP_PLANE = 0,
    GROUP_CUTTING_LINE = 14,
    GROUP_CAPPING = 24,
    GROUP_HATCHES = 60
};

/// Flags lacked by what only shows other properties, or does something.
constexpr int NOT_STORED = LIT_PROP_SAVE | LIT_PROP_ANIMATABLE;

/// Appends modifiers of a plane to a list.
struct PlaneOffers {
    /// `range` is nothing, or the least and the largest value.
    template <auto Setter, class Property, class... Range>
    Property& Add(QStringView key, const LitPropertyLook& look,
                  const typename Property::ValueType& value, Range... range) const {
        // The value is set before the property is bound to its setter, so filling the list doesn't
        // change the plane. The reference returned is for finishing touches such as a unit or
        // marks, while the modifier in the list holds the property.
        const auto property = MakePropertyPrototype<Property>(key, look, range...);
        property->SetValue(value);
        m_list.push_back(LitBind<Setter>(m_pPlane, property));
        return *property;
    }

    // Neither member is owned: the helper lives within the call that builds the list.
    CLitCuttingPlane* m_pPlane;
    CLitModifierList& m_list;
};

/// Returns whether the value is another than before.
template <class Value, class Property>
bool StoreSetting(Value& value, const Property* property) {
    // The exchange stores the new value and returns the old one for the comparison. With 80
    // stored, a property of 120 gives true, and the same property again gives false. A null
    // property leaves the value alone and gives false.
    return property && std::exchange(value, property->GetValue()) != property->GetValue();
}

// Null if there is no document, viewport or context, which callers treat as a renderer without
// frame buffers.
const CLitRC* FindRenderContext(const CLitVornic* core) {
    const CLitViewport* const viewport = core ? core->GetCurrentViewport() : nullptr;
    return viewport ? viewport->GetRenderContext() : nullptr;
}

} // namespace

// Setters

// One of them may be the first that cuts, and decide for all, once it is on again.
void CLitCuttingPlane::ShareWithPlanesOff(const CLitProperty& value) {
    const CLitViewportManager* const manager =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    // Only a plane that cuts passes its value on. This also ends the spread: when a plane that is
    // off gets the value and its own setter comes here, it stops at this check.
    if (!manager || !IsClipping() || !LitIsEditing(*m_pVornic)) return;
    for (const auto& shown : manager->GetCuttingPlanes())
        if (auto* const plane = dynamic_cast<CLitCuttingPlane*>(shown.get());
            plane && !plane->IsClipping())
            plane->ChangeProperty(LitClone(value), false);
}

void CLitCuttingPlane::DecideLike(const LitIClipPlane& other) {
    const auto* const plane = dynamic_cast<const CLitCuttingPlane*>(&other);
    // The other may be a different kind of clip plane, which has no such settings to copy.
    if (!plane || !m_pVornic || !m_pVornic->GetCommandManager()) return;
    const auto command = LitMake<CLitKCmdChangePropertyMap>(m_pVornic);
    // The type of the setting picks the property class: a bool becomes a switch, anything else a
    // CLitPropUChar. Equal values are left out, so the command holds nothing but differences.
    const auto add = [&]<class Value>(QStringView key, Value own, Value value) {
        using Property =
            std::conditional_t<std::is_same_v<Value, bool>, PlaneSwitch, CLitPropUChar>;
        if (own == value) return;
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        property->SetChanged(true);
        command->GetMap().SetProperty(this, property);
    };
    const LitSectionSettings &own = m_settings, &all = plane->m_settings;
    // The keys must be the same as those under which the modifiers further down offer these
    // settings, or the change would not find its setter.
    add(u"CuttingPlane.SpaceFrontAlpha", own.m_nFrontAlpha, all.m_nFrontAlpha);
    add(u"CuttingPlane.SpaceBackAlpha", own.m_nBackAlpha, all.m_nBackAlpha);
    add(u"CuttingPlane.Capping.ActorColor", own.m_bCappingActorColor, all.m_bCappingActorColor);
    add(u"CuttingPlane.Capping.Light", own.m_bCappingLight, all.m_bCappingLight);
    // Planes that already agree push no command, so the history gets no empty step.
    if (!command->GetMap().IsEmpty()) m_pVornic->GetCommandManager()->PushCommand(command);
}

void CLitCuttingPlane::SetEnable(PlaneSwitch* property) {
    if (!StoreSetting(m_settings.m_bEnabled, property)) return;
    // The drawable keeps its own note of whether the plane cuts, so it has to be told along with
    // the settings.
    if (CLitDrawCuttingPlane* const drawable = GetDrawable())
        drawable->SetCutting(m_settings.m_bEnabled);
    // ApplyPendingChanges then finds the sections anew, or passes on an empty list of actors if
    // the plane has been switched off.
    MarkSectionsDirty();
}

void CLitCuttingPlane::SetAutoFlip(PlaneSwitch* property) {
    StoreSetting(m_settings.m_bAutoFlip, property);
}

void CLitCuttingPlane::SetSpaceBackAlpha(CLitPropUChar* property) {
    // An unchanged value isn't shared, which spares the other planes needless changes.
    if (StoreSetting(m_settings.m_nBackAlpha, property)) ShareWithPlanesOff(*property);
}

void CLitCuttingPlane::SetSpaceFrontAlpha(CLitPropUChar* property) {
    if (StoreSetting(m_settings.m_nFrontAlpha, property)) ShareWithPlanesOff(*property);
}

void CLitCuttingPlane::SetCuttingLineShow(PlaneSwitch* property) {
    // The line is built from m_settings, so its visibility, colour and thickness all need it to be
    // built again, though the sections stay the same.
    if (StoreSetting(m_settings.m_bLineShown, property)) MarkSectionsDirty();
}

void CLitCuttingPlane::SetCuttingLineColor(CLitPropColor* property) {
    if (StoreSetting(m_settings.m_lineColor, property)) MarkSectionsDirty();
}

void CLitCuttingPlane::SetCuttingLineThickness(CLitPropUChar* property) {
    if (StoreSetting(m_settings.m_nLineThickness, property)) MarkSectionsDirty();
}

void CLitCuttingPlane::SetCutAlpha0(PlaneSwitch* property) {
    // This setting decides whether ChooseActors takes parts whose diffuse alpha is 0, so the
    // choice of actors has to be made again.
    StoreSetting(m_settings.m_bCutAlpha0, property);
    if (property) MarkSectionsDirty();
}

void CLitCuttingPlane::SetCapping(PlaneSwitch* property) {
    if (StoreSetting(m_settings.m_bCapping, property)) MarkSectionsDirty();
}

void CLitCuttingPlane::SetCappingColor(CLitPropColor* property) {
    // Neither the sections nor the cutting line depend on this colour, so nothing is marked stale;
    // the same goes for the hatch settings below.
    StoreSetting(m_settings.m_cappingColor, property);
}

void CLitCuttingPlane::SetCappingActorColor(PlaneSwitch* property) {
    if (StoreSetting(m_settings.m_bCappingActorColor, property)) ShareWithPlanesOff(*property);
}

void CLitCuttingPlane::SetCappingLight(PlaneSwitch* property) {
    if (StoreSetting(m_settings.m_bCappingLight, property)) ShareWithPlanesOff(*property);
}

void CLitCuttingPlane::SetHatchByActor(PlaneSwitch* property) {
    StoreSetting(m_settings.m_bHatchByActor, property);
}

void CLitCuttingPlane::SetHatch(PlaneCount* property) {
    StoreSetting(m_settings.m_nHatch, property);
}

void CLitCuttingPlane::SetHatchAngle(PlaneCount* property) {
    StoreSetting(m_settings.m_nHatchAngle, property);
}

// Modifiers

bool CLitCuttingPlane::AreAllPlanesSelected() const {
    const CLitKSelectionManager* const selection =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    const CLitViewportManager* const manager =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    // Planes of this class that don't cut are passed over, while other kinds of plane must be
    // selected too. With two cutting planes and one of them selected the result is false; with no
    // planes at all it is true.
    return selection && manager &&
           std::ranges::all_of(manager->GetCuttingPlanes(), [&](const auto& plane) {
               const auto* const other = dynamic_cast<const CLitCuttingPlane*>(plane.get());
               return (other && !other->IsClipping()) ||
                      selection->GetSelection()->Contains(plane.get());
           });
}

void CLitCuttingPlane::GetModifiers(CLitModifierList& list, bool all) {
    // A plane that isn't being updated offers nothing, unless the whole list is asked for.
    if (!all && !IsUpdateEnabled()) return;
    list.push_back(MakeNameModifier());
    if (all || GetLinkedToolTipPropertyName() == u"Label String")
        list.push_back(MakeToolTipModifier());
    const PlaneOffers offers{this, list};
    // Offered whether the plane cuts or not, since it is the way to switch it on again.
    offers.Add<&CLitCuttingPlane::SetEnable, PlaneSwitch>(
        u"CuttingPlane.Enable", {LABEL_CUT, GROUP_PLANE, 7}, m_settings.m_bEnabled);
    if (all || m_settings.m_bEnabled) AppendSectionModifiers(list, all);
    // Depth, offset and axis move the plane, and its location moves the reference of the offset.
    list.push_back(MakeLocationModifier());
    // Hidden but still in the list, because depth, axis, offset and dragging are all carried out
    // as changes of the location.
    list.back()->GetProperty()->SetVisible(false);
    // Without a drawable the reference is listed as a zero vector, and SetOffsetRef ignores what
    // it is given.
    if (const CLitDrawCuttingPlane* const drawable = GetDrawable();
        all || (drawable && m_settings.m_bEnabled))
        offers.Add<&CLitCuttingPlane::SetOffsetRef, CLitPropVect>(
            u"CuttingPlane.Offset.Ref",
            {.m_nLabel = LABEL_OFFSET_REF, .m_nOff = NOT_STORED | LIT_PROP_VISIBLE},
            drawable ? drawable->GetOffsetRef() : sglVec3f{});
    list.push_back(MakeStyleModifier());
    if (const auto linked = MakeLinkedToolTipPropertyModifier()) list.push_back(linked);
    list.push_back(MakeLinkedToolTipPropertyNameModifier());
    AppendMetaPropertyModifiers(list);
}

void CLitCuttingPlane::AppendSectionModifiers(CLitModifierList& list, bool all) {
    using Plane = CLitCuttingPlane;
    const PlaneOffers offers{this, list};
    const LitSectionSettings& now = m_settings;
    // The first plane that cuts decides these for all, so they are changed for all at once.
    const bool shared = all || AreAllPlanesSelected();

    list.push_back(MakeAlphaModifier());
    // Refers to the modifier pushed just before, so nothing may be added between the two lines.
    list.back()->GetProperty()->SetOrder(8);
    list.push_back(MakeColorModifier());
    list.back()->GetProperty()->SetOrder(9);
    offers.Add<&Plane::SetCuttingLineShow, PlaneSwitch>(u"CuttingPlane.CuttingLineShow",
                                                        {LABEL_LINE_SHOWN, GROUP_CUTTING_LINE, 68},
                                                        now.m_bLineShown);
    offers.Add<&Plane::SetCapping, PlaneSwitch>(
        u"CuttingPlane.Capping", {LABEL_CAPPING_SHOWN, GROUP_CAPPING, 62}, now.m_bCapping);
    // The details of capping follow right after its switch, and are left out while it is off.
    if (all || now.m_bCapping) AppendCappingModifiers(list, all, shared);
    offers.Add<&Plane::SetAutoFlip, PlaneSwitch>(
        u"CuttingPlane.AutoFlip", {LABEL_AUTO_FLIP, GROUP_PLANE, 61, LIT_PROP_ANIMATABLE},
        now.m_bAutoFlip);
    offers
        .Add<&Plane::SetCuttingLineThickness, CLitPropUChar>(
            u"CuttingPlane.CuttingLineThickness", {LABEL_LINE_THICKNESS, GROUP_CUTTING_LINE, 69},
            now.m_nLineThickness, 1, 8)
        .SetPlainUnit(LitPlainUnit::Pixel);
    offers.Add<&Plane::SetCuttingLineColor, CLitPropColor>(
        u"CuttingPlane.CuttingLineColor", {LABEL_LINE_COLOR, GROUP_CUTTING_LINE, 70},
        now.m_lineColor);
    if (all || now.m_bLineShown)
        offers.Add<&Plane::SetCutAlpha0, PlaneSwitch>(u"CuttingPlane.CutAlpha0",
                                                      {LABEL_CUT_INVISIBLE, GROUP_CUTTING_LINE, 71},
                                                      now.m_bCutAlpha0);
    // Worked out from the location each time and not kept in m_settings, so it isn't stored: the
    // location already holds the same information.
    offers
        .Add<&Plane::SetDepth, CLitPropUChar>(u"CuttingPlane.Depth",
                                              {LABEL_PLANE_DEPTH, GROUP_PLANE, 59, NOT_STORED},
                                              GetDepth(), 0, 100)
        .SetPlainUnit(LitPlainUnit::Percent);
    // With two cutting planes and one of them selected, the opacities are left out, as changing
    // them on one plane would make the two disagree.
    if (shared) {
        offers.Add<&Plane::SetSpaceBackAlpha, CLitPropUChar>(u"CuttingPlane.SpaceBackAlpha",
                                                             {LABEL_BACK_OPACITY, GROUP_PLANE, 67},
                                                             now.m_nBackAlpha, 0, 255);
        offers.Add<&Plane::SetSpaceFrontAlpha, CLitPropUChar>(
            u"CuttingPlane.SpaceFrontAlpha", {LABEL_FRONT_OPACITY, GROUP_PLANE, 66},
            now.m_nFrontAlpha, 0, 255);
    }
    // With `all` the property is a plain number and holds the distance from the reference.
    // Otherwise it is a LitPropPlaneCoordinate, which shows the position along the axis if the
    // normal follows one, and the distance if not. SetOffset tells the two apart by type, so the
    // classes must not be swapped.
    if (const CLitDrawCuttingPlane* const drawable = GetDrawable(); drawable || all) {
        constexpr QStringView key = u"CuttingPlane.Offset";
        const LitPropertyLook look{LABEL_PLANE_OFFSET, GROUP_PLANE, 60, NOT_STORED};
        // Subtracting from 0 gives 0 for a reference in the plane, where a plain minus sign would
        // give a negative zero.
        const float offset = drawable ? 0 - drawable->GetOffsetRef().z : 0;
        CLitPropNumerical<float>& property =
            all ? offers.Add<&Plane::SetOffset, CLitPropNumerical<float>>(key, look, offset)
                : offers.Add<&Plane::SetOffset, LitPropPlaneCoordinate>(
                      key, look, GetCoordinate().value_or(offset));
        property.SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
    }

    // Made without the helper, because the items are added before the value is set.
    const auto axis = MakePropertyPrototype<CLitPropEnum>(
        u"CuttingPlane.Axis", {LABEL_PLANE_AXIS, GROUP_PLANE, 58, NOT_STORED});
    // The index of a label is the value of the property, so the order must match the numbers of
    // GetAxis: 0 for the user's normal, 1 to 3 for the axes and 4 to 6 for their opposites.
    for (std::uint32_t item = 0; item < std::size(AXIS_LABELS); ++item)
        axis->AddItemById(item, AXIS_LABELS[item]);
    axis->SetValue(GetAxis());
    list.push_back(LitBind<&Plane::SetAxis>(this, axis));
}

void CLitCuttingPlane::AppendCappingModifiers(CLitModifierList& list, bool all, bool shared) {
    using Plane = CLitCuttingPlane;
    const PlaneOffers offers{this, list};
    const LitSectionSettings& now = m_settings;
    const CLitRC* const rc = FindRenderContext(m_pVornic);
    const bool advanced = rc && rc->UsesFrameBuffers();
    const auto needsAdvanced = [&](CLitProperty& property) {
        // Without frame buffers these settings stay in view but can't be edited.
        if (!advanced) property.SetMarks(LIT_PROP_READ_ONLY);
    };
    // The user sees what is drawn; views and files get what is set.
    const bool asSet = advanced || all;

    if (shared) {
        // Shown as off without frame buffers, though the stored setting is untouched; with `all`
        // the stored value is given.
        const bool inActorColor = asSet && now.m_bCappingActorColor;
        needsAdvanced(offers.Add<&Plane::SetCappingActorColor, PlaneSwitch>(
            u"CuttingPlane.Capping.ActorColor", {LABEL_ACTOR_COLOR, GROUP_CAPPING, 64},
            inActorColor));
        needsAdvanced(offers.Add<&Plane::SetCappingLight, PlaneSwitch>(
            u"CuttingPlane.Capping.Light", {LABEL_CAPPING_LIGHT, GROUP_CAPPING, 65},
            now.m_bCappingLight));
        // Left out while the actors' own colours are in use, as it would then have no effect to
        // show.
        if (all || !inActorColor)
            needsAdvanced(offers.Add<&Plane::SetCappingColor, CLitPropColor>(
                u"CuttingPlane.Capping.Color", {LABEL_CAPPING_COLOR, GROUP_CAPPING, 65},
                now.m_cappingColor));
    }
    // Follows the same rule. Where it reads as off, the plane's own line count is offered below,
    // and that one stays editable without frame buffers.
    const bool byActor = asSet && now.m_bHatchByActor;
    needsAdvanced(offers.Add<&Plane::SetHatchByActor, PlaneSwitch>(
        u"CuttingPlane.HatchByActor",
        {LABEL_HATCH_BY_ACTOR, GROUP_HATCHES, 64, LIT_PROP_ANIMATABLE}, byActor));
    if (all || !byActor)
        offers.Add<&Plane::SetHatch, PlaneCount>(
            u"CuttingPlane.Hatch", {LABEL_HATCH_LINES, GROUP_HATCHES, 63}, now.m_nHatch, 0, 500);
    // Reads 0 when frame buffers are missing, so the user isn't shown an angle that isn't drawn.
    PlaneCount& angle = offers.Add<&Plane::SetHatchAngle, PlaneCount>(
        u"CuttingPlane.HatchAngle", {LABEL_HATCH_ANGLE, GROUP_HATCHES, 63},
        asSet ? now.m_nHatchAngle : 0, 0, 360);
    angle.SetPlainUnit(LitPlainUnit::Degree);
    needsAdvanced(angle);
    // The two properties below write the hatches of the meshes themselves, which count only while
    // hatching goes by actor.
    if (!all && !byActor) return;
    // The value is false, and InitHatchSpacing does nothing on false, so merely applying the list
    // leaves the meshes alone.
    offers.Add<&Plane::InitHatchSpacing, CLitPropAction>(
        u"CuttingPlane.HatchInit", {LABEL_INIT_SPACING, GROUP_HATCHES, 65, NOT_STORED}, false);
    // Shows the factor last given to InitHatchAngles. Up to the limit of 100, the product there is
    // at most 359 * 100, far from overflowing.
    offers.Add<&Plane::InitHatchAngles, PlaneCount>(
        u"CuttingPlane.HatchAngleInit", {LABEL_INIT_ANGLES, GROUP_HATCHES, 67, NOT_STORED},
        m_nHatchAngleFactor, 0, 100);
}
