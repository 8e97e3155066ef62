// A move of the pointer over 100,000 parts while a distance is being measured, against finding the
// part under the pointer and presenting the picture that is there.
#include "benchmarks/engine/ShownDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/views/LitQueryManager.h"

#include <cstdlib>
#include <memory>

namespace {

/// The points around the middle of the view at which a part is seen.
std::vector<QPoint> FindPixelsOnParts(CLitViewport& viewport) {
    const QPoint middle = QRect(QPoint(), viewport.GetSize()).center();
    std::vector<QPoint> pixels;
    for (int i = 0; i < 25; ++i)
        if (const QPoint pixel = middle + QPoint(i % 5 - 2, i / 5 - 2) * 17;
            CLitQueryManager::FindActorAt(viewport, pixel))
            pixels.push_back(pixel);
    if (pixels.size() < 2) std::abort();
    return pixels;
}

const bench::Benchmark toolMove("tool.move", 1.5, [] {
    const auto document = std::make_shared<bench::ShownDocument>(10000, 10);
    CLitViewport& viewport = document->GetViewport();
    CLitQueryManager& queries = *document->GetCore().GetQueryManager();
    viewport.RedrawNow();
    const std::vector<QPoint> pixels = FindPixelsOnParts(viewport);
    queries.PushQuery(LitMake<CLitQueryQuotationBetweenPoints>());
    queries.OnLButtonDown({pixels.front(), Qt::LeftButton, Qt::NoModifier});
    const auto move = [document, &queries, pixels] {
        for (const QPoint& pixel : pixels)
            queries.OnMouseMove({pixel, Qt::NoButton, Qt::NoModifier});
    };
    const auto pickAndPresent = [&viewport, pixels] {
        for (const QPoint& pixel : pixels) {
            CLitQueryManager::FindActorAt(viewport, pixel);
            viewport.ShowWith([] {});
        }
    };
    return bench::Comparison{move, pickAndPresent};
});

} // namespace
