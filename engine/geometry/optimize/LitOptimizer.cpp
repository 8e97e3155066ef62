/*
 * Joins geometry sets that look alike, so that fewer remain. Sets are sorted into buckets by class
 * and by a key of their look, and the sets of a bucket are then merged. MergeSubtree walks a node,
 * copies and transforms the sets it meets and builds a new group from them, while Optimize and
 * OptimizeGeode sort a geode's own sets and swap the joined ones in. Either way the buckets must
 * be filled before the merge starts, because merging empties them.
 */
#include "engine/geometry/optimize/LitOptimizer.h"

#include "engine/geometry/LitNewId.h"
#include "engine/geometry/mesh/LitGeometryQueries.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitGeoSetCopy.h"
#include "engine/geometry/mesh/LitGeoSetMerge.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglGroup.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <array>
#include <bit>
#include <map>
#include <string>
#include <tuple>
#include <unordered_set>

namespace {

// Red lands in the lowest byte and alpha in the highest. Components are cut down to whole steps,
// so 0.5 becomes 127, and values outside 0 to 1 count as the nearer end. Colours that differ by
// less than a step can therefore share a bucket.
std::uint32_t PackColor(const sglVec4f& color) {
    const auto toByte = [](float component) {
        return std::uint32_t(std::clamp(component, 0.0f, 1.0f) * 255);
    };
    return toByte(color.x) | toByte(color.y) << 8 | toByte(color.z) << 16 | toByte(color.w) << 24;
}

/// What sets must have in common to be drawn as one.
struct LitMergeKey {
    using Layer = std::tuple<std::string, int, std::array<float, 16>, bool, int, int, bool>;

    /// Colours and finish, and which arrays there are besides the vertices.
    std::vector<std::uint32_t> m_look;
    std::vector<Layer> m_layers;
    /// Lighting, line width and the like, which equal sets share.
    std::vector<const sglStatelet*> m_states;

    bool operator<(const LitMergeKey& other) const {
        return std::tie(m_look, m_layers, m_states) <
               std::tie(other.m_look, other.m_layers, other.m_states);
    }

    /// Lines and points show one colour, without any that of their material, or white.
    static LitMergeKey OfColor(const sglGeoSet& set) {
        // The first colour can speak for the whole set because Buckets refuses lines and points
        // whose colour binding goes beyond one overall colour.
        const sglColorPtr& colors = set.getColors();
        const sglMaterial* const material = FindMaterial(set);
        const std::uint32_t color = colors.isUsable() ? PackColor(colors.getColor(0))
                                    : material        ? PackColor(material->getDiffuse())
                                                      : 0xFFFFFFFF;
        return {{color}, {}, ListStates(set)};
    }

    // Floats go in by their bits, so only exactly equal widths and shininesses match, while
    // colours match by their packed bytes. Entries have fixed places: four general ones, five for
    // each face, one for the normals and one for each layer. Two layers make 4 + 10 + 1 + 2 = 17
    // entries, so materials with different numbers of layers never have equal keys.
    static LitMergeKey OfMaterial(const sglGeoSet& set, const sglMaterial& material) {
        LitMergeKey key{{PackColor(material.lineColor),
                         std::bit_cast<std::uint32_t>(material.lineWidth),
                         material.getColorMaterialFace(), material.getColorMaterialMode()},
                        {},
                        ListStates(set)};
        for (const GLenum face : {GL_FRONT, GL_BACK}) {
            for (const sglVec4f& color : {material.getDiffuse(face), material.getAmbient(face),
                                          material.getSpecular(face), material.getEmission(face)})
                key.m_look.push_back(PackColor(color));
            key.m_look.push_back(std::bit_cast<std::uint32_t>(material.getShininess(face)));
        }
        key.m_look.push_back(set.getNormals().isUsable());
        const sglTexCoordList& texCoords = geoset::GetTexCoords(set);
        for (int i = 0; i < material.getTextureCount(); ++i) {
            // The size is tested first, since a material may have more layers than the set has
            // lists of coordinates.
            key.m_look.push_back(std::size_t(i) < texCoords.size() && texCoords[i].isUsable());
            const sglMaterial::TextureLayer& layer = material.textureLayers[i];
            key.m_layers.emplace_back(layer.name, layer.mapping, layer.matrix.m, layer.alphaTest,
                                      layer.mode, layer.wrap, layer.transparent);
        }
        return key;
    }

private:
    // Statelets are compared by address: two objects with equal values keep their sets apart. The
    // material is left out because the keys hold its values instead, so that sets with separate
    // but equal materials can still be joined.
    static std::vector<const sglStatelet*> ListStates(const sglGeoSet& set) {
        std::vector<const sglStatelet*> states;
        for (const sglRef<sglStatelet>& statelet : GetStatelets(set))
            if (statelet->getType() != sglStateletType::Material) states.push_back(statelet.get());
        return states;
    }
};

/// Sets by class and key, in the order in which they came.
class Buckets {
public:
    /// False for what can't be merged.
    bool Add(const sglRef<sglGeoSet>& set) {
        // The fold stops at the first class that takes the set, so a set is never in two buckets.
        return std::apply([&](auto&... classes) { return (AddTo(classes, set) || ...); },
                          m_classes);
    }

    /// Calls use(members, merged) for each bucket; `merged` is null when there was nothing to join.
    /// Buckets are let go one by one: a large model is there only once more.
    template <class Function>
    void Merge(Function use) {
        // The members are moved out and their bucket is erased before the merge, so that this
        // class holds the sources only until the end of the round, and they can be freed before
        // the next bucket is joined. Buckets come in the order of their keys, not in that in which
        // sets were added.
        const auto mergeClass = [&](auto& bucketsOfClass) {
            while (!bucketsOfClass.empty()) {
                const auto members = std::move(bucketsOfClass.begin()->second);
                bucketsOfClass.erase(bucketsOfClass.begin());
                use(std::vector<sglRef<sglGeoSet>>(members.begin(), members.end()),
                    MergeGeoSets(GetPointers(members)));
            }
        };
        std::apply([&](auto&... classes) { (mergeClass(classes), ...); }, m_classes);
    }

private:
    // A joined set has a normal for each vertex, and no colours but one of lines and points.
    static bool HasOwnDetails(const sglGeoSet& set) {
        // The comparison with `>` relies on the order of the bindings: SGL_OFF, then SGL_OVERALL,
        // then the finer ones. One overall colour thus rules out a surface but not a line set,
        // whereas usable normals of whatever binding rule out a line set.
        const bool isSurface = set.getPrimitiveClass() == SGL_POLYGONS;
        return (set.getNormals().isUsable() &&
                !(isSurface && set.getNormalBinding() == SGL_PER_VERTEX)) ||
               set.getColorBinding() > (isSurface ? SGL_OFF : SGL_OVERALL) ||
               (!geoset::GetTexCoords(set).empty() && !CountMatchingTextureLayers(&set));
    }

    template <class Set>
    using Class = std::map<LitMergeKey, std::vector<sglRef<Set>>>;

    // Lines and points always get a key, at the last with white as their colour. A surface without
    // a material is refused, since its key is made of nothing else.
    template <class Set>
    static bool AddTo(Class<Set>& buckets, const sglRef<sglGeoSet>& set) {
        Set* const member = dynamic_cast<Set*>(set.get());
        if (!member || HasOwnDetails(*member)) return false;
        if (member->getPrimitiveClass() != SGL_POLYGONS) {
            buckets[LitMergeKey::OfColor(*member)].emplace_back(member);
            return true;
        }
        const sglMaterial* const material = GetGeoSetMaterial(member);
        if (material) buckets[LitMergeKey::OfMaterial(*member, *material)].emplace_back(member);
        return material;
    }

    template <class Set>
    static std::vector<const Set*> GetPointers(const std::vector<sglRef<Set>>& members) {
        std::vector<const Set*> pointers;
        pointers.reserve(members.size());
        for (const auto& member : members)
            pointers.push_back(member.get());
        return pointers;
    }

    // In the order in which they are merged.
    std::tuple<Class<sglMonoIndexedTriangleStripSet>, Class<sglIndexedTriangleSet>,
               Class<sglIndexedTriangleStripSet>, Class<sglTriangleSet>, Class<sglLineStripSet>,
               Class<sglPointSet>>
        m_classes;
};

/// The geometry below a node as copies in world coordinates.
class Collector {
public:
    /// A node may stand below several others: `world` leads out of its coordinates on the way here.
    void Visit(const sglNode* node, const sglMatrixf& world) {
        // Only the matrices of children are multiplied in, so at the first call `world` must
        // already include that of the node itself. A child's matrix stands on the right and so
        // acts first on a point. A node with two parents below the start is visited twice and
        // gives copies in both places.
        if (const auto* const group = dynamic_cast<const sglGroup*>(node)) {
            for (std::size_t i = 0; i < group->getNumChildren(); ++i) {
                const sglNode* const child = group->getChild(i);
                const auto* const transform = dynamic_cast<const sglTransform<float>*>(child);
                Visit(child, transform ? world * transform->getMatrix() : world);
            }
        } else if (const auto* const geode = dynamic_cast<const sglGeode*>(node)) {
            AddGeode(*geode, world);
        }
    }

    /// Parts of one kind make a part of that kind.
    std::int32_t GetKind() const {
        constexpr std::int32_t kinds[] = {LIT_GEOMETRY_SOLID, LIT_GEOMETRY_FACE, LIT_GEOMETRY_PIPE,
                                          LIT_GEOMETRY_CURVE};
        // Solids alone give LIT_GEOMETRY_SOLID; solids with faces, no kind at all, or a single
        // kind outside the list give LIT_GEOMETRY_UNDEFINED.
        const bool same = m_kinds.size() == 1 && std::ranges::count(kinds, *m_kinds.begin());
        return same ? *m_kinds.begin() : std::int32_t(LIT_GEOMETRY_UNDEFINED);
    }

    Buckets m_buckets;
    /// What can't be joined.
    std::vector<sglRef<sglGeoSet>> m_others;
    std::vector<sglRef<sglGeode>> m_pointGeodes;

private:
    void AddGeode(const sglGeode& geode, const sglMatrixf& world) {
        const auto* const record = dynamic_cast<const CLitUserData*>(geode.getUserData());
        // Points keep a geode and a record of their own, so they have no say in the kind of the
        // merged part.
        if (record && record->m_nKind != LIT_GEOMETRY_POINT) m_kinds.insert(record->m_nKind);
        sglRef<sglGeode> points;
        for (std::size_t i = 0; i < geode.getNumGeometries(); ++i) {
            const sglRef<sglGeoSet> copy = CopyGeoSet(geode.getGeometry(i));
            if (!copy) continue;
            // Only the copy is moved, so the source keeps its coordinates. Mirrored triangles must
            // be turned round here: the key says nothing about their direction, and sets from
            // mirrored and plain places can meet in one bucket.
            CLitOptimizer::TransformGeoSet(copy.get(), world, false, true);
            if (copy->getPrimitiveClass() != SGL_POINTS) {
                if (!m_buckets.Add(copy)) m_others.push_back(copy);
                continue;
            }
            // Made with the first point set, so that geodes without points leave no empty one
            // behind.
            if (!points) {
                points = sglMake<sglGeode>();
                if (record) points->setUserData(sglMake<CLitUserData>(*record));
                points->setName(geode.getName());
                m_pointGeodes.push_back(points);
            }
            points->addGeometry(copy.get());
        }
    }

    std::unordered_set<std::int32_t> m_kinds;
};

} // namespace

sglRef<sglGroup> CLitOptimizer::MergeSubtree(sglNode* node, const QString& name) {
    Collector collector;
    collector.Visit(node, GetNodeWorldMatrix(node));
    const auto merged = sglMake<sglGeode>();
    if (!name.isEmpty()) merged->setName(name.toStdString());
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = NewIdString().toStdString();
    record->m_nKind = collector.GetKind();
    merged->setUserData(record);
    collector.m_buckets.Merge([&](const auto& members, const sglRef<sglGeoSet>& joined) {
        // The members are the collector's copies, so a set that was not joined can be added
        // without touching the tree.
        merged->addGeometry(joined ? joined.get() : members.front().get());
    });
    for (const auto& other : collector.m_others)
        merged->addGeometry(other.get());

    const auto group = sglMake<sglGroup>();
    for (const auto& points : collector.m_pointGeodes)
        group->addChild(points.get());
    if (merged->getNumGeometries()) group->addChild(merged.get());
    return group->getNumChildren() ? group : nullptr;
}

void CLitOptimizer::OptimizeGeode(sglGeode* geode) {
    if (!geode) return;
    const auto* const record = dynamic_cast<const CLitUserData*>(geode->getUserData());
    // A geode without a record is optimized; one with a record only if its m_nMerge is 1. Sets
    // that Add refuses below need no list, as they simply stay in the geode.
    if (record && record->m_nMerge != 1) return;
    Buckets buckets;
    for (std::size_t i = 0; i < geode->getNumGeometries(); ++i)
        if (auto* const set = dynamic_cast<sglGeoSet*>(geode->getGeometry(i)))
            buckets.Add(sglRef<sglGeoSet>(set));

    // Plain addresses are enough: the geode holds the replaced sets until removeGeometries, even
    // after the buckets have let go of them.
    std::unordered_set<const sglDrawable*> replaced;
    std::vector<sglRef<sglGeoSet>> added;
    buckets.Merge([&](const auto& members, const sglRef<sglGeoSet>& joined) {
        if (!joined) return;
        for (const auto& member : members)
            replaced.insert(member.get());
        added.push_back(joined);
    });
    if (added.empty()) return;
    geode->removeGeometries([&](const sglDrawable& drawable) { return replaced.count(&drawable); });
    for (const auto& set : added)
        geode->addGeometry(set.get());
}

// The radius becomes that of the last geode.
static void OptimizeNode(CLitOptimizer& optimizer, sglNode* node, float& radius) {
    // The bound is read after the joining. A child without a geode leaves the radius at 0 and so
    // ends up among the last.
    if (auto* const geode = dynamic_cast<sglGeode*>(node)) {
        optimizer.OptimizeGeode(geode);
        radius = geode->getBound().radius;
    } else if (auto* const group = dynamic_cast<sglGroup*>(node)) {
        for (std::size_t i = 0; i < group->getNumChildren(); ++i)
            OptimizeNode(optimizer, group->getChild(i), radius);
    }
}

void CLitOptimizer::Optimize(sglNode* node) {
    auto* const group = dynamic_cast<sglGroup*>(node);
    if (!group) return;
    std::vector<std::pair<float, sglRef<sglNode>>> children;
    // Counting down keeps the remaining indices right while children are removed, and the
    // references keep the children alive until they are added again. If a, b and c have the radii
    // 5, 9 and 5, the list is c, b, a and sorting makes it b, c, a. Only direct children change
    // places; groups further down keep their order.
    for (std::size_t i = group->getNumChildren(); i--;) {
        float radius = 0;
        OptimizeNode(*this, group->getChild(i), radius);
        children.emplace_back(radius, group->removeChildAt(i));
    }
    // Of equal ones the later comes first.
    std::stable_sort(children.begin(), children.end(),
                     [](const auto& a, const auto& b) { return a.first > b.first; });
    for (const auto& [radius, child] : children)
        group->addChild(child.get());
}
