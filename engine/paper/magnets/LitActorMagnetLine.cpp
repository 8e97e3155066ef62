/*
 * Lets an author drag, stretch and snap a guide on the sheet and takes the magnets attached to it
 * along. The ends and the magnetism live in the drawable, while the actor adds handles, properties
 * and the state of a drag. BeginDrag opens a drag, each move first restores the starting ends and
 * then sets new ones, and EndDrag either writes the result to a property map or drops it. While
 * the line is active, the aligner registers the magnets it is about to move through AttachMagnet,
 * so that EndDrag can put them back.
 */
#include "engine/paper/magnets/LitActorMagnetLine.h"

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "engine/paper/LitIMagnet.h"
#include "engine/paper/magnets/LitMagnetAligner.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>

namespace {

// Nothing refers to this object by name: constructing it during static initialisation is what
// registers the pair, so it has to stay.
const LitWidgetRegistrar<CLitActorMagnetLine, CLitDrawMagnetLine> s_magnetLines{
    "CLitActorMagnetLine"};

enum MagnetLabel : std::int32_t {
    MAGNET_LABEL_LENGTH = 11035,
    MAGNET_LABEL_MAGNET = 11644,
    MAGNET_LABEL_SPACING = 11645,
    MAGNET_LABEL_CUSTOM = 11646,
    MAGNET_LABEL_UNIFORM = 11647
};

// The table, the drag transaction and KeepFollower must name the same properties, hence the shared
// keys. The last one says LineWidth but carries the distance between the ends.
constexpr QStringView MAGNET_POINT_A = u"ActorMagnetLine.pntA",
                      MAGNET_POINT_B = u"ActorMagnetLine.pntB",
                      MAGNET_LENGTH = u"ActorMagnetLine.LineWidth";

const LitPropertyTable<CLitActorMagnetLine>& GetMagnetLineProperties() {
    // Built on the first call and shared by the lines. The entries hold member functions rather
    // than an object, so the line is passed in with each use.
    static const auto properties = [] {
        using Line = CLitActorMagnetLine;
        const LitPropertyLook hidden{.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE};
        const auto look = [](MagnetLabel label) {
            return LitPropertyLook{.m_nLabel = label, .m_nOff = LIT_PROP_ANIMATABLE};
        };
        LitPropertyTable<Line> table;
        table.AddMaker(u"Actor.Name", [](Line& line) { return line.MakeNameModifier(); });
        table.AddList(&Line::AppendAnchorModifiers);
        table.Add(MakePropertyPrototype<CLitPropVect>(MAGNET_POINT_A, hidden), &Line::GetPointA,
                  &Line::SetPointA);
        table.Add(MakePropertyPrototype<CLitPropVect>(MAGNET_POINT_B, hidden), &Line::GetPointB,
                  &Line::SetPointB);
        table.Add(MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Millimetre>(
                      MAGNET_LENGTH, look(MAGNET_LABEL_LENGTH)),
                  &Line::GetLineLength, &Line::SetLineLength);
        table.Add(MakePropertyPrototype<CLitProp<bool>>(u"ActorMagnetLine.Magnetism",
                                                        look(MAGNET_LABEL_MAGNET)),
                  &Line::HasMagnetism, &Line::SetMagnetism);
        // The labels stand in the order of LitMagnetSpacing: custom is 0, uniform is 1. Reordering
        // one without the other would swap the meaning of the choice.
        table.Add(MakeChoicePrototype(u"ActorMagnetLine.AlignmentMode", look(MAGNET_LABEL_SPACING),
                                      {MAGNET_LABEL_CUSTOM, MAGNET_LABEL_UNIFORM}),
                  &Line::GetAlignmentMode, &Line::SetAlignmentMode);
        return table;
    }();
    return properties;
}

/// The length follows from the ends, and they from the length: who changes one has changed the
/// other at rest.
void KeepFollower(CLitActorMagnetLine& line, QStringView key) {
    const CLitVornic* const core = line.GetVornic();
    const CLitCommandManager* const commands = core ? core->GetCommandManager() : nullptr;
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    // Only an executing command touches the neutral value, and only where the line already has
    // one. The interim ends that a drag sets outside a command leave it alone.
    if (commands && commands->IsExecuting() && line.HasNeutralProperty(id))
        line.AddNeutralProperty(id);
}

// End A has two handles, the square on it and the triangle beyond it; any other id is taken for
// end B.
bool IsHandleOfEndA(std::int32_t id) { return id == LIT_HANDLE_END_A || id == LIT_HANDLE_SLIDE_A; }

void SetDimmedAlpha(CLitActor& actor, std::uint8_t alpha) {
    const auto property = LitMake<CLitPropUChar>(u"Actor.Alpha");
    property->SetValue(alpha);
    actor.SetAlpha(property.get());
}

} // namespace

// It is picked where it draws.
CLitActorMagnetLine::CLitActorMagnetLine(CLitVornic* core) : CLit2dWidget(core) {
    SetPickable(true);
    SetScreenPicked(false);
}

CLitActorMagnetLine::~CLitActorMagnetLine() = default;

CLitActorMagnetLine* CLitActorMagnetLine::Clone() const {
    auto* const copy = CloneAs<CLitActorMagnetLine>();
    // The spacing is the one setting kept in the actor itself, so it is copied by hand. The drag,
    // the attached magnets and the dimmed actors belong to the original and aren't copied here.
    copy->m_nAlignmentMode = m_nAlignmentMode;
    return copy;
}

// Only the first drawable is looked at. The result is null before there is one or when it has
// another type, so callers check it before use.
CLitDrawMagnetLine* CLitActorMagnetLine::GetDrawMagnetLine() const {
    return GetDrawables().empty() ? nullptr
                                  : dynamic_cast<CLitDrawMagnetLine*>(GetDrawables().front().get());
}

void CLitActorMagnetLine::SetGeode(sglNode* node) {
    CLit2dWidget::SetGeode(node);
    // The base class has to take the node first, because the drawable is found through it. Without
    // a drawable there are no ends to put handles on.
    if (!GetDrawMagnetLine()) return;
    // Relies on the four ids being consecutive, 1000 to 1003, with the two end handles before the
    // two sliding ones. Other methods tell the kinds apart by the same comparison with
    // LIT_HANDLE_SLIDE_A.
    for (std::int32_t id = LIT_HANDLE_END_A; id <= LIT_HANDLE_SLIDE_B; ++id) {
        const auto handle = LitMake<CLitAnchor2D>();
        handle->m_nId = id;
        handle->m_nShape = id < LIT_HANDLE_SLIDE_A ? LIT_ANCHOR_SQUARE : LIT_ANCHOR_TRIANGLE;
        handle->m_bDraggable = true;
        handle->m_bVisible = !m_pVornic || m_pVornic->IsAuthoringMode();
        AddAnchor(handle.get());
    }
    UpdateHandles();
}

// The ends

sglVec3f CLitActorMagnetLine::GetPointA() const {
    return GetDrawMagnetLine() ? GetDrawMagnetLine()->m_pointA : sglVec3f();
}

sglVec3f CLitActorMagnetLine::GetPointB() const {
    return GetDrawMagnetLine() ? GetDrawMagnetLine()->m_pointB : sglVec3f();
}

void CLitActorMagnetLine::SetPointA(const sglVec3f& point) {
    if (GetDrawMagnetLine()) GetDrawMagnetLine()->m_pointA = point;
    // Comes after the end is stored, since the length is computed from both ends and would
    // otherwise still be the old one.
    KeepFollower(*this, MAGNET_LENGTH);
    UpdateHandles();
}

void CLitActorMagnetLine::SetPointB(const sglVec3f& point) {
    if (GetDrawMagnetLine()) GetDrawMagnetLine()->m_pointB = point;
    KeepFollower(*this, MAGNET_LENGTH);
    UpdateHandles();
}

void CLitActorMagnetLine::SetLineLength(float length) {
    const float present = GetLineLength();
    // A line without length has no direction to grow in and would divide by zero, so it stays as
    // it is. Otherwise B is scaled away from A: with A at (10, 0), B at (50, 0) and a new length
    // of 60, the factor is 60 / 40 = 1.5 and B goes to (70, 0).
    if (present > 0 && length != present)
        SetPointB(GetPointA() + (GetPointB() - GetPointA()) * (length / present));
    // SetPointB has dealt with the length as follower of the end; here the end is the follower of
    // the length.
    KeepFollower(*this, MAGNET_POINT_B);
    InvalidateAlignment();
}

QLineF CLitActorMagnetLine::GetScreenLine() const {
    return GetDrawMagnetLine() ? GetDrawMagnetLine()->ComputeScreenEnds(GetViewport()) : QLineF();
}

QPointF CLitActorMagnetLine::SnapEnd(const QPointF& moved, const QPointF& fixed) {
    constexpr double REACH = 5;
    const QPointF way = moved - fixed;
    // The tests run in order, so horizontal wins over vertical and both win over diagonal. A way
    // of (3, 4) passes all three and becomes horizontal.
    if (std::abs(way.y()) < REACH) return {moved.x(), fixed.y()};
    if (std::abs(way.x()) < REACH) return {fixed.x(), moved.y()};
    // Keeps x and gives y the same distance, with the sign it had. From a fixed end at (0, 0), a
    // moved end at (50, -47) differs by 3 and becomes (50, -50).
    if (std::abs(std::abs(way.x()) - std::abs(way.y())) < REACH)
        return {moved.x(), fixed.y() + std::copysign(way.x(), way.y())};
    return moved;
}

// Magnets

CLitMagnetAligner* CLitActorMagnetLine::GetAligner() const {
    return m_pVornic ? m_pVornic->GetMagnetAligner() : nullptr;
}

// Needed after changes made at rest: the aligner skips its work once it has aligned, until it is
// told that something changed.
void CLitActorMagnetLine::InvalidateAlignment() const {
    if (CLitMagnetAligner* const aligner = GetAligner()) aligner->Invalidate();
}

bool CLitActorMagnetLine::HasMagnetism() const {
    // Without a drawable the answer is true, the same as the default in LitMagnetLineData.
    return !GetDrawMagnetLine() || GetDrawMagnetLine()->m_bMagnetism;
}

void CLitActorMagnetLine::SetMagnetism(bool on) {
    if (GetDrawMagnetLine()) GetDrawMagnetLine()->m_bMagnetism = on;
    InvalidateAlignment();
}

void CLitActorMagnetLine::SetAlignmentMode(std::int32_t mode) {
    m_nAlignmentMode = mode;
    InvalidateAlignment();
}

bool CLitActorMagnetLine::IsActive() const {
    return GetDrawMagnetLine() && GetDrawMagnetLine()->m_bActive;
}

void CLitActorMagnetLine::AttachMagnet(CLitIMagnet& magnet) {
    // The aligner calls this on each pass of a drag. Saving a second time would replace the place
    // before the drag with one in the middle of it, and cancelling would then restore the wrong
    // one.
    if (std::ranges::count(m_attached, &magnet)) return;
    m_attached.push_back(&magnet);
    magnet.SaveOwnAlignment();
}

// Drawing

void CLitActorMagnetLine::DrawContent(CLitDC* dc) {
    if (!dc || !GetDrawMagnetLine() || !CLitDrawMagnetLine::IsShownIn(*dc)) return;
    GetDrawMagnetLine()->Draw(*dc);
    DrawAnchors(dc);
}

void CLitActorMagnetLine::DrawAnchors(CLitDC* dc) {
    if (!m_pVornic || m_pVornic->IsAuthoringMode()) CLit2dWidget::DrawAnchors(dc);
}

// The sliding handles stand just beyond the ends and point outwards.
void CLitActorMagnetLine::UpdateHandles() {
    // Works from the mapped ends, so it has to run again whenever an end changes; both setters of
    // the ends call it.
    const QLineF line = GetScreenLine();
    const sglVec3f direction = ToVector(line.p2() - line.p1()).normalized();
    const auto gap = float(12 * (GetViewport() ? GetViewport()->GetPixelRatio() : 1));
    for (const auto& [id, handle] : GetAnchorMap()) {
        const bool atA = IsHandleOfEndA(id);
        // The direction runs from A to B, so it is reversed at A to make both sliding handles
        // point away from the line.
        handle->m_directionU = atA ? -direction : direction;
        handle->m_directionV = ToVector(CLitDrawMagnetLine::ComputeNormal(line));
        // Square handles sit exactly on their end; sliding ones are 12 pixels further out, times
        // the pixel ratio, which makes 24 at a ratio of 2.
        handle->SetOrigin(ToVector(atA ? line.p1() : line.p2()) +
                          handle->m_directionU * (id >= LIT_HANDLE_SLIDE_A ? gap : 0));
    }
}

// Mouse

bool CLitActorMagnetLine::IntersectsScreenBox(const QRectF& box) const {
    if (!GetDrawMagnetLine() || !GetViewport()) return false;
    // Where it isn't drawn, nobody would see what a band has caught.
    if (m_pVornic && !m_pVornic->IsAuthoringMode()) return false;
    // Compares the bounding rectangle of the line, so a box beside a diagonal line can catch it
    // without touching it. The comparisons are written out because QRectF::intersects rejects
    // rectangles without width or height, which is what a vertical or horizontal line gives.
    const QRectF own = QRectF(GetScreenLine().p1(), GetScreenLine().p2()).normalized();
    return own.left() <= box.right() && box.left() <= own.right() && own.top() <= box.bottom() &&
           box.top() <= own.bottom();
}

void CLitActorMagnetLine::DimActors() {
    constexpr std::uint8_t DIMMED = 64;
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return;
    // Magnet lines, actors that are already fully transparent and magnets that can snap keep their
    // look. The opacity is noted before it is changed, as it is what RestoreDimmedActors puts
    // back.
    for (CLitActor* const actor : scene->GetActors(LitActorCategory::LIT_SPECIAL))
        if (!actor->IsMagnetLine() && actor->GetVisibilityMode() == LIT_LIVING &&
            actor->GetAlpha() && !(actor->AsMagnet() && actor->AsMagnet()->CanSnap()))
            m_dimmed.emplace_back(actor, actor->GetAlpha());
    for (const auto& [actor, alpha] : m_dimmed)
        SetDimmedAlpha(*actor, DIMMED);
}

void CLitActorMagnetLine::RestoreDimmedActors() {
    // The list is emptied in the same step, so a second call finds nothing to restore.
    for (const auto& [actor, alpha] : std::exchange(m_dimmed, {}))
        SetDimmedAlpha(*actor, alpha);
}

// Callers make sure that there is a drawable. A drag that was left open is cancelled first, or its
// dimmed opacities would be noted as the actors' own.
void CLitActorMagnetLine::BeginDrag() {
    EndDrag(nullptr);
    m_drag.Begin({MAGNET_POINT_A, MAGNET_POINT_B, MAGNET_LENGTH});
    DimActors();
    // Without an aligner the line can still be dragged, but it doesn't become active and so shows
    // neither halo nor extensions.
    if (!GetAligner()) return;
    GetDrawMagnetLine()->m_bActive = true;
    // Magnets already on the line save their place now, before the first move shifts them.
    for (CLitIMagnet* const magnet : GetAligner()->GetMagnetsOf(*this))
        AttachMagnet(*magnet);
}

// With a map the drag is committed, with null it is cancelled; without a running drag nothing
// happens, so the abort paths may call it freely.
void CLitActorMagnetLine::EndDrag(CLitPropertyMap* changes) {
    if (!m_drag.IsActive()) return;
    // Has to come before the line and magnets are put back, because the properties are read from
    // where they stand now. Align does its work here even if it has just run, since an active line
    // that catches counts as dragging.
    if (CLitMagnetAligner* const aligner = changes ? GetAligner() : nullptr) {
        // The frame of the last move may not have been drawn.
        aligner->Align();
        aligner->CollectAlignmentProperties(*this, *changes);
    }
    // End B counts even when it hasn't moved: undoing the length moves it.
    if (changes)
        changes->SetProperty(this,
                             GetMagnetLineProperties().Make(*this, MAGNET_POINT_B)->GetProperty());
    changes ? m_drag.CommitTo(*changes) : m_drag.Cancel();
    RestoreDimmedActors();
    GetDrawMagnetLine()->m_bActive = false;
    GetDrawMagnetLine()->m_nDraggedEnd = LitMagnetLineData::LIT_NO_END;
    // Emptying the list ends the hold on these magnets. They return to their saved places, and the
    // new ones remain only in the map, if there is one.
    for (CLitIMagnet* const magnet : std::exchange(m_attached, {}))
        magnet->RestoreAlignment(m_pVornic);
}

// The length is left out because it follows from the two ends.
void CLitActorMagnetLine::AppendDragModifiers(CLitModifierList& list) {
    for (const QStringView key : {MAGNET_POINT_A, MAGNET_POINT_B})
        list.push_back(GetMagnetLineProperties().Make(*this, key));
}

bool CLitActorMagnetLine::OnMouseDown(CLitViewport*, const QPoint&) {
    if (GetDrawMagnetLine()) BeginDrag();
    return m_drag.IsActive();
}

void CLitActorMagnetLine::OnMouseMove(CLitViewport* viewport, const QPoint& press,
                                      const QPoint& current) {
    if (!m_drag.IsActive()) return;
    // The way is measured from the press, not from the last move, so the ends go back to the start
    // first. Without this, moves to 10 and then 25 pixels would add up to 35.
    m_drag.Restore();
    const sglVec3f way =
        ToVector(current - press) * CLitPaperOutputManager::ScreenToPaperLength(viewport, 1.0f);
    SetPointA(GetPointA() + way);
    SetPointB(GetPointB() + way);
}

void CLitActorMagnetLine::OnMouseUp(CLitViewport* viewport, const QPoint& press,
                                    const QPoint& release, CLitPropertyMap* changes) {
    // The release may lie elsewhere than the last move, so the line is taken there before the drag
    // closes.
    OnMouseMove(viewport, press, release);
    EndDrag(changes);
}

bool CLitActorMagnetLine::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!anchor || !GetDrawMagnetLine()) return false;
    BeginDrag();
    // Must follow BeginDrag, which may close an older drag and reset this field. Sliding handles
    // leave it at LIT_NO_END, so no star is drawn for them.
    if (anchor->m_nId < LIT_HANDLE_SLIDE_A)
        GetDrawMagnetLine()->m_nDraggedEnd = IsHandleOfEndA(anchor->m_nId)
                                                 ? LitMagnetLineData::LIT_END_A
                                                 : LitMagnetLineData::LIT_END_B;
    return true;
}

void CLitActorMagnetLine::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor || !m_drag.IsActive()) return;
    m_drag.Restore();
    // The starting ends have just been restored, so the fixed end and the direction below are
    // those from before the drag.
    const bool atA = IsHandleOfEndA(anchor->m_nId);
    const sglVec3f fixed = atA ? GetPointB() : GetPointA();
    sglVec3f moved = CLitPaperOutputManager::ScreenToPaper3(GetViewport(), anchor->GetOrigin());
    if (anchor->m_nId < LIT_HANDLE_SLIDE_A) {
        moved = ToVector(SnapEnd(ToPoint(moved), ToPoint(fixed)));
    } else {
        const sglVec3f direction = (GetPointB() - GetPointA()).normalized();
        // Projects the handle onto the line, which keeps its slope. With the fixed end at (0, 0),
        // direction (1, 0) and the handle at (55, 8), the end goes to (55, 0).
        moved = fixed + direction * direction.dot(moved - fixed);
    }
    atA ? SetPointA(moved) : SetPointB(moved);
}

void CLitActorMagnetLine::OnAnchorDragEnd(CLitAnchor* anchor) {
    // With no command manager the result couldn't be undone, so the drag is dropped.
    if (!m_pVornic || !m_pVornic->GetCommandManager()) return EndDrag(nullptr);
    if (!m_drag.IsActive()) return;
    OnAnchorDrag(anchor);
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    // Fills the map before the command is pushed. The line and its magnets are back at their start
    // by then, and the command carries the change.
    EndDrag(&command->GetMap());
    m_pVornic->GetCommandManager()->PushCommand(command);
}

// The magnet icon

bool CLitActorMagnetLine::HitTestTool(const QPoint& cursor, std::int32_t tool) {
    CLitDrawMagnetLine* const drawable = GetDrawMagnetLine();
    CLitViewport* const viewport = GetViewport();
    if (!IsVisible() || !drawable || !viewport || tool != CLitDrawMagnetLine::MAGNET_TOOL)
        return false;
    const sglVec2f icon = drawable->GetToolPosition(*viewport, tool);
    // The icon is hit within a circle around its centre; its half size is scaled to device pixels
    // like the position.
    return QLineF(cursor, QPointF(icon.x, icon.y)).length() <=
           drawable->m_fIconHalfSize * viewport->GetPixelRatio();
}

bool CLitActorMagnetLine::OnToolClick(std::int32_t tool, CLitObject* target) {
    if (!target || !m_pVornic || tool != CLitDrawMagnetLine::MAGNET_TOOL) return false;
    // The toggle is given a viewport and the document but no line, so this line is first made the
    // only selected object.
    LitValue<CLitSelection> alone;
    alone->Add(this);
    m_pVornic->GetSelectionManager()->SetSelection(*alone);
    CLitUIQueryCommands(GetViewport(), m_pVornic).ToggleMagnetLineAlignment();
    return true;
}

// Properties

void CLitActorMagnetLine::AppendAnchorModifiers(CLitModifierList& list) {
    AppendAnchorModifierList(list, false);
}

void CLitActorMagnetLine::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetMagnetLineProperties().Append(*this, list, all);
}
