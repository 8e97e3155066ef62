#pragma once

#include "Fennix/object/LitObject.h"
#include "sgl/sglVec.h"

#include <QSize>

#include <cstdint>
#include <memory>

class CLitColor;
class CLitLogFont;

/// A text rasterised by the toolkit and drawn into the 3D view, pixel for pixel, at a point of the
/// scene. Recently rendered texts are cached with their textures, so a short-lived bitmap that
/// repeats a text costs no more than a kept one. User-interface thread only.
class CLitBitmap : public CLitObject {
public:
    /// Pixel layouts.
    enum Mode : std::uint32_t {
        LIT_NONE = 0,
        /// One alpha byte, 0 or 255: no anti-aliasing.
        LIT_MONOCHROME = 1,
        /// Black on opaque white.
        LIT_RGB = 2,
        /// Black with alpha.
        LIT_RGBA = 3,
        LIT_ALPHA = 4,
        LIT_LUMINANCE_ALPHA = 5
    };

    std::size_t GetObjectSize() const override { return sizeof(CLitBitmap); }
    bool IsValid() const override { return m_picture != nullptr; }

    /// Replaces the pixels; false, leaving none, for an empty text. Line feeds start new lines,
    /// which `alignment` aligns horizontally. `scale` enlarges the font, for dense screens.
    bool RenderText(const CLitLogFont& font, const QString& text, Mode mode = LIT_ALPHA,
                    Qt::Alignment alignment = Qt::AlignLeft, float scale = 1);

    /// Draws with the lower left corner at `position`, in the current matrices and at that depth.
    /// The part that reaches into the view is drawn even when the corner lies outside. `color`
    /// (0 to 1) is added to the pixels' colour, `alpha` multiplies theirs; the caller enables
    /// blending.
    void DrawAt(float alpha, const sglVec3f& color, const sglVec3f& position) const;
    void DrawAt(const CLitColor& color, const sglVec3f& position) const;

    /// Empty without pixels.
    QSize GetSize() const;
    Mode GetMode() const;
    /// Bytes per pixel.
    int GetComponents() const;
    /// Tightly packed rows, bottom row first; null before the first rendering.
    const std::uint8_t* GetPixels() const;

private:
    struct Picture;
    std::shared_ptr<const Picture> m_picture;
};
