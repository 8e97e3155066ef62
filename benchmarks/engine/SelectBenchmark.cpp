// Finding the part under the pointer among 100,000, against one ray test of all boxes in a plain
// array and one depth read; collecting half of 10,000 parts in a band, against one plain draw; a
// frame with everything selected.
#include "benchmarks/engine/ShownDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/render/gl/LitRC.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewportManager.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace {

struct PlainBox {
    sglVec3f m_min, m_max;
};

// Clips the ray to the slab between each pair of a box's faces; it hits the box if the last entry
// isn't behind the first exit. From the origin along (1, 1, 1), a box from 2 to 3 on all axes
// gives 2 <= 3 and counts. If its y runs from 5 to 6 instead, the test is 5 <= 3 and it doesn't.
int CountBoxesOnRay(const std::vector<PlainBox>& boxes, const CLitViewport::Ray& ray) {
    const sglVec3f& from = ray.m_origin;
    // Inverted once, so that the loop multiplies and doesn't divide.
    const sglVec3f step{1 / ray.m_direction.x, 1 / ray.m_direction.y, 1 / ray.m_direction.z};
    int count = 0;
    for (const auto& [min, max] : boxes) {
        // Along a negative direction the far face gives the smaller value, which is why the
        // comparison below sorts each pair with min and max.
        const float x0 = (min.x - from.x) * step.x, x1 = (max.x - from.x) * step.x;
        const float y0 = (min.y - from.y) * step.y, y1 = (max.y - from.y) * step.y;
        const float z0 = (min.z - from.z) * step.z, z1 = (max.z - from.z) * step.z;
        count += std::max({std::min(x0, x1), std::min(y0, y1), std::min(z0, z1)}) <=
                 std::min({std::max(x0, x1), std::max(y0, y1), std::max(z0, z1)});
    }
    return count;
}

/// Calls the function for points around the middle of the view; it must find something there.
template <class Find>
void FindAtPoints(const CLitViewport& viewport, Find find) {
    const QPoint middle = QRect(QPoint(), viewport.GetSize()).center();
    int found = 0;
    // A grid of seven by seven points, 11 pixels apart: i = 0 lies at (-33, -33) from the middle,
    // i = 24 on it and i = 48 at (33, 33).
    for (int i = 0; i < 49; ++i)
        found += bool(find(middle + QPoint(i % 7 - 3, i / 7 - 3) * 11));
    // Pointing at empty space throughout would measure the wrong thing, so it ends the program.
    if (found == 0) std::abort();
}

const bench::Benchmark selectPick("select.pick", 2, [] {
    const auto document = std::make_shared<bench::ShownDocument>(10000, 10);
    CLitViewport& viewport = document->GetViewport();
    CLitKSelectionManager& selections = *document->GetCore().GetSelectionManager();
    std::vector<PlainBox> boxes;
    for (CLitActor* const part : viewport.GetManager()->GetVisibilitySet(LIT_MODE_SHOWN))
        boxes.push_back({part->GetWorldBound().min, part->GetWorldBound().max});
    const auto pick = [document, &viewport, &selections] {
        FindAtPoints(viewport, [&](const QPoint& at) { return selections.UpdateHover(at, false); });
    };
    // Captures the viewport by reference and not the document; pick, in the same comparison, keeps
    // the document alive for both.
    const auto testAll = [&viewport, boxes] {
        FindAtPoints(viewport, [&](const QPoint& at) {
            const LitCurrentRC current(viewport.GetRenderContext());
            // The depth itself isn't used; the floor just has to pay for reading it, once for each
            // point.
            viewport.GetRenderContext()->ReadDepthAt(at.x(), at.y());
            return CountBoxesOnRay(boxes, *viewport.ScreenToWorld(at));
        });
    };
    return bench::Comparison{pick, testAll};
});

const bench::Benchmark selectBand("select.band", 0.25, [] {
    const auto document = std::make_shared<bench::ShownDocument>(10000);
    const auto collect = [document] {
        const QSize size = document->GetViewport().GetSize();
        const QRect left(0, 0, size.width() / 2, size.height());
        // The left half of the window should hold about 5,000 of the 10,000 parts. The lower limit
        // leaves room for an uneven spread and still catches a collection that misses many.
        if (document->GetCore().GetSelectionManager()->CollectInRectangle(left).size() < 4000)
            std::abort();
    };
    return bench::Comparison{collect, [document] { document->DrawAtOnce(); }};
});

/// A frame with all 10,000 parts selected, against one with none.
const bench::Benchmark selectionFrame("selection.frame", 1.8, [] {
    // Two documents are needed because SelectAll would change the plain frame as well if they
    // shared one.
    const auto selected = std::make_shared<bench::ShownDocument>(10000);
    const auto plain = std::make_shared<bench::ShownDocument>(10000);
    selected->GetCore().GetSelectionManager()->SelectAll();
    return bench::Comparison{[selected] { selected->DrawFrame(); },
                             [plain] { plain->DrawFrame(); }};
});

} // namespace
