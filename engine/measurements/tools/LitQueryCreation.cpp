/*
 * Collects references click by click and then places the annotation built from them. While some
 * are missing, OnHover and OnClick step back and the Other handlers gather candidates;
 * m_references is the state in between, and its size picks the prompt. Once it is complete,
 * OnClick builds for the document, commits one step and tells OnCommitted. CLitQueryLinked hooks
 * into PrepareStep and OnCommitted to start the next measurement from a reference of an earlier
 * one.
 */
#include "engine/measurements/tools/LitQueryCreation.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitQueryPicking.h"
#include "platform/Texts.h"

#include <algorithm>
#include <cassert>

namespace {

QPoint GetPixelOf(const LitPick& pick, const sglVec3f& point) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&pick.m_viewport);
    // A point behind the eye has no usable pixel, so the pointer stands in.
    if (!projection || !projection->IsInFront(point)) return pick.m_mouse.m_point;
    // Close to the eye a point is seen arbitrarily far outside of the window.
    constexpr float FARTHEST = 1e6f;
    const sglVec2f seen = projection->Project(point);
    // Converting a float that an int can't hold is undefined, hence the clamp; 1e6 also leaves
    // room for the sums made from these pixels.
    return {int(std::clamp(seen.x, -FARTHEST, FARTHEST)),
            int(std::clamp(seen.y, -FARTHEST, FARTHEST))};
}

/// What to ask for again after a click that has hit nothing of the kind.
LitToolText Explain(LitToolText prompt) {
    switch (prompt) {
    case LIT_PROMPT_LINE:
        return LIT_HINT_LINE;
    case LIT_PROMPT_ARC:
        return LIT_HINT_ARC;
    default:
        return prompt;
    }
}

} // namespace

CLitQueryCreation::CLitQueryCreation(std::vector<LitToolText> prompts)
    : m_prompts(std::move(prompts)) {
    assert(m_prompts.size() > 1);
    m_strPrompt = platform::text(m_prompts.front());
}

void CLitQueryCreation::Reset() {
    m_references.clear();
    UpdatePrompt();
}

bool CLitQueryCreation::WantsCurve(const LitMouse& mouse) const {
    return mouse.m_keys & Qt::AltModifier;
}

// The last prompt asks for the place and not for a reference: with three prompts, two references
// are enough.
bool CLitQueryCreation::IsComplete(LitReferences references) const {
    return references.size() + 1 >= m_prompts.size();
}

LitToolText CLitQueryCreation::GetPrompt(LitReferences fixed, const LitReference*) const {
    return IsComplete(fixed) ? m_prompts.back() : m_prompts[fixed.size()];
}

void CLitQueryCreation::UpdatePrompt(const LitReference* candidate) {
    m_strPrompt = platform::text(GetPrompt(m_references, candidate));
}

// Undo and unloading work while a tool does.
void CLitQueryCreation::DropLostReferences() {
    if (std::ranges::any_of(m_references, &LitReference::IsLost)) Reset();
}

// Fixing references

CLitActor* CLitQueryCreation::GetHighlightedActor(CLitActor* picked) const {
    return picked && picked->Is2dOverlay() && !TakesWidgets() ? nullptr : picked;
}

std::optional<LitReference> CLitQueryCreation::FindReference(const LitPick& pick) const {
    if (!TakesWidgets())
        return pick.m_pActor && pick.m_pActor->Is2dOverlay() ? std::nullopt : FindCandidate(pick);
    // Works on a copy, so the caller's pick stays as it was. A panel under the pointer takes
    // precedence over what was picked.
    LitPick seen = pick;
    FindPickedNote(seen);
    if (CLitActor* const panel =
            LitFindPanelAt(pick.m_viewport, pick.m_mouse.m_point, !seen.m_pActor))
        seen.m_pActor = panel;
    return FindCandidate(seen);
}

std::vector<LitReference> CLitQueryCreation::With(LitReference candidate,
                                                  const LitPick& pick) const {
    if (candidate.GetActor() && candidate.GetActor()->Is2dOverlay())
        candidate.SetPixel(pick.m_mouse.m_point, pick.m_viewport);
    // Copied as well, since a hover must not change the fixed references.
    std::vector<LitReference> references = m_references;
    references.push_back(std::move(candidate));
    return references;
}

CLitQuery::Preview CLitQueryCreation::OnHoverOther(const LitPick& pick) {
    if (IsComplete(m_references)) return nullptr;
    // Comes before the search, as it may supply the first reference and so change which one is
    // asked for.
    PrepareStep(pick);
    const std::optional<LitReference> candidate = FindReference(pick);
    UpdatePrompt(candidate ? &*candidate : nullptr);
    if (!candidate) return nullptr;
    const std::vector<LitReference> references = With(*candidate, pick);
    if (!IsComplete(references)) return BuildPartial(pick, references);
    return Build({pick.m_viewport, GetPreviewPixel(pick, references), LitPlacement::PREVIEW},
                 references);
}

void CLitQueryCreation::OnClickOther(const LitPick& pick) {
    if (IsComplete(m_references)) return;
    PrepareStep(pick);
    const std::optional<LitReference> candidate = FindReference(pick);
    if (!candidate) {
        m_strPrompt = platform::text(Explain(GetPrompt(m_references, nullptr)));
        return;
    }
    // A last reference is tried with a preview that is thrown away; earlier ones go in without a
    // trial.
    if (Accepts(*candidate)) {
        std::vector<LitReference> references = With(*candidate, pick);
        // A last reference that defines nothing would leave the user with nothing to place.
        if (!IsComplete(references) ||
            Build({pick.m_viewport, pick.m_mouse.m_point, LitPlacement::PREVIEW}, references))
            m_references = std::move(references);
    }
    UpdatePrompt();
}

// Shows what the references so far define: a label with coordinates for one, a quotation at the
// middle of the first two for more. Expects at least one.
LitRef<CLitActor> CLitQueryCreation::BuildPartial(const LitPick& pick,
                                                  LitReferences references) const {
    if (references.size() == 1)
        return CLitQueryText1Point::BuildLabel(
            {pick.m_viewport, Beside(pick, pick.m_mouse.m_point), LitPlacement::PREVIEW},
            references[0], LitLabelMode::COORDINATES);
    const QPoint middle =
        (GetPixelOf(pick, references[0].GetPoint()) + GetPixelOf(pick, references[1].GetPoint())) /
        2;
    return CLitQueryQuotationBetweenPoints::BuildQuotation(
        {pick.m_viewport, middle, LitPlacement::PREVIEW}, references);
}

QPoint CLitQueryCreation::GetPreviewPixel(const LitPick& pick, LitReferences references) const {
    return references.size() == 2 ? OffMiddle(pick, references)
                                  : Beside(pick, pick.m_mouse.m_point);
}

QPoint CLitQueryCreation::Beside(const LitPick& pick, const QPoint& pixel) {
    constexpr QPoint OFFSET(50, -50);
    // At a pixel ratio of 2, (100, 200) gives (200, 100).
    return pixel + OFFSET * pick.m_viewport.GetPixelRatio();
}

// Falls back on the pointer when the point is seen outside of the window.
QPoint CLitQueryCreation::Beside(const LitPick& pick, const sglVec3f& point) {
    const QPoint pixel = GetPixelOf(pick, point);
    const bool isSeen = QRect({}, pick.m_viewport.GetSize()).contains(pixel);
    return Beside(pick, isSeen ? pixel : pick.m_mouse.m_point);
}

// Starts from the middle and goes half the distance sideways, so that the label stays off the
// line. Points at (100, 100) and (300, 100) have the way (200, 0), turned (0, 200); half their sum
// is (100, 100), and the label goes to (200, 200).
QPoint CLitQueryCreation::OffMiddle(const LitPick& pick, LitReferences references) {
    const QPoint first = GetPixelOf(pick, references[0].GetPoint());
    const QPoint way = GetPixelOf(pick, references[1].GetPoint()) - first;
    return first + (way + QPoint(-way.y(), way.x())) / 2;
}

// Placing the annotation

CLitQuery::Preview CLitQueryCreation::OnHover(const LitPick& pick) {
    DropLostReferences();
    if (!IsComplete(m_references)) return nullptr;
    return Build({pick.m_viewport, pick.m_mouse.m_point, LitPlacement::PREVIEW}, m_references);
}

bool CLitQueryCreation::OnClick(const LitPick& pick) {
    DropLostReferences();
    if (!IsComplete(m_references)) return false;
    const LitPlacement placement(pick.m_viewport, pick.m_mouse.m_point, LitPlacement::DOCUMENT);
    LitRef<CLitActor> annotation;
    {
        // Inside the lens, it goes where its preview was.
        const LitLensLook look(pick.m_viewport, pick.m_mouse.m_point);
        // The look ends with this block, before the document changes.
        annotation = Build(placement, m_references);
    }
    // If nothing could be built, the references stay for another try, and the click still counts
    // as handled.
    if (annotation) {
        // Emptied before OnCommitted, since PrepareStep leaves alone a list that the user has
        // begun and would then not supply the next start.
        const std::vector<LitReference> references = std::exchange(m_references, {});
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(placement.GetCore());
        AppendCreation(*step, placement.GetCore(), std::array{annotation.get()});
        CommitStep(placement.GetCore(), step);
        OnCommitted(pick, references, *annotation);
        m_bStepDone = true;
    }
    UpdatePrompt();
    return true;
}

// Chains and fans

MeasurementMode CLitQueryLinked::Toggle(MeasurementMode present, MeasurementMode mode) {
    return present == mode ? MeasurementMode::Off : mode;
}

// Control wins over Shift. A key switches its mode off if that is the set one: with Chain set,
// Control gives Off and Shift gives Fan.
MeasurementMode CLitQueryLinked::GetEffectiveMode(Qt::KeyboardModifiers keys) const {
    if (keys & Qt::ControlModifier) return Toggle(m_nMode, MeasurementMode::Chain);
    if (keys & Qt::ShiftModifier) return Toggle(m_nMode, MeasurementMode::Fan);
    return m_nMode;
}

void CLitQueryLinked::PrepareStep(const LitPick& pick) {
    // Drops what an earlier call took over, so that the keys held now decide afresh.
    if (std::exchange(m_bTakenOver, false)) m_references.clear();
    // Keys are pressed for other reasons, too: what the user has clicked stays.
    if (!m_references.empty()) return;
    const MeasurementMode mode = GetEffectiveMode(pick.m_mouse.m_keys);
    if (mode == MeasurementMode::Off) return;
    // One that has been undone, or deleted, leads nowhere.
    const auto previous =
        std::ranges::find_if_not(m_made.rbegin(), m_made.rend(), [](const Made& made) {
            return HasLeftTheDocument(*made.m_measurement);
        });
    // The search ran from the newest backwards; with none left the tool starts from nothing.
    if (previous == m_made.rend()) return;
    // A fan starts again from the first reference, a chain from the one that GetChainedIndex
    // names.
    const LitReference& first =
        previous->m_references[mode == MeasurementMode::Chain ? GetChainedIndex() : 0];
    // There is no going back to a still older measurement.
    if (first.IsLost()) return;
    m_references = {first};
    m_bTakenOver = true;
}

void CLitQueryLinked::OnCommitted(const LitPick& pick, LitReferences references,
                                  CLitActor& measurement) {
    // No redo brings those back that are gone now.
    std::erase_if(m_made, [](const Made& made) { return HasLeftTheDocument(*made.m_measurement); });
    // The references are copied, as the span looks into a list of the caller's.
    m_made.push_back({{references.begin(), references.end()}, &measurement});
    // Prepares the next one at once, so that the prompt that OnClick updates afterwards fits it.
    PrepareStep(pick);
}
