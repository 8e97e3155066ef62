/*
 * Puts finished camera and sheet changes on the undo stack. Record and RecordSheet are given the
 * state from before, take the present one as the end, go back to the start and push a command that
 * brings the end about again. Move brackets one change: its constructor closes what is still open
 * and notes view and sheet, its destructor records both. NoteSheet and RecordSheetMove do the same
 * for sheet changes by hand, with the start kept in m_sheet.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Input.h"
#include "platform/Prompts.h"

#include <QGuiApplication>

// Camera moves as steps to undo.

namespace {

CLitNavigator::Sheet GetSheet(const CLitViewport* viewport) {
    if (!viewport || !LitShowsPaper(*viewport)) return {};
    return {viewport->GetZoom(), viewport->GetPan(), true};
}

// Hidden or shown meanwhile, it stays so.
void SetSheet(CLitViewport& viewport, const CLitNavigator::Sheet& sheet) {
    const CLitNavigator::Sheet present = GetSheet(&viewport);
    // A sheet that is out of sight on either side has no zoom or pan worth restoring, so nothing
    // is touched then.
    if (present == sheet || !present.m_bShown || !sheet.m_bShown) return;
    viewport.SetZoom(sheet.m_fZoom, false);
    viewport.SetPan(sheet.m_pan);
}

// Holds the sheet to set and the one it replaces. Swap exchanges the two, so that the same Apply
// serves both directions: from zoom 1 to 2, m_sheet holds 2 at first and 1 after a Swap.
class ChangeSheet : public CLitCommand {
public:
    /// It may be what brings the sheet into sight.
    ChangeSheet(CLitViewport& viewport, const CLitNavigator::Sheet& sheet, bool appears)
        : m_viewport(&viewport), m_bAppears(appears), m_sheet(sheet) {}

    std::size_t GetObjectSize() const override { return sizeof(ChangeSheet); }
    bool IsEdit() const override { return false; }
    bool KeepsRedo() const override { return true; }
    bool Apply() override {
        // Must come before SetSheet, which does nothing while the paper is hidden.
        if (m_bAppears) LitSetPaperShown(m_sheet.m_bShown);
        SetSheet(*m_viewport, m_sheet);
        return true;
    }
    bool Swap() override {
        std::swap(m_sheet, m_before);
        return true;
    }
    void Capture() override { m_before = GetSheet(m_viewport.get()); }

private:
    const LitRef<CLitViewport> m_viewport;
    // True if the step began with the paper hidden. Otherwise Apply leaves the visibility as it
    // finds it.
    const bool m_bAppears;
    CLitNavigator::Sheet m_sheet;
    CLitNavigator::Sheet m_before;
};

/// Redone, the view is the user's own again.
class ChangeView final : public CLitCmdChangePropertyMap {
public:
    ChangeView(CLitPropertyManager* manager, CLitNavigator& navigator, bool look)
        : CLitCmdChangePropertyMap(manager), m_navigator(&navigator), m_bLook(look) {}

    std::size_t GetObjectSize() const override { return sizeof(ChangeView); }

protected:
    // The look flag is not among the properties, so it is put into the view after the base class
    // has written them. Without a camera the properties are all that is set.
    void SetValues(CLitPropertyManager& manager) override {
        CLitCmdChangePropertyMap::SetValues(manager);
        if (!m_navigator->GetCamera()) return;
        CLitNavigator::View view = m_navigator->GetView();
        view.m_bLook = m_bLook;
        m_navigator->SetView(view);
    }

private:
    const LitRef<CLitNavigator> m_navigator;
    const bool m_bLook;
};

} // namespace

CLitNavigator::Move::Move(CLitNavigator& navigator)
    : m_navigator(&navigator),
      m_sheet(GetSheet(navigator.m_pViewport)),
      m_bKeptGliding(navigator.m_bKeepGliding) {
    // Ends a running wheel series, coasting or drag part as a step of its own, so that m_start
    // below belongs to this move alone.
    navigator.RecordMove();
    navigator.m_bMoving = true;
    m_start = navigator.GetView();
    if (QGuiApplication::keyboardModifiers() & (Qt::ControlModifier | Qt::ShiftModifier))
        navigator.m_bKeepGliding = true;
}

CLitNavigator::Move::~Move() {
    // The flags go back before the early return, so they are restored even if viewport or camera
    // is gone.
    m_navigator->m_bKeepGliding = m_bKeptGliding;
    m_navigator->m_bMoving = false;
    // Drops a start noted inside the bracket. The one held by this object is older and covers it.
    m_navigator->m_start.reset();
    CLitViewport* const viewport = m_navigator->m_pViewport;
    if (!viewport || !m_navigator->m_camera) return;
    if (platform::takeEscape()) {
        SetSheet(*viewport, m_sheet);
        m_navigator->SetView(m_start);
        viewport->Redraw();
    }
    // The sheet's step is chained only if the camera moved too; otherwise there is no camera step
    // for it to follow.
    const bool moves = !m_navigator->GetView().LooksLike(m_start);
    m_navigator->Record(m_start);
    m_navigator->RecordSheet(m_sheet, moves);
}

void CLitNavigator::RecordMove() {
    // It is the user's, also where a script's call is what ends it.
    const platform::TypedWork own;
    CancelInteraction();
    // With a button held, CancelInteraction leaves m_start set. The part of the drag so far
    // becomes one step here, and the next BeginMove notes a new start for the rest.
    if (m_start) Record(*std::exchange(m_start, {}));
}

void CLitNavigator::Record(const View& start) {
    CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    if (!core || !core->GetCommandManager() || !m_camera) return;
    View end = GetView();
    if (end.LooksLike(start)) return;
    // The look flag is forced on when both views have the same projection. A change from
    // perspective to orthographic keeps the flag as GetView gave it.
    end.m_bLook |= end.m_bPerspective == start.m_bPerspective;
    // With a linked camera actor the view is stored there, and no command is built here.
    if (m_bCameraActorLinked)
        return CLitUICommands(m_pViewport, core).StoreCameraInCameraActor(false);

    const auto values = LitMake<CLitPropertySet>();
    CLitModifierList modifiers;
    // Another kind of projection takes the place of what the former one showed.
    AppendCameraModifiers(modifiers, start.m_bPerspective != end.m_bPerspective);
    modifiers.push_back(MakeFlySpeedModifier());
    for (const LitRef<CLitIModifier>& modifier : modifiers) {
        modifier->GetProperty()->SetChanged(true);
        values->SetProperty(modifier->GetProperty());
    }
    const auto command = LitMake<ChangeView>(core->GetPropertyManager(), *this, end.m_bLook);
    command->GetMap().SetObjectSet(this, values);
    command->SetEdit(false);

    // The command takes down where the camera was, then brings it to where it is. Nobody sees it.
    SetView(start);
    CenterTarget();
    CLitKKeyframer* const keyframer = core->GetKeyframer();
    const bool recording = keyframer && keyframer->IsAutoKey();
    // Auto key is on just for the push and then returns to what it was.
    if (keyframer) keyframer->SetAutoKey(true);
    core->GetCommandManager()->PushCommand(command);
    if (keyframer) keyframer->SetAutoKey(recording);
    SetView(end); // with the pivot of a drag that goes on
}

// Needs a viewport. Equal sheets leave no step, so calling it twice for one change does no harm.
void CLitNavigator::RecordSheet(const Sheet& start, bool chained) {
    const CLitVornic* const core = m_pViewport->GetVornic();
    const Sheet end = GetSheet(m_pViewport);
    if (!core || !core->GetCommandManager() || end == start) return;
    const auto command = LitMake<ChangeSheet>(*m_pViewport, end, !start.m_bShown);
    command->SetChained(chained);
    // As above.
    if (!start.m_bShown) LitSetPaperShown(false);
    // Has no effect if the start was hidden; hiding the paper above was then the whole way back.
    SetSheet(*m_pViewport, start);
    core->GetCommandManager()->PushCommand(command);
}

void CLitNavigator::NoteSheet() { m_sheet = GetSheet(m_pViewport); }

// What has been done with the wheel or a drag.
void CLitNavigator::RecordSheetMove() {
    // The sheet is noted again even if nothing was recorded, so the next step starts from here.
    if (LitShowsPaper(*m_pViewport)) RecordSheet(m_sheet, false);
    NoteSheet();
}
