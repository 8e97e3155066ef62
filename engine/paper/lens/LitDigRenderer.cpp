/*
 * Draws chosen actors as a frame of their own for the lens: the scene manager's actor set is
 * swapped for them, the renderer's ordinary view passes run, and the former set comes back. Locked
 * actors are kept as handles and looked up afresh at each use; as soon as one of them can be
 * shown, they replace the candidates, both in drawing and in the choice that picking relies on.
 * Depth, light and locked names are also offered as properties and written to XML.
 */
#include "engine/paper/lens/LitDigRenderer.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "sgl/draw/sglView.h"
#include "sgl/nodes/sglLight.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

/// Null for an actor that is gone, deleted or hidden.
CLitActor* FindLockedActor(const LitRef<CLitHandle>& handle) {
    // Null is passed on from step to step, so the test at the end covers a missing target, a
    // target that is no actor, and one without a document or scene. An actor that still exists but
    // has left the scene fails IsRegistered.
    auto* const actor = dynamic_cast<CLitActor*>(handle->GetTarget());
    const CLitVornic* const core = actor ? actor->GetVornic() : nullptr;
    const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    return scene && scene->IsRegistered(actor) && actor->GetVisibilityMode() == LIT_MODE_SHOWN
               ? actor
               : nullptr;
}

void SwitchToLensLight(CLitRenderer& renderer, const sglVec3f& direction) {
    const auto light = sglMake<sglDirectionalLight>();
    light->ambient = {0, 0, 0, 1};
    light->diffuse = light->specular = {1, 1, 1, 1};
    // The direction is kept in the camera's frame. Static lighting wants it in global coordinates,
    // so there it is turned by the camera first.
    light->setDirection(renderer.IsStaticLighting()
                            ? renderer.GetCamera()->GetFrame().VectorToGlobal(direction)
                            : direction);
    renderer.DetachLights();
    renderer.AddLight(light.get());
}

} // namespace

// Any number may come in: -0.2 gives 0 and 1.7 gives 1. NaN gives 0 as well, because it fails the
// comparison.
float CLitDigRenderer::GetShare() const { return m_fDepth > 0 ? std::min(m_fDepth, 1.0f) : 0; }

// Drawing

void CLitDigRenderer::RenderLensActors(CLitRenderer& renderer, sglView& view,
                                       const Actors& candidates) {
    const Actors locked = GetLockedActors();
    Render(renderer, view, locked.empty() ? candidates : locked);
}

std::unordered_set<CLitActor*> CLitDigRenderer::ChooseDrawn(const Actors& candidates) const {
    const Actors locked = GetLockedActors();
    // Both sides are const lvalues, so this refers to one of the two lists without a copy.
    const Actors& order = locked.empty() ? candidates : locked;
    // Skips the peeled actors at the front: of 10 actors with a peeled count of 3, the last 7 are
    // returned. The count must not exceed the size, or the range would start behind its end.
    return {order.begin() + std::ptrdiff_t(GetPeeledCount(order.size())), order.end()};
}

void CLitDigRenderer::Render(CLitRenderer& renderer, sglView& view, const Actors& actors) {
    DrawScene(renderer, view, actors);
}

void CLitDigRenderer::DrawScene(CLitRenderer& renderer, sglView& view, const Actors& actors) const {
    // The document's lights are among the actors that are set aside.
    renderer.SetLightingMode(renderer.GetLightingMode());
    if (m_bLightOn) SwitchToLensLight(renderer, m_lightPosition);
    // These rollbacks last until the method returns, whichever way it does, so they are still in
    // force while the lights are restored at the bottom.
    const QScopedValueRollback lights(renderer.m_switches.m_bKeepLights, true);
    const QScopedValueRollback overlays(renderer.m_switches.m_bOverlays, false);
    const QScopedValueRollback depths(renderer.m_nTransparencyFrames, 0);
    // No zoom is 0 here: a scale of 1 gives 0, a scale of 0.25 gives 0.75.
    const QScopedValueRollback zoom(renderer.m_fLensZoom, 1 - GetScale());
    // The cheap way of a hurried frame draws the whole document.
    const bool hurried = IsFrameInterrupted();
    if (hurried) SetInterruptedMode(renderer, false);

    CLitSceneManager& scene = *renderer.GetSceneManager();
    scene.GetSceneRoot(); // brought up to date while it is whole
    // The push has to precede the removal, because the pop below brings back the set that was
    // current at this point.
    scene.PushActorSet();
    scene.RemoveAllActors();
    scene.AddActors(actors);
    if (renderer.BeginView(renderer.GetViewport()->GetSize(), view, renderer.GetCamera())) {
        renderer.RenderViewAccum(view);
        renderer.EndView(view, renderer.GetCamera());
    }
    // Stands outside the condition, so that the scene gets its actors back even if BeginView
    // refuses and nothing is drawn.
    scene.PopActorSet();

    if (hurried) SetInterruptedMode(renderer, true);
    if (!m_bLightOn) return;
    // The lens's light goes, and setting the mode that is already set brings the usual lights
    // back. This has to follow the pop, as the document's lights are among the actors that it
    // returns.
    renderer.DetachLights();
    renderer.SetLightingMode(renderer.GetLightingMode());
}

// Locked actors

void CLitDigRenderer::SetLockedActors(const Actors& actors) {
    // Replaces the former list rather than adding to it.
    m_locked.clear();
    for (CLitActor* const actor : actors)
        m_locked.push_back(LitMake<CLitHandle>(actor));
}

// Keeps the order of locking. A hidden actor is left out here but stays in m_locked, so it counts
// again once it is shown.
CLitDigRenderer::Actors CLitDigRenderer::GetLockedActors() const {
    Actors actors;
    for (const LitRef<CLitHandle>& handle : m_locked)
        if (CLitActor* const actor = FindLockedActor(handle)) actors.push_back(actor);
    return actors;
}

bool CLitDigRenderer::HasLockedActors() const {
    // The same test as in GetLockedActors, so this is true exactly when that list isn't empty, but
    // it stops at the first hit.
    return std::ranges::any_of(m_locked, FindLockedActor);
}

void CLitDigRenderer::SetLockedNames(const QString& names) {
    const CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    const CLitObjGlobalServer* const server = core ? core->GetObjGlobalServer() : nullptr;
    Actors locked;
    if (server)
        for (const QString& ident : names.split(u'#', Qt::SkipEmptyParts)) {
            // Modifiables are searched first, other objects after them. The cast then drops
            // unknown names and whatever isn't an actor.
            CLitModifiable* const object = server->FindModifiable(ident);
            if (auto* const actor =
                    dynamic_cast<CLitActor*>(object ? object : server->FindObject(ident)))
                locked.push_back(actor);
        }
    // Reached without a document too: the list is then empty, and the call unlocks everything.
    SetLockedActors(locked);
}

QString CLitDigRenderer::GetLockedNames() const {
    QString names;
    for (const LitRef<CLitHandle>& handle : m_locked)
        // Also what is hidden: it may be shown again.
        if (auto* const node = dynamic_cast<CLitAssyNode*>(handle->GetTarget());
            node && node->GetAssyRoot())
            names += node->GetIdent() + u'#';
    return names;
}

// Properties

void CLitDigRenderer::GetModifiers(CLitModifierList& list, bool all) {
    // Built at the first call and shared by all lens renderers; the object that an entry works on
    // is handed over in Append.
    static const auto s_properties = [] {
        const auto self = [](CLitDigRenderer& renderer) { return &renderer; };
        LitPropertyTable<CLitDigRenderer> table;
        table.AddField(LitMake<CLitPropNumerical<float>>(u"Digger.Depth"), self,
                       &CLitDigRenderer::m_fDepth);
        table.AddField(LitMake<CLitPropVect>(u"Digger.LightPos"), self,
                       &CLitDigRenderer::m_lightPosition);
        table.AddField(LitMake<CLitProp<bool>>(u"Digger.LightOn"), self,
                       &CLitDigRenderer::m_bLightOn);
        // Can be read but not set: the setter does nothing, since the value follows from the
        // locked actors.
        table.Add(LitMake<CLitProp<bool>>(u"Digger.Lock"), &CLitDigRenderer::HasLockedActors,
                  [](CLitDigRenderer&, bool) {});
        // As pictures of the lens have it.
        table.Add(MakePropertyPrototype<CLitPropString>(u"Panel2d.Digger.ListActor",
                                                        {.m_nOff = LIT_PROP_ANIMATABLE}),
                  &CLitDigRenderer::GetLockedNames, &CLitDigRenderer::SetLockedNames);
        return table;
    }();
    s_properties.Append(*this, list, all);
}

// Views alone keep what is locked, and it stays locked while the time moves.
void CLitDigRenderer::ApplyNeutralValue(CLitIModifier* modifier) {
    // A track's modifier has no value of its own.
    const CLitProperty* const present = modifier ? modifier->GetProperty() : nullptr;
    if (!present || present->IsAnimatable()) CLitModifiable::ApplyNeutralValue(modifier);
}

void CLitDigRenderer::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    SaveLensObject(*this, parent, context);
}

platform::XmlElement SaveLensObject(CLitModifiable& object, const platform::XmlElement& parent,
                                    CLitSaveContext* context) {
    // The element is returned so that the lens can nest those of its renderers in it.
    const platform::XmlElement element = XmlAppendElement(parent, object.GetClassName());
    XmlSetAttribute(element, "Ident", object.GetName());
    object.SaveNeutral(element, context);
    object.SaveTracks(element, context);
    return element;
}

float CLitDigZoom::GetScale() const {
    // Single precision gives no picture of a smaller share of the view.
    constexpr float LEAST = 1e-3f;
    // A depth of 0.75 gives 0.25, which magnifies four times. A depth of 1 would give 0 and an
    // endless magnification, so the scale stops at 0.001.
    return std::max(1 - GetShare(), LEAST);
}
