#include "engine/storage/io/LitPassingContent.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

#include <map>

namespace {

std::vector<CLitKAssyGroup*> ListPassingInstances(CLitSceneManager& scene) {
    std::vector<CLitAssyNode*> nodes;
    if (CLitKAssyRoot* const root = scene.GetAssyRoot()) root->CollectNodes(nodes);
    std::vector<CLitKAssyGroup*> groups;
    for (CLitAssyNode* const node : nodes)
        if (CLitKAssyGroup* const group = node->AsKGroup();
            group && LitIsPassingFile(group->GetAbsoluteInstanceOfPath()))
            groups.push_back(group);
    return groups;
}

CLitUserData* GetGeometryRecord(const CLitActor& actor) {
    return actor.GetGeode() ? dynamic_cast<CLitUserData*>(actor.GetGeode()->getUserData())
                            : nullptr;
}

} // namespace

LitPassingContent::LitPassingContent(CLitVornic& core) : m_core(core) {
    CLitSceneManager& scene = *core.GetSceneManager();
    std::vector<CLitKAssyGroup*> waiting = ListPassingInstances(scene);
    std::erase_if(waiting, [](const CLitKAssyGroup* group) { return group->IsInstanceLoaded(); });
    CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
    if (demand) demand->LoadGroups(waiting);
    for (CLitKAssyGroup* const group : ListPassingInstances(scene)) {
        if (!group->IsInstanceLoaded()) continue;
        m_instances.push_back({group, group->GetInstanceOfPath(),
                               group->GetAbsoluteInstanceOfPath(), group->IsInstanceResolved(),
                               group->GetInstanceContent()});
        group->SetInstance(QString(), QString(), false, true);
    }

    // Many parts come from few files.
    std::map<QString, bool> files;
    LitActorList actors = scene.GetActors(LitActorCategory::LIT_ALL);
    std::erase_if(actors, [&files](const CLitActor* actor) {
        const auto [file, isNew] = files.try_emplace(actor->GetSourceFile());
        if (isNew) file->second = LitIsPassingFile(file->first);
        return !file->second;
    });
    if (demand) demand->LoadForActors(actors);
    for (CLitActor* const actor : actors)
        if (const CLitUserData* const record = GetGeometryRecord(*actor)) {
            m_geometry.push_back({actor, actor->GetSourceFile(), record->GetName()});
            actor->SetSourceFile(QString());
        }
}

LitPassingContent::~LitPassingContent() {
    for (const Instance& instance : m_instances) {
        instance.m_group->SetInstance(instance.m_reference, instance.m_path, instance.m_bResolved,
                                      true);
        instance.m_group->SetInstanceContent(instance.m_content);
    }
    CLitAObjGlobalServer* const server = m_core.GetObjGlobalServer();
    for (const Geometry& geometry : m_geometry) {
        geometry.m_actor->SetSourceFile(geometry.m_file);
        CLitUserData* const record = GetGeometryRecord(*geometry.m_actor);
        if (!record || record->GetName() == geometry.m_identifier) continue;
        if (server && geometry.m_actor->GetGeometryGeode())
            server->ReregisterGeode(geometry.m_actor->GetGeometryGeode(),
                                    QString::fromStdString(geometry.m_identifier));
        record->m_strIdent = geometry.m_identifier;
    }
}
