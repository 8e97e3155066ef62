#pragma once

#include "Fennix/values/LitColor.h"
#include "sgl/sglVec.h"

#include <span>

/// The dark blue of the gizmos' handles and marks.
inline CLitColor GetGizmoColor(int alpha) { return {47, 57, 111, std::uint8_t(alpha)}; }
inline CLitColor GetGizmoGrey(int level, int alpha) {
    return {std::uint8_t(level), std::uint8_t(level), std::uint8_t(level), std::uint8_t(alpha)};
}
inline CLitColor GetGizmoWhite(int alpha) { return GetGizmoGrey(255, alpha); }
inline constexpr unsigned short LIT_GIZMO_DASHES = 0xF11F;

/// OpenGL's state for a gizmo while it lives: scaled, unlit, blended, and cut neither by cutting
/// planes nor by the camera's near and far planes.
class LitGizmoDrawing {
public:
    explicit LitGizmoDrawing(float scale);
    ~LitGizmoDrawing();
    LitGizmoDrawing(const LitGizmoDrawing&) = delete;
    LitGizmoDrawing& operator=(const LitGizmoDrawing&) = delete;

    /// Widths and sizes are pixels of an ordinary screen.
    /// @{
    static void DrawStrip(std::span<const sglVec3f> points, float width, const CLitColor& color);
    static void DrawLine(const sglVec3f& from, const sglVec3f& to, float width,
                         const CLitColor& color);
    static void DrawPoint(const sglVec3f& point, float size, const CLitColor& color);
    /// @}
    /// Triangles from the centre to the rim, shaded from one colour to the other.
    static void DrawSector(const sglVec3f& center, std::span<const sglVec3f> rim,
                           const CLitColor& inner, const CLitColor& outer);
    /// In the plane z = 0.
    static sglVec3f OnCircle(double radius, double radians);
    /// OpenGL is in GL_SELECT mode.
    static bool IsPicking();
};
