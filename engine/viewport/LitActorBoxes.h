#pragma once

#include "engine/geometry/math/LitBBox.h"

#include <QHash>

#include <array>
#include <functional>
#include <optional>
#include <span>
#include <vector>

class CLitActor;
class CLitAssyNode;
class CLitKAssyGroup;
class CLitViewportManager;

/// The boxes that several kinds of actors fill together. When one actor moves, only those near it
/// in the list are looked at again.
class LitActorBoxes {
public:
    enum Kind {
        /// Everything that has an end.
        LIT_VISIBLE,
        /// The same without ground, grids and lights.
        LIT_MODEL,
        /// Box of the visible parts, to fit cameras to.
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

    /// The parts whose boxes, grown by a twentieth of their diagonal, pass the test, and all other
    /// actors: the size of those may follow the view. The test is also asked about boxes around
    /// many parts, and must pass a box if it would pass one inside it.
    std::vector<CLitActor*> FindActors(const std::function<bool(const CLitBBox&)>& test);

private:
    struct Entry {
        CLitActor* m_pActor;
        const CLitAssyNode* m_pNode;
        sglVec3f m_min, m_max;
        std::uint8_t m_nKinds;
        bool m_bStale;
        /// No part: its box doesn't say where it can be picked.
        bool m_bLoose = false;

        CLitBBox GetPickBox() const;
    };
    using Boxes = std::array<CLitBBox, LIT_KIND_COUNT>;
    struct Chunk {
        Boxes m_boxes;
        bool m_bStale = true;
        /// Around the pick boxes of its parts, once somebody has picked.
        std::optional<CLitBBox> m_pickBox{};
        bool m_bHasLoose = false;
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

/// Points and coordinate systems have a size in pixels alone. The box of a single one becomes as
/// large as others can be fitted to.
void LitGiveRoom(CLitBBox& box);

/// What a camera has to see to show the objects: of an assembly the parts. Sections, axes, cameras,
/// lamps and points have no size of their own: where nothing else is asked for, they are shown with
/// the whole scene.
CLitBBox LitGetBoxToShow(const CLitViewportManager& manager,
                         const std::vector<CLitKAssyGroup*>& objects);
