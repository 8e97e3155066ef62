#pragma once

#include "engine/render/images/LitRasterSurfaceBase.h"

class CLitGLFrameBuffer;

/// A raster that can be filled from an off-screen target.
class CLitRasterSurface : public CLitRasterSurfaceBase {
public:
    using CLitRasterSurfaceBase::CLitRasterSurfaceBase;

    /// The surface gets the buffer's size and 32 bits; row 0 is the bottom row unless flipped.
    /// False when there is no buffer or it can't be read.
    /// @{
    /// Alpha is 0.
    bool ReadColorRGB(CLitGLFrameBuffer* buffer) { return ReadColor(buffer, 3, false); }
    bool ReadColorRGBA(CLitGLFrameBuffer* buffer, bool flip) { return ReadColor(buffer, 4, flip); }
    /// @}

private:
    bool ReadColor(CLitGLFrameBuffer* buffer, int channels, bool flip);
};
