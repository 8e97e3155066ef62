#pragma once

#include "sgl/nodes/sglGroup.h"

/// Whether a matrix changes lengths, and so whether OpenGL must mend normals.
struct sglScaleFlags {
    bool uniform = false;
    bool nonUniform = false;

    sglScaleFlags operator|(const sglScaleFlags& other) const {
        return {uniform || other.uniform, nonUniform || other.nonUniform};
    }

    template <typename T>
    static sglScaleFlags of(const sglMatrix<T>& matrix);
};

/// Group whose children live in a coordinate system of their own, placed by a matrix.
template <typename T>
class sglTransform : public sglGroup {
public:
    sglTransform() = default;

    void print(std::ostream& stream, const std::string& indent) const override;

    void applyInverse(sglMatrixd& matrix) const override;
    void applyInverse(sglMatrixf& matrix) const override;
    int probe(sglProbeTemplate<double>& traverser) override;
    int probe(sglProbeTemplate<float>& traverser) override;
    void pick(sglPick<double>& traverser, unsigned planeMask) override;
    void pick(sglPick<float>& traverser, unsigned planeMask) override;
    void cull(sglCull<double>& traverser, unsigned planeMask) override;
    void cull(sglCull<float>& traverser, unsigned planeMask) override;
    sglTransform* clone(unsigned mode) const override;
    void computeBound() override;

    /// Maps the children's coordinates to the parents'.
    const sglMatrix<T>& getMatrix() const { return m_matrix; }
    /// Computed when it is first asked for: a moving part needn't have it in every frame. A matrix
    /// without an inverse leaves the former one in place.
    const sglMatrix<T>& getInverse() const;
    void setMatrix(const sglMatrix<T>& matrix);
    void setMatrix(const sglMatrix<T>& matrix, const sglMatrix<T>& inverse);
    void setIdentity();
    /// An identity transform is visited like a plain group.
    bool isIdentity() const { return m_identity; }
    const sglScaleFlags& getScale() const { return m_scale; }

    void copyTo(sglTransform& destination, unsigned mode) const;

private:
    /// The visits of a transform that isn't the identity, in either precision.
    /// @{
    template <typename P>
    int probePlaced(sglProbeTemplate<P>& traverser);
    template <typename P>
    void pickPlaced(sglPick<P>& traverser, unsigned planeMask);
    template <typename P>
    void cullPlaced(sglCull<P>& traverser, unsigned planeMask);
    /// @}

    void matrixChanged();

    bool m_identity = true;
    sglScaleFlags m_scale;
    mutable bool m_inverseKnown = true;
    sglMatrix<T> m_matrix;
    mutable sglMatrix<T> m_inverse;
};

extern template class sglTransform<float>;
