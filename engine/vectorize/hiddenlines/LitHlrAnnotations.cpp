/*
 * Turns the components of an annotation into line segments and splits them into visible and hidden
 * pieces. Collect works in camera space: it cuts the segments, clips them to the view and lifts
 * them towards the eye, and on the way adds bands, thin triangles around solid strokes, to a list
 * shared by the annotations. Finish comes later, as it needs the occluders; it splits the
 * collected segments and only then projects them into the window. Annotations that stay on top
 * skip both the lift and the split.
 */
#include "engine/vectorize/hiddenlines/LitHlrAnnotations.h"

#include "engine/annotations/curves/LitActorCurvePolyline.h"
#include "engine/annotations/leaders/LitDrawAttach.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/text/LitText.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/vectorize/hiddenlines/LitHlrCuts.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/nodes/sglGeode.h"

namespace {

constexpr double MILLIMETRES_PER_POINT = 0.3527;

/// Null for filled leaders, dashed lines and whatever is no line.
const CLitDrawLineStippleStyle* GetSolidStroke(const CLitDrawComponent& component) {
    if (const auto* const attach = dynamic_cast<const CLitDrawAttach*>(&component)) {
        const LitLeader* const leader = attach->GetLeader();
        const bool filled = leader && (leader->IsWedge() || leader->IsTail());
        return filled ? nullptr : &*attach->GetLineStyle().m_pLineStroke;
    }
    const auto* const polyline = dynamic_cast<const CLitDrawPolyline*>(&component);
    if (!polyline) return nullptr;
    const CLitDrawLineStippleStyle& stroke = *polyline->m_pLineStyle->m_pLineStroke;
    // A pattern other than 0 is a dashed line, which gets no band.
    return stroke.m_nPattern == 0 ? &stroke : nullptr;
}

// Only a panel can be exempt, when it isn't clipping for technical illustrations. Such a panel is
// also left out of the occlusion test in Finish.
bool IsClippedToView(const CLitPub& publication) {
    const auto* const panel = dynamic_cast<const CLit2dWidgetPanel*>(&publication);
    return !panel || panel->IsClippingForTechnicalIllustration();
}

/// Half a label or half an arrow would be of no use.
bool MustStayWhole(const CLitPub& publication) {
    return !publication.IsPolylineKind() || publication.IsRedlineArrow() ||
           publication.IsRedlineCircle();
}

} // namespace

// The gap goes from points through millimetres to pixels: 2 points are 0.7054 mm on the paper.
HlrAnnotations::HlrAnnotations(CLitViewport& viewport, const HlrView& view, const HlrCuts& cuts,
                               float gap)
    : m_viewport(viewport),
      m_view(view),
      m_cuts(cuts),
      m_dGap(CLitPaperOutputManager::PaperToScreenLength(&viewport, gap * MILLIMETRES_PER_POINT)) {}

std::optional<HlrPublication> HlrAnnotations::Collect(CLitPub& publication,
                                                      std::vector<HlrTriangle>& bands) const {
    // It waits for parts that haven't been loaded.
    if (const sglGeode* const geode = publication.GetGeometryGeode();
        geode && !geode->isCullEnabled())
        return {};
    std::vector<FramedComponent> components;
    publication.GetFramedComponents(components);
    // Lines that lie on a surface come out in front of it.
    const double lift = publication.GetWorldBound().GetMaxSize() / 200;
    const bool onTop = publication.IsStayOnTop();
    const bool clipped = IsClippedToView(publication);
    const bool whole = clipped && m_view.HasPanel() && MustStayWhole(publication);

    HlrPublication result{&publication, {}};
    for (const FramedComponent& framed : components) {
        if (!framed.m_pComponent) continue;
        HlrComponentEdges edges{framed, {}, GetClearance(*framed.m_pComponent)};
        CLitFrame frame = framed.m_frame;
        frame.ApplyMatrix(publication.GetWorldFrame().GetMatrix());
        CLitDrawComponent::Segments parts;
        framed.m_pComponent->Vectorize(parts, frame, &m_viewport.GetRenderer().GetDC());

        for (auto& [number, segments] : parts) {
            // The order matters. Cut comes first, so that removed pieces leave no band. The bands
            // then use the lines clipped to the front region alone, before the panel and the lift
            // change them.
            Cut(publication, segments);
            if (edges.m_clearance && m_dGap > 0)
                for (const HlrSegment& segment : ClipSegments(segments, m_view.GetFrontRegion()))
                    AppendBand(segment, *edges.m_clearance, onTop, bands);
            HlrSegments& kept = edges.m_segments[number].m_visible;
            kept =
                ClipSegments(segments, clipped ? m_view.GetKeptRegion() : m_view.GetFrontRegion());
            // Any difference means that clipping took something away, and then the whole
            // annotation is given up.
            if (whole && kept != segments) return {};
            if (onTop) continue;
            // Along the line of sight, so that they keep their place in the picture.
            for (HlrSegment& segment : kept)
                for (sglVec3d& end : segment)
                    end = m_view.IsPerspective() ? end * std::max(1 + lift / end.z, 0.5)
                                                 : end + sglVec3d{0, 0, lift};
        }
        result.m_components.push_back(std::move(edges));
    }
    return result;
}

std::optional<double> HlrAnnotations::GetClearance(const CLitDrawComponent& component) const {
    const CLitDrawLineStippleStyle* const stroke = GetSolidStroke(component);
    if (!stroke) return {};
    // Half the stroke's width reaches from the centre line to its edge, and the gap is added
    // beyond that. The result is in pixels.
    return CLitPaperOutputManager::PaperToScreenLength(&m_viewport, stroke->m_fWidth) / 2 + m_dGap;
}

void HlrAnnotations::Cut(const CLitPub& publication, HlrSegments& segments) const {
    const std::span<const HlrRegion> uncut = m_cuts.GetUncut(publication);
    if (uncut.empty()) return;
    const bool text = dynamic_cast<const CLitText*>(&publication);
    // Texts and curve polylines are tested against the cutting planes themselves. Other
    // annotations are cut unless they are PMI or 2D overlays. A cut text disappears entirely,
    // while cut lines keep their pieces in the uncut regions.
    const bool cut = text || dynamic_cast<const CLitActorCurvePolyline*>(&publication)
                         ? IsHiddenByCuttingPlanes(publication, m_viewport)
                         : !publication.IsPmi() && !publication.Is2dOverlay();
    if (cut) segments = text ? HlrSegments() : ClipSegments(segments, uncut);
}

void HlrAnnotations::AppendBand(HlrSegment segment, double clearance, bool onTop,
                                std::vector<HlrTriangle>& bands) const {
    auto& [a, b] = segment;
    // Moves the ends onto the near plane without changing their place in the picture, so that the
    // band lies in front of the scene. With near = 1 and z = -50 the factor is 0.02, which gives z
    // = -1.
    if (onTop)
        for (sglVec3d& end : segment)
            end = m_view.IsPerspective() ? end * (m_view.GetNear() / -end.z)
                                         : sglVec3d{end.x, end.y, -m_view.GetNear()};
    const sglVec3d along = m_view.Project(b) - m_view.Project(a);
    // A vector at a right angle to the projected line, as long as the clearance. The weight of
    // each end then scales it for that end's depth, so the band keeps its width in the picture.
    const sglVec3d across =
        sglVec3d{along.y, -along.x, 0}.normalized() * (clearance * m_view.GetPixelSize());
    const sglVec3d atA = across * m_view.GetWeight(a), atB = across * m_view.GetWeight(b);
    // Two triangles that share the diagonal from a - atA to b + atB make up the band.
    bands.push_back({a - atA, a + atA, b + atB});
    bands.push_back({a - atA, b + atB, b - atB});
}

void HlrAnnotations::Finish(HlrPublication& result, const HlrOccluders& occluders) const {
    CLitPub& publication = *result.m_pPublication;
    const bool tested = !publication.IsStayOnTop() && IsClippedToView(publication);
    // The threshold grows with the annotation: a diagonal of 500 gives 0.05. The owner is named so
    // that its own triangles can be skipped.
    const HlrTest test{.m_pOwner = static_cast<CLitActor*>(&publication),
                       .m_dThreshold = 1e-4 * publication.GetBound().GetDiagonal(),
                       .m_bSkipsOwn = true};
    for (HlrComponentEdges& component : result.m_components)
        for (auto& [number, lines] : component.m_segments) {
            // The exchange empties the visible list before Split fills it again, otherwise the
            // untested segments would remain beside the tested pieces.
            if (tested)
                occluders.Split(std::exchange(lines.m_visible, {}), test, lines.m_visible,
                                lines.m_hidden);
            // Projection must come after the split, which works on camera coordinates. Untested
            // annotations are projected here too, with all their lines still visible.
            for (HlrSegments* const segments : {&lines.m_visible, &lines.m_hidden})
                for (HlrSegment& segment : *segments)
                    segment = {m_view.ToWindow(segment[0]), m_view.ToWindow(segment[1])};
        }
}
