#pragma once

#include <QRectF>

#include <optional>

class CLitImageProperties;
class CLitViewport;

/// A part of the view that is magnified to a whole image: the lens, an image area.
class LitIImageRegion {
public:
    /// In the viewport's pixels from the top; asked for after the paper's zoom and pan were reset.
    /// Empty when there is nothing to render.
    virtual QRectF GetImageRect(const CLitViewport& viewport) const = 0;

protected:
    ~LitIImageRegion() = default;
};

/// What an image without a region shows.
enum class LitImageExtent {
    LIT_SHEET,
    /// Everything that the window shows, in the proportions of the sheet: there may be more of the
    /// scene beside it, or above and below. Where the sheet is drawn, it is all that is shown.
    LIT_SHOWN,
    LIT_WINDOW
};

/// Request for an image of a viewport.
struct LitImageRequest {
    /// Null for the document's current image profile. Never changed.
    const CLitImageProperties* m_pSettings = nullptr;
    /// 24, or 32 for a transparent background.
    int m_nBitsPerPixel = 32;
    LitImageExtent m_extent = LitImageExtent::LIT_SHEET;
    /// Null for the extent.
    const LitIImageRegion* m_pRegion = nullptr;
    /// Times as many pixels as the settings ask for, on as much paper.
    int m_nScale = 1;
};
