#pragma once

class CLitViewport;

/// Line widths, line ends, motifs and texts are sized in millimetres of the sheet. Returns such a
/// length in device pixels of the viewport. Without paper a millimetre counts as one pixel of an
/// ordinary screen, without a viewport as one device pixel.
float PaperToPixels(float millimetres, const CLitViewport* viewport);

/// PaperToPixels for what is being drawn now: in the current drawing context's viewport, and
/// enlarged in the tiles of a large image.
float PaperToDrawnPixels(float millimetres);

/// The same for a size given in pixels of an ordinary screen.
float ScreenToDrawnPixels(float pixels);
