#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/viewport/LitMouse.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QString>

#include <optional>

class CLitActor;
class CLitCurve;
class CLitDC;
class CLitSelection;
class CLitViewport;

/// Object under the mouse. The handlers of a tool add to it one after the other.
struct LitPick {
    LitMouse m_mouse;
    CLitViewport& m_viewport;
    CLitDC& m_dc;
    /// Of the scene, under the pixel; empty where nothing is to be seen.
    std::optional<sglVec3f> m_worldPoint{};
    /// Null over empty space.
    CLitActor* m_pActor = nullptr;
    /// Where the tool is to measure: on the actor, or where something has caught the pointer. Of an
    /// axis it is the origin, of a filled area the nearest point of its line.
    sglVec3f m_point{};
    /// Surface, normal and triangle of the actor under the pointer, in the world.
    CLitIntersectResult m_hit{};
    /// The surface point and the nearest vertex as the actor's geometry has them. Far from the
    /// origin, coordinates of the world are coarser. Empty for what isn't of the geometry.
    std::optional<sglVec3f> m_ownPoint{}, m_ownVertex{};
    /// The nearest vertex is a corner of a cut face, not one of the actor's own.
    bool m_bVertexOfCut = false;
    /// A recognised line or arc of the actor, in the actor's coordinates; null when none is near.
    LitForwardRef<CLitCurve> m_curve{};
};

/// Base of the interactive tools, which have the mouse in the 3D view for a while: to place a
/// label, to measure, to cut. The query manager runs them.
///
/// A click, or the mouse moving over the view, goes from handler to handler in the order in which
/// they stand here. Clicks end with the first that answers true, moves with the first that answers
/// an object to be shown as what a click would make.
class CLitQuery : public CLitObject {
public:
    using Preview = LitRef<CLitObject>;

    std::size_t GetObjectSize() const override { return sizeof(CLitQuery); }

    /// Prompt for the next step.
    QString m_strPrompt;
    /// The tool sets it when the user has completed something.
    bool m_bStepDone = false;
    /// After so many completions the tool ends; never when negative.
    std::int32_t m_nRepeatCount = 1;
    void SetRepeatCount(std::int32_t count) { m_nRepeatCount = count; }
    /// Milliseconds between calls of OnTimer; 0 for none.
    std::int32_t m_nTimerPeriod = 0;

    /// Back to its first step.
    virtual void Reset() {}
    /// Back by one step. False at the first one.
    virtual bool StepBack() { return false; }
    virtual void ShowPreview(CLitObject& /*preview*/, CLitDC& /*dc*/) {}
    virtual bool OnTimer(CLitDC& /*dc*/) { return false; }

    /// These keep the picking from being done at all when they answer true.
    /// @{
    virtual bool OnMouseMove(const LitMouse& /*mouse*/, CLitDC& /*dc*/) { return false; }
    virtual bool OnButtonDown(const LitMouse& /*mouse*/, CLitDC& /*dc*/) { return false; }
    /// @}
    virtual void OnButtonUp(const LitMouse& /*mouse*/, CLitDC& /*dc*/) {}

    /// With the pixel alone.
    /// @{
    virtual bool OnClick(const LitPick& /*pick*/) { return false; }
    virtual Preview OnHover(const LitPick& /*pick*/) { return {}; }
    /// @}
    /// With a point of the scene.
    /// @{
    virtual bool OnClickWorldPoint(const LitPick& /*pick*/) { return false; }
    virtual Preview OnHoverWorldPoint(const LitPick& /*pick*/) { return {}; }
    /// @}
    /// With an actor and where it was hit.
    /// @{
    virtual bool OnClickSurface(const LitPick& /*pick*/) { return false; }
    virtual Preview OnHoverSurface(const LitPick& /*pick*/) { return {}; }
    virtual bool OnClickAxis(const LitPick& /*pick*/) { return false; }
    virtual Preview OnHoverAxis(const LitPick& /*pick*/) { return {}; }
    /// @}
    /// Of the actor, or of objects that are chosen in a panel.
    /// @{
    virtual bool OnClickSelection(CLitSelection& /*objects*/, CLitDC& /*dc*/) { return false; }
    virtual Preview OnHoverSelection(CLitSelection& /*objects*/, CLitDC& /*dc*/) { return {}; }
    virtual bool OnSelectionLost(CLitSelection& /*lost*/, CLitSelection& /*present*/,
                                 CLitDC& /*dc*/) {
        return false;
    }
    /// @}
    /// With a line or an arc of the actor.
    /// @{
    virtual bool OnClickDrawable(const LitPick& /*pick*/) { return false; }
    virtual Preview OnHoverDrawable(const LitPick& /*pick*/) { return {}; }
    /// @}
    /// Whatever there is.
    /// @{
    virtual void OnClickOther(const LitPick& /*pick*/) {}
    virtual Preview OnHoverOther(const LitPick& /*pick*/) { return {}; }
    /// @}

    /// Clicks select objects as ever, instead of going to the tool.
    virtual bool LeavesClicksToSelection() const { return false; }
    /// False saves the search for a curve, which first has to recognise the actor's edges.
    virtual bool WantsCurve(const LitMouse& /*mouse*/) const { return true; }
    /// True when the tool has set the cursor itself.
    virtual bool SetCursor() { return false; }
    /// What lights up while there is no preview, with the mouse over `picked`.
    virtual CLitActor* GetHighlightedActor(CLitActor* picked) const { return picked; }
    /// The curves of that actor light up, too.
    virtual bool UsesPreviewHighlight() const { return false; }
    /// The End key, or a click of the right button: that was all.
    virtual void OnEndKey() {}
};
