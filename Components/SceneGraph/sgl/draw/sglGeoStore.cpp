/*
 * Packs the vertices and indices of many meshes into shared buffer objects and draws them from
 * there. `add` looks a mesh up by its digest and, if no valid place is known, has `findPage`
 * choose a page into which the constructor of the place writes. Pages are only appended to: a
 * place that dies just raises the released count of its page. `collect` later deletes emptied
 * pages and marks thinned ones invalid, so that the next `add` of a mesh writes it elsewhere. The
 * page must be bound before `draw`, and work on buffers needs a context of the store's group.
 */
#include "sgl/draw/sglGeoStore.h"

#include "platform/GlContext.h"
#include "sgl/draw/sglEntryPoints.h"

#include <GL/gl.h>
#include <GL/glext.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>

namespace {

/// What the driver has beyond OpenGL 1.1; null where it is older.
struct Functions {
    PFNGLGENBUFFERSPROC genBuffers = nullptr;
    PFNGLDELETEBUFFERSPROC deleteBuffers = nullptr;
    PFNGLBINDBUFFERPROC bindBuffer = nullptr;
    PFNGLBUFFERDATAPROC bufferData = nullptr;
    PFNGLBUFFERSUBDATAPROC bufferSubData = nullptr;
    PFNGLDRAWRANGEELEMENTSPROC drawRangeElements = nullptr;
    PFNGLDRAWRANGEELEMENTSBASEVERTEXPROC drawRangeElementsBaseVertex = nullptr;
    PFNGLMULTIDRAWELEMENTSPROC multiDrawElements = nullptr;

    // All pointers stay null when the version can't be read or is below 1.5, so `genBuffers` alone
    // tells whether there are buffers. A 2.1 context gets everything but the call with a base
    // vertex, and `chooseBase` then answers 0.
    Functions() {
        int major = 0, minor = 0;
        const auto* version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
        if (!version || std::sscanf(version, "%d.%d", &major, &minor) != 2) return;
        if (major == 1 && minor < 5) return;
        load(genBuffers, "glGenBuffers");
        load(deleteBuffers, "glDeleteBuffers");
        load(bindBuffer, "glBindBuffer");
        load(bufferData, "glBufferData");
        load(bufferSubData, "glBufferSubData");
        load(drawRangeElements, "glDrawRangeElements");
        load(multiDrawElements, "glMultiDrawElements");
        if (major > 3 || (major == 3 && minor >= 2))
            load(drawRangeElementsBaseVertex, "glDrawRangeElementsBaseVertex");
    }

    static const Functions& get() {
        // Filled at the first call and kept from then on, so a context must be current by that
        // time.
        static const Functions functions;
        return functions;
    }

private:
    template <typename Function>
    static void load(Function& function, const char* name) {
        function = reinterpret_cast<Function>(platform::glFunction(name));
    }
};

/// How many vertices indices of 16 bits can number.
constexpr std::size_t NARROW_VERTICES = 1 << 16;
/// A closed mesh of triangles has nearly six indices a vertex.
constexpr std::size_t INDICES_PER_VERTEX = 6;

/// Drivers draw faster when indices start at 0, but only what counts from one vertex can be drawn
/// with one call: small meshes share their base up to this number of vertices.
constexpr std::size_t JOINED_VERTICES = 512;

void enableArray(GLenum array, bool wasOn, bool on) {
    if (on && !wasOn) glEnableClientState(array);
    if (wasOn && !on) glDisableClientState(array);
}

} // namespace

sglGeoPage::sglGeoPage(const sglVertexFormat& format, std::size_t maxVertices,
                       std::size_t maxIndices, bool inBuffers)
    : m_format(format), m_maxVertices(maxVertices), m_maxIndices(maxIndices) {
    const std::size_t vertexBytes = maxVertices * format.getSize();
    const std::size_t indexBytes = maxIndices * getIndexSize();
    if (!inBuffers) {
        m_vertexMemory.resize(vertexBytes);
        m_indexMemory.resize(indexBytes);
        return;
    }
    const Functions& gl = Functions::get();
    gl.genBuffers(1, &m_vertexBuffer);
    gl.bindBuffer(GL_ARRAY_BUFFER, m_vertexBuffer);
    // Null data only reserves the space; `write` fills it mesh by mesh.
    gl.bufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertexBytes), nullptr, GL_STATIC_DRAW);
    gl.genBuffers(1, &m_indexBuffer);
    // The array buffer target is enough to fill it and leaves the element array binding alone.
    gl.bindBuffer(GL_ARRAY_BUFFER, m_indexBuffer);
    gl.bufferData(GL_ARRAY_BUFFER, GLsizeiptr(indexBytes), nullptr, GL_STATIC_DRAW);
}

void sglGeoPage::deleteBuffers() {
    // Places share ownership of their page and can outlive its buffers; this makes them report
    // themselves invalid and keeps new meshes out.
    m_valid = false;
    if (!m_vertexBuffer) return;
    Functions::get().deleteBuffers(1, &m_vertexBuffer);
    Functions::get().deleteBuffers(1, &m_indexBuffer);
}

std::size_t sglGeoPage::getIndexSize() const {
    // Goes by capacity, not by what is written so far, so the width never changes within a page.
    // With 65536 vertices the highest index is 65535, which still fits 16 bits.
    return m_maxVertices <= NARROW_VERTICES ? sizeof(std::uint16_t) : sizeof(std::uint32_t);
}

bool sglGeoPage::hasRoomFor(const sglGeoMesh& mesh) const {
    return m_valid && m_format == mesh.format &&
           m_numVertices + mesh.numVertices <= m_maxVertices &&
           m_numIndices + mesh.indices.size() <= m_maxIndices;
}

std::size_t sglGeoPage::chooseBase(const sglGeoMesh& mesh) {
    // glMultiDrawElements takes no base vertex, so meshes with lengths count from the start of the
    // page.
    if (!Functions::get().drawRangeElementsBaseVertex || !mesh.lengths.empty()) return 0;
    // Say 600 vertices are written and the base is 0. A mesh of 100 would end at 700, beyond 0 +
    // 512, so the base moves to 600. The next one of 300 ends at 1000, within 600 + 512, and keeps
    // that base, so one call can draw both.
    if (m_numVertices + mesh.numVertices > m_baseVertex + JOINED_VERTICES)
        m_baseVertex = m_numVertices;
    return m_baseVertex;
}

// Appends at the current counts. They move on only at the end, because the offsets and the shift
// of the indices need the old values.
void sglGeoPage::write(const sglGeoMesh& mesh, std::size_t baseVertex) {
    write(m_vertexBuffer, m_vertexMemory, m_numVertices * m_format.getSize(), mesh.vertices.data(),
          mesh.vertices.size());

    const std::size_t offset = m_numIndices * getIndexSize();
    if (getIndexSize() == sizeof(std::uint16_t)) {
        std::vector<std::uint16_t> indices(mesh.indices.size());
        // Indices of a mesh start at 0 and must be shifted to where its vertices lie: with 700
        // vertices written and base 600, index 5 becomes 105.
        std::transform(
            mesh.indices.begin(), mesh.indices.end(), indices.begin(),
            [&](std::uint32_t i) { return std::uint16_t(i + m_numVertices - baseVertex); });
        write(m_indexBuffer, m_indexMemory, offset, indices.data(),
              indices.size() * sizeof(indices[0]));
    } else {
        // A page with wide indices is made for a single mesh that starts at vertex 0, so nothing
        // has to be shifted.
        write(m_indexBuffer, m_indexMemory, offset, mesh.indices.data(),
              mesh.indices.size() * sizeof(mesh.indices[0]));
    }
    m_numVertices += mesh.numVertices;
    m_numIndices += mesh.indices.size();
}

void sglGeoPage::write(unsigned buffer, std::vector<std::byte>& memory, std::size_t offset,
                       const void* data, std::size_t size) {
    if (!size) return;
    if (!buffer) {
        std::memcpy(memory.data() + offset, data, size);
        return;
    }
    Functions::get().bindBuffer(GL_ARRAY_BUFFER, buffer);
    Functions::get().bufferSubData(GL_ARRAY_BUFFER, GLintptr(offset), GLsizeiptr(size), data);
}

void sglGeoPage::bind(const sglVertexFormat& former) const {
    if (const auto bindBuffer = Functions::get().bindBuffer) {
        // A page in memory binds 0 here; otherwise its addresses would be taken for offsets into
        // the buffer bound before.
        bindBuffer(GL_ARRAY_BUFFER, m_vertexBuffer);
        bindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_indexBuffer);
    }
    // Null with a buffer bound: pointers are then places in the buffer.
    const std::byte* place = m_vertexMemory.data();
    const auto size = GLsizei(m_format.getSize());

    // Vertices are interleaved as position, normal, color and texture coordinates, with `size` as
    // the stride. `place` moves on only past fields that the format has: with normals and colors
    // of 4 bytes these lie at 12 and 24, and texture coordinates start at 28.
    glVertexPointer(3, GL_FLOAT, size, place);
    place += 3 * sizeof(float);

    enableArray(GL_NORMAL_ARRAY, former.normals, m_format.normals);
    if (m_format.normals) {
        glNormalPointer(GL_FLOAT, size, place);
        place += 3 * sizeof(float);
    }

    enableArray(GL_COLOR_ARRAY, former.colorType, m_format.colorType);
    if (m_format.colorType) {
        glColorPointer(4, m_format.colorType, size, place);
        place += m_format.colorType == GL_FLOAT ? 4 * sizeof(float) : 4;
    }

    for (int unit = 0; unit < sglVertexFormat::MAX_TEXTURE_UNITS; ++unit) {
        const int components = m_format.texCoordSizes[unit];
        // A unit that only the former format used is still visited, to switch its array off.
        if (!components && !former.texCoordSizes[unit]) continue;
        if (sgl::glClientActiveTexture) sgl::glClientActiveTexture(GL_TEXTURE0 + unit);
        enableArray(GL_TEXTURE_COORD_ARRAY, former.texCoordSizes[unit], components);
        if (components) glTexCoordPointer(components, GL_FLOAT, size, place);
        place += components * sizeof(float);
    }
}

// Members are initialized in the order of their declaration, so `firstIndex` and `firstVertex`
// take the page's counts before `write` moves them on.
sglGeoPlace::sglGeoPlace(const std::shared_ptr<sglGeoPage>& page, const sglGeoMesh& mesh)
    : page(page),
      mode(mesh.mode),
      firstIndex(page->m_numIndices),
      numIndices(mesh.indices.size()),
      firstVertex(page->m_numVertices),
      baseVertex(page->chooseBase(mesh)),
      numVertices(mesh.numVertices),
      lengths(mesh.lengths) {
    page->write(mesh, baseVertex);
    const std::byte* start = page->m_indexMemory.data() + firstIndex * page->getIndexSize();
    // With 16-bit indices and lengths of 4 and 6, the second strip starts 8 bytes after the first.
    for (const std::int32_t length : lengths) {
        starts.push_back(start);
        start += length * page->getIndexSize();
    }
}

bool sglGeoPlace::isFollowedBy(const sglGeoPlace& other, const sglGeoExtent& between) const {
    // One call has one mode, one base and one unbroken run of indices. After a place with 300
    // indices and 100 vertices at 0, and 60 indices and 20 vertices between, the other must start
    // at index 360 and vertex 120.
    return page == other.page && mode == other.mode && baseVertex == other.baseVertex &&
           lengths.empty() && other.lengths.empty() &&
           firstIndex + numIndices + between.numIndices == other.firstIndex &&
           firstVertex + numVertices + between.numVertices == other.firstVertex;
}

void sglGeoPlace::draw(const sglGeoExtent& behind) const {
    const Functions& gl = Functions::get();
    const std::size_t indexSize = page->getIndexSize();
    const GLenum type = indexSize == sizeof(std::uint16_t) ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
    // `behind` plays no part here, since `isFollowedBy` refuses places with lengths.
    if (!lengths.empty()) {
        if (gl.multiDrawElements) {
            gl.multiDrawElements(mode, lengths.data(), type, starts.data(), GLsizei(starts.size()));
            return;
        }
        for (std::size_t i = 0; i < lengths.size(); ++i)
            glDrawElements(mode, lengths[i], type, starts[i]);
        return;
    }

    const auto count = GLsizei(numIndices + behind.numIndices);
    const std::byte* start = page->m_indexMemory.data() + firstIndex * indexSize;
    // The range counts from the base and includes its last vertex: 300 vertices at 700 with base
    // 600 give 100 to 399.
    const auto first = GLuint(firstVertex - baseVertex);
    const auto last = GLuint(first + numVertices + behind.numVertices - 1);
    // `chooseBase` gives a base other than 0 only where the driver has this call, so the pointer
    // needs no test.
    if (baseVertex)
        gl.drawRangeElementsBaseVertex(mode, first, last, count, type, start, GLint(baseVertex));
    else if (gl.drawRangeElements)
        gl.drawRangeElements(mode, first, last, count, type, start);
    else
        glDrawElements(mode, count, type, start);
}

sglGeoStore& sglGeoStore::getCurrent() {
    static std::map<int, sglGeoStore> stores;
    // Being static, it registers the callback just once, after the map that the callback uses.
    static const int listener = platform::glWhenGroupGoes([](int group) {
        const auto found = stores.find(group);
        if (found == stores.end()) return;
        found->second.deleteBuffers();
        stores.erase(found);
    });
    static_cast<void>(listener);

    const platform::GlContext* const context = platform::GlContext::current();
    const auto [place, isNew] = stores.try_emplace(context ? context->group() : 0);
    // Settled once, when the store is new; without a known context the driver isn't even asked.
    if (isNew) place->second.m_hasBuffers = context && Functions::get().genBuffers;
    return place->second;
}

std::shared_ptr<const sglGeoPlace> sglGeoStore::add(const sglGeoMesh& mesh, bool lasting) {
    if (mesh.indices.empty()) return nullptr;
    if (!lasting || !m_hasBuffers) {
        // The page fits this mesh exactly and belongs to the place alone, so its memory goes with
        // the place.
        const auto page =
            std::make_shared<sglGeoPage>(mesh.format, mesh.numVertices, mesh.indices.size(), false);
        return std::make_shared<sglGeoPlace>(page, mesh);
    }
    // The table holds places weakly and keeps no geometry alive. A new digest makes an empty
    // entry, whose `lock` gives null just as for a place that died.
    std::weak_ptr<const sglGeoPlace>& known = m_places[mesh.getDigest()];
    auto place = known.lock();
    if (!place || !place->isValid()) {
        place = std::make_shared<sglGeoPlace>(findPage(mesh), mesh);
        known = place;
    }
    return place;
}

std::shared_ptr<sglGeoPage> sglGeoStore::findPage(const sglGeoMesh& mesh) {
    // A large mesh has a page of its own.
    const bool shares = mesh.numVertices <= NARROW_VERTICES / 2;
    if (shares) {
        const auto open = std::find_if(m_pages.rbegin(), m_pages.rend(),
                                       [&](const auto& page) { return page->hasRoomFor(mesh); });
        if (open != m_pages.rend()) return *open;
    }
    // A mesh of 40000 vertices is above 32768 and gets a page of just its size, full at once. A
    // shared page takes 65536 vertices and 393216 indices, or more indices if its first mesh needs
    // them.
    const std::size_t numVertices = shares ? NARROW_VERTICES : mesh.numVertices;
    const std::size_t numIndices = shares ? NARROW_VERTICES * INDICES_PER_VERTEX : 0;
    return m_pages.emplace_back(std::make_shared<sglGeoPage>(
        mesh.format, numVertices, std::max(mesh.indices.size(), numIndices), true));
}

void sglGeoStore::collect() {
    std::size_t numReleased = 0;
    for (const auto& page : m_pages)
        numReleased += page->m_numReleased;
    // Counts of released vertices only grow, so an equal sum means that nothing was released since
    // the last look.
    if (numReleased == m_numReleased) return;

    std::erase_if(m_places, [](const auto& place) { return place.second.expired(); });
    std::erase_if(m_pages, [&](const auto& page) {
        const std::size_t released = page->m_numReleased;
        if (released == page->m_numVertices) {
            page->deleteBuffers();
            // The sum must cover just the pages that remain. If one page released 1000 of 1000 and
            // another 200 of 5000, 1200 becomes 200, against which the next call compares.
            numReleased -= released;
            return true;
        }
        // What is left of a page that emptied by half moves to others.
        if (2 * released > page->m_maxVertices) page->m_valid = false;
        // An invalid page stays listed until its last places are gone. One for 65536 vertices gets
        // there with 32769 released.
        return false;
    });
    m_numReleased = numReleased;
}

void sglGeoStore::deleteBuffers() {
    for (const auto& page : m_pages)
        page->deleteBuffers();
    m_pages.clear();
}
