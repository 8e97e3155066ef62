#pragma once

#include <cstdint>

/// How trees and selections treat a special actor; those without it aren't listed anywhere.
class CLitTreeCtrlViz {
public:
    virtual ~CLitTreeCtrlViz() = default;

    /// Stays in applied selections, in the trees of selection groups and in what views collect.
    bool IsAlwaysListed() const { return m_nTreeFlags & 2; }
    /// True when the trees show an item for the object.
    bool IsShownInTree() const { return m_nTreeFlags & 4; }

    std::uint32_t m_nTreeFlags = 0;
};
