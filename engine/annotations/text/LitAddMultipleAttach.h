#pragma once

#include "Fennix/object/LitRef.h"

#include <cstdint>

class CLitActor;
class CLitAnchor;
class QPoint;

/// Adds points to a text with several leaders and removes them, each in one step to undo. A member
/// of the text; without a document it does nothing.
class CLitAddMultipleAttach {
public:
    explicit CLitAddMultipleAttach(CLitActor& text);
    ~CLitAddMultipleAttach();
    CLitAddMultipleAttach(const CLitAddMultipleAttach&) = delete;
    CLitAddMultipleAttach& operator=(const CLitAddMultipleAttach&) = delete;

    /// Gives the text the anchor under the next id, for the moment, and has the selection manager
    /// drag it from the pixel. The text cancels when that drag ends, and adds what has become of
    /// it.
    void BeginAdding(const LitRef<CLitAnchor>& anchor, const QPoint& pixel);
    bool IsAdding() const { return bool(m_provisional); }
    void CancelAdding();

    /// A copy of the anchor.
    void AddAttachPoint(const CLitAnchor& anchor);
    /// The target anchor and the handles of the leader stay.
    static bool CanRemove(std::int32_t id);
    /// With its animation.
    void RemoveAttachPoint(std::int32_t id);

private:
    CLitActor& m_text;
    LitRef<CLitAnchor> m_provisional;
};
