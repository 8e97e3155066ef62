/*
 * Makes annotation actors from their XML elements in two passes. Create builds the actor with its
 * drawable and loads its values; Resolve later finds the same actor through its element and reads
 * the anchors again, when the objects that they refer to exist. The load context is handed through
 * both.
 */
#include "engine/factories/LitAnnotationFactory.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropertySet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

LitRef<CLitModifiable> CLitAnnotationFactory::CreateSample() {
    return m_pVornic ? CreateActor(*m_pVornic) : nullptr;
}

bool CLitAnnotationFactory::Create(const platform::XmlElement& element, LitCreatedObjects& created,
                                   bool attach, CLitLoadContext& context) {
    // All reasons to give up come before LoadObject, so on false nothing has been loaded from the
    // element.
    if (!m_pVornic || !m_pVornic->GetSceneManager()) return false;
    const LitRef<CLitActor> actor = CreateActor(*m_pVornic);
    if (!actor) return false;
    actor->SetName(XmlGetAttribute(element, "Ident"));
    // An annotation without a drawable is still loaded; it just gets no geode here.
    if (const sglRef<sglDrawable> drawable = CreateDrawable(*actor))
        actor->SetGeode(MakeAnnotationGeode(drawable.get()).get());
    Prepare(*actor, element, context);
    LoadObject(element, *actor, created, attach, context);
    Complete(*actor, element, context);
    return true;
}

bool CLitAnnotationFactory::Resolve(const platform::XmlElement& element, CLitLoadContext& context) {
    auto* const actor = dynamic_cast<CLitActor*>(FindObject(element, context));
    if (!actor) return false;
    // The group above has its place now. Free anchors are in world coordinates.
    if (actor->GetFrameParent()) actor->UpdateNow();
    // In the first pass, anchors waited for objects that stand later in the file.
    CLitModifierList modifiers;
    actor->AppendAnchorModifiers(modifiers);
    // Holds nothing but anchor properties, which limits the second reading to them.
    const auto anchors = LitMake<CLitPropertySet>();
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        if (modifier && modifier->GetProperty()) anchors->SetProperty(modifier->GetProperty());
    CLitModifiable::ReadNeutralInto(element, *anchors,
                                    {m_pVornic->GetObjGlobalServer(), actor, &context});
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        if (modifier) modifier->Apply(modifier->GetProperty());
    // Publications take the transforms of the parent group after their anchors are applied and
    // before UpdateFromAnchors works from the result.
    if (auto* const publication = dynamic_cast<CLitPub*>(actor))
        publication->ApplyParentTransforms(context.m_pParentGroup);
    actor->UpdateFromAnchors();
    return true;
}
