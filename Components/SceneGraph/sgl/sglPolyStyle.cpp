/*
 * Translates a drawing style into the polygon mode of one face setting, which is fixed at
 * construction. The constructor and later changes both go through setStyle, and apply then issues
 * the OpenGL calls for the stored style.
 */
#include "sgl/sglPolyStyle.h"

#include "sgl/sglValueName.h"

sglPolyStyle::sglPolyStyle(int type, GLenum face, Style style) : sglStatelet(type), m_face(face) {
    setStyle(style);
}

void sglPolyStyle::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName names[] = {
        {eFILLED, "eFILLED"}, {eLINE, "eLINE"}, {ePOINT, "ePOINT"}};
    stream << indent << "style = " << sglNameOf(names, m_style) << '\n';
}

void sglPolyStyle::apply(sglStateCache&) const {
    switch (m_style) {
    case eFILLED:
        glPolygonMode(m_face, GL_FILL);
        break;
    case eLINE:
        glPolygonMode(m_face, GL_LINE);
        // Lit lines show the current colour.
        glEnable(GL_COLOR_MATERIAL);
        glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
        break;
    case ePOINT:
        glPolygonMode(m_face, GL_POINT);
        break;
    }
}

// The inherited m_index must follow the style, so m_style should not be assigned anywhere else.
void sglPolyStyle::setStyle(Style style) {
    m_style = style;
    m_index = style;
}
