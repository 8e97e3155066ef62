#pragma once

#include "engine/settings/profiles/LitHLRSettings.h"
#include "engine/vectorize/export/LitActorPicture.h"
#include "engine/vectorize/raster/LitRasterSurface.h"
#include "engine/vectorize/raster/LitRasterToVector.h"

#include <functional>
#include <map>

class CLit2dWidgetPanel;

/// Traces what a viewport shows of some actors as regions of flat colour. One picture of the actors
/// serves all passes, and each actor is traced in its own box. Results are in pixels of the
/// viewport, measured on the paper.
///
/// The viewport is enlarged while the object lives. A pass returns false when the user cancels it;
/// where the context can't make the pictures it stores nothing and succeeds.
class CLitVectorizeColorRegions {
public:
    using Traced = LitRef<CLitRasterToVector>;
    using Results = std::map<CLitActor*, Traced>;
    using SectionResults = std::map<std::pair<CLitActor*, CLitActor*>, Traced>;

    /// How cast shadows darken colours.
    struct ShadowBlend {
        CLitColor m_fill;
        /// Percent of a pixel's own colour that stays.
        std::int32_t m_nTransparency;
    };

    /// The pictures have about ((1 + 0.02 details) 512)^2 pixels. The panel, if any, limits them.
    CLitVectorizeColorRegions(CLitViewport& viewport, std::vector<CLitActor*> actors,
                              std::int32_t details, const CLit2dWidgetPanel* panel);
    ~CLitVectorizeColorRegions();
    CLitVectorizeColorRegions(const CLitVectorizeColorRegions&) = delete;
    CLitVectorizeColorRegions& operator=(const CLitVectorizeColorRegions&) = delete;

    /// By actor, or all together under null.
    bool TraceColors(const LitColorRegionSettings& settings, bool noOutlines,
                     const std::optional<ShadowBlend>& shadows, Results& results) const;
    /// The area that some of the actors take together; null when none of them is seen.
    bool TraceActors(const std::vector<CLitActor*>& actors, Traced& result) const;
    bool TraceShadow(Traced& result) const;
    /// The caps, by actor and cutting plane.
    bool VectorizeSections(SectionResults& results) const;

private:
    using Region = LitActorPicture::Region;
    /// The colour of a pixel of the viewport, as 0xRRGGBB.
    using Painter = std::function<std::uint32_t(int x, int y)>;
    using Mask = std::function<bool(int x, int y)>;

    void Enlarge(std::int32_t details);
    /// Null also outside of the paper and of the panel.
    const Region* GetRegionAt(int x, int y) const;
    bool IsInPanel(int x, int y) const;
    QRect GetBoxOf(const std::vector<CLitActor*>& actors) const;
    /// A frame of the scene alone; empty when it can't be read.
    LitRef<CLitRasterSurface> ReadBack(bool lighting, bool noOutlines) const;
    /// A frame of the caps alone, in plain colours; null when nothing is cut.
    LitRef<CLitRasterSurface> ReadCaps() const;
    Mask FindShadow() const;
    LitRef<CLitRasterSurface> Paint(const QRect& box, const Painter& painter) const;
    bool Trace(const QRect& box, const Painter& painter, const LitTraceColors& colors,
               Traced& result) const;
    bool TraceMask(const QRect& box, const Mask& mask, Traced& result) const;

    CLitViewport& m_viewport;
    const std::vector<CLitActor*> m_actors;
    const QSize m_formerSize;
    /// In pixels of the enlarged viewport.
    QRect m_paper;
    std::optional<QRectF> m_panelRect;
    bool m_bRoundPanel = false;
    std::optional<LitActorPicture> m_picture;
    /// Around each actor's surface and caps.
    std::map<CLitActor*, QRect> m_boxes;
};
