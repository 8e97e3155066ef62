/*
 * Shows a text as quads that are kept in m_quads and drawn in immediate mode. Setters that change
 * the geometry go through rebuild(), which lets the font learn the characters, builds the quads
 * and marks the bound dirty. Bound, width, probing and statistics all read these same quads. The
 * font may be shared, so drawing first checks by its stamp whether another text has moved the
 * glyphs.
 */
#include "sgl/text/sglTexturedTextSet.h"

#include "sgl/draw/sglProbe.h"
#include "sgl/draw/sglRenderStats.h"
#include "sgl/state/sglTransparency.h"
#include "sgl/texture/sglTexture2D.h"

#include <algorithm>
#include <ostream>

sglTexturedTextSet::sglTexturedTextSet(sglRef<sglTextureFont> font) {
    // A list would keep places in the atlas, which move when the font grows.
    setDisplayListEnabled(false);
    setDrawFunction([](sglDrawable& self, const sglTexCoordList&) {
        static_cast<sglTexturedTextSet&>(self).drawQuads();
    });
    setFont(std::move(font));
}

// The atlas object stays the same while the font grows, so the statelets need setting only here.
void sglTexturedTextSet::setFont(sglRef<sglTextureFont> font) {
    m_font = std::move(font);
    sglStateletList::Statelets statelets{sglMake<sglTransparency>(true)};
    if (m_font) statelets.emplace_back(m_font->getAtlas());
    setStatelets(0, std::move(statelets));
    rebuild();
}

void sglTexturedTextSet::setText(const std::string& text) {
    if (text == m_text) return;
    m_text = text;
    rebuild();
}

void sglTexturedTextSet::setHeight(float height) {
    m_height = height;
    rebuild();
}

void sglTexturedTextSet::setVertical(bool on) {
    // The new value is stored before the comparison, so rebuild() already sees it.
    if (std::exchange(m_vertical, on) != on) rebuild();
}

void sglTexturedTextSet::setPosition(const sglVec3f& position) {
    if (std::exchange(m_position, position) != position) rebuild();
}

// Starts at the position, so an empty text has width 0; a vertical one is as wide as its widest
// character.
float sglTexturedTextSet::getWidth() const {
    float right = m_position.x;
    for (const sglVec3f& vertex : m_quads.vertices)
        right = std::max(right, vertex.x);
    return right - m_position.x;
}

void sglTexturedTextSet::rebuild() {
    m_quads = {};
    if (m_font) {
        // Has to come before the quads are built and the stamp is read, as it can move every
        // glyph.
        m_font->addCharacters(m_text);
        m_quads = m_font->buildQuads(m_text, m_height, m_position, m_vertical);
        m_fontStamp = m_font->getStamp();
    }
    setDirty(SGL_DIRTY_BOUND);
}

void sglTexturedTextSet::computeBound() {
    m_bound.setEmpty();
    for (const sglVec3f& vertex : m_quads.vertices)
        m_bound.expandByPoint(vertex);
    clearBoundDirty();
}

void sglTexturedTextSet::drawQuads() {
    if (m_quads.vertices.empty()) return;
    // Only texture coordinates change here: the font keeps the glyphs it has and their widths, so
    // the corners and the bound stay valid. m_font can't be null, because without a font there are
    // no vertices.
    if (m_fontStamp != m_font->getStamp()) {
        m_quads = m_font->buildQuads(m_text, m_height, m_position, m_vertical);
        m_fontStamp = m_font->getStamp();
    }
    glNormal3f(0, 0, 1);
    glColor4f(m_color.x, m_color.y, m_color.z, m_color.w);
    glBegin(GL_QUADS);
    for (std::size_t i = 0; i < m_quads.vertices.size(); ++i) {
        glTexCoord2f(m_quads.texCoords[i].x, m_quads.texCoords[i].y);
        glVertex3f(m_quads.vertices[i].x, m_quads.vertices[i].y, m_quads.vertices[i].z);
    }
    glEnd();
}

template <typename T>
int sglTexturedTextSet::probeQuads(sglProbeTemplate<T>& probe) {
    int hit = 0;
    const auto corner = [this](std::size_t i) { return sglVec3<T>(m_quads.vertices[i]); };
    // Each quad is split along the diagonal from its first to its third corner: the second one
    // gives the triangles 4, 5, 6 and 4, 6, 7.
    for (std::size_t i = 0; i < m_quads.vertices.size(); i += 4) {
        probe.intersectTriangle(probe.segment, corner(i), corner(i + 1), corner(i + 2), hit);
        probe.intersectTriangle(probe.segment, corner(i), corner(i + 2), corner(i + 3), hit);
    }
    return hit;
}

int sglTexturedTextSet::probe(sglProbeTemplate<double>& probe) { return probeQuads(probe); }
int sglTexturedTextSet::probe(sglProbeTemplate<float>& probe) { return probeQuads(probe); }

void sglTexturedTextSet::accumulateStatistics(sglRenderStats& stats) const {
    constexpr std::size_t QUADS_ROW = 4;
    // Three visible characters have 12 vertices and count as 3 quads and 6 triangles.
    const auto quads = float(m_quads.vertices.size()) / 4;
    sglRenderStats::Geometry& row = stats.geometry[QUADS_ROW];
    row.sets += 1;
    row.primitives += quads;
    row.vertices += 4 * quads;
    row.triangles += 2 * quads;
}

void sglTexturedTextSet::print(std::ostream& stream, const std::string& indent) const {
    sglDrawable::print(stream, indent);
    stream << indent << "text        = '" << m_text << "'\n"
           << indent << "height      = " << m_height << '\n'
           << indent << "orientation = " << (m_vertical ? "vertical" : "horizontal") << '\n'
           << indent << "color       = (" << m_color.x << ", " << m_color.y << ", " << m_color.z
           << ", " << m_color.w << ')' << std::endl;
}
