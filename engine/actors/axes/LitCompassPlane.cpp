/*
 * Draws one plane of the compass with its arrow, and finds where a ray meets them. The constructor
 * derives colour, normal and frame from the handle and the vertical axis; drawing and hit testing
 * then both work in the plane's own coordinates, where z is the normal. They share the same
 * centre, radius and arrow measures, so a change to these moves the picture and the sensitive area
 * together.
 */
#include "engine/actors/axes/LitCompassPlane.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <memory>
#include <numbers>

#include <GL/glu.h>

namespace {

/// In the plane's coordinates.
constexpr sglVec3f COMPASS_CONE_BASE{-0.75f, -0.75f, 1.2f};
// The cone runs from z 1.2 to 1.7 and the shaft from there down to -0.8, just below the sector at
// -0.75.
constexpr float COMPASS_CONE_RADIUS = 0.3f, COMPASS_CONE_HEIGHT = 0.5f, COMPASS_SHAFT_LENGTH = 2;

void SetCompassColor(const CLitColor& color) {
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
}

} // namespace

LitCompassPlane::LitCompassPlane(CLitICompass::Handle handle, const sglVec3f& vertical)
    : m_handle(handle) {
    assert(handle != CLitICompass::NOTHING);
    const CLitColor colors[] = {{183, 17, 17}, {17, 183, 17}, {37, 37, 163}};
    // Counts on the handles of x, y and z descending by one, which gives 0, 1 and 2.
    const int axis = CLitICompass::X_AXIS - handle;
    m_color = colors[axis];
    m_normal[axis] = 1;
    m_bHorizontal = std::abs(vertical[axis]) > 0.5f;

    // The world's axes in turn; upright planes are squeezed along the vertical one.
    sglMatrixf matrix;
    for (int column = 0; column < 3; ++column) {
        // The cyclic order keeps the frame right-handed, on which the face culling in Draw
        // depends. For x the columns are y, z, x; for z they are x, y, z.
        const int along = (axis + 1 + column) % 3;
        sglVec3f direction;
        direction[along] = !m_bHorizontal && std::abs(vertical[along]) > 0.5f ? 0.7f : 1;
        matrix.setColumn(column, direction);
    }
    // Lowers the disc a little along its normal.
    if (m_bHorizontal) matrix.setColumn(3, m_normal * -0.1f);
    m_frame.SetMatrix(matrix);
}

sglVec3f LitCompassPlane::GetCenter() const {
    // A quarter of radius 1.5 from the corner at -0.75 reaches 0.75, so it is centred on the
    // origin.
    return m_bHorizontal ? sglVec3f{-0.25f, -0.25f, -0.75f} : sglVec3f{-0.75f, -0.75f, -0.75f};
}

template <class Visit>
void LitCompassPlane::ForRim(float radius, Visit visit) const {
    // Both ends are included. The disc's last point at 360 degrees repeats the first and closes
    // the outline and the fan.
    const int span = m_bHorizontal ? 360 : 90, step = m_bHorizontal ? 2 : 5;
    for (int degrees = 0; degrees <= span; degrees += step) {
        const float angle = float(degrees) * std::numbers::pi_v<float> / 180;
        visit(GetCenter() + sglVec3f{std::cos(angle), std::sin(angle), 0} * radius);
    }
}

void LitCompassPlane::Draw(std::uint8_t alpha, const sglVec3f& viewDirection,
                           float pixelRatio) const {
    m_frame.PushGLMatrix();
    DrawArrow(alpha, pixelRatio);

    const auto drawRim = [this](float radius) {
        glBegin(GL_LINE_STRIP);
        ForRim(radius, [](const sglVec3f& point) { glVertex3fv(point.data()); });
        glEnd();
    };
    // Lighter when the normal points towards the viewer, darker when the plane is seen from
    // behind.
    const std::uint8_t grey = m_normal.dot(viewDirection) <= 0 ? 220 : 100;
    SetCompassColor({grey, grey, grey, 200});
    glLineWidth(pixelRatio);
    if (m_bHorizontal) drawRim(1.15f * GetRadius());
    drawRim(GetRadius());

    // The sector is drawn twice, and culling leaves one of the two: the dark tint on the side of
    // the normal, the white one on the back.
    glEnable(GL_CULL_FACE);
    glFrontFace(GL_CCW);
    glCullFace(GL_BACK);
    DrawSector({62, 67, 94, 32}, {62, 67, 94, 70});
    glCullFace(GL_FRONT);
    DrawSector({255, 255, 255, 150}, {255, 255, 255, 150});
    glDisable(GL_CULL_FACE);
    glPopMatrix();
}

void LitCompassPlane::DrawArrow(std::uint8_t alpha, float pixelRatio) const {
    const std::unique_ptr<GLUquadric, decltype(&gluDeleteQuadric)> cone(gluNewQuadric(),
                                                                        &gluDeleteQuadric);
    glPushMatrix();
    glTranslatef(COMPASS_CONE_BASE.x, COMPASS_CONE_BASE.y, COMPASS_CONE_BASE.z);
    glColor4ub(m_color.m_nRed, m_color.m_nGreen, m_color.m_nBlue, alpha);
    gluCylinder(cone.get(), COMPASS_CONE_RADIUS, 0, COMPASS_CONE_HEIGHT, 8, 1);
    glLineWidth(2 * pixelRatio);
    glBegin(GL_LINES);
    // The shaft starts inside the cone in the axis's colour, and the second vertex's colour makes
    // it fade to white.
    glVertex3f(0, 0, COMPASS_CONE_RADIUS);
    SetCompassColor({255, 255, 255, 200});
    glVertex3f(0, 0, -COMPASS_SHAFT_LENGTH);
    glEnd();
    glPopMatrix();
}

void LitCompassPlane::DrawSector(const CLitColor& inner, const CLitColor& outer) const {
    glBegin(GL_TRIANGLE_FAN);
    SetCompassColor(inner);
    glVertex3fv(GetCenter().data());
    SetCompassColor(outer);
    ForRim(GetRadius(), [](const sglVec3f& point) { glVertex3fv(point.data()); });
    glEnd();
}

std::optional<float> LitCompassPlane::Intersect(const sglVec3f& origin, const sglVec3f& direction,
                                                float tolerance) const {
    // Depths are multiples of the direction, which the change of coordinates keeps, so results of
    // different planes can be compared.
    const sglVec3f from = m_frame.PointToLocal(origin), way = m_frame.VectorToLocal(direction);
    std::optional<float> nearest;
    const auto hit = [&](float depth) { nearest = std::min(nearest.value_or(depth), depth); };

    // A ray almost parallel to the plane would make the division below blow up; it can still hit
    // the arrow.
    if (std::abs(way.z) > 1e-4f) {
        // The planes along Z react in a larger sector than they show.
        const float radius = GetRadius() * (m_handle == CLitICompass::Z_AXIS ? 1 : 1.5f);
        const float depth = (GetCenter().z - from.z) / way.z;
        const sglVec3f point = from + way * depth - GetCenter();
        if (point.length() <= radius + tolerance &&
            (m_bHorizontal || std::min(point.x, point.y) >= -tolerance))
            hit(depth);
    }

    // The arrow, as a string of balls: thin along the shaft, tapering in the cone.
    constexpr float STEP = 0.05f;
    for (float z = -COMPASS_SHAFT_LENGTH; z <= COMPASS_CONE_HEIGHT; z += STEP) {
        const sglVec3f center = COMPASS_CONE_BASE + sglVec3f{0, 0, z};
        const float radius = z < 0 ? 0 : COMPASS_CONE_RADIUS * (1 - z / COMPASS_CONE_HEIGHT);
        // Where the ray passes closest to the ball's centre. Dividing by the squared length allows
        // a direction that isn't of length 1. Halfway up the cone, at z 0.25, the ball's radius is
        // 0.15.
        const float depth = (center - from).dot(way) / way.dot(way);
        if (center.distance(from + way * depth) <= radius + tolerance) hit(depth);
    }
    return nearest;
}
