/*
 * Sets up the document's scene: the assembly root, the scene graph and the two nodes under which
 * the actors' nodes hang. SetVornic makes the root that JoinObjectServer registers, and
 * CreateScene the scene root, without which the two nodes can't be made. They come on first use,
 * and GetSceneRoot brings a changed scene up to date before it hands it out.
 */
#include "engine/document/scenemanager/LitSceneManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitOutlineThread.h"
#include "engine/document/scenemanager/LitSceneActors.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "sgl/base/sglOStream.h"
#include "sgl/draw/sglCull.h"
#include "sgl/nodes/sglScene.h"
#include "sgl/nodes/sglTransform.h"

#include <QScopedValueRollback>

static const LitManagerRegistrar<CLitSceneManager, CLitIObsSceneManager> s_sceneManagerRegistrar;

namespace {

/// Scenes are drawn with culling off, because the bounds of annotations don't hold what they draw
/// in pixels, such as their texts. Those of parts are exact: below this node only what is seen
/// counts.
class PartsTransform : public sglTransform<float> {
public:
    using sglTransform::cull;
    void cull(sglCull<float>& traverser, unsigned planeMask) override {
        // The former setting returns at the end of the scope, so that what is traversed after the
        // parts isn't culled by its bounds.
        const QScopedValueRollback culling(sgl::s_view_culling_enabled, true);
        sglTransform::cull(traverser, planeMask);
    }
};

} // namespace

CLitSceneManager::CLitSceneManager()
    : m_actors(std::make_shared<LitSceneActors>()),
      m_categories(std::make_unique<LitActorCategories>()) {}

// The worker has to end while the members still exist.
CLitSceneManager::~CLitSceneManager() { StopOutlineThread(); }

void CLitSceneManager::SetVornic(CLitVornic* core) {
    CLitVornicHandler::SetVornic(core);
    // A root that was taken over by SetAssyRoot is kept, as is the present one when another core
    // is set.
    if (core && !m_root) m_root = LitMake<CLitKAssyRoot>(core);
}

void CLitSceneManager::JoinObjectServer(CLitObjGlobalServer& server) {
    if (m_root) {
        server.RegisterRoot(QString(), m_root.get());
        server.PushRoot(m_root.get());
    }
    if (m_pVornic) LitSetUpDocument(*m_pVornic);
    RegisterGround();
}

void CLitSceneManager::RegisterGround() {
    CLitObject* const object = m_pVornic ? m_pVornic->GetObject<CLitAObjGlobalServer>() : nullptr;
    auto* const server = dynamic_cast<CLitObjGlobalServer*>(object);
    // Without an environment, or with one that has no ground, nothing is registered.
    auto* const ground =
        m_environment ? dynamic_cast<CLitModifiable*>(m_environment->GetGroundObject()) : nullptr;
    if (server && ground) server->RegisterObject(QStringLiteral("CLitActorGroundId"), ground);
}

void CLitSceneManager::CreateScene() {
    if (m_scene) return;
    m_scene = sglMake<sglScene>();
    m_sceneRoot = sglMake<sglTransform<float>>();
    m_scene->addChild(m_sceneRoot.get());
    sgl::setNotifyLevel(2);
    // This setting is shared by all scenes; PartsTransform turns it on for its own subtree.
    sgl::s_view_culling_enabled = false;
}

sglTransform<float>* CLitSceneManager::GetSceneRoot() {
    if (!m_scene) return nullptr;
    // During an update, or between PushActorSet and PopActorSet, the root is returned as it is,
    // and the change waits for a later call.
    if (m_bNodesChanged && !m_bUpdating && !IsActorSetOpen()) UpdateChangedScene();
    return m_sceneRoot.get();
}

sglTransform<float>* CLitSceneManager::GetNamedNode(sglRef<sglTransform<float>>& node,
                                                    const char* name) {
    if (!node && m_sceneRoot) {
        // Compares addresses, to learn which member was passed: the node for the parts alone is
        // one that culls.
        if (&node == &m_geometries)
            node = sglMake<PartsTransform>();
        else
            node = sglMake<sglTransform<float>>();
        node->setName(name);
        m_sceneRoot->addChild(node.get());
    }
    return node.get();
}

sglTransform<float>* CLitSceneManager::GetGeometriesNode() {
    return GetNamedNode(m_geometries, "Geometries");
}

sglTransform<float>* CLitSceneManager::GetCollaborationsNode() {
    // Called for its effect: the geometries come before the collaborations below the scene root,
    // whichever is asked for first.
    GetGeometriesNode();
    return GetNamedNode(m_collaborations, "Collaborations");
}

void CLitSceneManager::AddNodeGeometry(sglNode* node) {
    // A node that already has a parent stays where it is, instead of hanging in the scene twice.
    if (!node || node->getNumParents()) return;
    if (sglTransform<float>* geometries = GetGeometriesNode()) geometries->addChild(node);
}

void CLitSceneManager::UpdateActors(CLitAssyNode* root) {
    CLitAssyGroup* const group = root ? root->AsGroup() : nullptr;
    // A node that isn't a group is passed over, so a single actor given here isn't updated.
    if (!group) return;
    LitActorList actors;
    group->CollectActors(actors);
    for (CLitActor* actor : actors)
        actor->UpdateFromAnchors();
}
