#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/viewport/LitViewportManager.h"

CLitKAssyGroup* CLitKAssyGroup::Clone() const { return new CLitKAssyGroup(*this); }

void CLitKAssyGroup::CopyFrom(const CLitModifiable& source) {
    if (m_pVornic) SetKeyframer(m_pVornic->GetKeyframer());
    CLitAssyGroup::CopyFrom(source);
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&source);
    if (!group) return;
    m_bUpdateEnabled = group->m_bUpdateEnabled;
    SetVisibilityMode(group->GetVisibilityMode());
    m_nNodeType = group->m_nNodeType;
    CLitLoadOnDemandManager* const demand = m_pVornic && m_pVornic == group->GetVornic()
                                                ? m_pVornic->GetLoadOnDemandManager()
                                                : nullptr;
    if (demand) demand->GetEditedProducts().Copy(*group, *this);
    CopyAnchoredAnnotations(*group);
}

bool CLitKAssyGroup::IsCopyable() const {
    if (!IsSpecialActor()) return true;
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene || !scene->IsCloning() || IsCuttingPlane()) return false;
    // What points at a part comes with that.
    return std::ranges::all_of(GetAnchorMap(), [this](const auto& entry) {
        const CLitDraw* const owner = entry.second->GetOwner();
        return !owner || owner == this;
    });
}

/// The copied anchors that were the source's are the other group's now.
static void AttachAnchors(const CLitKAssyGroup& source, const CLitKAssyGroup& annotation,
                          CLitKAssyGroup& copy, CLitKAssyGroup& owner) {
    // It may just be under construction, and without a reference.
    copy.AddRef(1);
    for (const auto& [id, anchor] : annotation.GetAnchorMap()) {
        CLitAnchor* const copied = anchor->GetOwner() == &source ? copy.FindAnchor(id) : nullptr;
        if (!copied) continue;
        copied->SetOwner(&owner, &copy != &owner);
        copy.AddNeutralProperty(CLitPropAnchor::GetIDOf(id));
    }
    copy.FollowAnchorOwner(owner);
    copy.ReleaseRef(1);
}

// An annotation that points at the source gets a copy that points at the copy.
void CLitKAssyGroup::CopyAnchoredAnnotations(const CLitKAssyGroup& source) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene || !scene->IsCloning()) return;
    const std::vector<CLitIObsActor*> observers = source.GetObservers();
    for (CLitIObsActor* observer : observers) {
        auto* const annotation = dynamic_cast<CLitKAssyGroup*>(observer);
        if (!annotation || !annotation->HasKind(LIT_KIND_PUBLICATION | LIT_KIND_LIGHT)) continue;
        // A route's points may lie in the route itself; the copy's lie in the copy.
        if (annotation == &source) {
            AttachAnchors(source, source, *this, *this);
            continue;
        }
        // Those that belong to no assembly stay alone: also removed ones, and copies, which begin
        // to observe before they have a place.
        if (CLitAssyGroup* parent = annotation->GetParent(); !parent || parent->AsRoot()) continue;
        CopyAnchors(source, *annotation, *scene);
    }
}

void CLitKAssyGroup::CopyAnchors(const CLitKAssyGroup& source, CLitKAssyGroup& annotation,
                                 CLitSceneManager& scene) {
    if (std::ranges::none_of(annotation.GetAnchorMap(), [&source](const auto& entry) {
            return entry.second->GetOwner() == &source;
        }))
        return;
    LitRef<CLitKAssyGroup> copy;
    if (CLitActor* known = scene.FindClone(annotation.AsActor())) copy = known->AsKGroup();
    if (!copy) {
        copy = LitClone(annotation);
        scene.AddClone(annotation.AsActor(), copy->AsActor());
    }
    copy->ReplaceLinkedObject(source, this);
    AttachAnchors(source, annotation, *copy, *this);
    const std::int32_t mode = annotation.GetVisibilityMode();
    if (CLitViewportManager* viewports = m_pVornic->GetViewportManager())
        viewports->ApplyVisibilityMode(copy->AsActor(), mode);
    else
        copy->SetVisibilityMode(mode);
}
