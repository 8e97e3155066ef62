#pragma once

#include "engine/bom/LitBOMCell.h"
#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/values/LitLogFont.h"

#include <QHash>
#include <QRectF>

#include <map>
#include <set>

class CLitVectoWriter;

struct LitBomTableColors {
    bool operator==(const LitBomTableColors&) const = default;

    CLitColor m_titleBackground{240, 240, 255};
    CLitColor m_oddBackground{255, 255, 255};
    CLitColor m_evenBackground{240, 240, 255};
    CLitColor m_lineText{0, 0, 0};
    CLitColor m_titleText{0, 0, 0};
};

/// Lays the bill of materials out as a table, in blocks side by side that each have a title row,
/// and writes it as vector shapes. Lengths are millimetres from the table's upper left corner.
/// Keep one for many layouts: it remembers the widths of texts.
class CLitBomWriter : public CLitVornicHandler {
public:
    struct LineRect {
        QString m_bomId;
        QRectF m_rect;
    };

    explicit CLitBomWriter(CLitVornic* core) { m_pVornic = core; }

    /// Takes the lines of shown parts, or with `visibleCallouts` those that callouts in sight point
    /// at; if all callouts are out of sight, those of all callouts. With `fit` the font shrinks
    /// until the table fits into `room`. Returns the table's size, which is empty when there are no
    /// lines.
    QSizeF Layout(const QSizeF& room, bool fit, const CLitLogFont& font, bool visibleCallouts);
    /// Writes the table in its last layout; nothing when it has no lines.
    void WriteTable(CLitVectoWriter& writer) const;
    /// True when both have the same cells, layout and colours.
    bool WritesSameTable(const CLitBomWriter& other) const;

    /// Where the lines are; false when there are none
    /// @{
    bool GetLineRects(std::map<QString, QRectF>& rects) const;
    /// In the order of the table.
    bool GetLineRectList(std::vector<LineRect>& rects) const;
    /// @}

    LitBomTableColors m_colors;

private:
    struct Line {
        bool operator==(const Line&) const = default;

        QString m_bomId;
        CLitListBOMCell m_cells;
    };

    std::set<QString> CollectListedIds(bool visibleCallouts) const;
    void CollectLines(bool visibleCallouts);
    /// Lays the lines out with a font of that height, and returns the table's size.
    QSizeF TryFontHeight(std::int32_t height, double maxWidth);
    void SearchFontHeight(const QSizeF& room);
    void ComputeColumns();
    float MeasureText(const QString& text, bool bold) const;
    float GetFontSize() const;
    float GetRowHeight() const;
    float GetTableWidth() const;
    /// Row 0 is the title.
    QRectF GetRowRect(std::size_t block, std::size_t row) const;
    void WriteRow(CLitVectoWriter& writer, std::size_t block, std::size_t row,
                  const Line& line) const;
    void WriteCell(CLitVectoWriter& writer, const CLitBOMCell& cell, const QRectF& rect,
                   bool title) const;

    CLitLogFont m_font;
    Line m_title;
    std::vector<Line> m_lines;
    std::vector<float> m_columnWidths;
    std::size_t m_nRowsPerBlock = 1;
    /// At size 1 in the face of m_font: as it is, and bold.
    mutable std::array<QHash<QString, float>, 2> m_textWidths;
};
