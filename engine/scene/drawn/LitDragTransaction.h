#pragma once

#include "Fennix/object/LitRef.h"

#include <QStringView>

#include <cstdint>
#include <initializer_list>
#include <vector>

class CLitActor;
class CLitPropertyMap;
class CLitPropertySet;

/// Makes a drag one undoable step. The actor changes its live values while the mouse moves; the
/// transaction remembers what they were, and in the end puts them back before a command sets the
/// new ones, since a command takes the live values for the state to undo to.
///
/// A member of the actor. It covers the actor's saved anchors and the properties named at the
/// start, which are restored through their setters in the order in which the actor lists them.
class LitDragTransaction {
public:
    explicit LitDragTransaction(CLitActor& actor);
    ~LitDragTransaction();
    LitDragTransaction(const LitDragTransaction&) = delete;
    LitDragTransaction& operator=(const LitDragTransaction&) = delete;

    /// A drag that never ended is forgotten. Keys that the actor lacks are ignored.
    void Begin(std::initializer_list<QStringView> keys = {});
    /// Covers every saved property.
    void BeginAll();
    bool IsActive() const { return bool(m_before); }

    /// Puts the values back as the drag found them, and goes on. All of these do nothing unless the
    /// transaction is active.
    void Restore();
    /// Restores and ends.
    void Cancel();
    /// Adds the values that have changed to the map, then cancels. For OnMouseUp, whose caller
    /// makes the command.
    void CommitTo(CLitPropertyMap& changes);
    /// The same into a command of its own in the document's history; none when nothing changed.
    void Commit();

private:
    void TakeBefore();
    /// Current values of the covered properties that differ from the saved ones.
    LitRef<CLitPropertySet> CollectChanges() const;

    CLitActor& m_actor;
    // Ascending.
    std::vector<std::int32_t> m_ids;
    LitRef<CLitPropertySet> m_before;
};
