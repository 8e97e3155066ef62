/*
 * Paints an SVG drawing into pixels. ReadSvgPicture loads the drawing, takes its page from the
 * file's root element, chooses a size and paints the mesh on a canvas that may be up to four times
 * finer each way. The painter's transform is set once, so the functions for triangles, strokes and
 * photos work in the drawing's units. Batches are painted in their order, which decides what
 * covers what, and the canvas is then averaged down and turned upside down for the result.
 */
#include "engine/render/images/LitImage.h"
#include "engine/vectorize/LitVectorFontServer.h"
#include "engine/vectorize/LitVectorMesh.h"
#include "engine/vectorize/read/LitSvgGeometry.h"
#include "engine/vectorize/read/LitVectorImageLoaderSVG.h"
#include "sgl/io/sglImageFormat.h"

#include <QFile>
#include <QPainter>
#include <QPainterPath>
#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>
#include <numeric>

// Drawings for whatever shows pixels: textures, backgrounds, logos. They look as they do where they
// are shown as drawings.

namespace {

QColor ToPaintColor(const CLitVectorMesh::Vertex& vertex) {
    const auto& [red, green, blue, alpha] = vertex.m_color;
    return {red, green, blue, alpha};
}

QPointF ToPaintPoint(const CLitVectorMesh::Vertex& vertex) {
    return {vertex.m_position.x, vertex.m_position.y};
}

void PaintTriangles(QPainter& painter, const CLitVectorMesh::Batch& batch) {
    painter.setPen(Qt::NoPen);
    auto gradient = batch.m_gradients.begin();
    // Three vertices make a triangle, coloured by its first corner; one or two left over are
    // ignored.
    for (std::size_t i = 0; i + 2 < batch.m_vertices.size(); i += 3) {
        const CLitVectorMesh::Vertex* const corner = &batch.m_vertices[i];
        // Only moves forward, which needs the ranges in ascending order. For a range from 6 to 12,
        // the triangles at 6 and 9 get its brush, and the one at 12 goes on to the next range.
        while (gradient != batch.m_gradients.end() && gradient->m_nEnd <= i)
            ++gradient;
        const bool isFlat = gradient == batch.m_gradients.end() || i < gradient->m_nFirst;
        painter.setBrush(isFlat ? QBrush(ToPaintColor(*corner)) : gradient->m_brush);
        const QPointF points[] = {ToPaintPoint(corner[0]), ToPaintPoint(corner[1]),
                                  ToPaintPoint(corner[2])};
        painter.drawConvexPolygon(points, 3);
    }
}

// Needs at least one vertex, since the path starts there.
QPainterPath ToPaintPath(const CLitVectorMesh::Vertex* vertices, int count) {
    QPainterPath line(ToPaintPoint(*vertices));
    for (int i = 1; i < count; ++i)
        line.lineTo(ToPaintPoint(vertices[i]));
    return line;
}

/// As one shape: where the pieces of a see-through one overlap, they would show.
void PaintOutline(QPainter& painter, const CLitVectorMesh::Batch& batch, const QPen& pen) {
    QColor color;
    QPainterPath lines;
    // The strips lie one after another in the vertices; each count says how far to move on.
    const CLitVectorMesh::Vertex* first = batch.m_vertices.data();
    for (const int count : batch.m_strips) {
        color = ToPaintColor(*first);
        lines.addPath(ToPaintPath(first, count));
        first += count;
    }
    QPainterPath shape = QPainterPathStroker(pen).createStroke(lines);
    // Overlapping strokes and round ends would cut holes into each other under the odd-even rule.
    shape.setFillRule(Qt::WindingFill);
    for (const auto& [vertex, gap] : batch.m_corners) {
        if (gap < 1) continue; // no end
        color = ToPaintColor(vertex);
        shape.addEllipse(ToPaintPoint(vertex), pen.widthF() / 2, pen.widthF() / 2);
    }
    // One colour fills everything: the last that was met.
    painter.fillPath(shape, color);
}

void PaintStrokes(QPainter& painter, const CLitVectorMesh::Batch& batch, float leastWidth) {
    // The least width is one pixel of the finished picture, so hairlines don't fade away when the
    // canvas is scaled down.
    const float width = std::max(batch.m_state.m_fWidth, leastWidth);
    QPen pen(Qt::black, width, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin);
    const std::vector<float>& dashes = batch.m_state.m_dashes;
    // Dashes that are all zero mean a solid line, as an empty list does.
    if (std::reduce(dashes.begin(), dashes.end()) > 0) {
        QList<qreal> pattern;
        // The pen counts dashes in its own widths: a length of 6 at a width of 2 becomes 3.
        for (const float length : dashes)
            pattern << length / width;
        pen.setDashPattern(pattern);
    }
    if (batch.m_state.m_nOutline) return PaintOutline(painter, batch, pen);
    const CLitVectorMesh::Vertex* first = batch.m_vertices.data();
    painter.setBrush(Qt::NoBrush);
    for (const int count : batch.m_strips) {
        pen.setColor(ToPaintColor(*first));
        painter.setPen(pen);
        painter.drawPath(ToPaintPath(first, count));
        first += count;
    }
    // The pen's caps are flat, so round ends are added as circles as wide as the line.
    painter.setPen(Qt::NoPen);
    for (const auto& [vertex, gap] : batch.m_corners) {
        if (gap < 1) continue; // no end
        painter.setBrush(ToPaintColor(vertex));
        painter.drawEllipse(ToPaintPoint(vertex), width / 2, width / 2);
    }
}

void PaintPhoto(QPainter& painter, const CLitVectorMesh::Picture& picture) {
    QPainterPath seen;
    seen.setFillRule(Qt::WindingFill);
    for (const std::vector<sglVec3f>& points : picture.m_parts) {
        QPolygonF part;
        for (const sglVec3f& point : points)
            part << QPointF(point.x, point.y);
        seen.addPolygon(part);
    }
    painter.save();
    painter.setTransform(LitToPaintTransform(picture.m_matrix), true);
    // Set after the matrix, because the parts are in the photo's own coordinates. The saved state
    // keeps matrix, clip and opacity from reaching the next batch.
    painter.setClipPath(seen);
    painter.setOpacity(picture.m_fOpacity);
    painter.drawImage(QPointF(), picture.m_pImage->ToBitmap());
    painter.restore();
}

/// The page of the drawing and its place in the picture, in which 96 units are an inch.
LitSvgFit FitSvgPicture(const QString& path, const CLitVectorGroup& drawing) {
    QFile file(path);
    QXmlStreamReader xml;
    if (file.open(QFile::ReadOnly)) xml.setDevice(&file);
    xml.readNextStartElement();
    const QSizeF place = ReadSvgPlace(xml.attributes(), drawing.m_style.GetFontSize(), {});
    LitSvgFit fit = FitSvgDrawing(xml.attributes(), place);
    if (fit.m_page.isEmpty() && !place.isEmpty())
        fit.m_page.SetFromCorners({0, 0, 0}, {float(place.width()), float(place.height()), 0});
    if (fit.m_page.isEmpty()) fit.m_page = drawing.GetBound();
    return fit;
}

sglImage ReadSvgPicture(const std::string& path) {
    // Many drawings state a few pixels or none, and are to fill a window all the same.
    constexpr float LEAST_SIDE = 2048, LONGEST_SIDE = 8192;
    constexpr double MOST_PAINTED = 1 << 25;
    const QString file = QString::fromStdString(path);
    const auto fonts = LitMake<CLitVectorFontServer>();
    QString failure;
    const LitRef<CLitVectorGroup> drawing =
        CLitVectorImageLoaderSVG(fonts.get()).Read(file, failure);
    if (!drawing) return {};
    const LitSvgFit fit = FitSvgPicture(file, *drawing);
    CLitBBox place = fit.m_page;
    place.Transform(fit.m_matrix);
    const sglVec3f size = place.GetSize();
    const float longest = std::max(size.x, size.y);
    // Written as a negation so that a size that isn't a number fails as well.
    if (!(size.x > 0 && size.y > 0 && std::isfinite(longest))) return {};

    // A drawing of 100 by 50 grows by 20.48 to 2048 by 1024; one that is 16384 long is halved.
    const float share = std::clamp(longest, LEAST_SIDE, LONGEST_SIDE) / longest;
    const int width = std::max(1, int(std::lround(size.x * share)));
    const int height = std::max(1, int(std::lround(size.y * share)));
    // Each pixel is the mean of so many a side: triangles that are smooth by themselves would leave
    // seams.
    const int fineness = std::clamp(int(std::sqrt(MOST_PAINTED / width / height)), 1, 4);
    QImage canvas(QSize(width, height) * fineness, QImage::Format_ARGB32_Premultiplied);
    if (canvas.isNull()) return {};
    canvas.fill(Qt::transparent);
    QPainter painter(&canvas);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // The calls act on a point in reverse: first the fit's matrix, then the shift of the page's
    // corner to the origin, then the scale to canvas pixels.
    painter.scale(canvas.width() / double(size.x), canvas.height() / double(size.y));
    painter.translate(-place.min.x, -place.min.y);
    painter.setTransform(LitToPaintTransform(fit.m_matrix), true);
    // The root of the area's growth is the mean scale, also for turned or uneven matrices.
    // Fineness divided by it is one finished pixel in the drawing's units.
    const double scale = std::sqrt(std::abs(painter.transform().determinant()));
    for (const CLitVectorMesh::Batch& batch : drawing->GetMesh(false).GetBatches()) {
        if (batch.m_state.m_kind == CLitVectorMesh::Kind::LIT_TRIANGLES)
            PaintTriangles(painter, batch);
        else if (batch.m_state.m_kind == CLitVectorMesh::Kind::LIT_LINES)
            PaintStrokes(painter, batch, float(fineness / scale));
        for (const CLitVectorMesh::Picture& picture : batch.m_pictures)
            PaintPhoto(painter, picture);
    }
    // The painter has to let go of the canvas before its pixels are read.
    painter.end();

    const QImage rows =
        canvas.scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
            .convertToFormat(QImage::Format_RGBA8888)
            .mirrored();
    sglImage picture = sglMakeImage(width, height, GL_RGBA);
    // Four bytes per pixel leave no padding at the ends of rows, so all can be copied as one
    // block.
    if (picture) std::copy_n(rows.constBits(), rows.sizeInBytes(), picture.pixels.get());
    return picture;
}

const sglImageFormat s_svgFormat({"svg"}, sglReadImageWith<ReadSvgPicture>);

} // namespace
