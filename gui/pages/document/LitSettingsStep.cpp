/*
 * Records what changes in a document's settings between two moments as one command. The command
 * takes down a State when it is made and another in KeepChanges, which strips both to their
 * differences; Swap exchanges the two, and Apply writes the target into the document.
 * LitSettingsStep spans an edit from constructor to destructor, pushes the command and chains it
 * with those recorded meanwhile. LitFormerSettings uses the same command outside the history to
 * put the former settings back. KeepChanges has to come before Swap, Apply and MoveFlatShapes,
 * since it fills the target.
 */
#include "gui/pages/document/LitSettingsStep.h"

#include "engine/actors/shapes/LitActorPrim.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/viewport/LitGhostOpacity.h"
#include "engine/viewport/LitViewportManager.h"
#include "gui/controls/sheets/LitPropertyValue.h"
#include "gui/pages/document/LitViewportChange.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

// KeepChanges compares histories by these texts, so two lists with the same three count as equal.
// A missing history gives an empty list and thus differs from one that exists but has no text.
QStringList LitDescribeHistory(const CLitVersionHistoryList* history) {
    if (!history) return {};
    return {history->GetHistoryText(), history->GetOfferedVersion(),
            history->m_pending ? history->m_pending->GetComment() : QString()};
}

/// Settings that aren't properties of an object. It is made before they change.
class CLitCmdChangeSettings : public CLitCommand {
public:
    explicit CLitCmdChangeSettings(CLitVornic& core);
    /// The present settings are what the command has led to. False when they are the former ones.
    bool KeepChanges();
    /// The versions and comments of the next saves aren't among the changes.
    void IgnoreNextSaves();
    /// If their offset is among the changes.
    void MoveFlatShapes();

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeSettings); }
    // Counts only the outlines, which grow with the number of meshes.
    std::size_t GetMemoryUsage() const override {
        return (m_target.m_outlines.capacity() + m_before.m_outlines.capacity()) * sizeof(Outline);
    }
    bool Apply() override;
    // One exchange serves both directions: Apply then writes the former settings, and after
    // another Swap the new ones again.
    bool Swap() override {
        std::swap(m_target, m_before);
        return true;
    }
    // The former state is already taken down in the constructor.
    void Capture() override {}

private:
    /// Of a part.
    struct Outline {
        // Lets KeepChanges compare whole lists: another part, colour or angle makes them differ.
        bool operator==(const Outline&) const = default;

        LitRef<CLitActor> m_part;
        CLitColor m_color;
        float m_fAngle;
    };
    struct State {
        /// In the order of ListSets.
        std::vector<LitRef<CLitPropertySet>> m_sets;
        /// In the order of ListHistories; empty unless they differ.
        std::vector<LitRef<CLitVersionHistoryList>> m_histories;
        LitSignature m_signature;
        bool m_bSignatureModified = false;
        std::vector<Outline> m_outlines;
        std::uint32_t m_nFps = 0;
        std::int32_t m_nInterFrames = 0;
        std::uint32_t m_nBomFilter = 0;
    };

    /// Null where the document has none. The last ones may be others by the time of an undo.
    std::vector<CLitPropertySet*> ListSets() const;
    std::vector<CLitVersionHistoryList*> ListHistories() const;
    State TakeDown() const;
    static void KeepDifferences(CLitPropertySet& before, CLitPropertySet& now);
    void ApplyHistories();
    void ApplyOutlines();
    void UpdateDocument();

    CLitVornic& m_core;
    State m_target;
    State m_before;
};

CLitCmdChangeSettings::CLitCmdChangeSettings(CLitVornic& core)
    : m_core(core), m_before(TakeDown()) {}

// States are matched to this list by index, so the order is fixed. The viewport manager must stay
// first, because KeepChanges and MoveFlatShapes look for its properties in m_sets[0].
std::vector<CLitPropertySet*> CLitCmdChangeSettings::ListSets() const {
    CLitImageManager* const images = m_core.GetImageManager();
    return {m_core.GetViewportManager(),
            m_core.GetUnitManager(),
            m_core.GetIOManager(),
            m_core.GetCalloutManager(),
            m_core.GetBOMManager(),
            m_core.GetPaperOutputManager(),
            dynamic_cast<CLitPropertySet*>(m_core.GetObject<CLitVectorizeManager>()),
            &m_core.GetProjectOptions(),
            images ? images->GetCurrentProfile() : nullptr};
}

// The project comes before the product, as KeepChanges describes the first one that exists.
std::vector<CLitVersionHistoryList*> CLitCmdChangeSettings::ListHistories() const {
    CLitProjectSet* const project = m_core.GetProjectSet();
    return {project ? &project->GetVersionHistory() : nullptr,
            m_core.GetIOManager()->GetVersionHistory()};
}

CLitCmdChangeSettings::State CLitCmdChangeSettings::TakeDown() const {
    State state;
    // Copies are needed, since the live sets go on changing and KeepDifferences removes properties
    // from what is kept. A missing set becomes an empty one, which keeps the indices in step with
    // ListSets.
    for (const CLitPropertySet* const set : ListSets())
        state.m_sets.push_back(set ? LitMake<CLitPropertySet>(*set) : LitMake<CLitPropertySet>());
    for (const CLitVersionHistoryList* const history : ListHistories())
        state.m_histories.push_back(history ? LitClone(*history) : nullptr);
    const LitDocumentRecord& record = m_core.GetIOManager()->m_record;
    state.m_signature = record.m_signature;
    state.m_bSignatureModified = record.m_bSignatureModified;
    for (CLitActor* const actor : m_core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
        if (actor->IsMesh())
            state.m_outlines.push_back({actor, actor->GetOutlineColor(), actor->GetOutlineAngle()});
    state.m_nFps = m_core.GetKeyframer()->GetFPS();
    state.m_nInterFrames = m_core.GetKeyframer()->GetInterFramesMax();
    // Without a BOM manager the filter is 0 in both states and never counts as a difference.
    if (m_core.GetBOMManager()) state.m_nBomFilter = m_core.GetBOMManager()->GetBOMFilter();
    return state;
}

/// Apart from the marks of an assignment.
static bool HasSameSetting(const CLitProperty& a, const CLitProperty& b) {
    const auto* const unit = dynamic_cast<const CLitProp<CLitUnit>*>(&a);
    const auto* const other = dynamic_cast<const CLitProp<CLitUnit>*>(&b);
    // Other settings are compared by the value that a page would show. For units the model's unit
    // is compared as well, so that a change of it alone isn't lost.
    if (!unit || !other) return GetPageValue(&a) == GetPageValue(&b);
    return unit->GetValue() == other->GetValue() &&
           unit->GetValue().GetRangeLitToSI() == other->GetValue().GetRangeLitToSI();
}

void CLitCmdChangeSettings::KeepDifferences(CLitPropertySet& before, CLitPropertySet& now) {
    // The properties are listed before the loop because the loop removes some of them. With A
    // going from 1 to 1 and B from 2 to 3, A disappears from both sets, and B stays as 2 before
    // and 3 now.
    std::vector<CLitProperty*> values;
    now.GetProperties(values);
    for (const CLitProperty* const value : values) {
        // Copied out first, as removing the property below may destroy the object that value
        // points to.
        const std::int32_t id = value->GetNameID();
        const CLitProperty* const former = before.FindProperty(id);
        // A property that didn't exist before has no former value to return to, so it is dropped
        // like an equal one.
        if (former && !HasSameSetting(*former, *value)) continue;
        before.RemoveProperty(id);
        now.RemoveProperty(id);
    }
}

// Call it once for each command: it strips m_before too, and a second call would compare the
// present with what is left.
bool CLitCmdChangeSettings::KeepChanges() {
    m_target = TakeDown();
    bool differs = m_target.m_nFps != m_before.m_nFps ||
                   m_target.m_nInterFrames != m_before.m_nInterFrames ||
                   m_target.m_nBomFilter != m_before.m_nBomFilter ||
                   m_target.m_signature != m_before.m_signature;
    // That of a project is shown, and prepares the one of its product.
    const auto describe = [](const State& state) {
        const auto& histories = state.m_histories;
        return LitDescribeHistory((histories[0] ? histories[0] : histories[1]).get());
    };
    // Emptying both lists is enough to leave the histories alone later, since IgnoreNextSaves and
    // ApplyHistories loop over the target's size.
    if (describe(m_target) == describe(m_before))
        m_target.m_histories = m_before.m_histories = {};
    else
        differs = true;
    for (std::size_t i = 0; i < m_target.m_sets.size(); ++i) {
        // Runs for each set even when a difference is already known, because it also removes the
        // settings that Apply must not touch.
        KeepDifferences(*m_before.m_sets[i], *m_target.m_sets[i]);
        differs = differs || m_target.m_sets[i]->GetCount() > 0;
    }
    // With this one the parts' colours are the same, and what is seen of them isn't.
    if (m_target.m_outlines != m_before.m_outlines ||
        m_target.m_sets[0]->FindPropertyByName(u"OutlineColorPerActor"))
        return true;
    // Equal outlines needn't be stored for each mesh, and Apply then leaves the parts' colours and
    // angles as they are.
    m_target.m_outlines = m_before.m_outlines = {};
    return differs;
}

void CLitCmdChangeSettings::IgnoreNextSaves() {
    for (std::size_t i = 0; i < m_target.m_histories.size(); ++i) {
        LitRef<CLitVersionHistoryList>& former = m_before.m_histories[i];
        const LitRef<CLitVersionHistoryList>& target = m_target.m_histories[i];
        // Equal history texts mean that only data for coming saves differs. ApplyHistories needs
        // both sides, so clearing one is enough, and it still works after a Swap.
        if (former && target && former->GetHistoryText() == target->GetHistoryText())
            former = nullptr;
    }
}

bool CLitCmdChangeSettings::Apply() {
    // Some of these also change without a step, which stays.
    if (m_core.GetBOMManager() && m_target.m_nBomFilter != m_before.m_nBomFilter)
        m_core.GetBOMManager()->SetFilterFlags(m_target.m_nBomFilter, ~0u);
    if (m_target.m_nFps != m_before.m_nFps) m_core.GetKeyframer()->SetFPS(m_target.m_nFps);
    if (m_target.m_nInterFrames != m_before.m_nInterFrames)
        m_core.GetKeyframer()->SetInterFramesMax(m_target.m_nInterFrames);
    const std::vector<CLitPropertySet*> sets = ListSets();
    for (std::size_t i = 0; i < sets.size(); ++i) {
        std::vector<CLitProperty*> values;
        // If the document no longer has this set, the list stays empty and the loop below doesn't
        // reach the null pointer.
        if (sets[i]) m_target.m_sets[i]->GetProperties(values);
        // The document gets clones, so the command keeps its own properties for the next undo or
        // redo.
        for (const CLitProperty* const value : values)
            sets[i]->SetProperty(LitClone(*value));
    }
    // The mark of modification travels with the signature and isn't restored on its own.
    if (m_target.m_signature != m_before.m_signature) {
        LitDocumentRecord& record = m_core.GetIOManager()->m_record;
        record.m_signature = m_target.m_signature;
        record.m_bSignatureModified = m_target.m_bSignatureModified;
    }
    // The rest relies on the property sets above being written: the flat shapes are rebuilt with
    // the offset now in force, and observers are told last, when there is nothing left to change.
    ApplyHistories();
    ApplyOutlines();
    MoveFlatShapes();
    UpdateDocument();
    return true;
}

void CLitCmdChangeSettings::ApplyHistories() {
    const std::vector<CLitVersionHistoryList*> histories = ListHistories();
    for (std::size_t i = 0; i < m_target.m_histories.size(); ++i) {
        CLitVersionHistoryList* const history = histories[i];
        const CLitVersionHistoryList* const target = m_target.m_histories[i].get();
        const CLitVersionHistoryList* const former = m_before.m_histories[i].get();
        if (!history || !target || !former) continue;
        // Starts from the target and adds what neither state knows. If the former list is {1, 2},
        // the target {1} and the document has {1, 2, 3}, the result is {1, 3}: entry 2 is undone
        // and the later save 3 survives.
        std::vector<LitRef<CLitVersionHistory>> entries = target->m_entries;
        // The document may have been saved since.
        std::ranges::copy_if(history->m_entries, std::back_inserter(entries),
                             [&](const LitRef<CLitVersionHistory>& entry) {
                                 return !std::ranges::count(former->m_entries, entry) &&
                                        !std::ranges::count(target->m_entries, entry);
                             });
        // An addition means a save after the recorded change. Counter, versions and pending entry
        // then belong to that save and stay; in the example, two entries against one in the
        // target.
        const bool wasSaved = entries.size() > target->m_entries.size();
        history->m_entries = std::move(entries);
        if (wasSaved) continue;
        history->m_pending = target->m_pending;
        history->m_nSaveCounter = target->m_nSaveCounter;
        history->m_currentVersion = target->m_currentVersion;
        history->m_previousVersion = target->m_previousVersion;
    }
}

void CLitCmdChangeSettings::ApplyOutlines() {
    // Only angles are compared, because a new colour doesn't need new outlines. Lists of different
    // length count as different too.
    const bool areOthers = !std::ranges::equal(m_target.m_outlines, m_before.m_outlines, {},
                                               &Outline::m_fAngle, &Outline::m_fAngle);
    // The worker reads the angles.
    if (areOthers) m_core.GetSceneManager()->StopOutlineThread();
    for (const Outline& outline : m_target.m_outlines) {
        if (areOthers) outline.m_part->SetOutlineAngle(outline.m_fAngle);
        outline.m_part->SetOutlineColor(outline.m_color);
    }
    // Rebuilding waits until each recorded part has its angle, and is spared along with stopping
    // the worker when only colours differ.
    if (areOthers) RebuildOutlines(m_core);
}

void CLitCmdChangeSettings::MoveFlatShapes() {
    // Before KeepChanges the target has no sets at all, so this access depends on that call. An
    // offset that hasn't changed has been stripped and isn't found.
    if (!m_target.m_sets[0]->FindPropertyByName(u"PrimitiveOffset")) return;
    for (CLitActor* const actor :
         m_core.GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
        if (auto* const shape = dynamic_cast<CLitActorPrim*>(actor)) shape->RebuildGeometry();
}

void CLitCmdChangeSettings::UpdateDocument() {
    if (CLitUnitManager* const units = m_core.GetUnitManager()) {
        // Observers get a pointer, so a local copy is sent. The notice goes out even if the
        // command changes no unit.
        CLitUnit length = units->GetLengthUnit();
        units->Send(&CLitIObsUnit::OnUnitChanged, units, &length);
    }
    m_core.GetSceneManager()->RefreshUnitAnnotations();
    if (m_core.GetSelectionManager()) m_core.GetSelectionManager()->NotifyDisplayChanged();
    if (m_core.GetPaperOutputManager()) m_core.GetPaperOutputManager()->RefreshAll();
    // Comes before the renderers are refreshed, so that they are redrawn with the new opacity.
    LitUpdateGhostOpacity(*m_core.GetViewportManager());
    m_core.GetViewportManager()->RefreshRenderers();
}

LitSettingsStep::LitSettingsStep(CLitVornic& core)
    : m_core(core), m_settings(LitMake<CLitCmdChangeSettings>(core)) {
    CLitCommandManager& history = *core.GetCommandManager();
    // The last command done so far marks where the step begins. In an empty history it stays null,
    // and the destructor's search then goes back to the very beginning.
    if (history.GetDoneCount() > 0) m_former = history.GetHistory()[history.GetDoneCount() - 1];
    m_nUndoLimit = history.GetUndoLimit();
    // While the step is open, the history must not drop its oldest commands. If m_former were
    // dropped, the search for it would run past it and chain steps that were there before.
    history.SetUndoLimit(std::numeric_limits<std::uint32_t>::max());
}

LitSettingsStep::~LitSettingsStep() {
    CLitCommandManager& history = *m_core.GetCommandManager();
    // Without a difference no command is pushed, but those recorded meanwhile are still chained
    // below.
    if (m_settings->KeepChanges()) {
        // The settings themselves are already in force, so Apply isn't called; only the shapes
        // still have to take on a changed offset.
        m_settings->MoveFlatShapes();
        history.PushCommand(m_settings, false);
        // Some of them are also shown with the selection.
        m_core.GetPropertyManager()->RefreshSelection();
    }
    const auto& steps = history.GetHistory();
    const std::size_t end = history.GetDoneCount();
    // Goes back to the first command after m_former. With A as the former and A, B, C done, it
    // moves from 3 to 1, which is B.
    std::size_t first = end;
    while (first > 0 && steps[first - 1] != m_former)
        --first;
    // An earlier move of the camera is recorded when something else changes.
    while (first < end &&
           (steps[first]->KeepsRedo() || steps[first]->IsAside() || steps[first]->IsChained()))
        ++first;
    // The first one stays unchained, or it would hang on to the step before it. In the example
    // only C is chained. If nothing was recorded, first equals end and the loop doesn't run.
    for (std::size_t next = first + 1; next < end; ++next)
        steps[next]->SetChained(true);
    // Put back only after chaining, since trimming the history earlier would shift the positions
    // used above.
    history.SetUndoLimit(m_nUndoLimit);
}

LitFormerSettings::LitFormerSettings(CLitVornic& core)
    : m_settings(LitMake<CLitCmdChangeSettings>(core)) {}

// Defined here because the command's class is complete only in this file. Destroying the object
// without Restore leaves the changed settings in place.
LitFormerSettings::~LitFormerSettings() = default;

// KeepChanges makes the present settings the target, and Swap puts the former ones there for Apply
// to write. What was entered for the next save survives if the history text is unchanged. The
// command isn't pushed, so the user can't undo this.
void LitFormerSettings::Restore() {
    if (!m_settings->KeepChanges()) return;
    m_settings->IgnoreNextSaves();
    m_settings->Swap();
    m_settings->Apply();
}
