/*
 * Turns the view of some actors into vector shapes: by colour, as silhouettes, as shadow or as
 * caps of cutting planes. The constructor enlarges the viewport and takes a LitActorPicture at
 * that size; the destructor brings the former size back. In between, the size must not change,
 * because the picture, the boxes and the images of ReadBack are all addressed by the same pixels.
 * Each kind of output is a function from a pixel to a colour or to yes and no, which Paint turns
 * into an image and Trace into shapes in the coordinates of the paper.
 */
#include "engine/vectorize/export/LitVectorizeColorRegions.h"

#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/cutting/LitDrawCuttingPlane.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitColorReduction.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <QLineF>
#include <QRgb>
#include <QScopedValueRollback>
#include <QScopeGuard>

#include <set>

namespace {

constexpr std::uint32_t PAPER_WHITE = 0xFFFFFF, INK_BLACK = 0;
/// Marks pixels that belong to no region.
constexpr std::uint32_t KEY_MAGENTA = 0xFF00FF;
constexpr std::int32_t ONE_WHITE_LIGHT = 7;

CLitColor UnpackRgb(std::uint32_t rgb) {
    return {std::uint8_t(qRed(rgb)), std::uint8_t(qGreen(rgb)), std::uint8_t(qBlue(rgb))};
}

// The transparency is the percentage of the own colour that is kept: at 60, a channel of 200 under
// a fill of 0 becomes (60 * 200 + 40 * 0) / 100 = 120. Values outside of 0 to 100 are clamped.
std::uint32_t BlendShadow(std::uint32_t rgb, const CLitVectorizeColorRegions::ShadowBlend& shadow) {
    const int kept = std::clamp(shadow.m_nTransparency, 0, 100);
    const auto mix = [&](int own, int fill) { return (kept * own + (100 - kept) * fill) / 100; };
    return qRgba(mix(qRed(rgb), shadow.m_fill.m_nRed), mix(qGreen(rgb), shadow.m_fill.m_nGreen),
                 mix(qBlue(rgb), shadow.m_fill.m_nBlue), 0);
}

void ShowCuttingPlanes(const CLitViewport& viewport, bool on) {
    for (const auto& shown : viewport.GetManager()->GetCuttingPlanes())
        if (const auto* const plane = dynamic_cast<const CLitCuttingPlane*>(shown.get());
            plane && plane->GetDrawable())
            plane->GetDrawable()->SetRectangleShown(on);
}

} // namespace

CLitVectorizeColorRegions::CLitVectorizeColorRegions(CLitViewport& viewport,
                                                     std::vector<CLitActor*> actors,
                                                     std::int32_t details,
                                                     const CLit2dWidgetPanel* panel)
    : m_viewport(viewport), m_actors(std::move(actors)), m_formerSize(viewport.GetSize()) {
    // Comes first, since the paper, the panel and the picture are all measured in pixels of the
    // enlarged viewport.
    Enlarge(details);
    const CLitIPaper* const paper = viewport.GetPaper();
    m_paper = paper ? paper->GetPaperExtent(viewport).toRect() : QRect({}, viewport.GetSize());
    if (const auto* const area = dynamic_cast<const CLit2dWidgetArea*>(panel);
        area && area->GetDrawable2d()) {
        m_panelRect = area->GetDrawable2d()->GetPixelRect(&viewport);
        m_bRoundPanel = area->GetShape() == LIT_AREA_CIRCLE;
    }
    m_picture = LitActorPicture::Render(viewport, m_actors);
    if (!m_picture) return;
    // The surface of an actor and its caps share one box. Without a picture there are no boxes,
    // and GetBoxOf returns an empty one.
    for (const Region& region : m_picture->GetRegions())
        m_boxes[region.m_pActor] |= region.m_box;
}

CLitVectorizeColorRegions::~CLitVectorizeColorRegions() {
    m_viewport.OnSize(m_formerSize.width(), m_formerSize.height());
}

void CLitVectorizeColorRegions::Enlarge(std::int32_t details) {
    const CLitRC* const rc = m_viewport.GetRenderContext();
    // The check for an empty size also keeps the divisions below from dividing by zero.
    if (!rc || !rc->UsesFrameBuffers() || m_formerSize.isEmpty()) return;
    const double width = m_formerSize.width(), height = m_formerSize.height();
    // Aims at a mean side of 512 pixels, plus 2 percent per step of detail, but never shrinks for
    // that. With 50 details, 1024 x 256 has a mean side of 512 and is doubled to 2048 x 512. The
    // limit of the frame buffer applies to the longer side and may lower the factor.
    const double wanted = std::max((details * 0.02 + 1) * 512 / std::sqrt(width * height), 1.0);
    const QSize size =
        m_formerSize * std::min(wanted, rc->GetMaxFrameBufferSize() / std::max(width, height));
    m_viewport.OnSize(size.width(), size.height());
}

bool CLitVectorizeColorRegions::IsInPanel(int x, int y) const {
    if (!m_panelRect) return true;
    // The centre of the pixel decides.
    const QPointF point(x + 0.5, y + 0.5);
    if (!m_bRoundPanel) return m_panelRect->contains(point);
    // A circle fits the shorter side, with one pixel to spare: in a panel of 100 x 80, the radius
    // is 41.
    return QLineF(point, m_panelRect->center()).length() <=
           std::min(m_panelRect->width(), m_panelRect->height()) / 2 + 1;
}

const LitActorPicture::Region* CLitVectorizeColorRegions::GetRegionAt(int x, int y) const {
    // Needs m_picture. Pixels off the paper or the panel count as background, even where the
    // picture shows an actor.
    return m_paper.contains(x, y) && IsInPanel(x, y) ? m_picture->GetRegionAt(x, y) : nullptr;
}

// Actors that are not seen add nothing. The box is not cut to the paper; the pixel functions take
// care of that.
QRect CLitVectorizeColorRegions::GetBoxOf(const std::vector<CLitActor*>& actors) const {
    QRect box;
    for (CLitActor* const actor : actors)
        if (const auto found = m_boxes.find(actor); found != m_boxes.end()) box |= found->second;
    return box;
}

LitRef<CLitRasterSurface> CLitVectorizeColorRegions::ReadBack(bool lighting,
                                                              bool noOutlines) const {
    CLitRenderer& renderer = m_viewport.GetRenderer();
    const LitCurrentRC current(m_viewport.GetRenderContext());
    // The rollbacks and the guard below undo each change on every way out, so the viewport draws
    // as before.
    const QScopedValueRollback switches(renderer.m_switches);
    renderer.m_switches.m_bOverlays = renderer.m_switches.m_bAnnotations = false;
    const QScopedValueRollback background(renderer.m_background.m_color, UnpackRgb(PAPER_WHITE));
    // The guard takes the present outlines and mode when it is made, so it has to stand before the
    // lines that change them.
    const auto restore = qScopeGuard([this, &renderer, outlined = renderer.AreMeshOutlinesOn(),
                                      mode = CLitDC::GetCurrent().GetMode()] {
        CLitDC::GetCurrent().SetMode(mode);
        renderer.SetMeshOutlines(outlined);
        ShowCuttingPlanes(m_viewport, true);
    });
    ShowCuttingPlanes(m_viewport, false);
    const QScopedValueRollback lit(renderer.m_bLighting, lighting);
    if (noOutlines) renderer.SetMeshOutlines(false);
    CLitDC::GetCurrent().SetMode(LitDrawMode::LIT_VECTORIZE);
    m_viewport.Draw(false, false);

    const auto surface = LitMake<CLitRasterSurface>();
    surface->ReadColorRGBA(m_viewport.GetRenderContext()->GetFrameBuffer(LIT_BUFFER_SCENE), true);
    return surface;
}

LitRef<CLitRasterSurface> CLitVectorizeColorRegions::ReadCaps() const {
    auto* const sections =
        dynamic_cast<CLitCuttingPlaneRenderer*>(m_viewport.GetRenderer().GetSections());
    // TraceColors takes the colours of caps from the normal image if this returns null.
    if (!sections || !m_viewport.GetRenderer().IsSceneCut()) return nullptr;
    sections->SetVectorizeCapture(true);
    // Runs after ReadBack has drawn, so the capture is on for that one image only.
    const auto restore = qScopeGuard([sections] { sections->SetVectorizeCapture(false); });
    return ReadBack(false, true);
}

// A pixel lies in the shadow when one light leaves it less than a quarter of its own brightness.
CLitVectorizeColorRegions::Mask CLitVectorizeColorRegions::FindShadow() const {
    CLitRenderer& renderer = m_viewport.GetRenderer();
    const std::int32_t lights = renderer.GetLightingMode();
    renderer.SetLightingMode(ONE_WHITE_LIGHT);
    const LitRef<CLitRasterSurface> lit = ReadBack(true, true);
    renderer.SetLightingMode(lights);
    // The function keeps both images alive, but uses this object and must not outlive it.
    return [this, lit, unlit = ReadBack(false, true)](int x, int y) {
        // The comparison with the unlit image makes the test independent of the surface's colour:
        // for 200 unlit, 49 is shadow (196 < 200) and 50 is not. The region is checked first, as
        // Trace also asks for pixels around the box, which may lie outside of the images.
        return GetRegionAt(x, y) && 4 * qGray(lit->GetPixel(x, y)) < qGray(unlit->GetPixel(x, y));
    };
}

LitRef<CLitRasterSurface> CLitVectorizeColorRegions::Paint(const QRect& box,
                                                           const Painter& painter) const {
    const auto surface = LitMake<CLitRasterSurface>(box.width(), box.height(), 32);
    // The painter gets pixels of the viewport, while the image counts from the corner of the box.
    for (int y = 0; y < box.height(); ++y)
        for (int x = 0; x < box.width(); ++x)
            surface->SetPixel(x, y, painter(box.left() + x, box.top() + y));
    return surface;
}

bool CLitVectorizeColorRegions::Trace(const QRect& box, const Painter& painter,
                                      const LitTraceColors& colors, Traced& result) const {
    // Nothing to trace is no failure; `result` stays as it was.
    if (box.isEmpty()) return true;
    // The frame is the background around everything else.
    const QRect framed = box.adjusted(-2, -2, 2, 2);
    const auto traced = LitMake<CLitRasterToVector>();
    if (!traced->Convert(*Paint(framed, painter), colors)) return false;
    traced->PlaceInPicture(framed.left() - m_paper.left(), framed.top() - m_paper.top(),
                           m_paper.height());
    // Leads back from the enlarged pixels to the former ones: 500 of former width and 1000 now
    // give 0.5.
    traced->SetScale(float(m_formerSize.width()) / float(m_viewport.GetSize().width()));
    result = traced;
    return true;
}

bool CLitVectorizeColorRegions::TraceMask(const QRect& box, const Mask& mask,
                                          Traced& result) const {
    return Trace(
        box, [&](int x, int y) { return mask(x, y) ? INK_BLACK : PAPER_WHITE; },
        {.m_palette = {UnpackRgb(PAPER_WHITE), UnpackRgb(INK_BLACK)}}, result);
}

bool CLitVectorizeColorRegions::TraceColors(const LitColorRegionSettings& settings, bool noOutlines,
                                            const std::optional<ShadowBlend>& shadows,
                                            Results& results) const {
    if (!m_picture || GetBoxOf(m_actors).isEmpty()) return true;
    const bool blended = shadows && !settings.m_bPerActor;
    // Where shadows are blended in, the image is taken without light, or they would darken the
    // colours twice.
    const LitRef<CLitRasterSurface> frame = ReadBack(settings.m_bLight && !blended, noOutlines);
    const LitRef<CLitRasterSurface> caps = ReadCaps();
    // Takes two more images, so it is done only if they are needed.
    const Mask shadow = blended ? FindShadow() : Mask();
    const auto getColor = [&](int x, int y) {
        if (!IsInPanel(x, y)) return KEY_MAGENTA;
        const Region* const region = GetRegionAt(x, y);
        // Per actor, the background has to stay out of the shapes; in one common drawing it is
        // white paper.
        if (!region) return settings.m_bPerActor ? KEY_MAGENTA : PAPER_WHITE;
        const CLitRasterSurface& source = region->m_pPlane && caps ? *caps : *frame;
        const std::uint32_t own = source.GetPixel(x, y) & RGB_MASK;
        return shadow && shadow(x, y) ? BlendShadow(own, *shadows) : own;
    };
    LitTraceColors colors{settings.m_nColors,
                          UnpackRgb(KEY_MAGENTA),
                          settings.m_bPerActor || m_panelRect,
                          {UnpackRgb(PAPER_WHITE), UnpackRgb(INK_BLACK)}};
    // The common drawing belongs to no actor and is stored under null.
    if (!settings.m_bPerActor) return Trace(m_paper, getColor, colors, results[nullptr]);

    // One palette from the box of all actors, so that equal colours come out the same in each
    // actor's own drawing.
    colors.m_palette =
        ComputeDominantColors(*Paint(GetBoxOf(m_actors), getColor), std::max(colors.m_nCount, 2),
                              true, true, colors.m_background, colors.m_fixed);
    if (colors.m_palette.empty()) return false;
    return std::ranges::all_of(m_actors, [&](CLitActor* actor) {
        const auto getOwnColor = [&](int x, int y) {
            const Region* const region = GetRegionAt(x, y);
            // Takes in the caps of the actor, as their regions name it too.
            return region && region->m_pActor == actor ? getColor(x, y) : KEY_MAGENTA;
        };
        const QRect box = GetBoxOf({actor});
        // The box is checked before `results[actor]` would create an entry, so actors that are not
        // seen have none. The first failure ends the loop.
        return box.isEmpty() || Trace(box, getOwnColor, colors, results[actor]);
    });
}

bool CLitVectorizeColorRegions::TraceActors(const std::vector<CLitActor*>& actors,
                                            Traced& result) const {
    const std::set<CLitActor*> wanted(actors.begin(), actors.end());
    const auto isWanted = [&](int x, int y) {
        const Region* const region = GetRegionAt(x, y);
        return region && wanted.contains(region->m_pActor);
    };
    // Without a picture the box is empty, and Trace returns before it asks for a pixel.
    return TraceMask(GetBoxOf(actors), isWanted, result);
}

bool CLitVectorizeColorRegions::TraceShadow(Traced& result) const {
    return !m_picture || TraceMask(GetBoxOf(m_actors), FindShadow(), result);
}

bool CLitVectorizeColorRegions::VectorizeSections(SectionResults& results) const {
    return !m_picture || std::ranges::all_of(m_picture->GetRegions(), [&](const Region& cap) {
        // GetRegionAt points into the same list that is walked here, so the address tells the
        // regions apart, even two caps of one actor.
        const auto isCap = [&](int x, int y) { return GetRegionAt(x, y) == &cap; };
        // Surfaces and unseen caps are passed over as successes, before an entry is made for them.
        return !cap.m_pPlane || cap.m_box.isEmpty() ||
               TraceMask(cap.m_box, isCap, results[{cap.m_pActor, cap.m_pPlane}]);
    });
}
