#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "Fennix/values/LitColor.h"

#include <span>

class CLitDrawLineStyle;

/// Symbols at the ends of lines and along them.
enum LitLineEndShape : std::int32_t {
    LIT_END_NONE = 0,
    LIT_END_BOLD_ARROW = 1,
    LIT_END_MEDIUM_ARROW = 2,
    LIT_END_THIN_ARROW = 3,
    LIT_END_RHOMBUS = 4,
    LIT_END_ROUND = 5,
    LIT_END_CROSS = 6,
    LIT_END_STAR = 7,
    LIT_END_PLUS = 8,
    LIT_END_SQUARE = 9,
    LIT_END_MINUS = 10,
    LIT_END_HALF_SINUS_UP = 11,
    LIT_END_HALF_SINUS_DOWN = 12,
    LIT_END_SMALL_ROUND = 13,
    LIT_END_ARROW = 14,
    LIT_END_UPPER_HALF_ARROW = 15,
    LIT_END_LOWER_HALF_ARROW = 16
};

/// One symbol with its look, at the origin of its frame; arrows point along +X. It keeps its size
/// on the sheet whatever the camera does. A plain value: drawables make one on the stack to draw
/// it, and hand it to a CLitDrawExtremity for vector output.
struct LitLineEnd {
    LitLineEnd() = default;
    /// In the colours and the size of a style; outlined when it has a border.
    LitLineEnd(std::int32_t shape, const CLitDrawLineStyle& style, float opacity);

    /// Arrows lie along the line, the other shapes face the viewer.
    void SetShape(std::int32_t shape);
    static bool FacesViewer(std::int32_t shape);
    /// The closed outline at size 1; empty for no shape and for unknown ones.
    static std::span<const sglVec3f> GetOutline(std::int32_t shape);
    /// Text number of the shape's name; -1 when it has none.
    static std::int32_t GetLabelId(std::int32_t shape);
    /// The frame of a line end at `tip` that points in `direction`.
    static CLitFrame MakeFrame(const sglVec3f& tip, const sglVec3f& direction);
    /// The plane that the shape is drawn in, given the viewer's frame in the symbol's coordinates.
    static CLitFrame Orient(const CLitFrame& eye, bool faceViewer);

    /// At the origin of the current GL coordinates. Changes the GL colour and nothing else.
    void Draw() const;
    void DrawAt(const CLitFrame& frame) const;
    void DrawAt(const sglVec3f& tip, const sglVec3f& direction) const {
        DrawAt(MakeFrame(tip, direction));
    }

    std::int32_t m_nShape = LIT_END_BOLD_ARROW;
    /// In millimetres of the sheet.
    float m_fSize = 30.0f;
    /// Off, fill and outline take the current GL colour.
    bool m_bOwnColors = false;
    CLitColor m_fillColor{0, 0, 0, 255};
    CLitColor m_borderColor{0, 0, 0, 255};
    /// Scales the alpha of both colours.
    float m_fOpacity = 1.0f;
    bool m_bBorder = false;
    /// In pixels of an ordinary screen.
    float m_fBorderWidth = 1.0f;
    bool m_bFaceViewer = false;
};
