#pragma once

#include "engine/vectorize/LitVectorElement.h"
#include "engine/vectorize/LitVectorFontServer.h"

#include <QXmlStreamAttributes>

#include <array>
#include <optional>
#include <vector>

/// Sets the pieces of an SVG text one behind the other, as they are read. A letter with a place of
/// its own begins a new line, which "text-anchor" aligns as a whole.
class LitSvgTextSetter {
public:
    /// The texts go into the group.
    LitSvgTextSetter(CLitVectorFontServer* fonts, CLitVectorGroup& group)
        : m_pFonts(fonts), m_group(group) {}
    ~LitSvgTextSetter() { FinishLine(); }
    LitSvgTextSetter(const LitSvgTextSetter&) = delete;
    LitSvgTextSetter& operator=(const LitSvgTextSetter&) = delete;

    /// At the start of an element, for its letters, by its "x", "y", "dx" and "dy": each is a list
    /// that may have a value for each letter. Elements inside come before those around them.
    void Open(const QXmlStreamAttributes& attributes, const CLitVectorStyle& style);
    void Close() { m_open.pop_back(); }
    /// Runs of white space become single blanks, unless they are to stay, and texts neither begin
    /// nor end with them. What isn't shown takes its place all the same.
    void Add(const QString& characters, const CLitVectorStyle& style, bool keepSpace, bool shown);

private:
    struct Places {
        /// The element's first letter.
        std::size_t m_nFirst;
        /// "x", "y", "dx" and "dy".
        std::array<std::vector<float>, 4> m_lists = {};
    };

    /// False if the next letter simply follows.
    bool MoveToLetter();
    void FinishLine();

    CLitVectorFontServer* const m_pFonts;
    CLitVectorGroup& m_group;
    /// Each starts where the pen was.
    std::vector<LitRef<CLitVectorElementText>> m_line;
    /// Moves on by the length of a line once that is finished.
    sglVec3f m_pen{0, 0, 0};
    /// Of the open elements, the outermost first.
    std::vector<Places> m_open;
    /// So far, with their blanks.
    std::size_t m_nLetters = 0;
    /// Comes before the next letter.
    bool m_bBlankDue = false;
};
