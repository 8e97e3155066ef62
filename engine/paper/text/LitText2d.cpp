/*
 * Keeps a text label at an offset from its first anchor and gives it a place in the scene that
 * looks the same on screen. Changes of the offset, the anchors or the leader points end in
 * UpdateFromAnchors, which hands over to UpdateForView; there the pixels of target and text are
 * unprojected onto one plane. Draw and DrawContent then show the drawable, which stays silent in
 * other passes except picking. A drag starts from restored values at each move and reaches the
 * property map on release. The paper-space class differs through its units, which feed
 * GetOffsetScale and GetLeaderScale.
 */
#include "engine/paper/text/LitText2d.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/annotations/text/LitScreenAnchors.h"
#include "engine/paper/widgets/Lit2dWidgetPanelPaperSpace.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropVect.h"
#include "sgl/nodes/sglGeode.h"

#include <QScopedValueRollback>

#include <algorithm>

#include <GL/gl.h>

namespace {

const LitWidgetRegistrar<CLitText2d, CLitDrawText2d> s_screenLabels{"CLitText2d"};
const LitWidgetRegistrar<CLitText2dPaperSpace, CLitDrawText2d> s_paperLabels{
    "CLitText2dPaperSpace"};

// The ID is looked up on the first call and kept, since it is compared for each modifier in a
// list.
std::int32_t GetOffsetPropertyId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Text.Position");
    return s_nId;
}

/// Properties of texts in space that a 2D text doesn't have.
bool IsSpatialTextProperty(std::int32_t id) {
    static const auto s_ids = [] {
        std::vector<std::int32_t> ids;
        for (const QStringView key : std::initializer_list<QStringView>{
                 u"Actor.Location", u"Text.Callout2D", u"Text.CalloutAlignment", u"Text.StayOnTop",
                 u"Text.DrawMPStyle", u"Text.ShowInertiaAxes", u"Text.Callout.ExponentQuantity",
                 u"Text.Callout.ExponentSize", u"Text.LinkedParentLevel", u"Text.LinkedProperty",
                 u"Text.LinkedPropertyName"})
            ids.push_back(CLitPropIDServer::Instance().GetID(key));
        return ids;
    }();
    // A count above zero converts to true.
    return std::ranges::count(s_ids, id);
}

// Changes the property inside the given modifier and hands the same modifier back. The modifier
// must exist and hold a CLitPropVect, as the cast doesn't check it.
LitRef<CLitIModifier> WithLeaderPoint(const LitRef<CLitIModifier>& modifier,
                                      const sglVec3f& point) {
    static_cast<CLitPropVect*>(modifier->GetProperty())->SetValue(point);
    return modifier;
}

} // namespace

CLitDrawText2d* CLitDrawText2d::Clone() const {
    auto* const copy = new CLitDrawText2d;
    copy->CopyFrom(*this);
    return copy;
}

// Leaves the bound empty but marks it as up to date, so the label takes up no room in the scene.
// Picking therefore can't rely on the bound, which is why the actor sets m_bPickWithoutBound.
void CLitDrawText2d::computeBound() {
    m_bound.setEmpty();
    clearBoundDirty();
}

// DrawContent sets the flag around its own call. A pass over the scene graph finds it false and
// draws nothing, so the label doesn't appear twice; a picking pass is let through.
void CLitDrawText2d::drawImpl(const sglTexCoordList& texCoords) {
    if (m_bDirectDraw || IsPicking()) CLitDrawTextToCofG::drawImpl(texCoords);
}

// CLitText is a virtual base, so the most derived class has to construct it. That is why the
// paper-space constructor names it again.
CLitText2d::CLitText2d(CLitVornic* core) : CLitText(core), CLitTextMultiplePoints(core) {
    m_bRelative = false;
    m_bLinkToAnchorPart = false;
    m_bPickWithoutBound = true;
    SetScreenPicked(true);
    // In a clone this depth is replaced by the one of the source, in CopyFrom.
    m_nDepth = TakeWidgetDepth(core);
}

CLitText2dPaperSpace::CLitText2dPaperSpace(CLitVornic* core) : CLitText(core), CLitText2d(core) {
    m_bRelative = true;
}

LitRef<CLitText2d> CLitText2d::Create(CLit2dWidgetPanel& panel, const QPoint& pixel) {
    CLitVornic* const core = panel.GetVornic();
    LitRef<CLitText2d> text;
    if (dynamic_cast<const CLit2dWidgetPanelPaperSpace*>(&panel))
        text = LitMake<CLitText2dPaperSpace>(core);
    else
        text = LitMake<CLitText2d>(core);
    text->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawText2d>().get()).get());
    const auto anchor = LitMake<CLitAnchor2D>();
    anchor->m_nId = LIT_ANCHOR_TARGET;
    anchor->m_bDraggable = true;
    // The owner comes before the pixel, because the anchor stores fractions of the panel that owns
    // it.
    anchor->SetOwner(&panel);
    PutAnchorOnPixel(*anchor, pixel, *text, text->GetViewport());
    text->AddAnchor(anchor.get());
    // The offset is still zero here, so the text starts on the anchor's own pixel.
    text->UpdateFromAnchors();
    return text;
}

CLitText2d* CLitText2d::Clone() const {
    auto* const copy = new CLitText2d(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

// Needs its own Clone for the right type and units, but no CopyFrom, as it adds no fields.
CLitText2dPaperSpace* CLitText2dPaperSpace::Clone() const {
    auto* const copy = new CLitText2dPaperSpace(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

// A source of another kind passes on only what the base class takes from it.
void CLitText2d::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitText2d*>(&source)) {
        m_offset = other->m_offset;
        m_leaderMiddle = other->m_leaderMiddle;
        m_leaderCenter = other->m_leaderCenter;
        m_nDepth = other->m_nDepth;
    }
    CLitTextMultiplePoints::CopyFrom(source);
}

void CLitText2d::SetGeode(sglNode* node) {
    CLitTextMultiplePoints::SetGeode(node);
    ShowCrosshair();
}

// Where it stands

double CLitText2d::GetOffsetScale(const CLitViewport& viewport) const {
    // The units come from a virtual method, so paper space gets its millimetres here. The
    // horizontal scale serves both directions, which presumes a mapping that scales them alike.
    return GetWidgetMapping(GetOffsetUnits(), &viewport).m11();
}

double CLitText2d::GetLeaderScale(const CLitViewport& viewport) const {
    return GetLeaderMapping(GetOffsetUnits(), &viewport).m11();
}

// A 2D anchor gives its pixel directly, while one on a part is projected from its world position.
// The result is empty without the first anchor, without a projection, or when the point isn't in
// front of the camera; callers then leave the label alone.
std::optional<QPointF> CLitText2d::GetTargetPixel(const CLitViewport& viewport) const {
    const CLitAnchor* const target = FindAnchor(LIT_ANCHOR_TARGET);
    if (!target) return {};
    sglVec2f pixel;
    if (dynamic_cast<const CLitAnchor2D*>(target)) {
        pixel = GetAnchorPixel(*target, *this, viewport.GetSize());
    } else {
        const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
        const sglVec3f point = target->GetWorldFrame().GetOrigin();
        if (!projection || !projection->IsInFront(point)) return {};
        pixel = projection->Project(point);
    }
    return QPointF(pixel.x, pixel.y);
}

std::optional<QPointF> CLitText2d::GetTextPixel(const CLitViewport& viewport) const {
    const std::optional<QPointF> target = GetTargetPixel(viewport);
    if (!target) return {};
    // With the target at x = 100, an offset of 20 and 2 device pixels to a unit, the text starts
    // at x = 140.
    return *target + ToPoint(m_offset) * GetOffsetScale(viewport);
}

// Drops the depth, since the label moves only in the plane of the screen, and places the label
// anew at once.
void CLitText2d::SetTextPosition(const sglVec3f& offset) {
    m_offset = {offset.x, offset.y, 0};
    UpdateFromAnchors();
}

// The reverse of GetTextPixel: pixel 140 with the target at 100 and a scale of 2 gives an offset
// of 20. Without a viewport or a target pixel nothing changes.
void CLitText2d::MoveTextTo(const QPointF& pixel) {
    const CLitViewport* const viewport = GetViewport();
    if (const std::optional<QPointF> target = viewport ? GetTargetPixel(*viewport) : std::nullopt)
        SetTextPosition(ToVector((pixel - *target) / GetOffsetScale(*viewport)));
}

void CLitText2d::UpdateFromAnchors() {
    UpdateAnchorRoles();
    // A tile of a picture shows its share of the label where the whole view has put it.
    if (LitTile::GetCurrent()) return;
    if (const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport()))
        UpdateForView(*projection);
}

void CLitText2d::UpdateForView(const LitViewProjection& projection) {
    const CLitViewport& viewport = projection.GetViewport();
    const std::optional<QPointF> target = GetTargetPixel(viewport);
    CLitDrawText* const label = GetDrawText();
    if (!label || !target) return;
    const CLitCamera& camera = *viewport.GetCamera();
    // The camera looks along its negative z axis, so near 1 and far 9 put this point at z = -5.
    const sglVec3f onPlane = projection.GetCameraFrame().PointToGlobal(
        {0, 0, -float(camera.GetNear() + camera.GetFar()) / 2});
    const auto unproject = [&](const QPointF& pixel) {
        return projection.Unproject({float(pixel.x()), float(pixel.y())}, onPlane);
    };
    // The text pixel can be read without a check, because it is empty only when the target pixel
    // is, and that was tested above.
    const sglVec3f origin = unproject(*target), position = unproject(*GetTextPixel(viewport));
    // A NaN or an infinity in either point makes the sum non-finite, so one test covers both. The
    // label then keeps its former place.
    if (!std::isfinite(origin.length() + position.length())) return;

    CLitFrame frame;
    frame.SetOrigin(origin);
    PlaceAt(frame);
    // Relative to the target, because the actor's frame has its origin there.
    label->SetTextPosition(position - origin);
    // Length in the scene of one leader unit. If a pixel is 0.01 long on the plane and a unit is 2
    // pixels, the default centre at x = -10 lands at -0.2. The value depends on the view, so the
    // drawable's points are rewritten at each update.
    const float pixel = projection.GetPixelLength(onPlane) * float(GetLeaderScale(viewport));
    // Leader points count y downwards, like the pixels they are made from in MoveDraggedAnchor;
    // the label counts it upwards.
    label->m_positionMiddle = sglVec3f{m_leaderMiddle.x, -m_leaderMiddle.y, 0} * pixel;
    label->m_positionCenter = sglVec3f{m_leaderCenter.x, -m_leaderCenter.y, 0} * pixel;
    CLitTextMultiplePoints::UpdateForView(projection);
}

// Drawing

std::vector<const CLit2dWidgetPanel*> CLitText2d::GetPanels() const {
    // A panel that holds several anchors is listed once for each, which changes neither the
    // highest order nor the background test.
    std::vector<const CLit2dWidgetPanel*> panels;
    for (const auto& [id, anchor] : GetAnchorMap())
        if (const auto* const panel = dynamic_cast<const CLit2dWidgetPanel*>(anchor->GetOwner()))
            panels.push_back(panel);
    return panels;
}

std::int32_t CLitText2d::GetOverlayOrder() const {
    const std::vector<const CLit2dWidgetPanel*> panels = GetPanels();
    if (panels.empty()) return GetWidgetOrder(m_nDepth);
    // The early return matters, since the maximum of an empty range is undefined. Panels at 3 and
    // 7 put the label at 8.
    return std::ranges::max(panels, {}, &CLit2dWidget::GetOverlayOrder)->GetOverlayOrder() + 1;
}

bool CLitText2d::IsBackground() const {
    const std::vector<const CLit2dWidgetPanel*> panels = GetPanels();
    // all_of is true for an empty range, so without the first test a label on no panel would count
    // as background.
    return !panels.empty() && std::ranges::all_of(panels, &CLit2dWidget::IsBackground);
}

void CLitText2d::Draw(CLitDC* dc) {
    const CLitRenderer* const renderer = dc ? dc->GetRenderer() : nullptr;
    // Returns before anything is pushed, so the pops at the end always match.
    if (!renderer || !renderer->SetupCameraProjection()) return;
    glPushAttrib(GL_ENABLE_BIT);
    // Without the depth test the label covers what was drawn before it, whatever its distance.
    glDisable(GL_DEPTH_TEST);
    // The near and far planes may have been fitted anew since the label took its place.
    glEnable(GL_DEPTH_CLAMP);
    CLitTextMultiplePoints::Draw(dc);
    glPopAttrib();
    CLitRenderer::PopProjectionAndModelView();
}

void CLitText2d::DrawContent(CLitDC* dc) {
    auto* const label = dynamic_cast<CLitDrawText2d*>(GetDrawText());
    if (!label) return;
    // Puts the former value back on every way out, so that later passes over the scene graph find
    // the label silent again.
    const QScopedValueRollback direct(label->m_bDirectDraw, true);
    CLitTextMultiplePoints::DrawContent(dc);
}

// Mouse

// Whether the label is hit at all is found by drawing it.
double CLitText2d::GetScreenPickDepth(int, int) {
    // The coordinates play no part: the value follows from the label's place among the widgets,
    // and is 0 while it can't be picked or isn't in the living mode.
    return IsPickable() && GetVisibilityMode() == LIT_LIVING
               ? GetWidgetPickValue(GetOverlayOrder(), IsBackground())
               : 0;
}

void CLitText2d::AppendDragModifiers(CLitModifierList& list) {
    if (GetDrawText()) list.push_back(MakeOffsetModifier());
}

void CLitText2d::OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) {
    if (!viewport || !GetDrawText()) return;
    // Begins on the first move, so a press and release without one leaves no active drag to
    // commit.
    if (!m_drag.IsActive()) m_drag.Begin({u"Text.Position"});
    m_drag.Restore();
    // The distance is counted from the press, hence the Restore before it. At scale 1, moves to 10
    // and then 30 pixels from the press give +10 and +30; without restoring, the second would end
    // at +40.
    SetTextPosition(m_offset + ToVector(QPointF(current - press) / GetOffsetScale(*viewport)));
}

void CLitText2d::OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                           CLitPropertyMap* changes) {
    m_bMoving = false;
    if (!changes || !m_drag.IsActive()) return m_drag.Cancel();
    // Repeats the move with the release point, so the committed offset belongs to where the button
    // was let go.
    OnMouseMove(viewport, press, release);
    m_drag.CommitTo(*changes);
}

void CLitText2d::MoveDraggedAnchor(const CLitAnchor& dragged) {
    m_drag.Restore();
    const CLitViewport* const viewport = GetViewport();
    // Read after the Restore and before any anchor moves, as this is the pixel the text must
    // return to.
    const std::optional<QPointF> text = viewport ? GetTextPixel(*viewport) : std::nullopt;
    if (!text) return;
    // Leader points are no real targets: they are stored as offsets from the text. A drop 20
    // pixels to its right at scale 2 gives x = 10.
    if (IsControlAnchor(dragged.m_nId)) {
        if (const std::optional<QPoint> pixel = GetDraggedPixel(dragged))
            (dragged.m_nId == LIT_ANCHOR_ATTACH_MIDDLE ? m_leaderMiddle : m_leaderCenter) =
                ToVector((*pixel - *text) / GetLeaderScale(*viewport));
        return UpdateFromAnchors();
    }
    if (CLitDrawText& label = *GetDrawText(); label.m_nAttachKind == LIT_ATTACH_NONE)
        label.m_nAttachKind = LIT_ATTACH_MODEL;
    // The label stays where it is while its target moves.
    MoveAnchor(LitMake<CLitPropAnchor>(dragged).get());
    // Only the first anchor carries the text. If it goes from 100 to 120 under a text at 140, at
    // scale 1, the offset shrinks from 40 to 20.
    if (dragged.m_nId == LIT_ANCHOR_TARGET) MoveTextTo(*text);
}

// One that finds nothing to hold on to joins the first one's panel, or stays with its part.
void CLitText2d::AttachDroppedAnchor(CLitAnchor& anchor) {
    const std::optional<QPoint> pixel = GetDraggedPixel(anchor);
    const CLitAnchor* const first = FindAnchor(LIT_ANCHOR_TARGET);
    if (!pixel || !first || IsControlAnchor(anchor.m_nId)) return;
    CLitActor* const target = PickDropTarget(*this, *pixel);
    // A mesh on which no point is found falls through to the choices below.
    if (target && target->IsMesh()) {
        if (const auto point = FindDropPoint(*this, *target, *pixel)) {
            CLitFrame frame;
            frame.SetOrigin(*point);
            anchor.SetOwner(target);
            return anchor.SetWorldFrame(frame);
        }
    }
    if (dynamic_cast<CLit2dWidgetPanel*>(target) && !target->Is2dArea())
        anchor.SetOwner(target);
    else if (dynamic_cast<const CLitAnchor2D*>(first))
        anchor.SetOwnerHandle(first->GetOwnerHandle());
    else
        return MakeAnchorRelative(anchor, *this, GetViewport());
    // The new owner changes what the anchor's fractions refer to, so the pixel is converted again.
    // A 2D anchor without an owner is placed in the viewport.
    if (anchor.GetOwner() || dynamic_cast<CLitAnchor2D*>(&anchor))
        PutAnchorOnPixel(anchor, *pixel, *this, GetViewport());
}

// Properties

LitRef<CLitIModifier> CLitText2d::MakeOffsetModifier() {
    // One table serves all labels, and Find ties an entry to this one. Edits go through
    // SetTextPosition, so they also move the label.
    static const auto s_properties = [] {
        LitPropertyTable<CLitText2d> table;
        table.Add(
            MakePropertyPrototype<CLitPropVect>(u"Text.Position", {.m_nOff = LIT_PROP_VISIBLE}),
            &CLitText2d::GetOffset, &CLitText2d::SetTextPosition);
        return table;
    }();
    return s_properties.Find(*this, GetOffsetPropertyId(), true);
}

// Asks CLitText directly, then filters its list and swaps in this class's own offset under the
// same ID, in the same position. FindModifier must apply the same rules, or a listed property
// couldn't be found again.
void CLitText2d::GetModifiers(CLitModifierList& list, bool all) {
    CLitModifierList inSpace;
    CLitText::GetModifiers(inSpace, all);
    for (const LitRef<CLitIModifier>& modifier : inSpace)
        if (modifier && !IsSpatialTextProperty(modifier->GetPropertyID()))
            list.push_back(modifier->GetPropertyID() == GetOffsetPropertyId() ? MakeOffsetModifier()
                                                                              : modifier);
}

LitRef<CLitIModifier> CLitText2d::FindModifier(std::int32_t id, bool all) {
    if (IsSpatialTextProperty(id)) return nullptr;
    return all && id == GetOffsetPropertyId() ? MakeOffsetModifier()
                                              : CLitText::FindModifier(id, all);
}

// The drawable holds this point in scene lengths that change with the view, so the property is
// given the stored offset instead. The centre point works the same way.
LitRef<CLitIModifier> CLitText2d::MakePositionMiddleModifier() {
    return WithLeaderPoint(CLitText::MakePositionMiddleModifier(), m_leaderMiddle);
}

LitRef<CLitIModifier> CLitText2d::MakePositionCenterModifier() {
    return WithLeaderPoint(CLitText::MakePositionCenterModifier(), m_leaderCenter);
}

// Stores the offset only; UpdateForView turns it into the drawable's point. A null property leaves
// the offset as it is but still refreshes the label.
void CLitText2d::SetPositionMiddle(CLitPropVect* property) {
    if (property) m_leaderMiddle = property->GetValue();
    UpdateFromAnchors();
}

void CLitText2d::SetPositionCenter(CLitPropVect* property) {
    if (property) m_leaderCenter = property->GetValue();
    UpdateFromAnchors();
}
