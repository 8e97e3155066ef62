/*
 * Creates a redline circle from a picked centre and a second click that sets the radius. Build
 * refuses a final click too close to the centre and hands everything else to the static
 * BuildCircle, which makes the drawable, the actor and its anchor. Previews take the same route
 * but leave before a name is given, so moving the mouse uses up no numbers.
 */
#include "engine/measurements/tools/LitQueryRLCircle.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/measure/LitMeasure.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "platform/Texts.h"

CLitQueryRLCircle::CLitQueryRLCircle()
    : CLitQueryCreation({LIT_PROMPT_POINT, LIT_PROMPT_POSITION_CIRCLE}) {}

std::optional<LitReference> CLitQueryRLCircle::FindCandidate(const LitPick& pick) const {
    return LitReference::AtSnappedPoint(pick);
}

LitRef<CLitActor> CLitQueryRLCircle::Build(const LitPlacement& placement,
                                           LitReferences references) const {
    // A click on the centre says nothing about the size.
    const std::optional<LitViewProjection> projection =
        LitViewProjection::Of(&placement.GetViewport());
    const QPoint& rim = placement.GetPixel();
    // The limit is in pixels of the viewport. With a sensitivity of 5 and a pixel ratio of 2 it is
    // 10, so a click 8 pixels from the projected centre is refused.
    const double reach = CLitPreferences::GetInstance().GetMouseSensitivity() *
                         placement.GetViewport().GetPixelRatio();
    // Previews skip the test and appear at any size. If there is no projection, the distance can't
    // be judged and the click is accepted.
    if (!placement.IsPreview() && projection &&
        (projection->Project(references[0].GetPoint()) - sglVec2f{float(rim.x()), float(rim.y())})
                .length() <= reach)
        return nullptr;
    return BuildCircle(placement, references[0]);
}

LitRef<CLitRLCircle> CLitQueryRLCircle::BuildCircle(const LitPlacement& placement,
                                                    const LitReference& center) {
    CLitVornic& core = placement.GetCore();
    // The rim point is found from the pixel with the help of the centre. This one span gives the
    // radius, the actor's frame and the frame of the anchor, so the three agree.
    const LitSpan radius{center.GetPoint(), placement.GetPoint(center.GetPoint())};
    const auto drawable = LitMake<CLitDrawRLCircle>();
    drawable->m_fRadius = radius.GetLength();
    drawable->m_bNewVersion = true;
    drawable->m_style->m_pLineStroke->m_color = {0, 0, 0, 255};
    drawable->m_style->m_pLineStroke->m_fWidth = 0.5f;
    drawable->m_style->m_pBorderStroke->m_color.SetColorRef(0);
    const auto circle = LitMake<CLitRLCircle>(&core);
    GiveDrawable(*circle, *drawable);
    circle->SetWorldFrame(radius.GetFrame());
    placement.Anchor(
        *circle,
        std::array{LitReference(LitReference::POINT, radius.GetFrame(), center.GetActor())}, true);
    ApplyCurrentStyle(core, *circle);
    if (placement.IsPreview()) return circle;

    CLitKSelectionManager& numbers = *core.GetSelectionManager();
    // After circle 4 the name ends in 5. The sum is made in 64 bits, so the largest 32-bit number
    // would not overflow.
    circle->SetDisplayName(platform::text(LIT_WORD_CIRCLE) + u' ' +
                           QString::number(numbers.GetLastCircleNumber() + 1LL));
    // Must follow the naming: the manager has to learn the name before the next circle asks for
    // the last number.
    numbers.NoteCircleName(circle->GetDisplayName());
    return circle;
}
