/*
 * Fits a sphere to a box, merges spheres, carries one through a matrix, draws it and prints it.
 * The radius doubles as a state, 0 for empty and negative for infinite, so merging sorts these
 * cases out before it calculates. The merge itself runs in double, which keeps small distances
 * between large float coordinates.
 */
#include "sgl/base/sglSphereBound.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <GL/gl.h>

template <class T>
void sglSphereBound<T>::setFromBox(const sglBoxBound& box) {
    if (box.isEmpty()) {
        radius = 0;
        return;
    }
    center = sglVec3<T>((box.min + box.max) / 2.0f);
    // A single point is not nothing.
    radius = std::max(center.distance(sglVec3<T>(box.min)), std::numeric_limits<T>::min());
}

template <class T>
void sglSphereBound<T>::expandBySphere(const sglSphereBound& other) {
    if (isInfinite() || other.isEmpty()) return;
    if (other.isInfinite()) {
        radius = -1;
        return;
    }
    const sglVec3d apart = sglVec3d(center) - sglVec3d(other.center);
    const double distance = apart.length();
    if (other.radius > radius + distance) {
        *this = other;
    } else if (radius > other.radius + distance) {
        return;
    } else if (distance > 1e-6) {
        // The result spans both spheres on the line through their centres: radii 1 and 3 at
        // distance 4 give 4, with the centre a quarter of the way from the other to this one.
        const double grown = (double(radius) + other.radius + distance) / 2;
        center = sglVec3<T>(sglVec3d(other.center) + apart * ((grown - other.radius) / distance));
        radius = T(grown * 1.0000001);
    } else {
        radius = std::max(radius, other.radius) + T(1e-6);
    }
}

template <class T>
void sglSphereBound<T>::transform(const sglMatrix<T>& matrix) {
    center = TransformVec4(center, T(1), matrix).xyz();
    // Scaled by a matrix of zeros, an infinite radius would turn into an empty one.
    if (radius < 0) return;
    // A sheared matrix stretches some direction between its axes more than any of these.
    T square = 0;
    // The largest row sum bounds the square of the greatest stretch: perpendicular columns of
    // lengths 1, 2 and 3 give 9, so the radius triples.
    for (int i = 0; i < 3; ++i) {
        T sum = 0;
        for (int j = 0; j < 3; ++j)
            sum += std::fabs(matrix.column(i).dot(matrix.column(j)));
        square = std::max(square, sum);
    }
    radius *= std::sqrt(square);
}

template <class T>
void sglSphereBound<T>::draw() const {
    static constexpr int axes[3][2] = {{0, 1}, {0, 2}, {1, 2}};
    for (const auto& plane : axes) {
        glBegin(radius < 0 ? GL_POINTS : GL_LINE_LOOP);
        for (int k = 0; k < 8; ++k) {
            const double angle = k * std::numbers::pi / 4;
            sglVec3<T> p = center;
            p[plane[0]] += T(radius * std::cos(angle));
            p[plane[1]] += T(radius * std::sin(angle));
            glVertex3d(p.x, p.y, p.z);
        }
        glEnd();
    }
}

template <class T>
std::ostream& operator<<(std::ostream& out, const sglSphereBound<T>& sphere) {
    if (sphere.isEmpty()) return out << "bsphere: [empty]";
    if (sphere.isInfinite()) return out << "bsphere: [infinite]";
    out.precision(12);
    out << "bsphere:  [" << sphere.radius;
    out.precision(6);
    return out << ", " << sphere.center << ']';
}

// The member bodies are in this source, so another T needs its own two lines here.
template class sglSphereBound<float>;
template std::ostream& operator<<(std::ostream&, const sglSphereBound<float>&);
