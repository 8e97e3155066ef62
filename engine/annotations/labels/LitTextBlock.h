#pragma once

#include "engine/annotations/labels/LitTabStops.h"
#include "Fennix/object/LitRef.h"
#include "sgl/sglVec.h"

#include <QStringList>

#include <vector>

class CLitVectorFontServer;
class CLitVectorText;

/// The lines of a label, laid out once for all sizes: lengths are multiples of the line height. A
/// "|" parts a line into columns, with a rule between them.
class LitTextBlock {
public:
    LitTextBlock();
    ~LitTextBlock();

    /// A line feed ends a line, a carriage return is nothing. Never empty.
    static QStringList SplitLines(const QString& text);
    /// Of one line, as it stands.
    static float MeasureLine(const QString& line, const CLitLogFont& font);
    /// The blanks that stand for a "|" or a symbol: a little wider than an "X".
    static QString ComputeColumnSpacer(const CLitLogFont& font);

    /// Without a server the block has its size but no glyphs.
    void SetText(CLitVectorFontServer* server, const QString& text, const CLitLogFont& font);
    /// A line of the text, or the beginning of one, with blanks in the place of tabs.
    QString ExpandTabs(const QString& line) const { return m_tabs.Expand(line); }
    int GetLineCount() const { return int(m_lines.size()); }
    /// Of the widest line.
    float GetWidth() const { return m_fWidth; }
    /// Left of a line of that width: a text that begins from the right is flush right.
    float GetIndent(float width) const { return m_bFlushRight ? m_fWidth - width : 0; }
    /// From one base line to the next: lines of any font keep clear of each other.
    float GetLinePitch() const { return m_fLinePitch; }

    /// The last line's base line begins at the origin; y grows upwards.
    void Draw(float lineHeight, const sglVec4f& color) const;

private:
    struct Line {
        LitRef<CLitVectorText> m_glyphs;
        float m_fWidth = 0;
        /// Where the rules stand.
        std::vector<float> m_rules;
    };

    LitTabStops m_tabs;
    std::vector<Line> m_lines;
    float m_fWidth = 0, m_fLinePitch = 1;
    bool m_bFlushRight = false;
};
