#include "engine/viewport/LitInspector.h"

#include "engine/viewport/LitMouse.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitProp.h"

void CLitInspector::SetPosition(const QPoint& position, bool redraw) {
    m_position = position;
    if (redraw && m_pViewport) m_pViewport->Redraw();
}

bool CLitInspector::OnMouseMove(const LitMouse& mouse) {
    if (!m_bPositionLocked) m_position = mouse.m_point;
    Draw(true, true);
    return true;
}

bool CLitInspector::OnLButtonDown(const LitMouse&) {
    m_bPositionLocked = !m_bPositionLocked;
    return true;
}

void CLitInspector::GetModifiers(CLitModifierList& list, bool) {
    const auto enabled = LitMake<CLitProp<bool>>(u"Inspector.Enabled");
    enabled->SetValue(m_bEnabled);
    list.push_back(LitBind<&CLitInspector::SetEnabled>(this, enabled));
}

void CLitInspector::SetEnabled(CLitProp<bool>* property) {
    if (!property) return;
    const bool on = property->GetValue();
    // Views and animations bring the lens with them.
    if (on && m_pViewport && m_pViewport->GetInspector() != this) m_pViewport->SetInspector(this);
    m_bEnabled = on;
}
