/*
 * Finds out whether an object is hit by drawing it in OpenGL's selection mode, and keeps its
 * anchors by id in a map that is made with the first of them. The functions for world coordinates
 * set the matrix, bring the ray into the sensor's frame and call the virtual ones, whose versions
 * here end in Select. Each anchor added points back to its sensor, and that pointer is cleared
 * when the anchor is removed.
 */
#include "engine/scene/anchors/LitSensor.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/tree/LitModifiable.h"
#include "platform/Cursors.h"

#include <QGuiApplication>

#include <GL/gl.h>

namespace {

constexpr int HAND_CURSOR = 11020;

} // namespace

CLitSensor::CLitSensor() = default;

// Anchors may be held by others too and outlive the sensor, so their pointers to it have to be
// cleared.
CLitSensor::~CLitSensor() { RemoveAllAnchors(); }

std::size_t CLitSensor::GetMemoryUsage() const {
    return CLitDraw::GetMemoryUsage() + GetAnchorCount() * sizeof(CLitAnchor3D);
}

// Everything counts as one name. The matrix is that of the sensor's own coordinates.
bool CLitSensor::Select(CLitDC* dc) {
    glDisable(GL_LINE_SMOOTH);
    glRenderMode(GL_SELECT);
    glInitNames();
    glPushName(1);
    GetBound();
    DrawContent(dc);
    if (m_anchors) {
        glPushMatrix();
        // The anchors are drawn in world coordinates, so the sensor's own frame is taken out of
        // the matrix first.
        glMultMatrixf(GetWorldFrame().GetInverseMatrix().data());
        for (const auto& [id, anchor] : *m_anchors)
            anchor->Draw(dc);
        glPopMatrix();
    }
    // Going back to GL_RENDER answers the number of hits. It is negative when the selection buffer
    // was too small, which counts as a miss.
    return glRenderMode(GL_RENDER) > 0;
}

double CLitSensor::PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis*) {
    if (!buffer || !Select(dc)) return -1.0;
    // The record's second word is its least depth.
    return buffer[1] / 2147483647.0;
}

bool CLitSensor::HitTest(CLitDC* dc, const CLitAxis*) { return Select(dc); }

double CLitSensor::PickDepthInFrame(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) {
    const CLitAxis local = ray ? GetWorldFrame().AxisToLocal(*ray) : CLitAxis();
    // Needs the glPopMatrix below on every way out, so there must be no return in between.
    PushWorldMatrix();
    const double depth = PickDepth(dc, buffer, ray ? &local : nullptr);
    glPopMatrix();
    return depth;
}

bool CLitSensor::HitTestInFrame(CLitDC* dc, const CLitAxis* ray) {
    const CLitAxis local = ray ? GetWorldFrame().AxisToLocal(*ray) : CLitAxis();
    PushWorldMatrix();
    const bool hit = HitTest(dc, ray ? &local : nullptr);
    glPopMatrix();
    return hit;
}

void CLitSensor::SetHoverCursor() { platform::showCursor(HAND_CURSOR); }

bool CLitSensor::AddAnchor(CLitAnchor* anchor) {
    if (!anchor) return false;
    if (!m_anchors) m_anchors = std::make_unique<std::map<std::int32_t, LitRef<CLitAnchor>>>();
    if (!m_anchors->emplace(anchor->m_nId, anchor).second) return false;
    anchor->m_pSensor = this;
    if (anchor->GetOwner() == this) anchor->SetOwner(anchor->GetOwnerHandle()->GetTarget());
    return true;
}

bool CLitSensor::RemoveAnchor(CLitAnchor* anchor) {
    if (!anchor || !m_anchors) return false;
    const auto entry = m_anchors->find(anchor->m_nId);
    if (entry == m_anchors->end()) return false;
    // The entry is found by its id and need not be the object passed in. Its pointer is cleared
    // before erase, which may drop the last reference, and only while it still names this sensor.
    if (entry->second->m_pSensor == this) entry->second->m_pSensor = nullptr;
    m_anchors->erase(entry);
    return true;
}

bool CLitSensor::AddAnchors(const std::vector<CLitAnchor*>& anchors) {
    bool added = false;
    for (CLitAnchor* anchor : anchors)
        added |= AddAnchor(anchor);
    return added;
}

void CLitSensor::RemoveAllAnchors() {
    for (const auto& [id, anchor] : GetAnchorMap())
        if (anchor->m_pSensor == this) anchor->m_pSensor = nullptr;
    m_anchors.reset();
}

CLitAnchor* CLitSensor::FindAnchor(std::int32_t id) const {
    const auto& anchors = GetAnchorMap();
    const auto entry = anchors.find(id);
    return entry == anchors.end() ? nullptr : entry->second.get();
}

const std::map<std::int32_t, LitRef<CLitAnchor>>& CLitSensor::GetAnchorMap() const {
    // One empty map serves all sensors without anchors, so a reference can be answered without
    // making a map.
    static const std::map<std::int32_t, LitRef<CLitAnchor>> none;
    return m_anchors ? *m_anchors : none;
}

void CLitSensor::GetAnchors(std::vector<CLitAnchor*>& list) const {
    for (const auto& [id, anchor] : GetAnchorMap())
        list.push_back(anchor.get());
}

void CLitSensor::CollectAnchors(std::set<CLitAnchor*>& set) const {
    for (const auto& [id, anchor] : GetAnchorMap())
        set.insert(anchor.get());
}

void CLitSensor::DrawAnchors(CLitDC* dc) {
    // The keyboard itself is asked, so Alt counts even before its key event has been handled.
    if (!m_anchors || QGuiApplication::queryKeyboardModifiers() & Qt::AltModifier) return;
    for (const auto& [id, anchor] : *m_anchors)
        if (anchor->m_bDraggable) anchor->Draw(dc);
}
