/*
 * Draws geometry sets from places in shared pages and joins neighbours into one call. A set keeps
 * a list of slices, told apart by store, stamps and wholeness; drawSet finds the fitting one or
 * builds it, and drawPlace lets its place wait until flush. Client arrays are saved by begin at
 * first need and restored by release, so OpenGL's state may change only after a flush, and foreign
 * drawing needs a release.
 */
#include "sgl/sglGeoDrawer.h"

#include "sgl/sglCapabilities.h"
#include "sgl/sglEntryPoints.h"
#include "sgl/sglGeoSet.h"
#include "sgl/sglGeoStore.h"

#include <GL/gl.h>

namespace {

/// Geometry that was drawn so often without a change is worth a place in buffers.
constexpr unsigned SETTLED_DRAWS = 4;

/// Strips and polygons are drawn as such where one sees the difference.
bool mustStayWhole(unsigned mode) {
    // Separate lines would start the stipple pattern anew at each segment.
    if (mode == GL_LINE_STRIP) return glIsEnabled(GL_LINE_STIPPLE);
    if (mode != GL_POLYGON) return false;
    // In line or point mode the inner edges of a split polygon would show.
    GLint styles[2] = {GL_FILL, GL_FILL};
    glGetIntegerv(GL_POLYGON_MODE, styles);
    return styles[0] != GL_FILL || styles[1] != GL_FILL;
}

bool isValid(const sglGeoSlice& slice) { return !slice.place || slice.place->isValid(); }

} // namespace

sglGeoDrawer::sglGeoDrawer() : m_store(sglGeoStore::getCurrent()) { m_store.collect(); }

void sglGeoDrawer::drawAlone(sglDrawable& drawable, const sglTexCoordList& texCoords) {
    auto& set = static_cast<sglGeoSet&>(drawable);
    sglGeoDrawer drawer;
    for (std::size_t i = 0; i < set.getNumStateSets(); ++i)
        if (&set.getStateSet(i)->getTexCoords() == &texCoords)
            return drawer.drawSet(set, *set.getStateSet(i));
    if (texCoords.empty()) return drawer.drawSet(set, sglStateSet(0));

    // Nothing tells when somebody else's texture coordinates change.
    const sglGeoMesh mesh(set, texCoords, mustStayWhole(set.getPrimitiveMode()));
    const auto place = drawer.m_store.add(mesh, false);
    drawer.drawPlace(set, place.get());
    // The place is destroyed before the drawer, so it must be drawn here and not by the drawer's
    // destructor.
    drawer.release();
}

void sglGeoDrawer::draw(sglDrawable& drawable, const sglStateSet& stateSet) {
    if (drawable.drawsFromBuffers()) {
        drawSet(static_cast<sglGeoSet&>(drawable), stateSet);
    } else {
        release();
        drawable.draw(stateSet.getTexCoords());
    }
}

void sglGeoDrawer::drawSet(sglGeoSet& set, const sglStateSet& stateSet) {
    const sglGeoSlice::Source source{&m_store, set.getGeometryStamp(), stateSet.getTexCoordStamp(),
                                     mustStayWhole(set.getPrimitiveMode())};
    for (sglGeoSlice* slice = set.m_slices.get(); slice; slice = slice->next.get()) {
        if (slice->source != source || !isValid(*slice)) continue;
        // A slice that isn't lasting is drawn when it is built and three more times; at the next
        // draw the count reaches 4 and the set moves to a new slice below.
        if (slice->numDraws < SETTLED_DRAWS) ++slice->numDraws;
        if (slice->lasting || slice->numDraws < SETTLED_DRAWS)
            return drawPlace(set, slice->place.get());
    }

    // What is waiting may be among the slices that go now.
    flush();
    auto slice = std::make_unique<sglGeoSlice>();
    slice->source = source;
    slice->lasting = !dropOldSlices(set);
    begin();
    slice->place =
        m_store.add(sglGeoMesh(set, stateSet.getTexCoords(), source.whole), slice->lasting);
    slice->next = std::move(set.m_slices);
    set.m_slices = std::move(slice);
    drawPlace(set, set.m_slices->place.get());
}

// Unlinks slices that are out of date and those about to be replaced by lasting ones. The result
// is true if geometry changed before its slice had settled, which keeps the new slice from being a
// lasting one.
bool sglGeoDrawer::dropOldSlices(sglGeoSet& set) {
    bool restless = false;
    for (std::unique_ptr<sglGeoSlice>* link = &set.m_slices; *link;) {
        sglGeoSlice& slice = **link;
        const bool changed = slice.source.geometryStamp != set.getGeometryStamp();
        const bool settled = slice.numDraws == SETTLED_DRAWS;
        restless |= changed && !settled;
        if (changed || !isValid(slice) || (settled && !slice.lasting))
            *link = std::move(slice.next);
        else
            link = &slice.next;
    }
    return restless;
}

void sglGeoDrawer::drawPlace(const sglGeoSet& set, const sglGeoPlace* place) {
    if (!place) return;
    Overall overall;
    if (set.getColorBinding() == SGL_OVERALL) overall.color = set.getColors().getColor(0);
    if (set.getNormalBinding() == SGL_OVERALL) overall.normal = set.getNormals().getNormal(0);

    // The current colour and normal hold for a whole call, so sets can share one only if both
    // agree. With 12 indices waiting and 6 more right behind them, m_more grows to 6 and flush
    // draws 18.
    if (m_waiting && overall == m_overall && m_waiting->isFollowedBy(*place, m_more)) {
        m_more.numIndices += place->numIndices;
        m_more.numVertices += place->numVertices;
        return;
    }
    flush();
    m_waiting = place;
    m_overall = overall;
}

void sglGeoDrawer::begin() {
    if (m_begun) return;
    m_begun = true;
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glEnableClientState(GL_VERTEX_ARRAY);
    glDisableClientState(GL_NORMAL_ARRAY);
    glDisableClientState(GL_COLOR_ARRAY);
    // Counting down leaves unit 0 as the active one.
    for (int unit = sgl::s_num_texture_units; unit-- > 0;) {
        if (sgl::glClientActiveTexture) sgl::glClientActiveTexture(GL_TEXTURE0 + unit);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    }
}

void sglGeoDrawer::flush() {
    if (!m_waiting) return;
    begin();
    if (m_page != m_waiting->page) {
        // After begin just the vertex array is on, which is what a default format describes.
        m_waiting->page->bind(m_page ? m_page->getFormat() : sglVertexFormat());
        m_page = m_waiting->page;
    }
    if (m_overall.color) glColor4fv(m_overall.color->data());
    if (m_overall.normal) glNormal3fv(m_overall.normal->data());
    m_waiting->draw(m_more);
    m_waiting = nullptr;
    m_more = {};
}

void sglGeoDrawer::release() {
    flush();
    if (!m_begun) return;
    m_begun = false;
    // The restored client state no longer fits the page, so the next flush has to bind again.
    m_page.reset();
    glPopClientAttrib();
}
