/*
 * Gathers the shapes of a drawing into batches of one state each and draws them with OpenGL. The
 * builder takes shapes in painting order, finds a batch for each by a grid over the drawing, and
 * Finish hands the batches to a mesh. Draw puts the vertices of all batches into one buffer and
 * walks through it with a running index, so both must keep the same order. Triangles, edges and
 * thin lines come straight from that buffer. Wide lines, if faded, dashed or beyond the driver's
 * widths, are computed for each drawing as quads and discs on the screen.
 */
#include "engine/vectorize/LitVectorMesh.h"

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/paper/widgets/LitWidgetTexture.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/renderer/LitRenderer.h"

#include <QPolygonF>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include <GL/gl.h>

namespace {

// A finer grid keeps more neighbours apart and so saves batches, but ChooseBatch then has more
// cells to read and fill for each shape.
constexpr int GRID_SIZE = 256;

// Drops z, as the mesh lies in the plane z = 0, which Project relies on.
CLitVectorMesh::Vertex MakeMeshVertex(const sglVec3f& point, const CLitColor& color) {
    return {{color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha}, {point.x, point.y}};
}

/// The line ends where it begins if it is closed. It may be a single point.
void AppendCorners(std::vector<CLitVectorMesh::Corner>& corners, const LitContour& line,
                   const CLitColor& color, bool roundEnds) {
    constexpr float LEAST_GAP = 0.001f; // nothing is seen of it on the widest lines
    const std::size_t last = line.size() - 1;
    const bool isClosed = last > 0 && line[0] == line[last];
    // In a closed line the first point is a bend too, between the last segment and the first. The
    // last point is the same one and is left out.
    for (std::size_t i = isClosed ? 0 : 1; i < last; ++i) {
        const sglVec3f in = line[i] - line[i ? i - 1 : last - 1], out = line[i + 1] - line[i];
        // Neighbouring points must differ, or this divides by zero. AddContours removes repeated
        // points before.
        const float cosine = in.dot(out) / (in.length() * out.length());
        // The sine of half the turn: 0 straight on, about 0.71 at a right angle, where the cosine
        // is 0, and 1 where the line goes back on itself. Rounding can lift the cosine above 1,
        // which the lower limit catches before the root.
        const float gap = std::sqrt(std::max(0.0f, (1 - cosine) / 2));
        if (gap > LEAST_GAP) corners.push_back({MakeMeshVertex(line[i], color), gap});
    }
    // A gap of one whole width stands for a full round end. A single point gets both discs at the
    // same place and so becomes a dot.
    if (roundEnds && !isClosed)
        for (const sglVec3f& end : {line[0], line[last]})
            corners.push_back({MakeMeshVertex(end, color), 1});
}

/// OpenGL's coordinates meanwhile go from -1 to 1 over the picture.
class ScreenPlane {
public:
    // Reads the caller's matrices before it replaces them. Two of these must not be alive at once,
    // as the second would take the replaced matrices for the caller's.
    ScreenPlane() {
        GLint area[4] = {};
        glGetIntegerv(GL_VIEWPORT, area);
        // The size of a pixel in these coordinates, which are 2 wide: 0.0025 across a viewport of
        // 800 pixels.
        m_pixel = {2 / float(area[2]), 2 / float(area[3])};
        glGetFloatv(GL_PROJECTION_MATRIX, m_projection.data());
        glGetFloatv(GL_MODELVIEW_MATRIX, m_modelView.data());
        m_toScreen = m_projection * m_modelView;
        Load({}, {});
    }
    // Leaves GL_MODELVIEW as the matrix mode, whatever it was before.
    ~ScreenPlane() { Load(m_projection, m_modelView); }
    ScreenPlane(const ScreenPlane&) = delete;
    ScreenPlane& operator=(const ScreenPlane&) = delete;

    const sglVec2f& GetPixel() const { return m_pixel; }
    /// Nothing for what isn't in front of the viewer.
    std::optional<sglVec3f> Project(const CLitVectorMesh::Vertex& vertex) const {
        const sglVec4f place =
            m_toScreen * sglVec4f{vertex.m_position.x, vertex.m_position.y, 0, 1};
        // Written this way round, the test also turns away a w that is no number.
        if (!(place.w > 0)) return {};
        return sglVec3f{place.x, place.y, place.z} / place.w;
    }

private:
    static void Load(const sglMatrixf& projection, const sglMatrixf& modelView) {
        glMatrixMode(GL_PROJECTION);
        glLoadMatrixf(projection.data());
        glMatrixMode(GL_MODELVIEW);
        glLoadMatrixf(modelView.data());
    }

    sglMatrixf m_projection, m_modelView, m_toScreen;
    sglVec2f m_pixel;
};

/// Discs of that many pixels. GL's own points are squares with some drivers.
void RoundCorners(const ScreenPlane& screen, const std::vector<CLitVectorMesh::Corner>& corners,
                  float width, float alpha) {
    constexpr float SEEN_GAP = 0.1f; // pixels; curves have many
    const sglVec2f radius = screen.GetPixel() * (width / 2);
    const int sides = width < 8 ? 8 : 24;
    std::vector<sglVec2f> disc;
    for (int i = 0; i < sides; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / float(sides);
        disc.push_back({radius.x * std::cos(angle), radius.y * std::sin(angle)});
    }
    for (const auto& [vertex, gap] : corners) {
        // With a width of 4 pixels, a gap of 0.02 is 0.08 pixels and is skipped; at 8 pixels it is
        // 0.16 and gets its disc.
        if (gap * width < SEEN_GAP) continue;
        const std::optional<sglVec3f> middle = screen.Project(vertex);
        // A disc whose middle is outside the window can still reach into it by its radius.
        if (!middle || std::abs(middle->x) > 1 + radius.x || std::abs(middle->y) > 1 + radius.y)
            continue;
        const auto [red, green, blue, opacity] = vertex.m_color;
        glColor4ub(red, green, blue, std::uint8_t(opacity * alpha));
        glBegin(GL_POLYGON);
        for (const sglVec2f& offset : disc)
            glVertex3f(middle->x + offset.x, middle->y + offset.y, middle->z);
        glEnd();
    }
}

/// A dash, a line or the gap at a bend, on the screen.
struct Bar {
    std::array<std::uint8_t, 4> m_color;
    std::array<sglVec3f, 4> m_corners;
};

// The corners are in screen coordinates already, so the ScreenPlane that they were made with must
// still be alive.
void DrawBars(const std::vector<Bar>& bars) {
    glBegin(GL_QUADS);
    for (const Bar& bar : bars) {
        glColor4ubv(bar.m_color.data());
        for (const sglVec3f& corner : bar.m_corners)
            glVertex3fv(corner.data());
    }
    glEnd();
}

/// What is seen of lines of that many pixels: wider than GL's own, or with dashes that follow a
/// curve.
std::vector<Bar> MakeBars(const ScreenPlane& screen, const CLitVectorMesh::Batch& batch,
                          float width, float pixelScale, float alpha, bool upperFirst = false) {
    constexpr float MOST_DASHES = 10000;
    std::vector<Bar> bars;
    const std::vector<float>& dashes = batch.m_state.m_dashes;
    const float period = std::reduce(dashes.begin(), dashes.end()) * pixelScale;
    const sglVec2f& pixel = screen.GetPixel();
    const auto isBeside = [](float a, float b, float edge) {
        return std::min(a, b) > edge || std::max(a, b) < -edge;
    };
    const std::vector<int>& strips = batch.m_strips;
    const CLitVectorMesh::Vertex* vertex = batch.m_vertices.data();
    // Starts behind the last vertex and steps back by each strip's count, so the strips come last
    // to first while each is still walked forwards.
    if (upperFirst) vertex += batch.m_vertices.size();
    for (std::size_t strip = 0; strip < strips.size(); ++strip) {
        const int count = strips[upperFirst ? strips.size() - 1 - strip : strip];
        if (upperFirst) vertex -= count;
        // Every other one is drawn.
        std::size_t dash = 0;
        float rest = dashes.empty() ? 0 : dashes[0] * pixelScale;
        sglVec2f formerSide{}; // while a dash goes on
        for (int i = 1; i < count; ++i) {
            const auto start = screen.Project(vertex[i - 1]), end = screen.Project(vertex[i]);
            if (!start || !end) continue;
            const sglVec3f way = *end - *start;
            const sglVec2f pixels{way.x / pixel.x, way.y / pixel.y};
            const float length = std::hypot(pixels.x, pixels.y);
            // Lines without dashes store their inner points twice, so A B B C has a segment
            // without length in the middle. It is passed over here, before the division by the
            // length.
            if (!(length > 0)) continue;
            const sglVec2f sidePixels = sglVec2f{-pixels.y, pixels.x} * (width / 2 / length);
            const auto toScreen = [&](const sglVec2f& offset) {
                return sglVec3f{offset.x * pixel.x, offset.y * pixel.y, 0};
            };
            const sglVec3f side = toScreen(sidePixels);
            // Only a segment with both ends beyond the same edge counts as unseen. Half the line's
            // width is allowed for, as its border may still show.
            const bool isSeen = !isBeside(start->x, end->x, 1 + pixel.x * width / 2) &&
                                !isBeside(start->y, end->y, 1 + pixel.y * width / 2);
            auto color = vertex[i].m_color;
            color[3] = std::uint8_t(color[3] * alpha);
            // The gap at the outside of a bend.
            if (const sglVec2f middle = formerSide + sidePixels;
                isSeen && formerSide != sglVec2f{}) {
                // The sides point to the left of the way. A positive cross product is thus a turn
                // to the left, whose gap opens on the right, at the negative sides.
                const float turn = formerSide.x * sidePixels.y - formerSide.y * sidePixels.x;
                const float outside = turn > 0 ? -1.0f : 1.0f,
                            reach = std::hypot(middle.x, middle.y);
                const auto getCorner = [&](const sglVec2f& offset) {
                    return *start + toScreen(offset * outside);
                };
                if (reach > 0)
                    bars.push_back(
                        {color,
                         {*start, getCorner(formerSide), getCorner(middle * (width / 2 / reach)),
                          getCorner(sidePixels)}});
            }
            // Both distances are pixels along the segment.
            const auto draw = [&](float from, float to) {
                const sglVec3f a = *start + way * (from / length), b = *start + way * (to / length);
                if (isSeen) bars.push_back({color, {a - side, b - side, b + side, a + side}});
            };
            // Holds for lines without dashes, as 0 < 0 is false, and for dashes that add up to 0,
            // which would keep the loop below from ending. Dashes of 4 and 2 at scale 1 have a
            // period of 6, so a segment of 30000 pixels or more is drawn solid.
            if (!(length * float(dashes.size()) < period * MOST_DASHES)) {
                draw(0, length);
                continue;
            }
            // Beside the window, only where the dashes go on counts.
            const float skipped = isSeen ? 0 : std::floor(length / (2 * period)) * 2 * period;
            // Dashes of 4 and 2 on a segment of 9 pixels draw 0 to 4 and 6 to 9. One pixel of the
            // third piece is left in rest, and the next segment begins with it.
            for (float done = skipped; done < length;) {
                const float next = std::min(done + rest, length);
                if (dash % 2 == 0) draw(done, next);
                rest -= next - done;
                done = next;
                if (done < length) rest = dashes[++dash % dashes.size()] * pixelScale;
            }
            // Asks for a filled bend only if a drawn dash continues past this point. One that ends
            // exactly here has a rest of 0.
            formerSide = dash % 2 == 0 && rest > 0 ? sidePixels : sglVec2f{};
        }
        if (!upperFirst) vertex += count;
    }
    return bars;
}

/// See-through lines of that many pixels, each pixel once. One bit of the stencil buffer is enough.
void DrawOnce(const CLitVectorMesh::Batch& batch, float width, float pixelScale, float alpha,
              bool smooth) {
    constexpr GLint BIT = 0x40;
    const ScreenPlane screen;
    // The upper lines come first, because the first one to reach a pixel keeps it.
    const std::vector<Bar> bars = MakeBars(screen, batch, width, pixelScale, alpha, true);
    const auto draw = [&] {
        DrawBars(bars);
        RoundCorners(screen, batch.m_corners, width, alpha);
    };
    // With the stencil test off, the mask stays 0, so that only BIT is compared below.
    GLint function = GL_EQUAL, value = 0, mask = 0;
    if (glIsEnabled(GL_STENCIL_TEST)) {
        glGetIntegerv(GL_STENCIL_FUNC, &function);
        glGetIntegerv(GL_STENCIL_REF, &value);
        glGetIntegerv(GL_STENCIL_VALUE_MASK, &mask);
    }
    // Others mark what is drawn.
    if (function != GL_EQUAL) return draw();

    constexpr GLbitfield WRITING = GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT;
    // Also saves whether the stencil test was on, and the polygon mode that the smooth pass
    // changes.
    glPushAttrib(GL_STENCIL_BUFFER_BIT | GL_POLYGON_BIT);
    glEnable(GL_STENCIL_TEST);
    glStencilMask(BIT);
    glPushAttrib(WRITING);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glDepthMask(GL_FALSE);
    // The first pass only clears BIT under the lines, even where the depth test fails. An earlier
    // call leaves it set on the pixels that it drew.
    glStencilFunc(GL_ALWAYS, 0, BIT);
    glStencilOp(GL_ZERO, GL_ZERO, GL_ZERO);
    draw();
    glPopAttrib();
    // Passes where the caller's own bits match and BIT is clear. With a value of 3 and a mask of
    // 0xFF, a pixel holding 0x03 is drawn and becomes 0x43, so whatever comes there next fails.
    // Pixels hidden by depth stay unmarked.
    glStencilFunc(GL_EQUAL, value & ~BIT, GLuint(mask | BIT));
    glStencilOp(GL_KEEP, GL_KEEP, GL_INVERT);
    draw();
    if (smooth) {
        // Outlines of the same shapes, with the line smoothing that Draw has turned on. BIT keeps
        // them off the pixels that are filled already, so they add to the border alone.
        glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
        glLineWidth(1);
        draw();
    }
    glPopAttrib();
}

// The first index counts in the common buffer. Each line is one strip, as GL restarts its pattern
// at every segment of GL_LINES but carries it on within a strip.
void DrawDashedBatch(const CLitVectorMesh::Batch& batch, int first, float pixelScale) {
    CLitDrawLineStippleStyle dash;
    dash.m_vDashes = batch.m_state.m_dashes;
    std::uint16_t pattern = 0xFFFF;
    std::int32_t factor = 1;
    dash.GetGLStipple(pattern, factor, pixelScale);
    glLineStipple(factor, pattern);
    glEnable(GL_LINE_STIPPLE);
    for (const int count : batch.m_strips) {
        glDrawArrays(GL_LINE_STRIP, first, count);
        first += count;
    }
    glDisable(GL_LINE_STIPPLE);
}

// The alpha of the mesh is applied here, since the text's colour isn't in the vertex buffer that
// BindVertices fades.
void DrawMeshText(const CLitVectorMesh::Text& text, float alpha) {
    const CLitColor& color = text.m_color;
    glPushMatrix();
    glMultMatrixf(text.m_matrix.data());
    text.m_glyphs->DrawSmooth(text.m_fSize, true, 1,
                              {color.m_nRed / 255.0f, color.m_nGreen / 255.0f,
                               color.m_nBlue / 255.0f, color.m_nAlpha / 255.0f * alpha});
    glPopMatrix();
}

// White keeps the picture's own colours, and the alpha fades it. The parts are in the picture's
// pixels, so the matrix must be in place before they are drawn.
void DrawMeshPicture(const CLitVectorMesh::Picture& picture, float alpha) {
    glPushMatrix();
    glMultMatrixf(picture.m_matrix.data());
    glColor4f(1, 1, 1, picture.m_fOpacity * alpha);
    const CLitImage& image = *picture.m_pImage;
    for (const std::vector<sglVec3f>& points : picture.m_parts) {
        QPolygonF part;
        for (const sglVec3f& point : points)
            part << QPointF(point.x, point.y);
        picture.m_texture->Draw(QRectF(0, 0, image.GetWidth(), image.GetHeight()), part);
    }
    glPopMatrix();
}

} // namespace

// The batches can't change from here on, which lets the buffer be filled once at the first drawing
// and again only for another alpha.
CLitVectorMesh::CLitVectorMesh(std::vector<Batch> batches, bool smooth)
    : m_batches(std::move(batches)), m_bSmooth(smooth) {}

void CLitVectorMesh::BindVertices(float alpha) const {
    // The initial -1 lies outside the range that Draw clamps to, so the first call fills the
    // buffer. Later calls with the same alpha reuse it.
    if (std::exchange(m_fBufferAlpha, alpha) != alpha) {
        std::vector<Vertex> vertices;
        for (const Batch& batch : m_batches)
            vertices.insert(vertices.end(), batch.m_vertices.begin(), batch.m_vertices.end());
        // Fades the copy, not the batches, so that repeated changes of alpha don't add up.
        for (Vertex& vertex : vertices)
            vertex.m_color[3] = std::uint8_t(vertex.m_color[3] * alpha);
        m_buffer.assign(std::as_bytes(std::span(vertices)));
    }
    const std::size_t address = m_buffer.bind();
    // This also turns all other arrays off.
    glInterleavedArrays(GL_C4UB_V2F, 0, reinterpret_cast<const void*>(address));
}

void CLitVectorMesh::Draw(float pixelScale, float alpha) const {
    alpha = std::clamp(alpha, 0.0f, 1.0f);
    glPushAttrib(GL_CURRENT_BIT | GL_ENABLE_BIT | GL_LINE_BIT);
    // The filled gaps at bends to the right wind clockwise and the other bars counterclockwise, so
    // culling would lose one or the other.
    glDisable(GL_CULL_FACE);
    glDisable(GL_LINE_STIPPLE);
    if (m_bSmooth) CLitRenderer::SmoothLines();
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    BindVertices(alpha);
    int first = 0;
    for (const Batch& batch : m_batches) {
        const int count = int(batch.m_vertices.size());
        switch (batch.m_state.m_kind) {
        case Kind::LIT_TRIANGLES:
            glDrawArrays(GL_TRIANGLES, first, count);
            break;
        case Kind::LIT_EDGES:
            glLineWidth(1);
            glDrawArrays(GL_LINES, first, count);
            break;
        case Kind::LIT_LINES: {
            // From the drawing's units to pixels: 0.5 units at a scale of 8 are 4 pixels.
            const float wanted = batch.m_state.m_fWidth * pixelScale;
            float width = wanted;
            ClampLineWidth(width);
            glLineWidth(width);
            const bool isDashed = !batch.m_state.m_dashes.empty();
            // GL's own dashes of that width break up in curves.
            const bool hasWideDashes = isDashed && wanted > 2;
            // Overlapping parts of a see-through line would show darker, so it goes where each
            // pixel is painted once. A straight see-through line that can't meet itself has no
            // outline number and needs this only when the whole mesh is faded.
            if ((wanted > 2 && (alpha < 1 || batch.m_state.m_nOutline)) ||
                (hasWideDashes && m_bSmooth)) {
                DrawOnce(batch, wanted, pixelScale, alpha, m_bSmooth);
                // Leaves the switch but not the turn of the loop, so the index still moves past
                // this batch.
                break;
            }
            // First, so that none covers another line.
            if (wanted > 2) RoundCorners(ScreenPlane(), batch.m_corners, wanted, 1);
            // The width that was asked for is more than the driver's lines gave after clamping, or
            // GL's dashes won't do. Quads then take the place of lines.
            if (wanted > width || hasWideDashes) {
                const ScreenPlane screen;
                DrawBars(MakeBars(screen, batch, wanted, pixelScale, alpha));
            } else if (!isDashed) {
                glDrawArrays(GL_LINES, first, count);
            } else {
                DrawDashedBatch(batch, first, pixelScale);
            }
            break;
        }
        case Kind::LIT_TEXTS:
        case Kind::LIT_PICTURES:
            // Texts and pictures are drawn with the caller's array state, not with the mesh's. The
            // arrays are bound again afterwards for the batches that follow.
            glPopClientAttrib();
            for (const Text& text : batch.m_texts)
                DrawMeshText(text, alpha);
            for (const Picture& picture : batch.m_pictures)
                DrawMeshPicture(picture, alpha);
            glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
            BindVertices(alpha);
            break;
        }
        // Batches of texts or pictures have no vertices and add 0.
        first += count;
    }
    glPopClientAttrib();
    glPopAttrib();
}

// Building

CLitVectorMeshBuilder::CLitVectorMeshBuilder(const CLitBBox& bound, bool smooth)
    : m_bound(bound), m_bSmooth(smooth), m_topBatches(GRID_SIZE * GRID_SIZE) {}

// Both corners of the result are inclusive cells. What reaches beyond the bound is counted in the
// cells at its rim.
QRect CLitVectorMeshBuilder::GetCells(const CLitBBox& box) const {
    const sglVec3f size = m_bound.GetSize();
    const auto toCell = [](float offset, float extent) {
        const float cell = offset / extent * GRID_SIZE;
        // In an extent of 100, an offset of 50 is in cell 128 and one of 100 in cell 255. A bound
        // without extent gives 0 / 0, which ends in cell 0.
        return cell > 0 ? int(std::min(cell, GRID_SIZE - 1.0f)) : 0; // also when it is no number
    };
    const auto toCells = [&](const sglVec3f& offset) {
        return QPoint(toCell(offset.x, size.x), toCell(offset.y, size.y));
    };
    return {toCells(box.min - m_bound.min), toCells(box.max - m_bound.min)};
}

// The result may move when the next batch is added, so use it before another call.
CLitVectorMesh::Batch& CLitVectorMeshBuilder::ChooseBatch(const CLitVectorMesh::State& state,
                                                          const CLitBBox& box) {
    const QRect cells = GetCells(box);
    const auto getRow = [&](int y) {
        return std::span(m_topBatches)
            .subspan(std::size_t(y * GRID_SIZE + cells.left()),
                     std::size_t(std::max(cells.width(), 1)));
    };
    // The highest batch in these cells; the shape must not be drawn before it. Untouched cells
    // hold 0, which rules out no batch.
    std::uint32_t covered = 0;
    for (int y = cells.top(); y <= cells.bottom(); ++y)
        covered = std::max(covered, std::ranges::max(getRow(y)));

    // Say triangles are in batch 0 and a line over them in batch 1. Another triangle there finds 1
    // covered and only 0 as candidate, so it opens batch 2. A triangle in untouched cells still
    // joins batch 0.
    std::vector<std::uint32_t>& candidates = m_batchesByState[state];
    if (candidates.empty() || candidates.back() < covered) {
        candidates.push_back(std::uint32_t(m_batches.size()));
        m_batches.push_back({state});
    }
    // The candidates ascend because new indexes are appended, which this search needs. The chosen
    // one is at least as high as what was covered, so the values in the grid never sink.
    const std::uint32_t chosen = *std::ranges::lower_bound(candidates, covered);
    for (int y = cells.top(); y <= cells.bottom(); ++y)
        std::ranges::fill(getRow(y), chosen);
    return m_batches[chosen];
}

void CLitVectorMeshBuilder::AddTriangles(const std::vector<sglVec3f>& corners,
                                         const CLitColor& color, const QBrush* gradient) {
    CLitBBox box(true);
    for (const sglVec3f& corner : corners)
        box.ExtendBy(corner);
    if (box.isEmpty()) return;
    CLitVectorMesh::Batch& batch = ChooseBatch({CLitVectorMesh::Kind::LIT_TRIANGLES}, box);
    const std::size_t first = batch.m_vertices.size();
    // The range counts within this batch, not within the common buffer.
    if (gradient) batch.m_gradients.push_back({*gradient, first, first + corners.size()});
    for (const sglVec3f& corner : corners)
        batch.m_vertices.push_back(MakeMeshVertex(corner, color));
}

void CLitVectorMeshBuilder::AddLines(const std::vector<LitContour>& contours, bool closed,
                                     const CLitColor& color, float width, std::vector<float> dashes,
                                     bool roundEnds) {
    // The state is a key of the map, and a value that is no number would break the order of its
    // keys. Such lines are dropped whole.
    const auto isFinite = [](float value) { return std::isfinite(value); };
    if (isFinite(width) && std::ranges::all_of(dashes, isFinite))
        AddContours({CLitVectorMesh::Kind::LIT_LINES, width, std::move(dashes)}, contours, closed,
                    color, roundEnds);
}

void CLitVectorMeshBuilder::AddEdges(const std::vector<LitContour>& contours, bool closed,
                                     const CLitColor& color) {
    AddContours({CLitVectorMesh::Kind::LIT_EDGES}, contours, closed, color);
}

void CLitVectorMeshBuilder::AddContours(CLitVectorMesh::State state,
                                        const std::vector<LitContour>& contours, bool closed,
                                        const CLitColor& color, bool roundEnds) {
    CLitBBox box(true);
    for (const LitContour& contour : contours)
        for (const sglVec3f& point : contour)
            box.ExtendBy(point);
    if (box.isEmpty()) return;
    // The stroke reaches half its width beyond its points, and the grid must know of those cells
    // too.
    box.Inflate(state.m_fWidth);
    const bool meetsItself = closed || roundEnds || contours.size() > 1 || contours[0].size() > 2;
    // A fresh number makes the state unique, so the outline gets a batch of its own. In a shared
    // one, two such outlines would be painted once where they cross, not one over the other.
    // Counting up first leaves 0 for the others.
    if (state.m_fWidth > 0 && color.m_nAlpha < 255 && meetsItself) state.m_nOutline = ++m_nOutlines;
    CLitVectorMesh::Batch& batch = ChooseBatch(state, box);
    const bool dashed = !state.m_dashes.empty();
    for (LitContour line : contours) {
        if (closed && !line.empty()) line.push_back(line.front());
        // Repeated points would have no direction between them, which AppendCorners can't take. A
        // line that shrinks to one point may still leave a dot, but no strip.
        line.erase(std::unique(line.begin(), line.end()), line.end());
        if (line.empty()) continue;
        if (!dashed && state.m_fWidth > 0) AppendCorners(batch.m_corners, line, color, roundEnds);
        if (line.size() < 2) continue;
        const std::size_t first = batch.m_vertices.size();
        for (std::size_t i = 0; i < line.size(); ++i) {
            // GL_LINES takes pairs, so A B C becomes A B B C, with a strip count of 4. Dashed
            // lines keep each point once, for GL_LINE_STRIP.
            const bool joinsSegments = !dashed && i > 0 && i + 1 < line.size();
            batch.m_vertices.insert(batch.m_vertices.end(), joinsSegments ? 2 : 1,
                                    MakeMeshVertex(line[i], color));
        }
        batch.m_strips.push_back(int(batch.m_vertices.size() - first));
    }
}

void CLitVectorMeshBuilder::AddSmoothText(const CLitVectorMesh::Text& text) {
    CLitBBox box = text.m_glyphs->GetScaledBound(text.m_fSize);
    if (box.isEmpty()) return;
    // Mirrors the glyphs' box at the base line before it is placed. Just the box is turned so; the
    // text is stored with its own matrix.
    sglMatrixf flipped = text.m_matrix;
    flipped.setColumn(1, -flipped.column(1));
    box.Transform(flipped);
    ChooseBatch({CLitVectorMesh::Kind::LIT_TEXTS}, box).m_texts.push_back(text);
}

void CLitVectorMeshBuilder::AddPicture(const CLitVectorMesh::Picture& picture) {
    CLitBBox box(true);
    for (const std::vector<sglVec3f>& part : picture.m_parts)
        for (const sglVec3f& point : part)
            box.ExtendBy(point);
    // The parts are in the picture's pixels, but the grid counts in the drawing's units.
    box.Transform(picture.m_matrix);
    if (!box.isEmpty())
        ChooseBatch({CLitVectorMesh::Kind::LIT_PICTURES}, box).m_pictures.push_back(picture);
}

// To be called once, at the end: the grid and the map still hold indexes of the batches that are
// moved away here.
std::unique_ptr<CLitVectorMesh> CLitVectorMeshBuilder::Finish() {
    return std::make_unique<CLitVectorMesh>(std::move(m_batches), m_bSmooth);
}
