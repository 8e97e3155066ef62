#pragma once

#include "engine/annotations/leaders/LitDrawModifierAttach.h"

#include <array>

/// The line of a measurement between two ends, with the extension lines that lead to it from the
/// measured points. Drawing and vector output both take its shapes from here.
struct LitDimensionLine {
    using Segment = std::array<sglVec3f, 2>;

    /// An arrowhead.
    struct End {
        sglVec3f m_tip, m_direction;
        /// LitLineEndShape.
        std::int32_t m_nShape;
    };

    /// The text lies beyond one of the ends.
    bool IsTextOutside() const;
    /// The two extension lines and the line itself.
    std::array<Segment, 3> GetLines() const;
    /// For a text outside: the line's continuation to it, and a stub beyond the other end.
    std::vector<Segment> GetOvershoot() const;
    /// They point outwards while the text lies between them. `toViewer` tells which way half arrows
    /// must be turned, so that both lie on the same side of the line.
    std::array<End, 2> GetEnds(std::int32_t shape, const sglVec3f& toViewer) const;

    /// The ends of the line.
    sglVec3f m_start, m_end;
    /// The measured points.
    sglVec3f m_startFoot, m_endFoot;
    sglVec3f m_textPoint;
    /// A dotted line joins the measured points.
    bool m_bDottedBase = false;
    /// LitAttachKind: the dots on the measured points.
    std::int32_t m_nDotKind = LIT_ATTACH_NONE;
};

/// Draws in the current coordinates with the stroke and the `m_nLeaderShape` of `lineStyle`; the
/// overshoot has the border of `labelStyle`. Leaves OpenGL's state as it was.
void DrawDimensionLine(const LitDimensionLine& line, float alpha,
                       const CLitDrawLineStyle& labelStyle, const CLitDrawLineStyle& lineStyle);
