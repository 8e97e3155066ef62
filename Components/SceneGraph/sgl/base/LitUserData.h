#pragma once

#include "sgl/base/sglObject.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <string>
#include <vector>

/// Values of "Actor.GeometryType".
enum LitGeometryType : std::uint8_t {
    LIT_GEOMETRY_UNDEFINED = 0,
    LIT_GEOMETRY_SOLID = 1,
    LIT_GEOMETRY_FACE = 2,
    LIT_GEOMETRY_PIPE = 3,
    LIT_GEOMETRY_POINT = 4,
    LIT_GEOMETRY_CURVE = 5,
    /// Of functional tolerancing.
    LIT_GEOMETRY_CONSTRUCTION = 6
};

/// Ties a piece of geometry to the document. Geometry files store most of it; the scene graph only
/// carries it along. Texts are UTF-8.
class CLitUserData : public sglUserData {
public:
    CLitUserData() = default;
    CLitUserData(const CLitUserData& other) = default;
    CLitUserData& operator=(const CLitUserData&) = delete;
    ~CLitUserData() override;

    /// A copy: the identifier may change while a worker reads it.
    std::string GetName() const { return m_strIdent; }

    void setVectors(const float (&values)[9]);

    /// Under which the geometry is registered; "-1" for none.
    std::string m_strIdent = "-1";
    std::string m_strIdent2 = "-1";
    /// Number of the CAD layer; -1 for none.
    std::int32_t m_nLayer = -1;
    std::string m_strLayerName;
    /// Names the actor that is made of the geometry.
    std::string m_strDescription;
    /// Area and volume of the actor that is made of the geometry; -1 when unknown.
    float m_fArea = -1.0f;
    float m_fVolume = -1.0f;
    /// Of other programs, which geometry files keep for them.
    /// @{
    std::uint32_t m_nTriple[3] = {0, 0, 0};
    sglVec3f m_vectors[3];
    /// @}
    /// A LitGeometryType.
    std::int32_t m_nKind = 0;
    /// 1 lets the optimizer merge the geometry with its like.
    std::int32_t m_nMerge = 1;
    /// Stands for all the geometry of another file, merged into one.
    bool m_bWholeFile = false;
    /// The points of another document's file have been multiplied by that; 0 for what the document
    /// has stored itself, as it needs it.
    double m_dScale = 1;
    /// False for what the engine makes for itself, which no file stores.
    bool m_bPersistent = true;
    /// Finer and coarser forms of the geometry, which are stored but not drawn.
    std::vector<sglRef<sglObject>> m_otherLevels;
};
