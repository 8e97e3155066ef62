#pragma once

#include "engine/vectorize/LitVectorElement.h"

#include <QSizeF>
#include <QXmlStreamAttributes>

#include <optional>

/// The number that the text begins with; units and whatever else follows are ignored.
float ReadSvgNumber(QStringView text, float unreadable = 0);
/// A length in any unit but percent: 96 are an inch.
float ReadSvgLength(QStringView text, float em, float unreadable = 0);
/// Those of a list that can be read.
std::vector<float> ReadSvgLengths(const QString& list, float em);

/// The size of a drawing in its own units, by its "viewBox" or its width and height. What isn't
/// stated is that of the drawing around it.
QSizeF ReadSvgSize(const QXmlStreamAttributes& drawing, const QSizeF& around);
/// The width and height that the attributes state. Each that they don't is that of the other size.
QSizeF ReadSvgPlace(const QXmlStreamAttributes& attributes, float em, const QSizeF& otherwise);

/// How a drawing with a "viewBox" fills its place.
struct LitSvgFit {
    /// From the drawing's units to those around it, measured from the corner of the place.
    sglMatrixf m_matrix;
    /// What is seen, in the drawing's units: the whole place. Empty without a "viewBox".
    CLitBBox m_page{true};
};

/// A place of unknown size is that of the "viewBox".
LitSvgFit FitSvgDrawing(const QXmlStreamAttributes& drawing, const QSizeF& place);
/// How a pattern repeats in a shape that it fills. Its tiles are the unit squares of a plane.
struct LitSvgTiles {
    /// From that plane to the shape's coordinates.
    sglMatrixf m_matrix;
    /// From what the pattern shows to a tile.
    sglMatrixf m_content;
    /// Otherwise it fills nothing.
    bool m_bUsable = false;
};

LitSvgTiles ReadSvgTiles(const QXmlStreamAttributes& pattern, const QSizeF& drawing,
                         const CLitBBox& shape);
/// Places and sizes in percent, turned into units of a drawing of that size.
QXmlStreamAttributes ResolveSvgPercentages(const QXmlStreamAttributes& attributes,
                                           const QSizeF& drawing);

/// What the attributes refer to, as it is written.
QStringView ReadSvgLink(const QXmlStreamAttributes& attributes);
/// The id of the element in the same file that the attributes refer to; empty without one.
QString ReadSvgReference(const QXmlStreamAttributes& attributes);

/// Each "matrix", "translate", "rotate", "scale" and "skew" in their order. Nothing for an empty
/// text and for an incomplete matrix.
std::optional<sglMatrixf> ReadSvgTransform(QStringView text);

/// Flattens path data, up to the first command that is unknown or lacks its numbers.
void ReadSvgPathData(QStringView data, CLitVectorElementPath& path);

/// A path or a basic shape by its element's name, without style. Null for another name, and for
/// empty "d" or "points".
LitRef<CLitVectorElementPath> ReadSvgShape(QStringView name,
                                           const QXmlStreamAttributes& attributes);

/// Where a marker may stand on a line.
struct LitSvgNode {
    sglVec3f m_point;
    /// Of the line, in the middle of a bend; in radians.
    float m_fAngle = 0;
};

/// The ends of a line and of its pieces, in their order. None for shapes that aren't lines.
std::vector<LitSvgNode> ReadSvgNodes(QStringView name, const QXmlStreamAttributes& attributes);

/// From the content of a "marker" to the node, for a line that is one unit wide and runs along x.
sglMatrixf ReadSvgMarkerMatrix(const QXmlStreamAttributes& marker);
