/*
 * Carries the settings that drawables consult while they draw, and leads them to the viewport's
 * renderer. The viewport pointer isn't owned, so GetRenderer and GetPixelRatio go through
 * GetViewport, which checks it against the set of live viewports first.
 */
#include "engine/viewport/LitDC.h"

#include "engine/viewport/LitViewport.h"

#include <chrono>

CLitDC::CLitDC(const CLitDC& other) : CLitObject(other) { Assign(other); }

CLitDC& CLitDC::Assign(const CLitDC& other) {
    m_pViewport = other.m_pViewport;
    m_nPass = other.m_nPass;
    m_nHiddenEdges = other.m_nHiddenEdges;
    m_bLines = other.m_bLines;
    m_nWidthFactor = other.m_nWidthFactor;
    m_nStartTime = other.m_nStartTime;
    return *this;
}

CLitDC& CLitDC::GetCurrent() {
    static LitValue<CLitDC> current;
    return *current;
}

CLitViewport* CLitDC::GetViewport() const {
    // Looks the pointer up by address alone, so one whose viewport has gone isn't dereferenced.
    return GetLiveViewports().contains(m_pViewport) ? m_pViewport : nullptr;
}

float CLitDC::GetPixelRatio() const {
    const CLitViewport* const viewport = GetViewport();
    return viewport ? float(viewport->GetPixelRatio()) : 1;
}

CLitRenderer* CLitDC::GetRenderer() const {
    const CLitViewport* const viewport = GetViewport();
    return viewport ? &viewport->GetRenderer() : nullptr;
}

std::set<const CLitViewport*>& CLitDC::GetLiveViewports() {
    static std::set<const CLitViewport*> viewports;
    return viewports;
}

void CLitDC::StartClock() {
    using namespace std::chrono;
    // Keeps the low 32 bits: the stamp wraps about every 49.7 days.
    m_nStartTime = static_cast<std::uint32_t>(
        duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void CLitDC::ReleaseLastObject() {
    if (!m_heldObjects.empty()) m_heldObjects.pop_back();
}

void CLitDC::ReleaseObjects() {
    // Pops one by one, since clearing a vector promises no order.
    while (!m_heldObjects.empty())
        ReleaseLastObject();
}
