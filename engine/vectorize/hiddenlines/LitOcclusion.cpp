/*
 * Finds actors that can't be seen, by rendering pictures that tell which actors show up.
 * FindOccluded starts with all candidates as unseen, and each pass strikes out those found in its
 * picture, so the set can only shrink. Sample looks either through the current camera or from
 * directions all round the scene; views and the animation's camera frames add further passes.
 * CullOccludedObjects applies this to a list and returns what is left of it.
 */
#include "engine/vectorize/hiddenlines/LitOcclusion.h"

#include "engine/animation/LitAnimationQuery.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/vectorize/export/LitActorPicture.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewTour.h"
#include "engine/views/LitView.h"

#include <numbers>

namespace {

// Such an actor hides what is behind it completely. The answer depends on its present look, so it
// is asked again for each view.
bool IsOcclusionCandidate(const CLitActor* actor) {
    CLitMaterial material;
    const CLitTexture* const texture = actor->GetShownTexture();
    return actor->IsMesh() && !actor->IsSpecialActor() && !actor->IsPrimitive() &&
           actor->GetVisibilityMode() == LIT_MODE_SHOWN &&
           actor->GetMaterial(material).m_diffuse.m_nAlpha == 255 &&
           !(texture && texture->IsTransparent());
}

} // namespace

// Actors that fail the test here are never reported as occluded.
CLitOcclusion::CLitOcclusion(CLitViewport& viewport, const Actors& candidates)
    : m_viewport(viewport) {
    std::ranges::copy_if(candidates, std::back_inserter(m_candidates), IsOcclusionCandidate);
}

std::set<CLitActor*> CLitOcclusion::FindOccluded(Mode mode) {
    if (!m_viewport.GetVornic() || !m_viewport.GetNavigator()) return {};
    m_unseen = {m_candidates.begin(), m_candidates.end()};
    Sample(m_candidates);
    if (mode & VIEWS) {
        const LitViewTour tour(*m_viewport.GetVornic());
        for (CLitView* const view : m_views) {
            tour.Show(LitRef<CLitView>(view));
            Actors opaque;
            // An actor that is no candidate in this view but visible counts as seen, and it stays
            // out of the pass so as not to hide others.
            for (CLitActor* const actor : m_candidates)
                if (IsOcclusionCandidate(actor))
                    opaque.push_back(actor);
                else if (actor->IsVisible())
                    m_unseen.erase(actor);
            Sample(opaque);
        }
    }
    if (mode & ANIMATION) SampleAnimation();
    return m_unseen;
}

// What moves or fades counts as seen, and hides nothing for good.
void CLitOcclusion::SampleAnimation() {
    CLitVornic& core = *m_viewport.GetVornic();
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (!keyframer) return;
    const CLitAnimationQuery query(core, {m_candidates.begin(), m_candidates.end()});
    CLitAnimationQuery::Actors stillSet;
    query.CollectStatic(stillSet);
    std::erase_if(m_unseen, [&](CLitActor* actor) { return !stillSet.contains(actor); });
    Actors still = m_candidates;
    std::erase_if(still, [&](CLitActor* actor) { return !stillSet.contains(actor); });
    // With the moving actors out of the picture, what they hid can show up.
    Sample(still);
    // Sampling all round sets its own camera positions, so the frames of the camera's path are
    // skipped.
    if (m_bSampleAroundScene) return;

    std::vector<std::int32_t> frames;
    query.GetCameraFrames(frames);
    const LitViewTour tour(core);
    for (const std::int32_t frame : frames) {
        keyframer->ApplyTimeChange(-1, float(frame));
        RenderIndexPass(still);
    }
}

void CLitOcclusion::Sample(const Actors& actors) {
    if (m_bSampleAroundScene)
        SampleAroundScene(actors);
    else
        RenderIndexPass(actors);
}

void CLitOcclusion::SampleAroundScene(const Actors& actors) {
    CLitBBox box;
    for (CLitActor* const actor : actors)
        box.Merge(actor->GetWorldBound());
    if (box.isEmpty()) return;
    CLitCamera& camera = *m_viewport.GetCamera();
    // The loop moves the viewport's own camera, so its state is copied here and put back at the
    // end.
    const LitValue<CLitCamera> former(camera);
    // Twelve steps of 30 degrees give five rings of 12 pictures and one at each pole, 62 in all.
    // Six steps of 60 degrees give 14.
    const int steps = m_bCoarseSampling ? 6 : 12;
    const double step = 2 * std::numbers::pi / steps;
    for (int row = 0; row <= steps / 2; ++row) {
        // At a pole every column gives the same direction, so one is enough.
        const bool pole = row == 0 || row == steps / 2;
        for (int column = 1; column <= (pole ? 1 : steps); ++column) {
            const double ring = std::sin(row * step);
            // The unit vector from the centre towards the camera, which looks down its negative z
            // axis and so back at the box.
            const sglVec3f back(sglVec3d{ring * std::cos(column * step),
                                         ring * std::sin(column * step), -std::cos(row * step)});
            CLitFrame frame;
            frame.SetFromOriginAndZAxis(box.GetCenter() + back * box.GetDiagonal(), back);
            camera.SetFrame(frame);
            m_viewport.GetNavigator()->ZoomToBox(camera, box);
            RenderIndexPass(actors);
        }
    }
    camera.CopyFrom(*former);
}

void CLitOcclusion::RenderIndexPass(const Actors& actors) {
    // Passes only strike out, so once nothing is left a picture can't change the result.
    if (m_unseen.empty()) return;
    // The camera may have moved since the last pass.
    m_viewport.UpdateClipPlanes();
    const std::optional<LitActorPicture> picture = LitActorPicture::Render(m_viewport, actors);
    // Without a picture nothing is known to be hidden, so the set is emptied and no actor gets
    // reported.
    if (!picture) return m_unseen.clear();
    for (const LitActorPicture::Region& region : picture->GetRegions())
        if (!region.m_box.isEmpty()) m_unseen.erase(region.m_pActor);
}

std::vector<CLitActor*> CullOccludedObjects(const std::vector<CLitActor*>& objects,
                                            CLitViewport& viewport) {
    const std::set<CLitActor*> occluded =
        CLitOcclusion(viewport, objects).FindOccluded(CLitOcclusion::CURRENT_CAMERA);
    // Filtering a copy of the list keeps its order, and also the objects that were no candidates.
    std::vector<CLitActor*> kept = objects;
    std::erase_if(kept, [&](CLitActor* actor) { return occluded.contains(actor); });
    return kept;
}
