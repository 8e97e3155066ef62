/*
 * Draws a bitmap that faces the viewer, either at once or gathered with others into a series.
 * While a Series lives, drawImpl hands it the icons without a border; Add stores their corners in
 * eye coordinates, and Draw emits them together. A bordered icon first flushes the series and then
 * draws itself, so the order of drawing is kept. Both paths set up the bitmap with ApplyBitmap,
 * under a KeptTextures that puts the texture bindings back.
 */
#include "engine/scene/drawn/LitDrawIcon.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/draw/sglEntryPoints.h"
#include "sgl/sglMatrix.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/texture/sglTexture.h"

#include <algorithm>
#include <array>
#include <utility>

#include <GL/gl.h>

namespace {

// Null when the viewport, its document or the manager is missing, which makes the texture setters
// return false.
CLitTextureManager* GetIconTextures(const CLitViewport* viewport) {
    const CLitVornic* const core = viewport ? viewport->GetVornic() : nullptr;
    return core ? core->GetTextureManager() : nullptr;
}

/// Keeps what a picture changes of the texture units, without what is enabled. Pushing GL's texture
/// attributes would save all that the context knows of textures, which takes longer than drawing.
class KeptTextures {
public:
    KeptTextures() {
        glGetIntegerv(GL_ACTIVE_TEXTURE, &m_nActive);
        // Counting down leaves unit 0 active, so the environment mode read after the loop is that
        // unit's. The destructor counts the same way before it writes the mode back.
        for (std::size_t unit = GetCount(); unit-- > 0;) {
            Activate(GL_TEXTURE0 + GLenum(unit));
            glGetIntegerv(GL_TEXTURE_BINDING_2D, &m_bound[unit]);
        }
        glGetTexEnviv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, &m_nMode);
    }
    ~KeptTextures() {
        for (std::size_t unit = GetCount(); unit-- > 0;) {
            Activate(GL_TEXTURE0 + GLenum(unit));
            glBindTexture(GL_TEXTURE_2D, GLuint(m_bound[unit]));
        }
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, m_nMode);
        // This comes last, since the loop has changed the active unit.
        Activate(GLenum(m_nActive));
    }
    KeptTextures(const KeptTextures&) = delete;
    KeptTextures& operator=(const KeptTextures&) = delete;

private:
    // Without the entry point for switching units, just the current one is kept, and Activate does
    // nothing.
    std::size_t GetCount() const { return sgl::glActiveTexture ? m_bound.size() : 1; }
    static void Activate(GLenum unit) {
        if (sgl::glActiveTexture) sgl::glActiveTexture(unit);
    }

    /// As many as CLitRenderer::ResetTextureUnits resets.
    std::array<GLint, 4> m_bound{};
    GLint m_nActive = 0, m_nMode = 0;
};

constexpr std::array<sglVec2f, 4> CORNERS{{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}};

/// GL multiplies by the bitmap from now on. False when there is none.
bool ApplyBitmap(CLitTexture& bitmap) {
    auto* const texture = dynamic_cast<sglTexture*>(bitmap.GetTextureStatelet());
    // This returns before any GL state is touched, so a caller has only to skip its drawing.
    if (!texture || !texture->isValid()) return false;
    CLitRenderer::ResetTextureUnits();
    texture->bind();
    sglStateCache cache;
    texture->apply(cache, 0);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    return true;
}

} // namespace

CLitDrawIcon::CLitDrawIcon() = default;

CLitDrawIcon::~CLitDrawIcon() = default;

CLitDrawIcon* CLitDrawIcon::Clone() const {
    auto* const copy = new CLitDrawIcon;
    // This covers the members of the base class. Each field of the icon itself needs a line below,
    // or clones would lose it. The texture is shared with the copy, not duplicated.
    copy->CopyFrom(*this);
    copy->m_pTexture = m_pTexture;
    copy->m_fWidth = m_fWidth;
    copy->m_fHeight = m_fHeight;
    copy->m_bScreenConstant = m_bScreenConstant;
    copy->m_fTexMargin = m_fTexMargin;
    copy->m_nAlpha = m_nAlpha;
    copy->m_bBorder = m_bBorder;
    copy->m_fBorderWidth = m_fBorderWidth;
    copy->m_borderColor = m_borderColor;
    copy->m_bRotate = m_bRotate;
    copy->m_fAngle = m_fAngle;
    return copy;
}

void CLitDrawIcon::computeBound() {
    const float low = std::min(-m_fWidth / 2, -1.0f), high = std::max(m_fHeight / 2, 1.0f);
    m_bound = CLitBBox({low, low, low}, {high, high, high});
    clearBoundDirty();
}

bool CLitDrawIcon::SetTextureById(const CLitViewport* viewport, int id, bool takeSize) {
    CLitTextureManager* const textures = GetIconTextures(viewport);
    return textures && SetTexture(textures->GetBitmapResourceTexture(id), takeSize);
}

bool CLitDrawIcon::SetTextureByName(const CLitViewport* viewport, const QString& name,
                                    bool takeSize) {
    CLitTextureManager* const textures = GetIconTextures(viewport);
    return textures && !name.isEmpty() && SetTexture(textures->GetTexture(name), takeSize);
}

bool CLitDrawIcon::SetTexture(const LitRef<CLitTexture>& texture, bool takeSize) {
    m_pTexture = texture;
    if (const CLitImage* const image = GetTextureImage(); image && takeSize) {
        m_fWidth = float(image->GetWidth());
        m_fHeight = float(image->GetHeight());
        // The bound is computed from width and height, so it has to be found anew.
        setDirty(SGL_DIRTY_BOUND);
    }
    // True means that a texture was given, not that it has an image; drawImpl checks for the image
    // itself.
    return bool(texture);
}

CLitImage* CLitDrawIcon::GetTextureImage() const {
    return m_pTexture ? m_pTexture->GetImage() : nullptr;
}

void CLitDrawIcon::SetBorderColor(unsigned red, unsigned green, unsigned blue, unsigned alpha) {
    // The limit applies before the cast: 300 becomes 255, where the cast alone would wrap it to
    // 44.
    const auto toByte = [](unsigned value) { return std::uint8_t(std::min(value, 255u)); };
    m_borderColor = {toByte(red), toByte(green), toByte(blue), toByte(alpha)};
}

sglVec2f CLitDrawIcon::GetHalfSize(const CLitViewport* viewport) const {
    CLitFrame eye;
    // With a constant size on the screen, this is the local length of one ordinary pixel. If a
    // drawn pixel is 0.25 units long and the pixel ratio is 2, it is 0.5, and a width of 32 gives
    // a half width of 32 * 0.25 = 8.
    const float unit =
        m_bScreenConstant ? ComputeScreenScaleFactor(eye, {}) * CLitDC::GetCurrent().GetPixelRatio()
                          : 1;
    const sglVec2f half = sglVec2f{m_fWidth, m_fHeight} * (unit / 2);
    if (!viewport) return half;
    return {half.x * float(viewport->GetHighResSizeScale()),
            half.y * float(viewport->GetHighResLineScale())};
}

void CLitDrawIcon::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    if (!GetTextureImage()) return;
    const sglVec2f half = GetHalfSize(dc.GetViewport());
    if (s_pSeries) {
        // A series stores corners and no borders, so only icons without one can join it.
        if (!m_bBorder) return s_pSeries->Add(*this, half);
        s_pSeries->Draw();
    }
    // The destructor restores the bindings at the end of the function, after glPopAttrib has put
    // back the enabled states, the colour and the line settings that the border changes.
    const KeptTextures textures;
    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT);
    TurnGLMatrix();
    DrawBitmap(half);
    if (m_bBorder) DrawBorder(half);
    CLitRenderer::EndViewAligned();
    glPopAttrib();
}

// Opens a view-aligned section that the caller must close with EndViewAligned.
void CLitDrawIcon::TurnGLMatrix() const {
    CLitRenderer::BeginViewAlignedAt({});
    if (m_bRotate) glRotatef(m_fAngle, 0, 0, 1);
}

sglVec2f CLitDrawIcon::GetTextureCoordinate(const sglVec2f& corner) const {
    // With a margin of 0.1, a corner at -1 maps to 0.5 - 0.4 = 0.1 and one at 1 to 0.9. Without a
    // margin the whole bitmap is used.
    return sglVec2f{0.5f, 0.5f} + corner * (0.5f - m_fTexMargin);
}

void CLitDrawIcon::DrawBitmap(const sglVec2f& half) const {
    if (!ApplyBitmap(*m_pTexture)) return;
    // White keeps the bitmap's colours when GL multiplies by them, and the alpha scales the
    // bitmap's own.
    glColor4ub(255, 255, 255, m_nAlpha);
    glBegin(GL_QUADS);
    for (const sglVec2f& corner : CORNERS) {
        glTexCoord2fv(GetTextureCoordinate(corner).data());
        glVertex2f(corner.x * half.x, corner.y * half.y);
    }
    glEnd();
    // The border follows and must have its plain colour, without the bitmap.
    glDisable(GL_TEXTURE_2D);
}

void CLitDrawIcon::DrawBorder(const sglVec2f& half) const {
    glColor4ub(m_borderColor.m_nRed, m_borderColor.m_nGreen, m_borderColor.m_nBlue,
               m_borderColor.m_nAlpha);
    glLineWidth(ScreenToDrawnPixels(m_fBorderWidth));
    glEnable(GL_LINE_STIPPLE);
    // The pattern draws two steps and skips two. The factor sets the length of a step: at 2,
    // dashes and gaps are 4 pixels long.
    glLineStipple(qRound(ScreenToDrawnPixels(1)), 0x3333);
    glBegin(GL_LINE_LOOP);
    for (const auto& [x, y] : {sglVec2f{-1, -1}, {-1, 1}, {1, 1}, {1, -1}})
        glVertex2f(x * half.x, y * half.y);
    glEnd();
}

// Series nest: the new one becomes current, and its destructor brings the outer one back. They
// must therefore end in the reverse order of their creation, as local variables do.
CLitDrawIcon::Series::Series() : m_pOuter(std::exchange(s_pSeries, this)) {}

CLitDrawIcon::Series::~Series() {
    // The last batch is still waiting here, so the GL context must be current when a series ends.
    Draw();
    s_pSeries = m_pOuter;
}

// Only neighbours are joined, which keeps the order: icons with the textures A, A, B, A make three
// batches.
void CLitDrawIcon::Series::Add(const CLitDrawIcon& icon, const sglVec2f& half) {
    // Icons share the bitmap, but each has a texture object of its own.
    if (m_bitmap && m_bitmap->GetTextureStatelet() != icon.m_pTexture->GetTextureStatelet()) Draw();
    m_bitmap = icon.m_pTexture;
    icon.TurnGLMatrix();
    sglMatrixf modelView;
    // The matrix holds the icon's place and its turn, so changes to GL's matrix after this don't
    // move the stored corners.
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView.data());
    CLitRenderer::EndViewAligned();
    for (const sglVec2f& corner : CORNERS) {
        const sglVec4f eye = modelView * sglVec4f{corner.x * half.x, corner.y * half.y, 0, 1};
        m_corners.push_back(
            {{eye.x, eye.y, eye.z}, icon.GetTextureCoordinate(corner), icon.m_nAlpha});
    }
}

void CLitDrawIcon::Series::Draw() {
    if (m_corners.empty()) return;
    const KeptTextures textures;
    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT);
    // The corners are in eye coordinates already, so the model view must be the identity. The
    // projection isn't stored and must still be the one that the icons were added under.
    glPushMatrix();
    glLoadIdentity();
    if (ApplyBitmap(*m_bitmap)) {
        glBegin(GL_QUADS);
        for (const Corner& corner : m_corners) {
            glColor4ub(255, 255, 255, corner.m_nAlpha);
            glTexCoord2fv(corner.m_texture.data());
            glVertex3fv(corner.m_position.data());
        }
        glEnd();
    }
    glPopMatrix();
    glPopAttrib();
    // Emptied even when the bitmap could not be applied, so that no batch is drawn twice or
    // carried over to the next bitmap.
    m_corners.clear();
}
