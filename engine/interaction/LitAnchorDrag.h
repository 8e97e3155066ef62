#pragma once

#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyGroup.h"

#include <QPoint>

/// A handle that follows the pointer. Its group gets moved copies of it, to show meanwhile and to
/// take over in the end.
class LitAnchorDrag {
public:
    /// Tells the group that the drag begins.
    LitAnchorDrag(CLitKAssyGroup& group, CLitAnchor& anchor, const QPoint& start);

    CLitKAssyGroup& GetGroup() const { return *m_group; }
    /// The group's own; null when it has dropped it.
    CLitAnchor* GetAnchor() const { return m_group->FindAnchor(m_original->m_nId); }

    void Move(CLitViewport& viewport, const QPoint& point);
    /// A mere click leaves the handle where it is.
    void Finish(CLitViewport& viewport, const QPoint& point);
    void Cancel();

private:
    LitRef<CLitAnchor> MakeMovedCopy(CLitViewport& viewport, const QPoint& point) const;
    sglVec3f Snap(CLitViewport& viewport, const QPoint& point, const sglVec3f& place) const;
    void PutBack();

    LitRef<CLitKAssyGroup> m_group;
    LitRef<CLitAnchor> m_original;
    QPoint m_start;
};
