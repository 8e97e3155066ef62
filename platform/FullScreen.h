#pragma once

class QWidget;

namespace platform {

/// Asks the window manager to begin or end full screen; QWidget::isFullScreen and the event of its
/// change tell when it has. The toolkit's own call takes it for done at once, and never hears when
/// the window manager has changed its mind by then.
void askForFullScreen(QWidget& window, bool on);

} // namespace platform
