#pragma once

#include "sgl/base/sglRef.h"
#include "sgl/texture/sglTexturingStatelet.h"

/// Puts a texturing statelet on texture unit 1 or higher.
class sglMultiTextureStatelet : public sglStatelet {
public:
    sglMultiTextureStatelet(sglTexturingStatelet* statelet, unsigned unit);

    /// Type of the wrapped statelet on this unit; -1 without one, or where there is no such unit.
    int getType() const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override;

    sglTexturingStatelet* getStatelet() const { return m_statelet.get(); }
    void setStatelet(sglTexturingStatelet* statelet) { m_statelet = statelet; }
    unsigned getUnit() const { return m_unit; }

private:
    sglRef<sglTexturingStatelet> m_statelet;
    unsigned m_unit;
};
