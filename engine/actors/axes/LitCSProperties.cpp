/*
 * Builds the table of properties by which a coordinate system is edited, saved and undone, and
 * hands out modifiers made from it. Rows pair a prototype with a getter and setter or a field,
 * while makers and lists produce modifiers for one system when asked. The tables are static and
 * shared by the systems, so nothing in them may depend on a particular one. GetModifiers and
 * FindModifier apply the same condition before they use the table.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>
#include <cmath>

namespace {

enum CSLabel : std::int32_t {
    /// Those of y and z follow.
    /// @{
    CS_LABEL_ORIGIN = 11378,
    // Label of the rotation about x. The origin's labels take 11378 to 11380, so this block starts
    // right after them and runs to 11383; the rows add the axis index.
    CS_LABEL_ROTATION = 11381,
    /// @}
    CS_LABEL_ACTIVATE = 11420,
    CS_LABEL_NAME = 11476,
    CS_LABEL_ON_TOP = 11478,
    CS_LABEL_SIZE = 11479,
    CS_LABEL_AXIS_NAMES = 11491
};

constexpr float CS_SMALLEST = 0.2f, CS_LARGEST = 1.5f;

// The getters also answer for a system without a drawable, with the values a new drawable has; the
// setters then do nothing.
void AddCSDisplayRows(LitPropertyTable<CLitCS>& table) {
    using Flag = CLitProp<bool>;
    table.Add(
        MakePropertyPrototype<Flag>(u"CoordinateSystem.DisplayName", {CS_LABEL_NAME, 0, 20}),
        [](CLitCS& system) {
            return !system.GetDrawCS() || !system.GetDrawCS()->m_displayedName.isEmpty();
        },
        [](CLitCS& system, bool on) {
            // Acts only when the state really changes. Switching on a label that already has a
            // text keeps that text, and only an empty one is filled with the display name.
            if (CLitDrawCS* const drawable = system.GetDrawCS())
                if (on == drawable->m_displayedName.isEmpty())
                    drawable->m_displayedName = on ? system.GetDisplayName() : QString();
        });
    table.Add(
        MakePropertyPrototype<Flag>(u"CoordinateSystem.StayOnTop", {CS_LABEL_ON_TOP, 0, 23}),
        [](CLitCS& system) { return !system.GetDrawCS() || system.GetDrawCS()->IsStayOnTop(); },
        [](CLitCS& system, bool on) {
            if (system.GetDrawCS()) system.GetDrawCS()->SetStayOnTop(on);
        });
    table.Add(
        MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Share>(
            u"CoordinateSystem.FactorSize", {CS_LABEL_SIZE, 0, 23}, CS_SMALLEST, CS_LARGEST),
        [](CLitCS& system) { return system.GetDrawCS() ? system.GetDrawCS()->m_fFactorSize : 1; },
        [](CLitCS& system, float size) {
            // std::clamp would let NaN through, since its comparisons with NaN are false. Other
            // values are brought into range, so 3 becomes 1.5 and 0 becomes 0.2.
            if (system.GetDrawCS() && !std::isnan(size))
                system.GetDrawCS()->m_fFactorSize = std::clamp(size, CS_SMALLEST, CS_LARGEST);
        });
}

/// What grids don't have, or have in their own way.
const LitPropertyTable<CLitCS>& GetCSDisplayProperties() {
    static const auto properties = [] {
        LitPropertyTable<CLitCS> table;
        AddCSDisplayRows(table);
        return table;
    }();
    return properties;
}

} // namespace

// These are views of the location, which alone is saved.
void CLitCS::AddPlacementRows(LitPropertyTable<CLitCS>& table) {
    // Flags to switch off: the rows below can be computed from the location, so saving or
    // animating them too would give two sources for one value.
    constexpr int DERIVED = LIT_PROP_SAVE | LIT_PROP_ANIMATABLE;
    constexpr std::int32_t ORIGIN_GROUP = 12, ROTATION_GROUP = 13;
    constexpr QStringView ORIGIN[] = {u"CoordinateSystem.Ox", u"CoordinateSystem.Oy",
                                      u"CoordinateSystem.Oz"};
    constexpr QStringView ROTATION[] = {u"CoordinateSystem.RotateLambda",
                                        u"CoordinateSystem.RotateMu", u"CoordinateSystem.RotateNu"};
    // Before the rows that follow from it: undo restores them in this order.
    table.Add(
        MakePropertyPrototype<CLitPropVect>(TYPED_ANGLES, {.m_nOff = LIT_PROP_VISIBLE | DERIVED}),
        &CLitCS::m_typedAngles,
        [](CLitCS& system, const sglVec3f& angles) { system.m_typedAngles = angles; });
    // The lambdas capture the axis by value because they outlive the loop. Each setter changes one
    // coordinate and leaves the other two to SetOriginCoordinate.
    for (int axis = 0; axis < 3; ++axis)
        table.Add(
            MakeLengthPrototype(ORIGIN[axis],
                                {CS_LABEL_ORIGIN + axis, ORIGIN_GROUP, 0xFFFF, DERIVED}),
            [axis](CLitCS& system) { return float(system.GetLocalFrame().GetOrigin()[axis]); },
            [axis](CLitCS& system, float value) { system.SetOriginCoordinate(axis, value); });
    for (int axis = 0; axis < 3; ++axis) {
        const auto angle = MakePropertyPrototype<CLitPropNumerical<float>>(
            ROTATION[axis], {CS_LABEL_ROTATION + axis, ROTATION_GROUP, 0xFFFF, DERIVED});
        // The prototype is a plain number until it gets this unit, unlike the lengths above, whose
        // maker takes care of it.
        angle->SetUnitType(CLitUnit::LIT_UNIT_ANGLE);
        table.Add(
            angle, [axis](CLitCS& system) { return float(system.GetRotationAngles()[axis]); },
            [axis](CLitCS& system, float value) { system.SetRotationAngle(axis, value); });
    }
}

const LitPropertyTable<CLitCS>& CLitCS::GetProperties() {
    // Built on the first call and kept for the life of the program.
    static const auto properties = [] {
        LitPropertyTable<CLitCS> table;
        table.AddMaker(u"Actor.Location", [](CLitCS& system) {
            const LitRef<CLitIModifier> location = system.MakeLocationModifier();
            // Done on each modifier made, since the maker runs anew for every request.
            location->GetProperty()->SetAnimatable(false);
            return location;
        });
        table.AddMaker(u"Actor.ToolTip", &CLitCS::MakeToolTipModifier).When([](CLitCS& system) {
            return system.GetLinkedToolTipPropertyName() == u"Label String";
        });
        AddPlacementRows(table);
        table.AddMaker(u"Actor.Name", [](CLitCS& system) { return system.MakeNameModifier(); });
        // Hidden and not animatable, but saving stays on. Reads go straight to the field, while
        // writes go through SetEnabled.
        table.Add(
            MakePropertyPrototype<CLitProp<bool>>(
                u"CoordinateSystem.Enabled",
                {.m_nLabel = CS_LABEL_ACTIVATE, .m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
            &CLitCS::m_bEnabled, &CLitCS::SetEnabled);
        // Stands outside the display table, so grids get this row as well.
        table.AddField(MakePropertyPrototype<CLitProp<bool>>(u"CoordinateSystem.DisplayAxisName",
                                                             {CS_LABEL_AXIS_NAMES, 0, 21}),
                       &CLitCS::GetDrawCS, &LitCSLook::m_bDisplayAxisName);
        // Whether the system is a grid is asked at each listing, as the shared table can't know
        // it. The inner table is told to append all its rows.
        table.AddList([](CLitCS& system, CLitModifierList& list) {
            if (!system.IsGrid()) GetCSDisplayProperties().Append(system, list, true);
        });
        table.AddList(&CLitCS::AppendMetaPropertyModifiers);
        return table;
    }();
    return properties;
}

// With updates disabled the list is left as it was, unless all modifiers are asked for.
void CLitCS::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetProperties().Append(*this, list, all);
}

// Null also when updates are disabled and not all are asked for, so that a search doesn't find
// what a listing leaves out.
LitRef<CLitIModifier> CLitCS::FindModifier(std::int32_t id, bool all) {
    return all || IsUpdateEnabled() ? GetProperties().Find(*this, id, all) : nullptr;
}
