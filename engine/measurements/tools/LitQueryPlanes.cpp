/*
 * Supplies what two measuring tools need that start from a flat face: which references may be
 * picked, what is shown after the first pick and how the final measurement is built. The first
 * tool takes two planes, the second a plane and then a point or centre. While only the plane is
 * fixed, both show the same coordinates label from BuildPlaneLabel; once both references are
 * there, Build starts the measurement on them and Finish places and names it.
 */
#include "engine/measurements/tools/LitQueryPlanes.h"

#include "engine/measurements/distances/LitQuotationPlanes.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/values/LitQuotationCoord.h"

CLitQueryQuotationBetweenPlanes::CLitQueryQuotationBetweenPlanes()
    : CLitQueryCreation({LIT_PROMPT_PLANE, LIT_PROMPT_SECOND_PLANE, LIT_PROMPT_POSITION_TEXT}) {}

std::optional<LitReference>
CLitQueryQuotationBetweenPlanes::FindCandidate(const LitPick& pick) const {
    return LitReference::FindPlane(pick);
}

LitRef<CLitActor> CLitQueryQuotationBetweenPlanes::BuildPartial(const LitPick& pick,
                                                                LitReferences plane) const {
    // Needs the first reference to be fixed already, since plane[0] is read without a check. The
    // label is a preview that stands beside the pointer.
    return BuildPlaneLabel(
        {pick.m_viewport, Beside(pick, pick.m_mouse.m_point), LitPlacement::PREVIEW}, plane[0]);
}

LitRef<CLitQuotation>
CLitQueryQuotationBetweenPlanes::BuildPlaneLabel(const LitPlacement& placement,
                                                 const LitReference& plane) {
    const auto drawable = LitMake<CLitDrawPlaneAndNormal>();
    drawable->m_nAttachKind = LIT_ATTACH_MODEL;
    drawable->m_frPlane = plane.GetFrame();
    // Only the orientation of the plane stays in the drawable. Its position reaches the label
    // through the anchor and through the point given to Finish, so the origin is cleared here.
    drawable->m_frPlane.SetOrigin({});
    const auto label = LitMake<CLitQuotationCoord>(&placement.GetCore());
    GiveDrawable(*label, *drawable);
    placement.Anchor(*label, {&plane, 1}, false);
    placement.Finish(*label, plane.GetPoint(), LIT_WORD_LABEL);
    return label;
}

LitRef<CLitActor> CLitQueryQuotationBetweenPlanes::Build(const LitPlacement& placement,
                                                         LitReferences planes) const {
    const auto measurement =
        placement.StartMeasurement<CLitQuotationBetweenPlanes>(planes, LIT_ATTACH_MODEL);
    // Whether the planes give an angle or a distance is known only once the measurement has been
    // started on them, so the drawable is asked afterwards and the answer picks the word for the
    // name.
    const bool isAngle = measurement->GetDrawableAs<CLitDrawQuotationBetweenPlanes>()->IsAngle();
    placement.Finish(*measurement, GetMiddle(planes), isAngle ? LIT_WORD_ANGLE : LIT_WORD_LINEAR);
    return measurement;
}

// A plane and a point

CLitQueryQuotationPlanePoint::CLitQueryQuotationPlanePoint()
    : CLitQueryLinked({LIT_PROMPT_PLANE, LIT_PROMPT_POINT_OR_CENTER, LIT_PROMPT_POSITION_TEXT}) {}

std::optional<LitReference> CLitQueryQuotationPlanePoint::FindCandidate(const LitPick& pick) const {
    // The order of the picks is fixed: with nothing picked yet only a plane is found, after that
    // only a point or centre. Build relies on this when it reads references[1] as the point.
    return m_references.empty() ? LitReference::FindPlane(pick) : FindPointOrCenter(pick);
}

LitToolText CLitQueryQuotationPlanePoint::GetPrompt(LitReferences fixed,
                                                    const LitReference* candidate) const {
    // A plane that was taken over rather than clicked here gets the plain point prompt; all other
    // states keep the prompts of the base class.
    if (fixed.size() == 1 && IsFirstTakenOver()) return LIT_PROMPT_POINT;
    return CLitQueryLinked::GetPrompt(fixed, candidate);
}

LitRef<CLitActor> CLitQueryQuotationPlanePoint::BuildPartial(const LitPick& pick,
                                                             LitReferences plane) const {
    return CLitQueryQuotationBetweenPlanes::BuildPlaneLabel(
        {pick.m_viewport, Beside(pick, pick.m_mouse.m_point), LitPlacement::PREVIEW}, plane[0]);
}

LitRef<CLitActor> CLitQueryQuotationPlanePoint::Build(const LitPlacement& placement,
                                                      LitReferences references) const {
    // The attach kind comes from the second reference, the point, and not from the plane.
    const auto distance =
        placement.StartMeasurement<CLitQuotationPlanePoint>(references, references[1].m_nKind);
    placement.Finish(*distance, GetMiddle(references), LIT_WORD_PLANE_POINT);
    return distance;
}
