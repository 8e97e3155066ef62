/*
 * Declares a common base that does the work for both sides of a polygon, and two classes that only
 * fix its statelet type and face. Having two types lets both sides be in force at once.
 */
#pragma once

#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// How polygons seen from one side are drawn.
class sglPolyStyle : public sglStatelet {
public:
    // The values must stay 0, 1 and 2 in this order: apply looks up the polygon mode by them, and
    // setStyle makes them the statelet's index.
    enum Style : int { eFILLED, eLINE, ePOINT };

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return false; }

    Style getStyle() const { return m_style; }
    void setStyle(Style style);

protected:
    sglPolyStyle(int type, GLenum face, Style style);

private:
    GLenum m_face;
    Style m_style;
};

class sglPolyFrontStyle : public sglPolyStyle {
public:
    explicit sglPolyFrontStyle(Style style = eFILLED)
        : sglPolyStyle(sglStateletType::PolyFrontStyle, GL_FRONT, style) {}
};

class sglPolyBackStyle : public sglPolyStyle {
public:
    explicit sglPolyBackStyle(Style style = eFILLED)
        : sglPolyStyle(sglStateletType::PolyBackStyle, GL_BACK, style) {}
};
