#pragma once

#include "engine/commands/LitCommand.h"
#include "engine/document/LitForwardRef.h"

class CLitCamera;
class CLitPropertyMap;
class CLitView;
class CLitViewport;
class CLitViewportManager;
class CLitVornic;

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

    /// Null is ignored.
    void SetView(const LitForwardRef<CLitView>& view);
    CLitView* GetView() const { return m_view.get(); }
    /// Of the inner changes of visibility.
    void SetNotifyVisibility(bool on) { m_bNotifyVisibility = on; }
    /// Everything is there at once.
    void SetSmooth(bool on) { m_bSmooth = on; }

    bool Apply() override;
    bool Swap() override;
    void Capture() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    class Change;

    // Neither owned; the manager lists the viewport.
    CLitViewport* m_pViewport;
    LitForwardRef<CLitView> m_view;
    LitForwardRef<CLitView> m_previousView;
    bool m_bNotifyVisibility = true;
    bool m_bSmooth = true;
};
