/*
 * Lets the user type into a label where it stands. Input changes a text editor object, and
 * ShowEditor then writes its text straight into the actor, without an undo step. When the edit
 * ends or pauses, the stored text is put back first and the typed one is pushed as a command, so
 * history sees one clean change. Several copies of the text keep this apart: what was last stored,
 * what was last applied, and what was last read back, which reveals changes made by others. The
 * empty end callback marks an edit that is over.
 */
#include "engine/interaction/editing/LitTextEdit.h"

#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/interaction/editing/LitTypedOn.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitITextPlacing.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Prompts.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QStyleHints>
#include <QWindow>

#include <algorithm>
#include <limits>

namespace {

/// The viewport keeps track of these.
bool IsModifierKey(int key) {
    return key == Qt::Key_Control || key == Qt::Key_Shift || key == Qt::Key_Alt;
}

/// Types something or works the editor; other keys may belong to commands.
bool IsEditorKey(const QKeyEvent& event) {
    if (LitIsTyped(event)) return true;
    // Combinations with Alt or Meta are left to commands unless they type a character.
    if (event.modifiers() & (Qt::AltModifier | Qt::MetaModifier)) return false;
    const int key = event.key();
    // Qt numbers Escape, Tab, Backspace, Return, Enter, Insert, Delete, Home, End, the arrows and
    // the page keys in one run, which this range covers.
    return (key >= Qt::Key_Escape && key <= Qt::Key_PageDown) || key == Qt::Key_A ||
           key == Qt::Key_C || key == Qt::Key_V || key == Qt::Key_X;
}

// Empty for a null property as well as for one that holds no string.
QString GetStringValue(const CLitProperty* property) {
    const auto* const string = dynamic_cast<const CLitPropString*>(property);
    return string ? string->GetValue() : QString();
}

/// Its property is the text as the actor shows it.
LitRef<CLitIModifier> FindTextModifier(CLitActor& actor) {
    CLitModifierList modifiers;
    actor.AppendTextModifiers(modifiers);
    return modifiers.empty() ? nullptr : modifiers.front();
}

/// A callout numbers the line that its part is on. Null for other texts.
CLitKAssyGroup* FindNumberedPart(const CLitIModifier& text) {
    return text.GetPropertyID() == CLitPropIDServer::Instance().GetID(LIT_BOM_ID)
               ? dynamic_cast<CLitKAssyGroup*>(text.GetOwner())
               : nullptr;
}

/// The label's tool goes on, and so may whoever was typing.
void LoseText(const CLitVornic& core) {
    const CLitQueryManager* const tools = core.GetQueryManager();
    if (auto* const tool =
            dynamic_cast<LitITextPlacing*>(tools ? tools->GetActiveQuery() : nullptr))
        tool->LoseText();
}

} // namespace

// Beginning and end

std::shared_ptr<LitTextEdit> LitTextEdit::Begin(CLitActor& actor, CLitViewport& viewport,
                                                std::function<void()> onEnd) {
    // Checks what the constructor and later methods take for granted: a window, a modifier with an
    // owner, and a property that is a string. Null means that no edit has begun.
    if (!LitEditedDrawable::IsEditable(actor) || !viewport.GetWindow()) return nullptr;
    const LitRef<CLitIModifier> modifier = FindTextModifier(actor);
    if (!modifier || !modifier->GetOwner() ||
        !dynamic_cast<CLitPropString*>(modifier->GetProperty()))
        return nullptr;
    // A new number concerns all parts of its line, so it can't be edited while some are still
    // awaited.
    if (FindNumberedPart(*modifier) && actor.GetVornic()->GetBOMManager()->AwaitsParts()) {
        LitWarnNotLoaded("BranchNotFullyLoadedRenumber");
        return nullptr;
    }
    return std::shared_ptr<LitTextEdit>(
        new LitTextEdit(actor, viewport, modifier, std::move(onEnd)));
}

LitTextEdit::LitTextEdit(CLitActor& actor, CLitViewport& viewport,
                         const LitRef<CLitIModifier>& modifier, std::function<void()> onEnd)
    : m_actor(&actor),
      m_viewport(&viewport),
      m_window(viewport.GetWindow()),
      m_modifier(modifier),
      m_owner(modifier->GetOwner()),
      m_onEnd(std::move(onEnd)) {
    CLitModifiable& owner = *modifier->GetOwner();
    const std::int32_t id = modifier->GetPropertyID();
    if (!owner.HasNeutralProperty(id)) owner.AddNeutralProperty(id);
    // Read after the property was added. All four start out equal, which means that nothing is
    // typed, applied or changed from outside yet.
    m_textBeforeEdit = m_formerText = m_appliedText = m_presentText = ReadText();
    m_editor.SetText(GetStringValue(modifier->GetProperty()));
    // Read back from the editor rather than from the property, so that later comparisons set one
    // editor text against another.
    m_firstText = m_editor.GetText();
    // A label that already reaches out of the window at the start is left there at the end; just
    // one that lay inside is moved back.
    m_bStaysInWindow = LitEditedDrawable::FindWayIntoWindow(actor, viewport).isNull();
    actor.EnterEditing();

    connect(&m_blinkTimer, &QTimer::timeout, this, [this] {
        m_bCaretOn = !m_bCaretOn;
        m_viewport->Redraw(LIT_REDRAW_REPAINT);
    });
    // From here on composition and shortcut events of the window pass through eventFilter until
    // EndEdit removes it.
    m_window->installEventFilter(this);
    m_window->requestActivate();
    ShowEditor();
    QGuiApplication::inputMethod()->update(Qt::ImQueryAll);
    actor.GetVornic()->RedrawAll();
}

LitTextEdit::~LitTextEdit() = default;

// Takes the typed text out of the actor and puts the stored one back, so that a step pushed
// afterwards starts from the stored state. The document is followed first; otherwise a change made
// by others would be overwritten with an outdated text.
void LitTextEdit::Rest() {
    m_blinkTimer.stop();
    FollowDocument();
    m_actor->EndEditing();
    ApplyEditedText(m_formerText);
}

// The callback is moved out before the call, so it runs once and its absence tells the other
// methods that the edit is over. It may release the last outside reference to this object, which
// is why callers hold one of their own.
void LitTextEdit::EndEdit() {
    if (m_window) m_window->removeEventFilter(this);
    if (m_editor.IsComposing()) QGuiApplication::inputMethod()->reset();
    QGuiApplication::inputMethod()->update(Qt::ImEnabled);
    Rest();
    m_actor->GetVornic()->RedrawAll();
    std::exchange(m_onEnd, {})();
}

// Pushes nothing: the stored text comes back through Rest. A step that a pause has pushed stays in
// the history.
void LitTextEdit::CancelTextEdit() {
    const auto held = shared_from_this();
    if (m_onEnd) EndEdit();
}

// Ends the edit and then decides what becomes of the text: dropped after a cancel key, removed
// with an empty new label, otherwise pushed as a step. The editing state must be gone before that,
// because the step has to start from the stored text. A second call returns at once.
void LitTextEdit::ValidateTextEdit() {
    const auto held = shared_from_this();
    if (!m_onEnd) return;
    // Must come before EndEdit, which discards an unfinished composition.
    CompleteComposition();
    EndEdit();
    if (m_actor->IsCancelKey(m_nEndKey)) return DropTypedText();
    // Some expect a second line after Return, and nobody that a page shows something else
    // meanwhile.
    const bool isInterrupted = platform::Unattended::isScriptAtWork() || !m_actor->IsDisplayed();
    if (m_bNewLabel && (m_nEndKey || isInterrupted)) LoseText(*m_actor->GetVornic());
    if (IsLeftEmpty()) return RemoveLabel();
    // Fails just for a number whose parts are awaited again; the former number then stays.
    if (!PushText()) return LitWarnNotLoaded("BranchNotFullyLoadedRenumber");
    if (isInterrupted) return;
    if (m_bStaysInWindow) MoveIntoWindow();
    // Steps that were undone before stay the next ones.
    if (!m_actor->GetVornic()->GetCommandManager()->CanRedo()) HandOverUndone();
}

// Stores the text as a step while the edit itself goes on; ResumeTextEdit shows the editor again.
void LitTextEdit::PauseTextEdit() {
    const auto held = shared_from_this();
    CompleteComposition();
    // Neither a file nor a picture gets a label that says nothing.
    if (IsLeftEmpty()) {
        // Validation without an end key may leave the label's tool running, so the tool is told
        // separately.
        ValidateTextEdit();
        LoseText(*m_actor->GetVornic());
        return;
    }
    Rest();
    PushText();
}

void LitTextEdit::ResumeTextEdit() {
    // What was typed before another step is undone after it, with the document.
    if (m_pushed && m_editor.GetText() == m_firstText &&
        m_actor->GetVornic()->GetCommandManager()->GetNewestStep() != m_pushed)
        m_editor.ForgetSteps();
    m_actor->EnterEditing();
    ShowEditor();
}

// Leaves the typed text in sight but pushes no step. False means that editing was already at rest.
bool LitTextEdit::RestTextEdit() {
    if (!m_actor->IsEditing()) return false;
    Rest();
    // A number changes on all parts of its line, or not at all.
    if (const QString& text = m_editor.GetText();
        text != m_firstText && !FindNumberedPart(*m_modifier))
        ApplyEditedText(text);
    return true;
}

// With the whole text selected, the first typed character replaces the proposal. Being new also
// means that the label is removed if it is left blank.
void LitTextEdit::ProposeText() {
    m_bNewLabel = true;
    OnCommand(LitEditCommand::LIT_SELECT_ALL);
}

bool LitTextEdit::IsLeftEmpty() const {
    return m_bNewLabel && m_editor.GetText().trimmed().isEmpty();
}

void LitTextEdit::RemoveLabel() {
    // Without a parent it is no longer in the scene and there is nothing to delete.
    if (!m_actor->GetParent()) return;
    const platform::TypedWork own;
    CLitUICommands(nullptr, m_actor->GetVornic()).DeleteActors({m_actor.get()});
}

// Removes the step of an earlier pause so that the next one can replace it. Having typed "AB" over
// "A" at a pause and "ABC" later, the user gets one step from "A" to "ABC" instead of two. The
// step is forgotten here even if it can't be taken back.
void LitTextEdit::TakeBackPushed() {
    CLitCommandManager& history = *m_actor->GetVornic()->GetCommandManager();
    const LitRef<CLitCommand> step = std::exchange(m_pushed, nullptr);
    if (!step) return;
    // Only numbers reach below what was done since then: lines that have swapped theirs would swap
    // them again, with a third one.
    if (history.GetNewestStep() != step && !FindNumberedPart(*m_modifier)) return;
    if (!history.TakeBack(*step)) return;
    m_firstText = m_textBeforePushed;
    m_formerText = m_appliedText = m_presentText = ReadText();
}

// True also when there was nothing to push; false just when a number has to wait for its parts.
bool LitTextEdit::PushText() {
    QString text = m_editor.GetText();
    if (m_firstText == text) return true;
    CLitKAssyGroup* const part = FindNumberedPart(*m_modifier);
    // A pasted number may have a line end behind it.
    if (part) text = text.trimmed();
    // Without a number nothing would tell any more which parts are on the line.
    if (part && (text.isEmpty() || m_firstText == text)) return true;
    CLitVornic* const core = m_actor->GetVornic();
    if (part && core->GetBOMManager()->AwaitsParts()) return false;
    TakeBackPushed();
    // Taking back may have restored exactly this text, as when "A" became "AB" at a pause and then
    // "A" again. No step is left then.
    if (m_firstText == text) return true;
    m_textBeforePushed = std::exchange(m_firstText, text);
    m_formerText = m_appliedText = text;
    m_pushed = MakeStep(text);
    PushStep(m_pushed);
    return true;
}

// The map holds everything the step changes. For a number that is the whole line, so one undo
// reverts all its parts together.
LitRef<CLitKCmdChangePropertyMap> LitTextEdit::MakeStep(const QString& text) const {
    CLitVornic* const core = m_actor->GetVornic();
    const auto step = LitMake<CLitKCmdChangePropertyMap>(core);
    m_actor->CopyTextToPropertyMap(step->GetMap());
    if (CLitKAssyGroup* const part = FindNumberedPart(*m_modifier))
        core->GetBOMManager()->RenumberLine(*part, text, step->GetMap());
    else
        step->GetMap().SetProperty(m_modifier->GetOwner(), MakeValue(text));
    return step;
}

void LitTextEdit::PushStep(const LitRef<CLitKCmdChangePropertyMap>& step) {
    RenameAfterText(step->GetMap());
    step->SetRefreshing(true);
    const platform::TypedWork own;
    m_actor->GetVornic()->GetCommandManager()->PushCommand(step);
    // Read back so that FollowDocument doesn't take our own step for somebody else's change.
    m_presentText = ReadText();
}

// Turns what was undone inside the editor into redo steps of the document. If "AB" and "ABC" were
// undone back to "A", both are pushed in that order and both undone again: the label still shows
// "A", and two redos lead to "ABC".
void LitTextEdit::HandOverUndone() {
    CLitCommandManager& history = *m_actor->GetVornic()->GetCommandManager();
    const bool isNumber = FindNumberedPart(*m_modifier);
    // Tested before the texts are taken, so they stay with the editor when the history is busy.
    if (m_actor->IsEditing() || history.IsExecuting() || history.IsUndoing() ||
        history.IsRedoing() || (isNumber && m_actor->GetVornic()->GetBOMManager()->AwaitsParts()))
        return;
    std::vector<QString> texts = m_editor.TakeUndone();
    // Lines swap their numbers once, not with all that was typed on the way.
    if (isNumber && !texts.empty()) texts = {texts.back().trimmed()};
    // A number or a new label is not stored blank, so redo must not lead there either.
    if (isNumber || m_bNewLabel)
        std::erase_if(texts, [](const QString& text) { return text.trimmed().isEmpty(); });
    if (texts.empty()) return;
    const platform::TypedWork own;
    // They drive out none of the steps that are there.
    const std::uint32_t limit = history.GetUndoLimit();
    // With a limit of 20 and 20 steps present, pushing two more would drive out the oldest two,
    // though both are undone right after. The limit therefore returns after the undos.
    history.SetUndoLimit(std::numeric_limits<std::uint32_t>::max());
    for (const QString& text : texts)
        PushStep(MakeStep(text));
    for (std::size_t step = 0; step < texts.size(); ++step)
        history.Undo();
    history.SetUndoLimit(limit);
    m_presentText = ReadText();
}

// Plays a drag of the label by the missing distance and lets the mouse release record the result
// in the step.
void LitTextEdit::MoveIntoWindow() {
    const QPoint way = LitEditedDrawable::FindWayIntoWindow(*m_actor, *m_viewport);
    if (way.isNull()) return;
    CLitCommandManager& history = *m_actor->GetVornic()->GetCommandManager();
    const auto step = LitMake<CLitKCmdChangePropertyMap>(m_actor->GetVornic());
    m_actor->OnMouseMove(m_viewport.get(), {}, way);
    m_actor->OnMouseUp(m_viewport.get(), {}, way, &step->GetMap());
    // Chained just when the typed text's step lies directly below; otherwise it would be tied to
    // an unrelated one.
    step->SetChained(m_pushed && history.GetNewestStep() == m_pushed);
    PushStep(step);
}

// EndEdit has already put the stored text back, so an existing label without a pushed step needs
// nothing more. Otherwise the typed text becomes a step and the text from before the edit another
// one on top, so that undo can bring the typed text back.
void LitTextEdit::DropTypedText() {
    if (FindNumberedPart(*m_modifier))
        // Numbers that were swapped one after the other can't be swapped back in one step.
        TakeBackPushed();
    else if (!IsLeftEmpty() && (m_bNewLabel || m_formerText != m_textBeforeEdit))
        PushText();
    if (m_formerText == m_textBeforeEdit) return;
    // Forgotten on purpose, or PushText would take back the very step that keeps the typed text.
    m_pushed = nullptr;
    m_editor.SetText(m_textBeforeEdit);
    PushText();
}

// What the actor shows

QString LitTextEdit::ReadText() const {
    return GetStringValue(
        m_modifier->GetOwner()->GetPropertyById(m_modifier->GetPropertyID()).get());
}

// Notices changes by undo, redo or other commands by comparing the document with what was last
// read. The new text becomes the baseline, also for a cancel. Typed text wins on the screen;
// without any, the editor takes over the new text.
void LitTextEdit::FollowDocument() {
    const QString text = ReadText();
    if (text == m_presentText) return;
    m_textBeforeEdit = m_formerText = m_appliedText = m_presentText = text;
    if (m_editor.GetText() != m_firstText || m_editor.IsComposing()) {
        // What will be stored stays in sight.
        ApplyEditedText(m_editor.GetShownText());
        m_actor->GetVornic()->RedrawAll();
        return;
    }
    m_actor->EndEditing();
    const LitRef<CLitIModifier> modifier = FindTextModifier(*m_actor);
    m_editor.SetText(modifier ? GetStringValue(modifier->GetProperty()) : text);
    m_firstText = m_editor.GetText();
    m_actor->EnterEditing();
    if (m_firstText != text) ApplyEditedText(m_firstText);
}

// Cloning keeps the other settings of the property. The cast relies on the check in Begin.
LitRef<CLitPropString> LitTextEdit::MakeValue(const QString& text) const {
    const auto value = LitClone(static_cast<CLitPropString&>(*m_modifier->GetProperty()));
    value->SetValue(text);
    value->SetChanged(true);
    return value;
}

// Changes the actor directly, without a command, and reads the result back so that it doesn't
// count as foreign.
void LitTextEdit::ApplyEditedText(const QString& text) {
    m_appliedText = text;
    m_modifier->Apply(MakeValue(text).get());
    m_presentText = ReadText();
}

// Input handlers end here: it brings the actor up to the editor's text, then makes the caret
// visible at once instead of waiting for the next blink.
void LitTextEdit::ShowEditor() {
    FollowDocument();
    if (const QString text = m_editor.GetShownText(); text != m_appliedText) {
        ApplyEditedText(text);
        m_actor->GetVornic()->RedrawAll();
    }
    m_bCaretOn = true;
    // The flash time covers on and off together, so 1000 ms toggles every 500. Zero means no
    // blinking, and 1 would be halved to an interval of zero.
    if (const int period = QGuiApplication::styleHints()->cursorFlashTime(); period > 1)
        m_blinkTimer.start(period / 2);
    m_viewport->Redraw(LIT_REDRAW_REPAINT);
    QGuiApplication::inputMethod()->update(Qt::ImQueryInput);
}

bool LitTextEdit::SetLayout(const std::optional<LitEditedDrawable>& place) {
    // Without a place the layout is emptied, so that no caret or selection is drawn at a former
    // position.
    m_editor.SetLayout(place ? place->m_layout : LitEditLayout());
    return place.has_value();
}

std::optional<LitEditedDrawable> LitTextEdit::FindPlaceAt(const QPoint& pixel) const {
    const LitLensLook look(*m_viewport, pixel);
    return LitEditedDrawable::PlaceTextEditor(*m_actor, *m_viewport);
}

// Tries the text as the lens shows it and keeps that if the caret lies inside the circle;
// otherwise it uses the place in the window. The layout has to be set before the caret can be
// asked for its position.
bool LitTextEdit::UpdateLayout() {
    // The lens shows no text that finds its place in the window itself.
    if (m_viewport->IsInspectorActive() && !m_actor->IsPlacedAsCallout()) {
        const LitLensCircle lens = m_viewport->GetDigger()->GetCircle();
        if (SetLayout(FindPlaceAt(lens.m_center.toPoint())) &&
            lens.Contains(m_editor.GetCaretRect().center()))
            return true;
    }
    return SetLayout(LitEditedDrawable::PlaceTextEditor(*m_actor, *m_viewport));
}

bool LitTextEdit::IsOverText(const QPoint& pixel) const {
    const auto place = FindPlaceAt(pixel);
    return place && place->m_box.contains(pixel);
}

// The end is queued because validating changes the document, which must not happen in the middle
// of a picture. If several pictures queue it, the later calls find the edit over and return.
void LitTextEdit::Draw() {
    if (!m_actor->IsDisplayed() || m_actor->GetEffectiveAlpha() == 0) {
        // Another view or time is shown. Nobody types into what isn't seen.
        QMetaObject::invokeMethod(this, &LitTextEdit::ValidateTextEdit, Qt::QueuedConnection);
        return;
    }
    if (!m_actor->IsEditing()) return; // a pause
    FollowDocument();
    if (!UpdateLayout()) return;
    const LitFlatDrawing flat(true);
    m_editor.DrawEditSelection();
    m_editor.DrawComposition();
    if (m_bCaretOn) m_editor.DrawCaret();
}

// Mouse

bool LitTextEdit::OnLButtonDown(const LitMouse& mouse) {
    if (!IsOverText(mouse.m_point)) {
        // Who pulls a line out of the label finds it where it is seen.
        {
            const LitLensLook look(*m_viewport, mouse.m_point);
            m_bStaysInWindow |= LitEditedDrawable::IsOverIcon(*m_actor, *m_viewport, mouse.m_point);
        }
        ValidateTextEdit();
        return false;
    }
    CompleteComposition();
    // Kept for the whole drag: moves and the release look up the layout from this pixel, so a
    // selection begun in the lens doesn't jump to the window's layout when the pointer leaves it.
    m_selectionStart = mouse.m_point;
    SetLayout(FindPlaceAt(m_selectionStart));
    m_editor.OnLButtonDown(mouse.m_point, mouse.m_keys);
    m_bSelecting = true;
    ShowEditor();
    return true;
}

bool LitTextEdit::OnMouseMove(const LitMouse& mouse) {
    // Also ends a selection whose release never arrived here.
    m_bSelecting = m_bSelecting && mouse.m_buttons & Qt::LeftButton;
    if (!m_bSelecting || !SetLayout(FindPlaceAt(m_selectionStart))) return false;
    m_editor.SetCaretFromPoint(mouse.m_point);
    ShowEditor();
    return true;
}

bool LitTextEdit::OnLButtonUp(const LitMouse& mouse) {
    if (!std::exchange(m_bSelecting, false)) return false;
    if (SetLayout(FindPlaceAt(m_selectionStart))) m_editor.SetCaretFromPoint(mouse.m_point);
    ShowEditor();
    return true;
}

// Keys and commands

bool LitTextEdit::OnKeyDown(int key) {
    if (IsModifierKey(key)) return false;
    if (m_nEndKey) return true;
    const Qt::KeyboardModifiers keys = m_viewport->GetKeys();
    // The keypad's Enter counts as Return. With Ctrl or Shift the key goes to the editor instead.
    const bool validates = m_actor->IsValidateKey(key == Qt::Key_Enter ? Qt::Key_Return : key) &&
                           !(keys & (Qt::ControlModifier | Qt::ShiftModifier));
    if (validates || m_actor->IsCancelKey(key)) {
        m_nEndKey = key;
        return true;
    }
    m_editor.OnKeyDown(key, keys);
    ShowEditor();
    return true;
}

bool LitTextEdit::OnKeyUp(int key) {
    if (!m_nEndKey || key != m_nEndKey) return true;
    // A new label is open for typing while its tool goes on: without a new text, Escape ends both.
    const CLitQueryManager* const tools = m_actor->GetVornic()->GetQueryManager();
    // Worked out before validating, which changes the texts and the step compared here.
    const bool isForTool = m_actor->IsCancelKey(key) && !m_pushed &&
                           m_editor.GetText() == m_firstText && tools && tools->HasActiveQuery();
    ValidateTextEdit();
    return !isForTool;
}

bool LitTextEdit::OnChar(const QString& text) {
    // Also swallows the character that belongs to the end key itself.
    if (m_nEndKey || !LitIsTypedWith(m_viewport->GetKeys())) return true;
    m_editor.OnChar(text);
    ShowEditor();
    return true;
}

// The steps that are done come first in the history, so with 5 done, index 5 is the next redo.
// Zero stands for none.
std::uint64_t LitTextEdit::GetNextRedo() const {
    const CLitCommandManager& history = *m_actor->GetVornic()->GetCommandManager();
    return history.CanRedo() ? history.GetHistory()[history.GetDoneCount()]->GetNumber() : 0;
}

// Redo is refused to the editor when the document's next redo differs from the one noted at the
// last undo in the editor: the document was then undone later and goes first.
bool LitTextEdit::IsCommandEnabled(LitEditCommand command) const {
    // What was undone last is redone first.
    const std::uint64_t next = GetNextRedo();
    if (command == LitEditCommand::LIT_REDO && next != 0 && next != m_nRedoBefore) return false;
    return m_editor.IsCommandEnabled(command);
}

void LitTextEdit::OnCommand(LitEditCommand command) {
    // Noted before the editor undoes anything, for the comparison in IsCommandEnabled.
    if (command == LitEditCommand::LIT_UNDO) m_nRedoBefore = GetNextRedo();
    m_editor.OnCommand(command);
    ShowEditor();
}

// The window

void LitTextEdit::CompleteComposition() {
    if (!m_editor.IsComposing()) return;
    // An input method that does commit sends its text at once.
    QGuiApplication::inputMethod()->commit();
    m_editor.CompleteComposition();
}

void LitTextEdit::AnswerQuery(QInputMethodQueryEvent& query) {
    // The caret's rectangle depends on the layout, which may be out of date since the last
    // picture.
    UpdateLayout();
    // The caret is measured in device pixels, while Qt expects window units: at a ratio of 2, a
    // caret at (300, 120) with height 40 is reported at (150, 60) with height 20.
    const double ratio = m_viewport->GetPixelRatio();
    const QRectF caret = m_editor.GetCaretRect();
    query.setValue(Qt::ImEnabled, true);
    query.setValue(Qt::ImHints, int(Qt::ImhMultiLine));
    query.setValue(Qt::ImCursorRectangle,
                   QRectF(caret.topLeft() / ratio, QSizeF(1, caret.height() / ratio)));
    query.setValue(Qt::ImSurroundingText, m_editor.GetText());
    query.setValue(Qt::ImCursorPosition, m_editor.GetCaret());
    query.setValue(Qt::ImAnchorPosition, m_editor.GetAnchor());
    query.setValue(Qt::ImCurrentSelection, m_editor.GetSelectedText());
}

// Accepting a ShortcutOverride makes Qt deliver the key as an ordinary key press instead of
// triggering a shortcut. Events not handled here go on to the window unchanged.
bool LitTextEdit::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
    case QEvent::ShortcutOverride:
        if (!IsEditorKey(*static_cast<QKeyEvent*>(event))) return false;
        break;
    case QEvent::InputMethodQuery:
        AnswerQuery(*static_cast<QInputMethodQueryEvent*>(event));
        break;
    case QEvent::InputMethod:
        m_editor.OnComposition(*static_cast<QInputMethodEvent*>(event));
        ShowEditor();
        break;
    default:
        return false;
    }
    event->accept();
    return true;
}
