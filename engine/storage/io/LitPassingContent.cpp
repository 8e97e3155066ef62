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
#include <set>

namespace {

CLitUserData* GetGeometryRecord(const CLitActor& actor) {
    return actor.GetGeode() ? dynamic_cast<CLitUserData*>(actor.GetGeode()->getUserData())
                            : nullptr;
}

} // namespace

bool LitPassingContent::IsReplaced(const QString& file) const {
    return !file.isEmpty() && m_replaced.contains(LitGetRealPath(file).toLower());
}

std::vector<CLitKAssyGroup*> LitPassingContent::ListInstances() const {
    std::vector<CLitAssyNode*> nodes;
    if (CLitKAssyRoot* const root = m_core.GetSceneManager()->GetAssyRoot())
        root->CollectNodes(nodes);
    std::vector<CLitKAssyGroup*> groups;
    std::set<const CLitAssyGroup*> listed;
    const auto add = [&](CLitKAssyGroup* group) {
        if (group && !group->GetAbsoluteInstanceOfPath().isEmpty() && listed.insert(group).second)
            groups.push_back(group);
    };
    for (CLitAssyNode* const node : nodes) {
        CLitKAssyGroup* const group = node->AsKGroup();
        if (!group) continue;
        const QString file = group->GetAbsoluteInstanceOfPath();
        if (LitIsPassingFile(file)) add(group);
        // Nothing was read for a reference of the document to itself, which stays one.
        if (group->IsInstanceLoaded() && !group->HasChildren()) continue;
        // A document around it would refer to the one that is saved, and that to it.
        for (CLitAssyGroup* above = IsReplaced(file) ? group : nullptr; above;
             above = above->GetParent())
            add(above->AsKGroup());
    }
    return groups;
}

LitPassingContent::LitPassingContent(CLitVornic& core, const QStringList& replaced) : m_core(core) {
    for (const QString& file : replaced)
        m_replaced.insert(LitGetRealPath(file).toLower());
    CLitSceneManager& scene = *core.GetSceneManager();
    std::vector<CLitKAssyGroup*> waiting = ListInstances();
    std::erase_if(waiting, [](const CLitKAssyGroup* group) { return group->IsInstanceLoaded(); });
    CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
    if (demand) demand->LoadGroups(waiting);
    for (CLitKAssyGroup* const group : ListInstances()) {
        if (!group->IsInstanceLoaded()) continue;
        m_instances.push_back({group, group->GetInstanceOfPath(),
                               group->GetAbsoluteInstanceOfPath(), group->IsInstanceResolved(),
                               group->GetInstanceContent(),
                               LitIsPassingFile(group->GetAbsoluteInstanceOfPath())});
        group->SetInstance(QString(), QString(), false, true);
    }

    // Many parts come from few files.
    enum class Way { STAYS, PASSES, IS_REPLACED };
    std::map<QString, Way> files;
    const auto getWay = [&](const CLitActor* actor) {
        const auto [file, isNew] = files.try_emplace(actor->GetSourceFile(), Way::STAYS);
        if (isNew && IsReplaced(file->first)) file->second = Way::IS_REPLACED;
        if (isNew && LitIsPassingFile(file->first)) file->second = Way::PASSES;
        return file->second;
    };
    LitActorList actors = scene.GetActors(LitActorCategory::LIT_ALL);
    std::erase_if(actors, [&](const CLitActor* actor) { return getWay(actor) == Way::STAYS; });
    if (demand) demand->LoadForActors(actors);
    for (CLitActor* const actor : actors)
        if (const CLitUserData* const record = GetGeometryRecord(*actor)) {
            m_geometry.push_back(
                {actor, actor->GetSourceFile(), record->GetName(), getWay(actor) == Way::PASSES});
            actor->SetSourceFile(QString());
        }
}

bool LitPassingContent::KeepReplaced() {
    std::erase_if(m_instances, [](const Instance& instance) { return !instance.m_bPassing; });
    const std::size_t count = m_geometry.size();
    CLitAObjGlobalServer* const server = m_core.GetObjGlobalServer();
    std::erase_if(m_geometry, [server](const Geometry& geometry) {
        if (geometry.m_bPassing) return false;
        // Under that file's name there is other geometry now.
        sglGeode* const geode = geometry.m_actor->GetGeometryGeode();
        if (server && geode && server->UnregisterGeode(geode)) server->RegisterGeode(geode);
        return true;
    });
    return m_geometry.size() != count;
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
