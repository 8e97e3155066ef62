#pragma once

class CLitActor;
class CLitFrame;

/// What the renderer asks of a cutting plane, which implements it. What lies above the plane, where
/// the Z axis of its frame points to, is seen.
class LitIClipPlane {
public:
    virtual bool IsClipping() const = 0;
    virtual CLitFrame GetClipFrame() const = 0;
    /// The plane turns around when it would cut away what the viewer looks at.
    virtual bool FacesCamera() const = 0;
    /// Leaves other objects alone.
    virtual bool Cuts(const CLitActor& actor) const = 0;

protected:
    ~LitIClipPlane() = default;
};
