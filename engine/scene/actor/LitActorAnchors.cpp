/*
 * Offers an actor's anchors as modifiers, moves them while they are dragged, draws them and lists
 * their ids in XML. Without a path, drags go to the group class. With one, the start of a drag
 * stores a copy of the anchor in m_extras, each move sets the anchor directly, and the end puts
 * the copy back before it makes one change of the document. AbortAnchorDrag is thus both the way
 * to cancel a drag and a step in finishing it.
 */
#include "engine/scene/actor/LitActorExtras.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitIsPulsing.h"
#include "engine/viewport/LitDC.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"

#include <utility>

#include <GL/gl.h>

namespace {

constexpr std::int32_t LABEL_ANCHOR = 11092;

// Must run between glBegin and glEnd, and from + 1 has to be a valid index.
void DrawSegment(const std::vector<sglVec3f>& points, std::size_t from) {
    glVertex3fv(&points[from].x);
    glVertex3fv(&points[from + 1].x);
}

// The handles of the curve, and the lines between those of each piece.
void DrawControlPolygon(const std::vector<sglVec3f>& points) {
    glEnable(GL_LINE_STIPPLE);
    const float pixel = CLitDC::GetCurrent().GetPixelRatio();
    glLineWidth(pixel);
    glLineStipple(qRound(pixel), 0x3333);
    glColor4ub(0, 0, 128, 255);
    glBegin(GL_LINES);
    // For points 0 to 6 this draws 0-1, 2-3, 3-4 and 5-6; the pass below adds 1-2 and 4-5 in a
    // sparser pattern. Writing i + 1 < size keeps an empty list from wrapping below zero.
    for (std::size_t i = 0; i + 1 < points.size(); ++i)
        if (i % 3 != 1) DrawSegment(points, i);
    glEnd();
    glLineStipple(qRound(pixel), 0x1111);
    glColor4ub(0, 0, 128, 128);
    glBegin(GL_LINES);
    for (std::size_t i = 1; i + 1 < points.size(); i += 3)
        DrawSegment(points, i);
    glEnd();
    glDisable(GL_LINE_STIPPLE);
}

void WriteIds(const platform::XmlElement& parent, const char* name, const QString& ids) {
    if (!ids.isEmpty()) XmlSetNodeText(XmlAppendElement(parent, name), ids);
}

} // namespace

LitRef<CLitIModifier> CLitActor::MakeAnchorModifier(std::int32_t id, bool animatable) {
    const CLitAnchor* const anchor = FindAnchor(id);
    if (!anchor) return {};
    const auto property = LitMake<CLitPropAnchor>(*anchor);
    property->SetAnimatable(animatable);
    property->SetVisible(false);
    property->SetLabelId(LABEL_ANCHOR);
    return LitBind<&CLitActor::MoveAnchor>(this, property);
}

void CLitActor::AppendAnchorModifiers(CLitModifierList& list) {
    AppendAnchorModifierList(list, true);
}

void CLitActor::AppendAnchorModifierList(CLitModifierList& list, bool animatable) {
    for (const auto& [id, anchor] : GetAnchorMap())
        list.push_back(MakeAnchorModifier(id, animatable));
}

bool CLitActor::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!anchor) return true;
    if (!GetPath())
        CLitKAssyGroup::OnAnchorDragStart(anchor);
    else if (const CLitAnchor* const present = FindAnchor(anchor->m_nId))
        m_extras->m_draggedAnchor = LitMake<CLitPropAnchor>(*present);
    return true;
}

void CLitActor::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor) return;
    if (!GetPath()) return CLitKAssyGroup::OnAnchorDrag(anchor);
    AttachToPart(*anchor);
    // Nobody hears of the way there: only the end of a drag is a change of the document.
    MoveAnchor(LitMake<CLitPropAnchor>(*anchor).get());
}

void CLitActor::OnAnchorDragEnd(CLitAnchor* anchor) {
    if (!anchor || !m_pVornic) return;
    if (!GetPath()) return CLitKAssyGroup::OnAnchorDragEnd(anchor);
    AttachToPart(*anchor);
    // The step leads from where the drag began.
    const auto end = LitMake<CLitPropAnchor>(*anchor);
    // Puts the anchor back to where it started, so that the change below starts from the old
    // value. The end was copied first, as this move may overwrite it.
    AbortAnchorDrag();
    ChangeProperty(end, true);
    SelectAlone();
}

void CLitActor::AbortAnchorDrag() {
    // Taking the copy out makes a second call do nothing. If the anchor has gone since the drag
    // began, there is nothing to put back either.
    const LitRef<CLitPropAnchor> former =
        m_extras ? std::exchange(m_extras->m_draggedAnchor, nullptr) : nullptr;
    const CLitAnchor* const anchor = former ? FindAnchor(former->GetValue().m_nId) : nullptr;
    if (!anchor) return;
    MoveAnchor(former.get());
    // The handle may have been put back before, without the tube.
    m_extras->m_attachedTo->ObserveOwners(*this);
    FollowAnchor(*anchor);
    RebuildTube();
}

void CLitActor::DrawAnchors(CLitDC* dc) {
    // While it pulses, it waits for a click.
    if (LitIsPulsing(*this)) return;
    CLitSensor::DrawAnchors(dc);
    const CLitBezier* const path = GetPath();
    if (!path) return;
    PushWorldMatrix();
    DrawControlPolygon(path->GetControlPoints());
    glPopMatrix();
}

void CLitActor::WriteDynamicAnchors(const platform::XmlElement& element) const {
    if (!GetAnchorCount()) return;
    QString inSpace, onScreen;
    for (const auto& [id, anchor] : GetAnchorMap()) {
        if (!anchor->m_bSaved) continue;
        // A view may have put on a panel what belongs into space.
        const auto* const rest =
            dynamic_cast<const CLitPropAnchor*>(GetNeutralProperty(CLitPropAnchor::GetIDOf(id)));
        // The value at rest decides only if it has no owner and knows whether it is on screen;
        // otherwise the class of the anchor does. Ids 4 and 9 in space and 6 on screen give "4#9#"
        // and "6#".
        const bool isFree = rest && !rest->GetValue().GetOwnerHandle() && rest->IsOnScreen();
        const bool flat =
            isFree ? *rest->IsOnScreen() : bool(dynamic_cast<const CLitAnchor2D*>(anchor.get()));
        (flat ? onScreen : inSpace) += QString::number(id) + u'#';
    }
    const platform::XmlElement dynamic = XmlAppendElement(element, "Dynamic");
    WriteIds(dynamic, "Anchor", inSpace);
    WriteIds(dynamic, "Anchor2D", onScreen);
}
