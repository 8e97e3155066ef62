/*
 * Renders an image larger than the viewport by drawing it tile by tile through the viewport's
 * ordinary frames. Render checks the size, remembers the camera's frustum and holds a Mode while
 * RenderTiles walks over the image; afterwards it puts the frustum back. For each tile MakeTile
 * works out the part of the view, the camera gets that part as its frustum, and RenderTile or
 * RenderTransparentTile draws and reads it. A failed tile sets m_bFailed, which ends the loops but
 * not the cleaning up, and Render then gives no image.
 */
#include "engine/passes/images/LitRendererHighResolution.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/passes/effects/LitScreenEffects.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/Memory.h"
#include "platform/Texts.h"
#include "sgl/draw/sglCull.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <optional>

#include <GL/gl.h>

namespace {

constexpr int TEXT_HIGH_RESOLUTION = 72401;

/// Pixels around a tile that are drawn and thrown away, at least, and for each time that the image
/// enlarges lines.
constexpr int LEAST_TILE_MARGIN = 16, TILE_MARGIN_PER_SCALE = 6;

/// The image has to fit beside the copy that is made when it is saved, and into a bitmap file.
bool FitsIntoMemory(const QSize& size) {
    // Four bytes are counted for each pixel, also at 24 bits. 20000 by 20000 pixels take 1.6
    // billion bytes and so need a machine with at least 6.4 billion.
    constexpr int LONGEST_SIDE = 1 << 20;
    constexpr std::uint64_t MOST_BYTES = 0xFFFF0000;
    const std::uint64_t bytes = 4 * std::uint64_t(size.width()) * std::uint64_t(size.height());
    return std::max(size.width(), size.height()) <= LONGEST_SIDE &&
           bytes <= std::min<std::uint64_t>(MOST_BYTES, platform::physicalMemory() / 4);
}

/// Of `whole`, the part that `share` takes of a unit square.
sglWindow TakeShare(const sglWindow& whole, const sglWindow& share) {
    // Shares below 0 or above 1 reach beyond the whole, which tiles at the image's edge need for
    // their margin: of 0..200, the share -0.1..0.5 is -20..100.
    return {std::lerp(whole.left, whole.right, share.left),
            std::lerp(whole.left, whole.right, share.right),
            std::lerp(whole.bottom, whole.top, share.bottom),
            std::lerp(whole.bottom, whole.top, share.top)};
}

/// Of a pixel before a green and before a magenta background, which differ by what shines through:
/// each channel is at 0 in one of them and at 255 in the other.
void FindOpacity(std::uint8_t* onGreen, const std::uint8_t* onMagenta) {
    // Of the channels, in the order of CLitBufferColor.
    constexpr int GREEN = 1, ALPHA = 3, ROUNDING = 2;
    // The difference in each channel is the background's part in the pixel, and the largest of the
    // three is used. A grey of 200 at opacity 155 has green 222 on green and 122 on magenta: 100
    // shines through, which leaves 155.
    int behind = onGreen[GREEN] - onMagenta[GREEN];
    for (const int i : {0, 2})
        behind = std::max(behind, onMagenta[i] - onGreen[i]);
    // Rounding may shift a difference by a little, so up to 2 counts as opaque and from 253 on as
    // fully transparent.
    const int opacity = behind <= ROUNDING ? 255 : behind >= 255 - ROUNDING ? 0 : 255 - behind;
    // Each channel is taken from the picture whose background has 0 in it: red and blue are right
    // already, green comes from the other one.
    onGreen[GREEN] = onMagenta[GREEN];
    // The colour is still multiplied by its opacity and is divided by it here: 122 * 255 / 155
    // gives back 200. The limit catches what rounding lifts above 255, and a fully transparent
    // pixel becomes black instead of dividing by 0.
    if (opacity < 255)
        for (int i = 0; i < ALPHA; ++i)
            onGreen[i] = std::uint8_t(opacity ? std::min(onGreen[i] * 255 / opacity, 255) : 0);
    onGreen[ALPHA] = std::uint8_t(opacity);
}

} // namespace

/// Sets renderer and preferences up for tiles while it lives.
class CLitRendererHighResolution::Mode {
public:
    // The initialisers keep the old values before the body changes them, for the destructor to put
    // back.
    Mode(CLitRenderer& renderer, const CLitImageProperties& settings)
        : m_renderer(renderer),
          m_switches(renderer.m_switches),
          m_nKind(renderer.m_nAntiAliasingKind),
          m_nPasses(m_preferences.GetAntiAliasingNbPass()),
          m_fJitter(m_preferences.GetAntiAliasingJitteringFactor()) {
        CLitRenderer::Switches& switches = renderer.m_switches;
        // A tile has to be finished in one go and must show nothing that belongs only to the
        // window.
        switches.m_bMessages = switches.m_bInterruptible = switches.m_bCompass = false;
        switches.m_bIdlePass = true;
        switches.m_bHighQualityPass = settings.GetHiResolutionAA();
        switches.m_bIdleAntiAliasing = settings.GetHiResolutionAA();
        if (settings.GetHiResolutionAA()) {
            renderer.m_nAntiAliasingKind = std::int32_t(settings.GetHiResolutionAAType());
            // At least one pass, even if the settings say 0.
            m_preferences.SetAntiAliasingNbPass(
                std::uint32_t(std::max(settings.GetHiResolutionAAPassNumber(), 1)));
            m_preferences.SetAntiAliasingJitteringFactor(
                settings.GetHiResolutionAADepthFieldBlur());
        }
        // White with alpha 0 stands in for the scene's background. RenderTransparentTile replaces
        // it for its own drawing.
        if (settings.GetHiResolutionBG()) renderer.m_imageBackground = CLitColor(255, 255, 255, 0);
        SetInterruptedMode(renderer, false);
        CLitDC::GetCurrent().SetMode(LitDrawMode::LIT_TILES);
        renderer.m_pImageSettings = &settings;
    }
    // The image's background is emptied, not put back, so nothing may rely on a value that was set
    // before the Mode.
    ~Mode() {
        m_renderer.m_pImageSettings = nullptr;
        CLitDC::GetCurrent().SetMode(LitDrawMode::LIT_SCREEN);
        m_renderer.m_switches = m_switches;
        m_renderer.m_nAntiAliasingKind = m_nKind;
        m_renderer.m_imageBackground.reset();
        m_preferences.SetAntiAliasingNbPass(m_nPasses);
        m_preferences.SetAntiAliasingJitteringFactor(m_fJitter);
    }
    Mode(const Mode&) = delete;
    Mode& operator=(const Mode&) = delete;

private:
    // Has to stay above m_nPasses and m_fJitter: members are initialised in the order of their
    // declaration, and those two read it.
    CLitPreferences& m_preferences = CLitPreferences::GetInstance();
    CLitRenderer& m_renderer;
    const CLitRenderer::Switches m_switches;
    const std::int32_t m_nKind;
    const std::uint32_t m_nPasses;
    const float m_fJitter;
};

CLitRendererHighResolution::CLitRendererHighResolution(CLitViewport& viewport, const QRectF& region)
    : m_viewport(viewport), m_region(region) {}

LitRef<CLitBufferColor> CLitRendererHighResolution::Render(const QSize& size,
                                                           const CLitImageProperties& settings,
                                                           int bitsPerPixel) {
    CLitCamera* const camera = m_viewport.GetCamera();
    const LitCurrentRC current(m_viewport.GetRenderContext());
    // Tests what can be known before any state is changed, so that nothing has to be undone on
    // this way out.
    if (!current || !camera || !m_viewport.GetVornic() || m_viewport.GetSize().isEmpty() ||
        m_region.isEmpty() || size.isEmpty() || !FitsIntoMemory(size))
        return nullptr;

    // The alpha of a window means nothing, and a picture that was chosen for the background belongs
    // to the image.
    const CLitRenderer& renderer = m_viewport.GetRenderer();
    if (!m_viewport.GetRenderContext()->UsesFrameBuffers() ||
        (renderer.GetBackgroundImage() && !settings.GetHiResolutionBG()))
        bitsPerPixel = 24;

    // A small image is reduced from one at the screen's resolution: its lines and texts then keep
    // their proportions.
    const QSize onScreen = m_region.size().toSize();
    // Only when both sides are smaller than on the screen: 400 by 300 pixels of a region of 1600
    // by 1200 are drawn at 1600 by 1200 and then reduced. If the larger picture doesn't fit, the
    // small one is drawn directly.
    const bool reduced = size.width() < onScreen.width() && size.height() < onScreen.height() &&
                         FitsIntoMemory(onScreen);
    const auto image = LitMake<CLitBufferColor>(reduced ? onScreen : size, bitsPerPixel);
    // MakeTile cuts every tile out of this frustum, since the camera's own one is replaced for
    // each tile.
    m_frustum = camera->GetFrustum();
    {
        // The block ends the Mode before the frustum is put back and the matrices are captured
        // anew.
        const Mode mode(m_viewport.GetRenderer(), settings);
        RenderTiles(*image);
    }
    camera->SetFrustum(m_frustum);
    // The matrices have to belong to the whole view again, also after a failure.
    m_viewport.GetRenderer().CaptureFrameMatrices();
    if (m_bFailed) return nullptr;
    if (!reduced) return image;
    const auto small = LitMake<CLitBufferColor>(size, bitsPerPixel);
    // Fully transparent pixels are black; with equal weights they would darken the edges of the
    // parts.
    image->SetAlphaWeighted(true);
    image->Resample(*small);
    return small;
}

LitTile CLitRendererHighResolution::MakeTile(const QPoint& corner, const QSize& imageSize) const {
    const CLitCamera& camera = *m_viewport.GetCamera();
    const QSizeF target = m_viewport.GetSize(), image = imageSize;
    // The region counts from the top, tiles and frustum from the bottom, so both vertical edges
    // are turned over.
    const sglWindow region{m_region.left(), m_region.right(), target.height() - m_region.bottom(),
                           target.height() - m_region.top()};
    LitTile tile;
    // The part of the viewport that this tile enlarges. With a viewport of 1000 by 800 that fills
    // an image of 4000 by 3200, the corner x = 950 gives the pixels from 237.5 to 487.5, and the
    // frustum gets the same share below.
    tile.m_pixels = TakeShare(
        region, {corner.x() / image.width(), (corner.x() + target.width()) / image.width(),
                 corner.y() / image.height(), (corner.y() + target.height()) / image.height()});
    tile.m_image = region;
    const sglWindow& pixels = tile.m_pixels;
    tile.m_frustum =
        TakeShare(m_frustum, {pixels.left / target.width(), pixels.right / target.width(),
                              pixels.bottom / target.height(), pixels.top / target.height()});
    tile.m_dNear = camera.GetNear();
    tile.m_dFar = camera.GetFar();
    tile.m_fLineScale = float(image.width() / m_region.width());
    tile.m_fSizeScale = float(image.height() / m_region.height());
    // The finer the image, the smaller the step: twice the enlargement halves it.
    tile.m_dJitterScale = camera.GetFieldOfView() / tile.m_fSizeScale;
    return tile;
}

void CLitRendererHighResolution::RenderTiles(CLitBufferColor& image) {
    const QSize target = m_viewport.GetSize(), size = image.GetSize();
    const double scale = size.width() / m_region.width() * m_viewport.GetPixelRatio();
    // Everything that can draw beyond its own pixels raises the reach, in pixels of the tile. At a
    // scale of 4 lines alone need 24.
    double reach = std::max<double>(LEAST_TILE_MARGIN, TILE_MARGIN_PER_SCALE * scale);
    // The glow's reach counts in pixels of its own buffer and is converted to the tile's; a buffer
    // without width is left out because it divides.
    const CLitGLFrameBuffer* const glow =
        m_viewport.GetRenderContext()->GetFrameBuffer(LIT_BUFFER_GLOW);
    if (glow && glow->GetWidth() && m_viewport.GetRenderer().IsGlowActive())
        reach = std::max(reach,
                         scale * LitScreenEffects::GLOW_REACH * target.width() / glow->GetWidth());
    if (m_viewport.GetRenderer().IsAmbientOcclusionActive())
        reach =
            std::max(reach, scale * (m_viewport.GetRenderer().m_effects.m_fAmbientOcclusionRadius +
                                     LitScreenEffects::OCCLUSION_BLUR));
    const bool glows = m_viewport.GetRenderer().IsGlowActive();
    // At most a quarter of the shorter side, so at least half of each tile is kept and the step
    // can't shrink to nothing: 1000 by 800 pixels allow a margin of 200 and a step of 600 by 400.
    const int margin = int(std::min(reach, std::min(target.width(), target.height()) / 4.0));
    const QSize step = target - QSize(2 * margin, 2 * margin);
    // Rounded up, so that the last tile may stick out: 4000 pixels in steps of 968 take 5 columns.
    const int columns = (size.width() + step.width() - 1) / step.width();
    const int rows = (size.height() + step.height() - 1) / step.height();

    // Captured while the camera still has its whole frustum; each tile refers to this full view.
    m_viewport.GetRenderer().CaptureFrameMatrices();
    const LitValue<CLitMatRender> fullView(m_viewport.GetRenderer().GetFrameMatrices());
    // Nothing else may happen while the camera shows a tile.
    CLitProgressBar* const progress = m_viewport.GetVornic()->GetProgressBar();
    if (progress) {
        progress->SetHandlesEvents(false);
        progress->BeginStep(double(rows) * columns, platform::text(TEXT_HIGH_RESOLUTION));
    }
    const bool isTransparent = image.GetBitsPerPixel() == 32;
    CLitBufferColor pixels(target, image.GetBitsPerPixel());
    for (int row = 0; row < rows && !m_bFailed; ++row)
        for (int column = 0; column < columns && !m_bFailed; ++column) {
            const QPoint kept(column * step.width(), row * step.height());
            // The tile begins a margin before the part that is kept, below 0 in the first column
            // and row. With glow it is moved inside the image instead, and the kept part then lies
            // elsewhere in the tile, which is why its offset is always computed as kept - corner.
            QPoint corner = kept - QPoint(margin, margin);
            // In the window, too, nothing from beyond the edge glows into the picture.
            if (glows)
                corner = {std::clamp(corner.x(), 0, std::max(size.width() - target.width(), 0)),
                          std::clamp(corner.y(), 0, std::max(size.height() - target.height(), 0))};
            LitTile tile = MakeTile(corner, size);
            tile.m_nColumn = column;
            tile.m_nRow = row;
            tile.m_pFullView = &*fullView;
            // The kept part, cut off at the image's edge and widened by the margin, as shares of
            // the tile. With 1000 pixels and a margin of 16, a full inner column keeps 16..984 and
            // so takes 0..1.
            const QRectF taken = (QRect(kept, step) & QRect({}, size))
                                     .translated(-corner)
                                     .adjusted(-margin, -margin, margin, margin);
            tile.m_taken = {taken.left() / target.width(), taken.right() / target.width(),
                            taken.top() / target.height(), taken.bottom() / target.height()};
            // The parts are culled with the camera's own frustum.
            m_viewport.GetCamera()->SetFrustum(tile.m_frustum);
            // The tile is a local variable, so the pointer is withdrawn before the round ends,
            // whether or not drawing succeeded.
            LitTile::SetCurrent(&tile);
            m_bFailed = !(isTransparent ? RenderTransparentTile(pixels) : RenderTile(pixels));
            LitTile::SetCurrent(nullptr);
            image.CopyRect(pixels, kept - corner, kept, step);
            if (progress) progress->Advance(1);
        }
    // Reached after a failure too, since the loops end by the flag and not by a return: otherwise
    // the progress bar would keep events blocked.
    if (progress) {
        progress->EndStep();
        progress->SetHandlesEvents(true);
    }
}

bool CLitRendererHighResolution::RenderTile(CLitBufferColor& tile, CLitBufferColor* spare) {
    CLitRC& rc = *m_viewport.GetRenderContext();
    if (rc.UsesFrameBuffers()) {
        CLitGLFrameBuffer* const scene = rc.GetFrameBuffer(LIT_BUFFER_SCENE);
        // With a spare buffer the same frame is drawn to two colour attachments, and each is read
        // into an image of its own.
        const std::uint32_t colors = spare ? LIT_ATTACH_COLOR | LIT_ATTACH_SPARE : LIT_ATTACH_COLOR;
        if (!rc.PushFrameBuffer(scene, colors | LIT_ATTACH_DEPTH_STENCIL)) return false;
        m_viewport.Draw(false, false, false);
        rc.PopFrameBuffer();
        return scene->ReadColor(tile, tile.GetBitsPerPixel()) &&
               (!spare || scene->ReadColor(*spare, tile.GetBitsPerPixel(), LIT_ATTACH_SPARE));
    }
    // Without frame buffers the frame lies in the window's back buffer and is read from there.
    m_viewport.Draw(false, false, false);
    glReadBuffer(GL_BACK);
    tile.ReadPixels();
    return true;
}

// A mirror, a lens and a glow show the background, too, and the mean of several frames has one
// colour only.
bool CLitRendererHighResolution::IsBackgroundOnlyBehind() const {
    const CLitRenderer& renderer = m_viewport.GetRenderer();
    const bool severalFrames = renderer.IsDepthOfFieldActive() ||
                               (renderer.m_switches.m_bIdleAntiAliasing &&
                                renderer.m_nAntiAliasingKind == LIT_ANTI_ALIASING_FRAMES);
    // When this is false, RenderTransparentTile draws the tile twice.
    return !severalFrames && !renderer.IsGlowActive() && !m_viewport.IsInspectorActive() &&
           !m_viewport.GetVornic()->GetSceneManager()->IsGroundReflectOn();
}

bool CLitRendererHighResolution::RenderTransparentTile(CLitBufferColor& tile) {
    CLitRenderer& renderer = m_viewport.GetRenderer();
    // Both backgrounds are put back on every way out, also when a tile fails.
    const QScopedValueRollback background(renderer.m_imageBackground);
    const QScopedValueRollback spareBackground(renderer.m_spareBackground);
    const CLitColor green(0, 255, 0, 0), magenta(255, 0, 255, 0);
    CLitBufferColor onMagenta(tile.GetSize(), tile.GetBitsPerPixel());
    renderer.m_imageBackground = green;
    // One frame is enough if the background stays behind everything, as the spare attachment gets
    // magenta at the same time. Otherwise the whole tile is drawn a second time.
    if (IsBackgroundOnlyBehind()) {
        renderer.m_spareBackground = magenta;
        if (!RenderTile(tile, &onMagenta)) return false;
    } else {
        if (!RenderTile(tile)) return false;
        renderer.m_imageBackground = magenta;
        if (!RenderTile(onMagenta)) return false;
    }
    // Goes in steps of four bytes, so both images need 32 bits per pixel; RenderTiles comes here
    // only with those.
    for (int i = 0; i < tile.GetStride() * tile.GetHeight(); i += 4)
        FindOpacity(tile.GetPixels() + i, onMagenta.GetPixels() + i);
    return true;
}
