#pragma once

#include "engine/render/gl/LitTile.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <QImage>

#include <cstdlib>

namespace test {

/// The picture of a window so many times as large, drawn in one piece, with lines that are wider in
/// proportion: what a large image has to look like.
inline QImage DrawEnlarged(CLitViewport& viewport, int scale) {
    const QSize size = viewport.GetSize(), large = size * scale;
    viewport.OnSize(large.width(), large.height());
    const CLitCamera& camera = *viewport.GetCamera();
    LitTile tile;
    tile.m_frustum = camera.GetFrustum();
    tile.m_dNear = camera.GetNear();
    tile.m_dFar = camera.GetFar();
    tile.m_pixels = {0, double(large.width()), 0, double(large.height())};
    tile.m_fSizeScale = tile.m_fLineScale = float(scale);
    LitTile::SetCurrent(&tile);
    CLitDC::GetCurrent().SetMode(LitDrawMode::LIT_TILES);
    const QImage picture = viewport.ReadPicture()->ToImage();
    CLitDC::GetCurrent().SetMode(LitDrawMode::LIT_SCREEN);
    LitTile::SetCurrent(nullptr);
    viewport.OnSize(size.width(), size.height());
    return picture;
}

/// Of both pictures, which have the same size: those whose brightness differs visibly.
inline int CountDifferentPixels(const QImage& a, const QImage& b) {
    constexpr int VISIBLE = 12;
    int count = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x)
            count += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y))) > VISIBLE;
    return count;
}

} // namespace test
