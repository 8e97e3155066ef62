/*
 * Cuts the scene loose from files that are passing, lost or about to be replaced while the
 * document is saved, so that their content goes into the saved file, and ties it up again
 * afterwards. The constructor loads what is needed, notes the old links in m_instances and
 * m_geometry, then clears them on the groups and actors. ListLost reads these notes. KeepReplaced
 * drops those about replaced files, which makes the cut lasting, so it has to be called before the
 * destructor writes back whatever is still noted. The object must live throughout the writing.
 */
#include "engine/storage/io/LitPassingContent.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/net/LitURI.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

// Null without geometry, or when its user data is of another kind, so callers have to check.
CLitUserData* GetGeometryRecord(const CLitActor& actor) {
    return actor.GetGeode() ? dynamic_cast<CLitUserData*>(actor.GetGeode()->getUserData())
                            : nullptr;
}

} // namespace

bool LitIsTakenIn(const CLitActor& actor) {
    // Without geometry it can only name the file. Documents name other files beside the part.
    if (actor.GetSourceFile().isEmpty() || !actor.GetGeode() ||
        !actor.GetExternalReference().isEmpty())
        return false;
    return !LitIsInLinkedDocument(actor);
}

bool LitPassingContent::IsReplaced(const QString& file) const {
    // Real paths in lower case are compared, as the constructor stored them, so a path that
    // differs only in case still matches.
    return !file.isEmpty() && m_replaced.contains(LitGetRealPath(file).toLower());
}

bool LitPassingContent::IsLost(const QString& file) {
    // The first answer holds for this object's lifetime, even if the file appears or vanishes
    // meanwhile. An empty path and a replaced file never count as lost.
    const auto [known, isNew] = m_lost.try_emplace(file, false);
    if (isNew) known->second = !file.isEmpty() && !IsReplaced(file) && !IsExistingFile(file);
    return known->second;
}

std::vector<CLitKAssyGroup*> LitPassingContent::ListInstances() {
    std::vector<CLitAssyNode*> nodes;
    if (CLitKAssyRoot* const root = m_core.GetSceneManager()->GetAssyRoot())
        root->CollectNodes(nodes);
    std::vector<CLitKAssyGroup*> groups;
    std::set<const CLitAssyGroup*> listed;
    // Groups above replaced ones can be reached from several children, so each is listed once;
    // those without an instance path are left out.
    const auto add = [&](CLitKAssyGroup* group) {
        if (group && !group->GetAbsoluteInstanceOfPath().isEmpty() && listed.insert(group).second)
            groups.push_back(group);
    };
    for (CLitAssyNode* const node : nodes) {
        CLitKAssyGroup* const group = node->AsKGroup();
        if (!group) continue;
        const QString file = group->GetAbsoluteInstanceOfPath();
        // Comes before the check for loaded groups without children, so passing files are listed
        // in either case.
        if (LitIsPassingFile(file)) add(group);
        // Nothing was read for a reference of the document to itself, which stays one.
        if (group->IsInstanceLoaded() && !group->HasChildren()) continue;
        if (group->IsInstanceLoaded() && IsLost(file)) add(group);
        // A document around it would refer to the one that is saved, and that to it.
        for (CLitAssyGroup* above = IsReplaced(file) ? group : nullptr; above;
             above = above->GetParent())
            add(above->AsKGroup());
    }
    return groups;
}

/// Geometry that is there goes into the saved file. What isn't goes with the one that is replaced.
void LitPassingContent::SetTakenIn(bool on) {
    CLitIOManager* const io = m_core.GetIOManager();
    if (!io) return;
    for (const Instance& instance : m_instances)
        if (!instance.m_bPassing)
            io->SetTakenIn(*instance.m_group, on ? instance.m_path : QString());
    // Covers geometry noted with a reference but without an identifier; switching off sends an
    // empty path for the same entries.
    for (const Geometry& geometry : m_geometry)
        if (geometry.m_way != Way::PASSES && geometry.m_identifier.empty() &&
            !geometry.m_reference.isEmpty())
            io->SetTakenIn(*geometry.m_actor, on ? geometry.m_file : QString());
}

LitPassingContent::LitPassingContent(CLitVornic& core, const QStringList& replaced) : m_core(core) {
    for (const QString& file : replaced)
        m_replaced.insert(LitGetRealPath(file).toLower());
    CLitSceneManager& scene = *core.GetSceneManager();
    // Groups that aren't loaded have no content to save, so they are loaded first; the list is
    // then made anew because loading can bring in further groups.
    std::vector<CLitKAssyGroup*> waiting = ListInstances();
    std::erase_if(waiting, [](const CLitKAssyGroup* group) { return group->IsInstanceLoaded(); });
    CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
    if (demand) demand->LoadUnseen(waiting);
    const std::vector<CLitKAssyGroup*> instances = ListInstances();
    // The saved files refer to them again once they are there.
    for (CLitKAssyGroup* const group : instances)
        if (const QString file = group->GetAbsoluteInstanceOfPath();
            demand && !LitIsPassingFile(file) && IsLost(file) && !LitIsInLinkedDocument(*group))
            demand->GetEditedProducts().SetLost(*group, core.GetIOManager());
    for (CLitKAssyGroup* const group : instances) {
        // What still couldn't be loaded keeps its link, as cutting it would lose the content.
        if (!group->IsInstanceLoaded()) continue;
        m_instances.push_back({group, group->GetInstanceOfPath(),
                               group->GetAbsoluteInstanceOfPath(), group->IsInstanceResolved(),
                               group->GetInstanceContent(),
                               LitIsPassingFile(group->GetAbsoluteInstanceOfPath()),
                               IsLost(group->GetAbsoluteInstanceOfPath())});
        group->SetInstance(QString(), QString(), false, true);
    }

    // Many parts come from few files.
    std::map<QString, Way> files;
    // The later checks win: a file that is both replaced and passing counts as passing. The result
    // is kept by file, but IS_TAKEN_IN is decided for each actor, since two from one file may
    // differ in their external reference.
    const auto getWay = [&](const CLitActor* actor) {
        const auto [file, isNew] = files.try_emplace(actor->GetSourceFile(), Way::STAYS);
        if (isNew && IsLost(file->first)) file->second = Way::IS_LOST;
        if (isNew && IsReplaced(file->first)) file->second = Way::IS_REPLACED;
        if (isNew && LitIsPassingFile(file->first)) file->second = Way::PASSES;
        return file->second == Way::STAYS && LitIsTakenIn(*actor) ? Way::IS_TAKEN_IN : file->second;
    };
    const LitActorList actors = scene.GetActors(LitActorCategory::LIT_ALL);
    // The saved document only refers to those that stay linked, which may hold more than there is
    // memory for.
    LitActorList needed = actors;
    // Actors in linked documents are left unloaded unless their file is being replaced, which
    // would take their geometry with it.
    std::erase_if(needed, [&](const CLitActor* actor) {
        return LitIsInLinkedDocument(*actor) && getWay(actor) != Way::IS_REPLACED;
    });
    if (demand) demand->LoadForActors(needed);
    for (CLitActor* const actor : actors) {
        const Way way = getWay(actor);
        // Lost geometry that isn't in memory can't be written, so its link stays.
        if (way == Way::STAYS || (way == Way::IS_LOST && !actor->GetGeode())) continue;
        const CLitUserData* const record = GetGeometryRecord(*actor);
        m_geometry.push_back({actor, actor->GetSourceFile(), record ? record->GetName() : "",
                              actor->GetExternalReference(), way});
        actor->SetSourceFile(QString());
        // Other geometry will stand there under that name.
        actor->SetExternalReference(QString());
    }
    // Comes last, as it goes through the two lists filled above.
    SetTakenIn(true);
}

bool LitPassingContent::KeepReplaced() {
    // Instances of replaced files and the groups around them are forgotten and so stay cut;
    // passing and lost ones are put back by the destructor.
    std::erase_if(m_instances, [](const Instance& instance) {
        return !instance.m_bPassing && !instance.m_bLost;
    });
    const std::size_t count = m_geometry.size();
    CLitAObjGlobalServer* const server = m_core.GetObjGlobalServer();
    std::erase_if(m_geometry, [server](const Geometry& geometry) {
        if (geometry.m_way != Way::IS_REPLACED) return false;
        // Under that file's name there is other geometry now.
        sglGeode* const geode = geometry.m_actor->GetGeometryGeode();
        if (server && geode && server->UnregisterGeode(geode)) server->RegisterGeode(geode);
        return true;
    });
    // Tells only whether geometry was dropped; dropped instances don't count.
    return m_geometry.size() != count;
}

QStringList LitPassingContent::ListLost() const {
    std::set<QString> files;
    const auto add = [&files](const CLitAssyGroup& node, const QString& file) {
        // What lies in another document that is still there stays its affair.
        if (!LitIsInLinkedDocument(node)) files.insert(file);
    };
    for (const Instance& instance : m_instances)
        if (instance.m_bLost) add(*instance.m_group, instance.m_path);
    for (const Geometry& geometry : m_geometry)
        if (geometry.m_way == Way::IS_LOST) add(*geometry.m_actor, geometry.m_file);
    return {files.begin(), files.end()};
}

LitPassingContent::~LitPassingContent() {
    // Takes back the announcements for entries still noted; those that KeepReplaced dropped aren't
    // touched.
    SetTakenIn(false);
    for (const Instance& instance : m_instances) {
        instance.m_group->SetInstance(instance.m_reference, instance.m_path, instance.m_bResolved,
                                      true);
        instance.m_group->SetInstanceContent(instance.m_content);
        if (CLitLoadOnDemandManager* const demand = m_core.GetLoadOnDemandManager();
            demand && instance.m_bLost)
            demand->GetEditedProducts().SetLost(*instance.m_group, nullptr);
    }
    CLitAObjGlobalServer* const server = m_core.GetObjGlobalServer();
    for (const Geometry& geometry : m_geometry) {
        geometry.m_actor->SetSourceFile(geometry.m_file);
        geometry.m_actor->SetExternalReference(geometry.m_reference);
        CLitUserData* const record = GetGeometryRecord(*geometry.m_actor);
        // Goes on only where the identifier has changed since the constructor noted it; the old
        // one is registered again before the record takes it back.
        if (!record || record->GetName() == geometry.m_identifier) continue;
        if (server && geometry.m_actor->GetGeometryGeode())
            server->ReregisterGeode(geometry.m_actor->GetGeometryGeode(),
                                    QString::fromStdString(geometry.m_identifier));
        record->m_strIdent = geometry.m_identifier;
    }
}
