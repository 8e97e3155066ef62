#pragma once

#include "sgl/texture/sglImage.h"

/// Conversions between the ways in which OpenGL describes pixels. The result is null, and a line on
/// the log stream says why, for compressed images, bitmaps and unknown types.
class sglImageLoader {
public:
    /// Values of one pixel: 1 to 4.
    static int getChannelCount(GLenum format);

    /// Maps every value from the range of one component type to that of another.
    static sglPixels changeImageType(GLenum format, GLenum type, int width, int height,
                                     GLenum newType, const void* pixels);

    /// Rearranges the channels. A grey value is the brightness of the colour; what the old format
    /// doesn't hold is black and opaque.
    static sglPixels reformatImage(GLenum format, GLenum type, int width, int height,
                                   GLenum newFormat, const void* pixels);
};
