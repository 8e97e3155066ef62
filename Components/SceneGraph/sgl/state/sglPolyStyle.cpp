/*
 * Sets how polygons are rasterised on the one side that the derived class chose, then applies the
 * material in force again, because its colours depend on the style.
 */
#include "sgl/state/sglPolyStyle.h"

#include "sgl/base/sglValueName.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglStateCache.h"

sglPolyStyle::sglPolyStyle(int type, GLenum face, Style style) : sglStatelet(type), m_face(face) {
    setStyle(style);
}

void sglPolyStyle::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName names[] = {
        {eFILLED, "eFILLED"}, {eLINE, "eLINE"}, {ePOINT, "ePOINT"}};
    stream << indent << "style = " << sglNameOf(names, m_style) << '\n';
}

void sglPolyStyle::apply(sglStateCache& cache) const {
    static constexpr GLenum modes[] = {GL_FILL, GL_LINE, GL_POINT};
    // The style is an index into the table above, so a value outside the enum must stop here.
    if (m_style < eFILLED || m_style > ePOINT) return;
    glPolygonMode(m_face, modes[m_style]);
    // Lit lines show the current colour instead of the ambient one.
    cache.getApplied<sglMaterial>(sglStateletType::Material).apply(cache);
}

void sglPolyStyle::setStyle(Style style) {
    m_style = style;
    // Equal styles have equal indices, which lets the state cache skip the second.
    m_index = style;
}
