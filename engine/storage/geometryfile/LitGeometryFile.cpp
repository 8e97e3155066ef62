/*
 * Brings the geodes of a geometry file into the document: a load is begun once, batches are read
 * and registered with the object server until none come, and the end settles what the document's
 * IO manager knows of the file. Reading begins the load if nobody has, and ending it first reads
 * whatever is left. Two helpers copy a geode and point texture names at files that can be found.
 */
#include "engine/storage/geometryfile/LitGeometryFile.h"

#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIOManager.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglMaterial.h"

sglRef<sglGeode> LitCopyGeode(sglGeode& geode) {
    const auto copy = sglMake<sglGeode>();
    copy->setName(geode.getName());
    // The copy gets a record of its own, so changing one leaves the other alone. User data of
    // another type, or none, isn't carried over.
    if (const auto* const record = dynamic_cast<const CLitUserData*>(geode.getUserData()))
        copy->setUserData(sglMake<CLitUserData>(*record));
    CLitAssyGroup* const owner = CLitObjGlobalServer::FindObjectOfNode(&geode);
    // A geode that belongs to an actor is copied by that actor; for others the drawables under the
    // node are collected.
    if (const CLitActor* const actor = owner ? owner->AsActor() : nullptr) {
        actor->CopyOwnGeometry(*copy);
        return copy;
    }
    LitDrawableList drawables;
    CLitActor::CollectNodeDrawables(&geode, drawables);
    CLitActor::CopyGeometry(*copy, drawables);
    return copy;
}

void LitFindTextures(CLitVornic& core, const QString& path, sglNode& geometry) {
    CLitIOManager* const io = core.GetIOManager();
    // The document's own are found from its folder.
    if (!io || path == io->GetGeometryFile()) return;
    LitDrawableList drawables;
    CLitActor::CollectNodeDrawables(&geometry, drawables);
    for (const sglRef<sglDrawable>& drawable : drawables)
        if (sglMaterial* const material = FindMaterial(*drawable))
            for (int layer = 0; layer < material->getTextureCount(); ++layer) {
                // A reference: the new name goes into the material itself and shows wherever that
                // is shared. A file that isn't found leaves the old name.
                std::string& name = material->textureLayers[layer].name;
                const QString file = io->FindOwnFile(path, QString::fromStdString(name));
                if (!file.isEmpty()) name = file.toStdString();
            }
}

void LitGeometryFile::Begin(const CLitVRKLoader::Identifiers* wanted) {
    // Only the first call counts, so a choice of identifiers must come before the first ReadMore,
    // which begins without one.
    if (std::exchange(m_bBegun, true)) return;
    m_loader.m_nLevelOfDetail = m_core.GetProjectOptions().GetLevelOfDetail();
    m_loader.BeginLoad(m_path, wanted);
}

bool LitGeometryFile::ReadMore() {
    Begin();
    CLitAObjGlobalServer* const server = m_core.GetObjGlobalServer();
    std::vector<sglRef<sglGeode>> geodes;
    if (!server || !m_loader.LoadMore(geodes)) return false;
    const CLitIOManager* const io = m_core.GetIOManager();
    const bool isOwn = io && m_path == io->GetGeometryFile();
    for (const sglRef<sglGeode>& geode : geodes) {
        if (auto* const record = dynamic_cast<CLitUserData*>(geode->getUserData()); record && isOwn)
            record->m_dScale = 0;
        // Done before registering, so that the server gets the geode with its final texture names.
        LitFindTextures(m_core, m_path, *geode);
        server->RegisterGeode(geode.get(), m_sourceFile);
    }
    return true;
}

bool LitGeometryFile::End() {
    if (!m_bBegun) return true;
    while (ReadMore()) {
    }
    // Another load can begin after this; a second End without one does nothing and answers true.
    m_bBegun = false;
    const bool isRead = m_loader.EndLoad();
    if (m_loader.HasUnknownVersion())
        LitReportFileError(&m_core, LIT_FILE_UNKNOWN_VERSION, {m_path});
    CLitIOManager* const io = m_core.GetIOManager();
    if (!io) return isRead;
    // A file read only in part marks the document incomplete but still counts as read below.
    if (!isRead || m_loader.IsIncomplete()) io->SetIncomplete(true);
    if (!isRead) return false;
    io->GetFileOrigins().AddContent(m_path);
    // The document was opened without its rights and signature.
    if (io->AwaitsGeometry() && m_path == io->GetGeometryFile() && !io->m_record.m_bHasRights &&
        io->m_record.m_signature == LitSignature())
        io->m_record = GetRecord();
    return true;
}

bool LitReadGeometryFile(CLitVornic& core, const QString& path, const QString& sourceFile,
                         const CLitVRKLoader::Identifiers* wanted) {
    LitGeometryFile file(core, path, sourceFile);
    file.Begin(wanted);
    return file.End();
}
