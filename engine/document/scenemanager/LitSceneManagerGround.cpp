/*
 * Passes the ground settings through to the environment, which is where they live; the scene
 * manager holds nothing but the reference to it. Without an environment the getters answer with
 * null, false, 0 or an empty string. The setters then do nothing, and the value isn't kept for an
 * environment that comes later.
 */
#include "engine/document/scenemanager/LitSceneManager.h"

// The new environment is stored before RegisterGround runs, so that GetEnvironmentActor already
// answers for it. Null is accepted and takes the environment away; RegisterGround runs then, too.
void CLitSceneManager::SetEnvironment(const LitRef<CLitIEnvironment>& environment) {
    m_environment = environment;
    RegisterGround();
}

// Null has two possible sources: no environment, or one that returns no ground.
CLitActorGround* CLitSceneManager::GetEnvironmentActor() const {
    return m_environment ? m_environment->GetGround() : nullptr;
}

bool CLitSceneManager::IsGroundGridOn() const {
    return m_environment && m_environment->IsGroundGridOn();
}

bool CLitSceneManager::AreGroundShadowsOn() const {
    return m_environment && m_environment->AreGroundShadowsOn();
}

std::uint32_t CLitSceneManager::GetGroundShadowPasses() const {
    return m_environment ? m_environment->GetGroundShadowPasses() : 0;
}

bool CLitSceneManager::IsGroundReflectOn() const {
    return m_environment && m_environment->IsGroundReflectOn();
}

// A result of 0 can mean full transparency or no environment at all. Callers that must tell them
// apart have to check the environment.
float CLitSceneManager::GetGroundReflectOpacity() const {
    return m_environment ? m_environment->GetGroundReflectOpacity() : 0;
}

bool CLitSceneManager::IsGroundReflectBlurOn() const {
    return m_environment && m_environment->IsGroundReflectBlurOn();
}

QString CLitSceneManager::GetGroundTexture() const {
    return m_environment ? m_environment->GetGroundTexture() : QString();
}

float CLitSceneManager::GetGroundAlpha() const {
    return m_environment ? m_environment->GetGroundAlpha() : 0;
}

void CLitSceneManager::SetGroundGrid(bool on) {
    if (m_environment) m_environment->SetGroundGrid(on);
}

void CLitSceneManager::SetGroundShadows(bool on) {
    if (m_environment) m_environment->SetGroundShadows(on);
}

void CLitSceneManager::SetGroundShadowPasses(std::uint32_t passes) {
    if (m_environment) m_environment->SetGroundShadowPasses(passes);
}

void CLitSceneManager::SetGroundReflect(bool on) {
    if (m_environment) m_environment->SetGroundReflect(on);
}

void CLitSceneManager::SetGroundReflectOpacity(float opacity) {
    if (m_environment) m_environment->SetGroundReflectOpacity(opacity);
}

void CLitSceneManager::SetGroundTexture(const QString& path) {
    if (m_environment) m_environment->SetGroundTexture(path);
}

void CLitSceneManager::SetGroundAlpha(float alpha) {
    if (m_environment) m_environment->SetGroundAlpha(alpha);
}
