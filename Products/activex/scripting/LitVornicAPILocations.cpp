/*
 * Moves, turns and reports the places of objects for scripts, in world, parent or local terms. For
 * a change, the selection text becomes a list of groups, without those that can't be moved and
 * those that lie in other listed groups. World and local changes go to the transform command
 * through a setter; changes in the parent's terms are worked out here and go to a property command
 * as new locations. The queries look for the one object that tells the place and write its
 * location as property text.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/annotations/curves/LitActorCurvePolylinePathAssociative.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/distances/LitQuotationProjected.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitBranches.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"
#include "Products/activex/scripting/LitScriptTexts.h"

static const platform::MemberRegistrar<CLitVornicAPI> s_locationMembers([](auto& table) {
    using Api = CLitVornicAPI;
    // The three rotations share one argument list, so it is spelled in one place. Callers bind to
    // the ids and names, which have to stay as they are.
    const auto addRotation = [&table](std::int32_t id, const char* name, auto method) {
        table.method(id, name, method, "strSelection", "fOriginX", "fOriginY", "fOriginZ",
                     "fVectorX", "fVectorY", "fVectorZ", "fAngle");
    };
    addRotation(172, "RotateInWCS", &Api::RotateInWCS);
    addRotation(173, "RotateInParent", &Api::RotateInParent);
    addRotation(177, "RotateInLCS", &Api::RotateInLCS);
    // Pages pass arguments by these names, too.
    table.method(174, "TranslateInWCS", &Api::TranslateInWCS, "strSelection", "fTanslateX",
                 "fTanslateY", "fTanslateZ");
    table.method(175, "TranslateInParent", &Api::TranslateInParent, "strSelection", "fTanslateX",
                 "fTanslateY", "fTanslateZ");
    // The argument names are spelled unlike those of the two entries above, and pages that name
    // their arguments depend on both spellings.
    table.method(176, "TranslateInLCS", &Api::TranslateInLCS, "strSelection", "fTranslateX",
                 "fTranslateY", "fTranslateZ");
    table.method(257, "GetLocationInWorld", &Api::GetLocationInWorld, "strSelection");
    table.method(258, "GetLocationInParent", &Api::GetLocationInParent, "strSelection");
    table.method(259, "GetLocationInPart", &Api::GetLocationInPart, "strSelectionSource",
                 "strSelectionDest");
});

namespace {

using Groups = std::vector<CLitKAssyGroup*>;

LitRef<CLitPropLocation> MakeLocationValue(const CLitLocation& location) {
    const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
    property->SetValue(location);
    return property;
}

QString LocationText(const CLitLocation& location) {
    const auto set = LitMake<CLitPropertySet>();
    set->AddProperty(MakeLocationValue(location));
    return WritePropertyText(*set);
}

// Multiplies by the inverse of the target, which gives the frame as seen from the target. With the
// target at x = 5 and the frame at x = 7, neither turned, the result is at x = 2.
CLitFrame ExpressIn(const CLitFrame& target, const CLitFrame& frame) {
    CLitFrame expressed(frame);
    expressed.ApplyMatrix(target.GetInverseMatrix());
    return expressed;
}

// Read from the right: the origin is moved to zero, the turn is made there, and the last step
// moves back, so points on the line stay in place. With the origin (1, 0, 0) and half a turn about
// z, the point (3, 0, 0) goes to (2, 0, 0), then (-2, 0, 0), then (-1, 0, 0).
sglMatrixf RotationAboutLine(const sglVec3f& origin, const sglVec3f& direction, float radians) {
    return sglMatrixf::translation(origin) * MatrixFromAxisAngle(direction, radians) *
           sglMatrixf::translation(-origin);
}

/// Measured boxes have no place but their corners, and labels stand where their anchors are, as do
/// the ways of parts. Only chains of dimensions have a plane of their own.
bool CanBeMoved(const CLitKAssyGroup& object) {
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const auto* const label = dynamic_cast<const CLitText*>(&object);
    const bool isHeld = (label && label->FindAnchor(LIT_ANCHOR_TARGET) &&
                         !dynamic_cast<const CLitQuotationProjected*>(label)) ||
                        dynamic_cast<const CLitActorCurvePolylinePathAssociative*>(&object);
    return !isHeld && object.GetPropertyById(s_nPlace);
}

/// What lies in a moved group goes with it.
Groups GetMovedGroups(const CLitSelection& objects) {
    Groups groups = MembersOf<CLitKAssyGroup>(objects);
    // Has to come before KeepTopLevel: a held group left in the list would push out the movable
    // ones inside it and then be dropped itself.
    std::erase_if(groups, [](const CLitKAssyGroup* object) { return !CanBeMoved(*object); });
    return KeepTopLevel(groups);
}

/// What tells where the first named object stands: for a part from CAD that is named with its solid
/// this, once users have moved it. Null for none.
CLitKAssyGroup* FindPlaced(const CLitSelection& named) {
    auto* const group = FirstMemberOf<CLitKAssyGroup>(named);
    CLitKAssyGroup* const solid = FindSolidOf(group);
    // An identity frame means that the solid still stands where its part does, so the part's
    // location tells the place.
    const bool isMoved =
        solid && named.Contains(solid) && !(solid->GetLocalLocation().GetFrame() == CLitFrame());
    return isMoved ? solid : group;
}

constexpr unsigned TRANSLATED = 1;

using TransformSetter = void (CLitCmdTransform::*)(const Groups&, const sglMatrixf&,
                                                   const CLitCmdTransform::Options&);

// Pushes one command for all groups that GetMovedGroups leaves. Without a document or a movable
// group it answers false and changes nothing. The setter decides whether the matrix counts in
// world or local terms.
bool Transform(CLitVornic* core, const CLitSelection& objects, TransformSetter setter,
               const sglMatrixf& matrix, unsigned flag) {
    const Groups groups = GetMovedGroups(objects);
    if (!core || groups.empty()) return false;
    PublishMoves(*core);
    const auto command = LitMake<CLitCmdTransform>(core);
    (*command.*setter)(groups, matrix, {.m_nFlag = flag});
    PushChange(*core, command);
    return true;
}

// Applies the matrix to the local location, which is given in the parent's terms. The command
// takes whole locations, not steps: a group at x = 5 that is translated by 10 along x gets the
// location x = 15.
bool TransformInParent(CLitVornic* core, const CLitSelection& objects, const sglMatrixf& matrix) {
    const Groups groups = GetMovedGroups(objects);
    // An empty selection counts as done while a document is open, unlike in Transform; named
    // objects of which none can be moved give false.
    if (!core || groups.empty()) return core && objects.IsEmpty();
    PublishMoves(*core);
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    for (CLitKAssyGroup* const group : groups) {
        CLitLocation location = group->GetLocalLocation();
        location.ApplyMatrix(matrix);
        command->GetMap().SetProperty(group, MakeLocationValue(location));
    }
    LitTakeAlong(command->GetMap());
    PushChange(*core, command);
    return true;
}

} // namespace

QString CLitVornicAPI::GetLocationInWorld(const QString& selection) const {
    const auto* const placed = FindPlaced(*SelectionFromText(selection, true));
    if (!placed) return {};
    PublishMoves(*m_pVornic);
    return LocationText(placed->GetWorldLocation());
}

QString CLitVornicAPI::GetLocationInParent(const QString& selection) const {
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    const auto* const group = FirstMemberOf<CLitKAssyGroup>(*named);
    const auto* const placed = FindPlaced(*named);
    if (!placed) return {};
    CLitLocation location = placed->GetLocalLocation();
    // A moved solid's place is told in its part's terms, so the part's matrix brings it into those
    // of the part's parent. A solid at x = 2 in an unturned part at x = 10 is reported at x = 12.
    if (placed != group) location.ApplyMatrix(group->GetLocalLocation().GetFrame().GetMatrix());
    return LocationText(location);
}

QString CLitVornicAPI::GetLocationInPart(const QString& source, const QString& destination) const {
    const auto* const moved = FindPlaced(*SelectionFromText(source, true));
    const auto* const part = FindPlaced(*SelectionFromText(destination, true));
    if (!moved || !part) return {};
    PublishMoves(*m_pVornic);
    // World locations are the common ground, so the two objects may have different parents.
    CLitLocation from(moved->GetWorldLocation()), to(part->GetWorldLocation());
    CLitLocation result;
    result.SetFrame(ExpressIn(to.GetFrame(), from.GetFrame()), false);
    result.SetAttachedFrameCopy(ExpressIn(to.GetAttachedFrame(), from.GetAttachedFrame()));
    return LocationText(result);
}

// The angle is passed on unconverted and taken as radians, here and in the other two rotations: a
// quarter turn is about 1.5708.
bool CLitVornicAPI::RotateInWCS(const QString& selection, float originX, float originY,
                                float originZ, float vectorX, float vectorY, float vectorZ,
                                float angle) {
    return Transform(
        m_pVornic, *SelectionFromText(selection, true), &CLitCmdTransform::SetFromWorldMatrix,
        RotationAboutLine({originX, originY, originZ}, {vectorX, vectorY, vectorZ}, angle), 0);
}

bool CLitVornicAPI::RotateInLCS(const QString& selection, float originX, float originY,
                                float originZ, float vectorX, float vectorY, float vectorZ,
                                float angle) {
    return Transform(
        m_pVornic, *SelectionFromText(selection, true), &CLitCmdTransform::SetFromLocalMatrix,
        RotationAboutLine({originX, originY, originZ}, {vectorX, vectorY, vectorZ}, angle), 0);
}

bool CLitVornicAPI::RotateInParent(const QString& selection, float originX, float originY,
                                   float originZ, float vectorX, float vectorY, float vectorZ,
                                   float angle) {
    return TransformInParent(
        m_pVornic, *SelectionFromText(selection, true),
        RotationAboutLine({originX, originY, originZ}, {vectorX, vectorY, vectorZ}, angle));
}

bool CLitVornicAPI::TranslateInWCS(const QString& selection, float x, float y, float z) {
    return Transform(m_pVornic, *SelectionFromText(selection, true),
                     &CLitCmdTransform::SetFromWorldMatrix, sglMatrixf::translation({x, y, z}),
                     TRANSLATED);
}

bool CLitVornicAPI::TranslateInLCS(const QString& selection, float x, float y, float z) {
    return Transform(m_pVornic, *SelectionFromText(selection, true),
                     &CLitCmdTransform::SetFromLocalMatrix, sglMatrixf::translation({x, y, z}),
                     TRANSLATED);
}

bool CLitVornicAPI::TranslateInParent(const QString& selection, float x, float y, float z) {
    return TransformInParent(m_pVornic, *SelectionFromText(selection, true),
                             sglMatrixf::translation({x, y, z}));
}
