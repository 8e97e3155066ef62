/*
 * Converts sheet millimetres and ordinary screen pixels to device pixels. The two functions for
 * drawing take the viewport from the current drawing context and also apply its line scale.
 */
#include "engine/scene/drawn/LitPaperScale.h"

#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"

float PaperToPixels(float millimetres, const CLitViewport* viewport) {
    if (!viewport) return millimetres;
    const CLitIPaper* const paper = viewport->GetPaper();
    return paper ? paper->PaperLengthToScreen(millimetres, *viewport)
                 : millimetres * float(viewport->GetPixelRatio());
}

float PaperToDrawnPixels(float millimetres) {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    // With no paper, a pixel ratio of 2 and a line scale of 3, 0.5 mm becomes 1.5, then 3 pixels.
    return viewport ? PaperToPixels(millimetres * float(viewport->GetHighResLineScale()), viewport)
                    : millimetres;
}

float ScreenToDrawnPixels(float pixels) {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    return viewport ? pixels * float(viewport->GetPixelRatio() * viewport->GetHighResLineScale())
                    : pixels;
}
