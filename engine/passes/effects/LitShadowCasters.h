#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/passes/effects/LitShadowImage.h"

#include <span>
#include <vector>

class CLitActor;
class CLitRenderer;
class sglGeoDrawer;

/// The shown parts of a renderer's scene, as what throws shadows. Made for one moment.
class LitShadowCasters {
public:
    explicit LitShadowCasters(const CLitRenderer& renderer);

    /// Around all of them, in the world.
    const CLitBBox& GetBox() const { return m_box; }
    /// Another number when a part has come, gone, moved or changed its opacity or geometry, when
    /// the cutting planes have changed, or one of the caller's own values has.
    std::size_t GetFingerprint(std::span<const float> values) const;
    /// For an image that the matrix leads to from the world: without what the cutting planes take
    /// away, and what lies behind the plane of the world.
    std::vector<LitShadowCaster> ListSurfaces(const sglMatrixf& toPixels,
                                              const sglVec4f& ground) const;
    /// For shadows that know no opacity: without what can clearly be seen through, and without what
    /// is cut away but still faintly shown. The current matrix is that of the world.
    void DrawSolid() const;

private:
    /// Those that the function chooses, if they are solid with an opacity of `alpha`.
    template <class Choose>
    void DrawPiece(sglGeoDrawer& drawer, int alpha, Choose choose) const;

    const CLitRenderer& m_renderer;
    std::vector<CLitActor*> m_actors;
    CLitBBox m_box;
};
