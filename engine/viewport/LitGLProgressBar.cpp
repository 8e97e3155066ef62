/*
 * Paints a progress screen straight into the viewport's window. Draw clamps the fraction, asks
 * IsDue whether a picture is wanted now, checks that the window can show one and makes the render
 * context current; Paint then lays out background, logo, bar and texts, and the buffers are
 * swapped. The time of the last picture and the picture counter are shared by all bars, while the
 * fraction and the logo belong to each one.
 */
#include "engine/viewport/LitGLProgressBar.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBitmap.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/values/LitLogFont.h"
#include "platform/Texts.h"

#include <QDeadlineTimer>
#include <QWindow>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr int TEXT_PROGRESS_LOADING = 11106;
constexpr int IMAGE_LOGO = 11510;

constexpr std::int64_t PROGRESS_INTERVAL = 200;
constexpr float LEAST_PROGRESS_STEP = 0.05f;

/// In pixels of an ordinary screen.
constexpr double BAR_LENGTH = 180, BAR_THICKNESS = 4, LOGO_WIDTH = 128;

/// `corner` is the upper left one.
void DrawProgressText(const CLitLogFont& font, const QString& text, const QPointF& corner,
                      const CLitColor& color, float ratio) {
    CLitBitmap bitmap;
    bitmap.RenderText(font, text, CLitBitmap::LIT_ALPHA, Qt::AlignLeft, ratio);
    // The bitmap is measured in device pixels, so its height is divided by the ratio to get from
    // the upper corner to the lower one: 28 rows at a ratio of 2 add 14.
    bitmap.DrawAt(color, {float(corner.x()),
                          float(corner.y()) + float(bitmap.GetSize().height()) / ratio, 0});
}

QString FormatPercentage(float fraction) {
    // Truncates, so 0.456 gives 45, and 99 already reads as 100%. Shorter numbers get more leading
    // spaces, which keeps the right edge roughly in place.
    const int percent = int(fraction * 100);
    if (percent > 98) return QStringLiteral("100%");
    return (percent <= 9 ? QStringLiteral("    %1%") : QStringLiteral("  %1%")).arg(percent);
}

} // namespace

CLitGLProgressBar::CLitGLProgressBar(CLitViewport* viewport) : m_viewport(viewport) {}

CLitGLProgressBar::~CLitGLProgressBar() {
    if (m_viewport && m_bShown) m_viewport->Redraw();
}

std::int64_t CLitGLProgressBar::GetTime() const { return QDeadlineTimer::current().deadline(); }

bool CLitGLProgressBar::IsDue(float fraction) {
    static std::optional<std::int64_t> lastDraw;
    // Nobody may know how much there is to do: then the picture shows only that it goes on.
    const bool isUnknown = fraction == 0;
    if (fraction == m_fFraction && !isUnknown) return false;
    const std::int64_t now = GetTime();
    // The end skips the waiting time, but only for a bar that has got beyond 0 before.
    const bool ends = fraction == 1 && m_fFraction != 0;
    // If the clock reads less than at the last picture, the interval doesn't hold the bar back.
    if (!ends && lastDraw && now >= *lastDraw && now - *lastDraw < PROGRESS_INTERVAL) return false;
    // Stamped before the step is tested, so a step that is too small starts a new interval as
    // well.
    lastDraw = now;
    // After 0.50, a fraction of 0.52 is skipped and 0.56 drawn. One that falls back isn't drawn
    // either, unless it falls to 0.
    return fraction == 1 || isUnknown || fraction - m_fFraction >= LEAST_PROGRESS_STEP;
}

bool CLitGLProgressBar::Draw(float fraction, const QString& message) {
    // Negative values and NaN fail the comparison and become 0, which counts as unknown.
    fraction = fraction > 0 ? std::min(fraction, 1.0f) : 0;
    if (!m_viewport || !IsDue(fraction)) return false;
    // Kept even if the window turns out to be hidden: later steps are measured from here.
    m_fFraction = fraction;
    const QWindow* const window = m_viewport->GetWindow();
    if (!window || !window->isExposed() || m_viewport->GetSize().isEmpty()) return false;
    CLitRC& rc = *m_viewport->GetRenderContext();
    const LitCurrentRC current(&rc);
    if (!current) return false;

    const QString text = message.isEmpty() ? platform::text(TEXT_PROGRESS_LOADING) : message;
    m_bShown = true;
    // Paired with PopFrameBuffer below; a return between the two would leave the window pushed.
    rc.PushWindow();
    ++s_nPicture;
    // The counter goes on with each picture, so the text ends in 0 to 3 dots in turn.
    Paint(text + QString(s_nPicture % 4, u'.'));
    rc.SwapBuffers();
    rc.PopFrameBuffer();
    return true;
}

void CLitGLProgressBar::Paint(const QString& message) {
    const LitCurrentDC dc(m_viewport->GetRenderer().GetDC());
    const auto ratio = float(m_viewport->GetPixelRatio());
    // From here on lengths are in ordinary pixels, and glScalef enlarges them again: 1600 device
    // pixels at a ratio of 2 are laid out as 800.
    const QSizeF size = QSizeF(m_viewport->GetSize()) / ratio;
    const QPointF center(std::floor(size.width() / 2), std::floor(size.height() / 2));
    const LitFlatDrawing flat(true);
    glScalef(ratio, ratio, 1);
    glDisable(GL_SCISSOR_TEST);
    // Without blending the background replaces the old picture whatever its alpha; logo and texts
    // need blending again.
    glDisable(GL_BLEND);
    LitFlatDrawing::DrawRect({{}, size}, s_backgroundColor);
    glEnable(GL_BLEND);
    DrawLogo(center - QPointF(0, 35));
    DrawBar(center);

    CLitLogFont font;
    if (m_fFraction > 0)
        DrawProgressText(font, FormatPercentage(m_fFraction),
                         center + QPointF(BAR_LENGTH / 2 - 30, -7), {255, 140, 30}, ratio);
    DrawProgressText(font, message, center + QPointF(-BAR_LENGTH / 2, 15), {150, 150, 150}, ratio);
    font.SetBold(true);
    font.m_Font.height = 12;
    const QString version =
        CLitAppInfo::FormatVersionWithBuild(CLitAppInfo::Instance().GetVersion());
    DrawProgressText(font,
                     QStringLiteral("%1    [ %2 ]").arg(CLitAppInfo::GetNoticeText(), version),
                     {5, size.height() - 26}, s_textColor, ratio);
}

void CLitGLProgressBar::DrawLogo(const QPointF& bottomCenter) {
    const CLitVornic* const core = m_viewport->GetVornic();
    // Tried again with each picture until there is a texture, which is then kept.
    if (!m_logo && core && core->GetTextureManager())
        m_logo = core->GetTextureManager()->GetBitmapResourceTexture(IMAGE_LOGO);
    const CLitImage* const image = m_logo ? m_logo->GetImage() : nullptr;
    if (!image || !image->GetWidth()) return;
    // Keeps the proportions: an image of 256 by 64 is drawn as 128 by 32.
    const QSizeF size(LOGO_WIDTH, LOGO_WIDTH * image->GetHeight() / image->GetWidth());
    CLitRenderer::DrawTexture(*m_logo,
                              {bottomCenter - QPointF(size.width() / 2, size.height()), size});
}

void CLitGLProgressBar::DrawBar(const QPointF& center) const {
    const CLitColor empty(220, 220, 220), start(255, 98, 0), end(255, 230, 30);
    // The frame is 150 wide and starts 92 left of the centre, so it ends at 58, just before the
    // percentage, which starts at 60.
    const QRectF frame(center - QPointF(std::floor((BAR_LENGTH + 5) / 2), 6),
                       QSizeF(BAR_LENGTH - 30, BAR_THICKNESS + 7));
    LitFlatDrawing::DrawRect(frame.translated(2, 1), {180, 180, 180});
    LitFlatDrawing::DrawRect(frame, empty);
    LitFlatDrawing::DrawRect(frame.adjusted(1, 1, -1, -1), {255, 255, 255});
    const QRectF fill(frame.topLeft() + QPointF(3, 3), QSizeF(BAR_LENGTH - 35, BAR_THICKNESS));
    const auto left = float(fill.left()), right = float(fill.right());
    const auto top = float(fill.top()), bottom = float(fill.bottom());
    // The gradient always spans the whole bar and the empty parts are painted over it, so a place
    // keeps its colour as the bar grows.
    LitFlatDrawing::DrawShape(
        {{left, top, start}, {right, top, end}, {right, bottom, end}, {left, bottom, start}});
    // A piece that wanders through the bar stands for an unknown fraction.
    constexpr int PIECES = 5;
    // With an unknown fraction, picture 7 shows piece 2, from 0.4 to 0.6: pixels 58 to 87 of 145.
    const int piece = m_fFraction > 0 ? 0 : s_nPicture % PIECES;
    const double begin = double(piece) / PIECES;
    const double finish = m_fFraction > 0 ? m_fFraction : begin + 1.0 / PIECES;
    const auto at = [&fill](double part) { return std::floor(fill.width() * part); };
    LitFlatDrawing::DrawRect({fill.topLeft(), QSizeF(at(begin), fill.height())}, empty);
    LitFlatDrawing::DrawRect(fill.adjusted(at(finish), 0, 0, 0), empty);
}
