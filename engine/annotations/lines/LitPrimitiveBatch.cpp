/*
 * Gathers lines, triangles and covered quads into one vertex array, so that many small pieces need
 * few GL calls. A LitPrimitiveBatch can become the collector for its lifetime; the drawing
 * functions hand it what it can take, in eye coordinates, and otherwise flush and draw at once,
 * which keeps the order. Runs divide the vertices by the coverage sheet they need. Flush draws the
 * vertices and then the callbacks kept by DrawAfterwards. All batches share this data, which
 * outlives the batch that gathered it when the flush is put off.
 */
#include "engine/annotations/lines/LitPrimitiveBatch.h"

#include "engine/annotations/lines/LitCoverageSheet.h"
#include "engine/scene/drawn/LitDrawIcon.h"
#include "Fennix/values/LitColor.h"
#include "sgl/draw/sglDrawTogether.h"
#include "sgl/draw/sglEntryPoints.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <unordered_set>
#include <utility>

#include <GL/gl.h>

namespace {

/// The one that collects; all drawing is on one thread.
LitPrimitiveBatch* s_collector = nullptr;

// Copies the bytes in memory order, so red comes first on any machine, as glColorPointer reads
// them with GL_UNSIGNED_BYTE.
std::uint32_t Pack(const std::array<std::uint8_t, 4>& color) {
    std::uint32_t packed = 0;
    std::memcpy(&packed, color.data(), sizeof(packed));
    return packed;
}

// With `multiply`, red, green and blue are scaled by alpha: (1, 0.5, 0, 0.5) becomes (0.5, 0.25,
// 0, 0.5) and is packed as 128, 64, 0, 128.
std::uint32_t GetCurrentColor(bool multiply) {
    std::array<float, 4> color{};
    glGetFloatv(GL_CURRENT_COLOR, color.data());
    for (std::size_t i = 0; multiply && i < 3; ++i)
        color[i] *= color[3];
    std::array<std::uint8_t, 4> bytes{};
    std::ranges::transform(color, bytes.begin(), [](float value) {
        return std::uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
    });
    return Pack(bytes);
}

} // namespace

LitModulation::LitModulation(unsigned texture) {
    // The scene graph leaves any unit active.
    glGetIntegerv(GL_ACTIVE_TEXTURE, &m_nUnit);
    if (sgl::glActiveTexture) sgl::glActiveTexture(GL_TEXTURE0);
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &m_nTexture);
    glGetTexEnviv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, &m_nMode);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
}

// Mode and binding belong to unit 0, which must still be active here; the former unit comes back
// last.
LitModulation::~LitModulation() {
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, m_nMode);
    glBindTexture(GL_TEXTURE_2D, unsigned(m_nTexture));
    if (sgl::glActiveTexture) sgl::glActiveTexture(unsigned(m_nUnit));
}

LitPrimitiveBatch::LitPrimitiveBatch(const sglDrawable& label, bool collects) {
    // A batch inside another one leaves the work to the outer collector. Otherwise, pieces put off
    // earlier are drawn first when this batch does not collect, meets a shader program or cannot
    // be put off itself, so that they stay beneath.
    if (s_collector) return;
    GLint program = 0;
    if (collects) glGetIntegerv(GL_CURRENT_PROGRAM, &program);
    m_bPutsOff = sglDrawTogether::mayPutOff(label);
    if (!collects || program || !m_bPutsOff) Flush();
    // A run that is still waiting needs the texture of its sheet.
    if (s_runs.empty()) LitCoverageSheet::FreeTextures();
    if (!collects || program) return;
    GLint area[4] = {}, samples = 0;
    // Kept for Move and AddLine, which work in pixels; projection and viewport must not change
    // while the batch collects.
    glGetFloatv(GL_PROJECTION_MATRIX, m_projection.data());
    glGetIntegerv(GL_VIEWPORT, area);
    glGetIntegerv(GL_SAMPLES, &samples);
    m_size = {float(area[2]), float(area[3])};
    m_bMultisampled = samples > 1 && glIsEnabled(GL_MULTISAMPLE);
    s_collector = this;
}

LitPrimitiveBatch::~LitPrimitiveBatch() {
    if (s_collector != this) return;
    // Cleared first, so that what the callbacks draw during the flush is not collected again.
    s_collector = nullptr;
    m_bPutsOff ? sglDrawTogether::putOff(Flush) : Flush();
}

void LitPrimitiveBatch::Flush() {
    if (s_vertices.empty() && s_afterwards.empty()) return;
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT | GL_LIGHTING_BIT |
                 GL_POLYGON_BIT);
    for (const GLenum capability : {GL_DEPTH_TEST, GL_CULL_FACE, GL_LIGHTING, GL_POLYGON_SMOOTH,
                                    GL_POLYGON_STIPPLE, GL_TEXTURE_2D})
        glDisable(capability);
    glShadeModel(GL_SMOOTH);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glEnable(GL_BLEND);
    if (!s_vertices.empty()) DrawVertices();
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    {
        const CLitDrawIcon::Series icons;
        // The list is emptied before the callbacks run. Their own drawing may call Flush again,
        // which then finds nothing left and returns.
        for (const std::function<void()>& draw : std::exchange(s_afterwards, {}))
            draw();
    }
    glPopAttrib();
}

// Needs at least one vertex, and model view as the current matrix mode. The vertices are in eye
// coordinates already, hence the identity matrix.
void LitPrimitiveBatch::DrawVertices() {
    PrepareTextures();
    // A transparent target gets the right alpha this way.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glPushMatrix();
    glLoadIdentity();
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    if (sgl::glClientActiveTexture) sgl::glClientActiveTexture(GL_TEXTURE0);
    for (const GLenum array : {GL_VERTEX_ARRAY, GL_COLOR_ARRAY, GL_TEXTURE_COORD_ARRAY})
        glEnableClientState(array);
    glVertexPointer(3, GL_FLOAT, sizeof(Vertex), &s_vertices.front().m_position);
    glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Vertex), &s_vertices.front().m_nColor);
    glTexCoordPointer(2, GL_FLOAT, sizeof(Vertex), &s_vertices.front().m_texture);
    // Neighbouring runs with the same texture share one call: runs from 0 and 600 with one texture
    // and from 900 with another, out of 1200 vertices, give two calls, for 0 to 900 and 900 to
    // 1200.
    for (auto run = s_runs.begin(); run != s_runs.end();) {
        const unsigned texture = run->GetTexture();
        const auto next = std::find_if(
            run, s_runs.end(), [&](const Run& other) { return other.GetTexture() != texture; });
        const std::size_t end = next == s_runs.end() ? s_vertices.size() : next->m_nFirst;
        std::optional<LitModulation> modulation;
        if (texture) {
            modulation.emplace(texture);
            glEnable(GL_TEXTURE_2D);
        }
        glDrawArrays(GL_TRIANGLES, GLint(run->m_nFirst), GLsizei(end - run->m_nFirst));
        run = next;
    }
    glPopClientAttrib();
    glPopMatrix();
    s_vertices.clear();
    s_runs.clear();
}

// While a batch collects, whatever `draw` refers to must live until the flush, which may come
// after the batch has ended. Only the model view matrix is kept for it, so it has to set its own
// colour.
void LitPrimitiveBatch::DrawAfterwards(std::function<void()> draw) {
    if (!s_collector) return draw();
    sglMatrixf modelView;
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView.data());
    s_afterwards.push_back([draw = std::move(draw), modelView] {
        glPushMatrix();
        glLoadMatrixf(modelView.data());
        draw();
        glPopMatrix();
    });
}

unsigned LitPrimitiveBatch::Run::GetTexture() const { return m_sheet ? m_sheet->GetTexture() : 0; }

void LitPrimitiveBatch::PrepareTextures() {
    std::size_t end = s_vertices.size();
    // Goes backwards, since a run ends where the next begins. The coordinates are converted in
    // place, so this may happen only once for the same vertices; DrawVertices clears them
    // afterwards.
    for (auto run = s_runs.rbegin(); run != s_runs.rend() && run->GetTexture(); ++run) {
        for (std::size_t i = run->m_nFirst; i < end; ++i)
            s_vertices[i].m_texture = run->m_sheet->GetTextureCoordinate(s_vertices[i].m_texture);
        end = run->m_nFirst;
    }

    // When texts came one after the other, on as many sheets, the next time brings them together.
    constexpr std::size_t MANY_SHEETS = 64;
    if (s_runs.size() <= MANY_SHEETS) return;
    std::unordered_set<LitCoverageSheet*> sparse;
    // A run without a sheet can only be the sole one, so there is none here. The set counts a
    // sheet once, however many runs return to it.
    for (const Run& run : s_runs)
        if (!run.m_sheet->IsFull()) sparse.insert(run.m_sheet.get());
    if (sparse.size() <= MANY_SHEETS) return;
    for (LitCoverageSheet* const sheet : sparse)
        sheet->Retire();
}

void LitPrimitiveBatch::AddCovered(const std::shared_ptr<LitCoverageSheet>& sheet,
                                   const std::array<LitCoveredCorner, 4>& corners) {
    // What is covered wholly can be drawn with any sheet.
    if (s_runs.empty()) s_runs.push_back({0, sheet});
    if (!s_runs.back().m_sheet) s_runs.back().m_sheet = sheet;
    if (s_runs.back().m_sheet != sheet) s_runs.push_back({s_vertices.size(), sheet});

    sglMatrixf modelView;
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView.data());
    const std::uint32_t color = GetCurrentColor(false);
    for (const std::size_t i : {0, 1, 2, 0, 2, 3}) {
        const auto& [position, texture] = corners[i];
        const sglVec4f eye = modelView * sglVec4f{position.x, position.y, 0, 1};
        s_vertices.push_back({{eye.x, eye.y, eye.z}, color, texture});
    }
}

// Shifts a point in eye coordinates by pixels and keeps its depth. Half the window covers 1 after
// the division by w, so with w 10, a projection factor of 1 and a width of 800, 4 pixels become 4
// * 2 * 10 / 800 = 0.1.
sglVec3f LitPrimitiveBatch::Move(const sglVec3f& point, const sglVec2f& pixels) const {
    const float w = (m_projection * sglVec4f{point.x, point.y, point.z, 1}).w;
    return {point.x + pixels.x * 2 * w / (m_projection[0] * m_size.x),
            point.y + pixels.y * 2 * w / (m_projection[5] * m_size.y), point.z};
}

// The first colour of each pair belongs to `from`, the second to `to`.
void LitPrimitiveBatch::AddQuad(const sglVec3f& from, const sglVec3f& to, const sglVec2f& low,
                                const sglVec2f& high, const EndColors& lowColors,
                                const EndColors& highColors) {
    constexpr sglVec2f solid = LitCoverageSheet::SOLID;
    const Vertex a{Move(from, low), lowColors[0], solid}, b{Move(to, low), lowColors[1], solid},
        c{Move(to, high), highColors[1], solid}, d{Move(from, high), highColors[0], solid};
    s_vertices.insert(s_vertices.end(), {a, b, c, a, c, d});
}

void LitPrimitiveBatch::AddLine(const sglVec3f& from, const sglVec3f& to, float width,
                                const EndColors& colors) {
    const auto project = [this](const sglVec3f& point) {
        const sglVec4f clip = m_projection * sglVec4f{point.x, point.y, point.z, 1};
        return sglVec2f{clip.x / clip.w * m_size.x / 2, clip.y / clip.w * m_size.y / 2};
    };
    const sglVec2f way = project(to) - project(from);
    const float length = way.length();
    if (!(length > 0)) return;
    const sglVec2f across{-way.y / length, way.x / length};
    if (m_bMultisampled)
        return AddQuad(from, to, across * (-width / 2), across * (width / 2), colors, colors);
    // Fades over the pixel at each edge.
    const sglVec2f inner = across * ((width - 1) / 2), outer = across * ((width + 1) / 2);
    // With a width of 3 the line is solid up to 1 pixel from its middle and fades out at 2. With a
    // width of 1 the two fading quads meet in the middle, so no solid part is needed.
    AddQuad(from, to, outer * -1.0f, inner * -1.0f, {}, colors);
    if (width > 1) AddQuad(from, to, inner * -1.0f, inner, colors, colors);
    AddQuad(from, to, inner, outer, colors, {});
}

// Returns false before anything is stored when the batch cannot stand in for GL, so that the
// caller can draw the piece itself. `colors` counts for lines only, where each segment runs from
// the first colour to the second.
bool LitPrimitiveBatch::Add(unsigned primitive, std::span<const sglVec3f> points,
                            const EndColors* colors) {
    const bool lines =
        primitive == GL_LINES || primitive == GL_LINE_STRIP || primitive == GL_LINE_LOOP;
    if (!lines && primitive != GL_TRIANGLES && primitive != GL_TRIANGLE_FAN) return false;
    if (glIsEnabled(GL_DEPTH_TEST) || (lines && glIsEnabled(GL_LINE_STIPPLE))) return false;

    sglMatrixf modelView;
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView.data());
    std::vector<sglVec3f> seen;
    seen.reserve(points.size() + 1);
    for (const sglVec3f& point : points) {
        const sglVec4f eye = modelView * sglVec4f{point.x, point.y, point.z, 1};
        // GL clips what reaches behind the viewer.
        if (lines && !((m_projection * eye).w > 0)) return false;
        seen.push_back({eye.x, eye.y, eye.z});
    }
    const std::uint32_t color = GetCurrentColor(true);
    if (s_runs.empty()) s_runs.push_back({0, {}});
    if (lines) {
        float width = 1;
        glGetFloatv(GL_LINE_WIDTH, &width);
        if (primitive == GL_LINE_LOOP && !seen.empty()) seen.push_back(seen.front());
        for (std::size_t i = 1; i < seen.size(); i += primitive == GL_LINES ? 2 : 1)
            AddLine(seen[i - 1], seen[i], width, colors ? *colors : EndColors{color, color});
    } else if (primitive == GL_TRIANGLES) {
        // The points must form whole triangles; one left over would shift all that follow in the
        // array.
        for (const sglVec3f& point : seen)
            s_vertices.push_back({point, color, LitCoverageSheet::SOLID});
    } else {
        // A fan of points 0 to 3 gives the triangles 0-1-2 and 0-2-3.
        for (std::size_t i = 2; i < seen.size(); ++i)
            for (const std::size_t corner : {std::size_t(0), i - 1, i})
                s_vertices.push_back({seen[corner], color, LitCoverageSheet::SOLID});
    }
    return true;
}

void DrawPrimitive(unsigned primitive, std::span<const sglVec3f> points) {
    if (s_collector && s_collector->Add(primitive, points)) return;
    // What was collected so far goes out before the direct drawing, or it would end up on top.
    LitPrimitiveBatch::Flush();
    glBegin(primitive);
    for (const sglVec3f& point : points)
        glVertex3fv(point.data());
    glEnd();
}

void DrawShadedLine(const sglVec3f& from, const CLitColor& fromColor, const sglVec3f& to,
                    const CLitColor& toColor) {
    const std::array points{from, to};
    const std::array colors{fromColor, toColor};
    LitPrimitiveBatch::EndColors packed{};
    // Alpha is fixed at 255, as glColor3ub sets it too, so these colours need no multiplying.
    std::ranges::transform(colors, packed.begin(), [](const CLitColor& color) {
        return Pack({color.m_nRed, color.m_nGreen, color.m_nBlue, 255});
    });
    if (s_collector && s_collector->Add(GL_LINES, points, &packed)) return;
    LitPrimitiveBatch::Flush();
    glBegin(GL_LINES);
    for (std::size_t i = 0; i < points.size(); ++i) {
        glColor3ub(colors[i].m_nRed, colors[i].m_nGreen, colors[i].m_nBlue);
        glVertex3fv(points[i].data());
    }
    glEnd();
}

void DrawCovered(const std::shared_ptr<LitCoverageSheet>& sheet,
                 const std::array<LitCoveredCorner, 4>& corners) {
    // Collected quads are drawn without a depth test, so one that needs the test is drawn at once.
    if (s_collector && !glIsEnabled(GL_DEPTH_TEST))
        return LitPrimitiveBatch::AddCovered(sheet, corners);
    LitPrimitiveBatch::Flush();
    const LitModulation modulation(sheet->GetTexture());
    // Has to follow the LitModulation, which makes unit 0 the active one.
    glEnable(GL_TEXTURE_2D);
    glBegin(GL_QUADS);
    for (const auto& [position, texture] : corners) {
        glTexCoord2fv(sheet->GetTextureCoordinate(texture).data());
        glVertex2fv(position.data());
    }
    glEnd();
    glDisable(GL_TEXTURE_2D);
}
