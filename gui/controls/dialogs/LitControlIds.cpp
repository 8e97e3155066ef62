/*
 * Numbers the controls of a window through their object names and lets one control follow the
 * state of another. Since the number is the name, Qt's own search by name finds a control.
 */
#include "gui/controls/dialogs/LitControlIds.h"

#include "platform/Texts.h"

#include <QEvent>

namespace {

/// Lower numbers are shared by controls and by messages that have nothing to do with them.
constexpr int FIRST_COMMAND_ID = 0x8000;
constexpr int TOOL_TIP_LINE = 1;

class ControlFollower : public QObject {
public:
    explicit ControlFollower(QWidget& follower) : QObject(&follower), m_follower(follower) {}

    bool eventFilter(QObject* control, QEvent* event) override {
        // HideToParent and ShowToParent tell of the control itself being hidden or shown. Plain
        // hide events also come when the whole window closes, and would leave the follower hidden
        // on its own account.
        if (event->type() == QEvent::EnabledChange)
            m_follower.setEnabled(static_cast<QWidget*>(control)->isEnabled());
        else if (event->type() == QEvent::HideToParent || event->type() == QEvent::ShowToParent)
            m_follower.setHidden(event->type() == QEvent::HideToParent);
        return false;
    }

private:
    QWidget& m_follower;
};

} // namespace

void SetControlId(QWidget& control, int id) {
    control.setObjectName(QString::number(id));
    if (id >= FIRST_COMMAND_ID) control.setToolTip(platform::textLine(id, TOOL_TIP_LINE));
}

int GetControlId(const QWidget& control) { return control.objectName().toInt(); }

void EnableControlsExcept(const QWidget& window, bool enable, const std::set<int>& except) {
    // The search goes through all levels. Names that are not numbers read as 0, so unnumbered
    // children keep their state.
    for (QWidget* const control : window.findChildren<QWidget*>())
        if (const int id = GetControlId(*control); id && !except.contains(id))
            control->setEnabled(enable);
}

void FollowControl(QWidget& follower, QWidget& control) {
    follower.setEnabled(control.isEnabled());
    // The filter is a child of the follower and goes with it; Qt then drops it from the control.
    control.installEventFilter(new ControlFollower(follower));
}
