#pragma once

#include "Fennix/property/LitPropertySet.h"

/// How much of a document that consists of several files is loaded when it is opened. A missing
/// setting reads as false, or 0.
class CLitProjectPropSet : public virtual CLitPropertySet {
public:
    CLitProjectPropSet();

    /// These settings alone, whatever else the other set holds.
    void CopyProjectOptions(const CLitProjectPropSet& other);

    /// Sub-assemblies with files of their own; otherwise they wait until somebody asks for them.
    bool GetLoadProduct() const;
    void SetLoadProduct(bool on);
    /// Geometry only where it is seen.
    bool GetLoadVisibleActorsOnly() const;
    void SetLoadVisibleActorsOnly(bool on);
    bool GetLoadScenario() const;
    void SetLoadScenario(bool on);
    bool GetLoadViews() const;
    void SetLoadViews(bool on);
    bool GetLoadOneLevelOnly() const;
    void SetLoadOneLevelOnly(bool on);
    /// Parts are loaded when they are shown.
    bool GetLoadOnVisibility() const;
    void SetLoadOnVisibility(bool on);
    /// 0 by the size of the parts, 1 low, 2 medium, 3 high.
    std::int32_t GetLevelOfDetail() const;
    void SetLevelOfDetail(std::int32_t level);
};
