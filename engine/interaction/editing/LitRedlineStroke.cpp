/*
 * Collects the points of a freehand line as the mouse moves and turns them into a redline
 * annotation. The first pixel decides whether the stroke belongs to a panel; if so, just pixels
 * are kept, otherwise each pixel is paired with a point in the world. Finishing empties the lists
 * and the two targets, so the next tracked point begins a new stroke. Tracking can itself finish a
 * stroke and go on with another when the line jumps off a surface. Drawing uses the pixels alone
 * and needs no projection.
 */
#include "engine/interaction/editing/LitRedlineStroke.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRedline.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitSnapManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "engine/interaction/LitAddAnnotation.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/redlines/LitRedline2d.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/forms/LitXml.h"
#include "platform/Texts.h"
#include "sgl/nodes/sglGeode.h"

namespace {

constexpr int TEXT_REDLINING = 11119;
/// How far a stroke floats above a part, as a share of the part's size.
constexpr float STROKE_LIFT = 0.005f;
constexpr float STROKE_PIXELS = 5;

// Takes the highest number found behind the prefix and adds one, so gaps stay open: with 3 and 7
// in use the next is 8, and without any redline it is 1.
QString MakeRedlineName(CLitSceneManager& scene) {
    const QString prefix = platform::text(TEXT_REDLINING);
    LitActorList redlines;
    for (const QString& name : {QStringLiteral("CLitRedline"), QStringLiteral("CLitRedline2d")})
        scene.GetActorsByClassName(name, redlines);
    qint64 highest = 0;
    for (const CLitActor* const redline : redlines) {
        const QString& name = redline->GetDisplayName();
        // The prefix may stand anywhere in the name; what comes before it is ignored.
        if (const qsizetype place = name.indexOf(prefix); place >= 0)
            highest = std::max<qint64>(highest,
                                       ParseInteger(name.sliced(place + prefix.size()).trimmed()));
    }
    return prefix + u' ' + QString::number(highest + 1);
}

// The tolerance grows with the stroke, so it suits world units as well as panel pixels: a bounding
// box with a diagonal of 200 gives 0.2.
std::vector<sglVec3f> SimplifyStroke(const std::vector<sglVec3f>& points) {
    CLitBBox box;
    for (const sglVec3f& point : points)
        box.ExtendBy(point);
    return SimplifyPolyline(box.GetDiagonal() / 1000, points);
}

// The part may be null; the redline then has an anchor without an owner and follows nothing.
LitRef<CLitRedline> MakeRedlineInSpace(CLitVornic& core, const std::vector<sglVec3f>& points,
                                       CLitActor* part) {
    const auto line = sglMake<CLitDrawPolyline>();
    line->SetPoints(SimplifyStroke(points));
    const auto redline = LitMake<CLitRedline>(&core);
    redline->SetGeode(MakeAnnotationGeode(line.get()).get());
    // The points stay in the world's coordinates; the anchor carries them along with the part.
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->m_nId = 0;
    anchor->SetOwner(part);
    anchor->SetWorldFrame({});
    redline->AddAnchor(anchor.get());
    if (part) redline->FollowAnchorOwner(*part);
    // Comes last because it works from the anchor added above.
    redline->UpdateFromAnchors();
    return redline;
}

void NameAndStyle(CLitRedline& redline, CLitVornic& core) {
    auto& stroke = *GetPolylineDrawable(redline)->m_pLineStyle->m_pLineStroke;
    // Without a paper output manager the stroke keeps the width it was made with.
    if (const CLitPaperOutputManager* const paper = core.GetPaperOutputManager())
        stroke.m_fWidth = float(paper->GetLineWidth());
    stroke.m_color.SetColorRef(GetDefaultRedlineColor().GetColorRef());
    redline.SetDisplayName(MakeRedlineName(*core.GetSceneManager()));
    core.GetPropertyManager()->ApplyCurrentStyle(&redline, 0);
}

// Gives nothing when there is no snap manager or nothing was caught, and the caller then keeps its
// own point.
std::optional<sglVec3f> SnapStrokePoint(CLitViewport& viewport, const QPoint& pixel,
                                        const sglVec3f& reference) {
    CLitSnapManager* const snap = viewport.GetVornic()->GetSnapManager();
    CLitIntersectResult caught;
    if (!snap || !snap->Snap(pixel, reference, &viewport.GetRenderer().GetDC(), caught, false))
        return {};
    snap->EndSnap();
    return caught.m_vSurfacePoint;
}

} // namespace

LitRedlineStroke::LitRedlineStroke() = default;

LitRedlineStroke::~LitRedlineStroke() = default;

void LitRedlineStroke::TrackRedlineStroke(CLitViewport& viewport, const LitMouse& mouse) {
    CLitKSelectionManager& selections = *viewport.GetSelectionManager();
    const QPoint& pixel = mouse.m_point;
    if (m_pixels.empty())
        m_panel =
            LitFindPanelAt(viewport, pixel, !selections.PickAt({pixel, QSize(1, 1)}, false, true));
    if (m_panel) {
        m_pixels.emplace_back(float(pixel.x()), float(pixel.y()));
        return viewport.Redraw(LIT_REDRAW_REPAINT);
    }
    // A free stroke picks a part just for its first point and keeps it; with Ctrl or Shift the
    // part is picked anew at every move.
    const bool isFree = !(mouse.m_keys & (Qt::ControlModifier | Qt::ShiftModifier));
    // A copy, because finishing the old stroke below still needs the former part in the member.
    LitRef<CLitActor> part = m_part;
    if (!isFree || m_points.empty())
        if (CLitSensor* const sensor = selections.PickAt({pixel, QSize(1, 1)}, false, true))
            part = dynamic_cast<CLitActor*>(sensor);
    // Scales both the lift and the longest allowed jump. For a part of size 200 the point is
    // raised by 1, and a step of more than 100 ends the stroke. Without a part there is no lift.
    const float size = part ? part->GetWorldBound().GetMaxSize() : 0;

    // Held by value, since finishing empties the list. The first point has no predecessor and
    // takes the camera's target instead.
    const sglVec3f last =
        m_points.empty() ? viewport.GetCamera()->GetTargetPosition() : m_points.back();
    std::optional<sglVec3f> point;
    sglVec2f seen;
    {
        const LitLensLook look(viewport, pixel);
        point = selections.UnprojectScreenPoint(pixel);
        if (point) *point -= viewport.GetPickAxis(pixel).GetDirection() * (STROKE_LIFT * size);
        // A snapped point replaces the picked one and is not lifted. The plane through the last
        // point serves when neither picking nor snapping found anything.
        if (isFree) {
            if (const auto snapped = SnapStrokePoint(viewport, pixel, point.value_or(last)))
                point = snapped;
            if (!point) point = selections.ProjectToViewPlane(last, pixel);
        }
        // With Ctrl or Shift a pointer beside all surfaces adds nothing, but the stroke stays open
        // for the next hit.
        if (!point) return;
        seen = LitViewProjection::Of(&viewport)->Project(*point);
    }

    // A stroke on surfaces ends where it would jump through the air.
    if (!isFree && part && !m_points.empty() && (*point - last).length() > size / 2)
        FinishRedlineStroke(viewport);
    // Set after a possible finish, which clears it; this point is then the first of the new
    // stroke.
    m_part = part;
    m_points.push_back(*point);
    m_pixels.push_back(seen);
    viewport.Redraw(LIT_REDRAW_REPAINT);
}

// Moves everything out of the members first, so that they are empty whichever way the method
// returns.
void LitRedlineStroke::FinishRedlineStroke(CLitViewport& viewport) {
    std::vector<sglVec3f> points = std::exchange(m_points, {});
    const std::vector<sglVec2f> pixels = std::exchange(m_pixels, {});
    const LitRef<CLitActor> part = std::exchange(m_part, nullptr);
    const LitRef<CLit2dWidgetPanel> panel = std::exchange(m_panel, nullptr);
    viewport.Redraw(LIT_REDRAW_REPAINT);
    // A mere click leaves a single pixel, and that makes no line.
    if (pixels.size() < 2) return;
    CLitVornic& core = *viewport.GetVornic();
    LitRef<CLitRedline> redline;
    if (panel) {
        // Nothing was collected in the world on a panel, so the points are built here from the
        // pixels, with a depth of zero.
        for (const sglVec2f& pixel : pixels)
            points.emplace_back(pixel.x, pixel.y, 0);
        redline = CLitRedline2d::Create(*panel, SimplifyStroke(points));
    } else {
        redline = MakeRedlineInSpace(core, points, part.get());
    }
    NameAndStyle(*redline, core);
    AddAnnotationWithFade(*redline);
}

void LitRedlineStroke::Draw() const {
    const LitFlatDrawing flat(true);
    // Saves the states changed below, so that blending, stipple, width and colour are restored for
    // whatever is drawn next.
    glPushAttrib(GL_ENABLE_BIT | GL_LINE_BIT | GL_CURRENT_BIT);
    glEnable(GL_BLEND);
    glDisable(GL_LINE_STIPPLE);
    glLineWidth(ScreenToDrawnPixels(STROKE_PIXELS));
    ApplyColorGL(GetDefaultRedlineColor());
    glBegin(GL_LINE_STRIP);
    for (const sglVec2f& pixel : m_pixels)
        glVertex2fv(pixel.data());
    glEnd();
    glPopAttrib();
}
