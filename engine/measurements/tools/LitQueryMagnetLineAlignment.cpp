/*
 * Turns the selected magnet lines of a sheet until they run parallel to an edge picked in a view.
 * Hovering and clicking take the same path: FindAlignmentEdge makes a span in the world from the
 * pick, then TurnSelectedMagnetLines projects it and works out new end points without touching the
 * actors. Hovering puts these points into drawables of its own, while a click writes them as
 * properties into a single command. A change to either helper therefore alters the preview and the
 * result together.
 */
#include "engine/measurements/tools/LitQueryMagnetLineAlignment.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitOverlayTexts.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/measure/LitMeasure.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/paper/magnets/LitActorMagnetLine.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropVect.h"
#include "platform/Texts.h"
#include "sgl/geosets/sglTexCoordPtr.h"

namespace {

/// The prompt beside the pointer, the edge and the lines as they would be.
class MagnetAlignmentPreview : public CLitDraw {
public:
    std::size_t GetObjectSize() const override { return sizeof(MagnetAlignmentPreview); }

    // The prompt and the edge are drawn first and in every case; only the magnet lines depend on
    // IsShownIn, so the early return must stay behind the first loop.
    void DrawContent(CLitDC* dc) override {
        for (const LitRef<CLitDrawComponent>& component : m_inSpace)
            component->draw({});
        if (!CLitDrawMagnetLine::IsShownIn(*dc)) return;
        for (const LitRef<CLitDrawMagnetLine>& line : m_lines)
            line->Draw(*dc);
    }

    std::vector<LitRef<CLitDrawComponent>> m_inSpace;
    std::vector<LitRef<CLitDrawMagnetLine>> m_lines;

protected:
    void ComputeBound() override {}
};

/// In the world, from the end that is nearer to the pointer.
std::optional<LitSpan> FindAlignmentEdge(const LitPick& pick) {
    const std::optional<LitReference> found = LitReference::FindLine(pick);
    if (!found) return {};
    LitValue<CLitLine> line;
    line->GetFrame() = found->GetFrame();
    line->SetLength(found->m_fSize);
    // The edge may have been found in either direction. After this call the frame's origin is the
    // near end, so m_from and m_to of the returned span have a fixed meaning that decides where
    // end A goes.
    OrientTowardCursor(*line, GetSeenAxis(pick.m_viewport, pick.m_mouse.m_point));
    const CLitFrame& frame = line->GetFrame();
    return LitSpan{frame.GetOrigin(), frame.PointToGlobal({found->m_fSize, 0, 0})};
}

// Holds a result that is not yet applied: the actor is only pointed to, and its own ends stay as
// they are until a command is committed.
struct TurnedMagnetLine {
    CLitActorMagnetLine* m_pLine;
    /// In millimetres of the sheet.
    sglVec3f m_pointA, m_pointB;
};

/// None for an edge that is seen as a point.
std::vector<TurnedMagnetLine> TurnSelectedMagnetLines(const CLitViewport& viewport,
                                                      const LitSpan& edge) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    if (!projection) return {};
    // Window and sheet differ by an even scale only.
    const sglVec2f seen = projection->Project(edge.m_to) - projection->Project(edge.m_from);
    // Written as a negation so that a length that is not a number is turned away along with zero;
    // normalizing either would give no usable direction.
    if (!(seen.length() > 0)) return {};
    const sglVec3f direction = sglVec3f{seen.x, seen.y, 0}.normalized();
    std::vector<TurnedMagnetLine> turned;
    for (CLitActor* const actor : viewport.GetSelectionManager()->GetSelectedActors()) {
        auto* const line = dynamic_cast<CLitActorMagnetLine*>(actor);
        if (!line || !line->IsVisible()) continue;
        // The middle and the length are kept and only the direction is replaced. With A at (0,0),
        // B at (100,0), a length of 100 and an edge seen along (0,1), the middle is (50,0) and the
        // half is (0,50), which gives A (50,50) and B (50,-50).
        const sglVec3f middle = (line->GetPointA() + line->GetPointB()) * 0.5f;
        const sglVec3f half = direction * (line->GetLineLength() / 2);
        turned.push_back({line, middle + half, middle - half});
    }
    return turned;
}

LitRef<CLitDrawComponent> MakeRedEdge(const LitSpan& edge) {
    const auto style = LitMake<CLitDrawLineStyle>();
    style->m_pLineStroke->m_fWidth = 2;
    const auto line = LitMake<CLitDrawPolyline>(style);
    line->SetPoints({edge.m_from, edge.m_to});
    return line;
}

LitRef<CLitProperty> MakeMagnetEnd(QStringView key, const sglVec3f& point) {
    const auto property = LitMake<CLitPropVect>(key);
    property->SetValue(point);
    return property;
}

} // namespace

CLitQueryMagnetLineAlignment::CLitQueryMagnetLineAlignment() {
    m_strPrompt = platform::text(LIT_PROMPT_AXIS);
}

CLitQuery::Preview CLitQueryMagnetLineAlignment::OnHoverOther(const LitPick& pick) {
    const auto preview = LitMake<MagnetAlignmentPreview>();
    preview->m_inSpace.push_back(CreateHintTextAtCursor(&pick.m_viewport, m_strPrompt));
    const std::optional<LitSpan> edge = FindAlignmentEdge(pick);
    if (!edge) return preview;
    preview->m_inSpace.push_back(MakeRedEdge(*edge));
    for (const TurnedMagnetLine& turned : TurnSelectedMagnetLines(pick.m_viewport, *edge)) {
        const auto& line = preview->m_lines.emplace_back(LitMake<CLitDrawMagnetLine>());
        line->m_pointA = turned.m_pointA;
        line->m_pointB = turned.m_pointB;
    }
    // An edge without any visible magnet line in the selection gives no preview at all, so the
    // prompt and the red edge vanish too.
    return preview->m_lines.empty() ? nullptr : preview;
}

void CLitQueryMagnetLineAlignment::OnClickOther(const LitPick& pick) {
    const std::optional<LitSpan> edge = FindAlignmentEdge(pick);
    if (!edge) return;
    CLitVornic& core = *pick.m_viewport.GetVornic();
    // Both ends of every line go into this one command, so they are committed in one step.
    const auto change = LitMake<CLitKCmdChangePropertyMap>(&core);
    const std::vector<TurnedMagnetLine> lines = TurnSelectedMagnetLines(pick.m_viewport, *edge);
    for (const auto& [line, a, b] : lines) {
        change->GetMap().SetProperty(line, MakeMagnetEnd(u"ActorMagnetLine.pntA", a));
        change->GetMap().SetProperty(line, MakeMagnetEnd(u"ActorMagnetLine.pntB", b));
    }
    if (!lines.empty()) CommitStep(core, change);
    // Reached for any click that hits an edge, even if no line was turned and nothing was
    // committed. A click beside an edge returns earlier and leaves the step open.
    m_bStepDone = true;
}
