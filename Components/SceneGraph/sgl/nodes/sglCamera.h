#pragma once

#include "sgl/base/sglFrustum.h"
#include "sgl/base/sglObject.h"
#include "sgl/sglVec.h"

/// A projection and the volume it shows, in the coordinates of the eye, which looks along -z.
class sglCamera : public sglObject {
public:
    void print(std::ostream& stream, const std::string& indent) const override;
    /// Makes the projection OpenGL's; the projection matrix stays selected.
    virtual void apply() const = 0;

    double getNear() const { return m_near; }
    double getFar() const { return m_far; }
    /// Without planes after a window that can't be seen through.
    const sglFrustum<double>& getFrustum() const { return m_frustum; }

protected:
    double m_near = 0.1;
    double m_far = 1000;
    sglFrustum<double> m_frustum;
};

/// Where a view's projection plane ends, on the near plane.
struct sglWindow {
    double left, right, bottom, top;
};

class sglPerspectiveCamera : public sglCamera {
public:
    struct Perspective {
        double fieldOfView = 0; ///< in radians, vertical in a wide window
        double aspect = 4.0 / 3;
        double near = 0.1;
        double far = 1000;
        /// In windows with a smaller aspect the field of view counts horizontally.
        double aspectThreshold = 1;
        double zoom = 1;
        /// Moves the window by fractions of its size, to the right and down.
        sglVec2f shift{};
    };

    /// 45 degrees high, 4 to 3 wide.
    sglPerspectiveCamera();

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply() const override;

    /// False, with nothing changed, for values that give no view; also false when the volume
    /// is flat.
    bool setPerspective(const Perspective& perspective);
    /// What was set last; false when that was a window.
    bool getPerspective(Perspective& perspective) const;
    bool setFrustum(const sglWindow& window, double near, double far);
    const sglWindow& getWindow() const { return m_window; }

private:
    bool buildFrustum(const char* reporter);

    bool m_explicitFrustum = false;
    sglWindow m_window;
    double m_horizontalFieldOfView;
    Perspective m_perspective;
};

class sglOrthographicCamera : public sglCamera {
public:
    /// Shows what lies within 10 units of the axis.
    sglOrthographicCamera();

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply() const override;

    bool setOrtho(const sglWindow& window, double near, double far);
    const sglWindow& getWindow() const { return m_window; }

private:
    sglWindow m_window{-10, 10, -10, 10};
};
