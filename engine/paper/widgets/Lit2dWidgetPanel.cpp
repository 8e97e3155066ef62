/*
 * Gives panels their geometry, their leader and their output. The rectangle is stored in the
 * drawable in the panel's own units, and the drawable's mapping leads from these to the pixels of
 * a viewport. During an edit, follow-up changes are written as properties; SetPixelRect and MoveBy
 * write straight into the drawable instead. The leader starts at an origin that follows the
 * rectangle and ends at a target anchor, whose world position UpdateFromAnchors hands to the
 * drawable. Until SetGeode has brought a drawable, most of the methods do nothing or return zeros,
 * but the protected helpers for changes rely on one.
 */
#include "engine/paper/widgets/Lit2dWidgetPanel.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/leaders/LitDrawAttach.h"
#include "engine/annotations/lines/LitDrawExtremity.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/passes/overlays/LitOverlayStep.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"

#include <QScopedValueRollback>

// Background panels are left out because they are drawn before the scene and mustn't cover it, and
// areas because they only mark a part of the view.
void WritePanelDepthMasks(const CLitSceneManager& scene, const QTransform& place) {
    for (CLitActor* const actor : scene.Get2dWidgets()) {
        const auto* const panel = dynamic_cast<const CLit2dWidgetPanel*>(actor);
        if (panel && panel->GetDrawable2d() && panel->IsSeen() && !panel->IsBackground() &&
            !panel->Is2dArea())
            panel->GetDrawable2d()->WriteDepthMask(place);
    }
}

namespace {

const LitOverlayRegistrar s_panelDepthMasks{
    LitOverlayStep::LIT_PANEL_DEPTHS,
    [](CLitRenderer& renderer) { WritePanelDepthMasks(*renderer.GetSceneManager()); }};

void GivePanelPaperSizes(CLitDraw2dWidget& drawable, const CLitPaperProperties& paper) {
    CLitDrawLineStyle& leader = *drawable.m_lineStyle;
    // A round end is measured by the sheet's point size, other ends by its arrow size.
    leader.m_fShapeSize =
        float(leader.m_nEndShape == LIT_END_ROUND ? paper.GetPointSize() : paper.GetArrowSize());
    leader.m_pLineStroke->m_fWidth = float(paper.GetLineWidth());
    leader.m_pBorderStroke->m_fWidth = 0;
    drawable.m_border->m_pBorderStroke->m_fWidth = float(paper.GetLineWidth()) / 2;
    // Keeps SetGeode from applying the sheet's sizes again, which would overwrite widths that were
    // changed since.
    drawable.m_bPaperSized = true;
}

} // namespace

CLit2dWidgetPanel::CLit2dWidgetPanel(CLitVornic* core) : CLit2dWidget(core) {}

// The drawable may be held elsewhere and outlive the panel, so its pointer back is cleared.
CLit2dWidgetPanel::~CLit2dWidgetPanel() {
    if (CLitDraw2dWidget* const drawable = CLit2dWidgetPanel::GetDrawable2d())
        drawable->SetPanel(nullptr);
}

void CLit2dWidgetPanel::CopyFrom(const CLitModifiable& source) {
    CLit2dWidget::CopyFrom(source);
    const auto* const other = dynamic_cast<const CLit2dWidgetPanel*>(&source);
    // A source that is no panel has given all it can through the base class.
    if (!other) return;
    m_nResizeMode = other->m_nResizeMode;
    // MoveAnchor takes over the owner and the frame and refreshes the attach point; it does
    // nothing if this panel has no target handle.
    if (const CLitAnchor* const target = other->FindAnchor(LIT_HANDLE_TARGET))
        MoveAnchor(LitMake<CLitPropAnchor>(*target).get());
}

// The first drawable is the panel; one of another class counts as none.
CLitDraw2dWidget* CLit2dWidgetPanel::GetDrawable2d() const {
    return GetDrawables().empty() ? nullptr
                                  : dynamic_cast<CLitDraw2dWidget*>(GetDrawables().front().get());
}

void CLit2dWidgetPanel::SetGeode(sglNode* node) {
    // Must happen before the base class swaps the geode, since GetDrawable2d would then find the
    // new drawable. If the same one comes back, it is tied to the panel again below.
    if (CLitDraw2dWidget* const former = GetDrawable2d()) former->SetPanel(nullptr);
    CLit2dWidget::SetGeode(node);
    CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (!drawable) return;
    drawable->SetPanel(this);
    drawable->SetVornic(m_pVornic);
    const CLitPaperOutputManager* const paper =
        m_pVornic ? m_pVornic->GetPaperOutputManager() : nullptr;
    if (paper && !drawable->m_bPaperSized) GivePanelPaperSizes(*drawable, *paper);
    // A material that came with the geode is kept.
    if (!GetFirstMaterial()) {
        CLitMaterial white;
        white.m_diffuse = {255, 255, 255, 255};
        white.SetOneColor(true);
        UpdateRenderStates(white);
    }
    CreateHandles();
}

// Geometry

LitWidgetUnits CLit2dWidgetPanel::GetUnits() const {
    return m_bRelative ? LitWidgetUnits::LIT_PERCENT : LitWidgetUnits::LIT_PIXELS;
}

float CLit2dWidgetPanel::GetLeft() const {
    return GetDrawable2d() ? GetDrawable2d()->GetLeft() : 0;
}

float CLit2dWidgetPanel::GetTop() const { return GetDrawable2d() ? GetDrawable2d()->GetTop() : 0; }

float CLit2dWidgetPanel::GetWidth() const {
    return GetDrawable2d() ? GetDrawable2d()->GetWidth() : 0;
}

float CLit2dWidgetPanel::GetHeight() const {
    return GetDrawable2d() ? GetDrawable2d()->GetHeight() : 0;
}

// Decides whether a change writes further properties to keep what is seen. When it is false, as
// without a document, the callers set the bare value and trust the other values to be right
// already.
bool CLit2dWidgetPanel::IsBeingEdited() const { return m_pVornic && LitIsEditing(*m_pVornic); }

void CLit2dWidgetPanel::ChangeLength(QStringView key, double length) {
    const auto property = LitMake<CLitPropNumerical<float>>(key);
    property->SetValue(float(length));
    ChangeProperty(property, false);
}

// Needs a drawable. An unchanged rectangle writes no property, so nothing needless gets into the
// edit.
void CLit2dWidgetPanel::ChangeScreenRect(const QRectF& rect) {
    const CLitDraw2dWidget& drawable = *GetDrawable2d();
    if (drawable.GetPixelRect(GetViewport()) == rect) return;
    // Converted once, before the first write. At 8 pixels to a unit, a left edge at 200 pixels
    // becomes 25.
    const QRectF own = drawable.GetMapping(GetViewport()).inverted().mapRect(rect);
    ChangeLength(u"Widget.Left", own.left());
    ChangeLength(u"Widget.Top", own.top());
    ChangeLength(u"Widget.Width", own.width());
    // The height comes after the width, because OnWidthChanged may write a height of its own for
    // kept proportions.
    ChangeLength(u"Widget.Height", own.height());
}

void CLit2dWidgetPanel::ChangePoint(QStringView key, const QPointF& point) {
    const auto property = LitMake<CLitPropVect>(key);
    property->SetValue(ToVector(point));
    ChangeProperty(property, false);
}

// Keeps the leader's origin at the same fraction of the rectangle. If that ran from 50 to 150 and
// the origin was at 75, a quarter of the way, a new one from 200 to 400 puts it at 250. The origin
// goes in and comes out in the panel's units and is moved in pixels.
sglVec3f CLit2dWidgetPanel::FollowRect(const sglVec3f& origin, const QRectF& before) const {
    const CLitDraw2dWidget& drawable = *GetDrawable2d();
    const QTransform mapping = drawable.GetMapping(GetViewport());
    const QRectF now = drawable.GetPixelRect(GetViewport());
    const QPointF inside = mapping.map(ToPoint(origin)) - before.topLeft();
    QPointF pixel = now.topLeft();
    // An empty former rectangle has no fractions and would divide by zero; the origin then goes to
    // the top left corner.
    if (!before.isEmpty())
        pixel += {inside.x() * now.width() / before.width(),
                  inside.y() * now.height() / before.height()};
    return ToVector(mapping.inverted().map(pixel));
}

// Runs the change once on either path. Calls from within another change only pass through, so the
// outermost one compares the rectangles and moves the origin a single time.
void CLit2dWidgetPanel::ChangeGeometry(const std::function<void()>& change) {
    const CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (!drawable || !CanHaveLeader() || m_bChangingGeometry || !IsBeingEdited()) return change();
    // Lengths may follow one by one. A place on the way would be kept, and undo would lead there.
    const QScopedValueRollback changing(m_bChangingGeometry, true);
    const QRectF before = drawable->GetPixelRect(GetViewport());
    const sglVec3f origin = drawable->m_arrowOrigin;
    change();
    if (drawable->GetPixelRect(GetViewport()) != before)
        ChangePoint(u"Widget.Arrow.Origin", ToPoint(FollowRect(origin, before)));
}

void CLit2dWidgetPanel::SetRelative(bool on) {
    const CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (on == m_bRelative) return;
    // Without an edit or a viewport only the unit switches and the numbers stay, as they can't or
    // needn't be converted.
    if (!drawable || !GetViewport() || !IsBeingEdited()) {
        m_bRelative = on;
        return;
    }
    // What is seen has to be read while the old unit still holds.
    const QRectF rect = GetScreenRect();
    QTransform units = drawable->GetMapping(GetViewport());
    QTransform offsets = drawable->GetOffsetMapping(GetViewport());
    m_bRelative = on;
    // The old mapping leads to pixels and the inverse of the new one back, so the product turns
    // old units into new ones. That is why the flag switches between the two halves.
    units *= drawable->GetMapping(GetViewport()).inverted();
    offsets *= drawable->GetOffsetMapping(GetViewport()).inverted();
    // Converted before the rectangle is written and stored after it, so that this origin prevails
    // if the new rectangle moves the old one.
    const QPointF origin = units.map(ToPoint(drawable->m_arrowOrigin));
    ChangeScreenRect(rect);
    ChangePoint(u"Widget.Arrow.Origin", origin);
    // The two positions matter for a leader that the user has bent. They go through the offset
    // mapping, unlike the origin.
    if (drawable->m_nAttachKind != LIT_ATTACH_USER) return;
    ChangePoint(u"Text.Position.Middle", offsets.map(ToPoint(drawable->m_positionMiddle)));
    ChangePoint(u"Text.Position.Center", offsets.map(ToPoint(drawable->m_positionCenter)));
}

void CLit2dWidgetPanel::OnWidthChanged(float width) {
    CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (!drawable) return;
    // Without a picture, only the former height tells the proportions.
    const float height = GetImageHeightForWidth(width);
    // From here on the stored width is the new one. Going from 200 by 100 to a width of 300, the
    // line above gives 150; computed now, it would give 100 * 300 / 300 and leave the height
    // alone.
    drawable->m_fWidth = width;
    if (!drawable->m_bKeepAspectRatio) return;
    FitHeightToImage(width);
    if (IsBeingEdited()) ChangeLength(u"Widget.Height", height);
}

// Doesn't adapt the width, even with kept proportions, so the height that OnWidthChanged writes
// can't start a loop.
void CLit2dWidgetPanel::OnHeightChanged(float height) {
    if (CLitDraw2dWidget* const drawable = GetDrawable2d()) drawable->m_fHeight = height;
}

void CLit2dWidgetPanel::OnKeepAspectRatioChanged(bool on) {
    CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (!drawable || on == drawable->m_bKeepAspectRatio) return;
    // Read before the flag changes, because the flag can alter the rectangle that is seen.
    // Switching it off during an edit writes this rectangle into the lengths, so the panel doesn't
    // jump.
    const QRectF seen = drawable->GetPixelRect(GetViewport());
    drawable->m_bKeepAspectRatio = on;
    if (on)
        FitHeightToImage(GetWidth());
    else if (IsBeingEdited())
        ChangeScreenRect(seen);
}

// A picture of 400 by 300 gives 150 for a width of 200. Without a picture the present proportions
// are used, and with a width of 0 the present height.
float CLit2dWidgetPanel::GetImageHeightForWidth(float width) const {
    const CLitImage* const image = GetShownTexture() ? GetShownTexture()->GetImage() : nullptr;
    if (image && image->GetWidth())
        return width * float(image->GetHeight()) / float(image->GetWidth());
    return GetWidth() != 0 ? GetHeight() * (width / GetWidth()) : GetHeight();
}

float CLit2dWidgetPanel::GetImageWidthForHeight(float height) const {
    // The height for a width of 1 is the ratio: with 0.75, a height of 150 needs a width of 200. A
    // ratio of 0 keeps the present width.
    const float aspect = GetImageHeightForWidth(1);
    return aspect != 0 ? height / aspect : GetWidth();
}

// Sets the drawable directly and writes no property; OnWidthChanged does that on its own during an
// edit.
void CLit2dWidgetPanel::FitHeightToImage(float width) {
    if (GetDrawable2d()) GetDrawable2d()->m_fHeight = GetImageHeightForWidth(width);
}

void CLit2dWidgetPanel::FitWidthToImage(float height) {
    if (GetDrawable2d()) GetDrawable2d()->m_fWidth = GetImageWidthForHeight(height);
}

QRectF CLit2dWidgetPanel::GetScreenRect() const {
    return GetDrawable2d() && GetViewport() ? GetDrawable2d()->GetPixelRect(GetViewport())
                                            : QRectF();
}

// Sets the place without properties, for panels that are being made or placed. A rectangle drawn
// to the left or upwards is turned the right way round first, and the leader's origin goes to the
// centre.
void CLit2dWidgetPanel::SetPixelRect(const QRectF& rect, const CLitViewport* viewport) {
    CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (!drawable) return;
    const QRectF own = drawable->GetMapping(viewport).inverted().mapRect(rect.normalized());
    drawable->SetPosition(float(own.left()), float(own.top()));
    drawable->SetSize(float(own.width()), float(own.height()));
    drawable->m_arrowOrigin = ToVector(own.center());
    UpdateHandles();
}

void CLit2dWidgetPanel::MoveBy(const QPointF& way, const CLitViewport* viewport) {
    CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (!drawable) return;
    const QTransform mapping = drawable->GetMapping(viewport);
    // A way has no starting point, so only the scale applies and not the mapping's shift: 20
    // pixels at 4 pixels to a unit are 5 units.
    const sglVec3f own = ToVector({way.x() / mapping.m11(), way.y() / mapping.m22()});
    drawable->SetPosition(drawable->m_fLeft + own.x, drawable->m_fTop + own.y);
    // Moves along by the same way; otherwise the leader would start at the former place.
    drawable->m_arrowOrigin += own;
    UpdateHandles();
}

// Takes the origin as a fraction of the rectangle and returns pixels: (1, 0.5) on a panel of 200
// by 80 at (100,50) becomes (300,90).
bool CLit2dWidgetPanel::PlaceAnchor2D(sglVec3f& origin, int, int) const {
    if (!GetDrawable2d()) return false;
    const CLitViewport* viewport = GetViewport();
    if (viewport)
        for (const auto& other : viewport->GetManager()->GetViewports())
            if (other->IsRedrawing()) viewport = other.get();
    const QRectF rect = GetDrawable2d()->GetPixelRect(viewport);
    origin = ToVector(rect.topLeft() + QPointF(origin.x * rect.width(), origin.y * rect.height()));
    return true;
}

// The leader's target

void CLit2dWidgetPanel::SetTarget(CLitActor* owner, const sglVec3f& point) {
    CLitAnchor* const target = FindAnchor(LIT_HANDLE_TARGET);
    if (!target) return;
    CLitFrame frame;
    frame.SetOrigin(point);
    target->SetOwner(owner);
    target->SetWorldFrame(frame);
    // The owner has changed, so the observed owners are renewed before the new point reaches the
    // drawable.
    m_observed.ObserveOwners(*this);
    UpdateFromAnchors();
}

void CLit2dWidgetPanel::AppendAnchorModifiers(CLitModifierList& list) {
    if (FindAnchor(LIT_HANDLE_TARGET)) list.push_back(MakeAnchorModifier(LIT_HANDLE_TARGET, true));
}

void CLit2dWidgetPanel::MoveAnchor(CLitPropAnchor* property) {
    CLitAnchor* const target = FindAnchor(LIT_HANDLE_TARGET);
    if (!target || !property || property->GetValue().m_nId != LIT_HANDLE_TARGET) return;
    target->SetOwnerHandle(property->GetValue().GetOwnerHandle());
    // Assigns only the frame part of the anchor; the owner was set by its handle just before.
    target->CLitFrame::operator=(property->GetValue());
    m_observed.ObserveOwners(*this);
    UpdateFromAnchors();
}

void CLit2dWidgetPanel::UpdateFromAnchors() {
    const CLitAnchor* const target = FindAnchor(LIT_HANDLE_TARGET);
    if (!target || !GetDrawable2d()) return;
    std::optional<sglVec3f>& point = GetDrawable2d()->m_attachPoint;
    // The part may have been loaded since.
    if (!point) m_observed.ObserveOwners(*this);
    // Cleared first, so that a target without its owner leaves no stale point for the leader.
    point.reset();
    if (!LacksOwner(*target)) point = target->GetWorldFrame().GetOrigin();
}

// Magnetic lines

void CLit2dWidgetPanel::GetMagnetPoints(std::vector<CLitMagnetPoint>& points) {
    if (!GetDrawable2d() || !GetViewport()) return;
    const QRectF rect = GetScreenRect();
    const QPointF center = rect.center();
    const auto radius = float(10 * GetViewport()->GetPixelRatio());
    std::int32_t id = CLitMagnetPoint::MAIN;
    // The ids follow this order: the centre is MAIN, then come left, top, right and bottom.
    // Another order would give the points other ids.
    for (const QPointF& point :
         {center, QPointF(rect.left(), center.y()), QPointF(center.x(), rect.top()),
          QPointF(rect.right(), center.y()), QPointF(center.x(), rect.bottom())})
        points.push_back({id++, ToVector(point), radius});
}

// A panel doesn't snap while one of its handles is dragged, since snapping moves it as a whole.
bool CLit2dWidgetPanel::CanSnap() const {
    return IsSeen() && !m_bDraggingHandle && GetFreezeMode() != LIT_FREEZE &&
           !IsSelectionExcluded();
}

void CLit2dWidgetPanel::MoveByMagnet(const sglMatrixf& matrix) {
    // The elements 12 and 13 are the x and y of the shift, here in pixels as MoveBy takes them;
    // the rest of the matrix is ignored.
    if (GetViewport()) MoveBy({matrix.data()[12], matrix.data()[13]}, GetViewport());
}

void CLit2dWidgetPanel::AddAlignmentProperties(CLitPropertyMap& map) {
    CLitModifierList modifiers;
    // These are the values that MoveBy changes without properties, so the map has to hold all
    // three for the move to be recorded completely.
    AppendPanelModifiers(modifiers, true, {u"Widget.Left", u"Widget.Top", u"Widget.Arrow.Origin"});
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        map.SetProperty(this, modifier->GetProperty());
}

// Output

void CLit2dWidgetPanel::GetFramedComponents(std::vector<FramedComponent>& list) {
    const CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (!drawable) return;
    // A copy, so later changes of the panel don't reach the output.
    list.push_back({LitClone(*drawable), {}, BODY});
    std::optional<LitLeader> leader = drawable->GetLeader(GetViewport());
    if (!leader) return;

    const CLitDrawLineStyle& style = *drawable->m_lineStyle;
    const sglVec3f target = *drawable->m_attachPoint;
    // The leader comes in pixels of the viewport, but its end is given to the output as the
    // target's place in the scene.
    leader->m_end = target;
    leader->m_fAlpha = float(GetEffectiveAlpha()) / 255;
    const auto line = LitMake<CLitDrawAttach>();
    line->SetLeader(*leader, style);
    list.push_back({line, {}, LEADER});
    // Wedges and tails have no separate shape at their end.
    if (leader->IsWedge() || leader->IsTail()) return;

    LitLineEnd end(leader->EndsInDot() ? LIT_END_ROUND : style.m_nEndShape, style,
                   leader->m_fAlpha);
    // Panels measured in millimetres take the size of the dot from the document instead of the
    // line style.
    if (leader->EndsInDot() && GetUnits() == LitWidgetUnits::LIT_MILLIMETRES)
        end.m_fSize = GetEndDotSize(m_pVornic);
    // The elbow is a pixel and has to be brought into the scene, with the target as the reference
    // for its depth. Only then does the difference of the two points give the direction in which
    // the end shape is turned.
    const sglVec3f elbow = LitViewProjection::Of(GetViewport())
                               ->Unproject({leader->m_elbow.x, leader->m_elbow.y}, target);
    list.push_back({LitMake<CLitDrawExtremity>(end), LitLineEnd::MakeFrame(target, target - elbow),
                    LEADER_END});
}
