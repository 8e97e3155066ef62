#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "Fennix/values/LitColor.h"
#include "sgl/geosets/sglDrawable.h"

#include <array>

/// Shows a cutting plane as a translucent rectangle that spans the scene. It works in the plane's
/// coordinates, in which the plane is z = 0.
class CLitDrawCuttingPlane : public sglDrawable {
public:
    CLitDrawCuttingPlane();

    /// A small cube, so that the rectangle doesn't enlarge the scene.
    void computeBound() override;

    /// The box of the scene.
    void SetPlaneBox(const CLitBBox& box);
    /// Counter-clockwise; the first edge runs along x.
    std::array<sglVec3f, 4> GetCorners() const;

    /// The point from which the plane's offset is measured.
    const sglVec3f& GetOffsetRef() const { return m_vOffsetRef; }
    void SetOffsetRef(const sglVec3f& point) { m_vOffsetRef = point; }
    void SetFillColor(const CLitColor& color) { m_fillColor = color; }
    /// A plane that doesn't cut is only seen while it is selected.
    void SetCutting(bool on) { m_bCutting = on; }
    /// Off while a view is captured as regions of colour, which the rectangle would tint.
    void SetRectangleShown(bool on) { m_bRectangleShown = on; }

private:
    void DrawCuttingPlane() const;
    void DrawRectangle(unsigned mode) const;
    void DrawOffsetMarker(float pixel) const;

    CLitBBox m_planeBox;
    sglVec3f m_vOffsetRef;
    CLitColor m_fillColor;
    bool m_bCutting = true;
    bool m_bRectangleShown = true;
};
