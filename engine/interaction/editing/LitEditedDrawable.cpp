/*
 * Finds where a label or a text panel stands in a viewport and turns that into the layout by which
 * CLitIME places its caret and boxes. Two finders sort out the kind of actor, and two placing
 * functions bring its measures to common terms: the bottom of the first line, a line height and a
 * way to ask for stretches. That way refers back to the label or panel, so a layout must not
 * outlive it.
 */
#include "engine/interaction/editing/LitEditedDrawable.h"

#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/labels/LitVectorText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/paper/text/LitDraw2dWidgetText.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"

namespace {

/// From the base line to the bottom of a line, in lines.
constexpr float LINE_DESCENT = 0.2f;

CLitDrawText* FindTypedLabel(const CLitActor& actor) {
    const auto* const text = actor.IsTextActor() ? dynamic_cast<const CLitText*>(&actor) : nullptr;
    return text ? text->GetDrawText() : nullptr;
}

CLitDraw2dWidgetTextPaperSpace* FindTypedPanel(const CLitActor& actor) {
    const auto* const panel = dynamic_cast<const CLit2dWidgetPanel*>(&actor);
    return panel ? dynamic_cast<CLitDraw2dWidgetTextPaperSpace*>(panel->GetDrawable2d()) : nullptr;
}

std::optional<LitEditedDrawable> PlaceOnLabel(CLitDrawText& label, const CLitViewport& viewport) {
    const std::optional<LitWindowLabel> place = label.LayOutInWindow(&viewport);
    if (!place) return {};
    const CLitDrawText::Extent extent = label.GetTextExtent(viewport);
    const QPointF lastLine =
        place->ToWindow({place->m_textOrigin.x, place->m_textOrigin.y, 0, 0}).topLeft();
    LitEditLayout layout;
    layout.m_fLineHeight = extent.m_fLineHeight;
    // A ratio, since GetLineStep multiplies by the line height again: a pitch of 24 with lines of
    // 20 gives 1.2.
    layout.m_fLinePitch = extent.m_fLinePitch / extent.m_fLineHeight;
    // Down to the bottom of the last line, then up by all lines but one. With a base line at 100,
    // lines of 20 and an extent of 68, the first line ends at 100 + 24 - 68 = 56.
    layout.m_origin =
        lastLine + QPointF(0, (LINE_DESCENT + 1) * extent.m_fLineHeight - extent.m_fHeight);
    // Holds references to the label and the viewport, not copies.
    layout.m_findStretches = [&](const QString& line, int from, int to) {
        return label.FindStretches(line, from, to, viewport);
    };
    return LitEditedDrawable{layout, place->ToWindow(place->GetBox())};
}

LitEditedDrawable PlaceOnPanel(CLitDraw2dWidgetTextPaperSpace& panel,
                               const CLitViewport& viewport) {
    const QRectF box = panel.GetPixelRect(&viewport);
    const float height = panel.GetLineHeight(&viewport);
    const float margin = CLitDraw2dWidgetTextPaperSpace::MARGIN * height;
    LitEditLayout layout;
    layout.m_fLineHeight = height;
    layout.m_origin = {box.left() + margin,
                       panel.GetLineStart(viewport, 0).y() + LINE_DESCENT * height};
    layout.m_nAlignment = panel.m_nAlignment;
    layout.m_fBlockWidth = float(box.width()) - 2 * margin;
    // The editor counts a tab as one character, the panel draws it expanded. Expanding what stands
    // before a position and counting the result moves the position into the drawn line.
    layout.m_findStretches = [&panel, height](const QString& line, int from, int to) {
        return CLitVectorFontServer::FindStretches(
            panel.ExpandTabs(line), int(panel.ExpandTabs(line.left(from)).size()),
            int(panel.ExpandTabs(line.left(to)).size()), panel.GetFont(),
            CLitVectorText::GetEmSize(height));
    };
    return {layout, box};
}

} // namespace

bool LitEditedDrawable::IsEditable(const CLitActor& actor) {
    return FindTypedLabel(actor) || FindTypedPanel(actor);
}

std::optional<LitEditedDrawable> LitEditedDrawable::PlaceTextEditor(const CLitActor& actor,
                                                                    const CLitViewport& viewport) {
    if (CLitDrawText* const label = FindTypedLabel(actor)) return PlaceOnLabel(*label, viewport);
    if (auto* const panel = FindTypedPanel(actor)) return PlaceOnPanel(*panel, viewport);
    return {};
}

// A label without a place in the window gives null too, so null doesn't prove that the label is
// visible.
QPoint LitEditedDrawable::FindWayIntoWindow(const CLitActor& actor, const CLitViewport& viewport) {
    CLitDrawText* const label = FindTypedLabel(actor);
    if (!label || actor.IsMeasurement() || IsAutomaticAlignment(label->m_nAlignment)) return {};
    const std::optional<LitWindowLabel> place = label->LayOutInWindow(&viewport);
    const sglVec2f way = place ? label->GetWayIntoWindow(*place) : sglVec2f();
    return QPointF(way.x, way.y).toPoint();
}

// The cast passes a null label on as null, so panels and other actors end up as false.
bool LitEditedDrawable::IsOverIcon(const CLitActor& actor, const CLitViewport& viewport,
                                   const QPoint& pixel) {
    auto* const label = dynamic_cast<CLitDrawTextToCofG*>(FindTypedLabel(actor));
    return label && label->IsOverSecondIcon(&viewport, pixel);
}
