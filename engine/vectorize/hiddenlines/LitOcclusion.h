#pragma once

#include <set>
#include <vector>

class CLitActor;
class CLitView;
class CLitViewport;

/// Finds the opaque meshes of which a viewport shows no pixel, from one or many points of view.
class CLitOcclusion {
public:
    using Actors = std::vector<CLitActor*>;
    /// The present camera always counts. Views and the animation need the current viewport.
    enum Mode { CURRENT_CAMERA = 0, VIEWS = 1, ANIMATION = 2, VIEWS_AND_ANIMATION = 3 };

    /// Actors that are no opaque meshes hide nothing and are never reported.
    CLitOcclusion(CLitViewport& viewport, const Actors& candidates);

    /// Empty when a picture can't be made. Camera and actors are as before afterwards.
    std::set<CLitActor*> FindOccluded(Mode mode);

    /// Not owned.
    std::vector<CLitView*> m_views;
    /// Eye points on a sphere around the candidates replace each camera: 62, or 14 when coarse.
    /// @{
    bool m_bSampleAroundScene = false;
    bool m_bCoarseSampling = false;
    /// @}

private:
    void Sample(const Actors& actors);
    void SampleAroundScene(const Actors& actors);
    void SampleAnimation();
    void RenderIndexPass(const Actors& actors);

    CLitViewport& m_viewport;
    Actors m_candidates;
    /// The candidates that no pass has seen so far.
    std::set<CLitActor*> m_unseen;
};

/// The objects, in their order, without the opaque meshes of which the viewport shows no pixel.
/// Nothing is left out when its picture can't be made.
std::vector<CLitActor*> CullOccludedObjects(const std::vector<CLitActor*>& objects,
                                            CLitViewport& viewport);
