#include "sgl/draw/sglGeoDrawer.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/draw/sglEntryPoints.h"
#include "sgl/draw/sglGeoStore.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/state/sglMaterial.h"

#include <GL/gl.h>

#include <algorithm>
#include <atomic>
#include <future>
#include <thread>

namespace {

/// Geometry that was drawn so often without a change is worth a place in buffers.
constexpr unsigned SETTLED_DRAWS = 4;

/// A software driver works out vertices on the thread that draws and fills pixels on its others,
/// but begins with that only when it is told to. Told after so many indices, it does both at once.
/// Batches grow in long passes, since each has its cost, up to a limit: it keeps what it has worked
/// out until the pixels are filled.
constexpr std::size_t INDICES_PER_BATCH = 50'000;
constexpr std::size_t MOST_INDICES_PER_BATCH = 300'000;

/// Corners that are prepared at a time, and that are worth a thread.
constexpr std::size_t PREPARED_CORNERS = 2'000'000;
constexpr std::size_t THREAD_CORNERS = 20'000;

/// Calls work(i) for each i below `count`, on this thread and others.
template <typename Work>
void shareOut(std::size_t count, std::size_t numThreads, Work work) {
    std::atomic<std::size_t> next = 0;
    const auto run = [&] {
        for (std::size_t i = next++; i < count; i = next++)
            work(i);
    };
    std::vector<std::future<void>> others;
    for (std::size_t i = 1; i < numThreads; ++i)
        others.push_back(std::async(std::launch::async | std::launch::deferred, run));
    run();
    for (auto& other : others)
        other.get();
}

/// Strips and polygons are drawn as such where one sees the difference.
bool mustStayWhole(unsigned mode) {
    if (mode == GL_LINE_STRIP) return glIsEnabled(GL_LINE_STIPPLE);
    if (mode != GL_POLYGON) return false;
    GLint styles[2] = {GL_FILL, GL_FILL};
    glGetIntegerv(GL_POLYGON_MODE, styles);
    return styles[0] != GL_FILL || styles[1] != GL_FILL;
}

/// Surfaces that are drawn as lines have the line colour of their material.
bool showsColors(unsigned mode) {
    return !sglMaterial::lineColorMode || mode == GL_POINTS || mode == GL_LINES ||
           mode == GL_LINE_STRIP;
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

bool sglGeoDrawer::needsPreparing(const sglDrawable& drawable) {
    if (!drawable.drawsFromBuffers()) return false;
    const auto& set = static_cast<const sglGeoSet&>(drawable);
    // How the others are drawn depends on the state that they will meet.
    return !set.m_slices && set.getPrimitiveMode() != GL_LINE_STRIP &&
           set.getPrimitiveMode() != GL_POLYGON;
}

void sglGeoDrawer::prepare(const std::vector<Coming>& coming) {
    struct Job {
        sglGeoSet* set;
        const sglStateSet* stateSet;
        std::optional<sglGeoMesh> mesh;
    };
    std::vector<Job> jobs;
    std::size_t corners = 0;
    for (const auto& [drawable, stateSet] : coming) {
        if (corners > PREPARED_CORNERS) break;
        // A set may come several times.
        if (!needsPreparing(*drawable)) continue;
        auto* const set = static_cast<sglGeoSet*>(drawable);
        set->m_slices = std::make_unique<sglGeoSlice>();
        jobs.push_back({set, stateSet, {}});
        const sglGeoTopology topology = set->getTopology();
        if (set->isComplete(topology)) corners += set->countCorners(topology);
    }
    const std::size_t numThreads = std::min<std::size_t>(
        {std::thread::hardware_concurrency(), jobs.size(), corners / THREAD_CORNERS});
    shareOut(jobs.size(), numThreads, [&](std::size_t i) {
        jobs[i].mesh.emplace(*jobs[i].set, jobs[i].stateSet->getTexCoords(), false);
    });

    flush();
    begin();
    for (const Job& job : jobs) {
        sglGeoSlice& slice = *job.set->m_slices;
        slice.place = m_store.add(*job.mesh, true);
        slice.source = {&m_store, job.set->getGeometryStamp(), job.stateSet->getTexCoordStamp()};
    }
}

void sglGeoDrawer::drawSet(sglGeoSet& set, const sglStateSet& stateSet) {
    const sglGeoSlice::Source source{&m_store, set.getGeometryStamp(), stateSet.getTexCoordStamp(),
                                     mustStayWhole(set.getPrimitiveMode())};
    for (sglGeoSlice* slice = set.m_slices.get(); slice; slice = slice->next.get()) {
        if (slice->source != source || !isValid(*slice)) continue;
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
    if (set.getColorBinding() == SGL_OVERALL && showsColors(set.getPrimitiveMode()))
        overall.color = set.getColors().getColor(0);
    if (set.getNormalBinding() == SGL_OVERALL) overall.normal = set.getNormals().getNormal(0);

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
    for (int unit = sgl::s_num_texture_units; unit-- > 0;) {
        if (sgl::glClientActiveTexture) sgl::glClientActiveTexture(GL_TEXTURE0 + unit);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    }
}

void sglGeoDrawer::flush() {
    if (!m_waiting) return;
    begin();
    if (m_page != m_waiting->page) {
        m_waiting->page->bind(m_page ? m_page->getFormat() : sglVertexFormat());
        m_page = m_waiting->page;
    }
    if (m_overall.color) glColor4fv(m_overall.color->data());
    if (m_overall.normal) glNormal3fv(m_overall.normal->data());
    const bool hides = m_page->getFormat().colorType && !showsColors(m_waiting->mode);
    if (hides) glDisableClientState(GL_COLOR_ARRAY);
    m_waiting->draw(m_more);
    if (hides) glEnableClientState(GL_COLOR_ARRAY);
    m_numIndices += m_waiting->numIndices + m_more.numIndices;
    const std::size_t batch = std::min(m_numBegun / 8 + INDICES_PER_BATCH, MOST_INDICES_PER_BATCH);
    if (sgl::s_software_driver && m_numIndices >= m_numBegun + batch) {
        glFlush();
        m_numBegun = m_numIndices;
    }
    m_waiting = nullptr;
    m_more = {};
}

void sglGeoDrawer::release() {
    flush();
    if (!m_begun) return;
    m_begun = false;
    m_page.reset();
    glPopClientAttrib();
}
