/*
 * Joins a selection with a link, a tool tip, a colour and a switch to make one clickable region,
 * and offers these four as properties. The members come from the selection base; GetActors breaks
 * them down to the actors in them. Links pass through the view manager on their way in, whether by
 * SetLink or by ResolveLinkProperty. What needs the document goes through m_pVornic, which is null
 * in a copy, so those methods check it and otherwise do without.
 */
#include "engine/selection/LitSelectionHotSpot.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"

namespace {

// Goes down the tree until it meets actors. An actor ends the descent, so nothing below it is
// looked at; a node that is no group adds nothing. A group with two actors and a subgroup with one
// more gives three, in the order of the tree.
void AppendHotSpotActors(CLitAssyNode& node, std::vector<CLitActor*>& actors) {
    CLitKAssyGroup* const group = node.AsKGroup();
    if (!group) return;
    if (CLitActor* const actor = group->AsActor()) return actors.push_back(actor);
    for (CLitAssyNode& child : group->GetChildren())
        AppendHotSpotActors(child, actors);
}

} // namespace

// The pointer is inherited, so it can't stand in the initialiser list.
CLitSelectionHotSpot::CLitSelectionHotSpot(CLitVornic* core) { m_pVornic = core; }

CLitSelectionHotSpot::CLitSelectionHotSpot(const CLitSelectionHotSpot& other)
    : CLitSelectionHotSpot(nullptr) {
    CLitSelectionHotSpot::CopyFrom(other);
}

std::size_t CLitSelectionHotSpot::GetMemoryUsage() const {
    return CLitModifiable::GetMemoryUsage() + CLitSelection::GetMemoryUsage();
}

void CLitSelectionHotSpot::CopyFrom(const CLitModifiable& source) {
    // The part of CLitModifiable is copied from a source of any kind, the rest only from another
    // hot spot.
    CLitModifiable::CopyFrom(source);
    const auto* const other = dynamic_cast<const CLitSelectionHotSpot*>(&source);
    if (!other) return;
    CLitSelection::Assign(*other);
    // Copied as it stands, without SetLink: the other's link has been through the conversion if
    // its document had a view manager.
    m_link = other->m_link;
    m_strTooltip = other->m_strTooltip;
    m_color = other->m_color;
    m_bShow = other->m_bShow;
}

// Both bases have a display name. SaveXML writes that of the selection, so the two have to change
// together.
void CLitSelectionHotSpot::SetDisplayName(const QString& name) {
    CLitModifiable::SetDisplayName(name);
    CLitSelection::SetDisplayName(name);
}

// GetObjects resolves the handles first, so parts that have come since are included. Members that
// aren't nodes of the tree are passed over.
std::vector<CLitActor*> CLitSelectionHotSpot::GetActors() const {
    std::vector<CLitActor*> actors;
    for (const LitRef<CLitModifiable>& member : GetObjects())
        if (auto* const node = dynamic_cast<CLitAssyNode*>(member.get()))
            AppendHotSpotActors(*node, actors);
    return actors;
}

// Decides whether "Link.Resource.Pack" applies: the link must be set and lead to a file that
// exists. Without a document the answer is false.
bool CLitSelectionHotSpot::IsLinkedToFile() const {
    const CLitIOManager* const files = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    return files && m_link.IsDefined() &&
           IsExistingFile(files->FindResourceFile(m_link.m_strValue));
}

void CLitSelectionHotSpot::SetLink(const CLitLink& link) {
    const CLitViewportManager* const views = m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    m_link = views ? views->LinkToViewIdent(link) : link;
}

// Does for a property's value what SetLink does for the hot spot's own link. Properties of other
// types, and null, are left alone.
void CLitSelectionHotSpot::ResolveLinkProperty(CLitProperty* property) {
    auto* const link = dynamic_cast<CLitProp<CLitLink>*>(property);
    const CLitViewportManager* const views = m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    if (link && views) link->SetValue(views->LinkToViewIdent(link->GetValue()));
}

// The switch is stored inside "Link", whose value of rest has to follow.
void CLitSelectionHotSpot::SetLinkResourcePack(bool on) {
    if (on == m_link.m_bResourcePack) return;
    // Has to come before the property is made, which takes its value from m_link. Without a
    // document or a property manager this is all that happens.
    m_link.m_bResourcePack = on;
    if (!m_pVornic || !m_pVornic->GetPropertyManager()) return;
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(m_link);
    link->SetChanged(true);
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    command->GetMap().SetProperty(this, link);
    command->Apply();
}

const LitPropertyTable<CLitSelectionHotSpot>& CLitSelectionHotSpot::GetProperties() {
    // Built at the first call and then shared by all hot spots. The functions in the table
    // therefore get the hot spot as an argument and capture none.
    static const auto properties = [] {
        using Self = CLitSelectionHotSpot;
        constexpr std::int32_t LINK = 11222, TOOLTIP = 11658, COLOR = 10711, SHOW = 11669,
                               PACK = 11230, EVENTS = 43;
        constexpr int STILL = LIT_PROP_ANIMATABLE;
        const auto self = [](Self& spot) { return &spot; };
        LitPropertyTable<Self> table;
        // The link is set by SetLink and not as a plain field, so that a change through the
        // property is converted too.
        table.Add(
            MakePropertyPrototype<CLitProp<CLitLink>>(u"Link", {LINK, EVENTS, 3, STILL}),
            [](Self& spot) { return spot.m_link; }, &Self::SetLink);
        table.AddField(
            MakePropertyPrototype<CLitPropString>(u"HotSpot.Tooltip", {TOOLTIP, 0, 1, STILL}), self,
            &Self::m_strTooltip);
        table.AddField(MakePropertyPrototype<CLitPropColor>(u"HotSpot.Color", {COLOR, 0, 2, STILL}),
                       self, &Self::m_color);
        table.AddField(MakePropertyPrototype<CLitProp<bool>>(u"HotSpot.Show", {SHOW, 0, 0, STILL}),
                       self, &Self::m_bShow);
        // Reads and switches a flag within m_link; there is no field of its own behind it.
        table
            .Add(
                MakePropertyPrototype<CLitProp<bool>>(
                    u"Link.Resource.Pack",
                    {.m_nLabel = PACK, .m_nGroup = EVENTS, .m_nOff = LIT_PROP_SAVE}),
                [](Self& spot) { return spot.m_link.m_bResourcePack; }, &Self::SetLinkResourcePack)
            .When(&Self::IsLinkedToFile);
        return table;
    }();
    return properties;
}

void CLitSelectionHotSpot::GetModifiers(CLitModifierList& list, bool) {
    GetProperties().Append(*this, list, false);
}

void CLitSelectionHotSpot::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    // Other than the selection's own SaveXml, this writes nothing without a context, and the
    // persistent mark isn't asked.
    if (!context || !context->m_bModifiables) return;
    const platform::XmlElement element = XmlAppendElement(parent, GetClassName());
    XmlSetAttribute(element, "Name", CLitSelection::GetName());
    XmlSetAttribute(element, "Ident", CLitObject::GetName());
    // The identifiers go into a child element, not into the text of the hot spot's element as for
    // a plain selection.
    XmlAppendElement(element, "Actors").setText(GetMembersText());
    SaveNeutral(element, context);
    SaveTracks(element, context);
}

// Both bases have a virtual method for saving, one const and one not. This one passes on to
// SaveXML, so the result is the same whichever base the caller holds.
void CLitSelectionHotSpot::SaveXml(const platform::XmlElement& parent,
                                   CLitSaveContext* context) const {
    const_cast<CLitSelectionHotSpot*>(this)->SaveXML(parent, context);
}
