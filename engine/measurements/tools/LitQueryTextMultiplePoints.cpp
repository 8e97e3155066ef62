/*
 * Labels curve lengths in two ways that m_bPickedByClick tells apart. Curves handed over by
 * SetInitialActors() become references at once, and Build() gives them one label with their sum.
 * When PrepareStep() has noted a click that picks, Build() makes a label with one leader from the
 * first reference instead.
 */
#include "engine/measurements/tools/LitQueryTextMultiplePoints.h"

#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/measurements/values/LitQuotationMultiplePoints.h"
#include "platform/Texts.h"

#include <algorithm>

CLitQueryTextMultiplePoints::CLitQueryTextMultiplePoints()
    : CLitQueryCreation({LIT_PROMPT_POINT, LIT_PROMPT_POSITION_TEXT}) {}

void CLitQueryTextMultiplePoints::SetInitialActors(const std::vector<CLitActor*>& actors) {
    m_references.clear();
    m_bPickedByClick = false;
    for (CLitActor* const actor : actors) {
        sglVec3f middle;
        // The middle of a curve comes in the actor's own coordinates and has to be carried into
        // the world, where references are made. The centre of the world bound is there already.
        m_references.push_back(LitReference::MakePoint(
            actor->GetCurveMidPoint(middle) ? actor->GetWorldFrame().PointToGlobal(middle)
                                            : actor->GetWorldBound().GetCenter(),
            actor));
    }
    UpdatePrompt();
}

std::optional<LitReference> CLitQueryTextMultiplePoints::FindCandidate(const LitPick& pick) const {
    if (!pick.m_pActor) return {};
    return LitReference::AtSnappedPoint(pick);
}

LitRef<CLitActor> CLitQueryTextMultiplePoints::Build(const LitPlacement& placement,
                                                     LitReferences references) const {
    if (!m_bPickedByClick) return BuildMultiLabel(placement, references);
    return CLitQueryText1Point::BuildLabel(placement, references[0], LitLabelMode::CURVE_LENGTH);
}

LitRef<CLitText> CLitQueryTextMultiplePoints::BuildMultiLabel(const LitPlacement& placement,
                                                              LitReferences curves) {
    const auto label =
        CreateMeasurement<CLitQuotationPipeLengthMultiplePoints>(&placement.GetCore());
    label->GetDrawText()->SetBkColor(LIT_LABEL_BACKGROUND);
    label->GetDrawText()->m_nAttachKind = LIT_ATTACH_MODEL;
    placement.Anchor(*label, curves, true);
    float total = 0;
    // A negative length means that there is none and must not lessen the sum: 3, -1 and 2 give 5.
    for (const LitReference& curve : curves)
        total += std::max(curve.GetActor()->GetCurveLength(), 0.0f);
    constexpr float NOT_MEASURABLE = -1;
    label->SetValue(total > 0 ? total : NOT_MEASURABLE);
    if (total > 0)
        label->SetPreString(platform::text(LIT_WORD_TOTAL_LENGTH) + QStringLiteral(" ="));
    if (!placement.IsPreview()) label->ShowCrosshair();
    // The first curve is read unchecked, which is why the list may not be empty.
    placement.Finish(*label, curves[0].GetActor()->GetWorldBound().GetCenter(),
                     MakeMeasurementName(placement.GetCore(), LIT_WORD_LABEL));
    return label;
}
