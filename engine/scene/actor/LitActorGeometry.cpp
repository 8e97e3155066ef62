/*
 * Binds an actor to its node in the scene graph and answers questions about the geometry below it.
 * SetGeode swaps the node, moves the registration in the global object server and has
 * CollectDrawables refill m_drawables, the flat list that the copying, texture and vertex queries
 * read. UpdateGeodeTransform carries the actor's world frame into the transform above the node,
 * and gives the node a transform of its own when it shares one.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitGeoSetCopy.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <limits>
#include <typeinfo>
#include <utility>

sglGeode* CLitActor::GetGeometryGeode() const { return dynamic_cast<sglGeode*>(m_geode.get()); }

void CLitActor::SetGeode(sglNode* node) {
    // The reference keeps the former node alive until its registration is cleared, as m_geode may
    // have been its last owner. The entry is cleared only if it still names this actor, since
    // another may have taken the node over.
    const sglRef<sglNode> former = std::exchange(m_geode, node);
    if (former && former != node && CLitObjGlobalServer::FindObjectOfNode(former.get()) == this)
        CLitObjGlobalServer::SetObjectOfNode(former.get(), nullptr);
    CLitObjGlobalServer::SetObjectOfNode(node, this);
    CollectDrawables();
}

void CLitActor::CollectDrawables() {
    StopBeingCarried();
    m_nWinding = WINDING_UNKNOWN;
    const bool wasEmpty = m_drawables.empty();
    m_drawables.clear();
    CollectNodeDrawables(m_geode.get(), m_drawables);
    // An attached outline hangs in the same geode as the geometry and would be collected as part
    // of the mesh. Sorting its lines allows the binary search below.
    if (m_bOutlineAttached) {
        LitDrawableList outline = SelectOutline(LIT_OUTLINE_EVERYTHING);
        std::sort(outline.begin(), outline.end());
        std::erase_if(m_drawables, [&](const auto& drawable) {
            return std::binary_search(outline.begin(), outline.end(), drawable);
        });
    }
    OnDrawablesChanged(wasEmpty);
    InvalidateBound();
    InvalidateBoundsAbove();
}

// Walks groups depth first and appends to the list, so the caller has to clear it. A null node or
// one of another type adds nothing.
void CLitActor::CollectNodeDrawables(sglNode* node, LitDrawableList& list) {
    if (const auto* geode = dynamic_cast<sglGeode*>(node)) {
        list.reserve(list.size() + geode->getNumGeometries());
        for (std::size_t i = 0; i < geode->getNumGeometries(); ++i)
            list.emplace_back(geode->getGeometry(i));
    } else if (const auto* group = dynamic_cast<sglGroup*>(node)) {
        for (std::size_t i = 0; i < group->getNumChildren(); ++i)
            CollectNodeDrawables(group->getChild(i), list);
    }
}

sglTransform<float>* CLitActor::FindOwnTransform() const {
    sglGroup* const parent = m_geode ? m_geode->getParent(0) : nullptr;
    // A matrix set on a shared transform would move the siblings too, and a derived transform
    // class isn't taken for the actor's own, hence the exact type test.
    if (!parent || typeid(*parent) != typeid(sglTransform<float>) || parent->getNumChildren() > 1)
        return nullptr;
    // The scene's own nodes have names.
    CLitSceneManager* const scene =
        parent->hasName() && m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (scene && (parent == scene->GetGeometriesNode() || parent == scene->GetCollaborationsNode()))
        return nullptr;
    return static_cast<sglTransform<float>*>(parent);
}

void CLitActor::UpdateGeodeTransform() {
    using Transform = sglTransform<float>;
    if (Transform* own = FindOwnTransform()) return own->setMatrix(GetWorldFrame().GetMatrix());
    sglGroup* const parent = m_geode ? m_geode->getParent(0) : nullptr;
    if (!dynamic_cast<Transform*>(parent)) return;

    // The geode gets a transform of its own. A hidden actor stays out until it is shown.
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    auto* const place =
        scene ? IsSpecialActor() ? scene->GetCollaborationsNode() : scene->GetGeometriesNode()
              : nullptr;
    // Checked before the node is taken out, so that without a scene it stays where it is. After
    // the removal m_geode still holds the node.
    if (!place) return;
    parent->removeChild(m_geode.get());
    if (!IsVisible()) return;
    const auto own = sglMake<Transform>();
    own->setMatrix(GetWorldFrame().GetMatrix());
    own->addChild(m_geode.get());
    place->addChild(own.get());
}

void CLitActor::CopyGeometry(sglGeode& target, const LitDrawableList& source) {
    for (const auto& drawable : source) {
        const sglRef<sglGeoSet> copy = CopyGeoSet(drawable.get());
        if (!copy) continue;
        sglStateletList::Statelets statelets = GetStatelets(*copy);
        // Pictures belong to the actor that shows them.
        if (std::erase_if(statelets, [](const auto& statelet) {
                // Relies on the order of the enumeration: TexEnv and whatever is numbered after it
                // go. The list is written back only if something was erased.
                return statelet->getType() >= sglStateletType::TexEnv;
            }))
            copy->setStatelets(0, std::move(statelets));
        target.addGeometry(copy.get());
    }
}

void CLitActor::CopyOwnGeometry(sglGeode& target) const {
    const OwnLook look(*this);
    CopyGeometry(target, m_drawables);
}

bool CLitActor::HasTexturedGeometry() const {
    if (!GetGeometryGeode()) return false;
    return std::any_of(m_drawables.begin(), m_drawables.end(), [](const auto& drawable) {
        const auto* const material = FindMaterial(*drawable);
        return material && material->getTextureCount() > 0;
    });
}

// Compares in the actor's own coordinates and converts the winner at the end. Without a usable
// vertex the centre itself is returned; of equally near vertices the first wins.
sglVec3f CLitActor::GetNearestVertexToCenter() {
    const sglVec3f center = GetBound().GetCenter();
    sglVec3f nearest = center;
    float best = std::numeric_limits<float>::max();
    for (const auto& drawable : m_drawables) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !set->getVertices().isUsable()) continue;
        for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i) {
            const sglVec3f vertex = set->getVertices().getPoint<float>(i);
            const float distance = (vertex - center).length();
            if (distance >= best) continue;
            best = distance;
            nearest = vertex;
        }
    }
    return GetWorldFrame().PointToGlobal(nearest);
}

// Follows first parents up to the root; a null node gives the identity.
sglMatrixf CLitActor::GetInverseWorldMatrix(const sglNode* node) {
    sglMatrixf matrix = sglIdentity<float>;
    for (; node; node = node->getParent(0))
        node->applyInverse(matrix);
    return matrix;
}
