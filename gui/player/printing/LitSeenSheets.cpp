/*
 * Finds by trial how far the things shown in a window reach beyond its sheet. A trial enlarges the
 * sheet about its centre, cuts it out of the window and looks in the remaining rectangles for
 * actors that can be picked and for ghosted ones. LitCountSeenSheets settles the plain cases first
 * and then narrows the factor down by halving.
 */
#include "gui/player/printing/LitSeenSheets.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/interaction/picking/LitPickPass.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <QRegion>

#include <algorithm>

namespace {

/// Labels, dimensions, strokes, pictures, tables and the like, be they hidden now.
bool HasLayout(const CLitVornic& core) {
    CLitSceneManager& scene = *core.GetSceneManager();
    if (!scene.Get2dWidgets().empty()) return true;
    std::vector<CLitActor*> actors;
    scene.GetAssyRoot()->CollectActors(actors);
    return std::ranges::any_of(actors, [](const CLitActor* actor) {
        return actor->IsTextActor() ||
               actor->HasKind(LIT_KIND_2D_OVERLAY | LIT_KIND_MEASUREMENT | LIT_KIND_POLYLINE);
    });
}

/// What the window shows around a sheet that is so many times as large.
QRegion GetRoomBeside(const CLitViewport& viewport, double times) {
    // The rectangle is rounded outwards, so a pixel that the sheet covers in part belongs to the
    // sheet. Where it covers the whole window, the region is empty and nothing can stand beside
    // it.
    const QRectF sheet = viewport.GetPaper()->GetPaperExtent(viewport);
    QRectF larger({}, sheet.size() * times);
    larger.moveCenter(sheet.center());
    return QRegion(QRect({}, viewport.GetSize())) - QRegion(larger.toAlignedRect());
}

bool IsSeenIn(const QRect& room, CLitActor& actor, const CLitViewport& viewport) {
    if (actor.HasKind(LIT_KIND_GROUND | LIT_KIND_GRID | LIT_KIND_LIGHT)) return false;
    // Labels of parts are also picked by icons that aren't shown.
    const bool isLabel = !actor.HasKind(LIT_KIND_MEASUREMENT | LIT_KIND_2D_OVERLAY);
    const auto* const text = isLabel ? dynamic_cast<CLitText*>(&actor) : nullptr;
    // Whatever isn't a label with a text counts as soon as it is picked. A label counts only where
    // the box of its text reaches into the room.
    if (!text || !text->GetDrawText()) return true;
    const auto label = text->GetDrawText()->LayOutInWindow(&viewport);
    return label && label->ToWindow(label->GetBox()).intersects(room);
}

/// They can't be selected, but are seen. Their boxes are enough: at worst there is too much room.
bool AreGhostsIn(const QRect& room, CLitViewport& viewport) {
    const auto& ghosts = viewport.GetManager()->GetVisibilitySet(LIT_MODE_GHOSTED);
    if (ghosts.empty()) return false;
    const LitPickPass pass(viewport, room);
    return pass && std::ranges::any_of(ghosts, [&pass](CLitActor* ghost) {
               const CLitBBox& box = ghost->GetWorldBound();
               // An actor without extent has an empty box, which has no place to compare.
               return !box.isEmpty() &&
                      pass.Classify(box.min, box.max) != LitPickPass::Overlap::LIT_OUTSIDE;
           });
}

bool IsSomethingBeside(CLitViewport& viewport, double times) {
    constexpr double BORDER = 0.01; // the outlines of what stands at the sheet's edge
    // With the border, a factor of 1 tests 1.01: a sheet 400 pixels wide is taken as 404, two more
    // on either side.
    return std::ranges::any_of(GetRoomBeside(viewport, times + BORDER), [&](const QRect& room) {
        const auto actors = viewport.GetVornic()->GetSelectionManager()->CollectInRectangle(room);
        return std::ranges::any_of(
                   actors, [&](CLitActor* actor) { return IsSeenIn(room, *actor, viewport); }) ||
               AreGhostsIn(room, viewport);
    });
}

} // namespace

std::optional<double> LitCountSeenSheets(CLitViewport& viewport) {
    if (LitShowsPaper(viewport)) return 1;
    if (!viewport.GetPaper() || !HasLayout(*viewport.GetVornic())) return {};
    // LitWithoutPanes compares the result with exactly 1, so this case must not go through the
    // search.
    if (!IsSomethingBeside(viewport, 1)) return 1;
    // A sheet fitted into the window covers it at the larger of both ratios: aspects of 1.8 and
    // 1.2 give 1.5, and 0.6 and 1.2 give 2.
    const double shape = viewport.GetAspect() / viewport.GetPaperAspect();
    double least = 1, most = std::max(shape, 1 / shape);
    // Something stands beside the sheet at `least`, while `most` is the smallest factor found to
    // be enough. Five halvings leave 1/32 of the range, about 0.016 between 1 and 1.5; returning
    // `most` errs towards more room.
    for (int step = 0; step < 5; ++step) {
        const double middle = (least + most) / 2;
        (IsSomethingBeside(viewport, middle) ? least : most) = middle;
    }
    return most;
}
