/*
 * Fills the window's command table with the entries that start, stop and check-mark the tools.
 * Each tool is one row that joins a command number with a maker and a test. AddToolCommands turns
 * every row into a run handler and a state handler, and both put the active tool to the same test,
 * so a second run of a command stops its tool. The handlers fetch the viewport and the document
 * anew at each call, so they go on working when another document is opened.
 */
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/measurements/tools/LitQueryEdges.h"
#include "engine/measurements/tools/LitQueryFaces.h"
#include "engine/measurements/tools/LitQueryPlanes.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/tools/LitQueryRLCircle.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/measurements/tools/LitQueryTextMultiplePoints.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"

// The commands that start and stop the tools.

namespace {

// Each row is copied into two handlers that outlive the list, so its functions must own what they
// capture.
struct ToolCommand {
    using Test = std::function<bool(const CLitQuery*)>;

    int m_nCommand;
    std::function<LitRef<CLitQuery>(const CLitVornic&)> m_make;
    /// Such a tool gives the command its check mark, and is stopped by it.
    Test m_isOwn;
};

template <class Tool>
bool IsToolOfClass(const CLitQuery* query) {
    // A null query gives false. A class derived from Tool matches too, so rows for related classes
    // would share a check mark.
    return dynamic_cast<const Tool*>(query);
}

/// A tool that stays until it is stopped.
template <class Tool, class... Arguments>
LitRef<Tool> MakeLastingTool(Arguments... arguments) {
    const auto tool = LitMake<Tool>(arguments...);
    tool->SetRepeatCount(-1);
    // Chosen per class at compile time, since other tools needn't accept this mode. The shared
    // mode is read at each start, not when the table is built.
    if constexpr (std::is_base_of_v<CLitQueryLinked, Tool>)
        tool->SetMode(CLitQueryLinked::s_nGlobalMode);
    return tool;
}

template <class Tool>
ToolCommand PlainToolCommand(int command) {
    return {command, [](const CLitVornic&) { return MakeLastingTool<Tool>(); },
            IsToolOfClass<Tool>};
}

// Three commands share one tool class, so the test compares the mode as well. While a GDT tool is
// active, the test for LABEL fails, and running that command starts a label tool instead of
// stopping the other one.
ToolCommand LabelToolCommand(int command, LitLabelMode mode) {
    return {command,
            [mode](const CLitVornic&) { return MakeLastingTool<CLitQueryText1Point>(mode); },
            [mode](const CLitQuery* query) {
                const auto* const tool = dynamic_cast<const CLitQueryText1Point*>(query);
                return tool && tool->GetMode() == mode;
            }};
}

ToolCommand ThreePointToolCommand(int command, bool radius) {
    using Tool = CLitQueryQuotationRadius3Points;
    return {command, [radius](const CLitVornic&) { return MakeLastingTool<Tool>(radius); },
            [radius](const CLitQuery* query) {
                // Same idea as for labels: the diameter row holds false and doesn't match a tool
                // in radius mode.
                const auto* const tool = dynamic_cast<const Tool*>(query);
                return tool && tool->IsRadiusMode() == radius;
            }};
}

LitRef<CLitQuery> MakeCurveLengthTool(const CLitVornic& core) {
    const auto tool = MakeLastingTool<CLitQueryTextMultiplePoints>();
    const std::vector<CLitActor*> curves = core.GetSelectionManager()->GetSelectedCurves();
    tool->SetInitialActors(curves);
    // With curves already selected the tool runs once. Otherwise it keeps the -1 from
    // MakeLastingTool and stays.
    if (!curves.empty()) tool->SetRepeatCount(1);
    return tool;
}

// The cutting plane is the one row made without MakeLastingTool, so it keeps the repeat count that
// its class begins with.
std::vector<ToolCommand> ListToolCommands() {
    return {
        LabelToolCommand(COMMAND_LABEL, LitLabelMode::LABEL),
        LabelToolCommand(COMMAND_COORDINATES, LitLabelMode::COORDINATES),
        LabelToolCommand(COMMAND_GDT, LitLabelMode::GDT),
        PlainToolCommand<CLitQueryRLCircle>(COMMAND_CIRCLE),
        PlainToolCommand<CLitQueryCameraAlignment>(COMMAND_ALIGN_CAMERA_ON_FACE),
        PlainToolCommand<CLitQueryQuotationBetweenPoints>(COMMAND_BETWEEN_POINTS),
        PlainToolCommand<CLitQueryQuotationLinePoint>(COMMAND_LINE_TO_POINT),
        PlainToolCommand<CLitQueryQuotationPlanePoint>(COMMAND_PLANE_TO_POINT),
        PlainToolCommand<CLitQueryQuotationLinear>(COMMAND_LINEAR_LENGTH),
        PlainToolCommand<CLitQueryQuotationArc>(COMMAND_ARC_LENGTH),
        PlainToolCommand<CLitQueryQuotationDiameter>(COMMAND_DIAMETER),
        PlainToolCommand<CLitQueryQuotationRadius>(COMMAND_RADIUS),
        ThreePointToolCommand(COMMAND_DIAMETER_FROM_3_POINTS, false),
        ThreePointToolCommand(COMMAND_RADIUS_FROM_3_POINTS, true),
        PlainToolCommand<CLitQueryQuotationAngle>(COMMAND_ANGLE),
        PlainToolCommand<CLitQueryQuotationBetweenPlanes>(COMMAND_BETWEEN_PLANES),
        {COMMAND_CURVE_LENGTH, MakeCurveLengthTool, IsToolOfClass<CLitQueryTextMultiplePoints>},
        {COMMAND_CREATE_CUTTING_PLANE,
         [](const CLitVornic&) { return LitMake<CLitQueryCuttingPlane>(true); },
         IsToolOfClass<CLitQueryCuttingPlane>},
    };
}

} // namespace

void CLitOGLWnd::AddToolCommands() {
    const auto tools = [this] { return CLitUIQueryCommands(m_viewport.get(), GetVornic()); };
    // The menu offers no more than the toolbars, which the document's rights hide.
    const auto isAllowed = [this](int command) {
        // Aligning the camera depends on no right, only on a navigator whose rotation isn't
        // locked.
        if (command == COMMAND_ALIGN_CAMERA_ON_FACE)
            return m_viewport->GetNavigator() && !m_viewport->GetNavigator()->IsRotationLocked();
        const std::uint32_t right = command == COMMAND_CREATE_CUTTING_PLANE
                                        ? LIT_RIGHT_CUTTING_PLANES
                                        : LIT_RIGHT_ANNOTATIONS;
        // Without a frame there are no rights to ask, so the command is allowed. The & binds
        // before the ||.
        return !GetFrame() || GetFrame()->GetRights() & right;
    };
    for (const ToolCommand& row : ListToolCommands())
        AddCommand(
            row.m_nCommand,
            [this, tools, row] {
                // Stopping comes first and needs no document. Only the maker does, as it takes a
                // reference.
                if (row.m_isOwn(tools().GetActiveTool()))
                    tools().StopTool();
                else if (GetVornic())
                    tools().StartTool(row.m_make(*GetVornic()));
            },
            [this, tools, isAllowed, row](CLitUICommand& state) {
                state.Enable(GetVornic() && isAllowed(row.m_nCommand));
                // Set apart from Enable, so a running tool keeps its check mark even where its
                // command is disabled.
                state.SetCheck(row.m_isOwn(tools().GetActiveTool()));
            });

    AddCommand(
        COMMAND_DIMENSIONS, [tools] { tools().AddDimensions(); },
        [this, isAllowed](CLitUICommand& state) {
            // This command, like redlining below, falls under the annotation right in isAllowed.
            state.Enable(GetVornic() && isAllowed(COMMAND_DIMENSIONS));
        });
    const auto view = [this] { return CLitUICommands(m_viewport.get(), GetVornic()); };
    AddCommand(
        COMMAND_REDLINING, [view] { view().ToggleRedlining(); },
        [this, isAllowed, view](CLitUICommand& state) {
            state.Enable(GetVornic() && isAllowed(COMMAND_REDLINING));
            state.SetCheck(view().IsRedlining());
        });
    // Both commands compare with one current mode, so at most one of them is checked. They need a
    // document but no right.
    for (const auto& [command, mode] : {std::pair(COMMAND_CHAIN_MODE, MeasurementMode::Chain),
                                        std::pair(COMMAND_FAN_MODE, MeasurementMode::Fan)})
        AddCommand(
            command, [tools, mode] { tools().ToggleMeasurementMode(mode); },
            [this, tools, mode](CLitUICommand& state) {
                state.Enable(GetVornic());
                state.SetCheck(tools().GetMeasurementMode() == mode);
            });
}
