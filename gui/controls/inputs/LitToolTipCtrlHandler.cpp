#include "gui/controls/inputs/LitToolTipCtrlHandler.h"

#include <QCursor>
#include <QToolTip>

#include <utility>

namespace {

constexpr QPoint TRACK_TIP_FROM_POINTER(5, -25);
/// The toolkit places a tip this far from the point that it is given.
constexpr QPoint TRACK_TIP_SHIFT(2, 16);
constexpr int TRACK_TIP_TIME = 32767; // ms

} // namespace

void CLitToolTipCtrlHandler::ShowTrackToolTip(QWidget& owner) {
    m_bShown = true;
    QToolTip::showText(GetTrackToolTipPos() - TRACK_TIP_SHIFT, GetTrackToolTipLabel(), &owner, {},
                       TRACK_TIP_TIME);
}

void CLitToolTipCtrlHandler::HideTrackToolTip() {
    if (std::exchange(m_bShown, false)) QToolTip::hideText();
}

QPoint CLitToolTipCtrlHandler::GetTrackToolTipPos() const {
    return QCursor::pos() + TRACK_TIP_FROM_POINTER;
}
