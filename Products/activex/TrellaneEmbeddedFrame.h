#pragma once

#include "gui/player/LitPWEmbedFrameWnd.h"

class CtrellaneEmbeddedCtrl;

/// The player's frame as the window of a control, which says what bars it has and hears of every
/// new document core.
class CtrellaneEmbeddedFrame : public CLitPWEmbedFrameWnd {
public:
    explicit CtrellaneEmbeddedFrame(CtrellaneEmbeddedCtrl& control) : m_pControl(&control) {}
    ~CtrellaneEmbeddedFrame() override;

    void Create() override;
    void OnDocumentSaved(const QString& path) override;
    std::optional<bool> SaveInHost() override;
    /// The control goes on without the frame.
    void ReleaseControl() { m_pControl = nullptr; }

    /// These open the document now, unless the one that is shown is still needed.
    /// @{
    void OpenDocumentNow(const QString& path);
    void FollowLinkNow(const QString& path, bool byUser);
    /// @}
    using CLitPWFrameWnd::ForgetWaitingDocument;
    using CLitPWFrameWnd::HasUnsavedChanges;
    using CLitPWFrameWnd::HasUnsavedWork;
    using CLitPWFrameWnd::PrepareNewDocument;
    using CLitPWFrameWnd::ReadIntoDocument;
    using CLitPWFrameWnd::UpdateAfterLoad;

protected:
    int GetAccelerators() const override { return 150; }
    void ResetBarFlags() override;
    void OnBarShown(int command, bool visible) override;
    LitRef<CLitVornic> MakeVornic() override;
    void ReleaseVornic() override;
    void OnVornicReady() override;
    void OnVornicReturned() override;
    LitRef<CLitSceneManager> CreateSceneManager() override;
    void OnDocumentOpened() override;
    void OnOpeningEnded(bool isRead) override;
    /// A container that the user closes asks with this event whether it may, and then takes the
    /// window away.
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    /// Null once the control has another frame, or none.
    CtrellaneEmbeddedCtrl* m_pControl;
};
