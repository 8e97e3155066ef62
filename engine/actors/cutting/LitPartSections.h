#pragma once

#include "engine/scene/actor/LitActor.h"

#include <unordered_map>

/// Where one plane cuts one part, in the plane's coordinates.
struct LitPartSection {
    LitRef<CLitActor> m_part;
    /// Two for each segment. Material lies to the left of the segments.
    std::vector<sglVec3f> m_ends;
    /// A triangle from one point to each segment. Counting those that wind one way against the
    /// others leaves the area of the section.
    std::vector<sglVec3f> m_fan;
    CLitBBox m_box;
    /// Of a part with a face in the plane, the side of the plane where more of it touches that: 1
    /// in the back space, -1 in the front space. Its faces there aren't cut.
    int m_nSide = 0;

    /// A part that encloses no space, or isn't seen, stays open where it is cut.
    bool IsCapped() const;
    /// Whether there is material at a point of the plane.
    bool Contains(const sglVec3f& point) const;

    // What it was computed from.
    sglMatrixf m_placement;
    LitDrawableList m_drawables;
    std::uint32_t m_nGeometryStamps = 0;
};

/// The sections of the parts that a plane passes through. Each is kept until its part or the plane
/// moves, so that an animation cuts only what it changes.
class LitPartSections {
public:
    /// Returns whether any section is another than before.
    bool Update(const CLitFrame& plane, const std::vector<CLitActor*>& parts);
    /// Those of parts that the plane only nearly touches have no segments.
    const std::vector<LitPartSection>& Get() const { return m_sections; }
    /// 0 for parts without a face in the plane.
    int GetSide(const CLitActor& part) const;

private:
    std::vector<LitPartSection> m_sections;
    std::unordered_map<const CLitActor*, int> m_sides;
};
