/*
 * Condenses the statelets of a table into flags and one general order of drawing, which orderOf
 * then refines for a single drawable. classify has to run first, and again whenever the statelets
 * change, because orderOf reads only its stored results.
 */
#include "sgl/sglStateTable.h"

#include "sgl/sglAntiAliasLine.h"
#include "sgl/sglAntiAliasPoint.h"
#include "sgl/sglCapabilities.h"
#include "sgl/sglDepthSort.h"
#include "sgl/sglDrawable.h"
#include "sgl/sglHighlight.h"
#include "sgl/sglOcclusionCull.h"
#include "sgl/sglTransparency.h"

// Transparency outranks the rest: blended drawables go back to front even when occlusion testing
// or the depth sort would ask for front to back.
void sglStateTable::classify() {
    using namespace sglStateletType;
    const auto& transparency = get<sglTransparency>(Transparency);
    const auto& depthSort = get<sglDepthSort>(DepthSort);
    occlusionTested = get<sglOcclusionCull>(OcclusionCull).isOn();
    highlighted = get<sglHighlight>(Highlight).isOn();
    m_smoothPoints = get<sglAntiAliasPoint>(AntiAliasPoint).isOn();
    // With multisampling on, line smoothing does not affect the order.
    m_smoothLines = get<sglAntiAliasLine>(AntiAliasLine).isOn() && !sgl::s_multisample;

    if (transparency.isOn() && transparency.getMode() != sglTransparency::eMULTISAMPLE)
        m_order = BackToFront;
    else if (occlusionTested || depthSort.getMode() == sglDepthSort::eFRONT_TO_BACK)
        m_order = FrontToBack;
    else
        m_order = depthSort.getMode() == sglDepthSort::eBACK_TO_FRONT ? BackToFront : Grouped;
}

sglStateTable::Order sglStateTable::orderOf(const sglDrawable& drawable) const {
    // What is smoothed mixes with what lies behind it.
    if (m_smoothPoints && drawable.getPrimitiveClass() == SGL_POINTS) return BackToFront;
    if (m_smoothLines && drawable.getPrimitiveClass() == SGL_LINES) return BackToFront;
    return m_order;
}
