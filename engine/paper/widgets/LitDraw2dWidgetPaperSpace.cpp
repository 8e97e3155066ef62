/*
 * Draws the drop shadow and the highlight of a widget from small textures of its shape, and
 * matches shadow settings against presets. GetShapeMask supplies the coverage; the update methods
 * turn it into a blurred black texture or a white one to be tinted, and the draw methods stretch
 * that over the widget's rectangle. Each texture remembers the aspect it was built for, and the
 * shadow its blur as well, so it is rebuilt only when these no longer suit. If the shape changes
 * at the same aspect, InvalidateShapeMask must be called.
 */
#include "engine/paper/widgets/LitDraw2dWidgetPaperSpace.h"

#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "engine/selection/LitIsPulsing.h"
#include "engine/viewport/LitDC.h"
#include "Fennix/values/LitLink.h"

#include <QtMath>

#include <algorithm>

#include <GL/gl.h>

namespace {

// Blur, opacity, distance and orientation, in the order of the fields. The index is the preset's
// key, so the order must stay, and the count must equal USER for that key to give null.
constexpr CLitShadowProperties SHADOW_PRESETS[] = {
    {12, 140, 3, 45}, {18, 255, 0, 0}, {0, 120, 2, 90}, {0, 60, 3, 45}};

/// The longer side of masks, in pixels.
constexpr int SMALL_MASK_SIDE = 128, LARGE_MASK_SIDE = 256;

/// Documents may hold any number.
float GetBlurFraction(const CLitShadowProperties& shadow) {
    // Negative numbers and NaN fail the comparison and give 0, and 250 gives 1. A NaN let through
    // would never equal itself in UpdateShadowTexture and would force a rebuild at every draw.
    return shadow.m_fBlur > 0 ? std::min(shadow.m_fBlur, 100.0f) / 100 : 0;
}

LitRef<CLitImage> MakeShadowImage(const CLitRasterSurfaceBase& mask, int maxSide, float blur) {
    LitValue<CLitRasterSurfaceBase> reduced;
    reduced->DownscaleFrom(mask, maxSide);
    const int width = reduced->GetWidth(), height = reduced->GetHeight();
    // A mask of 128 by 64 with a blur of 0.12 gets a margin of 8 (7.68 rounded), so the padded one
    // is 144 by 80. The margin is also the radius of the kernel, so the blur has room to run out.
    const int margin = qRound(float(std::min(width, height)) * blur);
    if (margin == 0) return reduced->ToImage({0, 0, 0});

    LitValue<CLitRasterSurfaceBase> padded, blurred;
    padded->Resize(width + 2 * margin, height + 2 * margin, reduced->GetBitsPerPixel());
    padded->PlaceAt(margin, margin, *reduced);
    std::vector<float> weights;
    const float sum = padded->MakeGaussianKernel(margin, weights);
    blurred->Blur(weights, sum, margin, *padded);
    return blurred->ToImage({0, 0, 0});
}

} // namespace

const CLitShadowProperties* CLitShadowProperties::GetPreset(std::uint32_t key) {
    return key < std::size(SHADOW_PRESETS) ? &SHADOW_PRESETS[key] : nullptr;
}

std::uint32_t CLitShadowProperties::FindPreset() const {
    for (std::uint32_t key = 0; key < std::size(SHADOW_PRESETS); ++key)
        if (IsNear(SHADOW_PRESETS[key])) return key;
    return USER;
}

bool CLitShadowProperties::IsNear(const CLitShadowProperties& other) const {
    // Opacity must match exactly, the rest roughly: opacity 140, blur 12.3, distance 3.2 and
    // orientation 44 still count as the first preset.
    return m_nOpacity == other.m_nOpacity && std::abs(m_fDistance - other.m_fDistance) < 0.5f &&
           std::abs(m_fBlur - other.m_fBlur) < 0.5f &&
           std::abs(m_fOrientation - other.m_fOrientation) < 1.5f;
}

void CLitDraw2dWidgetPaperSpace::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitDraw2dWidgetPaperSpace*>(&source)) {
        m_bShadow = other->m_bShadow;
        m_shadow = other->m_shadow;
    }
    // Done for a source of another type as well, since the base class may copy things that alter
    // the shape.
    InvalidateShapeMask();
    CLitDraw2dWidget::CopyFrom(source);
}

LitRef<CLitRasterSurfaceBase> CLitDraw2dWidgetPaperSpace::GetShapeMask() const {
    const QSizeF size = GetPixelRect(nullptr).size();
    if (size.isEmpty() || !std::isfinite(size.width() + size.height())) return nullptr;
    // 400 by 100 becomes 128 by 32. A strip of 1000 by 2 would round to a height of 0, so at least
    // one pixel is kept each way.
    const QSize pixels = size.scaled(SMALL_MASK_SIDE, SMALL_MASK_SIDE, Qt::KeepAspectRatio)
                             .toSize()
                             .expandedTo({1, 1});
    const auto mask = LitMake<CLitRasterSurfaceBase>(pixels.width(), pixels.height(), 8);
    std::fill_n(mask->GetPixels(), pixels.width() * pixels.height(), 255);
    return mask;
}

void CLitDraw2dWidgetPaperSpace::UpdateShadowTexture(float aspect) {
    const float blur = GetBlurFraction(m_shadow);
    // Suits allows a tenth of difference in aspect. An aspect of 0 never suits, which is how
    // invalidating forces a rebuild.
    if (m_shadowMask.Suits(aspect) && m_shadowMask.m_fBlur == blur) return;
    const LitRef<CLitRasterSurfaceBase> mask = GetShapeMask();
    const int side =
        GetPanel() && GetPanel()->IsBomVectorImage() ? LARGE_MASK_SIDE : SMALL_MASK_SIDE;
    m_shadowMask.m_texture.SetImage(mask ? MakeShadowImage(*mask, side, blur).get() : nullptr);
    // Noted even when there was no mask, so that a missing one isn't asked for again at every
    // draw.
    m_shadowMask.m_fAspect = aspect;
    m_shadowMask.m_fBlur = blur;
}

void CLitDraw2dWidgetPaperSpace::UpdateHighlightTexture(float aspect) {
    if (m_highlightMask.Suits(aspect)) return;
    LitValue<CLitRasterSurfaceBase> reduced;
    if (const LitRef<CLitRasterSurfaceBase> mask = GetShapeMask())
        reduced->DownscaleFrom(*mask, LARGE_MASK_SIDE);
    m_highlightMask.m_texture.SetImage(reduced->ToImage({255, 255, 255}).get());
    m_highlightMask.m_fAspect = aspect;
}

void CLitDraw2dWidgetPaperSpace::DrawShadow(const CLitViewport& viewport, const QRectF& rect,
                                            float opacity) {
    // The check for an empty rectangle also guards the division by its height below.
    if (!m_bShadow || m_shadow.m_nOpacity <= 0 || rect.isEmpty() ||
        CLitDC::GetCurrent().GetMode() == LitDrawMode::LIT_VECTORIZE)
        return;
    UpdateShadowTexture(float(rect.width() / rect.height()));
    // As wide as the margin around the shape in the texture.
    const double margin = std::min(rect.width(), rect.height()) * GetBlurFraction(m_shadow);
    const double angle = qDegreesToRadians(m_shadow.m_fOrientation);
    // y grows downwards, so 45 degrees and 3 mm move the shadow about 2.1 mm right and 2.1 mm
    // down.
    const QPointF offset =
        QPointF(std::cos(angle), std::sin(angle)) *
        CLitPaperOutputManager::PaperToScreenLength(&viewport, m_shadow.m_fDistance);
    glColor4f(0, 0, 0, float(m_shadow.m_nOpacity) * opacity / 255);
    m_shadowMask.m_texture.Draw(rect.adjusted(-margin, -margin, margin, margin).translated(offset));
}

void CLitDraw2dWidgetPaperSpace::DrawHighlight(const CLitDC& dc, const QRectF& rect,
                                               const CLitColor& color) {
    const CLit2dWidgetPanel* const panel = GetPanel();
    if (!panel || rect.isEmpty()) return;
    const bool pulses = LitIsPulsing(*panel);
    const bool selected = dc.m_nPass == LIT_PASS_SELECTION;
    // A widget that serves as a button shows no frame under the pointer.
    if (!pulses && (selected || !(panel->GetLink().IsDefined() || panel->IsFrozen())))
        DrawOutline(dc, rect);

    CLitColor tint = selected && pulses ? color : GetPassColor(dc);
    // 127 outside the selection pass; within it, 255 while pulsing and 63 otherwise.
    tint.m_nAlpha = !selected ? 127 : pulses ? 255 : 63;
    UpdateHighlightTexture(float(rect.width() / rect.height()));
    ApplyColorGL(tint);
    m_highlightMask.m_texture.Draw(rect);
}
