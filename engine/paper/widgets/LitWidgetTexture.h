#pragma once

#include "sgl/base/sglRef.h"

class CLitImage;
class QPolygonF;
class QRectF;
class sglTexture2D;

/// An image that a widget draws over a rectangle. It is uploaded when it is first drawn.
class LitWidgetTexture {
public:
    LitWidgetTexture();
    ~LitWidgetTexture();
    LitWidgetTexture(const LitWidgetTexture&) = delete;
    LitWidgetTexture& operator=(const LitWidgetTexture&) = delete;

    /// Null for none.
    void SetImage(const CLitImage* image);
    /// Multiplied by the current colour, in coordinates whose y grows downwards. Without an image
    /// the rectangle is filled with that colour.
    void Draw(const QRectF& rect) const;
    /// The same for a convex part of the rectangle.
    void Draw(const QRectF& rect, const QPolygonF& part) const;

private:
    sglRef<sglTexture2D> m_texture;
};
