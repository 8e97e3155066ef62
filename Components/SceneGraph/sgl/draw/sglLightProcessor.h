#pragma once

#include "sgl/base/sglObject.h"
#include "sgl/sglMatrix.h"

#include <vector>

class sglLight;

/// Gets the lights that a cull pass meets and sets them up for OpenGL before the scene is drawn.
class sglLightProcessor : public sglObject {
public:
    virtual void clear() = 0;
    /// The matrix takes the light's coordinates to those of the eye.
    virtual void addLight(const sglMatrixf& modelView, const sglLight* light) = 0;
    virtual std::size_t getNumLights() const = 0;
    virtual void apply() = 0;
};

/// The lights met first get the driver's lights; what is beyond their number stays dark.
class sglDefaultLightProcessor : public sglLightProcessor {
public:
    void clear() override { m_lights.clear(); }
    void addLight(const sglMatrixf& modelView, const sglLight* light) override;
    std::size_t getNumLights() const override { return m_lights.size(); }
    void apply() override;

private:
    struct Entry {
        sglMatrixf modelView;
        const sglLight* light;
    };
    std::vector<Entry> m_lights;
};
