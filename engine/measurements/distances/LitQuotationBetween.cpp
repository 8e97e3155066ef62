/*
 * Common ground for measurements between two anchored features. FollowAnchors looks up the frames
 * of both, lets the drawable choose a frame for the actor, and stores the features relative to it,
 * so that painting works in the actor's coordinates. Measured sizes stay as they were; growth
 * since then goes into separate scales. GetTextPoint keeps a moved label on its line, and
 * MakeFeatureTable exposes the stored sizes and frames as properties.
 */
#include "engine/measurements/distances/LitQuotationBetween.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/viewport/LitViewport.h"

void CLitDrawQuotationBetween::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotation::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationBetween*>(&source)) {
        m_frames = other->m_frames;
        m_sizes = other->m_sizes;
        m_scales = other->m_scales;
    }
}

CLitFrame CLitDrawQuotationBetween::ChooseFrame(const Frames& world) const {
    CLitFrame frame = world[0];
    frame.SetOrigin(LitSpan{world[0].GetOrigin(), world[1].GetOrigin()}.GetMiddle());
    return frame;
}

// A line runs along the x axis of its frame; for the other kinds the z axis is the one that
// counts.
CLitAxis CLitDrawQuotationBetween::GetAxis(std::size_t feature) const {
    const CLitFrame& frame = m_frames[feature];
    const bool isLine = GetKind(feature) == LitAnchored::LINE;
    return {frame.GetOrigin(), isLine ? frame.GetXAxis() : frame.GetZAxis()};
}

void CLitDrawQuotationBetween::PaintLine(LitMeasurePainter& painter, std::size_t feature) const {
    // The line ends at its scaled size on the x axis: measured as 10 and scaled by 1.5 since, it
    // is drawn 15 long.
    if (m_bShowConstruction)
        painter.Line(GetOrigin(feature), m_frames[feature].PointToGlobal({GetSize(feature), 0, 0}),
                     {.m_nAlpha = 196, .m_nHiddenAlpha = 128, .m_fWidth = 3});
}

void CLitDrawQuotationBetween::PaintGuides(LitMeasurePainter& painter, const LitSpan& span,
                                           float width) const {
    LitMarkLook look = LIT_MARK_GUIDE;
    look.m_fWidth = width;
    // The span must start at feature 0 and end at feature 1, or the guides would cross.
    painter.Line(span.m_from, GetOrigin(0), look);
    painter.Line(span.m_to, GetOrigin(1), look);
}

LitAnchored CLitQuotationBetween::GetAnchorKind() const {
    const auto* const drawable = GetDrawableAs<CLitDrawQuotationBetween>();
    return drawable ? drawable->GetKind(0) : LitAnchored::AXIS;
}

void CLitQuotationBetween::FollowAnchors() {
    auto* const drawable = GetDrawableAs<CLitDrawQuotationBetween>();
    if (!drawable) return;
    const sglVec3f near = FindPointNearAnchors();
    const std::optional<CLitFrame> first = FindAnchorFrameFrom(near, 0, drawable->GetKind(0));
    const std::optional<CLitFrame> second = FindAnchorFrameFrom(near, 1, drawable->GetKind(1));
    // Both features are needed; if one can't be found, the drawable and the actor's place stay as
    // they are.
    if (!first || !second) return;
    drawable->m_frames = {*first, *second};
    for (const std::size_t i : {0u, 1u}) {
        // The stored frames are orthonormal and tell nothing of stretching, so the scale is taken
        // from the anchor itself. A circle without a scale gets 0, which makes its GetSize 0 as
        // well.
        const CLitFrame stretched = FindAnchor(std::int32_t(i))->GetWorldFrame();
        drawable->m_scales[i] = drawable->GetKind(i) == LitAnchored::LINE
                                    ? stretched.GetXAxis().length()
                                    : GetScaleOfCircle(stretched).value_or(0);
    }
    // The frame has to be chosen before the loop below, while both features still share the
    // coordinates they were found in.
    CLitFrame frame = KeepSide(drawable->ChooseFrame(drawable->m_frames));
    for (CLitFrame& feature : drawable->m_frames)
        feature.ApplyMatrix(frame.GetInverseMatrix());
    // The features were found relative to this point, so the actor's frame is shifted back only
    // now. Working close to zero keeps precision: near 1000000, neighbouring floats are 0.0625
    // apart.
    frame.Translate(near);
    PlaceAt(frame);
}

sglVec3f CLitQuotationBetween::GetTextPoint(const sglVec3f& point) const {
    const auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
    const std::optional<LitSpan> span = drawable ? drawable->GetSpan() : std::nullopt;
    if (!span) return point;
    const CLitAxis level(drawable->GetTextPosition(), span->m_to - span->m_from);
    // Nearest in space, which serves when there is no projection to go by.
    sglVec3f nearest = MeasureToAxis(level, point).m_from;
    const CLitViewport* const viewport = GetViewport();
    if (const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport)) {
        // Projects the point and takes the ray through that pixel, so the label goes where the
        // line looks nearest on the screen, however far the point lies in front of it or behind.
        const sglVec2f seen = projection->Project(GetWorldFrame().PointToGlobal(point));
        const CLitAxis ray = viewport->GetPickAxis(QPointF(seen.x, seen.y).toPoint());
        level.Distance(GetWorldFrame().AxisToLocal(ray), &nearest);
    }
    return nearest;
}

CLitQuotation::Table
CLitQuotationBetween::MakeFeatureTable(std::initializer_list<QStringView> sizeKeys,
                                       std::initializer_list<QStringView> frameKeys,
                                       std::int32_t label) {
    using Drawable = CLitDrawQuotationBetween;
    const LitPropertyLook look{.m_nLabel = label, .m_nOff = LIT_PROP_VISIBLE};
    Table table;
    LitQuotationRows::AddLabel(table);
    LitQuotationRows::AddDimensionLine(table);
    LitQuotationRows::AddShowConstruction(table);
    LitQuotationRows::AddCenterValue(table);
    LitQuotationRows::AddBetweenCorners(table);
    // Key i stands for feature i, so either list holds two keys at most. The index is captured by
    // value because the accessor is used after the loop has ended.
    for (std::size_t i = 0; i < sizeKeys.size(); ++i)
        LitQuotationRows::AddGeometry<Drawable>(
            table, MakeLengthPrototype(sizeKeys.begin()[i], look),
            [i](Drawable& drawable) -> float& { return drawable.m_sizes[i]; });
    for (std::size_t i = 0; i < frameKeys.size(); ++i)
        LitQuotationRows::AddGeometry<Drawable>(
            table, MakePropertyPrototype<CLitPropFrame>(frameKeys.begin()[i], look),
            [i](Drawable& drawable) -> CLitFrame& { return drawable.m_frames[i]; });
    return table;
}
