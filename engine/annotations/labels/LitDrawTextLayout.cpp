/*
 * Lays out a text label as a flat box that faces the viewer, and derives from that box its
 * symbols, leaders, quantity text, icon areas and vector output. A LitLabelView carries the
 * viewport, the eye frame and the length of one pixel, and ComputeLayout turns it into a
 * LitLabelLayout measured in the label's own units. Text is measured in line heights first, so one
 * cached block serves every scale. UpdateTextBlock has to run before the block or the symbols are
 * read, and GetTextExtent does this for the layout. In layout coordinates x runs right and y runs
 * up from the lower left corner, while window coordinates run down.
 */
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitVectorText.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/lines/LitToleranceSymbols.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

namespace {

/// The annotated point lies clearly beside a label when it is further away than this share of its
/// width.
constexpr float BESIDE_LABEL = 1.0f / 3;

/// Where the viewer sees a point on the plane z = 0 of the label.
sglVec3f ProjectOntoViewPlane(const LitLabelView& view, const LitLabelLayout& layout,
                              const sglVec3f& point) {
    const CLitCamera* const camera = view.m_pViewport->GetCamera();
    const sglVec3f eye = layout.m_frame.PointToLocal(view.m_eye.GetOrigin());
    // Without perspective the lines of sight are parallel to z, so dropping z is enough. A point
    // level with the eye or behind it has no sight line that meets the plane in front, and would
    // divide by zero or turn the direction round.
    if (!camera || !camera->IsPerspective() || point.z >= eye.z) return {point.x, point.y, 0};
    // With the eye at (0, 0, 10), a point at (2, 0, -10) gives the factor 10 / 20 and is seen at
    // (1, 0, 0).
    const sglVec3f seen = eye + (point - eye) * (eye.z / (eye.z - point.z));
    return {seen.x, seen.y, 0};
}

/// What the text points at hasn't been loaded yet, or anything that it measures.
bool AwaitsParts(CLitActor& text) {
    // A measurement waits for its whole owner, other text only for its target anchor. Text without
    // such an anchor waits for nothing.
    if (text.IsMeasurement()) return AwaitsLoadedOwner(text);
    const CLitAnchor* const target = text.FindAnchor(LIT_ANCHOR_TARGET);
    return target && AwaitsLoadedOwner(text, *target);
}

} // namespace

// The text

const CLitDrawText::FontMeasures& CLitDrawText::GetFontMeasures() {
    // Measured on first use and then kept, so m_fontMeasures has to be emptied for another font to
    // count.
    if (!m_fontMeasures)
        m_fontMeasures = {LitTextBlock::ComputeColumnSpacer(GetFont()),
                          LitTextBlock::MeasureLine(QStringLiteral("2"), GetFont())};
    return *m_fontMeasures;
}

const QString& CLitDrawText::GetColumnSpacer() { return GetFontMeasures().m_columnSpacer; }

// Rebuilds the block only when the displayed text differs or m_bLayoutDirty is set. A change that
// leaves the text alone, such as another font, is noticed only through that flag.
void CLitDrawText::UpdateTextBlock(const CLitViewport& viewport) {
    const QString text = GetDisplayedText();
    if (!m_bLayoutDirty && text == m_blockText) return;
    const CLitVornic* const core = m_pVornic ? m_pVornic : viewport.GetVornic();
    m_block.SetText(core ? core->GetVectorFontServer() : nullptr, text, GetFont());
    m_blockText = text;
    // Comes after SetText because it reads tabs, indents and the line count from the new block.
    LayOutSymbols();
    m_bLayoutDirty = false;
}

// Joins the symbol parts and the value into one text, with a spacer wherever a drawn symbol needs
// room, then looks up where each spacer ended up. The centers are in line heights, from the text
// origin. The line count comes from the block, so the text joined here has to break into the same
// lines as the displayed one.
void CLitDrawText::LayOutSymbols() {
    const QString& spacer = GetColumnSpacer();
    const auto show = [&](const QString& text) {
        QStringList lines = LitTextBlock::SplitLines(text);
        for (QString& line : lines)
            line = m_block.ExpandTabs(line).replace(u'|', spacer);
        return lines;
    };
    QString text;
    std::array<qsizetype, std::tuple_size_v<decltype(m_symbols)>> places{};
    for (std::size_t i = 0; i < places.size(); ++i) {
        // Remembers where the part starts in the raw text, before its spacer. Tabs and bars are
        // expanded only later, so this is not yet an index into the shown line.
        places[i] = text.size();
        if (m_symbols[i].m_nCode != 0) text += spacer;
        text += m_symbols[i].m_shown;
        if (i == LIT_SYMBOL_PRE) text += m_strValue;
    }
    for (std::size_t i = 0; i < places.size(); ++i) {
        Symbol& symbol = m_symbols[i];
        if (symbol.m_nCode == 0) continue;
        if (!symbol.m_drawable) symbol.m_drawable = CreateSymbolDrawable(symbol.m_nCode);
        // Expanding only the text before the symbol gives both its line, by the number of lines,
        // and its index there, by the length of the last one.
        const QStringList before = show(text.left(places[i]));
        const int from = int(before.back().size());
        // The last line has y = 0.35, and earlier lines lie above it. In a block of three lines
        // with a pitch of 1.5, a symbol in the first line gets 2 * 1.5 + 0.35 = 3.35.
        symbol.m_center.y =
            float(m_block.GetLineCount() - before.size()) * m_block.GetLinePitch() + 0.35f;
        const QString line = show(text).at(before.size() - 1);
        const float indent = m_block.GetIndent(LitTextBlock::MeasureLine(line, GetFont()));
        // At the start of a line the symbol keeps half a line height from the outer edge of its
        // room, which is the right edge in right-to-left text.
        for (const LitTextStretch& room : CLitVectorFontServer::FindStretches(
                 line, from, from + int(spacer.size()), GetFont(), CLitVectorText::GetEmSize(1)))
            // Behind other text, in the middle of its room.
            symbol.m_center.x = indent + (from > 0              ? room.GetMiddle()
                                          : room.m_bRightToLeft ? room.m_fRight - 0.5f
                                                                : room.m_fLeft + 0.5f);
    }
}

// Maps a symbol drawn around its own origin into the layout. With a line height of 10, a text
// origin of (0, 2.5) and a center of (0.5, 0.35), it lands at (5, 6) with a scale of 7.
CLitFrame CLitDrawText::GetSymbolFrame(const Symbol& symbol, const LitLabelLayout& layout) const {
    const sglVec2f center = layout.m_textOrigin + symbol.m_center * layout.m_fLineHeight;
    const float size = 0.7f * layout.m_fLineHeight;
    CLitFrame frame;
    frame.SetMatrix({{size, 0, 0, 0, 0, size, 0, 0, 0, 0, size, 0, center.x, center.y, 0, 1}});
    return frame;
}

// In line heights, like the block's width with which it is compared. Zero means no least width:
// the label is no callout, has no manager, or the manager asks for no digits.
float CLitDrawText::GetLeastCalloutWidth() {
    const CLitCalloutManager* const callouts =
        m_bCallout && m_pVornic ? m_pVornic->GetCalloutManager() : nullptr;
    const std::uint32_t digits = callouts ? callouts->GetLeastDigits() : 0;
    return digits ? float(digits) * GetFontMeasures().m_fDigitWidth : 0;
}

// In pixels, before the view's scale is applied. Three lines with a line height of 10 and a pitch
// of 1.5 are 2 * 15 + 10 = 40 high, since the last line adds its own height and no further pitch.
CLitDrawText::Extent CLitDrawText::GetTextExtent(const CLitViewport& viewport) {
    UpdateTextBlock(viewport);
    const float lineHeight = GetLineHeight(&viewport);
    const float pitch = m_block.GetLinePitch() * lineHeight;
    return {std::max(m_block.GetWidth(), GetLeastCalloutWidth()) * lineHeight,
            float(m_block.GetLineCount() - 1) * pitch + lineHeight, lineHeight, pitch};
}

// The range counts characters of the raw line, and the result is in pixels from the left edge of
// the text block.
std::vector<LitTextStretch> CLitDrawText::FindStretches(const QString& line, int from, int to,
                                                        const CLitViewport& viewport) {
    UpdateTextBlock(viewport);
    const auto show = [this](const QString& text) {
        return m_block.ExpandTabs(LitTextBlock::SplitLines(text).front())
            .replace(u'|', GetColumnSpacer());
    };
    const QString shown = show(line);
    const float height = GetLineHeight(&viewport);
    // Each end of the range is converted by expanding the text before it. If the spacer had three
    // characters, index 2 in "a|b" would become index 4.
    std::vector<LitTextStretch> stretches = CLitVectorFontServer::FindStretches(
        shown, int(show(line.left(from)).size()), int(show(line.left(to)).size()), GetFont(),
        CLitVectorText::GetEmSize(height));
    const float indent = m_block.GetIndent(LitTextBlock::MeasureLine(shown, GetFont())) * height;
    for (LitTextStretch& stretch : stretches) {
        stretch.m_fLeft += indent;
        stretch.m_fRight += indent;
    }
    return stretches;
}

// The label

std::optional<LitLabelView> CLitDrawText::GetScreenScale(const sglVec3f& point) {
    LitLabelView view{CLitDC::GetCurrent().GetViewport(), {}, 0};
    if (!view.m_pViewport) return {};
    view.m_fScale = ComputeScreenScaleFactor(view.m_eye, point);
    return view;
}

LitLabelView CLitDrawText::GetScreenScale(const LitViewProjection& projection,
                                          const CLitFrame& frame, const sglVec3f& point) {
    // The camera frame is in world coordinates, but the label is laid out in those of the given
    // frame, so it is brought there by the inverse. The scale is still measured at the world
    // position of the point.
    CLitFrame eye = projection.GetCameraFrame();
    eye.ApplyMatrix(frame.GetInverseMatrix());
    return {&projection.GetViewport(), eye, projection.GetPixelLength(frame.PointToGlobal(point))};
}

std::optional<LitLabelLayout> CLitDrawText::ComputeLayout(const LitLabelView& view) {
    // Written as a negation so that a scale that is not a number is turned away along with zero
    // and negative ones.
    if (GetTextAlpha() == 0 || !(view.m_fScale > 0) || !std::isfinite(view.m_fScale)) return {};
    if (GetOwner() && AwaitsParts(*GetOwner())) return {};
    const Extent extent = GetTextExtent(*view.m_pViewport);
    // The scale is the length of one pixel, so 20 pixels at a scale of 0.5 become 10 units.
    const float line = extent.m_fLineHeight * view.m_fScale;
    LitLabelLayout layout;
    layout.m_fScale = view.m_fScale;
    layout.m_fAlpha = float(GetTextAlpha()) / 255;
    layout.m_fLineHeight = line;
    layout.m_fWidth = extent.m_fWidth * view.m_fScale;
    // The box is a little higher than the text. With a line height of 10, one line gets a box 12
    // high and starts 2.5 above its lower edge.
    layout.m_fHeight = extent.m_fHeight * view.m_fScale + 0.2f * line;
    // A widened callout has its text in the middle.
    layout.m_textOrigin = {(layout.m_fWidth - m_block.GetWidth() * line) / 2, 0.25f * line};
    layout.m_frame = view.m_eye;
    // Lowers the box by the same amount by which the text is raised in it, so the text itself
    // stands at the height of m_vTextPosition.
    layout.m_frame.SetOrigin(m_vTextPosition - view.m_eye.GetYAxis() * layout.m_textOrigin.y);
    // The icon goes left unless the main point lies clearly to the left, where the leader leaves
    // the label. For a width of 90 the limit is -30: a point at -20 leaves the icon on the left,
    // one at -40 sends it to the right.
    const auto findIconSide = [&] {
        layout.m_bIconLeft =
            layout.m_frame.PointToLocal(GetMainPoint()).x >= -BESIDE_LABEL * layout.m_fWidth;
    };
    // Needed before the shift below, because the room that the label takes in the window includes
    // its icon.
    findIconSide();
    const auto projection = m_bEditing ? LitViewProjection::Of(view.m_pViewport) : std::nullopt;
    if (!projection) return layout;
    const sglVec3f origin = GetWorldFrame().PointToGlobal(layout.m_frame.GetOrigin());
    const sglVec2f way =
        GetWayIntoWindow({layout, view, projection->Project(origin)}) * layout.m_fScale;
    // The way is measured in window pixels, scaled to units above, and its y is turned round
    // because the window counts downwards. The main point now lies elsewhere in the frame, so the
    // icon's side is found again.
    layout.m_frame.SetOrigin(layout.m_frame.PointToGlobal({way.x, -way.y, 0}));
    findIconSide();
    return layout;
}

// Takes size and scale from the ordinary layout but sets the origin anew, so a shift into the
// window has no effect here. The given point ends up at the height of the text origin, one margin
// to the right of the box's middle.
std::optional<LitLabelLayout> CLitDrawText::ComputeCenteredLayout(const LitLabelView& view,
                                                                  const sglVec3f& point) {
    std::optional<LitLabelLayout> layout = CLitDrawText::ComputeLayout(view);
    if (!layout) return {};
    const float margin = layout->GetMargin();
    layout->m_fHeight -= margin;
    layout->m_textOrigin.y = margin;
    layout->m_frame.SetOrigin(
        point - view.m_eye.VectorToGlobal({layout->m_fWidth / 2 + margin, margin, 0}));
    layout->m_bIconLeft = true;
    return layout;
}

std::optional<LitWindowLabel> CLitDrawText::LayOutInWindow(const CLitViewport* viewport) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    const CLitFrame frame = GetWorldFrame();
    // A position behind the camera has no useful place in the window, so it yields no label.
    if (!projection || !projection->IsInFront(frame.PointToGlobal(m_vTextPosition))) return {};
    const LitLabelView view = GetScreenScale(*projection, frame, m_vTextPosition);
    const std::optional<LitLabelLayout> layout = ComputeLayout(view);
    if (!layout) return {};
    return LitWindowLabel{*layout, view,
                          projection->Project(frame.PointToGlobal(layout->m_frame.GetOrigin()))};
}

// Returns the shift in window pixels, zero if the box fits to within a pixel. Icons that stick out
// do not cause a shift by themselves, but once the box does, they are counted in the room to be
// brought inside.
sglVec2f CLitDrawText::GetWayIntoWindow(const LitWindowLabel& label) const {
    const QRectF window({}, label.m_view.m_pViewport->GetSize());
    if (window.adjusted(-1, -1, 1, 1).contains(label.ToWindow(label.GetBox()))) return {};
    const QRectF room = label.ToWindow(GetBoxWithIcons(label, label.m_view.m_pViewport));
    const auto getWay = [](double from, double to, double length) {
        // In a window 100 wide, a room from -10 to 40 moves by 10, and one from 70 to 120 by -20.
        // If it is too long for the window, the far edge wins: -10 to 130 moves by -30.
        return float(std::min(std::max(0.0, -from), length - to));
    };
    return {getWay(room.left(), room.right(), window.width()),
            getWay(room.top(), room.bottom(), window.height())};
}

// Leaders

LitLeader CLitDrawText::MakeLeader(const LitLabelView& view, const LitLabelLayout& layout,
                                   const sglVec3f& point) const {
    // All positions in the leader are in the layout's frame. The end keeps its depth, while the
    // target is where the viewer sees that point on the label's plane.
    const float width = layout.m_fWidth, middle = layout.m_fHeight / 2;
    LitLeader leader;
    leader.m_nKind = m_nAttachKind;
    leader.m_fAlpha = layout.m_fAlpha;
    leader.m_color = GetBkColor();
    leader.m_nShape = m_nBackground;
    leader.m_fWidth = width;
    leader.m_fHeight = layout.m_fHeight;
    leader.m_box = layout.GetBox();
    leader.m_fPixel = layout.m_fScale;
    leader.m_bClip = true;
    leader.m_end = layout.m_frame.PointToLocal(point);
    leader.m_target = ProjectOntoViewPlane(view, layout, leader.m_end);

    // All leaders of a label leave it on the side of its main point.
    const float side =
        ProjectOntoViewPlane(view, layout, layout.m_frame.PointToLocal(GetMainPoint())).x;
    if (m_nAttachKind == LIT_ATTACH_USER) {
        const sglVec3f position = layout.m_frame.PointToLocal(m_vTextPosition);
        leader.m_start = position + m_positionMiddle;
        leader.m_elbow = position + m_positionCenter;
    } else if (m_nAttachKind == LIT_ATTACH_SIMPLE || leader.IsTail()) {
        leader.m_start = leader.m_elbow = {width / 2, middle, 0};
    } else if (side < -BESIDE_LABEL * width) {
        leader.m_start = {0, middle, 0};
        leader.m_elbow = {-layout.m_fLineHeight, middle, 0};
    } else if (side > (1 + BESIDE_LABEL) * width) {
        leader.m_start = {width, middle, 0};
        leader.m_elbow = {width + layout.m_fLineHeight, middle, 0};
    } else {
        leader.m_start = leader.m_elbow = {width / 2, 0, 0};
    }
    return leader;
}

LitValue<CLitDrawLineStyle> CLitDrawText::GetLeaderStyle() const {
    LitValue<CLitDrawLineStyle> style = GetLineStyle();
    // A bordered label passes its border stroke on to the leader, but with m_bCustom switched off
    // whatever the label's own stroke says.
    if (m_BorderStyle->m_bBorder) {
        style->m_bBorder = true;
        style->m_pBorderStroke->CopyFrom(*m_BorderStyle->m_pBorderStroke);
        style->m_pBorderStroke->m_bCustom = false;
    }
    return style;
}

// Beside the text

const LitTextBlock* CLitDrawText::GetQuantityBlock() {
    if (!m_bCallout || m_nQuantityCorner == LIT_QUANTITY_NONE) return nullptr;
    const QString text = GetQuantityText();
    if (text.isEmpty()) return nullptr;
    // The text serves as the key of the cached block, which is built again only when the text
    // differs.
    if (text != m_quantityText)
        m_quantityBlock.SetText(m_pVornic->GetVectorFontServer(), text, MakeQuantityFont());
    m_quantityText = text;
    return &m_quantityBlock;
}

float CLitDrawText::GetQuantityLineHeight(const LitLabelLayout& layout) const {
    return layout.m_fLineHeight * m_fQuantityScale / 100;
}

// Gives the lower left corner of the quantity text. On the left it ends at the box's edge, on the
// right it starts one margin beyond it. With a text origin at y = 2.5, a height of 12, a margin of
// 1 and a quantity height of 5, top is 14 and bottom is -4.5.
sglVec2f CLitDrawText::GetQuantityOffset(const LitLabelLayout& layout) {
    const LitTextBlock* const block = GetQuantityBlock();
    const float height = GetQuantityLineHeight(layout), margin = layout.GetMargin();
    const float width = block ? block->GetWidth() * height : 0;
    const bool left =
        m_nQuantityCorner == LIT_QUANTITY_TOP_LEFT || m_nQuantityCorner == LIT_QUANTITY_BOTTOM_LEFT;
    const bool top =
        m_nQuantityCorner == LIT_QUANTITY_TOP_LEFT || m_nQuantityCorner == LIT_QUANTITY_TOP_RIGHT;
    return {left ? -width : layout.m_fWidth + margin,
            layout.m_textOrigin.y + (top ? layout.m_fHeight - margin / 2 : -height - 2 * margin)};
}

QRectF CLitDrawText::GetQuantityArea(const LitLabelLayout& layout) {
    const LitTextBlock* const block = GetQuantityBlock();
    if (!block) return {};
    const sglVec2f offset = GetQuantityOffset(layout);
    const float height = GetQuantityLineHeight(layout);
    return {offset.x, offset.y, block->GetWidth() * height, height};
}

float CLitDrawText::GetIconSize(const LitLabelLayout& layout, const CLitViewport*) const {
    return 1.2f * layout.m_fLineHeight;
}

QRectF CLitDrawText::GetBoxWithIcons(const LitLabelLayout& layout,
                                     const CLitViewport* viewport) const {
    return layout.GetBox() |
           m_linkIcon.GetArea(layout, layout.m_bIconLeft, GetIconSize(layout, viewport));
}

bool CLitDrawText::IsOverLinkIcon(const CLitViewport* viewport, const QPoint& point) {
    // The layout is computed only if there is an icon, and the icon's area is then compared in
    // window pixels.
    const std::optional<LitWindowLabel> label =
        GetLinkIcon() ? LayOutInWindow(viewport) : std::nullopt;
    return label && label
                        ->ToWindow(m_linkIcon.GetArea(*label, label->m_bIconLeft,
                                                      GetIconSize(*label, viewport)))
                        .contains(point);
}

// Vector output

void CLitDrawText::Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) {
    const std::optional<LitViewProjection> projection =
        LitViewProjection::Of(dc ? dc->GetViewport() : nullptr);
    if (!projection) return;
    CLitFrame place = frame;
    // A billboard takes its axes from the camera and keeps only the origin of the given frame.
    if (m_bEnabled && m_bBillboard) {
        place = projection->GetCameraFrame();
        place.SetOrigin(frame.GetOrigin());
    }
    // Has to precede the symbol loop, as computing the layout also creates the symbols' drawables
    // and centers.
    const std::optional<LitLabelLayout> layout =
        ComputeLayout(GetScreenScale(*projection, place, m_vTextPosition));
    if (!layout) return;

    CLitFrame plane = layout->m_frame;
    // The layout's frame is relative to the place, so both are combined before anything is written
    // out.
    plane.ApplyMatrix(place.GetMatrix());
    const float width = layout->m_fWidth, height = layout->m_fHeight;
    const sglVec3f corners[] = {{0, 0, 0}, {width, 0, 0}, {width, height, 0}, {0, height, 0}};
    LitVectorView(plane, dc).AppendStrip(segments[0], corners, true);
    for (const Symbol& symbol : m_symbols) {
        if (!symbol.m_drawable) continue;
        CLitFrame symbolFrame = GetSymbolFrame(symbol, *layout);
        symbolFrame.ApplyMatrix(plane.GetMatrix());
        // The key is taken afresh for each symbol, one past the highest so far, so its strips stay
        // apart from the outline under key 0 and from earlier symbols.
        symbol.m_drawable->VectorizeStrips(segments, symbolFrame, dc, segments.rbegin()->first + 1);
    }
}
