/*
 * Fills a new geode with clones of the source's draw components, then copies its anchors. The
 * geode is complete before the target receives it and, if the static switch allows, before it
 * joins the scene's collaborations node. Anchors are copied even when the source has no geode.
 */
#include "engine/scene/drawn/LitCopyComponents.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitDrawComponent.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

void CopyComponentsAndAnchors(CLitActor& target, const CLitActor& source) {
    if (const sglGeode* const geode = source.GetGeometryGeode()) {
        const auto copy = sglMake<sglGeode>();
        for (const auto& drawable : source.GetDrawables())
            if (const auto* const component =
                    dynamic_cast<const CLitDrawComponent*>(drawable.get()))
                copy->addGeometry(LitClone(*component).get());
        if (const auto* const record = dynamic_cast<const CLitUserData*>(geode->getUserData())) {
            // The record is copied, so that naming it after the target leaves the source's own as
            // it was.
            const auto own = sglMake<CLitUserData>(*record);
            own->m_strIdent = target.GetName().toStdString();
            copy->setUserData(own.get());
        }
        target.SetGeode(copy.get());
        CLitSceneManager* const scene =
            target.GetVornic() ? target.GetVornic()->GetSceneManager() : nullptr;
        if (scene && CLitActor::s_bCloneAttachesGeometry)
            scene->GetCollaborationsNode()->addChild(copy.get());
    }
    for (const auto& [id, anchor] : source.GetAnchorMap()) {
        const LitRef<CLitAnchor> copy = LitClone(*anchor);
        // For an anchor that the source doesn't own, the clone's owner stays as LitClone left it.
        if (dynamic_cast<const CLitActor*>(anchor->GetOwner()) == &source)
            copy->SetOwner(&target, false);
        target.AddAnchor(copy.get());
    }
}
