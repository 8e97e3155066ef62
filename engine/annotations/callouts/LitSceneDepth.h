#pragma once

#include "engine/annotations/callouts/LitDepthMap.h"

class CLitViewport;

/// Both need the viewport's render context current. Where the depth can't be had, all is free.
/// @{
/// Of the picture that has just been drawn into the current target.
LitDepthMap ReadSceneDepth(const CLitViewport& viewport);
/// Draws the depth of the parts and panels on the whole sheet, out of sight and at that size.
LitDepthMap RenderPaperDepth(CLitViewport& viewport, const QSize& size);
/// @}
