/*
 * Fills the three vectors from nine floats, taken in consecutive triples.
 */
#include "sgl/base/LitUserData.h"

CLitUserData::~CLitUserData() = default;

void CLitUserData::setVectors(const float (&values)[9]) {
    for (int i = 0; i < 3; ++i)
        m_vectors[i] = {values[3 * i], values[3 * i + 1], values[3 * i + 2]};
}
