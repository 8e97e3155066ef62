#pragma once

#include "sgl/base/sglBound.h"
#include "sgl/base/sglFrustum.h"
#include "sgl/base/sglStore.h"
#include "sgl/base/sglTimeStamp.h"
#include "sgl/draw/sglCullDrawablePool.h"
#include "sgl/draw/sglLightProcessor.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/state/sglStateletList.h"
#include "sgl/state/sglStateTable.h"
#include "sgl/state/sglTransformStatelet.h"

#include <vector>

/// Finds what a frame shows and draws it. One traverser serves a view for good: its storage grows
/// to the largest pass and is used again, so that a steady scene is culled without allocating.
///
/// `setup`, a visit of the scene, then any number of `draw`.
template <typename T>
class sglCull {
public:
    using Statelets = std::vector<sglRef<sglStatelet>>;

    sglCull();
    sglCull(const sglCull&) = delete;
    sglCull& operator=(const sglCull&) = delete;

    /// Begins a pass. The frustum is in the coordinates of the eye, `view` takes the scene's to
    /// them. There is a default for every type but the transform. Overrides hold whatever drawables
    /// ask for, the first of a type.
    void setup(const sglFrameStamp& frame, const sglMatrix<T>& view, const sglFrustum<T>& frustum,
               const Statelets& defaults, const Statelets& overrides);
    void draw();

    const sglFrameStamp& getFrame() const { return m_frame; }
    sglCullDrawablePool& getPool() { return m_pool; }
    sglLightProcessor& getLightProcessor() { return *m_lightProcessor; }

    /// @name For the nodes being visited
    /// @{
    /// In the coordinates of the node being visited, as long as its plane mask has planes.
    const sglFrustum<T>& getFrustum() const { return m_frustums[m_places.back().frustum]; }
    const sglTransformStatelet<T>& getTransform() const { return *m_places.back().transform; }
    /// Goes down into coordinates placed by a matrix, until the matching `popTransform`. With an
    /// empty plane mask the frustum isn't carried along: nothing below will ask for it.
    void pushTransform(const sglMatrixf& local, const sglScaleFlags& scale, unsigned planeMask);
    void popTransform() { m_places.pop_back(); }
    /// Collects a drawable for drawing in the state of one of its sets.
    void addDrawable(sglDrawable& drawable, const sglStateSet& stateSet);
    /// Keeps a node's bound for drawing when all are to be shown.
    void recordBound(const sglBound& bound) {
        if (showBounds) m_bounds.push_back({&getTransform(), &bound});
    }
    /// @}

    /// Chooses the state set of each drawable; 0 for the default one.
    int passMask = 0;
    /// Draws the bounds of all nodes visited.
    bool showBounds = false;

private:
    /// Where the traversal stands.
    struct Place {
        const sglTransformStatelet<T>* transform;
        unsigned frustum; ///< index into m_frustums
    };
    /// Effect of a list of statelets in one pass.
    struct Resolved {
        std::uint64_t list = 0; ///< serial number
        unsigned pass = 0;
        const sglStateTable* table = nullptr;
    };
    struct ShownBound {
        const sglTransformStateletBase* transform;
        const sglBound* bound;
    };

    const sglTransformStatelet<T>& addTransform(const sglMatrix<T>& matrix,
                                                const sglScaleFlags& scale);
    bool replace(sglStateTable& table, const sglStatelet* statelet) const;
    const sglStateTable& resolve(const sglStateletList& list);
    void drawBounds();

    sglFrameStamp m_frame;
    unsigned m_pass = 0;
    std::vector<Place> m_places;
    std::vector<sglFrustum<T>> m_frustums;
    sglStateTable m_rootTable;  ///< of what has no statelets of its own
    std::vector<bool> m_locked; ///< types that overrides hold

    sglStore<sglValue<sglTransformStatelet<T>>> m_transforms;
    sglStore<sglStateTable> m_tables;
    std::vector<Resolved> m_resolved; ///< by index of the list

    sglCullDrawablePool m_pool;
    std::vector<ShownBound> m_bounds;
    sglStateCache m_cache;
    sglRef<sglLightProcessor> m_lightProcessor;
};

extern template class sglCull<float>;
extern template class sglCull<double>;

namespace sgl {

/// Off, visits of a cull pass take every bound as visible; only lights are still tested.
extern bool s_view_culling_enabled;

} // namespace sgl
