/*
 * Places a group's children by a matrix and carries each visit into their coordinates and back. A
 * probe, pick or cull first tests the bound, which is in the parents' coordinates, then changes
 * the traverser, visits the children and restores what it changed. An identity transform skips all
 * this and acts as a plain group. Each new matrix passes through matrixChanged, which derives the
 * identity flag and the scale flags and marks the bound dirty, while the inverse waits until it is
 * asked for.
 */
#include "sgl/nodes/sglTransform.h"

#include "sgl/draw/sglCull.h"
#include "sgl/draw/sglPick.h"

#include <algorithm>
#include <cmath>

namespace {

/// How far the lengths of axes may lie apart to count as equal: the rounding of rotations must not
/// make them look like scales, or OpenGL would change its state from part to part.
template <typename T>
constexpr double lengthTolerance = std::is_same_v<T, float> ? 1e-6 : 1e-14;

// Compares the squared lengths of the three axes. A rotation gives 1, 1, 1 and no flag; scaling by
// 2 gives 4, 4, 4 and the uniform flag; scaling only y by 2 gives 1, 4, 1 and the non-uniform
// flag. A mirrored axis also has length 1 and sets nothing.
template <typename T>
inline sglScaleFlags scaleOf(const sglMatrix<T>& matrix) {
    const double a = matrix.column(0).dot(matrix.column(0));
    const double b = matrix.column(1).dot(matrix.column(1));
    const double c = matrix.column(2).dot(matrix.column(2));
    const auto isOne = [](double x) { return std::fabs(x - 1) < lengthTolerance<T>; };
    if (isOne(a) && isOne(b) && isOne(c)) return {};

    // The difference is relative, so large and small scales are judged alike. The check of a
    // against 0 below runs first and keeps 0 / 0 out of here.
    const auto isLikeA = [a](double x) {
        return std::fabs(a - x) / std::max(std::fabs(a), std::fabs(x)) < lengthTolerance<T>;
    };
    if (a != 0 && isLikeA(b) && isLikeA(c)) return {true, false};
    return {false, true};
}

} // namespace

template <typename T>
sglScaleFlags sglScaleFlags::of(const sglMatrix<T>& matrix) {
    return scaleOf(matrix);
}

template sglScaleFlags sglScaleFlags::of(const sglMatrixf&);
template sglScaleFlags sglScaleFlags::of(const sglMatrixd&);

template <typename T>
void sglTransform<T>::print(std::ostream& stream, const std::string& indent) const {
    sglGroup::print(stream, indent);
    stream << indent << "sglTransform<T>: \n";
    // Four elements in a row form a column of the matrix, so each printed line is a column and the
    // translation comes last.
    for (int column = 0; column < 16; column += 4)
        stream << indent << '\t' << m_matrix[column] << ' ' << m_matrix[column + 1] << ' '
               << m_matrix[column + 2] << ' ' << m_matrix[column + 3] << '\n';
}

template <typename T>
void sglTransform<T>::applyInverse(sglMatrixd& matrix) const {
    // The inverse goes on the right, so a walk from a node up to the root yields the product that
    // takes root coordinates to the node's.
    matrix = matrix * sglMatrixd(getInverse());
}

template <typename T>
void sglTransform<T>::applyInverse(sglMatrixf& matrix) const {
    matrix = matrix * sglMatrixf(getInverse());
}

template <typename T>
int sglTransform<T>::probe(sglProbeTemplate<double>& traverser) {
    return m_identity ? sglGroup::probe(traverser) : probePlaced(traverser);
}

template <typename T>
int sglTransform<T>::probe(sglProbeTemplate<float>& traverser) {
    return m_identity ? sglGroup::probe(traverser) : probePlaced(traverser);
}

template <typename T>
template <typename P>
int sglTransform<T>::probePlaced(sglProbeTemplate<P>& traverser) {
    if (this->getNumChildren() == 0) return 0;
    // The bound is tested with a copy, so whatever the test does to it, the traverser's own
    // segment stays as it was.
    sglRaySegment<P> segment = traverser.segment;
    if (this->m_bound.testRay(segment) == 0) return 0;

    // The direction isn't made to length 1 again, so that a hit has the same parameter everywhere.
    const sglProbePlace<P> place = traverser.place;
    segment = traverser.segment;
    traverser.place.enter(traverser.options, m_matrix);
    const sglMatrix<P> toLocal(getInverse());
    // The origin is a point, with w = 1, and takes the translation; the direction, with w = 0,
    // doesn't. Under a scale by 2 the direction (1 0 0) becomes (0.5 0 0), and a surface at local
    // x = 1 is hit at parameter 2, just as outside, where it lies at x = 2.
    traverser.segment.origin = TransformVec4(segment.origin, P(1), toLocal).xyz();
    traverser.segment.direction = TransformVec4(segment.direction, P(0), toLocal).xyz();

    const int answer = this->probeChildren(traverser);

    // The length is the one thing kept from the visit: it counts in multiples of the direction and
    // so holds in both systems. Origin and direction go back to the parents' coordinates for the
    // siblings that follow.
    segment.length = traverser.segment.length;
    traverser.segment = segment;
    traverser.place = place;
    // The path is put together on the way back up, deepest node first, so each transform goes to
    // the front.
    if (answer && (traverser.options & SGL_PROBE_PATH)) traverser.hitPath.push_front(this);
    return answer;
}

template <typename T>
void sglTransform<T>::pick(sglPick<double>& traverser, unsigned planeMask) {
    m_identity ? sglGroup::pick(traverser, planeMask) : pickPlaced(traverser, planeMask);
}

template <typename T>
void sglTransform<T>::pick(sglPick<float>& traverser, unsigned planeMask) {
    m_identity ? sglGroup::pick(traverser, planeMask) : pickPlaced(traverser, planeMask);
}

template <typename T>
template <typename P>
void sglTransform<T>::pickPlaced(sglPick<P>& traverser, unsigned planeMask) {
    if (this->getNumChildren() == 0) return;
    // A mask of 0 means that no plane is left to test, so the children are visited at once.
    if (planeMask && !this->m_bound.testPolytope(traverser.polytope, planeMask)) return;

    const sglProbePlace<P> place = traverser.place;
    const sglPolytope<P> polytope = traverser.polytope;
    traverser.place.enter(traverser.options, m_matrix);
    // Reads from the saved copy and writes to the traverser. Planes need only the matrix itself: p
    // · (M x) equals (Mᵀ p) · x, so picking doesn't ask for the inverse.
    traverser.polytope.transform(polytope, m_matrix);
    // Unlike in a probe, the path is kept while going down, since a pick may collect many things
    // below; the pop after the children matches this push.
    if (traverser.options & SGL_PROBE_PATH) traverser.path.push_back(this);

    this->pickChildren(traverser, planeMask);

    if (traverser.options & SGL_PROBE_PATH) traverser.path.pop_back();
    traverser.polytope = polytope;
    traverser.place = place;
}

template <typename T>
void sglTransform<T>::cull(sglCull<double>& traverser, unsigned planeMask) {
    m_identity ? sglGroup::cull(traverser, planeMask) : cullPlaced(traverser, planeMask);
}

template <typename T>
void sglTransform<T>::cull(sglCull<float>& traverser, unsigned planeMask) {
    m_identity ? sglGroup::cull(traverser, planeMask) : cullPlaced(traverser, planeMask);
}

template <typename T>
template <typename P>
void sglTransform<T>::cullPlaced(sglCull<P>& traverser, unsigned planeMask) {
    // Stands before the early returns, so the bounds of empty transforms and of those outside the
    // frustum are recorded as well.
    traverser.recordBound(this->m_bound);
    if (this->getNumChildren() == 0) return;
    if (sgl::s_view_culling_enabled && planeMask &&
        !this->m_bound.testPolytope(traverser.getFrustum(), planeMask))
        return;
    // No return lies between this and popTransform, so the traverser's stack stays balanced.
    traverser.pushTransform(m_matrix, m_scale, planeMask);
    this->cullChildren(traverser, planeMask);
    traverser.popTransform();
}

template <typename T>
sglTransform<T>* sglTransform<T>::clone(unsigned mode) const {
    auto* copy = new sglTransform;
    copyTo(*copy, mode);
    return copy;
}

template <typename T>
void sglTransform<T>::computeBound() {
    sglGroup::computeBound();
    // The group's bound encloses the children in their own coordinates, and this moves it to the
    // parents'. A bound without a radius is left as it is.
    if (m_bound.radius > 0 && !m_identity) m_bound.transform(m_matrix);
}

template <typename T>
void sglTransform<T>::setMatrix(const sglMatrix<T>& matrix) {
    m_matrix = matrix;
    m_inverseKnown = false;
    matrixChanged();
}

template <typename T>
void sglTransform<T>::setMatrix(const sglMatrix<T>& matrix, const sglMatrix<T>& inverse) {
    m_matrix = matrix;
    m_inverse = inverse;
    // Nothing checks that the two matrices belong together; the caller must pass a true inverse,
    // as probes and views rely on it.
    m_inverseKnown = true;
    matrixChanged();
}

template <typename T>
const sglMatrix<T>& sglTransform<T>::getInverse() const {
    // Fills the cache although the method is const. The flag is set even when the matrix has no
    // inverse, so the attempt is made once for each matrix.
    if (!m_inverseKnown) InvertMatrix4x4(m_inverse, m_matrix);
    m_inverseKnown = true;
    return m_inverse;
}

template <typename T>
void sglTransform<T>::setIdentity() {
    setMatrix(sglIdentity<T>, sglIdentity<T>);
}

template <typename T>
void sglTransform<T>::copyTo(sglTransform& destination, unsigned mode) const {
    sglGroup::copyTo(destination, mode);
    // Going through setMatrix derives the flags anew and marks the destination's bound dirty.
    destination.setMatrix(m_matrix);
}

template <typename T>
inline void sglTransform<T>::matrixChanged() {
    // Nearly everything that is placed at all has left the origin.
    constexpr double tolerance = 1e-7;
    const sglVec3<T> origin = m_matrix.column(3);
    // The cheap test runs first: a shift of 0.001 has the square 1e-6, above 1e-7, and settles the
    // matter without comparing all elements. A shift of 0.0001 gives 1e-8 and leaves the decision
    // to the full comparison.
    m_identity =
        origin.dot(origin) < T(tolerance) && Matrix4x4IsNear(m_matrix, sglIdentity<T>, tolerance);
    m_scale = scaleOf(m_matrix);
    // Only the bound is marked: geometry below is kept in local coordinates and needn't be built
    // anew when it moves.
    this->setDirty(SGL_DIRTY_BOUND);
}

template class sglTransform<float>;
