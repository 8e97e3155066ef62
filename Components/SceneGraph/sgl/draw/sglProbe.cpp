/*
 * Starts a ray probe from a clean state and keeps the place of a traversal up to date as it goes
 * down into local coordinates.
 */
#include "sgl/draw/sglProbe.h"

#include "sgl/nodes/sglNode.h"

template <typename T>
void sglProbePlace<T>::enter(unsigned options, const sglMatrixf& local) {
    // The local matrix goes on the right, so that it acts on a point before the matrices of the
    // nodes above.
    if (options & SGL_PROBE_KEEPS_MATRIX) matrix = matrix * sglMatrix<T>(local);
    if (options & SGL_PROBE_SECOND_POLYTOPE) {
        // Copied because `transform` overwrites the volume that it is called on.
        const sglPolytope<T> outer = secondPolytope;
        secondPolytope.transform(outer, local);
    }
}

template struct sglProbePlace<float>;
template struct sglProbePlace<double>;

template <typename T>
bool sglProbeTemplate<T>::run(sglNode& root, const sglRaySegment<T>& ray) {
    root.getBound();
    segment = ray;
    place.matrix = sglIdentity<T>;
    hit = false;
    hitGeode = nullptr;
    hitDrawable = nullptr;
    hitMatrix = sglIdentity<T>;
    hitNormal = {};
    hitPath.clear();
    root.probe(*this);
    return hit;
}

template bool sglProbeTemplate<float>::run(sglNode&, const sglRaySegment<float>&);
template bool sglProbeTemplate<double>::run(sglNode&, const sglRaySegment<double>&);
