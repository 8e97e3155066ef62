#include "sgl/base/LitUserData.h"

CLitUserData::CLitUserData(const CLitUserData& other)
    : sglUserData(other),
      m_strIdent(other.m_strIdent),
      m_strIdent2(other.m_strIdent2),
      m_nLayer(other.m_nLayer),
      m_strLayerName(other.m_strLayerName),
      m_strText4(other.m_strText4),
      m_strDescription(other.m_strDescription),
      m_strText6(other.m_strText6),
      m_fValueA(other.m_fValueA),
      m_fValueB(other.m_fValueB),
      m_nTriple{other.m_nTriple[0], other.m_nTriple[1], other.m_nTriple[2]},
      m_vectors{other.m_vectors[0], other.m_vectors[1], other.m_vectors[2]},
      m_nKind(other.m_nKind),
      m_nValueD(other.m_nValueD),
      m_fValueC(other.m_fValueC),
      m_nMerge(other.m_nMerge),
      m_bWholeFile(other.m_bWholeFile),
      m_bPersistent(other.m_bPersistent),
      m_otherLevels(other.m_otherLevels) {}

CLitUserData::~CLitUserData() = default;

void CLitUserData::setVectors(const float (&values)[9]) {
    for (int i = 0; i < 3; ++i)
        m_vectors[i] = {values[3 * i], values[3 * i + 1], values[3 * i + 2]};
}
