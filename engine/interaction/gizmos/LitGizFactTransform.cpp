/*
 * Makes the gizmos for a selection, an axis or a curve, and works out the frame where they stand.
 * CreateForSelection makes one gizmo for the whole set, placed by GetPivotFrame, or one for each
 * suitable object, placed at its own pivot. The command changes the remembered pivot of a set:
 * SetPivot fills the new state, Capture reads the former one from the factory, and Apply stores
 * the new one and refreshes the selection. Swap exchanges the two, so that Apply can also go back.
 */
#include "engine/interaction/gizmos/LitGizFactTransform.h"

#include "engine/geometry/math/LitCurve.h"
#include "engine/interaction/gizmos/LitGizRot.h"
#include "engine/interaction/gizmos/LitGizTrans.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"

#include <algorithm>

namespace {

bool TakesGizmo(CLitKAssyGroup* group) {
    const CLitActor* const actor = group->AsActor();
    return !group->IsCameraActor() && !group->IsGround() &&
           !(actor && (actor->Is2dOverlay() || actor->IsSelectionExcluded()));
}

/// In the world.
const CLitFrame& GetOwnPivot(const CLitKAssyGroup& group) {
    // An attached frame takes precedence over the object's own.
    const CLitFrame* const pivot = group.GetWorldLocation().FindAttachedFrame();
    return pivot ? *pivot : group.GetWorldFrame();
}

CLitFrame ComputeBoxPivot(const CLitModifiableSet& objects) {
    CLitBBox box;
    for (const LitRef<CLitModifiable>& object : objects)
        if (auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get()))
            box.Merge(group->GetWorldBound());
    CLitFrame frame;
    // An empty box has no centre; the frame then keeps its default origin.
    if (!box.isEmpty()) frame.SetOrigin(box.GetCenter());
    return frame;
}

} // namespace

void CLitSelPivot::SetObjectsFromList(const std::vector<CLitKAssyGroup*>& objects) {
    m_objects.clear();
    for (CLitKAssyGroup* const object : objects)
        if (object) m_objects.emplace(object);
}

// The factory

CLitGizFactTransform* CLitGizFactTransform::Clone() const {
    auto* const copy = new CLitGizFactTransform(nullptr);
    copy->CopyFrom(*this);
    return copy;
}

void CLitGizFactTransform::CopyFrom(const CLitGizmoFactory& other) {
    CLitGizmoFactory::CopyFrom(other);
    if (const auto* const options = dynamic_cast<const LitGizmoOptions*>(&other))
        LitGizmoOptions::operator=(*options);
}

LitRef<CLitGizmo> CLitGizFactTransform::CreateGizmo(const CLitFrame& frame, bool feature) {
    LitRef<CLitGizTransform> gizmo;
    if (m_eKind == LitGizmoKind::LIT_ROTATION)
        gizmo = LitMake<CLitGizRot>(*this);
    else
        gizmo = LitMake<CLitGizTrans>(*this);
    gizmo->SetGizmoFrame(frame);
    gizmo->m_bFeature = feature;
    return gizmo;
}

std::vector<LitRef<CLitGizmo>> CLitGizFactTransform::CreateForSelection(const Groups& selected) {
    // One suitable object is enough. In a shared gizmo the others still count, as the whole
    // selection is the key under which its pivot is looked up.
    if (!m_pSelectionManager || std::ranges::none_of(selected, TakesGizmo)) return {};
    if (!m_bPerObject && selected.size() > 1) {
        CLitSelPivot all;
        all.SetObjectsFromList(selected);
        return {CreateGizmo(GetPivotFrame(all.m_objects), false)};
    }
    std::vector<LitRef<CLitGizmo>> gizmos;
    for (CLitKAssyGroup* const group : selected) {
        if (!TakesGizmo(group)) continue;
        const CLitKAssyGroup* const parent = m_bParentAxes ? group->GetFrameParent() : nullptr;
        // The parent gives the axes, but the origin is the object's own pivot, so the gizmo stays
        // on the object.
        CLitFrame frame = GetOwnPivot(parent ? *parent : *group);
        frame.SetOrigin(GetOwnPivot(*group).GetOrigin());
        gizmos.push_back(CreateGizmo(frame, false));
    }
    return gizmos;
}

LitRef<CLitGizmo> CLitGizFactTransform::CreateForAxis(const CLitAxis& axis) {
    CLitFrame frame;
    frame.SetFromOriginAndZAxis(axis.GetOrigin(), axis.GetDirection());
    return CreateGizmo(frame, true);
}

// The gizmo's Z axis is the axis of an arc, or the direction of a line.
LitRef<CLitGizmo> CLitGizFactTransform::CreateForCurve(CLitKAssyGroup& object,
                                                       const CLitCurve& curve) {
    CLitFrame frame = curve.GetFrame();
    // Y becomes X cross Z, so that the new Z axis is the old X axis. With the standard axes, the
    // new Y is (0, -1, 0), and (0, 0, 1) cross (0, -1, 0) gives (1, 0, 0).
    if (!dynamic_cast<const CLitArc*>(&curve))
        frame = {frame.GetOrigin(), frame.GetZAxis(), frame.GetXAxis().cross(frame.GetZAxis())};
    frame.ApplyMatrix(object.GetWorldFrame().GetMatrix());
    return CreateGizmo(frame, true);
}

CLitFrame CLitGizFactTransform::GetPivotFrame(const CLitModifiableSet& objects) const {
    if (objects.size() == 1)
        if (const auto* const only = dynamic_cast<CLitKAssyGroup*>(objects.begin()->get()))
            return GetOwnPivot(*only);
    // The sets must be equal: a pivot kept for two objects isn't found for three that include
    // them.
    const auto known = std::ranges::find(m_lstPivots, objects, &CLitSelPivot::m_objects);
    return known != m_lstPivots.end() ? known->m_frame : ComputeBoxPivot(objects);
}

void CLitGizFactTransform::StorePivot(const CLitSelPivot& pivot) {
    if (pivot.m_objects.size() == 1) return;
    // The former entry goes first, so a set stands in the list once, and storing it again makes it
    // the latest. With room for 30, storing a 31st set drops the one stored longest ago.
    m_lstPivots.remove_if(
        [&](const CLitSelPivot& known) { return known.m_objects == pivot.m_objects; });
    m_lstPivots.push_front(pivot);
    if (m_lstPivots.size() > m_nMaxPivots) m_lstPivots.pop_back();
}

// The command

void CLitCmdChangeSelPivot::SetPivot(const std::vector<CLitKAssyGroup*>& objects,
                                     const CLitFrame& frame) {
    m_new.SetObjectsFromList(objects);
    m_new.m_frame = frame;
}

CLitGizFactTransform* CLitCmdChangeSelPivot::GetFactory() const {
    return m_pSelectionManager
               ? dynamic_cast<CLitGizFactTransform*>(m_pSelectionManager->GetConstraintServer())
               : nullptr;
}

bool CLitCmdChangeSelPivot::Apply() {
    // There is nothing to remember, so this succeeds even without a factory.
    if (m_new.m_objects.empty()) return true;
    CLitGizFactTransform* const factory = GetFactory();
    if (!factory) return false;
    factory->StorePivot(m_new);
    m_pSelectionManager->RefreshSelection();
    return true;
}

bool CLitCmdChangeSelPivot::Swap() {
    std::swap(m_old, m_new);
    return true;
}

void CLitCmdChangeSelPivot::Capture() {
    // Needs the objects from SetPivot, and must come before Apply, after which the factory would
    // answer with the new pivot.
    if (const CLitGizFactTransform* const factory = GetFactory())
        m_old = {m_new.m_objects, factory->GetPivotFrame(m_new.m_objects)};
}
