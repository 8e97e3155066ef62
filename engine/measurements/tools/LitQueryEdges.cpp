/*
 * Makes measurements of recognised edges: the length of a line, the diameter or radius of an arc,
 * and the distance of a point from a line. FindCandidate offers a reference for the pointer, and
 * the base class hands the fixed references back to Build or BuildPartial. Each build starts a
 * measurement from its references, fills in the drawable and the value, and ends with Finish,
 * which gets the anchor point and the word for the label. Preview and final annotation run through
 * the same code and differ in the placement that is passed in.
 */
#include "engine/measurements/tools/LitQueryEdges.h"

#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/distances/LitQuotationLines.h"

#include <cmath>

namespace {

// Does what diameter and radius have in common; the caller still has to add its symbol or text and
// call Finish.
template <class Measurement>
LitRef<Measurement> StartCircleMeasurement(const LitPlacement& placement, const LitReference& arc) {
    const auto circle = placement.StartMeasurement<Measurement>({&arc, 1}, LIT_ATTACH_MODEL);
    auto& drawable = *circle->template GetDrawableAs<CLitDrawQuotationCircle>();
    drawable.m_fSweep = arc.m_fSweep;
    drawable.m_bBetweenCorners = arc.m_bOfShape;
    // The size of an arc is its radius, as GetPlace takes it too. The diameter measurement also
    // gets the radius here, not twice the value.
    circle->SetRadius(arc.m_fSize);
    return circle;
}

/// Where labels of the edge stand: at the start of a line, and at an arc's centre of gravity, since
/// the centre of a shallow arc is far away.
sglVec3f GetPlace(const LitReference& edge) {
    // Half the sweep in radians. Zero has to leave early, since the division below would be zero
    // by zero.
    const float half = edge.m_fSweep / 2;
    if (half == 0) return edge.GetPoint();
    // The centre of gravity lies on the bisector, at r * sin(half) / half from the centre. With
    // radius 10 and a sweep of pi, half is pi/2 and the distance 6.37, which gives (0, 6.37, 0) in
    // the arc's frame. For a full circle the sine is about zero, so the place is the centre.
    const float distance = edge.m_fSize * std::sin(half) / half;
    return edge.GetFrame().PointToGlobal({distance * std::cos(half), distance * std::sin(half), 0});
}

} // namespace

// Two prompts stand for one reference and the closing click, so the shape has to select the first
// of them as well as the search in FindCandidate.
CLitQueryQuotationEdge::CLitQueryQuotationEdge(LitReference::Shape shape)
    : CLitQueryCreation({shape == LitReference::LINE ? LIT_PROMPT_LINE : LIT_PROMPT_ARC,
                         LIT_PROMPT_POSITION_TEXT}),
      m_nShape(shape) {}

std::optional<LitReference> CLitQueryQuotationEdge::FindCandidate(const LitPick& pick) const {
    return m_nShape == LitReference::LINE ? LitReference::FindLine(pick)
                                          : LitReference::FindArc(pick);
}

QPoint CLitQueryQuotationEdge::GetPreviewPixel(const LitPick& pick, LitReferences edge) const {
    return Beside(pick, GetPlace(edge[0]));
}

LitRef<CLitQuotation> CLitQueryQuotationLinear::BuildQuotation(const LitPlacement& placement,
                                                               const LitReference& line) {
    const auto length =
        placement.StartMeasurement<CLitQuotationLinear>({&line, 1}, LIT_ATTACH_MODEL);
    length->GetDrawableAs<CLitDrawQuotationLinear>()->m_bConstructionLine = true;
    length->SetLength(line.m_fSize);
    placement.Finish(*length, line.GetPoint(), LIT_WORD_LENGTH);
    return length;
}

LitRef<CLitQuotation> CLitQueryQuotationDiameter::BuildQuotation(const LitPlacement& placement,
                                                                 const LitReference& arc) {
    const auto diameter = StartCircleMeasurement<CLitQuotationDiameter>(placement, arc);
    diameter->SetPreSymbol(LIT_SYMBOL_DIAMETER);
    placement.Finish(*diameter, GetPlace(arc), LIT_WORD_DIAMETER);
    return diameter;
}

LitRef<CLitQuotation> CLitQueryQuotationRadius::BuildQuotation(const LitPlacement& placement,
                                                               const LitReference& arc) {
    const auto radius = StartCircleMeasurement<CLitQuotationRadius>(placement, arc);
    radius->SetPreString(QStringLiteral("R ="));
    placement.Finish(*radius, GetPlace(arc), LIT_WORD_RADIUS);
    return radius;
}

// A line and a point

CLitQueryQuotationLinePoint::CLitQueryQuotationLinePoint()
    : CLitQueryLinked({LIT_PROMPT_LINE, LIT_PROMPT_POINT, LIT_PROMPT_POSITION_TEXT}) {}

std::optional<LitReference> CLitQueryQuotationLinePoint::FindCandidate(const LitPick& pick) const {
    // The list is also filled when the line was taken over from the measurement before; the tool
    // then goes straight on to the point.
    if (m_references.empty()) return LitReference::FindLine(pick);
    if (!pick.m_pActor) return {};
    // The centre of an arc goes before the snapped point, which is the fallback.
    return LitReference::FindArcCenterOr(pick, LitReference::AtSnappedPoint(pick));
}

// With the line fixed and no point yet, the preview shows the length of the line, built just as
// the length tool does it.
LitRef<CLitActor> CLitQueryQuotationLinePoint::BuildPartial(const LitPick& pick,
                                                            LitReferences line) const {
    return CLitQueryQuotationLinear::BuildQuotation(
        {pick.m_viewport, Beside(pick, line[0].GetPoint()), LitPlacement::PREVIEW}, line[0]);
}

LitRef<CLitActor> CLitQueryQuotationLinePoint::Build(const LitPlacement& placement,
                                                     LitReferences references) const {
    const LitReference& line = references[0];
    // The attachment follows the kind of the second reference, the point, where the tools for one
    // edge pass a fixed one.
    const auto distance =
        placement.StartMeasurement<CLitQuotationLinePoint>(references, references[1].m_nKind);
    distance->GetDrawableAs<CLitDrawQuotationLinePoint>()->m_sizes[0] = line.m_fSize;
    placement.Finish(*distance, line.GetPoint(), LIT_WORD_LINE_POINT);
    return distance;
}
