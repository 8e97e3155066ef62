/*
 * Collects the actors that a viewport draws in a rectangle: either those that show in it at all,
 * or those that show nowhere outside it. Both start from one search, which sorts the candidates by
 * their boxes and tests the doubtful ones by drawing them in a pick pass. The stricter collection
 * then draws the doubtful ones again in the four strips around the rectangle and drops whatever
 * shows up there.
 */
#include "engine/interaction/picking/LitPickPass.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitActorBoxes.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

// What is drawn in a rectangle of the viewport. A part's box decides where it can; only those on
// the border are drawn.

namespace {

using BandOverlap = LitPickPass::Overlap;

struct BandHits {
    /// Known to be drawn nowhere else.
    CLitKSelectionManager::Actors m_inside;
    // Found in the rectangle by drawing, but perhaps drawn beyond it as well.
    CLitKSelectionManager::Actors m_touching;
};

bool CanBeCaught(const CLitKSelectionManager& manager, const CLitActor& actor) {
    constexpr std::uint8_t FAINTEST_CAUGHT = 6;
    // Both alphas have to reach the limit, so an opaque actor with an effective alpha of 5 isn't
    // caught.
    return actor.GetVisibilityMode() == LIT_MODE_SHOWN &&
           !actor.HasKind(LIT_KIND_CUTTING_PLANE | LIT_KIND_COMPASS) &&
           actor.GetAlpha() >= FAINTEST_CAUGHT && actor.GetEffectiveAlpha() >= FAINTEST_CAUGHT &&
           !manager.IsGhosted(&actor);
}

BandHits FindInBand(const CLitKSelectionManager& manager, CLitViewport& viewport,
                    const QRect& rectangle) {
    BandHits hits;
    viewport.CatchUp();
    LitPickPass pass(viewport, rectangle);
    if (!pass) return hits;
    const auto mayTouch = [&pass](const CLitBBox& box) {
        return pass.Classify(box.min, box.max) != BandOverlap::LIT_OUTSIDE;
    };
    for (CLitActor* const actor : viewport.GetManager()->GetActorBoxes().FindActors(mayTouch)) {
        if (!CanBeCaught(manager, *actor)) continue;
        // Stays so for overlays and for actors picked without their bound, which are therefore put
        // to the drawing test whatever their box says.
        BandOverlap overlap = BandOverlap::LIT_PARTLY;
        if (!actor->m_bPickWithoutBound && !actor->Is2dOverlay()) {
            const CLitBBox& box = actor->GetWorldBound();
            overlap = box.isEmpty() ? BandOverlap::LIT_OUTSIDE : pass.Classify(box.min, box.max);
        }
        // The box of an actor that draws nothing is that of what lies below.
        if (overlap == BandOverlap::LIT_INSIDE && !actor->IsSpecialActor() &&
            !actor->GetDrawables().empty() && !pass.IsCut(*actor))
            hits.m_inside.push_back(actor);
        else if (overlap != BandOverlap::LIT_OUTSIDE && pass.Hits(*actor))
            hits.m_touching.push_back(actor);
    }
    return hits;
}

} // namespace

CLitKSelectionManager::Actors
CLitKSelectionManager::CollectInRectangle(const QRect& rectangle) const {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return {};
    auto [actors, touching] = FindInBand(*this, *viewport, rectangle);
    actors.insert(actors.end(), touching.begin(), touching.end());
    return actors;
}

CLitKSelectionManager::Actors
CLitKSelectionManager::CollectInsideRectangle(const QRect& rectangle) const {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return {};
    // The pass of this search ends before the call returns, which the loop below needs, as only
    // one pass may be active at a time.
    auto [actors, touching] = FindInBand(*this, *viewport, rectangle);
    const QSize size = viewport->GetSize();
    // In a view of 800 x 600 with the rectangle at (100, 50), 200 wide and 100 high, below is 150
    // and right is 300. The strips then measure 800 x 50, 800 x 450, 100 x 100 and 500 x 100.
    const int below = rectangle.y() + rectangle.height(), right = rectangle.x() + rectangle.width();
    for (const QRect& beside :
         {QRect(0, 0, size.width(), rectangle.y()),
          QRect(0, below, size.width(), size.height() - below),
          QRect(0, rectangle.y(), rectangle.x(), rectangle.height()),
          QRect(right, rectangle.y(), size.width() - right, rectangle.height())}) {
        LitPickPass pass(*viewport, beside);
        // Where the rectangle reaches the edge of the view the strip is empty and its pass
        // inactive.
        if (!pass) continue;
        std::erase_if(touching, [&pass](CLitActor* actor) {
            const CLitBBox& box = actor->GetWorldBound();
            if (!actor->IsSpecialActor() &&
                pass.Classify(box.min, box.max) == BandOverlap::LIT_OUTSIDE)
                return false;
            return pass.Hits(*actor);
        });
    }
    actors.insert(actors.end(), touching.begin(), touching.end());
    return actors;
}
