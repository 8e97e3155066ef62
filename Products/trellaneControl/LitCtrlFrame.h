#pragma once

#include "engine/selection/LitIObsSelection.h"
#include "engine/viewport/LitIObsViewportManager.h"
#include "engine/views/LitIObsLinkManager.h"
#include "gui/player/LitPWEmbedFrameWnd.h"
#include "gui/player/LitPWProperties.h"
#include "Products/trellaneControl/LitCtrlInterface.h"

#include <vector>

/// The player in one host window: turns what happens in the document into the host's callbacks.
class CLitCtrlFrame : public CLitPWEmbedFrameWnd,
                      public CLitIObsSelection,
                      public CLitIObsLinkManager,
                      public CLitIObsViewportManager {
public:
    CLitCtrlFrame(CLitCtrlInterface& registry, CLitCtrlInterface::Host host);
    ~CLitCtrlFrame() override;

    /// Before the frame is created. A file, or the text itself; an empty one leaves the defaults.
    void LoadSettings(const QString& pathOrText);
    void Create() override;

    /// Called when the next file was read, or the document closed. False when that failed, and when
    /// the frame goes before.
    void AddDoneHandler(CLitCtrlInterface::Done done) { m_done.push_back(std::move(done)); }

    /// Has the bars of this frame, which is about to go, and tells whoever waits for its next file.
    void TakeOver(CLitCtrlFrame& former);

    /// Calls the host; false when it has no callback for the event, or hasn't dealt with it.
    bool Fire(std::int32_t event, const QString& text);

    void OnLinkActivated(CLitObject* sender, const CLitLink& link) override;
    void OnVisibilityModeChanged(CLitObject* sender, std::int32_t mode,
                                 const std::vector<CLitActor*>& actors) override;
    void OnObjectsDeselected(CLitObject* sender, CLitSelection* objects) override;
    void OnHighlightGained(CLitObject* sender, CLitModifiable* object) override;
    void OnHighlightLost(CLitObject* sender, CLitModifiable* object) override;

protected:
    void ResetBarFlags() override;
    void CreateVornic() override;
    CLitOGLWnd* CreateView() override;
    void OnWorkReplaced() override;
    void OnOpeningEnded(bool isRead) override;

private:
    /// Listens to the core's managers, or no longer.
    void Observe(CLitVornic& core, bool on);
    void FireHighlight(std::int32_t event, CLitModifiable* object);
    void ShowBars();
    void CallDoneHandlers(bool isRead);

    CLitCtrlInterface& m_registry;
    const CLitCtrlInterface::Host m_host;
    LitValue<CLitPWProperties> m_settings;
    std::vector<CLitCtrlInterface::Done> m_done;
};
