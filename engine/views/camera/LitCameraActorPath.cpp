/*
 * Gives the paths of a camera draggable handles and turns the drag of one into a change that can
 * be undone. ListPath reads the keys of one track, AddKeyHandles makes handles of them, and
 * MakePathCommand writes changed ones back. A drag begins in OnAnchorDragStart, which keeps the
 * starting value, the key time and the command for the tangents in members; each move then
 * previews a value computed from that start. Ending a drag takes the preview back before the
 * result is recorded, aborting only takes it back, and both let the viewports follow again.
 */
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

#include <algorithm>

// The handles of a camera: its eye, its target, and the keys of both along their paths.

namespace {

constexpr std::int32_t FIRST_EYE_HANDLE = 1000, FIRST_TARGET_HANDLE = 2000;
constexpr std::int32_t CUSTOM_PATH = 2;

/// Null for a track that leads nowhere.
const CLitKeyMap* GetCameraPathKeys(const CLitTrack* track) {
    const CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr;
    // The last key decides: a lone key at 0 gives null, keys at 0 and 20 give the map.
    return keys && keys->GetCount() && keys->GetKeys().rbegin()->first > 0 ? keys : nullptr;
}

/// The keys by their time; in a custom path with the tangents that they lack, which reach a quarter
/// of the way to the neighbouring key.
std::map<std::int32_t, CLitAnchor3D> ListPath(const CLitCameraActor& camera,
                                              std::int32_t anchorId) {
    const std::int32_t id = CLitPropAnchor::GetIDOf(anchorId);
    const CLitKeyMap* const keys = GetCameraPathKeys(camera.GetTrack(id));
    if (!keys) return {};
    std::map<std::int32_t, CLitAnchor3D> path;
    const auto add = [&path](std::int32_t time, const CLitProperty* value) {
        if (const auto* const anchor = dynamic_cast<const CLitPropAnchor*>(value))
            path.emplace(time, anchor->GetValue());
    };
    for (const auto& [time, key] : keys->GetKeys())
        add(time, key->GetValue());
    if (camera.GetInterpolationMode() != CUSTOM_PATH) return path;

    // The path begins at the place of rest.
    const std::int32_t first = keys->GetFirstTime();
    // With a first key at 20, the place of rest stands in at 0, so that this key has a former
    // neighbour and gets an incoming tangent too.
    if (first > 0) add(0, camera.GetNeutralProperty(id));
    const CLitAnchor3D* former = nullptr;
    for (auto next = path.begin(); next != path.end(); ++next) {
        CLitAnchor3D& point = next->second;
        const auto towards = [&point](const CLitAnchor3D& other) {
            // Each key is in the coordinates of the part that the camera rides on there.
            CLitAnchor3D neighbour(point);
            neighbour.SetWorldFrame(other.GetWorldFrame());
            // For a point at (0, 0, 0) and a neighbour at (100, 0, 0) in the same coordinates this
            // gives (25, 0, 0).
            return point.GetOrigin() + (neighbour.GetOrigin() - point.GetOrigin()) * 0.25f;
        };
        // Only missing tangents are filled in; those that a key already has stay. The first point
        // has no former one and the last no later one, so these sides may remain without.
        if (former && !point.GetLeftCtrl()) {
            const sglVec3f tangent = towards(*former);
            point.SetLeftCtrl(&tangent);
        }
        if (const auto later = std::next(next); later != path.end() && !point.GetRightCtrl()) {
            const sglVec3f tangent = towards(later->second);
            point.SetRightCtrl(&tangent);
        }
        former = &point;
    }
    // The place of rest isn't a key: callers make a handle, or a key to set, of each entry.
    if (first > 0) path.erase(0);
    return path;
}

/// Returns the first id that is free behind them. The key at the present time has no handle: eye
/// and target stand there.
std::int32_t AddKeyHandles(CLitCameraActor& camera, std::int32_t anchorId, std::int32_t id,
                           bool withTangents, float now) {
    // Ids run on without gaps. In a custom path with keys at 0, 10 and 20 and the present time 10,
    // starting from 1000: key 0 gets 1000 and its outgoing tangent 1001, key 20 gets 1002 and its
    // incoming one 1003, and 1004 is returned, provided that the outer sides have no tangents of
    // their own.
    for (const auto& [time, anchor] : ListPath(camera, anchorId)) {
        if (float(time) == now) continue;
        const auto add = [&](CLitAnchor3DPath::Role role, const sglVec3f* place) {
            if (!place) return;
            const auto handle = LitMake<CLitAnchor3DPath>(time, role, anchorId);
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
    return id;
}

/// A key takes its tangents along.
CLitAnchor3D MoveCameraKey(CLitAnchor3D key, const CLitAnchor3DPath& handle) {
    const sglVec3f place = handle.GetOrigin();
    if (handle.GetRole() == CLitAnchor3DPath::INCOMING) {
        key.SetLeftCtrl(&place);
    } else if (handle.GetRole() == CLitAnchor3DPath::OUTGOING) {
        key.SetRightCtrl(&place);
    } else {
        // The copy keeps the old frame and tangents readable while the key is overwritten.
        const CLitAnchor3D former = key;
        key.CLitFrame::operator=(handle);
        key.SetOwnerHandle(handle.GetOwnerHandle());
        const auto carry = [&](const sglVec3f* tangent, auto set) {
            // Through the key's own coordinates the tangent follows each shift and turn. A key
            // moved from (10, 0, 0) to (20, 0, 0) without turning takes its tangent from (15, 0,
            // 0) to (25, 0, 0); a missing tangent stays missing.
            const sglVec3f moved =
                tangent ? key.PointToGlobal(former.PointToLocal(*tangent)) : place;
            (key.*set)(tangent ? &moved : nullptr);
        };
        carry(former.GetLeftCtrl(), &CLitFrame::SetLeftCtrl);
        carry(former.GetRightCtrl(), &CLitFrame::SetRightCtrl);
    }
    return key;
}

// Only builds the command; PreviewDraggedValue applies it directly, so previews leave no trace in
// the history.
LitRef<CLitCommand> MakeCameraKeyCommand(CLitCameraActor& camera, std::int32_t time,
                                         const LitRef<CLitPropAnchor>& value) {
    const auto values = LitMake<CLitPropertyMap>();
    values->SetProperty(&camera, value);
    const auto command = LitMake<CLitKCmdMoveKeys>(camera.GetVornic()->GetKeyframer());
    command->SetKeys(time, *values);
    return command;
}

/// Sets the keys of a path that aren't so.
LitRef<CLitCommand> MakePathCommand(CLitCameraActor& camera, std::int32_t anchorId,
                                    const std::map<std::int32_t, CLitAnchor3D>& path) {
    const CLitTrack& track = *camera.GetTrack(CLitPropAnchor::GetIDOf(anchorId));
    const auto command = LitMake<CLitKCmdMoveKeys>(camera.GetVornic()->GetKeyframer());
    for (const auto& [time, anchor] : path) {
        // Each time in the path must belong to a key of this track that holds an anchor.
        const auto& key = dynamic_cast<CLitPropAnchor&>(*track.GetKeyMap()->GetValueAt(time));
        if (key.GetValue().IsEqual(anchor)) continue;
        const LitRef<CLitPropAnchor> value = LitClone(key);
        value->SetValue(anchor);
        const auto values = LitMake<CLitPropertyMap>();
        values->SetProperty(&camera, value);
        command->SetKeys(time, *values);
    }
    return command;
}

} // namespace

bool CLitCameraActor::BuildPathHandles() {
    if (!m_pVornic || !m_pVornic->IsAnimationMode() || !m_pVornic->GetKeyframer()) return false;
    const bool custom = GetInterpolationMode() == CUSTOM_PATH;
    const float now = m_pVornic->GetKeyframer()->GetTime();
    const std::int32_t next = AddKeyHandles(*this, LIT_EYE, FIRST_EYE_HANDLE, custom, now);
    // Target handles start at 2000, or behind the eye's when those reach further: if the eye uses
    // ids up to 2199, the target starts at 2200. The target's tangents get no handles.
    AddKeyHandles(*this, LIT_TARGET, std::max(next, FIRST_TARGET_HANDLE), false, now);
    return true;
}

bool CLitCameraActor::OnAnchorDragStart(CLitAnchor* anchor) {
    m_dragStart.reset();
    m_draggedKeyTime.reset();
    if (!anchor || !m_pVornic) return true;
    // A viewport that looks through the camera would jump with the handle.
    FollowCamera(false);
    if (const auto* const handle = dynamic_cast<const CLitAnchor3DPath*>(anchor)) {
        const auto path = ListPath(*this, handle->GetAnimatedAnchor());
        if (path.contains(handle->GetKeyTime())) {
            m_tangents = MakePathCommand(*this, handle->GetAnimatedAnchor(), path);
            // Filled-in tangents become real keys for the length of the drag; TakeDragBack undoes
            // them.
            m_tangents->Capture();
            m_tangents->Apply();
            const CLitTrack& track =
                *GetTrack(CLitPropAnchor::GetIDOf(handle->GetAnimatedAnchor()));
            // Cloned after the tangents are applied, so that the starting value contains them and
            // previews don't drop them.
            m_dragStart = LitClone(dynamic_cast<CLitPropAnchor&>(
                *track.GetKeyMap()->GetValueAt(handle->GetKeyTime())));
        }
        m_draggedKeyTime = handle->GetKeyTime();
    } else if (anchor->m_nId == LIT_EYE || anchor->m_nId == LIT_TARGET) {
        m_dragStart = LitMake<CLitPropAnchor>(*anchor);
    }
    return true;
}

LitRef<CLitPropAnchor> CLitCameraActor::MakeDraggedValue(const CLitAnchor& anchor) const {
    // Each value derives from the start of the drag, not from the last preview, so moves don't add
    // up. Needs m_dragStart.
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
        // A dropped tangent never changes what the key rides on.
        if (!handle || handle->GetRole() == CLitAnchor3DPath::KEY) AttachAnchorToPick(*anchor);
        const LitRef<CLitPropAnchor> value = MakeDraggedValue(*anchor);
        // Read while the filled-in tangents are still applied, and written after they are undone,
        // so one command records them together with the dragged key.
        auto path = handle ? ListPath(*this, handle->GetAnimatedAnchor())
                           : std::map<std::int32_t, CLitAnchor3D>();
        // The command finds things as they were before the drag, and undo brings that back.
        TakeDragBack();
        if (!handle) {
            ChangeProperty(value, true);
        } else if (CLitCommandManager* const history = m_pVornic->GetCommandManager()) {
            path.insert_or_assign(handle->GetKeyTime(), value->GetValue());
            history->PushCommand(MakePathCommand(*this, handle->GetAnimatedAnchor(), path));
        }
    }
    FollowCamera(true);
}

void CLitCameraActor::TakeDragBack() {
    // Undoes in reverse order: first the value, then the tangents beneath it. Emptying the members
    // makes a second call do nothing. m_draggedKeyTime must still be set, as it decides whether a
    // key or the anchor is restored.
    if (m_dragStart) PreviewDraggedValue(std::exchange(m_dragStart, nullptr));
    if (const LitRef<CLitCommand> tangents = std::exchange(m_tangents, nullptr)) tangents->Undo();
}

void CLitCameraActor::AbortAnchorDrag() {
    TakeDragBack();
    FollowCamera(true);
}

void CLitCameraActor::AttachAnchorToPick(CLitAnchor& anchor) {
    const CLitViewport* const viewport = m_pVornic->GetCurrentViewport();
    CLitKSelectionManager* const selection = m_pVornic->GetSelectionManager();
    if (!viewport || !selection || !viewport->IsAltDown() || !viewport->GetCursorPos()) return;
    const QPoint pixel = *viewport->GetCursorPos();
    const std::int32_t mode = GetVisibilityMode();
    // Hidden during the pick, so that the camera doesn't find itself under the pointer.
    SetVisibilityMode(LIT_INVISIBLE);
    // The square is centred on the pointer: at (100, 100) it covers 98 to 102 both ways.
    auto* const target =
        dynamic_cast<CLitActor*>(selection->PickAt(QRect(pixel - QPoint(2, 2), QSize(5, 5))));
    SetVisibilityMode(mode);

    // Taken before the owner changes and set again afterwards, so that the anchor keeps its place
    // in the world unless the target supplies another origin.
    CLitFrame frame = anchor.GetWorldFrame();
    if (target && target->IsPointKind())
        frame.SetOrigin(target->GetWorldFrame().GetOrigin());
    else if (target)
        frame.SetOrigin(selection->UnprojectScreenPoint(pixel).value_or(frame.GetOrigin()));
    anchor.SetOwner(target);
    anchor.SetWorldFrame(frame);
}
