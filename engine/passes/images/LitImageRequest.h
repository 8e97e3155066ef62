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

/// Request for an image of a viewport.
struct LitImageRequest {
    /// Null for the document's current image profile. Never changed.
    const CLitImageProperties* m_pSettings = nullptr;
    /// 24, or 32 for a transparent background.
    int m_nBitsPerPixel = 32;
    /// Without a region: the sheet of paper, not the whole viewport.
    bool m_bCropToPaper = true;
    /// Null for the sheet or the viewport.
    const LitIImageRegion* m_pRegion = nullptr;
};
