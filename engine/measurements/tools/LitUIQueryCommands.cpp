/*
 * Carries out the tool commands of a view window through the query manager of its document.
 * GetQueries() is where a missing document is caught, and GetActiveTool() builds on it, so the
 * commands for tools need no check of their own. AddDimensions() works without a tool: it collects
 * parts and commits one command for them.
 */
#include "engine/measurements/tools/LitUIQueryCommands.h"

#include "engine/document/core/LitVornic.h"
#include "engine/measurements/tools/LitCmdAddDimensions.h"
#include "engine/measurements/tools/LitQueryCreation.h"
#include "engine/measurements/tools/LitQueryMagnetLineAlignment.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"

#include <algorithm>

CLitQueryManager* CLitUIQueryCommands::GetQueries() const {
    return m_pCore ? m_pCore->GetQueryManager() : nullptr;
}

CLitQuery* CLitUIQueryCommands::GetActiveTool() const {
    return GetQueries() ? GetQueries()->GetActiveQuery() : nullptr;
}

void CLitUIQueryCommands::StartTool(const LitRef<CLitQuery>& tool) {
    if (GetQueries()) GetQueries()->PushQuery(tool);
}

void CLitUIQueryCommands::StopTool() {
    // An active tool proves that there is a document with a query manager, so both are used
    // unchecked below.
    if (!GetActiveTool()) return;
    GetQueries()->EndActiveQuery();
    m_pCore->RedrawAll();
}

void CLitUIQueryCommands::ToggleMagnetLineAlignment() {
    // Without an active tool the cast gives null as well, and the tool is started.
    if (dynamic_cast<CLitQueryMagnetLineAlignment*>(GetActiveTool()))
        StopTool();
    else
        StartTool(LitMake<CLitQueryMagnetLineAlignment>());
}

MeasurementMode CLitUIQueryCommands::GetMeasurementMode() const {
    const auto* const tool = dynamic_cast<const CLitQueryLinked*>(GetActiveTool());
    // Held keys can be asked only of a viewport; without one the global mode is given even if a
    // tool is active.
    return tool && m_pViewport ? tool->GetEffectiveMode(m_pViewport->GetKeys())
                               : CLitQueryLinked::s_nGlobalMode;
}

void CLitUIQueryCommands::ToggleMeasurementMode(MeasurementMode mode) {
    if (GetQueries()) GetQueries()->EndAllQueries();
    // The mode is static and so shared by all view windows. It changes also when there is no
    // document and no query to end.
    CLitQueryLinked::s_nGlobalMode = CLitQueryLinked::Toggle(CLitQueryLinked::s_nGlobalMode, mode);
}

void CLitUIQueryCommands::AddDimensions() {
    if (!m_pCore) return;
    const std::set<CLitActor*> selected = m_pCore->GetSelectionManager()->CollectSelectedParts();
    std::vector<CLitActor*> parts(selected.begin(), selected.end());
    // Only an empty selection falls back to what is shown, and special actors are left out of
    // that.
    if (parts.empty())
        std::ranges::remove_copy_if(m_pCore->GetViewportManager()->GetVisibilitySet(LIT_MODE_SHOWN),
                                    std::back_inserter(parts), &CLitActor::IsSpecialActor);
    KeepSeen(parts);
    const auto command = LitMake<CLitCmdAddDimensions>(*m_pCore);
    command->SetObjects(parts);
    // A command that found nothing to add is dropped, so that no empty step is made.
    if (!command->IsEmpty()) CommitStep(*m_pCore, command);
}
