/*
 * Builds, copies, saves and places what is drawn over the product. A loaded actor stands in world
 * coordinates, while its document stores places relative to the groups above. Saving therefore
 * moves the stored values by the inverse of the parents' rest transform, writes the element and
 * moves them back; ApplyParentTransforms makes the forward move after reading. Both rely on
 * GetParentTransform to tell whether there is anything to move, and on MoveStoredPlaces to choose
 * the values.
 */
#include "engine/scene/drawn/LitPub.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitCopyComponents.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitSaveContext.h"
#include "Fennix/forms/LitXml.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglDepthTest.h"

#include <algorithm>

sglRef<sglGeode> MakeAnnotationGeode(sglDrawable* drawable) {
    const auto geode = sglMake<sglGeode>();
    if (drawable) geode->addGeometry(drawable);
    // What it draws isn't geometry of a file.
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = CLitIO::NewIdString(8).toStdString();
    record->m_bPersistent = false;
    geode->setUserData(record);
    return geode;
}

CLitPub::CLitPub(CLitVornic* core) : CLitActor(core) {
    m_bSortByOpacity = false;
    SetOwnColor({255, 255, 255}, false);
}

CLitPub::CLitPub(const CLitPub& other) : CLitPub(other.GetVornic()) { CLitPub::CopyFrom(other); }

void CLitPub::CopyFrom(const CLitModifiable& source) {
    if (const auto* const publication = dynamic_cast<const CLitPub*>(&source)) {
        m_bRelative = publication->m_bRelative;
        BuildGeode(*publication);
    } else {
        CLitActor::CopyFrom(source);
    }
}

void CLitPub::BuildGeode(const CLitActor& source) {
    CopyComponentsAndAnchors(*this, source);
    // Called on the group class directly, which bypasses CLitActor::CopyFrom: components and
    // anchors have just been copied.
    CLitKAssyGroup::CopyFrom(source);
}

platform::XmlElement CLitPub::WriteAnnotationElement(const platform::XmlElement& parent,
                                                     CLitSaveContext* context) {
    if (!IsUpdateEnabled() || (context && !context->m_bAnnotations)) return {};
    std::optional<CLitFrame> above = GetParentTransform();
    // Below the root, places are written relative to the root's rest frame instead of the whole
    // chain of groups. An actor for which GetParentTransform found nothing stays unmoved here too.
    if (above && context && context->m_bBelowRoot)
        above = GetVornic()->GetSceneManager()->GetAssyRoot()->GetWorldFrameAtRest();
    // The actor's own values are moved while it is written, so every path past this point has to
    // reach the second move, or the actor stays displaced.
    if (above) MoveStoredPlaces(above->GetInverseMatrix());
    const platform::XmlElement element = WriteElement(parent, context);
    if (above) MoveStoredPlaces(above->GetMatrix());
    return element;
}

void CLitPub::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (IsSpecialActor())
        WriteAnnotationElement(parent, context);
    else
        CLitActor::SaveXML(parent, context);
}

std::optional<CLitFrame> CLitPub::GetParentTransform(const CLitAssyGroup* document) const {
    constexpr std::uint32_t KINDS = LIT_KIND_POLYLINE | LIT_KIND_PATH | LIT_KIND_ANNOTATION |
                                    LIT_KIND_MEASUREMENT | LIT_KIND_CALLOUT;
    // Other kinds, and actors with a frame parent, are stored as they stand.
    if (!HasKind(KINDS) || GetFrameParent()) return std::nullopt;
    CLitFrame frame;
    for (CLitAssyGroup* above = GetParent(); above && above != document;
         above = above->GetParent()) {
        const CLitKAssyGroup* const group = above->AsKGroup();
        if (!group) continue;
        const auto* const rest =
            dynamic_cast<CLitPropLocation*>(group->GetNeutralProperty(GetLocationId()));
        // Rest places count, so the moment of an animation at which one saves makes no difference:
        // a group now at 5 but at rest at 2 contributes 2. The loop runs from the nearest group
        // outwards, and the matrices have to be applied in that order.
        frame.ApplyMatrix(
            (rest ? rest->GetValue().GetFrame() : group->GetLocalFrame()).GetMatrix());
    }
    return frame.IsIdentity() ? std::nullopt : std::optional(frame);
}

std::vector<std::int32_t> CLitPub::MoveStoredPlaces(const sglMatrixf& matrix) {
    std::vector<std::int32_t> ids;
    if (IsPlacedByLocation()) {
        // Without a neutral location there would be no rest value to move.
        if (!HasNeutralProperty(GetLocationId())) AddNeutralProperty(GetLocationId());
        ids.push_back(GetLocationId());
    } else {
        for (const auto& [id, anchor] : GetAnchorMap())
            if (dynamic_cast<const CLitAnchor3D*>(anchor.get()))
                ids.push_back(CLitPropAnchor::GetIDOf(id));
    }
    // Rest value and keys move by the same matrix, so that an animation keeps its course relative
    // to the rest place.
    for (const std::int32_t id : ids) {
        if (CLitProperty* const rest = GetNeutralProperty(id)) MovePlace(*rest, matrix);
        if (const CLitTrack* const track = GetTrack(id); track && track->GetKeyMap())
            for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                MovePlace(*key->GetValue(), matrix);
    }
    return ids;
}

void CLitPub::ApplyParentTransforms(const CLitAssyGroup* document) {
    const std::optional<CLitFrame> above = GetParentTransform(document);
    if (!above) return;
    for (const std::int32_t id : MoveStoredPlaces(above->GetMatrix())) {
        // A location or a free anchor takes on its moved rest value at once. An anchor with an
        // owner handle is not reset.
        const auto* const anchor = dynamic_cast<CLitPropAnchor*>(GetNeutralProperty(id));
        if (!anchor || !anchor->GetValue().GetOwnerHandle()) ResetToNeutral(id);
    }
}

bool CLitPub::MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const {
    // The location already carries these anchors along; moving them as well would apply the matrix
    // twice.
    if (IsPlacedByLocation() && dynamic_cast<const CLitPropAnchor*>(&value)) return false;
    return CLitActor::MoveStoredValue(value, place);
}

bool CLitPub::IsStayOnTop() const {
    return std::ranges::any_of(GetDrawables(), [](const auto& drawable) {
        // One drawable with GL_ALWAYS is enough. A drawable without a depth test doesn't count,
        // and an actor without drawables yields false.
        const auto* const test = FindStatelet<sglDepthTest>(*drawable);
        return test && test->getFunction() == GL_ALWAYS;
    });
}
