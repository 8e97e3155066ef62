/*
 * Prepares the texts of a scene for a view and finds places for the callouts among them.
 * PrepareTexts updates the visible texts, notes which lie on panels and measures the widest
 * callout. LayoutCallouts takes the texts to place and the free ones, projects the anchors onto a
 * LayoutTarget, lets FindPositions choose places against a depth map, and moves the labels there.
 * The target is either the window or a small image of the sheet, so positions are converted on the
 * way in and back on the way out.
 */
#include "engine/annotations/callouts/LitCalloutManager.h"

#include "engine/annotations/callouts/LitSceneDepth.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitTile.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <algorithm>

namespace {

const LitManagerRegistrar<CLitCalloutManager> s_calloutManagerRegistrar;

// Without a core or a scene nothing is visited. Texts lacking a drawable are left out, which is
// why the visitors use GetDrawText() unchecked.
template <class Visit>
void ForVisibleTexts(const CLitVornic* core, Visit visit) {
    CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    if (!scene) return;
    for (CLitActor* const actor : scene->GetActors(LitActorCategory::LIT_TEXTS))
        if (auto* const text = actor->IsVisible() ? dynamic_cast<CLitText*>(actor) : nullptr;
            text && text->GetDrawText())
            visit(*text);
}

/// The picture on which the layout is found: the window, or a small one of the whole sheet.
class LayoutTarget {
public:
    // For the window the scale and zoom stay 1. Offscreen, the sheet is shrunk or enlarged to
    // about 65536 pixels with its proportions kept.
    LayoutTarget(const LitViewProjection& projection, bool offscreen)
        : m_size(projection.GetViewport().GetSize()), m_region(projection.GetPaperExtent()) {
        if (!offscreen) return;
        constexpr double PIXELS = 65536;
        // A copy, because m_region is replaced below by the region of the small image.
        const QRectF paper = m_region;
        // The root spreads the change of area over both sides: a sheet of 1024 by 1024 gets the
        // scale 0.25 and becomes 256 by 256.
        m_fScale = float(std::sqrt(PIXELS / (paper.width() * paper.height())));
        m_origin = {float(paper.x()), float(paper.y())};
        // A very narrow sheet could round to no pixels at all: 1000000 by 1 has the scale 0.256,
        // and its height of 0 is raised to 1.
        m_size = (paper.size() * m_fScale).toSize().expandedTo({1, 1});
        m_region = {{0, 0}, m_size};
        m_fZoom = projection.GetViewport().GetZoom();
    }

    const QSize& GetSize() const { return m_size; }
    /// The sheet.
    const QRectF& GetRegion() const { return m_region; }
    // Exact counterpart of ToWindow. With an origin of 100 and a scale of 0.25, window coordinate
    // 500 becomes 100 and turns back into 500.
    sglVec2f FromWindow(const sglVec2f& point) const { return (point - m_origin) * m_fScale; }
    sglVec2f ToWindow(const sglVec2f& point) const { return point / m_fScale + m_origin; }
    /// A text that doesn't grow with the paper counts as large as it is on the unzoomed sheet.
    float GetTextScale(const CLitText& text) const {
        // At a scale of 0.25 and a zoom of 2, a published text gets 0.25 and any other 0.125. In
        // the window both get 1.
        return text.IsPublished() ? m_fScale : m_fScale / m_fZoom;
    }
    // The box is first taken relative to the label's origin, so that scaling changes its size and
    // offset while the origin itself follows FromWindow.
    QRectF GetLabelBox(const CLitText& text, const LitWindowLabel& label) const {
        const float scale = GetTextScale(text);
        const sglVec2f origin = FromWindow(label.m_windowOrigin);
        const QRectF box = label.ToWindow(label.GetBox())
                               .translated(-label.m_windowOrigin.x, -label.m_windowOrigin.y);
        return {origin.x + box.x() * scale, origin.y + box.y() * scale, box.width() * scale,
                box.height() * scale};
    }
    bool Shows(const sglVec2f& point) const {
        // In a picture 256 pixels wide, x from 2 to 254 counts as shown, both ends included.
        constexpr float BORDER = 2;
        return point.x >= BORDER && point.x <= float(m_size.width()) - BORDER &&
               point.y >= BORDER && point.y <= float(m_size.height()) - BORDER;
    }

private:
    QSize m_size;
    QRectF m_region;
    sglVec2f m_origin;
    float m_fScale = 1;
    float m_fZoom = 1;
};

/// How far the text's quantity reaches beyond its label, in pixels of the target.
QMarginsF GetRoomForQuantity(const CLitText& text, const LitViewProjection& projection,
                             const LayoutTarget& target) {
    const CLitFrame frame = text.GetWorldFrame();
    const sglVec3f anchor = text.FindAnchor(LIT_ANCHOR_TARGET)->GetWorldFrame().GetOrigin();
    CLitDrawText& label = *text.GetDrawText();
    const auto layout = label.ComputeLayout(
        CLitDrawText::GetScreenScale(projection, frame, frame.PointToLocal(anchor)));
    if (!layout) return {};
    // The union contains the box, so no margin below can be negative.
    const QRectF box = layout->GetBox(), all = box | label.GetQuantityArea(*layout);
    // QMarginsF takes left, top, right, bottom. The excess at the larger y goes to the top, since
    // the label's y runs against that of the target. Dividing by the layout's own scale keeps it
    // from being counted twice.
    return QMarginsF(box.left() - all.left(), all.bottom() - box.bottom(),
                     all.right() - box.right(), box.top() - all.top()) *
           (target.GetTextScale(text) / layout->m_fScale);
}

/// Puts the middle of the label on a pixel, as deep as its anchor.
void CenterLabelOn(CLitText& text, const LitViewProjection& projection, const sglVec2f& pixel) {
    CLitDrawText& label = *text.GetDrawText();
    const CLitDrawText::Extent extent = label.GetTextExtent(projection.GetViewport());
    // Leads from the middle of the label to the point its text position stands for. A width of 80,
    // a height of 40 and a line height of 20 give (-40, 15), or (0, 15) if the label is centered.
    const sglVec2f toBaseLine{label.IsCentered() ? 0 : -extent.m_fWidth / 2,
                              extent.m_fHeight / 2 - extent.m_fLineHeight / 4};
    const CLitFrame& frame = text.GetWorldFrame();
    const sglVec3f anchor = text.FindAnchor(LIT_ANCHOR_TARGET)->GetWorldFrame().GetOrigin();
    // Kept for the comparison at the end, so a layout that leaves the label where it was doesn't
    // call OnLabelMoved.
    const sglVec3f former = label.GetTextPosition();
    label.SetTextPosition(frame.PointToLocal(projection.Unproject(pixel + toBaseLine, anchor)));
    label.UpdatePaperPosition(projection);
    if (label.GetTextPosition() != former) text.OnLabelMoved();
}

using Panels = std::vector<const CLit2dWidgetPanel*>;

/// Those that lie in front of the scene.
Panels CollectPanels(const CLitSceneManager& scene) {
    Panels panels;
    for (const CLitActor* const actor : scene.Get2dWidgets())
        if (const auto* const panel = dynamic_cast<const CLit2dWidgetPanel*>(actor);
            panel && panel->IsSeen() && !panel->IsBackground() && !panel->Is2dArea())
            panels.push_back(panel);
    return panels;
}

/// Panels hide a text only along with what it is about, and never if that is one of them.
bool LiesOn(const Panels& panels, const CLitText& text, const LitViewProjection& projection) {
    // True means that the text belongs on top of the panels. An anchor owned by one of them
    // settles it at once; otherwise the label must be covered while at least one of its leader
    // ends is not.
    if (panels.empty() || text.Is2dOverlay()) return false;
    const auto pointsAtPanel = [&panels](const auto& entry) {
        return std::ranges::count(panels, entry.second->GetOwner()) > 0;
    };
    if (std::ranges::any_of(text.GetAnchorMap(), pointsAtPanel)) return true;
    const auto isCovered = [&panels](const QPointF& pixel) {
        return std::ranges::any_of(
            panels, [&pixel](const CLit2dWidgetPanel* panel) { return panel->IsSeenAt(pixel); });
    };
    CLitDrawText& label = *text.GetDrawText();
    const auto layout = label.LayOutInWindow(&projection.GetViewport());
    if (!layout) return false;
    const QRectF box = layout->ToWindow(layout->GetBox());
    // The middle and the corners stand for the whole box.
    const auto points = {box.center(), box.topLeft(), box.topRight(), box.bottomLeft(),
                         box.bottomRight()};
    const CLitFrame frame = label.GetWorldFrame();
    // With one of two leader ends covered the result is true, with both it is false. A label
    // without leader ends gives false too, because all_of holds for an empty range.
    return std::ranges::any_of(points, isCovered) &&
           !std::ranges::all_of(label.GetLeaderEnds(), [&](const sglVec3f& end) {
               const sglVec2f pixel = projection.Project(frame.PointToGlobal(end));
               return isCovered({pixel.x, pixel.y});
           });
}

} // namespace

// Reports what the last PrepareTexts stored. Null and actors that aren't texts give false, as the
// cast yields null for them.
bool LitIsOnPanels(const CLitActor* actor) {
    const auto* const text = dynamic_cast<const CLitText*>(actor);
    return text && text->GetDrawText() && text->GetDrawText()->m_bOnPanels;
}

CLitCalloutManager::CLitCalloutManager() {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    SetCalloutMinSize(defaults.GetCalloutMinSize());
    SetShowCalloutExponentX1(defaults.GetShowCalloutExponentX1());
    SetCalloutAutoSize(defaults.GetCalloutAutoSize());
}

// With automatic size the widest measured callout counts, otherwise the set minimum. Either is
// capped: 3 stays 3, and 14 becomes 10.
std::uint32_t CLitCalloutManager::GetLeastDigits() const {
    constexpr std::uint32_t MOST_DIGITS = 10;
    return std::min(GetCalloutAutoSize() ? m_nWidestCallout : GetCalloutMinSize(), MOST_DIGITS);
}

void CLitCalloutManager::PrepareTexts(CLitViewport& viewport) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    // A tile shows its share of the texts where the whole view has put them.
    if (!projection || LitTile::GetCurrent()) return;
    // While frozen, the width measured before stays in use.
    const bool measured = GetCalloutAutoSize() && !m_bWidestFrozen;
    // Starts from zero each time, so the width can shrink again once the longest callout is gone.
    if (measured) m_nWidestCallout = 0;
    const Panels panels = CollectPanels(*m_pVornic->GetSceneManager());
    ForVisibleTexts(m_pVornic, [&](CLitText& text) {
        // LiesOn lays out the label, so the text has to be brought up to date for this view first.
        text.UpdateForView(*projection);
        text.GetDrawText()->m_bOnPanels = LiesOn(panels, text, *projection);
        if (measured && text.IsCallout())
            m_nWidestCallout = std::max(
                m_nWidestCallout, std::uint32_t(text.GetDrawText()->GetDisplayedText().size()));
    });
}

std::vector<LitSeenText> CLitCalloutManager::FindFreeTexts(const CLitViewport& viewport) const {
    std::vector<LitSeenText> seen;
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    if (!projection) return seen;
    for (CLitText* const text : CollectFreeTexts()) {
        CLitDrawText& label = *text->GetDrawText();
        const auto layout = label.LayOutInWindow(&viewport);
        if (!layout || text->Is2dOverlay()) continue;
        const QRectF box = layout->ToWindow(layout->GetBox());
        const sglVec2f point =
            projection->Project(label.GetWorldFrame().PointToGlobal(label.GetTextPosition()));
        // A published text is entered with its whole box, any other with just the projected point
        // of its position; the real box follows in both cases.
        seen.push_back({text, text->IsPublished() ? box : QRectF(point.x, point.y, 0, 0), box});
    }
    return seen;
}

// The target anchor is required here because LayoutCallouts dereferences it for each of these
// texts.
std::vector<CLitText*> CLitCalloutManager::CollectPlacedTexts() const {
    std::vector<CLitText*> texts;
    ForVisibleTexts(m_pVornic, [&](CLitText& text) {
        if (text.IsPlacedAsCallout() && text.GetEffectiveAlpha() > 0 &&
            text.FindAnchor(LIT_ANCHOR_TARGET))
            texts.push_back(&text);
    });
    return texts;
}

// Not the full complement of CollectPlacedTexts: a text placed as a callout but without a target
// anchor is in neither list.
std::vector<CLitText*> CLitCalloutManager::CollectFreeTexts() const {
    std::vector<CLitText*> texts;
    ForVisibleTexts(m_pVornic, [&](CLitText& text) {
        if (!text.IsPlacedAsCallout() && text.GetEffectiveAlpha() > 0) texts.push_back(&text);
    });
    return texts;
}

// A zoom of 1.02 or a pan of (1, 0) asks for the small image; a zoom of 1.005 with a pan of (0.5,
// 0.5) doesn't. Without a render context or frame buffers the answer is no in any case.
bool CLitCalloutManager::NeedsOffscreenLayout(const CLitViewport& viewport) {
    const CLitRC* const rc = viewport.GetRenderContext();
    const auto [x, y] = viewport.GetPan();
    return rc && rc->UsesFrameBuffers() &&
           (std::abs(viewport.GetZoom() - 1) >= 0.01f || std::hypot(x, y) >= 1);
}

void CLitCalloutManager::LayoutCallouts(const std::vector<CLitText*>& placed,
                                        const std::vector<CLitText*>& free, CLitViewport& viewport,
                                        bool offscreen) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    if (!projection || !viewport.GetRenderContext()) return;
    const LayoutTarget target(*projection, offscreen);
    CLitVectorImageBOM* const table = FindBomTable(viewport.GetVornic());
    // Several viewports would each want a table of their own.
    const bool tableFollows =
        table && table->IsFilteredOnCallouts() && viewport.GetManager()->GetViewports().size() == 1;

    // Both lists grow together, so index i means the same text in each when the results are
    // written back.
    std::vector<CLitText*> shown;
    std::vector<LitCalloutPlacement> placements;
    QMarginsF margins;
    for (CLitText* const text : placed) {
        const CLitAnchor* const anchor = text->FindAnchor(LIT_ANCHOR_TARGET);
        assert(anchor && text->IsPlacedAsCallout());
        const sglVec3f position = anchor->GetWorldFrame().GetOrigin();
        const sglVec2f point = target.FromWindow(projection->Project(position));
        const CLitDraw* const part = anchor->GetOwner();
        CLitDrawText& label = *text->GetDrawText();
        const bool hidden = AwaitsLoadedOwner(*text, *anchor) || !projection->IsInFront(position) ||
                            !target.Shows(point) ||
                            (part && part->GetVisibilityMode() != LIT_LIVING);
        // The new state is stored even for a text that is skipped next, and the table is
        // invalidated only when that state has changed.
        if (std::exchange(label.m_bPlacementHidden, hidden) != hidden && tableFollows)
            table->Invalidate();
        if (hidden) continue;
        const CLitDrawText::Extent extent = label.GetTextExtent(viewport);
        shown.push_back(text);
        // The size covers a single line, and the last value is the number of line heights in the
        // text. A width of 80, a line of 20 and a height of 40 at scale 0.5 give 40 by 10 and 2.
        placements.push_back(
            {LitTextAlignment(text->GetCalloutAlignment()), point,
             sglVec2f{extent.m_fWidth, extent.m_fLineHeight} * target.GetTextScale(*text),
             extent.m_fHeight / extent.m_fLineHeight});
        // Uniting margins keeps the larger value on each side, so one set of margins has room for
        // the quantity of every shown text.
        margins = margins | GetRoomForQuantity(*text, *projection, target);
    }
    // Leaves before the depth is rendered or read, but after the hidden flags have been updated.
    if (shown.empty()) return;

    LitDepthMap depth =
        offscreen ? RenderPaperDepth(viewport, target.GetSize()) : ReadSceneDepth(viewport);
    // Free texts aren't moved here; their boxes enter the depth map so that the search takes them
    // into account.
    for (const CLitText* const text : free)
        if (const auto layout = text->GetDrawText()->LayOutInWindow(&viewport))
            depth.AddLabel(target.GetLabelBox(*text, *layout));
    // The table has its share of the sheet first, and callouts get what remains.
    const QRectF region = table ? table->GetRemainingSheet(target.GetRegion()) : target.GetRegion();
    FindPositions(placements, region, std::move(depth), m_pairings, margins);
    // The positions found are in pixels of the target and have to go back through ToWindow before
    // the labels are moved.
    for (std::size_t i = 0; i < shown.size(); ++i)
        CenterLabelOn(*shown[i], *projection, target.ToWindow(placements[i].m_placedPoint));
}
