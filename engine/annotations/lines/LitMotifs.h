#pragma once

#include "engine/geometry/math/LitFrame.h"

#include <span>
#include <vector>

class CLitMatRender;

/// Symbols that are repeated along a line in place of its stroke, evenly spaced on the screen.
struct LitMotifs {
    struct Placed {
        /// In the line's coordinates, with X along the line.
        CLitFrame m_frame;
        std::int32_t m_nShape;
    };

    /// How the line is seen.
    struct View {
        const CLitMatRender& m_scene;
        /// From the line's coordinates into the world.
        CLitFrame m_toWorld;
        float m_fPixelsPerMillimetre;
        /// Symbols whose centre lies outside of the window by less than their size count too.
        bool m_bWithMargin;
    };

    /// The symbols in sight, for drawing and for vector output alike.
    std::vector<Placed> Place(std::span<const sglVec3f> points, const View& view) const;

    /// Without any shape the line keeps its stroke.
    bool ReplaceStroke() const { return m_bEnabled && !m_vShapes.empty(); }

    bool m_bEnabled = false;
    /// LitLineEndShape values, used in turn.
    std::vector<std::int32_t> m_vShapes;
    /// In millimetres of the sheet.
    float m_fSize = 5.56875f;
    /// The gap between two symbols, in sizes.
    float m_fSpacing = 0.0f;
};
