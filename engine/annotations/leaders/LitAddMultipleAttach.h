#pragma once

#include "sgl/sglVec.h"

#include <cstdint>
#include <optional>

class CLitActor;
class CLitAnchor;
class QPoint;

/// Adds and removes the further leaders of a text that may have several; each is one step to undo.
/// A member of the text, which decides when: a press on its second icon pulls a leader out, and a
/// leader that is dropped there goes.
class CLitAddMultipleAttach {
public:
    explicit CLitAddMultipleAttach(CLitActor& actor) : m_actor(actor) {}
    CLitAddMultipleAttach(const CLitAddMultipleAttach&) = delete;
    CLitAddMultipleAttach& operator=(const CLitAddMultipleAttach&) = delete;

    /// Gives the text a new free anchor at `origin` (in the world; in pixels for a 2D text) and
    /// lets the pointer, which is at `press`, drag it. The document doesn't have it until it is
    /// committed. Null without a document, and while another one is being added.
    CLitAnchor* AddAttachPoint(const sglVec3f& origin, const QPoint& press);
    /// The anchor is the one that is being added.
    bool IsAdding(const CLitAnchor& anchor) const;
    /// For the end of its drag: records the anchor as it was dropped.
    void CommitAttachPoint(const CLitAnchor& dropped);
    /// For a drag that is aborted: takes the new anchor away again, if there is one.
    void CancelAttachPoint();

    /// Removes the text's anchor of that id, with its keys. False for the first leader and for the
    /// handles of a leader's bends, which stay.
    bool RemoveAttachPoint(const CLitAnchor& anchor);

private:
    CLitActor& m_actor;
    std::optional<std::int32_t> m_addedId;
};
