#pragma once

#include <vector>

/// A tree of captions, for lists with groups.
template <class T>
struct CLitNode {
    T name;
    std::vector<CLitNode> children;
    /// A group even without children.
    bool isGroup = false;
};
