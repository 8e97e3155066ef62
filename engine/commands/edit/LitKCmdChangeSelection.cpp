/*
 * Fits a wanted selection to the document's selection mode before it is compared or applied.
 * Callers may set it in whatever form they have; ChangesAnything, Apply and Swap each run Convert
 * first, and m_bConverted keeps that from happening twice. SetSelection and LoadXml clear the
 * flag, as they bring in a selection that hasn't been through it.
 */
#include "engine/commands/edit/LitKCmdChangeSelection.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitXml.h"

namespace {

// The same name as that of the element in SaveXml; change them together.
const LitCommandRegistrar s_userSelectionRegistrar("CLitKCmdChangeSelection", [](CLitVornic& core) {
    return LitRef<CLitCommand>(
        new CLitKCmdChangeSelection(core.GetSelectionManager(), core.GetObjGlobalServer()));
});

// Collects first and removes afterwards, so that the list isn't changed while it is walked.
// Objects that aren't actors stay, whatever the test says.
template <class Test>
void DeselectActorsIf(CLitSelection& selection, Test test) {
    CLitSelection::ObjectList dropped;
    for (const LitRef<CLitModifiable>& object : selection.GetObjects())
        if (const auto* const actor = dynamic_cast<CLitActor*>(object.get()); actor && test(*actor))
            dropped.push_back(object.get());
    selection -= dropped;
}

} // namespace

// Null also when the manager is of another kind, so callers have to check it.
CLitKSelectionManager* CLitKCmdChangeSelection::GetDocumentManager() const {
    return dynamic_cast<CLitKSelectionManager*>(GetSelectionManager());
}

void CLitKCmdChangeSelection::SetSelection(const CLitSelection& selection) {
    CLitCmdChangeSelection::SetSelection(selection);
    m_bConverted = false;
}

// Without a scene or an assembly root the selection stays as it was.
void CLitKCmdChangeSelection::SelectAll() {
    const CLitKSelectionManager* const manager = GetDocumentManager();
    const CLitVornic* const core = manager ? manager->GetVornic() : nullptr;
    CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    if (!scene || !scene->GetAssyRoot()) return;
    LitValue<CLitSelection> all;
    if (manager->IsAssemblyModeEffective()) {
        // Only nodes right below the root, and of these only the ones with children; deeper groups
        // aren't listed on their own.
        for (CLitAssyNode& child : scene->GetAssyRoot()->GetChildren())
            if (child.HasChildren()) all->Add(&child);
    } else {
        // Some aren't drawn, so nobody would see that they are deleted, too.
        constexpr std::uint32_t FIXTURES = LIT_KIND_GROUND | LIT_KIND_COMPASS |
                                           LIT_KIND_BOM_VECTOR_IMAGE | LIT_KIND_LIGHT |
                                           LIT_KIND_MAGNET_LINE | LIT_KIND_GRID | LIT_KIND_TARGET;
        for (CLitActor* const actor : scene->GetActors(LitActorCategory::LIT_ALL))
            if (actor->GetVisibilityMode() == LIT_MODE_SHOWN && !actor->HasKind(FIXTURES) &&
                !actor->IsSelectionExcluded())
                all->Add(actor);
    }
    // As after a click beside the model: people go on seeing the properties of the view.
    if (all->IsEmpty()) all->Add(core->GetMainViewport());
    // Goes through this class's own setter, so the result is still converted before use.
    SetSelection(*all);
}

void CLitKCmdChangeSelection::Convert() {
    const CLitKSelectionManager* const manager = GetDocumentManager();
    // Without a manager the flag stays clear, so a later call can still convert. With one, it is
    // set at once and further calls return here.
    if (!manager || std::exchange(m_bConverted, true)) return;
    const bool assemblies =
        m_bIgnoresKeys ? manager->GetAssemblyMode() : manager->IsAssemblyModeEffective();
    // An exact selection only skips the change of mode; both filters below still apply to it.
    const LitRef<CLitSelection> result = m_bExact ? LitMake<CLitSelection>(GetSelection())
                                                  : ToSelectionMode(GetSelection(), assemblies);
    if (m_bTreeFilter)
        DeselectActorsIf(*result, [](const CLitActor& actor) { return !IsOfAssembly(actor); });
    // The compass stays only if it is alone. The count is taken after the tree filter: compass and
    // one part make 2, so the compass goes; if the filter has already dropped the part, it stays.
    if (result->GetCount() > 1)
        DeselectActorsIf(*result, [](const CLitActor& actor) { return actor.IsCompass(); });
    // The base class's setter on purpose: the one of this class would clear the flag and have the
    // result converted again.
    CLitCmdChangeSelection::SetSelection(*result);
}

// Converts first, so that it compares what Apply would set and not what was asked for. Missing
// objects count, too: two selections with the same objects may still differ in these.
bool CLitKCmdChangeSelection::ChangesAnything() {
    Convert();
    const CLitKSelectionManager* const manager = GetDocumentManager();
    return manager && (manager->GetSelection()->GetObjects() != GetSelection().GetObjects() ||
                       manager->GetSelection()->GetMissing() != GetSelection().GetMissing());
}

bool CLitKCmdChangeSelection::Apply() {
    CLitKSelectionManager* const manager = GetDocumentManager();
    if (!manager) return false;
    Convert();
    // These are the groups selected until now, so their anchors have to go before the base class
    // changes the selection.
    for (CLitKAssyGroup* const group : manager->GetSelectedGroups())
        if (group->GetAnchorCount()) group->RemovePathAnchors();
    const bool applied = CLitCmdChangeSelection::Apply();
    // Done even if the base class reports false.
    if (CLitViewportManager* const viewports = manager->GetViewportManager())
        viewports->ClearNavigatorHoldAll();
    return applied;
}

// Converts nothing after an Apply, since the flag is still set; it matters when Swap comes first.
bool CLitKCmdChangeSelection::Swap() {
    Convert();
    return CLitCmdChangeSelection::Swap();
}

// Writes the selection as it stands, converted or not; neither the flag nor the options that steer
// Convert are added here.
void CLitKCmdChangeSelection::SaveXml(const platform::XmlElement& parent) const {
    CLitCmdChangeSelection::SaveXml(XmlAppendElement(parent, "CLitKCmdChangeSelection"));
}

void CLitKCmdChangeSelection::LoadXml(const platform::XmlElement& element,
                                      CLitObjGlobalServer* server) {
    CLitCmdChangeSelection::LoadXml(element.firstChild(), server);
    // Even a selection that was saved converted goes through Convert again, by the mode in force
    // when it is next used.
    m_bConverted = false;
}
