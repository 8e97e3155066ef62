#pragma once

#include "sgl/draw/sglRenderStats.h"
#include "sgl/geosets/sglDrawable.h"
#include "sgl/geosets/sglGeoSetDataPtr.h"

#include <memory>

class sglTriangleBlocks;
struct sglGeoSlice;

/// How many values an array of normals or colours holds.
enum sglBinding : int {
    SGL_OFF = 0,
    SGL_OVERALL = 1,       ///< one for the whole set
    SGL_PER_PRIMITIVE = 2, ///< one a point, line, triangle, strip or polygon
    SGL_PER_VERTEX = 3,
};

/// How the arrays of a geometry set make up its primitives. Corners are the vertices of the first
/// primitive, then those of the next and so on. Null stands for what a set doesn't have.
struct sglGeoTopology {
    /// Number of corners of each primitive, where they differ.
    const sglIndexPtr* lengths = nullptr;
    /// The element of an attribute that each corner takes; without indices, corner k takes k.
    const sglIndexPtr* vertexIndices = nullptr;
    const sglIndexPtr* normalIndices = nullptr;
    const sglIndexPtr* colorIndices = nullptr;
    const sglIndexPtr* texCoordIndices = nullptr;
    /// Normals and colours per primitive go through their indices as well.
    bool indexesPrimitives = false;
};

/// Tessellated geometry: a number of primitives of one kind whose vertices, normals and colours
/// lie in shared arrays. Texture coordinates belong to the state sets of the drawable. Fill a set
/// with its setters in any order; it is drawn once it has vertices, from buffer objects that are
/// filled at the first draw after a change. Call setDirty after writing into an array.
class sglGeoSet : public sglDrawable {
public:
    ~sglGeoSet() override;

    /// Points, lines, triangles, strips or polygons.
    void setNumPrimitives(unsigned count);
    unsigned getNumPrimitives() const { return m_numPrimitives; }

    /// @name Arrays
    /// Types are those of sglElementType; offset and stride are in bytes, stride 0 means packed.
    /// An array that isn't usable counts as absent.
    /// @{
    void setVertices(sglRef<sglDataPtr> data, int type = SGL_FLOAT, int size = 3,
                     std::ptrdiff_t offset = 0, int stride = 0);
    void setNormals(int binding, sglRef<sglDataPtr> data, int type = SGL_FLOAT,
                    std::ptrdiff_t offset = 0, int stride = 0);
    void setColors(int binding, sglRef<sglDataPtr> data, int type = SGL_FLOAT, int size = 4,
                   std::ptrdiff_t offset = 0, int stride = 0);

    const sglVertexPtr& getVertices() const { return m_vertices; }
    const sglNormalPtr& getNormals() const { return m_normals; }
    const sglColorPtr& getColors() const { return m_colors; }
    sglBinding getNormalBinding() const { return m_normalBinding; }
    sglBinding getColorBinding() const { return m_colorBinding; }
    /// @}

    /// The class, as a number of sglGeoKind.
    virtual int getStatisticsKind() const = 0;
    /// OpenGL's name of the primitives, for example GL_TRIANGLES.
    virtual unsigned getPrimitiveMode() const = 0;
    /// 0 when primitives differ in length.
    virtual unsigned getVerticesPerPrimitive() const = 0;
    virtual sglGeoTopology getTopology() const { return {}; }

    void print(std::ostream& stream, const std::string& indent) const override;
    void accumulateStatistics(sglRenderStats& stats) const override;
    int probe(sglProbeTemplate<double>& probe) override;
    int probe(sglProbeTemplate<float>& probe) override;
    bool isValid() const override { return m_vertices.isUsable(); }
    bool getFlag() const override { return m_flag; }
    void setFlag(bool flag) override { m_flag = flag; }
    void computeBound() override;
    /// A subclass that overrides preDraw or postDraw answers false: sets that draw from buffers are
    /// drawn together with their neighbours.
    bool drawsFromBuffers() const override { return true; }

protected:
    sglGeoSet();

    /// Triangles of all strips or polygons.
    unsigned countStripTriangles() const;
    void setIndexArray(sglIndexPtr& indices, sglRef<sglDataPtr> data, std::ptrdiff_t offset,
                       int stride, unsigned dirty);

private:
    friend class sglGeoDrawer;
    friend class sglGeoMesh;

    /// A binding counts while its array is usable.
    static sglBinding checkBinding(int binding, const sglMultiTypePtr& attribute);
    /// All arrays that the primitives need are there.
    bool isComplete(const sglGeoTopology& topology) const;
    std::size_t countCorners(const sglGeoTopology& topology) const;
    template <typename T>
    int probeTriangles(sglProbeTemplate<T>& probe);

    unsigned m_numPrimitives = 0;
    sglVertexPtr m_vertices;
    sglNormalPtr m_normals;
    sglColorPtr m_colors;
    sglBinding m_normalBinding = SGL_OFF;
    sglBinding m_colorBinding = SGL_OFF;
    /// There were several texture units when the set was made: it uses them all.
    const bool m_multiTexture;
    bool m_flag = false;

    /// Where the set lies in the buffers.
    std::unique_ptr<sglGeoSlice> m_slices;

    /// Made when the first ray comes.
    std::unique_ptr<sglTriangleBlocks> m_triangleBlocks;
};
