/*
 * Registers a preferences page of check boxes and three sliders. The check boxes are bound to
 * their settings directly, while each slider runs from 0 to 100 and converts between that position
 * and a value with its own upper limit. MakeShareSlider builds both directions of that conversion.
 */
#include "gui/pages/application/LitPageSelectionSettings.h"

#include "gui/pages/LitPageRegistrar.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int SELECTION_SETTINGS_DIALOG = 14247, SELECTION_SETTINGS_ICON = 13619;
constexpr int SHARE_STEPS = 100;
/// What the sliders' right ends stand for.
constexpr int MOST_SENSITIVITY = 20, MOST_INTENSITY = 2, LARGEST_GIZMO = 300;

const CLitPageRegistrar s_selectionSettingsPage(LitPreferencesPlace::Selection,
                                                LitPageKey::Selection,
                                                CLitPageRegistrar::Make<CLitPageSelectionSettings>);

/// A slider from 0 to the largest value. A whole number is cut off, not rounded.
LitPageRow MakeShareSlider(int id, LitPageRow::Key key, int largest, bool whole) {
    // With a largest value of 20, a setting of 7 puts the slider at 7 * 100 / 20 = 35, and 35
    // leads back to 7.
    return LitPageRow::Slider(id, key, 0, SHARE_STEPS)
        .Converted(
            [largest](const QVariant& value) {
                // A setting beyond the limit is held at the slider's end: 25 of 20 would be
                // position 125 and becomes 100.
                return std::clamp<double>(value.toDouble() * SHARE_STEPS / largest, 0, SHARE_STEPS);
            },
            [largest, whole](const QVariant& position) {
                // The cast keeps the division from dropping the fraction: position 75 of a largest
                // value of 2 gives 1.5, where whole numbers would give 1.
                const double value = double(position.toInt()) * largest / SHARE_STEPS;
                return whole ? std::trunc(value) : value;
            });
}

} // namespace

CLitPageSelectionSettings::CLitPageSelectionSettings()
    : CLitPagePreferences(SELECTION_SETTINGS_DIALOG) {
    SetPageIconId(SELECTION_SETTINGS_ICON);
    AddRows({
        Row::Heading(ID_GENERAL_HEADING),
        Row::Check(ID_HIGHLIGHTING, "HighLighting"),
        Row::Check(ID_TOOL_TIP, "ToolTip"),
        Row::Check(ID_HIDDEN_EDGES, "SelectionHiddenEdges"),
        Row::Check(ID_FOLLOW_IN_TREE, "TreeEnsureVisible"),
        MakeShareSlider(ID_SENSITIVITY, "MouseSensitivity", MOST_SENSITIVITY, true),
        MakeShareSlider(ID_INTENSITY, "ImageIntensityFactor", MOST_INTENSITY, false),
        // Of handles and symbols, which always show. No program gives the parts gizmos.
        Row::Heading(ID_GIZMOS),
        MakeShareSlider(ID_GIZMO_SIZE, "GizmosSize", LARGEST_GIZMO, true),
    });
}
