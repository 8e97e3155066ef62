#pragma once

#include "engine/scene/drawn/LitDrawComponent.h"

/// A drawable component of an actor as vector output receives it.
struct FramedComponent {
    /// The number of components that have no special role in their actor.
    static constexpr std::int32_t UNNUMBERED = -1;

    LitRef<CLitDrawComponent> m_pComponent;
    /// Places the component in its actor's coordinates.
    CLitFrame m_frame{};
    std::int32_t m_nNumber = UNNUMBERED;
};
