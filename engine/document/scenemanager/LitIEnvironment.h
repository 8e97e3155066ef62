#pragma once

#include "engine/geometry/math/LitFrame.h"

class CLitActorGround;

/// The ground of a document and its settings, as the scene manager knows them; the renderer's
/// environment implements it.
class CLitIEnvironment : public virtual CLitObject {
public:
    virtual CLitActorGround* GetGround() const = 0;
    /// The ground as an object of the document.
    virtual CLitObject* GetGroundObject() const = 0;
    virtual bool IsGroundVisible() const = 0;
    /// Its Z axis is the normal.
    virtual CLitFrame GetGroundFrame() const = 0;
    /// Moves and sizes it, in its own coordinates, as far as its settings allow; true when it
    /// changed.
    virtual bool FitGround(float size, const sglVec3f& point) = 0;
    /// In its own coordinates.
    virtual void DrawGround() = 0;

    virtual bool IsGroundGridOn() const = 0;
    virtual void SetGroundGrid(bool on) = 0;
    /// Shadows and reflections are off while the ground is hidden.
    virtual bool AreGroundShadowsOn() const = 0;
    virtual void SetGroundShadows(bool on) = 0;
    virtual std::uint32_t GetGroundShadowPasses() const = 0;
    virtual void SetGroundShadowPasses(std::uint32_t passes) = 0;
    virtual bool IsGroundReflectOn() const = 0;
    virtual void SetGroundReflect(bool on) = 0;
    virtual float GetGroundReflectOpacity() const = 0;
    virtual void SetGroundReflectOpacity(float opacity) = 0;
    virtual bool IsGroundReflectBlurOn() const = 0;
    virtual QString GetGroundTexture() const = 0;
    virtual void SetGroundTexture(const QString& path) = 0;
    virtual float GetGroundAlpha() const = 0;
    virtual void SetGroundAlpha(float alpha) = 0;
};
