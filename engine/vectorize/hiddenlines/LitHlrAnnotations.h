#pragma once

#include "engine/vectorize/hiddenlines/LitHlrOccluders.h"
#include "engine/vectorize/hiddenlines/LitHlrResults.h"

class HlrCuts;

/// Takes the lines of annotations through hidden-line removal. The viewport must have drawn the
/// view, so that annotations have their sizes.
class HlrAnnotations {
public:
    /// `gap` is the room that other lines leave beside those of annotations, in points.
    HlrAnnotations(CLitViewport& viewport, const HlrView& view, const HlrCuts& cuts, float gap);

    /// All lines count as visible yet. Empty for an annotation that the panel's border would cut.
    /// `bands` receives the triangles that keep other lines off.
    std::optional<HlrPublication> Collect(CLitPub& publication,
                                          std::vector<HlrTriangle>& bands) const;
    /// Finds the hidden pieces, and projects all into the window.
    void Finish(HlrPublication& publication, const HlrOccluders& occluders) const;

private:
    std::optional<double> GetClearance(const CLitDrawComponent& component) const;
    void Cut(const CLitPub& publication, HlrSegments& segments) const;
    void AppendBand(HlrSegment segment, double clearance, bool onTop,
                    std::vector<HlrTriangle>& bands) const;

    CLitViewport& m_viewport;
    const HlrView& m_view;
    const HlrCuts& m_cuts;
    /// In pixels.
    const double m_dGap;
};
