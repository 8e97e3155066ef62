/*
 * Holds what lenses have in common: their position, and whether they are on. GetModifiers offers
 * the latter as a property bound to ApplyEnabled, AppendEnabled puts the same property into a map,
 * and SetEnabled makes the change and brings the viewport into line.
 */
#include "engine/viewport/LitInspector.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"

void CLitInspector::SetPosition(const QPointF& position, bool redraw) {
    m_position = position;
    if (redraw && m_pViewport) m_pViewport->Redraw();
}

void CLitInspector::GetModifiers(CLitModifierList& list, bool) {
    const auto enabled = LitMake<CLitProp<bool>>(u"Inspector.Enabled");
    enabled->SetValue(m_bEnabled);
    list.push_back(LitBind<&CLitInspector::ApplyEnabled>(this, enabled));
}

// Name and type must both match; otherwise the value stays untouched.
bool CLitInspector::MoveStoredValue(CLitProperty& value, const sglMatrixf& place) {
    const QString& name = value.GetName();
    auto* const point = dynamic_cast<CLitPropVect*>(&value);
    auto* const camera = dynamic_cast<CLitPropFrame*>(&value);
    auto* const distance = dynamic_cast<CLitPropNumerical<double>*>(&value);
    if (point && (name == u"Digger.COIPos" || name == u"Panel2d.Digger.PosCOI")) {
        point->SetValue(CLitFrame::TransformPoint(place, point->GetValue()));
    } else if (camera && name == u"Panel2d.Digger.CameraFrame") {
        CLitFrame frame = camera->GetValue();
        // The matrix may scale the camera's axes too, so the frame is stored without scale.
        frame.ApplyMatrix(place);
        camera->SetValue(frame.CopyWithoutScale());
    } else if (distance && (name == u"Panel2d.Digger.Near" || name == u"Panel2d.Digger.Far")) {
        // Distances take only the scale, read from the length of the third column: a place that
        // doubles sizes turns 10 into 20.
        distance->SetValue(distance->GetValue() * place.column(2).length());
    } else {
        return false;
    }
    return true;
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
