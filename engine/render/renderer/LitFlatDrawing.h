#pragma once

#include "Fennix/values/LitColor.h"

#include <initializer_list>

#include <GL/gl.h>

class QRectF;

/// Flat drawing over the viewport of the current drawing context while it lives: in its pixels,
/// unlit, with depth left alone. Blending is set up but not enabled.
class LitFlatDrawing {
public:
    explicit LitFlatDrawing(bool fromTop);
    ~LitFlatDrawing();
    LitFlatDrawing(const LitFlatDrawing&) = delete;
    LitFlatDrawing& operator=(const LitFlatDrawing&) = delete;

    struct Corner {
        float x, y;
        CLitColor color;
    };
    /// Corners in the order around the shape.
    static void DrawShape(std::initializer_list<Corner> corners, GLenum shape = GL_QUADS);
    static void DrawRect(const QRectF& rect, const CLitColor& color);
};
