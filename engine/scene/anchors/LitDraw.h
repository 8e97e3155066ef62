#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitLocation.h"

class CLitDC;
class CLitMaterial;

/// Something with a place in space that draws itself with OpenGL. Its local coordinates are those
/// of the space it is placed in; what has no parent is placed in the world.
class CLitDraw : public virtual CLitObject {
public:
    CLitDraw();
    ~CLitDraw() override;

    std::size_t GetMemoryUsage() const override;

    /// Placement. The attached frame moves along with the frame.
    /// @{
    const CLitLocation& GetLocalLocation() const { return m_location; }
    const CLitFrame& GetLocalFrame() const { return m_location.GetFrame(); }
    virtual void SetLocalFrame(const CLitFrame& frame);
    virtual void SetLocalAttachedFrame(const CLitFrame& frame);
    virtual void SetLocalLocation(const CLitLocation& location);
    virtual void SetWorldFrame(const CLitFrame& frame) { SetLocalFrame(frame); }
    virtual const CLitFrame& GetWorldFrame() const { return m_location.GetFrame(); }
    virtual void SetWorldAttachedFrame(const CLitFrame& frame) { SetLocalAttachedFrame(frame); }
    virtual CLitFrame& GetWorldAttachedFrame() { return m_location.GetAttachedFrame(); }
    virtual void SetWorldLocation(const CLitLocation& location) { SetLocalLocation(location); }
    virtual const CLitLocation& GetWorldLocation() const { return m_location; }
    /// @}

    /// Between the world and the space that the object is placed in
    /// @{
    virtual CLitFrame FrameToLocal(const CLitFrame& frame) const { return frame; }
    virtual CLitLocation LocationToLocal(const CLitLocation& location) const { return location; }
    virtual sglVec3f PointToLocal(const sglVec3f& point) const { return point; }
    virtual sglVec3f VectorToLocal(const sglVec3f& vector) const { return vector; }
    virtual CLitFrame FrameToWorld(const CLitFrame& frame) const { return frame; }
    virtual CLitLocation LocationToWorld(const CLitLocation& location) const { return location; }
    virtual sglVec3f PointToWorld(const sglVec3f& point) const { return point; }
    virtual sglVec3f VectorToWorld(const sglVec3f& vector) const { return vector; }
    /// @}

    /// Bound, in the object's own coordinates, computed when it is asked for
    /// @{
    virtual const CLitBBox& GetBound();
    virtual const CLitBBox& GetWorldBound() { return GetBound(); }
    /// The room that the object sweeps while it is animated.
    virtual CLitBBox GetAnimatedBound() { return GetTransformedBound(); }
    /// The bound in the space that the object is placed in.
    CLitBBox GetTransformedBound();
    /// To be called when data that the bound depends on has changed.
    void InvalidateBound() { m_bBoundValid = false; }
    bool IsBoundValid() const { return m_bBoundValid; }
    void UpdateBound();
    /// Annotations place themselves by their anchors, before the bound is computed.
    virtual void UpdateFromAnchors() {}
    /// @}

    /// Drawing
    /// @{
    virtual void Draw(CLitDC* dc);
    /// Draws in the object's own coordinates.
    virtual void DrawContent(CLitDC* dc) = 0;
    virtual void DrawAxes();
    /// The caller pops.
    void PushWorldMatrix() const { GetWorldFrame().PushGLMatrix(); }
    /// The colour around DrawContent; null for none.
    /// @{
    virtual void SetMaterial(const LitRef<CLitMaterial>& material);
    virtual CLitMaterial* GetMaterial() const;
    /// @}
    /// 0 living, 1 invisible, 2 ghostly
    /// @{
    virtual void SetVisibilityMode(std::int32_t mode) { m_nVisibilityMode = std::uint8_t(mode); }
    virtual std::int32_t GetVisibilityMode() const { return m_nVisibilityMode; }
    virtual bool IsVisible() const { return m_nVisibilityMode == 0 || m_nVisibilityMode == 2; }
    /// @}
    /// @}

    /// Picking doesn't look at the bound first.
    bool m_bPickWithoutBound = false;
    /// Throws shadows and glows.
    bool m_bInEffectPasses = true;
    /// The edge pass puts it among the opaque objects when it is one.
    bool m_bSortByOpacity = true;

protected:
    /// Fills m_bound.
    virtual void ComputeBound() = 0;

    CLitLocation m_location;
    CLitBBox m_bound;

private:
    bool m_bBoundValid = false;
    std::uint8_t m_nVisibilityMode = 0;
    LitRef<CLitMaterial> m_material;
};
