#include "engine/measurements/tools/LitCmdAddDimensions.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKFluxManager.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/measurements/base/LitFormerSizes.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>

namespace {

/// The innermost group that moves all of them together; null if there is none.
CLitKAssyGroup* FindCommonGroup(const std::vector<CLitActor*>& parts) {
    CLitAssyGroup* group = parts.front()->GetParent();
    const auto holds = [&group](const CLitActor* part) {
        return CLitAssyNode::IsInBranch(group, part);
    };
    while (group && !std::ranges::all_of(parts, holds))
        group = group->GetParent();
    // The document as a whole isn't moved.
    return group && group->GetParent() ? group->AsKGroup() : nullptr;
}

/// In the group's own coordinates, as exact as these are; in the world without one.
CLitFrame GetPlaceIn(const CLitKAssyGroup* group, const CLitActor& part) {
    CLitFrame place;
    for (const CLitKAssyGroup* node = &part; node && node != group; node = node->GetFrameParent())
        place.ApplyMatrix(node->GetLocalFrame().GetMatrix());
    return place;
}

bool IsInWindow(const CLitViewport* viewport, const sglVec3f& point) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    if (!projection || !projection->IsInFront(point)) return false;
    const sglVec2f pixel = projection->Project(point);
    return QRectF({}, viewport->GetSize()).contains(pixel.x, pixel.y);
}

/// On a part or a group, or free. The span is given in a frame that has the owner's origin, the
/// label's place in the world.
LitRef<CLitActor> MakeOverallDimension(CLitVornic& core, CLitKAssyGroup* owner,
                                       const CLitFrame& frame, const LitSpan& span,
                                       const sglVec3f& labelPoint, const QString& name) {
    const auto dimension = CreateMeasurement<CLitQuotationBetweenPoints>(&core);
    CLitDrawText& label = *dimension->GetDrawText();
    label.SetTextColor({0, 0, 128, 255});
    label.m_nAttachKind = LIT_ATTACH_MODEL;
    label.m_bShowAttachLine = true;
    dimension->SetSizeInPaperSpace(CLitPreferences::GetInstance().GetAnnotationRelativeVornic());
    std::int32_t id = 0;
    for (const sglVec3f& end : {span.m_from, span.m_to}) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id++;
        anchor->SetOwner(owner);
        CLitFrame place;
        place.SetOrigin(frame.PointToGlobal(end));
        anchor->SetWorldFrame(place);
        // Far from the world's origin, its coordinates are coarser than what is measured.
        if (owner)
            anchor->SetOrigin(owner->GetWorldFrame().VectorToLocal(frame.VectorToGlobal(end)));
        dimension->AddAnchor(anchor.get());
    }
    dimension->UpdateFromAnchors();
    NoteMeasuredBox(core, *dimension);
    dimension->SetPosition(dimension->GetWorldFrame().PointToLocal(labelPoint));
    dimension->SetDisplayName(name);
    ApplyCurrentStyle(core, *dimension);
    // Where the end isn't seen, a label in the window would stand in the way once all is.
    const CLitViewport* const viewport = core.GetCurrentViewport();
    if (IsInWindow(viewport, frame.PointToGlobal(span.m_to)))
        BringLabelIntoWindow(*dimension, *viewport);
    return dimension;
}

/// Where all dimensions of a box begin: a section that cuts this corner away would hide those that
/// run along the cut, too.
sglVec3f FindSeenCorner(const CLitVornic& core, const std::vector<CLitActor*>& parts,
                        const CLitBBox& box, const CLitFrame& frame) {
    const sglVec3f usual{box.max.x, box.max.y, box.min.z}, across = box.min + box.max - usual;
    const CLitViewport* const viewport = core.GetCurrentViewport();
    if (!viewport) return usual;
    const LitCutAway cut(*viewport);
    for (const unsigned turned : {0, 1, 2, 3, 4, 5, 6, 7}) {
        const sglVec3f corner{turned & 1 ? across.x : usual.x, turned & 2 ? across.y : usual.y,
                              turned & 4 ? across.z : usual.z};
        const sglVec3f point = frame.PointToGlobal(corner);
        if (std::ranges::any_of(
                parts, [&](const CLitActor* part) { return cut.GetAlphaAt(*part, point); }))
            return corner;
    }
    return usual;
}

} // namespace

CLitCmdAddDimensions::CLitCmdAddDimensions(CLitVornic& core)
    : CLitCmdComposite(core.GetFluxManager()->GetCommandFactory()), m_core(core) {}

void CLitCmdAddDimensions::SetObjects(const std::vector<CLitActor*>& parts) {
    if (parts.empty()) return;
    const bool alone = parts.size() == 1;
    CLitKAssyGroup* const owner = alone ? parts.front() : FindCommonGroup(parts);
    CLitFrame frame = owner ? owner->GetWorldFrame() : CLitFrame(), directions;
    if (!alone) {
        directions = frame;
        directions.SetOrigin({});
        frame = {frame.GetOrigin(), {1, 0, 0}, {0, 1, 0}};
    }
    const auto getPlace = [&](const CLitActor& part) {
        CLitFrame place = GetPlaceIn(owner, part);
        place.ApplyMatrix(directions.GetMatrix());
        return place.GetMatrix();
    };
    CLitBBox box;
    for (const CLitActor* const part : parts)
        box.Merge(CLitOptimizer::GetListBound(part->GetDrawables(), getPlace(*part)));
    for (CLitActor* const part : parts)
        box.Merge(part->GetShapeBound(getPlace(*part), box));
    if (box.isEmpty()) return;
    const std::vector<LitRef<CLitActor>> dimensions =
        MakeBoxDimensions(box, FindSeenCorner(m_core, parts, box, frame), frame, owner);
    std::vector<CLitActor*> added;
    for (const LitRef<CLitActor>& dimension : dimensions)
        added.push_back(dimension.get());
    if (!added.empty()) AppendCreation(*this, m_core, added);
}

std::vector<LitRef<CLitActor>>
CLitCmdAddDimensions::MakeBoxDimensions(const CLitBBox& box, const sglVec3f& corner,
                                        const CLitFrame& frame, CLitKAssyGroup* owner) const {
    const float flat = FromMillimetres(&m_core, 0.001f);
    const sglVec3f across = box.min + box.max - corner - corner;
    const auto away = [](float edge) { return edge > 0 ? -1.0f : 1.0f; };
    const struct {
        sglVec3f edge, side;
    } edges[] = {{{0, 0, across.z}, {away(across.x), 0, 0}},
                 {{across.x, 0, 0}, {0, -away(across.y), 0}},
                 {{0, across.y, 0}, {0, 0, -away(across.z)}}};
    // Each label stands at the far end of its edge, and far enough to the side that the lines of
    // the longer edges don't cross the label of a short one.
    float longest = 0;
    for (const auto& [edge, side] : edges)
        longest = std::max(longest, frame.VectorToGlobal(edge).length());
    std::vector<LitRef<CLitActor>> dimensions;
    for (const auto& [edge, side] : edges) {
        if (frame.VectorToGlobal(edge).length() <= flat) continue;
        dimensions.push_back(MakeOverallDimension(
            m_core, owner, frame, {corner, corner + edge},
            frame.PointToGlobal(corner + edge) +
                frame.VectorToGlobal(side).normalized() * (longest / 5),
            MakeMeasurementName(m_core, LIT_WORD_LINEAR, int(dimensions.size()))));
    }
    return dimensions;
}
