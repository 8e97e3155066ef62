/*
 * Surrounds the drawing of a viewport's picture with what it needs: buffers of the right size,
 * pending work brought up to date beforehand, and selection, hover and glow drawn over the result.
 * UpdateHotSpotMap fills m_hotSpots with the actors of the selected and highlighted hot spots, and
 * both highlighting methods take their colours from that map, so it has to be current before
 * DrawHighlights runs. PrepareFrame advances unfinished processes and FinishFrame notifies them.
 * Colours and switches that are changed for one drawing are put back by scoped guards.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitIMagnetAligner.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKProcessManager.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitICallouts.h"
#include "engine/viewport/LitICompass.h"
#include "engine/viewport/LitIHotSpot.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/values/LitLink.h"
#include "platform/Texts.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include <GL/gl.h>

namespace {

/// Texts of the string table.
enum Text : int {
    TEXT_HIDE_ACTOR = 11284,
    TEXT_MOVE_LIGHT = 11510,
    TEXT_MOVE_TARGET = 11511,
    TEXT_MOVE_CUT_OFF = 11512,
    TEXT_MOVE_COORDINATE_SYSTEM = 11557
};

/// A pixel, if the driver has so many.
constexpr int SMOOTH_SAMPLES = 8;
/// Pixels a side of what is blurred.
constexpr int SMALL_BUFFER = 250;

/// Renderers highlight in the colour of the settings.
class HighlightColor {
public:
    // The former colour is saved in the initialiser list, before the body replaces it.
    HighlightColor(CLitViewportPropSet& settings, const CLitColor& color)
        : m_settings(settings), m_former(settings.GetHighLightColor()) {
        settings.SetHighLightColor(color);
    }
    // Runs at each way out of the scope, so guards that are nested put the colours back in reverse
    // order.
    ~HighlightColor() { m_settings.SetHighLightColor(m_former); }
    // A copy would restore the colour a second time, perhaps after someone else has set a new one.
    HighlightColor(const HighlightColor&) = delete;
    HighlightColor& operator=(const HighlightColor&) = delete;

private:
    CLitViewportPropSet& m_settings;
    // Kept by value, since a reference into the settings would change along with them.
    const CLitColor m_former;
};

} // namespace

// The frame buffers of the viewport's size; cheap while it stays.
void CLitViewport::ResizeFrameBuffers() {
    const QSize size = GetSize();
    // A side of 0 means the size of the viewport; any other makes a square, so the glow buffer is
    // 250 by 250 however large the window is. Slots without a buffer are passed over.
    const auto create = [&](LitFrameBufferSlot slot, std::uint32_t attachments, int samples = 0,
                            int side = 0) {
        if (CLitGLFrameBuffer* const buffer = m_renderContext->GetFrameBuffer(slot))
            buffer->Create(side ? side : size.width(), side ? side : size.height(), attachments,
                           samples);
    };
    std::uint32_t attachments = LIT_ATTACH_DEPTH_STENCIL | LIT_ATTACH_COLOR | LIT_ATTACH_NORMALS;
    // Zero means that depth isn't also kept in a colour attachment of the scene buffer.
    const auto depthFormat =
        std::uint32_t(CLitPreferences::GetInstance().GetHardwareSupportDedicatedDepthBuffer());
    CLitGLFrameBuffer* const scene = m_renderContext->GetFrameBuffer(LIT_BUFFER_SCENE);
    if (scene && depthFormat) {
        // The format is set before create makes the buffer further down, which also needs the
        // attachment bit added here.
        scene->SetColorFormat(LIT_ATTACH_DEPTH_COLOR, depthFormat);
        attachments |= LIT_ATTACH_DEPTH_COLOR;
    }
    // A draft gets 0 samples. Otherwise the context's number counts: 4 stays 4, while 0 becomes 8
    // if idle smoothing is switched on and the kind is smooth.
    int samples = m_bDraft ? 0 : m_renderContext->GetSamples();
    // At rest, and in images, people may want smoother edges than while they work.
    if (!m_bDraft && !samples && m_renderer->m_switches.m_bIdleAntiAliasing &&
        m_renderer->m_nAntiAliasingKind == LIT_ANTI_ALIASING_SMOOTH)
        samples = SMOOTH_SAMPLES;
    create(LIT_BUFFER_SCENE, attachments, samples);
    // This one has the depth colour attachment whatever the preferences say, and no samples of its
    // own.
    create(LIT_BUFFER_SAVED, LIT_ATTACH_DEPTH_STENCIL | LIT_ATTACH_COLOR | LIT_ATTACH_NORMALS |
                                 LIT_ATTACH_DEPTH_COLOR);
    create(LIT_BUFFER_CAPPING, LIT_ATTACH_DEPTH_STENCIL | LIT_ATTACH_COLOR);
    create(LIT_BUFFER_PICKING, LIT_ATTACH_DEPTH | LIT_ATTACH_COLOR);
    // The lens takes the same number of samples as the scene, so that edges inside and outside it
    // look alike.
    create(LIT_BUFFER_LENS, LIT_ATTACH_DEPTH_STENCIL | LIT_ATTACH_COLOR | LIT_ATTACH_NORMALS,
           samples);
    create(LIT_BUFFER_GLOW, LIT_ATTACH_COLOR, 0, SMALL_BUFFER);
}

// Before a frame, once: what it brings up to date may want a frame itself.
void CLitViewport::PrepareFrame() {
    // A frame that is asked for by one of the steps below comes back here and returns at once,
    // which ends the recursion.
    if (m_bPreparingFrame) return;
    // Puts the flag back on every way out, including the early return just below.
    const QScopedValueRollback<bool> preparing(m_bPreparingFrame, true);
    CLitVornic* const core = GetVornic();
    if (!core) return;

    // The sheet may have been hidden or shown.
    if (LitSheetPart& former = LitShowsPaper(*this) ? m_room.m_shown : m_paper;
        former != LitSheetPart()) {
        // With the sheet shown, former is what was kept for the state without it, and the other
        // way round. Anything but the default there means that the state has changed. Clearing it
        // means that the next frame doesn't take the same change for a new one.
        former = {};
        ApplyPaper();
    }
    if (CLitSceneManager* const scene = core->GetSceneManager()) scene->RefreshMarkedItems();
    CLitKProcessManager* const processes = core->GetProcessManager();
    // Processes that aren't done move on before the texts and the selection are prepared, so that
    // these see the result of the step.
    if (processes && !processes->AllDone()) processes->StepPending();
    PrepareTexts();
    if (auto* const magnets = core->GetInterface<CLitIMagnetAligner>()) magnets->Align();
    CLitKSelectionManager* const selection = core->GetSelectionManager();
    // A selection that the user is just changing is left alone, and an empty one has nothing to
    // refresh.
    if (selection && !selection->GetSelection()->IsEmpty() && !selection->IsInteracting())
        selection->RefreshSelection();
}

void CLitViewport::PrepareTexts() {
    const CLitVornic* const core = GetVornic();
    auto* const callouts = core ? core->GetInterface<CLitICallouts>() : nullptr;
    if (!callouts) return;
    // The parts that the texts point at take their places first.
    if (CLitSceneManager* const scene = core->GetSceneManager()) scene->GetSceneRoot();
    callouts->PrepareTexts(*this);
    // When TakeRoom reports a change, the texts are prepared again for it. This is no loop: there
    // are two passes at most, even if the second would ask for room once more.
    if (TakeRoom()) callouts->PrepareTexts(*this);
}

void CLitViewport::FinishFrame() {
    CLitVornic* const core = GetVornic();
    CLitKProcessManager* const processes = core ? core->GetProcessManager() : nullptr;
    // The counterpart of StepPending in PrepareFrame: processes that are still unfinished are
    // notified once the picture is drawn.
    if (processes && !processes->AllDone()) processes->NotifyAll();
}

// Selection and highlights

bool CLitViewport::HasSelectionOverlay() const {
    const CLitKSelectionManager* const selections = GetSelectionManager();
    // A lens that draws the selection itself replaces the overlay. m_inspector is only touched
    // after IsInspectorActive has answered yes.
    return selections && !(IsInspectorActive() && m_inspector->DrawsSelection()) &&
           selections->HasOverlays();
}

void CLitViewport::DrawSelectionOverlay() {
    // This test also establishes that there is a selection manager, which is used below without
    // another check.
    if (!HasSelectionOverlay()) return;
    const LitCurrentDC dc(m_renderer->GetDC());
    GetSelectionManager()->DrawSelectionOverlays(m_renderer->GetDC());
}

void CLitViewport::UpdateHotSpotMap() {
    // Emptied before the early returns, so that no pointers from an earlier selection stay behind
    // when there is nothing to collect.
    m_hotSpots.clear();
    const CLitVornic* const core = GetVornic();
    const CLitKSelectionManager* const selections = GetSelectionManager();
    const CLitSelectionHotSpotManager* const manager = core ? core->GetHotSpotManager() : nullptr;
    if (!selections || !manager || manager->GetHotSpots().empty()) return;
    // Actors that are hidden now are left out, so the map has to be rebuilt when visibility
    // changes.
    const auto add = [&](CLitIHotSpot& hotSpot) {
        for (CLitActor* const actor : hotSpot.GetActors())
            if (actor->IsVisible()) m_hotSpots.emplace(actor, &hotSpot);
    };
    // The selection may hold objects of other kinds; the cast drops them, and disabled hot spots
    // are dropped as well.
    for (const auto& object : core->GetSelectionManager()->GetSelection()->GetObjects()) {
        auto* const hotSpot = dynamic_cast<CLitIHotSpot*>(object.get());
        if (hotSpot && hotSpot->IsEnabled()) add(*hotSpot);
    }
    // The hot spot of the highlighted actor joins even if it isn't selected, with all its visible
    // actors and not just the one that was hit.
    const CLitActor* const active = selections->GetHighlightedActor();
    if (CLitIHotSpot* const hotSpot = active ? FindHotSpot(*active) : nullptr) add(*hotSpot);
}

CLitIHotSpot* CLitViewport::FindHotSpot(const CLitActor& actor) const {
    const CLitVornic* const core = GetVornic();
    const CLitSelectionHotSpotManager* const manager = core ? core->GetHotSpotManager() : nullptr;
    if (!manager) return nullptr;
    // A plain search through the hot spots: the first enabled one that contains the actor wins.
    // The list of actors is fetched for each candidate, so calling this for many actors costs
    // time.
    for (const auto& object : manager->GetHotSpots()) {
        auto* const hotSpot = dynamic_cast<CLitIHotSpot*>(object.GetObject().get());
        if (!hotSpot || !hotSpot->IsEnabled()) continue;
        const std::vector<CLitActor*> actors = hotSpot->GetActors();
        if (std::find(actors.begin(), actors.end(), &actor) != actors.end()) return hotSpot;
    }
    return nullptr;
}

// What follows the mouse, over the picture that is about to be shown.
void CLitViewport::DrawHighlights() {
    CLitKSelectionManager* const selections = GetSelectionManager();
    // Nothing is highlighted while the view is being dragged or when the active lens refuses it.
    const bool wanted = selections && !m_navigator->IsDragged() &&
                        !(IsInspectorActive() && m_inspector->RefusesHighlights());
    const LitCurrentDC dc(m_renderer->GetDC());
    if (wanted) {
        HighlightHovered(*selections);
        DrawHotSpotHighlights(*selections);
    }
    // The lens is drawn even when highlights aren't wanted. It comes after hover and glow and
    // before the pointer feedback, so the feedback lies on top of it.
    if (IsInspectorActive()) m_inspector->Draw();
    if (!wanted) return;
    selections->DrawPointerFeedback(*this);
    const CLitSceneManager* const scene = m_renderer->GetSceneManager();
    if (auto* const compass =
            dynamic_cast<CLitICompass*>(scene ? scene->GetCompassObject() : nullptr))
        compass->DrawHover(*this);
}

void CLitViewport::HighlightHovered(CLitKSelectionManager& selections) {
    CLitViewportPropSet& settings = *m_pManager;
    const std::vector<CLitSensor*> hovered = selections.GetHoveredSensors();
    CLitActor* const active = selections.GetHighlightedActor();
    // Draws in whatever highlight colour the settings hold at that moment, so the callers set a
    // guard first. Empty lists and a missing overlay are passed over.
    const auto highlight =
        [overlays = m_renderer->GetOverlays()](const std::vector<CLitObject*>& objects) {
            if (overlays && !objects.empty()) overlays->DrawSelectionHighlight(objects, true);
        };
    // An actor that a tool aims at is shown alone: returning here skips the hot spots, the prompt
    // and all other hovered objects.
    if (CLitActor* const aimedAt = GetQueries() ? GetQueries()->GetHighlightedActor() : nullptr)
        return highlight({aimedAt});
    const bool isEnabled = selections.IsHighlightEnabled();
    if (isEnabled) {
        // Each drawing takes the whole window, so the members share one. A callout has one of its
        // own, which includes the part that it points at.
        std::vector<std::pair<CLitIHotSpot*, std::vector<CLitObject*>>> drawings;
        // Maps a hot spot to the index of its shared drawing. An index stays valid when drawings
        // grows, where a pointer might not. For one hot spot with actor A, callout C and actor B
        // in this order, A opens drawing 0, C gets drawing 1 of its own, and B finds index 0 and
        // joins A.
        std::map<CLitIHotSpot*, std::size_t> shared;
        for (const auto& [actor, hotSpot] : m_hotSpots)
            if (actor->IsCallout())
                drawings.push_back({hotSpot, {actor}});
            else if (const auto [place, isNew] = shared.emplace(hotSpot, drawings.size()); isNew)
                drawings.push_back({hotSpot, {actor}});
            else
                drawings[place->second].second.push_back(actor);
        for (const auto& [hotSpot, members] : drawings) {
            // Lives for one turn of the loop, so the settings have their own colour again before
            // the next hot spot.
            const HighlightColor color(settings, hotSpot->GetColor());
            highlight(members);
        }
    }
    // Called before the return below, so that the prompt is also brought up to date when nothing
    // is hovered.
    ShowHoverPrompt(active, !hovered.empty());
    const bool isLink = active && active->GetLink().IsDefined();
    // A linked object still shows that it can be clicked while highlighting is switched off.
    if (hovered.empty() || !(isEnabled || isLink)) return;
    // An actor that has just been drawn in the colour of its hot spot isn't drawn over in the
    // ordinary one.
    if (!isEnabled || !m_hotSpots.contains(active)) {
        bool& curves = m_renderer->m_switches.m_bHoverCurves;
        // Curves stay on if they were on, and are switched on for feature picking. The former
        // value returns at the end of this block.
        const QScopedValueRollback<bool> features(curves, curves || selections.IsFeaturePicking());
        if (LitIOverlays* const overlays = m_renderer->GetOverlays())
            overlays->DrawObjectHighlight(hovered.front());
    }
    if (hovered.size() > 1) {
        // Objects behind the first are drawn at half brightness: 200, 100, 50 becomes 100, 50, 25.
        // The first one is skipped, as it was dealt with above.
        const CLitColor full = settings.GetHighLightColor();
        const HighlightColor faint(settings,
                                   CLitColor(full.m_nRed / 2, full.m_nGreen / 2, full.m_nBlue / 2));
        highlight({hovered.begin() + 1, hovered.end()});
    }
    std::vector<CLitObject*> parts, assemblies;
    // Parts and assemblies are separated because each group is drawn in one go and in one colour.
    for (CLitKAssyGroup* const object : selections.GetBomRowObjects())
        (object->IsAssembly() ? assemblies : parts).push_back(object);
    highlight(parts);
    if (!assemblies.empty()) {
        const HighlightColor color(settings, settings.GetHighLightAssyColor());
        highlight(assemblies);
    }
}

// The glow of what is highlighted, each actor in one colour.
void CLitViewport::DrawHotSpotHighlights(const CLitKSelectionManager& selections) {
    LitIOverlays* const overlays = m_renderer->GetOverlays();
    if (!overlays || !m_renderContext->HasHighlightEffect() || !selections.IsHighlightEnabled())
        return;
    std::vector<LitHighlight> highlights;
    std::set<const CLitActor*> lit;
    // The first colour an actor gets is the one it keeps, so the order of the calls below sets the
    // precedence: hot spots, then the objects of parts list rows, then the highlighted actor. 2D
    // overlays don't glow.
    const auto add = [&](CLitActor* actor, const CLitColor& color) {
        if (actor->Is2dOverlay() || !lit.insert(actor).second) return;
        // Actors of the same colour share one entry, since each entry is drawn separately. Red,
        // blue, red gives two entries, the red one with two actors. insert returns a valid
        // position even when the vector has moved.
        auto same = std::ranges::find(highlights, color, &LitHighlight::m_color);
        if (same == highlights.end()) same = highlights.insert(same, {color, {}});
        same->m_actors.push_back(actor);
    };
    for (const auto& [actor, hotSpot] : m_hotSpots)
        add(actor, hotSpot->GetColor());
    const CLitColor color = m_pManager->GetHighLightColor();
    const CLitColor assemblyColor = m_pManager->GetHighLightAssyColor();
    for (CLitKAssyGroup* const object : selections.GetBomRowObjects()) {
        std::vector<CLitActor*> actors;
        object->CollectActors(actors);
        // An object may bring actors that aren't meshes, and those get no glow.
        for (CLitActor* const actor : actors)
            if (actor->IsMesh()) add(actor, object->IsAssembly() ? assemblyColor : color);
    }
    const bool byAssembly = selections.IsAssemblyModeEffective();
    CLitActor* const active = selections.GetHighlightedActor();
    if (active && active->IsMesh()) add(active, byAssembly ? assemblyColor : color);
    for (const LitHighlight& highlight : highlights)
        overlays->DrawGlow(highlight);
}

void CLitViewport::ShowHoverPrompt(CLitActor* actor, bool hovering) {
    CLitIOManager* const manager = GetVornic()->GetIOManager();
    // A tool tells what it waits for.
    if (!manager || HasActiveQuery()) return;
    QString prompt;
    // Coordinate systems and lights are asked about first, so they never get the text for hiding.
    // A light hovered at a part other than the three zones leaves the prompt empty.
    if (actor && actor->IsCoordinateSystem()) {
        prompt = platform::text(TEXT_MOVE_COORDINATE_SYSTEM);
    } else if (actor && actor->IsLight()) {
        switch (GetSelectionManager()->GetHoveredPart()) {
        case LIT_ZONE_LIGHT:
            prompt = platform::text(TEXT_MOVE_LIGHT);
            break;
        case LIT_ZONE_TARGET:
            prompt = platform::text(TEXT_MOVE_TARGET);
            break;
        case LIT_ZONE_CUT_OFF:
            prompt = platform::text(TEXT_MOVE_CUT_OFF);
            break;
        }
    } else if (actor && !actor->IsGround() && !actor->IsCameraActor() && !actor->IsTarget()) {
        prompt = platform::text(TEXT_HIDE_ACTOR) + QStringLiteral(" : ") + actor->GetDisplayName();
    }
    // With nothing hovered the prompt is passed on, even an empty one. Over an object it is passed
    // on only if there is a highlighted actor that isn't a 2D area; otherwise the present prompt
    // stays.
    if (!hovering || (actor && !actor->Is2dArea())) manager->ShowPrompt(prompt);
}

// A look into the frame buffers, for whoever develops effects.
void CLitViewport::DrawFrameBufferThumbnails() {
    constexpr float SIZE = 128, GAP = 5, FIRST_ROW = 50;
    CLitRenderer::Begin2DInViewport(true);
    // With the usual blending, alpha values below one in a buffer would let the scene show through
    // its thumbnail.
    glDisable(GL_BLEND);
    float y = FIRST_ROW;
    for (const auto slot : {LIT_BUFFER_SCENE, LIT_BUFFER_SAVED, LIT_BUFFER_CAPPING,
                            LIT_BUFFER_REFLECTION, LIT_BUFFER_PICKING, LIT_BUFFER_GLOW}) {
        CLitGLFrameBuffer* const buffer = m_renderContext->GetFrameBuffer(slot);
        // A missing buffer takes up no row: with all present the rows begin at 50, 183, 316 and so
        // on, each 128 plus 5 further.
        if (!buffer) continue;
        float x = GAP;
        for (const auto attachment :
             {LIT_ATTACH_DEPTH, LIT_ATTACH_COLOR, LIT_ATTACH_NORMALS, LIT_ATTACH_DEPTH_COLOR}) {
            // Missing attachments leave no gap either. The first picture stands at x = 5, the
            // second at 138 and the third at 271, whichever attachments they show.
            if (!(buffer->GetAttachments() & attachment)) continue;
            // A texture with several samples a pixel can't be drawn like a plain one, so the
            // samples are merged first.
            buffer->Resolve(attachment);
            buffer->DrawTexture(x, y, SIZE, SIZE, 1, attachment);
            x += SIZE + GAP;
        }
        y += SIZE + GAP;
    }
    // Closes the 2D state that Begin2DInViewport has opened; the two must stay paired.
    CLitRenderer::End2D();
}
