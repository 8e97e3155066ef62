/*
 * Shows, hides or ghosts actors, and keeps the modes of groups whose content isn't loaded. Setters
 * only collect wishes in m_target and m_missing, and Tidy later reduces them to one entry for each
 * actor. Capture takes down the former modes, then Apply loads what is needed, fades, sets the
 * final modes and tells the observers. Swap exchanges the wishes with what was taken down, so that
 * the next Apply runs the same path backwards, with m_bSwapped telling the steps that must differ.
 */
#include "engine/commands/views/LitCmdChangeVisibility.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCuttingTimes.h"
#include "engine/document/core/LitIMagnetAligner.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Input.h"
#include "platform/Prompts.h"

#include <QElapsedTimer>

#include <algorithm>
#include <array>
#include <chrono>
#include <iterator>
#include <map>
#include <ranges>
#include <set>
#include <unordered_set>

namespace {

const LitCommandRegistrar
    s_cmdChangeVisibilityRegistrar("CLitCmdChangeVisibility", [](CLitVornic& core) {
        return LitRef<CLitCommand>(new CLitCmdChangeVisibility(core.GetViewportManager()));
    });

/// A ghost begins and ends its life as a living actor with this alpha.
constexpr float GHOST = 16;

// The server is asked once, on the first call; after that the static holds the identifier, which
// matters since CatchUp asks for it for each appearing actor.
std::int32_t GetAlphaId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    return s_nId;
}

std::int32_t GetColorId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Color");
    return s_nId;
}

// An actor with neither geometry nor an external reference isn't missing: there is nothing that
// could be loaded for it.
bool IsMissing(const CLitActor& actor) {
    return !actor.GetGeode() && !actor.GetExternalReference().isEmpty();
}

} // namespace

CLitCmdChangeVisibility::CLitCmdChangeVisibility(CLitViewportManager* manager)
    : m_pManager(manager) {}

CLitCmdChangeVisibility::~CLitCmdChangeVisibility() = default;

std::size_t CLitCmdChangeVisibility::GetMemoryUsage() const {
    // Capacities are counted rather than sizes, as the reserve of a vector takes memory too. That
    // is why Tidy shrinks m_target.
    return (m_target.capacity() + m_before.capacity()) * sizeof(Modes::value_type) +
           m_touched.GetMemoryUsage() + (m_missing ? CLitViewManager::GetSizeOf(*m_missing) : 0) +
           (m_missingBefore ? CLitViewManager::GetSizeOf(*m_missingBefore) : 0);
}

// Targets

void CLitCmdChangeVisibility::SetActorVisibility(CLitActor* actor, std::int32_t mode) {
    // SetModes uses the mode as an index into an array of three, so nothing outside the known
    // modes may get into m_target. Null actors end here too, which lets callers pass on the result
    // of a cast or of AsActor unchecked.
    if (!actor || mode < LIT_MODE_SHOWN || mode > LIT_MODE_GHOSTED) return;
    if (mode == LIT_MODE_GHOSTED && actor->IsSpecialActor()) mode = LIT_MODE_HIDDEN;
    // The same actor may be appended again and again; the order of the calls is kept until Tidy,
    // where the last one wins.
    m_target.emplace_back(actor, mode);
    m_bTidy = false;
}

void CLitCmdChangeVisibility::Tidy() {
    if (m_bTidy) return;
    // This has to come before sorting, as it reads the targets in the order in which they were
    // asked for and may append more of them.
    MakeRoomForPlanes();
    // Set only now, since SetActorVisibility clears the flag whenever MakeRoomForPlanes hides a
    // plane.
    m_bTidy = true;
    // The sort has to be stable, or the last wish for an actor could no longer be told from
    // earlier ones. From A hidden, B shown, A shown come, with A sorted before B, A hidden, A
    // shown, B shown; the loop below then keeps A shown and B shown.
    std::ranges::stable_sort(m_target, std::less(), &Modes::value_type::first);
    // Of several for one actor the last one stays.
    std::size_t kept = 0;
    for (std::size_t i = 0; i < m_target.size(); ++i)
        if (i + 1 == m_target.size() || m_target[i + 1].first != m_target[i].first) {
            // An entry that already stands in its place is left alone instead of being moved onto
            // itself.
            if (kept != i) m_target[kept] = std::move(m_target[i]);
            ++kept;
        }
    m_target.resize(kept);
    m_target.shrink_to_fit();
}

void CLitCmdChangeVisibility::MakeRoomForPlanes() {
    // Both lists are complete before anything is hidden, because hiding appends to m_target and
    // would upset a loop over it. The last wish counts here as well: after P shown, Q shown, P
    // hidden, shown holds only Q, while named holds P as well.
    std::vector<CLitActor*> named, shown;
    for (const auto& [actor, mode] : m_target) {
        if (!actor->IsCuttingPlane()) continue;
        named.push_back(actor.get());
        std::erase(shown, actor.get());
        if (mode == LIT_MODE_SHOWN) shown.push_back(actor.get());
    }
    if (shown.empty() || !m_pManager) return;
    std::vector<CLitActor*> cutting;
    // Planes that this command names follow their own target, so only the others count as
    // occupying room beforehand.
    for (CLitActor* const plane : LitGetPlanesInRoom(*m_pManager))
        if (!std::ranges::count(named, plane)) cutting.push_back(plane);
    for (CLitActor* const plane : shown) {
        // A plane that needs no room is shown without being counted and without driving others
        // out.
        if (!LitCuttingTimes(*plane).NeedsRoom()) continue;
        // At the limit all the counted planes go at once, not just one. They may include planes of
        // this very command: were the limit 2 and A, B and C to be shown, C would find A and B
        // there, and both would get a later wish to be hidden, which Tidy prefers to the earlier
        // one.
        if (cutting.size() >= CLitViewportManager::MOST_CUTTING_PLANES)
            SetActorsVisibility(std::exchange(cutting, {}), LIT_MODE_HIDDEN);
        cutting.push_back(plane);
    }
}

void CLitCmdChangeVisibility::SetActorsVisibility(const std::vector<CLitActor*>& actors,
                                                  std::int32_t mode) {
    for (CLitActor* const actor : actors)
        SetActorVisibility(actor, mode);
}

void CLitCmdChangeVisibility::AddBranch(CLitAssyNode& node, std::int32_t mode) {
    // The node comes before its children. One that is no actor adds nothing itself, but its
    // children are still visited.
    SetActorVisibility(node.AsActor(), mode);
    if (CLitAssyGroup* const group = node.AsGroup())
        for (CLitAssyNode& child : group->GetChildren())
            AddBranch(child, mode);
}

void CLitCmdChangeVisibility::SetBranchVisibility(const std::vector<CLitKAssyGroup*>& groups,
                                                  std::int32_t mode, bool expand) {
    // Without expand only the group's own actor gets the mode and its children keep theirs.
    for (CLitKAssyGroup* const group : groups)
        if (group && expand)
            AddBranch(*group, mode);
        else if (group)
            SetActorVisibility(group->AsActor(), mode);
}

void CLitCmdChangeVisibility::SetBranchVisibility(const CLitSelection& selection, std::int32_t mode,
                                                  bool expand) {
    std::vector<CLitKAssyGroup*> groups;
    // Selected objects that aren't groups become null in the cast and are passed over by the other
    // overload.
    for (const LitRef<CLitModifiable>& object : selection.GetObjects())
        groups.push_back(dynamic_cast<CLitKAssyGroup*>(object.get()));
    SetBranchVisibility(groups, mode, expand);
}

using MissingGroups = std::map<QString, const CLitAssyGroup*>;

/// The groups in the branches whose content isn't there, by identifier.
static MissingGroups ListMissing(const std::vector<CLitKAssyGroup*>& tops,
                                 const std::vector<CLitKAssyGroup*>& spared = {}) {
    std::vector<CLitAssyNode*> nodes;
    for (CLitKAssyGroup* const top : tops)
        top->CollectNodes(nodes);
    const std::unordered_set<const CLitAssyGroup*> sparedTops(spared.begin(), spared.end());
    // Climbs from the group itself to the root, so a spared group is left out together with
    // everything beneath it.
    const auto isSpared = [&sparedTops](const CLitAssyGroup* group) {
        while (group && !sparedTops.contains(group))
            group = group->GetParent();
        return group != nullptr;
    };
    // Where the tops overlap, a group may be collected twice; as the map is keyed by identifier it
    // is still listed once.
    MissingGroups missing;
    for (CLitAssyNode* const node : nodes)
        if (const CLitAssyGroup* const group = node->AsGroup();
            group && LitLacksContent(*group) && !isSpared(group))
            missing[group->GetIdent()] = group;
    return missing;
}

void CLitCmdChangeVisibility::SetMissingVisibility(const std::vector<CLitKAssyGroup*>& tops,
                                                   std::int32_t mode,
                                                   const std::vector<CLitKAssyGroup*>& spared) {
    const CLitVornic* const core = m_pManager ? m_pManager->GetVornic() : nullptr;
    if (!core || !core->GetViewManager()) return;
    const MissingGroups missing = ListMissing(tops, spared);
    if (missing.empty()) return;
    // The first change starts from a copy of the document's whole table, because Apply replaces
    // that table as a whole. As long as m_missing is empty, Apply leaves the table alone.
    if (!m_missing) m_missing = core->GetViewManager()->m_missingContent;
    const auto isKnown = [this](const QString& ident) { return m_missing->contains(ident); };
    // What neither the document nor a view hides is shown anyway.
    std::set<QString> hidden;
    // The views are searched only if a group is to be shown that has no entry yet; in the other
    // cases an entry is written whatever the views hide.
    if (mode == LIT_MODE_SHOWN && !std::ranges::all_of(missing | std::views::keys, isKnown))
        for (const LitRef<CLitView>& view : m_pManager->GetViews())
            hidden.merge(CLitViewManager::GetHiddenContent(*view));
    for (const auto& [ident, group] : missing) {
        // Identifiers that begin with this one sort directly from it onwards, so looking at the
        // first that isn't smaller is enough. With "ab/c" and "b" hidden, "ab" finds "ab/c", which
        // starts with it, and so gets an entry; "aa" finds "ab/c" too, but gets none on that
        // account.
        const auto below = hidden.lower_bound(ident);
        if (mode != LIT_MODE_SHOWN || isKnown(ident) ||
            group->GetVisibilityAtRest() != LIT_LIVING ||
            (below != hidden.end() && below->startsWith(ident)))
            (*m_missing)[ident] = mode;
    }
}

void CLitCmdChangeVisibility::ToggleMissingVisibility(CLitKAssyGroup& top, bool ghost) {
    const CLitVornic* const core = m_pManager ? m_pManager->GetVornic() : nullptr;
    if (!core || !core->GetViewManager()) return;
    if (!m_missing) m_missing = core->GetViewManager()->m_missingContent;
    const CLitView* const view = core->GetCurrentView();
    std::set<QString> hidden;
    if (view) hidden = CLitViewManager::GetHiddenContent(*view);
    for (const auto& [ident, group] : ListMissing({&top})) {
        const std::int32_t inView = hidden.contains(ident) ? LIT_MODE_HIDDEN : LIT_MODE_SHOWN;
        // A current view decides how the group looks now; without one, its visibility at rest
        // does.
        const std::int32_t former = view ? inView : std::int32_t(group->GetVisibilityAtRest());
        // An existing entry keeps its mode here, and former only serves a group that has none. A
        // group without an entry that the view hides thus starts as hidden and is turned to shown
        // below; one with an entry as ghosted is turned to shown as well.
        std::int32_t& mode = m_missing->try_emplace(ident, former).first->second;
        if (mode != LIT_MODE_SHOWN)
            mode = LIT_MODE_SHOWN;
        else
            mode = ghost ? LIT_MODE_GHOSTED : LIT_MODE_HIDDEN;
    }
}

void CLitCmdChangeVisibility::AddLoaded(const std::vector<CLitActor*>& actors) {
    // Noted even if none of the actors is visible, as Apply has to show the first parts of a
    // hidden product too.
    m_bHasLoaded |= !actors.empty();
    Modes modes;
    for (CLitActor* const actor : actors) {
        if (!actor->IsVisible()) continue;
        modes.emplace_back(actor, actor->GetVisibilityMode());
        // They are visible already, so comparing modes would find no change. Through this set
        // ChangesAnything still reports one, and Capture takes them for formerly hidden, so that
        // an undo hides them.
        m_loaded.insert(actor);
    }
    // Put in front, so that an explicit wish for the same actor counts as the later one: loaded as
    // shown but already asked to be hidden, it ends up hidden.
    m_target.insert(m_target.begin(), modes.begin(), modes.end());
    m_bTidy = false;
}

void CLitCmdChangeVisibility::ToggleVisibility(const std::vector<CLitActor*>& actors, bool ghost) {
    // Ghosts count as not shown and come back fully, whatever the ghost argument says. Null takes
    // the second branch and is dropped by SetActorVisibility.
    for (CLitActor* const actor : actors)
        if (actor && actor->GetVisibilityMode() == LIT_MODE_SHOWN)
            SetActorVisibility(actor, ghost ? LIT_MODE_GHOSTED : LIT_MODE_HIDDEN);
        else
            SetActorVisibility(actor, LIT_MODE_SHOWN);
}

// What is there for the pointer alone isn't what the user has shown.
void CLitCmdChangeVisibility::TakeBackTexts() const {
    const CLitVornic* const core = m_pManager ? m_pManager->GetVornic() : nullptr;
    if (CLitLinkManager* const links = core ? core->GetLinkManager() : nullptr)
        links->TakeBackTexts();
}

bool CLitCmdChangeVisibility::ChangesAnything() {
    // Done before the comparison, which would otherwise take the modes of such texts for the
    // lasting ones.
    TakeBackTexts();
    Tidy();
    if (!m_loaded.empty()) return true;
    // The manager and its view manager need no check here, since m_missing is filled only after
    // both were found.
    if (m_missing && *m_missing != m_pManager->GetVornic()->GetViewManager()->m_missingContent)
        return true;
    // An actor that already has the wanted mode still counts if its geometry isn't there, because
    // applying the command may load it.
    return std::ranges::any_of(m_target, [](const auto& target) {
        const auto& [actor, mode] = target;
        return mode != actor->GetVisibilityMode() || (mode != LIT_MODE_HIDDEN && IsMissing(*actor));
    });
}

// Fades

/// Actors on their way from one mode to another: living ones with an alpha that changes.
class CLitCmdChangeVisibility::Fade {
public:
    Fade(CLitCmdChangeVisibility& command, CLitViewport& viewport)
        : m_command(command),
          m_manager(*command.m_pManager),
          m_core(*m_manager.GetVornic()),
          m_viewport(viewport) {}

    void Run(qint64 duration) {
        // Begin makes the fading actors living ones first, so the materials read below are those
        // of living actors.
        Begin();
        if (m_fading.empty()) return;
        CLitSceneManager& scene = *m_core.GetSceneManager();
        if (scene.GetAssyRoot()) scene.GetAssyRoot()->PublishChanges();
        std::vector<CLitActor*> actors;
        for (Fading& fading : m_fading) {
            fading.m_pActor->GetMaterial(fading.m_material);
            fading.m_fStart = fading.m_material.m_diffuse.m_nAlpha;
            actors.push_back(fading.m_pActor);
        }
        m_manager.RefreshNavigatorsAll();
        scene.PushActorStates(actors);
        // The value it returns is put back after the loop, so a transition that was already under
        // way isn't ended by this one.
        const bool inTransition = m_manager.SetInTransition(true);
        QElapsedTimer clock;
        clock.start();
        // The loop stops at the first waiting action of the user, and even undisturbed it never
        // shows a part of 1. The end state therefore doesn't come from here but from the SetModes
        // in Apply. With a duration of 400 ms, a frame at 100 ms shows a part of 0.25.
        for (qint64 gone = 0; gone < duration && !platform::actionWaiting();
             gone = clock.elapsed()) {
            Show(float(gone) / float(duration));
            m_viewport.Draw();
            platform::paintChangedWidgets();
        }
        m_manager.SetInTransition(inTransition);
        scene.FlushPendingStates();
    }

private:
    struct Fading {
        CLitActor* m_pActor;
        std::int32_t m_nFrom;
        std::int32_t m_nTo;
        float m_fStart = 0;
        CLitMaterial m_material;
    };

    // Whatever will be seen has to be there from the start.
    void Begin() {
        Modes modes;
        for (const auto& [actor, mode] : m_command.m_target) {
            const std::int32_t present = actor->GetVisibilityMode();
            // A ghost that is to be hidden doesn't fade; it stays until Apply sets the final
            // modes.
            if (present == mode || (present == LIT_MODE_GHOSTED && mode == LIT_MODE_HIDDEN))
                continue;
            // Only a change from or to shown fades. From hidden to ghosted the actor gets its mode
            // at once.
            const bool fades = present == LIT_MODE_SHOWN || mode == LIT_MODE_SHOWN;
            // While it fades, the actor counts as shown, even if it is on its way out.
            // LetPlanesDecideLike has to allow for that.
            modes.emplace_back(actor, fades ? LIT_MODE_SHOWN : mode);
            if (fades) m_fading.push_back({actor.get(), present, mode, 0, {}});
        }
        m_command.SetModes(modes);
    }

    // The part runs from 0 towards 1. Half way, with a start alpha of 255, an actor coming out of
    // hiding has 127.5, one that was a ghost (255 - 16) * 0.5 + 16 = 135.5, and one that is being
    // hidden 127.5.
    static float GetAlpha(const Fading& fading, float part) {
        if (fading.m_nTo == LIT_MODE_SHOWN)
            return fading.m_nFrom == LIT_MODE_HIDDEN ? fading.m_fStart * part
                                                     : (fading.m_fStart - GHOST) * part + GHOST;
        if (fading.m_nTo == LIT_MODE_HIDDEN) return (1 - part) * fading.m_fStart;
        return (1 - ((255 - GHOST) * part + GHOST) / 255) * fading.m_fStart;
    }

    void Show(float part) {
        for (Fading& fading : m_fading) {
            // Clamped before the conversion, since a float outside the range of the integer type
            // has no defined result there. Fractions are cut off, so 127.5 becomes 127.
            fading.m_material.m_diffuse.m_nAlpha =
                std::uint8_t(std::clamp(GetAlpha(fading, part), 0.0f, 255.0f));
            fading.m_pActor->UpdateRenderStates(fading.m_material);
        }
    }

    CLitCmdChangeVisibility& m_command;
    CLitViewportManager& m_manager;
    CLitVornic& m_core;
    CLitViewport& m_viewport;
    std::vector<Fading> m_fading;
};

// Applying

bool CLitCmdChangeVisibility::PrepareActors() {
    const CLitVornic* const core = m_pManager->GetVornic();
    CLitLoadOnDemandManager* const loader = core ? core->GetLoadOnDemandManager() : nullptr;
    // With the loader at work, only what will be seen is handed to it, and its answer tells Apply
    // whether the camera may have to be fitted again.
    if (loader && loader->GetTopMode() == 0 && loader->IsOn()) {
        std::vector<CLitActor*> shown;
        for (const auto& [actor, mode] : m_target)
            if (mode != LIT_MODE_HIDDEN) shown.push_back(actor.get());
        return core->IsChangingView() ? loader->LoadForView(shown) : loader->LoadForActors(shown);
    }
    // Without loading, actors that can't be updated aren't shown or ghosted at all. Wishes to hide
    // stay, whatever the actor's state.
    std::erase_if(m_target, [](const auto& target) {
        return target.second != LIT_MODE_HIDDEN && !target.first->IsUpdateEnabled();
    });
    return false;
}

void CLitCmdChangeVisibility::SetModes(const Modes& modes) {
    // Taken before any mode changes, as LetPlanesDecideLike has to tell the planes that were there
    // from those that come now.
    const std::vector<LitForwardRef<CLitActor>> planes = m_pManager->GetCuttingPlanes();
    std::array<std::vector<CLitActor*>, 3> actors;
    Modes appearing;
    // The former mode has to be kept here, because it can't be read from the actor once the modes
    // are set. Only actors that leave hiding or become living again need to catch up.
    for (const auto& [actor, mode] : modes) {
        actors[std::size_t(mode)].push_back(actor.get());
        const std::int32_t former = actor->GetVisibilityMode();
        if (former != mode && former != LIT_MODE_SHOWN && mode != LIT_MODE_HIDDEN)
            appearing.emplace_back(actor, former);
    }
    // Hiding comes first, so the planes that MakeRoomForPlanes drives out are gone before new ones
    // appear.
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_GHOSTED, LIT_MODE_SHOWN})
        m_pManager->SetActorsVisibilityMode(actors[std::size_t(mode)], mode, m_bRestoreAppearance);
    m_pManager->BlockNavigatorModifiers();
    for (const auto& [actor, former] : appearing)
        CatchUp(*actor, former);
    m_pManager->UnblockNavigatorModifiers();
    if (!m_bSwapped) LetPlanesDecideLike(planes);
}

void CLitCmdChangeVisibility::LetPlanesDecideLike(
    const std::vector<LitForwardRef<CLitActor>>& shownBefore) const {
    const CLitVornic& core = *m_pManager->GetVornic();
    if (shownBefore.empty() || !LitIsEditing(core) || core.IsChangingView()) return;
    // The whole target is asked rather than the actor's mode: when Fade calls SetModes, a plane
    // that is fading out is still set to shown and would pass for one that stays.
    const auto isLeaving = [this](const CLitActor* plane) {
        return std::ranges::any_of(m_target, [plane](const auto& target) {
            return target.first.get() == plane && target.second != LIT_MODE_SHOWN;
        });
    };
    const LitIClipPlane* first = nullptr;
    for (const auto& plane : shownBefore)
        if (const auto* const clipping = dynamic_cast<const LitIClipPlane*>(plane.get());
            !first && clipping && clipping->IsClipping() && !isLeaving(plane.get()))
            first = clipping;
    if (!first) return;
    // Only planes that weren't there before are adapted. If A leaves, B stays and C comes, C
    // follows B, while B itself isn't touched.
    for (const auto& plane : m_pManager->GetCuttingPlanes()) {
        auto* const clipping = dynamic_cast<LitIClipPlane*>(plane.get());
        if (clipping &&
            !std::ranges::count(shownBefore, plane.get(), &LitForwardRef<CLitActor>::get))
            clipping->DecideLike(*first);
    }
}

// Hidden actors only move while the animation plays.
void CLitCmdChangeVisibility::CatchUp(CLitActor& actor, std::int32_t former) const {
    const CLitVornic& core = *m_pManager->GetVornic();
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (!keyframer) return;
    // A view that is seen has them elsewhere.
    if (!core.GetViewOfAnimation() && (m_bRefresh || m_bRestoreAppearance)) {
        const std::int32_t alpha = GetAlphaId();
        const float time = keyframer->GetTime();
        // A view says itself how opaque its objects are.
        if (m_bSmooth && m_bRestoreAppearance && !keyframer->IsPlaying() &&
            !core.IsChangingView() && !actor.GetTrack(alpha) && actor.HasNeutralProperty(alpha))
            actor.ResetToNeutral(alpha);
        // One that was hidden may have missed any change, so all its animation is applied for the
        // present time. Otherwise only the colour and alpha tracks are evaluated, and during a
        // change of view only for former ghosts.
        if (m_bRefresh && former == LIT_MODE_HIDDEN) {
            if (actor.IsAnimated()) actor.ApplyTimeChange(-1, time);
        } else if (former == LIT_MODE_GHOSTED || !core.IsChangingView()) {
            for (const std::int32_t id : {GetColorId(), alpha})
                if (CLitTrack* const track = actor.GetTrack(id)) track->Evaluate(-1, time);
        }
    }
    // Comes last in an undo, so that what Capture took down isn't overwritten by the tracks
    // evaluated above.
    if (m_bSwapped) m_touched.Restore(*keyframer, actor);
}

bool CLitCmdChangeVisibility::Apply() {
    CLitVornic* const core = m_pManager ? m_pManager->GetVornic() : nullptr;
    if (!core) return false;
    // Keeps the command alive to the end of this method, even if painting during the fade or an
    // observer lets go of it.
    const LitRef<CLitCommand> held(this);
    const CLitCommandManager* const history = core->GetCommandManager();
    // Others may have shown or hidden the same ones since it was undone.
    if (m_bRests && !m_bSwapped && history && history->IsRedoing()) Capture();
    Tidy();
    // Loading precedes the count and the fade below, and it may shorten m_target.
    const bool loaded = PrepareActors();
    CLitViewport* const viewport = m_pManager->GetCurrentViewport();
    if (CLitKSelectionManager* const selections = core->GetSelectionManager()) {
        if (!m_bKeepGhosts) selections->ClearGhosts();
        selections->DropHover();
    }
    const qint64 duration = m_pManager->GetCameraSmoothTime() / 2;
    // Has to be counted before the fade, which makes these actors shown at its start.
    const auto appearing = std::ranges::count_if(m_target, [](const auto& target) {
        return target.second != LIT_MODE_HIDDEN &&
               target.first->GetVisibilityMode() == LIT_MODE_HIDDEN;
    });
    if (m_bSmooth && !m_bAtOnce && duration > 0 && m_pManager->CanDrawCurrent() &&
        core->GetSceneManager() &&
        HasTimeForTransition(*viewport, std::chrono::milliseconds(duration),
                             std::size_t(appearing)))
        Fade(*this, *viewport).Run(duration);

    // CatchUp only deals with actors that appear. Those which an undo turns from shown back to
    // hidden or ghosted get the colour and alpha modifiers that Capture noted applied here.
    if (m_bSwapped)
        for (const LitRef<CLitIModifier>& look : m_hiddenLooks)
            look->Apply(look->GetProperty());
    CLitSceneManager* const scene = core->GetSceneManager();
    // Needed after a fade as well: it leaves its actors shown, and the user may have broken it off
    // halfway.
    SetModes(m_target);
    if (m_missing) core->GetViewManager()->m_missingContent = *m_missing;
    m_resting.Restore();
    // Gives back the marks that an earlier Keep took from the loader. This has to happen before
    // Keep runs again below, which collects them anew in m_seen.
    if (CLitLoadOnDemandManager* const loader = core->GetLoadOnDemandManager())
        loader->m_unseen.insert(m_seen.begin(), m_seen.end());
    m_seen.clear();
    if (m_bRests && !m_bSwapped) Keep(*core);
    if (auto* const magnets = core->GetInterface<CLitIMagnetAligner>()) magnets->Invalidate();

    // Planes and targets are fitted to where the actors are now.
    if (scene && scene->GetAssyRoot()) scene->GetAssyRoot()->PublishChanges();
    // Those of a hidden product weren't seen yet when they came.
    if (scene && m_bHasLoaded) scene->ShowFirstParts();
    m_pManager->RefreshNavigatorsAll();
    if (m_bRefresh) m_pManager->RedrawAll(LIT_REDRAW_FULL);
    m_pManager->ReapplyCuttingPlaneFrames();
    // Observers are told only after modes, planes and navigators are settled, so they can ask for
    // the new state.
    if (IsNotifying()) Notify();
    if (loaded && m_bRefitAfterLoad && core->IsChangingView() && viewport &&
        viewport->GetNavigator())
        viewport->GetNavigator()->ZoomAllSmooth();
    return true;
}

void CLitCmdChangeVisibility::Keep(const CLitVornic& core) {
    LitRestingVisibility::States resting, inView;
    // Without any targets nothing is on paper; starting with true would claim it for a command
    // that only concerns missing groups.
    bool isOnPaper = !m_target.empty();
    CLitViewManager* const views = core.GetViewManager();
    for (const auto& [actor, mode] : m_target) {
        LitKeeper keeper = LitFindKeeper(core, *actor, nullptr);
        // The view has got the section at once, too.
        if (keeper == LitKeeper::UPDATED_VIEW &&
            views->m_shownForLook.IsCut(core.GetCurrentView(), *actor))
            keeper = LitKeeper::VIEW;
        const bool isInBoth = keeper == LitKeeper::ANIMATION_AND_VIEW;
        // Read from the actor after SetModes has run, so it is the mode the actor really has that
        // is kept, not the one that was asked for.
        const auto state = LitVisibility(actor->GetVisibilityMode());
        if (isInBoth || keeper == LitKeeper::VIEW) inView.emplace_back(actor.get(), state);
        if (isInBoth || keeper == LitKeeper::ANIMATION) resting.emplace_back(actor.get(), state);
        isOnPaper = isOnPaper && (actor->Is2dArea() || actor->IsBomVectorImage());
    }
    // Only entries that are new or have another mode are kept. From a hidden, b shown before and a
    // shown, b shown, c hidden now, a and c remain. Both maps are sorted by identifier, as
    // set_difference requires.
    CLitViewManager::MissingContent missing;
    if (m_missing)
        std::ranges::set_difference(*m_missing, *m_missingBefore,
                                    std::inserter(missing, missing.end()));
    for (const auto& [ident, mode] : missing) {
        CLitAssyNode* const node = core.GetSceneManager()->GetAssyRoot()->FindByPath(ident);
        CLitKAssyGroup* const group = node ? node->AsKGroup() : nullptr;
        // Loading may have brought the content in the meantime; such a group is no longer treated
        // as missing.
        if (!group || !LitLacksContent(*group)) continue;
        const LitKeeper keeper = LitFindKeeper(core, *group, nullptr);
        if (keeper == LitKeeper::ANIMATION || keeper == LitKeeper::ANIMATION_AND_VIEW)
            resting.emplace_back(group, LitVisibility(mode));
    }
    const CLitCommandManager* const history = core.GetCommandManager();
    const CLitCommand* const step = history ? history->GetRunning() : nullptr;
    // Pages mean what they do. Areas and tables on the paper are deleted by hiding them.
    const bool isLook = step && !step->IsByScript() && !step->IsEdit() && !isOnPaper;
    CLitView* const view = inView.empty() ? nullptr : core.GetCurrentView();
    if (views) {
        views->m_shownForLook.Note(nullptr, resting, isLook);
        if (view) views->m_shownForLook.Note(view, inView, isLook);
    }
    // Only marks that were really erased are remembered, so the next Apply returns no others to
    // the loader.
    if (CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager())
        for (const auto& [object, state] : resting)
            if (loader->m_unseen.erase(object)) m_seen.emplace_back(object);
    m_resting.Take(resting);
    if (view) m_resting.TakeInView(*view, inView);
}

void CLitCmdChangeVisibility::Notify() {
    std::vector<CLitActor*> changed;
    for (const auto& [actor, mode] : m_target)
        changed.push_back(actor.get());
    m_pManager->Send(&CLitIObsViewportManager::OnVisibilityChanged, m_pManager, changed);
    // Sorted by the modes the actors have now, which needn't be those asked for. A mode that no
    // actor has sends nothing.
    for (const std::int32_t mode : {LIT_MODE_GHOSTED, LIT_MODE_HIDDEN, LIT_MODE_SHOWN}) {
        std::vector<CLitActor*> actors;
        std::ranges::copy_if(changed, std::back_inserter(actors), [mode](const CLitActor* actor) {
            return actor->GetVisibilityMode() == mode;
        });
        if (!actors.empty())
            m_pManager->Send(&CLitIObsViewportManager::OnVisibilityModeChanged, m_pManager, mode,
                             actors);
    }
}

bool CLitCmdChangeVisibility::Swap() {
    // Changes nothing in the document by itself; that takes a following Apply. The list taken down
    // needs no tidying after the exchange, as Capture built it from tidy targets in their order.
    Tidy();
    m_target.swap(m_before);
    m_missing.swap(m_missingBefore);
    m_bSwapped = !m_bSwapped;
    return true;
}

void CLitCmdChangeVisibility::Capture() {
    TakeBackTexts();
    // Tidying may add planes that have to make room, and their former modes must be taken down
    // too.
    Tidy();
    if (m_missing) m_missingBefore = m_pManager->GetVornic()->GetViewManager()->m_missingContent;
    const CLitVornic* const core = m_pManager ? m_pManager->GetVornic() : nullptr;
    const CLitKKeyframer* const keyframer = core ? core->GetKeyframer() : nullptr;
    // While the view is changing, the command keeps nothing of its own at rest, even if it is
    // meant to last.
    m_bRests = m_bLasting && core && !core->IsChangingView();
    // What pages hide is in the next file, while people are asked about what they hide.
    if (m_bRests && platform::Unattended::isScriptAtWork() && ChangesAnything())
        core->GetCommandManager()->SetModified();
    if (keyframer) m_touched.Clear(*keyframer);
    m_hiddenLooks.clear();
    m_before.clear();
    if (CLitLoadOnDemandManager* const loader = core ? core->GetLoadOnDemandManager() : nullptr)
        loader->m_unseen.insert(m_loaded.begin(), m_loaded.end());
    for (const auto& [actor, mode] : m_target) {
        // Actors that have just been loaded are visible already but weren't before, so an undo has
        // to hide them.
        const std::int32_t former =
            m_loaded.contains(actor.get()) ? LIT_MODE_HIDDEN : actor->GetVisibilityMode();
        // What isn't changed isn't put back either: others may change it later.
        if (mode == former) continue;
        m_before.emplace_back(actor, former);
        if (mode == LIT_MODE_SHOWN)
            for (const std::int32_t id : {GetColorId(), GetAlphaId()})
                if (const auto look = actor->GetTrack(id) ? actor->FindModifier(id, true) : nullptr)
                    m_hiddenLooks.push_back(look);
        if (keyframer && actor->IsVisible()) m_touched.Add(*keyframer, *actor);
    }
    // Emptied only after the loop above and ChangesAnything have used it. A later Capture, as for
    // a redo, then compares with the modes the actors really have.
    m_loaded.clear();
}

// XML

void CLitCmdChangeVisibility::SaveXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = XmlAppendElement(parent, "CLitCmdChangeVisibility");
    XmlSetAttribute(element, "SmoothAnimAble", QString::number(int(m_bSmooth)));
    XmlSetAttribute(element, "Refresh", QString::number(int(m_bRefresh)));
    const platform::XmlElement list = XmlAppendElement(element, "ListVisibility");
    CLitSaveContext context;
    for (const auto& [actor, mode] : m_target) {
        // Each entry holds the mode and, as its first child, the actor's own element with the
        // identifier by which LoadXml finds it again.
        const platform::XmlElement entry = XmlAppendElement(list, "ActorVisibility");
        XmlSetAttribute(entry, "Visibility", QString::number(mode));
        actor->SaveXML(entry, &context);
        // An actor that isn't loaded writes nothing.
        platform::XmlElement written = entry.firstChild();
        if (!written) written = XmlAppendElement(entry, actor->GetClassName());
        // Its own name alone doesn't lead to it.
        XmlSetAttribute(written, "Ident", actor->GetIdent());
    }
}

void CLitCmdChangeVisibility::LoadXml(const platform::XmlElement& element,
                                      CLitObjGlobalServer* server) {
    // A flag counts as set only if the attribute reads exactly 1; a missing one switches it off.
    m_bSmooth = XmlGetAttribute(element, "SmoothAnimAble") == u"1";
    m_bRefresh = XmlGetAttribute(element, "Refresh") == u"1";
    // Without a server no identifier can be resolved, so only the two flags are read.
    if (!server) return;
    for (const platform::XmlElement& entry : element.firstChild()) {
        // An identifier that leads to no node is skipped without stopping the rest, and a mode
        // outside the range is dropped by SetActorVisibility.
        auto* const node = dynamic_cast<CLitAssyNode*>(
            server->FindModifiable(XmlGetAttribute(entry.firstChild(), "Ident")));
        if (node) SetActorVisibility(node->AsActor(), XmlGetIntAttribute(entry, "Visibility"));
    }
}
