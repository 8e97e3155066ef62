#pragma once

#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglStatelet.h"

/// State in which everything below one transform is drawn; the cull traversal makes one a
/// transform it meets, and numbers them.
class sglTransformStateletBase : public sglStatelet {
public:
    bool hasUniqueValues() const override { return false; }

    const sglScaleFlags& getScale() const { return m_scale; }
    void setIndex(int index) { m_index = index; }

protected:
    sglTransformStateletBase() : sglStatelet(sglStateletType::Transform) {}

    sglScaleFlags m_scale;
};

template <typename T>
class sglTransformStatelet : public sglTransformStateletBase {
public:
    void apply(sglStateCache& cache) const override;

    /// The accumulated model-view matrix.
    const sglMatrix<T>& getMatrix() const { return m_matrix; }
    void set(const sglMatrix<T>& matrix, const sglScaleFlags& scale) {
        m_matrix = matrix;
        m_scale = scale;
    }
    sglVec4f transformPoint(const sglVec3f& point) const;

private:
    sglMatrix<T> m_matrix;
};

extern template class sglTransformStatelet<float>;
extern template class sglTransformStatelet<double>;
