#pragma once

#include "sgl/sglVec.h"

#include <QRectF>

#include <optional>

/// Where the pixels of the target lie in the XY plane of OpenGL's current coordinates.
class LitPixelGrid {
public:
    /// Empty unless pixels are being drawn and the plane faces the viewer, with x to the right, y
    /// up (down with `flip`) and one scale for both. It is measured over `length` from the origin.
    static std::optional<LitPixelGrid> Find(float length, bool flip);

    /// In the current coordinates
    /// @{
    float GetPixelLength() const { return m_fPixel; }
    /// The corner of a pixel that is nearest to the origin.
    const sglVec2f& GetCorner() const { return m_corner; }
    /// @}
    /// Whether any of a rectangle lies in the target. It is given in pixels from that corner, y
    /// upwards.
    bool Shows(const QRectF& pixels) const;
    /// The same for a rectangle in the current coordinates and so many pixels around it.
    bool ShowsAround(const QRectF& area, double margin) const;
    /// Makes the coordinates pixels from that corner, y upwards.
    void MultiplyMatrix() const;

private:
    LitPixelGrid(const sglVec2f& corner, float pixel, bool flip, const QRectF& target)
        : m_corner(corner), m_fPixel(pixel), m_bFlip(flip), m_target(target) {}

    sglVec2f m_corner;
    float m_fPixel;
    bool m_bFlip;
    QRectF m_target;
};
