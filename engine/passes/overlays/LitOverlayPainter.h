#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/viewport/LitCurrentDC.h"

#include <QRect>

#include <span>
#include <vector>

class CLitActor;
class CLitColor;

/// Draws over a finished frame while it lives: in the camera's projection, unlit, blended, with a
/// depth test that always passes and no depth writes. Whatever GL state is changed meanwhile comes
/// back with its end. False, and nothing may be drawn, without a camera or a size.
///
/// Widths and sizes are pixels of an ordinary screen.
class LitOverlayPainter {
public:
    using Actors = std::span<CLitActor* const>;

    LitOverlayPainter(CLitRenderer& renderer, LitDrawPass pass);
    ~LitOverlayPainter();
    LitOverlayPainter(const LitOverlayPainter&) = delete;
    LitOverlayPainter& operator=(const LitOverlayPainter&) = delete;
    explicit operator bool() const { return m_bBegun; }

    /// The pixels, counted from the bottom, that hold the actors, and `margin` more to each side.
    QRect GetScreenArea(Actors actors, int margin) const;
    /// Gives the target the scene's depth where the actors are, for tests against it.
    void UseSceneDepth(Actors actors) const;
    /// Leaves out parts that lie before everything, by the depth that the target has.
    std::vector<CLitActor*> FindCovered(Actors actors) const;

    /// Actors in one colour, cut as the scene is. Parts are drawn in one batch, whatever colours
    /// their geometry has; other actors draw themselves.
    /// @{
    void DrawActors(Actors actors, const CLitColor& color) const;
    /// With a light from the viewer.
    void DrawShadedActors(Actors actors, const CLitColor& color) const;
    /// The edges of those that have their outline built.
    void DrawOutlines(Actors actors, const CLitColor& color) const;
    /// @}
    /// Those whose outline belongs to the picture. Others may have been outlined for a measurement:
    /// how a part looks doesn't tell what was done to it before.
    std::vector<CLitActor*> FindOutlined(Actors actors) const;

    void DrawPoint(const sglVec3f& point, float size, const CLitColor& color) const;
    static void DrawBox(const CLitBBox& box, LitBBoxDrawMode mode, const CLitColor& color);
    static void SetColor(const CLitColor& color);
    /// For geometry sets, which send GL colours of their own: the colour comes from the material.
    static void SetTintMaterial(const CLitColor& color, bool shaded);
    void SetLineWidth(float width) const;
    void SetDashed(bool on) const;
    /// While on, a pixel takes colour only once, however many surfaces lie behind each other there.
    void SetOneLayer(bool on) const;
    /// While on, panels hide what they lie in front of. They aren't hidden themselves.
    void SetBehindPanels(bool on);

private:
    class QuickPolygons;
    class Cover;

    template <class GetDrawables>
    void DrawBatch(Actors actors, const CLitColor& color, bool shaded, GetDrawables get) const;
    void DrawSurfaces(Actors actors, const CLitColor& color, bool shaded) const;
    void ClearStencil() const;
    /// Leaves only the panels' share of the stencil test.
    void ResetStencilTest() const;

    CLitRenderer& m_renderer;
    const LitCurrentDC m_dc;
    const std::int32_t m_nFormerPass;
    const bool m_bBegun;
    bool m_bBehindPanels = false;
};

/// The colour with another opacity, limited to what a byte holds.
CLitColor WithOpacity(const CLitColor& color, float alpha);
