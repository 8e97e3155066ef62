#include "engine/geometry/math/LitFrame.h"
#include "engine/geometry/mesh/LitGeometryQueries.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglMaterial.h"

#include <unordered_map>

namespace {

template <class Function>
void ForEachSet(const sglGeode* geode, Function function) {
    for (std::size_t i = 0; geode && i < geode->getNumGeometries(); ++i)
        if (auto* const set = dynamic_cast<sglGeoSet*>(geode->getGeometry(i))) function(*set);
}

/// A new order of corners. Each triangle is passed the other way round.
struct FlippedStrips {
    std::unique_ptr<std::uint32_t[]> m_lengths;
    std::unique_ptr<std::uint32_t[]> m_corners;
    std::size_t m_nStrips = 0;
    std::size_t m_nCorners = 0;

    FlippedStrips(const sglIndexPtr& lengths, unsigned strips) {
        std::size_t corners = 0, even = 0;
        for (unsigned i = 0; i < strips; ++i) {
            corners += lengths[i];
            even += lengths[i] % 2 == 0 && lengths[i] > 2;
        }
        m_lengths = std::make_unique_for_overwrite<std::uint32_t[]>(strips + even);
        m_corners = std::make_unique_for_overwrite<std::uint32_t[]>(corners + 2 * even);
        std::uint32_t first = 0;
        for (unsigned i = 0; i < strips; first += lengths[i++])
            Add(first, lengths[i]);
    }

    // The array in the new order.
    sglRef<sglDataPtr> Apply(const sglIndexPtr& indices) const {
        return geoset::Fill<std::uint32_t>(m_nCorners,
                                           [&](std::size_t i) { return indices[m_corners[i]]; });
    }

private:
    // Read backwards, a strip of even length would keep its sides. It is cut behind the first
    // triangle: the rest begins with the other side.
    void Add(std::uint32_t first, std::uint32_t length) {
        if (length % 2 || length <= 2) {
            m_lengths[m_nStrips++] = length;
            for (std::uint32_t i = length; i--;)
                m_corners[m_nCorners++] = first + i;
            return;
        }
        m_lengths[m_nStrips++] = 3;
        for (const std::uint32_t i : {0, 2, 1})
            m_corners[m_nCorners++] = first + i;
        m_lengths[m_nStrips++] = length - 1;
        for (std::uint32_t i = 1; i < length; ++i)
            m_corners[m_nCorners++] = first + i;
    }
};

// Where the corner of a flipped triangle was.
std::size_t GetFlippedCorner(std::size_t corner) {
    return corner % 3 == 1 ? corner + 1 : corner % 3 == 2 ? corner - 1 : corner;
}

sglRef<sglDataPtr> FlipIndices(const sglIndexPtr& indices, std::size_t corners) {
    return geoset::Fill<std::uint32_t>(corners,
                                       [&](std::size_t i) { return indices[GetFlippedCorner(i)]; });
}

template <class Change>
void ChangeNormals(sglGeoSet& set, Change change) {
    if (const std::size_t count = geoset::CountNormals(set))
        set.setNormals(set.getNormalBinding(), geoset::Fill<sglVec3f>(count, [&](std::size_t i) {
                           return change(set.getNormals().getNormal(i));
                       }));
}

bool HasNormalIndexPerCorner(const sglIndexedGeoSet& set) {
    return set.getNormalIndices().isUsable() && set.getNormalBinding() != SGL_PER_PRIMITIVE;
}

void Flip(sglTriangleSet& set) {
    const std::size_t corners = std::size_t(set.getNumPrimitives()) * 3;
    set.setTexCoords({});
    set.setVertices(geoset::Fill<sglVec3f>(corners, [&](std::size_t i) {
        return set.getVertices().getPoint<float>(GetFlippedCorner(i));
    }));
    if (set.getNormals().isUsable() && set.getNormalBinding() == SGL_PER_VERTEX)
        set.setNormals(SGL_PER_VERTEX, geoset::Fill<sglVec3f>(corners, [&](std::size_t i) {
                           return set.getNormals().getNormal(GetFlippedCorner(i));
                       }));
}

void Flip(sglIndexedTriangleSet& set) {
    const std::size_t corners = std::size_t(set.getNumPrimitives()) * 3;
    set.setVertexIndices(FlipIndices(set.getVertexIndices(), corners));
    if (HasNormalIndexPerCorner(set))
        set.setNormalIndices(FlipIndices(set.getNormalIndices(), corners));
    if (set.getTexCoordIndices().isUsable())
        set.setTexCoordIndices(FlipIndices(set.getTexCoordIndices(), corners));
}

template <class Set>
void ReplaceStrips(Set& set, FlippedStrips& strips) {
    set.setNumPrimitives(unsigned(strips.m_nStrips));
    set.setStripLengths(geoset::Hold(std::move(strips.m_lengths)));
}

void Flip(sglMonoIndexedTriangleStripSet& set) {
    FlippedStrips strips(set.getStripLengths(), set.getNumPrimitives());
    set.setIndices(strips.Apply(set.getIndices()));
    ReplaceStrips(set, strips);
}

void Flip(sglIndexedTriangleStripSet& set) {
    FlippedStrips strips(set.getStripLengths(), set.getNumPrimitives());
    set.setTexCoords({});
    set.setVertexIndices(strips.Apply(set.getVertexIndices()));
    if (HasNormalIndexPerCorner(set)) set.setNormalIndices(strips.Apply(set.getNormalIndices()));
    ReplaceStrips(set, strips);
}

template <class Set>
bool TryFlip(sglGeoSet& set) {
    auto* const triangles = dynamic_cast<Set*>(&set);
    if (triangles) Flip(*triangles);
    return triangles;
}

// Materials may be shared with geometry that stays as it is, so each gets a changed copy.
template <class Change>
void ChangeLayeredMaterials(sglGeode* geode, Change change) {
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
    if (!set || !set->getNumPrimitives() || !set->getVertices().isUsable()) return;
    sglBoxBound box;
    set->setVertices(geoset::Fill<sglVec3f>(geoset::CountVertices(*set), [&](std::size_t i) {
        const sglVec3f point =
            CLitFrame::TransformPoint(matrix, set->getVertices().getPoint<float>(i));
        box.expandByPoint(point);
        return point;
    }));
    if (updateBound) set->setBound(&box, set->getBoundMode());
    ChangeNormals(*set, [&](const sglVec3f& normal) {
        sglVec3f turned = CLitFrame::TransformVector(matrix, normal);
        turned.normalize();
        return turned;
    });
    if (fixOrientation && CLitFrame::IsMirrored(matrix)) FlipGeoSet(set, false);
}

void CLitOptimizer::TransformGeode(sglGeode* geode, const sglMatrixf& matrix, bool updateBound) {
    ForEachSet(geode, [&](sglGeoSet& set) { TransformGeoSet(&set, matrix, updateBound, true); });
}

void CLitOptimizer::FlipGeoSet(sglGeoSet* set, bool negateNormals) {
    if (!set || !set->isValid()) return;
    const bool flipped = TryFlip<sglTriangleSet>(*set) || TryFlip<sglIndexedTriangleSet>(*set) ||
                         TryFlip<sglMonoIndexedTriangleStripSet>(*set) ||
                         TryFlip<sglIndexedTriangleStripSet>(*set);
    if (flipped && negateNormals)
        ChangeNormals(*set, [](const sglVec3f& normal) { return -normal; });
}

void CLitOptimizer::FlipGeode(sglGeode* geode, bool negateNormals) {
    ForEachSet(geode, [&](sglGeoSet& set) { FlipGeoSet(&set, negateNormals); });
}

sglBoxBound CLitOptimizer::GetGeoSetBound(const sglGeoSet* set, const sglMatrixf& matrix) {
    sglBoxBound box;
    if (!set || !set->getVertices().isUsable() || set->getPrimitiveClass() == SGL_POINTS)
        return box;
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
    for (const auto& drawable : drawables)
        box.expandByBox(GetGeoSetBound(dynamic_cast<const sglGeoSet*>(drawable.get()), matrix));
    return box;
}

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

void CLitOptimizer::ResetTextureLayers(sglGeode* geode) {
    ChangeLayeredMaterials(geode, [](sglMaterial& material) { material.resetTextureLayers(); });
}
