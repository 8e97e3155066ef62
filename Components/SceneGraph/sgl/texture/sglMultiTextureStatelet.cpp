/*
 * Puts a wrapped texturing statelet on a fixed unit by passing calls on with that unit, and shifts
 * its type by PerTextureUnit for each unit so that units don't clash.
 */
#include "sgl/texture/sglMultiTextureStatelet.h"

#include "sgl/sgl.h"

sglMultiTextureStatelet::sglMultiTextureStatelet(sglTexturingStatelet* statelet, unsigned unit)
    : sglStatelet(-1), m_statelet(statelet), m_unit(unit) {}

int sglMultiTextureStatelet::getType() const {
    if (!m_statelet || m_unit >= unsigned(sgl::s_num_texture_units)) return -1;
    const int type = m_statelet->getType();
    // Fetched at each query, as the wrapped statelet's index can change.
    m_index = m_statelet->getIndex();
    return type + sglStateletType::PerTextureUnit * int(m_unit);
}

void sglMultiTextureStatelet::apply(sglStateCache& cache) const {
    if (m_statelet) m_statelet->apply(cache, m_unit);
}

bool sglMultiTextureStatelet::hasUniqueValues() const {
    return m_statelet && m_statelet->hasUniqueValues();
}
