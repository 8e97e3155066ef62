/*
 * Lets a group be joined to its parent by a joint and offers the joint's settings as modifiers.
 * The group holds type, axis and the activation of limits, while the link object, which exists on
 * demand, holds the limits and the six degrees of freedom derived from type and axis.
 * ListLinkProperties decides which settings fit the present type, MakeLinkModifier binds them to
 * setters, and the setters write back to group and link. SetLinkType alone adds the link to the
 * kinematic manager or removes it. A change during free dragging also asks the manager for a
 * rebuild.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/kinematics/LitKineLink.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitUnit.h"

#include <algorithm>
#include <array>

namespace {

// Properties of a link besides its type. A limit is MINIMUM or MAXIMUM plus its degree of freedom.
enum LinkProperty : int { AXIS, BOUNDARIES, MINIMUM, MAXIMUM = MINIMUM + 6, COUNT = MAXIMUM + 6 };

// Type, axis, activation and limits share this group and differ in their order number: 200 for the
// type, 220 and 221 for axis and activation, 222 to 227 for the minima, 228 to 233 for the maxima.
constexpr std::int32_t s_nPropertyGroup = 9;

// The ids are looked up once, on the first call. The property is used as an unchecked index, so it
// must lie between 0 and COUNT - 1, that is 13.
std::int32_t GetId(int property) {
    static const std::array<std::int32_t, COUNT> s_ids = [] {
        std::array<std::int32_t, COUNT> ids;
        const auto id = [](const QString& name) {
            return CLitPropIDServer::Instance().GetID(QStringLiteral("KinematicLink.") + name);
        };
        ids[AXIS] = id(QStringLiteral("Axis"));
        ids[BOUNDARIES] = id(QStringLiteral("BoundariesActivation"));
        // Degrees 0 to 2 are shifts along the axes, 3 to 5 turns about them. Degree 4 puts
        // DOF4MinValue at index 2 + 4 = 6 and DOF4MaxValue at 8 + 4 = 12.
        for (int freedom = 0; freedom < 6; ++freedom) {
            ids[MINIMUM + freedom] = id(QStringLiteral("DOF%1MinValue").arg(freedom));
            ids[MAXIMUM + freedom] = id(QStringLiteral("DOF%1MaxValue").arg(freedom));
        }
        return ids;
    }();
    return s_ids[std::size_t(property)];
}

template <class Property>
void Describe(Property& property, std::int32_t label, std::uint16_t order) {
    property.SetLabelId(label);
    property.SetAnimatable(false);
    property.SetGroup(s_nPropertyGroup);
    property.SetOrder(order);
}

int GetLimitProperty(int freedom, bool maximum) { return (maximum ? MAXIMUM : MINIMUM) + freedom; }

/// A group that is free keeps the limits of its former joint at rest, for the next one.
void TakeStoredLimit(const CLitKAssyGroup& group, CLitKineLink& link, int freedom, bool maximum) {
    // The cast gives null both when nothing is stored and when the property has another type; the
    // link then keeps the limit it was made with.
    const auto* const stored = dynamic_cast<const CLitPropNumerical<float>*>(
        group.GetNeutralProperty(GetId(GetLimitProperty(freedom, maximum))));
    double& limit = (maximum ? link.m_fMax : link.m_fMin)[std::size_t(freedom)];
    // The link counts in double, the property in float. Comparing as float leaves a limit of 0.1
    // as it is when 0.1f is stored, instead of replacing it by the rounded 0.100000001.
    if (stored && stored->GetValue() != float(limit)) limit = double(stored->GetValue());
}

// Degree and side are template arguments because a bound setter receives just the group and the
// property.
template <int Freedom, bool Maximum>
void SetLimit(CLitKAssyGroup& group, CLitPropNumerical<float>* property) {
    group.SetDofLimit(Freedom, Maximum, property);
}

// A modifier's setter is part of its class, so each limit has one of its own.
template <bool Maximum>
LitRef<CLitIModifier> BindLimit(CLitKAssyGroup* group, int freedom,
                                const LitRef<CLitPropNumerical<float>>& property) {
    // Turns the degree known at run time into a template argument. Whatever is not 0 to 4 ends up
    // as 5, so callers must pass a valid degree.
    switch (freedom) {
    case 0:
        return LitBind<&SetLimit<0, Maximum>>(group, property);
    case 1:
        return LitBind<&SetLimit<1, Maximum>>(group, property);
    case 2:
        return LitBind<&SetLimit<2, Maximum>>(group, property);
    case 3:
        return LitBind<&SetLimit<3, Maximum>>(group, property);
    case 4:
        return LitBind<&SetLimit<4, Maximum>>(group, property);
    default:
        return LitBind<&SetLimit<5, Maximum>>(group, property);
    }
}

} // namespace

// The list depends on type, axis and activation, so it has to be asked for anew after any of them
// changes. The range test on the type relies on the numeric order of the link constants.
std::vector<int> CLitKAssyGroup::ListLinkProperties() const {
    std::vector<int> list;
    if (m_nLinkType == LIT_LINK_PIVOT || m_nLinkType == LIT_LINK_LINEAR) list.push_back(AXIS);
    if (m_nLinkType >= LIT_LINK_PIVOT && m_nLinkType <= LIT_LINK_LINEAR) list.push_back(BOUNDARIES);
    // Inactive limits are not offered, but their values remain in the link.
    if (!m_bBoundariesActive) return list;
    if (m_nLinkType == LIT_LINK_SPHERICAL) {
        // A ball turns about three axes, so it gets the minima 5, 6, 7 and then the maxima 11, 12,
        // 13.
        for (const int first : {MINIMUM + 3, MAXIMUM + 3})
            for (int axis = 0; axis < 3; ++axis)
                list.push_back(first + axis);
    } else if ((m_nLinkType == LIT_LINK_PIVOT || m_nLinkType == LIT_LINK_LINEAR) &&
               m_nLinkAxis >= 0 && m_nLinkAxis < 3) {
        // With axis 1 a pivot uses degree 4 and offers properties 6 and 12; a linear link uses
        // degree 1 and offers 3 and 9. An axis outside 0 to 2 gets no limits.
        const int freedom = m_nLinkType == LIT_LINK_PIVOT ? 3 + m_nLinkAxis : m_nLinkAxis;
        list.push_back(MINIMUM + freedom);
        list.push_back(MAXIMUM + freedom);
    }
    return list;
}

// The order of the tests matters, as a limit is recognised by its range alone: 6 is the minimum of
// degree 4, and 12 the maximum of the same degree.
LitRef<CLitIModifier> CLitKAssyGroup::MakeLinkModifier(int property) {
    if (property == AXIS) return MakeLinkAxisModifier();
    if (property == BOUNDARIES) return MakeBoundariesActivationModifier();
    if (property < MAXIMUM) return MakeDofLimitModifier(property - MINIMUM, false);
    return MakeDofLimitModifier(property - MAXIMUM, true);
}

void CLitKAssyGroup::AppendKinematicModifiers(CLitModifierList& list, bool all) {
    // Shifts before turns.
    static const std::vector<int> s_all = {
        AXIS,        BOUNDARIES,  MINIMUM,     MINIMUM + 1, MINIMUM + 2, MAXIMUM,     MAXIMUM + 1,
        MAXIMUM + 2, MINIMUM + 3, MINIMUM + 4, MINIMUM + 5, MAXIMUM + 3, MAXIMUM + 4, MAXIMUM + 5};
    // Both branches yield a vector by value, which the loop keeps alive until it ends. With all
    // set, the type and state of the link play no part.
    for (const int property : all ? s_all : ListLinkProperties())
        list.push_back(MakeLinkModifier(property));
}

// The flag tells two kinds of null apart. Null with found set means that the id is the axis or the
// activation, which the present type doesn't offer; null without it covers foreign ids, a group
// without a link and limits not offered now.
LitRef<CLitIModifier> CLitKAssyGroup::FindKinematicModifier(std::int32_t id, bool all,
                                                            bool& found) {
    found = false;
    for (int property = 0; property < COUNT; ++property) {
        if (GetId(property) != id) continue;
        if (!all) {
            if (!m_kineLink) return nullptr;
            const std::vector<int> offered = ListLinkProperties();
            if (std::find(offered.begin(), offered.end(), property) == offered.end()) {
                found = property == AXIS || property == BOUNDARIES;
                return nullptr;
            }
        }
        found = true;
        return MakeLinkModifier(property);
    }
    return nullptr;
}

void CLitKAssyGroup::SetKineLink(const LitRef<CLitKineLink>& link) { m_kineLink = link; }

// Does nothing when a link exists, so setters may call it freely. A new link takes over activation
// and stored limits, but its freedoms are still to be set by UpdateLinkFreedoms, and the manager
// doesn't learn of it here.
void CLitKAssyGroup::NeedKineLink() {
    if (m_kineLink) return;
    m_kineLink = LitMake<CLitKineLink>(this);
    m_kineLink->m_bBoundariesActive = m_bBoundariesActive;
    for (int freedom = 0; freedom < 6; ++freedom)
        for (const bool maximum : {false, true})
            TakeStoredLimit(*this, *m_kineLink, freedom, maximum);
}

// Derives the freedoms from type and axis, so it must run after either changes. Axis 2 frees
// degree 5 for a pivot and degree 2 for a linear link; a rigid one frees none. The ball comes
// before the axis check because it needs no valid axis.
void CLitKAssyGroup::UpdateLinkFreedoms() {
    if (!m_kineLink || m_nLinkType < LIT_LINK_PIVOT || m_nLinkType > LIT_LINK_RIGID) return;
    std::array<bool, 6>& free = m_kineLink->m_bFree;
    free.fill(false);
    if (m_nLinkType == LIT_LINK_SPHERICAL) free[3] = free[4] = free[5] = true;
    if (m_nLinkAxis < 0 || m_nLinkAxis > 2) return;
    if (m_nLinkType == LIT_LINK_PIVOT) free[std::size_t(3 + m_nLinkAxis)] = true;
    if (m_nLinkType == LIT_LINK_LINEAR) free[std::size_t(m_nLinkAxis)] = true;
}

CLitKinematicManager* CLitKAssyGroup::GetKinematicManager() const {
    return m_pVornic ? m_pVornic->GetKinematicManager() : nullptr;
}

// While links are dragged freely, the mechanism has to be built anew after a change.
void CLitKAssyGroup::RequestRebuild() {
    CLitKinematicManager* const manager = GetKinematicManager();
    if (manager && manager->IsFreeDragging()) manager->RequestRebuild();
}

// Changes the type and the freedoms of an existing link. Creating the link, and telling manager
// and parent, is left to SetLinkType.
void CLitKAssyGroup::StoreLinkType(std::int32_t type) {
    if (!m_pVornic) return;
    RequestRebuild();
    m_nLinkType = type;
    UpdateLinkFreedoms();
}

// Unlike StoreLinkType this leaves the freedoms as they were; the caller has to update them.
void CLitKAssyGroup::StoreLinkAxis(std::int32_t axis) {
    if (!m_pVornic) return;
    RequestRebuild();
    m_nLinkAxis = axis;
}

void CLitKAssyGroup::SetLinkType(CLitPropEnum* property) {
    if (!property || !m_pVornic) return;
    const auto type = std::int32_t(property->GetValue());
    if (type == m_nLinkType) return;
    CLitKinematicManager* const manager = GetKinematicManager();
    const bool wasFree = m_nLinkType == LIT_LINK_FREE;
    // The link must exist before the type is stored, or UpdateLinkFreedoms would find nothing to
    // fill.
    if (wasFree) NeedKineLink();
    StoreLinkType(type);
    // From one joint to another the link object stays, and with it its limits. Past this block
    // exactly one of the old and the new type is free.
    if (!wasFree && type != LIT_LINK_FREE) {
        if (manager) manager->NotifyLinksChanged(this);
        return;
    }

    m_bLinked = wasFree;
    if (wasFree) {
        if (manager) manager->AddLink(m_kineLink);
    } else {
        // The manager is given the link to remove, so the group may drop its reference only
        // afterwards.
        if (manager) manager->RemoveLink(m_kineLink);
        SetKineLink(nullptr);
    }
    // The parent's mark stays as long as one child is linked. The search runs only when this group
    // has just become free.
    if (CLitAssyGroup* parent = GetParent()) parent->SetLinkedChild(wasFree || HasLinkedSibling());
}

// Looks from here outwards: when many siblings are freed in turn, the next linked one stands near.
bool CLitKAssyGroup::HasLinkedSibling() const {
    const auto isLinked = [](CLitAssyNode* node) {
        const CLitKAssyGroup* const group = node->AsKGroup();
        return group && group->IsLinked();
    };
    for (CLitAssyNode* node = GetNext(); node; node = node->GetNext())
        if (isLinked(node)) return true;
    for (CLitAssyNode* node = GetPrevious(); node; node = node->GetPrevious())
        if (isLinked(node)) return true;
    return false;
}

// The freedoms are updated even if the axis is the same, since the link may have been created just
// now with none set for this type.
void CLitKAssyGroup::SetLinkAxis(CLitPropEnum* property) {
    NeedKineLink();
    if (property && std::int32_t(property->GetValue()) != m_nLinkAxis)
        StoreLinkAxis(std::int32_t(property->GetValue()));
    UpdateLinkFreedoms();
}

void CLitKAssyGroup::SetBoundariesActivation(CLitProp<bool>* property) {
    NeedKineLink();
    // The group's own value outlives the link, and NeedKineLink hands it to the next one.
    if (property) m_kineLink->m_bBoundariesActive = m_bBoundariesActive = property->GetValue();
}

void CLitKAssyGroup::SetDofLimit(int freedom, bool maximum, CLitPropNumerical<float>* property) {
    if (!m_pVornic) return;
    NeedKineLink();
    auto& limits = maximum ? m_kineLink->m_fMax : m_kineLink->m_fMin;
    double& limit = limits[std::size_t(freedom)];
    // The modifier shows the limit rounded to float. Compared in double, an untouched value could
    // pass for a change and cause a rebuild.
    if (!property || property->GetValue() == float(limit)) return;
    RequestRebuild();
    limit = double(property->GetValue());
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeLinkTypeModifier() {
    static const LitRef<CLitPropEnum> s_prototype = [] {
        const auto property = LitMake<CLitPropEnum>(u"KinematicLink.Type");
        Describe(*property, 10820, 200);
        property->AddItemById(LIT_LINK_FREE, 10816, 0);
        property->AddItemById(LIT_LINK_PIVOT, 10817, 1);
        property->AddItemById(LIT_LINK_SPHERICAL, 10819, 2);
        property->AddItemById(LIT_LINK_LINEAR, 10803, 3);
        property->AddItemById(LIT_LINK_RIGID, 10818, 4);
        return property;
    }();
    // The prototype is built once; each modifier gets a clone, so that setting a value here
    // doesn't touch the prototype.
    const auto property = LitClone(*s_prototype);
    property->SetValue(std::uint32_t(m_kineLink ? m_nLinkType : LIT_LINK_FREE));
    return LitBind<&CLitKAssyGroup::SetLinkType>(this, property);
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeLinkAxisModifier() {
    static const LitRef<CLitPropEnum> s_prototype = [] {
        const auto property = LitMake<CLitPropEnum>(GetId(AXIS));
        Describe(*property, 10801, 220);
        property->AddItemById(0, 10579);
        property->AddItemById(1, 10581);
        property->AddItemById(2, 10583);
        return property;
    }();
    const auto property = LitClone(*s_prototype);
    property->SetValue(std::uint32_t(m_nLinkAxis));
    return LitBind<&CLitKAssyGroup::SetLinkAxis>(this, property);
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeBoundariesActivationModifier() {
    const auto property = LitMake<CLitProp<bool>>(GetId(BOUNDARIES));
    property->SetValue(m_bBoundariesActive);
    Describe(*property, 10800, 221);
    return LitBind<&CLitKAssyGroup::SetBoundariesActivation>(this, property);
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeDofLimitModifier(int freedom, bool maximum) {
    // A group without a link shows what a new one would allow.
    LitRef<CLitKineLink> link = m_kineLink;
    // This link is temporary and isn't kept in the group, so merely showing a limit joins nothing.
    // The setter creates the real one.
    if (!link) {
        link = LitMake<CLitKineLink>(this);
        TakeStoredLimit(*this, *link, freedom, maximum);
    }
    const auto& limits = maximum ? link->m_fMax : link->m_fMin;
    const auto property =
        LitMake<CLitPropNumerical<float>>(GetId(GetLimitProperty(freedom, maximum)));
    property->SetValue(float(limits[std::size_t(freedom)]));
    property->SetUnitType(freedom < 3 ? CLitUnit::LIT_UNIT_LENGTH : CLitUnit::LIT_UNIT_ANGLE);
    // The maximum of degree 4 gets label 10808 and order 232, its minimum label 10814 and order
    // 226.
    Describe(*property, (maximum ? 10804 : 10810) + freedom,
             std::uint16_t((maximum ? 228 : 222) + freedom));
    return maximum ? BindLimit<true>(this, freedom, property)
                   : BindLimit<false>(this, freedom, property);
}
