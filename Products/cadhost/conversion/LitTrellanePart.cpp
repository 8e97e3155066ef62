/*
 * Collects the converted bodies of a CAD part and turns them into one mesh or a group of meshes.
 * AddBody comes first, once for each body, and files the faces by body and face as the mode asks;
 * BuildNode then makes the actors from these records. All actors get their geometry from
 * LitSharedGeometry, which should outlive a single part, since it shares shapes only among the
 * actors it has made itself.
 */
#include "Products/cadhost/conversion/LitTrellanePart.h"

#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/LitNewId.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Products/cadhost/conversion/LitBodyConverter.h"
#include "Products/cadhost/conversion/LitNodeProperties.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglDrawable.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>

// The key is the list of faces itself, so the same faces in another order make a new shape. The
// result stays valid while further shapes are added, because a map doesn't move its elements.
const LitSharedGeometry::Shape&
LitSharedGeometry::GetShape(const std::vector<sglRef<sglDrawable>>& faces) {
    const auto [place, isNew] = m_shapes.try_emplace(faces);
    Shape& shape = place->second;
    if (!isNew) return shape;
    // The identifier is made once for each shape. All actors with these faces carry it in their
    // geodes, which is how they are known to share the geometry.
    shape.m_identifier = NewIdString().toStdString();
    const auto geode = sglMake<sglGeode>();
    for (const auto& face : faces)
        geode->addGeometry(face.get());
    // The faces have to be joined before the drawables are collected, as the shape keeps the
    // joined ones.
    CLitOptimizer().OptimizeGeode(geode.get());
    CLitActor::CollectNodeDrawables(geode.get(), shape.m_drawables);
    return shape;
}

LitRef<CLitActorMesh> LitSharedGeometry::MakeActor(const std::vector<sglRef<sglDrawable>>& faces,
                                                   int kind, const QString& name,
                                                   float chordalError) {
    const Shape& shape = GetShape(faces);
    // Each actor has a geode of its own, for its name and kind, and fills it from the drawables of
    // the shape.
    const auto geode = sglMake<sglGeode>();
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = shape.m_identifier;
    record->m_nKind = kind;
    geode->setUserData(record);
    geode->setName(name.toStdString());
    CLitActor::CopyGeometry(*geode, shape.m_drawables);
    if (CLitAObjGlobalServer* const server = m_core.GetObjGlobalServer())
        server->RegisterGeode(geode.get());

    auto actor = LitMake<CLitActorMesh>(&m_core);
    actor->SetGeode(geode.get());
    const auto type = LitMake<CLitPropEnum>(u"Actor.GeometryType");
    type->SetValue(std::uint32_t(kind));
    actor->SetGeometryType(type.get());
    StoreProperty(*actor, u"Actor.GeometryType");
    // Zero or less means that no error is known: a body's record starts with -1, and the actor
    // then goes without the property.
    if (chordalError > 0) {
        const auto error = LitMake<CLitPropNumerical<float>>(u"Actor.ChordalError");
        error->SetValue(chordalError);
        actor->SetChordalError(error.get());
        StoreProperty(*actor, u"Actor.ChordalError");
    }
    NameNode(*actor, name);
    return actor;
}

void CLitTrellanePart::AddBody(std::uint32_t index, const platform::cad::Body& body,
                               const LitConvertedBody& converted) {
    // A body without faces leaves no record, so the keys can have gaps, and a part with only such
    // bodies counts as empty.
    if (converted.m_faces.empty()) return;
    const std::uint32_t key = m_nMode == LitPartMode::ONE_ACTOR ? 0 : index;
    CLitTrellaneBody& record = m_bodies[key];
    // In one actor with visible bodies the hidden ones would be seen and measured, too.
    const bool isHidden = !body.isVisible();
    // A new record counts as hidden and so takes a body of either sort. The first visible body
    // clears what hidden ones have left, with their mass and error, and later hidden ones are
    // passed over: of hidden, visible, hidden only the second stays.
    if (isHidden && !record.m_bHidden) return;
    if (!isHidden && record.m_bHidden) record = {};
    record.m_bHidden = isHidden;
    for (const auto& [face, drawable] : converted.m_faces)
        record.m_faces[m_nMode == LitPartMode::ACTOR_PER_FACE ? face : 0].push_back(drawable);
    // Of several bodies in one actor the last gives it its name and kind.
    record.m_name = body.name();
    // The key starts at 0 and the name at 1: the nameless body with index 2 of "Pump" becomes
    // "Pump-body-3", if each body has its own actor.
    if (record.m_name.isEmpty())
        record.m_name = QStringLiteral("%1-body-%2").arg(m_name).arg(key + 1);
    record.m_bSheet = body.kind() == platform::cad::Body::Sheet;
    if (converted.m_mass) record.m_mass.Add(*converted.m_mass);
    // The coarsest of the bodies speaks for the whole actor.
    record.m_fChordalError = std::max(record.m_fChordalError, converted.m_fChordalError);
}

// For the modes in which all faces of a body lie under key 0. There is at least one entry, because
// AddBody makes no record without faces.
LitRef<CLitKAssyGroup> CLitTrellanePart::BuildBody(const CLitTrellaneBody& body,
                                                   LitSharedGeometry& geometry) {
    const auto actor = geometry.MakeActor(body.m_faces.begin()->second,
                                          body.m_bSheet ? LIT_GEOMETRY_FACE : LIT_GEOMETRY_SOLID,
                                          body.m_name, body.m_fChordalError);
    if (body.m_bHidden) actor->SetVisibilityState(LIT_INVISIBLE, false);
    body.m_mass.ApplyTo(*actor);
    return actor;
}

LitRef<CLitKAssyGroup> CLitTrellanePart::BuildNode(CLitVornic& core,
                                                   LitSharedGeometry& geometry) const {
    LitRef<CLitKAssyGroup> node;
    // Here the actor is the node itself and there is no group around it. The other modes return a
    // group even if it has no children.
    if (m_nMode == LitPartMode::ONE_ACTOR) {
        if (m_bodies.empty()) return {};
        node = BuildBody(m_bodies.begin()->second, geometry);
    } else {
        node = LitMake<CLitKAssyGroup>(&core);
    }
    std::uint32_t order = 0;
    if (m_nMode == LitPartMode::ACTOR_PER_BODY)
        for (const auto& [key, body] : m_bodies) {
            const auto actor = BuildBody(body, geometry);
            SetTreeOrder(*actor, order++);
            node->AddChild(actor.get());
        }
    if (m_nMode == LitPartMode::ACTOR_PER_FACE)
        for (const auto& [key, body] : m_bodies) {
            order = 0;
            for (const auto& [face, drawables] : body.m_faces) {
                const auto actor = geometry.MakeActor(
                    drawables, LIT_GEOMETRY_FACE,
                    QStringLiteral("%1_%2").arg(body.m_name).arg(face), body.m_fChordalError);
                if (body.m_bHidden) actor->SetVisibilityState(LIT_INVISIBLE, false);
                SetTreeOrder(*actor, order++);
                node->AddChild(actor.get());
            }
        }
    // In one actor this is the second naming: the part's name takes the place of the body's, and
    // the node gets another identifier.
    NameNode(*node, m_name);
    return node;
}
