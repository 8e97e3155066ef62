// A viewport's whole frame of a document of 10,000 parts, against one draw call over the same
// triangles in the same frame buffer: whole, cut by a plane, and with its lines.
#include "benchmarks/engine/ShownDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropEnum.h"

#include <algorithm>
#include <memory>

namespace {

constexpr int FRAME_PARTS = 10000;

/// Through a layer of parts, which are solids; the half towards the viewer goes.
void CutInHalf(CLitVornic& core, bool hatchByActor) {
    LitActorList parts;
    core.GetViewportManager()->CollectShownMeshActors(parts);
    // Each part's modifier hands out its property, which is changed in place and then applied. The
    // cast to a reference throws if that property isn't an enumeration.
    for (CLitActor* const part : parts) {
        const LitRef<CLitIModifier> type = part->MakeGeometryTypeModifier();
        dynamic_cast<CLitPropEnum&>(*type->GetProperty()).SetValue(LIT_GEOMETRY_SOLID);
        type->Apply(type->GetProperty());
    }
    const sglVec3f middle = core.GetViewportManager()->ComputeSceneBox().GetCenter();
    // The middle of the box can fall into a gap between parts, where the plane would cut nothing.
    // So it goes through the centre of the part nearest to the middle. There must be at least one
    // part, since the minimum of an empty range is undefined.
    CLitActor* const nearest = std::ranges::min(parts, {}, [&](CLitActor* part) {
        return part->GetWorldBound().GetCenter().distance(middle);
    });
    const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(core);
    plane->SetLocalFrame(CLitFrame(nearest->GetWorldBound().GetCenter(), {0, 0, 1}, {1, 0, 0}));
    plane->UpdateRenderStates(CLitMaterial(CLitColor(0, 0, 128, 32)));
    // The plane joins the tree first and is then taken in by the scene manager, before its
    // hatching is set.
    core.GetSceneManager()->GetAssyRoot()->AddChild(plane.get());
    LitActorList taken;
    core.GetSceneManager()->TakeIn({plane.get()}, taken);

    // One property carries the flag to both calls, which are made for false as well.
    const auto on = LitMake<CLitPropAction>(u"CuttingPlane.HatchInit");
    on->SetValue(hatchByActor);
    plane->SetHatchByActor(on.get());
    plane->InitHatchSpacing(on.get());
}

// Both closures hold the document, so it lives as long as either of them, and both draw the same
// one.
bench::Comparison CompareFrames(const std::shared_ptr<bench::ShownDocument>& document) {
    return {[document] { document->DrawFrame(); }, [document] { document->DrawAtOnce(); }};
}

bench::Comparison CompareCutFrames(bool hatchByActor) {
    const auto document = std::make_shared<bench::ShownDocument>(FRAME_PARTS);
    // Cut once, before anything is compared, so that setting up the plane stays out of the
    // drawing.
    CutInHalf(document->GetCore(), hatchByActor);
    return CompareFrames(document);
}

const bench::Benchmark viewFrame("view.frame", 1.25, [] {
    return CompareFrames(std::make_shared<bench::ShownDocument>(FRAME_PARTS));
});
/// Filled and with every outline, which were built before.
const bench::Benchmark viewTechnical("view.technical", 3, [] {
    const auto document = std::make_shared<bench::ShownDocument>(FRAME_PARTS);
    // Done here, so that the frames compared draw the outlines without having to compute them.
    document->GetCore().GetSceneManager()->ComputeOutlines();
    document->GetViewport().GetRenderer().ApplyRenderMode(LIT_RENDER_TECHNICAL);
    return CompareFrames(document);
});
// This and the next differ in nothing but the flag for hatching by actor.
const bench::Benchmark sectionFrame("section.frame", 1.5, [] { return CompareCutFrames(false); });
const bench::Benchmark sectionFrameByActor("section.frame.byActor", 2.5,
                                           [] { return CompareCutFrames(true); });

} // namespace
