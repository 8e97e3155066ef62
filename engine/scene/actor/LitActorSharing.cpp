/*
 * Tells whether actors share their geometry, and moves an actor between shared geometry and its
 * own. The identity lies in the user data of the geode, and the object server registers geodes
 * under it. MakeGeometryUnique copies the drawables, swaps them in through ReplaceDrawables and
 * has RenameGeometry give them a new identity; ShareGeometryOf takes over copies and the identity
 * of another actor. The outline thread is told to leave the actor out before its geode is emptied.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitOutlineThread.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/LitNewId.h"
#include "engine/geometry/mesh/LitGeoSetCopy.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

namespace {

// The id of whatever has no record or an empty ident, so two actors that both answer it don't
// share anything by that.
const QString NO_GEOMETRY = QStringLiteral("-1");

// What ties the node to the document's geometry; null when nothing does.
CLitUserData* GetRecord(const sglNode* node) {
    // User data of another type gives null as well.
    return node ? dynamic_cast<CLitUserData*>(node->getUserData()) : nullptr;
}

} // namespace

QString CLitActor::GetGeometryId() const {
    const CLitUserData* const record = GetRecord(m_geode.get());
    return record && !record->m_strIdent.empty() ? QString::fromStdString(record->GetName())
                                                 : NO_GEOMETRY;
}

bool CLitActor::IsGeometryLoaded() const {
    // Without a geode there is nothing to wait for. With one but no server, the answer is no.
    if (!m_geode) return true;
    const CLitObjGlobalServer* const server = GetObjectServer();
    return server && server->IsGeometryRegistered(GetGeometryId());
}

bool CLitActor::IsGeometryUnique() const {
    // Geometry without a record can't be found by others, so it counts as unique. With a record
    // but no server it doesn't.
    if (!GetRecord(m_geode.get())) return true;
    const CLitObjGlobalServer* const server = GetObjectServer();
    return server && server->IsGeometryUnshared(GetGeometryId());
}

std::vector<LitRef<CLitActor>> CLitActor::GetGeometryInstances() {
    std::vector<LitRef<CLitActor>> actors;
    const CLitObjGlobalServer* const server = GetObjectServer();
    const sglGeode* const geode = GetGeometryGeode();
    if (server && GetRecord(geode)) {
        std::vector<LitRef<CLitAssyGroup>> users;
        server->CollectGeometryUsers(geode, users);
        for (const auto& user : users)
            if (CLitActor* const actor = user->AsActor()) actors.emplace_back(actor);
    }
    // The result always holds at least this actor, so callers needn't handle an empty list.
    if (actors.empty()) actors.emplace_back(this);
    return actors;
}

void CLitActor::MakeGeometryUnique() {
    if (!GetGeometryGeode() || IsGeometryUnique()) return;
    LitDrawableList copies;
    for (const auto& drawable : m_drawables) {
        const sglRef<sglDrawable> copy = CopyGeoSet(drawable.get());
        // What can't be copied stays in its place, so the list keeps the length and order that
        // ReplaceDrawables relies on.
        copies.push_back(copy ? copy : drawable);
    }
    ReplaceDrawables(copies);
    RenameGeometry();
}

// Each takes the place of one of the same shape, and the look that this would return to.
void CLitActor::ReplaceDrawables(const LitDrawableList& drawables) {
    // The caller makes sure that there is a geode and that the list matches m_drawables index by
    // index.
    sglGeode* const geode = GetGeometryGeode();
    StopOutlineThread();
    // Read before the outline is detached, to know at the end whether to attach it again.
    const bool outlined = m_bOutlineAttached;
    AttachDrawables(false, 0);
    geode->removeGeometries([](const sglDrawable&) { return true; });
    std::vector<OwnMaterials::Entry> entries;
    for (std::size_t i = 0; i < drawables.size(); ++i) {
        geode->addGeometry(drawables[i].get());
        // m_drawables still holds the former drawables here; CollectDrawables must not run before
        // this loop is done.
        if (const auto* own =
                m_ownMaterials ? m_ownMaterials->Find(m_drawables[i].get()) : nullptr) {
            entries.push_back(*own);
            entries.back().m_pDrawable = drawables[i].get();
        }
    }
    if (m_ownMaterials) {
        m_ownMaterials->m_entries = std::move(entries);
        // The entries now point to other drawables, so their former order no longer holds.
        m_ownMaterials->Sort();
    }
    CollectDrawables();
    if (outlined) AttachDrawables(true, m_nOutlineMode);
}

// From now on the document stores the geometry as this actor's own.
void CLitActor::RenameGeometry() {
    sglGeode* const geode = GetGeometryGeode();
    CLitUserData* const record = GetRecord(geode);
    if (!record || IsGeometryUnique()) return;
    CLitObjGlobalServer* const server = GetObjectServer();
    // The server has to forget the geode while the record still bears the old ident, and learns of
    // it again under the new one.
    if (server) server->UnregisterGeode(geode);
    record->m_strIdent = NewIdString().toStdString();
    record->m_strIdent2.clear();
    if (server) server->RegisterGeode(geode);
    ClearGeometryReference();
}

// With this actor, whose geometry is about to change: it goes on with the others.
void CLitActor::StopOutlineThread() {
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (const CLitOutlineThread* const worker = scene ? scene->GetOutlineThread() : nullptr)
        worker->LeaveOut(*this);
}

void CLitActor::ShareGeometryOf(CLitActor* source, bool registerGeode) {
    sglGeode* const geode = GetGeometryGeode();
    const CLitUserData* const record = source ? GetRecord(source->GetGeometryGeode()) : nullptr;
    // Equal ids end here, also when the source is this actor itself, whose drawables would
    // otherwise be removed before they are copied.
    if (!geode || !record || source->GetGeometryId() == GetGeometryId()) return;

    StopOutlineThread();
    const bool outlined = m_bOutlineAttached;
    ClearRepresentation();
    geode->removeGeometries([](const sglDrawable&) { return true; });
    for (const auto& drawable : source->m_drawables) {
        // Copies, so that each actor has colours of its own; what is no geometry is shared.
        const std::size_t count = geode->getNumGeometries();
        CopyGeometry(*geode, {drawable});
        if (geode->getNumGeometries() == count) geode->addGeometry(drawable.get());
    }

    CLitObjGlobalServer* const server = registerGeode ? GetObjectServer() : nullptr;
    // Without registration the geode gets a copy of the record, so a later RenameGeometry changes
    // only this actor's.
    if (server)
        server->ReregisterGeode(geode, source->GetGeometryId());
    else
        geode->setUserData(sglMake<CLitUserData>(*record));
    CollectDrawables();
    if (outlined) AttachDrawables(true, m_nOutlineMode);
}
