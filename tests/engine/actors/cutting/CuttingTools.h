/*
 * Puts solids and cutting planes straight into a document's scene. AddSolid and AddPlane build an
 * actor with its local frame and pass it to AddToScene, which attaches it and has the scene
 * manager take it in. ChangeValue goes through the document's command manager, so adding a solid
 * also leaves a step in the undo history.
 */
#pragma once

#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/LitNewId.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitPropEnum.h"
#include "sgl/base/LitUserData.h"
#include "tests/engine/geometry/GeoSets.h"
#include "tests/engine/geometry/Solids.h"

/// Solids and cutting planes for a document.
namespace test {

/// As the property grid does it: one undoable step.
template <class Property, class Value>
void ChangeValue(CLitKAssyGroup& actor, QStringView key, const Value& value) {
    const auto property = LitMake<Property>(key);
    property->SetValue(value);
    property->SetChanged(true);
    const auto command = LitMake<CLitKCmdChangePropertyMap>(actor.GetVornic());
    command->GetMap().SetProperty(&actor, property);
    actor.GetVornic()->GetCommandManager()->PushCommand(command);
}

inline void AddToScene(CLitActor& actor, CLitAssyGroup* parent) {
    CLitSceneManager& scene = *actor.GetVornic()->GetSceneManager();
    // A new identifier for each actor, so that several from the same helper can be told apart.
    actor.SetName(NewIdString());
    (parent ? parent : scene.GetAssyRoot())->AddChild(&actor);
    LitActorList taken;
    scene.TakeIn({&actor}, taken);
}

/// Red, with flat faces.
inline LitRef<CLitActorMesh> AddSolid(CLitVornic& core, const Corners& corners,
                                      const CLitFrame& place = {},
                                      CLitAssyGroup* parent = nullptr) {
    Corners normals;
    // Three corners make a triangle, so their number must be a multiple of 3. The order sets the
    // side: {0, 0, 0}, {1, 0, 0}, {0, 1, 0} gives the normal {0, 0, 1}. All three corners get that
    // same normal, which keeps the face flat.
    for (std::size_t i = 0; i < corners.size(); i += 3)
        normals.insert(
            normals.end(), 3,
            (corners[i + 1] - corners[i]).cross(corners[i + 2] - corners[i]).normalized());
    const auto set = MakeTriangles(corners);
    set->setNormals(SGL_PER_VERTEX, MakeArray(normals));
    const auto geode = sglMake<sglGeode>();
    geode->addGeometry(set.get());
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = NewIdString().toStdString();
    geode->setUserData(record);
    const auto solid = LitMake<CLitActorMesh>(&core);
    solid->SetGeode(geode.get());
    solid->SetLocalFrame(place);
    AddToScene(*solid, parent);
    // The command finds its document through the actor and is pushed once the solid is in the
    // scene.
    ChangeValue<CLitPropEnum>(*solid, u"Actor.GeometryType", LIT_GEOMETRY_SOLID);
    return solid;
}

/// The normal points to what is kept. The rectangle is all but invisible.
inline LitRef<CLitCuttingPlane> AddPlane(CLitVornic& core, const sglVec3f& origin,
                                         const sglVec3f& normal) {
    const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(core);
    CLitFrame frame;
    // The plane's z axis is its normal, so the frame alone decides which side is kept.
    frame.SetFromOriginAndZAxis(origin, normal);
    plane->SetLocalFrame(frame);
    // An alpha of 8 out of 255 is about 3 percent.
    plane->UpdateRenderStates(CLitMaterial(CLitColor(255, 255, 255, 8)));
    AddToScene(*plane, nullptr);
    return plane;
}

inline CLitFrame MakeScaled(const sglVec3f& scale, const sglVec3f& origin = {}) {
    sglMatrixf matrix;
    // Each column of the identity is an axis, so a scale of {2, 1, 1} makes the first one {2, 0,
    // 0}, and the point {1, 0, 0} lands 2 from the origin. The fourth column moves without being
    // scaled.
    for (int axis = 0; axis < 3; ++axis)
        matrix.setColumn(axis, matrix.column(axis) * scale[axis]);
    matrix.setColumn(3, origin);
    CLitFrame frame;
    frame.SetMatrix(matrix);
    return frame;
}

} // namespace test
