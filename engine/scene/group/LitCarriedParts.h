#pragma once

#include "sgl/nodes/sglTransform.h"

#include <vector>

class CLitActor;
class CLitAssyNode;
class CLitKAssyGroup;

/// The children of a group that has moved, lined up for the next move.
///
/// For most of them a move means two matrices: they are plain parts without children, whom nobody
/// observes, each under a transform of its own. Moving ten thousand takes as long as fetching them
/// from memory, so what doesn't change is kept here, side by side, and little of a part is touched.
/// A part that changes in any other way says so (CLitKAssyGroup::StopBeingCarried); the group drops
/// the whole when children come or go.
class LitCarriedParts {
public:
    explicit LitCarriedParts(const CLitKAssyGroup& group);

    /// Places these parts by the group's world matrix, as their ApplyPendingChanges would, and
    /// appends them to `carried`; the other children are appended to `others`.
    void Carry(const sglMatrixf& above, std::vector<const CLitAssyNode*>& carried,
               std::vector<CLitAssyNode*>& others);

    std::size_t GetMemoryUsage() const { return m_children.capacity() * sizeof(Child); }

private:
    struct Child {
        CLitAssyNode* m_pNode;
        /// Null for a child that is no plain part.
        CLitActor* m_pPart;
        /// As they were when the part was taken up.
        /// @{
        sglRef<sglTransform<float>> m_transform = {};
        const sglNode* m_pGeode = nullptr;
        sglMatrixf m_local = {};
        bool m_bMirrored = false;
        /// @}
    };

    static void Prefetch(const Child& child);
    static bool IsCarried(const Child& child);
    static bool TakeUp(Child& child);

    std::vector<Child> m_children;
};
