/*
 * Builds a tree of boxes over the items by halving them along the axis where they are most spread
 * out, down to leaves of at most eight. Nodes refer to their children and items by index, and two
 * sibling nodes lie side by side, which is what Walk relies on.
 */
#include "engine/vectorize/hiddenlines/LitHlrBoxTree.h"

#include <span>

HlrBoxTree::HlrBoxTree(std::vector<Item> items) : m_items(std::move(items)) {
    if (m_items.empty()) return;
    m_nodes.resize(1);
    Build(0, 0, std::uint32_t(m_items.size()));
    m_nodes.shrink_to_fit();
}

void HlrBoxTree::Build(std::size_t node, std::uint32_t first, std::uint32_t count) {
    constexpr std::uint32_t LEAF_SIZE = 8;
    const std::span<Item> items = std::span(m_items).subspan(first, count);
    HlrBox all, centers;
    sglVec3d sizes;
    for (const Item& item : items) {
        all.Add(item.m_box.m_low);
        all.Add(item.m_box.m_high);
        centers.Add(item.m_box.m_low + item.m_box.m_high);
        sizes += sglVec3d(item.m_box.m_high - item.m_box.m_low);
    }
    if (count <= LEAF_SIZE) {
        m_nodes[node] = {all, first, count};
        return;
    }

    // Depth has another unit than the picture plane: each spread is measured in item sizes.
    const auto getSpread = [&](int axis) {
        const double spread = centers.m_high[axis] - centers.m_low[axis];
        return spread > 0 ? spread / (sizes[axis] + spread) : 0;
    };
    const int axis = std::ranges::max({0, 1, 2}, {}, getSpread);
    const std::uint32_t half = count / 2;
    std::ranges::nth_element(items, items.begin() + half, {}, [axis](const Item& item) {
        return item.m_box.m_low[axis] + item.m_box.m_high[axis];
    });

    // Indices stay good when the resize moves the nodes; a reference to this node would not.
    const std::size_t child = m_nodes.size();
    m_nodes[node] = {all, std::uint32_t(child), 0};
    m_nodes.resize(child + 2);
    Build(child, first, half);
    Build(child + 1, first + half, count - half);
    // Puts the nearer child, with the higher z, first. The swapped nodes take their own links
    // along, so their subtrees stay whole.
    if (m_nodes[child].m_box.m_high.z < m_nodes[child + 1].m_box.m_high.z)
        std::swap(m_nodes[child], m_nodes[child + 1]);
}
