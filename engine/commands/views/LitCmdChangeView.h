#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/commands/views/LitRestingVisibility.h"
#include "engine/document/core/LitForwardRef.h"
#include "engine/views/LitChangesInView.h"
#include "engine/views/LitLeftChanges.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"

#include <QString>

#include <optional>

class CLitModifiable;
class CLitView;
class CLitViewport;
class CLitVornic;
enum class LitVornicMode : std::int32_t;

/// Shows a viewport's document as a saved view has it. In documents that aren't too large the
/// camera flies there, and objects fade and move to their places; whatever the user does meanwhile
/// finishes that at once.
///
/// Recorded, it takes down what the viewport showed before, so that it can be undone.
class CLitCmdChangeView : public CLitCommand {
public:
    explicit CLitCmdChangeView(CLitViewport* viewport);
    ~CLitCmdChangeView() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeView); }
    std::size_t GetMemoryUsage() const override;

    /// Null is ignored.
    void SetView(const LitForwardRef<CLitView>& view);
    CLitView* GetView() const { return m_target.m_view.get(); }
    /// Links to the next and the previous view will step from this one.
    void MakeCurrent();
    /// From then on views or the animation drive the document; an undo gives it back to whatever
    /// drove it before. Without a view nothing else changes.
    void SetMode(LitVornicMode mode) { m_target.m_mode = mode; }
    /// Where the camera is to stand in place of the view's own.
    void SetCamera(const CLitNavigator::View& camera) { m_target.m_camera = camera; }
    /// Of the inner changes of visibility.
    void SetNotifyVisibility(bool on) { m_bNotifyVisibility = on; }
    /// Everything is there at once.
    void SetSmooth(bool on) { m_bSmooth = on; }
    /// Of the view that was seen before.
    LitViewLeaving m_leaving;

    bool IsEdit() const override { return false; }
    bool IsLook() const override { return true; }
    bool Apply() override;
    bool Swap() override;
    void Capture() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    class Change;
    struct State {
        LitForwardRef<CLitView> m_view;
        /// From which links step afterwards; empty leaves that alone, unless it was taken down so.
        QString m_currentName;
        /// Empty leaves it alone.
        std::optional<LitVornicMode> m_mode;
        /// Taken down for an undo, with the document's current view and its time.
        bool m_bCaptured = false;
        LitForwardRef<CLitView> m_current;
        /// In animation mode: something else was seen, though maybe no ordinary view.
        bool m_bOverAnimation = false;
        /// In view mode: what the animation shows again.
        LitForwardRef<CLitView> m_animation;
        float m_fTime = 0;
        CLitViewManager::MissingContent m_missingContent;
        bool m_bStartView = false;
        /// Of the current view; none in one that is shown anew.
        LitChangesInView m_changes;
        /// The animation may have the camera elsewhere.
        std::optional<CLitNavigator::View> m_camera;
    };

    void Show(CLitVornic& core, const State& state) const;
    /// The steps that were made in view mode refer to the very view that it has put aside.
    void KeepAnimation(const CLitVornic& core);

    CLitViewport* m_pViewport; // not owned
    State m_target;
    State m_before;
    /// Who chooses the view with which the document was opened sees it as it was then.
    LitRestingVisibility m_endedLooks;
    bool m_bNotifyVisibility = true;
    bool m_bSmooth = true;
};
