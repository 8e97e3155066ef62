#pragma once

#include "sgl/nodes/sglNode.h"

/// Leaf that lights the scene. A light that is on and reaches into the view is handed to the light
/// processor of the cull traversal, which later gives it an OpenGL light.
class sglLight : public sglNode {
public:
    void print(std::ostream& stream, const std::string& indent) const override;
    void cull(sglCull<double>& traverser, unsigned planeMask) override;
    void cull(sglCull<float>& traverser, unsigned planeMask) override;
    sglLight* clone(unsigned mode) const override = 0;

    /// Sets up an OpenGL light (GL_LIGHT0 and on); positions are in the current matrix.
    virtual void apply(unsigned light) const;

    bool isOn() const { return m_on; }
    void setOn(bool on) { m_on = on; }

    void copyTo(sglLight& destination, unsigned mode) const;

    sglVec4f ambient{0, 0, 0, 1};
    sglVec4f diffuse{1, 1, 1, 1};
    sglVec4f specular{1, 1, 1, 1};

protected:
    sglLight() = default;

private:
    bool m_on = true;
};

/// Light from infinitely far away.
class sglDirectionalLight : public sglLight {
public:
    void print(std::ostream& stream, const std::string& indent) const override;
    sglDirectionalLight* clone(unsigned mode) const override;
    void computeBound() override;
    void apply(unsigned light) const override;

    /// From the scene towards the light; w is 0.
    const sglVec4f& getDirection() const { return m_direction; }
    void setDirection(const sglVec3f& direction);

    void copyTo(sglDirectionalLight& destination, unsigned mode) const;

private:
    sglVec4f m_direction{0, 0, 1, 0};
};

/// Light from a point. Its bound ends where the attenuation makes it too weak to see.
class sglPositionalLight : public sglLight {
public:
    void print(std::ostream& stream, const std::string& indent) const override;
    sglPositionalLight* clone(unsigned mode) const override;
    void computeBound() override;
    void apply(unsigned light) const override;

    sglVec3f getPosition() const { return m_position.xyz(); }
    void setPosition(const sglVec3f& position);

    /// Constant, linear and quadratic coefficients; negative ones are ignored.
    const sglVec3f& getAttenuation() const { return m_attenuation; }
    void setAttenuation(float constant, float linear, float quadratic);

    /// The share of its intensity at which the light's reach ends; must be above 0.
    float getFalloff() const { return 1 / m_reciprocalFalloff; }
    void setFalloff(float falloff);

    void copyTo(sglPositionalLight& destination, unsigned mode) const;

private:
    sglVec4f m_position{0, 0, 0, 1};
    sglVec3f m_attenuation{1, 0, 0};
    float m_reciprocalFalloff = 5;
};

/// Positional light that shines into a cone.
class sglSpotLight : public sglPositionalLight {
public:
    void print(std::ostream& stream, const std::string& indent) const override;
    sglSpotLight* clone(unsigned mode) const override;
    void apply(unsigned light) const override;

    const sglVec3f& getDirection() const { return m_direction; }
    void setDirection(const sglVec3f& direction);

    /// How fast the light fades from the axis of the cone to its rim.
    float getExponent() const { return m_exponent; }
    void setExponent(float exponent);

    /// Half the angle of the cone, in radians, from 0 to a right angle.
    float getCutoff() const { return m_cutoff; }
    void setCutoff(float cutoff);

    void copyTo(sglSpotLight& destination, unsigned mode) const;

private:
    sglVec3f m_direction{0, 0, -1};
    float m_exponent = 0;
    float m_cutoff = 1.5707964f;
};
