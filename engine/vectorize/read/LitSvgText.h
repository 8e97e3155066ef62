#pragma once

#include "engine/vectorize/LitVectorElement.h"
#include "engine/vectorize/LitVectorFontServer.h"

#include <QXmlStreamAttributes>

/// Sets the pieces of an SVG text one behind the other, as they are read. Whoever states a place of
/// its own begins a new line, which "text-anchor" aligns as a whole.
class LitSvgTextSetter {
public:
    /// The texts go into the group.
    LitSvgTextSetter(CLitVectorFontServer* fonts, CLitVectorGroup& group)
        : m_pFonts(fonts), m_group(group) {}
    ~LitSvgTextSetter() { FinishLine(); }
    LitSvgTextSetter(const LitSvgTextSetter&) = delete;
    LitSvgTextSetter& operator=(const LitSvgTextSetter&) = delete;

    /// At the start of an element, by its "x", "y", "dx" and "dy".
    void MovePen(const QXmlStreamAttributes& attributes, const CLitVectorStyle& style);
    /// Runs of white space become single blanks, unless they are to stay, and lines neither begin
    /// nor end with them. What isn't shown takes its place all the same.
    void Add(const QString& characters, const CLitVectorStyle& style, bool keepSpace, bool shown);

private:
    QString NormalizeSpace(const QString& characters, bool keep);
    void FinishLine();

    CLitVectorFontServer* const m_pFonts;
    CLitVectorGroup& m_group;
    /// Each starts where the pen was.
    std::vector<LitRef<CLitVectorElementText>> m_line;
    /// Moves on by the length of a line once that is finished.
    sglVec3f m_pen{0, 0, 0};
    /// Comes before the next letter.
    bool m_bBlankDue = false;
};
