#pragma once

#include "sgl/sglVec.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <vector>

/// x and y on the picture plane, z in camera space. Empty when new.
struct HlrBox {
    static constexpr float LARGEST = std::numeric_limits<float>::max();

    void Add(const sglVec3f& p) {
        m_low = {std::min(m_low.x, p.x), std::min(m_low.y, p.y), std::min(m_low.z, p.z)};
        m_high = {std::max(m_high.x, p.x), std::max(m_high.y, p.y), std::max(m_high.z, p.z)};
    }
    /// In x and y.
    /// @{
    void Grow(float margin) {
        m_low -= {margin, margin, 0};
        m_high += {margin, margin, 0};
    }
    bool Overlaps(const HlrBox& other) const {
        return m_low.x <= other.m_high.x && other.m_low.x <= m_high.x &&
               m_low.y <= other.m_high.y && other.m_low.y <= m_high.y;
    }
    /// @}

    sglVec3f m_low{LARGEST, LARGEST, LARGEST};
    sglVec3f m_high{-LARGEST, -LARGEST, -LARGEST};
};

/// Finds the items whose boxes may hide something, roughly from the nearest to the farthest.
class HlrBoxTree {
public:
    struct Item {
        HlrBox m_box;
        std::uint32_t m_nIndex;
    };

    HlrBoxTree() = default;
    explicit HlrBoxTree(std::vector<Item> items);

    /// Calls `visit` with the index of each item whose box passes `meets`, as do the boxes around
    /// it. Stops, and returns false, when `visit` returns false.
    template <class Meets, class Visit>
    bool Walk(const Meets& meets, const Visit& visit) const {
        if (m_nodes.empty()) return true;
        // Halving makes the tree at most 32 levels deep.
        std::uint32_t stack[64] = {0};
        for (int size = 1; size > 0;) {
            const Node& node = m_nodes[stack[--size]];
            if (!meets(node.m_box)) continue;
            if (!node.m_nCount) {
                stack[size++] = node.m_nFirst + 1;
                stack[size++] = node.m_nFirst;
            }
            for (std::uint32_t i = 0; i < node.m_nCount; ++i) {
                const Item& item = m_items[node.m_nFirst + i];
                if (meets(item.m_box) && !visit(item.m_nIndex)) return false;
            }
        }
        return true;
    }

private:
    struct Node {
        HlrBox m_box;
        /// The first item of a leaf; else the nearer child, which the other one follows.
        std::uint32_t m_nFirst = 0;
        /// Items of a leaf; 0 for other nodes.
        std::uint32_t m_nCount = 0;
    };

    void Build(std::size_t node, std::uint32_t first, std::uint32_t count);

    std::vector<Item> m_items;
    std::vector<Node> m_nodes;
};
