/*
 * Lowers the opacity of an annotation as its plane turns away from the viewer, judged by the
 * modelview matrix current at the call.
 */
#include "engine/actors/pmi/LitPmiFade.h"

#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "sgl/sglVec.h"

#include <algorithm>
#include <cmath>

#include <GL/gl.h>

float FadePmiAlpha(float alpha) {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    if (!viewport || !CLitViewportPropSet::Of(viewport->GetVornic()).GetPmiAutoFade()) return alpha;
    float matrix[16];
    glGetFloatv(GL_MODELVIEW_MATRIX, matrix);
    // The third column is the plane's normal in eye coordinates; normalising removes any scale.
    const float facing = sglVec3f{matrix[8], matrix[9], matrix[10]}.normalized().z;
    // A facing of 0.5 leaves 0.5^4 = 0.0625, so 0.9375 is subtracted and an alpha of 0.5 gives
    // -0.4375.
    return alpha - (1 - std::pow(std::max(facing, 0.0f), 4.0f));
}
