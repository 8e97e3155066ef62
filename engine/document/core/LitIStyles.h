#pragma once

#include <cstdint>

class CLitModifiable;

/// What the property manager asks of the style manager, which implements it.
class CLitIStyles {
public:
    /// Nothing happens to an object whose family has none.
    virtual void ApplyFamilyDefaultStyle(CLitModifiable& object, std::int32_t option) = 0;

protected:
    ~CLitIStyles() = default;
};
