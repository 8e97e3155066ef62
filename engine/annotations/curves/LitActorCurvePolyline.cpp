/*
 * Keeps a line in step with the anchors it runs through, and answers for its length, picking, look
 * and output. The base class holds the anchors by id, while m_anchorOrder says in which order they
 * are joined. Changes of the anchors end in UpdateFromAnchors, which first makes the curve their
 * owner and then hands their origins to the polyline drawable. As ownership is overwritten that
 * way, m_storedOwners remembers what the document had said, and AppendAnchorModifiers puts it back
 * into the values given out. Measuring works on world segments of the drawn strips, not on the
 * anchors.
 */
#include "engine/annotations/curves/LitActorCurvePolyline.h"

#include "engine/annotations/lines/LitDrawExtremity.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>

CLitActorCurvePolyline::CLitActorCurvePolyline(CLitVornic* core) : CLitActorCurve(core) {
    m_bStayOnTop = true;
}

// The drawable may outlive the actor, so its pointer back must be cleared here. The call is
// qualified because a destructor can't reach an override of a subclass anyway.
CLitActorCurvePolyline::~CLitActorCurvePolyline() { CLitActorCurvePolyline::SetGeode(nullptr); }

CLitActorCurvePolyline* CLitActorCurvePolyline::Clone() const {
    auto* const copy = new CLitActorCurvePolyline(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

// Order and stored owners are set after the base copy, so that they replace whatever that copy
// left in them. A source that is a curve but no polyline gives only what the base class copies.
void CLitActorCurvePolyline::CopyCurveFrom(const CLitActorCurve& source) {
    const auto* const polyline = dynamic_cast<const CLitActorCurvePolyline*>(&source);
    if (polyline) m_motifChoices = polyline->m_motifChoices;
    CLitActorCurve::CopyCurveFrom(source);
    if (!polyline) return;
    m_anchorOrder = polyline->m_anchorOrder;
    m_storedOwners = polyline->m_storedOwners;
    // This has to run before UpdateFromAnchors. Attaching makes the curve the owner of all its
    // anchors, and the test for those that were its own from the start would then also accept
    // anchors taken over from another polyline.
    for (const auto& [id, anchor] : GetAnchorMap())
        if (anchor->GetOwner() == this && !m_storedOwners.contains(id))
            AddNeutralProperty(CLitPropAnchor::GetIDOf(id));
    UpdateFromAnchors();
}

CLitDrawPolyline* CLitActorCurvePolyline::GetPolyline() const { return GetPolylineDrawable(*this); }

// The former drawable is looked up before the base class swaps the geode, since GetPolyline reads
// the current one. The new drawable shares the style object, so later changes of the style reach
// it without another call.
void CLitActorCurvePolyline::SetGeode(sglNode* node) {
    if (CLitDrawPolyline* const former = GetPolyline()) former->m_pOwner = nullptr;
    CLitActorCurve::SetGeode(node);
    CLitDrawPolyline* const line = GetPolyline();
    if (!line) return;
    line->m_pOwner = this;
    line->m_pLineStyle = m_lineStyle;
    line->m_bAlwaysInFront = m_bStayOnTop;
    line->SetStayOnTop(m_bStayOnTop);
    line->m_bTrackSegment = IsMouseDraggable();
}

// Anchors

bool CLitActorCurvePolyline::AddAnchor(CLitAnchor* anchor) {
    return InsertAnchor(anchor, m_anchorOrder.size());
}

// With the order 4, 7 an anchor 9 at position 1 gives 4, 9, 7; at position 3 it is still handed to
// the base class, but the line doesn't pass through it. The id joins the order even if the base
// class refuses the anchor.
bool CLitActorCurvePolyline::InsertAnchor(CLitAnchor* anchor, std::size_t position) {
    if (!anchor) return false;
    if (position <= m_anchorOrder.size())
        m_anchorOrder.insert(m_anchorOrder.begin() + std::ptrdiff_t(position), anchor->m_nId);
    // Has to be read now: UpdateFromAnchors sets the owner, after which a free anchor looks like
    // any other.
    const bool isFree = !anchor->GetOwnerHandle();
    const bool added = CLitActorCurve::AddAnchor(anchor);
    // An entry left by an earlier anchor with this id would otherwise be given out as the owner of
    // the new one.
    if (added) m_storedOwners.erase(anchor->m_nId);
    UpdateFromAnchors();
    // Until the document says so, it is the curve's own.
    if (added && isFree) m_storedOwners.erase(anchor->m_nId);
    return added;
}

// An id can stand in the order several times, and all its places go.
bool CLitActorCurvePolyline::RemoveAnchor(CLitAnchor* anchor) {
    if (!anchor) return false;
    std::erase(m_anchorOrder, anchor->m_nId);
    const bool removed = CLitActorCurve::RemoveAnchor(anchor);
    UpdateFromAnchors();
    return removed;
}

void CLitActorCurvePolyline::ClearAnchors() { SetAnchorOrder({}); }

// An id may be named twice and then keeps both places.
void CLitActorCurvePolyline::SetAnchorOrder(std::vector<std::int32_t> ids) {
    std::erase_if(ids, [this](std::int32_t id) { return !FindAnchor(id); });
    const std::set<std::int32_t> named(ids.begin(), ids.end());
    // The loop runs over a copy of the map, because removing anchors changes the original. Calling
    // the base class directly avoids rebuilding the line after each anchor; that happens once, at
    // the end.
    for (const auto& [id, anchor] : std::map(GetAnchorMap()))
        if (!named.contains(id)) CLitActorCurve::RemoveAnchor(anchor.get());
    m_anchorOrder = std::move(ids);
    UpdateFromAnchors();
}

// An id that occurs twice is found at its first place. With -2 for a missing one, the position
// after it, -1, is invalid as well; -1 would lead on to 0, the first anchor.
std::int32_t CLitActorCurvePolyline::GetAnchorPosition(const CLitAnchor* anchor) const {
    const auto entry =
        anchor ? std::ranges::find(m_anchorOrder, anchor->m_nId) : m_anchorOrder.end();
    return entry == m_anchorOrder.end() ? -2 : std::int32_t(entry - m_anchorOrder.begin());
}

CLitAnchor* CLitActorCurvePolyline::GetAnchorAt(std::ptrdiff_t position) const {
    const bool within = position >= 0 && position < std::ssize(m_anchorOrder);
    return within ? FindAnchor(m_anchorOrder[std::size_t(position)]) : nullptr;
}

std::int32_t CLitActorCurvePolyline::GetMinAnchorId() const {
    return m_anchorOrder.empty() ? 99999 : std::ranges::min(m_anchorOrder);
}

std::int32_t CLitActorCurvePolyline::GetMaxAnchorId() const {
    return m_anchorOrder.empty() ? 0 : std::ranges::max(m_anchorOrder);
}

// The owners are cleared last, since attaching can add entries. From then on the anchors are given
// out with the curve as their owner.
void CLitActorCurvePolyline::ReattachAnchors() {
    AttachAnchors();
    m_storedOwners.clear();
}

// The former owner must be noted before SetOwner replaces it. An anchor without an owner is noted
// too, with a null handle. If the owner is another polyline, nothing is noted, and an entry that
// CopyCurveFrom brought along stays valid.
void CLitActorCurvePolyline::AttachAnchors() {
    for (const auto& [id, anchor] : GetAnchorMap()) {
        if (anchor->GetOwner() == this) continue;
        // The values of a copy name the curve that it was made from.
        if (!dynamic_cast<CLitActorCurvePolyline*>(anchor->GetOwner()))
            m_storedOwners[id] = anchor->GetOwnerHandle();
        anchor->SetOwner(this);
    }
}

// The assignment replaces the whole anchor, including its owner, so the update that follows is
// also needed to attach it again.
void CLitActorCurvePolyline::MoveAnchor(CLitPropAnchor* property) {
    CLitAnchor* const anchor = property ? FindAnchor(property->GetValue().m_nId) : nullptr;
    if (!anchor) return;
    *anchor = property->GetValue();
    UpdateFromAnchors();
}

// Only the entries that the base class appends are touched; what the list held before may be of
// other types, for which the cast would be wrong. The stored owner goes into a copy of the value,
// so the anchor itself still belongs to the curve.
void CLitActorCurvePolyline::AppendAnchorModifiers(CLitModifierList& list) {
    const std::size_t first = list.size();
    CLitActorCurve::AppendAnchorModifiers(list);
    for (std::size_t i = first; i < list.size(); ++i) {
        auto& property = static_cast<CLitPropAnchor&>(*list[i]->GetProperty());
        property.m_bOfObject = true;
        const auto stored = m_storedOwners.find(property.GetValue().m_nId);
        if (stored == m_storedOwners.end()) continue;
        CLitAnchor3D value = property.GetValue();
        value.SetOwnerHandle(stored->second);
        property.SetValue(value);
    }
}

// An id in the order without an anchor is skipped, so the points can be fewer than the ids. An id
// that stands there twice gives its point twice.
std::vector<sglVec3f> CLitActorCurvePolyline::GetAnchorPoints() const {
    std::vector<sglVec3f> points;
    for (const std::int32_t id : m_anchorOrder)
        if (const CLitAnchor* const anchor = FindAnchor(id)) points.push_back(anchor->GetOrigin());
    return points;
}

void CLitActorCurvePolyline::SetPoints(std::vector<sglVec3f> points) {
    CLitDrawPolyline* const line = GetPolyline();
    // Equal points end the update here, which spares observers a message when nothing has moved.
    if (!line || points == line->m_vPoints) return;
    line->SetPoints(std::move(points));
    OnShapeChanged();
}

void CLitActorCurvePolyline::OnShapeChanged() {
    if (CLitDrawPolyline* const line = GetPolyline()) line->setDirty(SGL_DIRTY_BOUND);
    InvalidateBound();
    InvalidateBoundsAbove();
    // The location sent is the present one; the message only serves to make observers look at the
    // curve again.
    if (!GetObservers().empty())
        Send(&CLitIObsActor::OnLocationChanged, this,
             MakeLocationProperty(GetLocalLocation()).get());
}

void CLitActorCurvePolyline::UpdateFromAnchors() {
    AttachAnchors();
    SetPoints(GetAnchorPoints());
}

// Length

std::vector<std::array<sglVec3f, 2>> CLitActorCurvePolyline::GetWorldSegments() const {
    std::vector<std::array<sglVec3f, 2>> segments;
    const CLitDrawPolyline* const line = GetPolyline();
    if (!line) return segments;
    // An open strip of 4 points gives the segments 0-1, 1-2 and 2-3. A closed one runs one step
    // further, where 4 % 4 leads back to point 0 and adds 3-0. An empty strip gives none in either
    // case.
    for (const std::vector<sglVec3f>& strip : line->BuildStrips())
        for (std::size_t i = 1; i < strip.size() + (line->IsClosed() ? 1 : 0); ++i)
            segments.push_back({GetWorldFrame().PointToGlobal(strip[i - 1]),
                                GetWorldFrame().PointToGlobal(strip[i % strip.size()])});
    return segments;
}

// The length is -1 without a drawable, which tells this case from a line of length 0.
float CLitActorCurvePolyline::GetCurveLength() const {
    return GetPolyline() ? float(GetLength(GetWorldSegments())) : -1;
}

// The middle is sought in the world, where lengths are measured, but returned in the curve's
// coordinates. Without segments the point is left as it was.
bool CLitActorCurvePolyline::GetCurveMidPoint(sglVec3f& point) const {
    const std::optional<sglVec3f> middle = FindMiddle(GetWorldSegments());
    if (middle) point = GetWorldFrame().PointToLocal(*middle);
    return middle.has_value();
}

// Callers take the null vector as "no area" and compare with it. The normal comes from the
// anchors, not from the points of a smoothed line.
sglVec3f CLitActorCurvePolyline::FindFillNormal() const {
    if (!GetPolyline() || !GetPolyline()->m_bFill) return {};
    std::vector<sglVec3f> corners = GetAnchorPoints();
    for (sglVec3f& corner : corners)
        corner = GetWorldFrame().PointToGlobal(corner);
    return CLitDrawPolyline::FindNormal(corners);
}

// Each segment offers its point nearest to the ray, and the one closest to the ray wins. That
// point is returned even for a filled area; only the surface point then moves to where the pointer
// meets the plane. The nearest vertex is chosen among the polyline's own points, not among those
// of the drawn strips.
std::optional<sglVec3f> CLitActorCurvePolyline::FindPointOnRay(const CLitAxis& ray,
                                                               const CLitViewport& viewport,
                                                               CLitIntersectResult& result) const {
    const auto segments = GetWorldSegments();
    // Without this return, min_element would yield the end of an empty list, which must not be
    // dereferenced.
    if (segments.empty()) return {};
    const auto isNearer = [&ray](const sglVec3f& a, const sglVec3f& b) {
        return ray.SquaredDistanceTo(a) < ray.SquaredDistanceTo(b);
    };
    std::vector<sglVec3f> feet, points;
    for (const auto& [start, end] : segments)
        feet.push_back(start + (end - start) * CLitDrawPolyline::FindNearest(ray, start, end));
    for (const sglVec3f& point : GetPolyline()->m_vPoints)
        points.push_back(GetWorldFrame().PointToGlobal(point));
    const sglVec3f onLine = *std::ranges::min_element(feet, isNearer);
    const sglVec3f normal = FindFillNormal();
    result.m_vSurfacePoint =
        normal == sglVec3f() ? onLine : FindPointOnPlane(viewport, ray, onLine, normal);
    result.m_vNearestVertex = *std::ranges::min_element(points, isNearer);
    return onLine;
}

// Look

CLitMaterial& CLitActorCurvePolyline::GetMaterial(CLitMaterial& material, bool) const {
    material = CLitMaterial();
    if (const CLitDrawPolyline* const line = GetPolyline())
        material.m_diffuse.m_nAlpha = line->m_nOpacity;
    return material;
}

// The counterpart of GetMaterial: opacity is the only thing that passes between material and line,
// and the rest of the material is ignored.
void CLitActorCurvePolyline::UpdateRenderStates(const CLitMaterial& material, unsigned) {
    if (CLitDrawPolyline* const line = GetPolyline())
        line->m_nOpacity = material.m_diffuse.m_nAlpha;
}

// The base class may ignore the property, so the drawable is given the actor's flag and not the
// property's value.
void CLitActorCurvePolyline::SetStayOnTop(CLitProp<bool>* property) {
    CLitActorCurve::SetStayOnTop(property);
    if (CLitDrawPolyline* const line = GetPolyline()) {
        line->m_bAlwaysInFront = m_bStayOnTop;
        line->SetStayOnTop(m_bStayOnTop);
    }
}

// While the curve is shown as LIT_GHOSTLY, the line keeps its present opacity and the new value
// reaches only the base class.
void CLitActorCurvePolyline::SetAlpha(CLitPropUChar* property) {
    CLitActorCurve::SetAlpha(property);
    CLitDrawPolyline* const line = GetPolyline();
    if (line && property && GetVisibilityMode() != LIT_GHOSTLY)
        line->m_nOpacity = property->GetValue();
}

// Output

void CLitActorCurvePolyline::GetFramedComponents(std::vector<FramedComponent>& list) {
    enum Number : std::int32_t { LINE = 1, START, END };
    const CLitDrawPolyline* const line = GetPolyline();
    const CLitDrawLineStyle& style = *m_lineStyle;
    // A clear line stroke alone doesn't suppress the output: the border must be switched on and
    // clear as well.
    const bool clearStrokes = style.m_pLineStroke->m_color.m_nAlpha == 0 && style.m_bBorder &&
                              style.m_pBorderStroke->m_color.m_nAlpha == 0;
    if (!line || line->m_nOpacity == 0 || clearStrokes) return;
    const LitRef<CLitDrawPolyline> copy = LitClone(*line);
    copy->m_pOwner = this;
    list.push_back({copy, {}, LINE});
    // With fewer than two points the line has no direction for its ends or motifs to follow.
    if (line->m_vPoints.size() < 2) return;

    const auto appendEnd = [&](std::int32_t shape, const CLitFrame& frame, Number number) {
        if (shape == LIT_END_NONE) return;
        // Opacity goes from 0..255 to 0..1, so 51 becomes 0.2.
        const LitLineEnd end(shape, style, float(line->m_nOpacity) / 255);
        list.push_back({LitMake<CLitDrawExtremity>(end), frame, number});
    };
    appendEnd(style.m_nStartShape, line->GetStartFrame(), START);
    appendEnd(style.m_nEndShape, line->GetEndFrame(), END);
    if (line->m_motifs.m_bEnabled) AppendMotifComponents(list, false);
    // A line that stays on top has no hidden parts, so its back line needs no motifs.
    if (!m_bStayOnTop && line->m_bBackLine && line->m_backMotifs.m_bEnabled)
        AppendMotifComponents(list, true);
}

// The caller must have checked that there is a polyline. Motifs are placed by the view's matrices
// and its pixel scale, so without a viewport none can be put out.
void CLitActorCurvePolyline::AppendMotifComponents(std::vector<FramedComponent>& list,
                                                   bool back) const {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (!viewport) return;
    const CLitDrawPolyline& line = *GetPolyline();
    const LitMotifs::View view{viewport->GetRenderer().GetFrameMatrices(), GetWorldFrame(),
                               PaperToPixels(1, viewport), false};
    LitLineEnd look = line.GetMotifLook(back, float(line.m_nOpacity) / 255);
    for (const LitMotifs::Placed& placed : line.PlaceMotifs(back, line.BuildStrips(), view)) {
        // One look serves all motifs of the line and only its shape changes, which must happen
        // before the drawable is made from it.
        look.m_nShape = placed.m_nShape;
        const auto motif = LitMake<CLitDrawExtremity>(look);
        motif->m_bShownHidden = false;
        if (back) {
            motif->m_bUseAltFacing = true;
            motif->m_nAltShape = placed.m_nShape;
            motif->m_fAltSize = m_lineStyle->m_pBackLineStroke->m_fWidth;
        }
        list.push_back({motif, placed.m_frame});
    }
}

// The anchors' ids are written one by one in their order, as a map sorted by id can't preserve it.
// A curve without an order writes neither this list nor the line's indices.
void CLitActorCurvePolyline::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = WriteAnnotationElement(parent, context);
    if (!element || m_anchorOrder.empty()) return;
    const platform::XmlElement order = XmlAppendElement(element, "ListIdAnchor");
    for (const std::int32_t id : m_anchorOrder)
        XmlSetAttribute(XmlAppendElement(order, "AnchorId"), "Id", id);
    if (const CLitDrawPolyline* const line = GetPolyline()) line->WriteIndices(element);
}
