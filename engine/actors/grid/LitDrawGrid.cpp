/*
 * Draws a grid in the plane z = 0 as coarse lines and fine ones at a tenth of their spacing.
 * DrawRectangular captures the view, fits the rectangle to the scene if asked to, narrows it to
 * what the window shows and lets ChooseSteps derive spacings and opacities from projected sizes.
 * DrawLevel then draws the fine lines and the coarse ones over them, followed by the overlays. In
 * disc mode the lines become chords of a circle, which DrawChord fades towards the rim and, by
 * means of Sight, towards the horizon. Changes of the rectangle mark the bound dirty.
 */
#include "engine/actors/grid/LitDrawGrid.h"

#include "engine/actors/axes/LitGLShapes.h"
#include "engine/actors/grid/LitGridSteps.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <GL/gl.h>

namespace {

/// In pixels of an ordinary screen, so that large images show the lines that the window does.
sglVec2f ProjectGridPoint(const CLitMatRender& view, const sglVec3f& point) {
    const sglVec3f seen = view.GetProjected(point, false);
    return sglVec2f{seen.x, seen.y} / ScreenToDrawnPixels(1);
}

/// Of a square cell at the point, in square pixels.
float GetCellArea(const CLitMatRender& view, const sglVec2f& at, double step) {
    // Half the cross product of the diagonals is the area, also of a cell that perspective
    // distorts. For a square of 10 pixels they are (10, 10) and (-10, 10), which gives 200 / 2 =
    // 100.
    const auto corners = LitGridRect{at, at + sglVec2f{1, 1} * float(step)}.GetCorners();
    const sglVec2f a = ProjectGridPoint(view, corners[2]) - ProjectGridPoint(view, corners[0]);
    const sglVec2f b = ProjectGridPoint(view, corners[3]) - ProjectGridPoint(view, corners[1]);
    return std::abs(a.x * b.y - a.y * b.x) / 2;
}

/// Enlarges a step until a cell at the point is large enough on the screen to be told from others.
double RefineStep(const CLitMatRender& view, const sglVec2f& at, double step) {
    constexpr float LEAST_AREA = 27;
    // A plane seen edge-on has cells without area at any step, so the tries are limited. An area
    // that isn't a number ends the loop at once.
    constexpr int MOST_TRIES = 15;
    for (int tries = 0; tries < MOST_TRIES && GetCellArea(view, at, step) < LEAST_AREA; ++tries)
        step *= 10;
    return step;
}

/// The part of a convex polygon where the linear function isn't negative.
template <class Height>
std::vector<sglVec3f> ClipGridPolygon(const std::vector<sglVec3f>& polygon, Height height) {
    // Walks round the edges, keeps the corners on the right side and adds a point where an edge
    // crosses the border. With heights of 3 and -1, that point lies 3 / 4 of the way along. The
    // heights differ in sign there, so the divisor isn't 0.
    std::vector<sglVec3f> kept;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const sglVec3f &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const float from = height(a), to = height(b);
        if (from >= 0) kept.push_back(a);
        if ((from >= 0) != (to >= 0)) kept.push_back(a + (b - a) * (from / (from - to)));
    }
    return kept;
}

} // namespace

/// The place on the ground from which lines of a spacing fade, as they lie only a few pixels apart
/// towards the horizon.
struct CLitDrawGrid::Sight {
    /// Nothing fades in a parallel view.
    Sight(const CLitMatRender& view, double step) {
        // The current context must have a viewport, which DrawRectangular has checked before it
        // draws lines.
        const CLitCamera* const camera = CLitDC::GetCurrent().GetViewport()->GetCamera();
        if (!camera || !camera->IsPerspective()) return;
        constexpr float UNSEEN_PIXELS = 2, CLEAR_PIXELS = 6;
        // The eye in the grid's coordinates, so that its z is the height above the plane.
        const CLitFrame eye = view.GetModelViewFrame();
        const float height = std::abs(eye.GetOrigin().z);
        // How many pixels one unit covers at a distance of one unit in front of the eye.
        const float pixels = (ProjectGridPoint(view, eye.PointToGlobal({1, 0, -1})) -
                              ProjectGridPoint(view, eye.PointToGlobal({0, 0, -1})))
                                 .length();
        // Lines across the view are that many pixels apart at a distance, whose square this is.
        const auto getRadius = [&](float apart) {
            const float square = float(step) * pixels * height / apart - height * height;
            return std::sqrt(std::max(square, 0.0f));
        };
        m_foot = {eye.GetOrigin().x, eye.GetOrigin().y};
        m_fClear = getRadius(CLEAR_PIXELS);
        m_fUnseen = getRadius(UNSEEN_PIXELS);
    }

    float GetShare(const sglVec2f& point) const {
        const float distance = (point - m_foot).length();
        // Also keeps 0 / 0 out when both radii are 0, as they are from very high up. With radii of
        // 40 and 70, a point at 55 gets a share of 0.5.
        if (distance <= m_fClear) return 1;
        return std::max((m_fUnseen - distance) / (m_fUnseen - m_fClear), 0.0f);
    }

    /// Below the eye.
    sglVec2f m_foot{0, 0};
    /// Around it.
    /// @{
    float m_fClear = std::numeric_limits<float>::max();
    float m_fUnseen = std::numeric_limits<float>::max();
    /// @}
};

CLitDrawGrid* CLitDrawGrid::Clone() const {
    auto* const copy = new CLitDrawGrid;
    // Copies the settings as a whole; apart from the shown steps, the other members declared in
    // the grid class, such as the disc mode and the labels, start at their defaults.
    static_cast<LitGridSettings&>(*copy) = *this;
    copy->m_shownSteps = m_shownSteps;
    return copy;
}

// The rectangle

void CLitDrawGrid::computeBound() {
    // Gives the flat grid a bound with some depth: 0.5 to either side for a rectangle of 40 by 30,
    // whose diagonal is 50.
    const float thickness = 0.01f * m_rect.GetSize().length();
    m_bound = CLitBBox({m_rect.m_min.x, m_rect.m_min.y, -thickness},
                       {m_rect.m_max.x, m_rect.m_max.y, thickness});
    clearBoundDirty();
}

void CLitDrawGrid::FitToBox(const CLitBBox& box) {
    // An empty scene leaves the rectangle as it was.
    if (box.isEmpty()) return;
    CLitBBox local = box;
    local.Transform(m_frame.GetInverseMatrix());
    // A tenth of the size, but at least 1: a box of 40 by 5 gets margins of 4 and 1.
    const sglVec2f margin{std::max(1.0f, local.GetSize().x / 10),
                          std::max(1.0f, local.GetSize().y / 10)};
    m_rect = {sglVec2f{local.min.x, local.min.y} - margin,
              sglVec2f{local.max.x, local.max.y} + margin};
    setDirty(SGL_DIRTY_BOUND);
}

void CLitDrawGrid::ExtendToPoint(float x, float y) {
    m_rect = {{std::min(m_rect.m_min.x, x), std::min(m_rect.m_min.y, y)},
              {std::max(m_rect.m_max.x, x), std::max(m_rect.m_max.y, y)}};
    setDirty(SGL_DIRTY_BOUND);
}

void CLitDrawGrid::Inflate(float factor) {
    // The height sets the margin for the width too. A factor of 1.2 turns 40 by 30 into 46 by 36;
    // a factor below 1 shrinks the rectangle.
    const float margin = m_rect.GetSize().y * (factor - 1) / 2;
    m_rect = {m_rect.m_min - sglVec2f{margin, margin}, m_rect.m_max + sglVec2f{margin, margin}};
    setDirty(SGL_DIRTY_BOUND);
}

// Drawing

void CLitDrawGrid::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitVornic* const core = dc.GetViewport() ? dc.GetViewport()->GetVornic() : nullptr;
    if (!core) return;
    const bool playing = core->GetKeyframer() && core->GetKeyframer()->IsRunning();
    // The disc is drawn whenever there is a document. The other grid also needs authoring mode, a
    // keyframer at rest and a pass that doesn't select.
    if (m_bDiscMode || (core->IsAuthoringMode() && !playing && dc.m_nPass != LIT_PASS_SELECTION))
        DrawRectangular();
}

void CLitDrawGrid::DrawRectangular() {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    CLitMatRender view;
    if (!viewport || !viewport->GetVornic() || !view.Capture()) return;
    // Comes before anything that reads the rectangle, and replaces what ExtendToPoint or Inflate
    // have set.
    if (m_bAutoFit) FitToBox(viewport->GetManager()->ComputeSceneBox());
    // While picking, the whole area is filled, so that a hit between two lines counts as well.
    if (CLitRenderer::GetPickArea()) {
        const auto corners = m_rect.GetCorners();
        return DrawVertices(GL_QUADS, {corners[0], corners[1], corners[2], corners[3]});
    }
    const LitGridRect area = m_bDiscMode || m_bNoClip ? m_rect : ClipToWindow(view);
    // Written so that a size that isn't a number fails too. The choice of steps and the count of
    // lines rely on a finite size above 0.
    if (const float size = area.GetSize().length(); !(size > 0) || !std::isfinite(size)) return;
    const LitGridSteps steps = ChooseSteps(view, area);
    const std::array<double, 2> fine{steps.m_coarse[0] / 10, steps.m_coarse[1] / 10};
    constexpr int CLEARLY_SEEN = 40;
    // Fine lines too faint to make out don't count as shown.
    m_shownSteps = steps.m_nFineAlpha > CLEARLY_SEEN ? fine : steps.m_coarse;

    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_LINE_BIT | GL_POINT_BIT | GL_ENABLE_BIT | GL_CURRENT_BIT |
                 GL_DEPTH_BUFFER_BIT);
    glEnable(GL_BLEND);
    glDisable(GL_LIGHTING);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(m_bGridStayOnTop ? GL_ALWAYS : GL_LEQUAL);
    if (m_dragStart) DrawDragHighlight();
    glLineWidth(ScreenToDrawnPixels(1));
    CLitRenderer::SmoothLines();
    DrawLevel(view, area, fine, steps.m_nFineAlpha);
    DrawLevel(view, area, steps.m_coarse, steps.m_nCoarseAlpha);
    if (!m_bDiscMode) {
        DrawAxes();
        // From here on the overlays ignore depth, so that parts in front don't cover them.
        glDepthFunc(GL_ALWAYS);
        if (m_bDisplayScale) DrawScaleBar(view, std::min(steps.m_coarse[0], steps.m_coarse[1]));
        DrawOrigin();
        DrawCornerTicks();
        if (m_dragStart) DrawDragLabels();
        // Taking the point out of its member limits the crosshair to a single draw. If either flag
        // is off, the point stays for a later one.
        if (m_bReticule && m_bSnapReticule && m_snappedPoint)
            DrawCrosshair(view, area, m_frame.PointToLocal(*std::exchange(m_snappedPoint, {})));
    }
    glPopAttrib();
}

LitGridRect CLitDrawGrid::ClipToWindow(const CLitMatRender& view) const {
    const auto corners = m_rect.GetCorners();
    std::vector<sglVec3f> seen(corners.begin(), corners.end());
    // By the four side planes of the view, which also works for corners behind the eye.
    const auto window =
        LitGridRect{{}, {float(view.GetWidth()), float(view.GetHeight())}}.GetCorners();
    const auto unproject = [&](const sglVec3f& pixel, float depth) {
        return view.GetUnProjected({pixel.x, pixel.y, depth}, false);
    };
    // A point in the middle of the view, which tells which way each plane's normal must face.
    const sglVec3f inside = unproject((window[0] + window[2]) / 2, 0.5f);
    for (std::size_t i = 0; i < window.size(); ++i) {
        const sglVec3f origin = unproject(window[i], 0);
        // The plane through one corner's ray and the far end of the next one. The order of the
        // corners doesn't matter, as the normal is turned inwards afterwards.
        sglVec3f normal = (unproject(window[i], 1) - origin)
                              .cross(unproject(window[(i + 1) % window.size()], 1) - origin);
        if (normal.dot(inside - origin) < 0) normal = -normal;
        seen = ClipGridPolygon(seen, [&](const sglVec3f& at) { return normal.dot(at - origin); });
    }
    CLitBBox box;
    for (const sglVec3f& point : seen)
        box.ExtendBy(point);
    // The box round the clipped polygon may hold more than the window shows. If nothing is left of
    // the polygon, the whole rectangle is used.
    return box.isEmpty() ? m_rect : LitGridRect{{box.min.x, box.min.y}, {box.max.x, box.max.y}};
}

LitGridSteps CLitDrawGrid::ChooseSteps(const CLitMatRender& view, const LitGridRect& area) const {
    constexpr double CELL_PIXELS = 30, MOST_LINES = 2000;
    const auto corners = area.GetCorners();
    const auto getPixels = [&](int from, int to) {
        return double(
            (ProjectGridPoint(view, corners[to]) - ProjectGridPoint(view, corners[from])).length());
    };
    const auto countCells = [](double a, double b) {
        return std::max(1.0, std::floor(std::max(a, b) / CELL_PIXELS));
    };
    // Opposite edges differ in length in perspective, and the longer one counts. An edge of 1200
    // pixels has room for 40 cells; a short one still gets 1.
    const double alongX = countCells(getPixels(0, 1), getPixels(3, 2));
    const double alongY = countCells(getPixels(0, 3), getPixels(1, 2));
    const sglVec2f size = area.GetSize();
    // The direction with more cells sets the wanted spacing: 40 units in 40 cells ask for a step
    // of 1.
    LitGridSteps steps = LitGridSteps::Choose(alongY < alongX ? size.x / alongX : size.y / alongY,
                                              {m_dStepX, m_dStepY}, m_bKeepSquared);
    const sglVec2f center = (area.m_min + area.m_max) / 2;
    for (double& step : steps.m_coarse) {
        // The steps must be above 0, as the loop below could never raise a step of 0. For a
        // diagonal of 50 the least step is 0.025, so 0.001 becomes 0.1.
        step = RefineStep(view, center, step);
        // By whole decades, so that the lines stay on round numbers.
        while (step < size.length() / MOST_LINES)
            step *= 10;
    }
    // Fine lines that lie only a few pixels apart on the ground would shimmer. The coarse ones
    // stand in for them.
    if (m_bDiscMode) {
        constexpr float UNSEEN_PIXELS = 3, CLEAR_PIXELS = 9;
        const float pixels = std::sqrt(GetCellArea(view, center, steps.m_coarse[0] / 10));
        // Cells without a size, which no camera can see, aren't numbers.
        const float share =
            pixels > UNSEEN_PIXELS
                ? std::min((pixels - UNSEEN_PIXELS) / (CLEAR_PIXELS - UNSEEN_PIXELS), 1.0f)
                : 0.0f;
        // Fine cells 6 pixels wide give a share of 0.5: the fine lines lose half their opacity and
        // the coarse ones move halfway to 255. At a share of 0 the fine level isn't drawn at all.
        steps.m_nFineAlpha = int(float(steps.m_nFineAlpha) * share);
        steps.m_nCoarseAlpha = int(std::lerp(255.0f, float(steps.m_nCoarseAlpha), share));
    }
    return steps;
}

CLitColor CLitDrawGrid::Darken(int red, int green, int blue, int alpha) const {
    const auto less = [](int value, int amount) {
        return std::uint8_t(std::max(value - amount, 0));
    };
    // The product is formed as an int, so it doesn't overflow a byte: an opacity of 128 with an
    // alpha of 100 gives 50.
    return {less(m_color.m_nRed, red), less(m_color.m_nGreen, green), less(m_color.m_nBlue, blue),
            std::uint8_t(m_color.m_nAlpha * alpha / 255)};
}

void CLitDrawGrid::DrawLevel(const CLitMatRender& view, const LitGridRect& area,
                             const std::array<double, 2>& steps, int alpha) const {
    const CLitColor color = Darken(0, 0, 0, alpha);
    // Must stay ahead of glBegin, which would otherwise lack its glEnd.
    if (!color.m_nAlpha) return;
    SetGLColor(color);
    glBegin(GL_LINES);
    for (int across = 0; across < 2; ++across) {
        const double step = steps[across];
        // Counts in whole steps: from -2.5 to 3.2 with a step of 1, the first is -2 and the count
        // 6. If no line falls inside, the count isn't positive and the loop doesn't run.
        const double first = std::ceil(area.m_min[across] / step);
        const auto count = int(std::floor(area.m_max[across] / step) - first) + 1;
        const Sight sight(view, step);
        for (int i = 0; i < count; ++i) {
            // Multiplied afresh for each line, so that rounding errors don't add up.
            const auto place = float((first + i) * step);
            if (m_bDiscMode) {
                DrawChord(across, place, color.m_nAlpha, sight);
            } else if (place != 0) { // there lies the axis
                // Both corners get the same place across, which leaves a line over the full length
                // of the other axis.
                for (sglVec2f end : {area.m_min, area.m_max}) {
                    end[across] = place;
                    glVertex2fv(end.data());
                }
            }
        }
    }
    glEnd();
}

// As pairs of vertices, at which the opacity changes.
void CLitDrawGrid::DrawChord(int across, float place, std::uint8_t alpha,
                             const Sight& sight) const {
    const float squaredRadius = m_rect.m_max.x * m_rect.m_max.x;
    // Lines that miss the disc or just touch it have no length, and the root below would fail
    // beyond it.
    if (place * place >= squaredRadius) return;
    const float half = std::sqrt(squaredRadius - place * place);
    // Where the chord passes closest to the foot, and how far away it passes.
    const float middle = sight.m_foot[1 - across], aside = place - sight.m_foot[across];
    const auto getReach = [aside](float radius) {
        return std::sqrt(std::max((radius - aside) * (radius + aside), 0.0f));
    };
    // Half the length that each circle round the foot cuts from the chord; 0 if it misses the
    // chord.
    const float clear = getReach(sight.m_fClear), unseen = getReach(sight.m_fUnseen);
    std::array stations{-half,  -0.7f * half,   0.0f,           0.7f * half,     half,
                        middle, middle - clear, middle + clear, middle - unseen, middle + unseen};
    // Stations beyond the rim fall together on its ends, and the pieces between them have no
    // length.
    for (float& station : stations)
        station = std::clamp(station, -half, half);
    // The stations must ascend, or the pieces would overlap and blend twice.
    std::ranges::sort(stations);
    // The ends of the chord are used once and the stations between them twice: 0, 1, 1, 2, 2 and
    // so on. Ten stations make 18 vertices, so 9 pieces.
    for (std::size_t i = 0; i < 2 * stations.size() - 2; ++i) {
        sglVec2f point;
        point[across] = place;
        point[1 - across] = stations[(i + 1) / 2];
        // The squared share of the radius. With a fade from 0.5, a reach of 0.75 gives half the
        // opacity. A fade start of 1 would divide by 0 and therefore means no fade.
        const float reach = point.dot(point) / squaredRadius;
        const float fade = reach < m_fFadeStart || m_fFadeStart >= 1
                               ? 1
                               : std::max((reach - 1) / (m_fFadeStart - 1), 0.0f);
        glColor4ub(m_color.m_nRed, m_color.m_nGreen, m_color.m_nBlue,
                   GLubyte(alpha * fade * sight.GetShare(point)));
        glVertex2fv(point.data());
    }
}
