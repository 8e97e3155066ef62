#pragma once

#include "platform/WindowHold.h"

#include <QPointer>
#include <QSize>

#include <optional>

class QEvent;
class QFont;
class QWidget;

/// Makes a stretch of work on the user-interface thread behave like a modal dialog: while it lets
/// the event loop run, the program's windows take no keys, no mouse, no drops and don't close.
/// Dialogs that open meanwhile work as ever.
class CLitDialogHelper {
public:
    CLitDialogHelper() = default;
    /// Ends what was begun.
    ~CLitDialogHelper();
    CLitDialogHelper(const CLitDialogHelper&) = delete;
    CLitDialogHelper& operator=(const CLitDialogHelper&) = delete;

    /// Returns the owner: the given window, else the active one.
    QWidget* BeginModal(QWidget* window = nullptr);
    /// Hides the window that stood for the work, if there is one; when it was the active one, the
    /// owner is again.
    void EndModal(QWidget* modalWindow = nullptr);

    /// Whether any such stretch of work goes on.
    static bool IsInputBlocked();
    /// Whether the user pressed Escape since the outermost one began.
    static bool WasEscapePressed();

    /// Sizes of dialogs are given in quarters of a character's mean width and eighths of its
    /// height.
    static QSize DialogUnitsToPixels(const QFont& font, const QSize& units);

private:
    QPointer<QWidget> m_pOwner;
    bool m_bModal = false;
    std::optional<platform::WindowHold> m_hold;
};
