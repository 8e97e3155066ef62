#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/commands/history/LitTouchedValues.h"
#include "engine/commands/views/LitRestingVisibility.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/object/LitRef.h"

#include <cstdint>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

class CLitActor;
class CLitAssyGroup;
class CLitAssyNode;
class CLitIModifier;
class CLitKAssyGroup;
class CLitSelection;
class CLitViewportManager;

/// Shows, hides or ghosts actors: LitVisibilityMode. On demand it fades from one to the other in
/// the current viewport; what the user does meanwhile ends the fade at once.
class CLitCmdChangeVisibility : public CLitCommand, public LitTouchedHolder {
public:
    explicit CLitCmdChangeVisibility(CLitViewportManager* manager);
    ~CLitCmdChangeVisibility() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeVisibility); }
    std::size_t GetMemoryUsage() const override;

    /// The last mode that an actor is given counts. Annotations and the like become no ghosts: they
    /// are hidden instead.
    /// @{
    void SetActorVisibility(CLitActor* actor, std::int32_t mode);
    void SetActorsVisibility(const std::vector<CLitActor*>& actors, std::int32_t mode);
    /// `expand` reaches everything below the objects too.
    /// @{
    void SetBranchVisibility(const std::vector<CLitKAssyGroup*>& groups, std::int32_t mode,
                             bool expand);
    void SetBranchVisibility(const CLitSelection& selection, std::int32_t mode, bool expand);
    /// @}
    /// Of groups in the branches whose content isn't there. Views that are updated meanwhile have
    /// it so once it comes.
    /// @{
    /// Those in the spared branches stay as they are.
    void SetMissingVisibility(const std::vector<CLitKAssyGroup*>& tops, std::int32_t mode,
                              const std::vector<CLitKAssyGroup*>& spared = {});
    void ToggleMissingVisibility(CLitKAssyGroup& top, bool ghost);
    /// @}
    /// What has been loaded for the command, and is seen already, stays shown unless it is given
    /// another mode. Undo hides it.
    void AddLoaded(const std::vector<CLitActor*>& actors);
    /// Shown ones are hidden or ghosted, all others shown.
    void ToggleVisibility(const std::vector<CLitActor*>& actors, bool ghost);
    /// @}
    bool IsEmpty() const { return m_target.empty(); }
    /// False when all actors were there, and as they are to be, without what is shown for the
    /// pointer alone.
    bool ChangesAnything();

    /// "SmoothAnimAble"
    bool m_bSmooth = false;
    /// A smooth one that doesn't fade, neither back: another one has just done so.
    bool m_bAtOnce = false;
    /// Former ghosts get their colours back.
    bool m_bRestoreAppearance = true;
    /// What appears is where the animation has it; redraws.
    bool m_bRefresh = true;
    /// The camera sees all of what a view has loaded.
    bool m_bRefitAfterLoad = true;
    /// What the user shows and hides stays so in the document. In view mode, a view that is about
    /// it keeps it when it is updated.
    bool m_bLasting = true;
    /// Parts that the user looks behind for the moment stay transparent.
    bool m_bKeepGhosts = false;

    bool IsEdit() const override { return false; }
    bool IsIndependent() const override { return true; }
    bool Apply() override;
    bool Swap() override;
    void Capture() override;
    LitTouchedValues& GetTouchedValues() override { return m_touched; }

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    /// Each actor once, by its address, after Tidy.
    using Modes = std::vector<std::pair<LitRef<CLitActor>, std::int32_t>>;
    class Fade;

    void TakeBackTexts() const;
    void Tidy();
    /// Hides the cutting planes whose place others take.
    void MakeRoomForPlanes();
    void AddBranch(CLitAssyNode& node, std::int32_t mode);
    /// Loads what is to be shown; else leaves out what isn't loaded.
    bool PrepareActors();
    void SetModes(const Modes& modes);
    /// The first cutting plane decides some things for all. One that was changed while others were
    /// hidden goes on to do so when these are shown beside it.
    void LetPlanesDecideLike(const std::vector<LitForwardRef<CLitActor>>& shownBefore) const;
    void Keep(const CLitVornic& core);
    /// Gives an actor that can be seen what it has missed in its former mode.
    void CatchUp(CLitActor& actor, std::int32_t former) const;
    void Notify();

    CLitViewportManager* m_pManager; // not owned
    Modes m_target;
    Modes m_before;
    /// Until the command is captured; also in `m_target`.
    std::unordered_set<const CLitActor*> m_loaded;
    bool m_bHasLoaded = false;
    /// Unset while the command doesn't concern them.
    /// @{
    std::optional<CLitViewManager::MissingContent> m_missing;
    std::optional<CLitViewManager::MissingContent> m_missingBefore;
    /// @}
    LitTouchedValues m_touched;
    /// Animated colours and opacities stand still while an actor is hidden, and are those of the
    /// present time once it is shown: hidden again, it gets back what it had.
    std::vector<LitRef<CLitIModifier>> m_hiddenLooks;
    LitRestingVisibility m_resting;
    /// What the animation goes on with since the command was applied, and didn't before.
    std::vector<LitRef<const CLitObject>> m_seen;
    bool m_bRests = false;
    bool m_bSwapped = false;
    bool m_bTidy = true;
};
