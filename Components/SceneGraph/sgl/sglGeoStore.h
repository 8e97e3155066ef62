#pragma once

#include "sgl/sglGeoMesh.h"

#include <atomic>
#include <memory>
#include <vector>

class sglGeoStore;
struct sglGeoSlice;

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
    friend struct sglGeoSlice;

    bool hasRoomFor(const sglGeoMesh& mesh) const;
    void write(const sglGeoMesh& mesh, sglGeoSlice& slice);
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

/// Where the geometry of one set lies, for one of the ways to draw it.
struct sglGeoSlice {
    sglGeoSlice() = default;
    sglGeoSlice(const sglGeoSlice&) = delete;
    sglGeoSlice& operator=(const sglGeoSlice&) = delete;
    ~sglGeoSlice();

    /// False once the geometry must be put elsewhere.
    bool isValid() const { return !page || page->m_valid; }
    /// True when one call draws this slice, the extent behind it and then the other one.
    bool isFollowedBy(const sglGeoSlice& other, const sglGeoExtent& between) const;
    /// Draws the slice and what lies behind it, from its page, which is bound.
    void draw(const sglGeoExtent& behind) const;

    /// What the slice shows, of one geometry set.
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
    /// For another way to draw the same set.
    std::unique_ptr<sglGeoSlice> next;

    std::shared_ptr<sglGeoPage> page;
    unsigned mode = 0;
    std::size_t firstIndex = 0;
    std::size_t numIndices = 0;
    std::size_t firstVertex = 0;
    std::size_t numVertices = 0;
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

    /// Keeps the mesh where the slice wants it, and tells the slice.
    void add(const sglGeoMesh& mesh, sglGeoSlice& slice);
    /// Gives back what no set draws any more.
    void collect();
    /// Gives back everything.
    void deleteBuffers();

private:
    bool m_hasBuffers = false;
    std::vector<std::shared_ptr<sglGeoPage>> m_pages;
};
