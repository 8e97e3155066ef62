#include "engine/annotations/lines/LitPrimitiveBatch.h"

#include "sgl/draw/sglEntryPoints.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

#include <GL/gl.h>

namespace {

/// The one that collects; all drawing is on one thread.
LitPrimitiveBatch* s_collector = nullptr;

std::uint32_t GetCurrentColor(bool multiply) {
    std::array<float, 4> color{};
    glGetFloatv(GL_CURRENT_COLOR, color.data());
    for (std::size_t i = 0; multiply && i < 3; ++i)
        color[i] *= color[3];
    std::array<std::uint8_t, 4> bytes{};
    std::ranges::transform(color, bytes.begin(), [](float value) {
        return std::uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
    });
    std::uint32_t packed = 0;
    std::memcpy(&packed, bytes.data(), sizeof(packed));
    return packed;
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

LitModulation::~LitModulation() {
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, m_nMode);
    glBindTexture(GL_TEXTURE_2D, unsigned(m_nTexture));
    if (sgl::glActiveTexture) sgl::glActiveTexture(unsigned(m_nUnit));
}

LitPrimitiveBatch::LitPrimitiveBatch(bool collects) {
    GLint program = 0;
    if (collects) glGetIntegerv(GL_CURRENT_PROGRAM, &program);
    if (!collects || s_collector || program) return;
    GLint area[4] = {}, samples = 0;
    glGetFloatv(GL_PROJECTION_MATRIX, m_projection.data());
    glGetIntegerv(GL_VIEWPORT, area);
    glGetIntegerv(GL_SAMPLES, &samples);
    m_size = {float(area[2]), float(area[3])};
    m_bMultisampled = samples > 1 && glIsEnabled(GL_MULTISAMPLE);
    s_collector = this;
}

LitPrimitiveBatch::~LitPrimitiveBatch() {
    if (s_collector != this) return;
    Draw();
    s_collector = nullptr;
}

void LitPrimitiveBatch::Flush() {
    if (s_collector) s_collector->Draw();
}

void LitPrimitiveBatch::Draw() {
    if (s_vertices.empty()) return;
    const std::optional<LitModulation> texture =
        m_coverage.m_nTexture ? std::optional<LitModulation>(std::in_place, m_coverage.m_nTexture)
                              : std::nullopt;
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT | GL_POLYGON_BIT);
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    for (const GLenum capability : {GL_DEPTH_TEST, GL_CULL_FACE, GL_LIGHTING, GL_POLYGON_STIPPLE})
        glDisable(capability);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glEnable(GL_BLEND);
    // A transparent target gets the right alpha this way.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glPushMatrix();
    glLoadIdentity();
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_COLOR_ARRAY);
    glVertexPointer(3, GL_FLOAT, sizeof(Vertex), &s_vertices.front().m_position);
    glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Vertex), &s_vertices.front().m_nColor);
    if (texture) {
        glEnable(GL_TEXTURE_2D);
        if (sgl::glClientActiveTexture) sgl::glClientActiveTexture(GL_TEXTURE0);
        glEnableClientState(GL_TEXTURE_COORD_ARRAY);
        glTexCoordPointer(2, GL_FLOAT, sizeof(Vertex), &s_vertices.front().m_texture);
    }
    glDrawArrays(GL_TRIANGLES, 0, GLsizei(s_vertices.size()));
    glPopMatrix();
    glPopClientAttrib();
    glPopAttrib();
    s_vertices.clear();
    m_coverage = {};
}

bool LitPrimitiveBatch::AddCovered(const Coverage& coverage, const std::array<Corner, 4>& corners) {
    if (!s_collector || glIsEnabled(GL_DEPTH_TEST)) return false;
    LitPrimitiveBatch& batch = *s_collector;
    if (batch.m_coverage.m_nTexture) batch.Draw();
    batch.m_coverage = coverage;
    for (Vertex& vertex : s_vertices)
        vertex.m_texture = coverage.m_solid;

    sglMatrixf modelView;
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView.data());
    const std::uint32_t color = GetCurrentColor(false);
    for (const std::size_t i : {0, 1, 2, 0, 2, 3}) {
        const auto& [position, texture] = corners[i];
        const sglVec4f eye = modelView * sglVec4f{position.x, position.y, 0, 1};
        s_vertices.push_back({{eye.x, eye.y, eye.z}, color, texture});
    }
    return true;
}

sglVec3f LitPrimitiveBatch::Move(const sglVec3f& point, const sglVec2f& pixels) const {
    const float w = (m_projection * sglVec4f{point.x, point.y, point.z, 1}).w;
    return {point.x + pixels.x * 2 * w / (m_projection[0] * m_size.x),
            point.y + pixels.y * 2 * w / (m_projection[5] * m_size.y), point.z};
}

void LitPrimitiveBatch::AddQuad(const sglVec3f& from, const sglVec3f& to, const sglVec2f& low,
                                const sglVec2f& high, std::uint32_t lowColor,
                                std::uint32_t highColor) {
    const sglVec2f& solid = m_coverage.m_solid;
    const Vertex a{Move(from, low), lowColor, solid}, b{Move(to, low), lowColor, solid},
        c{Move(to, high), highColor, solid}, d{Move(from, high), highColor, solid};
    s_vertices.insert(s_vertices.end(), {a, b, c, a, c, d});
}

void LitPrimitiveBatch::AddLine(const sglVec3f& from, const sglVec3f& to, float width,
                                std::uint32_t color) {
    const auto project = [this](const sglVec3f& point) {
        const sglVec4f clip = m_projection * sglVec4f{point.x, point.y, point.z, 1};
        return sglVec2f{clip.x / clip.w * m_size.x / 2, clip.y / clip.w * m_size.y / 2};
    };
    const sglVec2f way = project(to) - project(from);
    const float length = way.length();
    if (!(length > 0)) return;
    const sglVec2f across{-way.y / length, way.x / length};
    if (m_bMultisampled)
        return AddQuad(from, to, across * (-width / 2), across * (width / 2), color, color);
    // Fades over the pixel at each edge.
    const sglVec2f inner = across * ((width - 1) / 2), outer = across * ((width + 1) / 2);
    AddQuad(from, to, outer * -1.0f, inner * -1.0f, 0, color);
    if (width > 1) AddQuad(from, to, inner * -1.0f, inner, color, color);
    AddQuad(from, to, inner, outer, color, 0);
}

bool LitPrimitiveBatch::Add(unsigned primitive, std::span<const sglVec3f> points) {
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
    if (lines) {
        float width = 1;
        glGetFloatv(GL_LINE_WIDTH, &width);
        if (primitive == GL_LINE_LOOP && !seen.empty()) seen.push_back(seen.front());
        for (std::size_t i = 1; i < seen.size(); i += primitive == GL_LINES ? 2 : 1)
            AddLine(seen[i - 1], seen[i], width, color);
    } else if (primitive == GL_TRIANGLES) {
        for (const sglVec3f& point : seen)
            s_vertices.push_back({point, color, m_coverage.m_solid});
    } else {
        for (std::size_t i = 2; i < seen.size(); ++i)
            for (const std::size_t corner : {std::size_t(0), i - 1, i})
                s_vertices.push_back({seen[corner], color, m_coverage.m_solid});
    }
    return true;
}

void DrawPrimitive(unsigned primitive, std::span<const sglVec3f> points) {
    if (s_collector && s_collector->Add(primitive, points)) return;
    LitPrimitiveBatch::Flush();
    glBegin(primitive);
    for (const sglVec3f& point : points)
        glVertex3fv(point.data());
    glEnd();
}
