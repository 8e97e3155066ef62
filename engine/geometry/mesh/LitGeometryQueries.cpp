/*
 * Answers questions about a scene graph and its sets: how much geometry lies below a node, where
 * the node is in the world, and what material and texture coordinates a set has. Counter walks
 * down through groups to the geodes, decides there whether a geode counts, and adds its drawables
 * to the caller's counts. The other functions are independent lookups, of which the texture ones
 * build on GetGeoSetMaterial.
 */
#include "engine/geometry/mesh/LitGeometryQueries.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <string>
#include <unordered_set>

namespace {

class Counter {
public:
    Counter(LitGeometryCounts& counts, bool everyInstance)
        : m_counts(counts), m_everyInstance(everyInstance) {}

    void Visit(const sglNode* node, bool storedOnly) {
        if (const auto* const group = dynamic_cast<const sglGroup*>(node)) {
            // Children are visited with storedOnly set, whatever the caller passed. The parameter
            // thus matters just for a geode that is itself the starting node.
            for (std::size_t i = 0; i < group->getNumChildren(); ++i)
                Visit(group->getChild(i), true);
        } else if (const auto* const geode = dynamic_cast<const sglGeode*>(node)) {
            AddGeode(*geode, storedOnly);
        }
    }

private:
    void AddGeode(const sglGeode& geode, bool storedOnly) {
        const auto* const record = dynamic_cast<const CLitUserData*>(geode.getUserData());
        // Unless every instance counts, a geode needs a record with an identity other than "-1"
        // that hasn't been met yet. The insertion comes last, so a geode refused for another
        // reason doesn't use up its identity for a later one.
        if (!m_everyInstance &&
            (!record || record->m_strIdent == "-1" || (storedOnly && !record->m_bPersistent) ||
             !m_known.insert(record->m_strIdent).second))
            return;
        for (std::size_t i = 0; i < geode.getNumGeometries(); ++i) {
            const sglDrawable* const drawable = geode.getGeometry(i);
            const auto* const data =
                dynamic_cast<const CLitUserDataGeoset*>(drawable->getUserData());
            // A drawable with a level of detail adds its recorded triangle count instead of its
            // present arrays, and isn't counted as a drawable, unless every instance is asked for.
            if (m_everyInstance || !data || !data->m_iLevelOfDetail)
                AddDrawable(*drawable);
            else if (data->m_iTriangleCount > 0)
                m_counts.m_nTriangles += std::uint32_t(data->m_iTriangleCount);
        }
    }

    void AddDrawable(const sglDrawable& drawable) {
        ++m_counts.m_nDrawables;
        const auto* const set = dynamic_cast<const sglGeoSet*>(&drawable);
        if (!set) return;
        m_counts.m_nPrimitives += set->getNumPrimitives();
        const int kind = set->getStatisticsKind();
        const sglIndexPtr* const lengths = set->getTopology().lengths;
        // Points, single lines and other kinds without lengths end here: they add to the
        // primitives but not to vertices or triangles.
        if (!lengths && kind != SGL_KIND_TRIANGLES && kind != SGL_KIND_INDEXED_TRIANGLES) return;
        m_counts.m_nVertices += std::uint32_t(geoset::CountVertices(*set));
        if (!lengths) m_counts.m_nTriangles += set->getNumPrimitives();
        if (!lengths || !lengths->isUsable() || set->getPrimitiveClass() != SGL_POLYGONS) return;
        // Also plain strips, fans and polygons, which don't count theirs.
        for (unsigned i = 0; i < set->getNumPrimitives(); ++i)
            m_counts.m_nTriangles += std::max<std::uint32_t>((*lengths)[i], 2) - 2;
    }

    LitGeometryCounts& m_counts;
    const bool m_everyInstance;
    std::unordered_set<std::string> m_known;
};

} // namespace

void CountGeometry(const sglNode* node, LitGeometryCounts& counts, bool everyInstance,
                   bool storedOnly) {
    // The known identities last for one call, so a geode below two nodes that are counted in turn
    // is added twice. The counts are added to and not reset.
    Counter(counts, everyInstance).Visit(node, storedOnly);
}

float GetStoredStep(const std::vector<sglRef<sglDrawable>>& drawables) {
    // Stays 0 if there are no drawables or none has a record.
    float step = 0;
    for (const sglRef<sglDrawable>& drawable : drawables)
        if (const auto* data = dynamic_cast<const CLitUserDataGeoset*>(drawable->getUserData()))
            step = std::max(step, data->m_fRoundedTo);
    return step;
}

sglMatrixf GetNodeWorldMatrix(const sglNode* node) {
    sglMatrixf world;
    // Goes up from the node itself through the first parent at each level; other parents of a
    // shared node are ignored. A parent's matrix is multiplied from the left, so it acts after
    // those below it.
    for (; node; node = node->getNumParents() ? node->getParent(0) : nullptr)
        if (const auto* const transform = dynamic_cast<const sglTransform<float>*>(node))
            world = transform->getMatrix() * world;
    return world;
}

sglMaterial* GetGeoSetMaterial(const sglDrawable* drawable) {
    return dynamic_cast<const sglGeoSet*>(drawable) ? FindMaterial(*drawable) : nullptr;
}

sglDataPtr* GetTexCoordData(const sglGeoSet* set, unsigned unit) {
    // The unit is checked against the fixed maximum and then against the list, which may be
    // shorter.
    if (!set || unit >= unsigned(sglMaterial::TEXTURE_MAXCOUNT)) return nullptr;
    const sglTexCoordList& texCoords = geoset::GetTexCoords(*set);
    return unit < texCoords.size() ? texCoords[unit].getHolder() : nullptr;
}

int CountMatchingTextureLayers(const sglGeoSet* set) {
    const sglMaterial* const material = GetGeoSetMaterial(set);
    const int layers = material ? material->getTextureCount() : 0;
    // The numbers must agree exactly: two layers with three coordinate entries give 0, as does a
    // set without a material.
    if (!layers || geoset::GetTexCoords(*set).size() != std::size_t(layers)) return 0;
    constexpr int generated = 1;
    // A generated layer still takes an entry in the list, but a usable array there counts as a
    // mismatch for the whole set.
    for (int i = 0; i < layers; ++i)
        if (material->textureLayers[i].mapping == generated &&
            geoset::GetTexCoords(*set)[i].isUsable())
            return 0;
    return layers;
}
