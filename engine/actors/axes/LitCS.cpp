/*
 * Implements a coordinate system that can be placed by values or by dragging its origin, and that
 * can be the scene's active one. Placement ends in the actor's local location. ApplyPendingChanges
 * then brings the drawable and the origin handle into line and tells the scene manager if the
 * active system has moved. The active state is held twice, in m_bEnabled and in the drawable, and
 * StoreCurrent sets both. SetEnabled asks for a change by a command, while SetCurrent records its
 * outcome.
 */
#include "engine/actors/axes/LitCS.h"

#include "engine/actors/axes/LitCmdChangeCurrentCS.h"
#include "engine/actors/axes/LitCSFactory.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitCopyComponents.h"
#include "engine/selection/LitQuery.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitUprightCamera.h"
#include "engine/views/LitQueryPicking.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropVect.h"

namespace {

const LitFactoryRegistrar<CLitCSFactoryOf<CLitCS, CLitDrawCS>> s_coordinateSystems{"CLitCS"};

/// Puts the frame on the part under the pointer; false when there is none.
bool SnapFrameToPart(CLitFrame& frame, const LitDraggedHandle& pointer) {
    // Tries three placements in turn. A vertex within reach moves the origin only, and so does a
    // hit without a usable normal. Otherwise the frame is also turned so that its z axis follows
    // the normal.
    CLitViewport& viewport = pointer.m_viewport;
    viewport.CatchUp();
    LitPick pick{{pointer.GetPixel(), Qt::NoButton, Qt::NoModifier},
                 viewport,
                 viewport.GetRenderer().GetDC()};
    FindPickedActor(pick, true);
    if (!pick.m_pActor) return false;
    const CLitIntersectResult& hit = pick.m_hit;
    // Compared with a distance between projected points: a sensitivity of 5 at a pixel ratio of 2
    // reaches 20.
    const double reach =
        2.0 * CLitPreferences::GetInstance().GetMouseSensitivity() * viewport.GetPixelRatio();
    // Normal cross x keeps the x axis as close to its former direction as the face allows: normal
    // (0, 0, 1) and x (1, 0, 0) give y (0, 1, 0). When x is parallel to the normal the product
    // vanishes, and the frame is built from the normal alone.
    const sglVec3f y = hit.m_vNormal.cross(frame.GetXAxis().normalized());
    constexpr float DEGENERATE = 1e-6f;
    if (hit.m_vNearestVertex.x != CLitIntersectResult::NOTHING &&
        (pointer.Project(hit.m_vNearestVertex) - pointer.Project(pointer.m_point)).length() <=
            reach) {
        frame.SetOrigin(hit.m_vNearestVertex);
    } else if (hit.m_vNormal.length() <= DEGENERATE) {
        frame.SetOrigin(hit.m_vSurfacePoint);
    } else {
        // The frame is rebuilt from directions below, and KeepScale needs it as it was before
        // that.
        const CLitFrame former(frame);
        if (y.length() > DEGENERATE)
            frame.SetFromYAndZAxes(hit.m_vSurfacePoint, y, hit.m_vNormal);
        else
            frame.SetFromOriginAndZAxis(hit.m_vSurfacePoint, hit.m_vNormal);
        KeepScale(frame, former);
    }
    return true;
}

} // namespace

CLitCS::CLitCS(CLitVornic* core) : CLitActor(core) {
    m_nTreeFlags = 6;
    m_bInEffectPasses = false;
    m_bPickWithoutBound = true;
    // Makes one line of length 1 along each axis. SetGeode hands the same lines to the drawable,
    // and GetRecognizedFeatures offers them for snapping.
    for (int axis = 0; axis < 3; ++axis) {
        sglVec3f direction;
        direction[axis] = 1;
        m_axisLines[axis] = LitMake<CLitLine>();
        m_axisLines[axis]->GetFrame().SetFromOriginAndXAxis({}, direction);
        m_axisLines[axis]->SetLength(1);
    }
}

// Defined here because the header only declares CLitLine, and destroying the references to the
// lines needs the whole type.
CLitCS::~CLitCS() = default;

CLitCS* CLitCS::Clone() const {
    auto* const copy = new CLitCS(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitCS::CopyFrom(const CLitModifiable& source) {
    const auto* const system = dynamic_cast<const CLitCS*>(&source);
    if (!system) return CLitActor::CopyFrom(source);
    // Before the properties are copied, so that the copy doesn't become the active one.
    m_bEnabled = system->m_bEnabled;
    CopyComponentsAndAnchors(*this, *system);
    CLitKAssyGroup::CopyFrom(source);
    // As m_bEnabled already equals the source's, copying the enabled property gives SetEnabled
    // nothing to do. Only after that is the copy marked as not current.
    StoreCurrent(false);
    SetLocalLocation(system->GetLocalLocation());
    if (GetDrawCS() && system->GetDrawCS())
        GetDrawCS()->m_displayedName = system->GetDrawCS()->m_displayedName;
}

CLitDrawCS* CLitCS::GetDrawCS() const {
    return GetDrawables().empty() ? nullptr
                                  : dynamic_cast<CLitDrawCS*>(GetDrawables().front().get());
}

void CLitCS::SetGeode(sglNode* node) {
    CLitActor::SetGeode(node);
    CLitDrawCS* const drawable = GetDrawCS();
    if (!drawable) return;
    // The drawable comes with the geode, so it has to be given the lines and the label again each
    // time. The name stands in for an empty display name.
    drawable->SetAxisLines(m_axisLines);
    drawable->m_displayedName = GetDisplayName().isEmpty() ? GetName() : GetDisplayName();
    CreateOriginAnchor();
}

void CLitCS::SetDisplayName(const QString& name) {
    CLitDrawCS* const drawable = GetDrawCS();
    // Has to be found out before the base class stores the new name. A blank label beside a
    // display name was hidden and stays blank; with both empty, the label takes the new name.
    const bool isHidden =
        drawable && drawable->m_displayedName.isEmpty() && !GetDisplayName().isEmpty();
    CLitActor::SetDisplayName(name);
    if (drawable && !isHidden) drawable->m_displayedName = name;
}

void CLitCS::SetLocation(CLitPropLocation* property) {
    CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (!viewport || m_pVornic->GetSceneManager()->GetActiveCS() != this)
        return CLitActor::SetLocation(property);
    // It may give the vertical axis.
    LitTurnUpright(*viewport, [&] {
        CLitActor::SetLocation(property);
        // Done inside the callback, so that what follows it already sees the new world location.
        RefreshWorldLocation();
    });
}

void CLitCS::ApplyPendingChanges() {
    // Read before the base class works off the pending marks.
    const bool moved = GetOwnMarks() & LIT_NODE_LOCATION;
    CLitActor::ApplyPendingChanges();
    if (GetDrawCS()) GetDrawCS()->m_bWorld = GetWorldFrame().IsIdentity();
    CreateOriginAnchor();
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    // The active system is set again although it is the same one, because its place has changed.
    if (moved && scene && scene->GetActiveCS() == this) scene->SetActiveCS(LitRef(this), true);
}

void CLitCS::GetRecognizedFeatures(std::vector<LitRef<CLitObject>>& list) {
    list.insert(list.end(), m_axisLines.begin(), m_axisLines.end());
}

// The active coordinate system

void CLitCS::Activate() {
    if (CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr)
        scene->SetActiveCS(LitRef(this));
}

// Announces the change before the state is altered. CopyFrom calls StoreCurrent directly and so
// announces nothing.
void CLitCS::SetCurrent(bool on) {
    AnnounceChange();
    StoreCurrent(on);
}

// Writes m_bEnabled itself instead of calling SetEnabled, which would start another command. The
// neutral entry is renewed last, when the flag has its new value.
void CLitCS::StoreCurrent(bool on) {
    static const std::int32_t s_nEnabled =
        CLitPropIDServer::Instance().GetID(u"CoordinateSystem.Enabled");
    if (GetDrawCS()) GetDrawCS()->m_bCurrent = on;
    // The document is to say it of one alone.
    m_bEnabled = on;
    if (HasNeutralProperty(s_nEnabled)) AddNeutralProperty(s_nEnabled);
}

void CLitCS::SetEnabled(bool on) {
    // The flag is stored in any case. No command follows when the value is the same, or when there
    // is no document or viewport manager.
    if (std::exchange(m_bEnabled, on) == on || !m_pVornic || !m_pVornic->GetViewportManager())
        return;
    const auto command = LitMake<CLitCmdChangeCurrentCS>(*m_pVornic->GetViewportManager());
    command->SetCurrentCS(on ? this : nullptr);
    command->Apply();
}

// Placement

void CLitCS::ChangeFrame(const CLitFrame& frame) {
    CLitLocation location = GetLocalLocation();
    location.SetFrame(frame, true);
    ChangeProperty(MakeLocationProperty(location), false);
}

void CLitCS::SetOriginCoordinate(int axis, float value) {
    CLitFrame frame = GetLocalFrame();
    sglVec3f origin = frame.GetOrigin();
    if (std::exchange(origin[axis], value) == value) return;
    frame.SetOrigin(origin);
    ChangeFrame(frame);
}

// Prefers the typed angles while they still give the present rotation. A turn of 370 degrees about
// z, held in radians, is thus returned as typed and not as 10. Scale and translation are taken out
// first, since only the rotations are to be compared, within 1e-4.
sglVec3f CLitCS::GetRotationAngles() const {
    sglVec3f scale;
    CLitFrame unscaled;
    const bool isScaled = CLitFrame::DecomposeScale(GetLocalFrame().GetMatrix(), scale, unscaled);
    sglMatrixf rotation = isScaled ? unscaled.GetMatrix() : GetLocalFrame().GetMatrix();
    rotation.setColumn(3, {});
    return Matrix4x4IsNear(rotation, CLitFrame::MakeRotationXYZ(m_typedAngles), 1e-4)
               ? m_typedAngles
               : GetLocalFrame().GetRotationAngles();
}

void CLitCS::SetRotationAngle(int axis, float radians) {
    const sglVec3f former = GetRotationAngles();
    sglVec3f angles = former;
    if (std::exchange(angles[axis], radians) == radians) return;
    // In a mirrored or stretched group it is mirrored or stretched itself, and stays so.
    CLitFrame frame;
    frame.SetMatrix(CLitFrame::MakeRotationXYZ(former));
    // Undoes the former rotation and applies the new one in front of the present matrix. From 30
    // to 90 degrees about z this turns by 60 and leaves any scale or mirroring inside the matrix
    // untouched. The product turns the origin too, so it is put back afterwards.
    frame.SetMatrix(CLitFrame::MakeRotationXYZ(angles) * frame.GetInverseMatrix() *
                    GetLocalFrame().GetMatrix());
    frame.SetOrigin(GetLocalFrame().GetOrigin());
    const auto typed = LitMake<CLitPropVect>(TYPED_ANGLES);
    typed->SetValue(angles);
    ChangeProperty(typed, false);
    ChangeFrame(frame);
}

// The handle

void CLitCS::CreateOriginAnchor() {
    // The handle is made once and later only moved, so this can be called after every change.
    if (!FindAnchor(ORIGIN_ANCHOR)) {
        const auto handle = LitMake<CLitAnchor3D>();
        handle->m_nId = ORIGIN_ANCHOR;
        handle->m_bDraggable = true;
        handle->m_bSaved = false;
        AddAnchor(handle.get());
    }
    FindAnchor(ORIGIN_ANCHOR)->SetWorldFrame(GetWorldFrame());
}

CLitLocation CLitCS::ComputeDragLocation(const CLitAnchor& handle) const {
    // Starts from the location at the start of the drag each time, so a face passed on the way
    // leaves no tilt behind. With Alt held, without a pointer or off any part, only the origin
    // follows the handle.
    CLitFrame frame = FrameToWorld(m_dragStart.GetFrame());
    const std::optional<LitDraggedHandle> pointer = LitDraggedHandle::Find(*this, &handle);
    if (!pointer || pointer->m_viewport.IsAltDown() || !SnapFrameToPart(frame, *pointer))
        frame.SetOrigin(handle.GetWorldFrame().GetOrigin());
    CLitLocation location = m_dragStart;
    location.SetFrame(FrameToLocal(frame), true);
    return location;
}

bool CLitCS::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!anchor || !m_pVornic || !m_pVornic->GetCurrentViewport()) return false;
    m_dragStart = GetLocalLocation();
    m_drag.Begin({u"Actor.Location"});
    return true;
}

void CLitCS::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor || !m_drag.IsActive()) return;
    SetLocation(MakeLocationProperty(ComputeDragLocation(*anchor)).get());
    // The drag has put the handle back, and an unchanged location wouldn't move it again.
    SetDirty(LIT_NODE_LOCATION);
}

void CLitCS::OnAnchorDragEnd(CLitAnchor* anchor) {
    // Applies the last position before the commit. The qualified name keeps a subclass's override
    // from being called here.
    CLitCS::OnAnchorDrag(anchor);
    m_drag.Commit();
}

void CLitCS::AbortAnchorDrag() { m_drag.Cancel(); }
