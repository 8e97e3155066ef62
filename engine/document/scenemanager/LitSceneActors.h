#pragma once

#include "engine/document/scenemanager/LitActorOrder.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "sgl/nodes/sglTransform.h"

#include <array>
#include <unordered_map>

/// The actors registered with a scene, and of these the ones of certain kinds.
struct LitSceneActors {
    LitActorOrder m_all;
    LitActorOrder m_lights;
    LitActorOrder m_cuttingPlanes;
    LitActorOrder m_coordinateSystems;
    LitActorOrder m_grids;
    LitActorOrder m_magneticLines;
    LitActorOrder m_magnets;
    LitActorOrder m_widgets;
    LitActorOrder m_overlays;

    bool Add(CLitActor& actor);
    /// Null when it wasn't there.
    LitRef<CLitActor> Remove(CLitActor& actor);

private:
    // Calls for each list of special actors that the actor belongs to.
    template <class Function>
    void ForEachList(CLitActor& actor, Function function);
};

/// Lists of actors, each computed when it is asked for and kept until something changes.
struct LitActorCategories {
    struct Category {
        LitActorList m_actors;
        bool m_bValid = false;
    };
    std::array<Category, std::size_t(LitActorCategory::LIT_END)> m_categories;
    /// Of the assembly tree when the lists were computed.
    std::uint32_t m_nStructure = 0;

    Category& operator[](LitActorCategory category) { return m_categories[std::size_t(category)]; }
    void Invalidate() {
        for (Category& category : m_categories)
            category.m_bValid = false;
    }
};

/// State saved by PushActorSet, with the record that undoes later changes.
struct CLitSceneManager::ActorSet {
    std::shared_ptr<LitSceneActors> m_actors;
    LitForwardRef<CLitCS> m_activeCS;
    // Where the nodes were that have been moved since; null for those that weren't in the scene.
    std::unordered_map<sglRef<sglNode>, sglRef<sglGroup>> m_places;

    // What the scene shows in place of "Geometries" and "Collaborations", once actors were swapped.
    // The nodes in it keep their own places too.
    sglRef<sglTransform<float>> m_shownGeometries;
    sglRef<sglTransform<float>> m_shownCollaborations;
};

/// The material that an actor gets back.
struct CLitSceneManager::PendingState {
    LitRef<CLitActor> m_actor;
    CLitMaterial m_material;
};

/// Copies of annotations by their originals, and in the order in which they were made.
struct CLitSceneManager::Clones {
    std::unordered_map<const CLitActor*, LitRef<CLitActor>> m_copies;
    std::vector<LitRef<CLitActor>> m_order;
    int m_nDepth = 0;
};
