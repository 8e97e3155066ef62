/*
 * Keeps a mark placed by its anchors and lets it be edited, dragged and saved. Placement runs from
 * anchor 0 to the mark: MoveAnchor and a moved owner both end in UpdateFromAnchors, while
 * SetLocation goes the other way and writes the anchors back. A drag opens m_drag in BeginDrag;
 * each mouse move restores the values found at the start and applies the whole way again, until
 * the transaction is committed or cancelled. Colour, opacity and line width live in the polyline
 * of the geode, so their accessors have to cope with a mark that has none.
 */
#include "engine/annotations/redlines/LitRedline.h"

#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitRedlineRows.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelection.h"
#include "Fennix/forms/LitXml.h"
#include "sgl/nodes/sglGeode.h"

#include <utility>

namespace {

// The table is built on the first call and shared afterwards, so no row may capture a particular
// redline; each gets the object as an argument.
const LitPropertyTable<CLitRedline>& GetFreehandProperties() {
    static const auto properties = [] {
        constexpr std::int32_t LINE_WIDTH_LABEL = 11039;
        using Rows = LitRedlineRows<CLitRedline>;
        Rows::Table table;
        Rows::AddName(table);
        Rows::AddLocation(table);
        Rows::AddAlpha(table);
        Rows::AddColor(table);
        table.Add(MakeLineWidthPrototype(u"Line.Width", {LINE_WIDTH_LABEL}),
                  &CLitRedline::GetLineWidth, [](CLitRedline& redline, float width) {
                      if (CLitDrawPolyline* const line = GetPolylineDrawable(redline))
                          line->m_pLineStyle->m_pLineStroke->m_fWidth = width;
                  });
        Rows::AddStayOnTop(table);
        Rows::AddCommon(table);
        Rows::AddMetaProperties(table);
        return table;
    }();
    return properties;
}

} // namespace

CLitRedline::CLitRedline(CLitVornic* core) : CLitPub(core) {}

// Clears m_pOwner of the polyline, in case the line outlives this object. The call is qualified
// because virtual dispatch no longer reaches a derived class here.
CLitRedline::~CLitRedline() { CLitRedline::SetGeode(nullptr); }

CLitRedline* CLitRedline::Clone() const {
    auto* const copy = new CLitRedline(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

// Flag and location come only from another redline, and before the base copy, so that a SetGeode
// during that copy would already apply the new flag. The owners are observed and anchor 0 is read
// once the base has finished.
void CLitRedline::CopyFrom(const CLitModifiable& source) {
    if (const auto* const redline = dynamic_cast<const CLitRedline*>(&source)) {
        m_bStayOnTop = redline->m_bStayOnTop;
        SetLocalLocation(redline->GetLocalLocation());
    }
    CLitPub::CopyFrom(source);
    m_observed.ObserveOwners(*this);
    UpdateFromAnchors();
    UpdateGeodeTransform();
}

void CLitRedline::SetGeode(sglNode* node) {
    // The former line has to be released before the base call, because afterwards
    // GetPolylineDrawable looks in the new geode.
    if (CLitDrawPolyline* const former = GetPolylineDrawable(*this)) former->m_pOwner = nullptr;
    CLitPub::SetGeode(node);
    if (CLitDrawPolyline* const line = GetPolylineDrawable(*this)) line->m_pOwner = this;
    // The redline holds the flag, so newly set drawables must be given it.
    ApplyStayOnTop();
}

// Placement

void CLitRedline::PlaceAt(const CLitFrame& frame) {
    if (frame == GetLocalFrame()) return;
    SetLocalFrame(frame);
    InvalidateBoundsAbove();
}

// Works out the state afresh on each call, but the steps after the exchange run only when it has
// changed. The member already holds the new state when the bounds are invalidated, so
// GetDrawablesBound answers for that one.
bool CLitRedline::AwaitsParts() {
    const bool awaits = LacksPlace(*this) || AwaitsLoadedOwner(*this);
    if (std::exchange(m_bAwaitsParts, awaits) == awaits) return awaits;
    if (sglGeode* const geode = GetGeometryGeode()) geode->setCullEnabled(!awaits);
    SetPickable(!awaits);
    m_observed.ObserveOwners(*this);
    InvalidateBound();
    InvalidateBoundsAbove();
    return awaits;
}

CLitBBox CLitRedline::GetDrawablesBound() const {
    return m_bAwaitsParts ? CLitBBox() : CLitPub::GetDrawablesBound();
}

void CLitRedline::DrawContent(CLitDC* dc) {
    if (!m_bAwaitsParts) CLitPub::DrawContent(dc);
}

// While parts are awaited the frame is left alone, and the mark keeps its place until a later call
// finds them.
void CLitRedline::UpdateFromAnchors() {
    if (AwaitsParts()) return;
    // An anchor on the redline itself would carry it away.
    const CLitAnchor* const anchor = FindAnchor(0);
    if (anchor && anchor->GetOwner() != this) PlaceAt(anchor->GetWorldFrame());
}

void CLitRedline::PlaceAnchors() {
    if (CLitAnchor* const anchor = FindAnchor(0)) anchor->SetWorldFrame(GetWorldFrame());
}

// The mark moves first, since PlaceAnchors reads its world frame. During a drag nothing is
// recorded here, because the transaction is still open and the next move starts over.
void CLitRedline::SetLocation(CLitPropLocation* property) {
    if (!property || property->GetValue() == GetLocalLocation()) return;
    SetLocalLocation(property->GetValue());
    InvalidateBoundsAbove();
    PlaceAnchors();
    if (!m_drag.IsActive()) RecordAnchors();
}

// Collects the saved anchors in a single command, which is applied only if it holds at least one.
void CLitRedline::RecordAnchors() {
    if (!m_pVornic) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    for (const auto& [id, anchor] : GetAnchorMap())
        if (anchor->m_bSaved) command->GetMap().SetProperty(this, LitMake<CLitPropAnchor>(*anchor));
    if (!command->GetMap().IsEmpty()) command->Apply();
}

// The id inside the property picks the anchor; a null property or an unknown id changes nothing.
// The assignment may bring a different owner, so the observed groups are renewed before the mark
// is placed.
void CLitRedline::MoveAnchor(CLitPropAnchor* property) {
    CLitAnchor* const anchor = property ? FindAnchor(property->GetValue().m_nId) : nullptr;
    if (!anchor) return;
    *anchor = property->GetValue();
    m_observed.ObserveOwners(*this);
    UpdateFromAnchors();
}

void CLitRedline::AppendAnchorModifiers(CLitModifierList& list) {
    for (const auto& [id, anchor] : GetAnchorMap())
        if (anchor->m_bSaved) list.push_back(MakeAnchorModifier(id, true));
}

void CLitRedline::FollowAnchorOwner(CLitKAssyGroup& owner) {
    if (&owner != this) m_observed.Observe(owner);
}

void CLitRedline::OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) {
    if (group && location) UpdateFromAnchors();
}

// Works from the inside out: the drawables first, then the redline's own bound, then those above
// it.
void CLitRedline::OnShapeChanged() {
    for (const auto& drawable : GetDrawables())
        drawable->setDirty(SGL_DIRTY_BOUND);
    InvalidateBound();
    InvalidateBoundsAbove();
}

// Look

CLitColor CLitRedline::GetMarkColor() const {
    // The stroke supplies the colour and the line its opacity as alpha. Without a polyline the
    // mark reads as opaque black.
    const CLitDrawPolyline* const line = GetPolylineDrawable(*this);
    if (!line) return {0, 0, 0, 255};
    return CLitColor(line->m_pLineStyle->m_pLineStroke->m_color.GetColorRef(), line->m_nOpacity);
}

void CLitRedline::SetMarkColor(const CLitColor& color) {
    CLitDrawPolyline* const line = GetPolylineDrawable(*this);
    if (!line) return;
    line->m_pLineStyle->m_pLineStroke->m_color.SetColorRef(color.GetColorRef());
    line->m_nOpacity = color.m_nAlpha;
}

void CLitRedline::SetColor(CLitPropColor* property) {
    if (property)
        SetMarkColor(CLitColor(property->GetValue().GetColorRef(), GetMarkColor().m_nAlpha));
}

// For a ghostly mark the line keeps its fainter opacity and only the stored alpha changes. If it
// is drawn at 60, setting 200 stores 200 and leaves 60 on the line.
void CLitRedline::SetAlpha(CLitPropUChar* property) {
    if (!property) return;
    if (GetVisibilityMode() != LIT_GHOSTLY)
        SetMarkColor(CLitColor(GetMarkColor().GetColorRef(), property->GetValue()));
    LitStoreAlpha(*this, property->GetValue());
}

float CLitRedline::GetLineWidth() const {
    const CLitDrawPolyline* const line = GetPolylineDrawable(*this);
    return line ? line->m_pLineStyle->m_pLineStroke->m_fWidth : 1;
}

CLitMaterial& CLitRedline::GetMaterial(CLitMaterial& material, bool) const {
    return material = CLitMaterial(GetMarkColor());
}

void CLitRedline::UpdateRenderStates(const CLitMaterial& material, unsigned) {
    SetMarkColor(material.m_diffuse);
}

void CLitRedline::SetStayOnTop(bool on) {
    if (std::exchange(m_bStayOnTop, on) != on) ApplyStayOnTop();
}

// The flag has to reach the statelets of each drawable, the drawables that are a
// CLitDrawComponent, and the polyline, or these would disagree.
void CLitRedline::ApplyStayOnTop() {
    for (const auto& drawable : GetDrawables()) {
        if (m_bStayOnTop)
            ReplaceStatelet(*drawable, OnTopStatelet());
        else
            RemoveStatelets(*drawable, OnTopStatelet()->getType());
        if (auto* const component = dynamic_cast<CLitDrawComponent*>(drawable.get()))
            component->SetStayOnTop(m_bStayOnTop);
    }
    if (CLitDrawPolyline* const line = GetPolylineDrawable(*this))
        line->m_bAlwaysInFront = m_bStayOnTop;
}

// Drags

void CLitRedline::BeginDrag() {
    // With anchor 0 the location follows from the anchor, so it isn't named; without one the
    // location itself is what the drag changes.
    if (FindAnchor(0))
        m_drag.Begin();
    else
        m_drag.Begin({u"Actor.Location"});
}

void CLitRedline::DragBody(CLitViewport& viewport, const QPoint& press, const QPoint& current) {
    CLitPub::OnMouseMove(&viewport, press, current);
}

// Each anchor is shifted on a clone and handed to MoveAnchor, which also brings owners and
// placement up to date.
void CLitRedline::DragAnchors(const sglVec3f& way) {
    for (const auto& [id, anchor] : GetAnchorMap()) {
        if (!anchor->m_bSaved || m_carriedAnchors.contains(id)) continue;
        const LitRef<CLitAnchor> moved = LitClone(*anchor);
        CLitFrame frame = moved->GetWorldFrame();
        frame.Translate(way);
        moved->SetWorldFrame(frame);
        MoveAnchor(LitMake<CLitPropAnchor>(*moved).get());
    }
}

void CLitRedline::DragHandle(const CLitAnchor& handle, bool) {
    MoveAnchor(LitMake<CLitPropAnchor>(handle).get());
}

// Forgets the carried anchors of the previous drag, so SetCarriedAnchors has to be called after
// this, and before the first move.
bool CLitRedline::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    if (GetDrawables().empty()) return false;
    CLitPub::OnMouseDown(viewport, point);
    m_carriedAnchors.clear();
    BeginDrag();
    return true;
}

void CLitRedline::OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) {
    if (!viewport || !m_drag.IsActive()) return;
    // Each move starts from the values at the press, and the way is measured from there. If the
    // pointer is 3 units away and then 5, the mark ends up 5 away, not 8.
    m_drag.Restore();
    const CLitKSelectionManager& selections = *m_pVornic->GetSelectionManager();
    const CLitSelection& selection = *selections.GetSelection();
    // Carried anchors take precedence over a drag of the body. For several selected objects the
    // qualified call skips overrides, so a circle moves with the others instead of changing its
    // radius.
    if (!m_carriedAnchors.empty())
        DragAnchors(selections.UnprojectOnDragPlane(current) -
                    selections.UnprojectOnDragPlane(press));
    else if (selection.GetCount() > 1 && selection.Contains(this))
        CLitRedline::DragBody(*viewport, press, current);
    else
        DragBody(*viewport, press, current);
}

// The release point is applied as a last move before the commit. Without a map nothing is
// committed, and AbortAnchorDrag ends the drag by cancelling it.
void CLitRedline::OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                            CLitPropertyMap* changes) {
    OnMouseMove(viewport, press, release);
    if (changes) m_drag.CommitTo(*changes);
    AbortAnchorDrag();
}

bool CLitRedline::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!anchor || GetDrawables().empty()) return false;
    BeginDrag();
    return true;
}

void CLitRedline::OnAnchorDrag(CLitAnchor* anchor) {
    if (anchor && m_drag.IsActive()) DragHandle(*anchor, false);
}

// OnDragOver runs while the transaction is still open, before Commit.
void CLitRedline::OnAnchorDragEnd(CLitAnchor* anchor) {
    if (anchor && m_drag.IsActive()) DragHandle(*anchor, true);
    OnDragOver();
    m_drag.Commit();
}

void CLitRedline::AbortAnchorDrag() {
    OnDragOver();
    m_drag.Cancel();
}

// Output

void CLitRedline::GetFramedComponents(std::vector<FramedComponent>& list) {
    // A fully transparent line adds nothing. The clone gets its owner by hand, since SetGeode sets
    // it only on the line in the geode.
    const CLitDrawPolyline* const line = GetPolylineDrawable(*this);
    if (!line || line->m_nOpacity == 0) return;
    const LitRef<CLitDrawPolyline> copy = LitClone(*line);
    copy->m_pOwner = this;
    list.push_back({copy, {}, 1});
}

void CLitRedline::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetFreehandProperties().Append(*this, list, all);
}

LitRef<CLitIModifier> CLitRedline::FindModifier(std::int32_t id, bool all) {
    return all || IsUpdateEnabled() ? GetFreehandProperties().Find(*this, id, all) : nullptr;
}

void CLitRedline::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = WriteAnnotationElement(parent, context);
    if (CLitDrawPolyline* const line = GetPolylineDrawable(*this); line && element)
        line->SaveXML(element, context);
}
