/*
 * Works out where the columns of a tabbed text begin and fills lines with blanks up to those
 * stops. The constructor measures the whole text once, column by column; Expand then repeats the
 * filling for a single line.
 */
#include "engine/annotations/labels/LitTabStops.h"

#include "engine/annotations/labels/LitTextBlock.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int LEAST_BLANKS = 2;

} // namespace

LitTabStops::LitTabStops(const QString& text, const CLitLogFont& font) : m_font(font) {
    if (!text.contains(u'\t')) return;
    m_fBlank = LitTextBlock::MeasureLine(QStringLiteral("X X"), font) -
               LitTextBlock::MeasureLine(QStringLiteral("XX"), font);
    struct Row {
        QStringList m_cells;
        QString m_shown;
        float m_fWidth = 0;
    };
    std::vector<Row> rows;
    for (const QString& line : LitTextBlock::SplitLines(text))
        rows.push_back({line.split(u'\t'), {}});
    for (qsizetype column = 0;; ++column) {
        // A row's last cell has no tab after it, so it does not push the stop. The loop ends when
        // no row has a further cell.
        std::erase_if(rows, [&](const Row& row) { return row.m_cells.size() <= column + 1; });
        if (rows.empty()) return;
        float stop = 0;
        for (Row& row : rows) {
            row.m_shown += row.m_cells[column];
            // Measured with the blanks already added, so that their rounding does not pile up over
            // the columns.
            row.m_fWidth = LitTextBlock::MeasureLine(row.m_shown, font);
            // Cells 1 and 3 wide with blanks of 0.5 give a stop at 4, and FillTo adds 6 and 2
            // blanks.
            stop = std::max(stop, row.m_fWidth + LEAST_BLANKS * m_fBlank);
        }
        for (Row& row : rows)
            FillTo(row.m_shown, row.m_fWidth, stop);
        m_stops.push_back(stop);
    }
}

void LitTabStops::FillTo(QString& shown, float width, float stop) const {
    // A stop left of the text, such as the 0 that Expand passes for an unknown column, still gives
    // the least number of blanks.
    const int count = m_fBlank > 0 ? int(std::lround((stop - width) / m_fBlank)) : 0;
    shown += QString(std::max(count, LEAST_BLANKS), u' ');
}

QString LitTabStops::Expand(const QString& line) const {
    const QStringList cells = line.split(u'\t');
    QString shown = cells.front();
    for (qsizetype column = 1; column < cells.size(); ++column) {
        const auto stop = std::size_t(column) - 1;
        FillTo(shown, LitTextBlock::MeasureLine(shown, m_font),
               stop < m_stops.size() ? m_stops[stop] : 0);
        shown += cells[column];
    }
    return shown;
}
