/*
 * Reports gained or lost focus through the frame's Fire, if that is a CLitCtrlFrame.
 */
#include "Products/trellaneControl/LitCtrlWnd.h"

#include "Products/trellaneControl/LitCtrlFrame.h"

void CLitCtrlWnd::OnFocusChanged(bool gained) {
    if (auto* const frame = dynamic_cast<CLitCtrlFrame*>(GetFrame()))
        frame->Fire(VRK_FOCUS, gained ? QStringLiteral("gain") : QStringLiteral("loose"));
}
