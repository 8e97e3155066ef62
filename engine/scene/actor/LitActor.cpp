/*
 * Creates, copies and moves actors, and keeps their geode in step with their place in the tree. A
 * copy takes over the references, then the geometry, then the group's data, and only at the end
 * joins the scene. Rarely used data lies in m_extras, which the getters read without creating it.
 */
#include "engine/scene/actor/LitActor.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/actor/LitActorExtras.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/actor/LitActorTextures.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

namespace {

// Counts the terminator too: three characters take (3 + 1) * 2 = 8 bytes, a null string none.
std::size_t TextSize(const QString& text) {
    return text.isNull() ? 0 : (std::size_t(text.size()) + 1) * sizeof(QChar);
}

} // namespace

CLitActor::CLitActor(CLitVornic* core) : CLitKAssyGroup(core) {
    const CLitViewportPropSet& settings = CLitViewportPropSet::Of(core);
    m_outlineColor = settings.GetOutlineColor();
    m_fOutlineAngle = settings.GetOutlineAngle();
    SetEffectiveAlpha(255);
    const CLitViewportManager* const viewports = core ? core->GetViewportManager() : nullptr;
    // A negative mode keeps the default of the class; stored in the unsigned byte, -1 would become
    // 255.
    if (viewports && viewports->GetOutlineMode() >= 0)
        StoreOutlineMode(viewports->GetOutlineMode());
}

CLitActor::CLitActor(const CLitActor& other) : CLitActor(other.GetVornic()) {
    CLitActor::CopyFrom(other);
}

// The call is qualified because the subclass is already destroyed here and its override can't run.
CLitActor::~CLitActor() { CLitActor::SetGeode(nullptr); }

// An estimate of what the actor itself holds: lists count by their references, and textures only
// by the structure that keeps them, not by their images.
std::size_t CLitActor::GetMemoryUsage() const {
    std::size_t size = CLitKAssyGroup::GetMemoryUsage() + TextSize(m_toolTipText) +
                       m_drawables.capacity() * sizeof(sglRef<sglDrawable>);
    if (m_extras)
        size += sizeof(Extras) + TextSize(m_extras->m_link.m_strValue) +
                TextSize(m_extras->m_geometryReference) + TextSize(m_extras->m_externalReference) +
                TextSize(m_extras->m_issuedFrom) + m_extras->m_inertiaAxes.GetMemoryUsage();
    if (IsOutlineBuilt())
        size += sizeof(Outline) +
                SelectOutline(LIT_OUTLINE_EVERYTHING).size() * sizeof(sglRef<sglDrawable>);
    if (m_textures) size += sizeof(Textures);
    if (m_ownMaterials)
        size +=
            sizeof(OwnMaterials) + m_ownMaterials->m_entries.size() * sizeof(OwnMaterials::Entry);
    return size;
}

CLitActor* CLitActor::Clone() const { return new CLitActor(*this); }

CLitActor::Extras& CLitActor::NeedExtras() {
    if (!m_extras) m_extras = std::make_unique<Extras>();
    return *m_extras;
}

// Null as soon as one step is missing: the document, its scene manager or the assembly root.
CLitObjGlobalServer* CLitActor::GetObjectServer() const {
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    const CLitKAssyRoot* const root = scene ? scene->GetAssyRoot() : nullptr;
    return root ? root->GetServer() : nullptr;
}

void CLitActor::CopyFrom(const CLitModifiable& source) {
    const auto* const actor = dynamic_cast<const CLitActor*>(&source);
    if (!actor) return CLitKAssyGroup::CopyFrom(source);

    // The references come before the geometry, because CopyGeode may register the new geode under
    // GetSourceFile.
    if (!actor->GetSourceFile().isEmpty() || !actor->GetExternalReference().isEmpty()) {
        NeedExtras().m_geometryReference = actor->GetSourceFile();
        m_extras->m_externalReference = actor->GetExternalReference();
    }
    if (const sglGeode* const geode = actor->GetGeometryGeode()) CopyGeode(*actor, *geode);
    CLitKAssyGroup::CopyFrom(source);
    InvalidateBound();
    m_bAlphaFromParent = actor->m_bAlphaFromParent;

    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    // Without a document or geometry, or with attaching switched off for the process, the copy is
    // complete but stays out of the scene.
    if (!scene || !m_geode || !s_bCloneAttachesGeometry) return;
    if (CLitViewportManager* const viewports = m_pVornic->GetViewportManager()) {
        // What is ghostly gets its own look first.
        const std::int32_t mode = actor->GetVisibilityMode();
        viewports->ApplyVisibilityMode(this, LIT_LIVING);
        viewports->ApplyVisibilityMode(this, mode);
    }
    // A geode that already has a parent hangs somewhere, and adding it again would show it twice.
    if (!IsVisible() || m_geode->getNumParents()) return;
    if (auto* const place = scene->GetCollaborationsNode()) {
        place->addChild(m_geode.get());
        // Has to follow addChild, since a node outside the scene isn't placed in it.
        UpdateGeodeTransform();
    }
}

// The copy shows the same geometry, and so keeps its identifier: a document that holds both stores
// the geometry once.
void CLitActor::CopyGeode(const CLitActor& source, const sglGeode& geode) {
    const auto copy = sglMake<sglGeode>();
    copy->setName(geode.getName());
    source.CopyOwnGeometry(*copy);
    const auto* const record = dynamic_cast<const CLitUserData*>(geode.getUserData());
    // The copy gets a record of its own with the same identifier, so a later change to one record
    // doesn't reach the other.
    if (record) copy->setUserData(sglMake<CLitUserData>(*record));
    SetGeode(copy.get());
    // CopyOwnGeometry delivers the original colours, so a material that replaced them in the
    // source has to be applied again.
    if (source.m_ownMaterials) {
        CLitMaterial shown;
        UpdateRenderStates(source.GetMaterial(shown));
    }

    // Only geometry whose identifier the server already knows is registered. The file is the one
    // recorded for the source's geode, or else this actor's source file.
    CLitObjGlobalServer* const server = record ? GetObjectServer() : nullptr;
    if (server && server->IsGeometryRegistered(QString::fromStdString(record->m_strIdent)))
        server->RegisterGeode(copy.get(),
                              server->FindFileOfGeode(&geode).value_or(GetSourceFile()));
}

// An invisible actor with children still counts as shown, because the children may be visible.
bool CLitActor::IsShown() const {
    return CLitKAssyGroup::IsShown() && (IsVisible() || HasChildren());
}

void CLitActor::SetVisibilityMode(std::int32_t mode) {
    // Setting the present mode again returns early and spares the scene from computing categories,
    // bounds and cutting planes anew.
    if (mode == GetVisibilityMode()) return;
    CLitKAssyGroup::SetVisibilityMode(mode);
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return;
    scene->InvalidateCategories();
    scene->InvalidateBounds();
    scene->MarkCuttingPlanesDirty();
}

void CLitActor::SetLocalFrame(const CLitFrame& frame) {
    CLitKAssyGroup::SetLocalFrame(frame);
    OnMoved();
}

void CLitActor::SetLocalLocation(const CLitLocation& location) {
    CLitKAssyGroup::SetLocalLocation(location);
    OnMoved();
}

void CLitActor::SetWorldFrame(const CLitFrame& frame) {
    CLitKAssyGroup::SetWorldFrame(frame);
    OnMoved();
}

void CLitActor::SetWorldLocation(const CLitLocation& location) {
    CLitKAssyGroup::SetWorldLocation(location);
    OnMoved();
}

// The geode follows at once, while the mark waits for the root's publishing, which also tells the
// parent group that its children's bounds have changed.
void CLitActor::OnMoved() {
    SetDirty(LIT_NODE_LOCATION);
    UpdateGeodeTransform();
}

// The result is a reference, so an actor without extras needs an empty string that outlives the
// call.
const QString& CLitActor::GetSourceFile() const {
    static const QString none;
    return m_extras ? m_extras->m_geometryReference : none;
}

void CLitActor::SetSourceFile(const QString& path) {
    // The comparison keeps an actor without extras from getting them just to store an empty path.
    if (path != GetSourceFile()) NeedExtras().m_geometryReference = path;
}

const QString& CLitActor::GetExternalReference() const {
    static const QString none;
    return m_extras ? m_extras->m_externalReference : none;
}

void CLitActor::SetExternalReference(const QString& reference) {
    if (reference != GetExternalReference()) NeedExtras().m_externalReference = reference;
}

void CLitActor::ClearGeometryReference() {
    SetSourceFile({});
    CLitKAssyGroup::ClearGeometryReference();
}
