/*
 * Gives the player's C interface bodies that ignore their arguments and return false, the
 * interface's sign of failure, so that a program can link against these functions while no player
 * is created and no callback is kept.
 */
#include "Products/trellaneControl/KavroPlayerControl.h"

bool vrkCreateGUI(uintptr_t, const wchar_t*) { return false; }
bool vrkCreateGUIRect(uintptr_t, int32_t, int32_t, int32_t, int32_t, const wchar_t*) {
    return false;
}
bool vrkDeleteGUI(uintptr_t) { return false; }
bool vrkMoveWindow(uintptr_t, int32_t, int32_t, int32_t, int32_t) { return false; }
bool vrkRefreshScene(uintptr_t, int32_t) { return false; }
bool vrkRegisterCallback(uintptr_t, int32_t, vrkCallback, void*) { return false; }
bool vrkResize(uintptr_t, int32_t, int32_t) { return false; }
bool vrkSetFileName(uintptr_t, const wchar_t*) { return false; }
bool vrkSetSelection(uintptr_t, const wchar_t*) { return false; }
bool vrkSetUseGUID(uintptr_t, bool) { return false; }
