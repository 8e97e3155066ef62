/*
 * Finds the tool icon under the cursor and draws the icons over a viewport with fixed-function
 * OpenGL. DrawTools sets up the 2D state once for all icons and restores it after the loop,
 * DrawTool picks place, tint and size for one of them, and DrawToolIcon puts its bitmap on a quad.
 */
#include "engine/paper/LitIAssistantTools.h"

#include "engine/render/images/LitGLBitmap.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportPropSet.h"

#include <algorithm>
#include <GL/gl.h>

namespace {

void DrawToolIcon(const CLitGLBitmap& icon, const sglVec2f& center, float halfSize) {
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    // The default minifying filter wants mipmaps; with the single level uploaded here the texture
    // would be incomplete.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, icon.GetWidth(), icon.GetHeight(), 0,
                 icon.HasAlpha() ? GL_RGBA : GL_RGB, GL_UNSIGNED_BYTE, icon.GetPixels().data());
    glBegin(GL_QUADS);
    for (const sglVec2f corner : {sglVec2f{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}) {
        // The vertical flip gives the corner at center.y - halfSize t = 1, the last row uploaded.
        glTexCoord2f((1 + corner.x) / 2, (1 - corner.y) / 2);
        glVertex2f(center.x + corner.x * halfSize, center.y + corner.y * halfSize);
    }
    glEnd();
    glDeleteTextures(1, &texture);
}

} // namespace

// The set is sorted, so the first hit has the lowest id.
std::int32_t CLitIAssistantTools::FindToolAt(const QPoint& cursor) {
    if (m_bToolsEnabled)
        for (const std::int32_t tool : m_tools)
            if (HitTestTool(cursor, tool)) return tool;
    return 0;
}

bool CLitIDrawAssistantTools::IsHovered(std::int32_t tool) const {
    return std::ranges::count(m_hoveredTools, tool) > 0;
}

bool CLitIDrawAssistantTools::IsSelected(std::int32_t tool) const {
    return std::ranges::count(m_selectedTools, tool) > 0;
}

void CLitIDrawAssistantTools::DrawTools(CLitViewport* viewport) {
    if (m_toolIds.empty() || !viewport) return;
    CLitRenderer::Begin2DInViewport(true);
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_TEXTURE_BIT |
                 GL_CURRENT_BIT);
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    // Rows are read without padding: 5 RGB pixels take 15 bytes, where the default alignment of 4
    // would step 16.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glDepthMask(GL_FALSE);
    glDisable(GL_LIGHTING);
    glDisable(GL_CULL_FACE);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    CLitRenderer::ResetTextureUnits();
    glEnable(GL_TEXTURE_2D);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    for (const std::int32_t tool : m_toolIds)
        DrawTool(*viewport, tool);
    glPopClientAttrib();
    glPopAttrib();
    CLitRenderer::End2D();
}

void CLitIDrawAssistantTools::DrawTool(CLitViewport& viewport, std::int32_t tool) {
    // Must precede the lookup, because asking for the position is what loads the icon.
    const sglVec2f center = GetToolPosition(viewport, tool);
    const auto icon = m_icons.find(tool);
    if (icon == m_icons.end() || !icon->second) return;
    const CLitViewportPropSet& settings = CLitViewportPropSet::Of(viewport.GetVornic());
    const bool hovered = IsHovered(tool);
    // Hovering wins over selection. A selected tool takes the alpha of the selection colour too,
    // not m_nIconAlpha.
    CLitColor color(255, 255, 255, m_nIconAlpha);
    if (hovered)
        color.SetColorRef(settings.GetHighLightColor().GetColorRef());
    else if (IsSelected(tool))
        color = settings.GetSelectionColor();
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
    // A half size of 16 at a pixel ratio of 2 becomes 32, an icon 64 pixels wide.
    DrawToolIcon(*icon->second, center,
                 (hovered ? m_fHoveredIconHalfSize : m_fIconHalfSize) *
                     float(viewport.GetPixelRatio()));
}
