#pragma once

#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/vectorize/hiddenlines/LitHlrSegment.h"
#include "engine/vectorize/LitVectoEllipseArc.h"
#include "sgl/geosets/sglLineStripSet.h"

#include <map>
#include <optional>

class CLitActor;
class CLitPub;

/// The lines that hidden-line removal tells apart. The first three are also the kinds of edge that
/// go in. Layers exist in the custom render mode only.
enum HlrLineKind : int {
    HLR_EDGES = 0,
    HLR_SILHOUETTES = 1,
    HLR_SECTIONS = 2,
    /// Of any kind, behind an object of the same or a later layer.
    HLR_HIDDEN = 3,
    /// Edges and sections behind an object of an earlier layer.
    HLR_EDGES_BEHIND_LAYER = 4,
    HLR_SILHOUETTES_BEHIND_LAYER = 5,
    HLR_LINE_KINDS = 6
};

/// The lines of one kind of one object, in window coordinates.
struct HlrStripSet {
    CLitActor* m_pActor;
    sglRef<sglLineStripSet> m_strips;
};

/// In window coordinates.
struct HlrArc {
    CLitActor* m_pActor;
    HlrLineKind m_kind;
    CLitVectoEllipseArc m_ellipse;
};

/// The lines of one component of an annotation.
struct HlrComponentEdges : FramedComponent {
    struct Lines {
        HlrSegments m_visible, m_hidden;
    };

    /// Drawings on the sheet are written only then: they can't be written in part.
    bool IsOutlineWhole() const {
        const auto outline = m_segments.find(0);
        return outline != m_segments.end() && !outline->second.m_visible.empty() &&
               outline->second.m_hidden.empty();
    }

    /// By the component's own numbers for its parts; 0 is the outline.
    std::map<std::int32_t, Lines> m_segments;
    /// In pixels from the middle of its lines, how far other lines keep off; empty for components
    /// that other lines cross.
    std::optional<double> m_clearance;
};

/// In camera space while lines are tested, in window coordinates afterwards.
struct HlrPublication {
    CLitPub* m_pPublication;
    std::vector<HlrComponentEdges> m_components;
};
