/*
 * Gives a text further anchors and takes them away, and tells the history only of what is settled.
 * AddAttachPoint puts a provisional anchor straight on the actor and keeps its id in m_addedId;
 * after that either CommitAttachPoint records it as a command or CancelAttachPoint takes it off.
 * RemoveAttachPoint cancels an anchor that is still being added and pushes a command for any
 * other. The changes other than the first provisional one go through CLitCmdChangeAttachPoint,
 * which replaces an anchor and its neutral value together.
 */
#include "engine/annotations/leaders/LitAddMultipleAttach.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTracks.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/property/LitPropertySet.h"

#include <algorithm>
#include <limits>

namespace {

/// The first leader, and the handles of the two bends of a leader that the user shapes.
bool IsLastingAnchor(std::int32_t id) { return id == 0 || id == 1001 || id == 1002; }

/// Gives an actor an anchor, with its value at rest, or takes it away.
class CLitCmdChangeAttachPoint : public CLitCommand {
public:
    /// Null removes the anchor of that id.
    CLitCmdChangeAttachPoint(CLitActor& actor, std::int32_t id, const CLitAnchor* anchor)
        : m_actor(&actor), m_nId(id) {
        // The clone keeps later changes of the live anchor out of the command. Without an anchor
        // both parts stay null, and Apply only removes.
        if (anchor) m_target = {LitClone(*anchor), LitMake<CLitPropAnchor>(*anchor)};
    }

    // Has to run before Apply changes the actor. Where there is no such anchor yet the state is
    // null, so that undoing an addition removes it.
    void Capture() override {
        const CLitAnchor* const anchor = m_actor->FindAnchor(m_nId);
        m_before = {anchor ? LitClone(*anchor) : nullptr,
                    m_actor->GetNeutralProperty(CLitPropAnchor::GetIDOf(m_nId))};
    }

    // Apply always goes to m_target; after a swap the same code leads back to the earlier state,
    // and after another one forward again.
    bool Swap() override {
        std::swap(m_target, m_before);
        return true;
    }

    // Removing first and then adding what the target has lets one method serve for adding,
    // replacing and removing.
    bool Apply() override {
        m_actor->RemoveAnchor(m_actor->FindAnchor(m_nId));
        if (CLitPropertySet* const neutral = m_actor->GetNeutralSet())
            neutral->RemoveProperty(CLitPropAnchor::GetIDOf(m_nId));
        if (m_target.m_anchor) {
            // The actor gets a clone, so that dragging its anchor later can't alter what the
            // command would restore.
            m_actor->AddAnchor(LitClone(*m_target.m_anchor).get());
            if (auto* const owner = dynamic_cast<CLitKAssyGroup*>(m_target.m_anchor->GetOwner()))
                m_actor->FollowAnchorOwner(*owner);
        }
        if (m_target.m_neutral) m_actor->SetNeutralValue(m_target.m_neutral.get());
        m_actor->UpdateFromAnchors();
        m_actor->InvalidateBound();
        return true;
    }

    void SaveXml(const platform::XmlElement&) const override {}
    void LoadXml(const platform::XmlElement&, CLitObjGlobalServer*) override {}

private:
    struct State {
        LitRef<CLitAnchor> m_anchor;
        LitRef<CLitProperty> m_neutral;
    };

    LitRef<CLitActor> m_actor;
    std::int32_t m_nId;
    State m_target, m_before;
};

} // namespace

CLitAnchor* CLitAddMultipleAttach::AddAttachPoint(const sglVec3f& origin, const QPoint& press) {
    const auto& anchors = m_actor.GetAnchorMap();
    // The map is ordered by id, so its last key is the highest; negative ids count as 0.
    const std::int32_t highest = anchors.empty() ? 0 : std::max(anchors.rbegin()->first, 0);
    CLitVornic* const core = m_actor.GetVornic();
    // One anchor at a time, since m_addedId holds a single id. At the largest id the next one
    // would overflow.
    if (m_addedId || !core || highest == std::numeric_limits<std::int32_t>::max()) return nullptr;

    LitRef<CLitAnchor> anchor = LitMake<CLitAnchor3D>();
    if (m_actor.Is2dOverlay()) anchor = LitMake<CLitAnchor2D>();
    anchor->m_nId = highest + 1;
    // Skips the reserved ids: after 1000 comes 1003.
    while (IsLastingAnchor(anchor->m_nId))
        ++anchor->m_nId;
    anchor->m_bDraggable = true;
    anchor->SetOrigin(origin);
    // Set before the drag starts, so that IsAdding already knows the anchor by then.
    m_addedId = anchor->m_nId;
    m_actor.AddAnchor(anchor.get());
    m_actor.UpdateFromAnchors();
    if (CLitKSelectionManager* const selections = core->GetSelectionManager())
        selections->StartAnchorDrag(m_actor, *anchor, press);
    return anchor.get();
}

bool CLitAddMultipleAttach::IsAdding(const CLitAnchor& anchor) const {
    return m_addedId == anchor.m_nId;
}

void CLitAddMultipleAttach::CancelAttachPoint() {
    if (!m_addedId) return;
    // The exchange clears the id, so a second call does nothing. The command is applied directly
    // and not pushed: the history never heard of this anchor.
    LitMake<CLitCmdChangeAttachPoint>(m_actor, *std::exchange(m_addedId, {}), nullptr)->Apply();
}

void CLitAddMultipleAttach::CommitAttachPoint(const CLitAnchor& dropped) {
    if (!IsAdding(dropped)) return;
    // The order matters. The command copies the dropped anchor before the cancel removes it from
    // the actor, and the cancel comes before the push, so that the state to return to is the one
    // without the anchor.
    const auto command = LitMake<CLitCmdChangeAttachPoint>(m_actor, dropped.m_nId, &dropped);
    CancelAttachPoint();
    m_actor.GetVornic()->GetCommandManager()->PushCommand(command);
}

bool CLitAddMultipleAttach::RemoveAttachPoint(const CLitAnchor& anchor) {
    const std::int32_t id = anchor.m_nId;
    CLitVornic* const core = m_actor.GetVornic();
    if (!core || IsLastingAnchor(id) || !m_actor.FindAnchor(id)) return false;
    if (IsAdding(anchor)) {
        CancelAttachPoint();
        return true;
    }
    // Keys and anchor go in one composite, so that a single undo brings both back. An empty key
    // command is left out.
    const auto keys = LitMake<CLitCmdChangeKeys>(core->GetKeyframer());
    if (const std::int32_t property = CLitPropAnchor::GetIDOf(id); m_actor.GetTrack(property))
        keys->RemovePropertyTracks({LitRef<CLitModifiable>(&m_actor)}, property);
    const auto step = LitMake<CLitCmdComposite>();
    if (!keys->IsEmpty()) step->AddCommand(keys);
    step->AddCommand(LitMake<CLitCmdChangeAttachPoint>(m_actor, id, nullptr));
    core->GetCommandManager()->PushCommand(step);
    return true;
}
