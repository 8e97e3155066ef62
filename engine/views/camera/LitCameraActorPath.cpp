#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/anchors/LitAnchor3DPath.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/camera/LitCameraActor.h"

// The handles of a camera: its eye, its target, and the keys of both along their paths.

namespace {

constexpr std::int32_t FIRST_EYE_HANDLE = 1000, FIRST_TARGET_HANDLE = 2000;
constexpr std::int32_t CUSTOM_PATH = 2;

/// Null for a track that leads nowhere.
const CLitKeyMap* GetCameraPathKeys(const CLitTrack* track) {
    const CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr;
    return keys && keys->GetCount() && keys->GetKeys().rbegin()->first > 0 ? keys : nullptr;
}

/// Missing tangents reach a quarter of the way to the neighbouring key.
void ComputeAutoTangents(CLitCameraActor& camera, std::int32_t anchorId) {
    const std::int32_t id = CLitPropAnchor::GetIDOf(anchorId);
    const CLitKeyMap* const keys = GetCameraPathKeys(camera.GetTrack(id));
    if (!keys) return;
    std::vector<CLitPropAnchor*> path;
    const auto add = [&path](CLitProperty* value) {
        if (auto* const anchor = dynamic_cast<CLitPropAnchor*>(value)) path.push_back(anchor);
    };
    if (keys->GetFirstTime() > 0) add(camera.GetNeutralProperty(id));
    for (const auto& [time, key] : keys->GetKeys())
        add(key->GetValue());

    for (std::size_t i = 0; i < path.size(); ++i) {
        CLitAnchor3D point = path[i]->GetValue();
        const auto towards = [&](std::size_t other) {
            const sglVec3f origin = point.GetOrigin();
            return origin + (path[other]->GetValue().GetOrigin() - origin) * 0.25f;
        };
        const bool needsLeft = i > 0 && !point.GetLeftCtrl();
        const bool needsRight = i + 1 < path.size() && !point.GetRightCtrl();
        if (needsLeft) {
            const sglVec3f tangent = towards(i - 1);
            point.SetLeftCtrl(&tangent);
        }
        if (needsRight) {
            const sglVec3f tangent = towards(i + 1);
            point.SetRightCtrl(&tangent);
        }
        if (needsLeft || needsRight) path[i]->SetValue(point);
    }
}

/// The key at the present time has none: eye and target stand there.
void AddKeyHandles(CLitCameraActor& camera, const CLitTrack* track, std::int32_t id,
                   bool withTangents, float now) {
    const CLitKeyMap* const keys = GetCameraPathKeys(track);
    if (!keys) return;
    for (const auto& [time, key] : keys->GetKeys()) {
        const auto* const value = dynamic_cast<const CLitPropAnchor*>(key->GetValue());
        if (!value || float(time) == now) continue;
        const CLitAnchor3D& anchor = value->GetValue();
        const auto add = [&](CLitAnchor3DPath::Role role, const sglVec3f* place) {
            if (!place) return;
            const auto handle = LitMake<CLitAnchor3DPath>(time, role);
            handle->m_nId = id++;
            handle->m_bDraggable = true;
            handle->SetOwnerHandle(anchor.GetOwnerHandle());
            if (role == CLitAnchor3DPath::KEY)
                handle->CLitFrame::operator=(anchor);
            else
                handle->m_color = {0, 0, 255, 255};
            handle->SetOrigin(*place);
            camera.AddAnchor(handle.get());
        };
        const sglVec3f origin = anchor.GetOrigin();
        add(CLitAnchor3DPath::KEY, &origin);
        if (!withTangents) continue;
        add(CLitAnchor3DPath::INCOMING, anchor.GetLeftCtrl());
        add(CLitAnchor3DPath::OUTGOING, anchor.GetRightCtrl());
    }
}

/// A key takes its tangents along.
CLitAnchor3D MoveCameraKey(CLitAnchor3D key, const CLitAnchor3DPath& handle) {
    const sglVec3f place = handle.GetOrigin();
    if (handle.GetRole() == CLitAnchor3DPath::INCOMING) {
        key.SetLeftCtrl(&place);
    } else if (handle.GetRole() == CLitAnchor3DPath::OUTGOING) {
        key.SetRightCtrl(&place);
    } else {
        const CLitAnchor3D former = key;
        key.CLitFrame::operator=(handle);
        key.SetOwnerHandle(handle.GetOwnerHandle());
        const auto carry = [&](const sglVec3f* tangent, auto set) {
            const sglVec3f moved =
                tangent ? key.PointToGlobal(former.PointToLocal(*tangent)) : place;
            (key.*set)(tangent ? &moved : nullptr);
        };
        carry(former.GetLeftCtrl(), &CLitFrame::SetLeftCtrl);
        carry(former.GetRightCtrl(), &CLitFrame::SetRightCtrl);
    }
    return key;
}

LitRef<CLitCommand> MakeCameraKeyCommand(CLitCameraActor& camera, std::int32_t time,
                                         const LitRef<CLitPropAnchor>& value) {
    const auto values = LitMake<CLitPropertyMap>();
    values->SetProperty(&camera, value);
    const auto command = LitMake<CLitKCmdMoveKeys>(camera.GetVornic()->GetKeyframer());
    command->SetKeys(time, *values);
    return command;
}

} // namespace

bool CLitCameraActor::BuildPathHandles() {
    if (!m_pVornic || !m_pVornic->IsAnimationMode() || !m_pVornic->GetKeyframer()) return false;
    const bool custom = GetInterpolationMode() == CUSTOM_PATH;
    if (custom) {
        ComputeAutoTangents(*this, LIT_EYE);
        ComputeAutoTangents(*this, LIT_TARGET);
    }
    const float now = m_pVornic->GetKeyframer()->GetTime();
    AddKeyHandles(*this, GetEyeTrack(), FIRST_EYE_HANDLE, custom, now);
    AddKeyHandles(*this, GetTargetTrack(), FIRST_TARGET_HANDLE, false, now);
    return true;
}

bool CLitCameraActor::OnAnchorDragStart(CLitAnchor* anchor) {
    m_dragStart.reset();
    m_draggedKeyTime.reset();
    if (!anchor || !m_pVornic) return true;
    // A viewport that looks through the camera would jump with the handle.
    FollowCamera(false);
    if (const auto* const handle = dynamic_cast<const CLitAnchor3DPath*>(anchor)) {
        const CLitKeyMap* const keys = GetCameraPathKeys(
            handle->m_nId < FIRST_TARGET_HANDLE ? GetEyeTrack() : GetTargetTrack());
        if (const auto* const key = dynamic_cast<const CLitPropAnchor*>(
                keys ? keys->GetValueAt(handle->GetKeyTime()) : nullptr))
            m_dragStart = LitClone(*key);
        m_draggedKeyTime = handle->GetKeyTime();
    } else if (anchor->m_nId == LIT_EYE || anchor->m_nId == LIT_TARGET) {
        m_dragStart = LitMake<CLitPropAnchor>(*anchor);
    }
    return true;
}

LitRef<CLitPropAnchor> CLitCameraActor::MakeDraggedValue(const CLitAnchor& anchor) const {
    const LitRef<CLitPropAnchor> value = LitClone(*m_dragStart);
    if (const auto* const handle = dynamic_cast<const CLitAnchor3DPath*>(&anchor))
        value->SetValue(MoveCameraKey(m_dragStart->GetValue(), *handle));
    else
        value->SetValue(anchor);
    return value;
}

void CLitCameraActor::PreviewDraggedValue(const LitRef<CLitPropAnchor>& value) {
    if (m_draggedKeyTime)
        MakeCameraKeyCommand(*this, *m_draggedKeyTime, value)->Apply();
    else
        MoveAnchor(value.get());
}

void CLitCameraActor::OnAnchorDrag(CLitAnchor* anchor) {
    if (anchor && m_dragStart) PreviewDraggedValue(MakeDraggedValue(*anchor));
}

void CLitCameraActor::OnAnchorDragEnd(CLitAnchor* anchor) {
    if (anchor && m_dragStart) {
        const auto* const handle = dynamic_cast<const CLitAnchor3DPath*>(anchor);
        if (!handle || handle->GetRole() == CLitAnchor3DPath::KEY) AttachAnchorToPick(*anchor);
        const LitRef<CLitPropAnchor> value = MakeDraggedValue(*anchor);
        // The command finds things as they were before the drag, and undo brings that back.
        PreviewDraggedValue(std::exchange(m_dragStart, nullptr));
        if (!handle) {
            ChangeProperty(value, true);
        } else if (CLitCommandManager* const history = m_pVornic->GetCommandManager()) {
            history->PushCommand(MakeCameraKeyCommand(*this, handle->GetKeyTime(), value));
        }
    }
    FollowCamera(true);
}

void CLitCameraActor::AbortAnchorDrag() {
    if (m_dragStart) PreviewDraggedValue(std::exchange(m_dragStart, nullptr));
    FollowCamera(true);
}

void CLitCameraActor::AttachAnchorToPick(CLitAnchor& anchor) {
    const CLitViewport* const viewport = m_pVornic->GetCurrentViewport();
    CLitKSelectionManager* const selection = m_pVornic->GetSelectionManager();
    if (!viewport || !selection || !viewport->IsAltDown() || !viewport->GetCursorPos()) return;
    const QPoint pixel = *viewport->GetCursorPos();
    const std::int32_t mode = GetVisibilityMode();
    SetVisibilityMode(LIT_INVISIBLE);
    auto* const target =
        dynamic_cast<CLitActor*>(selection->PickAt(QRect(pixel - QPoint(2, 2), QSize(5, 5))));
    SetVisibilityMode(mode);

    CLitFrame frame = anchor.GetWorldFrame();
    if (target && target->IsPointKind())
        frame.SetOrigin(target->GetWorldFrame().GetOrigin());
    else if (target)
        frame.SetOrigin(selection->UnprojectScreenPoint(pixel).value_or(frame.GetOrigin()));
    anchor.SetOwner(target);
    anchor.SetWorldFrame(frame);
}
