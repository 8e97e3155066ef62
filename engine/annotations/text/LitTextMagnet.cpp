/*
 * Lets a text label snap to others by its box. The box is measured in window pixels after the
 * label has been updated for the current view, and its centre and the middles of its sides are
 * offered as magnet points. A snap comes back as a matrix whose translation is a shift in the
 * window, and that shift becomes a new free position on the paper.
 */
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/text/LitText.h"
#include "Fennix/property/LitModifier.h"

std::optional<CLitText::MagnetBox> CLitText::GetMagnetBox() {
    CLitDrawText* const label = GetDrawText();
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport());
    if (!label || !projection) return {};
    // A line may have moved the label on the paper since the last frame.
    CLitText::UpdateForView(*projection);
    const std::optional<LitWindowLabel> layout = label->LayOutInWindow(GetViewport());
    if (!layout) return {};
    const QRectF box = layout->ToWindow(layout->GetBox());
    return MagnetBox{{float(box.center().x()), float(box.center().y())},
                     {float(box.width() / 2), float(box.height() / 2)}};
}

void CLitText::GetMagnetPoints(std::vector<CLitMagnetPoint>& points) {
    constexpr float CENTER_REACH = 5, SIDE_REACH = 10;
    const std::optional<MagnetBox> box = GetMagnetBox();
    if (!box) return;
    const sglVec3f center{box->m_center.x, box->m_center.y, 0};
    const auto [width, height] = box->m_halfSize;
    std::int32_t id = CLitMagnetPoint::MAIN;
    points.push_back({id, center, CENTER_REACH});
    // A box centred at (100, 50) with half sizes 40 and 10 gives (60, 50), (140, 50), (100, 40)
    // and (100, 60), with ids that follow MAIN in that order.
    for (const sglVec3f& side :
         {sglVec3f{-width, 0, 0}, {width, 0, 0}, {0, -height, 0}, {0, height, 0}})
        points.push_back({++id, center + side, SIDE_REACH});
}

bool CLitText::CanSnap() const {
    return IsVisible() && GetDrawText() && !IsPlacedAsCallout() && GetEffectiveAlpha() != 0;
}

void CLitText::MoveByMagnet(const sglMatrixf& matrix) {
    CLitDrawText* const label = GetDrawText();
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport());
    if (!label || !projection) return;
    CLitText::UpdateForView(*projection);
    SetCalloutAlignment(LIT_ALIGN_FREE_2D);
    const sglVec3f former = GetCalloutPosition(), shift = matrix.column(3);
    // The shift counts window pixels but the position is in paper units, so they are added in the
    // window and the sum is taken back to the paper. The depth isn't part of this and is kept.
    const sglVec2f moved = projection->WindowToPaper(
        projection->PaperToWindow({former.x, former.y}) + sglVec2f{shift.x, shift.y});
    SetCalloutPosition({moved.x, moved.y, former.z});
}

void CLitText::AddAlignmentProperties(CLitPropertyMap& map) {
    if (!GetDrawText()) return;
    for (const QStringView key : {u"Text.Position", u"Text.Callout2D", u"Text.CalloutAlignment"})
        map.SetProperty(this, MakeOwnModifier(key)->GetProperty());
}
