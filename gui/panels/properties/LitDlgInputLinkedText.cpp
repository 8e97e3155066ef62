/*
 * Edits one string property on the objects that are shown, and puts references to other objects'
 * properties into it. A change of the shown properties leads to one delayed Update(), which
 * commits the old objects' text and then loads the new one. Typing builds a command that m_typing
 * only previews; Commit() takes the preview back and pushes a fresh command. An insertion runs
 * from StartInsertion() through a click in the property grid to Insert(). Meanwhile m_bInserting
 * keeps Update() from replacing m_objects, because the selection then serves to find the
 * referenced object.
 */
#include "gui/panels/properties/LitDlgInputLinkedText.h"

#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/interaction/LitQueryInsertLinkedText.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitLockedProperties.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/property/LitPropString.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/frame/LitUIManager.h"
#include "gui/controls/inputs/LitLinesEdit.h"
#include "gui/controls/inputs/LitStatic.h"
#include "gui/panels/properties/LitPropListCtrl.h"
#include "gui/panels/properties/rows/LitPropItem.h"
#include "gui/panels/properties/rows/LitPropNumber.h"
#include "platform/Timers.h"

#include <QCheckBox>
#include <QFocusEvent>
#include <QGridLayout>
#include <QKeyEvent>
#include <QPushButton>

#include <algorithm>
#include <utility>

namespace {

constexpr int LINKED_TEXT_DIALOG = 14477;
constexpr QSize LINKED_TEXT_SIZE(480, 290);
constexpr QPoint LINKED_TEXT_PLACE(200, 200);
constexpr int TEXT_CANCEL_INSERTION = 10125;
constexpr int TEXT_CANNOT_BE_ADDED = 13621;

/// Null for other objects, and for a text that is attached to nothing.
CLitAssyNode* GetPartOfText(const CLitModifiable* object) {
    const auto* const text = dynamic_cast<const CLitText*>(object);
    return text ? text->GetAnchorPart() : nullptr;
}

bool CanBeReferredTo(const CLitProperty& property) {
    // Read() gets no place for its result, since only its success matters here.
    return dynamic_cast<const CLitPropString*>(&property) || LitPropNumber::Read(property, nullptr);
}

} // namespace

CLitDlgInputLinkedText::CLitDlgInputLinkedText(QWidget* frame)
    : CLitDialog(LINKED_TEXT_DIALOG, frame) {
    // Belongs to its frame, not to those who hold it for a moment.
    CLitObject::AddRef();
    m_nInitialFocusId = ID_EDIT;
}

void CLitDlgInputLinkedText::OnInitDialog() {
    m_pInsert = NewControl<QPushButton>(ID_INSERT, GetText(ID_INSERT));
    m_pInsert->setCheckable(true);
    // Qt makes push buttons in a dialog auto-default, so Enter pressed on the check box would
    // start an insertion.
    m_pInsert->setAutoDefault(false);
    // Goes by m_bInserting, not by the checked state, which Qt has already flipped when clicked()
    // arrives.
    connect(m_pInsert, &QPushButton::clicked, this,
            [this] { m_bInserting ? StopInsertion() : StartInsertion(); });
    m_pHint = NewControl<CLitStatic>(ID_HINT, GetText(ID_HINT));

    m_pEdit = NewControl<CLitLinesEdit>(ID_EDIT);
    // eventFilter() commits when the focus leaves this field.
    m_pEdit->installEventFilter(this);
    // Each change of the text replaces the preview. Without objects there is no key to set. With
    // objects there is a document too, since Load() fills m_objects only then, and MakeChange()
    // relies on that.
    connect(m_pEdit, &QPlainTextEdit::textChanged, this, [this] {
        if (!m_objects.empty()) m_typing.Show(*m_pVornic, MakeChange());
    });

    m_pNewLine = NewControl<QCheckBox>(ID_NEW_LINE, GetText(ID_NEW_LINE));
    // Set before the signal is connected, so that restoring the setting does not write it back.
    m_pNewLine->setChecked(CLitGUISettings::Instance().GetDlgLinkedTextAddReturn());
    connect(m_pNewLine, &QCheckBox::toggled,
            [](bool on) { CLitGUISettings::Instance().SetDlgLinkedTextAddReturn(on); });

    auto* const layout = new QGridLayout(this);
    layout->addWidget(m_pInsert, 0, 0);
    layout->addWidget(m_pHint, 0, 1);
    layout->addWidget(m_pEdit, 1, 0, 1, 2);
    layout->addWidget(m_pNewLine, 2, 0, 1, 2);
    layout->setColumnStretch(1, 1);
    resize(LINKED_TEXT_SIZE);
    // The place is relative to the frame, so the dialog needs a parent.
    move(parentWidget()->mapToGlobal(LINKED_TEXT_PLACE));
}

// Following the document

void CLitDlgInputLinkedText::OnVornicSwitch(bool after, CLitVornic* core) {
    // A switch takes two calls. The first, with after false, lets go of the old document while
    // m_pVornic still points to it; the second takes the new one, which must not be null.
    if (after) {
        m_pVornic = core;
        core->GetPropertyManager()->AddObserver(this);
        return UpdateIfActive();
    }
    if (!m_pVornic) return;
    // The insertion and the preview both reach into the old document, so they end before the
    // pointer is given up. The preview is taken back, not committed. The final update then finds
    // no document and empties the field.
    StopInsertion();
    m_typing.TakeBack();
    m_objects.clear();
    std::exchange(m_pVornic, nullptr)->GetPropertyManager()->RemoveObserver(this);
    UpdateIfActive();
}

void CLitDlgInputLinkedText::OnShownPropertiesChanged(CLitObject*) {
    // Several notices in a row cause one refresh: the first sets the mask and posts it, the others
    // return until Update() has cleared the mask.
    if (IsSuspended() || IsUpdateWanted()) return;
    SetUpdateMask(1);
    platform::refreshLater(this, [this] { UpdateIfActive(); });
}

void CLitDlgInputLinkedText::Update(std::uint32_t) {
    SetUpdateMask(0);
    // The shown objects are now those picked for a reference; loading them would lose the texts
    // being edited.
    if (m_bInserting) return;
    // The preview changes the shown properties itself. Reloading for the same objects would end
    // the typing after a letter.
    if (m_typing.IsShown() && m_objects == m_pVornic->GetPropertyManager()->GetShownObjects())
        return;
    // Commit() still needs the old m_objects and m_strKey, which Load() replaces.
    Commit();
    Load();
}

void CLitDlgInputLinkedText::Load() {
    m_objects.clear();
    const CLitPropString* string = nullptr;
    if (m_pVornic) {
        CLitPropertyManager& manager = *m_pVornic->GetPropertyManager();
        const bool anyText = std::ranges::any_of(manager.GetShownObjects(), [](const auto& object) {
            return dynamic_cast<const CLitText*>(object.get()) != nullptr;
        });
        const CLitPropertySet& shown = manager.GetShownProperties();
        string = shown.Find<CLitPropString>(u"Text.String");
        // The tool tip is a fallback only when no text is among the objects. A text and an actor
        // without a common Text.String thus leave the field empty and disabled.
        if (!string && !anyText) string = shown.Find<CLitPropString>(u"Actor.ToolTip");
        if (string) m_objects = manager.GetShownObjects();
    }
    m_strKey = string ? string->GetName() : QString();
    // Either the marks of the property or the preferences can lock it.
    m_bReadOnly = string && (string->GetMarks() & (LIT_PROP_READ_ONLY | LIT_PROP_DISABLED) ||
                             LitLockedProperties().Contains(m_strKey));
    // A string that is not marked as changed loads as empty. Commit() compares with this value, so
    // leaving the field empty alters nothing, while typed text goes to all the objects.
    m_strLoaded = string && string->IsChanged() ? string->GetValue() : QString();
    // An equal text is left alone, which keeps the cursor in place. The blocker stops
    // textChanged() from previewing what was merely loaded.
    if (m_pEdit->GetText() != m_strLoaded) {
        const QSignalBlocker quiet(m_pEdit);
        m_pEdit->setPlainText(m_strLoaded);
        m_pEdit->moveCursor(QTextCursor::End);
    }
    EnableControls();
}

void CLitDlgInputLinkedText::EnableControls() {
    EnableControlsExcept(*this, !m_objects.empty() && !m_bReadOnly);
}

// Editing

LitRef<CLitCmdChangePropertyMap> CLitDlgInputLinkedText::MakeChange() const {
    // Only builds the command; the callers preview or push it. Each object gets a property
    // instance of its own with the same text.
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    const QString text = m_pEdit->GetText();
    for (const LitRef<CLitModifiable>& object : m_objects) {
        const auto value = LitMake<CLitPropString>(m_strKey);
        value->SetValue(text);
        command->GetMap().SetProperty(object.get(), value);
    }
    return command;
}

void CLitDlgInputLinkedText::Commit() {
    // Without a preview nothing was typed since the last commit, so this may be called freely,
    // also without a document.
    if (!m_typing.IsShown()) return;
    // The preview goes first, so that the pushed command and RenameAfterText() start from the
    // values before the typing.
    m_typing.TakeBack();
    const QString text = m_pEdit->GetText();
    // Typing "abc" over "ab" and deleting the "c" again makes no step of the history. The new text
    // is remembered at once, so a second edit before the next Load() is compared with what was
    // committed last.
    if (std::exchange(m_strLoaded, text) == text) return;
    const LitRef<CLitCmdChangePropertyMap> change = MakeChange();
    RenameAfterText(change->GetMap());
    m_pVornic->GetCommandManager()->PushCommand(change);
}

bool CLitDlgInputLinkedText::eventFilter(QObject* object, QEvent* event) {
    // A popup such as the field's context menu takes the focus only for a moment, so the preview
    // stays.
    if (object == m_pEdit && event->type() == QEvent::FocusOut &&
        static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason)
        Commit();
    return CLitDialog::eventFilter(object, event);
}

void CLitDlgInputLinkedText::keyPressEvent(QKeyEvent* event) {
    // Comes before the base class, which may close the dialog: the Commit() in hideEvent() then
    // finds no preview and pushes nothing.
    if (event->key() == Qt::Key_Escape) m_typing.TakeBack();
    CLitDialog::keyPressEvent(event);
}

void CLitDlgInputLinkedText::hideEvent(QHideEvent* event) {
    // Both calls need m_objects, one to select them again and one to change them, so the set is
    // emptied last.
    StopInsertion();
    Commit();
    m_objects.clear();
    CLitDialog::hideEvent(event);
}

// Inserting a reference

bool CLitDlgInputLinkedText::IsToolActive() const {
    return dynamic_cast<CLitQueryInsertLinkedText*>(m_pVornic->GetQueryManager()->GetActiveQuery());
}

void CLitDlgInputLinkedText::Select(const CLitSelection::ObjectSet& objects) {
    const auto selection = LitMake<CLitSelection>();
    *selection += objects;
    const auto command = LitMake<CLitKCmdChangeSelection>(m_pVornic->GetSelectionManager());
    command->SetExact(true);
    command->SetSelection(*selection);
    // Applied directly instead of being pushed to the command manager as Commit() does with an
    // edit.
    command->Apply();
}

void CLitDlgInputLinkedText::StartInsertion() {
    // While m_bInserting is set, Update() no longer commits, so pending text is pushed first. The
    // flag in turn is set before the selection changes.
    Commit();
    m_bInserting = true;
    CLitSelection::ObjectSet parts;
    for (const LitRef<CLitModifiable>& object : m_objects)
        parts.insert(GetPartOfText(object.get()));
    // GetPartOfText() adds null for an object without a part. One such object among several is
    // enough to leave the selection as it is.
    if (!parts.contains(nullptr)) Select(parts);

    m_pVornic->GetQueryManager()->PushQuery(LitMake<CLitQueryInsertLinkedText>());
    m_pInsert->setText(platform::text(TEXT_CANCEL_INSERTION));
    m_pHint->clear();
}

void CLitDlgInputLinkedText::StopInsertion() {
    // Clearing the flag first makes a repeated or nested call return at once, and lets the update
    // that follows the reselection load again.
    if (!std::exchange(m_bInserting, false)) return;
    // The tool may have ended by itself or given way to another, which must not be ended in its
    // place.
    if (IsToolActive()) m_pVornic->GetQueryManager()->EndActiveQuery();
    m_pInsert->setChecked(false);
    m_pInsert->setText(GetText(ID_INSERT));
    m_pHint->setText(GetText(ID_HINT));
    Select(m_objects);
}

void CLitDlgInputLinkedText::OnIdleUpdate() {
    // Notices a tool that ended without the button, and sets the button, the hint and the
    // selection back.
    if (m_bInserting && !IsToolActive()) StopInsertion();
}

QString CLitDlgInputLinkedText::NameOwner(const CLitModifiable& owner) const {
    // The same string goes to all the objects, and a level would lead to a different part from
    // each of them.
    if (m_objects.size() > 1) return owner.GetIdent();
    const CLitModifiable* const text = m_objects.begin()->get();
    const auto nameLevel = [&](int level) {
        // A level that is also the name of an object would be ambiguous, so the owner's identifier
        // is used instead.
        const QString name = QString::number(level);
        // Some documents call their objects so.
        return m_pVornic->GetObjGlobalServer()->FindModifiable(name) ? owner.GetIdent() : name;
    };
    // Levels count from the part that a text is attached to; other objects are level 0 themselves.
    const CLitAssyNode* const part = GetPartOfText(text);
    if (text == &owner && !part) return nameLevel(0);
    // For a text attached to part P in assembly A under root R, P is "0", A is "1" and R is "2".
    // An owner off this chain goes by its identifier.
    int level = 0;
    for (const CLitAssyNode* node = part; node; node = node->GetParent(), ++level)
        if (node == &owner) return nameLevel(level);
    return owner.GetIdent();
}

void CLitDlgInputLinkedText::OnPropListSelectionChanged() {
    // Outside an insertion the grid's clicks mean nothing here: frame stays null, and so do grid
    // and row.
    const CLitUIManager* const frame = m_bInserting ? CLitUIManager::FindAbove(this) : nullptr;
    const auto* const grid =
        frame ? dynamic_cast<CLitPropListCtrl*>(frame->m_pPropertiesPanel) : nullptr;
    const auto* const row = grid ? dynamic_cast<CLitPropItem*>(grid->GetCurrentRow()) : nullptr;
    if (!row) return;

    const CLitSelection::ObjectList chosen =
        m_pVornic->GetSelectionManager()->GetSelection()->GetList();
    const auto* const owner =
        chosen.empty() ? nullptr : dynamic_cast<CLitAssyNode*>(chosen.front());
    // The insertion goes on after the hint, so another row or object can be picked.
    if (!owner || !CanBeReferredTo(row->GetProperty()))
        return m_pHint->setText(platform::text(TEXT_CANNOT_BE_ADDED));
    // For owner "0" and key "Actor.Name" this gives "$(0#Actor.Name)", followed by the unit. It is
    // captured by value, because the row may be gone when the delayed call runs.
    const QString reference =
        QStringLiteral("$(%1#%2)").arg(NameOwner(*owner), row->GetProperty().GetName()) +
        MakeQuotedUnit(row->GetProperty(), *m_pVornic->GetUnitManager());
    // The grid is still busy with the click, and will show other objects afterwards.
    platform::callLater(this, [this, reference] { Insert(reference); });
}

void CLitDlgInputLinkedText::Insert(const QString& reference) {
    // The insertion may have been cancelled between the click and this delayed call.
    if (!m_bInserting) return;
    StopInsertion();
    // Replaces the selected text or goes in at the cursor. The textChanged() it causes starts the
    // preview, without which the Commit() below would do nothing.
    m_pEdit->insertPlainText(m_pNewLine->isChecked() ? QString(reference + u'\n') : reference);
    Commit();
    activateWindow();
    m_pEdit->setFocus();
}
