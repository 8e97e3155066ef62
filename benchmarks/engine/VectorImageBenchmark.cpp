#include "benchmarks/support/Bench.h"
#include "engine/vectorize/LitVectorMesh.h"
#include "engine/vectorize/read/LitVectorImageLoaderSVG.h"
#include "platform/GlContext.h"
#include "platform/GlTarget.h"
#include "platform/SafeFile.h"

#include <QTemporaryDir>

#include <GL/gl.h>
#include <random>

namespace {

/// An illustration of 20,000 filled and stroked shapes, zoomed a little further in each round.
class ZoomedIllustration {
public:
    static constexpr int WIDTH = 1280, HEIGHT = 800, PATHS = 20000;

    ZoomedIllustration() {
        m_context->push();
        m_target = platform::GlTarget::create(WIDTH, HEIGHT, 4);
        m_target->push();
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        const QTemporaryDir folder;
        platform::saveFile(folder.filePath("drawing.svg"), MakeSvg());
        m_drawing = CLitVectorImageLoaderSVG(nullptr).Load(folder.filePath("drawing.svg"));

        std::vector<CLitVectorMesh::Vertex> vertices;
        for (const auto kind :
             {CLitVectorMesh::Kind::LIT_TRIANGLES, CLitVectorMesh::Kind::LIT_LINES}) {
            m_nTriangleVertices = int(vertices.size());
            for (const CLitVectorMesh::Batch& batch : m_drawing->GetMesh(false).GetBatches())
                if (batch.m_state.m_kind == kind)
                    vertices.insert(vertices.end(), batch.m_vertices.begin(),
                                    batch.m_vertices.end());
        }
        m_nVertices = int(vertices.size());
        m_plain.assign(std::as_bytes(std::span(vertices)));
    }
    ~ZoomedIllustration() {
        m_target->pop();
        m_target.reset();
        platform::GlContext::pop();
    }

    void Zoom() {
        m_fZoom *= 1.005f;
        glLoadIdentity();
        glOrtho(0, WIDTH / m_fZoom, HEIGHT / m_fZoom, 0, -1, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        glFinish();
    }
    void Draw() const {
        m_drawing->Draw(m_fZoom, 1, false);
        glFinish();
    }
    void DrawPlain() {
        glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
        glInterleavedArrays(GL_C4UB_V2F, 0, reinterpret_cast<const void*>(m_plain.bind()));
        glDrawArrays(GL_TRIANGLES, 0, m_nTriangleVertices);
        glLineWidth(m_fZoom);
        glDrawArrays(GL_LINES, m_nTriangleVertices, m_nVertices - m_nTriangleVertices);
        glPopClientAttrib();
        glFinish();
    }

private:
    static QByteArray MakeSvg() {
        std::minstd_rand random;
        QByteArray text = "<svg stroke='black'>";
        for (int i = 0; i < PATHS; ++i)
            text +=
                QString::asprintf("<path d='M%d %dh9v6q-4 5-9 0z' fill='#%06x' stroke-width='%s'/>",
                                  int(random() % WIDTH), int(random() % HEIGHT),
                                  unsigned(random() & 0xFFFFFF), i % 3 ? "1" : "1.25")
                    .toLatin1();
        return text + "</svg>";
    }

    std::unique_ptr<platform::GlContext> m_context = platform::GlContext::offscreen();
    std::unique_ptr<platform::GlTarget> m_target;
    LitRef<CLitVectorGroup> m_drawing;
    platform::GlBuffer m_plain;
    int m_nTriangleVertices = 0;
    int m_nVertices = 0;
    float m_fZoom = 1;
};

const bench::Benchmark vectorFrame("vector.frame", 1.5, [] {
    const auto illustration = std::make_shared<ZoomedIllustration>();
    return bench::Comparison{.work = [illustration] { illustration->Draw(); },
                             .floor = [illustration] { illustration->DrawPlain(); },
                             .prepare = [illustration] { illustration->Zoom(); }};
});

} // namespace
