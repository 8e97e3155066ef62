/*
 * Moves a set of groups with the pointer and turns the result into one change of the document. The
 * constructor collects the groups; Move puts the starting values back and then applies the whole
 * way from the press, so that rounding doesn't add up over many moves. Finish puts them back once
 * more and lets the groups write their final values into the map of a command, while Cancel stops
 * at putting them back. m_bMoved links the steps: until the first move there is nothing to
 * restore.
 */
#include "engine/interaction/LitObjectDrag.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/annotations/labels/LitTextAlignment.h"
#include "engine/annotations/redlines/LitRedline.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"

#include <set>
#include <utility>

LitObjectDrag::LitObjectDrag(CLitVornic& core, const CLitModifierList& modifiers,
                             const QPoint& start)
    : m_core(core), m_start(start) {
    for (const LitRef<CLitIModifier>& modifier : modifiers) {
        if (!modifier) continue;
        m_modifiers.push_back(modifier);
        auto* const group = dynamic_cast<CLitKAssyGroup*>(modifier->GetOwner());
        // A group with several modifiers enters the list with the first of them, as insert reports
        // true only then.
        if (group && m_dragged.insert(group).second) m_groups.emplace_back(group);
    }
    // This needs a loop of its own: IsCarried looks into m_dragged, which must be complete. A
    // redline may hang on a group whose modifier comes later in the list.
    for (const LitRef<CLitKAssyGroup>& group : m_groups) {
        auto* const redline = dynamic_cast<CLitRedline*>(group.get());
        if (!redline) continue;
        std::set<std::int32_t> carried;
        for (const auto& [id, anchor] : redline->GetAnchorMap())
            if (IsCarried(*anchor, *group)) carried.insert(id);
        redline->SetCarriedAnchors(std::move(carried));
    }
}

LitObjectDrag::~LitObjectDrag() = default;

// Walks up from the owner of the anchor. If the anchor is on part P in assembly A and A is
// dragged, P isn't in the set but A is, so the answer is true. The walk ends at the group itself,
// whose own anchors don't count, and a free anchor gives false.
bool LitObjectDrag::IsCarried(const CLitAnchor& anchor, const CLitKAssyGroup& group) const {
    const auto* owner = dynamic_cast<const CLitAssyNode*>(anchor.GetOwner());
    for (; owner && owner != &group; owner = owner->GetParent())
        if (m_dragged.contains(owner)) return true;
    return false;
}

bool LitObjectDrag::IsCarriedLabel(const CLitKAssyGroup& group) const {
    const auto* const label = dynamic_cast<const CLitText*>(&group);
    const CLitAnchor* const target = label && label->GetCalloutAlignment() == LIT_ALIGN_FREE_3D
                                         ? label->FindAnchor(LIT_ANCHOR_TARGET)
                                         : nullptr;
    return target && IsCarried(*target, group);
}

CLitKinematicManager* LitObjectDrag::GetDraggedMechanisms() const {
    CLitKinematicManager* const kinematics = m_core.GetKinematicManager();
    const bool linked =
        std::ranges::any_of(m_groups, &CLitKAssyGroup::IsLinked, &LitRef<CLitKAssyGroup>::get);
    return linked && kinematics && kinematics->IsFreeDragging() ? kinematics : nullptr;
}

// Runs before m_bMoved is set in the first Move, and so does nothing there.
void LitObjectDrag::ApplyDraggedModifiers() {
    if (!m_bMoved) return;
    const LitUntrackedChange untracked(m_core.GetKeyframer(), false);
    for (const LitRef<CLitIModifier>& modifier : m_modifiers)
        modifier->Apply(modifier->GetProperty());
    if (CLitSceneManager* const scene = m_core.GetSceneManager())
        scene->GetAssyRoot()->PublishChanges();
}

// Every panel gets the way that the panels before it have left, so the last result suits all. The
// conversion to int cuts towards zero: 12.7 becomes 12 and -12.7 becomes -12, never a longer way.
QPoint LitObjectDrag::KeepOnPaper(const CLitViewport& viewport, const QPoint& point) const {
    if (m_groups.size() < 2) return point;
    QPointF way = point - m_start;
    for (const LitRef<CLitKAssyGroup>& group : m_groups)
        if (const auto* const panel = dynamic_cast<const CLit2dWidgetPanel*>(group.get()))
            way = panel->LimitDrag(way, viewport);
    // Not beyond it by a part of a pixel.
    return m_start + QPoint(int(way.x()), int(way.y()));
}

// The order matters: groups are moved from their starting values by the full way. Carried labels
// are left out, because their target already takes them along and they would move twice.
void LitObjectDrag::Move(CLitViewport& viewport, const QPoint& point) {
    ApplyDraggedModifiers();
    const QPoint end = KeepOnPaper(viewport, point);
    m_bMoved = true;
    for (const LitRef<CLitKAssyGroup>& group : m_groups)
        if (!IsCarriedLabel(*group)) group->OnMouseMove(&viewport, m_start, end);
}

bool LitObjectDrag::Finish(CLitViewport& viewport, const QPoint& point) {
    const bool isClick = viewport.IsWithinClick(m_start, point);
    CLitKinematicManager* const mechanisms = isClick ? nullptr : GetDraggedMechanisms();
    if (mechanisms) {
        // The frame that would solve them for the last move may not have been drawn.
        Move(viewport, point);
        mechanisms->Step();
    }
    // Both branches restore the starting values, so that OnMouseUp below works from them and not
    // from the last position shown.
    if (isClick)
        Cancel(&viewport);
    else
        ApplyDraggedModifiers();

    const QPoint end = isClick ? point : KeepOnPaper(viewport, point);
    const auto command = LitMake<CLitKCmdChangePropertyMap>(&m_core);
    // A carried label gets OnClick, which has no access to the map, so nothing is recorded for it.
    // After a mere click only text actors are told of the release.
    for (const LitRef<CLitKAssyGroup>& group : m_groups)
        if (!isClick && IsCarriedLabel(*group))
            group->OnClick(&viewport, m_start);
        else if (!isClick || (group->IsActor() && group->AsActor()->IsTextActor()))
            group->OnMouseUp(&viewport, m_start, end, &command->GetMap());
    if (mechanisms) {
        mechanisms->CommitDragInto(command->GetMap());
        return true;
    }
    if (command->GetMap().IsEmpty() || !m_core.GetCommandManager()) return false;
    m_core.GetCommandManager()->PushCommand(command);
    return true;
}

// The viewport is passed on as it is and may be null. Mechanisms are reset only after a real move.
void LitObjectDrag::Cancel(CLitViewport* viewport) {
    if (CLitKinematicManager* const mechanisms = m_bMoved ? GetDraggedMechanisms() : nullptr)
        mechanisms->ResetToBuildPose();
    ApplyDraggedModifiers();
    for (const LitRef<CLitKAssyGroup>& group : m_groups)
        group->OnClick(viewport, m_start);
}
