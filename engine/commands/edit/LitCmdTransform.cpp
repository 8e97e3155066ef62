/*
 * Turns a movement of objects into new values of their location property, which the base class
 * applies as a map of properties. Both setters work out each object's place in the world, move it
 * there and convert it back to the object's own coordinates; they differ in whether the matrix
 * refers to the world or to each object's pivot. When whole objects move, LitTakeAlong then gets
 * the finished map. Apply refreshes the selection once the values are in place.
 */
#include "engine/commands/edit/LitCmdTransform.h"

#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/forms/LitXml.h"

static const LitCommandRegistrar s_cmdTransformRegistrar("CLitCmdTransform", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdTransform(&core));
});

CLitCmdTransform::CLitCmdTransform(CLitVornic* core)
    : CLitCmdChangePropertyMap(core ? core->GetPropertyManager() : nullptr), m_pVornic(core) {}

CLitFrame CLitCmdTransform::GetAxes(const CLitFrame& pivot) {
    CLitFrame axes = pivot.CopyOrthonormalized();
    if (!CLitFrame::IsMirrored(pivot.GetMatrix())) return axes;
    // Turning one axis round changes the handedness, while the axes stay at right angles and keep
    // their length.
    sglMatrixf matrix = axes.GetMatrix();
    matrix.setColumn(1, -matrix.column(1));
    axes.SetMatrix(matrix);
    return axes;
}

static LitRef<CLitPropLocation> MakeMovedPlace(const CLitKAssyGroup& object,
                                               const sglMatrixf& matrix,
                                               const CLitCmdTransform::Options& options) {
    CLitLocation location = object.GetWorldLocation();
    // The given pivot is in world coordinates before the move, so it has to be set before the
    // matrix is applied.
    if (options.m_pPivot && !object.IsLinked()) location.SetAttachedFrameCopy(*options.m_pPivot);
    if (options.m_bPivotOnly)
        location.GetAttachedFrame().ApplyMatrix(matrix);
    else
        location.ApplyMatrix(matrix);
    location = object.LocationToLocal(location);
    // The conversion has replaced the whole location, so the flag is set after it.
    location.SetFlag(options.m_nFlag);
    const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
    property->SetValue(location);
    return property;
}

void CLitCmdTransform::SetFromWorldMatrix(const Groups& objects, const sglMatrixf& matrix,
                                          const Options& options) {
    for (CLitKAssyGroup* const object : objects)
        GetMap().SetProperty(object, MakeMovedPlace(*object, matrix, options));
    if (!options.m_bPivotOnly) LitTakeAlong(GetMap());
}

void CLitCmdTransform::SetFromLocalMatrix(const Groups& objects, const sglMatrixf& matrix,
                                          const Options& options) {
    for (CLitKAssyGroup* const object : objects) {
        const CLitFrame pivot =
            GetAxes(CLitLocation(object->GetWorldLocation()).GetAttachedFrame());
        // Takes a point into the pivot's coordinates, moves it there and takes it back. With a
        // pivot at x = 10, parallel to the world, and half a turn around z, a point at x = 12
        // becomes 2, then -2, then 8, while the pivot stays at 10.
        const sglMatrixf movement = pivot.GetMatrix() * matrix * pivot.GetInverseMatrix();
        GetMap().SetProperty(object, MakeMovedPlace(*object, movement, options));
    }
    if (!options.m_bPivotOnly) LitTakeAlong(GetMap());
}

bool CLitCmdTransform::Apply() {
    if (!CLitCmdChangePropertyMap::Apply()) return false;
    CLitKSelectionManager* const selection = m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (selection) selection->RefreshSelection();
    return true;
}

void CLitCmdTransform::SaveXml(const platform::XmlElement& parent) const {
    CLitCmdChangePropertyMap::SaveXml(XmlAppendElement(parent, "CLitCmdTransform"));
}

// SaveXml puts the element of the base class inside one of its own, so reading goes one level down
// first.
void CLitCmdTransform::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) {
    CLitCmdChangePropertyMap::LoadXml(element.firstChild(), server);
}
