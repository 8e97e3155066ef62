/*
 * Carries OpenGL through a pass of drawables while changing little between them. A pass begins
 * with reset, which applies everything and creates the drawer; then apply and draw alternate, and
 * finish ends it. The drawer may hold drawables back, so it is flushed before state changes under
 * them. On top of the statelets in force, draw adds smoothing and outlines, and drawCall may show
 * an unlit material by its emission, which has to be undone before anything else relies on the
 * lighting state.
 */
#include "sgl/state/sglStateCache.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglAntiAliasLine.h"
#include "sgl/state/sglAntiAliasPoint.h"
#include "sgl/state/sglAntiAliasPolygon.h"
#include "sgl/state/sglBlending.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglDepthMask.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglPolyStyle.h"
#include "sgl/state/sglStateTable.h"
#include "sgl/state/sglTransformStatelet.h"
#include "sgl/state/sglTransparency.h"

using namespace sglStateletType;

bool sgl::s_display_lists_enabled = true;
sgl::DrawHook sgl::s_pre_draw_hook = nullptr;
void* sgl::s_pre_draw_hook_data = nullptr;
sgl::DrawHook sgl::s_post_draw_hook = nullptr;
void* sgl::s_post_draw_hook_data = nullptr;
sgl::SurfaceHook sgl::s_surface_hook = nullptr;
void* sgl::s_surface_hook_data = nullptr;

namespace {

void setCapability(GLenum capability, bool on) {
    on ? glEnable(capability) : glDisable(capability);
}

/// Gives off the colour that the material has without lights.
void applyEmission(const sglMaterial& material) {
    // While this is enabled, the current colour replaces the material colours that it tracks, and
    // the black below would be lost.
    glDisable(GL_COLOR_MATERIAL);
    const sglVec4f& color = material.getDiffuse();
    // The alpha of a lit vertex is that of the diffuse colour, so black has to keep it.
    const sglVec4f black{0, 0, 0, color.w};
    glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, color.data());
    glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE, black.data());
}

/// 0 when it is drawn without one.
unsigned displayListOf(const sglDrawItem& item) {
    return sgl::s_display_lists_enabled ? item.stateSet->getDisplayListId() : 0;
}

} // namespace

void sglStateCache::reset(const sglStateTable& table, const sglTransformStateletBase& transform) {
    m_drawer.emplace();
    // Brings OpenGL in line with the two flags, whatever it had before, because setSmoothing calls
    // OpenGL only when a flag changes.
    glDisable(GL_LINE_SMOOTH);
    glDisable(GL_POINT_SMOOTH);
    m_lineSmoothing = m_pointSmoothing = false;
    m_table = &table;
    // All statelets are in place before the first is applied, since some look up others:
    // sglPolyStyle asks for the material. The transform given here takes the place of the table's
    // own.
    m_applied = table.statelets;
    m_applied[Transform] = &transform;
    for (const sglStatelet* statelet : m_applied)
        statelet->apply(*this);
    announceSurface();
}

void sglStateCache::apply(const sglStateTable& table, const sglTransformStateletBase& transform) {
    // Tables are told apart by address, so one must not change while it is in use. With the same
    // table only the transform can differ.
    if (&table == m_table) {
        applyStatelet(&transform, Transform);
        return;
    }
    m_table = &table;
    const int count = int(m_applied.size());
    bool surfaceChanged = false;
    for (int type = 0; type < count; ++type)
        if (applyStatelet(type == Transform ? &transform : table.statelets[type], type))
            surfaceChanged = surfaceChanged || type == Material || type >= TexEnv;
    if (surfaceChanged) announceSurface();
}

bool sglStateCache::applyStatelet(const sglStatelet* statelet, int type) {
    const sglStatelet*& applied = m_applied[type];
    if (statelet == applied) return false;
    // Two objects with the same index stand for the same state, such as two flat shade models with
    // index 1. The old pointer then stays in m_applied, so that statelet must stay alive.
    // UniqueIndex says nothing about equality.
    if (statelet->getIndex() == applied->getIndex() &&
        statelet->getIndex() != sglStatelet::UniqueIndex)
        return false;
    // What the drawer still holds belongs to the old state and must be drawn under it.
    m_drawer->flush();
    // Recorded before it is applied, because updateDepthMask and updateBlending read the statelets
    // in force and must find the new one.
    applied = statelet;
    statelet->apply(*this);
    // Applying a material sets its ordinary colours, so the emission is put back, now with those
    // of the new material.
    if (m_glowing && type == Material) {
        m_glowing = static_cast<const sglMaterial*>(statelet);
        applyEmission(*m_glowing);
    }
    return true;
}

void sglStateCache::announceSurface() const {
    if (sgl::s_surface_hook && !sglMaterial::lineColorMode)
        sgl::s_surface_hook(sgl::s_surface_hook_data, *this);
}

void sglStateCache::flush() {
    // Needed here as well, because stopGlowing flushes only when something glows.
    m_drawer->flush();
    stopGlowing();
}

void sglStateCache::setDepthsOnly(bool on) {
    // Set first, as updateDepthMask reads it.
    m_depthsOnly = on;
    updateDepthMask();
    if (on)
        glDisable(GL_LIGHTING);
    else
        getApplied<sglLighting>(Lighting).apply(*this);
    announceSurface();
}

void sglStateCache::finish() {
    flush();
    // From here until the next reset there is no drawer, so nothing may be applied, drawn or
    // flushed.
    m_drawer.reset();
    m_table = nullptr;
}

void sglStateCache::updateDepthMask() {
    const auto& transparency = getApplied<sglTransparency>(Transparency);
    // Blended surfaces leave the depths alone, so that they don't hide what is drawn behind them
    // later.
    const bool written = getApplied<sglDepthMask>(DepthMask).isOn() && !transparency.isOn();
    glDepthMask(written || m_depthsOnly || transparency.getMode() == sglTransparency::eMULTISAMPLE);
}

void sglStateCache::updateBlending() {
    const auto& transparency = getApplied<sglTransparency>(Transparency);
    // Transparency by samples turns alpha into coverage and needs no blending. Smoothed points and
    // lines do need it, since OpenGL puts their coverage into alpha.
    const bool bySamples =
        transparency.isOn() && transparency.getMode() == sglTransparency::eMULTISAMPLE;
    setCapability(GL_BLEND, getApplied<sglBlending>(Blending).isOn() ||
                                (transparency.isOn() && !bySamples) || m_pointSmoothing ||
                                m_lineSmoothing);
    if (sgl::s_multisample) setCapability(GL_SAMPLE_ALPHA_TO_COVERAGE, bySamples);
}

void sglStateCache::setSmoothing(bool& current, bool wanted, GLenum capability) {
    if (wanted == current) return;
    m_drawer->flush();
    // A reference to one of the two smoothing flags, which must have its new value before
    // updateBlending reads both.
    current = wanted;
    setCapability(capability, wanted);
    updateBlending();
}

bool sglStateCache::needsPreparing(const sglDrawItem& item) {
    return sglGeoDrawer::needsPreparing(*item.drawable) && !displayListOf(item);
}

void sglStateCache::draw(const sglDrawItem& item) {
    bool points = false;
    bool lines = false;
    bool filled = false;
    const auto style = [&](int side) { return getApplied<sglPolyStyle>(side).getStyle(); };
    switch (item.drawable->getPrimitiveClass()) {
    case SGL_POINTS:
        points = true;
        break;
    case SGL_LINES:
        lines = true;
        break;
    case SGL_POLYGONS:
        // Both sides count: with a filled front and a back in lines, lines and filled are both
        // true, so the back's lines are smoothed in the ordinary draw and the front gets outlines
        // afterwards.
        for (const int side : {PolyFrontStyle, PolyBackStyle}) {
            points |= style(side) == sglPolyStyle::ePOINT;
            lines |= style(side) == sglPolyStyle::eLINE;
            filled |= style(side) == sglPolyStyle::eFILLED;
        }
        break;
    // No flag is set, so both kinds of smoothing go off and no outlines follow.
    case SGL_OTHER_PRIMITIVES:
        break;
    }
    setSmoothing(m_pointSmoothing, points && getApplied<sglAntiAliasPoint>(AntiAliasPoint).isOn(),
                 GL_POINT_SMOOTH);
    setSmoothing(m_lineSmoothing, lines && getApplied<sglAntiAliasLine>(AntiAliasLine).isOn(),
                 GL_LINE_SMOOTH);
    drawCall(item);
    if (filled && getApplied<sglAntiAliasPolygon>(AntiAliasPolygon).isOn()) drawOutlines(item);
}

/// Smooth edges of filled polygons: the same polygons once more, as smooth lines.
void sglStateCache::drawOutlines(const sglDrawItem& item) {
    m_drawer->flush();
    const bool front = getApplied<sglPolyStyle>(PolyFrontStyle).getStyle() == sglPolyStyle::eFILLED;
    const bool back = getApplied<sglPolyStyle>(PolyBackStyle).getStyle() == sglPolyStyle::eFILLED;
    // At least one side is filled, or draw would not have come here, so without the front it is
    // the back.
    const GLenum faces = front && back ? GL_FRONT_AND_BACK : front ? GL_FRONT : GL_BACK;

    // The side that isn't filled has its lines already.
    const auto& cullMode = getApplied<sglCullMode>(CullMode);
    GLenum culled = GL_NONE;
    // With a filled front, a back in lines and culling off, the backs are culled so that their
    // lines aren't drawn twice. If the fronts are culled already, no filled side is visible and
    // everything is culled. If the backs are, nothing needs to change.
    if (front && !back) {
        if (cullMode.getMode() == sglCullMode::eOFF) culled = GL_BACK;
        if (cullMode.getMode() == sglCullMode::eFRONT) culled = GL_FRONT_AND_BACK;
    } else if (back && !front) {
        if (cullMode.getMode() == sglCullMode::eOFF) culled = GL_FRONT;
        if (cullMode.getMode() == sglCullMode::eBACK) culled = GL_FRONT_AND_BACK;
    }
    if (culled != GL_NONE) {
        glCullFace(culled);
        glEnable(GL_CULL_FACE);
    }
    // Stays on afterwards; the next draw switches it off if it isn't wanted.
    setSmoothing(m_lineSmoothing, true, GL_LINE_SMOOTH);
    glPushAttrib(GL_DEPTH_BUFFER_BIT);
    // The outlines lie on polygons whose depths were just written, and GL_LESS would reject them
    // where the depths are equal.
    glDepthFunc(GL_LEQUAL);
    glDepthMask(GL_FALSE);
    glPolygonMode(faces, GL_LINE);
    drawCall(item);
    // The lines must be drawn before the polygon mode, depth state and culling go back.
    m_drawer->flush();
    // These faces were chosen because they are filled, so GL_FILL is what they had.
    glPolygonMode(faces, GL_FILL);
    glPopAttrib();
    if (culled != GL_NONE) cullMode.apply(*this);
}

/// Unlit surfaces whose only colour is that of their material.
bool sglStateCache::canGlow(const sglDrawItem& item) const {
    // Glowing enables OpenGL's lighting although the statelet in force has it off, which a surface
    // or pre-draw hook would come across.
    if (getApplied<sglLighting>(Lighting).isOn() || sglMaterial::lineColorMode ||
        sgl::s_surface_hook || sgl::s_pre_draw_hook || displayListOf(item) ||
        item.drawable->getPrimitiveClass() != SGL_POLYGONS || !item.drawable->drawsFromBuffers())
        return false;
    return static_cast<const sglGeoSet&>(*item.drawable).getColorBinding() == SGL_OFF;
}

// Drivers take long over each change of the colour that vertices without one have, but not over a
// change of material. Without lights, its emission looks the same.
void sglStateCache::startGlowing(const sglMaterial& material) {
    if (m_glowing == &material) return;
    m_drawer->flush();
    if (!m_glowing) {
        // Black still reflects specular light, so the enabled lights go off. Each is noted as a
        // bit for stopGlowing: lights 0 and 2 give 1 + 4 = 5.
        for (int i = 0; i < sgl::s_num_lights; ++i)
            if (glIsEnabled(GLenum(GL_LIGHT0 + i))) {
                m_dimmedLights |= 1u << i;
                glDisable(GLenum(GL_LIGHT0 + i));
            }
        glEnable(GL_LIGHTING);
    }
    m_glowing = &material;
    applyEmission(material);
}

void sglStateCache::stopGlowing() {
    if (!m_glowing) return;
    m_drawer->flush();
    m_glowing = nullptr;
    for (int i = 0; i < sgl::s_num_lights; ++i)
        if (m_dimmedLights >> i & 1) glEnable(GLenum(GL_LIGHT0 + i));
    m_dimmedLights = 0;
    // The statelets in force never changed, so applyStatelet would see nothing to do; applying
    // them directly replaces what glowing had set.
    getApplied<sglLighting>(Lighting).apply(*this);
    getApplied<sglMaterial>(Material).apply(*this);
}

void sglStateCache::drawCall(const sglDrawItem& item) {
    if (canGlow(item))
        startGlowing(getApplied<sglMaterial>(Material));
    else
        stopGlowing();
    const auto callHook = [&](sgl::DrawHook hook, void* data) {
        // Hooks change OpenGL's state for this drawable alone.
        m_drawer->flush();
        const sglGeode* geode = item.drawable->getParent(0);
        hook(data, geode ? geode->getOwner() : nullptr);
    };
    if (sgl::s_pre_draw_hook) callHook(sgl::s_pre_draw_hook, sgl::s_pre_draw_hook_data);
    if (const unsigned list = displayListOf(item)) {
        // A list is drawn at once, so what the drawer holds goes first to keep the order.
        m_drawer->flush();
        glCallList(list);
    } else {
        m_drawer->draw(*item.drawable, *item.stateSet);
    }
    // The flush in callHook draws this drawable before the hook can change the state it needs.
    if (sgl::s_post_draw_hook) callHook(sgl::s_post_draw_hook, sgl::s_post_draw_hook_data);
}
