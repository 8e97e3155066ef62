#pragma once

#include "sgl/geosets/sglGeoMesh.h"

#include <atomic>
#include <map>
#include <memory>
#include <vector>

struct sglGeoPlace;

/// Vertices of one format and their indices, from many geometry sets, in a pair of buffer objects;
/// in plain memory where the driver has none, and for geometry that changes all the time.
class sglGeoPage {
public:
    sglGeoPage(const sglVertexFormat& format, std::size_t maxVertices, std::size_t maxIndices,
               bool inBuffers);
    sglGeoPage(const sglGeoPage&) = delete;
    sglGeoPage& operator=(const sglGeoPage&) = delete;

    /// Has the current context draw from here, after it drew vertices of the `former` format.
    void bind(const sglVertexFormat& former) const;
    const sglVertexFormat& getFormat() const { return m_format; }

private:
    friend class sglGeoStore;
    friend struct sglGeoPlace;

    bool hasRoomFor(const sglGeoMesh& mesh) const;
    /// The vertex from which the indices of a mesh count that comes next.
    std::size_t chooseBase(const sglGeoMesh& mesh);
    void write(const sglGeoMesh& mesh, std::size_t baseVertex);
    static void write(unsigned buffer, std::vector<std::byte>& memory, std::size_t offset,
                      const void* data, std::size_t size);
    std::size_t getIndexSize() const;
    /// With a context of their group current.
    void deleteBuffers();

    const sglVertexFormat m_format;
    const std::size_t m_maxVertices;
    const std::size_t m_maxIndices;
    std::size_t m_numVertices = 0;
    std::size_t m_numIndices = 0;
    std::size_t m_baseVertex = 0;
    /// Vertices that no set draws any more; any thread counts them.
    std::atomic<std::size_t> m_numReleased{0};
    /// False once what still lies here has to move.
    bool m_valid = true;

    /// 0 for a page in memory.
    unsigned m_vertexBuffer = 0;
    unsigned m_indexBuffer = 0;
    std::vector<std::byte> m_vertexMemory;
    std::vector<std::byte> m_indexMemory;
};

/// A number of vertices and of the indices that draw them.
struct sglGeoExtent {
    std::size_t numVertices = 0;
    std::size_t numIndices = 0;
};

/// Where a mesh lies. Sets with the same geometry, such as the instances of a part, share one.
struct sglGeoPlace {
    /// Writes the mesh into the page, which has room for it.
    sglGeoPlace(const std::shared_ptr<sglGeoPage>& page, const sglGeoMesh& mesh);
    sglGeoPlace(const sglGeoPlace&) = delete;
    sglGeoPlace& operator=(const sglGeoPlace&) = delete;
    ~sglGeoPlace() { page->m_numReleased += numVertices; }

    /// False once the geometry must be put elsewhere.
    bool isValid() const { return page->m_valid; }
    /// True when one call draws this place, the extent behind it and then the other one.
    bool isFollowedBy(const sglGeoPlace& other, const sglGeoExtent& between) const;
    /// Draws the mesh and what lies behind it, from its page, which is bound.
    void draw(const sglGeoExtent& behind) const;

    const std::shared_ptr<sglGeoPage> page;
    const unsigned mode;
    const std::size_t firstIndex;
    const std::size_t numIndices;
    const std::size_t firstVertex;
    /// Where its indices count from.
    const std::size_t baseVertex;
    const std::size_t numVertices;
    /// Numbers and places of indices, for strips and polygons that stayed whole.
    std::vector<std::int32_t> lengths;
    std::vector<const void*> starts;
};

/// The buffers of all geometry sets in a group of sharing contexts. They go with the group.
class sglGeoStore {
public:
    /// For the current context. One that `platform::GlContext` doesn't know has no buffers, because
    /// nobody would tell when it goes.
    static sglGeoStore& getCurrent();

    /// Keeps a mesh in shared buffers, or by itself in memory when it won't last. Null for a mesh
    /// without primitives.
    std::shared_ptr<const sglGeoPlace> add(const sglGeoMesh& mesh, bool lasting);
    /// Gives back what no set draws any more.
    void collect();
    /// Gives back everything.
    void deleteBuffers();

private:
    std::shared_ptr<sglGeoPage> findPage(const sglGeoMesh& mesh);

    bool m_hasBuffers = false;
    std::vector<std::shared_ptr<sglGeoPage>> m_pages;
    std::map<sglGeoMesh::Digest, std::weak_ptr<const sglGeoPlace>> m_places;
    /// In all pages, when `collect` last looked.
    std::size_t m_numReleased = 0;
};

/// How one geometry set is drawn: a set keeps a list of these.
struct sglGeoSlice {
    /// What it shows.
    struct Source {
        /// Of the group of contexts that can draw it.
        const sglGeoStore* store = nullptr;
        std::uint32_t geometryStamp = 0;
        std::uint32_t texCoordStamp = 0;
        /// Strips and polygons stayed whole.
        bool whole = false;

        bool operator==(const Source&) const = default;
    };

    Source source;
    /// In shared buffers, not in memory of its own.
    bool lasting = true;
    /// Counted until the geometry has settled.
    unsigned numDraws = 0;
    /// Null when there is nothing to draw.
    std::shared_ptr<const sglGeoPlace> place;
    /// Another way to draw the same set.
    std::unique_ptr<sglGeoSlice> next;
};
