/*
 * Offers the values of a group as modifiers, each a property with the present value bound to the
 * method that takes a new one. GetModifiers builds the whole list, while FindModifier makes a
 * single one through a table from id to maker, then asks the kinematic link and last the meta
 * properties. The table also knows ids that the list leaves out, such as the node type and the
 * values of an inserted product. What no property can express is kept by Untold, which takes a
 * copy of those members and can put it back.
 */
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/kinematics/LitKineLink.h"
#include "engine/scene/tree/LitUntold.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "platform/Texts.h"

#include <unordered_map>

namespace {

std::int32_t Id(QStringView name) { return CLitPropIDServer::Instance().GetID(name); }

QString Caption(int label, QStringView name) {
    // Both texts are filled in by one call, so a percent sign with a digit in the translated label
    // isn't taken for a place to fill.
    return QStringLiteral("%1 (%2)").arg(platform::text(label), name);
}

/// Of an inserted product, its animation, its unit and its file: documents have it, and nothing
/// else here follows it.
template <class Property>
LitRef<CLitIModifier> MakeProductModifier(CLitKAssyGroup& group, QStringView name) {
    const auto property = LitMake<Property>(Id(name));
    property->SetVisible(false);
    property->SetAnimatable(false);
    // The bound function is empty: setting the property is accepted and changes nothing in the
    // group. It also starts without a value from the group.
    return LitBind<[](CLitKAssyGroup&, Property*) {}>(&group, property);
}

using Maker = LitRef<CLitIModifier> (*)(CLitKAssyGroup& group);

// All properties of a group but those of its kinematic link.
const std::unordered_map<std::int32_t, Maker>& Makers() {
    // Built at the first call and shared by all groups, so the makers capture nothing and get
    // their group as an argument. A property that is to be both listed and found by id needs an
    // entry here and a line in GetModifiers.
    static const std::unordered_map<std::int32_t, Maker> s_makers = {
        {Id(u"Assy.TreeOrder"), [](CLitKAssyGroup& g) { return g.MakeTreeOrderModifier(); }},
        {Id(u"Actor.Name"), [](CLitKAssyGroup& g) { return g.MakeNameModifier(); }},
        {Id(u"Actor.Color"), [](CLitKAssyGroup& g) { return g.MakeColorModifier(); }},
        {Id(u"Actor.Alpha"), [](CLitKAssyGroup& g) { return g.MakeAlphaModifier(); }},
        {Id(LIT_COLOR_GIVEN),
         [](CLitKAssyGroup& g) { return LitMakeGivenModifier(g, LitLook::COLOR); }},
        {Id(LIT_ALPHA_GIVEN),
         [](CLitKAssyGroup& g) { return LitMakeGivenModifier(g, LitLook::OPACITY); }},
        {Id(LIT_COLOR_GIVEN_OVER),
         [](CLitKAssyGroup& g) { return LitMakeGivenOverModifier(g, LitLook::COLOR); }},
        {Id(LIT_ALPHA_GIVEN_OVER),
         [](CLitKAssyGroup& g) { return LitMakeGivenOverModifier(g, LitLook::OPACITY); }},
        {Id(u"Actor.Location"), [](CLitKAssyGroup& g) { return g.MakeLocationModifier(); }},
        {Id(u"Actor.Interpolator.Location"),
         [](CLitKAssyGroup& g) { return g.MakeInterpolationModeModifier(); }},
        {Id(u"Actor.Time.Func"), [](CLitKAssyGroup& g) { return g.MakeTimeFunctionModifier(); }},
        {Id(u"Actor.PathCenter"), [](CLitKAssyGroup& g) { return g.MakePathCenterModifier(); }},
        {Id(u"Actor.Style"), [](CLitKAssyGroup& g) { return g.MakeStyleModifier(); }},
        {Id(u"Scale.X"), [](CLitKAssyGroup& g) { return g.MakeScaleXModifier(); }},
        {Id(u"Scale.Y"), [](CLitKAssyGroup& g) { return g.MakeScaleYModifier(); }},
        {Id(u"Scale.Z"), [](CLitKAssyGroup& g) { return g.MakeScaleZModifier(); }},
        {Id(u"KinematicLink.Type"), [](CLitKAssyGroup& g) { return g.MakeLinkTypeModifier(); }},
        {Id(u"Actor.BomId"), [](CLitKAssyGroup& g) { return g.MakeBomIdModifier(); }},
        {Id(u"Assy.NodeType"), [](CLitKAssyGroup& g) { return g.MakeNodeTypeModifier(); }},
        {Id(u"Group.Pvs"), [](CLitKAssyGroup& g) { return g.MakePvsModifier(); }},
        {Id(u"Assy.FirstFrame"),
         [](CLitKAssyGroup& g) {
             return MakeProductModifier<CLitPropNumerical<std::uint32_t>>(g, u"Assy.FirstFrame");
         }},
        {Id(u"Assy.LengthUnit"),
         [](CLitKAssyGroup& g) {
             return MakeProductModifier<CLitPropNumerical<double>>(g, u"Assy.LengthUnit");
         }},
        {Id(u"Assy.FrameScale"),
         [](CLitKAssyGroup& g) {
             return MakeProductModifier<CLitPropNumerical<double>>(g, u"Assy.FrameScale");
         }},
        {Id(u"Assy.TakesLook"),
         [](CLitKAssyGroup& g) {
             return MakeProductModifier<CLitPropNumerical<std::uint32_t>>(g, u"Assy.TakesLook");
         }},
        {Id(u"Assy.File"),
         [](CLitKAssyGroup& g) { return MakeProductModifier<CLitPropString>(g, u"Assy.File"); }},
        {Id(u"Assy.Numbers"),
         [](CLitKAssyGroup& g) { return MakeProductModifier<CLitPropString>(g, u"Assy.Numbers"); }},
    };
    return s_makers;
}

} // namespace

/// That the path centre follows the bound, and the settings of a link that isn't there.
class CLitKAssyGroup::Untold final : public LitUntold {
public:
    explicit Untold(CLitKAssyGroup& group)
        : m_group(group),
          m_pathCenter(group.m_pathCenter),
          m_link(group.m_kineLink),
          m_nLinkAxis(group.m_nLinkAxis),
          m_bBoundariesActive(group.m_bBoundariesActive) {}

    bool IsPresent() const override {
        // An empty path centre differs from a set one, even if both give the same point. Of the
        // link only its existence is compared, not which link it is.
        return m_pathCenter == m_group.m_pathCenter && m_nLinkAxis == m_group.m_nLinkAxis &&
               m_bBoundariesActive == m_group.m_bBoundariesActive &&
               bool(m_link) == bool(m_group.m_kineLink);
    }
    void Restore() override {
        m_group.m_pathCenter = m_pathCenter;
        // A group that is linked now keeps its link, axis and boundaries; only the path centre has
        // been restored by then.
        if (m_group.IsLinked()) return;
        m_group.StoreLinkAxis(m_nLinkAxis);
        m_group.m_bBoundariesActive = m_bBoundariesActive;
        // Acts when one side has no link: a link that came later is removed, and one that has gone
        // is put back. If both exist, the present one stays.
        if (!m_link || !m_group.m_kineLink) m_group.SetKineLink(m_link);
    }
    std::size_t GetMemoryUsage() const override { return sizeof(Untold); }

private:
    CLitKAssyGroup& m_group;
    // Empty while the centre follows the bound, so a restored empty value makes it follow again.
    const std::optional<sglVec3f> m_pathCenter;
    const LitRef<CLitKineLink> m_link;
    const std::int32_t m_nLinkAxis;
    const bool m_bBoundariesActive;
};

void CLitKAssyGroup::AppendUntold(LitUntoldList& list) {
    list.push_back(std::make_unique<Untold>(*this));
}

void CLitKAssyGroup::GetModifiers(CLitModifierList& list, bool all) {
    // A group whose updates are off shows nothing unless the caller asks for all.
    if (!IsUpdateEnabled() && !all) return;
    list.push_back(MakeNameModifier());
    list.push_back(MakeAlphaModifier());
    list.push_back(MakeLocationModifier());
    list.push_back(MakeInterpolationModeModifier());
    list.push_back(MakeTimeFunctionModifier());
    list.push_back(MakeColorModifier());
    LitAppendGivenModifiers(*this, list);
    list.push_back(MakeScaleXModifier());
    list.push_back(MakeScaleYModifier());
    list.push_back(MakeScaleZModifier());
    list.push_back(MakeLinkTypeModifier());
    // Without a link its modifiers are listed only on request, whereas the link type above is
    // listed in any case, so that a link can be chosen.
    if (m_kineLink || all) AppendKinematicModifiers(list, all);
    list.push_back(MakePathCenterModifier());
    list.push_back(MakeStyleModifier());
    AppendMetaPropertyModifiers(list);
    list.push_back(MakeBomIdModifier());
    list.push_back(MakeTreeOrderModifier());
    list.push_back(MakePvsModifier());
}

LitRef<CLitIModifier> CLitKAssyGroup::FindModifier(std::int32_t id, bool all) {
    bool found;
    return FindModifier(id, all, found);
}

// A null result has two meanings, and found tells them apart: true says the id is known but has no
// modifier now, false that nothing was found. With updates off and all not set, found is false for
// every id, even one in the table.
LitRef<CLitIModifier> CLitKAssyGroup::FindModifier(std::int32_t id, bool all, bool& found) {
    found = false;
    if (!IsUpdateEnabled() && !all) return nullptr;
    found = true;
    const auto maker = Makers().find(id);
    if (maker != Makers().end()) return maker->second(*this);
    // FindKinematicModifier gets found as true and has to clear it for ids that aren't its own;
    // otherwise the search would end here and never reach the meta properties.
    if (auto modifier = FindKinematicModifier(id, all, found); modifier || found) return modifier;
    const auto meta = GetMetaProperties().find(id);
    found = meta != GetMetaProperties().end();
    if (!found) return nullptr;
    // The modifier works on a clone, so changing its property leaves the stored value alone until
    // SetMetaProperty is called.
    return LitBind<&CLitModifiable::SetMetaProperty>(static_cast<CLitModifiable*>(this),
                                                     LitClone(*meta->second));
}

void CLitKAssyGroup::AppendPropertyCaptions(std::vector<QString>& captions) const {
    AppendGroupPropertyCaptions(captions);
}

void CLitKAssyGroup::AppendGroupPropertyCaptions(std::vector<QString>& captions) const {
    captions.push_back(Caption(10660, u"Actor.Name"));
    captions.push_back(Caption(10710, u"Actor.Alpha"));
    // The label number is the one in MakeBomIdModifier; the two have to stay equal for caption and
    // property to carry the same name.
    captions.push_back(Caption(11386, u"Actor.BomId"));
    for (const auto& [id, anchor] : GetAnchorMap())
        captions.push_back(anchor->GetCaption());
}

void CLitKAssyGroup::SetBomId(CLitPropString* property) {
    // As in the other setters here, a null property leaves the value as it is.
    if (property) m_bomId = property->GetValue();
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeBomIdModifier() {
    // The id is looked up once for the whole program run, while the property is new at each call
    // and so holds the value of this moment.
    static const std::int32_t s_nId = Id(u"Actor.BomId");
    const auto property = LitMake<CLitPropString>(s_nId);
    property->SetValue(m_bomId);
    property->SetLabelId(11386);
    property->SetAnimatable(false);
    property->SetOrder(19);
    return LitBind<&CLitKAssyGroup::SetBomId>(this, property);
}

void CLitKAssyGroup::SetTreeOrder(CLitPropNumerical<std::uint32_t>* property) {
    if (property) m_nTreeOrder = property->GetValue();
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeTreeOrderModifier() {
    static const std::int32_t s_nId = Id(u"Assy.TreeOrder");
    const auto property = LitMake<CLitPropNumerical<std::uint32_t>>(s_nId);
    property->SetValue(m_nTreeOrder);
    property->SetLabelId(11542);
    property->SetVisible(false);
    property->SetAnimatable(false);
    property->SetGroup(99);
    property->SetOrder(20);
    return LitBind<&CLitKAssyGroup::SetTreeOrder>(this, property);
}

void CLitKAssyGroup::SetNodeType(CLitPropEnum* property) {
    // The number travels as unsigned and is turned back here, so a type of -1 goes out as
    // 4294967295 and returns as -1.
    if (property) m_nNodeType = std::int32_t(property->GetValue());
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeNodeTypeModifier() {
    static const std::int32_t s_nId = Id(u"Assy.NodeType");
    const auto property = LitMake<CLitPropEnum>(s_nId);
    property->SetValue(std::uint32_t(m_nNodeType));
    property->SetVisible(false);
    property->SetAnimatable(false);
    return LitBind<&CLitKAssyGroup::SetNodeType>(this, property);
}

void CLitKAssyGroup::SetStyleProperty(CLitPropString* property) {
    // Goes through SetStyle instead of writing a member, so whatever that method does also happens
    // when the property is set.
    if (property) SetStyle(property->GetValue());
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeStyleModifier() {
    static const std::int32_t s_nId = Id(u"Actor.Style");
    const auto property = LitMake<CLitPropString>(s_nId);
    property->SetValue(GetStyle());
    property->SetVisible(false);
    property->SetAnimatable(false);
    property->SetMergeable(false);
    property->SetMarks(LIT_PROP_DISABLED | LIT_PROP_READ_ONLY);
    property->SetOrder(10000);
    return LitBind<&CLitKAssyGroup::SetStyleProperty>(this, property);
}

void CLitKAssyGroup::SetPathCenter(CLitPropVect* property) {
    if (!property) return;
    // The centre of the bound, as an undo brings it back, goes on following the bound.
    m_pathCenter = property->GetValue();
    // The comparison is exact and uses the bound of this moment. With a bound from 0 to 10 on each
    // axis, a centre of 5, 5, 5 is dropped and one of 4, 5, 5 is kept.
    if (m_pathCenter == GetBound().GetCenter()) m_pathCenter.reset();
}

LitRef<CLitIModifier> CLitKAssyGroup::MakePathCenterModifier() {
    static const std::int32_t s_nId = Id(u"Actor.PathCenter");
    const auto property = LitMake<CLitPropVect>(s_nId);
    // Filled through GetPathCenter, as m_pathCenter may be empty.
    property->SetValue(GetPathCenter());
    property->SetLabelId(11286);
    property->SetVisible(false);
    property->SetAnimatable(false);
    return LitBind<&CLitKAssyGroup::SetPathCenter>(this, property);
}
