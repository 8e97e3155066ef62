#pragma once

#include "engine/geometry/mesh/LitPlane.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <vector>

class CLitActor;
class CLitCamera;
class CLitFrame;
class CLitViewportManager;

/// What the renderer asks of a cutting plane, which implements it. What lies above the plane, where
/// the Z axis of its frame points to, is seen, unless it keeps the front.
class LitIClipPlane {
public:
    virtual bool IsClipping() const = 0;
    virtual CLitFrame GetClipFrame() const = 0;
    /// The plane turns around when it would cut away what the viewer looks at.
    virtual bool FacesCamera() const = 0;
    /// Leaves other objects alone.
    virtual bool Cuts(const CLitActor& actor) const = 0;
    /// Opacity of what lies above the plane, and of what lies below.
    /// @{
    virtual std::uint8_t GetBackAlpha() const = 0;
    virtual std::uint8_t GetFrontAlpha() const = 0;
    /// @}
    /// What the first plane that cuts decides for all, this one decides like the other. It is a
    /// step to undo.
    virtual void DecideLike(const LitIClipPlane& other) = 0;
    /// The part whose filled section holds the point of the plane; null where there is none.
    virtual CLitActor* FindCutPart(const sglVec3f& point) const = 0;
    /// Of a part with a face in the plane, where it lies: 1 above the plane, -1 below it; 0 for
    /// others.
    virtual int GetSide(const CLitActor& part) const = 0;
    /// As a section of the part has to take its faces in the plane.
    CLitPlane::Face GetCutFace(const CLitActor& part) const {
        return GetSide(part) < 0 ? CLitPlane::Face::LIT_BELOW : CLitPlane::Face::LIT_ABOVE;
    }

    /// The list of actors that the plane is limited to. Removing returns false for others.
    /// @{
    virtual void AddActor(CLitActor* actor) = 0;
    virtual bool RemoveActor(CLitActor* actor) = 0;
    /// @}

    /// A plane that was seen until this one was made in its place.
    struct Replaced {
        CLitActor* m_pPlane;
        /// Also in the animation, not only in the view that was shown.
        bool m_bAtRest;
    };
    /// For those that have been deleted since stand the ones that they had replaced.
    virtual std::vector<Replaced> GetReplaced() const = 0;

protected:
    ~LitIClipPlane() = default;
};

/// Of the displayed planes those that cut now, in the order of the tree, as many as there is room
/// for: each is an OpenGL clip plane by its place here.
std::vector<LitIClipPlane*> LitGetClipPlanes(const CLitViewportManager& viewports);

/// Into the space that is kept.
sglVec3f LitGetKeptNormal(const LitIClipPlane& plane, const CLitCamera* camera);

/// Whether the part has a face in the plane, and lies in the space that is cut away.
bool LitIsCutAtFace(const LitIClipPlane& plane, const CLitActor& part, const CLitCamera* camera);

/// So far in front of a plane through that point the parts end that it cuts. OpenGL computes with
/// floats: without a margin it cuts holes into a face that lies in the plane.
double LitGetClipMargin(const sglVec3f& origin, const CLitCamera* camera);
