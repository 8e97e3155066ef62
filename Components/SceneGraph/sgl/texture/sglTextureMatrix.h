#pragma once

#include "sgl/sglMatrix.h"
#include "sgl/texture/sglTexturingStatelet.h"

/// Moves, turns and scales texture coordinates.
class sglTextureMatrix : public sglTexturingStatelet {
public:
    sglTextureMatrix();

    void print(std::ostream& stream, const std::string& indent) const override;
    using sglTexturingStatelet::apply;
    void apply(sglStateCache& cache, unsigned unit) const override;

    const sglMatrixf& getMatrix() const { return m_matrix; }
    /// Null stands for the identity.
    void setMatrix(const sglMatrixf* matrix);

private:
    bool m_on = false;
    sglMatrixf m_matrix;
};
