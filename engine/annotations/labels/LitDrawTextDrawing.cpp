/*
 * Draws labels with fixed-function OpenGL. drawImpl decides whether the label shows in the current
 * pass, sets the state up and measures the view at the text position; DrawContent then has the
 * label laid out and draws leaders before the label, so that the background covers where they
 * start. The draw pass of the current CLitDC, the selection mode of OpenGL and m_bEditing decide
 * which parts appear and in which colours. Matrices and attributes pushed on the way must be
 * popped again on every path. Parts that surely lie outside of the picture are left out.
 */
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitPixelGrid.h"
#include "engine/annotations/leaders/LitTextBackgroundStyle.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/draw/sglDrawTogether.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <QScopedValueRollback>

#include <algorithm>

#include <GL/gl.h>

namespace {

std::int32_t GetDrawPass() { return CLitDC::GetCurrent().m_nPass; }

sglVec4f ToFloatColor(const CLitColor& color) {
    return {float(color.m_nRed) / 255, float(color.m_nGreen) / 255, float(color.m_nBlue) / 255,
            float(color.m_nAlpha) / 255};
}

void DrawOutlinePoints(GLenum primitive, const std::vector<sglVec2f>& points) {
    std::vector<sglVec3f> corners;
    corners.reserve(points.size());
    for (const sglVec2f& point : points)
        corners.push_back({point.x, point.y, 0});
    DrawPrimitive(primitive, corners);
}

/// In the stroke that was applied, which is `width` pixels wide.
void StrokeLabelOutline(const std::vector<sglVec2f>& outline, float width) {
    DrawOutlinePoints(GL_LINE_LOOP, outline);
    // Wide lines leave notches at the corners.
    constexpr float NOTCHED = 3;
    // Smoothed points on the corners fill the notches, which is done for outlines of four corners
    // only. Point smoothing stays on until drawImpl pops the attributes.
    if (width <= NOTCHED || outline.size() != 4) return;
    glEnable(GL_POINT_SMOOTH);
    DrawOutlinePoints(GL_POINTS, outline);
}

/// Moves the edges of a box by less than a pixel, so that lines of that width on them cover whole
/// pixels.
QRectF AlignWithPixels(const QRectF& box, float lineMillimetres) {
    const std::optional<LitPixelGrid> grid = LitPixelGrid::Find(float(box.height()), false);
    if (!grid) return box;
    const double pixel = grid->GetPixelLength();
    // A line with an odd number of pixels must run through pixel centres, one with an even number
    // along their borders. With 3 pixels the shift is 0.5, with 2 it is 0. The clamp counts a
    // hairline as one pixel.
    const double shift =
        qRound(std::clamp(PaperToDrawnPixels(lineMillimetres), 1.0f, 99.0f)) % 2 ? 0.5 : 0;
    const auto align = [&](double value, float corner) {
        // With the corner at 0, pixels of length 2 and a shift of 0.5, the value 7.3 becomes 3.65
        // - 0.5 = 3.15, is rounded to 3, and ends at 3.5 * 2 = 7. No edge moves by more than half
        // a pixel.
        return corner + (std::round((value - corner) / pixel - shift) + shift) * pixel;
    };
    const sglVec2f& corner = grid->GetCorner();
    return {QPointF(align(box.left(), corner.x), align(box.top(), corner.y)),
            QPointF(align(box.right(), corner.x), align(box.bottom(), corner.y))};
}

/// How far the strokes of a style cover pixels beside their line.
float GetStrokeReach(const CLitDrawLineStyle& style) {
    constexpr float SMOOTHING = 2;
    // The halo counts twice, for both sides of the line: 0.5 mm with a halo of 0.25 mm gives 1 mm,
    // plus the smoothing. Too large a reach merely draws something in vain; too small a one would
    // cut off strokes.
    return PaperToDrawnPixels(style.m_pLineStroke->m_fWidth + 2 * style.m_pBorderStroke->m_fWidth) +
           SMOOTHING;
}

/// Of many labels, and in the tiles of a large image, most lie outside of the picture. These answer
/// true where that isn't certain.
/// @{
bool MayShowBackground(const LitPixelGrid& grid, const CLitTextBackgroundStyle& style) {
    // No shape reaches further beyond the box.
    const double reach = std::max(style.m_box.width(), style.m_box.height()) / 2;
    // A box of 100 by 20 grows by 50 on each side, to 200 by 120.
    return grid.ShowsAround(style.m_box.adjusted(-reach, -reach, reach, reach),
                            GetStrokeReach(style.m_borderStyle));
}

bool MayShowLeader(const LitPixelGrid& grid, const LitLeader& leader,
                   const CLitDrawLineStyle& style, const sglVec3f& eye) {
    // A point level with the eye or behind it has no usable place in the picture, so the flat box
    // below would say nothing about such a leader.
    if (leader.IsTail() || leader.m_end.z >= eye.z) return true;
    CLitBBox box(true);
    for (const sglVec3f& point : {leader.m_start, leader.m_elbow, leader.m_target})
        box.ExtendBy2D(point.x, point.y);
    const QRectF line(QPointF(box.min.x, box.min.y), QPointF(box.max.x, box.max.y));
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    // The end's shape or dot can be much wider than the line, so the larger of the two widens the
    // box.
    const float end =
        std::max(style.m_fShapeSize, GetEndDotSize(viewport ? viewport->GetVornic() : nullptr));
    return grid.ShowsAround(leader.IsWedge() ? line | leader.m_box : line,
                            PaperToDrawnPixels(end) + GetStrokeReach(style));
}
/// @}

void DrawSelectionBar(const LitLabelLayout& layout) {
    glDisable(GL_LINE_STIPPLE);
    glLineWidth(ScreenToDrawnPixels(5));
    // Half a line height below the label's origin, as wide as the layout.
    const float y = -layout.m_fLineHeight / 2;
    DrawShadedLine({0, y, 0}, {255, 128, 0}, {layout.m_fWidth, y, 0}, {170, 85, 0});
}

} // namespace

bool CLitDrawText::IsPicking() {
    // The start value holds if the query fails, so that drawing is then taken to be ordinary.
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    return mode == GL_SELECT;
}

void CLitDrawText::drawImpl(const sglTexCoordList&) {
    // These exits come before any OpenGL state is pushed. The placement's verdict counts for
    // automatic alignments only, so a flag left from earlier doesn't hide a label that was placed
    // by hand.
    if (GetTextAlpha() == 0 || (m_bPlacementHidden && IsAutomaticAlignment(m_nAlignment))) return;
    if (m_bEditing && GetDrawPass() == LIT_PASS_HIGHLIGHT) return;
    const CLitRenderer* const renderer = CLitDC::GetCurrent().GetRenderer();
    if (!renderer || (m_nAlignment == LIT_ALIGN_FREE_2D && !renderer->m_switches.m_bAnnotations))
        return;

    // Covers the state changed below and by the drawing functions. There must be no return between
    // here and glPopAttrib, or the attribute stack would grow with each label.
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_CURRENT_BIT |
                 GL_LIGHTING_BIT | GL_LINE_BIT | GL_POINT_BIT | GL_POLYGON_BIT);
    for (const GLenum capability : {GL_LIGHTING, GL_CULL_FACE, GL_TEXTURE_2D, GL_POLYGON_SMOOTH})
        glDisable(capability);
    glShadeModel(GL_SMOOTH);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // Labels are blended, and with depth writes their transparent parts would hide what is drawn
    // behind them later.
    glDepthMask(GL_FALSE);
    if (IsStayOnTop()) glDisable(GL_DEPTH_TEST);
    CLitRenderer::SmoothLines();

    // GetScreenScale measures in OpenGL's current coordinates, so the label's transform has to be
    // in place before it.
    if (m_bEnabled) PushTransform();
    if (const std::optional<LitLabelView> view = GetScreenScale(m_vTextPosition)) {
        const bool ordinary = GetDrawPass() == LIT_PASS_ORDINARY;
        const bool oneOfMany =
            GetDrawPass() == LIT_PASS_SELECTION && sglDrawTogether::mayPutOff(*this);
        // Picking is kept out, because GL_SELECT records a hit under the names that are loaded at
        // the moment of drawing. The batch ends with this block, while the transform and the
        // attributes still hold.
        const LitPrimitiveBatch batch(*this,
                                      IsStayOnTop() && (ordinary || oneOfMany) && !IsPicking());
        DrawContent(*view);
    }
    if (m_bEnabled) PopTransform();
    glPopAttrib();
}

void CLitDrawText::DrawContent(const LitLabelView& view) {
    const std::optional<LitLabelLayout> layout = ComputeLayout(view);
    if (!layout) return;
    // In a round for lines or texts only one of the two is drawn, but the layout is needed for
    // both.
    if (s_eRound != LitLabelRound::LIT_TEXTS) DrawLeaders(view, *layout);
    if (s_eRound != LitLabelRound::LIT_LINES) DrawLabel(*layout);
}

void CLitDrawText::DrawLeaders(const LitLabelView& view, const LitLabelLayout& layout) {
    // Without a leader the control anchors stay where they are, too.
    if (m_nAttachKind == LIT_ATTACH_NONE) return;
    const bool picking = IsPicking();
    const LitValue<CLitDrawLineStyle> style = GetLeaderStyle();
    layout.m_frame.PushGLMatrix();
    const std::optional<LitPixelGrid> grid = LitPixelGrid::Find(layout.m_fLineHeight, false);
    // The leaders are in the label's coordinates, so the eye is brought there for the comparison
    // of depths.
    const sglVec3f eye = layout.m_frame.PointToLocal(view.m_eye.GetOrigin());
    for (const sglVec3f& point : GetLeaderEnds()) {
        LitLeader leader = MakeLeader(view, layout, point);
        // The backgrounds of the other passes don't hide the start of a line.
        if (m_nAttachKind == LIT_ATTACH_SIMPLE && GetDrawPass() != LIT_PASS_ORDINARY)
            leader.m_color.m_nAlpha = 0;
        // Without a grid nothing can be ruled out, so the line is drawn. The square for picking
        // follows even if the line was left out.
        if (!grid || MayShowLeader(*grid, leader, *style, eye)) DrawAttachLine(leader, *style);
        if (!picking) continue;
        // The end of a leader is as easy to hit as a line of text, and leaves the part to the mouse
        // however many lines there are.
        const float half = layout.m_fLineHeight / 2;
        glPushMatrix();
        glTranslatef(leader.m_end.x, leader.m_end.y, leader.m_end.z);
        glRectf(-half, -half, half, half);
        glPopMatrix();
    }
    glPopMatrix();

    if (m_bKeepAttachFrames || !m_controlAnchors[0] || !m_controlAnchors[1]) return;
    // The offsets are in the viewer's axes. Turned into the drawable's, they keep the handles at
    // the same place beside the text however the view is rotated.
    m_controlAnchors[0]->SetOrigin(m_vTextPosition + view.m_eye.VectorToGlobal(m_positionMiddle));
    m_controlAnchors[1]->SetOrigin(m_vTextPosition + view.m_eye.VectorToGlobal(m_positionCenter));
}

void CLitDrawText::DrawLabel(const LitLabelLayout& layout) {
    layout.m_frame.PushGLMatrix();
    // All parts of the label move by whole pixels together.
    const std::optional<LitPixelGrid> grid = LitPixelGrid::Find(layout.m_fLineHeight, false);
    // The leaders aren't shifted: their matrix was popped before.
    if (grid) glTranslatef(grid->GetCorner().x, grid->GetCorner().y, 0);

    const bool picking = IsPicking();
    const CLitColor color = m_bEditing ? CLitColor(255, 255, 255) : GetBkColor();
    CLitTextBackgroundStyle style(color, *m_BorderStyle);
    // A label without a background gets a rectangle while picking, since its text isn't drawn then
    // and nothing else would make its box hittable.
    style.m_nShape =
        picking && m_nBackground == LIT_BACKGROUND_NONE ? LIT_BACKGROUND_RECTANGLE : m_nBackground;
    style.m_box = layout.GetBox();
    style.m_fOpacity = m_bEditing ? 1 : layout.m_fAlpha;
    const std::int32_t pass = GetDrawPass();
    // The test covers the background and the bar alone; icons, text and quantity may lie outside
    // of the box and are drawn regardless.
    if (!grid || MayShowBackground(*grid, style)) {
        DrawBackground(style);
        if (m_bSelectionBar && !m_bEditing &&
            (pass == LIT_PASS_SELECTION || pass == LIT_PASS_HIGHLIGHT))
            DrawSelectionBar(layout);
    }
    DrawIcons(layout);
    // When picking, the background stands for the text. The highlight pass leaves out the text as
    // well, and draws just background, bar and icon.
    if (!picking && pass != LIT_PASS_HIGHLIGHT) {
        DrawLines(layout);
        DrawSymbols(layout);
        DrawQuantity(layout);
    }
    glPopMatrix();
}

void CLitDrawText::DrawBackground(const CLitTextBackgroundStyle& style) const {
    const bool filled = style.m_nShape != LIT_BACKGROUND_NONE;
    // While editing, the outline is needed for the blue frame even if there is no shape to fill.
    if (!filled && !m_bEditing) return;
    const CLitDrawLineStyle& border = style.m_borderStyle;
    // Fill, halo and line use the same aligned outline, so no gap opens between them.
    const std::vector<sglVec2f> outline = GetBackgroundOutline(
        style.m_nShape, AlignWithPixels(style.m_box, border.m_pLineStroke->m_fWidth));

    if (filled) {
        const std::int32_t pass = GetDrawPass();
        if (pass == LIT_PASS_HIGHLIGHT) {
            // The stipple leaves out pixels, so that what lies beneath isn't painted over
            // completely.
            glEnable(GL_POLYGON_STIPPLE);
            glPolygonStipple(GetCheckerStipple());
            ApplyColorGL(CLitDrawLineStyle::GetPassColor(style.m_color, 1), style.m_fOpacity);
        } else {
            const bool tinted = pass == LIT_PASS_SELECTION && !m_bEditing;
            // The red of the selection has an alpha of 32 / 255, about an eighth. An edited label
            // keeps its white.
            ApplyColorGL(tinted ? CLitColor(255, 0, 0, 32) : style.m_color, style.m_fOpacity);
        }
        // A fan fills an outline properly if all of it can be seen from its first point, as with
        // convex shapes. New shapes have to keep to that.
        DrawOutlinePoints(GL_TRIANGLE_FAN, outline);
        // Switched off at once, or later polygons, such as those of the icons, would get holes,
        // too.
        glDisable(GL_POLYGON_STIPPLE);
        // The halo goes first, so that the line drawn below lies on top of it.
        if (border.m_bBorder) StrokeLabelOutline(outline, border.ApplyGL(style.m_fOpacity));
    }
    if (m_bEditing) {
        glDisable(GL_LINE_STIPPLE);
        glLineWidth(ScreenToDrawnPixels(2));
        glColor4ub(0, 0, 255, 255);
        DrawOutlinePoints(GL_LINE_LOOP, outline);
    } else if (border.m_bShowLine) {
        StrokeLabelOutline(outline, border.ApplyLineGL(style.m_fOpacity));
    }
}

void CLitDrawText::DrawIcons(const LitLabelLayout& layout) {
    // Nobody can click it on paper.
    if (!GetLinkIcon() || CLitDC::GetCurrent().GetMode() != LitDrawMode::LIT_SCREEN) return;
    // What has been collected so far must be drawn first, or the background could end up over the
    // icon.
    LitPrimitiveBatch::Flush();
    const QRectF area = m_linkIcon.GetArea(layout, layout.m_bIconLeft,
                                           GetIconSize(layout, CLitDC::GetCurrent().GetViewport()));
    // The marking passes draw an outline in the pass's colour and leave the picture out.
    if (GetDrawPass() != LIT_PASS_ORDINARY && !IsPicking()) {
        ApplyColorGL(CLitDrawLineStyle::GetPassColor({0, 0, 0}, 1));
        return LitLabelIcon::DrawOutline(area, 2);
    }
    m_linkIcon.DrawPicture(area, layout.m_fAlpha);
    ApplyColorGL({0, 0, 128, 128}, layout.m_fAlpha);
    LitLabelIcon::DrawOutline(area, 1);
}

void CLitDrawText::DrawLines(const LitLabelLayout& layout) {
    glPushMatrix();
    // The block draws from its own origin, so the matrix is moved to where the layout has the text
    // begin.
    glTranslatef(layout.m_textOrigin.x, layout.m_textOrigin.y, 0);
    m_block.Draw(layout.m_fLineHeight,
                 ToFloatColor(m_bEditing ? CLitColor(0, 0, 0) : GetTextColor()));
    glPopMatrix();
}

void CLitDrawText::DrawSymbols(const LitLabelLayout& layout) const {
    // Like the text they keep their colour: that of the selection is lost on an orange label.
    auto& pass = CLitDC::GetCurrent().m_nPass;
    const bool isMarked = pass == LIT_PASS_SELECTION || pass == LIT_PASS_HIGHLIGHT;
    const QScopedValueRollback plain(pass, isMarked ? std::int32_t(LIT_PASS_ORDINARY) : pass);
    // Thin enough for the letters within a circle.
    constexpr float STROKE = 0.055f;
    const float lineWidth = STROKE * layout.m_fLineHeight / layout.m_fScale / PaperToDrawnPixels(1);
    for (const Symbol& symbol : m_symbols) {
        CLitDrawPolyline* const drawable = symbol.m_drawable.get();
        if (!drawable) continue;
        LitPrimitiveBatch::Flush();
        // Set at each drawing, as zoom, text colour and opacity can change without a new layout of
        // the symbols.
        drawable->m_pLineStyle->m_pLineStroke->m_fWidth = lineWidth;
        drawable->m_pLineStyle->m_pLineStroke->m_color.SetColorRef(GetTextColor().GetColorRef());
        drawable->m_nOpacity = GetTextAlpha();
        drawable->m_bAlwaysInFront = IsStayOnTop();
        GetSymbolFrame(symbol, layout).PushGLMatrix();
        drawable->draw({});
        glPopMatrix();
    }
}

void CLitDrawText::DrawQuantity(const LitLabelLayout& layout) {
    const LitTextBlock* const block = GetQuantityBlock();
    if (!block) return;
    // It stands outside of the background, where white wouldn't be seen.
    CLitColor color = GetTextColor();
    // Only pure white is replaced; a light grey stays as it is.
    if (color.IsEqualRGB({255, 255, 255})) color.SetRGB(0, 0, 0);
    const sglVec2f offset = GetQuantityOffset(layout);
    glPushMatrix();
    glTranslatef(offset.x, offset.y, 0);
    // The quantity has its own line height, as its font is scaled apart from the label's.
    block->Draw(GetQuantityLineHeight(layout), ToFloatColor(color));
    glPopMatrix();
}
