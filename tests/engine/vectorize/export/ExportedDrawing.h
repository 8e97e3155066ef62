/*
 * Replays a finished export record into a vector writer, so that a test can look at the drawing as
 * a whole. The hidden line results come first, as polylines and then as arcs. The publications
 * follow: an image or panel in them draws itself, and other components give only their visible
 * segments.
 */
#pragma once

#include "engine/geometry/outline/LitPolylines.h"
#include "engine/paper/panels/LitDrawPanelBase.h"
#include "engine/paper/vectorimage/LitDrawVectorImage.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/vectorize/hiddenlines/LitVectorizeHiddenLineRemoval.h"
#include "engine/vectorize/write/LitVectorizeSave.h"
#include "engine/vectorize/write/LitVectoWriter.h"
#include "engine/viewport/LitViewport.h"

#include <array>
#include <span>

/// Writes the visible lines of an export, its arcs, and the images on its sheet and in its scene.
/// The page has the size of the viewport, with a unit for each pixel.
inline void WriteExport(const CLitVectorizeSave& save, const CLitViewport& viewport,
                        CLitVectoWriter& writer) {
    // The record must hold a hidden line result, since the pointer is followed without a test.
    const CLitVectorizeHiddenLineRemoval& lines = *save.m_hiddenLines;
    for (const HlrLineKind kind : {HLR_EDGES, HLR_SILHOUETTES, HLR_SECTIONS})
        for (const HlrStripSet& set : lines.GetResults(kind))
            ReadPolylines(*set.m_strips).ForEach([&](std::span<const sglVec3f> points) {
                writer.WritePolyline(points, nullptr);
            });
    for (const HlrArc& arc : lines.GetArcs())
        writer.WriteEllipseArc(arc.m_ellipse, nullptr);

    for (const HlrPublication& publication : lines.GetPublications())
        for (const HlrComponentEdges& component : publication.m_components) {
            const CLitDrawComponent* const drawable = component.m_pComponent.get();
            if (const auto* const image = dynamic_cast<const CLitDrawVectorImage*>(drawable)) {
                // An image is written whole or not at all, as nothing here could cut it along the
                // edge of a part that covers some of it.
                if (component.IsOutlineWhole()) image->WriteVector(writer, viewport, 1);
            } else if (const auto* const panel = dynamic_cast<const CLitDrawPanelBase*>(drawable)) {
                // A copy, since the component's own frame is const and has yet to be carried
                // through the world frame of its publication.
                CLitFrame frame = component.m_frame;
                frame.ApplyMatrix(publication.m_pPublication->GetWorldFrame().GetMatrix());
                panel->WriteVector(writer, frame, viewport,
                                   viewport.GetRenderer().GetFrameMatrices(), 1);
            } else {
                for (const auto& [number, parts] : component.m_segments)
                    for (const auto& [a, b] : parts.m_visible)
                        writer.WritePolyline(std::array{sglVec3f(a), sglVec3f(b)}, nullptr);
            }
        }
}
