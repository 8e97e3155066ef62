/*
 * Keeps an actor's link and its pulse, both stored in extras that are created when a value first
 * differs from the default. A link exists twice: m_givenLink as it was set, and m_link, whose file
 * path may have been replaced by one found for the document; the link property shows the former
 * and activation uses the latter. The Make methods hand out copies of static prototypes that are
 * bound to the setters, through which edits come back.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActorExtras.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"

#include <QFileInfo>

namespace {

/// Texts of the string table.
enum LinkLabel : std::int32_t {
    LABEL_NONE = 10628,
    LABEL_LINK = 11222,
    LABEL_RESOURCE_PACK = 11230,
    LABEL_PULSE = 70406,
    LABEL_PULSE_COLOR = 70407
};

constexpr std::int32_t GROUP_EVENT = 43;

CLitLinkManager* GetLinks(const CLitVornic* core) {
    return core ? core->GetManager<CLitLinkManager>() : nullptr;
}

} // namespace

const CLitLink& CLitActor::GetLink() const {
    static const CLitLink none;
    return m_extras ? m_extras->m_link : none;
}

void CLitActor::SetLink(const CLitLink& link) {
    // Clearing a link that was never set mustn't create extras.
    if (!m_extras && link == CLitLink()) return;
    NeedExtras().m_givenLink = link;
    m_extras->m_link = link;
    if (!m_pVornic) return;
    CLitLinkManager* const links = GetLinks(m_pVornic);
    if (!link.IsDefined()) {
        if (links) links->Remove(this);
        return;
    }

    const QString path = GetLinkedFile(link);
    const CLitIOManager* const files = m_pVornic->GetIOManager();
    // A relative path is seen from the document, not from where the program was started.
    const QFileInfo file(path);
    // An absolute path to an existing file is kept; anything else is looked up, and a failed
    // search leaves the path as given.
    if (files && !path.isEmpty() && !(file.isAbsolute() && file.isFile()))
        if (const QString found = files->FindResourceFile(path); !found.isEmpty())
            m_extras->m_link.m_strValue = found;

    const CLitCommandManager* const commands = m_pVornic->GetCommandManager();
    // The manager hears of a new link during a command or an undo; at other times the link is
    // stored without being registered here.
    const bool changed = commands && (commands->IsExecuting() || commands->IsUndoing());
    if (links && changed) links->Add(this);
}

bool CLitActor::FollowLink() {
    if (!m_pVornic || !GetLink().IsDefined() || !IsLinkActive()) return false;
    // The document may have got another file for it since.
    const CLitLink given = m_extras->m_givenLink;
    // Sets the link anew from the given one, which repeats the search and drops the path found
    // last time. The local copy matters because SetLink writes to the member it came from.
    SetLink(given);
    const QString path = GetLinkedFile(given);
    CLitIOManager* const files = m_pVornic->GetIOManager();
    if (files && !path.isEmpty())
        if (const QString file = LitFindLinkedFile(*files, path, files->FindResourceFile(path));
            !file.isEmpty())
            m_extras->m_link.m_strValue = file;
    // Gets a copy, so that whatever the activation does to the actor's link can't change the
    // argument. True is returned even without a manager.
    if (CLitLinkManager* const links = GetLinks(m_pVornic)) links->Activate(CLitLink(GetLink()));
    return true;
}

void CLitActor::SetLinkProperty(CLitProp<CLitLink>* property) {
    // Compares with the given link, not the one in use: a path found by the search would otherwise
    // look like an edit.
    if (!property || property->GetValue() == (m_extras ? m_extras->m_givenLink : CLitLink()))
        return;
    const CLitLinkManager* const links = GetLinks(m_pVornic);
    SetLink(links ? links->ResolveLink(property->GetValue()) : property->GetValue());
}

void CLitActor::ResolveLinkProperty(CLitProperty* property) {
    auto* const link = dynamic_cast<CLitProp<CLitLink>*>(property);
    const CLitLinkManager* const links = link ? GetLinks(m_pVornic) : nullptr;
    if (links) link->SetValue(links->ResolveLink(link->GetValue()));
}

void CLitActor::SetLinkResourcePack(CLitProp<bool>* property) {
    if (!property || property->GetValue() == GetLink().m_bResourcePack) return;
    NeedExtras().m_link.m_bResourcePack = property->GetValue();
    // Both copies take the flag, or the next SetLink from m_givenLink would undo it. The link
    // property sent below then carries it too.
    m_extras->m_givenLink.m_bResourcePack = property->GetValue();
    if (!m_pVornic) return;
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(m_extras->m_givenLink);
    ChangeProperty(link, false);
}

std::int32_t CLitActor::GetPulseMode() const { return m_extras ? m_extras->m_nPulseMode : 0; }

int CLitActor::GetPulsePeriod() const {
    // Mode 1 means 200 ms, mode 2 400 and mode 3 800, as the items in MakePulseModifier say. Mode
    // 0 also yields 200, so SetPulse deals with it before asking.
    return GetPulseMode() == 2 ? 400 : GetPulseMode() == 3 ? 800 : 200;
}

const CLitColor& CLitActor::GetPulseColor() const {
    static const CLitColor green(87, 255, 87);
    return m_extras ? m_extras->m_pulseColor : green;
}

void CLitActor::SetPulseColor(CLitPropColor* property) {
    if (property && property->GetValue() != GetPulseColor())
        NeedExtras().m_pulseColor = property->GetValue();
}

void CLitActor::SetPulse(CLitPropEnum* property) {
    if (!m_pVornic || !property || std::int32_t(property->GetValue()) == GetPulseMode()) return;
    NeedExtras().m_nPulseMode = std::uint8_t(property->GetValue());
    CLitKSelectionManager* const selection = m_pVornic->GetSelectionManager();
    if (!GetPulseMode()) {
        if (selection) selection->GetPulsingActors().Remove(this);
        return;
    }
    // The mode is stored by now; a false answer just keeps the actor from being added to the
    // blinking ones.
    if (m_pVornic->IsAnimationMode() && !PauseAtPulse(property->GetID())) return;
    if (selection) selection->GetPulsingActors().Add(this, GetPulsePeriod());
}

// A pulse that the animation switches on waits for the user. False for one that has no key at the
// present time: it doesn't blink.
bool CLitActor::PauseAtPulse(std::int32_t id) {
    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    const CLitTrack* const track = GetTrack(id);
    const CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr;
    // Without a keyframer or keys nothing animates the pulse, so it may start at once.
    if (!keyframer || !keys) return true;
    const auto frame = std::int32_t(keyframer->GetTime());
    const bool hasKey = keys->GetKeys().count(frame);
    if (!keyframer->IsRunning()) return hasKey;

    // Playing, the frame may lie a little behind the key.
    const auto next = keys->GetKeys().upper_bound(frame);
    // The key to pause at is the last one not after the frame: with keys at 10 and 20, frame 22
    // goes back to 20 and frame 15 to 10. Before the first key it is 0.
    keyframer->PauseAt(next == keys->GetKeys().begin() ? 0 : std::prev(next)->first);
    return true;
}

LitRef<CLitIModifier> CLitActor::MakeLinkModifier() {
    static const auto s_prototype =
        MakePropertyPrototype<CLitProp<CLitLink>>(u"Link", {LABEL_LINK, GROUP_EVENT});
    // Shows the link as given, so that a path found by the search doesn't get into the property.
    return LitBind<&CLitActor::SetLinkProperty>(
        this, CopyWithValue(s_prototype, m_extras ? m_extras->m_givenLink : CLitLink()));
}

LitRef<CLitIModifier> CLitActor::MakeLinkResourcePackModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitProp<bool>>(
        u"Link.Resource.Pack",
        {.m_nLabel = LABEL_RESOURCE_PACK, .m_nGroup = GROUP_EVENT, .m_nOff = LIT_PROP_SAVE});
    return LitBind<&CLitActor::SetLinkResourcePack>(
        this, CopyWithValue(s_prototype, GetLink().m_bResourcePack));
}

LitRef<CLitIModifier> CLitActor::MakePulseModifier() {
    static const auto s_prototype = [] {
        const auto property = MakePropertyPrototype<CLitPropEnum>(
            u"Actor.Pulse", {LABEL_PULSE, GROUP_EVENT, 17, LIT_PROP_VISIBLE});
        // The ids are the pulse modes; a changed time needs the same change in GetPulsePeriod.
        property->AddItemById(0, LABEL_NONE);
        property->AddItem(1, QStringLiteral("200 ms"));
        property->AddItem(2, QStringLiteral("400 ms"));
        property->AddItem(3, QStringLiteral("800 ms"));
        return property;
    }();
    return LitBind<&CLitActor::SetPulse>(this,
                                         CopyWithValue(s_prototype, std::uint32_t(GetPulseMode())));
}

LitRef<CLitIModifier> CLitActor::MakePulseColorModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropColor>(
        u"Actor.Pulse.Color", {LABEL_PULSE_COLOR, GROUP_EVENT, 18});
    return LitBind<&CLitActor::SetPulseColor>(this, CopyWithValue(s_prototype, GetPulseColor()));
}
