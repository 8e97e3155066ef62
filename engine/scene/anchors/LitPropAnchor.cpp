/*
 * Saves, reads and moves anchors as property values, together with the object they are attached
 * to. Reading fills the frame first and then looks for the owner by name: a group that is there is
 * attached, and for one that isn't a handle waits, with the owner's place if the file has it.
 * Writing turns each of these states back into attributes, so that an owner still awaited or held
 * by a linked document can be found again. The value is always a CLitAnchor3D; m_onScreen keeps
 * beside it whether it came from a 2D anchor.
 */
#include "engine/scene/anchors/LitPropAnchor.h"

#include "engine/animation/scenario/LitScenarioReader.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitInterpolAnchor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitWholePaper.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <utility>
#include <vector>

// The header declares this instantiation extern, so it has to be made here, once for the program.
template class CLitProp<CLitAnchor3D>;

namespace {

/// The same place without the owner: in the world, or in fractions of the viewport for a point of a
/// panel on the screen.
CLitFrame GetFreeFrame(const CLitAnchor& anchor) {
    const auto* const owner = dynamic_cast<const CLitKAssyGroup*>(anchor.GetOwner());
    if (!owner || !owner->Is2dOverlay()) return anchor.GetWorldFrame();
    const CLitVornic* const core = owner->GetVornic();
    CLitViewport* const viewport = core ? core->GetCurrentViewport() : nullptr;
    CLitFrame frame = anchor;
    // Without a viewport of some size there is nothing to divide by, so the frame stays in the
    // panel's coordinates.
    if (!viewport || viewport->GetSize().isEmpty()) return frame;
    // As when a document is opened.
    const LitWholePaper whole(*viewport);
    sglVec3f place = anchor.GetOrigin();
    // The origin becomes pixels here and then a fraction of the viewport: pixel 200 of a width of
    // 800 is stored as 0.25.
    if (owner->PlaceAnchor2D(place, viewport->GetSize().width(), viewport->GetSize().height()))
        frame.SetOrigin({place.x / float(viewport->GetSize().width()),
                         place.y / float(viewport->GetSize().height()), 0});
    return frame;
}

/// The anchor is in the coordinates of a part whose product has other numbers here than in its
/// file.
void FollowPart(CLitAnchor3D& anchor, const CLitModifiable& owner,
                const LitQuantityConversion& units) {
    const auto* const part = dynamic_cast<const CLitKAssyGroup*>(&owner);
    // Owners that aren't groups, and special actors, have a scale of 1 and leave the anchor as it
    // was read.
    const double scale = part && !part->IsSpecialActor() ? units.GetNumberScale(part) : 1;
    if (scale == 1) return;
    sglMatrixf matrix;
    matrix[0] = matrix[5] = matrix[10] = float(scale);
    // Its axes tell how large is what hangs on it.
    anchor.ApplyMatrix(matrix);
}

/// How far the point is from the part's surface, of which this is the nearest face, or from the
/// middle of one of its round edges.
float GetDistance(CLitActor& part, const CLitIntersectResult& face, const sglVec3f& point) {
    float distance = point.distance(face.m_vSurfacePoint);
    std::vector<LitRef<CLitObject>> features;
    part.GetRecognizedFeatures(features);
    // An anchor in the middle of a hole with a radius of 5 is 5 away from the nearest face, but 0
    // from the centre of the hole's edge. So the part with the hole still counts as the nearest.
    for (const LitRef<CLitObject>& feature : features)
        if (const auto* const arc = dynamic_cast<const CLitArc*>(feature.get()))
            distance = std::min(distance, point.distance(arc->GetFrame().GetOrigin()));
    return distance;
}

/// A document names the part, but another one holds it, whose next version may be without: so the
/// place is stored, too. Null for other owners.
LitRef<CLitFrame> FindPlaceOfLinked(const CLitAnchor& anchor) {
    const auto* const owner = dynamic_cast<const CLitKAssyGroup*>(anchor.GetOwner());
    // The place at rest is taken, so what is stored doesn't depend on the moment of an animation
    // at which the document is saved.
    if (owner && LitIsInLinkedDocument(*owner))
        return LitMake<CLitFrame>(owner->GetWorldFrameAtRest());
    // For an owner still awaited, the place that ReadOwner put beside the handle is handed on, so
    // opening and saving doesn't lose it.
    const CLitFrame* const known = LacksOwner(anchor) ? anchor.FindOwnerFrame() : nullptr;
    return known ? LitMake<CLitFrame>(*known) : nullptr;
}

} // namespace

// Expects at least one object. A single one is taken without being measured; of several, the
// nearest to the place wins, and among those equally near the one with the larger area.
CLitModifiable* LitChooseOwner(std::vector<CLitModifiable*> named, const sglVec3f& place) {
    if (named.size() == 1) return named.front();
    // Handles, seals and keys touch the part to which they were added, which is larger.
    std::ranges::stable_sort(named, std::greater(), [](const CLitModifiable* object) {
        // What isn't an actor counts as area 0 and goes to the end. The sort is stable, so bodies
        // of equal area stay in the order in which they were named.
        const auto* const body = dynamic_cast<const CLitActor*>(object);
        return body ? body->GetArea() : 0;
    });
    // Remains the answer when none of the objects is an actor.
    CLitModifiable* chosen = named.front();
    float nearest = std::numeric_limits<float>::max();
    for (CLitModifiable* const object : named) {
        auto* const body = dynamic_cast<CLitActor*>(object);
        if (!body) continue;
        // The tolerance grows with the body: a diagonal of 500 gives 0.05.
        const float rounding = body->GetDrawablesBound().GetDiagonal() / 10000;
        const CLitIntersectResult face = CLitIntersect::FindNearest(body->GetDrawables(), place);
        float distance = GetDistance(*body, face, place);
        // Where bodies touch, the first one stays that has a corner there, if any has.
        if (place.distance(face.m_vNearestVertex) <= rounding) distance -= 2 * rounding;
        // A later body has to be nearer by more than its rounding. With a rounding of 0.05, let
        // two bodies touch at the place. The first has no corner there and sets nearest to 0. The
        // second has one, so its distance is -0.1, and -0.05 is less than 0: it wins. A third with
        // a corner there reaches -0.05 as well, which isn't less than -0.1, and is skipped.
        if (distance + rounding >= nearest) continue;
        nearest = distance;
        chosen = object;
    }
    return chosen;
}

void LitValueForm<CLitAnchor3D>::WriteXml(const CLitProperty& property,
                                          const platform::XmlElement& parent,
                                          const CLitAnchor3D& anchor) {
    WriteXmlFrame(parent, anchor, property.GetXmlName().view());
}

bool LitValueForm<CLitAnchor3D>::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                                         CLitAnchor3D& anchor) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    ReadXmlFrame(element, anchor);
    return true;
}

bool LitValueForm<CLitAnchor3D>::IsNear(const CLitAnchor3D& a, const CLitAnchor3D& b,
                                        double tolerance) {
    // The copy of a takes b's frame, so comparing it with b finds only differences in what lies
    // beside the frame. These must match exactly, while the tolerance is for the frames.
    CLitAnchor3D placed(a);
    placed.CLitFrame::operator=(b);
    return a.IsNearTol(b, tolerance) && placed.IsEqual(b);
}

CLitPropAnchor::CLitPropAnchor(const CLitAnchor& anchor) : CLitProp(GetIDOf(anchor.m_nId)) {
    // The argument's type picks the overload for CLitAnchor, the one that also sets m_onScreen.
    SetValue(anchor);
}

std::int32_t CLitPropAnchor::GetIDOf(std::int32_t anchorId) {
    return CLitPropIDServer::Instance().GetID(QStringLiteral("Anchor.%1").arg(anchorId));
}

CLitInterpolator* CLitPropAnchor::CreateInterpolator(int type) const {
    switch (type) {
    case LIT_INTERPOLATE_BEZIER:
        return new CLitInterpolBezierAnchor;
    case LIT_INTERPOLATE_CUBIC:
    case LIT_INTERPOLATE_CUBIC_OTHER:
        return new CLitInterpolCubicAnchor;
    // Any other number, also an unknown one, moves linearly, so the answer is never null.
    default:
        return new CLitInterpolLinearAnchor;
    }
}

void CLitPropAnchor::SetValue(const CLitAnchor3D& anchor) {
    // m_onScreen is left alone here: MovePlace sets a changed copy of the value this way, and what
    // is known of the screen must outlast that.
    CLitProp::SetValue(anchor);
    SetSave(anchor.m_bSaved);
}

void CLitPropAnchor::SetValue(const CLitAnchor& anchor) {
    CLitAnchor3D copy;
    // Only the CLitAnchor part is taken over, which lets a 2D anchor be held in a 3D one. Its kind
    // is lost with that, so m_onScreen has to be set from the original below.
    static_cast<CLitAnchor&>(copy) = anchor;
    SetValue(copy);
    m_onScreen = dynamic_cast<const CLitAnchor2D*>(&anchor) != nullptr;
}

void CLitPropAnchor::WriteXml(const platform::XmlElement& parent) const {
    if (!m_value.m_bSaved) return;
    const platform::XmlElement element = XmlAppendElement(parent, GetXmlName().view());
    XmlSetAttribute(element, "AnchorId", m_value.m_nId);
    const LitRef<CLitHandle>& handle = m_value.GetOwnerHandle();
    auto* const owner = handle ? dynamic_cast<CLitAssyNode*>(handle->GetTarget()) : nullptr;
    // Copies for other documents go on naming an owner that has left this one; only ordinary
    // saving treats it as lost.
    const bool isLost = owner && !s_bWriteGlobalFrame && HasLeftTheDocument(*owner);
    // One of these cases applies at most. An owner that is there is named, an awaited one keeps
    // the name in its handle, and only an anchor without any handle tells whether it is on the
    // screen. A lost owner gets no attribute, so the anchor is read back as one that belongs to no
    // object.
    if (owner && !isLost)
        // One that has waited for a part of several bodies will find its own when they are there.
        XmlSetAttribute(element, "AttachId",
                        !s_bWriteGlobalFrame && LitListTargets(*handle).size() > 1
                            ? handle->GetName()
                            : owner->GetIdent());
    else if (!owner && handle && !handle->GetName().isEmpty())
        XmlSetAttribute(element, "AttachId", handle->GetName());
    else if (!handle && m_onScreen) // No owner tells.
        XmlSetAttribute(element, "OnScreen", *m_onScreen ? "1" : "0");
    XmlSetAttribute(element, "DragAble", m_value.m_bDraggable ? "1" : "0");
    if (s_bWriteGlobalFrame) {
        if (const CLitFrame* const place = m_value.FindOwnerFrame())
            WriteXmlFrame(element, *place, "GlobalFrame");
    } else if (const LitRef<CLitFrame> place = m_bOfObject ? nullptr : FindPlaceOfLinked(m_value)) {
        WriteXmlFrame(element, *place, "GlobalFrame");
    }
    // A lost owner isn't named, so a frame in its coordinates would mean nothing to the reader:
    // the free frame takes its place. A frame given in the coordinates of the property's own
    // object doesn't depend on the owner and stays.
    const bool isFreed = isLost && !m_bOfObject;
    WriteXmlFrame(element, isFreed ? GetFreeFrame(m_value) : CLitFrame(m_value), "Frame");
}

bool CLitPropAnchor::ReadXml(const platform::XmlElement& parent,
                             const CLitPropertyContext& context) {
    if (!context.m_pServer) return false;
    const platform::XmlElement element = parent.child(GetXmlName());
    if (!element) return false;
    m_value.m_nId = XmlGetIntAttribute(element, "AnchorId");
    if (XmlGetAttribute(element, "DragAble") == u"1") m_value.m_bDraggable = true;
    const platform::XmlElement frame = element.child("Frame");
    if (!frame) return false;
    // Has to come before ReadOwner, which may scale this frame and uses its origin to choose
    // between bodies or to prepare the waiting handle.
    ReadXmlFrame(frame, m_value);
    if (!ReadOwner(element, context)) return false;
    // A view may have on the screen what is in space at rest, or the other way round.
    const QString onScreen = XmlGetAttribute(element, "OnScreen");
    // Where the attribute is absent, the object's own anchor of the same id tells. If there is
    // none either, m_onScreen stays as it was.
    const auto* const sensor = dynamic_cast<const CLitSensor*>(context.m_pOwner);
    if (!onScreen.isEmpty())
        m_onScreen = onScreen == u"1";
    else if (const CLitAnchor* const anchor = sensor ? sensor->FindAnchor(m_value.m_nId) : nullptr)
        m_onScreen = dynamic_cast<const CLitAnchor2D*>(anchor) != nullptr;
    MarkRead();
    return true;
}

bool CLitPropAnchor::ReadOwner(const platform::XmlElement& element,
                               const CLitPropertyContext& context) {
    const QString identifier = XmlGetAttribute(element, "AttachId");
    const platform::XmlElement place = element.child("GlobalFrame");
    if (identifier.isEmpty()) {
        m_value.SetOwner(nullptr);
        return true;
    }
    auto* const server = dynamic_cast<CLitObjGlobalServer*>(context.m_pServer);
    if (!server) return false;
    LitScenarioReader* const scenario = context.m_pLoad ? context.m_pLoad->m_pScenario : nullptr;
    // While a scenario is being read, names are resolved in its scope; otherwise the server
    // collects every object of that name.
    const auto find = [&](const QString& path) {
        if (scenario) return scenario->ResolveInScope(path);
        std::vector<CLitModifiable*> found;
        server->CollectNamed(path, LIT_MATCH_PLAIN_NAME, context.m_pLoad, found);
        return found;
    };
    std::vector<CLitModifiable*> named = find(identifier);
    // Not only a missing name but also one with several matches is tried again with the suffix.
    // The first result stays unless the second search finds something.
    if (named.size() != 1)
        if (auto own = find(identifier + LIT_FOR_ANNOTATIONS); !own.empty()) named = std::move(own);
    if (named.empty()) {
        // No owner yet is no failure: the handle keeps the name, which WriteXml writes again if
        // the owner never comes. The place stays null when the file has none.
        LitRef<CLitFrame> known;
        if (place) ReadXmlFrame(place, *(known = LitMake<CLitFrame>()));
        m_value.SetOwnerHandle(
            server->GetAnnotationHandle(identifier, m_value.GetOrigin(), context.m_pLoad), known);
        return true;
    }
    // Scaled before the choice, because LitChooseOwner measures from this origin. The first object
    // found gives the scale for all of them.
    if (context.m_pLoad) FollowPart(m_value, *named.front(), context.m_pLoad->m_quantities);
    auto* const group = dynamic_cast<CLitKAssyGroup*>(LitChooseOwner(named, m_value.GetOrigin()));
    if (!group) return false;
    auto* const own = dynamic_cast<CLitKAssyGroup*>(context.m_pOwner);
    // An object that its own property counts would never go.
    m_value.SetOwner(group, group != own);
    if (own) own->FollowAnchorOwner(*group);
    return true;
}

// Changes the frames of a location, the world frame of a free anchor, or, for an anchor that still
// waits, the stored place of its owner. Any other value is left untouched and answered with false.
bool MovePlace(CLitProperty& value, const sglMatrixf& matrix, bool keepsScale) {
    const auto move = [&](CLitFrame& frame) {
        frame.ApplyMatrix(matrix);
        if (!keepsScale) return;
        // Up stays up, also in a mirrored group.
        const float side = CLitFrame::IsMirrored(frame.GetMatrix()) ? -1 : 1;
        // Mirrored at the plane x = 0, the axes (1, 0, 0), (0, 1, 0), (0, 0, 1) get (-1, 0, 0) as
        // their X. Turned round again, X and Y once more belong to a Z of (0, 0, 1); without that,
        // Z would point the other way.
        frame.SetFromYAndXAxes(frame.GetOrigin(), frame.GetYAxis(), frame.GetXAxis() * side);
    };
    if (auto* const location = dynamic_cast<CLitPropLocation*>(&value)) {
        location->ChangeFrames(move);
    } else if (auto* const anchor = dynamic_cast<CLitPropAnchor*>(&value);
               anchor && !anchor->IsOnScreen().value_or(false) && IsFree(anchor->GetValue())) {
        // An anchor of which m_onScreen knows nothing is treated as one in space. The matrix is
        // that of the world, so the world frame is moved and then set back.
        CLitAnchor3D moved = anchor->GetValue();
        CLitFrame frame = moved.GetWorldFrame();
        move(frame);
        moved.SetWorldFrame(frame);
        anchor->SetValue(moved);
    } else if (anchor && LacksOwner(anchor->GetValue()) && anchor->GetValue().FindOwnerFrame()) {
        CLitAnchor3D moved = anchor->GetValue();
        // The anchor's own frame is in the coordinates of the awaited owner and must not move as
        // well, or the step would count twice once the owner is there. keepsScale has no effect
        // here.
        const auto place = LitMake<CLitFrame>(*moved.FindOwnerFrame());
        place->ApplyMatrix(matrix);
        moved.SetOwnerHandle(moved.GetOwnerHandle(), place);
        anchor->SetValue(moved);
    } else {
        return false;
    }
    return true;
}
