/*
 * Defines the properties of a grid as one table that all grids share. Its rows hold no grid: they
 * get one passed in and mostly work on its drawable, through a pair of functions or a pointer to a
 * field. Setters drop or clamp values that the drawing and snapping could not use. GetModifiers
 * appends the rows that apply to a grid and FindModifier looks one up, both turning to the base
 * class after the grid's own rows.
 */
#include "engine/actors/grid/LitDrawGrid.h"
#include "engine/actors/grid/LitGrid.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"

#include <algorithm>
#include <cmath>

namespace {

enum GridLabel : std::int32_t {
    GRID_LABEL_MINUS_X = 10580,
    GRID_LABEL_MINUS_Y = 10582,
    GRID_LABEL_MINUS_Z = 10584,
    GRID_LABEL_OPACITY = 10710,
    GRID_LABEL_AXIS = 11087,
    GRID_LABEL_USER = 11088,
    GRID_LABEL_X = 11089,
    GRID_LABEL_Y = 11090,
    GRID_LABEL_Z = 11091,
    GRID_LABEL_ON_TOP = 11478,
    GRID_LABEL_MIN_X = 11527,
    GRID_LABEL_MIN_Y = 11528,
    GRID_LABEL_MAX_X = 11529,
    GRID_LABEL_MAX_Y = 11530,
    GRID_LABEL_STEP_X = 11531,
    GRID_LABEL_STEP_RHO = 11532,
    GRID_LABEL_STEP_THETA = 11533,
    GRID_LABEL_MAX_RHO = 11534,
    GRID_LABEL_MIN_RHO = 11535,
    GRID_LABEL_MAX_THETA = 11536,
    GRID_LABEL_MIN_THETA = 11537,
    GRID_LABEL_COLOR = 11541,
    GRID_LABEL_RETICULE = 11543,
    GRID_LABEL_SCALE = 11544,
    GRID_LABEL_STEP_Y = 11545,
    GRID_LABEL_SQUARED = 11546,
    GRID_LABEL_AUTO_FIT = 11547
};

enum GridGroup : std::int32_t { GRID_GROUP_SIZE = 10, GRID_GROUP_STEPS = 11 };

using GridTable = LitPropertyTable<CLitGrid>;

// Puts LIT_PROP_ANIMATABLE into the look. A row that should go without it has to spell out its
// look, as CoordinateSystem.StayOnTop does.
LitPropertyLook GetGridLook(std::int32_t label, std::int32_t group = 0,
                            std::uint16_t order = 0xFFFF) {
    return {label, group, order, LIT_PROP_ANIMATABLE};
}

/// A row whose functions work on the drawable; nothing happens without one.
template <class Property, class Get, class Set>
GridTable::Rows AddGridRow(GridTable& table, const LitRef<Property>& prototype, Get get, Set set) {
    using Value = typename Property::ValueType;
    // The getter converts what get returns to the property's type, such as the alpha byte to a
    // float, and yields a default value without a drawable. The rows are returned so that a caller
    // can add a condition or a follow-up.
    return table.Add(
        prototype,
        [get](CLitGrid& grid) {
            return grid.GetDrawGrid() ? Value(get(*grid.GetDrawGrid())) : Value();
        },
        [set](CLitGrid& grid, const Value& value) {
            if (grid.GetDrawGrid()) set(*grid.GetDrawGrid(), value);
        });
}

void AddGridFlag(GridTable& table, QStringView key, const LitPropertyLook& look,
                 bool LitGridSettings::*flag) {
    table.AddField(MakePropertyPrototype<CLitProp<bool>>(key, look), &CLitGrid::GetDrawGrid, flag);
}

void AddGridColorRows(GridTable& table) {
    AddGridRow(
        table, MakePropertyPrototype<CLitPropColor>(u"Grid.Color", GetGridLook(GRID_LABEL_COLOR)),
        [](const CLitDrawGrid& grid) {
            return CLitColor(grid.m_color.m_nRed, grid.m_color.m_nGreen, grid.m_color.m_nBlue);
        },
        [](CLitDrawGrid& grid, const CLitColor& color) {
            // Color and alpha are two rows over one field. Each setter keeps the other's part, so
            // they can be set in either order.
            grid.m_color = {color.m_nRed, color.m_nGreen, color.m_nBlue, grid.m_color.m_nAlpha};
        });
    AddGridRow(
        table,
        MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::ByteShare>(
            u"Grid.Alpha", GetGridLook(GRID_LABEL_OPACITY), 0, 255),
        [](const CLitDrawGrid& grid) { return grid.m_color.m_nAlpha; },
        [](CLitDrawGrid& grid, float alpha) {
            // Clamped before the cast, since a float outside the range of a byte has no defined
            // conversion: 300 becomes 255, and -5 and NaN become 0, as neither is greater than 0.
            // Fractions are cut off, so 127.9 gives 127.
            grid.m_color.m_nAlpha = std::uint8_t(alpha > 0 ? std::min(alpha, 255.0f) : 0);
        });
}

void AddGridStepRows(GridTable& table) {
    const auto setStep = [](double LitGridSettings::*step) {
        return [step](CLitDrawGrid& grid, float value) {
            // A refused value leaves the old step in place. NaN fails the comparison and infinity
            // the second test. Steps must stay above zero because SnapPointToNode can divide by
            // them, and CountDecades, which multiplies a step by ten until it reaches a length,
            // would never end with zero.
            if (value > 1e-10 && std::isfinite(value)) grid.*step = value;
        };
    };
    AddGridRow(
        table,
        MakeLengthPrototype(u"Grid.Step.X", GetGridLook(GRID_LABEL_STEP_X, GRID_GROUP_STEPS)),
        [](const CLitDrawGrid& grid) { return grid.m_dStepX; },
        setStep(&LitGridSettings::m_dStepX));
    AddGridFlag(table, u"Grid.Step.KeepSquared", GetGridLook(GRID_LABEL_SQUARED, GRID_GROUP_STEPS),
                &LitGridSettings::m_bKeepSquared);
    AddGridRow(
        table,
        MakeLengthPrototype(u"Grid.Step.Y", GetGridLook(GRID_LABEL_STEP_Y, GRID_GROUP_STEPS)),
        [](const CLitDrawGrid& grid) {
            // While the grid is kept squared, the X step counts for both directions, as in
            // SnapPointToNode. m_dStepY keeps its own value and counts again once the flag is
            // cleared.
            return grid.m_bKeepSquared ? grid.m_dStepX : grid.m_dStepY;
        },
        setStep(&LitGridSettings::m_dStepY))
        .When([](CLitGrid& grid) {
            return grid.GetDrawGrid() && !grid.GetDrawGrid()->m_bKeepSquared;
        });
}

// Listed among all properties only.
void AddGridPolarRows(GridTable& table) {
    // Taken before the first row is added, so that the condition at the end covers the rows of
    // this function and none of the earlier ones.
    const std::size_t first = table.GetSize();
    const auto add = [&](QStringView key, const LitPropertyLook& look,
                         float LitGridSettings::*field) {
        const auto prototype = MakeLengthPrototype(key, look);
        if (field == &LitGridSettings::m_fStepTheta)
            prototype->SetUnitType(CLitUnit::LIT_UNIT_ANGLE);
        table.AddField(prototype, &CLitGrid::GetDrawGrid, field);
    };
    add(u"Grid.PntMinR", GetGridLook(GRID_LABEL_MIN_RHO, GRID_GROUP_SIZE, 12),
        &LitGridSettings::m_fMinRho);
    add(u"Grid.PntMinT", GetGridLook(GRID_LABEL_MIN_THETA, GRID_GROUP_SIZE, 14),
        &LitGridSettings::m_fMinTheta);
    add(u"Grid.PntMaxR", GetGridLook(GRID_LABEL_MAX_RHO, GRID_GROUP_SIZE, 14),
        &LitGridSettings::m_fMaxRho);
    add(u"Grid.PntMaxT", GetGridLook(GRID_LABEL_MAX_THETA, GRID_GROUP_SIZE, 15),
        &LitGridSettings::m_fMaxTheta);
    add(u"Grid.Step.Alpha", GetGridLook(GRID_LABEL_STEP_RHO, GRID_GROUP_STEPS),
        &LitGridSettings::m_fStepRho);
    add(u"Grid.Step.Theta", GetGridLook(GRID_LABEL_STEP_THETA, GRID_GROUP_STEPS),
        &LitGridSettings::m_fStepTheta);
    table.Since(first).When([](CLitGrid&) { return false; });
}

} // namespace

// A border that is moved past the opposite one takes that along: the four are set one after the
// other when a grid is loaded, and any rectangle has to arrive whole.
void CLitGrid::AddRectangleRows(LitPropertyTable<CLitGrid>& table) {
    const auto add = [&](QStringView key, GridLabel label, std::uint16_t order, int axis,
                         bool upper) {
        AddGridRow(
            table, MakeLengthPrototype(key, GetGridLook(label, GRID_GROUP_SIZE, order)),
            [=](const CLitDrawGrid& grid) {
                // Side and axis are captured by value, because the functions live on in the static
                // table long after the parameters of add are gone.
                return (upper ? grid.m_rect.m_max : grid.m_rect.m_min)[axis];
            },
            [=](CLitDrawGrid& grid, float value) {
                // NaN and infinities are ignored and leave the rectangle as it was.
                if (!std::isfinite(value)) return;
                float &low = grid.m_rect.m_min[axis], &high = grid.m_rect.m_max[axis];
                // Keeps min <= max after each single call. Loading 10 to 20 into -5 to 5: setting
                // min to 10 takes max along to 10, then setting max to 20 gives 10 to 20. With max
                // first it is -5 to 20 and then 10 to 20, the same result.
                low = upper ? std::min(low, value) : value;
                high = upper ? value : std::max(high, value);
            })
            .Then(&CLitGrid::OnRectangleChanged);
    };
    add(u"Grid.PntMinX", GRID_LABEL_MIN_X, 12, 0, false);
    add(u"Grid.PntMinY", GRID_LABEL_MIN_Y, 14, 1, false);
    add(u"Grid.PntMaxX", GRID_LABEL_MAX_X, 14, 0, true);
    add(u"Grid.PntMaxY", GRID_LABEL_MAX_Y, 15, 1, true);
}

const LitPropertyTable<CLitGrid>& CLitGrid::GetGridProperties() {
    // Built once, at the first call, and constant from then on.
    static const auto properties = [] {
        GridTable table;
        // This flag is a field of the actor itself, so its row returns the grid and works without
        // a drawable too.
        table.AddField(
            MakePropertyPrototype<CLitProp<bool>>(
                u"Grid.Custom", {.m_nOff = LIT_PROP_ANIMATABLE | LIT_PROP_VISIBLE}),
            [](CLitGrid& grid) { return &grid; }, &CLitGrid::m_bCustom);
        AddGridFlag(table, u"CoordinateSystem.StayOnTop", {GRID_LABEL_ON_TOP, 0, 23},
                    &LitGridSettings::m_bGridStayOnTop);
        AddGridFlag(table, u"Grid.AutoFeetScene", GetGridLook(GRID_LABEL_AUTO_FIT),
                    &LitGridSettings::m_bAutoFit);
        AddGridColorRows(table);
        AddGridFlag(table, u"Grid.Reticule", GetGridLook(GRID_LABEL_RETICULE),
                    &LitGridSettings::m_bReticule);
        AddGridStepRows(table);
        AddRectangleRows(table);
        AddGridFlag(table, u"Grid.DisplayScale", GetGridLook(GRID_LABEL_SCALE),
                    &LitGridSettings::m_bDisplayScale);
        AddGridPolarRows(table);
        // The order of the labels has to match the numbers of GetAxis and SetAxis: the user's
        // normal is 0, X, Y and Z are 1 to 3, and their opposites 4 to 6. No field lies behind the
        // row, as GetAxis derives the value from the frame.
        table.Add(MakeChoicePrototype(
                      u"CuttingPlane.Axis",
                      {.m_nLabel = GRID_LABEL_AXIS, .m_nOff = LIT_PROP_ANIMATABLE | LIT_PROP_SAVE},
                      {GRID_LABEL_USER, GRID_LABEL_X, GRID_LABEL_Y, GRID_LABEL_Z,
                       GRID_LABEL_MINUS_X, GRID_LABEL_MINUS_Y, GRID_LABEL_MINUS_Z}),
                  &CLitGrid::GetAxis, &CLitGrid::SetAxis);
        return table;
    }();
    return properties;
}

void CLitGrid::GetModifiers(CLitModifierList& list, bool all) {
    // Asking for all properties lists the rows even while updates are disabled.
    if (all || IsUpdateEnabled()) GetGridProperties().Append(*this, list, all);
    CLitCS::GetModifiers(list, all);
}

LitRef<CLitIModifier> CLitGrid::FindModifier(std::int32_t id, bool all) {
    // With updates disabled, a search that isn't for all ends here, and the base class isn't asked
    // either.
    if (!all && !IsUpdateEnabled()) return nullptr;
    const LitRef<CLitIModifier> own = GetGridProperties().Find(*this, id, all);
    // The grid's own row wins if the base class has one with the same id.
    return own ? own : CLitCS::FindModifier(id, all);
}
