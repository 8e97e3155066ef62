/*
 * Lets scripts set, read and invert the visibility of actors and change the colours of selection
 * and highlighting. Visibility crosses this interface as a number one above the internal mode,
 * with 0 meaning undefined, so values are shifted by one in each direction. SetVisibility gathers
 * the named actors and, if asked, the remaining ones into a single command, so both changes are
 * made in one step. The colour method writes to the viewport settings instead and then announces
 * the change.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "engine/views/LitUICommands.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"

#include <unordered_set>

static const platform::MemberRegistrar<CLitVornicAPI> s_visibilityMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(139, "SetVisibility", &Api::SetVisibility, "strSelection", "Visibility",
                 "InvVisibility");
    table.method(140, "InvertVisibility", &Api::InvertVisibility, "bWithGhost");
    table.method(141, "ShowNoShowCollaboration", &Api::ShowNoShowCollaboration);
    table.method(166, "GetVisibility", &Api::GetVisibility, "strSelection");
    table.method(221, "SetColor", &Api::SetColor, "LayerColor", "ulR", "ulG", "ulB");
});

namespace {

/// CrActorVisibility: the others are one more than the LitVisibilityMode that they mean.
constexpr std::int16_t UNDEFINED_VISIBILITY = 0;
// The highest number accepted; less one it is mode 2.
constexpr std::int16_t GHOST_VISIBILITY = 3;

// Values from 0 to 3 pass. Others, such as -1 or 4, become undefined, which SetVisibility takes as
// "leave as it is".
std::int16_t KnownVisibility(std::int16_t visibility) {
    return visibility > GHOST_VISIBILITY || visibility < 0 ? UNDEFINED_VISIBILITY : visibility;
}

} // namespace

void CLitVornicAPI::SetVisibility(const QString& selection, std::int16_t visibility,
                                  std::int16_t visibilityOfOthers) {
    if (!m_pVornic) return;
    visibility = KnownVisibility(visibility);
    visibilityOfOthers = KnownVisibility(visibilityOfOthers);
    const auto groups = MembersOf<CLitKAssyGroup>(*SelectionFromText(selection, true));
    // Used twice: these actors receive the first visibility, and they are kept out when the others
    // are changed.
    LitActorList named;
    for (CLitKAssyGroup* const group : groups)
        // What stands below an actor goes with it only when its visibility changes.
        if (CLitActor* const actor = group->AsActor(); actor && visibility == UNDEFINED_VISIBILITY)
            named.push_back(actor);
        else
            group->CollectActors(named);

    const auto command = LitMake<CLitCmdChangeVisibility>(m_pVornic->GetViewportManager());
    command->m_bSmooth = true;
    // Asked before this call starts its own fade, so it tells whether one from an earlier call is
    // still running.
    command->m_bAtOnce = m_fade.isRunning(0);
    if (visibility != UNDEFINED_VISIBILITY) {
        command->SetActorsVisibility(named, visibility - 1);
        command->SetMissingVisibility(groups, visibility - 1);
    }
    if (visibilityOfOthers != UNDEFINED_VISIBILITY) {
        // A set, because it is asked once for nearly each actor in the document and a search
        // through the list would grow with both counts.
        const std::unordered_set<const CLitActor*> kept(named.begin(), named.end());
        // In a document with lights of its own nothing could be seen without them.
        const bool sparesLights = visibilityOfOthers - 1 != LIT_MODE_SHOWN;
        // Cutting planes are passed over in any case, lights unless the others are to be shown,
        // and the named actors because they were dealt with above or are to stay as they are.
        for (CLitActor* const actor :
             m_pVornic->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (!actor->IsCuttingPlane() && !(sparesLights && actor->IsLight()) &&
                !kept.contains(actor))
                command->SetActorVisibility(actor, visibilityOfOthers - 1);
        // Starts at the root, to cover the whole tree, and passes the named groups along, as the
        // loop above spares the named actors.
        command->SetMissingVisibility({m_pVornic->GetSceneManager()->GetAssyRoot()},
                                      visibilityOfOthers - 1, groups);
    }
    // Just the fade depends on there being a change; the command is pushed either way.
    if (command->ChangesAnything()) m_fade.start(0, 0);
    m_pVornic->GetCommandManager()->PushCommand(command);
}

// Returns the visibility that all actors of the selection share. Modes 0 and 0 give 1, modes 0 and
// 2 give 0 for undefined, and so does a selection without actors.
std::int16_t CLitVornicAPI::GetVisibility(const QString& selection) const {
    std::int16_t common = UNDEFINED_VISIBILITY;
    for (const CLitActor* const actor : MembersOf<CLitActor>(*SelectionFromText(selection, true))) {
        const auto visibility = std::int16_t(actor->GetVisibilityMode() + 1);
        // While common is still undefined this is the first actor, which has nothing to be
        // compared with.
        if (common != UNDEFINED_VISIBILITY && visibility != common) return UNDEFINED_VISIBILITY;
        common = visibility;
    }
    return common;
}

void CLitVornicAPI::InvertVisibility(bool withGhost) {
    if (m_pVornic)
        CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).InvertVisibility(withGhost);
}

void CLitVornicAPI::ShowNoShowCollaboration() {
    if (m_pVornic) CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).ToggleCollaboration();
}

bool CLitVornicAPI::SetColor(std::int32_t layerColor, std::int32_t red, std::int32_t green,
                             std::int32_t blue) {
    using Settings = CLitViewportPropSet;
    // The position in this table is the meaning of layerColor, from 0 for the selection colour to
    // 3 for the highlight colour of assemblies. Reordering the rows would change what existing
    // scripts set.
    constexpr struct {
        CLitColor (Settings::*m_get)() const;
        void (Settings::*m_set)(const CLitColor&);
    } COLORS[] = {{&Settings::GetSelectionColor, &Settings::SetSelectionColor},
                  {&Settings::GetSelectionAssyColor, &Settings::SetSelectionAssyColor},
                  {&Settings::GetHighLightColor, &Settings::SetHighLightColor},
                  {&Settings::GetHighLightAssyColor, &Settings::SetHighLightAssyColor}};
    // As an unsigned number -1 becomes 4294967295, so one comparison turns away negative and too
    // large values.
    if (!m_pVornic || std::uint32_t(layerColor) >= std::size(COLORS)) return false;
    const auto [get, set] = COLORS[layerColor];
    Settings& settings = *m_pVornic->GetViewportSettings();
    // The casts keep the low eight bits: 255 stays 255, while 300 becomes 44.
    const CLitColor color{std::uint8_t(red), std::uint8_t(green), std::uint8_t(blue)};
    // Pages choose theirs each time they are opened.
    if ((settings.*get)() == color) return true;
    (settings.*set)(color);
    // Reached when the colour differs from the stored one; an equal colour has already returned
    // true without any notice.
    m_pVornic->GetSelectionManager()->NotifyDisplayChanged();
    OnDocumentChanged();
    return true;
}
