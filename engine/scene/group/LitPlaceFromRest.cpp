/*
 * Notes beside a stored place or key how a linked part rested then, and compares that with how it
 * rests when the document is read again. Places have the frame at rest written into their own
 * element; on reading, the difference between the two frames is applied to the place. Other values
 * get a mark if they equal the one at rest, and a marked key takes the present one instead.
 */
#include "engine/scene/group/LitPlaceFromRest.h"

#include "engine/commands/history/LitObjectState.h"
#include "engine/geometry/math/LitFrameForm.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Xml.h"

static constexpr char PLACE[] = "Actor.Location", REST[] = "Rest", AT_REST[] = "AtRest";

// Special actors are left out, and so is a linked group itself, unless it lies in another linked
// document.
static bool IsLinkedPart(const CLitModifiable& object) {
    const auto* const part = dynamic_cast<const CLitKAssyGroup*>(&object);
    return part && !part->IsSpecialActor() && LitIsInLinkedDocument(*part);
}

void LitWriteRest(const platform::XmlElement& values, const CLitModifiable& object,
                  const CLitProperty* rest) {
    if (IsLinkedPart(object)) LitWriteRestOfPart(values, rest);
}

void LitWriteRestOfPart(const platform::XmlElement& values, const CLitProperty* rest) {
    const auto* const place = dynamic_cast<const CLitPropLocation*>(rest);
    // The frame goes inside the element of the place, so that must have been written before;
    // without it nothing is noted.
    if (const platform::XmlElement element = place ? values.child(PLACE) : platform::XmlElement())
        WriteXmlFrame(element, place->GetValue().GetFrame(), REST);
}

LitRef<CLitProperty> LitReadRest(const platform::XmlElement& values, const CLitModifiable& object) {
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const platform::XmlElement noted = values.child(PLACE).child(REST);
    const auto* const present =
        noted ? dynamic_cast<const CLitPropLocation*>(object.GetNeutralProperty(s_nPlace))
              : nullptr;
    if (!present) return nullptr;
    CLitFrame frame;
    ReadXmlFrame(noted, frame);
    // Starts from a copy of the present location, so that what it has besides the frame is kept.
    CLitLocation location = present->GetValue();
    location.SetFrame(frame, false);
    const LitRef<CLitPropLocation> rest = LitMake<CLitPropLocation>(s_nPlace);
    rest->SetValue(location);
    return rest;
}

void LitFollowRest(const platform::XmlElement& values, const CLitModifiable& object,
                   CLitProperty& value) {
    auto* const place = dynamic_cast<CLitPropLocation*>(&value);
    const platform::XmlElement noted =
        place ? values.child(PLACE).child(REST) : platform::XmlElement();
    const auto* const rest =
        noted ? dynamic_cast<const CLitPropLocation*>(object.GetNeutralProperty(value.GetNameID()))
              : nullptr;
    if (!rest) return;
    CLitFrame former;
    ReadXmlFrame(noted, former);
    const CLitFrame& present = rest->GetValue().GetFrame();
    // A part that still rests there keeps its place as it was read, without rounding from the
    // matrices.
    if (present.IsNear(former)) return;
    CLitLocation location = place->GetValue();
    // Read from the right: the place relative to the former rest, then put at the present one.
    // With shifts along one axis, a rest that went from 10 to 15 takes a place at 12 to 17.
    CLitFrame frame = location.GetFrame();
    // The way from there is one in the part's own coordinates.
    frame.SetMatrix(present.GetMatrix() * former.GetInverseMatrix() * frame.GetMatrix());
    location.SetFrame(frame, true);
    place->SetValue(location);
}

void LitMarkKeyAtRest(const platform::XmlElement& key, const CLitModifiable& object,
                      const CLitProperty& value) {
    const CLitProperty* const rest = object.GetNeutralProperty(value.GetNameID());
    // Locations get no mark, since the noted frame serves for them. The walk up the tree comes
    // last, after the cheaper tests.
    if (rest && !dynamic_cast<const CLitPropLocation*>(rest) &&
        LitObjectState::HaveSameValue(value, *rest) && IsLinkedPart(object))
        key.setAttribute(AT_REST, "1");
}

LitRef<CLitProperty> LitFollowKeyAtRest(const platform::XmlElement& key,
                                        const CLitModifiable& object,
                                        const LitRef<CLitProperty>& value) {
    const CLitProperty* const rest = value && key.attribute(AT_REST) == u"1"
                                         ? object.GetNeutralProperty(value->GetNameID())
                                         : nullptr;
    // A clone, so that the key doesn't share the object's own property. Without a value at rest,
    // the one that was read stays.
    return rest ? LitClone(*rest) : value;
}
