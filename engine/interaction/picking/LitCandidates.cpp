/*
 * Finds the sensors under a point in two steps: CollectCandidates puts the viewport's actors in
 * the order in which they should be tried, and RankCandidates draws them one by one in a pick pass
 * and sorts the hits by key. The nearest hit that isn't a ghost steers the second step: it can end
 * the loop, and its key spares meshes that lie wholly behind it. The order of the candidates
 * therefore affects the result as well as the speed. Labels and strongly biased marks must also
 * pass CoveredMarks, which gathers what it knows of the picture and the parts on first use and
 * keeps it for one ranking.
 */
#include "engine/interaction/picking/LitCandidates.h"

#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/annotations/curves/LitActorCurvePolyline.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/interaction/gizmos/LitGizmo.h"
#include "engine/interaction/picking/LitPickPass.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitSeenArea.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/values/LitLink.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <optional>

namespace {

// Null for an actor without anchors, whose map has no first entry to read.
const CLitAnchor* GetFirstAnchorOf(const CLitActor& actor) {
    return actor.GetAnchorCount() ? actor.GetAnchorMap().begin()->second.get() : nullptr;
}

/// Measurements are labels, too.
bool IsLabel(const CLitActor& actor) { return dynamic_cast<const CLitText*>(&actor); }

bool IsTextOnTop(const CLitActor& actor) {
    const auto* const text = dynamic_cast<const CLitText*>(&actor);
    const CLitDrawText* const label = text ? text->GetDrawText() : nullptr;
    return label && label->IsStayOnTop();
}

// The bias is added to the depth to make the key, so a negative one brings the grid nearer.
bool IsGridInFront(const CLitActor& actor) {
    return actor.IsGrid() && actor.GetCurrentPickBias() < 0;
}

// A label that meets none of these conditions is tried among the ordinary actors instead. Of
// everything else, just the grids in front come first.
bool IsPickedFirst(const CLitActor& actor) {
    if (!IsLabel(actor)) return IsGridInFront(actor);
    const CLitAnchor* const anchor = GetFirstAnchorOf(actor);
    return actor.GetLink().IsDefined() || (anchor && anchor->m_bVisible) || IsTextOnTop(actor);
}

/// True when the best hit so far lies over the next candidate wherever that is.
bool Outranks(const CLitSensor& best, const CLitSensor& next) {
    const auto* const nextActor = dynamic_cast<const CLitActor*>(&next);
    const auto* const actor = dynamic_cast<const CLitActor*>(&best);
    // A best hit that is no actor ends the search only if it belongs to a gizmo and an actor comes
    // next. Other sensors are still tried, so that they can compete by depth.
    if (!actor) return nextActor && IsGizmoSensor(&best);
    // Whatever comes later may lie before the background.
    if (actor->IsBackground()) return false;
    if (actor->IsTarget() || IsGridInFront(*actor)) return true;
    if (!IsLabel(*actor)) return false;
    if (actor->GetLink().IsDefined() || IsTextOnTop(*actor)) return true;
    const CLitAnchor* const anchor = GetFirstAnchorOf(*actor);
    // A label that can be dragged ends the search before parts but not before another label, since
    // of two overlapping labels the nearer must win.
    return anchor && anchor->m_bDraggable && !(nextActor && IsLabel(*nextActor));
}

/// Axes may be drawn over everything, and so is the text of a label that lies on panels, or is
/// selected alone. But tools work on what lies behind.
bool IsOverRaised(const CLitViewport& viewport, const CLitSensor& sensor, const QPoint& point) {
    const CLitQueryManager* const tools = viewport.GetVornic()->GetQueryManager();
    if (tools && tools->HasActiveQuery()) return false;
    if (const auto* const axes = dynamic_cast<const CLitCS*>(&sensor))
        return !axes->IsGrid() && axes->GetDrawCS() && axes->GetDrawCS()->IsStayOnTop();
    const auto* const text = dynamic_cast<const CLitText*>(&sensor);
    const CLitKSelectionManager* const selections = viewport.GetSelectionManager();
    // A text qualifies by lying on panels or by being the only selected group.
    if (!text || !text->GetDrawText() ||
        !(LitIsOnPanels(text) || (selections && selections->GetSingleSelectedGroup() == text)))
        return false;
    // The pick area may touch the text from outside. To be raised, its box must contain the point
    // itself, and a text that can't be laid out stays at its own depth.
    const auto layout = text->GetDrawText()->LayOutInWindow(&viewport);
    return layout && layout->ToWindow(layout->GetBox()).contains(point);
}

/// Tells which of the marks that are picked before the parts lie behind these in the whole area.
class CoveredMarks {
public:
    // The reach is half the side of the pick area, in pixels. Viewport and pass are held by
    // reference and must outlive this object.
    CoveredMarks(CLitViewport& viewport, LitPickPass& pass, const QPoint& middle, int reach)
        : m_viewport(viewport), m_pass(pass), m_middle(middle), m_nReach(reach) {}

    bool Contains(CLitSensor& sensor, double depth) {
        auto* const mark = dynamic_cast<CLitPub*>(&sensor);
        // Just labels and actors with a bias below -1 can be covered; everything else is left to
        // its depth.
        if (!mark || !(IsLabel(*mark) || mark->GetCurrentPickBias() < -1) || ShowsThrough(*mark))
            return false;
        if (!m_seen) m_seen.emplace(m_viewport, m_middle, m_nReach);
        // Pick depths are twice those of the picture, so 1.2 stands for 0.6. A mark is covered
        // only if the picture nowhere reaches as far as the mark and an opaque part lies before
        // it. The second test may have to draw parts, so it comes last.
        return !m_seen->ReachesTo(GetDistanceAtDepth(*m_viewport.GetCamera(), depth / 2)) &&
               IsOpaqueBefore(depth);
    }

private:
    bool ShowsThrough(CLitPub& mark) const {
        if (mark.IsStayOnTop() || mark.IsPlacedAsCallout() || mark.IsScreenPicked() ||
            m_viewport.IsInspectorActive())
            return true;
        // What shows through the parts can be selected and dragged, but tools work on the parts.
        const CLitQueryManager* const tools = m_viewport.GetVornic()->GetQueryManager();
        // The exceptions below, for back lines, hot spots and selected marks, end here while a
        // tool is active.
        if (tools && tools->HasActiveQuery()) return false;
        const auto* const curve = dynamic_cast<const CLitActorCurvePolyline*>(&mark);
        const CLitDrawPolyline* const line = curve ? curve->GetPolyline() : nullptr;
        const CLitKSelectionManager* const selections = m_viewport.GetSelectionManager();
        return (line && line->m_bBackLine) || m_viewport.GetHotSpotMap().contains(&mark) ||
               (selections && selections->GetSelection()->Contains(&mark));
    }

    /// The picture has the depth of glass and of ghosts, too.
    bool IsOpaqueBefore(double depth) {
        // The parts behind the seen surface are asked for too, because that surface may be glass
        // or a ghost.
        if (!m_parts) m_viewport.GetPickCandidates(m_middle, m_parts.emplace(), true);
        const CLitKSelectionManager* const selections = m_viewport.GetSelectionManager();
        // Draws no more parts than the answer needs and keeps the nearest depth for later marks.
        // For a mark at 0.8, a part at 1.2 lets the loop go on and one at 0.6 ends it. A later
        // mark at 0.7 is then answered without drawing, while one at 0.5 continues with the parts
        // that are left.
        while (m_dOpaque >= depth && !m_parts->empty()) {
            CLitActor& part = *m_parts->front();
            m_parts->erase(m_parts->begin());
            CLitMaterial material;
            if (!part.IsMesh() || part.GetVisibilityMode() != LIT_MODE_SHOWN ||
                part.GetMaterial(material).m_diffuse.m_nAlpha < 255 ||
                (selections && selections->IsGhosted(&part)))
                continue;
            const double found = m_pass.GetDepth(part);
            // A depth of zero or less means that the part isn't in the area.
            if (found > 0) m_dOpaque = std::min(m_dOpaque, found);
        }
        return m_dOpaque < depth;
    }

    CLitViewport& m_viewport;
    LitPickPass& m_pass;
    const QPoint m_middle;
    const int m_nReach;
    std::optional<LitSeenArea> m_seen;
    /// Those that haven't been looked at, and the nearest opaque one of the others.
    std::optional<std::vector<CLitActor*>> m_parts;
    // Infinity means that no opaque part has been found yet.
    double m_dOpaque = std::numeric_limits<double>::infinity();
};

/// The custom mode draws parts over all those of lower priority, but marks where they stand.
void RaiseLayers(std::vector<LitRankedSensor>& ranked) {
    std::vector<CLitActor*> meshes;
    // These pointers look into the ranking, so it must not grow or shrink until the sensors are
    // written back.
    std::vector<LitRankedSensor*> places;
    for (LitRankedSensor& hit : ranked) {
        auto* const actor = dynamic_cast<CLitActor*>(hit.m_pSensor);
        if (!actor || !actor->IsMesh()) continue;
        meshes.push_back(actor);
        places.push_back(&hit);
    }
    // Higher priority comes first, and the stable sort keeps the nearer of two equals in front.
    // The keys stay where they are: if a mesh of priority 1 has key 0.2 and one of priority 5 has
    // 0.6, they change places, and the second is now listed at 0.2. Hits that aren't meshes don't
    // move.
    std::ranges::stable_sort(meshes, std::greater(), &CLitActor::GetPriority);
    for (std::size_t i = 0; i < meshes.size(); ++i)
        places[i]->m_pSensor = meshes[i];
}

/// Of widgets in the same layer, the newest is drawn last.
bool IsDrawnOver(const CLitViewport& viewport, const CLitSensor* sensor, const CLitSensor* other) {
    const auto* const actor = dynamic_cast<const CLitActor*>(sensor);
    const auto* const otherActor = dynamic_cast<const CLitActor*>(other);
    if (!actor || !otherActor || !actor->Is2dOverlay() || !otherActor->Is2dOverlay()) return false;
    const LitActorList& widgets = viewport.GetVornic()->GetSceneManager()->Get2dOverlays();
    // A later place in the list means drawn later, hence on top.
    return std::ranges::find(widgets, otherActor) < std::ranges::find(widgets, actor);
}

} // namespace

std::vector<CLitSensor*> CollectCandidates(const CLitViewport& viewport, const QPoint& point,
                                           bool linksOnly, bool meshesOnly, bool hidden) {
    std::vector<CLitActor*> actors;
    viewport.GetPickCandidates(point, actors, hidden);
    std::vector<CLitSensor*> widgets, front, back;
    for (CLitActor* const actor : actors) {
        if (meshesOnly && !actor->IsMesh()) continue;
        if (IsPickedFirst(*actor))
            front.push_back(actor);
        else if (!linksOnly || actor->IsSpecialActor() || actor->GetLink().IsDefined())
            (actor->IsPickable() ? back : widgets).push_back(actor);
    }
    // What is drawn last lies on top.
    back.insert(back.begin(), front.rbegin(), front.rend());
    // Widgets go before the texts and grids just inserted. With widget w, front actors a and b,
    // and others c and d, the result is w, b, a, c, d.
    back.insert(back.begin(), widgets.begin(), widgets.end());
    return back;
}

std::vector<LitRankedSensor> RankCandidates(CLitViewport& viewport,
                                            const std::vector<CLitSensor*>& candidates,
                                            const QRect& area) {
    std::vector<LitRankedSensor> ranked;
    // Spares the setup of a pick pass that would have nothing to draw.
    if (candidates.empty()) return ranked;
    LitPickPass pass(viewport, area);
    if (!pass) return ranked;
    const auto insert = [&](CLitSensor* sensor, double key) {
        // The upper bound puts a new hit behind those with the same key, which keeps the order of
        // the candidates. The loop then moves a widget forward past equal ones that it is drawn
        // over.
        auto place = std::ranges::upper_bound(ranked, key, {}, &LitRankedSensor::m_dKey);
        while (place != ranked.begin() && place[-1].m_dKey == key &&
               IsDrawnOver(viewport, sensor, place[-1].m_pSensor))
            --place;
        ranked.insert(place, {sensor, key});
    };
    const int x = area.x() + area.width() / 2, y = area.y() + area.height() / 2;
    const CLitKSelectionManager* const selections = viewport.GetSelectionManager();
    std::optional<LitRankedSensor> best;
    CoveredMarks covered(viewport, pass, {x, y}, area.width() / 2);
    for (CLitSensor* const sensor : candidates) {
        if (best && Outranks(*best->m_pSensor, *sensor)) break;
        // These aren't drawn in the pass. They count only if they can tell a depth on the screen
        // themselves, and zero means that they aren't at the point.
        if (sensor->GetVisibilityMode() != LIT_MODE_SHOWN || !sensor->IsPickable()) {
            const double key = sensor->IsScreenPicked() ? sensor->GetScreenPickDepth(x, y) : 0;
            if (key != 0) insert(sensor, key);
            continue;
        }
        // Marks count wherever they stand, parts only before the best hit.
        auto* const actor = dynamic_cast<CLitActor*>(sensor);
        // Without a best hit no mesh is left out. After a raised hit, whose key is the lowest
        // number there is, every further mesh is.
        const double limit = best ? best->m_dKey : std::numeric_limits<double>::max();
        if (actor && actor->IsMesh() && pass.GetLeastDepth(actor->GetWorldBound()) > limit)
            continue;
        const double depth = pass.GetDepth(*sensor);
        // The covered test comes after the depth test, since it is costly and needs a real depth.
        if (depth <= 0 || covered.Contains(*sensor, depth)) continue;
        if (IsOverRaised(viewport, *sensor, {x, y}))
            insert(sensor, std::numeric_limits<double>::lowest());
        else
            insert(sensor, sensor->IsScreenPicked() ? sensor->GetScreenPickDepth(x, y)
                                                    : depth + sensor->GetCurrentPickBias());
        // Ghosts cover nothing.
        const auto first = std::ranges::find_if(ranked, [selections](const LitRankedSensor& hit) {
            return !selections || !selections->IsGhosted(hit.m_pSensor);
        });
        // A copy, because later insertions move the entries. While only ghosts have been hit there
        // is no best one, and the search goes on behind them.
        if (first != ranked.end()) best = *first;
    }
    // This must wait for the end of the loop, which relies on each key belonging to its sensor.
    if (viewport.GetRenderer().GetDrawnMode() == LIT_RENDER_CUSTOM) RaiseLayers(ranked);
    return ranked;
}
