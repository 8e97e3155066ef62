#pragma once

#include "Fennix/object/LitRef.h"

class CLitModifiable;
class CLitProperty;

/// An object whose lengths aren't scaled by its own frame, as those of dimensions are by the edges
/// that they measure.
class LitScaledLengths {
public:
    /// Above 0.
    virtual float GetLengthScale() const = 0;

protected:
    ~LitScaledLengths() = default;
};

/// What stands in a scaled group, as products in other units do, has its lengths as they are
/// without the scale: the radius of a circle, the steps of a grid. People read and type real ones.
/// @{
/// The value as people read it, also the colour and the opacity that are seen of a part. The given
/// one where both are the same.
LitRef<CLitProperty> LitToSeenValue(const CLitModifiable& object,
                                    const LitRef<CLitProperty>& value);
/// Turns what was typed into what the object keeps.
void LitFromRealLength(const CLitModifiable& object, CLitProperty& value);
/// @}
