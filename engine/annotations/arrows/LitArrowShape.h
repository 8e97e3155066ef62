#pragma once

#include "Fennix/values/LitColor.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <optional>
#include <vector>

class CLitDrawLineStippleStyle;
class sglGeoSet;

/// The geometry of an arrow of any kind: a band between two edges, with a head at either end.
/// Drawing, the outline for vector output and the triangles for hidden lines all come from it.
struct LitArrowShape {
    /// A cut across the band. Left and right are as one travels from the start to the end, seen
    /// from the side that the normal points to.
    struct Rung {
        sglVec3f m_left, m_right;
        /// How much of the band's length lies before it, from 0 to 1.
        float m_fAlong;
        sglVec3f m_normal{0, 0, 1};
    };

    /// It stands on the first or the last rung.
    struct Head {
        sglVec3f m_leftBarb, m_tip, m_rightBarb;
    };

    /// How the arrow is painted.
    struct Paint {
        CLitColor m_fill;
        /// Null for no border.
        const CLitDrawLineStippleStyle* m_pBorder;
        /// Scales the alpha of the border.
        float m_fOpacity;
        /// With one head, the band fades towards its other end, down to this part of its opacity.
        std::optional<float> m_tailOpacity;
    };

    /// The closed outline, beginning with the left end of the first rung.
    std::vector<sglVec3f> GetOutline() const;
    /// Lit, depth-tested and blue, as the hidden-line pass takes its occluders.
    sglRef<sglGeoSet> CreateGeoSet() const;
    /// Changes the GL colour and the state of lines.
    void Draw(const Paint& paint) const;

    /// At least two.
    std::vector<Rung> m_rungs;
    std::optional<Head> m_startHead, m_endHead;

private:
    struct Vertex {
        sglVec3f m_point, m_normal;
        float m_fAlong;
    };
    struct Mesh {
        std::vector<Vertex> m_vertices;
        std::vector<unsigned> m_indices;
    };

    Mesh Triangulate() const;
    float GetFade(const Paint& paint, float along) const;
    void DrawBorder(const Paint& paint) const;
};
