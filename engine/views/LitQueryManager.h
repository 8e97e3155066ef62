#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/selection/LitIObsSelection.h"
#include "engine/selection/LitQuery.h"
#include "engine/views/LitIObsQueries.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"

class CLitCommand;

/// Runs the interactive tools of a document, one at a time: gives them the input of the viewport in
/// which the user works, finds out what lies under the mouse, shows what a click would make, and
/// ends them when they are done.
class CLitQueryManager : public CLitDispatcher<CLitIObsQueries>,
                         public CLitManager,
                         public CLitIObsSelection,
                         public CLitVornicHandler {
public:
    ~CLitQueryManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitQueryManager); }

    /// Null when none is at work.
    CLitQuery* GetActiveQuery() const { return m_query.get(); }
    /// One of the interactive tools is at work.
    bool HasActiveQuery() const { return m_query != nullptr; }
    /// Ends the tool at work. False for null.
    bool PushQuery(const LitForwardRef<CLitQuery>& query);
    void EndActiveQuery();
    /// The tool is reset, too.
    void EndAllQueries();
    /// Takes back the last click of what the tool at work hasn't finished yet, or else the tool.
    /// False when there is none, or when something else was done since it began.
    bool StepBack();

    /// What the user aims at with a tool or the pen stands still until that is put away.
    /// @{
    void HoldPlayback();
    void ReleasePlayback();
    /// The animation was stopped, played or taken to another time: it doesn't go on by itself.
    void LeavePlayback() { m_bHoldsPlayback = false; }
    /// @}

    /// Gives what a tool has made the document's style, on demand without setting keys for it.
    void ApplyCurrentStyle(CLitModifiable* object, bool suppressKeys, std::int32_t option = 0);

    /// What the tool at work would take, while the viewport draws it as such; else null.
    CLitActor* GetHighlightedActor() const { return m_pHighlighted; }
    /// The actor whose surface is to be seen there; null when none is.
    static CLitActor* FindActorAt(CLitViewport& viewport, const QPoint& pixel);

    void OnLButtonDown(const LitMouse& mouse);
    void OnLButtonUp(const LitMouse& mouse);
    void OnMouseMove(const LitMouse& mouse);
    void OnKeyDown(int key);
    void OnKeyUp(int key);
    void OnTimer(int timer);
    void UpdateCursor();
    /// Leaves the cursor alone.
    bool m_bKeepCursor = false;

    void OnObjectsSelected(CLitObject* sender, CLitSelection* objects) override;
    void OnObjectsDeselected(CLitObject* sender, CLitSelection* objects) override;
    void OnHighlightGained(CLitObject* sender, CLitModifiable* object) override;

private:
    /// The viewport and the tool that get input now.
    CLitViewport* GetWorkingViewport() const;
    void FindWorldPoint(LitPick& pick, bool hover);
    void Snap(LitPick& pick) const;
    void Click(LitPick& pick);
    CLitQuery::Preview Hover(LitPick& pick);
    void ShowPreview(CLitViewport& viewport, const CLitQuery::Preview& preview);
    void ShowHighlight(CLitViewport& viewport, CLitActor& actor);
    void ErasePreview();
    void AfterStep();
    void ShowPrompt() const;
    void LetGo();
    const CLitCommand* GetNewestStep() const;

    LitRef<CLitQuery> m_query;
    /// The newest one when the tool began. Only compared: it may be gone.
    const CLitCommand* m_pStepBefore = nullptr;
    bool m_bPreviewShown = false;
    CLitActor* m_pHighlighted = nullptr;
    bool m_bHoldsPlayback = false;
    // Where the last move over something has hit it: points beside it lie as deep.
    std::optional<sglVec3f> m_rememberedHit;
};
