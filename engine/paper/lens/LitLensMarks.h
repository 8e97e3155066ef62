#pragma once

#include "engine/paper/lens/LitLensView.h"

// What is drawn on the lens besides its handles. All need a LitLensDrawing.

/// Marks the centre.
void DrawLensCross();
/// Marks a lens that stands in for a captured picture.
void DrawLensHatch(const LitLensCircle& circle);
/// A wedge from the rim to a pixel; nothing for one inside the lens.
void DrawLensPointer(const LitLensCircle& circle, const QPointF& pixel);
/// The light on a ball that fills the lens: two circles through it, and a cone towards the centre.
void DrawLightGizmo(const LitLensCircle& circle, const sglVec3f& light);
