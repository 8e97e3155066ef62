/*
 * Measures the frames of a vector drawing on a sheet against drawing the same mesh straight from
 * one buffer. The constructor writes an SVG file, drops it on the viewport and copies the widget's
 * mesh into the buffer, triangles before lines. Before each timed run Zoom may change the view,
 * and DrawPlain works out anew which part of the drawing is seen, so that both sides show the same
 * section.
 */
#include "benchmarks/engine/ShownDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/paper/vectorimage/LitVectorImage.h"
#include "engine/render/gl/LitRC.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/vectorize/LitVectorMesh.h"
#include "platform/GlTarget.h"
#include "platform/SafeFile.h"

#include <QTemporaryDir>

#include <GL/gl.h>
#include <random>

namespace {

/// A widget with 20,000 filled and stroked shapes over one part. The sheet is zoomed in and out.
class ZoomedIllustration {
public:
    static constexpr int WIDTH = 1280, HEIGHT = 800, PATHS = 20000;

    ZoomedIllustration() {
        // The folder and the file in it are deleted when the constructor returns; from then on
        // only the widget's image is used.
        const QTemporaryDir folder;
        platform::saveFile(folder.filePath("drawing.svg"), MakeSvg());
        // The cast is to a reference, so a drop that yields another kind of widget throws instead
        // of leaving a null pointer.
        m_widget = &dynamic_cast<CLitVectorImage&>(
            *DropFile(m_viewport, {}, folder.filePath("drawing.svg"), true));
        m_widget->SetPixelRect({0, 0, WIDTH, HEIGHT}, &m_viewport);
        m_widget->OnLineScaleChanged(m_widget->GetHeight() / HEIGHT);
        m_widget->GetDrawable()->m_bShadow = m_widget->GetDrawable()->m_bBackground = false;

        const LitCurrentRC current(m_viewport.GetRenderContext());
        m_target =
            platform::GlTarget::create(WIDTH, HEIGHT, m_viewport.GetRenderContext()->GetSamples());
        std::vector<CLitVectorMesh::Vertex> vertices;
        for (const auto kind :
             {CLitVectorMesh::Kind::LIT_TRIANGLES, CLitVectorMesh::Kind::LIT_LINES}) {
            // Set at the start of both passes: to 0 before the triangles, then to their number
            // before the lines. With 300 triangle vertices it ends as 300, which is where the
            // lines begin, so the order of the kinds matters.
            m_nTriangleVertices = int(vertices.size());
            for (const auto& batch : m_widget->GetImage()->GetMesh(false).GetBatches())
                if (batch.m_state.m_kind == kind)
                    vertices.insert(vertices.end(), batch.m_vertices.begin(),
                                    batch.m_vertices.end());
        }
        m_nVertices = int(vertices.size());
        m_plain.assign(std::as_bytes(std::span(vertices)));
    }

    /// Turns every second time, so that the frame and the floor see the same.
    void Zoom() {
        // The steps run in fours: zoom in, stay, zoom out, stay. The counter is 1 after the first
        // call, which turns the wheel by +120, and 3 after the third, which turns it by -120; the
        // second and fourth calls return here.
        if (m_nSteps++ % 2) return;
        m_viewport.OnMouseWheel({{WIDTH / 2, HEIGHT / 2}, {}, Qt::ControlModifier},
                                m_nSteps % 4 == 1 ? 120 : -120);
        // Draws the first frame at the new zoom here, outside the timed part.
        m_document.DrawFrame();
    }
    void DrawFrame() { m_document.DrawFrame(); }
    void DrawPlain() {
        const LitCurrentRC current(m_viewport.GetRenderContext());
        const CLitDrawVectorImage& image = *m_widget->GetDrawable();
        // Maps the target's rectangle back through the fit of the image on the screen, which gives
        // the visible section in the drawing's own coordinates.
        const QRectF seen = image.FitInto(m_widget->GetScreenRect())
                                .inverted()
                                .mapRect(QRectF(0, 0, WIDTH, HEIGHT));
        m_target->push();
        glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_LINE_BIT | GL_TRANSFORM_BIT);
        glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
        for (const GLenum test : {GL_LIGHTING, GL_DEPTH_TEST, GL_CULL_FACE})
            glDisable(test);
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
            glMatrixMode(matrix);
            glLoadIdentity();
        }
        // The bottom, which is the larger y in a QRectF, goes in as the lower edge, so y grows
        // downwards as in the drawing.
        glOrtho(seen.left(), seen.right(), seen.bottom(), seen.top(), -1, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        // This format reads 12 bytes a vertex, four of colour and then two floats, so
        // CLitVectorMesh::Vertex must keep that layout.
        glInterleavedArrays(GL_C4UB_V2F, 0, reinterpret_cast<const void*>(m_plain.bind()));
        glDrawArrays(GL_TRIANGLES, 0, m_nTriangleVertices);
        glLineWidth(PaperToPixels(image.m_fLineScale, &m_viewport));
        glDrawArrays(GL_LINES, m_nTriangleVertices, m_nVertices - m_nTriangleVertices);
        glPopClientAttrib();
        glPopAttrib();
        glFinish();
        m_target->pop();
    }

private:
    static QByteArray MakeSvg() {
        // The default seed is the same in every run, so the random numbers don't vary between
        // runs.
        std::minstd_rand random;
        // The shapes are 9 wide with straight sides of 6 and a curved lower edge. Those with i =
        // 0, 3, 6 and so on get the wider stroke, so two widths are mixed throughout.
        QByteArray text = "<svg stroke='black'>";
        for (int i = 0; i < PATHS; ++i)
            text +=
                QString::asprintf("<path d='M%d %dh9v6q-4 5-9 0z' fill='#%06x' stroke-width='%s'/>",
                                  int(random() % WIDTH), int(random() % HEIGHT),
                                  unsigned(random() & 0xFFFFFF), i % 3 ? "1" : "1.25")
                    .toLatin1();
        return text + "</svg>";
    }

    bench::ShownDocument m_document{1};
    // Bound to the viewport of m_document, which therefore has to be declared first.
    CLitViewport& m_viewport = m_document.GetViewport();
    LitRef<CLitVectorImage> m_widget;
    /// For the floor, with as many samples as the frame has.
    std::unique_ptr<platform::GlTarget> m_target;
    platform::GlBuffer m_plain;
    int m_nTriangleVertices = 0;
    int m_nVertices = 0;
    int m_nSteps = 0;
};

const bench::Benchmark vectorFrame("vector.frame", 1.5, [] {
    auto* const illustration = new ZoomedIllustration; // lives to the end of the process
    return bench::Comparison{.work = [illustration] { illustration->DrawFrame(); },
                             .floor = [illustration] { illustration->DrawPlain(); },
                             .prepare = [illustration] { illustration->Zoom(); }};
});

} // namespace
