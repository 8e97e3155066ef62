/*
 * Turns mouse events into drags and clicks on the lens, and these into commands that can be
 * undone. A press finds the handle, remembers the state of the lens and chooses a kind of drag;
 * moves write straight into the lens, so that it follows the pointer. On release CommitDrag copies
 * the new values into a command, puts the old ones back and pushes the command if anything
 * differs. A handle without a drag counts as a button, clicked when the release hits it again. A
 * new lens starts in the middle of a place drag, without a press.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/history/LitObjectState.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/paper/lens/LitLensVisit.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

#include <QLineF>

#include <algorithm>
#include <cmath>

namespace {

constexpr int CURSOR_OVER_LENS = 11001;
/// In pixels of an ordinary screen: the handles of a smaller lens lie on one another.
constexpr double SMALLEST_DRAGGED_RADIUS = 15;

// Puts a wanted value into the map under the property's key. The object itself keeps its value
// until a command applies the map.
template <class Property>
void SetLensValue(CLitPropertyMap& map, CLitModifiable& object, QStringView key,
                  const typename Property::ValueType& value) {
    const auto property = LitMake<Property>(key);
    property->SetValue(value);
    map.SetProperty(&object, property);
}

// Copies the values that the object has now into the map, so this must run before they are put
// back.
void AddPresentValues(CLitPropertyMap& map, CLitModifiable& object,
                      std::initializer_list<QStringView> keys) {
    for (const QStringView key : keys)
        map.SetProperty(&object, object.GetPropertyById(CLitPropIDServer::Instance().GetID(key)));
}

// True when applying the map would change nothing, which includes an empty map. A property that
// the object doesn't have counts as a difference.
bool HasPresentValues(const CLitPropertyMap& map) {
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : map.GetObjectSets()) {
        set->GetProperties(values);
        for (const CLitProperty* const value : values)
            if (const auto present = object->GetPropertyById(value->GetNameID());
                !present || !LitObjectState::HaveSameValue(*value, *present))
                return false;
        values.clear();
    }
    return true;
}

} // namespace

// Apart from ending the drag and the hover, this fills the map and leaves the lens alone. The drag
// has to end, or a new lens would go on following the pointer away from the place given here.
void CLitDigger::PrepareOpening(const QPoint& mouse, CLitPropertyMap& map) {
    constexpr float FAINT_ZOOM = 0.1f, USUAL_ZOOM = 0.5f;
    CancelDrag();
    m_pHovered = nullptr;
    CLitDigRenderer& zoom = *m_renderers[LIT_BUTTON_ZOOM];
    const QPointF place = ToPaper(mouse);
    SetLensValue<CLitPropEnum>(map, *this, u"Digger.Renderer", LIT_BUTTON_ZOOM);
    // A zoom below 0.1 would hardly show: 0.05 opens at 0.5, while 0.3 is kept.
    SetLensValue<CLitPropNumerical<float>>(map, zoom, u"Digger.Depth",
                                           zoom.m_fDepth < FAINT_ZOOM ? USUAL_ZOOM : zoom.m_fDepth);
    for (const auto& renderer : m_renderers)
        SetLensValue<CLitPropString>(map, *renderer, u"Panel2d.Digger.ListActor", {});
    SetLensValue<CLitPropVect>(map, *this, u"Digger.Position",
                               {float(place.x()), float(place.y()), 0});
    SetLensValue<CLitProp<bool>>(map, *this, u"Digger.COIOn", false);
}

void CLitDigger::AppendPlaceInSight(CLitPropertyMap& map) {
    // A new one follows the pointer.
    if (!IsReady() || IsDragging()) return;
    const LitLensCircle circle = GetCircle();
    const QSize window = GetViewport()->GetSize();
    // The point of the window nearest to the centre tells whether any of the lens is in sight. In
    // a window of 800 by 600, a centre at (-80, 300) gives (0, 300), 80 pixels away: a radius of
    // 100 reaches it and the lens stays, one of 60 doesn't and the lens moves to the middle.
    const QPointF nearest(std::clamp(circle.m_center.x(), 0.0, double(window.width())),
                          std::clamp(circle.m_center.y(), 0.0, double(window.height())));
    if (circle.Contains(nearest)) return;
    const QPointF place = ToPaper(QRectF({}, window).center());
    SetLensValue<CLitPropVect>(map, *this, u"Digger.Position",
                               {float(place.x()), float(place.y()), 0});
}

void CLitDigger::SetCursor() {
    if (GetViewport()) GetViewport()->SetCursor(CURSOR_OVER_LENS);
}

// Where handles overlap, the order of the tests decides: the tools button, under which the others
// lie when folded, then the shown buttons, the slider, the tab and last the ring. Without tools
// the ring can still be hit, so the lens can be moved during an animation.
const CLitDigWidget* CLitDigger::HitWidget(const QPoint& point) const {
    if (!IsReady()) return nullptr;
    if (ShowTools()) {
        if (m_buttons[LIT_BUTTON_TOOLS]->HitTest(point)) return m_buttons[LIT_BUTTON_TOOLS].get();
        for (const auto& button : m_buttons)
            if (ShowsButton(button->GetKind()) && button->HitTest(point)) return button.get();
        if (m_slider.HitTest(point)) return &m_slider;
        if (m_tab.HitTest(point)) return &m_tab;
    }
    return m_ring.HitTest(point) ? &m_ring : nullptr;
}

// Capturing needs the right to annotate on top of an open fan; without an IO manager that button
// stays hidden.
bool CLitDigger::ShowsButton(LitLensButton kind) const {
    if (kind == LIT_BUTTON_TOOLS) return true;
    const CLitIOManager* const io = GetViewport()->GetVornic()->GetIOManager();
    return m_dToolsSpread > 0 &&
           (kind != LIT_BUTTON_CAPTURE ||
            (io && GetLoadSaveFlags(io->m_record, 2) & LIT_RIGHT_ANNOTATIONS));
}

void CLitDigger::Repaint() {
    GetViewport()->ShowWith([] {});
}

// Drags

CLitDigger::Drag CLitDigger::GetDragOf(const CLitDigWidget* widget) const {
    // Widgets are told apart by address. LIT_NONE doesn't mean that nothing was hit: the widget
    // stays in m_pPressed, and the release may make a click of it. While the navigator's zoom is
    // locked, the slider of the zoom renderer can't be dragged.
    if (widget == &m_ring) return Drag::LIT_PLACE;
    if (widget == &m_tab) return Drag::LIT_RADIUS;
    if (widget == m_buttons[LIT_BUTTON_LIGHT].get()) return Drag::LIT_LIGHT;
    if (widget == m_buttons[LIT_BUTTON_INTEREST].get()) return Drag::LIT_INTEREST;
    const bool zoomLocked =
        m_nRenderer == LIT_BUTTON_ZOOM && GetViewport()->GetNavigator()->IsZoomLocked();
    return widget == &m_slider && !zoomLocked ? Drag::LIT_DEPTH : Drag::LIT_NONE;
}

bool CLitDigger::OnLButtonDown(const LitMouse& mouse) {
    // A new lens is already being dragged, so the press is taken without looking for a handle, and
    // the release sets the lens down.
    if (IsDragging()) return true;
    const CLitDigWidget* const widget = m_pPressed = HitWidget(mouse.m_point);
    if (!widget) return false;
    m_drag = GetDragOf(widget);
    // Keeps the centre from jumping to the pointer. With the centre at (200, 200) and a press at
    // (200, 150) the grip is (0, 50); moving to (230, 150) then puts the centre at (230, 200).
    m_grip = GetCircle().m_center - mouse.m_point;
    // TakeBackDrag returns to this, both when a drag is given up and when it is committed.
    m_dragStart = SaveState();
    m_dTabStart = m_tab.m_dStartAngle;
    return true;
}

bool CLitDigger::OnMouseMove(const LitMouse& mouse) {
    if (!IsReady()) return false;
    // The release may have gone to another window. A new lens follows the pointer without a press.
    if (!(mouse.m_buttons & Qt::LeftButton) && std::exchange(m_pPressed, nullptr)) CommitDrag();
    if (!IsDragging()) {
        const CLitDigWidget* const widget = HitWidget(mouse.m_point);
        // Repaints when the hovered widget changes, not at each move.
        if (std::exchange(m_pHovered, widget) != widget) Repaint();
        return widget;
    }
    m_pHovered = nullptr;
    CLitViewport& viewport = *GetViewport();
    // A hand that trembles on a button means a click.
    const bool isOnButton = m_drag == Drag::LIT_LIGHT || m_drag == Drag::LIT_INTEREST;
    // The move is consumed but changes nothing, so CommitDrag will find the values of the press.
    if (isOnButton && viewport.IsWithinClick(viewport.GetPressPoint(), mouse.m_point)) return true;
    DragTo(mouse.m_point);
    // With frame buffers the lens picture alone is taken anew and the viewport's is shown again;
    // without them the picture comes from the window, which takes a whole frame.
    if (viewport.GetRenderContext()->UsesFrameBuffers()) {
        m_bPictureStale = true;
        viewport.Redraw(LIT_REDRAW_REPAINT);
    } else {
        viewport.DrawSoon();
    }
    return true;
}

// Changes the lens directly and records nothing; undoing is left to CommitDrag and TakeBackDrag.
void CLitDigger::DragTo(const QPoint& point) {
    const LitLensCircle circle = GetCircle();
    CLitDigRenderer& renderer = GetCurrentRenderer();
    switch (m_drag) {
    case Drag::LIT_PLACE:
        return SetPosition(ToPaper(point + m_grip), false);
    case Drag::LIT_RADIUS: {
        // However it lies, a larger one could cover the whole view, and its handles with it.
        const QSize window = GetViewport()->GetSize();
        const double largest = std::max(window.width(), window.height()) / 2.0;
        // In a window of 1600 by 900 the radius ends at 800 pixels. The lower limit is applied
        // last and wins in a tiny window; at a pixel ratio of 2 it is 30 device pixels.
        const double pixels = std::max(std::min(QLineF(circle.m_center, point).length(), largest),
                                       SMALLEST_DRAGGED_RADIUS * circle.m_dPixelRatio);
        // Half the span is taken off so that the middle of the tab, not its start, lies under the
        // pointer.
        m_tab.m_dStartAngle = circle.GetAngle(point) - CLitDigWgtRay::SPAN / 2;
        return SetRadius(float(CLitPaperOutputManager::ScreenToPaperLength(GetViewport(), pixels)));
    }
    case Drag::LIT_DEPTH:
        renderer.m_fDepth = m_slider.GetDepthAt(point);
        return;
    case Drag::LIT_LIGHT: {
        // On a half ball that fills the lens; beside it the light goes out.
        const QPointF unit = circle.ToLocal(point) / circle.GetLocalRadius();
        // What is left for the height on a ball of radius 1. At (0.6, 0) the rest is 0.64 and the
        // light stands at height 0.8; at (1.2, 0) it is -0.44, so the light goes off and keeps its
        // last position.
        const double rest = 1 - QPointF::dotProduct(unit, unit);
        renderer.m_bLightOn = rest >= 0;
        if (rest >= 0)
            renderer.m_lightPosition = {float(unit.x()), float(unit.y()), float(std::sqrt(rest))};
        return;
    }
    case Drag::LIT_INTEREST:
        return ReadInterestAt(point);
    case Drag::LIT_NONE:
        return;
    }
}

// Ends the drag and restores just the values that its kind can have changed. CommitDrag calls it
// too, after copying the new values.
void CLitDigger::TakeBackDrag() {
    if (IsDragging()) GetViewport()->Redraw();
    CLitDigRenderer& renderer = GetCurrentRenderer();
    switch (std::exchange(m_drag, Drag::LIT_NONE)) {
    case Drag::LIT_PLACE:
        return Place(m_dragStart.m_position);
    case Drag::LIT_RADIUS:
        m_tab.m_dStartAngle = m_dTabStart;
        return SetRadius(m_dragStart.m_fRadius);
    case Drag::LIT_DEPTH:
        renderer.m_fDepth = m_dragStart.m_fDepth;
        return;
    case Drag::LIT_LIGHT:
        renderer.m_lightPosition = m_dragStart.m_lightPosition;
        renderer.m_bLightOn = m_dragStart.m_bLightOn;
        return;
    case Drag::LIT_INTEREST:
        m_interest = m_dragStart.m_interest;
        m_bInterestOn = m_dragStart.m_bInterestOn;
        return;
    case Drag::LIT_NONE:
        return;
    }
}

// While the lens is open over a picture, its changes are made as steps of that visit; otherwise as
// ordinary property changes that aren't marked as edits.
LitRef<CLitCmdChangePropertyMap> CLitDigger::MakeStep() {
    CLitPropertyManager* const properties = GetViewport()->GetVornic()->GetPropertyManager();
    if (GetSourceWidget()) return LitMake<LitLensVisitChange>(*this, properties);
    const auto command = LitMake<CLitCmdChangePropertyMap>(properties);
    command->SetEdit(false);
    return command;
}

// The values go back to those at the press, which the command then keeps for Undo.
void CLitDigger::CommitDrag() {
    CLitVornic& core = *GetViewport()->GetVornic();
    const LitRef<CLitCmdChangePropertyMap> command = MakeStep();
    CLitPropertyMap& map = command->GetMap();
    switch (m_drag) {
    case Drag::LIT_PLACE:
        AddPresentValues(map, *this, {u"Digger.Position"});
        break;
    case Drag::LIT_RADIUS:
        // TakeBackDrag would turn the tab back to the angle at the press; overwriting that angle
        // first leaves the tab where it was dropped.
        m_dTabStart = m_tab.m_dStartAngle; // stays there
        AddPresentValues(map, *this, {u"Digger.Radius"});
        break;
    case Drag::LIT_DEPTH:
        AddPresentValues(map, GetCurrentRenderer(), {u"Digger.Depth"});
        break;
    case Drag::LIT_LIGHT:
        AddPresentValues(map, GetCurrentRenderer(), {u"Digger.LightPos", u"Digger.LightOn"});
        break;
    case Drag::LIT_INTEREST: {
        // A mere click, or nothing lay there.
        if (m_interest == m_dragStart.m_interest) return TakeBackDrag();
        // Dropped inside the lens, it is given up.
        const std::optional<QPointF> pixel = MakeView().Project(m_interest);
        // Decided while the drag is still on, since MakeView and the map both depend on it: the
        // flag must be final before it is copied below. A point that can't be projected is given
        // up as well.
        m_bInterestOn = pixel && !GetCircle().Contains(*pixel);
        AddPresentValues(map, *this, {u"Digger.COIPos", u"Digger.COIOn"});
        break;
    }
    case Drag::LIT_NONE:
        // Reached when a plain button was pressed and the release was missed: there is nothing to
        // commit, and the click is dropped.
        return;
    }
    // Must come after the values are copied and before they are compared. The lens then has its
    // old values again, so a difference from the map means a real change.
    TakeBackDrag();
    // A mere click is no step.
    if (!HasPresentValues(map)) core.GetCommandManager()->PushCommand(command);
    GetViewport()->Redraw();
}

// Buttons

bool CLitDigger::OnLButtonUp(const LitMouse& mouse) {
    if (!IsReady()) return false;
    const CLitDigWidget* const pressed = std::exchange(m_pPressed, nullptr);
    if (IsDragging()) return CommitDrag(), true;
    const auto* const button = dynamic_cast<const CLitDigPushButton*>(pressed);
    // Sliding off a button before the release cancels the click, as does a press on something that
    // isn't a push button.
    return button && button == HitWidget(mouse.m_point) && ClickButton(button->GetKind());
}

bool CLitDigger::ClickButton(LitLensButton kind) {
    if (kind == LIT_BUTTON_CAPTURE) return CaptureToImageWidget();
    // Anything but a wholly folded fan folds up.
    if (kind == LIT_BUTTON_TOOLS) return AnimateTools(m_dToolsSpread == 0), true;
    CLitVornic& core = *GetViewport()->GetVornic();
    if (kind == LIT_BUTTON_LOCK) {
        ToggleLock();
    } else if (kind < RENDERER_COUNT && kind != m_nRenderer) {
        const LitRef<CLitCmdChangePropertyMap> command = MakeStep();
        SetLensValue<CLitPropEnum>(command->GetMap(), *this, u"Digger.Renderer", kind);
        // The step also holds the depth that the chosen renderer has now. A click on the renderer
        // already in use makes no step.
        AddPresentValues(command->GetMap(), *m_renderers[kind], {u"Digger.Depth"});
        core.GetCommandManager()->PushCommand(command);
    }
    GetViewport()->Redraw();
    return true;
}

void CLitDigger::ToggleLock() {
    CLitDigRenderer& renderer = GetCurrentRenderer();
    // That of a picture belongs to the picture.
    const CLitVornic& core = *GetViewport()->GetVornic();
    // Noted before the lock changes, so that the view can keep the renderer's former state. This
    // takes a number from the command manager but pushes no command.
    if (CLitView* const shown = core.GetCurrentView(); shown && !HasTarget())
        shown->m_changes.Note(renderer, core.GetCommandManager()->TakeNumber());
    if (renderer.HasLockedActors()) return renderer.ClearLockedActors();
    // Locks the actors that the lens holds at this moment; a second click releases them.
    renderer.SetLockedActors(CollectLensActors(MakeView(), renderer.NeedsRayOrder()));
    // The clip plane also keeps the camera's present direction along with its actors.
    if (&renderer == &GetClipPlaneRenderer())
        GetClipPlaneRenderer().LockDirection(*GetViewport()->GetCamera());
}

// In 8 frames the spread goes from 1/8 to 1, or from 7/8 down to 0; with a single frame it jumps.
// It ends on exactly 0 or 1, which matters because the fan counts as folded only at 0. The loop
// finishes before the click returns.
void CLitDigger::AnimateTools(bool expand) {
    const int frames = CLitPreferences::GetInstance().GetHardwareSupportAuxBuffer() ? 8 : 1;
    for (int frame = 1; frame <= frames; ++frame) {
        m_dToolsSpread = double(expand ? frame : frames - frame) / frames;
        Repaint();
    }
}
