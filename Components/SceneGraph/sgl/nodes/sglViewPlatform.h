#pragma once

#include "sgl/nodes/sglCamera.h"
#include "sgl/nodes/sglNode.h"

/// Carries a camera: where it hangs in the graph is where the view looks from.
class sglViewPlatform : public sglNode {
public:
    explicit sglViewPlatform(sglCamera* camera);

    void print(std::ostream& stream, const std::string& indent) const override;
    void cull(sglCull<double>&, unsigned) override {}
    void cull(sglCull<float>&, unsigned) override {}
    /// The copy shares the camera.
    sglViewPlatform* clone(unsigned mode) const override;
    void computeBound() override;

    sglCamera* getCamera() const { return m_camera.get(); }

    /// Looks along y with z up, instead of along -z with y up.
    bool isRotated() const { return m_rotated; }
    void setRotated(bool rotated) { m_rotated = rotated; }

    /// Takes the coordinates of the graph's root to those of the eye.
    void getViewMatrix(sglMatrixf& matrix) const;
    void getViewMatrix(sglMatrixd& matrix) const;

private:
    sglRef<sglCamera> m_camera;
    bool m_rotated = false;
};
