/*
 * Paints what lies behind the scene in a viewport and the flat decorations around it.
 * DrawBackground clears the buffers first and, for a gradient or an image, goes on to
 * PaintBackground, which lays the image over the gradient or plain colour. The setters for image
 * and motion blur draw nothing; they change the m_background fields, texture and path that the
 * painting methods read. The decorations are drawn in pixels within the scope of a LitFlatDrawing,
 * whose flag decides from which edge y counts. Rectangles from GetDrawnArea count y upwards, those
 * for paper and logo downwards, so top() and bottom() change their roles between the two.
 */
#include "engine/render/renderer/LitRenderer.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitFrame.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/images/LitBitmap.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitTrail.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitLogFont.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/texture/sglTexture2D.h"

#include <GL/glu.h>

#include <algorithm>
#include <cmath>
#include <memory>

namespace {

/// Stands for an opaque background while motion blur is on: that would leave nothing of the frames
/// before.
constexpr std::uint8_t BLURRED = 16;

/// How the background's image lies in the viewport.
enum LitImageFill : std::int32_t { LIT_FILL_FIT = 0, LIT_FILL_STRETCH = 1, LIT_FILL_SPHERE = 2 };

/// The picture that is bound, faded by the opacities of its lower and upper edge.
void DrawPicture(const CLitImage& image, float left, float bottom, float right, float top,
                 std::uint8_t lowerAlpha = 255, std::uint8_t upperAlpha = 255) {
    // From pixel middle to pixel middle, since textures repeat: else the edges would show a trace
    // of the opposite ones.
    const float s = 0.5f / float(image.GetWidth());
    const float t = 0.5f / float(image.GetHeight());
    glBegin(GL_QUADS);
    glColor4ub(255, 255, 255, lowerAlpha);
    glTexCoord2f(s, t);
    glVertex2f(left, bottom);
    glTexCoord2f(1 - s, t);
    glVertex2f(right, bottom);
    glColor4ub(255, 255, 255, upperAlpha);
    glTexCoord2f(1 - s, 1 - t);
    glVertex2f(right, top);
    glTexCoord2f(s, 1 - t);
    glVertex2f(left, top);
    glEnd();
}

// Blends each channel linearly: share 0 gives from, 1 gives to. The difference is taken in int, so
// a falling channel works too: 100 to 50 at 0.25 gives 87.5, cut to 87. A share outside 0 to 1
// could leave the range of a byte.
CLitColor Mix(const CLitColor& from, const CLitColor& to, float share) {
    const auto mix = [share](int a, int b) {
        return std::uint8_t(float(a) + float(b - a) * share);
    };
    return {mix(from.m_nRed, to.m_nRed), mix(from.m_nGreen, to.m_nGreen),
            mix(from.m_nBlue, to.m_nBlue)};
}

CLitColor WithAlpha(const CLitColor& color, std::uint8_t alpha) {
    return {color.m_nRed, color.m_nGreen, color.m_nBlue, alpha};
}

// Sets the clear value for colour alone; depth and stencil, if asked for, take the clear values
// that are current.
void Clear(GLbitfield buffers, const CLitColor& color) {
    glClearColor(color.m_nRed / 255.0f, color.m_nGreen / 255.0f, color.m_nBlue / 255.0f,
                 color.m_nAlpha / 255.0f);
    glClear(buffers);
}

/// The picture of a texture for whatever is drawn in the scope; false without one.
class Textured {
public:
    explicit Textured(const CLitTexture* texture) {
        // The cast gives null for a texture whose statelet isn't two-dimensional, which then
        // counts as no picture.
        auto* const picture =
            texture ? dynamic_cast<sglTexture2D*>(texture->GetTextureStatelet()) : nullptr;
        if (!picture || !picture->isValid()) return;
        picture->bind();
        sglStateCache cache;
        picture->apply(cache, 0);
        m_bBound = true;
    }
    ~Textured() {
        // Texturing is switched off, not put back to what it was, so scopes of this class must not
        // be nested. A scope that bound nothing leaves the state alone.
        if (m_bBound) glDisable(GL_TEXTURE_2D);
    }
    // A copy would switch texturing off at its own end, while the first object is still in use.
    Textured(const Textured&) = delete;
    Textured& operator=(const Textured&) = delete;
    explicit operator bool() const { return m_bBound; }

private:
    bool m_bBound = false;
};

// The sizes must not be zero, because DrawPicture and DrawLogo divide by them.
bool HasPicture(const CLitImage* image) {
    return image && image->HasPixels() && image->GetWidth() && image->GetHeight();
}

/// What is being drawn: the viewport, or an image of less or more than that.
QRectF GetDrawnArea(const CLitViewport& viewport) {
    const LitTile* const tile = LitTile::GetCurrent();
    if (!tile) return {{}, viewport.GetSize()};
    const sglWindow& image = tile->m_image;
    // The lower edge goes in as the rectangle's first corner, so top() is the lower edge here and
    // bottom() the upper one.
    return {QPointF(image.left, image.bottom), QPointF(image.right, image.top)};
}

/// The viewport, and what an image shows beyond it.
QRectF GetBackgroundArea(const CLitViewport& viewport) {
    // The union of both: for a viewport of 800 by 600 and an image from -100 to 900 across, the
    // area spans -100 to 900.
    return GetDrawnArea(viewport) | QRectF({}, viewport.GetSize());
}

/// Of which the logo takes the corner, from the top: the sheet where it is seen or cut out.
QRectF GetLogoArea(const CLitViewport& viewport) {
    const QRectF whole({}, viewport.GetSize());
    const QRectF drawn = GetDrawnArea(viewport);
    // One pixel of tolerance on each side, so that rounding in the image's edges doesn't count as
    // a cut.
    const bool isCutOut = !drawn.adjusted(-1, -1, 1, 1).contains(whole);
    if (viewport.GetPaper() && (isCutOut || LitShowsPaper(viewport)))
        return viewport.GetPaper()->GetPaperExtent(viewport);
    // Turns y around to count from the top. In a viewport 600 high, an area from 50 to 450 gets
    // its top at 600 - 450 = 150 and ends at 550.
    return {drawn.left(), whole.bottom() - drawn.bottom(), drawn.width(), drawn.height()};
}

} // namespace

// Background

void CLitRenderer::DrawBackground(bool flip) {
    const CLitRC* const rc = GetRC();
    if (!rc) return;
    // The frame before may have left any of these, and clearing obeys them.
    glDisable(GL_SCISSOR_TEST);
    // With alpha writes off, as the blended passes below set them, a clear would keep the old
    // alpha.
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    // Both at once are faster than one of two that lie together.
    const GLbitfield depth =
        GL_DEPTH_BUFFER_BIT | (rc->UsesFrameBuffers() ? GL_STENCIL_BUFFER_BIT : 0);
    const CLitColor& color = m_background.m_color;
    const bool isCapture = CLitDC::GetCurrent().GetMode() == LitDrawMode::LIT_VECTORIZE;

    if (m_switches.m_bPickColors) {
        // Tested before the other cases, so that no colour of a gradient or image gets among the
        // pick colours.
        Clear(GL_COLOR_BUFFER_BIT | depth, {255, 255, 255, 255});
    } else if (isCapture) {
        // Depth and stencil may have to survive here: without m_bClearDepth only the colour is
        // cleared.
        Clear(GL_COLOR_BUFFER_BIT | (m_switches.m_bClearDepth ? depth : 0), WithAlpha(color, 0));
    } else if (m_imageBackground) {
        // This colour replaces gradient and image alike, since PaintBackground isn't reached.
        Clear(GL_COLOR_BUFFER_BIT | depth, *m_imageBackground);
        ClearSpareColor();
    } else if (!m_background.m_bGradient && !m_backgroundTexture) {
        Clear(GL_COLOR_BUFFER_BIT | depth, WithAlpha(color, 0));
    } else {
        // Colour is left alone here, because PaintBackground clears or paints it, and a blurred
        // gradient needs the former frame beneath it.
        glClear(depth);
        PaintBackground(flip);
    }
}

// Gives the spare attachment of the current frame buffer its own clear colour. It relies on the
// check for a context in DrawBackground. The pop belongs to a push that succeeded; if the push
// fails, nothing is cleared or popped.
void CLitRenderer::ClearSpareColor() {
    CLitRC* const rc = GetRC();
    if (!m_spareBackground || !rc->PushFrameBuffer(rc->GetTopFrameBuffer(), LIT_ATTACH_SPARE))
        return;
    Clear(GL_COLOR_BUFFER_BIT, *m_spareBackground);
    rc->PopFrameBuffer();
}

void CLitRenderer::PaintBackground(bool flip) {
    if (!m_pViewport) return;
    if (m_background.m_bGradient)
        PaintGradient(flip);
    else
        Clear(GL_COLOR_BUFFER_BIT, WithAlpha(m_background.m_color, m_background.m_nAlpha));
    PaintBackgroundImage(flip);
}

// Draws one quad whose corner colours are interpolated from foot to head. Without a dynamic
// gradient, navigator or camera the two set colours are used as they are.
void CLitRenderer::PaintGradient(bool flip) {
    CLitColor bottom = m_background.m_footColor;
    CLitColor top = m_background.m_color;
    const CLitNavigator* const navigator = m_pViewport->GetNavigator();
    if (const CLitCamera* const camera = GetCamera();
        m_background.m_bDynamicGradient && navigator && camera) {
        // A sky with its horizon: the edges of the picture look 45 degrees higher and lower.
        const sglVec3f direction = camera->GetViewDirection(true);
        // The sine of the angle at which the camera looks above the horizon. Rounding may push the
        // product just past 1, for which asin would give no number.
        const float height =
            std::clamp(direction.dot(navigator->GetVerticalAxisVector()), -1.0f, 1.0f);
        // Maps the sine from -1..1 to a share from 0 to 1. For a level view the edges get (1 -
        // 0.707) / 2 = 0.146 and 0.854; looking straight up, both get 0.854, so the sky is even.
        const auto getSky = [&](float angle) {
            return Mix(m_background.m_footColor, m_background.m_color,
                       (std::sin(std::asin(height) + angle) + 1) / 2);
        };
        constexpr float EDGE = float(M_PI / 4);
        bottom = getSky(-EDGE);
        top = getSky(EDGE);
    }
    // What isn't drawn over stays transparent for who reads the picture.
    const CLitRC* const rc = GetRC();
    // In a frame buffer the former frame is laid over all of what is behind the scene.
    const bool blurs = LitShowsTrail(*this) && !(rc && rc->IsFrameBufferBound());
    const std::uint8_t alpha = blurs ? m_background.m_nAlpha : 0;
    const QRectF area = GetBackgroundArea(*m_pViewport);
    const float left = float(area.left()), right = float(area.right());
    // The area counts y upwards, so its top() is the foot of the picture.
    const float foot = float(area.top()), head = float(area.bottom());
    const LitFlatDrawing flat(flip);
    if (blurs) {
        // Blending adds just a share of the gradient to the former frame; the alpha already stored
        // must not change with it.
        glEnable(GL_BLEND);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
    } else {
        // The alpha of 0 is only to be stored. With the usual alpha blending it would make the
        // gradient disappear.
        glDisable(GL_BLEND);
    }
    flat.DrawShape({{left, foot, WithAlpha(bottom, alpha)},
                    {right, foot, WithAlpha(bottom, alpha)},
                    {right, head, WithAlpha(top, alpha)},
                    {left, head, WithAlpha(top, alpha)}});
}

void CLitRenderer::PaintBackgroundImage(bool flip) {
    const CLitImage* const image = GetBackgroundImage();
    if (!HasPicture(image)) return;
    const LitFlatDrawing flat(flip);
    // Declared after the flat drawing and so destroyed before it: texturing ends while the flat
    // state still holds, on each way out.
    const Textured textured(m_backgroundTexture.get());
    if (!textured) return;
    // As without motion blur, which pictures for others don't have.
    const bool isOpaque = m_background.m_bMotionBlur && m_background.m_nAlpha == BLURRED;
    const std::uint8_t alpha = isOpaque ? 255 : m_background.m_nAlpha;
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    // The sphere brings no colours of its own, so its opacity comes from this current colour.
    glColor4ub(255, 255, 255, alpha);
    glEnable(GL_BLEND);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
    if (m_background.m_nImageFillMode == LIT_FILL_SPHERE) return PaintSurroundings();
    QRectF area = GetBackgroundArea(*m_pViewport);
    if (m_background.m_nImageFillMode == LIT_FILL_FIT) {
        const QPointF center = area.center();
        // An image of 400 by 200 in an area of 800 by 600 becomes 800 by 400. Changing the size
        // keeps the first corner in place, hence the centre is noted before and restored after,
        // which leaves 100 free below and above.
        area.setSize(
            QSizeF(image->GetWidth(), image->GetHeight()).scaled(area.size(), Qt::KeepAspectRatio));
        area.moveCenter(center);
    }
    DrawPicture(*image, float(area.left()), float(area.top()), float(area.right()),
                float(area.bottom()), alpha, alpha);
}

// The image on a sphere far around the scene.
void CLitRenderer::PaintSurroundings() {
    const CLitCamera* const camera = GetCamera();
    CLitSceneManager* const scene = GetSceneManager();
    const CLitNavigator* const navigator = m_pViewport->GetNavigator();
    // The projection comes last in the test, since once it is set up PopProjectionAndModelView has
    // to follow. No return may be added between here and the end.
    if (!camera || !scene || !navigator || !SetupCameraProjection()) return;
    // The mirror image moves the camera's node alone.
    const CLitFrame eye(camera->GetNode());
    glLoadMatrixf(eye.GetInverseMatrix().data());
    CLitBBox around = scene->GetSceneBounds();
    // The camera may stand outside the scene, and the sphere has to enclose it.
    around.ExtendBy(camera->GetFrame().GetOrigin());
    // Without perspective the whole window must fit in; without a scene anything will do.
    const double width = camera->GetOrthoSize() * m_pViewport->GetAspect();
    // For a bounding radius of 10 and a window 40 wide, the sphere gets 4 * 40 = 160. As the
    // camera is within the bounds, it is at most a quarter of the radius from the middle. The 1.0
    // keeps the sphere from shrinking to nothing.
    const double radius = 4 * std::max({double(around.GetSphereBound().radius), width, 1.0});
    CLitFrame frame;
    // The quadric has its poles on the z axis, so z along the vertical axis sets the image
    // upright.
    frame.SetFromXAndZAxes(around.GetCenter(), navigator->GetUpAxis(),
                           navigator->GetVerticalAxisVector());
    frame.PushGLMatrix();
    // The planes of the camera fit the scene, not what lies around it.
    glEnable(GL_DEPTH_CLAMP);
    glEnable(GL_CULL_FACE);
    // The sphere's picture is to be read from outside: mirrored, and so its faces, from inside.
    glScalef(-1, 1, 1);
    // Scaling by -1 turns the winding, so the faces seen from inside count as front and the back
    // ones are dropped. A mirrored eye turns it once more, and the other side has to go.
    glCullFace(CLitFrame::IsMirrored(eye.GetMatrix()) ? GL_FRONT : GL_BACK);
    const std::unique_ptr<GLUquadric, decltype(&gluDeleteQuadric)> sphere(gluNewQuadric(),
                                                                          gluDeleteQuadric);
    // Quadrics make no texture coordinates unless told to.
    gluQuadricTexture(sphere.get(), GL_TRUE);
    gluSphere(sphere.get(), radius, 32, 32);
    // Undoes PushGLMatrix, and has to come before the camera's own matrices are popped.
    glPopMatrix();
    PopProjectionAndModelView();
}

void CLitRenderer::SetMotionBlur(bool on) {
    if (on == m_background.m_bMotionBlur) return;
    m_background.m_bMotionBlur = on;
    // Swaps just the two end values: 255 becomes 16 when blur goes on, 16 becomes 255 when it goes
    // off. An opacity between, such as 128, stays.
    if (m_background.m_nAlpha == (on ? 255 : BLURRED)) m_background.m_nAlpha = on ? BLURRED : 255;
}

CLitImage* CLitRenderer::GetBackgroundImage() const {
    return m_backgroundTexture ? m_backgroundTexture->GetImage() : nullptr;
}

void CLitRenderer::SetBackgroundImage(const LitForwardRef<CLitImage>& image) {
    const CLitVornic* const core = GetVornic();
    CLitTextureManager* const textures = core ? core->GetTextureManager() : nullptr;
    // Stored before the early return, so the path is kept even if there is no texture manager or
    // the image is the same.
    m_backgroundImagePath = image ? image->GetPath() : QString();
    if (!textures || image == GetBackgroundImage()) return;
    // The old texture goes first, so an image without pixels leaves no background image at all.
    m_backgroundTexture = nullptr;
    if (HasPicture(image.get())) m_backgroundTexture = textures->CreateTexture(image.get());
}

void CLitRenderer::LoadBackgroundImage(const QString& path) {
    static const std::int32_t s_nPath =
        CLitPropIDServer::Instance().GetID(u"Viewport.Bk.Image.Path");
    const CLitVornic* const core = GetVornic();
    // Without an IO manager the path itself is taken as the file.
    QString file = path;
    if (CLitIOManager* const files = core ? core->GetIOManager() : nullptr) {
        files->FetchResources({path});
        LitAwaitPicture(*files, path, *m_pViewport, s_nPath);
        file = LitFindPicture(*files, path, LIT_MISSING_IGNORED);
    }
    // An empty path passes a null image, which removes the background image.
    if (CLitTextureManager* const textures = core ? core->GetTextureManager() : nullptr)
        SetBackgroundImage(path.isEmpty() ? nullptr : textures->GetImage(file));
    // Must come last: SetBackgroundImage has stored the path of the image, which may be that of
    // the file found, while the path asked for is to be kept.
    m_backgroundImagePath = path;
}

// Decorations

void CLitRenderer::DrawPaperSheet() {
    const CLitIPaper* const paper = m_pViewport ? m_pViewport->GetPaper() : nullptr;
    const CLitDC& dc = CLitDC::GetCurrent();
    // Drawn in the first pass on screen alone, so further passes don't lay the half-transparent
    // desk over itself.
    if (!paper || dc.GetMode() != LitDrawMode::LIT_SCREEN || dc.m_nPass) return;
    const QRectF sheet = paper->GetPaperExtent(*m_pViewport);
    if (sheet.isEmpty()) return;
    const QSize size = m_pViewport->GetSize();
    const float width = float(size.width()), height = float(size.height());
    const float left = float(sheet.left()), right = float(sheet.right());
    const float top = float(sheet.top()), bottom = float(sheet.bottom());
    // Light is used at the upper corners and dark at the lower ones. At an alpha of 200 about a
    // fifth of what lies beneath shows through the desk.
    const CLitColor light(194, 194, 194, 200), dark(139, 139, 139, 200);
    const CLitColor shade(0, 0, 0, 100), clear(0, 0, 0, 0), black(0, 0, 0, 255);
    constexpr float SHADOW = 5;

    const LitFlatDrawing flat(true);
    glEnable(GL_BLEND);
    // The desk around it
    flat.DrawShape({{0, 0, light}, {0, height, dark}, {left, bottom, dark}, {left, top, light}});
    // The four pieces of the desk meet along lines from the window's corners to those of the
    // sheet. They leave the sheet itself free and don't overlap, which would darken the blend.
    flat.DrawShape(
        {{right, top, light}, {right, bottom, dark}, {width, height, dark}, {width, 0, light}});
    flat.DrawShape({{0, 0, light}, {left, top, light}, {right, top, light}, {width, 0, light}});
    flat.DrawShape(
        {{left, bottom, dark}, {0, height, dark}, {width, height, dark}, {right, bottom, dark}});
    // Its shadow, to the right and below
    flat.DrawShape({{right, top, shade},
                    {right, bottom, shade},
                    {right + SHADOW, bottom + SHADOW, clear},
                    {right + SHADOW, top, clear}});
    // Meets the right-hand shadow at the outer corner, where both have faded to nothing.
    flat.DrawShape({{left, bottom, shade},
                    {left, bottom + SHADOW, clear},
                    {right + SHADOW, bottom + SHADOW, clear},
                    {right, bottom, shade}});
    // Half a pixel inwards, so that the line runs through the middle of the pixels at the left and
    // lower edge.
    flat.DrawShape({{left + 0.5f, top, black},
                    {left + 0.5f, bottom - 0.5f, black},
                    {right, bottom - 0.5f, black},
                    {right, top, black}},
                   GL_LINE_LOOP);
}

void CLitRenderer::DrawLogo(const CLitTexture& logo) {
    const CLitImage* const image = logo.GetImage();
    if (!m_pViewport || !HasPicture(image)) return;
    const QRectF area = GetLogoArea(*m_pViewport);
    // A fifth of the viewport's width, even if an image shows more or less than the viewport. At
    // 1000 pixels a logo of 400 by 100 becomes 200 by 50.
    const float width = float(m_pViewport->GetSize().width()) / 5;
    const float height = std::floor(float(image->GetHeight()) / float(image->GetWidth()) * width);

    const LitFlatDrawing flat(true);
    // Set into the lower right corner, opaque at its foot and fading to 32 at its head.
    DrawTexture(logo, {area.right() - width, area.bottom() - height, width, height}, 32);
}

// Takes a rectangle whose y counts downwards, so bottom() is the lower edge. It sets up no flat
// drawing itself: the caller must hold one, as DrawLogo does.
void CLitRenderer::DrawTexture(const CLitTexture& texture, const QRectF& area,
                               std::uint8_t upperAlpha) {
    const Textured textured(&texture);
    if (!textured || !HasPicture(texture.GetImage())) return;
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    glEnable(GL_BLEND);
    DrawPicture(*texture.GetImage(), float(area.left()), float(area.bottom()), float(area.right()),
                float(area.top()), 255, upperAlpha);
}

void CLitRenderer::DrawFrameShade() {
    if (!m_pViewport) return;
    const QSize size = m_pViewport->GetSize();
    // For 800 by 600 this is min(25, 53, 40) = 25, which gives 8 rings of 3.125 pixels. Below 45
    // pixels in either direction there are no rings, and the return keeps the division by count
    // from being one by zero.
    const int margin = std::min({25, size.width() / 15, size.height() / 15});
    const int count = margin / 3;
    if (count <= 0) return;
    const CLitColor color(235, 233, 237);
    const float step = float(margin) / float(count);

    const LitFlatDrawing flat(true);
    glEnable(GL_BLEND);
    CLitColor outer = color;
    for (int i = 0; i < count; ++i) {
        const float from = float(i) * step, to = float(i + 1) * step;
        const float left = 255 - float(i + 1) * 255 / float(count);
        const float share = to / float(margin);
        // With left = 255 * (1 - share) this comes to 255 * (1 - share)², which falls steeply at
        // first and then levels out. With 8 rings the first ends at 195, the fourth at 63 and the
        // last at 0.
        const float alpha = 2 * left - 255 + 255 * share * share;
        // Rounding may leave a value just below 0, which must not be converted to a byte.
        const CLitColor inner = WithAlpha(color, std::uint8_t(std::clamp(alpha, 0.0f, 255.0f)));
        const float width = float(size.width()), height = float(size.height());
        // Pairs of outer and inner corners go once around; the first pair is repeated to close the
        // ring.
        flat.DrawShape({{from, from, outer},
                        {to, to, inner},
                        {width - from, from, outer},
                        {width - to, to, inner},
                        {width - from, height - from, outer},
                        {width - to, height - to, inner},
                        {from, height - from, outer},
                        {to, height - to, inner},
                        {from, from, outer},
                        {to, to, inner}},
                       GL_QUAD_STRIP);
        // The next ring starts with the colour this one ended with, so no step shows between them.
        outer = inner;
    }
}

void CLitRenderer::DrawCaption(const QString& text) {
    if (!m_pViewport) return;
    const float ratio = GetPixelRatio();
    const CLitLogFont font({.height = 13, .weight = 400, .faceName = "Arial Unicode MS"});
    CLitBitmap line;
    // Rendered before anything is drawn, so that a text that can't be rendered leaves no empty
    // strip.
    if (!line.RenderText(font, text, CLitBitmap::LIT_ALPHA, Qt::AlignLeft, ratio)) return;
    const CLitColor strip(71, 87, 128, 255);
    const float width = float(m_pViewport->GetSize().width()), height = LIT_MESSAGE_HEIGHT * ratio;

    const LitFlatDrawing flat(false);
    // Needed both for the strip, which fades out to the right, and for the text, which is an alpha
    // bitmap.
    glEnable(GL_BLEND);
    flat.DrawShape({{0, 0, strip},
                    {width, 0, WithAlpha(strip, 0)},
                    {width, height, WithAlpha(strip, 0)},
                    {0, height, strip}});
    // Centres the line in the strip: a text 14 high in a strip of 24 gets 5 below and above.
    const float margin = (height - float(line.GetSize().height())) / 2;
    line.DrawAt({255, 255, 255}, {5 * ratio, margin, 0});
}

void CLitRenderer::DrawViewportEdges() {
    if (!m_pViewport) return;
    const QSize size = m_pViewport->GetSize();
    const CLitColor color(56, 68, 100);
    const LitFlatDrawing flat(false);
    const float pixel = GetPixelRatio();
    glLineWidth(2 * pixel);
    flat.DrawShape({{float(size.width()) - 2 * pixel, pixel, color},
                    {pixel, pixel, color},
                    {pixel, float(size.height()) - 2 * pixel, color}},
                   GL_LINE_STRIP);
}

// Copies the scene's colours into the frame buffer now on top. Without a context or a scene buffer
// nothing happens.
void CLitRenderer::DrawSceneBuffer() {
    CLitRC* const rc = GetRC();
    if (CLitGLFrameBuffer* const scene = rc ? rc->GetFrameBuffer(LIT_BUFFER_SCENE) : nullptr)
        scene->CopyColorTo(rc->GetTopFrameBuffer());
}
