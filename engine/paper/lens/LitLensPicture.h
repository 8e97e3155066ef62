#pragma once

#include <QRect>

#include <functional>
#include <vector>

class CLitRC;
class LitLensView;
struct LitLensCircle;

/// Contents of the lens, kept to be laid over any number of the viewport's pictures. It lies in a
/// frame buffer of its own; without frame buffers it is drawn in the window and copied to a
/// texture, since sections and layers need the stencil buffer that could mask the lens. Every call
/// needs the render context current.
class LitLensPicture {
public:
    /// Keeps the lens's square of what `draw` draws. Without frame buffers this overwrites the
    /// window's colour and depth.
    void Take(CLitRC& rc, const LitLensView& view, const std::function<void()>& draw);
    void Clear() { m_bTaken = false; }
    /// The round part of it, at its place; nothing without a picture.
    void DrawTexturedDisk(CLitRC& rc, const LitLensView& view, const LitLensCircle& circle) const;
    /// Of pixels that are counted from the bottom, row by row: 1 beside the lens's square. None
    /// without a picture.
    std::vector<float> ReadDepths(const CLitRC& rc, const QRect& pixels) const;
    void ReleaseGLObjects();

private:
    void CopyFromWindow(const QSize& size);

    bool m_bTaken = false;
    unsigned m_nTexture = 0;
    QSize m_textureSize;
    QRect m_square;
    /// Of the square, which the window doesn't keep.
    std::vector<float> m_depths;
};
