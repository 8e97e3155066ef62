#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitColor.h"
#include "sgl/base/sglRef.h"

#include <QDateTime>
#include <QString>

#include <cstdint>

class CLitBufferColor;
class QImage;
class sglDataPtr;
struct sglImage;

/// A picture in memory, as OpenGL takes it: rows without gaps, from the bottom up, red first. The
/// pixels are shared with the textures made of it; whatever changes them makes a new block.
class CLitImage : public CLitObject {
public:
    CLitImage();
    CLitImage(const CLitImage& other);
    ~CLitImage() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitImage); }
    std::size_t GetMemoryUsage() const override;
    CLitImage* Clone() const override { return new CLitImage(*this); }
    /// With pixels of its own.
    virtual CLitImage& CopyFrom(const CLitImage& other);
    /// 8 bits a pixel are opacity alone, all others red, green, blue and opacity.
    void CreateFromPixels(std::uint32_t width, std::uint32_t height, int bits, const void* pixels);

    /// The file that the picture came from, the number of a resource, or empty.
    const QString& GetPath() const { return m_path; }
    /// That file was written since.
    bool IsOutdated() const;
    bool HasPixels() const { return m_pixels != nullptr; }
    const sglRef<sglDataPtr>& GetPixels() const { return m_pixels; }
    std::uint32_t GetWidth() const { return m_nWidth; }
    std::uint32_t GetHeight() const { return m_nHeight; }
    /// GL_RGB, GL_RGBA or GL_ALPHA.
    std::uint32_t GetFormat() const { return m_nFormat; }
    std::uint32_t GetComponentType() const { return m_nType; }
    int GetComponentCount() const;
    /// Null outside of the picture.
    const std::uint8_t* GetPixel(std::uint32_t x, std::uint32_t y) const;

    /// These replace the picture; false leaves none.
    /// @{
    /// `report` tells the user what is wrong. `upright` turns a photo as its camera was held;
    /// documents have fitted theirs as the files store them.
    bool LoadFile(const QString& path, bool report, bool upright = false);
    bool LoadTga(const QString& path);
    /// Pictures of the program, by number.
    /// @{
    bool LoadJpgResource(int id);
    bool LoadBitmapResource(int id);
    /// @}
    bool LoadFromBitmap(const QImage& bitmap, const QString& name);
    /// @}
    /// The same picture for the toolkit; null for one without colours.
    QImage ToBitmap() const;
    /// One of the program's pictures as the toolkit holds it; null for an unknown number.
    static QImage ReadBitmapResource(int id);
    /// The same pixels as screen pixels, and back; null for pictures that have no colours of a byte
    /// each
    /// @{
    LitRef<CLitBufferColor> CreateColorBuffer() const;
    static LitRef<CLitImage> FromColorBuffer(const CLitBufferColor& buffer);
    /// @}
    /// The extension says in which form.
    bool SaveToFile(const QString& path) const;

    /// Opacity. All work on bytes; false leaves the picture as it was.
    /// @{
    /// How far each channel may be from a key colour.
    std::int32_t m_nTolerance = 10;
    /// A picture without opacity: what is near the colour becomes transparent.
    bool MakeColorKeyAlpha(const CLitColor& key);
    /// The same for one that has opacity.
    bool SetColorKeyAlpha(const CLitColor& key);
    /// The brightness of the other picture, of the same size, times the factor.
    bool SetAlphaFromImage(const CLitImage& other, float factor);
    bool SetAlphaFromLuminance(float factor) { return SetAlphaFromImage(*this, factor); }
    /// The same from a file, scaled to fit; without a path from the picture's own brightness.
    bool SetAlphaFile(const QString& path, float factor);
    bool ApplyEllipseMask();
    /// The square on its corner.
    bool ApplyDiamondMask();
    /// What has the colour of the border becomes transparent, with or without opacity before; what
    /// was transparent stays so.
    void RemoveBackground();
    /// An opaque picture, white where it was clear. Pictures that are clear all over stay: many
    /// programs leave the opacity of theirs empty.
    bool LayOnWhite();
    /// By that of a picture of the same size.
    bool MultiplyAlpha(const CLitImage& other);
    /// Soft borders, so many pixels wide, around what is transparent.
    bool FeatherAlpha(int radius);
    /// The most frequent colour along the edges; its alpha is 0 where most is transparent. The
    /// picture must have pixels.
    CLitColor GetBorderColor() const;
    /// @}

private:
    void Reset();
    void ResetTo(const QString& file);
    void Take(sglImage image);
    bool HasByteFormat(std::uint32_t format) const;
    std::uint8_t* GetBytes() const;
    /// A new block in place of the old one.
    std::uint8_t* Allocate(std::uint32_t format);
    template <class Opacity>
    void SetOpacity(Opacity opacity);

    QString m_path;
    /// When the file was written that was read.
    QDateTime m_written;
    /// The file that gave the opacity; empty when none did.
    QString m_alphaPath;
    sglRef<sglDataPtr> m_pixels;
    std::uint32_t m_nFormat;
    std::uint32_t m_nType;
    std::uint32_t m_nWidth = 0;
    std::uint32_t m_nHeight = 0;
};
