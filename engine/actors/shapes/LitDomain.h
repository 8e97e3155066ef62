#pragma once

#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <cstdint>

class sglGeoSet;

/// Values of "Domain1.DomainType".
enum LitDomainType : std::int32_t {
    LIT_DOMAIN_LINE = 1,
    LIT_DOMAIN_DISC = 4,
    LIT_DOMAIN_SQUARE = 5,
    LIT_DOMAIN_CUBE = 6,
    LIT_DOMAIN_SPHERE = 7,
    LIT_DOMAIN_CYLINDER = 8,
    LIT_DOMAIN_NONE = 11
};

/// Type and dimensions of a primitive, and the meshes made of them. Shapes stand on the XY plane
/// and grow towards +Z; they are blue and lit.
struct CLitDomain {
    using Dimension = float CLitDomain::*;

    /// The shape of the present type depends on it.
    bool Uses(Dimension dimension) const;
    /// Derives the dimensions of the present type from those that are set.
    void ApplyTypeDefaults();
    /// Null for an unknown type. Flat shapes are lifted by `offset` percent of their half width.
    sglRef<sglGeoSet> MakeMesh(float offset) const;

    static sglRef<sglGeoSet> MakeLine(const sglVec3f& end);
    static sglRef<sglGeoSet> MakeSquare(float width, float depth, float offset);
    static sglRef<sglGeoSet> MakeBox(float width, float depth, float height);
    static sglRef<sglGeoSet> MakeSphere(unsigned slices, unsigned rings, float radius);
    /// A cone with its apex at the top has only the bottom cap.
    static sglRef<sglGeoSet> MakeCylinder(unsigned segments, unsigned stacks, float height,
                                          float bottomRadius, float topRadius, bool caps);
    /// A cylinder pressed into one plane.
    static sglRef<sglGeoSet> MakeFlatRing(float offset, unsigned segments, unsigned stacks,
                                          float firstRadius, float secondRadius, bool caps);

    std::int32_t m_eType = LIT_DOMAIN_NONE;
    float m_fRadius = 0, m_fTopRadius = 0, m_fHeight = 0, m_fWidth = 0, m_fDepth = 0;
};
