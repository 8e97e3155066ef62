/*
 * Holds the camera's frame in a component's own coordinates, so that its points reach the camera's
 * coordinates in one step. The constructors work the frame out once; the methods only read it, so
 * a view is good for one placement and one camera position.
 */
#include "engine/annotations/lines/LitVectorView.h"

#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

LitVectorView::LitVectorView(const CLitFrame& frame, const CLitViewport* viewport)
    : m_pViewport(viewport) {
    if (const CLitCamera* const camera = viewport ? viewport->GetCamera() : nullptr)
        m_eye = camera->GetFrame();
    m_eye.ApplyMatrix(frame.GetInverseMatrix());
}

LitVectorView::LitVectorView(const CLitFrame& frame, const CLitDC* dc)
    : LitVectorView(frame, dc ? dc->GetViewport() : nullptr) {}

float LitVectorView::GetPixelLength(const sglVec3f& point) const {
    // Without a viewport there is nothing to measure, and a pixel counts as one unit.
    if (!m_pViewport) return 1;
    return CLitDrawComponent::ComputeScreenScaleAt(
               m_eye, m_pViewport->GetRenderer().GetFrameMatrices(), point) *
           m_eye.GetXAxis().length();
}

void LitVectorView::AppendStrip(CLitDrawComponent::Segments::mapped_type& segments,
                                std::span<const sglVec3f> points, bool closed) const {
    if (points.size() < 2) return;
    // The remainder leads a closed strip back to its start: three points give the segments 0-1,
    // 1-2 and 2-0, but only the first two when open.
    for (std::size_t i = 1; i < points.size() + (closed ? 1 : 0); ++i)
        segments.push_back(
            {sglVec3d(ToCamera(points[i - 1])), sglVec3d(ToCamera(points[i % points.size()]))});
}
