#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/settings/profiles/LitHLRSettings.h"
#include "engine/vectorize/raster/LitRasterToVector.h"
#include "engine/vectorize/write/LitHotSpot.h"

#include <QSize>

#include <map>

class CLit2dWidgetPanel;
class CLitActor;
class CLitVectorizeHiddenLineRemoval;
class CLitVornic;

/// What one vector export has produced. It shares its results with the passes that made them, so
/// they stay valid when the next export starts.
class CLitVectorizeSave : public CLitObject {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitVectorizeSave); }

    /// Also takes the widths of lines from them, none below 0.1.
    void SetSettings(const LitHLRSettings& settings);
    const LitHLRSettings& GetSettings() const { return m_settings; }

    /// Not owned: the document keeps the record.
    CLitVornic* m_pDocument = nullptr;
    /// All actors of the scene at the time; not owned.
    std::vector<CLitActor*> m_actors;
    /// Of the viewport, in pixels.
    QSize m_size{800, 800};
    float m_fThickness = 1;
    float m_fThicknessOutlines = 0.5f;
    float m_fThicknessSilhouettes = 1;

    /// Holds the lines by their kinds, the arcs and the segments of annotations.
    LitForwardRef<CLitVectorizeHiddenLineRemoval> m_hiddenLines;
    /// By actor; under null when the scene was traced as a whole.
    std::map<CLitActor*, LitRef<CLitRasterToVector>> m_regionResults;
    /// The cut faces, by actor and cutting plane.
    std::map<std::pair<CLitActor*, CLitActor*>, LitRef<CLitRasterToVector>> m_overlayResults;
    LitRef<CLitRasterToVector> m_shadow;
    std::vector<LitRef<CLitHotSpot>> m_hotSpots;
    /// Null unless the export went into a 2D panel.
    LitForwardRef<CLit2dWidgetPanel> m_panel;

private:
    LitHLRSettings m_settings;
};
