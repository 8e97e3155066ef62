#pragma once

#include "Fennix/values/LitLogFont.h"

#include <QString>

#include <vector>

/// Tabs part the lines of a text into columns, as in a table that was pasted. Blanks stand for them
/// in the picture, so many that the columns stand below each other.
class LitTabStops {
public:
    LitTabStops() = default;
    LitTabStops(const QString& text, const CLitLogFont& font);

    /// As it is drawn: a line of the text, or the beginning of one.
    QString Expand(const QString& line) const;

private:
    /// Followed by the blanks that lead to the stop, two at least.
    void FillTo(QString& shown, float width, float stop) const;

    CLitLogFont m_font;
    float m_fBlank = 0;
    /// Where the second column begins, and those after it.
    std::vector<float> m_stops;
};
