/*
 * Draws the handles of anchors, and the arrows around a handle being dragged, in immediate-mode
 * OpenGL. A 3D handle is drawn at its origin under its owner's matrix, while a 2D one first gets a
 * window position from GetPlace and is drawn in window coordinates. Highlights of both kinds are
 * drawn in window coordinates, so a 3D anchor projects its origin first. A HandleState is held
 * around the drawing, and the helpers count on it: they change colour, line width and point size
 * without putting them back.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitSensor.h"
#include "engine/scene/drawn/LitDrawIcon.h"
#include "engine/viewport/LitDC.h"
#include "Fennix/values/LitLink.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <cmath>
#include <initializer_list>
#include <numbers>

#include <GL/gl.h>

namespace {

const CLitColor BLACK{0, 0, 0, 255};
/// How near to a 2D handle a pick must be, in pixels.
constexpr int PICK_RADIUS = 8;

/// Sizes here are pixels of an ordinary screen; this many device pixels make one.
float GetPixel() { return CLitDC::GetCurrent().GetPixelRatio(); }

/// The handle is drawn from both sides, in colours of its own.
class HandleState {
public:
    // The pushed groups cover all that the helpers change: blending, point size and smoothing,
    // line width and smoothing, the current colour and face culling. Lighting isn't among them, so
    // whoever switches it must save it separately.
    HandleState() {
        glPushAttrib(GL_COLOR_BUFFER_BIT | GL_POINT_BIT | GL_LINE_BIT | GL_CURRENT_BIT |
                     GL_POLYGON_BIT);
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        glDisable(GL_POINT_SMOOTH);
        glDisable(GL_CULL_FACE);
    }
    ~HandleState() { glPopAttrib(); }
    // A copy would pop the attribute stack a second time and take away an entry that belongs to
    // somebody else.
    HandleState(const HandleState&) = delete;
    HandleState& operator=(const HandleState&) = delete;
};

void SetColor(const CLitColor& color) {
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
}

// The size is a diameter in ordinary pixels. It is set before glBegin because OpenGL accepts no
// change of point size between glBegin and glEnd.
void DrawPoint(const sglVec3f& place, float size, const CLitColor& color) {
    glPointSize(size * GetPixel());
    SetColor(color);
    glBegin(GL_POINTS);
    glVertex3fv(place.data());
    glEnd();
}

using Corners = std::initializer_list<sglVec3f>;

void DrawCorners(GLenum primitive, const Corners& corners) {
    glBegin(primitive);
    for (const sglVec3f& corner : corners)
        glVertex3fv(corner.data());
    glEnd();
}

// The same corners serve as fan and as closed outline, so they must run around the shape in order,
// and the shape must be convex for the fan to fill it properly.
void DrawShape(const Corners& corners, const CLitColor& fill, const CLitColor& outline) {
    SetColor(fill);
    DrawCorners(GL_TRIANGLE_FAN, corners);
    glLineWidth(GetPixel());
    CLitRenderer::SmoothLines();
    SetColor(outline);
    DrawCorners(GL_LINE_LOOP, corners);
    glDisable(GL_LINE_SMOOTH);
}

void DrawRectangle(float left, float bottom, float right, float top, const CLitColor& fill) {
    DrawShape({{left, bottom, 0}, {left, top, 0}, {right, top, 0}, {right, bottom, 0}}, fill,
              BLACK);
}

// The points go from the largest to the smallest, each leaving a rim of the one before. Diameters
// 7.5 and 6 leave a black rim of 0.75 pixels; with emphasis, 10 and 8 add a black ring 1 pixel
// wide outside, with white between the two. Point smoothing makes the points round instead of
// square.
void DrawDisc(const sglVec3f& place, const CLitAnchor& anchor) {
    glEnable(GL_POINT_SMOOTH);
    if (anchor.m_bEmphasis) {
        DrawPoint(place, 10, BLACK);
        DrawPoint(place, 8, {255, 255, 255, 255});
    }
    DrawPoint(place, 7.5f, BLACK);
    DrawPoint(place, 6, anchor.m_color);
    glDisable(GL_POINT_SMOOTH);
}

// In window coordinates, whose y axis goes down, the picture is turned over.
void DrawIconHandle(const sglVec3f& place, bool inWindow) {
    const auto icon = LitMake<CLitDrawIcon>();
    icon->SetTextureByName(CLitDC::GetCurrent().GetViewport(),
                           CLitTextureManager::GetMapPath(QStringLiteral("anchor.bmp")), false);
    icon->m_fWidth = icon->m_fHeight = 32;
    icon->m_bRotate = inWindow;
    icon->m_fAngle = 180;
    CLitRenderer::BeginViewAlignedAt(place);
    icon->drawImpl({});
    CLitRenderer::EndViewAligned();
}

// Three squares, so that the target can be hit from every side.
void DrawPickTarget(const sglVec3f& place) {
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    // Outside selection mode nothing is drawn, which is what makes the target invisible yet
    // pickable.
    if (mode != GL_SELECT) return;
    glPushMatrix();
    glTranslatef(place.x, place.y, place.z);
    // Half the side of a square. With a scene view it follows the marker scale; without one it is
    // a single unit of the current coordinates.
    const float r = CLitRenderer::GetSceneView() ? 12 * CLitRenderer::GetMarkerScale() : 1;
    // The squares lie in the XY, XZ and YZ planes of the current matrix, so one that is seen
    // edge-on leaves the others to be hit.
    DrawCorners(GL_QUADS, {{-r, -r, 0}, {r, -r, 0}, {r, r, 0}, {-r, r, 0}});
    DrawCorners(GL_QUADS, {{-r, 0, -r}, {r, 0, -r}, {r, 0, r}, {-r, 0, r}});
    DrawCorners(GL_QUADS, {{0, -r, -r}, {0, r, -r}, {0, r, r}, {0, -r, r}});
    glPopMatrix();
}

/// Degrees from the x axis; the view axis is the third one.
float GetAngle(const sglVec3f& direction) {
    // The z component is ignored. A direction (0, 1) gives 90 degrees, and (-1, 0) gives 180.
    return std::atan2(direction.y, direction.x) * 180 / std::numbers::pi_v<float>;
}

/// A triangle that points along x, its colours and outline fading towards its base.
void DrawArrow(float distance, float halfBase, float length, const CLitColor& base,
               const CLitColor& tip, const CLitColor& outlineBase, const CLitColor& outlineTip) {
    // Both passes share these three corners, first as a filled triangle and then as a loop. The
    // colour is set per corner, so that OpenGL can blend it from the base to the tip.
    const auto draw = [&](GLenum primitive, const CLitColor& atBase, const CLitColor& atTip) {
        glBegin(primitive);
        SetColor(atBase);
        glVertex2f(distance, -halfBase);
        glVertex2f(distance, halfBase);
        SetColor(atTip);
        glVertex2f(distance + length, 0);
        glEnd();
    };
    draw(GL_TRIANGLES, base, tip);
    glLineWidth(GetPixel());
    CLitRenderer::SmoothLines();
    draw(GL_LINE_LOOP, outlineBase, outlineTip);
    glDisable(GL_LINE_SMOOTH);
}

/// Draws evenly spread arrows around a point of the window.
template <class Arrow>
void SpreadArrows(const sglVec3f& place, int count, float angle, const Arrow& drawArrow) {
    // The last transformation acts first on the vertices: an arrow is laid out along x in ordinary
    // pixels, turned, scaled to device pixels and then moved to the place.
    glPushMatrix();
    glTranslatef(place.x, place.y, place.z);
    glScalef(GetPixel(), GetPixel(), 1);
    glRotatef(angle, 0, 0, 1);
    for (int i = 0; i < count; ++i) {
        drawArrow();
        // The turns add up. Three arrows that start at 45 degrees point to 45, 165 and 285. With a
        // count of zero the loop doesn't run, so nothing is divided by zero.
        glRotatef(360.0f / float(count), 0, 0, 1);
    }
    glPopMatrix();
}

void DrawWhiteArrows(const sglVec3f& place, int count, float angle) {
    SpreadArrows(place, count, angle, [] {
        const CLitColor outline{0, 0, 0, 192};
        // The base is 10 wide and the length 5 times the root of 3, about 8.66, which makes the
        // triangle equilateral. It reaches from 15 to about 23.66 pixels from the centre.
        DrawArrow(15, 5, 5 * std::numbers::sqrt3_v<float>, {255, 255, 255, 200},
                  {255, 255, 255, 255}, outline, outline);
    });
}

void DrawColoredArrows(const sglVec3f& place, int count, float angle, const CLitColor& color) {
    // The depth is dropped so that the arrows lie in the same plane as the ring below, whose
    // glVertex2f calls put it at z = 0.
    const sglVec3f flat{place.x, place.y, 0};
    SpreadArrows(flat, count, angle, [&] {
        CLitColor base = color, tip = color;
        // The alpha of the given colour doesn't count; both ends get their own, so that the arrow
        // fades towards its base.
        base.m_nAlpha = 32;
        tip.m_nAlpha = 196;
        DrawArrow(22.5f, 7.5f, 15, base, tip, {0, 0, 0, 32}, BLACK);
    });
    SetColor({255, 255, 255, 64});
    glLineWidth(3 * GetPixel());
    CLitRenderer::SmoothLines();
    constexpr int SIDES = 32;
    // The ring is drawn outside the matrix of SpreadArrows, so its radius has to be scaled to
    // device pixels here. It stays inside the arrows, which begin at 22.5.
    const float r = 10 * GetPixel();
    glBegin(GL_LINE_LOOP);
    for (int i = 0; i < SIDES; ++i) {
        const float turn = 2 * std::numbers::pi_v<float> * float(i) / SIDES;
        glVertex2f(flat.x + r * std::cos(turn), flat.y + r * std::sin(turn));
    }
    glEnd();
    glDisable(GL_LINE_SMOOTH);
}

/// The ordinary arrows: two along the first direction of a triangle, else three.
void DrawWhiteArrows(const sglVec3f& place, const CLitAnchor& anchor) {
    // Two arrows are 180 degrees apart, so they point both ways along the direction. The three
    // others point to 180, 300 and 60 degrees.
    if (anchor.m_nShape == LIT_ANCHOR_TRIANGLE)
        DrawWhiteArrows(place, 2, GetAngle(anchor.m_directionU));
    else
        DrawWhiteArrows(place, 3, 180);
}

/// The sensor has a link, which the highlight of a hovered object announces.
bool HasLink(CLitSensor* sensor) {
    // The cast of a null sensor is null too, so an anchor without a sensor has no link.
    const auto* actor = dynamic_cast<CLitActor*>(sensor);
    return actor && actor->GetLink().IsDefined();
}

/// The context draws for the viewport in which the user works on the sensor's document.
bool IsInCurrentViewport(CLitSensor* sensor) {
    const CLitViewport* viewport = CLitDC::GetCurrent().GetViewport();
    const auto* handler = dynamic_cast<CLitVornicHandler*>(sensor);
    // False as well when there is no current viewport, when the sensor is null or no handler, or
    // when it has no document.
    return viewport && handler && handler->GetVornic() &&
           handler->GetVornic()->GetCurrentViewport() == viewport;
}

} // namespace

void CLitAnchor3D::Draw(CLitDC*) {
    if (!m_bVisible) return;
    const HandleState state;
    const CLitFrame* const owner = FindOwnerFrame();
    // The origin is in the owner's coordinates. Without a known owner frame it is taken as a place
    // in the current coordinates. The pop at the end depends on the same pointer, so no case may
    // return early.
    if (owner) owner->PushGLMatrix();
    const sglVec3f place = GetOrigin();
    switch (m_nShape) {
    case LIT_ANCHOR_DISC:
        DrawDisc(place, *this);
        break;
    case LIT_ANCHOR_ICON:
        DrawIconHandle(place, false);
        break;
    case LIT_ANCHOR_PICK_TARGET:
        DrawPickTarget(place);
        break;
    case LIT_ANCHOR_SQUARE:
    case LIT_ANCHOR_DIAMOND:
    case LIT_ANCHOR_QUARTERED_SQUARE: {
        CLitRenderer::BeginViewAlignedAt(place);
        const float unit = CLitRenderer::GetMarkerScale();
        const float r = 5 * unit;
        if (m_nShape == LIT_ANCHOR_SQUARE) {
            DrawRectangle(-6 * unit, -6 * unit, 6 * unit, 6 * unit, {128, 128, 128, 255});
            glEnable(GL_POINT_SMOOTH);
            // DrawPoint sizes the dot in pixels by itself, so the marker scale isn't applied to
            // it, unlike the square around it.
            DrawPoint({}, 3, {192, 192, 192, 255});
        } else if (m_nShape == LIT_ANCHOR_DIAMOND) {
            DrawShape({{0, r, 0}, {-r, 0, 0}, {0, -r, 0}, {r, 0, 0}}, {255, 245, 100, 204},
                      {0, 0, 0, 204});
        } else {
            DrawRectangle(-r, -r, r, r, {192, 192, 192, 255});
            // Only the quarter from the lower left corner to the centre is painted over in a
            // darker grey.
            DrawRectangle(-r, -r, 0, 0, {128, 128, 128, 255});
        }
        CLitRenderer::EndViewAligned();
        break;
    }
    default:
        break;
    }
    if (owner) glPopMatrix();
}

void CLitAnchor3D::DrawHighlight(CLitDC*) {
    if (!m_bVisible) return;
    const HandleState state;
    // The matrices are captured before Begin2DInViewport sets up window coordinates. They stand in
    // for the scene view when there is none.
    CLitMatRender current;
    current.Capture();
    const CLitMatRender& scene =
        CLitRenderer::GetSceneView() ? *CLitRenderer::GetSceneView() : current;
    const CLitFrame frame = GetWorldFrame();
    const sglVec3f place = scene.GetProjected(frame.GetOrigin(), true);
    CLitRenderer::Begin2DInViewport(true);
    switch (m_nHighlightStyle) {
    case LIT_ARROWS_COLORED:
        DrawColoredArrows(place, 3, 45, {255, 0, 0});
        break;
    case LIT_ARROWS_WHITE:
        DrawWhiteArrows(place, *this);
        break;
    case LIT_ARROWS_ALONG_X: {
        // The viewer's y axis goes up, the window's goes down.
        const sglVec3f seen = scene.GetModelViewFrame().VectorToLocal(frame.GetXAxis());
        // An X axis seen as (1, 1), to the upper right, becomes (1, -1), an angle of -45 degrees,
        // which also points to the upper right where y goes down.
        DrawWhiteArrows(place, 2, GetAngle({seen.x, -seen.y, 0}));
        break;
    }
    default:
        break;
    }
    CLitRenderer::End2D();
}

sglVec3f CLitAnchor2D::GetPlace() const {
    GLint viewport[4] = {};
    glGetIntegerv(GL_VIEWPORT, viewport);
    sglVec3f place = GetOrigin();
    // At 50 percent in a viewport 800 pixels wide, x becomes 50 * 800 / 100 = 400. Percentages are
    // turned into pixels first, so that PlaceAnchor2D gets pixels in either mode.
    if (m_bPercent) {
        place.x *= float(viewport[2]) / 100;
        place.y *= float(viewport[3]) / 100;
    }
    const auto* owner = dynamic_cast<const CLitSensor*>(GetOwner());
    // The owner is asked first, and the sensor gets its turn only if the owner is no sensor or
    // returns false.
    if (owner && owner->PlaceAnchor2D(place, viewport[2], viewport[3])) return place;
    // A panel places the anchors that others have on it; its own handles are pixels.
    const auto* const actor = dynamic_cast<const CLitActor*>(m_pSensor);
    // An overlay that isn't a text actor is passed over here. The result isn't needed, since the
    // place is returned either way.
    if (m_pSensor && !(actor && actor->Is2dOverlay() && !actor->IsTextActor()))
        m_pSensor->PlaceAnchor2D(place, viewport[2], viewport[3]);
    return place;
}

void CLitAnchor2D::Draw(CLitDC* dc) {
    if (!m_bVisible || !IsInCurrentViewport(m_pSensor)) return;
    if (CLitDC::GetCurrent().m_nPass == LIT_PASS_HIGHLIGHT && HasLink(m_pSensor)) return;
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    const sglVec3f place = GetPlace();
    if (mode == GL_SELECT) {
        // The pick area reaches this far to each side of the pick point: 8 device pixels at a
        // ratio of 1, 16 at a ratio of 2.
        const QPoint reach = QPoint(PICK_RADIUS, PICK_RADIUS) * GetPixel();
        const QPoint pick = CLitRenderer::GetPickPoint();
        CLitRenderer::Begin2DPick(pick - reach, pick + reach, true);
    } else {
        CLitRenderer::Begin2DInViewport(true);
    }
    DrawHandle(place, dc);
    CLitRenderer::End2D();
}

void CLitAnchor2D::DrawHandle(const sglVec3f& place, CLitDC* dc) const {
    const HandleState state;
    // In passes other than the ordinary one the handle is larger and more opaque. A null context
    // counts as the ordinary pass.
    const bool strong = dc && dc->m_nPass != LIT_PASS_ORDINARY;
    const float r = (strong ? 5 : 3) * GetPixel();
    const std::uint8_t alpha = strong ? 128 : 64;
    const CLitColor fill(128, 128, 128, alpha), outline(0, 0, 0, alpha);
    const sglVec3f u = m_directionU * r, v = m_directionV * r;
    switch (m_nShape) {
    case LIT_ANCHOR_DISC:
        DrawDisc(place, *this);
        break;
    case LIT_ANCHOR_TRIANGLE:
        // The tip lies at place + u and the base is centred on place - u. With the default axes
        // and r = 3, the tip is 3 pixels to the right and the base is 6 pixels high.
        DrawShape({place - u - v, place - u + v, place + u}, fill, outline);
        break;
    case LIT_ANCHOR_SQUARE:
        // HandleState doesn't save the lighting, hence the push and pop of its own.
        glPushAttrib(GL_LIGHTING_BIT);
        glDisable(GL_LIGHTING);
        DrawShape({place - u - v, place - u + v, place + u + v, place + u - v}, fill, outline);
        glPopAttrib();
        break;
    case LIT_ANCHOR_ICON:
        DrawIconHandle(place, true);
        break;
    case LIT_ANCHOR_MOVE:
        SpreadArrows(place, 4, 0, [&] {
            glLineWidth(GetPixel());
            CLitRenderer::SmoothLines();
            SetColor(outline);
            // An open outline of one arrow, from the shaft at 2 to the tip at 10 pixels. Turned by
            // 90 degrees, (-2, -2) becomes (2, -2), so neighbouring shafts meet and the four
            // arrows close into a cross.
            DrawCorners(GL_LINE_STRIP, {{-2, -2, 0},
                                        {-2, -6, 0},
                                        {-4, -6, 0},
                                        {0, -10, 0},
                                        {4, -6, 0},
                                        {2, -6, 0},
                                        {2, -2, 0}});
            glDisable(GL_LINE_SMOOTH);
        });
        break;
    default:
        break;
    }
}

void CLitAnchor2D::DrawHighlight(CLitDC*) {
    if (!m_bVisible) return;
    const HandleState state;
    const sglVec3f place = GetPlace();
    CLitRenderer::Begin2DInViewport(true);
    if (m_nHighlightStyle == LIT_ARROWS_WHITE) {
        DrawWhiteArrows(place, *this);
    } else if (m_nHighlightStyle == LIT_ARROWS_COLORED) {
        const bool along = m_nShape == LIT_ANCHOR_TRIANGLE;
        // A triangle gets two opposite arrows along its first direction, other shapes three from
        // 45 degrees on.
        DrawColoredArrows(place, along ? 2 : 3, along ? GetAngle(m_directionU) : 45, {0, 0, 255});
    }
    CLitRenderer::End2D();
}
