/*
 * Moves the children of a group by matrices kept from earlier moves. The constructor notes which
 * children are plain mesh actors. For each child, Carry asks IsCarried whether its entry still
 * holds and otherwise lets TakeUp fill it anew; a child that fails both goes to `others`. The
 * part's m_bCarried ties the two sides together: once it is cleared, the kept values are no longer
 * used and the next Carry reads them again.
 */
#include "engine/scene/group/LitCarriedParts.h"

#include "engine/scene/actor/LitActor.h"

#include <algorithm>
#include <cstdint>

namespace {

/// So many children before its turn, memory is asked for a part; for its entry here earlier still.
constexpr std::size_t AHEAD = 10;
constexpr std::size_t FAR_AHEAD = 3 * AHEAD;

// Starts at the cache line that contains `begin`: for addresses 100 to 200 it asks for the lines
// at 64, 128 and 192.
[[gnu::always_inline]] inline void Fetch(const void* begin, const void* end) {
    constexpr std::uintptr_t line = 64;
    for (auto at = std::uintptr_t(begin) & ~(line - 1); at < std::uintptr_t(end); at += line)
        __builtin_prefetch(reinterpret_cast<const void*>(at));
}

} // namespace

LitCarriedParts::LitCarriedParts(const CLitKAssyGroup& group) {
    m_children.reserve(std::size_t(group.GetChildCount()));
    for (CLitAssyNode& child : group.GetChildren()) {
        CLitActor* const actor = child.AsActor();
        // Any kind besides mesh rules the actor out.
        const bool plain = actor && !actor->HasKind(~std::uint32_t(LIT_KIND_MESH));
        m_children.push_back({&child, plain ? actor : nullptr});
    }
}

// As a call it would be dropped, since it changes nothing.
[[gnu::always_inline]] inline void LitCarriedParts::Prefetch(const Child& child) {
    if (!child.m_transform) return;
    Fetch(&child.m_pPart->GetObservers(), &child.m_pPart->m_worldLocation + 1);
    Fetch(&child.m_transform->getLastBound() + 1, &child.m_transform->getMatrix() + 1);
}

inline bool LitCarriedParts::IsCarried(const Child& child) {
    return child.m_transform && child.m_pPart->m_bCarried &&
           child.m_pPart->GetObservers().empty() && child.m_transform->getNumChildren() == 1 &&
           child.m_transform->getChild(0) == child.m_pGeode;
}

bool LitCarriedParts::TakeUp(Child& child) {
    // Cleared first, so that a refused child fails IsCarried next time and is examined again
    // instead of moving by old matrices.
    child.m_transform = nullptr;
    CLitActor* const part = child.m_pPart;
    if (!part || part->GetOwnMarks() || part->HasChildren() || part->GetPath() ||
        !part->GetObservers().empty())
        return false;
    child.m_transform = part->FindOwnTransform();
    if (!child.m_transform) return false;
    part->RefreshWorldLocation();
    part->UpdateFrontFace();
    child.m_pGeode = part->GetGeode();
    child.m_local = part->GetLocalFrame().GetMatrix();
    // Has to agree with the front face just updated, since Carry updates that only when the
    // mirroring flips.
    child.m_bMirrored = CLitFrame::IsMirrored(part->GetWorldFrame().GetMatrix());
    part->m_bCarried = true;
    return true;
}

void LitCarriedParts::Carry(const sglMatrixf& above, std::vector<const CLitAssyNode*>& carried,
                            std::vector<CLitAssyNode*>& others) {
    const std::size_t count = m_children.size();
    Fetch(m_children.data(), m_children.data() + std::min(FAR_AHEAD, count));
    for (std::size_t i = 0; i < std::min(AHEAD, count); ++i)
        Prefetch(m_children[i]);
    for (std::size_t i = 0; i < count; ++i) {
        // With 100 children, the turn of child 0 fetches entry 30 and the part of child 10. Entry
        // 30 is thus in memory when its pointers are followed at turn 20.
        if (i + FAR_AHEAD < count)
            Fetch(&m_children[i + FAR_AHEAD], &m_children[i + FAR_AHEAD] + 1);
        if (i + AHEAD < count) Prefetch(m_children[i + AHEAD]);
        Child& child = m_children[i];
        if (!IsCarried(child) && !TakeUp(child)) {
            others.push_back(child.m_pNode);
            continue;
        }
        CLitActor& part = *child.m_pPart;
        const sglMatrixf world = above * child.m_local;
        // If the plain matrix isn't accepted, the world location is worked out from the part's
        // full local location.
        if (!part.m_worldLocation.SetPlainMatrix(world))
            part.m_worldLocation.SetMoved(part.GetLocalLocation(), above);
        part.m_bWorldBoundValid = false;
        child.m_transform->setMatrix(world);
        // Flips, for example, when the group above becomes mirrored along one axis.
        if (CLitFrame::IsMirrored(world) != child.m_bMirrored) {
            child.m_bMirrored = !child.m_bMirrored;
            part.UpdateFrontFace();
        }
        carried.push_back(child.m_pNode);
    }
}
