/*
 * Turns the generated parts into a document with a tree of groups and actors. makeCore prepares an
 * empty one, and makeDocument moves the mesh of each part out of the generated scene into an actor
 * of its own. The scene manager takes in the groups once the tree is complete.
 */
#include "benchmarks/engine/GeneratedDocument.h"

#include "benchmarks/engine/GeneratedParts.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

LitRef<CLitVornic> bench::makeCore() {
    const auto core = LitMake<CLitVornic>();
    // Set before the scene is created, so that the server is in place by then.
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    core->GetSceneManager()->CreateScene();
    return core;
}

LitRef<CLitVornic> bench::makeDocument(int parts) {
    constexpr int GROUP_SIZE = 50;
    const LitRef<CLitVornic> core = makeCore();
    const std::int32_t name = CLitPropIDServer::Instance().GetID(u"Actor.Name");
    const std::int32_t location = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const sglRef<sglGroup> scene = makeParts(parts, MeshForm::Strips);
    CLitKAssyRoot& root = *core->GetSceneManager()->GetAssyRoot();
    LitRef<CLitKAssyGroup> group;
    for (int i = 0; i < parts; ++i) {
        // Starts a group at parts 0, 50, 100 and so on. 120 parts make groups of 50, 50 and 20,
        // and the first pass always makes one, so group isn't null below.
        if (i % GROUP_SIZE == 0) {
            group = LitMake<CLitKAssyGroup>(core.get());
            group->SetName(QStringLiteral("G%1").arg(i / GROUP_SIZE));
            group->SetDisplayName(QStringLiteral("Assembly %1").arg(i / GROUP_SIZE));
            root.AddChild(group.get());
            group->AddNeutralProperty(name);
            group->AddNeutralProperty(location);
        }
        // Child i of the scene is the transform of part i; the cast throws if it is something
        // else.
        auto& place = dynamic_cast<sglTransform<float>&>(*scene->getChild(std::size_t(i)));
        // The reference keeps the geode alive between leaving the transform and joining the actor.
        const sglRef<sglNode> geode = place.getChild(0);
        place.removeChild(geode.get());
        const auto part = LitMake<CLitActorMesh>(core.get());
        part->SetName(QStringLiteral("P%1").arg(i));
        part->SetDisplayName(QStringLiteral("Part %1").arg(i));
        part->SetGeode(geode.get());
        group->AddChild(part.get());
        // The geode has left its transform, so the actor has to take over the placement as its own
        // frame.
        part->SetLocalFrame(CLitFrame(place));
        part->AddNeutralProperty(name);
        part->AddNeutralProperty(location);
    }
    LitActorList actors;
    std::vector<CLitAssyNode*> branches;
    for (CLitAssyNode& child : root.GetChildren())
        branches.push_back(&child);
    // The groups are enough as branches, since the parts hang below them.
    core->GetSceneManager()->TakeIn(branches, actors);
    core->GetSceneManager()->GetSceneRoot();
    return core;
}
