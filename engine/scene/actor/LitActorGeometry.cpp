#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglTransparency.h"

#include <algorithm>
#include <limits>
#include <typeinfo>
#include <utility>

namespace {

/// Copying of geometry sets. Copies read the arrays of their source.
/// @{

using geoset::GetOffset;

// One colour for the whole set.
void CopyColor(const sglGeoSet& source, sglGeoSet& copy) {
    if (!source.getColors().isUsable()) return;
    auto color = std::make_unique<sglVec4f[]>(1);
    color[0] = source.getColors().getColor(0);
    copy.setColors(SGL_OVERALL, sglMake<sglDeleteableDataPtr<sglVec4f>>(std::move(color)));
}

void CopyVertices(const sglGeoSet& source, sglGeoSet& copy) {
    copy.setNumPrimitives(source.getNumPrimitives());
    const sglVertexPtr& vertices = source.getVertices();
    if (vertices.isUsable())
        copy.setVertices(vertices.getHolder(), vertices.getType(), vertices.getSize(),
                         GetOffset(vertices), vertices.getStride());
}

void CopyNormals(const sglGeoSet& source, sglGeoSet& copy) {
    const sglNormalPtr& normals = source.getNormals();
    if (normals.isUsable())
        copy.setNormals(source.getNormalBinding(), normals.getHolder(), normals.getType(),
                        GetOffset(normals), normals.getStride());
}

template <class Set>
void CopyIndices(const Set& source, Set& copy, const sglIndexPtr& (Set::*get)() const,
                 void (Set::*set)(sglRef<sglDataPtr>, std::ptrdiff_t, int)) {
    const sglIndexPtr& indices = (source.*get)();
    if (indices.isUsable())
        (copy.*set)(indices.getHolder(), GetOffset(indices), indices.getStride());
}

void CopyIndexArrays(const sglIndexedGeoSet& source, sglIndexedGeoSet& copy) {
    using Set = sglIndexedGeoSet;
    CopyIndices<Set>(source, copy, &Set::getVertexIndices, &Set::setVertexIndices);
    CopyIndices<Set>(source, copy, &Set::getNormalIndices, &Set::setNormalIndices);
    CopyIndices<Set>(source, copy, &Set::getTexCoordIndices, &Set::setTexCoordIndices);
}

// What lights and materials show of the source.
void CopySurface(const sglGeoSet& source, sglGeoSet& copy) {
    CopyNormals(source, copy);
    sglStateletList::Statelets statelets;
    for (const auto& statelet : GetStatelets(source)) {
        const auto* const material = dynamic_cast<const sglMaterial*>(statelet.get());
        if (!material) continue;
        statelets.push_back(statelet);
        statelets.push_back(LightingStatelet(true));
        if (material->getAlpha() < 1) statelets.push_back(TransparencyStatelet());
    }
    if (!statelets.empty()) copy.setStatelets(0, std::move(statelets));

    sglStateSet& state = *const_cast<sglGeoSet&>(source).getStateSet(0);
    if (!state.getTexCoords().empty()) copy.setTexCoords(state.getTexCoords());
    if (const auto* record = dynamic_cast<const CLitUserDataGeoset*>(source.getUserData()))
        copy.setUserData(sglMake<CLitUserDataGeoset>(*record));
}

const sglRef<sglStatelet>& SolidLines() {
    static const sglRef<sglStatelet> solid = sglMake<sglLineStipple>();
    return solid;
}

const sglRef<sglStatelet>& NearerWins() {
    static const sglRef<sglStatelet> less = sglMake<sglDepthTest>(GL_LESS);
    return less;
}

const sglRef<sglStatelet>& Opaque() {
    static const sglRef<sglStatelet> opaque = sglMake<sglTransparency>(false);
    return opaque;
}

sglRef<sglDrawable> CopyLines(const sglLineStripSet& source) {
    const auto copy = sglMake<sglLineStripSet>();
    CopyVertices(source, *copy);
    CopyColor(source, *copy);
    CopyIndices<sglGeoStripSet>(source, *copy, &sglGeoStripSet::getStripLengths,
                                &sglGeoStripSet::setStripLengths);
    const auto* const width = FindStatelet<sglLineWidth>(source);
    copy->setStatelets(0, {Opaque(), LightingStatelet(false),
                           LineWidthStatelet(width ? width->getWidth() : 1), SolidLines(),
                           NearerWins()});
    return copy;
}

// Null for a class that isn't copied.
sglRef<sglDrawable> CopyDrawable(const sglDrawable& drawable) {
    if (auto* lines = dynamic_cast<const sglLineStripSet*>(&drawable)) return CopyLines(*lines);

    if (auto* source = dynamic_cast<const sglMonoIndexedTriangleStripSet*>(&drawable)) {
        using Set = sglMonoIndexedGeoStripSet;
        const auto copy = sglMake<sglMonoIndexedTriangleStripSet>();
        CopyVertices(*source, *copy);
        CopyColor(*source, *copy);
        CopyIndices<sglMonoIndexedGeoSet>(*source, *copy, &Set::getIndices, &Set::setIndices);
        CopyIndices<Set>(*source, *copy, &Set::getStripLengths, &Set::setStripLengths);
        CopySurface(*source, *copy);
        return copy;
    }
    if (auto* source = dynamic_cast<const sglIndexedTriangleSet*>(&drawable)) {
        const auto copy = sglMake<sglIndexedTriangleSet>();
        CopyVertices(*source, *copy);
        CopyIndexArrays(*source, *copy);
        CopySurface(*source, *copy);
        return copy;
    }
    if (auto* source = dynamic_cast<const sglIndexedTriangleStripSet*>(&drawable)) {
        using Set = sglIndexedGeoStripSet;
        const auto copy = sglMake<sglIndexedTriangleStripSet>();
        CopyVertices(*source, *copy);
        CopyIndexArrays(*source, *copy);
        CopyIndices<Set>(*source, *copy, &Set::getStripLengths, &Set::setStripLengths);
        CopySurface(*source, *copy);
        return copy;
    }
    if (auto* source = dynamic_cast<const sglTriangleSet*>(&drawable)) {
        const auto copy = sglMake<sglTriangleSet>();
        CopyVertices(*source, *copy);
        CopySurface(*source, *copy);
        return copy;
    }
    return nullptr;
}
/// @}

} // namespace

sglGeode* CLitActor::GetGeometryGeode() const { return dynamic_cast<sglGeode*>(m_geode.get()); }

void CLitActor::SetGeode(sglNode* node) {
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
    if (m_bOutlineAttached) {
        LitDrawableList outline = SelectOutline(3);
        std::sort(outline.begin(), outline.end());
        std::erase_if(m_drawables, [&](const auto& drawable) {
            return std::binary_search(outline.begin(), outline.end(), drawable);
        });
    }
    OnDrawablesChanged(wasEmpty);
    InvalidateBound();
    InvalidateBoundsAbove();
}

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
        const auto copy = CopyDrawable(*drawable);
        if (!copy) continue;
        // The vertices are the same: a bolt's ten thousand copies needn't look at them.
        copy->setBound(&drawable->getBound(), eDYNAMIC);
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

sglMatrixf CLitActor::GetInverseWorldMatrix(const sglNode* node) {
    sglMatrixf matrix = sglIdentity<float>;
    for (; node; node = node->getParent(0))
        node->applyInverse(matrix);
    return matrix;
}
