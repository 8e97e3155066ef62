/*
 * Runs the lens itself: it holds the circle in paper units, the renderers, the buttons and the
 * slider, and answers what the lens covers, picks and saves. The circle is converted to pixels on
 * request, MakeView combines it with a scale and the point of interest, and CollectLensActors
 * finds the actors that meet the resulting view. Picking narrows these down to what the current
 * renderer draws; between BeginPick and EndPick one view is kept for the whole pick. Properties
 * and XML cover all the renderers, whereas a saved state holds depth, light and locks of the
 * current one alone.
 */
#include "engine/paper/lens/LitDigger.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/lens/Lit2dWidgetImageFromDigger.h"
#include "engine/paper/lens/LitDigOnionSkin.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/viewport/LitActorBoxes.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"
#include "sgl/draw/sglView.h"

#include <algorithm>
#include <cmath>

namespace {

// The flag exists for the sake of its initializer, which hands the viewport a way to make lenses
// while the program's statics are set up. The viewport can thus do without knowing this class.
[[maybe_unused]] const bool s_bDiggerPlugged =
    (CLitViewport::s_pMakeDigger = [](CLitViewport& viewport) -> LitForwardRef<CLitDigger> {
        return LitMake<CLitDigger>(viewport);
    });

/// In millimetres: no sheet is larger.
constexpr float LENS_LIMIT = 1e5f;

} // namespace

// The renderers have to stand in the order of the first LitLensButton values, which serve as
// indices into them. GetClipPlaneRenderer casts without a check on the strength of that.
CLitDigger::CLitDigger(CLitViewport& viewport)
    : CLitInspector(&viewport),
      m_renderers{LitMake<CLitDigOnionSkin>(viewport), LitMake<CLitDigXRay>(viewport),
                  LitMake<CLitDigClipPlane>(viewport), LitMake<CLitDigZoom>(viewport)},
      m_view(std::make_unique<sglView>()) {
    // The buttons keep a reference to the lens, which isn't finished yet at this point.
    for (std::uint32_t kind = 0; kind < LIT_BUTTON_COUNT; ++kind)
        m_buttons[kind] = std::make_unique<CLitDigPushButton>(*this, LitLensButton(kind));
    CLitInspector::SetPosition({m_dragStart.m_position.x, m_dragStart.m_position.y}, false);
    // A look through it is no part of the animation.
    CLitDigger::SetTracksInSync(false);
}

CLitDigger::~CLitDigger() = default;

void CLitDigger::DetachViewport() {
    if (!GetViewport()) return;
    // OpenGL objects can be released only while their context is current, and the viewport leads
    // to it; that is why the base class lets go of the viewport last. If the context can't be made
    // current, the release is skipped.
    if (const LitCurrentRC current(GetViewport()->GetRenderContext()); current)
        m_picture.ReleaseGLObjects();
    m_sourceWidget = nullptr;
    for (const auto& renderer : m_renderers)
        renderer->DetachViewport();
    CLitInspector::DetachViewport();
}

bool CLitDigger::IsReady() const {
    // Each test guards the next one. MakeView relies on the whole of it, so ask here before
    // calling that.
    const CLitViewport* const viewport = GetViewport();
    return viewport && viewport->GetVornic() && viewport->GetVornic()->GetSceneManager() &&
           viewport->GetCamera() && !viewport->GetSize().isEmpty();
}

// Geometry

LitLensCircle CLitDigger::GetCircle() const {
    const CLitViewport* const viewport = GetViewport();
    // Converted anew at each call, as the circle is stored in paper units alone. Without a
    // viewport the pixel ratio counts as 1.
    const sglVec2f center = CLitPaperOutputManager::PaperToScreen(
        viewport, {float(GetPosition().x()), float(GetPosition().y())});
    return {{center.x, center.y},
            CLitPaperOutputManager::PaperToScreenLength(viewport, double(m_fRadius)),
            viewport ? viewport->GetPixelRatio() : 1};
}

QPointF CLitDigger::ToPaper(const QPointF& pixel) const {
    const sglVec2f place =
        CLitPaperOutputManager::ScreenToPaper(GetViewport(), {float(pixel.x()), float(pixel.y())});
    return {place.x, place.y};
}

void CLitDigger::SetRadius(float radius) {
    // A value out of range is ignored and the old radius stays. NaN fails both comparisons and is
    // ignored too.
    if (radius > 0 && radius < LENS_LIMIT) m_fRadius = radius;
}

void CLitDigger::Place(const sglVec3f& position) {
    // Negated as a whole so that NaN is turned away: it fails every comparison, and a plain test
    // for too large a value would let it pass.
    if (!(std::abs(position.x) < LENS_LIMIT && std::abs(position.y) < LENS_LIMIT)) return;
    SetPosition({position.x, position.y}, false);
    // A place set from here ends a drag of the lens's place; other drags go on.
    if (m_drag == Drag::LIT_PLACE) CancelDrag();
}

// What it shows

CLitDigClipPlane& CLitDigger::GetClipPlaneRenderer() const {
    return static_cast<CLitDigClipPlane&>(*m_renderers[LIT_BUTTON_CUTTING_PLANE]);
}

CLitModifiable* CLitDigger::GetLensRenderer(CLitView::Part kind) {
    switch (kind) {
    case CLitView::LIT_DIG_ONION_SKIN:
        return m_renderers[LIT_BUTTON_ONION_SKIN].get();
    case CLitView::LIT_DIG_X_RAY:
        return m_renderers[LIT_BUTTON_X_RAY].get();
    case CLitView::LIT_DIG_CLIP_PLANE:
        return m_renderers[LIT_BUTTON_CUTTING_PLANE].get();
    case CLitView::LIT_DIG_ZOOM:
        return m_renderers[LIT_BUTTON_ZOOM].get();
    default:
        // SaveXML calls through the result without a test, so every part in LENS_PARTS needs a
        // case above.
        return nullptr;
    }
}

void CLitDigger::SetRendererIndex(std::uint32_t index) {
    // An index beyond the renderers is ignored, which keeps GetCurrentRenderer within the array.
    if (index < RENDERER_COUNT) m_nRenderer = index;
}

LitLensView CLitDigger::MakeView(double scale) const {
    // The assert is gone in builds with NDEBUG, where a missing viewport would then be
    // dereferenced.
    assert(IsReady());
    return {*GetViewport(), GetCircle(), UsesInterest() ? std::optional(m_interest) : std::nullopt,
            scale};
}

CLitDigger::Actors CLitDigger::CollectLensActors(const LitLensView& view, bool rayOrder) const {
    // The first pass goes by the stored boxes. The second one below drops what the lens doesn't
    // show and tests the actor's own bound again.
    Actors actors = GetViewport()->GetManager()->GetActorBoxes().FindActors(
        [&view](const CLitBBox& box) { return view.Meets(box); });
    std::erase_if(actors, [&view](CLitActor* actor) {
        return actor->GetVisibilityMode() != LIT_MODE_SHOWN || actor->Is2dOverlay() ||
               actor->IsGround() || actor->IsCompass() || actor->IsPlacedAsCallout() ||
               !view.Meets(actor->GetWorldBound());
    });
    // Without ray order the actors keep the order of the search, and those cut away by a section
    // stay in.
    if (!rayOrder) return actors;
    // What a section has taken away can't be peeled any more.
    const LitCutAway cut(*GetViewport());
    std::erase_if(actors, [&](CLitActor* actor) {
        return cut.HidesAll(*actor) || IsHiddenByCuttingPlanes(*actor, *GetViewport());
    });
    const auto [origin, direction] = view.GetFocusRay();
    // Nearest first, which ChooseDrawn counts on when it skips the peeled ones from the front.
    CLitSceneManager::SortActorsAlongRay(origin, direction, actors);
    return actors;
}

void CLitDigger::ReadInterestAt(const QPoint& pixel) {
    constexpr int RINGS = 10, SECTORS = 16;
    sglVec3f point;
    // The search around the pixel reaches as far as the lens's radius. If it finds no point, the
    // former interest stays.
    if (GetViewport()->ReadPointNearPixel(pixel, point, float(GetCircle().m_dRadius), RINGS,
                                          SECTORS))
        m_interest = point;
}

// Picking

void CLitDigger::FilterPickList(const QPoint& point, Actors& actors) {
    // Outside the lens, or while it has nothing to show, the list is left as it came.
    if (!IsReady() || !IsInLens(point) || !HasContent()) return;
    // During a pick the camera looks through the lens already.
    actors = CollectLensActors(m_pickView ? *m_pickView : MakeView(GetCurrentRenderer().GetScale()),
                               true);
    // Actors that the renderer has peeled away can't be picked, so one can pick what lies behind
    // them. The removal keeps the ray order of the rest.
    const auto drawn = GetCurrentRenderer().ChooseDrawn(actors);
    std::erase_if(actors, [&drawn](CLitActor* actor) { return !drawn.contains(actor); });
}

bool CLitDigger::BeginPick(const QPoint& corner1, const QPoint& corner2) {
    // The middle of the rectangle decides whether the pick belongs to the lens. False also comes
    // back while another pick is still open.
    if (m_pick || !IsReady() || !IsInLens((corner1 + corner2) / 2)) return false;
    // The view is made first, since m_pick is built from it. The renderer's turn comes last, when
    // the camera already looks through the lens.
    m_pickView.emplace(MakeView(GetCurrentRenderer().GetScale()));
    m_pick.emplace(*m_pickView);
    GetCurrentRenderer().BeginPick(GetViewport()->GetRenderer());
    return true;
}

void CLitDigger::EndPick() {
    if (!m_pick) return;
    // The reverse order of BeginPick: the renderer finishes while the camera still looks through
    // the lens, and the view goes after the pick that was built from it. Without an open pick
    // nothing happens.
    GetCurrentRenderer().EndPick(GetViewport()->GetRenderer());
    m_pick.reset();
    m_pickView.reset();
}

std::vector<float> CLitDigger::ReadPickDepths(const QRect& pixels) const {
    return m_pick ? m_picture.ReadDepths(*GetViewport()->GetRenderContext(), pixels)
                  : std::vector<float>();
}

std::optional<QPointF> CLitDigger::FindPixel(const sglVec3f& point) const {
    const std::optional<QPointF> pixel =
        IsReady() ? MakeView(GetCurrentRenderer().GetScale()).ProjectThrough(point) : std::nullopt;
    // A point may project to a pixel beyond the rim, where the lens doesn't show it; that counts
    // as no pixel.
    return pixel && GetCircle().Contains(*pixel) ? pixel : std::nullopt;
}

double CLitDigger::GetScaleAt(const QPoint& point) const {
    return IsInLens(point) ? GetCurrentRenderer().GetScale() : 1;
}

// State

LitDiggerState CLitDigger::SaveState() const {
    const CLitDigRenderer& renderer = GetCurrentRenderer();
    LitDiggerState state;
    state.m_nRenderer = m_nRenderer;
    state.m_fRadius = m_fRadius;
    state.m_nRingWidth = m_nRingWidth;
    state.m_position = {float(GetPosition().x()), float(GetPosition().y()), 0};
    state.m_bInterestOn = m_bInterestOn;
    state.m_interest = m_interest;
    state.m_fDepth = renderer.m_fDepth;
    state.m_bLightOn = renderer.m_bLightOn;
    state.m_lightPosition = renderer.m_lightPosition;
    state.m_fSliderSpan = float(m_slider.m_dSpan);
    state.m_lockedActors = renderer.GetLockedNames();
    // What follows needs a viewport and a camera. Without them the slider's start and the cutting
    // direction keep the defaults of LitDiggerState.
    if (!IsReady()) return state;

    state.m_fSliderStart = float(m_slider.GetStartAngle());
    // Saved whichever renderer is current, although RestoreState uses it for the cutting plane
    // alone.
    const auto direction = GetClipPlaneRenderer().GetDirection(*GetViewport()->GetCamera());
    state.m_cameraFrame = direction.m_frame;
    state.m_dFar = direction.m_dFar;
    state.m_dNear = direction.m_dNear;
    return state;
}

void CLitDigger::RestoreState(const LitDiggerState& state) {
    constexpr std::int32_t THINNEST_RING = 2, WIDEST_RING = 100;
    // Has to come first, because depth, light and locks below go to whichever renderer is current
    // then.
    SetRendererIndex(state.m_nRenderer);
    SetRadius(state.m_fRadius);
    // Brought into range instead of refused: 0 becomes 2 and 500 becomes 100.
    m_nRingWidth = std::clamp(state.m_nRingWidth, THINNEST_RING, WIDEST_RING);
    Place(state.m_position);
    m_bInterestOn = state.m_bInterestOn;
    m_interest = state.m_interest;
    // GetDepthAt divides by the span, so 0 must not get in. The saved start of the slider isn't
    // read, as GetStartAngle works it out from the edges.
    if (state.m_fSliderSpan > 0 && state.m_fSliderSpan < 2 * std::numbers::pi)
        m_slider.m_dSpan = state.m_fSliderSpan;
    CLitDigRenderer& renderer = GetCurrentRenderer();
    // Taken over unchecked; GetShare limits it where the renderers use it.
    renderer.m_fDepth = state.m_fDepth;
    renderer.m_bLightOn = state.m_bLightOn;
    renderer.m_lightPosition = state.m_lightPosition;
    if (&renderer == &GetClipPlaneRenderer())
        GetClipPlaneRenderer().SetPlaneFromFrame(
            {state.m_cameraFrame, state.m_dFar, state.m_dNear});
    renderer.SetLockedNames(state.m_lockedActors);
}

// Properties

void CLitDigger::GetModifiers(CLitModifierList& list, bool all) {
    static const auto s_properties = [] {
        const auto self = [](CLitDigger& digger) { return &digger; };
        const auto getPosition = [](CLitDigger& digger) {
            return sglVec3f{float(digger.GetPosition().x()), float(digger.GetPosition().y()), 0};
        };
        LitPropertyTable<CLitDigger> table;
        table.Add(LitMake<CLitPropNumerical<float>>(u"Digger.Radius"), &CLitDigger::GetRadius,
                  &CLitDigger::SetRadius);
        // Goes through Place, so values from a document meet the same limits as any others. The
        // point of interest is written straight to its field.
        table.Add(LitMake<CLitPropVect>(u"Digger.Position"), getPosition, &CLitDigger::Place);
        table.AddField(LitMake<CLitPropVect>(u"Digger.COIPos"), self, &CLitDigger::m_interest);
        table.AddField(LitMake<CLitProp<bool>>(u"Digger.COIOn"), self, &CLitDigger::m_bInterestOn);
        table.Add(LitMake<CLitPropEnum>(u"Digger.Renderer"), &CLitDigger::m_nRenderer,
                  &CLitDigger::SetRendererIndex);
        return table;
    }();
    CLitInspector::GetModifiers(list, all);
    s_properties.Append(*this, list, all);
}

void CLitDigger::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = SaveLensObject(*this, parent, context);
    // The renderers' elements are nested in the lens's own, in the order of LENS_PARTS.
    for (const CLitView::Part kind : CLitView::LENS_PARTS)
        GetLensRenderer(kind)->SaveXML(element, context);
}

// The lens's tracks are spread over itself and its renderers, so this flag and the two below are
// passed on to all of them, the current one or not.
void CLitDigger::SetAnimated(bool on) {
    CLitInspector::SetAnimated(on);
    for (const auto& renderer : m_renderers)
        renderer->SetAnimated(on);
}

void CLitDigger::SetTracksInSync(bool on) {
    CLitInspector::SetTracksInSync(on);
    for (const auto& renderer : m_renderers)
        renderer->SetTracksInSync(on);
}

void CLitDigger::SetShown(bool on) {
    CLitInspector::SetShown(on);
    for (const auto& renderer : m_renderers)
        renderer->SetShown(on);
}
