// A viewport's whole frame of a document of 10,000 parts, against one draw call over the same
// triangles in the same frame buffer: whole, and cut by a plane.

#include "benchmarks/engine/GeneratedParts.h"
#include "benchmarks/engine/PlainDraw.h"
#include "benchmarks/support/Bench.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropEnum.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <QCoreApplication>
#include <QWindow>

#include <memory>

#include <GL/gl.h>

namespace {

constexpr int PARTS = 10000;
constexpr QSize SIZE(1280, 800);

class Document {
public:
    Document() {
        // What a fresh installation chooses.
        CLitPreferences::GetInstance().SetHardwareSupportMSAA(8);
        m_core->SetSceneManager(LitMake<CLitSceneManager>());
        GetScene().CreateScene();
        m_window.setSurfaceType(QSurface::OpenGLSurface);
        m_window.resize(SIZE);
        m_viewport->SetRenderWindow(&m_window);
        m_core->GetViewportManager()->AddViewport(m_viewport.get());
        m_viewport->OnSize(SIZE.width(), SIZE.height());
        const LitCurrentRC current(m_viewport->GetRenderContext());
        GetScene().LogOpenGLInfo();
        AddParts();

        m_window.show();
        while (!m_window.isExposed())
            QCoreApplication::processEvents();
        LookAtAll();
        m_viewport->OnPaint();
    }

    void DrawFrame() {
        m_viewport->RedrawNow(LIT_REDRAW_FULL);
        const LitCurrentRC current(m_viewport->GetRenderContext());
        glFinish();
    }

    void DrawAtOnce() {
        const LitCurrentRC current(m_viewport->GetRenderContext());
        const CLitRenderer& renderer = m_viewport->GetRenderer();
        renderer.SetupCameraProjection();
        renderer.EnableCuttingClipPlanes(false);
        CLitRenderer::PopProjectionAndModelView();
        m_plain->Draw(*m_viewport, *m_material);
        CLitRenderer::DisableClipPlanes();
    }

    /// Through a layer of parts, which are solids; the half towards the viewer goes.
    void Cut(bool hatchByActor) {
        LitActorList parts;
        m_core->GetViewportManager()->CollectShownMeshActors(parts);
        for (CLitActor* const part : parts) {
            const LitRef<CLitIModifier> type = part->MakeGeometryTypeModifier();
            dynamic_cast<CLitPropEnum&>(*type->GetProperty()).SetValue(LIT_GEOMETRY_SOLID);
            type->Apply(type->GetProperty());
        }
        const sglVec3f middle = m_core->GetViewportManager()->ComputeSceneBox().GetCenter();
        CLitActor* const nearest = std::ranges::min(parts, {}, [&](CLitActor* part) {
            return part->GetWorldBound().GetCenter().distance(middle);
        });
        const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(*m_core);
        plane->SetLocalFrame(CLitFrame(nearest->GetWorldBound().GetCenter(), {0, 0, 1}, {1, 0, 0}));
        plane->UpdateRenderStates(CLitMaterial(CLitColor(0, 0, 128, 32)));
        GetScene().GetAssyRoot()->AddChild(plane.get());
        LitActorList taken;
        GetScene().TakeIn({plane.get()}, taken);

        const auto on = LitMake<CLitPropAction>(u"CuttingPlane.HatchInit");
        on->SetValue(hatchByActor);
        plane->SetHatchByActor(on.get());
        plane->InitHatchSpacing(on.get());
    }

private:
    CLitSceneManager& GetScene() { return *m_core->GetSceneManager(); }

    void AddParts() {
        const sglRef<sglGroup> parts = bench::makeParts(PARTS, bench::MeshForm::Triangles);
        m_plain = std::make_unique<bench::PlainDraw>(*parts);
        LitActorList actors;
        for (std::size_t i = 0; i < parts->getNumChildren(); ++i) {
            auto& place = dynamic_cast<sglTransform<float>&>(*parts->getChild(i));
            const auto part = LitMake<CLitActorMesh>(m_core.get());
            GetScene().GetAssyRoot()->AddChild(part.get());
            part->SetGeode(place.removeChildAt(0).get());
            part->SetLocalFrame(CLitFrame(place));
            actors.push_back(part.get());
        }
        m_material = actors.front()->GetFirstMaterial();
        GetScene().GetAssyRoot()->PublishChanges();
        GetScene().AddActors(actors);
        m_core->GetViewportManager()->AddActorsToVisibilitySets(actors);
    }

    /// From a corner, so that many parts hide others, as in any product.
    void LookAtAll() {
        const CLitBBox box = m_core->GetViewportManager()->ComputeSceneBox();
        const sglVec3f direction = sglVec3f{1, -2, 1}.normalized();
        CLitFrame frame;
        frame.SetFromXAndZAxes(box.GetCenter() + direction * box.GetDiagonal(),
                               sglVec3f{0, 0, 1}.cross(direction), direction);
        m_viewport->GetCamera()->SetFrame(frame);
        m_viewport->GetNavigator()->UpdateClipPlanes();
    }

    QWindow m_window;
    LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
    LitRef<CLitViewport> m_viewport = LitMake<CLitViewport>();
    sglRef<sglMaterial> m_material;
    std::unique_ptr<bench::PlainDraw> m_plain;
};

const bench::Benchmark viewFrame("view.frame", 1.25, [] {
    // Its window and context can't outlive the application, so it is left to the end of the
    // process.
    static Document* const document = new Document;
    return bench::Comparison{[] { document->DrawFrame(); }, [] { document->DrawAtOnce(); }};
});

bench::Comparison CompareCutFrames(bool hatchByActor) {
    auto* const document = new Document; // left to the end of the process, as above
    document->Cut(hatchByActor);
    return {[document] { document->DrawFrame(); }, [document] { document->DrawAtOnce(); }};
}

const bench::Benchmark sectionFrame("section.frame", 1.5, [] { return CompareCutFrames(false); });
const bench::Benchmark sectionFrameByActor("section.frame.byActor", 2.5,
                                           [] { return CompareCutFrames(true); });

} // namespace
