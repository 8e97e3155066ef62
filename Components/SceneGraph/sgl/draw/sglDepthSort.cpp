/*
 * Holds the chosen order as a statelet whose apply changes no OpenGL state.
 */
#include "sgl/draw/sglDepthSort.h"

#include "sgl/base/sglValueName.h"

sglDepthSort::sglDepthSort(Mode mode) : sglStatelet(sglStateletType::DepthSort) { setMode(mode); }

void sglDepthSort::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName names[] = {
        {eOFF, "eOFF"}, {eFRONT_TO_BACK, "eFRONT_TO_BACK"}, {eBACK_TO_FRONT, "eBACK_TO_FRONT"}};
    stream << indent << "depth sort: " << sglNameOf(names, m_mode, "unknown") << '\n';
}

void sglDepthSort::setMode(Mode mode) {
    m_mode = mode;
    // A value outside the enum still reaches m_mode, but m_index keeps the last one in range.
    if (mode >= eOFF && mode <= eBACK_TO_FRONT) m_index = mode;
}
