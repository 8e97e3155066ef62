/*
 * Reads the values in a script's property set into maps of changes, and converts between what
 * objects keep and what scripts see. The constructor gathers the ids of the properties that the
 * set names. AddValues reads those that an object has and strikes them from the list, so that
 * AddValuesOfPart looks at the solid's part for the rest alone. ReadFor ends with PlaceWhole,
 * which divides location and scale between part and solid; FindPlaceOfWhole joins the two again
 * when scripts read them.
 */
#include "Products/activex/scripting/LitScriptValues.h"

#include "engine/commands/history/LitObjectState.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/scene/group/LitRealLength.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Products/activex/scripting/LitScriptObjects.h"

namespace {

using Scale = CLitPropNumerical<float>;

/// Where a part from CAD stands and how large it is, which its solid adds to.
const std::array<QStringView, 4> WHOLE{u"Actor.Location", u"Scale.X", u"Scale.Y", u"Scale.Z"};

/// Solids that are placed with their part lie in it as CAD has made them. When the part is only
/// scaled, they stay as users have placed and scaled them, and the part makes up for that.
void PlaceWhole(CLitPropertyMap& map) {
    std::vector<CLitModifiable*> objects;
    map.CollectObjects(objects);
    for (CLitModifiable* const part : objects) {
        CLitActor* const solid = FindSolidOf(part);
        const CLitPropertySet* const values = solid ? map.FindObjectSet(solid) : nullptr;
        // Nothing is divided unless the map holds a set for the solid as well: a part that is
        // changed alone keeps its values as given.
        if (!values) continue;
        auto* const location = values->Find<CLitPropLocation>(WHOLE[0]);
        if (location) {
            CLitLocation origin = solid->GetLocalLocation();
            // A default frame is what FindPlaceOfWhole takes for a solid that hasn't been moved,
            // so from here on the part's location alone says where the whole stands.
            origin.SetFrame(CLitFrame(), true);
            location->SetValue(origin);
        }
        for (const QStringView name : WHOLE) {
            auto* const scale = values->Find<Scale>(name);
            auto* const ofPart = map.FindObjectSet(part)->Find<Scale>(name);
            if (!scale || !ofPart) continue;
            const LitRef<CLitProperty> present = solid->GetPropertyById(scale->GetNameID());
            // The script's scale for the whole is taken from the part, since the solid's value is
            // overwritten here. If the script gives 6 and the solid has 2 at present, the solid
            // keeps 2 and the part gets 3. If a location is given too, the solid goes back to 1
            // and the part gets 6.
            const float own = location ? 1 : dynamic_cast<const Scale&>(*present).GetValue();
            scale->SetValue(own);
            // By a scale of zero nothing can be divided; the part then keeps the value as given.
            if (own != 0) ofPart->SetValue(ofPart->GetValue() / own);
        }
    }
}

} // namespace

LitRef<CLitProperty> FindPlaceOfWhole(const std::vector<CLitModifiable*>& objects,
                                      std::int32_t id) {
    const auto isOfWhole = [id](QStringView name) {
        return CLitPropIDServer::Instance().GetID(name) == id;
    };
    // The order counts: the part has to come first and its own solid second. With more objects, or
    // another pair, the result is null.
    if (objects.size() != 2 || std::ranges::none_of(WHOLE, isOfWhole)) return {};
    auto* const part = dynamic_cast<CLitKAssyGroup*>(objects.front());
    const CLitActor* const solid = FindSolidOf(part);
    if (!solid || solid != objects.back()) return {};
    const LitRef<CLitProperty> place = part->GetPropertyById(id);
    const LitRef<CLitProperty> inPart = solid->GetPropertyById(id);
    if (auto* const location = dynamic_cast<CLitPropLocation*>(place.get())) {
        CLitLocation whole = solid->GetLocalLocation();
        // A solid with the default frame adds nothing, so the part's location stands as it is.
        // Otherwise the part's matrix carries the solid's local location out of the part.
        if (!(whole.GetFrame() == CLitFrame())) {
            whole.ApplyMatrix(location->GetValue().GetFrame().GetMatrix());
            location->SetValue(whole);
        }
    } else if (auto* const scale = dynamic_cast<Scale*>(place.get())) {
        const auto* const ofSolid = dynamic_cast<const Scale*>(inPart.get());
        // The counterpart of the division in PlaceWhole: a part with 3 and a solid with 2 are seen
        // as 6.
        if (ofSolid) scale->SetValue(scale->GetValue() * ofSolid->GetValue());
    }
    // The conversion comes last, so that it applies to the joined value and not to the part's
    // share.
    return LitToSeenValue(*part, place);
}

LitScriptValues::LitScriptValues(const CLitVornic& core, const platform::XmlElement& set)
    : m_core(core), m_document(set.document()), m_set(set) {
    for (const platform::XmlElement& child : m_set)
        if (child.isElement())
            m_ids.push_back(CLitPropIDServer::Instance().GetID(child.baseName()));
    std::ranges::sort(m_ids);
    // unique() removes equal neighbours only, which is why the ids are sorted first. Ids 7, 3, 7
    // become 3, 7, so a name that the set repeats is looked up once.
    m_ids.erase(std::ranges::unique(m_ids).begin(), m_ids.end());
}

void AddSeenValues(const CLitModifiable& object, const CLitPropertySet& kept,
                   CLitPropertySet& target) {
    std::vector<CLitProperty*> properties;
    kept.GetProperties(properties);
    for (CLitProperty* const property : properties)
        target.AddProperty(LitToSeenValue(object, LitRef(property)));
}

// The properties are changed in place, in the caller's set. A second call for the same set would
// convert them again.
void TakeRealLengths(const CLitModifiable& object, const CLitPropertySet& values) {
    std::vector<CLitProperty*> properties;
    values.GetProperties(properties);
    for (CLitProperty* const property : properties)
        LitFromRealLength(object, *property);
}

LitRef<CLitPropertySet> LitScriptValues::MakeEmptySet() { return LitMake<CLitPropertySet>(); }

void LitScriptValues::AddValues(CLitModifiable& object, std::vector<std::int32_t>& ids,
                                CLitPropertySet& values) const {
    const CLitPropertyContext context{.m_pServer = m_core.GetObjGlobalServer(),
                                      .m_pOwner = &object};
    LitVisitModifiers(object, ids, true, [&](const CLitIModifier& modifier) {
        if (!modifier.GetProperty()) return;
        // The clone brings the right type for parsing, and the object itself stays unchanged. If
        // ReadXml fails, nothing is added and the id stays in the list.
        const LitRef<CLitProperty> value = LitClone(*modifier.GetProperty());
        if (!value->ReadXml(m_set, context)) return;
        value->SetChanged(true);
        values.SetProperty(value);
    });
    // The ids are struck only after the visit, which goes by this list. Those that remain are for
    // the solid's part or the next object.
    std::erase_if(ids, [&values](std::int32_t id) { return values.HasProperty(id); });
}

CLitKAssyGroup* LitScriptValues::AddValuesOfPart(const CLitModifiable& solid,
                                                 std::vector<std::int32_t>& ids,
                                                 CLitPropertySet& values) const {
    CLitKAssyGroup* const part = ids.empty() ? nullptr : LitFindPartOfSolid(solid);
    if (!part) return nullptr;
    std::vector<std::int32_t> ofPart;
    // Copying keeps the ids ascending, as m_ids has them.
    std::ranges::copy_if(ids, std::back_inserter(ofPart), [part](std::int32_t id) {
        return part->GetMetaProperties().contains(id);
    });
    if (ofPart.empty()) return nullptr;
    AddValues(*part, ofPart, values);
    // AddValues has shortened the local list only, so the caller's list has to lose the same ids.
    std::erase_if(ids, [&values](std::int32_t id) { return values.HasProperty(id); });
    return part;
}

void LitScriptValues::ReadChangesOfPart(const CLitModifiable& solid, CLitPropertyMap& map) const {
    std::vector<std::int32_t> ids = m_ids;
    // What the solid has itself isn't the part's concern, even if the part has a property with the
    // same id.
    std::erase_if(ids,
                  [&solid](std::int32_t id) { return solid.GetMetaProperties().contains(id); });
    const LitRef<CLitPropertySet> values = MakeEmptySet();
    CLitKAssyGroup* const part = AddValuesOfPart(solid, ids, *values);
    std::vector<CLitProperty*> properties;
    values->GetProperties(properties);
    // Without a part the set is empty, and the loop doesn't reach the null pointer. Values equal
    // to the part's present ones are left out, so a script that sends back what it has read
    // changes nothing.
    for (CLitProperty* const value : properties)
        if (!LitObjectState::HaveSameValue(*part->GetMetaProperties().at(value->GetID()), *value))
            map.SetProperty(part, LitRef(value));
}

void LitScriptValues::ReadFor(const std::vector<CLitModifiable*>& objects,
                              CLitPropertyMap& map) const {
    for (CLitModifiable* const object : objects) {
        const LitRef<CLitPropertySet> values = MakeEmptySet();
        // The list starts anew for each object, since the same property may apply to all of them.
        std::vector<std::int32_t> ids = m_ids;
        AddValues(*object, ids, *values);
        TakeRealLengths(*object, *values);
        if (values->GetCount() > 0) map.SetObjectSet(object, values);

        const LitRef<CLitPropertySet> ofPart = MakeEmptySet();
        CLitKAssyGroup* const part = AddValuesOfPart(*object, ids, *ofPart);
        std::vector<CLitProperty*> properties;
        ofPart->GetProperties(properties);
        // The values are added one by one, because the part may have a set in the map already:
        // from another of its solids, or as one of the objects itself.
        for (CLitProperty* const property : properties)
            map.SetProperty(part, LitRef(property));
    }
    // This has to wait for the end of the loop: a part and its solid may come in either order, and
    // both sets must be in the map.
    PlaceWhole(map);
}
