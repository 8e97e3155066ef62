/*
 * Holds one line of text as glyph outlines in em units and draws it either as polygons or, at
 * small sizes, by its coverage of pixels. SetText and SetGlyphs replace the line and its bound
 * together and drop the coverages, which were made from the old line. DrawSmooth chooses the way:
 * where the current coordinates have a pixel grid and the size suits, GetCoverage finds or makes
 * what is drawn; otherwise DrawFilled draws the triangles. Drawing needs a current OpenGL context.
 */
#include "engine/annotations/labels/LitVectorText.h"

#include "engine/annotations/labels/LitPixelGrid.h"
#include "engine/annotations/labels/LitTextCoverage.h"
#include "engine/annotations/lines/LitPrimitiveBatch.h"

#include <algorithm>

#include <GL/gl.h>

namespace {

// A text that is drawn in turn at four sizes finds none of them here and calls
// LitTextCoverage::Get each time.
constexpr std::size_t KEPT_COVERAGES = 3;

// The shared line for "no text": with it m_line is never null, so IsEmpty and GetAdvance need no
// check.
const std::shared_ptr<const LitGlyphLine>& GetEmptyLine() {
    static const auto line = std::make_shared<const LitGlyphLine>();
    return line;
}

// The scale is set before the glyphs' translations, so that their positions count in em units as
// their shapes do. `draw` finds the vertex array enabled and has only to set its pointer.
template <class Draw>
void DrawGlyphs(const LitGlyphLine& line, float em, bool flip, Draw draw) {
    glPushMatrix();
    glScalef(em, flip ? -em : em, 1);
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glEnableClientState(GL_VERTEX_ARRAY);
    for (const VectorGlyph& glyph : line.m_glyphs) {
        glPushMatrix();
        glTranslatef(glyph.m_position.x, glyph.m_position.y, 0);
        draw(*glyph.m_shape);
        glPopMatrix();
    }
    glPopClientAttrib();
    glPopMatrix();
}

void DrawGlyphPoints(GLenum mode, const std::vector<sglVec2f>& points) {
    if (points.empty()) return;
    glVertexPointer(2, GL_FLOAT, 0, points.data());
    glDrawArrays(mode, 0, GLsizei(points.size()));
}

} // namespace

CLitVectorText::CLitVectorText(CLitVectorFontServer* server)
    : m_pFontServer(server), m_line(GetEmptyLine()) {}

CLitVectorText::~CLitVectorText() = default;

void CLitVectorText::Clear() {
    m_line = GetEmptyLine();
    m_bound = CLitBBox(true);
    m_coverages.clear();
}

void CLitVectorText::SetText(const QString& text, const CLitLogFont& font) {
    SetGlyphs(m_pFontServer ? m_pFontServer->GetGlyphs(text, font) : GetEmptyLine());
}

// The line must not be null. Clear has to drop the coverages, since Serves compares only the size
// and the context and would accept one of the old text.
void CLitVectorText::SetGlyphs(const std::shared_ptr<const LitGlyphLine>& line) {
    Clear();
    m_line = line;
    if (IsEmpty()) return;
    for (const VectorGlyph& glyph : m_line->m_glyphs) {
        const QRectF box =
            glyph.m_shape->m_blackBox.translated(glyph.m_position.x, glyph.m_position.y);
        m_bound.ExtendBy2D(float(box.left()), float(box.top()));
        m_bound.ExtendBy2D(float(box.right()), float(box.bottom()));
    }
    // The pen's end counts too: ink up to 2.1 em with an advance of 2.4 gives a bound that reaches
    // 2.4.
    m_bound.ExtendBy2D(m_line->m_fAdvance, 0);
}

CLitBBox CLitVectorText::GetScaledBound(float size) const {
    if (m_bound.isEmpty()) return m_bound;
    return {m_bound.min * GetEmSize(size), m_bound.max * GetEmSize(size), true};
}

void CLitVectorText::DrawFilled(float size, bool flip) const {
    DrawGlyphs(*m_line, GetEmSize(size), flip, [](const LitGlyphShape& shape) {
        DrawGlyphPoints(GL_TRIANGLES, shape.m_triangles);
    });
}

void CLitVectorText::DrawOutline(float size) const {
    DrawGlyphs(*m_line, GetEmSize(size), true, [](const LitGlyphShape& shape) {
        for (const std::vector<sglVec2f>& outline : shape.m_outlines)
            DrawGlyphPoints(GL_LINE_LOOP, outline);
    });
}

void CLitVectorText::DrawSmooth(float size, bool flip, float scale, const sglVec4f& color) const {
    if (IsEmpty()) return;
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_ENABLE_BIT | GL_POLYGON_BIT | GL_CURRENT_BIT);
    glEnable(GL_BLEND);
    // A flip mirrors the triangles and so reverses their winding; culling could drop them.
    glDisable(GL_CULL_FACE);
    glDisable(GL_POLYGON_SMOOTH);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    // With colours that are multiplied by their opacity, a transparent target gets the right alpha.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    // Orange (1, 0.5, 0) at opacity 0.5 becomes (0.5, 0.25, 0, 0.5).
    glColor4f(color.x * color.w, color.y * color.w, color.z * color.w, color.w);

    const float em = GetEmSize(size * scale);
    const std::optional<LitPixelGrid> grid = LitPixelGrid::Find(em, flip);
    // An em of 10 units with pixels of 0.5 units is 20 pixels long. The 0 without a grid is never
    // used.
    const float emPixels = grid ? em / grid->GetPixelLength() : 0;
    if (grid && LitTextCoverage::Suits(m_bound, emPixels)) {
        // Of a long text, or of many labels, most may lie outside.
        if (grid->Shows(LitTextCoverage::GetArea(m_bound, emPixels))) {
            glPushMatrix();
            grid->MultiplyMatrix();
            GetCoverage(emPixels).Draw();
            glPopMatrix();
        }
    } else {
        LitPrimitiveBatch::Flush();
        DrawFilled(size * scale, flip);
    }
    glPopAttrib();
}

// The reference holds only until the next call or Clear, either of which may drop the coverage.
const LitTextCoverage& CLitVectorText::GetCoverage(float emPixels) const {
    const auto kept = std::ranges::find_if(
        m_coverages, [&](const auto& coverage) { return coverage->Serves(emPixels); });
    if (kept != m_coverages.end()) return **kept;
    // Retired ones go first, so that they don't cost a usable one its place.
    std::erase_if(m_coverages, [](const auto& coverage) { return coverage->IsRetired(); });
    // The last is the one made longest ago, even if it was used just now: a hit doesn't move a
    // coverage to the front.
    if (m_coverages.size() == KEPT_COVERAGES) m_coverages.pop_back();
    m_coverages.insert(m_coverages.begin(), LitTextCoverage::Get(m_line, m_bound, emPixels));
    return *m_coverages.front();
}
