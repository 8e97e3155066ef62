#pragma once

#include "engine/geometry/math/LitAxis.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"

/// While it lives, the viewport's rays, depths and picks at a pixel inside the lens are those of
/// what the lens shows there, and nobody may draw the picture. Elsewhere it changes nothing.
class LitLensLook {
public:
    LitLensLook(CLitViewport& viewport, const QPoint& pixel)
        : m_pViewport(viewport.InspectorPickRect(pixel, pixel) ? &viewport : nullptr) {}
    ~LitLensLook() {
        if (m_pViewport) m_pViewport->InspectorEndPick();
    }
    LitLensLook(const LitLensLook&) = delete;
    LitLensLook& operator=(const LitLensLook&) = delete;

private:
    CLitViewport* const m_pViewport;
};

/// Where the lens shows a point of the world; `ordinary` is where the picture around it does.
inline QPoint GetSeenPixel(const CLitViewport& viewport, const sglVec3f& point,
                           const sglVec2f& ordinary) {
    const std::optional<QPointF> inLens =
        viewport.IsInspectorActive() ? viewport.GetInspector()->FindPixel(point) : std::nullopt;
    return inLens.value_or(QPointF(ordinary.x, ordinary.y)).toPoint();
}

/// Along which the user sees what the picture or the lens shows at the pixel.
inline CLitAxis GetSeenAxis(CLitViewport& viewport, const QPoint& pixel) {
    const LitLensLook look(viewport, pixel);
    return viewport.GetPickAxis(pixel);
}
