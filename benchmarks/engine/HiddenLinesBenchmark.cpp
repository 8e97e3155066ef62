// Hidden-line removal of a document of 10,000 parts, with outlines ready and without culling,
// against one draw call over the same triangles.
#include "benchmarks/engine/ShownDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/vectorize/hiddenlines/LitVectorizeHiddenLineRemoval.h"
#include "engine/viewport/LitViewportManager.h"

#include <memory>

namespace {

const bench::Benchmark hiddenLinesView("hiddenlines.view", 15, []() -> bench::Comparison {
    const auto document = std::make_shared<bench::ShownDocument>(10000);
    std::vector<CLitActor*> parts;
    document->GetCore().GetViewportManager()->CollectShownMeshActors(parts);
    const auto remover = LitMake<CLitVectorizeHiddenLineRemoval>();
    remover->m_settings.m_bOcclusionCulling = false;
    remover->SetObjects(parts);
    // The first run, which is dropped, makes the outlines.
    return {[document, remover] { remover->Execute(&document->GetViewport()); },
            [document] { document->DrawAtOnce(); }};
});

} // namespace
