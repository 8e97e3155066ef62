/*
 * Draws a redline on a 2D widget panel instead of in the scene. Its points are fractions of the
 * panel's width and height, counted from the top left corner, and become pixels when it is drawn,
 * picked or framed, so it follows the panel's place and size. Anchor 0 ties the two together: its
 * owner is the panel, and its origin is a shift, also in fractions, which a drag changes. Drawing
 * and picking get their place from GetSeenPanel by way of GetArea, so the redline disappears along
 * with its panel.
 */
#include "engine/paper/redlines/LitRedline2d.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"

#include <QLineF>

#include <algorithm>

#include <GL/gl.h>

namespace {

class CLitRedline2dFactory : public CLitAnnotationFactoryOf<CLitRedline2d, CLitDrawRedline2d> {
protected:
    void Prepare(CLitActor& actor, const platform::XmlElement& element, CLitLoadContext&) override {
        // The points are stored in a child element with this name, so changing the string would
        // cut off documents that were saved with it.
        GetPolylineDrawable(actor)->ReadXml(XmlSelectNode(element, "CLitDrawRedline2d"));
    }
};

const LitFactoryRegistrar<CLitRedline2dFactory> s_flatLines{"CLitRedline2d"};

// Tells the properties that have no use for a line on a flat panel. GetModifiers and FindModifier
// share this test, so a property that isn't listed can't be found by its id either.
bool IsOfSpace(std::int32_t id) {
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location"),
                              s_nOnTop = CLitPropIDServer::Instance().GetID(u"Text.StayOnTop");
    return id == s_nPlace || id == s_nOnTop;
}

} // namespace

CLitDrawRedline2d* CLitDrawRedline2d::Clone() const {
    auto* const copy = new CLitDrawRedline2d;
    copy->CopyFrom(*this);
    return copy;
}

// The points are fractions of a panel, not places in the scene, so they mustn't add to the scene's
// bounds. Clearing the dirty mark makes the empty box count as computed.
void CLitDrawRedline2d::computeBound() {
    m_bound.setEmpty();
    clearBoundDirty();
}

void CLitDrawRedline2d::DrawOn(const QRectF& panel) {
    const LitFlatDrawing flat(true);
    // OpenGL applies the last transformation first, so points are scaled and then shifted. On a
    // panel of 400 by 200 pixels at (100, 50), the point (0.5, 0.25) lands on (300, 100). In the
    // other order the shift would be scaled too.
    glTranslated(panel.left(), panel.top(), 0);
    glScaled(panel.width(), panel.height(), 1);
    CLitDrawPolyline::drawImpl({});
}

CLitRedline2d::CLitRedline2d(CLitVornic* core) : CLitRedline(core) {
    // The bound is always empty, so picking must not depend on it. The redline is picked by its
    // pixels, through GetScreenPickDepth and HitTest.
    m_bPickWithoutBound = true;
    m_bInEffectPasses = false;
    SetPickable(false);
    SetScreenPicked(true);
}

CLitRedline2d* CLitRedline2d::Clone() const {
    auto* const copy = new CLitRedline2d(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

LitRef<CLitRedline2d> CLitRedline2d::Create(CLit2dWidgetPanel& panel,
                                            const std::vector<sglVec3f>& pixels) {
    const QRectF area = panel.GetScreenRect();
    std::vector<sglVec3f> points;
    for (const sglVec3f& pixel : pixels) {
        // The inverse of GetPixels for an anchor without a shift: on a panel of 400 by 200 pixels
        // at (100, 50), the pixel (300, 100) becomes (0.5, 0.25).
        const QPointF way = ToPoint(pixel) - area.topLeft();
        points.push_back(ToVector({way.x() / area.width(), way.y() / area.height()}));
    }
    const auto line = sglMake<CLitDrawRedline2d>();
    line->SetPoints(std::move(points));
    const auto redline = LitMake<CLitRedline2d>(panel.GetVornic());
    redline->SetGeode(MakeAnnotationGeode(line.get()).get());
    const auto anchor = LitMake<CLitAnchor2D>();
    // The other methods look the panel up as the owner of anchor 0, so without this id and owner
    // the redline would have no place and wouldn't be drawn.
    anchor->m_nId = 0;
    anchor->SetOwner(&panel);
    redline->AddAnchor(anchor.get());
    return redline;
}

// Where it stands

CLit2dWidgetPanel* CLitRedline2d::GetSeenPanel() const {
    // Null when the anchor is missing, when its owner is no widget panel, and when the panel is
    // hidden or has left the document though the anchor still refers to it.
    const CLitAnchor* const anchor = FindAnchor(0);
    auto* const panel = anchor ? dynamic_cast<CLit2dWidgetPanel*>(anchor->GetOwner()) : nullptr;
    return panel && panel->IsSeen() && !HasLeftTheDocument(*panel) ? panel : nullptr;
}

QRectF CLitRedline2d::GetArea(const CLitViewport* viewport) const {
    const CLit2dWidgetPanel* const panel = GetSeenPanel();
    if (!panel || !panel->GetDrawable2d() || !viewport) return {};
    const QRectF rect = panel->GetDrawable2d()->GetPixelRect(viewport);
    // The anchor exists here, because GetSeenPanel found the panel through it. An origin of (0.25,
    // 0) moves the area of a panel 400 pixels wide by 100 pixels to the right.
    const sglVec3f origin = FindAnchor(0)->GetOrigin();
    return rect.translated(origin.x * rect.width(), origin.y * rect.height());
}

// Maps the points as DrawOn does with its matrix. The two have to agree, or the mouse would miss
// the line that is seen.
QPolygonF CLitRedline2d::GetPixels(const CLitViewport* viewport) const {
    const CLitDrawPolyline* const line = GetPolylineDrawable(*this);
    const QRectF area = GetArea(viewport);
    QPolygonF pixels;
    if (!line || area.isEmpty()) return pixels;
    for (const sglVec3f& point : line->m_vPoints)
        pixels << area.topLeft() + QPointF(point.x * area.width(), point.y * area.height());
    return pixels;
}

std::int32_t CLitRedline2d::GetOverlayOrder() const {
    const CLit2dWidgetPanel* const panel = GetSeenPanel();
    // One above the panel, so that the line lies over it.
    return panel ? panel->GetOverlayOrder() + 1 : 0;
}

bool CLitRedline2d::IsBackground() const {
    const CLit2dWidgetPanel* const panel = GetSeenPanel();
    return panel && panel->IsBackground();
}

// Drawing

void CLitRedline2d::DrawContent(CLitDC* dc) {
    auto* const line = dynamic_cast<CLitDrawRedline2d*>(GetPolylineDrawable(*this));
    const QRectF area = dc ? GetArea(dc->GetViewport()) : QRectF();
    if (line && !area.isEmpty()) line->DrawOn(area);
}

void CLitRedline2d::GetFramedComponents(std::vector<FramedComponent>& list) {
    const CLitDrawPolyline* const line = GetPolylineDrawable(*this);
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    if (!line || line->m_nOpacity == 0 || !projection) return;
    // The camera looks along its negative z axis, so this point lies on the near plane and gives
    // Unproject the depth for the whole line.
    const sglVec3f onNearPlane = projection->GetCameraFrame().PointToGlobal(
        {0, 0, -float(viewport->GetCamera()->GetNear())});
    // A plain polyline, as the redline's own drawable has an empty bound and fractions for points.
    // CopyFrom brings the style, and SetPoints must follow it to replace the points with places in
    // the scene.
    const auto seen = LitMake<CLitDrawPolyline>();
    seen->CopyFrom(*line);
    std::vector<sglVec3f> points;
    for (const QPointF& pixel : GetPixels(viewport))
        points.push_back(projection->Unproject({float(pixel.x()), float(pixel.y())}, onNearPlane));
    seen->SetPoints(std::move(points));
    seen->m_pOwner = this;
    list.push_back({seen, {}, 1});
}

// Mouse

bool CLitRedline2d::Touches(const QRectF& box) const {
    // A segment that passes through a box without ending in it crosses at least one diagonal. In
    // the box from (0, 0) to (10, 10), one from (-5, 8) to (8, -5) cuts a corner and meets only
    // the falling diagonal. One that runs along a diagonal is parallel to it and is found by the
    // other. Fewer than two points touch nothing.
    const QPolygonF pixels = GetPixels(m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr);
    const QLineF falling(box.topLeft(), box.bottomRight()),
        rising(box.bottomLeft(), box.topRight());
    for (qsizetype i = 0; i + 1 < pixels.size(); ++i) {
        const QLineF segment(pixels[i], pixels[i + 1]);
        if (box.contains(segment.p1()) || box.contains(segment.p2()) ||
            segment.intersects(falling) == QLineF::BoundedIntersection ||
            segment.intersects(rising) == QLineF::BoundedIntersection)
            return true;
    }
    return false;
}

double CLitRedline2d::GetScreenPickDepth(int x, int y) {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (!viewport || !IsVisible() || !GetAlpha()) return 0;
    // Half the side of the square around the mouse, in device pixels: a sensitivity of 6 and a
    // pixel ratio of 2 give 6, so the square is 12 wide. A result of 0 means no hit.
    const double reach =
        CLitPreferences::GetInstance().GetMouseSensitivity() * viewport->GetPixelRatio() / 2;
    if (!Touches({x - reach, y - reach, 2 * reach, 2 * reach})) return 0;
    return GetWidgetPickValue(GetOverlayOrder(), IsBackground());
}

// Neither argument is used: the pixels are compared with the renderer's pick area, and without one
// there is no hit.
bool CLitRedline2d::HitTest(CLitDC*, const CLitAxis*) {
    const std::optional<QRect>& area = CLitRenderer::GetPickArea();
    return area && Touches(*area);
}

void CLitRedline2d::OnMouseMove(CLitViewport* viewport, const QPoint& press,
                                const QPoint& current) {
    if (!viewport || !m_drag.IsActive()) return;
    // Each move starts again from the state at the press, since the way is measured from there.
    // Moves to 10 and then 25 pixels shift the line by 25, not 35.
    m_drag.Restore();
    const QRectF area = GetArea(viewport);
    // An empty area also covers a missing panel or anchor, so the lines below can use the anchor
    // and divide by the sides.
    if (IsCarried(0) || area.isEmpty()) return;
    // A copy is shifted and handed to MoveAnchor, so the anchor in use isn't altered here. On a
    // panel 400 pixels wide, 40 pixels add 0.1 to the origin.
    const LitRef<CLitAnchor> moved = LitClone(*FindAnchor(0));
    const QPointF way = current - press;
    moved->SetOrigin(moved->GetOrigin() +
                     ToVector({way.x() / area.width(), way.y() / area.height()}));
    MoveAnchor(LitMake<CLitPropAnchor>(*moved).get());
}

// Properties

void CLitRedline2d::GetModifiers(CLitModifierList& list, bool all) {
    CLitModifierList inSpace;
    CLitRedline::GetModifiers(inSpace, all);
    std::ranges::copy_if(inSpace, std::back_inserter(list), [](const auto& modifier) {
        return modifier && !IsOfSpace(modifier->GetPropertyID());
    });
}

LitRef<CLitIModifier> CLitRedline2d::FindModifier(std::int32_t id, bool all) {
    return IsOfSpace(id) ? nullptr : CLitRedline::FindModifier(id, all);
}
