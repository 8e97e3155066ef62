#pragma once

#include "engine/geometry/math/LitBBox.h"

#include <QHash>

#include <array>
#include <span>
#include <vector>

class CLitActor;
class CLitAssyNode;

/// The boxes that several kinds of actors fill together. When one actor moves, only those near it
/// in the list are looked at again.
class LitActorBoxes {
public:
    enum Kind {
        /// Everything that has an end.
        LIT_VISIBLE,
        /// The same without ground, grids and lights.
        LIT_MODEL,
        /// What is shown of the product: to fit cameras to.
        LIT_SCENE,
        LIT_MESHES,
        LIT_KIND_COUNT
    };

    /// Also when the actor is there, and counts in another way from now on.
    void Add(CLitActor& actor);
    void Remove(const CLitActor& actor);
    void Clear();
    /// The nodes have moved, or look different. Any nodes will do, also those that are gone.
    void Invalidate(std::span<const CLitAssyNode* const> nodes);
    void InvalidateAll();

    const CLitBBox& Get(Kind kind);

private:
    struct Entry {
        CLitActor* m_pActor;
        const CLitAssyNode* m_pNode;
        sglVec3f m_min, m_max;
        std::uint8_t m_nKinds;
        bool m_bStale;
    };
    using Boxes = std::array<CLitBBox, LIT_KIND_COUNT>;
    struct Chunk {
        Boxes m_boxes;
        bool m_bStale = true;
    };
    static constexpr std::size_t CHUNK = 128;

    void Touch(std::size_t index);
    static void Measure(Entry& entry);
    void TouchChanged();
    void Update();

    std::vector<Entry> m_entries;
    QHash<const CLitAssyNode*, std::size_t> m_places;
    // Looked up when a box is asked for.
    std::vector<const CLitAssyNode*> m_changed;
    std::vector<Chunk> m_chunks;
    Boxes m_boxes;
    bool m_bStale = false;
};
