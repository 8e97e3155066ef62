#pragma once

#include "engine/render/renderer/LitRenderer.h"

#include <functional>
#include <utility>

/// What a renderer leaves out for a while. Most of a machine lies inside it, behind the surfaces
/// that can be seen: further passes over the scene do without that.

void LitEnableGeode(const CLitActor& actor, bool on);
/// Without those that wait unseen for parts that aren't loaded.
CLitRenderer::Actors LitCollectDrawnActors(const CLitViewportManager& manager);

/// Actors that aren't to be seen for a while.
class LitHiddenActors {
public:
    explicit LitHiddenActors(CLitRenderer::Actors actors) : m_actors(std::move(actors)) {
        Enable(false);
    }
    ~LitHiddenActors() { Enable(true); }
    LitHiddenActors(const LitHiddenActors&) = delete;
    LitHiddenActors& operator=(const LitHiddenActors&) = delete;

private:
    void Enable(bool on) const {
        for (const CLitActor* const actor : m_actors)
            LitEnableGeode(*actor, on);
    }
    const CLitRenderer::Actors m_actors;
};

/// Has `draw` draw the opaque surfaces, and returns the meshes that lie behind them.
CLitRenderer::Actors LitDrawSurfaces(const CLitRenderer& renderer,
                                     const std::function<void()>& draw);

/// Around the frames that one picture is the mean of. They show nearly the same: what one of them
/// has found covered, the next one draws last, and only as far as the others don't cover it. The
/// first one begins with what lies behind the picture before, which is mostly of the same view.
class LitLikeFrames {
public:
    explicit LitLikeFrames(const CLitRenderer& renderer);
    ~LitLikeFrames() { s_pInnermost = m_pOuter; }
    LitLikeFrames(const LitLikeFrames&) = delete;
    LitLikeFrames& operator=(const LitLikeFrames&) = delete;

    static LitLikeFrames* GetCurrent() { return s_pInnermost; }
    /// `draw` draws the whole scene in one pass.
    void DrawScene(const CLitRenderer& renderer, const std::function<void()>& draw);

    CLitRenderer::Actors m_covered;

private:
    static inline LitLikeFrames* s_pInnermost = nullptr;
    LitLikeFrames* const m_pOuter;
};
