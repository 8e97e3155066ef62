/*
 * Lets actors that look the same use one geometry. AddActors collects the meshes, then Apply
 * cleans their geometry, looks for equal ones and tells the scene. Cleaning has to come first,
 * because hashes and comparisons work on what it leaves. The order of the actors matters too: the
 * first of a shape becomes the source for those after it.
 */
#include "Products/cadhost/conversion/LitCmdCompareAndCloneActors.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitGeoSetCleaning.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/Texts.h"
#include "Products/cadhost/conversion/LitSameGeometry.h"
#include "sgl/geosets/sglGeoSet.h"

#include <unordered_map>

namespace {

enum ComparisonText : int { TEXT_COMPARE = 11482, TEXT_CLEAN = 11483 };

// The actor keeps its colour and opacity, which the document then stores with it.
void ShareGeometry(CLitActorMesh& source, CLitActorMesh& actor) {
    actor.SetDirty(LIT_NODE_ALL);
    actor.UpdateNow();
    {
        // The block ends the life of this object straight after the sharing, before the actor is
        // updated again.
        const CLitActor::OwnLook asItCame(source);
        actor.ShareGeometryOf(&source, true);
    }
    actor.SetDirty(LIT_NODE_ALL);
    actor.UpdateNow();
    static const std::int32_t s_color = CLitPropIDServer::Instance().GetID(u"Actor.Color");
    static const std::int32_t s_alpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    actor.AddNeutralProperty(s_color);
    actor.AddNeutralProperty(s_alpha);
}

} // namespace

CLitCmdCompareAndCloneActors::CLitCmdCompareAndCloneActors(CLitVornic& core) : m_core(core) {}

CLitCmdCompareAndCloneActors::~CLitCmdCompareAndCloneActors() = default;

void CLitCmdCompareAndCloneActors::AddActors(const std::vector<CLitAssyNode*>& nodes) {
    // Nodes without an actor and actors that aren't meshes are passed over. The nodes themselves
    // mustn't be null. The references taken here keep the meshes alive until the command is gone.
    for (CLitAssyNode* const node : nodes)
        if (auto* const mesh = dynamic_cast<CLitActorMesh*>(node->AsActor()))
            m_actors.emplace_back(mesh);
}

bool CLitCmdCompareAndCloneActors::Apply() {
    CLitSceneManager* const scene = m_core.GetSceneManager();
    CLitProgressBar* const progress = m_core.GetProgressBar();
    // The outline thread is stopped before the first change to the geometry. Scene and progress
    // bar may both be missing; the actors are worked on all the same.
    if (scene) scene->StopOutlineThread();
    if (progress) progress->BeginStep(1, platform::text(TEXT_CLEAN));
    CleanGeometry();
    if (progress) {
        progress->SetPos(0);
        progress->SetMessage(platform::text(TEXT_COMPARE));
    }
    ShareEqualGeometry();
    // Observers are told after the sharing is complete, with the root standing for the whole
    // assembly.
    if (CLitKAssyRoot* const root = scene ? scene->GetAssyRoot() : nullptr)
        root->CLitDispatcher<CLitIObsAssy>::Send(&CLitIObsAssy::OnAssyChanged, this,
                                                 std::set<CLitAssyGroup*>{root});
    if (progress) {
        progress->SetPos(0);
        progress->EndStep();
    }
    if (scene) scene->RefreshScene();
    return true;
}

void CLitCmdCompareAndCloneActors::CleanGeometry() const {
    for (const auto& actor : m_actors) {
        // Geometry that is already shared is left as it is.
        if (!actor->IsGeometryUnique()) continue;
        for (const auto& drawable : actor->GetDrawables())
            if (auto* const set = dynamic_cast<sglGeoSet*>(drawable.get())) CleanGeoSet(*set);
    }
}

void CLitCmdCompareAndCloneActors::ShareEqualGeometry() const {
    CLitProgressBar* const progress = m_core.GetProgressBar();
    // The actor whose geometry stands for all that had the same identifier, or look the same.
    std::unordered_map<QString, CLitActorMesh*> byIdentifier;
    // Several shapes may have the same hash, hence a multimap.
    std::unordered_multimap<std::size_t, CLitActorMesh*> byShape;
    // Finds an earlier actor of the same look, or makes this one the source for later ones. The
    // hash only narrows the choice; IsSameGeometry decides, since different shapes can share a
    // hash.
    const auto findSource = [&](CLitActorMesh& actor) -> CLitActorMesh* {
        const std::size_t hash = HashGeometry(actor);
        const auto [begin, end] = byShape.equal_range(hash);
        for (auto other = begin; other != end; ++other)
            if (IsSameGeometry(*other->second, actor)) return other->second;
        return byShape.emplace(hash, &actor)->second;
    };
    double done = 0;
    for (const auto& actor : m_actors) {
        if (progress) progress->SetPos(done++ / double(m_actors.size()));
        if (!actor->GetGeometryGeode()) continue;
        // Actors with the same identifier need one search between them. Say A has identifier 1,
        // and B and C have 2 and look like A: B is compared and finds A, while C takes A from the
        // map without being hashed. The entry holds null until the next line fills it.
        const auto [place, isNew] = byIdentifier.try_emplace(actor->GetGeometryId());
        if (isNew) place->second = findSource(*actor);
        CLitActorMesh& source = *place->second;
        // The key is the identifier that the actor had before any sharing. If the source has the
        // same one, the actor is the source or already uses its geometry, and nothing is left to
        // do.
        if (source.GetGeometryId() != place->first) ShareGeometry(source, *actor);
    }
}
