#include "engine/viewport/LitInspector.h"

#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitProp.h"

void CLitInspector::SetPosition(const QPointF& position, bool redraw) {
    m_position = position;
    if (redraw && m_pViewport) m_pViewport->Redraw();
}

void CLitInspector::GetModifiers(CLitModifierList& list, bool) {
    const auto enabled = LitMake<CLitProp<bool>>(u"Inspector.Enabled");
    enabled->SetValue(m_bEnabled);
    list.push_back(LitBind<&CLitInspector::ApplyEnabled>(this, enabled));
}

void CLitInspector::AppendEnabled(CLitPropertyMap& map, bool on) {
    const auto enabled = LitMake<CLitProp<bool>>(u"Inspector.Enabled");
    enabled->SetValue(on);
    map.SetProperty(this, enabled);
}

void CLitInspector::ApplyEnabled(CLitProp<bool>* property) {
    if (property) SetEnabled(property->GetValue());
}

void CLitInspector::SetEnabled(bool on) {
    m_bEnabled = on;
    // Undo takes the lens away without asking the viewport.
    if (!m_bEnabled) ReleaseTarget(true);
    // Views and animations bring the lens with them.
    if (m_bEnabled && m_pViewport && m_pViewport->GetInspector() != this)
        m_pViewport->SetInspector(this);
}
