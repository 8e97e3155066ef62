#include "engine/interaction/picking/LitCandidates.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/interaction/gizmos/LitGizmo.h"
#include "engine/interaction/picking/LitPickPass.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/values/LitLink.h"

#include <algorithm>

namespace {

const CLitAnchor* GetFirstAnchorOf(const CLitActor& actor) {
    return actor.GetAnchorCount() ? actor.GetAnchorMap().begin()->second.get() : nullptr;
}

bool IsTextOnTop(const CLitActor& actor) {
    const auto* const text = dynamic_cast<const CLitText*>(&actor);
    const CLitDrawText* const label = text ? text->GetDrawText() : nullptr;
    return label && label->IsStayOnTop();
}

bool IsGridInFront(const CLitActor& actor) {
    return actor.IsGrid() && actor.GetCurrentPickBias() < 0;
}

bool IsPickedFirst(const CLitActor& actor) {
    if (!actor.IsTextActor()) return IsGridInFront(actor);
    const CLitAnchor* const anchor = GetFirstAnchorOf(actor);
    return actor.GetLink().IsDefined() || (anchor && anchor->m_bVisible) || IsTextOnTop(actor);
}

/// True when the best hit so far lies over the next candidate wherever that is.
bool Outranks(const CLitSensor& best, const CLitSensor& next) {
    const auto* const nextActor = dynamic_cast<const CLitActor*>(&next);
    const auto* const actor = dynamic_cast<const CLitActor*>(&best);
    if (!actor) return nextActor && IsGizmoSensor(&best);
    if (actor->IsBackground()) return false;
    if (actor->IsTarget() || IsGridInFront(*actor)) return true;
    if (!actor->IsTextActor()) return false;
    if (actor->GetLink().IsDefined() || IsTextOnTop(*actor)) return true;
    const CLitAnchor* const anchor = GetFirstAnchorOf(*actor);
    return anchor && anchor->m_bDraggable && !(nextActor && nextActor->IsTextActor());
}

} // namespace

std::vector<CLitSensor*> CollectCandidates(const CLitViewport& viewport, const QPoint& point,
                                           bool linksOnly, bool meshesOnly) {
    std::vector<CLitActor*> actors;
    viewport.GetPickCandidates(point, actors);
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
    back.insert(back.begin(), widgets.begin(), widgets.end());
    return back;
}

std::size_t GetPickLimit(std::size_t candidates) {
    constexpr std::size_t LEAST = 5;
    return std::max(candidates * CLitPreferences::GetInstance().GetPickingDepth() / 100, LEAST);
}

std::vector<LitRankedSensor> RankCandidates(CLitViewport& viewport,
                                            const std::vector<CLitSensor*>& candidates,
                                            const QRect& area, std::size_t limit) {
    std::vector<LitRankedSensor> ranked;
    if (candidates.empty()) return ranked;
    LitPickPass pass(viewport, area);
    if (!pass) return ranked;
    const auto insert = [&ranked](CLitSensor* sensor, double key) {
        ranked.insert(std::ranges::upper_bound(ranked, key, {}, &LitRankedSensor::m_dKey),
                      {sensor, key});
    };
    const int x = area.x() + area.width() / 2, y = area.y() + area.height() / 2;
    const CLitKSelectionManager* const selections = viewport.GetSelectionManager();
    const CLitSensor* best = nullptr;
    std::size_t hits = 0;
    for (CLitSensor* const sensor : candidates) {
        if (hits >= limit) break;
        if (sensor->GetVisibilityMode() != LIT_MODE_SHOWN || !sensor->IsPickable()) {
            const double key = sensor->IsScreenPicked() ? sensor->GetScreenPickDepth(x, y) : 0;
            if (key != 0) insert(sensor, key);
            continue;
        }
        if (best && Outranks(*best, *sensor)) break;
        const double depth = pass.GetDepth(*sensor);
        if (depth <= 0) continue;
        insert(sensor, sensor->IsScreenPicked() ? sensor->GetScreenPickDepth(x, y)
                                                : depth + sensor->GetCurrentPickBias());
        ++hits;
        // Ghosts cover nothing.
        const auto first = std::ranges::find_if(ranked, [selections](const LitRankedSensor& hit) {
            return !selections || !selections->IsGhosted(hit.m_pSensor);
        });
        best = first == ranked.end() ? nullptr : first->m_pSensor;
    }
    return ranked;
}
