#include "gui/player/LitOGLWnd.h"

// Commands that save and print the document.

void CLitOGLWnd::AddFileCommands() {}
