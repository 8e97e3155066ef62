/*
 * Builds a box in up to three steps, with m_corners as the state that hovering and clicking share.
 * Both call Aim, which sets the corner that the present step is about; a hover then shows the
 * result in one reused preview, a click moves on a step or puts the box into the document. Alt
 * changes the path: over a part it completes the box at once, at the second corner it leads on to
 * the height.
 */
#include "engine/measurements/tools/LitQueryActorBBox.h"

#include "engine/commands/history/LitCmdComposite.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/measurements/distances/LitActorBBox.h"
#include "engine/measurements/distances/LitDrawActorBBox.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "platform/Texts.h"

#include <cmath>
#include <utility>

namespace {

LitRef<CLitActorBBox> MakeBox(CLitVornic& core, const CLitQueryActorBBox::Corners& corners) {
    const auto box = CreateMeasurement<CLitActorBBox>(&core);
    box->SetCorners(corners[0], corners[1]);
    ApplyCurrentStyle(core, *box);
    return box;
}

/// The pointed actor when a click is to box it; else null.
CLitActor* FindBoxedPart(const LitPick& pick) {
    return IsAltHeld(pick) && pick.m_pActor && !pick.m_pActor->IsSpecialActor() ? pick.m_pActor
                                                                                : nullptr;
}

/// The part's own bound, once turned, would be larger than the part.
CLitBBox MeasureInWorld(CLitActor& part) {
    // Bounds the shape with the world matrix applied; the actor's world bound stands in where that
    // finds nothing.
    const CLitBBox box = part.GetShapeBound(part.GetWorldFrame().GetMatrix());
    return box.isEmpty() ? part.GetWorldBound() : box;
}

/// Where the view ray meets the plane through the point across that axis of the world.
sglVec3f MeetPlane(const LitPick& pick, const sglVec3f& point, int axis) {
    sglVec3f normal;
    normal[axis] = 1;
    return FindPointOnPlane(pick.m_viewport, GetSeenAxis(pick.m_viewport, pick.m_mouse.m_point),
                            point, normal);
}

} // namespace

CLitQueryActorBBox::CLitQueryActorBBox() { UpdatePrompt(false); }

LitRef<CLitActorBBox> CLitQueryActorBBox::AddBox(CLitVornic& core, const Corners& corners) {
    const LitRef<CLitActorBBox> box = MakeBox(core, corners);
    box->SetDisplayName(MakeMeasurementName(core, LIT_WORD_BOX));
    const LitRef<CLitCmdComposite> step = MakeCompositeStep(core);
    AppendCreation(*step, core, std::array<CLitActor*, 1>{box.get()});
    CommitStep(core, step);
    return box;
}

void CLitQueryActorBBox::Reset() {
    m_preview.reset();
    m_nStep = FIRST_CORNER;
    UpdatePrompt(false);
}

bool CLitQueryActorBBox::StepBack() {
    if (m_nStep == FIRST_CORNER) return false;
    // Relies on the steps being declared in their order of use.
    m_nStep = Step(m_nStep - 1);
    UpdatePrompt(false);
    return true;
}

void CLitQueryActorBBox::UpdatePrompt(bool isAltHeld) {
    const bool isSurface = m_nStep == SECOND_CORNER && isAltHeld;
    m_strPrompt = platform::text(m_nStep == HEIGHT ? LIT_PROMPT_HEIGHT
                                 : isSurface       ? LIT_PROMPT_SURFACE
                                                   : LIT_PROMPT_POINT);
}

void CLitQueryActorBBox::Aim(const LitPick& pick) {
    switch (m_nStep) {
    case FIRST_CORNER:
        if (CLitActor* const part = FindBoxedPart(pick)) {
            const CLitBBox bound = MeasureInWorld(*part);
            m_corners = {bound.min, bound.max};
        } else {
            // No second corner is known yet. The preview shows just the first one of this box, and
            // the next step overwrites the other.
            constexpr sglVec3f SIZE{10, 10, 10};
            m_corners = {pick.m_point, pick.m_point + SIZE};
        }
        break;
    case SECOND_CORNER:
        // Across axis 2 the plane is level, so the rectangle keeps the height of the first corner.
        m_corners[1] = IsAltHeld(pick) ? MeetPlane(pick, m_corners[0], 2) : pick.m_point;
        break;
    case HEIGHT:
        m_corners[1].z = FindHeight(pick, m_corners).z;
        break;
    }
}

sglVec3f CLitQueryActorBBox::FindHeight(const LitPick& pick, const Corners& base) {
    // The pointer is followed on the wall that the user looks at: the one above the nearest corner
    // and the nearer of the two beside it.
    const CLitCamera* const camera = pick.m_viewport.GetCamera();
    if (!camera) return base[1];
    const sglVec3f eye = camera->GetFrame().GetOrigin();
    const auto distance = [&](int corner, int axis) {
        const float way = base[std::size_t(corner)][axis] - eye[axis];
        return way * way;
    };
    const int nearX = distance(0, 0) <= distance(1, 0) ? 0 : 1;
    const int nearY = distance(0, 1) <= distance(1, 1) ? 0 : 1;
    // How much farther away, squared, the opposite side lies on an axis. The wall runs along the
    // axis with the smaller detour. With the eye at (0, -5) and a base from (2, 0) to (4, 10)
    // these are 16 - 4 = 12 and 225 - 25 = 200, so the wall runs along x and the plane is y = 0.
    const float detourX = distance(1 - nearX, 0) - distance(nearX, 0);
    const float detourY = distance(1 - nearY, 1) - distance(nearY, 1);
    const bool isAlongX = detourX <= detourY;
    return MeetPlane(pick, base[std::size_t(isAlongX ? nearY : nearX)], isAlongX ? 1 : 0);
}

CLitQuery::Preview CLitQueryActorBBox::OnHoverOther(const LitPick& pick) {
    if (!pick.m_viewport.GetVornic()) return nullptr;
    Aim(pick);
    UpdatePrompt(IsAltHeld(pick));
    if (!m_preview) {
        m_preview = MakeBox(*pick.m_viewport.GetVornic(), m_corners);
        m_preview->SetDisplayName(platform::text(LIT_WORD_BOX));
    }
    m_preview->SetCorners(m_corners[0], m_corners[1]);
    CLitDrawActorBBox& drawable = *m_preview->GetDrawable();
    drawable.m_bFirstCornerOnly = m_nStep == FIRST_CORNER && !FindBoxedPart(pick);
    drawable.m_bShowSurface = m_nStep == SECOND_CORNER && IsAltHeld(pick);
    constexpr std::uint8_t X_AND_Y = 3, Z = 4;
    drawable.m_nShownEdges = drawable.m_bShowSurface ? X_AND_Y : m_nStep == HEIGHT ? Z : 0;
    return m_preview;
}

void CLitQueryActorBBox::OnClickOther(const LitPick& pick) {
    CLitVornic* const core = pick.m_viewport.GetVornic();
    if (!core) return;
    // A click where the last one was says nothing about the size.
    const QPoint way = pick.m_mouse.m_point - std::exchange(m_pressed, pick.m_mouse.m_point);
    const double reach =
        CLitPreferences::GetInstance().GetMouseSensitivity() * pick.m_viewport.GetPixelRatio();
    // With a sensitivity of 4 and a pixel ratio of 2 the reach is 8: a way of (5, 6), about 7.8
    // long, is ignored. The first click of a box has nothing to be compared with.
    if (m_nStep != FIRST_CORNER && std::hypot(way.x(), way.y()) <= reach) return;
    // Aims anew at the clicked pixel, as the last hover may have been elsewhere or without Alt.
    Aim(pick);
    if (m_nStep == FIRST_CORNER && !FindBoxedPart(pick)) {
        m_nStep = SECOND_CORNER;
    } else if (m_nStep == SECOND_CORNER && IsAltHeld(pick)) {
        m_nStep = HEIGHT;
    } else {
        // Drops the preview before the real box is added. It leaves m_corners alone, so they still
        // hold the box for AddBox.
        Reset();
        AddBox(*core, m_corners);
        m_bStepDone = true;
    }
    UpdatePrompt(IsAltHeld(pick));
}
