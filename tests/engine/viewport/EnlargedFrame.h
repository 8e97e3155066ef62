#pragma once

#include "engine/render/gl/LitTile.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "tests/support/Photograph.h"

#include <QImage>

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

} // namespace test
