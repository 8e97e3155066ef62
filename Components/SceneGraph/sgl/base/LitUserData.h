#pragma once

#include "sgl/base/sglObject.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <string>
#include <vector>

/// Ties a piece of geometry to the document. Geometry files store most of it; the scene graph only
/// carries it along. Texts are UTF-8.
class CLitUserData : public sglUserData {
public:
    CLitUserData() = default;
    /// Everything but the last free text.
    CLitUserData(const CLitUserData& other);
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
    std::string m_strText4;
    /// Names the actor that is made of the geometry.
    std::string m_strDescription;
    std::string m_strText6;
    /// Area and volume of the actor that is made of the geometry; -1 when unknown.
    float m_fValueA = -1.0f;
    std::string m_strText7;
    float m_fValueB = -1.0f;
    std::uint32_t m_nTriple[3] = {0, 0, 0};
    sglVec3f m_vectors[3];
    /// 1 to 5, as the optimizer sorts geometry.
    std::int32_t m_nKind = 0;
    std::int32_t m_nValueD = 1;
    float m_fValueC = -1.0f;
    /// 1 lets the optimizer merge the geometry with its like.
    std::int32_t m_nMerge = 1;
    /// Stands for all the geometry of another file, merged into one.
    bool m_bWholeFile = false;
    /// False for what the engine makes for itself, which no file stores.
    bool m_bPersistent = true;
    /// Finer and coarser forms of the geometry, which are stored but not drawn.
    std::vector<sglRef<sglObject>> m_otherLevels;
};
