/*
 * Counts its draws, its ray probes and its living instances, so that a test can read from plain
 * numbers what a traversal did to it. One box serves drawing, bounding and ray tests alike. Moving
 * it replaces that box and marks everything dirty, after which computeBound copies the new box
 * into the bound.
 */
#pragma once

#include "sgl/draw/sglProbe.h"
#include "sgl/geosets/sglDrawable.h"

#include <GL/gl.h>

/// A solid box that says how often a ray asked for its exact shape, and when it goes.
class BoxDrawable : public sglDrawable {
public:
    explicit BoxDrawable(const sglVec3f& center = {}, float size = 1, unsigned triangles = 12)
        : m_box({center.x - size / 2, center.y - size / 2, center.z - size / 2},
                {center.x + size / 2, center.y + size / 2, center.z + size / 2}),
          m_triangles(triangles) {
        setDrawFunction([](sglDrawable& drawable, const sglTexCoordList&) {
            auto& box = static_cast<BoxDrawable&>(drawable);
            ++box.draws;
            box.m_box.drawSolid();
        });
        ++alive;
    }
    ~BoxDrawable() override { --alive; }

    void moveTo(const sglVec3f& center) {
        const sglVec3f half = (m_box.max - m_box.min) / 2;
        m_box = sglBoxBound(center - half, center + half);
        setDirty(SGL_DIRTY_ALL);
    }

    void computeBound() override {
        m_bound = m_box;
        clearBoundDirty();
    }
    unsigned getNumTriangles() const override { return m_triangles; }
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_POLYGONS; }
    int probe(sglProbeTemplate<double>& traverser) override { return hit(traverser); }
    int probe(sglProbeTemplate<float>& traverser) override { return hit(traverser); }

    int exactProbes = 0;
    int draws = 0;
    static inline int alive = 0;

private:
    template <typename T>
    int hit(sglProbeTemplate<T>& traverser) {
        // Counted before the test, so misses count too. A ray that starts inside gets 2 from
        // testRay and is no hit here; only entering from outside gives 1. The test works on a
        // copy, so a miss leaves the traverser's segment alone.
        ++exactProbes;
        sglRaySegment<T> segment = traverser.segment;
        if (m_box.testRay(segment) != 1) return 0;
        traverser.segment = segment;
        return 1;
    }

    sglBoxBound m_box;
    const unsigned m_triangles;
};
