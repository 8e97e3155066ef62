// A frame of 10,000 parts with 200 callouts that are laid out anew because the camera moves,
// against the same frame with the callouts standing free, and one read of its depth; and with a
// callout for each part, against a frame in which they stay.
#include "benchmarks/engine/ShownDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/annotations/callouts/LitCallout.h"
#include "engine/annotations/callouts/LitSceneDepth.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/nodes/sglGeode.h"

#include <memory>

namespace {

// Sets up a shown document of 10,000 parts with callouts on some or all of them, and then draws it
// with the camera turning or at rest.
class CalloutScene {
public:
    CalloutScene(LitTextAlignment alignment, std::size_t count) {
        CLitVornic& core = m_document.GetCore();
        LitActorList parts, taken;
        // Collected before there are callouts, so that they can't be picked as targets themselves.
        core.GetSceneManager()->GetAllActors(parts);
        std::vector<LitRef<CLitCallout>> callouts;
        for (std::size_t i = 0; i < count; ++i) {
            const auto label = sglMake<CLitDrawText>();
            label->m_nAttachKind = LIT_ATTACH_SIMPLE;
            const auto anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = LIT_ANCHOR_TARGET;
            // The factor 7919 shares no divisor with 10,000, so with that many actors no target
            // repeats before each has had its turn: callout 1 goes to actor 7919, callout 2 to
            // 5838.
            anchor->SetOwner(parts[i * 7919 % parts.size()]);
            const auto callout = callouts.emplace_back(LitMake<CLitCallout>(&core));
            callout->SetGeode(MakeAnnotationGeode(label.get()).get());
            callout->SetString(QString::number(i + 1));
            callout->AddAnchor(anchor.get());
            // Holds for the first frame, whichever alignment the caller wants; that one is set
            // after the frame is drawn.
            callout->SetCalloutAlignment(LIT_ALIGN_RECTANGLE);
            core.GetSceneManager()->GetAssyRoot()->AddChild(callout.get());
            core.GetSceneManager()->TakeIn({callout.get()}, taken);
        }
        // Free callouts stay where the layout has put them, with leaders as long.
        m_document.DrawFrame();
        for (const LitRef<CLitCallout>& callout : callouts)
            callout->SetCalloutAlignment(alignment);
    }

    void DrawFrame() { m_document.DrawFrame(); }
    void DrawNextFrame() {
        CLitCamera& camera = *m_document.GetViewport().GetCamera();
        // A copy, so the turned frame has to be set on the camera again.
        CLitFrame frame = camera.GetFrame();
        frame.RotateAround(m_document.GetCore().GetViewportManager()->ComputeSceneBox().GetCenter(),
                           {0, 0, 1}, 0.002f);
        camera.SetFrame(frame);
        m_document.DrawFrame();
    }
    void ReadDepth() {
        // A named object, so that it lives until the depth has been read.
        const LitCurrentRC current(m_document.GetViewport().GetRenderContext());
        ReadSceneDepth(m_document.GetViewport());
    }

private:
    bench::ShownDocument m_document{10000};
};

const bench::Benchmark calloutsFrame("callouts.frame", 1.3, [] {
    // Two documents, since the alignment belongs to the callouts. Both cameras turn by the same
    // step, so the sides differ in the layout and in the depth read that the floor adds.
    const auto placed = std::make_shared<CalloutScene>(LIT_ALIGN_RECTANGLE, 200);
    const auto free = std::make_shared<CalloutScene>(LIT_ALIGN_FREE_3D, 200);
    return bench::Comparison{[placed] { placed->DrawNextFrame(); },
                             [free] {
                                 free->DrawNextFrame();
                                 free->ReadDepth();
                             }};
});

const bench::Benchmark calloutsPlace("callouts.place", 1.5, [] {
    // Both sides share one scene. The floor draws it again from wherever the last turn left the
    // camera, so its callouts have no reason to move.
    const auto scene = std::make_shared<CalloutScene>(LIT_ALIGN_RECTANGLE, 10000);
    return bench::Comparison{[scene] { scene->DrawNextFrame(); }, [scene] { scene->DrawFrame(); }};
});

} // namespace
