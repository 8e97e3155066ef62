#pragma once

#include "Fennix/LitPropertySet.h"

/// Sizes of callouts.
class CLitCalloutPropSet : public virtual CLitPropertySet {
public:
    CLitCalloutPropSet();

    /// Characters that a callout is wide at least, unless all are as wide as the widest.
    std::uint32_t GetCalloutMinSize() const;
    void SetCalloutMinSize(std::uint32_t count);
    /// "x1" also behind the number of a part that occurs once.
    bool GetShowCalloutExponentX1() const;
    void SetShowCalloutExponentX1(bool on);
    /// All callouts are as wide as the widest.
    bool GetCalloutAutoSize() const;
    void SetCalloutAutoSize(bool on);
};
