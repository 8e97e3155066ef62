/*
 * Changes the selection, either directly through SetSelection or as a step of the history through
 * Select and SelectAll, which push a command only if it changes something. The modes and filters
 * kept here decide what can be selected and whether assemblies or parts are meant. The numbers
 * found in default names are noted here too, as running maxima.
 */
#include "engine/selection/LitKSelectionManager.h"

#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "platform/Texts.h"

// Changing the selection, its modes, and the numbers of default names.

namespace {

enum NameWordText : int {
    TEXT_WORD_ARROW = 11123,
    TEXT_WORD_CIRCLE = 11124,
    TEXT_WORD_IMAGE = 11193
};

/// Raises `last` to the number that follows the word in the name.
void NoteNameNumber(int& last, NameWordText word, const QString& name) {
    const QString prefix = platform::text(word) + u' ';
    if (!name.startsWith(prefix)) return;
    const QStringView rest = QStringView(name).sliced(prefix.size()).trimmed();
    const auto end =
        std::find_if_not(rest.begin(), rest.end(), [](QChar c) { return c.isDigit(); });
    // If the word is "Arrow", "Arrow 12 copy" gives 12. No digits, or more than an int holds, give
    // 0, which doesn't raise the maximum.
    const int number = QStringView(rest.begin(), end).toInt();
    // The next number must still fit.
    if (number < std::numeric_limits<int>::max()) last = std::max(last, number);
}

bool HoldsAssembliesOnly(const CLitSelection& selection) {
    bool found = false;
    for (const LitRef<CLitModifiable>& object : selection.GetObjects()) {
        const auto* const group = dynamic_cast<CLitAssyGroup*>(object.get());
        // Actors are groups too, so a single one among the members settles it. Members that are no
        // groups are ignored, but don't suffice by themselves.
        if (group && group->IsActor()) return false;
        found |= group != nullptr;
    }
    return found;
}

bool PushSelectionChange(CLitVornic* core, const LitRef<CLitKCmdChangeSelection>& command) {
    CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    // Asked before pushing, so that the history gets no step that does nothing.
    if (!history || !command->ChangesAnything()) return false;
    history->PushCommand(command);
    return true;
}

} // namespace

CLitViewportManager* CLitKSelectionManager::GetViewportManager() const {
    return m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
}

CLitViewport* CLitKSelectionManager::GetViewport() const {
    return m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
}

void CLitKSelectionManager::RedrawAll(int mode) const {
    if (CLitViewportManager* const viewports = GetViewportManager()) viewports->RedrawAll(mode);
}

bool CLitKSelectionManager::SetSelection(const CLitSelection& selection) {
    // Updated even when the selection turns out to be the same and the rest is skipped. In
    // assembly mode it is true whatever the members are.
    m_bAssemblyLevel = m_bAssemblyMode || HoldsAssembliesOnly(selection);
    if (!CLitSelectionManager::SetSelection(selection)) return false;
    // With several members or a lone assembly, the actor noted earlier stays.
    if (CLitKAssyGroup* const only = GetSingleSelectedGroup(); only && only->IsActor())
        SetLastSelectedActor(only->AsActor());
    RefreshSelection();
    RedrawAll(LIT_REDRAW_OVERLAY);
    return true;
}

bool CLitKSelectionManager::Select(const CLitSelection& selection, bool exact) {
    const auto command = LitMake<CLitKCmdChangeSelection>(this);
    command->SetExact(exact);
    command->SetSelection(selection);
    return PushSelectionChange(m_pVornic, command);
}

bool CLitKSelectionManager::Select(CLitModifiable* object, bool exact) {
    LitValue<CLitSelection> selection;
    // A null object asks for an empty selection.
    if (object) selection->Add(object);
    return Select(*selection, exact);
}

void CLitKSelectionManager::SelectAll() {
    const auto command = LitMake<CLitKCmdChangeSelection>(this);
    command->SelectAll();
    PushSelectionChange(m_pVornic, command);
}

void CLitKSelectionManager::FilterSelection(CLitSelection& selection) const {
    // With both filters on no actor can be refused.
    if (m_bSelectGeometry && m_bSelectCollaboration) return;
    CLitSelection::ObjectList refused;
    for (const LitRef<CLitModifiable>& object : selection.GetObjects()) {
        const auto* const actor = dynamic_cast<CLitActor*>(object.get());
        // Each actor is subject to one filter, chosen by whether it is special; members that
        // aren't actors stay. The refused ones are gathered first, because removing them here
        // would change the set during the loop.
        if (actor && !(actor->IsSpecialActor() ? m_bSelectCollaboration : m_bSelectGeometry))
            refused.push_back(object.get());
    }
    selection -= refused;
}

// The ground is turned and the table of parts is read, whether or not they can be selected.
bool CLitKSelectionManager::IsPassedOver(const CLitActor& actor) const {
    // Exclusion holds for the ground and the table of parts as well; their exception concerns the
    // collaboration filter alone.
    return actor.IsSelectionExcluded() || (!m_bSelectCollaboration && actor.IsSpecialActor() &&
                                           !actor.IsGround() && !actor.IsBomVectorImage());
}

void CLitKSelectionManager::SetLastSelectedActor(CLitActor* actor) { m_lastSelectedActor = actor; }

bool CLitKSelectionManager::IsAssemblyModeEffective() const {
    // The comparison inverts the mode while Alt is held: on with Alt gives false, off with Alt
    // gives true.
    return m_bAssemblyMode != GetKeys().testFlag(Qt::AltModifier);
}

bool CLitKSelectionManager::IsFeaturePicking() const {
    return m_bFeatureMode || GetKeys().testFlag(Qt::AltModifier);
}

void CLitKSelectionManager::SetSelectionMode(bool assemblies, bool record) {
    // The exchange stands first so that the mode is stored even when nothing is recorded or the
    // selection is locked.
    if (std::exchange(m_bAssemblyMode, assemblies) == assemblies || !record || m_bLockSelection)
        return;
    m_bAssemblyLevel = assemblies;
    // Going to assemblies starts from an empty selection; going back, assemblies are expanded to
    // their actors, which are then selected exactly as they are.
    const LitRef<CLitSelection> selection =
        assemblies ? LitMake<CLitSelection>() : ExpandToActors(*GetSelection());
    if (selection->IsEmpty())
        SelectViewport(m_pVornic->GetMainViewport());
    else
        Select(*selection, true);
    RedrawAll(LIT_REDRAW_OVERLAY);
}

// After "Arrow 7" a name with 3 leaves the number at 7, so names may be noted in any order.
void CLitKSelectionManager::NoteArrowName(const QString& name) {
    NoteNameNumber(m_nLastArrowNumber, TEXT_WORD_ARROW, name);
}

void CLitKSelectionManager::NoteCircleName(const QString& name) {
    NoteNameNumber(m_nLastCircleNumber, TEXT_WORD_CIRCLE, name);
}

void CLitKSelectionManager::NoteImageName(const QString& name) {
    NoteNameNumber(m_nLastImageNumber, TEXT_WORD_IMAGE, name);
}
