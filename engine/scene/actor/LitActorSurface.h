#pragma once

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/tree/LitUntold.h"

/// What texture settings and the outline width overwrite in an actor's geometry, and no property
/// tells: the texture layers and coordinates and the line widths that it came with, and that it was
/// shared with other actors.
class CLitActor::Surface final : public LitUntold {
public:
    explicit Surface(CLitActor& actor);
    ~Surface() override;

    bool IsPresent() const override;
    void Restore() override;
    std::size_t GetMemoryUsage() const override;

private:
    struct Face;
    struct Source;

    bool IsShared() const;
    void ShareAgain() const;

    CLitActor& m_actor;
    /// One a drawable.
    std::vector<Face> m_faces;
    /// Null unless the geometry has texture layers and other users.
    std::unique_ptr<Source> m_source;
    QString m_defaultMapPath;
};
