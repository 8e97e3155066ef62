#pragma once

#include "engine/storage/geometryfile/LitGeodeData.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglGroup.h"
#include "sgl/state/sglMaterial.h"

#include <array>
#include <string>
#include <unordered_map>
#include <vector>

class sglGeoSet;

/// Which form of a part is drawn when its file holds several.
enum LitDetail : std::int32_t {
    /// The smaller a part is in the model, the coarser.
    LIT_DETAIL_BY_SIZE,
    LIT_DETAIL_FINEST,
    LIT_DETAIL_MEDIUM,
    LIT_DETAIL_COARSEST,
};

/// Makes the scene graph of a geometry file, on the thread that owns it.
class LitGeometryBuilder {
public:
    /// Vertices closer than so many percent of a part's size become one; 0 leaves them.
    explicit LitGeometryBuilder(double vertexWelding) : m_dVertexWelding(vertexWelding) {}

    LitDetail m_eDetail = LIT_DETAIL_FINEST;
    /// Diagonal of the whole model's box.
    float m_fModelSize = 0;

    /// One that has no place in the tree.
    sglRef<sglGeode> MakeGeode(LitGeodeData data);

    /// Geodes come in the order of their records; those that weren't wanted count, too.
    void AddGeode(LitGeodeData data);

    /// The file's tree with what it holds; false when it is damaged.
    bool BuildTree(LitByteReader payload);
    /// The geodes under one group, for a file without a tree.
    void BuildList();
    sglRef<sglGroup> GetRoot() const { return m_root; }

private:
    using Materials = std::vector<std::string>;

    /// All that a geometry set is made from: a geode that stands in several places is made again
    /// for each of them, around the same arrays.
    struct SetParts {
        LitGeoSetInfo info;
        std::array<sglRef<sglDataPtr>, LIT_ROLE_COUNT> arrays;
        sglStateletList::Statelets statelets;
        float roundedTo = 0;
    };
    struct GeodeParts {
        sglRef<sglUserData> userData;
        std::string name;
        std::vector<SetParts> sets;
        /// Waits for its place in the tree.
        sglRef<sglGeode> geode;
    };
    struct TreeNode;

    GeodeParts MakeParts(LitGeodeData data);
    sglStateletList::Statelets MakeStatelets(const LitGeoSetInfo& info, const Materials& materials);
    const sglRef<sglMaterial>& GetMaterial(const std::string& stored);
    sglRef<sglGeoSet> MakeGeoSet(const SetParts& parts) const;
    sglRef<sglGeode> MakeGeode(const GeodeParts& parts) const;
    std::int32_t ChooseLevel(const std::vector<SetParts>& sets) const;
    /// Null for one that there isn't or that wasn't wanted.
    sglRef<sglGeode> TakeGeode(std::uint32_t number);

    const double m_dVertexWelding;
    /// By number; without user data where a geode wasn't wanted.
    std::vector<GeodeParts> m_geodes;
    /// Geodes share materials that look the same: whoever changes a drawable gives it another.
    std::unordered_map<std::string, sglRef<sglMaterial>> m_materials;
    sglRef<sglGroup> m_root;
};
