/*
 * Holds the arrays of a geometry set and works out its bound, its statistics and its ray hits from
 * them. Setters store an array and mark as dirty what depends on it. The readers ask the virtual
 * getTopology how corners map to primitives and vertices, and check that the arrays they follow
 * are usable before they walk them. Triangles for probing are built at need and kept until the
 * geometry stamp changes. The array setters of the strip and index subclasses also lie here, since
 * they all go through setIndexArray.
 */
#include "sgl/geosets/sglGeoSet.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/draw/sglGeoDrawer.h"
#include "sgl/draw/sglGeoStore.h"
#include "sgl/geosets/sglGeoStripSet.h"
#include "sgl/geosets/sglIndexedGeoStripSet.h"
#include "sgl/geosets/sglMonoIndexedGeoStripSet.h"
#include "sgl/geosets/sglTriangleBlocks.h"

#include <GL/gl.h>

namespace {

// Null means that this kind of set has no such array, which is no obstacle. Missing is an array
// that the set needs but that isn't usable.
bool isMissing(const sglIndexPtr* indices) { return indices && !indices->isUsable(); }

} // namespace

// m_multiTexture is const, so a later change of s_num_texture_units doesn't reach sets that
// already exist.
sglGeoSet::sglGeoSet() : m_multiTexture(sgl::s_num_texture_units > 1) {
    setDrawFunction(&sglGeoDrawer::drawAlone);
}

// Defined here because the header only declares sglGeoSlice and sglTriangleBlocks, and unique_ptr
// needs their full types to delete them.
sglGeoSet::~sglGeoSet() = default;

void sglGeoSet::setNumPrimitives(unsigned count) {
    m_numPrimitives = count;
    setDirty(SGL_DIRTY_ALL);
}

void sglGeoSet::setVertices(sglRef<sglDataPtr> data, int type, int size, std::ptrdiff_t offset,
                            int stride) {
    m_vertices.set(std::move(data), type, size, offset, stride);
    // Positions enter computeBound, as do the primitive count, strip lengths and vertex indices,
    // so their setters mark everything. Normals and colours don't, and mark the geometry alone.
    setDirty(SGL_DIRTY_ALL);
}

void sglGeoSet::setNormals(int binding, sglRef<sglDataPtr> data, int type, std::ptrdiff_t offset,
                           int stride) {
    m_normals.set(std::move(data), type, 3, offset, stride);
    // Must follow m_normals.set(), because checkBinding reads whether the new array is usable.
    // Passing a null holder thus turns normals off whatever the binding says.
    m_normalBinding = checkBinding(binding, m_normals);
    setDirty(SGL_DIRTY_GEOMETRY);
}

void sglGeoSet::setColors(int binding, sglRef<sglDataPtr> data, int type, int size,
                          std::ptrdiff_t offset, int stride) {
    m_colors.set(std::move(data), type, size, offset, stride);
    m_colorBinding = checkBinding(binding, m_colors);
    setDirty(SGL_DIRTY_GEOMETRY);
}

sglBinding sglGeoSet::checkBinding(int binding, const sglMultiTypePtr& attribute) {
    // SGL_OFF lies below this range and a number such as 4 above it; both end as SGL_OFF.
    const bool known = binding >= SGL_OVERALL && binding <= SGL_PER_VERTEX;
    return known && attribute.isUsable() ? sglBinding(binding) : SGL_OFF;
}

void sglGeoSet::setIndexArray(sglIndexPtr& indices, sglRef<sglDataPtr> data, std::ptrdiff_t offset,
                              int stride, unsigned dirty) {
    indices.set(std::move(data), offset, stride);
    setDirty(dirty);
}

bool sglGeoSet::isComplete(const sglGeoTopology& topology) const {
    return m_numPrimitives && m_vertices.isUsable() && !isMissing(topology.lengths) &&
           !isMissing(topology.vertexIndices);
}

std::size_t sglGeoSet::countCorners(const sglGeoTopology& topology) const {
    // Widened before the multiplication, so that the product doesn't wrap at 32 bits where size_t
    // is larger.
    if (!topology.lengths) return std::size_t(m_numPrimitives) * getVerticesPerPrimitive();
    std::size_t corners = 0;
    for (unsigned i = 0; i < m_numPrimitives; ++i)
        corners += (*topology.lengths)[i];
    return corners;
}

// Only for sets whose topology has lengths: the loop follows that pointer, and isMissing doesn't
// stop a null one.
unsigned sglGeoSet::countStripTriangles() const {
    const sglGeoTopology topology = getTopology();
    if (isMissing(topology.lengths)) return 0;
    unsigned triangles = 0;
    for (unsigned i = 0; i < m_numPrimitives; ++i) {
        const unsigned length = (*topology.lengths)[i];
        // A strip or polygon of n corners gives n - 2 triangles: lengths 5, 2 and 4 make 3 + 0 + 2
        // = 5. Without the test, lengths 0 and 1 would wrap the unsigned difference.
        if (length > 2) triangles += length - 2;
    }
    return triangles;
}

void sglGeoSet::computeBound() {
    clearBoundDirty();
    m_bound.setEmpty();
    const sglGeoTopology topology = getTopology();
    // An incomplete set keeps the empty bound, and the bound no longer counts as dirty. The setter
    // that supplies what is lacking marks it again.
    if (!isComplete(topology)) return;
    const sglIndexPtr* indices = topology.vertexIndices;
    // Without indices the corners are simply the first vertices of the array, hence the null
    // pointer and a stride of 1.
    m_bound.expandByVertices(m_vertices.getElements(), m_vertices.getType(), m_vertices.getSize(),
                             m_vertices.getByteStride(), countCorners(topology),
                             indices ? indices->getElements() : nullptr,
                             indices ? indices->getElementStride() : 1);
}

void sglGeoSet::accumulateStatistics(sglRenderStats& stats) const {
    const sglGeoTopology topology = getTopology();
    sglRenderStats::Geometry& row = stats.geometry[getStatisticsKind()];
    row.sets += 1;
    row.primitives += float(m_numPrimitives);
    // The set and its primitives are counted by now; corners and triangles can't be without the
    // lengths.
    if (isMissing(topology.lengths)) return;
    row.vertices += float(countCorners(topology));
    if (getPrimitiveClass() != SGL_POLYGONS) return;
    // Polygon sets without lengths consist of single triangles. Two strips of 5 and 4 corners add
    // 2 primitives, 9 vertices and 5 triangles.
    row.triangles += float(topology.lengths ? countStripTriangles() : m_numPrimitives);
}

template <typename T>
int sglGeoSet::probeTriangles(sglProbeTemplate<T>& probe) {
    const sglGeoTopology topology = getTopology();
    if (getPrimitiveClass() != SGL_POLYGONS || !isComplete(topology)) return 0;
    // testRay gets a copy, so that the probe's own segment stays as it is for the triangles.
    sglRaySegment<T> ray = probe.segment;
    if (!getBound().testRay(ray)) return 0;

    // Built after the tests above, so a set that no ray comes near never pays for it, and the
    // constructor can rely on usable arrays. A differing stamp means that the blocks describe
    // older geometry.
    if (!m_triangleBlocks || m_triangleBlocks->getGeometryStamp() != getGeometryStamp())
        m_triangleBlocks = std::make_unique<sglTriangleBlocks>(*this);
    return m_triangleBlocks->probe(probe, m_vertices);
}

int sglGeoSet::probe(sglProbeTemplate<double>& probe) { return probeTriangles(probe); }
int sglGeoSet::probe(sglProbeTemplate<float>& probe) { return probeTriangles(probe); }

void sglGeoSet::print(std::ostream& stream, const std::string& indent) const {
    sglDrawable::print(stream, indent);
    // Two bits for each binding, then one for the textures: normals per vertex (3), one overall
    // colour (1 << 2) and several units (1 << 4) print as 0x17.
    const int mode = m_normalBinding | m_colorBinding << 2 | m_multiTexture << 4;
    stream << indent << "sglGeoSet mode 0x" << std::hex << mode << std::dec
           << " [need to add stuff], " << std::endl;
}

// Lengths decide how many corners the bound takes in, hence SGL_DIRTY_ALL.
void sglGeoStripSet::setStripLengths(sglRef<sglDataPtr> data, std::ptrdiff_t offset, int stride) {
    setIndexArray(m_stripLengths, std::move(data), offset, stride, SGL_DIRTY_ALL);
}

void sglIndexedGeoStripSet::setStripLengths(sglRef<sglDataPtr> data, std::ptrdiff_t offset,
                                            int stride) {
    setIndexArray(m_stripLengths, std::move(data), offset, stride, SGL_DIRTY_ALL);
}

void sglMonoIndexedGeoStripSet::setStripLengths(sglRef<sglDataPtr> data, std::ptrdiff_t offset,
                                                int stride) {
    setIndexArray(m_stripLengths, std::move(data), offset, stride, SGL_DIRTY_ALL);
}

void sglMonoIndexedGeoSet::setIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset, int stride) {
    setIndexArray(m_indices, std::move(data), offset, stride, SGL_DIRTY_ALL);
}

void sglIndexedGeoSet::setVertexIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset,
                                        int stride) {
    setIndexArray(m_vertexIndices, std::move(data), offset, stride, SGL_DIRTY_ALL);
}

// Which normal a corner takes doesn't move any vertex, so the bound can stay; the same holds for
// colours and texture coordinates below.
void sglIndexedGeoSet::setNormalIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset,
                                        int stride) {
    setIndexArray(m_normalIndices, std::move(data), offset, stride, SGL_DIRTY_GEOMETRY);
}

void sglIndexedGeoSet::setColorIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset, int stride) {
    setIndexArray(m_colorIndices, std::move(data), offset, stride, SGL_DIRTY_GEOMETRY);
}

void sglIndexedGeoSet::setTexCoordIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset,
                                          int stride) {
    setIndexArray(m_texCoordIndices, std::move(data), offset, stride, SGL_DIRTY_GEOMETRY);
}
