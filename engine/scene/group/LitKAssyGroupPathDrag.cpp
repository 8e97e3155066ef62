/*
 * Edits the location keys of a group by dragging handles on its path. The start completes the
 * tangents and keeps a copy of the key, each drag step applies a command directly, and the end
 * restores the copy before it pushes one command for the whole drag. MakeEditedKey computes the
 * new key value from the handle's role and place, and MakeKeyCommand wraps it. The copy in
 * m_editedPathProperty links start and end, so the calls must come in that order.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitAnchor3DPath.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitPropertyMap.h"
#include "platform/Texts.h"

#include <QGuiApplication>

#include <utility>

namespace {

// Puts the other handle of a key opposite the one that was moved; its distance stays.
void AlignHandle(const sglVec3f& moved, const sglVec3f& origin, sglVec3f& opposite) {
    // With the origin at 0, a handle moved to (3, 0, 0) and the other at (0, 2, 0), the other goes
    // to (-2, 0, 0). A handle lying on the origin gives no direction, and the other stays.
    const sglVec3f away = origin - moved;
    if (away.length() > 0) opposite = origin + away.normalized() * (opposite - origin).length();
}

} // namespace

// The group's own handle that was copied for the drag. Applying a change may make new ones.
LitRef<CLitAnchor3DPath> CLitKAssyGroup::FindPathHandle(const CLitAnchor* dragged) const {
    // A result other than null also means that there are path keys, which is why the callers use
    // GetPathKeys without a check.
    if (!dynamic_cast<const CLitAnchor3DPath*>(dragged) || !GetPathKeys()) return nullptr;
    return dynamic_cast<CLitAnchor3DPath*>(FindAnchor(dragged->m_nId));
}

// The value of the handle's key with the handle at another place; null when it has none.
LitRef<CLitPropLocation> CLitKAssyGroup::MakeEditedKey(const CLitAnchor3DPath& handle,
                                                       const sglVec3f& place) {
    // The path begins with the location of rest.
    const CLitProperty* value = GetPathKeys()->GetValueAt(handle.GetKeyTime());
    if (!value) value = GetNeutralProperty(GetLocationId());
    const auto* const key = dynamic_cast<const CLitPropLocation*>(value);
    if (!key) return nullptr;

    // Handle places are in world coordinates, so the key is converted, edited there and converted
    // back at the end.
    CLitLocation location = LocationToWorld(key->GetValue());
    const sglVec3f center = location.GetFrame().PointToGlobal(GetPathCenter());
    if (handle.GetRole() == CLitAnchor3DPath::INCOMING ||
        handle.GetRole() == CLitAnchor3DPath::OUTGOING) {
        CLitFrame pivot = location.GetAttachedFrame();
        // Tangents are drawn at the path, not at the pivot.
        const sglVec3f moved = place - (center - pivot.GetOrigin());
        const bool incoming = handle.GetRole() == CLitAnchor3DPath::INCOMING;
        const bool keepsTangent = QGuiApplication::queryKeyboardModifiers() & Qt::AltModifier;
        std::optional<sglVec3f> left, right;
        if (pivot.GetLeftCtrl()) left = *pivot.GetLeftCtrl();
        if (pivot.GetRightCtrl()) right = *pivot.GetRightCtrl();
        std::optional<sglVec3f>&dragged = incoming ? left : right, &other = incoming ? right : left;
        // A control point that the key lacks isn't created here; CompletePathTangents adds missing
        // ones for Bezier paths when the drag starts. The other one follows only while Alt is
        // held.
        if (dragged) {
            dragged = moved;
            if (other && keepsTangent) AlignHandle(moved, pivot.GetOrigin(), *other);
        }
        pivot.SetLeftCtrl(left ? &*left : nullptr);
        pivot.SetRightCtrl(right ? &*right : nullptr);
        location.SetAttachedFrameCopy(pivot);
    } else {
        // A handle that is no tangent moves the whole key, by the way from the path's centre to
        // the new place.
        CLitFrame frame = location.GetFrame();
        frame.Translate(place - center);
        location.SetFrame(frame, true);
    }
    return MakeLocationProperty(LocationToLocal(location));
}

bool CLitKAssyGroup::OnAnchorDragStart(CLitAnchor* anchor) {
    m_editedPathProperty.reset();
    if (const auto handle = FindPathHandle(anchor)) {
        // Must run before the key is copied. Otherwise restoring the copy at the end would take
        // away the tangents added here.
        CompletePathTangents();
        const auto* const value =
            dynamic_cast<const CLitPropLocation*>(GetPathKeys()->GetValueAt(handle->GetKeyTime()));
        if (value) m_editedPathProperty = LitClone(*value);
    }
    if (m_pVornic) m_pVornic->ShowStatus(platform::text(11376));
    return true;
}

void CLitKAssyGroup::OnAnchorDrag(CLitAnchor* anchor) {
    const auto handle = m_pVornic ? FindPathHandle(anchor) : nullptr;
    if (!handle) return;
    const auto value = MakeEditedKey(*handle, anchor->GetOrigin());
    // Applied without the command manager, so the steps in between leave no entries of their own
    // there.
    if (value) MakeKeyCommand(*handle, value)->Apply();
}

void CLitKAssyGroup::OnAnchorDragEnd(CLitAnchor* anchor) {
    const auto handle = m_pVornic ? FindPathHandle(anchor) : nullptr;
    if (!handle) return;
    // The command finds the key as it was before the drag, and undo brings that back.
    if (const auto former = std::exchange(m_editedPathProperty, nullptr))
        MakeKeyCommand(*handle, former)->Apply();
    // Computed after the former key is back, so the result rests on the state before the drag and
    // not on the last step.
    const auto value = MakeEditedKey(*handle, anchor->GetOrigin());
    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    CLitCommandManager* const commands = m_pVornic->GetCommandManager();
    // Leaving here comes before auto key is touched, so that setting can't remain switched on by
    // accident.
    if (!value || !keyframer || !commands) return;
    const bool autoKey = keyframer->IsAutoKey();
    // Auto key is on just while the command is pushed; the user's setting returns right after.
    keyframer->SetAutoKey(true);
    commands->PushCommand(MakeKeyCommand(*handle, value));
    keyframer->SetAutoKey(autoKey);
}

// Names the key by its time and carries a value for this group alone. Needs m_pVornic, which the
// callers make sure of through their handle.
LitRef<CLitCommand> CLitKAssyGroup::MakeKeyCommand(const CLitAnchor3DPath& handle,
                                                   const LitRef<CLitPropLocation>& value) {
    const auto values = LitMake<CLitPropertyMap>();
    values->SetProperty(this, value);
    const auto command = LitMake<CLitKCmdMoveKeys>(m_pVornic->GetKeyframer());
    command->SetKeys(handle.GetKeyTime(), *values);
    return command;
}
