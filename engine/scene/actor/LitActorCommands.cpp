/*
 * Changes an actor's properties, selection and text. ChangeProperty and SelectAlone wrap the
 * change in a command and push it to the document's history, while the two text methods work on
 * the modifiers that AppendTextModifiers gathers: one applies them, the other copies their
 * properties to a map.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropString.h"

void CLitActor::ChangeProperty(const LitRef<CLitProperty>& property, bool undoable) {
    property->SetChanged(true);
    CLitKPropertyManager* const properties = m_pVornic ? m_pVornic->GetPropertyManager() : nullptr;
    // Without a document or its property manager no command can be made, so the modifier applies
    // the value at once and no undo step is recorded.
    if (!properties) {
        if (const auto modifier = FindModifier(property->GetID(), true))
            modifier->Apply(property.get());
        return;
    }
    const auto command = LitMake<CLitCmdChangePropertyMap>(properties);
    command->GetMap().SetProperty(this, property);
    // With no history at hand, even an undoable change is applied directly instead of being lost.
    if (CLitCommandManager* const history = undoable ? m_pVornic->GetCommandManager() : nullptr)
        history->PushCommand(command);
    else
        command->Apply();
}

void CLitActor::SelectAlone() {
    CLitKSelectionManager* const manager = m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    CLitCommandManager* const history = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    if (!manager || !history) return;
    const CLitSelection& present = *manager->GetSelection();
    // An actor that is already the whole selection would only add an empty step to the history.
    if (present.GetCount() == 1 && present.Contains(this)) return;
    const auto command = LitMake<CLitCmdChangeSelection>(manager);
    LitValue<CLitSelection> selection;
    selection->Add(this);
    command->SetSelection(*selection);
    history->PushCommand(command);
}

// The first of the text's modifiers is for what is typed; the others' values come along with it.

void CLitActor::SetTextString(const QString& text) {
    CLitModifierList list;
    AppendTextModifiers(list);
    for (const auto& modifier : list) {
        auto* const string = dynamic_cast<CLitPropString*>(modifier->GetProperty());
        if (string && modifier == list.front()) string->SetValue(text);
        modifier->Apply(modifier->GetProperty());
    }
}

void CLitActor::CopyTextToPropertyMap(CLitPropertyMap& map) {
    CLitModifierList list;
    AppendTextModifiers(list);
    for (const auto& modifier : list)
        map.SetProperty(modifier->GetOwner(), modifier->GetProperty());
    // Comes last, so that the map receives the values as they stood during editing.
    EndEditing();
}
