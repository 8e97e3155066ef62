#pragma once

#include "engine/render/gl/LitTile.h"
#include "Fennix/object/LitRef.h"

#include <QRectF>
#include <QSize>

class CLitBufferColor;
class CLitImageProperties;
class CLitViewport;

/// Renders an image of any size with a viewport: the camera's view volume is cut into tiles as
/// large as the viewport, each is drawn as an ordinary frame and copied into the image. Tiles
/// overlap by a margin that is thrown away, so that wide lines and effects leave no seams.
///
/// While a tile is drawn, LitTile::GetCurrent describes it and the current drawing context is in
/// its tile mode. The window keeps its size and isn't presented, but the viewport's kept picture is
/// lost.
class CLitRendererHighResolution {
public:
    /// The viewport has its frame buffers, if it uses any. `region`, in its pixels from the top,
    /// fills the image.
    CLitRendererHighResolution(CLitViewport& viewport, const QRectF& region);

    /// Null when the image doesn't fit into memory or the viewport can't draw. With 32 bits and
    /// frame buffers the background is transparent.
    LitRef<CLitBufferColor> Render(const QSize& size, const CLitImageProperties& settings,
                                   int bitsPerPixel);

private:
    class Mode;

    /// `corner` is the tile's lower left pixel in the image.
    LitTile MakeTile(const QPoint& corner, const QSize& imageSize) const;
    void RenderTiles(CLitBufferColor& image);
    /// `spare`: what the frame buffer's spare colour holds, if it is drawn to as well.
    bool RenderTile(CLitBufferColor& tile, CLitBufferColor* spare = nullptr);
    bool IsBackgroundOnlyBehind() const;
    /// On two backgrounds at once, whose difference shows how much shines through.
    bool RenderTransparentTile(CLitBufferColor& tile);

    CLitViewport& m_viewport;
    const QRectF m_region;
    /// The camera's, of the whole viewport.
    sglWindow m_frustum{};
    bool m_bFailed = false;
};
