/*
 * Changes whole sets: their vertices, their normals, the direction of their triangles and the
 * textures of their materials, and measures their boxes. The functions for geodes apply those for
 * single sets to each set. TransformGeoSet ends in FlipGeoSet when the matrix mirrors, and the
 * flip computes a new order of corners first and then rearranges indices or arrays by it. Texture
 * changes go through ChangeLayeredMaterials, which gives the sets changed copies of their
 * materials.
 */
#include "engine/geometry/math/LitFrame.h"
#include "engine/geometry/mesh/LitGeometryQueries.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitGeoSetKinds.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <unordered_map>

namespace {

template <class Function>
void ForEachSet(const sglGeode* geode, Function function) {
    // A null geode counts as empty, and drawables that are no sets are passed over.
    for (std::size_t i = 0; geode && i < geode->getNumGeometries(); ++i)
        if (auto* const set = dynamic_cast<sglGeoSet*>(geode->getGeometry(i))) function(*set);
}

/// An order of corners in which each triangle is passed the other way round.
class FlippedOrder {
public:
    // The whole order is worked out before Apply changes anything, from the indices as they are
    // now. Without a list of lengths all primitives have the same number of corners.
    explicit FlippedOrder(const sglGeoSet& set) : m_indices(set), m_isStrip(IsStrip(set)) {
        const sglIndexPtr& lengths = m_indices.m_lengths;
        std::uint32_t first = 0;
        for (std::uint32_t i = 0; i < set.getNumPrimitives(); ++i) {
            const std::uint32_t length =
                lengths.isUsable() ? lengths[i] : set.getVerticesPerPrimitive();
            Add(i, first, length);
            first += length;
        }
    }

    // Where there are indices they are rearranged, otherwise the arrays themselves. Cutting strips
    // raises the number of primitives, so lengths, values per primitive and the count must be
    // renewed together.
    void Apply(sglGeoSet& set) const {
        using namespace geoset;
        const bool isIndexed = set.getTopology().indexesPrimitives;
        LitGeoSetIndices indices;
        indices.m_vertices = Reorder(m_indices.m_vertices, m_corners);
        indices.m_texCoords = Reorder(m_indices.m_texCoords, m_corners);
        const auto reorder = [&](int binding, const sglIndexPtr& former, sglIndexPtr& own,
                                 const auto& setArray) {
            const auto& order = binding == SGL_PER_PRIMITIVE ? m_primitives : m_corners;
            // A single value, or none, has no order. In sets that don't index by primitive, values
            // per vertex that are reached through indices stay in place too, since the reordered
            // indices still lead to them.
            if (binding <= SGL_OVERALL) return;
            if (isIndexed)
                own = Reorder(former, order);
            else if (binding == SGL_PER_PRIMITIVE || !former.isUsable())
                setArray(order);
        };
        reorder(set.getNormalBinding(), m_indices.m_normals, indices.m_normals,
                [&](const Order& order) {
                    set.setNormals(set.getNormalBinding(),
                                   Fill<sglVec3f>(order.size(), [&](std::size_t i) {
                                       return set.getNormals().getNormal(order[i]);
                                   }));
                });
        reorder(set.getColorBinding(), m_indices.m_colors, indices.m_colors,
                [&](const Order& order) {
                    set.setColors(set.getColorBinding(),
                                  Fill<sglVec4f>(order.size(), [&](std::size_t i) {
                                      return set.getColors().getColor(order[i]);
                                  }));
                });
        if (!m_indices.m_vertices.isUsable()) {
            CopyTexCoords(set, set, m_corners.size(), [&](std::size_t i) { return m_corners[i]; });
            set.setVertices(Fill<sglVec3f>(m_corners.size(), [&](std::size_t i) {
                return set.getVertices().getPoint<float>(m_corners[i]);
            }));
        }
        if (m_indices.m_lengths.isUsable()) indices.m_lengths.set(Copy(m_lengths));
        set.setNumPrimitives(unsigned(m_primitives.size()));
        indices.GiveTo(set);
    }

private:
    using Order = std::vector<std::uint32_t>;

    static bool IsStrip(const sglGeoSet& set) {
        return set.getPrimitiveMode() == GL_TRIANGLE_STRIP;
    }

    static sglIndexPtr Reorder(const sglIndexPtr& indices, const Order& order) {
        sglIndexPtr reordered;
        if (indices.isUsable())
            reordered.set(geoset::Fill<std::uint32_t>(
                order.size(), [&](std::size_t i) { return indices[order[i]]; }));
        return reordered;
    }

    // Counted from `first`, a triangle 0 1 2 becomes 0 2 1 and a quad 0 1 2 3 becomes 0 3 2 1. A
    // strip of five becomes 4 3 2 1 0, which begins with its last triangle turned round. A strip
    // of four holds the triangles 0 1 2 and 2 1 3; it becomes the two strips 0 2 1 and 1 2 3.
    void Add(std::uint32_t primitive, std::uint32_t first, std::uint32_t length) {
        std::uint32_t next = 0;
        if (!m_isStrip && length) {
            // Polygons keep the corner from which they are cut into triangles.
            m_corners.push_back(first);
            next = 1;
        } else if (length % 2 == 0 && length > 2) {
            // Read backwards, a strip of even length would keep its sides. It is cut behind the
            // first triangle: the rest begins with the other side.
            for (const std::uint32_t i : {0, 2, 1})
                m_corners.push_back(first + i);
            Close(primitive, 3);
            for (std::uint32_t i = 1; i < length; ++i)
                m_corners.push_back(first + i);
            return Close(primitive, length - 1);
        }
        for (std::uint32_t i = length; i-- > next;)
            m_corners.push_back(first + i);
        Close(primitive, length);
    }

    // Both pieces of a cut strip are entered under the same former number, so each gets the
    // strip's values per primitive.
    void Close(std::uint32_t primitive, std::uint32_t length) {
        m_primitives.push_back(primitive);
        m_lengths.push_back(length);
    }

    const LitGeoSetIndices m_indices;
    const bool m_isStrip;
    /// The former number of each corner and each primitive.
    Order m_corners, m_primitives;
    Order m_lengths;
};

template <class Change>
void ChangeNormals(sglGeoSet& set, Change change) {
    // The new array is filled from the old one before it takes its place. A count of 0 leaves the
    // set as it is.
    if (const std::size_t count = geoset::CountNormals(set))
        set.setNormals(set.getNormalBinding(), geoset::Fill<sglVec3f>(count, [&](std::size_t i) {
                           return change(set.getNormals().getNormal(i));
                       }));
}

// Materials may be shared with geometry that stays as it is, so each gets a changed copy.
template <class Change>
void ChangeLayeredMaterials(sglGeode* geode, Change change) {
    // Sets that shared a material go on sharing its copy, and `change` runs once for each
    // material. Sets whose material has no texture layers keep the one they have.
    std::unordered_map<const sglMaterial*, sglRef<sglMaterial>> changed;
    ForEachSet(geode, [&](sglGeoSet& set) {
        const sglMaterial* const material = GetGeoSetMaterial(&set);
        if (!material || !material->getTextureCount()) return;
        sglRef<sglMaterial>& copy = changed[material];
        if (!copy) {
            copy = sglMake<sglMaterial>();
            CopySglMaterial(*material, *copy);
            change(*copy);
        }
        ReplaceStatelet(set, copy);
    });
}

template <class Change>
void ChangeLayers(sglGeode* geode, Change change) {
    ChangeLayeredMaterials(geode, [&](sglMaterial& material) {
        for (int layer = 0, count = material.getTextureCount(); layer < count; ++layer)
            change(material.textureLayers[layer]);
    });
}

} // namespace

void CLitOptimizer::TransformGeoSet(sglGeoSet* set, const sglMatrixf& matrix, bool updateBound,
                                    bool fixOrientation) {
    // Sets without primitives or usable vertices stay entirely as they are, with their bound and
    // user data.
    if (!set || !set->getNumPrimitives() || !set->getVertices().isUsable()) return;
    sglBoxBound box;
    set->setVertices(geoset::Fill<sglVec3f>(geoset::CountVertices(*set), [&](std::size_t i) {
        const sglVec3f point =
            CLitFrame::TransformPoint(matrix, set->getVertices().getPoint<float>(i));
        box.expandByPoint(point);
        return point;
    }));
    if (updateBound) set->setBound(&box, set->getBoundMode());
    // Copies of the set share what is known of it.
    if (const auto* data = dynamic_cast<const CLitUserDataGeoset*>(set->getUserData())) {
        const auto own = sglMake<CLitUserDataGeoset>(*data);
        // The longest column is the strongest stretch along an axis: with a matrix that scales by
        // 2, 1 and 1, a value of 0.01 becomes 0.02.
        own->m_fRoundedTo *= std::max(
            {matrix.column(0).length(), matrix.column(1).length(), matrix.column(2).length()});
        set->setUserData(own);
    }
    // Normals stay upright on surfaces that are stretched: they go with the inverse's transpose,
    // whose columns are these but for a factor.
    const sglVec3d x(matrix.column(0)), y(matrix.column(1)), z(matrix.column(2));
    // The cross products equal the inverse's transpose times the determinant, which is negative
    // for a mirroring matrix and would turn the normals over; `side` takes that back. Scaling by 2
    // along x gives the factors 1, 2 and 2, so the normal (0.6, 0.8, 0) becomes (0.6, 1.6, 0) and,
    // at unit length, about (0.35, 0.94, 0).
    const double side = CLitFrame::IsMirrored(matrix) ? -1 : 1;
    const sglVec3d across[] = {y.cross(z) * side, z.cross(x) * side, x.cross(y) * side};
    ChangeNormals(*set, [&](const sglVec3f& normal) {
        const sglVec3d turned = across[0] * normal.x + across[1] * normal.y + across[2] * normal.z;
        return sglVec3f(turned.normalized());
    });
    // The normals already point the right way here, so only the corners are turned round. Negating
    // the normals as well would make them disagree with the fronts.
    if (fixOrientation && CLitFrame::IsMirrored(matrix)) FlipGeoSet(set, false);
}

void CLitOptimizer::TransformGeode(sglGeode* geode, const sglMatrixf& matrix, bool updateBound) {
    ForEachSet(geode, [&](sglGeoSet& set) { TransformGeoSet(&set, matrix, updateBound, true); });
}

void CLitOptimizer::FlipGeoSet(sglGeoSet* set, bool negateNormals) {
    // Lines and points have no front and stay as they are.
    if (!set || !set->isValid() || set->getPrimitiveClass() != SGL_POLYGONS) return;
    FlippedOrder(*set).Apply(*set);
    if (negateNormals) ChangeNormals(*set, [](const sglVec3f& normal) { return -normal; });
}

void CLitOptimizer::FlipGeode(sglGeode* geode, bool negateNormals) {
    ForEachSet(geode, [&](sglGeoSet& set) { FlipGeoSet(&set, negateNormals); });
}

sglBoxBound CLitOptimizer::GetGeoSetBound(const sglGeoSet* set, const sglMatrixf& matrix) {
    sglBoxBound box;
    if (!set || !set->getVertices().isUsable() || set->getPrimitiveClass() == SGL_POINTS)
        return box;
    // Transforming each vertex gives a closer box than transforming a finished one. A line from
    // (0, 0, 0) to (1, 1, 0) that is turned onto an axis gets a box without width, while its old
    // box, turned, would be about 1.41 wide.
    for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i)
        box.expandByPoint(CLitFrame::TransformPoint(matrix, set->getVertices().getPoint<float>(i)));
    return box;
}

sglBoxBound CLitOptimizer::GetGeodeBound(const sglGeode* geode, const sglMatrixf& matrix) {
    sglBoxBound box;
    ForEachSet(geode, [&](sglGeoSet& set) { box.expandByBox(GetGeoSetBound(&set, matrix)); });
    return box;
}

sglBoxBound CLitOptimizer::GetListBound(const std::vector<sglRef<sglDrawable>>& drawables,
                                        const sglMatrixf& matrix) {
    sglBoxBound box;
    // A drawable that is no set becomes null in the cast and contributes an empty box.
    for (const auto& drawable : drawables)
        box.expandByBox(GetGeoSetBound(dynamic_cast<const sglGeoSet*>(drawable.get()), matrix));
    return box;
}

// As with the other texture functions, sets with layers have another material object afterwards,
// so a material pointer fetched from them before is no longer theirs.
void CLitOptimizer::SetTextureEnvMode(sglGeode* geode, int mode) {
    ChangeLayers(geode, [=](sglMaterial::TextureLayer& layer) { layer.mode = mode; });
}

void CLitOptimizer::SetTextureWrap(sglGeode* geode, int wrap) {
    ChangeLayers(geode, [=](sglMaterial::TextureLayer& layer) { layer.wrap = wrap; });
}

void CLitOptimizer::SetTextureTransparency(sglGeode* geode, bool on) {
    ChangeLayers(geode, [=](sglMaterial::TextureLayer& layer) { layer.transparent = on; });
}

void CLitOptimizer::SetTextureName(sglGeode* geode, const QString& path) {
    ChangeLayers(geode, [&](sglMaterial::TextureLayer& layer) { layer.name = path.toStdString(); });
}

// Works on whole materials instead of going through ChangeLayers, because the reset takes all
// layers of a material at once.
void CLitOptimizer::ResetTextureLayers(sglGeode* geode) {
    ChangeLayeredMaterials(geode, [](sglMaterial& material) { material.resetTextureLayers(); });
}
