#pragma once

#include "engine/animation/LitTrack.h"
#include "engine/document/scenemanager/LitActorOrder.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitActorBoxes.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"

/// Actors by their visibility mode.
struct CLitViewportManager::VisibilitySets {
    std::map<std::int32_t, LitActorOrder> m_modes;
    /// Of those that are displayed.
    LitActorBoxes m_boxes;

    std::size_t GetMemoryUsage() const {
        std::size_t size = 0;
        for (const auto& [mode, actors] : m_modes)
            size += actors.GetCount() * (2 * sizeof(void*) + 32);
        return size;
    }
};

struct CLitViewportManager::ViewLists {
    using List = LitValue<CLitFList<CLitView>>;

    List m_views;
    List m_configurations;
    List m_cadViews;
    List m_cadPmiViews;
};

/// What a track of a viewport belongs to, whichever viewport that is.
enum class LitTrackOwner { VIEWPORT, NAVIGATOR, LENS };

struct CLitViewportManager::ParkedTrack {
    LitRef<CLitTrack> m_track;
    LitTrackOwner m_owner;
};
