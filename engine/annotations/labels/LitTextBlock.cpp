/*
 * Lays out a label's text once, in multiples of the line height, and draws it at the size asked
 * for. SetText takes line by line: it turns tabs into blanks, puts a spacer in the place of each
 * "|", notes where the rules stand and keeps glyphs and widths. The indents rest on the widest
 * line, so they are right only after SetText has gone through all lines.
 */
#include "engine/annotations/labels/LitTextBlock.h"

#include "engine/annotations/labels/LitVectorText.h"
#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/scene/drawn/LitPaperScale.h"

#include <algorithm>

#include <GL/gl.h>

LitTextBlock::LitTextBlock() = default;

LitTextBlock::~LitTextBlock() = default;

// An empty text gives one empty line, and a final line feed gives an empty last line.
QStringList LitTextBlock::SplitLines(const QString& text) {
    return QString(text).remove(u'\r').split(u'\n');
}

float LitTextBlock::MeasureLine(const QString& line, const CLitLogFont& font) {
    return CLitVectorText::GetEmSize(CLitVectorFontServer::MeasureText(line, font));
}

QString LitTextBlock::ComputeColumnSpacer(const CLitLogFont& font) {
    constexpr float MOST_BLANKS = 32;
    const float letter = MeasureLine(QStringLiteral("XX"), font) / 2;
    const float blank = MeasureLine(QStringLiteral("X X"), font) - 2 * letter;
    // A letter of 0.6 and a blank of 0.25 give 3 + 1.5 = 4.5, cut to 4 blanks. The cap limits the
    // run when blanks are very narrow.
    const float count = blank > 0 ? std::min(1.25f * letter / blank + 1.5f, MOST_BLANKS) : 1;
    return {qsizetype(count), u' '};
}

void LitTextBlock::SetText(CLitVectorFontServer* server, const QString& text,
                           const CLitLogFont& font) {
    m_lines.clear();
    m_fWidth = 0;
    m_bFlushRight = text.isRightToLeft();
    m_fLinePitch =
        std::max(CLitVectorText::GetEmSize(CLitVectorFontServer::GetLineSpacing(font)), 1.0f);
    // Must be set before the loop, where ExpandTabs uses these stops.
    m_tabs = {text, font};
    const QString spacer = text.contains(u'|') ? ComputeColumnSpacer(font) : QString();
    for (const QString& source : SplitLines(text)) {
        Line line{LitMake<CLitVectorText>(server), 0, {}};
        const QStringList columns = ExpandTabs(source).split(u'|');
        const QString shown = columns.join(spacer);
        int gap = 0;
        for (const QString& column : columns.first(columns.size() - 1)) {
            // `gap` and `next` are the positions in `shown` where a spacer begins and ends: for
            // "ab|c" and three blanks, 2 and 5. A rule goes to the middle of each stretch found
            // between them.
            gap += int(column.size());
            const int next = gap + int(spacer.size());
            for (const LitTextStretch& room : CLitVectorFontServer::FindStretches(
                     shown, gap, next, font, CLitVectorText::GetEmSize(1)))
                line.m_rules.push_back(room.GetMiddle());
            gap = next;
        }
        line.m_glyphs->SetText(shown, font);
        line.m_fWidth = server ? line.m_glyphs->GetAdvance(1) : MeasureLine(shown, font);
        m_fWidth = std::max(m_fWidth, line.m_fWidth);
        m_lines.push_back(std::move(line));
    }
}

void LitTextBlock::Draw(float lineHeight, const sglVec4f& color) const {
    glPushMatrix();
    // From the last line upwards, since the origin lies on its base line.
    for (auto line = m_lines.rbegin(); line != m_lines.rend(); ++line) {
        const float indent = GetIndent(line->m_fWidth) * lineHeight;
        glTranslatef(indent, 0, 0);
        line->m_glyphs->DrawSmooth(lineHeight, false, 1, color);
        if (!line->m_rules.empty()) {
            glColor4fv(color.data());
            glDisable(GL_LINE_STIPPLE);
            glLineWidth(ScreenToDrawnPixels(1));
            std::vector<sglVec3f> rules;
            // A rule is 1.6 line heights long, so up to that line pitch the rules of neighbouring
            // lines meet.
            for (const float rule : line->m_rules)
                for (const float height : {-0.45f, 1.15f})
                    rules.push_back(sglVec3f{rule, height, 0} * lineHeight);
            DrawPrimitive(GL_LINES, rules);
        }
        glTranslatef(-indent, lineHeight * m_fLinePitch, 0);
    }
    glPopMatrix();
}
