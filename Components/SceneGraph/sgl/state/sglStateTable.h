#pragma once

#include "sgl/state/sglStatelet.h"

#include <cstdint>
#include <vector>

class sglDrawable;

/// The whole OpenGL state that drawables with one list of statelets are drawn in: a statelet for
/// every type but the transform, which differs from drawable to drawable. The cull traversal works
/// it out once a pass and list.
struct sglStateTable {
    /// How what is drawn in this state is ordered.
    enum Order : std::uint8_t { Grouped, FrontToBack, BackToFront };

    /// Reads from the statelets what decides about the order of drawing.
    void classify();
    Order orderOf(const sglDrawable& drawable) const;

    template <typename T>
    const T& get(int type) const {
        return static_cast<const T&>(*statelets[type]);
    }

    std::vector<const sglStatelet*> statelets; ///< by type
    bool highlighted = false;
    bool occlusionTested = false;

private:
    Order m_order = Grouped;
    bool m_smoothPoints = false;
    bool m_smoothLines = false;
};
