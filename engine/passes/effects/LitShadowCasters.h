#pragma once

#include "engine/geometry/math/LitBBox.h"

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
    /// In white, each with its opacity, and without what the cutting planes take away. The current
    /// matrix is that of the world.
    void Draw() const;
    /// For shadows that know no opacity: without what can clearly be seen through, and without what
    /// is cut away but still faintly shown.
    void DrawSolid() const;

private:
    /// Leaves out what is less opaque.
    void DrawFrom(int leastOpacity) const;
    /// Those that the function chooses, as opaque as `alpha` leaves them.
    template <class Choose>
    void DrawPiece(sglGeoDrawer& drawer, int alpha, int leastOpacity, Choose choose) const;

    const CLitRenderer& m_renderer;
    std::vector<CLitActor*> m_actors;
    CLitBBox m_box;
};
