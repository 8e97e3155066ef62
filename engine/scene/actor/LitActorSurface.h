#pragma once

#include "engine/scene/actor/LitActor.h"

class CLitPropertySet;

/// What texture settings and the outline width overwrite in an actor's geometry, and no property
/// tells: the texture layers and coordinates and the line widths that it came with, and that it was
/// shared with other actors. A command keeps it for its undo.
class CLitActor::Surface {
public:
    /// Setting these values may change it.
    static bool IsChangedBy(const CLitPropertySet& values);

    /// Saves the actor's present surface; doesn't hold the actor.
    explicit Surface(CLitActor& actor);
    Surface(const Surface&) = delete;
    Surface& operator=(const Surface&) = delete;
    ~Surface();

    /// After the properties have their former values again.
    void Restore() const;

    std::size_t GetMemoryUsage() const;

private:
    struct Face;
    struct Source;

    void ShareAgain() const;

    CLitActor& m_actor;
    /// One a drawable.
    std::vector<Face> m_faces;
    /// Null unless the geometry has texture layers and other users.
    std::unique_ptr<Source> m_source;
    QString m_defaultMapPath;
};
