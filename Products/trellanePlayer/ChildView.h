#pragma once

#include "gui/player/LitOGLWnd.h"

/// The 3D view of the player program.
class CChildView : public CLitOGLWnd {
public:
    using CLitOGLWnd::CLitOGLWnd;
};
