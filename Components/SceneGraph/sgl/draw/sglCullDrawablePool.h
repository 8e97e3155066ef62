#pragma once

#include "sgl/draw/sglDrawItem.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <vector>

class sglFrameStats;
class sglStateCache;

/// What a cull pass found visible, in the order of drawing: first what hides things behind it,
/// grouped so that OpenGL's state changes little, then what must be drawn by its distance.
/// The storage is kept from pass to pass.
class sglCullDrawablePool {
public:
    /// Opaque drawables are grouped by their statelets of these types, the first type being the
    /// coarsest; within a group they keep the order of their coming. An empty list keeps it for
    /// all. By default they are grouped by transform.
    void setSortTypes(std::vector<int> types);

    void clear();
    void addGrouped(const sglDrawItem& item);
    /// `place` is the middle of the side that counts, in the coordinates of the eye: the far one
    /// from back to front, so that a part comes after the one that it lies in. The way to the side
    /// doesn't count: the order stays while one pans.
    void addByDistance(const sglDrawItem& item, bool backToFront, const sglVec3f& place);

    /// Puts everything into the order of drawing.
    void sort();
    /// The item that `draw` begins with; null when there is none.
    const sglDrawItem* getFirst() const;
    /// Sort first.
    void draw(sglStateCache& cache);
    /// Counts the items in the order of drawing; call it after that.
    void accumulateStatistics(sglFrameStats& stats) const;

private:
    struct GroupedItem : sglDrawItem {
        /// Where the item's first statelet to group by stands among its like.
        std::uintptr_t group;
        std::uint32_t order; ///< of its coming
    };
    struct DepthItem : sglDrawItem {
        bool isLast; ///< it comes after all others
        float distance;
        float size;          ///< squared, of its box
        float x, y;          ///< sideways, in the coordinates of the eye
        std::uint32_t order; ///< of its coming
    };

    bool isBefore(const GroupedItem& a, const GroupedItem& b) const;
    void sortBack();
    /// Returns whether it was drawn.
    static bool drawUnlessHidden(const sglDrawItem& item, sglStateCache& cache);

    std::vector<int> m_sortTypes;
    std::vector<GroupedItem> m_grouped;
    std::vector<DepthItem> m_front; ///< nearest first
    std::vector<DepthItem> m_back;  ///< farthest first
    bool m_groupedSorted = true;
    bool m_depthSorted = true;
    /// Items that the last drawing left out, because nothing of their boxes was to be seen.
    std::size_t m_numOccluded = 0;
};

namespace sgl {

/// Off, a cull pass drops what is drawn grouped or what is drawn by distance. The renderer uses
/// them to draw the two in passes of their own.
extern bool s_draw_unsorted;
extern bool s_draw_sorted;

/// Asked every few drawables; true stops the drawing. Null when nothing limits it.
extern bool (*s_draw_interrupt_test)();

/// Called between the grouped drawables and those in order of distance.
extern void (*s_after_unsorted_hook)(void* data);
extern void* s_after_unsorted_hook_data;

} // namespace sgl
