#pragma once

class sglLight;

/// An actor that lights the scene.
class LitILight {
public:
    /// Null while it has none.
    virtual sglLight* GetSceneLight() const = 0;

protected:
    ~LitILight() = default;
};
