// A frame with 1,000 labels and 300 dimensions on 100 parts, against three plain draw calls: the
// parts' triangles, the triangles of backgrounds, texts and arrowheads, and all lines.
#include "benchmarks/engine/ShownDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/lines/LitDrawExtremity.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/scene/group/LitKAssyRoot.h"

#include <GL/gl.h>
#include <memory>

namespace {

// Holds one document with its texts, and the same texts flattened into two vertex arrays. The
// constructor fills both, so DrawFrame and DrawAtOnce show the same content and can be called in
// either order.
class LabelScene {
public:
    LabelScene() {
        constexpr std::size_t LABELS = 1000, DIMENSIONS = 300;
        CLitVornic& core = m_document.GetCore();
        LitActorList parts, taken;
        core.GetSceneManager()->GetAllActors(parts);
        // The diagonal of one part's box gives the scale for placing the texts, whatever size the
        // parts have.
        const float reach = parts.front()->GetWorldBound().GetDiagonal();
        std::vector<LitRef<CLitText>> texts;
        for (std::size_t i = 0; i < LABELS + DIMENSIONS; ++i) {
            LitRef<CLitText> text;
            if (i < LABELS) {
                text = LitMake<CLitText>(&core);
                GiveDrawable(*text, *LitMake<CLitDrawText>());
                text->SetString(QStringLiteral("Part %1").arg(i + 1));
                text->GetDrawText()->m_nAttachKind = LIT_ATTACH_SIMPLE;
            } else {
                text = CreateMeasurement<CLitQuotationBetweenPoints>(&core);
            }
            // A label has one anchor, a dimension two with the ids 0 and 1. With 100 parts, the
            // dimension at i = 1000 is anchored to the parts 0 and 1, and the one at i = 1099 to
            // the parts 99 and 0, because the remainder wraps around.
            for (std::size_t id = 0; id < (i < LABELS ? 1u : 2u); ++id) {
                const auto anchor = LitMake<CLitAnchor3D>();
                anchor->m_nId = std::int32_t(id);
                anchor->SetOwner(parts[(i + id) % parts.size()]);
                text->AddAnchor(anchor.get());
            }
            // Taken as radians, i spreads the texts around a circle of radius reach, raised by
            // half of that.
            text->SetPosition(sglVec3f{std::cos(float(i)), std::sin(float(i)), 0.5f} * reach);
            core.GetSceneManager()->GetAssyRoot()->AddChild(text.get());
            core.GetSceneManager()->TakeIn({text.get()}, taken);
            texts.push_back(text);
        }
        // One frame is drawn before the shapes are collected, so they are read from texts that
        // have already been through drawing.
        m_document.DrawFrame();
        for (const LitRef<CLitText>& text : texts)
            CollectShapes(*text);
    }

    void DrawFrame() { m_document.DrawFrame(); }

    void DrawAtOnce() {
        // The parts come first. What follows goes into the same scene buffer without clearing it,
        // and so lies over them.
        m_document.DrawAtOnce();
        CLitViewport& viewport = m_document.GetViewport();
        CLitRC& rc = *viewport.GetRenderContext();
        const LitCurrentRC current(&rc);
        rc.PushFrameBuffer(rc.GetFrameBuffer(LIT_BUFFER_SCENE),
                           LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL);
        glPushAttrib(GL_ALL_ATTRIB_BITS);
        glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
        viewport.GetRenderer().SetupCameraProjection();
        // The collected points are already in the camera's coordinates, so the model-view matrix
        // has to be the identity; just the projection still applies.
        glLoadIdentity();
        // Without the depth test the parts can't hide the texts, and without culling the winding
        // of the collected triangles doesn't matter.
        for (const GLenum capability : {GL_LIGHTING, GL_DEPTH_TEST, GL_CULL_FACE})
            glDisable(capability);
        glEnable(GL_BLEND);
        CLitRenderer::SmoothLines();
        glLineWidth(PaperToPixels(0.5f, &viewport));
        glEnableClientState(GL_VERTEX_ARRAY);
        // Both arrays are read from the program's memory, tightly packed, so this needs no buffer
        // to be bound to GL_ARRAY_BUFFER.
        glVertexPointer(3, GL_FLOAT, 0, m_triangles.data());
        glDrawArrays(GL_TRIANGLES, 0, GLsizei(m_triangles.size()));
        glVertexPointer(3, GL_FLOAT, 0, m_lines.data());
        glDrawArrays(GL_LINES, 0, GLsizei(m_lines.size()));
        // Waits for the drawing to end, so that its time counts and not just that of issuing the
        // calls.
        glFinish();
        // From here on, the state is restored in the reverse order of the pushes above.
        CLitRenderer::PopProjectionAndModelView();
        glPopClientAttrib();
        glPopAttrib();
        rc.PopFrameBuffer();
    }

private:
    /// As vector output sees them, in the camera's coordinates.
    void CollectShapes(CLitText& text) {
        std::vector<FramedComponent> components;
        text.GetFramedComponents(components);
        for (auto& [component, frame, number] : components) {
            const bool isLabel = dynamic_cast<CLitDrawText*>(component.get());
            const auto* const end = dynamic_cast<CLitDrawExtremity*>(component.get());
            // These dots aren't drawn on the screen.
            if (end && end->m_nShape == LIT_END_ROUND) continue;
            // Brings the component's frame from the text's coordinates into the world before it is
            // vectorized.
            frame.ApplyMatrix(text.GetWorldFrame().GetMatrix());
            CLitDrawComponent::Segments segments;
            component->Vectorize(segments, frame, &m_document.GetViewport().GetRenderer().GetDC());
            // A label's box is covered twice: by its background and by its text.
            const int fills = isLabel ? 2 : end ? 1 : 0;
            for (const auto& [part, lines] : segments)
                for (const auto& [from, to] : lines) {
                    // Arrowheads count as filled shapes, so their edges don't go into the line
                    // array as well.
                    if (!end) m_lines.insert(m_lines.end(), {sglVec3f(from), sglVec3f(to)});
                    // Each edge spans a triangle with the first point of the outline, which makes
                    // a fan. A closed box of four edges gives four triangles, two of them without
                    // area because their edge touches that point. For a label this happens twice,
                    // which makes 8 triangles or 24 points.
                    for (int i = 0; i < fills; ++i)
                        m_triangles.insert(m_triangles.end(),
                                           {sglVec3f(lines[0][0]), sglVec3f(from), sglVec3f(to)});
                }
        }
    }

    bench::ShownDocument m_document{100};
    // Three points in a row make a triangle, two make a line; the draw calls pass the sizes as
    // vertex counts.
    std::vector<sglVec3f> m_triangles, m_lines;
};

const bench::Benchmark labelsFrame("labels.frame", 3, [] {
    const auto scene = std::make_shared<LabelScene>();
    return bench::Comparison{[scene] { scene->DrawFrame(); }, [scene] { scene->DrawAtOnce(); }};
});

} // namespace
