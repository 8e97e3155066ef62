#include "engine/render/LitRenderer.h"

// Steps of a frame that other sources bring. In a program without such a source these stand in for
// it and draw nothing; where there is one, the linker takes that.

#define LIT_ABSENT __attribute__((weak))

// Overlays
LIT_ABSENT void CLitRenderer::DrawWidgetLayer(int) {}
LIT_ABSENT void CLitRenderer::DrawStatsOverlay() {}
LIT_ABSENT void CLitRenderer::DrawSelectionHighlight(const std::vector<CLitObject*>&, bool) {}
LIT_ABSENT void CLitRenderer::DrawSelectedObjects(const std::vector<CLitObject*>&, bool) {}
LIT_ABSENT void CLitRenderer::DrawTextAnnotations() {}
LIT_ABSENT void CLitRenderer::DrawInterferences(sglView&, const Actors&) {}

// Effects in screen space
LIT_ABSENT void CLitRenderer::ApplyScreenSpaceEffects() {}
LIT_ABSENT void CLitRenderer::ApplyMaterialProgram(const sglMaterial&) {}
LIT_ABSENT void CLitRenderer::UpdateShadowMap() {}
LIT_ABSENT void CLitRenderer::BlurAttachment(int, CLitGLFrameBuffer&, LitAttachment, float, int) {}

// Shadows on the ground
LIT_ABSENT void CLitRenderer::RenderGroundShadowTexture(bool) {}
LIT_ABSENT void CLitRenderer::UpdateGroundShadowTexture(bool) {}
LIT_ABSENT void CLitRenderer::DrawGroundShadow() {}
LIT_ABSENT void CLitRenderer::DrawGroundShadowFromFrameBuffer() {}
LIT_ABSENT void CLitRenderer::ReleaseGroundShadowTexture() {}
LIT_ABSENT void CLitRenderer::InvalidateGroundShadow() {}
