/*
 * Looks up, swaps and removes statelets in a drawable's first state set, and hands out shared
 * statelet objects for common render states. Changes are made in a copy of the list, which the
 * drawable then receives. The fixed states are local statics, built at their first use.
 * Transparency and line width each keep one object behind a mutex and replace it when another mode
 * or width is wanted.
 */
#include "engine/geometry/mesh/LitStatelets.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "Fennix/values/LitColor.h"
#include "sgl/state/sglAntiAliasLine.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglFrontFace.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglTransparency.h"

#include <algorithm>
#include <mutex>

sglMaterial* FindMaterial(const sglDrawable& drawable) {
    for (const auto& statelet : GetStatelets(drawable))
        if (statelet->getType() == sglStateletType::Material)
            return static_cast<sglMaterial*>(statelet.get());
    return nullptr;
}

void PaintLines(sglGeoSet& lines, const CLitColor& color) {
    // Bytes from 0 to 255 become 0 to 1: 51 gives 0.2.
    const sglVec4f value{color.m_nRed / 255.0f, color.m_nGreen / 255.0f, color.m_nBlue / 255.0f,
                         color.m_nAlpha / 255.0f};
    lines.setColors(SGL_OVERALL, geoset::Fill<sglVec4f>(1, [&](std::size_t) { return value; }));
}

void ReplaceStatelet(sglDrawable& drawable, const sglRef<sglStatelet>& statelet) {
    sglStateletList::Statelets statelets = GetStatelets(drawable);
    // Only the first of the type is replaced; a second one further back stays.
    const auto place = std::find_if(statelets.begin(), statelets.end(), [&](const auto& other) {
        return other->getType() == statelet->getType();
    });
    if (place == statelets.end())
        statelets.push_back(statelet);
    else
        *place = statelet;
    drawable.setStatelets(0, std::move(statelets));
}

void RemoveStatelets(sglDrawable& drawable, int type) {
    sglStateletList::Statelets statelets = GetStatelets(drawable);
    // The count of erased statelets decides: when it is 0, the drawable keeps the list it has.
    if (std::erase_if(statelets, [=](const auto& other) { return other->getType() == type; }))
        drawable.setStatelets(0, std::move(statelets));
}

const sglRef<sglStatelet>& LightingStatelet(bool on) {
    static const sglRef<sglStatelet> states[] = {sglMake<sglLighting>(false),
                                                 sglMake<sglLighting>(true)};
    // false picks the first entry and true the second, so their order in the array matters.
    return states[on];
}

sglRef<sglStatelet> TransparencyStatelet() {
    static std::mutex mutex; // guards the kept one
    static sglRef<sglTransparency> kept;
    // Made on each call to learn the present mode, and dropped when the kept one already has it.
    const auto now = sglMake<sglTransparency>(true);
    const std::lock_guard lock(mutex);
    if (!kept || kept->getMode() != now->getMode()) kept = now;
    return kept;
}

const sglRef<sglStatelet>& SmoothLinesStatelet() {
    static const sglRef<sglStatelet> smooth = sglMake<sglAntiAliasLine>(true);
    return smooth;
}

const sglRef<sglStatelet>& NoCullingStatelet() {
    static const sglRef<sglStatelet> off = sglMake<sglCullMode>(sglCullMode::eOFF);
    return off;
}

const sglRef<sglStatelet>& ClockwiseStatelet() {
    static const sglRef<sglStatelet> clockwise = sglMake<sglFrontFace>(GL_CW);
    return clockwise;
}

const sglRef<sglStatelet>& OnTopStatelet() {
    static const sglRef<sglStatelet> always = sglMake<sglDepthTest>(GL_ALWAYS);
    return always;
}

sglRef<sglStatelet> LineWidthStatelet(float width) {
    static std::mutex mutex; // guards the kept one
    static sglRef<sglLineWidth> kept;
    const std::lock_guard lock(mutex);
    // Only the last width is kept: asking for 1, 2 and 1 again makes three objects.
    if (!kept || kept->getWidth() != width) kept = sglMake<sglLineWidth>(width);
    return kept;
}
