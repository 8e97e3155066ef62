#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/settings/profiles/LitHLRSettings.h"
#include "engine/vectorize/hiddenlines/LitHlrResults.h"

class CLit2dWidgetPanel;
class CLitProgressBar;
class CLitViewport;

/// "Vectorize.HLR.SilhouetteMode": what a silhouette must stand clear of to count as one.
enum LitSilhouetteMode : std::int32_t {
    LIT_SILHOUETTES_ALL = 0,
    LIT_SILHOUETTES_OF_ACTORS = 1,
    LIT_SILHOUETTES_OF_MODEL = 2
};

/// Turns a 3D view into vector lines: the visible and the hidden pieces of the edges, silhouettes
/// and sections of its objects, and of the lines of its annotations.
///
/// An edge loses the stretches that triangles hide, which are computed in double precision and on
/// all cores. Results are in the order of the objects, and the same in every run.
class CLitVectorizeHiddenLineRemoval : public CLitObject {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitVectorizeHiddenLineRemoval); }

    /// Not owned; the results name them.
    void SetObjects(std::vector<CLitActor*> objects) { m_objects = std::move(objects); }
    /// A LitSilhouetteMode; other values stand for the first.
    void SetSilhouetteMode(std::int32_t mode) { m_nSilhouetteMode = mode; }
    /// Keeps only what lies in the panel; null for the whole paper.
    void SetClipPanel(CLit2dWidgetPanel* panel);

    /// False, without results, when the viewport shows nothing or the user cancels. The view stays
    /// as it is; actors keep the outlines that were made for them.
    bool Execute(CLitViewport* viewport);
    void ClearResults();

    /// At most one set for each object.
    const std::vector<HlrStripSet>& GetResults(HlrLineKind kind) const { return m_results[kind]; }
    const std::vector<HlrArc>& GetArcs() const { return m_arcs; }
    const std::vector<HlrPublication>& GetPublications() const { return m_publications; }

    LitHLRSettings m_settings;
    /// Not owned; may be null.
    CLitProgressBar* m_pProgress = nullptr;
    bool m_bWithThreads = true;

private:
    class Run;

    std::vector<CLitActor*> m_objects;
    std::int32_t m_nSilhouetteMode = LIT_SILHOUETTES_ALL;
    LitForwardRef<CLit2dWidgetPanel> m_clipPanel;

    std::array<std::vector<HlrStripSet>, HLR_LINE_KINDS> m_results;
    std::vector<HlrArc> m_arcs;
    std::vector<HlrPublication> m_publications;
};
