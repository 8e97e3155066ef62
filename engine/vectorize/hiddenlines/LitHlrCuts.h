#pragma once

#include "engine/vectorize/hiddenlines/LitHlrSegment.h"

#include <map>

class CLitActor;
class CLitCamera;
class CLitCuttingPlane;
class CLitModifiable;
class CLitViewport;
class HlrView;
class sglLineStripSet;

/// Appends the segments of all strips, carried by the matrix.
void AppendLineStripSegments(const sglLineStripSet& strips, const sglMatrixd& matrix,
                             HlrSegments& segments);

/// What the enabled cutting planes of a viewport do to its hidden-line picture, in camera space.
class HlrCuts {
public:
    HlrCuts(const CLitViewport& viewport, const HlrView& view, bool withSections);

    /// The space that is left to the actor, in regions that don't overlap; empty when it isn't cut.
    std::span<const HlrRegion> GetUncut(const CLitActor& actor) const;
    /// Where the planes pass through the actor, as far as the other planes leave that.
    HlrSegments GetSections(const CLitActor& actor) const;

private:
    struct HlrCuttingPlane {
        const CLitCuttingPlane* m_pPlane;
        HlrHalfSpace m_kept;
        /// Faces in the plane lie within it.
        double m_dMargin;
    };

    void FindPlanes(const CLitViewport& viewport, const HlrView& view);
    /// Those that take something of the actor away, a bit for each.
    unsigned FindPlanesOf(const CLitActor& actor) const;
    /// Those in which the actor has a face, though it lies in front of them.
    unsigned FindFacePlanesOf(const CLitActor& actor) const;
    /// Of what these planes cut, a bit for each.
    std::vector<HlrRegion> BuildRegions(unsigned planes, unsigned facePlanes) const;
    void BuildSections(const HlrCuttingPlane& plane, const HlrView& view);

    const CLitCamera* m_pCamera;
    std::vector<HlrCuttingPlane> m_planes;
    /// Both sides are seen alike: the planes only show where they pass.
    bool m_bShowBothSides = false;
    /// What any plane keeps stays, instead of what all keep.
    bool m_bUnionOfPlanes = false;
    /// By the planes that cut, and those that do so at a face.
    std::map<std::pair<unsigned, unsigned>, std::vector<HlrRegion>> m_uncut;
    std::map<const CLitModifiable*, HlrSegments> m_sections;
};
