/*
 * Offers a group's location and its scale along three axes as modifiers. SetLocation writes the
 * location directly and marks what depends on it, whereas a scale is turned into a new location
 * and applied through a property map command. The scale has no field of its own: it is read from
 * the location and written back into it.
 */
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitCmp.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <array>

std::int32_t CLitKAssyGroup::GetLocationId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    return s_nId;
}

LitRef<CLitPropLocation> CLitKAssyGroup::MakeLocationProperty(const CLitLocation& location) {
    const auto property = LitMake<CLitPropLocation>(GetLocationId());
    property->SetValue(location);
    property->SetLabelId(11021);
    return property;
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeLocationModifier() {
    return LitBind<&CLitKAssyGroup::SetLocation>(this, MakeLocationProperty(m_location));
}

// An equal location ends here, which spares the node, the cutting planes and the bounds above from
// being marked for nothing.
void CLitKAssyGroup::SetLocation(CLitPropLocation* property) {
    if (!property || property->GetValue() == m_location) return;
    m_location = property->GetValue();
    SetDirty(LIT_NODE_LOCATION);
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (scene) scene->MarkCuttingPlanesDirty();
    InvalidateBoundsAbove();
}

// Leaves m_location untouched and builds a changed copy, which reaches the group through the
// command below.
void CLitKAssyGroup::SetScale(int axis, CLitPropNumerical<float>* property) {
    if (!property || !m_pVornic) return;
    const CLitCmp<float>& comparator = CLitCmp<float>::Default();
    sglMatrixf matrix = m_location.GetFrame().GetMatrix();
    const float present = m_location.GetSignedScale()[axis];
    const float wanted = property->GetValue();
    // An axis without length has no direction to stretch.
    if (comparator.IsZero(wanted) || comparator.IsZero(present) ||
        comparator.IsEqual(wanted, present))
        return;
    // Stretches one column by the ratio of the scales. From 2 to -3 the factor is -1.5, so the
    // column becomes 3 long and points the other way.
    matrix.setColumn(axis, matrix.column(axis) * (wanted / present));
    CLitFrame frame = m_location.GetFrame();
    frame.SetMatrix(matrix);
    CLitLocation location = m_location;
    location.SetFrame(frame, false);
    // A matrix shows that it is mirrored, but not along which axis, so that is kept as a bit for
    // each axis. A change of sign flips one: for axis 1, mask 001 becomes 011.
    if ((wanted < 0) != (present < 0))
        location.SetMirroredAxes(std::uint8_t(m_location.GetMirroredAxes() ^ (1 << axis)));

    const auto command = LitMake<CLitKCmdChangePropertyMap>(m_pVornic);
    command->GetMap().SetProperty(this, MakeLocationProperty(location));
    // Runs on the filled map before the command is applied, so that whatever it adds belongs to
    // the same change.
    LitTakeAlong(command->GetMap());
    command->Apply();
}

// A bound setter receives just the property, so every axis needs a method of its own.
void CLitKAssyGroup::SetScaleX(CLitPropNumerical<float>* property) { SetScale(0, property); }
void CLitKAssyGroup::SetScaleY(CLitPropNumerical<float>* property) { SetScale(1, property); }
void CLitKAssyGroup::SetScaleZ(CLitPropNumerical<float>* property) { SetScale(2, property); }

// The axis must be 0 to 2, as it indexes the ids and the scale. The property isn't saved or
// animated; the location already contains the scale.
LitRef<CLitPropNumerical<float>> CLitKAssyGroup::MakeScaleProperty(int axis) const {
    static const std::array<std::int32_t, 3> s_ids = {
        CLitPropIDServer::Instance().GetID(u"Scale.X"),
        CLitPropIDServer::Instance().GetID(u"Scale.Y"),
        CLitPropIDServer::Instance().GetID(u"Scale.Z")};
    const auto property = LitMake<CLitPropNumerical<float>>(s_ids[std::size_t(axis)]);
    property->SetValue(m_location.GetSignedScale()[axis]);
    property->SetPlainUnit(LitPlainUnit::Share);
    property->SetLabelId(11341 + axis);
    property->SetSave(false);
    property->SetAnimatable(false);
    property->SetGroup(15);
    property->SetOrder(std::uint16_t(15 + axis));
    return property;
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeScaleXModifier() {
    return LitBind<&CLitKAssyGroup::SetScaleX>(this, MakeScaleProperty(0));
}
LitRef<CLitIModifier> CLitKAssyGroup::MakeScaleYModifier() {
    return LitBind<&CLitKAssyGroup::SetScaleY>(this, MakeScaleProperty(1));
}
LitRef<CLitIModifier> CLitKAssyGroup::MakeScaleZModifier() {
    return LitBind<&CLitKAssyGroup::SetScaleZ>(this, MakeScaleProperty(2));
}
