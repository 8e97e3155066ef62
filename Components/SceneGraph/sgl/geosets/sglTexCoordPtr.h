#pragma once

#include "sgl/geosets/sglGeoSetDataPtr.h"

/// Texture coordinates for one texture unit: 1 to 4 components, shorts, ints, floats or doubles.
class sglTexCoordPtr : public sglMultiTypePtr {
public:
    sglTexCoordPtr() = default;
    sglTexCoordPtr(sglRef<sglDataPtr> holder, int type, int size, std::ptrdiff_t offset = 0,
                   int stride = 0) {
        set(std::move(holder), type, size, offset, stride);
    }

    /// Components that aren't given are (0, 0, 0, 1).
    sglVec4f getTexCoord(std::size_t i) const;

private:
    bool supports(int type, int size) const override;
};
