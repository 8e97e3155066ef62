#pragma once

#include "Products/trellaneControl/KavroPlayerControl.h"

#include <QPointer>
#include <QRect>
#include <QString>
#include <QWidget>

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>

class CLitCtrlFrame;

/// What the control knows of a host window. Callbacks stay when the player goes.
struct CLitCtrlInstance {
    struct Callback {
        vrkCallback m_pFunction = nullptr;
        void* m_pUserData = nullptr;
    };

    /// The host window, if it belongs to the same toolkit: its number changes when it was closed
    /// and is shown again.
    QPointer<QWidget> m_window;
    QPointer<CLitCtrlFrame> m_frame;
    QRect m_place;
    std::map<std::int32_t, Callback> m_callbacks;
    bool m_bUseGUID = false;
};

/// The players of the control by the host windows in which they stand. Lives on the thread of the
/// players.
class CLitCtrlInterface {
public:
    /// The number by which the window system knows the host window.
    using Host = std::uintptr_t;
    /// Gets whether the document was read.
    using Done = std::function<void(bool)>;

    /// Without settings the defaults. A host window that has a player keeps it as it is.
    /// @{
    bool CreateInstanceInClient(Host host, const std::optional<QString>& settings);
    bool CreateInstance(Host host, const QRect& place, const std::optional<QString>& settings);
    /// @}

    /// These return false when the host window has no player.
    /// @{
    bool DeleteInstance(Host host);
    bool MoveInstance(Host host, const QRect& place);
    bool ResizeInstance(Host host, const QSize& size);
    /// How much is redrawn: see `vrkRefreshScene`. False also without a viewport.
    bool RefreshInstance(Host host, int mode);
    /// Opens the document soon, or closes the present one; `done` is called once it has happened,
    /// or never will.
    bool OpenFile(Host host, const QString& path, Done done = {});
    bool SelectByName(Host host, const QString& text);
    /// @}

    bool RegisterCallback(Host host, std::int32_t event,
                          const CLitCtrlInstance::Callback& callback);
    /// False for a host window that was never named before.
    bool SetUseGUID(Host host, bool use);
    bool GetUseGUID(Host host);

    CLitCtrlFrame* FindFrame(Host host);
    CLitCtrlInstance::Callback FindCallback(Host host, std::int32_t event);
    bool HasLiveInstance() const;
    /// The next document gets a player of its own, while the user is offered to save the former
    /// one: neither it nor the host waits for the answer.
    void OpenInNewInstance(Host host, const QString& path);
    /// When the host ends: whoever has unsaved work in a player is offered to save it first.
    void DeleteInstances();
    /// When the thread of the players ends.
    void DeleteAll();

private:
    /// Null for a host window that was never named before.
    CLitCtrlInstance* Find(Host host);
    /// Makes it then.
    CLitCtrlInstance& FindOrAdd(Host host);
    /// By which the window system knows the host window now.
    Host GetPresentNumber(Host host);
    /// False, and the frame goes, when there is no such window.
    bool Place(CLitCtrlFrame& frame, Host host, const QRect& place);

    /// By each number that a host window was named by.
    std::map<Host, std::shared_ptr<CLitCtrlInstance>> m_instances;
};
