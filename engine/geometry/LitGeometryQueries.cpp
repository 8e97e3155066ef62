/*
 * Answers questions about a scene graph without changing it: how much geometry lies below a node,
 * where a node stands in the world, and which material and texture coordinates a geometry set has.
 * Counting walks down through groups to geodes and their drawables, while the world matrix is
 * gathered upwards through the parents. The texture queries read the geometry set's first state
 * set.
 */
#include "engine/geometry/LitGeometryQueries.h"

#include "engine/geometry/LitGeoSetArrays.h"
#include "sgl/LitUserData.h"
#include "sgl/LitUserDataGeoset.h"
#include "sgl/sglGeode.h"
#include "sgl/sglMaterial.h"
#include "sgl/sglTexCoordPtr.h"
#include "sgl/sglTransform.h"

#include <string>
#include <unordered_set>

namespace {

// Lives for one count. The identifiers it has met are kept across the whole walk, so parts that
// share one count once, however far apart they stand.
class Counter {
public:
    Counter(LitGeometryCounts& counts, bool everyInstance)
        : m_counts(counts), m_everyInstance(everyInstance) {}

    void Visit(const sglNode* node, bool storedOnly) {
        if (const auto* const group = dynamic_cast<const sglGroup*>(node)) {
            // Below a group `storedOnly` is always true; the caller's choice matters only when the
            // node it passes is itself a geode. A null node matches neither cast and adds nothing.
            for (std::size_t i = 0; i < group->getNumChildren(); ++i)
                Visit(group->getChild(i), true);
        } else if (const auto* const geode = dynamic_cast<const sglGeode*>(node)) {
            AddGeode(*geode, storedOnly);
        }
    }

private:
    void AddGeode(const sglGeode& geode, bool storedOnly) {
        const auto* const record = dynamic_cast<const CLitUserData*>(geode.getUserData());
        // The insertion must stay the last condition: a geode refused for another reason then
        // doesn't use up its identifier. Of two accepted geodes with the identifier "12", the
        // second is skipped.
        if (!m_everyInstance &&
            (!record || record->m_strIdent == "-1" || (storedOnly && !record->m_bPersistent) ||
             !m_known.insert(record->m_strIdent).second))
            return;
        for (std::size_t i = 0; i < geode.getNumGeometries(); ++i) {
            const sglDrawable* const drawable = geode.getGeometry(i);
            const auto* const data =
                dynamic_cast<const CLitUserDataGeoset*>(drawable->getUserData());
            // Past this test `record` can't be null, since a geode without one has already been
            // left unless every instance counts. Drawables with a level of detail add no drawable,
            // primitive or vertex here, at most their recorded triangles.
            if (m_everyInstance || !data || !data->m_iLevelOfDetail)
                AddDrawable(*drawable);
            else if (record->m_nValueD == 1 && data->m_iTriangleCount > 0)
                m_counts.m_nTriangles += std::uint32_t(data->m_iTriangleCount);
        }
    }

    void AddDrawable(const sglDrawable& drawable) {
        // Counted before the cast, so drawables that aren't geometry sets are included in this
        // number alone.
        ++m_counts.m_nDrawables;
        const auto* const set = dynamic_cast<const sglGeoSet*>(&drawable);
        if (!set) return;
        m_counts.m_nPrimitives += set->getNumPrimitives();
        m_counts.m_nTriangles += set->getNumTriangles();
        const sglPrimitiveClass kind = set->getPrimitiveClass();
        // Sets of other kinds add their primitives and triangles, but no vertices.
        if (kind == SGL_POLYGONS || set->getStatisticsKind() == SGL_KIND_LINE_STRIPS)
            m_counts.m_nVertices += std::uint32_t(geoset::CountVertices(*set));
    }

    LitGeometryCounts& m_counts;
    const bool m_everyInstance;
    std::unordered_set<std::string> m_known;
};

const sglTexCoordList& GetTexCoords(const sglGeoSet& set) {
    return const_cast<sglGeoSet&>(set).getStateSet(0)->getTexCoords();
}

} // namespace

// Adds to what `counts` already holds, so a caller can sum several nodes. Identifiers aren't
// remembered between calls: a part below two of these nodes counts twice.
void CountGeometry(const sglNode* node, LitGeometryCounts& counts, bool everyInstance,
                   bool storedOnly) {
    Counter(counts, everyInstance).Visit(node, storedOnly);
}

sglMatrixf GetNodeWorldMatrix(const sglNode* node) {
    sglMatrixf world;
    // Each transform further up is multiplied from the left: for a node N below P below R the
    // result is R * P * N. Where a node has several parents, only the path through the first is
    // followed.
    for (; node; node = node->getNumParents() ? node->getParent(0) : nullptr)
        if (const auto* const transform = dynamic_cast<const sglTransform<float>*>(node))
            world = transform->getMatrix() * world;
    return world;
}

// The first material in the state set is taken; null when there is none or the drawable isn't a
// geometry set.
sglMaterial* GetGeoSetMaterial(const sglDrawable* drawable) {
    const auto* const set = dynamic_cast<const sglGeoSet*>(drawable);
    if (!set) return nullptr;
    for (const auto& statelet : const_cast<sglGeoSet*>(set)->getStateSet(0)->getStatelets())
        if (statelet->getType() == sglStateletType::Material)
            return static_cast<sglMaterial*>(statelet.get());
    return nullptr;
}

sglDataPtr* GetTexCoordData(const sglGeoSet* set, unsigned unit) {
    if (!set || unit >= unsigned(sglMaterial::TEXTURE_MAXCOUNT)) return nullptr;
    const sglTexCoordList& texCoords = GetTexCoords(*set);
    // The list may be shorter than the number of units allowed, hence this second bound.
    return unit < texCoords.size() ? texCoords[unit].getHolder() : nullptr;
}

int CountMatchingTextureLayers(const sglGeoSet* set) {
    const sglMaterial* const material = GetGeoSetMaterial(set);
    const int layers = material ? material->getTextureCount() : 0;
    // It is all or nothing: two layers with three coordinate lists give 0. A null set has no
    // material and so no layers, which ends the function before the set is dereferenced.
    if (!layers || GetTexCoords(*set).size() != std::size_t(layers)) return 0;
    constexpr int generated = 1;
    // A single generated layer that still has usable coordinates makes the whole set count as not
    // matching.
    for (int i = 0; i < layers; ++i)
        if (material->textureLayers[i].mapping == generated && GetTexCoords(*set)[i].isUsable())
            return 0;
    return layers;
}
