/*
 * Hands lights that are on and within reach of the view to the cull traversal's light processor,
 * and writes their values into OpenGL lights. A light's reach is its bounding sphere, whose radius
 * stays -1 where no finite reach is worked out. Setters that change the reach mark the bound
 * dirty, and computeBound derives it again later. Each apply and copyTo calls the one of its base
 * class first and then adds its own values.
 */
#include "sgl/nodes/sglLight.h"

#include "sgl/draw/sglCull.h"

#include <cmath>
#include <numbers>

#include <GL/gl.h>

namespace {

// Goes by the last computed bound, so a light that was moved is judged by its former reach until
// its bound has been updated. The current matrix is passed along, because the light holds its
// position or direction without any transform.
template <typename T>
void cullLight(sglLight& light, sglCull<T>& traverser, unsigned planeMask) {
    if (!light.isOn()) return;
    // A light out of reach is left out even while nothing else is culled.
    if (planeMask && !light.getLastBound().testPolytope(traverser.getFrustum(), planeMask)) return;
    traverser.getLightProcessor().addLight(sglMatrixf(traverser.getTransform().getMatrix()),
                                           &light);
}

} // namespace

void sglLight::print(std::ostream& stream, const std::string& indent) const {
    sglNode::print(stream, indent);
    stream << indent << "light " << (m_on ? "enabled" : "disabled") << '\n'
           << indent << "ambient:  " << ambient << '\n'
           << indent << "diffuse:  " << diffuse << '\n'
           << indent << "specular: " << specular << '\n';
}

void sglLight::cull(sglCull<double>& traverser, unsigned planeMask) {
    cullLight(*this, traverser, planeMask);
}

void sglLight::cull(sglCull<float>& traverser, unsigned planeMask) {
    cullLight(*this, traverser, planeMask);
}

void sglLight::apply(unsigned light) const {
    glLightfv(light, GL_AMBIENT, ambient.data());
    glLightfv(light, GL_DIFFUSE, diffuse.data());
    glLightfv(light, GL_SPECULAR, specular.data());
    // The OpenGL light may have been a spot before.
    glLightf(light, GL_SPOT_CUTOFF, 180);
}

void sglLight::copyTo(sglLight& destination, unsigned mode) const {
    sglNode::copyTo(destination, mode);
    // sglNode::copyTo hands over static bounds only, so a dynamic one is passed on here.
    if (m_boundMode == eDYNAMIC) destination.setBound(&m_bound, eDYNAMIC);
    destination.m_on = m_on;
    destination.ambient = ambient;
    destination.diffuse = diffuse;
    destination.specular = specular;
}

void sglDirectionalLight::print(std::ostream& stream, const std::string& indent) const {
    sglLight::print(stream, indent);
    stream << indent << "direction: " << m_direction.x << ", " << m_direction.y << ", "
           << m_direction.z << '\n';
}

sglDirectionalLight* sglDirectionalLight::clone(unsigned mode) const {
    auto* copy = new sglDirectionalLight;
    copyTo(*copy, mode);
    return copy;
}

// Doesn't depend on the direction, which is why setDirection marks nothing dirty.
void sglDirectionalLight::computeBound() {
    m_bound = sglSphereBound<float>({}, -1);
    m_dirty &= ~SGL_DIRTY_BOUND;
}

void sglDirectionalLight::apply(unsigned light) const {
    sglLight::apply(light);
    // With w at 0, OpenGL takes the vector as a direction instead of a point.
    glLightfv(light, GL_POSITION, m_direction.data());
}

void sglDirectionalLight::setDirection(const sglVec3f& direction) {
    m_direction = {direction.x, direction.y, direction.z, 0};
    m_direction.normalize();
}

void sglDirectionalLight::copyTo(sglDirectionalLight& destination, unsigned mode) const {
    sglLight::copyTo(destination, mode);
    destination.setDirection(m_direction.xyz());
}

void sglPositionalLight::print(std::ostream& stream, const std::string& indent) const {
    sglLight::print(stream, indent);
    stream << indent << "position: " << m_position.x << ", " << m_position.y << ", " << m_position.z
           << '\n'
           << indent << "attenuation (c,l,q): " << m_attenuation.x << ", " << m_attenuation.y
           << ", " << m_attenuation.z << '\n'
           << indent << "falloff: " << getFalloff() << '\n';
}

sglPositionalLight* sglPositionalLight::clone(unsigned mode) const {
    auto* copy = new sglPositionalLight;
    copyTo(*copy, mode);
    return copy;
}

// Solves quadratic t^2 + linear t + constant = reciprocal for the larger t. With attenuation 1, 0,
// 1 and a falloff of 0.2 the reciprocal is 5, the discriminant 16 and the reach 4 / 2 = 2; indeed
// 1 + 2 * 2 = 5.
void sglPositionalLight::computeBound() {
    m_dirty &= ~SGL_DIRTY_BOUND;
    m_bound = sglSphereBound<float>(m_position.xyz(), -1);
    // Where constant + linear t + quadratic t^2 reaches the reciprocal of the falloff.
    const auto [constant, linear, quadratic] = m_attenuation;
    // Guards the division below. The radius then stays -1, as with the default attenuation of 1,
    // 0, 0, which doesn't weaken with distance.
    if (quadratic == 0) return;
    const float discriminant = linear * linear - 4 * quadratic * (constant - m_reciprocalFalloff);
    // No real solution, as with 6, 0, 1 against 5, where the discriminant is -4. Written as a
    // negation so that NaN returns too.
    if (!(discriminant > 0)) return;
    const float reach = (std::sqrt(discriminant) - linear) / (2 * quadratic);
    // Both solutions can be negative: 6, 3, 1 against 5 gives a discriminant of 5 and a reach of
    // about -0.38, and the radius stays -1.
    if (reach > 0) m_bound.radius = reach;
}

void sglPositionalLight::apply(unsigned light) const {
    sglLight::apply(light);
    glLightfv(light, GL_POSITION, m_position.data());
    glLightf(light, GL_CONSTANT_ATTENUATION, m_attenuation.x);
    glLightf(light, GL_LINEAR_ATTENUATION, m_attenuation.y);
    glLightf(light, GL_QUADRATIC_ATTENUATION, m_attenuation.z);
}

void sglPositionalLight::setPosition(const sglVec3f& position) {
    // A w of 1 makes it a point for OpenGL.
    m_position = {position.x, position.y, position.z, 1};
    setDirty(SGL_DIRTY_BOUND);
}

// Each coefficient is judged alone: -1, 0.5, 0 on top of 1, 0, 0 gives 1, 0.5, 0. The bound is
// marked only when a value really changed.
void sglPositionalLight::setAttenuation(float constant, float linear, float quadratic) {
    const sglVec3f former = m_attenuation;
    if (constant >= 0) m_attenuation.x = constant;
    if (linear >= 0) m_attenuation.y = linear;
    if (quadratic >= 0) m_attenuation.z = quadratic;
    if (m_attenuation != former && m_boundMode == eDYNAMIC) setDirty(SGL_DIRTY_BOUND);
}

void sglPositionalLight::setFalloff(float falloff) {
    // The negated comparison turns away NaN along with 0 and negative values, so the reciprocal is
    // never a division by 0.
    if (!(falloff > 0) || falloff == getFalloff()) return;
    m_reciprocalFalloff = 1 / falloff;
    setDirty(SGL_DIRTY_BOUND);
}

void sglPositionalLight::copyTo(sglPositionalLight& destination, unsigned mode) const {
    sglLight::copyTo(destination, mode);
    // setPosition marks the copy's bound dirty, so a dynamic copy computes its own instead of
    // keeping the one sglLight::copyTo passed on.
    destination.setPosition(getPosition());
    destination.setAttenuation(m_attenuation.x, m_attenuation.y, m_attenuation.z);
    destination.setFalloff(getFalloff());
}

void sglSpotLight::print(std::ostream& stream, const std::string& indent) const {
    sglPositionalLight::print(stream, indent);
    stream << indent << "spot direction: " << m_direction << '\n'
           << indent << "exponent: " << m_exponent << '\n'
           << indent << "cutoff: " << m_cutoff << '\n';
}

sglSpotLight* sglSpotLight::clone(unsigned mode) const {
    auto* copy = new sglSpotLight;
    copyTo(*copy, mode);
    return copy;
}

void sglSpotLight::apply(unsigned light) const {
    // Must come first: sglLight::apply sets the cutoff to 180, which would wipe out the cone set
    // below.
    sglPositionalLight::apply(light);
    glLightfv(light, GL_SPOT_DIRECTION, m_direction.data());
    glLightf(light, GL_SPOT_EXPONENT, m_exponent);
    // OpenGL wants degrees: a cutoff of pi / 2 becomes 90.
    glLightf(light, GL_SPOT_CUTOFF, m_cutoff * 180 / std::numbers::pi_v<float>);
}

void sglSpotLight::setDirection(const sglVec3f& direction) {
    // A zero vector has no direction to normalize, so the former one is kept. The bound is that of
    // a positional light, a full sphere, and needs no update when the cone turns.
    if (direction.dot(direction) > 0) m_direction = direction.normalized();
}

void sglSpotLight::setExponent(float exponent) {
    if (exponent >= 0) m_exponent = exponent;
}

void sglSpotLight::setCutoff(float cutoff) {
    // Values outside the range are ignored, not clamped; the upper end matches the 90 degrees that
    // OpenGL allows for a cone.
    if (cutoff >= 0 && cutoff <= std::numbers::pi_v<float> / 2) m_cutoff = cutoff;
}

void sglSpotLight::copyTo(sglSpotLight& destination, unsigned mode) const {
    sglPositionalLight::copyTo(destination, mode);
    destination.setDirection(m_direction);
    destination.setCutoff(m_cutoff);
    destination.setExponent(m_exponent);
}
