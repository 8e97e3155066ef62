/*
 * Works out from a table's statelets in which order its drawables have to be drawn. Call classify
 * once the statelets are in place, since orderOf only reads what it stored.
 */
#include "sgl/state/sglStateTable.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/draw/sglDepthSort.h"
#include "sgl/draw/sglOcclusionCull.h"
#include "sgl/geosets/sglDrawable.h"
#include "sgl/state/sglAntiAliasLine.h"
#include "sgl/state/sglAntiAliasPoint.h"
#include "sgl/state/sglHighlight.h"
#include "sgl/state/sglTransparency.h"

void sglStateTable::classify() {
    using namespace sglStateletType;
    const auto& transparency = get<sglTransparency>(Transparency);
    const auto& depthSort = get<sglDepthSort>(DepthSort);
    occlusionTested = get<sglOcclusionCull>(OcclusionCull).isOn();
    highlighted = get<sglHighlight>(Highlight).isOn();
    m_smoothPoints = get<sglAntiAliasPoint>(AntiAliasPoint).isOn();
    // With multisampling, antialiased lines get no order of their own.
    m_smoothLines = get<sglAntiAliasLine>(AntiAliasLine).isOn() && !sgl::s_multisample;

    // Blending needs what lies behind to be there already, so it wins over the occlusion test and
    // the depth sort: a blended table that asks for eFRONT_TO_BACK still gets BackToFront.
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
