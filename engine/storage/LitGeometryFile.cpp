/*
 * Fills the document's object server with geodes from a geometry file, and copies single geodes
 * for further actors. Loading takes the file's tree apart: each geode found in it is registered on
 * its own under the source name, and the groups are dropped with the loader's result.
 */
#include "engine/storage/LitGeometryFile.h"

#include "engine/document/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/LitActor.h"
#include "engine/storage/LitIOManager.h"
#include "sgl/LitDBRoot.h"
#include "sgl/LitUserData.h"
#include "sgl/sglGeode.h"
#include "sgl/sglGroup.h"

sglRef<sglGeode> LitCopyGeode(sglGeode& geode) {
    const auto copy = sglMake<sglGeode>();
    copy->setName(geode.getName());
    if (const auto* const record = dynamic_cast<const CLitUserData*>(geode.getUserData()))
        copy->setUserData(sglMake<CLitUserData>(*record));
    // An actor copies the geometry itself; a geode without one has its drawables collected from
    // the node instead.
    CLitAssyGroup* const owner = CLitObjGlobalServer::FindObjectOfNode(&geode);
    if (const CLitActor* const actor = owner ? owner->AsActor() : nullptr) {
        actor->CopyOwnGeometry(*copy);
        return copy;
    }
    LitDrawableList drawables;
    CLitActor::CollectNodeDrawables(&geode, drawables);
    CLitActor::CopyGeometry(*copy, drawables);
    return copy;
}

static void RegisterGeodes(CLitObjGlobalServer& server, sglNode* node, const QString& sourceFile) {
    if (auto* const geode = dynamic_cast<sglGeode*>(node)) {
        server.RegisterGeode(geode, sourceFile);
    } else if (const auto* const group = dynamic_cast<sglGroup*>(node)) {
        for (std::size_t i = 0; i < group->getNumChildren(); ++i)
            RegisterGeodes(server, group->getChild(i), sourceFile);
    }
}

bool LitReadGeometryFile(CLitVornic& core, const QString& path, const QString& sourceFile,
                         const CLitVRKLoader::Identifiers* wanted) {
    CLitAObjGlobalServer* const server = core.GetObjGlobalServer();
    if (!server) return false;
    CLitVRKLoader loader;
    const std::unique_ptr<CLitDBRoot> file = loader.Load(path, wanted);
    CLitIOManager* const io = core.GetIOManager();
    // Done before the return below, so that a file that gave nothing counts as incomplete too. The
    // mark is set and not cleared here, so a later good file can't hide it.
    if (io && (!file || loader.IsIncomplete())) io->SetIncomplete(true);
    if (!file) return false;
    // An empty source name means the document's own geometry, and only that may supply the
    // document's record.
    if (io && sourceFile.isEmpty()) io->m_record = loader.m_record;
    // The tree goes: actors give the geodes their places.
    RegisterGeodes(*server, file->GetRoot(), sourceFile);
    return true;
}
