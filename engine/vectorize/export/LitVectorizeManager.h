#pragma once

#include "engine/settings/profiles/LitKProfileManager.h"
#include "engine/settings/profiles/LitVectorizeProperties.h"
#include "engine/settings/profiles/LitVectorizePropSet.h"
#include "engine/vectorize/write/LitVectorizeSave.h"

class CLitProgressBar;
class CLitViewport;

/// Turns the current view of a document into the data of a vector illustration: colour regions, hot
/// spots, caps, shadows and hidden lines. Also holds the profiles of its settings.
class CLitVectorizeManager : public CLitKProfileManager, public CLitVectorizePropSet {
public:
    using Actors = std::vector<CLitActor*>;
    enum ActorKind {
        PARTS = 0,
        ALL_VISIBLE = 1,
        /// Without the compass and the arrows that stay on top.
        IN_SCENE = 2
    };

    CLitVectorizeManager();

    std::size_t GetObjectSize() const override { return sizeof(CLitVectorizeManager); }
    bool HasDefaultProfile() const override { return false; }
    /// The current profile; may be null.
    CLitVectorizeProperties* GetCurrentSettings();
    /// Settings of the export.
    CLitVectorizeProperties& GetSettings() const { return *m_settings; }

    /// Limits the export to the panel; null for the whole paper.
    void SetPanel(CLit2dWidgetPanel* panel);
    /// The shown and the ghosted ones that have some opacity, without image areas, magnetic lines
    /// and callouts whose anchor is out of view.
    Actors CollectActors(ActorKind kind) const;

    /// The path's folder must exist, but no file is written or removed: the result is the save
    /// record. False when the user cancels; the former record stays then. The view is left as it
    /// was.
    bool Export(const QString& path);
    /// Of the last export that succeeded; may be null.
    CLitVectorizeSave* GetWriter() const { return m_writer.get(); }
    void ReleaseResults() { m_writer = nullptr; }

    LitColorRegionSettings m_region;
    LitHLRSettings m_hlr;
    /// Not owned; null stands for the document's.
    CLitProgressBar* m_pProgress = nullptr;

protected:
    LitRef<CLitProfileProperties> NewSet() const override;

private:
    CLitProgressBar* GetProgress() const;
    bool BuildColorRegions(CLitViewport& viewport, CLitVectorizeSave& save) const;
    bool BuildShapeFills(CLitViewport& viewport, CLitVectorizeSave& save) const;
    bool BuildHotSpots(CLitViewport& viewport, CLitVectorizeSave& save) const;
    bool BuildSectionRegions(CLitViewport& viewport, CLitVectorizeSave& save) const;
    bool BuildShadow(CLitViewport& viewport, CLitVectorizeSave& save) const;
    bool BuildHiddenLines(CLitViewport& viewport, CLitVectorizeSave& save) const;

    const LitRef<CLitVectorizeProperties> m_settings = LitMake<CLitVectorizeProperties>();
    LitForwardRef<CLit2dWidgetPanel> m_panel;
    LitRef<CLitVectorizeSave> m_writer;
};
