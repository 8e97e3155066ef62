/*
 * Breaks a text up into separately framed drawables for output and writes it to XML with the
 * values it has at rest. GetFramedComponents lays the label out in the window once and hands that
 * layout to the helpers that make the leaders and the quantity. SaveXML works in three steps: it
 * renews the neutral values of the measured text and of the components, writes the element, then
 * edits the written "Neutral" child. That order matters, as later changes to the neutral values
 * would miss the element.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/leaders/LitDrawAttach.h"
#include "engine/annotations/lines/LitDrawExtremity.h"
#include "engine/annotations/text/LitKeptMeasure.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>
#include <limits>

namespace {

// Serves one end of the leader. The line goes in first; a dot or a shaped end may follow it, not
// both.
void AppendLeaderComponents(std::vector<FramedComponent>& list, const CLitDrawText& label,
                            const LitWindowLabel& layout, const sglVec3f& point) {
    const LitLeader leader = label.MakeLeader(layout.m_view, layout, point);
    const LitValue<CLitDrawLineStyle> style = label.GetLeaderStyle();
    const auto line = LitMake<CLitDrawAttach>();
    line->SetLeader(leader, *style);
    list.push_back({line, layout.m_frame, CLitText::LEADER});

    if (leader.EndsInDot()) {
        const auto dot = LitMake<CLitDrawExtremity>();
        dot->SetShape(LIT_END_ROUND);
        dot->m_fSize = GetEndDotSize(label.GetVornic());
        CLitFrame frame;
        // The dot sits on the given point itself, so its frame gets an origin and no matrix.
        frame.SetOrigin(point);
        list.push_back({dot, frame, CLitText::END_DOT});
    } else if (leader.m_nKind != LIT_ATTACH_NONE && !leader.IsWedge() && !leader.IsTail()) {
        // The path must have at least two points. The end is directed from the second point to the
        // leader's end: with the elbow at (2, 0, 0) and the end at (5, 0, 0) the direction is (3,
        // 0, 0).
        const sglVec3f elbow = leader.GetPath(*style, layout.m_view.m_pViewport)[1];
        CLitFrame frame = LitLineEnd::MakeFrame(leader.m_end, leader.m_end - elbow);
        // The leader's points are relative to the layout's frame, with which the line above is
        // listed. This end gets a frame of its own, so the same matrix has to be applied to it
        // here.
        frame.ApplyMatrix(layout.m_frame.GetMatrix());
        list.push_back(
            {LitMake<CLitDrawExtremity>(LitLineEnd(style->m_nEndShape, *style, leader.m_fAlpha)),
             frame, CLitText::LEADER_END});
    }
}

/// A bare label of its own; null when no quantity is shown.
LitRef<CLitDrawText> MakeQuantityComponent(CLitDrawText& label, const LitWindowLabel& layout) {
    const QString quantity = label.GetQuantityText();
    if (!label.m_bCallout || label.m_nQuantityCorner == LIT_QUANTITY_NONE || quantity.isEmpty())
        return nullptr;
    const auto exponent = LitMake<CLitDrawText>();
    exponent->SetVornic(label.GetVornic());
    // Background, fill and border are each turned off, so that the text alone is drawn over the
    // label's corner.
    exponent->SetBkColor({255, 255, 255, 0});
    exponent->m_nBackground = LIT_BACKGROUND_NONE;
    exponent->m_BorderStyle->m_bShowLine = false;
    exponent->SetTextAlpha(label.GetTextAlpha());
    exponent->SetText(quantity);
    // Without an owner its size is one on the sheet.
    CLitLogFont font = label.MakeQuantityFont();
    // The scale is a percentage of the label's size in pixels: 20 pixels at a scale of 60 give 20
    // * 60 / 100 = 12.
    font.SetPointSize(label.GetFontPixelSize(layout.m_view.m_pViewport) * label.m_fQuantityScale /
                      100);
    exponent->SetFont(font);
    const sglVec2f offset = label.GetQuantityOffset(layout);
    // The offset lies in the plane of the label, hence the zero; the layout's frame turns it into
    // a global position.
    exponent->SetTextPosition(layout.m_frame.PointToGlobal({offset.x, offset.y, 0}));
    return exponent;
}

constexpr LitPropertyLook STUDIO_LOOK{.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE};

/// No view and no moment of the animation has moved it.
bool StandsAtRest(const CLitKAssyGroup& object) {
    // Walks up the frame parents, because a part whose own frame is unchanged still moves with a
    // group above it. A group without a neutral location counts as unmoved.
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    constexpr double TOLERANCE = 1e-4;
    for (const CLitKAssyGroup* group = &object; group; group = group->GetFrameParent()) {
        const auto* const rest =
            dynamic_cast<const CLitPropLocation*>(group->GetNeutralProperty(s_nPlace));
        if (rest && !rest->GetValue().GetFrame().IsNearTol(group->GetLocalFrame(), TOLERANCE))
            return false;
    }
    return true;
}

/// Its parts may be gone when the document is opened: nothing can be measured any more then.
void KeepMeasuredText(CLitText& measurement) {
    // When the text doesn't show the measure of rest, the neutral text already stored is left as
    // it is.
    static const std::int32_t s_nText = CLitPropIDServer::Instance().GetID(u"Text.String");
    if (!ShowsMeasureOfRest(measurement)) return;
    // Has to precede the next line, which would otherwise store the text from before the update.
    if (AwaitsAnchorOwner(measurement)) measurement.UpdateFromAnchors();
    measurement.SetNeutralValue(measurement.GetPropertyById(s_nText).get());
}

/// They move with the label, which a view or the animation may show elsewhere than at rest.
void KeepComponentsAtRest(CLitText& text) {
    // Shifts each component by the way from the label's present position back to its neutral one
    // and stores the result as neutral. With the label at x = 14 now and 10 at rest, a component
    // at 20 is stored at 20 + (10 - 14) = 16.
    static const std::int32_t s_nPosition = CLitPropIDServer::Instance().GetID(u"Text.Position");
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Draw.Location");
    if (text.GetComponents().empty() || text.Is2dOverlay()) return;
    const LitRef<CLitProperty> present = text.GetPropertyById(s_nPosition);
    const auto* const shown = dynamic_cast<const CLitPropVect*>(present.get());
    const auto* const rest =
        dynamic_cast<const CLitPropVect*>(text.GetNeutralProperty(s_nPosition));
    // Without both positions the shift is unknown, and the components keep their neutral places.
    if (!shown || !rest) return;
    for (const LitRef<CLitDrawComponent>& component : text.GetComponents()) {
        const LitRef<CLitProperty> property = component->GetPropertyById(s_nLocation);
        auto* const location = dynamic_cast<CLitPropLocation*>(property.get());
        if (!location) continue;
        CLitLocation place = location->GetValue();
        CLitFrame frame = place.GetFrame();
        frame.Translate(rest->GetValue() - shown->GetValue());
        place.SetFrame(frame, true);
        location->SetValue(place);
        component->SetNeutralValue(location);
    }
}

/// How many groups lie above the part that the anchor is attached to; unlimited while it isn't
/// here.
std::uint32_t GetOwnerDepth(const CLitProperty* anchor) {
    // A null anchor, another kind of property and an owner that is no node give the largest number
    // too. It wins in GetGreatestDepth, so LimitLinkedLevel then changes nothing.
    const auto* const value = dynamic_cast<const CLitPropAnchor*>(anchor);
    const auto* const part =
        value ? dynamic_cast<const CLitAssyNode*>(value->GetValue().GetOwner()) : nullptr;
    return part ? std::uint32_t(part->GetDepth()) : std::numeric_limits<std::uint32_t>::max();
}

/// The same of the deepest part to which the text is attached at rest, at a key or in a view.
std::uint32_t GetGreatestDepth(CLitText& text) {
    // The text must belong to a document, which LimitLinkedLevel checks before calling.
    const std::int32_t id = CLitPropAnchor::GetIDOf(LIT_ANCHOR_TARGET);
    std::uint32_t depth = GetOwnerDepth(text.GetNeutralProperty(id));
    if (const CLitTrack* const track = text.GetTrack(id); track && track->GetKeyMap())
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
            depth = std::max(depth, GetOwnerDepth(key->GetValue()));
    // A view without a record for the anchor adds nothing, whereas a missing neutral anchor counts
    // as unlimited.
    const auto addRecord = [&](const CLitView* view) {
        if (const LitRef<CLitProperty> record = view ? view->GetRecord(text, id) : nullptr)
            depth = std::max(depth, GetOwnerDepth(record.get()));
    };
    for (const LitRef<CLitView>& view : text.GetVornic()->GetViewportManager()->GetViews())
        addRecord(view.get());
    addRecord(text.GetVornic()->GetViewOfAnimation());
    return depth;
}

/// A text that was pulled off a deeper part may look for its linked group above the root, where
/// other programs find none.
void LimitLinkedLevel(CLitText& text, const platform::XmlElement& neutral) {
    // Works on the written element only. With the deepest part at depth 3, a level of 5 is written
    // as 3, while a level of 2 or 3 stays.
    static const std::int32_t s_nLevel =
        CLitPropIDServer::Instance().GetID(u"Text.LinkedParentLevel");
    const auto* const level = dynamic_cast<const CLitPropEnum*>(text.GetNeutralProperty(s_nLevel));
    const platform::XmlElement former = neutral.child(CLitPropIDServer::GetXmlName(s_nLevel));
    if (!level || !former || level->GetValue() == 0 || !text.GetVornic()) return;
    const std::uint32_t depth = GetGreatestDepth(text);
    if (level->GetValue() <= depth) return;
    // The clone keeps the text's own neutral level unchanged; only the output gets the limited
    // one.
    const LitRef<CLitPropEnum> limited = LitClone(*level);
    limited->SetValue(depth);
    // Removed first, or the element would hold the level twice.
    former.remove();
    limited->WriteXml(neutral);
}

} // namespace

// An anchor whose owner is no group, or is the measurement itself, can't have been moved away and
// passes. Without anchors the answer is true.
bool MeasuresAtRest(const CLitText& measurement) {
    return std::ranges::all_of(measurement.GetAnchorMap(), [&measurement](const auto& entry) {
        const auto* const owner = dynamic_cast<const CLitKAssyGroup*>(entry.second->GetOwner());
        return !owner || owner == &measurement || StandsAtRest(*owner);
    });
}

// A text without neutral values has nowhere to keep the measure. While an anchor's owner is
// awaited, the frames aren't checked.
bool ShowsMeasureOfRest(CLitText& measurement) {
    return measurement.GetNeutralSet() && !AwaitsLoadedOwner(measurement) &&
           (AwaitsAnchorOwner(measurement) || MeasuresAtRest(measurement));
}

void CLitText::GetFramedComponents(std::vector<FramedComponent>& list) {
    CLitDrawText* const label = GetDrawText();
    const std::optional<LitWindowLabel> layout =
        label ? label->LayOutInWindow(GetViewport()) : std::nullopt;
    // A callout whose placement is hidden yields nothing at all, not even the base class's
    // components.
    if (!layout || (label->m_bPlacementHidden && IsPlacedAsCallout())) return;
    for (const sglVec3f& point : label->GetLeaderEnds())
        AppendLeaderComponents(list, *label, *layout, point);

    // The quantity is listed below as a component of its own, so this copy must not draw it again.
    // The label itself keeps its corner, which MakeQuantityComponent still reads.
    const LitRef<CLitDrawText> copy = LitClone(*label);
    copy->m_nQuantityCorner = LIT_QUANTITY_NONE;
    list.push_back({copy, {}, LABEL});
    CLitActorComposite::GetFramedComponents(list);
    if (const LitRef<CLitDrawText> exponent = MakeQuantityComponent(*label, *layout))
        list.push_back({exponent, {}, LABEL});
}

void CLitText::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (IsMeasurement()) KeepMeasuredText(*this);
    KeepComponentsAtRest(*this);
    const platform::XmlElement element = WriteXml(parent, context);
    const platform::XmlElement neutral =
        element ? XmlSelectNode(element, "Neutral") : platform::XmlElement();
    if (!neutral) return;
    // These two values are for an export only; they are added straight to the element and don't
    // become neutral values of the text.
    if (g_bExportSave) {
        GetStudioValue()->WriteXml(neutral);
        if (const LitRef<CLitPropVect> position = GetStudioPosition3D())
            position->WriteXml(neutral);
    }
    KeepTextOfPart(neutral);
    // A pasted label may be pulled back to where the level counts.
    if (!CLitPropAnchor::s_bWriteGlobalFrame) LimitLinkedLevel(*this, neutral);
}

// Prefers the text as the label displays it; without a label the stored string has to do.
LitRef<CLitPropString> CLitText::GetStudioValue() const {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropString>(u"Studio.Text.Value", STUDIO_LOOK);
    const CLitDrawText* const label = GetDrawText();
    return CopyWithValue(s_prototype, label ? label->GetDisplayedText() : m_strText);
}

// Null without a label, a document or a layout. The layout is that of the document's first
// viewport.
LitRef<CLitPropVect> CLitText::GetStudioPosition3D() const {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropVect>(u"Studio.Text.Pos.3D", STUDIO_LOOK);
    CLitDrawText* const label = GetDrawText();
    const std::optional<LitWindowLabel> layout =
        label && m_pVornic ? label->LayOutInWindow(m_pVornic->GetFirstViewport()) : std::nullopt;
    if (!layout) return nullptr;
    const float margin = layout->GetMargin();
    // Measured in the label's plane. A width of 10, a height of 4 and a margin of 1 give 0.6 * 10
    // - 1 = 5 across and 4 / 2 - 1 = 1 up.
    const sglVec3f offset{0.6f * layout->m_fWidth - margin, layout->m_fHeight / 2 - margin, 0};
    return CopyWithValue(s_prototype,
                         label->GetTextPosition() + layout->m_frame.VectorToGlobal(offset));
}
