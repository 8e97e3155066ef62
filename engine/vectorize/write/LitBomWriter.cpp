/*
 * Turns the bill of materials into a table of striped rows and writes it as vector shapes. Layout
 * collects the lines, measures the columns, splits the rows into blocks and, if asked, searches
 * for a smaller font height. Its results stay in the members, from which GetRowRect derives each
 * rectangle, so Layout has to run before the table is written or its line rectangles are asked
 * for. Font size is the unit of the layout: row height, margins and text widths scale with it,
 * while the gap between blocks stays fixed.
 */
#include "engine/vectorize/write/LitBomWriter.h"

#include "engine/annotations/callouts/LitCallout.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitVectorText.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitDummy.h"
#include "engine/vectorize/write/LitVectoWriter.h"

#include <algorithm>
#include <cassert>
#include <numeric>

namespace {

constexpr float MM_PER_POINT = 0.3527f;
constexpr float BLOCK_GAP = 5;
// The least width that a colour cell asks for; the caption of its column usually needs more.
constexpr float SWATCH_COLUMN_WIDTH = 1;

CLitVectoLineStyle MakeRuleStyle() { return {.m_fWidth = MM_PER_POINT}; }

sglVec3f ToTablePoint(const QPointF& point) { return {float(point.x()), float(point.y()), 0}; }

void WriteRuledBox(CLitVectoWriter& writer, const QRectF& rect, const CLitColor& fill) {
    const sglVec3f corners[] = {ToTablePoint(rect.topLeft()), ToTablePoint(rect.topRight()),
                                ToTablePoint(rect.bottomRight()), ToTablePoint(rect.bottomLeft())};
    writer.WritePolygon(corners, {fill, MakeRuleStyle()});
}

// The hidden flag counts only while the label is aligned automatically; with another alignment the
// label is taken as in sight.
bool IsOutOfSight(const CLitDrawText& label) {
    return label.m_bPlacementHidden && IsAutomaticAlignment(label.m_nAlignment);
}

/// What has the number, for a shown callout at a shown part that is on a line; null for all else.
const CLitKAssyGroup* FindCalledOutPart(const CLitKAssyGroup& group, bool inSight) {
    const auto* const callout = dynamic_cast<const CLitCallout*>(&group);
    if (!callout || !callout->IsVisible() || callout->GetAnchorCount() == 0) return nullptr;
    const CLitDrawText* const label = callout->GetDrawText();
    if (!label || (inSight && IsOutOfSight(*label))) return nullptr;
    auto* const part = dynamic_cast<CLitKAssyGroup*>(label->GetLinkedObject());
    if (!part || !part->IsVisible()) return nullptr;
    // Visibility was asked of the linked part itself, but the identifier comes from the group that
    // carries its number, which may be another one.
    const CLitKAssyGroup& numbered = LitNumberedParts::FindNumbered(*part);
    return numbered.GetBomId().isEmpty() ? nullptr : &numbered;
}

bool FitsInto(const QSizeF& size, const QSizeF& room) {
    return size.width() <= room.width() && size.height() <= room.height();
}

} // namespace

// Lines

std::set<QString> CLitBomWriter::CollectListedIds(bool visibleCallouts) const {
    // Needs m_pVornic, which CollectLines has checked by then. Without a scene the list stays
    // empty and no line is taken.
    std::vector<CLitKAssyGroup*> groups;
    if (CLitSceneManager* const scene = m_pVornic->GetSceneManager())
        scene->CollectFlaggedGroups(groups);
    std::set<QString> ids;
    const auto addCalledOut = [&](bool inSight) {
        for (const CLitKAssyGroup* group : groups)
            if (const CLitKAssyGroup* const part = FindCalledOutPart(*group, inSight))
                ids.insert(part->GetBomId());
    };
    if (visibleCallouts) addCalledOut(true);
    // Who looks closely at one part has left the callouts of the others beside the picture.
    if (visibleCallouts && ids.empty()) addCalledOut(false);
    // Also reached when callouts were asked for but none leads to a numbered part, so the table
    // then falls back to the visible groups.
    if (ids.empty())
        for (const CLitKAssyGroup* group : groups)
            if (group->IsVisible()) ids.insert(group->GetBomId());
    // Added last, and whether visible or not: put in earlier, they would make `ids` non-empty and
    // suppress the fallbacks above.
    for (const CLitKAssyGroup* group : groups)
        if (dynamic_cast<const CLitDummy*>(group)) ids.insert(group->GetBomId());
    return ids;
}

void CLitBomWriter::CollectLines(bool visibleCallouts) {
    // Emptied before the early return, so that without a bill of materials no lines of an earlier
    // layout remain.
    m_title = {};
    m_lines.clear();
    const CLitKBOMManager* const bom = m_pVornic ? m_pVornic->GetBOMManager() : nullptr;
    if (!bom) return;
    bom->FillHeaderCells(m_title.m_cells);
    const std::set<QString> listed = CollectListedIds(visibleCallouts);
    // The order of the table comes from the sorted items; the set of identifiers only filters
    // them.
    for (const LitRef<CLitBOMItem>& item : bom->GetSortedItems()) {
        Line line{CLitKBOMManager::GetItemBomId(item.get()), {}};
        if (!listed.contains(line.m_bomId)) continue;
        bom->FillRowCells(item.get(), line.m_cells);
        // ComputeColumns and WriteRow index the cells of a line by the columns of the title, so
        // the counts must agree.
        assert(line.m_cells.size() == m_title.m_cells.size());
        m_lines.push_back(std::move(line));
    }
}

// Layout

float CLitBomWriter::GetFontSize() const { return float(m_font.GetPointSize()) * MM_PER_POINT; }

float CLitBomWriter::GetRowHeight() const { return GetFontSize() * 1.3f; }

float CLitBomWriter::GetTableWidth() const {
    return std::accumulate(m_columnWidths.begin(), m_columnWidths.end(), 0.0f);
}

float CLitBomWriter::MeasureText(const QString& text, bool bold) const {
    // Widths are kept for size 1 and multiplied by the current size, so trying another font height
    // needs no new glyphs. At a width of 4 and a size of 3 mm, the text takes 12 mm.
    QHash<QString, float>& widths = m_textWidths[bold];
    if (!widths.contains(text)) {
        CLitLogFont font = m_font;
        if (bold) font.SetBold(true);
        const auto glyphs = LitMake<CLitVectorText>(m_pVornic->GetVectorFontServer());
        glyphs->SetText(text, font);
        widths[text] = glyphs->GetAdvance(1);
    }
    return widths[text] * GetFontSize();
}

void CLitBomWriter::ComputeColumns() {
    // Half a font size on each side of the text; WriteCell starts its text at that half.
    const float margins = GetFontSize();
    m_columnWidths.clear();
    // Captions are measured in bold because WriteCell writes them so. They set the least width of
    // each column.
    for (const CLitBOMCell& caption : m_title.m_cells)
        m_columnWidths.push_back(MeasureText(caption.m_Text, true) + margins);
    for (const Line& line : m_lines)
        for (std::size_t column = 0; column < m_columnWidths.size(); ++column) {
            const CLitBOMCell& cell = line.m_cells[column];
            const float width =
                cell.m_Color ? SWATCH_COLUMN_WIDTH : MeasureText(cell.m_Text, false) + margins;
            m_columnWidths[column] = std::max(m_columnWidths[column], width);
        }
}

QSizeF CLitBomWriter::TryFontHeight(std::int32_t height, double maxWidth) {
    m_font.m_Font.height = height;
    ComputeColumns();
    const std::size_t count = m_lines.size();
    // How many blocks fit side by side, with a gap counted for each, even the last.
    const double room = maxWidth / (BLOCK_GAP + GetTableWidth());
    // Needs at least one line, since `count` becomes the divisor when there is more room than
    // lines. The added row keeps the blocks within the room despite the integer division: 10 lines
    // with room for 3.4 blocks give 10 / 3 + 1 = 4 rows, hence blocks of 4, 4 and 2 lines. With
    // room for less than one block, all lines go into a single one.
    m_nRowsPerBlock = count / (room >= 1 ? std::size_t(std::min(room, double(count))) : 1) + 1;
    // The last block gives the width and a full block the height. Row 0 is the title, so the last
    // line of a full block is in row m_nRowsPerBlock.
    const QPointF corner = GetRowRect((count - 1) / m_nRowsPerBlock, m_nRowsPerBlock).bottomRight();
    return {corner.x(), corner.y()};
}

void CLitBomWriter::SearchFontHeight(const QSizeF& room) {
    // The sign of a height tells what it measures.
    const std::int32_t sign = m_font.m_Font.height < 0 ? -1 : 1;
    // `tooLarge` is known not to fit, as Layout has just tried it; 1 is taken as fitting without a
    // trial, so it is the result even if nothing fits. With 64 bits, the absolute value of the
    // smallest 32-bit height can't overflow.
    std::int64_t fitting = 1, tooLarge = std::abs(std::int64_t(m_font.m_Font.height));
    // Halves the interval until the bounds are neighbours. From 12, if 7 is the largest that fits,
    // it tries 6, 9, 7 and 8 and ends with 7.
    while (tooLarge - fitting > 1) {
        const std::int64_t middle = (fitting + tooLarge) / 2;
        const QSizeF size = TryFontHeight(sign * std::int32_t(middle), room.width());
        (FitsInto(size, room) ? fitting : tooLarge) = middle;
    }
    m_font.m_Font.height = sign * std::int32_t(fitting);
}

QSizeF CLitBomWriter::Layout(const QSizeF& room, bool fit, const CLitLogFont& font,
                             bool visibleCallouts) {
    // Makes the heights equal before the comparison below, so that the cached widths are dropped
    // only when something else in the font differs.
    m_font.m_Font.height = font.m_Font.height;
    if (std::exchange(m_font, font) != font) m_textWidths = {};
    CollectLines(visibleCallouts);
    if (m_lines.empty()) return {0, 0};
    const QSizeF size = TryFontHeight(font.m_Font.height, room.width());
    if (!fit || FitsInto(size, room)) return size;
    SearchFontHeight(room);
    // The search may have ended on a height that was too large, so columns and rows are computed
    // again for the one it chose.
    return TryFontHeight(m_font.m_Font.height, room.width());
}

QRectF CLitBomWriter::GetRowRect(std::size_t block, std::size_t row) const {
    const float width = GetTableWidth();
    return {(width + BLOCK_GAP) * float(block), GetRowHeight() * float(row), width, GetRowHeight()};
}

bool CLitBomWriter::GetLineRectList(std::vector<LineRect>& rects) const {
    rects.clear();
    for (std::size_t i = 0; i < m_lines.size(); ++i)
        rects.push_back(
            {m_lines[i].m_bomId, GetRowRect(i / m_nRowsPerBlock, i % m_nRowsPerBlock + 1)});
    return !rects.empty();
}

bool CLitBomWriter::GetLineRects(std::map<QString, QRectF>& rects) const {
    std::vector<LineRect> list;
    GetLineRectList(list);
    rects.clear();
    // If lines share an identifier, the last one's rectangle remains.
    for (const LineRect& line : list)
        rects[line.m_bomId] = line.m_rect;
    return !rects.empty();
}

// Writing

bool CLitBomWriter::WritesSameTable(const CLitBomWriter& other) const {
    return m_colors == other.m_colors && m_font == other.m_font && m_title == other.m_title &&
           m_lines == other.m_lines && m_columnWidths == other.m_columnWidths &&
           m_nRowsPerBlock == other.m_nRowsPerBlock;
}

void CLitBomWriter::WriteTable(CLitVectoWriter& writer) const {
    if (m_lines.empty()) return;
    writer.BeginGroup({.m_name = "BOM", .m_class = "BOMTABLE"});
    for (std::size_t i = 0; i < m_lines.size(); ++i) {
        const std::size_t block = i / m_nRowsPerBlock, row = i % m_nRowsPerBlock + 1;
        // The first line of a block brings the title row with it, so a block without lines gets no
        // title.
        if (row == 1) WriteRow(writer, block, 0, m_title);
        WriteRow(writer, block, row, m_lines[i]);
    }
    writer.EndGroup();
}

void CLitBomWriter::WriteRow(CLitVectoWriter& writer, std::size_t block, std::size_t row,
                             const Line& line) const {
    const bool title = row == 0;
    const QString& key = line.m_bomId;
    if (title)
        writer.BeginGroup({.m_name = "Title"});
    else
        writer.BeginGroup(
            {.m_name = "LIN." + key, .m_key = key, .m_id = "Line" + key, .m_class = "BOMLINE"});
    const QRectF rect = GetRowRect(block, row);
    // The stripes follow the row within the block, so each block starts with the odd colour below
    // its title.
    const CLitColor& stripe = row % 2 ? m_colors.m_oddBackground : m_colors.m_evenBackground;
    WriteRuledBox(writer, rect, title ? m_colors.m_titleBackground : stripe);

    // Each cell starts where the previous one ends, so the cells together span the row's
    // rectangle.
    std::vector<QRectF> cells;
    for (const float width : m_columnWidths)
        cells.emplace_back(cells.empty() ? rect.topLeft() : cells.back().topRight(),
                           QSizeF(width, rect.height()));
    for (std::size_t column = 0; column < cells.size(); ++column)
        WriteCell(writer, line.m_cells[column], cells[column], title);
    const CLitVectoLineStyle rule = MakeRuleStyle();
    // Starts at the second column: the outer edges are already drawn by the border of the row's
    // box.
    for (std::size_t column = 1; column < cells.size(); ++column)
        writer.WritePolyline(std::array{ToTablePoint(cells[column].topLeft()),
                                        ToTablePoint(cells[column].bottomLeft())},
                             &rule);
    writer.EndGroup();
}

void CLitBomWriter::WriteCell(CLitVectoWriter& writer, const CLitBOMCell& cell, const QRectF& rect,
                              bool title) const {
    if (cell.m_Color) {
        // A fifth of the row on each side takes 0.52 font sizes of the width. The column has at
        // least one font size from its margins, so the swatch keeps a positive width.
        const double inset = rect.height() / 5;
        return WriteRuledBox(writer, rect.adjusted(inset, inset, -inset, -inset), *cell.m_Color);
    }
    const float size = GetFontSize();
    // The base line lies one font size below the top of the row, which leaves 0.3 font sizes
    // beneath it.
    writer.WriteText({.m_position = ToTablePoint(rect.topLeft() + QPointF(size / 2, size)),
                      .m_text = cell.m_Text,
                      .m_color = title ? m_colors.m_titleText : m_colors.m_lineText,
                      .m_fFontSize = size,
                      .m_family = m_font.m_Font.faceName,
                      .m_bBold = title || m_font.m_Font.weight == 700,
                      .m_bItalic = m_font.m_Font.italic != 0,
                      .m_fTargetWidth = MeasureText(cell.m_Text, title),
                      .m_bRightToLeft = CLitVectorFontServer::IsRightToLeft(cell.m_Text)});
}
