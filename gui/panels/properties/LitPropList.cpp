/*
 * The pane that shows the properties of the selected objects and turns edits in its rows into
 * commands. FillPropertySet() gathers the values, OnRefreshed() records in m_shown whose values
 * the rows hold, and ApplyChanges() writes to those objects even if the selection has moved on.
 * Intermediate changes, such as those of a drag, are only previewed through m_drag; the final one
 * becomes a step of the history. Update() may put off a refresh while somebody types, and the
 * focus watch from the constructor asks for it again. The number in the parts list is read from
 * and written to the owners that LitNumberedParts finds, which need not be the selected objects.
 */
#include "gui/panels/properties/LitPropList.h"

#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/frame/LitIObsPropList.h"
#include "gui/controls/frame/LitUIManager.h"
#include "gui/controls/inputs/LitLentKeyboard.h"
#include "gui/panels/properties/LitInformationRows.h"
#include "gui/panels/properties/rows/LitPropItem.h"
#include "platform/Input.h"

#include <QApplication>
#include <QLineEdit>
#include <QScopedValueRollback>

#include <algorithm>
#include <optional>
#include <utility>

namespace {

/// Of what is selected, the objects that the parts list may count.
const CLitSelection::ObjectSet& GetCounted(CLitPropertyManager& manager) {
    return manager.GetObjectsOf(CLitPropIDServer::Instance().GetID(LIT_BOM_ID));
}

/// The number in the parts list of what is selected.
void ShowNumber(const CLitSelection::ObjectSet& selected, CLitPropertySet& shown) {
    const auto* const present = shown.Find<CLitPropString>(LIT_BOM_ID);
    // Without the property among the shown ones there is no row to correct.
    if (!present) return;
    std::set<QString> numbers;
    for (const LitRef<CLitModifiable>& owner : LitNumberedParts::FindOwners(selected))
        if (const auto* const group = dynamic_cast<const CLitKAssyGroup*>(owner.get()))
            numbers.insert(group->GetBomId());
    if (numbers.empty()) return;
    // A clone is changed, so that the property found in the set stays as it was.
    const LitRef<CLitPropString> number = LitClone(*present);
    // The set is sorted as text, so of "9" and "10" the row gets "10". It is marked as changed
    // only if all owners agree: two owners with "3" leave one entry, "9" and "10" leave two.
    number->SetValue(*numbers.begin());
    number->SetChanged(numbers.size() == 1);
    shown.SetProperty(number);
}

void GiveNumber(const CLitSelection::ObjectSet& selected, const CLitPropString& number,
                CLitPropertyMap& changes) {
    // The number moves from the selected objects to their owners. An object may be its own owner,
    // so removing has to come before setting.
    for (const LitRef<CLitModifiable>& object : selected)
        changes.RemoveProperty(object.get(), &number);
    for (const LitRef<CLitModifiable>& owner : LitNumberedParts::FindOwners(selected))
        changes.SetProperty(owner.get(), LitClone(number));
}

/// While one lives, the property manager shows other objects.
class ShownForNow {
public:
    ShownForNow(CLitPropertyManager& manager, const CLitSelection::ObjectSet& objects)
        : m_manager(manager) {
        *m_former += manager.GetShownObjects();
        LitValue<CLitSelection> shown;
        *shown += objects;
        // Only the property manager is told of this selection; the document's real one stays as it
        // is.
        manager.OnSelectionChanged(nullptr, &*shown);
    }
    // Runs on each way out of the scope, early returns included, so the manager can't be left with
    // the wrong objects.
    ~ShownForNow() { m_manager.OnSelectionChanged(nullptr, &*m_former); }
    ShownForNow(const ShownForNow&) = delete;
    ShownForNow& operator=(const ShownForNow&) = delete;

private:
    CLitPropertyManager& m_manager;
    LitValue<CLitSelection> m_former;
};

/// Parts that had the number instead of their assembly would be counted beside it.
void TakeNumberFromParts(const CLitSelection::ObjectSet& selected, const CLitPropString& number,
                         CLitPropertyMap& changes) {
    // An empty number can't be counted twice, so there is nothing to take away.
    if (number.GetValue().isEmpty()) return;
    const CLitSelection::ObjectSet owners = LitNumberedParts::FindOwners(selected);
    const LitRef<CLitPropString> none = LitClone(number);
    none->SetValue({});
    std::vector<CLitAssyNode*> nodes;
    for (const LitRef<CLitModifiable>& owner : owners)
        if (auto* const group = dynamic_cast<CLitAssyGroup*>(owner.get()))
            group->CollectNodes(nodes);
    // If an assembly gets "7", a part in it with "7" loses its number and one with "8" keeps it.
    // Owners are left out, or they would lose what GiveNumber() has just given them. The parts are
    // compared by their present numbers, so no preview may be showing.
    for (CLitAssyNode* const node : nodes)
        if (const CLitKAssyGroup* const part = node->AsKGroup();
            part && !part->IsSpecialActor() && part->GetBomId() == number.GetValue() &&
            !owners.contains(LitRef<CLitModifiable>(node)))
            changes.SetProperty(node, none);
}

} // namespace

CLitPropList::CLitPropList(QWidget* parent) : CLitPropListCtrl(parent) {
    SetAlphabetic(CLitGUISettings::Instance().GetPropertyAlphaMode());
    // What was selected while somebody typed is shown when the field has handed over its text.
    connect(qApp, &QApplication::focusChanged, &m_focusWatch, [this](const QWidget* left) {
        if (left && isAncestorOf(left) && IsUpdateWanted()) RequestRefresh();
    });
}

// Takes back a preview and removes this pane from the observers of the document's managers.
CLitPropList::~CLitPropList() { CLitPropList::SetVornic(nullptr); }

void CLitPropList::SetVornic(CLitVornic* core) {
    // The preview, the rows and the observers belong to the old document, so they go before the
    // base class replaces m_pVornic. A null core only detaches the pane.
    m_drag.TakeBack();
    ClearRows();
    m_shown.clear();
    if (m_pVornic) {
        m_pVornic->GetPropertyManager()->RemoveObserver(this);
        m_pVornic->GetViewportManager()->RemoveObserver(this);
    }
    CLitPropListCtrl::SetVornic(core);
    if (core) {
        core->GetPropertyManager()->AddObserver(this);
        core->GetViewportManager()->AddObserver(this);
    }
    RequestRefresh();
}

void CLitPropList::FillPropertySet(CLitPropertySet& target) {
    if (!m_pVornic) return;
    CLitPropertyManager& manager = *m_pVornic->GetPropertyManager();
    target.Merge(manager.GetShownProperties());
    // Follows the merge, because ShowNumber() corrects a property that is already in the target.
    ShowNumber(GetCounted(manager), target);
    if (CLitPreferences::GetInstance().GetDebugInformationProperties())
        AddInformationRows(*m_pVornic, target);
}

void CLitPropList::OnRefreshed() {
    if (!m_pVornic) return;
    const CLitSelection::ObjectSet& shown = m_pVornic->GetPropertyManager()->GetShownObjects();
    // A refresh for the same objects must not select the text again, or it would disturb somebody
    // in the middle of an edit.
    if (m_shown == shown) return;
    m_shown = shown;
    // Whoever types on after the next part was found gives it a value of its own.
    if (auto* const line = qobject_cast<QLineEdit*>(FindFocus())) line->selectAll();
}

QWidget* CLitPropList::FindFocus() const {
    // Asks the window instead of the application, so the field is also found while another window
    // is active.
    QWidget* const focus = window()->focusWidget();
    return focus && isAncestorOf(focus) ? focus : nullptr;
}

void CLitPropList::Update(std::uint32_t hint) {
    const bool isOther = m_pVornic && m_pVornic->GetPropertyManager()->GetShownObjects() != m_shown;
    if (QWidget* const field = isOther ? FindFocus() : nullptr) {
        // The next letter would be for the others.
        if (LitLentKeyboard::IsTypedInto(*field) && field == platform::typedField()) return;
        // So would be what is chosen in its list or palette.
        if (QWidget* const popup = QApplication::activePopupWidget();
            popup && popup->parentWidget() == field)
            popup->close();
        // The field passes on its text while m_shown still names the objects it was typed for; the
        // refresh below would replace them.
        LitLentKeyboard::HandOver(*field);
    }
    CLitPropListCtrl::Update(hint);
}

void CLitPropList::ApplyChanges(const CLitPropertySet& changes, bool intermediate) {
    if (!m_pVornic) return;
    // A setter may ask the user something.
    const QScopedValueRollback applying(m_bRefreshEnabled, false);
    // A press on a slider changes its value before the keyboard has left the text in the view, and
    // is undone before what was typed there.
    if (CLitITextEditing* const text = m_pVornic->GetSelectionManager()->GetTextEditing();
        text && underMouse())
        text->ValidateTextEdit();
    std::optional<ShownForNow> former;
    // The selection has moved on since the rows were filled. The change is meant for the objects
    // in m_shown, so the manager shows those until this method ends.
    if (CLitPropertyManager& manager = *m_pVornic->GetPropertyManager();
        manager.GetShownObjects() != m_shown) {
        // Drops objects that have left the document meanwhile. The identifier must lead to the
        // very same object, not just to one with an equal identifier. If none remain, the change
        // is dropped.
        std::erase_if(m_shown, [this](const LitRef<CLitModifiable>& object) {
            return m_pVornic->GetObjGlobalServer()->FindModifiable(object->GetIdent()) != object;
        });
        if (m_shown.empty()) return;
        former.emplace(manager, m_shown);
    }
    const LitRef<CLitPropertySet> values = LitClone(changes);
    // Nobody sees the blank behind a copied number.
    auto* const number = values->Find<CLitPropString>(LIT_BOM_ID);
    if (number) number->SetValue(number->GetValue().trimmed());
    // Nobody finds a row of the tree that says nothing.
    if (const auto* const name = values->Find<CLitPropString>(u"Actor.Name");
        name && name->GetValue().trimmed().isEmpty())
        values->RemoveProperty(name->GetNameID());
    // What follows from the values goes by how the objects were before.
    if (!intermediate) m_drag.TakeBack();
    const auto command = LitMake<CLitCmdChangePropertySet>(m_pVornic->GetPropertyManager());
    command->SetFromPropertySet(*values);
    // GetCounted() returns the manager's own set, so a copy is kept for the steps below.
    const CLitSelection::ObjectSet counted = GetCounted(*m_pVornic->GetPropertyManager());
    if (number) GiveNumber(counted, *number, command->GetMap());
    // A preview already shows the number at its owners, but nothing enters the history. Texts, the
    // parts' numbers and names wait for the final change.
    if (intermediate) return m_drag.Show(*m_pVornic, command);

    m_pVornic->GetBOMManager()->TakeTextsAlong(command->GetMap());
    // The line stays theirs until then, and keeps its texts.
    if (number) TakeNumberFromParts(counted, *number, command->GetMap());
    // The renaming works from the finished map, so it comes after the other changes have been
    // added.
    RenameAfterText(command->GetMap());
    LitNumberedParts::RenameAlike(command->GetMap());
    // The map can be empty, for instance when a blank name was the only change.
    if (!command->GetMap().IsEmpty()) {
        CLitCommandManager& history = *m_pVornic->GetCommandManager();
        history.PushCommand(command);
        // Objects refuse some values. What was pushed meanwhile stands behind the command.
        const auto& steps = history.GetHistory();
        // Walks back over steps for which LitStoresEdit() is true, to the first for which it is
        // not. If that is this command and it had no effect, it is taken back, so that undo has no
        // step that does nothing.
        const auto newest = std::find_if_not(steps.rbegin(), steps.rend(),
                                             [](const auto& step) { return LitStoresEdit(*step); });
        if (history.CanUndo() && newest != steps.rend() && *newest == command &&
            !command->HasEffect())
            history.TakeBack();
    }
    m_pVornic->RedrawAll();
    // The objects may have refused the value.
    m_pVornic->GetPropertyManager()->RefreshSelection();
}

void CLitPropList::TakeBackChanges() {
    m_drag.TakeBack();
    // Makes the rows show the objects' real values again after the preview.
    if (m_pVornic) m_pVornic->GetPropertyManager()->RefreshSelection();
}

// A drag can't end in a pane that has gone.
void CLitPropList::hideEvent(QHideEvent* event) {
    CLitPropListCtrl::hideEvent(event);
    m_drag.TakeBack();
}

bool CLitPropList::IsCategoryExpanded(std::int32_t category) const {
    // A category is open only if both the base class and the saved setting say so.
    return CLitPropListCtrl::IsCategoryExpanded(category) &&
           CLitGUISettings::Instance().IsGroupExpanded(category);
}

void CLitPropList::OnGroupToggled(CLitPropRow& group) {
    // The base class goes first, so that m_bExpanded holds the new state when it is saved. The
    // cast is unchecked: the row has to be a CLitGroupItem.
    CLitPropListCtrl::OnGroupToggled(group);
    CLitGUISettings::Instance().SetGroupExpanded(static_cast<CLitGroupItem&>(group).GetCategory(),
                                                 group.m_bExpanded);
}

void CLitPropList::OnViewModeChanged() {
    CLitGUISettings::Instance().SetPropertyAlphaMode(IsAlphabetic());
}

void CLitPropList::OnSelectionChanged() {
    const CLitUIManager* const frame = CLitUIManager::FindAbove(this);
    // Tells the linked text dialog, if there is one, which may take the chosen row as a reference.
    if (CLitIObsPropList* const dialog = frame ? frame->GetLinkedTextDialog() : nullptr)
        dialog->OnPropListSelectionChanged();
}

void CLitPropList::OnPropertiesChanged(CLitObject*, CLitPropertyMap* changes) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(LIT_BOM_ID);
    // The number shown may belong to an owner that isn't among the shown objects, so a change to
    // it anywhere in the document asks for a refresh. Sets without properties are passed over.
    if (changes && std::ranges::any_of(changes->GetObjectSets(), [id](const auto& change) {
            return change.second && change.second->HasProperty(id);
        }))
        RequestRefresh();
}

void CLitPropList::OnVisibilityChanged(CLitObject*, const std::vector<CLitActor*>&) {
    // Needs no test for a document: SetVornic() observes the viewport manager only while there is
    // one.
    m_pVornic->GetPropertyManager()->RefreshSelection();
}
