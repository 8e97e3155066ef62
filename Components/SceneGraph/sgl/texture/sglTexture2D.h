#pragma once

#include "sgl/texture/sglTexture.h"

/// A texture from a picture of any size; it is scaled where the driver can't take it as it is.
class sglTexture2D : public sglTexture {
public:
    sglTexture2D();
    ~sglTexture2D() override;

    void print(std::ostream& stream, const std::string& indent) const override;

    /// False leaves the texture without a valid image. Width and height include the border, which
    /// is 0 or 1 texel wide. Type 0 means a compressed image, which needs its byte count.
    bool setImage(sglRef<sglDataPtr> image, GLenum format, GLenum type, int width, int height,
                  int border = 0, int byteCount = 0);
    int getWidth() const { return m_width; }
    int getHeight() const { return m_height; }

    using sglTexture::setWrapMode;
    void setWrapMode(int s, int t) override;
    /// The codes of `setWrapMode`.
    void getWrapMode(int& s, int& t) const;

    bool setMipmapImage(sglRef<sglDataPtr> image, int level) override;
    /// Replaces a part of one level with the next upload, in the format of the whole image.
    void setPart(sglRef<sglDataPtr> image, int level, int x, int y, int width, int height,
                 int byteCount = 0);
    void bind() override;

    bool isLoadable() const override;
    /// With the smaller images.
    std::uint64_t getTexelCount() const;
    std::uint64_t estimateMemorySize() const override;
    std::uint64_t getInternalSize() override;

    /// Averages the image to half its size, which it updates. The border, of one texel, is kept
    /// apart from the rest. False for what can't be scaled: compressed images and bitmaps.
    static bool halveImage(GLenum format, GLenum type, int& width, int& height, bool border,
                           const void* source, sglPixels& destination);
    /// As `halveImage`, to any size.
    static bool resizeImage(GLenum format, GLenum type, int oldWidth, int oldHeight, bool border,
                            int newWidth, int newHeight, const void* source,
                            sglPixels& destination);

protected:
    bool buildMipmapImages(std::vector<sglPixels>& images) const override;

private:
    /// A part of the image that changed.
    struct Subload {
        sglRef<sglDataPtr> image;
        int level, x, y, width, height, byteCount;
    };

    bool reject(sglRef<sglDataPtr> image, GLenum format, GLenum type, int width, int height,
                int border, int byteCount);
    /// Scales the image to a size that the driver accepts; false when it can't be scaled.
    bool fitImage(sglRef<sglDataPtr>& image, GLenum format, GLenum type, int& width, int& height,
                  int border, bool toPowersOfTwo) const;
    void sendParameters();
    void sendImage();
    void sendMipmaps();
    void sendSubloads();
    /// Both take the data of an image, compressed or not.
    void sendWhole(int level, int width, int height, int byteCount, const void* pixels) const;
    void sendPart(int level, int x, int y, int width, int height, int byteCount,
                  const void* pixels) const;

    int m_width = 0;
    int m_height = 0;
    GLenum m_repeat_flag[2] = {GL_REPEAT, GL_REPEAT};
    int m_levelCount[2] = {0, 0}; ///< halvings until the width and the height are 1
    int m_byteCount = 0;
    std::vector<Subload> m_subloads;
};
