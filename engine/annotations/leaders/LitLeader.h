#pragma once

#include "engine/annotations/leaders/LitBackgroundShape.h"
#include "engine/annotations/leaders/LitDrawModifierAttach.h"

#include <QRectF>

#include <array>

/// A label and the point that its leader aims at, in the label's plane: its text fills the box from
/// the origin to (width, height).
struct LeaderGeometry {
    /// Where the leader begins, and where it bends.
    sglVec3f m_start, m_elbow;
    /// The annotated point as it is seen on the label's plane.
    sglVec3f m_target;
    float m_fWidth = 0, m_fHeight = 0;
    /// The text with the room around it.
    QRectF m_box;
    /// LitBackgroundShape.
    std::int32_t m_nShape = LIT_BACKGROUND_UNSET;
    /// The points are pixels from the window's top left corner.
    bool m_bWindow = false;
    /// The leader doesn't show through a translucent label: it begins on the label's outline.
    bool m_bClip = false;
    /// The length of a pixel in these coordinates.
    float m_fPixel = 1;
};

/// The line, wedge or tail that joins a label to the point that it annotates.
struct LitLeader : LeaderGeometry {
    bool IsWedge() const {
        return m_nKind == LIT_ATTACH_GRADIENT_TOOLTIP || m_nKind == LIT_ATTACH_TOOLTIP;
    }
    bool IsTail() const { return m_nKind == LIT_ATTACH_ARC_TOOLTIP; }
    bool EndsInDot() const { return m_nKind == LIT_ATTACH_MODEL || m_nKind == LIT_ATTACH_VERTEX; }

    /// The points of a line (start, elbow, end), or the closed outline of a wedge (its base, then
    /// its tip) or of a tail. Sizes on the sheet are those of the viewport, which may be null.
    std::vector<sglVec3f> GetPath(const CLitDrawLineStyle& style,
                                  const CLitViewport* viewport) const;

    /// LitAttachKind.
    std::int32_t m_nKind = LIT_ATTACH_NONE;
    /// The annotated point; it may lie off the label's plane.
    sglVec3f m_end;
    float m_fAlpha = 1;
    /// Fills wedges and tails: that of the label's background.
    CLitColor m_color{0, 0, 0};
};

/// Where the line from the start to the target leaves the label's outline; the start when it
/// doesn't.
sglVec3f ComputeLeaderExit(const LeaderGeometry& geometry);
/// The two corners at which a wedge or a tail begins.
std::array<sglVec3f, 2> ComputeTailBase(const LeaderGeometry& geometry,
                                        const CLitViewport* viewport);
/// The outline of a tail that is ten times `width` wide at its base: two arcs of equally many
/// points with the tip between them. `bend` is in percent of a half circle.
std::vector<sglVec3f> BuildCurvedTail(const sglVec3f& base, const sglVec3f& tip, float width,
                                      float bend);

/// These draw in the current coordinates, for the current drawing context, and leave OpenGL's state
/// as it was. The caller enables blending.
/// @{
void DrawAttachLine(const LitLeader& leader, const CLitDrawLineStyle& style);
/// The dot of LIT_ATTACH_MODEL and LIT_ATTACH_VERTEX, faint where the depth test hides it; nothing
/// for other kinds.
void DrawEndDot(const sglVec3f& point, float alpha, std::int32_t kind);
/// @}
/// The diameter of such dots in millimetres of the sheet; the core may be null.
float GetEndDotSize(const CLitVornic* core);
