#pragma once

#include "engine/actors/axes/LitDrawCS.h"
#include "Fennix/values/LitColor.h"

class CLitMatRender;
struct LitGridSteps;

/// A rectangle in a grid's plane.
struct LitGridRect {
    sglVec2f m_min, m_max;

    sglVec2f GetSize() const { return m_max - m_min; }
    /// Not on its border.
    bool Contains(const sglVec3f& point) const {
        return m_min.x < point.x && point.x < m_max.x && m_min.y < point.y && point.y < m_max.y;
    }
    /// Counter-clockwise from the least one.
    std::array<sglVec3f, 4> GetCorners() const {
        return {{{m_min.x, m_min.y, 0},
                 {m_max.x, m_min.y, 0},
                 {m_max.x, m_max.y, 0},
                 {m_min.x, m_max.y, 0}}};
    }
};

/// Properties of a grid that are copied.
struct LitGridSettings {
    LitGridRect m_rect{{-20, -15}, {20, 15}};
    /// The rectangle follows the scene.
    bool m_bAutoFit = true;
    /// Least spacing of the lines; above 0.
    double m_dStepX = 1, m_dStepY = 1;
    bool m_bKeepSquared = true;
    /// Its alpha is the grid's opacity.
    CLitColor m_color{255, 0, 0, 128};
    /// A crosshair shows the coordinates of a snapped point.
    bool m_bReticule = true;
    bool m_bDisplayScale = false;
    bool m_bGridStayOnTop = false;
    /// A polar layout, which documents keep but nothing draws. Angles are degrees.
    /// @{
    float m_fMinRho = 0, m_fMaxRho = 10, m_fMinTheta = 0, m_fMaxTheta = 360;
    float m_fStepRho = 1, m_fStepTheta = 45;
    /// @}
    /// Where the plane lies in the world; for fitting, the crosshair and the scale bar.
    CLitFrame m_frame;
};

/// Lines in the plane z = 0 at two levels of detail that follow the zoom, with axes, labels and a
/// crosshair. Such a grid is an aid for authors, which a player doesn't show. In disc mode it is
/// the floor grid of the ground: bare lines that fade towards the rim.
class CLitDrawGrid : public CLitDrawCS, public LitGridSettings {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawGrid); }
    CLitDrawGrid* Clone() const override;
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;
    /// Draws for the current drawing context, whether or not the document is being authored.
    void DrawRectangular();

    /// The rectangle
    /// @{
    /// Around a box of the world, with a margin.
    void FitToBox(const CLitBBox& box);
    void ExtendToPoint(float x, float y);
    /// All four sides move out by what the factor adds to each side of the height.
    void Inflate(float factor);
    /// @}

    /// The spacing of the lines that the last draw showed clearly; 0 before it.
    std::array<double, 2> m_shownSteps{};
    /// The radius of the disc is the rectangle's largest x. The fade begins at that square of a
    /// share of the radius.
    /// @{
    bool m_bDiscMode = false;
    float m_fFadeStart = 1;
    /// @}
    /// For motion along X alone: no labels of Y.
    bool m_bSingleAxis = false;
    /// Lines and labels aren't kept to the window.
    bool m_bNoClip = false;
    QString m_labelX = QStringLiteral("X+"), m_labelY = QStringLiteral("Y+");
    /// While a corner is dragged: the rectangle before.
    std::optional<LitGridRect> m_dragStart;
    /// The next draw shows the crosshair at that point of the world, if snapping wants one.
    /// @{
    std::optional<sglVec3f> m_snappedPoint;
    bool m_bSnapReticule = false;
    /// @}

private:
    struct Sight;

    /// Of the rectangle, a part that holds all that the window shows.
    LitGridRect ClipToWindow(const CLitMatRender& view) const;
    LitGridSteps ChooseSteps(const CLitMatRender& view, const LitGridRect& area) const;
    void DrawLevel(const CLitMatRender& view, const LitGridRect& area,
                   const std::array<double, 2>& steps, int alpha) const;
    void DrawChord(int across, float place, std::uint8_t alpha, const Sight& sight) const;
    /// The grid's colour less these amounts, with a share of its opacity (out of 255).
    CLitColor Darken(int red, int green, int blue, int alpha) const;

    // Overlays
    void DrawDragHighlight() const;
    void DrawAxes() const;
    void DrawOrigin() const;
    void DrawCornerTicks() const;
    void DrawDragLabels() const;
    void DrawScaleBar(const CLitMatRender& view, double step) const;
    void DrawCrosshair(const CLitMatRender& view, const LitGridRect& area,
                       const sglVec3f& point) const;
    CLitColor GetTextColor() const;
};
