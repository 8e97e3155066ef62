/*
 * Times a frame with the lens in the middle of the window, and a single step of dragging it, each
 * against a full frame of an equal document without a lens. Each benchmark builds two documents,
 * so setting the lens in one leaves the other's frame as it was.
 */
#include "benchmarks/support/Bench.h"

#include "benchmarks/engine/ShownDocument.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/render/gl/LitRC.h"

#include <memory>

namespace {

constexpr int LENS_PARTS = 10'000;
constexpr float LENS_PIXELS = 100;

/// An onion skin in the middle of the window.
std::shared_ptr<bench::ShownDocument> showWithLens() {
    const auto document = std::make_shared<bench::ShownDocument>(LENS_PARTS);
    CLitViewport& viewport = document->GetViewport();
    const sglVec2f middle =
        sglVec2f{float(viewport.GetSize().width()), float(viewport.GetSize().height())} / 2;
    CLitDigger& lens = *viewport.GetDigger();
    // Starting from the saved state keeps the lens's other settings; just its position and radius
    // are replaced.
    LitDiggerState state = lens.SaveState();
    // The lens is placed on the paper, so pixels are converted first. In a window of 800 by 600,
    // the point converted is (400, 300).
    state.m_position = CLitPaperOutputManager::ScreenToPaper3(&viewport, {middle.x, middle.y, 0});
    state.m_fRadius = CLitPaperOutputManager::ScreenToPaperLength(&viewport, LENS_PIXELS);
    lens.RestoreState(state);
    viewport.SetInspector(&lens);
    return document;
}

const bench::Benchmark lensFrame("lens.frame", 1.3, [] {
    const auto with = showWithLens();
    const auto without = std::make_shared<bench::ShownDocument>(LENS_PARTS);
    return bench::Comparison{[with] { with->DrawFrame(); }, [without] { without->DrawFrame(); }};
});

/// What a step of a drag costs: the lens anew, over the picture that is there.
const bench::Benchmark lensDrag("lens.drag", 0.35, [] {
    const auto with = showWithLens();
    const auto without = std::make_shared<bench::ShownDocument>(LENS_PARTS);
    // Draws the whole picture once, because the steps repaint over what is there.
    with->GetViewport().RedrawNow();
    const auto step = [with] {
        CLitViewport& viewport = with->GetViewport();
        // The context has to be current for the lens's preparation and for glFinish, which are
        // called here directly.
        const LitCurrentRC current(viewport.GetRenderContext());
        viewport.GetInspector()->PrepareFrame();
        viewport.RedrawNow(LIT_REDRAW_REPAINT);
        glFinish();
    };
    return bench::Comparison{step, [without] { without->DrawFrame(); }};
});

} // namespace
