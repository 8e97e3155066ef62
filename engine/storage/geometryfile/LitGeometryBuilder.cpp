/*
 * Turns geode data read from a file into scene graph nodes. AddGeode stores the parts of each
 * geode under the next number and builds a first geode from them; BuildTree or BuildList then
 * fetches geodes by number through TakeGeode and hangs them under m_root. Parts stay behind so
 * that a geode used in several places can be made again with shared arrays. Materials are shared
 * through m_materials, other statelets through static maps. The settings for detail, model size
 * and welding are used as soon as a geode is made, so they must be set before the first AddGeode.
 */
#include "engine/storage/geometryfile/LitGeometryBuilder.h"

#include "engine/geometry/mesh/LitCreaseNormals.h"
#include "engine/geometry/mesh/LitGeoSetKinds.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglFrontFace.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglTransparency.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <tuple>

namespace {

float finite(float value, float otherwise) { return std::isfinite(value) ? value : otherwise; }

// Reads what GeodeEncoder::AddMaterial wrote, in the same order. Values that are not finite get a
// default, so a damaged material still yields a usable object and not null.
sglRef<sglMaterial> readMaterial(LitByteReader content) {
    auto material = sglMake<sglMaterial>();
    material->litByProgram = true;
    // The check for finite values comes first because std::clamp would let NaN through.
    const auto getColor = [&] {
        sglVec4f color = content.Get<sglVec4f>();
        for (int i = 0; i < 4; ++i)
            color[i] = std::clamp(finite(color[i], 0), 0.0f, 1.0f);
        return color;
    };
    for (const GLenum face : {GL_FRONT, GL_BACK}) {
        sglVec4f color = getColor();
        material->setAmbient(color.x, color.y, color.z, face);
        color = getColor();
        material->setDiffuse(color.x, color.y, color.z, face);
        // Alpha comes from the diffuse colour alone; the other colours of a face have theirs read
        // and dropped.
        material->setAlpha(color.w, face);
        color = getColor();
        material->setSpecular(color.x, color.y, color.z, face);
        color = getColor();
        material->setEmission(color.x, color.y, color.z, face);
    }
    material->lineColor = getColor();
    material->lineWidth = finite(content.Get<float>(), 1);
    for (const GLenum face : {GL_FRONT, GL_BACK})
        material->setShininess(finite(content.Get<float>(), 30), face);

    // The declarators are evaluated from left to right, so the mode is read first, as it was
    // written. Unless both are known GL values, the material keeps its own setting.
    const auto mode = content.Get<std::uint32_t>(), face = content.Get<std::uint32_t>();
    const bool isMode = mode == GL_AMBIENT || mode == GL_DIFFUSE || mode == GL_SPECULAR ||
                        mode == GL_EMISSION || mode == GL_AMBIENT_AND_DIFFUSE;
    const bool isFace = face == GL_FRONT || face == GL_BACK || face == GL_FRONT_AND_BACK;
    if (isMode && isFace) material->setColorMaterial(face, mode);

    const auto layers = content.Get<std::uint32_t>();
    // A layer is read into a local and moved in only when it is whole. A truncated one or one with
    // a bad matrix ends the loop, and those before it stay.
    for (std::uint32_t i = 0; i < layers && i < sglMaterial::TEXTURE_MAXCOUNT; ++i) {
        sglMaterial::TextureLayer layer;
        layer.mapping = content.Get<std::int32_t>();
        layer.matrix = content.Get<sglMatrixf>();
        layer.alphaTest = content.Get<std::uint8_t>();
        layer.transparent = content.Get<std::uint8_t>();
        content.Skip(2);
        layer.mode = content.Get<std::int32_t>();
        layer.wrap = content.Get<std::int32_t>();
        layer.name = content.GetString().toStdString();
        if (!content.IsValid() || !std::all_of(layer.matrix.m.begin(), layer.matrix.m.end(),
                                               [](float v) { return std::isfinite(v); }))
            break;
        material->textureLayers[i] = std::move(layer);
    }
    return material;
}

/// The statelet with these values, made when it is first asked for and then shared.
template <class Statelet, class... Values>
sglRef<sglStatelet> sharedStatelet(Values... values) {
    // There is one map for each combination of statelet and value types. Clearing it drops only
    // the map's own references; sets that use a statelet keep theirs.
    static std::map<std::tuple<Values...>, sglRef<sglStatelet>> statelets;
    constexpr std::size_t many = 1000;
    if (statelets.size() > many) statelets.clear();
    auto& statelet = statelets[{values...}];
    if (!statelet) statelet = sglMake<Statelet>(values...);
    return statelet;
}

} // namespace

// The place in m_geodes is the number that TakeGeode goes by. A geode that is not wanted therefore
// still takes a slot, which stays empty, and calls must come in the order of the numbers.
void LitGeometryBuilder::AddGeode(LitGeodeData data) {
    GeodeParts& parts = m_geodes.emplace_back();
    if (!data.isWanted) return;
    parts = MakeParts(std::move(data));
    parts.geode = MakeGeode(parts);
}

sglRef<sglGeode> LitGeometryBuilder::MakeGeode(LitGeodeData data) {
    return MakeGeode(MakeParts(std::move(data)));
}

// Takes over the raw arrays once, so that every geode made from the parts can share them.
LitGeometryBuilder::GeodeParts LitGeometryBuilder::MakeParts(LitGeodeData data) {
    GeodeParts parts;
    const auto userData = sglMake<CLitUserData>();
    userData->m_strIdent = data.ident.toStdString();
    data.node.CopyTo(*userData);
    parts.userData = userData;
    parts.name = data.node.nodeName.toStdString();
    for (LitGeoSetData& set : data.sets) {
        SetParts& setParts = parts.sets.emplace_back();
        setParts.info = set;
        setParts.roundedTo = data.roundedTo;
        // Roles start at 1, since a sameAs of 0 means none. An array can only repeat one of a
        // lower role, which is filled by then; a higher one would still be null.
        for (std::uint16_t role = 1; role < LIT_ROLE_COUNT; ++role) {
            LitMeshArray& array = set.arrays[role];
            if (array.data)
                setParts.arrays[role] = sglMake<sglFreeableDataPtr>(array.data.release());
            else if (array.sameAs)
                setParts.arrays[role] = setParts.arrays[array.sameAs];
        }
        setParts.statelets = MakeStatelets(set, data.materials);
    }
    return parts;
}

sglRef<sglGeode> LitGeometryBuilder::MakeGeode(const GeodeParts& parts) const {
    auto geode = sglMake<sglGeode>();
    geode->setName(parts.name);
    geode->setUserData(parts.userData);
    const std::int32_t level = ChooseLevel(parts.sets);
    auto& others = static_cast<CLitUserData&>(*parts.userData).m_otherLevels;
    // Emptied first, because the user data may be a copy that TakeGeode made of a record already
    // listing the sets of another geode.
    others.clear();
    for (const SetParts& set : parts.sets)
        if (set.info.levelOfDetail == level)
            geode->addGeometry(MakeGeoSet(set).get());
        else
            others.emplace_back(MakeGeoSet(set).get());
    SnapStripSetVertices(geode.get(), m_dVertexWelding);
    return geode;
}

// Returns a level that at least one set has, so a geode with sets does not come out empty. Lower
// numbers are finer.
std::int32_t LitGeometryBuilder::ChooseLevel(const std::vector<SetParts>& sets) const {
    std::set<std::int32_t> levels;
    sglBoxBound box;
    for (const SetParts& set : sets) {
        levels.insert(set.info.levelOfDetail);
        box.expandByBox(set.info.bound);
    }
    if (levels.empty()) return 0;
    LitDetail detail = m_eDetail;
    if (detail == LIT_DETAIL_BY_SIZE) {
        // A diagonal of 5 in a model of 100 is a share of 0.05, hence medium. Without a model size
        // the share is 1, hence finest.
        const float share = m_fModelSize > 0 ? (box.max - box.min).length() / m_fModelSize : 1;
        detail = share > 0.1f    ? LIT_DETAIL_FINEST
                 : share > 0.01f ? LIT_DETAIL_MEDIUM
                                 : LIT_DETAIL_COARSEST;
    }
    // The levels are sorted and free of duplicates: 0, 1 and 2 give 1, and so do 0 and 1, as the
    // coarser one is taken for an even count.
    if (detail == LIT_DETAIL_MEDIUM) return *std::next(levels.begin(), levels.size() / 2);
    return detail == LIT_DETAIL_COARSEST ? *levels.rbegin() : *levels.begin();
}

sglRef<sglGeoSet> LitGeometryBuilder::MakeGeoSet(const SetParts& parts) const {
    const LitGeoSetInfo& info = parts.info;
    const auto& arrays = parts.arrays;
    // The colons reach the free function; without them the name would mean this method.
    const auto set = ::MakeGeoSet(info.kind);
    set->setNumPrimitives(info.primitives);
    set->setVertices(arrays[LIT_ROLE_POSITIONS]);
    if (info.normalBinding) set->setNormals(info.normalBinding, arrays[LIT_ROLE_NORMALS]);
    if (info.colorBinding) set->setColors(info.colorBinding, arrays[LIT_ROLE_COLORS]);

    LitGeoSetIndices indices;
    indices.m_lengths.set(arrays[LIT_ROLE_STRIP_LENGTHS]);
    indices.m_vertices.set(arrays[LIT_ROLE_VERTEX_INDICES]);
    indices.m_normals.set(arrays[LIT_ROLE_NORMAL_INDICES]);
    indices.m_colors.set(arrays[LIT_ROLE_COLOR_INDICES]);
    indices.m_texCoords.set(arrays[LIT_ROLE_TEX_COORD_INDICES]);
    indices.GiveTo(*set);

    if (info.texCoordUnits) {
        // The list has room for all units, and one without an array stays as it is, so that the
        // units after it keep their numbers.
        sglTexCoordList texCoords(info.texCoordUnits);
        for (int unit = 0; unit < info.texCoordUnits; ++unit)
            if (const auto& array = arrays[LIT_ROLE_TEX_COORDS + unit])
                texCoords[unit] = sglTexCoordPtr(array, SGL_FLOAT, 2);
        set->setTexCoords(std::move(texCoords));
    }
    if (!parts.statelets.empty()) set->setStatelets(0, parts.statelets);
    // User data is attached only when something differs from the defaults. The rounding step has
    // to survive here, because GeodeEncoder::Round reads it to avoid rounding the same vertices
    // again.
    if (info.levelOfDetail != 0 || info.triangles != -1 || info.areNormalsComputed ||
        parts.roundedTo > 0) {
        const auto levels = sglMake<CLitUserDataGeoset>();
        levels->m_iLevelOfDetail = info.levelOfDetail;
        levels->m_iTriangleCount = info.triangles;
        levels->m_bNormalsComputed = info.areNormalsComputed;
        levels->m_fRoundedTo = parts.roundedTo;
        set->setUserData(levels);
    }
    set->setBound(&info.bound, eDYNAMIC);
    return set;
}

sglStateletList::Statelets LitGeometryBuilder::MakeStatelets(const LitGeoSetInfo& info,
                                                             const Materials& materials) {
    sglStateletList::Statelets statelets;
    // Numbers start at 1. With 0, or a number beyond the list, the set simply gets no material.
    if (info.material > 0 && info.material <= materials.size())
        statelets.push_back(GetMaterial(materials[info.material - 1]));
    if (info.lighting == 1 || info.lighting == 2)
        statelets.push_back(LightingStatelet(info.lighting == 1));
    if (info.transparency == 1)
        statelets.push_back(TransparencyStatelet());
    else if (info.transparency == 2)
        statelets.push_back(sharedStatelet<sglTransparency>(false));
    // The stored 255 for "not set" passes neither test, so no statelet is added.
    if (info.culling == sglCullMode::eOFF)
        statelets.push_back(NoCullingStatelet());
    else if (info.culling <= sglCullMode::eFRONT_AND_BACK)
        statelets.push_back(sharedStatelet<sglCullMode>(sglCullMode::Mode(info.culling)));
    if (info.frontFace == 1)
        statelets.push_back(sharedStatelet<sglFrontFace>(GLenum(GL_CCW)));
    else if (info.frontFace == 2)
        statelets.push_back(ClockwiseStatelet());
    // NaN fails the comparison already; the second check keeps infinity out.
    if (info.lineWidth > 0 && std::isfinite(info.lineWidth))
        statelets.push_back(LineWidthStatelet(info.lineWidth));
    if (info.stippleFactor)
        statelets.push_back(
            sharedStatelet<sglLineStipple>(info.stipplePattern, int(info.stippleFactor)));
    return statelets;
}

const sglRef<sglMaterial>& LitGeometryBuilder::GetMaterial(const std::string& stored) {
    // The key is the whole stored content, so equal materials of different geodes become one
    // object and are decoded once.
    sglRef<sglMaterial>& material = m_materials[stored];
    if (!material)
        material =
            readMaterial({reinterpret_cast<const std::uint8_t*>(stored.data()), stored.size()});
    return material;
}

// Null for a number out of range and for a slot that AddGeode left empty, which shows in the
// missing user data.
sglRef<sglGeode> LitGeometryBuilder::TakeGeode(std::uint32_t number) {
    if (number >= m_geodes.size() || !m_geodes[number].userData) return nullptr;
    GeodeParts& parts = m_geodes[number];
    // The first caller gets the geode that AddGeode made. Later ones find null here and get
    // another, built from the same parts.
    if (parts.geode) return std::exchange(parts.geode, nullptr);

    // Each place has its own record, too: a document may rename one of them.
    GeodeParts again = parts;
    again.userData = sglMake<CLitUserData>(static_cast<const CLitUserData&>(*parts.userData));
    return MakeGeode(again);
}

// Puts all wanted geodes side by side under the root, in the order of their numbers. Use it
// instead of BuildTree, since both take the ready geodes and replace m_root.
void LitGeometryBuilder::BuildList() {
    m_root = sglMake<sglGroup>();
    for (std::uint32_t number = 0; number < m_geodes.size(); ++number)
        if (const auto geode = TakeGeode(number)) m_root->addChild(geode.get());
}

struct LitGeometryBuilder::TreeNode {
    std::uint8_t kind = 0;
    std::uint32_t geode = LIT_NO_GEODE;
    /// Those that stand.
    std::vector<std::uint32_t> children;
    sglMatrixf matrix;
    QString name;
    sglRef<CLitUserData> userData;
    /// 0 for the root, -1 for a node that no other has taken.
    int level = -1;
    sglRef<sglNode> node;

    // Fixed values come first, then the child numbers, a matrix for transforms only, the name and
    // finally optional chunks.
    bool Read(LitByteReader content) {
        kind = content.Get<std::uint8_t>();
        content.Skip(3);
        geode = content.Get<std::uint32_t>();
        // Held in 64 bits, so that the length in bytes cannot wrap: 0x40000001 children would
        // otherwise seem to need 4 bytes.
        const std::uint64_t count = content.Get<std::uint32_t>();
        LitByteReader numbers = content.GetPart(count * sizeof(std::uint32_t));
        // Checked before memory is taken for the children, as the count comes from the file.
        if (!content.IsValid()) return false;
        children.resize(count);
        numbers.GetArray(children.data(), count);
        if (kind == LIT_NODE_TRANSFORM) {
            matrix = content.Get<sglMatrixf>();
            // A matrix with a value that is not finite is ignored, and the node goes on as a plain
            // group with its children.
            if (!std::all_of(matrix.m.begin(), matrix.m.end(),
                             [](float value) { return std::isfinite(value); }))
                kind = LIT_NODE_GROUP;
        }
        name = content.GetString();

        LitChunk chunk;
        // Chunks of other types are passed over. User data is made only when one of the two is
        // there, so otherwise it stays null.
        while (GetChunk(content, chunk)) {
            if (chunk.type != LIT_CHUNK_IDENT && chunk.type != LIT_CHUNK_NODE_DATA) continue;
            if (!userData) userData = sglMake<CLitUserData>();
            if (chunk.type == LIT_CHUNK_IDENT) {
                userData->m_strIdent = chunk.content.GetString().toStdString();
            } else {
                LitNodeData data;
                data.Read(chunk.content);
                data.CopyTo(*userData);
            }
        }
        return content.IsValid();
    }

    /// The group with the children that were made; null when there are none.
    sglRef<sglGroup> MakeGroup(const std::vector<TreeNode>& nodes) const {
        // Made with the first child that exists, so a group whose children all came to nothing
        // disappears itself. The children must have been made before.
        sglRef<sglGroup> group;
        for (const std::uint32_t child : children) {
            if (!nodes[child].node) continue;
            if (!group) {
                if (kind == LIT_NODE_TRANSFORM) {
                    const auto transform = sglMake<sglTransform<float>>();
                    transform->setMatrix(matrix);
                    group = transform;
                } else {
                    group = sglMake<sglGroup>();
                }
            }
            group->addChild(nodes[child].node.get());
        }
        if (group) {
            group->setName(name.toStdString());
            group->setUserData(userData);
        }
        return group;
    }
};

// On false, m_root is as it was. Needs the geodes from AddGeode, as nodes refer to them by number.
bool LitGeometryBuilder::BuildTree(LitByteReader payload) {
    const auto count = payload.Get<std::uint32_t>();
    std::vector<TreeNode> nodes;
    LitChunk chunk;
    while (nodes.size() < count && GetChunk(payload, chunk))
        if (chunk.type == LIT_CHUNK_NODE && !nodes.emplace_back().Read(chunk.content)) return false;
    // A tree with fewer nodes than announced is refused, since child numbers could point past the
    // end.
    if (nodes.empty() || nodes.size() < count) return false;

    // Parents stand before their children, so each knows its own place by now. A group has one
    // parent, the first that names it.
    nodes.front().level = 0;
    // Going upwards, a node's level is final when its turn comes. One that still has -1 is not
    // reached from the root and loses its children.
    for (std::uint32_t number = 0; number < count; ++number) {
        TreeNode& node = nodes[number];
        // The predicate also gives out levels while it filters. If a group lists child 3 twice,
        // the first mention sets its level and the second is removed; a geode may stay in several
        // places.
        std::erase_if(node.children, [&](std::uint32_t child) {
            // A child must have a higher number than its parent, which rules out loops and a node
            // that names itself.
            if (node.level < 0 || node.kind == LIT_NODE_GEODE || child <= number || child >= count)
                return true;
            TreeNode& other = nodes[child];
            if (other.kind != LIT_NODE_GEODE && other.level >= 0) return true;
            // A node at the deepest level keeps no children, which bounds the depth of the tree.
            if (node.level == LIT_MAX_TREE_LEVEL) return true;
            other.level = node.level + 1;
            return false;
        });
    }

    // Backwards, because MakeGroup needs the children ready and they have higher numbers. The
    // decrement sits in the condition so that the unsigned counter can also reach 0.
    for (std::uint32_t number = count; number-- > 0;) {
        TreeNode& node = nodes[number];
        if (node.level < 0) continue;
        if (node.kind != LIT_NODE_GEODE) {
            node.node = node.MakeGroup(nodes);
        } else if ((node.node = TakeGeode(node.geode))) {
            node.node->setName(node.name.toStdString());
        }
    }

    // The first node may be a geode or have come to nothing. The root still has to be a group, so
    // a new one takes the geode in or stays empty.
    const sglRef<sglNode>& first = nodes.front().node;
    m_root = sglRefCast<sglGroup>(first);
    if (!m_root) {
        m_root = sglMake<sglGroup>();
        if (first) m_root->addChild(first.get());
    }
    return true;
}
