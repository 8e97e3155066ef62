#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/passes/overlays/LitBorrowedDepth.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/passes/overlays/LitOverlays.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitLink.h"
#include "sgl/geosets/sglDrawable.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

#include <GL/gl.h>

// The look of selected objects.

namespace {

/// Larger selections are stippled, which takes one pass and no blending.
constexpr std::size_t MAX_TINTED_OBJECTS = 128;

/// What is written or laid over the model.
constexpr std::uint32_t NOTE_KINDS = LIT_KIND_ANNOTATION | LIT_KIND_CALLOUT | LIT_KIND_PANEL |
                                     LIT_KIND_MEASUREMENT | LIT_KIND_2D_OVERLAY;

/// Around the model's parts that are shown; if none is, around the hidden ones.
CLitBBox GetSelectionBox(const std::vector<CLitKAssyGroup*>& groups) {
    LitActorList actors;
    for (CLitKAssyGroup* const group : groups)
        CollectBranchActors(group, actors, false);
    CLitBBox shown, hidden;
    for (CLitActor* const actor : actors)
        if (IsOfProduct(*actor)) (actor->IsShown() ? shown : hidden).Merge(actor->GetWorldBound());
    return shown.isEmpty() ? hidden : shown;
}

void DrawSelectionBox(const std::vector<CLitKAssyGroup*>& groups, const CLitColor& color) {
    if (std::ranges::any_of(groups, &CLitKAssyGroup::IsCameraActor)) return;
    const CLitBBox box = GetSelectionBox(groups);
    if (box.isEmpty()) return;
    LitOverlayPainter::DrawBox(box, LIT_BBOX_DASHED, WithOpacity(color, 48));
    LitOverlayPainter::DrawBox(box, LIT_BBOX_CORNERS, {255, 0, 0, 196});
}

/// The scene shows its largest parts when there is no time for all; else the nearest go first, and
/// what they cover needn't be drawn.
void SortForDrawing(LitActorList& actors, const CLitCamera& camera) {
    const bool hurried = IsFrameInterrupted();
    const sglVec3f eye = camera.GetFrame().GetOrigin(), axis = camera.GetFrame().GetZAxis();
    std::vector<std::pair<float, CLitActor*>> order;
    for (CLitActor* const actor : actors) {
        const CLitBBox& box = actor->GetWorldBound();
        order.emplace_back(hurried ? box.GetDiagonal() : axis.dot(box.GetCenter() - eye), actor);
    }
    std::ranges::stable_sort(order, std::ranges::greater(), &decltype(order)::value_type::first);
    std::ranges::copy(order | std::views::values, actors.begin());
}

/// Shaded, and through what isn't selected.
void DrawSelectedShapes(const LitOverlayPainter& painter, const CLitRC& rc,
                        const LitActorList& actors, const CLitColor& color) {
    if (actors.empty()) return;
    // Where the depth isn't the scene's, it can keep the far sides of the selection hidden.
    const LitBorrowedDepth windowDepth(rc);
    const bool ownsDepth =
        windowDepth ||
        (rc.IsFrameBufferBound() && rc.GetTopFrameBuffer() == rc.GetFrameBuffer(LIT_BUFFER_SAVED));
    glPushAttrib(GL_DEPTH_BUFFER_BIT | GL_COLOR_BUFFER_BIT);
    if (ownsDepth) {
        glDepthMask(GL_TRUE);
        glClear(GL_DEPTH_BUFFER_BIT);
        glDepthFunc(GL_LEQUAL);
    }
    if (ownsDepth && color.m_nAlpha < 255) {
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        painter.DrawActors(actors, color);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    }
    painter.DrawShadedActors(actors, color);
    glPopAttrib();
}

/// A faint tint where the scene doesn't hide them, and a fainter one where it does.
void DrawSetAside(const LitOverlayPainter& painter, const LitActorList& actors,
                  const CLitColor& color, float intensity) {
    painter.UseSceneDepth(actors);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(-0.75f, -1);
    glDepthFunc(GL_LEQUAL);
    painter.SetOneLayer(true);
    painter.DrawActors(actors, WithOpacity(color, intensity * 64));
    if (CLitPreferences::GetInstance().GetSelectionHiddenEdges()) {
        const LitActorList covered = painter.FindCovered(actors);
        glDepthFunc(GL_GREATER);
        painter.SetDashed(true);
        painter.DrawActors(covered, WithOpacity(color, intensity * 20));
        painter.SetOneLayer(false);
        painter.DrawOutlines(painter.FindOutlined(covered), color);
        painter.SetDashed(false);
    }
    painter.SetOneLayer(false);
    glDepthFunc(GL_ALWAYS);
}

/// The handles on the path of an animated group, and its other anchors.
void DrawSelectedHandles(CLitKAssyGroup& group, CLitDC& dc) {
    static const std::int32_t locationId = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const CLitTrack* const track = group.GetTrack(locationId);
    const bool hasPath = group.IsCameraActor() || (track && !track->IsEmpty());
    group.RemovePathAnchors();
    if (hasPath) group.BuildPathHandles();
    if (group.GetAnchorCount()) group.DrawAnchors(&dc);
}

} // namespace

void CLitOverlays::DrawSelectedObjects(const std::vector<CLitObject*>& objects, bool boxes) {
    const CLitVornic* const core = m_renderer.GetVornic();
    if (objects.empty() || !core || !core->GetSelectionManager()) return;
    LitOverlayPainter painter(m_renderer, LIT_PASS_SELECTION);
    if (!painter) return;
    std::vector<CLitKAssyGroup*> groups;
    LitActorList actors;
    for (CLitObject* const object : objects)
        // A hidden part is worth a hint in the scene, a hidden note only covers it.
        if (auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
            group && (!group->HasKind(NOTE_KINDS) || AreHandlesSeen(*group)) &&
            (m_renderer.m_switches.m_bOverlays || !group->Is2dOverlay())) {
            groups.push_back(group);
            if (CLitActor* const actor = group->AsActor()) actors.push_back(actor);
        }
    // A label is typed and dragged wherever it lies.
    painter.SetBehindPanels(actors.size() != 1 || !actors.front()->IsTextActor());

    const CLitViewportPropSet& settings = *m_renderer.GetViewportManager();
    const bool assemblies = core->GetSelectionManager()->IsAssemblyLevel();
    const CLitColor color =
        assemblies ? settings.GetSelectionAssyColor() : settings.GetSelectionColor();
    CLitRenderer::SmoothLines();
    if (boxes) DrawSelectionBox(groups, color);

    const float intensity = CLitPreferences::GetInstance().GetImageIntensityFactor();
    const CLitRC& rc = *m_renderer.GetRC();
    LitActorList shown, setAside;
    std::ranges::partition_copy(actors, std::back_inserter(shown), std::back_inserter(setAside),
                                &CLitActor::IsShown);
    SortForDrawing(shown, *m_renderer.GetCamera());
    // The hint at what is hidden would cover what is seen.
    if (!shown.empty()) setAside.clear();
    if (objects.size() > MAX_TINTED_OBJECTS || intensity >= 2 || assemblies ||
        !painter.FindOutlined(actors).empty()) {
        glEnable(GL_POLYGON_STIPPLE);
        DrawSelectedShapes(painter, rc, shown, WithOpacity(color, 255));
        glDisable(GL_POLYGON_STIPPLE);
    } else if (intensity <= 1) {
        LitActorList plain, linked;
        std::ranges::partition_copy(
            shown, std::back_inserter(linked), std::back_inserter(plain),
            [](const CLitActor* actor) { return actor->GetLink().IsDefined(); });
        painter.SetDashed(true);
        DrawSelectedShapes(painter, rc, plain, WithOpacity(color, 196));
        DrawSelectedShapes(painter, rc, linked, {255, 255, 0, 200});
        painter.SetDashed(false);
    } else {
        setAside = actors;
    }
    if (!setAside.empty()) DrawSetAside(painter, setAside, color, intensity);
    painter.SetBehindPanels(false);

    if (groups.size() == 1) DrawSelectedHandles(*groups.front(), m_renderer.GetDC());
}
