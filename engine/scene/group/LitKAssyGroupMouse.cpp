#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"

bool CLitKAssyGroup::IsActorSensor(CLitSensor* sensor) {
    const auto* const group = dynamic_cast<CLitKAssyGroup*>(sensor);
    return group && group->IsActor();
}

bool CLitKAssyGroup::OnMouseDown(CLitViewport*, const QPoint& point) {
    CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (!selections) return false;
    const std::optional<sglVec3f> hit = selections->UnprojectScreenPoint(point);
    selections->SetDragPoint(hit ? *hit : GetWorldBound().GetCenter());

    // A selection is dragged as a whole, a group outside it alone.
    const CLitSelection& selection = *selections->GetSelection();
    if (!MovesWithMechanism() || (selection.GetCount() > 1 && selection.Contains(this)))
        return false;
    GetKinematicManager()->SetGrabPoint(this,
                                        GetWorldFrame().PointToLocal(selections->GetDragPoint()));
    Send(&CLitIObsActor::OnDragStart, this);
    return true;
}

sglVec3f CLitKAssyGroup::GetDragVector(const QPoint& from, const QPoint& to) const {
    CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager();
    if (!selections) return {};
    return selections->UnprojectOnDragPlane(to) - selections->UnprojectOnDragPlane(from);
}

LitRef<CLitPropLocation> CLitKAssyGroup::MakeDraggedLocation(const sglVec3f& vector) const {
    CLitFrame frame = m_worldLocation.GetFrame();
    frame.Translate(vector);
    CLitLocation location = m_worldLocation;
    location.SetFrame(frame, true);
    return MakeLocationProperty(LocationToLocal(location));
}

bool CLitKAssyGroup::MovesWithMechanism() const {
    const CLitKinematicManager* const kinematics = GetKinematicManager();
    return m_bLinked && kinematics && kinematics->IsFreeDragging();
}

void CLitKAssyGroup::OnMouseMove(CLitViewport*, const QPoint& previous, const QPoint& current) {
    if (!m_pVornic) return;
    const sglVec3f vector = GetDragVector(previous, current);
    CLitKinematicManager* const kinematics = GetKinematicManager();
    if (kinematics && kinematics->IsFreeDragging() && kinematics->IsRebuildRequested())
        kinematics->RebuildKinematics();
    if (MovesWithMechanism()) {
        const auto movement = sglMatrixf::translation(vector);
        kinematics->DragLinkedGroup(this, movement);
        kinematics->PropagateDrag(this, movement, kinematics->CollectDragChain(this));
    } else {
        SetLocation(MakeDraggedLocation(vector).get());
    }
    Send(&CLitIObsActor::OnDragMove, this);
}

void CLitKAssyGroup::OnMouseUp(CLitViewport*, const QPoint& previous, const QPoint& release,
                               CLitPropertyMap* changes) {
    if (m_pVornic && changes && !MovesWithMechanism()) {
        const auto set = LitMake<CLitPropertySet>();
        set->SetProperty(MakeDraggedLocation(GetDragVector(previous, release)));
        changes->AddObjectSet(this, set);
    }
    Send(&CLitIObsActor::OnDragEnd, this);
}

void CLitKAssyGroup::OnClick(CLitViewport*, const QPoint&) { Send(&CLitIObsActor::OnClick, this); }

void CLitKAssyGroup::SetHoverCursor() {
    if (!m_pVornic || IsSpecialActor() || MovesWithMechanism()) CLitSensor::SetHoverCursor();
}

void CLitKAssyGroup::AppendMoveModifiers(CLitModifierList& list) {
    list.push_back(MakeDragLocationModifier());
}

void CLitKAssyGroup::AppendDragModifiers(CLitModifierList& list) {
    if (m_pVornic) list.push_back(MakeDragLocationModifier());
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeDragLocationModifier() {
    if (IsSpecialActor()) return MakeLocationModifier();
    const CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (!selections || !MovesWithMechanism()) return nullptr;
    const CLitSelection& selection = *selections->GetSelection();
    const bool alone =
        selection.IsEmpty() || (selection.GetCount() == 1 && selection.Contains(this));
    return alone ? MakeLocationModifier() : nullptr;
}
