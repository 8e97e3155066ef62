/*
 * Answers how large the scene is, and which actors a pick may meet, without measuring all actors
 * after each change. They sit in one flat list, cut into chunks of 128 with merged boxes of their
 * own. Changes set stale marks or queue nodes; Get() and FindActors() first run Update(), which
 * follows the marks down. With 1000 actors and one moved, that is one actor measured, one chunk
 * merged anew and 8 chunk boxes joined. LitGetBoxToShow() stands apart and merges the bounds of
 * actors directly.
 */
#include "engine/viewport/LitActorBoxes.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/viewport/LitViewportManager.h"

#include <algorithm>

/// What is as large as this has no end.
constexpr float ENDLESS = 1e10f;

void LitActorBoxes::Add(CLitActor& actor) {
    const auto known = m_places.constFind(&actor);
    if (known != m_places.cend()) return Touch(*known);
    m_places.insert(&actor, m_entries.size());
    m_entries.push_back({&actor, &actor, {}, {}, 0, true});
    // The chunk has to exist before Touch() marks it. The 129th entry finds 1 * 128 < 129 and
    // opens the second one.
    if (m_chunks.size() * CHUNK < m_entries.size()) m_chunks.emplace_back();
    Touch(m_entries.size() - 1);
}

// Keeps the list dense, so the index of another actor can change here. Two chunks are marked,
// since one may get another entry and the last one loses its end.
void LitActorBoxes::Remove(const CLitActor& actor) {
    const auto known = m_places.constFind(&actor);
    if (known == m_places.cend()) return;
    const std::size_t index = *known;
    m_places.erase(known);
    // The last one takes its place.
    m_chunks[index / CHUNK].m_bStale = m_chunks.back().m_bStale = m_bStale = true;
    if (index + 1 != m_entries.size()) {
        m_entries[index] = m_entries.back();
        m_places[m_entries[index].m_pNode] = index;
    }
    m_entries.pop_back();
    if (m_entries.size() <= (m_chunks.size() - 1) * CHUNK) m_chunks.pop_back();
}

void LitActorBoxes::Clear() { *this = LitActorBoxes(); }

// Marks all three levels, because Update() looks into the chunks only if the whole is stale, and
// at entries only if their chunk is.
void LitActorBoxes::Touch(std::size_t index) {
    m_entries[index].m_bStale = m_chunks[index / CHUNK].m_bStale = m_bStale = true;
}

// Queues bare addresses, which are later compared but not followed. A queue longer than the list
// is worked off first, so it stays bounded while no box is asked for.
void LitActorBoxes::Invalidate(std::span<const CLitAssyNode* const> nodes) {
    // Nobody may ever ask.
    if (m_changed.size() > m_entries.size()) TouchChanged();
    m_changed.insert(m_changed.end(), nodes.begin(), nodes.end());
}

// Tries the entry after the last hit before the hash: nodes of entries 5, 6 and 7 in a row take
// one lookup. A node without an entry leaves that guess as it was.
void LitActorBoxes::TouchChanged() {
    // Neighbours in the tree have mostly come one after the other.
    std::size_t next = 0;
    for (const CLitAssyNode* node : m_changed) {
        if (next >= m_entries.size() || m_entries[next].m_pNode != node) {
            const auto known = m_places.constFind(node);
            if (known == m_places.cend()) continue;
            next = *known;
        }
        Touch(next++);
    }
    m_changed.clear();
}

void LitActorBoxes::InvalidateAll() {
    for (std::size_t i = 0; i < m_entries.size(); ++i)
        Touch(i);
}

// Clears the kinds first, so that after an early return the actor fills no box and its old corners
// stay unread. Looseness is settled before those returns, because FindActors() also takes loose
// actors that fill no box.
void LitActorBoxes::Measure(Entry& entry) {
    // The ground needs no room between the camera's clip planes.
    constexpr std::uint32_t APART = LIT_KIND_2D_OVERLAY | LIT_KIND_CUTTING_PLANE |
                                    LIT_KIND_COMPASS | LIT_KIND_MAGNET_LINE | LIT_KIND_GROUND;
    constexpr std::uint32_t NO_PRODUCT =
        APART | LIT_KIND_LIGHT | LIT_KIND_CAMERA | LIT_KIND_GRID | LIT_KIND_TARGET;
    constexpr std::uint32_t LOOSE =
        LIT_KINDS_SPECIAL | LIT_KIND_PUBLICATION | LIT_KIND_TARGET | LIT_KIND_POINT | LIT_KIND_AXIS;
    CLitActor& actor = *entry.m_pActor;
    entry.m_bStale = false;
    entry.m_nKinds = 0;
    const std::uint32_t kinds = actor.GetKinds();
    entry.m_bLoose = (kinds & LOOSE) || actor.m_bPickWithoutBound || actor.IsScreenPicked();
    if ((kinds & APART) || actor.GetEffectiveAlpha() == 0) return;
    const CLitBBox& box = actor.GetWorldBound();
    if (box.isEmpty()) return;
    entry.m_min = box.min;
    entry.m_max = box.max;
    const auto count = [&entry](Kind kind, bool on) { entry.m_nKinds |= on << kind; };
    const bool isShown = actor.GetVisibilityMode() == LIT_MODE_SHOWN;
    const bool isFinite = box.GetDiagonal() < ENDLESS;
    count(LIT_VISIBLE, isFinite);
    count(LIT_MODEL, isFinite && actor.IsInSceneBound());
    count(LIT_SCENE, isShown && !(kinds & NO_PRODUCT) && !actor.IsTextActor());
    count(LIT_MESHES, isShown && actor.IsMesh());
}

void LitActorBoxes::Update() {
    // Has to come before the test, as queued nodes set m_bStale only here.
    TouchChanged();
    if (!m_bStale) return;
    m_bStale = false;
    m_boxes = Boxes();
    for (std::size_t i = 0; i < m_chunks.size(); ++i) {
        Chunk& chunk = m_chunks[i];
        if (chunk.m_bStale) {
            // Also drops the pick box and the loose mark, which depend on the same entries.
            chunk = {Boxes(), false};
            const std::size_t end = std::min((i + 1) * CHUNK, m_entries.size());
            for (std::size_t j = i * CHUNK; j < end; ++j) {
                Entry& entry = m_entries[j];
                if (entry.m_bStale) Measure(entry);
                chunk.m_bHasLoose |= entry.m_bLoose;
                if (!entry.m_nKinds) continue;
                const CLitBBox box(entry.m_min, entry.m_max);
                for (int kind = 0; kind < LIT_KIND_COUNT; ++kind)
                    if (entry.m_nKinds >> kind & 1) chunk.m_boxes[kind].Merge(box);
            }
        }
        for (int kind = 0; kind < LIT_KIND_COUNT; ++kind)
            m_boxes[kind].Merge(chunk.m_boxes[kind]);
    }
    for (CLitBBox& box : m_boxes)
        LitGiveRoom(box);
}

CLitBBox LitActorBoxes::Entry::GetPickBox() const {
    CLitBBox box(m_min, m_max);
    box.Inflate(0.05 * box.GetDiagonal());
    return box;
}

std::vector<CLitActor*>
LitActorBoxes::FindActors(const std::function<bool(const CLitBBox&)>& test) {
    Update();
    std::vector<CLitActor*> actors;
    for (std::size_t i = 0; i < m_chunks.size(); ++i) {
        Chunk& chunk = m_chunks[i];
        const std::span entries =
            std::span(m_entries).subspan(i * CHUNK, std::min(CHUNK, m_entries.size() - i * CHUNK));
        if (!chunk.m_pickBox) {
            chunk.m_pickBox.emplace();
            for (const Entry& entry : entries)
                if (!entry.m_bLoose && entry.m_nKinds) chunk.m_pickBox->Merge(entry.GetPickBox());
        }
        // The pick box is empty when no entry of the chunk is both fixed and counted; the test
        // isn't asked then. Loose actors are taken without a test, so only a chunk that has none
        // may be skipped.
        const bool passes = !chunk.m_pickBox->isEmpty() && test(*chunk.m_pickBox);
        if (!passes && !chunk.m_bHasLoose) continue;
        for (const Entry& entry : entries) {
            if (entry.m_bLoose || (passes && entry.m_nKinds && test(entry.GetPickBox())))
                actors.push_back(entry.m_pActor);
        }
    }
    return actors;
}

const CLitBBox& LitActorBoxes::Get(Kind kind) {
    Update();
    return m_boxes[kind];
}

void LitGiveRoom(CLitBBox& box) {
    if (!box.isEmpty() && box.GetDiagonal() == 0) box.Inflate(1);
}

CLitBBox LitGetBoxToShow(const CLitViewportManager& manager,
                         const std::vector<CLitKAssyGroup*>& objects) {
    constexpr std::uint32_t WITHOUT_SIZE = LIT_KIND_CUTTING_PLANE | LIT_KIND_COORDINATE_SYSTEM |
                                           LIT_KIND_CAMERA | LIT_KIND_LIGHT | LIT_KIND_POINT;
    CLitBBox sized, others;
    for (CLitKAssyGroup* const object : objects) {
        std::vector<CLitActor*> actors;
        CollectBranchActors(object, actors, !object->IsActor());
        KeepSeen(actors);
        if (!object->IsActor()) KeepProduct(actors);
        for (CLitActor* const actor : actors)
            (actor->HasKind(WITHOUT_SIZE) ? others : sized).Merge(actor->GetWorldBound());
    }
    // One object with a size is enough to leave the others out. With neither kind the result is an
    // empty box.
    if (!sized.isEmpty() || others.isEmpty()) return sized;
    others.Merge(manager.ComputeSceneBox());
    return others;
}
