#pragma once

#include "gui/player/LitOGLWnd.h"

/// The 3D view of the control: tells the host when it gets the keyboard and when it loses it.
class CLitCtrlWnd : public CLitOGLWnd {
public:
    using CLitOGLWnd::CLitOGLWnd;

protected:
    void OnFocusChanged(bool gained) override;
};
