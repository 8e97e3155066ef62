#pragma once

#include <vector>

class CLitActor;
class CLitRenderer;
class LitIClipPlane;

/// For passes that see the scene from elsewhere, such as shadows and the mirror image: while it
/// lives, the cutting planes that take something away are loaded as clip planes, in the world as
/// the current matrix shows it.
class LitCutAway {
public:
    /// The clip plane that cutting planes leave free.
    static constexpr unsigned SPARE_PLANE = 3;

    explicit LitCutAway(const CLitRenderer& renderer);
    ~LitCutAway();
    LitCutAway(const LitCutAway&) = delete;
    LitCutAway& operator=(const LitCutAway&) = delete;

    /// Of the viewport's cutting planes, those that take something away.
    static std::vector<const LitIClipPlane*> FindPlanes(const CLitRenderer& renderer);
    bool IsEmpty() const { return m_planes.empty(); }
    /// Enables the planes that cut the actor and disables the others; null is cut by none.
    void ClipAs(const CLitActor* actor) const;

private:
    const std::vector<const LitIClipPlane*> m_planes;
};
