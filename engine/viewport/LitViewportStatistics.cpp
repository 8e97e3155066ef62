/*
 * Builds the statistics text of a viewport and paints it over the picture. GetStatisticsText
 * collects counts from the scene manager and adds a frame rate; DrawStatistics turns that text
 * into a bitmap and draws it through the renderer's context. A view without a core or scene
 * manager yields an empty text.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBitmap.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/values/LitLogFont.h"
#include "platform/Texts.h"

namespace {

constexpr int TEXT_STATISTICS = 72404;

} // namespace

QString CLitViewport::GetStatisticsText() const {
    const CLitVornic* const core = GetVornic();
    if (!core || !core->GetSceneManager()) return {};
    const LitFrameStatistics& counts = core->GetSceneManager()->GetStatistics();
    QStringList values;
    for (const std::int32_t count : {counts.m_nTriangles, counts.m_nPrimitives, counts.m_nPoints,
                                     counts.m_nDrawCalls, counts.m_nActors, counts.m_nNodes})
        values << QString::number(count);
    // The seventh and last value, with two decimals. While the animation plays, the keyframer's
    // measured rate counts, otherwise the viewport's own.
    values << QString::number(IsPlaying() ? core->GetKeyframer()->GetMeasuredFPS() : m_fFps, 'f',
                              2);
    return platform::text(TEXT_STATISTICS, values);
}

// In the lower left corner of the picture that is about to be shown, above a message.
void CLitViewport::DrawStatistics() {
    const auto ratio = float(GetPixelRatio());
    const CLitLogFont font({.height = 12, .weight = 400, .faceName = "Arial Unicode MS"});
    CLitBitmap text;
    if (!text.RenderText(font, GetStatisticsText(), CLitBitmap::LIT_ALPHA, Qt::AlignLeft, ratio))
        return;
    const LitIOverlays* const overlays = m_renderer->GetOverlays();
    const bool raised = overlays && !overlays->GetMessage().isEmpty();
    // The text moves up by the height of the message strip, which is scaled like the text: at a
    // ratio of 2 it takes twice as many pixels.
    const float foot = raised ? LIT_MESSAGE_HEIGHT * ratio : 0;
    const LitCurrentDC dc(m_renderer->GetDC());
    const LitFlatDrawing flat(false);
    glEnable(GL_BLEND);
    if (m_renderContext->UsesFrameBuffers()) return text.DrawAt({0, 0, 0}, {25 * ratio, foot, 0});

    // Without frame buffers the text gets a backdrop that fades from opaque white at its top to
    // half transparent at its foot, hence the blending above. A text of 200 by 14 pixels with no
    // message gives a shape from x 1 to 201 and y 1 to 15.
    const CLitColor white(255, 255, 255), faded(255, 255, 255, 128);
    const float right = float(text.GetSize().width() + 1), bottom = foot + 1;
    const float top = bottom + float(text.GetSize().height());
    LitFlatDrawing::DrawShape(
        {{1, bottom, faded}, {right, bottom, faded}, {right, top, white}, {1, top, white}});
    text.DrawAt({0, 0, 0}, {1, bottom, 0});
}
