// An image of 10,000 parts in four by four tiles, against one draw call over the same triangles and
// one read-back at the image's size.
#include "benchmarks/engine/ShownDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/passes/images/LitRendererHighResolution.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/settings/profiles/LitImageProperties.h"

#include <memory>

namespace {

constexpr int TILED_PARTS = 10000;
/// Four windows each way, less the margins of the tiles.
constexpr QSize TILED_SIZE(4800, 3000);

const bench::Benchmark imageTiles("image.tiles", 2, [] {
    const auto tiled = std::make_shared<bench::ShownDocument>(TILED_PARTS);
    const auto whole = std::make_shared<bench::ShownDocument>(TILED_PARTS);
    whole->GetViewport().OnSize(TILED_SIZE.width(), TILED_SIZE.height());
    tiled->DrawFrame();
    whole->DrawFrame();
    const auto renderTiles = [tiled] {
        CLitViewport& viewport = tiled->GetViewport();
        const LitValue<CLitImageProperties> settings;
        CLitRendererHighResolution(viewport, QRectF({}, viewport.GetSize()))
            .Render(TILED_SIZE, *settings, 32);
    };
    const auto readAtOnce = [whole] {
        CLitRC& rc = *whole->GetViewport().GetRenderContext();
        const LitCurrentRC current(&rc);
        whole->DrawAtOnce();
        CLitBufferColor image;
        rc.GetFrameBuffer(LIT_BUFFER_SCENE)->ReadColor(image, 32);
    };
    return bench::Comparison{renderTiles, readAtOnce};
});

} // namespace
