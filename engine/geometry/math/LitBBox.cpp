/*
 * Adds a flat mode to the bounds of sglBoxBound, along with tests, changes and drawing in
 * fixed-function OpenGL. Several changes rebuild the box through SetFromCorners, which feeds
 * ExtendBy; that one starts an empty box and sets z to 0 in a flat one. Empty boxes are sorted out
 * early, because their min and max are no corners to calculate with.
 */
#include "engine/geometry/math/LitBBox.h"

#include <algorithm>

#include <GL/gl.h>

#include "engine/geometry/math/LitFrame.h"
#include "Fennix/property/LitCmp.h"

// m_bFlat has to be set before the corners go in, since ExtendBy reads it.
CLitBBox::CLitBBox(const sglVec3f& a, const sglVec3f& b, bool flat) : m_bFlat(flat) {
    SetFromCorners(a, b);
}

void CLitBBox::SetFlat(bool flat) {
    m_bFlat = flat;
    if (flat && !isEmpty()) SetFromCorners({min.x, min.y, 0}, {max.x, max.y, 0});
}

void CLitBBox::GetMinMax(sglVec3f& minimum, sglVec3f& maximum) const {
    minimum = min;
    maximum = max;
}

float CLitBBox::GetMinSize() const {
    const sglVec3f size = GetSize();
    return std::min({size.x, size.y, size.z});
}

float CLitBBox::GetMaxSize() const {
    const sglVec3f size = GetSize();
    return std::max({size.x, size.y, size.z});
}

void CLitBBox::GetCorners(std::vector<sglVec3f>& corners) const {
    // Corners i and i + 4 are diagonally opposite, such as 0 at min and 4 at max.
    corners.insert(corners.end(), {{min.x, min.y, min.z},
                                   {max.x, min.y, min.z},
                                   {max.x, max.y, min.z},
                                   {min.x, max.y, min.z},
                                   {max.x, max.y, max.z},
                                   {min.x, max.y, max.z},
                                   {min.x, min.y, max.z},
                                   {max.x, min.y, max.z}});
}

bool CLitBBox::Contains(const sglVec3f& point) const {
    const CLitCmp<float>& cmp = CLitCmp<float>::Default();
    return !isEmpty() && cmp.IsBetween(point.x, min.x, max.x) &&
           cmp.IsBetween(point.y, min.y, max.y) &&
           (m_bFlat || cmp.IsBetween(point.z, min.z, max.z));
}

bool CLitBBox::Intersects(const CLitBBox& other, double margin) const {
    if (isEmpty() || other.isEmpty()) return false;
    const auto apart = [&](int i) {
        // Ranges from 0 to 1 and from 3 to 4 are apart at margin 1, as 3 > 2, but not at margin 2,
        // as 3 > 3 fails.
        return min[i] - margin > other.max[i] || other.min[i] > max[i] + margin;
    };
    if (apart(0) || apart(1)) return false;
    const CLitCmp<float>& cmp = CLitCmp<float>::Default();
    // A box without thickness counts as flat even when its flag isn't set, so its z can't keep it
    // apart from others.
    const bool flat = m_bFlat || other.m_bFlat || cmp.IsEqual(min.z, max.z) ||
                      cmp.IsEqual(other.min.z, other.max.z);
    return flat || !apart(2);
}

bool CLitBBox::IntersectsFlat(const CLitBBox& other, double margin) const {
    CLitBBox flat = other;
    flat.SetFlat(true);
    return Intersects(flat, margin);
}

bool CLitBBox::IntersectsLine(const sglVec3f& point, const sglVec3f& direction) const {
    const CLitCmp<float>& cmp = CLitCmp<float>::Default();
    const auto within = [&](int i, float low, float high) {
        // A negative slope delivers the ends in reverse.
        if (cmp.IsGreater(low, high)) std::swap(low, high);
        return !cmp.IsGreater(low, max[i]) && !cmp.IsLess(high, min[i]);
    };
    // The stretch that the line covers on axis i while it crosses the box along axis `along`.
    const auto crosses = [&](int i, int along) {
        // With slope 1 and offset 1, a box from x = 0 to 2 gives the stretch from y = 1 to 3. The
        // direction along `along` divides, so callers check first that it isn't zero.
        const float slope = direction[i] / direction[along];
        const float offset = point[i] - slope * point[along];
        return within(i, slope * min[along] + offset, slope * max[along] + offset);
    };
    if (isEmpty()) return false;
    if (!cmp.IsZero(direction.x)) return crosses(1, 0) && (m_bFlat || crosses(2, 0));
    // From here on the line keeps its x, so that x itself must lie in the box.
    if (!within(0, point.x, point.x)) return false;
    if (!cmp.IsZero(direction.y)) return m_bFlat || crosses(2, 1);
    // A zero direction is no line and meets nothing.
    return !cmp.IsZero(direction.z) && within(1, point.y, point.y);
}

void CLitBBox::ExtendBy(const sglVec3f& point) {
    const sglVec3f p{point.x, point.y, m_bFlat ? 0 : point.z};
    if (!isEmpty()) return expandByPoint(p);
    // Not quite a point, so that sizes of boxes near the origin are never 0.
    const float t = CLitCmp<float>::Default().GetTolerance();
    min = p;
    max = p + sglVec3f{t, t, m_bFlat ? 0 : t};
}

// The corners may come in either order: 5 then 1 yields 1 to 5 + t, as ExtendBy pads above the
// first point, whereas 1 then 5 yields 1 to 5.
void CLitBBox::SetFromCorners(const sglVec3f& a, const sglVec3f& b) {
    // Copies: the corners may be this box's own.
    const sglVec3f first = a, second = b;
    setEmpty();
    ExtendBy(first);
    ExtendBy(second);
}

void CLitBBox::Merge(const CLitBBox& other) {
    if (other.isEmpty()) return;
    if (isEmpty()) {
        *this = other;
    } else if (m_bFlat) {
        // ExtendBy drops the other box's height, so this one stays flat.
        ExtendBy(other.min);
        ExtendBy(other.max);
    } else {
        expandByBox(other);
    }
}

void CLitBBox::Transform(const sglMatrixf& matrix) {
    if (isEmpty()) return;
    const sglVec3f low = min, high = max;
    // Flat boxes take the long way below, where ExtendBy sets z back to 0 after a tilt.
    if (!m_bFlat && matrix[3] == 0 && matrix[7] == 0 && matrix[11] == 0 && matrix[15] == 1) {
        // Without perspective each axis adds its own least and most.
        for (int row = 0; row < 3; ++row) {
            float least = 0, most = 0;
            for (int axis = 0; axis < 3; ++axis) {
                const float a = matrix[4 * axis + row] * low[axis];
                const float b = matrix[4 * axis + row] * high[axis];
                least += std::min(a, b);
                most += std::max(a, b);
            }
            // If only x feeds the new x, with factor -2 and shift 5, the range 1 to 3 gives
            // products -2 and -6, hence -1 to 3.
            min[row] = least + matrix[12 + row];
            max[row] = most + matrix[12 + row];
        }
        // What is no number bounds nothing.
        if (min.x <= max.x && min.y <= max.y && min.z <= max.z) return;
    }
    // min and max may be overwritten by now, but low and high still hold the old box.
    setEmpty();
    for (int corner = 0; corner < 8; ++corner)
        ExtendBy(CLitFrame::TransformPoint(matrix, {corner & 1 ? high.x : low.x,
                                                    corner & 2 ? high.y : low.y,
                                                    corner & 4 ? high.z : low.z}));
}

void CLitBBox::ScaleAboutCenter(float factor) {
    if (isEmpty()) return;
    const sglVec3f center = GetCenter();
    // With factor 2, 1 to 3 becomes 0 to 4. A negative factor swaps the corners, which
    // SetFromCorners puts in order.
    SetFromCorners(center + (min - center) * factor, center + (max - center) * factor);
}

void CLitBBox::Inflate(double margin) {
    if (isEmpty()) return;
    const sglVec3d by{margin, margin, margin};
    SetFromCorners(sglVec3f(sglVec3d(min) - by), sglVec3f(sglVec3d(max) + by));
}

void CLitBBox::IntersectWith(const CLitBBox& other) {
    if (other.isEmpty()) return;
    // Disjoint boxes have to leave here: SetFromCorners would put the crossed corners in order and
    // make a box of the gap.
    if (!Intersects(other)) return setEmpty();
    SetFromCorners(
        {std::max(min.x, other.min.x), std::max(min.y, other.min.y), std::max(min.z, other.min.z)},
        {std::min(max.x, other.max.x), std::min(max.y, other.max.y), std::min(max.z, other.max.z)});
}

namespace {

/// Corner of a box by bits: 1 right, 2 back, 4 top.
sglVec3f cornerOf(const CLitBBox& box, int bits) {
    return {bits & 1 ? box.max.x : box.min.x, bits & 2 ? box.max.y : box.min.y,
            bits & 4 ? box.max.z : box.min.z};
}

void drawCorners(GLenum primitive, const CLitBBox& box, std::initializer_list<int> corners) {
    glBegin(primitive);
    for (const int corner : corners)
        glVertex3fv(cornerOf(box, corner).data());
    glEnd();
}

void drawOutline(const CLitBBox& box) {
    // Neighbours in a ring differ in one bit, so each line runs along an edge.
    drawCorners(GL_LINE_LOOP, box, {0, 1, 3, 2});
    drawCorners(GL_LINE_LOOP, box, {4, 5, 7, 6});
    drawCorners(GL_LINES, box, {0, 4, 1, 5, 3, 7, 2, 6});
}

void drawFaces(const CLitBBox& box) {
    // Each face runs counter-clockwise as seen from outside, which OpenGL takes for the front by
    // default.
    drawCorners(GL_QUADS, box,
                {0, 2, 3, 1, 4, 5, 7, 6, 0, 1, 5, 4, 1, 3, 7, 5, 3, 2, 6, 7, 2, 0, 4, 6});
}

/// At each corner, a tenth of the edges that meet there.
void drawTicks(const CLitBBox& box) {
    const sglVec3f size = box.GetSize();
    glBegin(GL_LINES);
    for (int bits = 0; bits < 8; ++bits) {
        const sglVec3f corner = cornerOf(box, bits);
        for (int i = 0; i < 3; ++i) {
            sglVec3f end = corner;
            // A set bit puts the corner at the maximum, so its tick runs back: with size 10, from
            // 10 to 9.
            end[i] += (bits & (1 << i) ? -0.1f : 0.1f) * size[i];
            glVertex3fv(corner.data());
            glVertex3fv(end.data());
        }
    }
    glEnd();
}

// Dashes grow with the width of the line.
void stipple(GLushort pattern) {
    float width = 1;
    glGetFloatv(GL_LINE_WIDTH, &width);
    glEnable(GL_LINE_STIPPLE);
    // The factor stretches each bit of the pattern; a width of 0.5 counts as 1 and 2.5 as 2.
    glLineStipple(std::max(1, int(width)), pattern);
}

} // namespace

void CLitBBox::Draw(LitBBoxDrawMode mode) const {
    if (isEmpty() || mode == LIT_BBOX_NOTHING) return;
    const bool lit = glIsEnabled(GL_LIGHTING);
    if (lit) glDisable(GL_LIGHTING);
    switch (mode) {
    case LIT_BBOX_OUTLINE:
        drawOutline(*this);
        break;
    case LIT_BBOX_FACES:
        drawFaces(*this);
        break;
    case LIT_BBOX_DASHED:
        stipple(0x3333);
        drawOutline(*this);
        break;
    case LIT_BBOX_CORNERS:
        stipple(0x5555);
        drawTicks(*this);
        break;
    case LIT_BBOX_NOTHING:
        break;
    }
    glDisable(GL_LINE_STIPPLE);
    if (lit) glEnable(GL_LIGHTING);
}
