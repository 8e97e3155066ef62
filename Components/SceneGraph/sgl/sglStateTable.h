#pragma once

#include "sgl/sglStatelet.h"

#include <cstdint>
#include <vector>

/// The whole OpenGL state that drawables with one list of statelets are drawn in: a statelet for
/// every type but the transform, which differs from drawable to drawable. The cull traversal works
/// it out once a pass and list.
struct sglStateTable {
    /// Which of the pool's lists a drawable goes to.
    enum List : std::uint8_t { Grouped, FrontToBack, BackToFront };

    /// Reads from the statelets what decides about the order of drawing.
    void classify();
    List listOf(int primitiveClass) const;

    std::vector<const sglStatelet*> statelets; ///< by type
    bool highlighted = false;
    bool occlusionTested = false;

private:
    List m_list = Grouped;
    bool m_smoothPoints = false;
    bool m_smoothLines = false;
};
