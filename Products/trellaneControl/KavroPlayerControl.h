#pragma once

/* The player in a window of any program: one player a host window, which names it in every call.
 *
 * The host window is given by its X window id, texts are wide (UTF-32) and end with a zero, places
 * and sizes are pixels of the host window. Every function returns true for success.
 *
 * A host without a Qt application gets a thread on which all players live: its callbacks come on
 * that thread, and may call these functions. The first player must be created by the thread that
 * ends the process (commonly the main thread), and host windows must have reached the X server
 * (XSync) when they are named. In a host with a Qt application everything happens on the thread of
 * that application, which is the one to call from.
 */

#include <stdbool.h>
#include <stdint.h>
#include <wchar.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Which notification a callback is for, and its text. Where no name is told there is no call. */
enum vrkEvent {
    VRK_LINK_ACTIVATED = 0,         /* the link; true when the host has dealt with it */
    VRK_SHOWN = 1,                  /* the first of the objects that are now visible */
    VRK_HIDDEN = 2,                 /* the first of the objects that are now hidden */
    VRK_GHOSTED = 3,                /* the first of the objects that are now transparent */
    VRK_REMOVED_FROM_SELECTION = 5, /* the first of the objects that left the selection */
    VRK_HIGHLIGHTED = 6,            /* the object under the pointer */
    VRK_HIGHLIGHT_LOST = 7,         /* the object that the pointer left */
    VRK_FOCUS = 8,                  /* "gain" or "loose": the keyboard, of the 3D view */
    VRK_NOT_OPENED = 9              /* none: the document can't be opened, and no other is open */
};

/* The text is valid during the call only. */
typedef bool (*vrkCallback)(const wchar_t* text, void* userData);

/* Fills the host window with a player. The settings are a file, or null for the defaults. A window
 * that has a player keeps it as it is. */
bool vrkCreateGUI(uintptr_t host, const wchar_t* settings);
/* The edges of the player in the host window; an empty rectangle stands for 0, 0, 800, 600. */
bool vrkCreateGUIRect(uintptr_t host, int32_t left, int32_t top, int32_t right, int32_t bottom,
                      const wchar_t* settings);
/* Before the host destroys its window. The callbacks stay, for the window's next player. Whoever
 * has unsaved work in this one is offered to save it: the call doesn't wait for the answer, but the
 * process only ends after it. So do players that are left when the host ends, unless the host is a
 * program of the same toolkit: there such work is kept in a file beside the document. Nobody is
 * asked where nobody has clicked or typed. */
bool vrkDeleteGUI(uintptr_t host);

bool vrkMoveWindow(uintptr_t host, int32_t left, int32_t top, int32_t right, int32_t bottom);
bool vrkResize(uintptr_t host, int32_t width, int32_t height);
/* Paints the player's window, then draws anew: 0 every viewport, 1 the current one, 2 that one in
 * high quality, others nothing more. */
bool vrkRefreshScene(uintptr_t host, int32_t mode);

/* Opens a document; null or an empty text closes the one that is open. Whoever has unsaved work in
 * that one is offered to save it meanwhile, as by vrkDeleteGUI. */
bool vrkSetFileName(uintptr_t host, const wchar_t* path);
/* Selects the object of that name, or by its identity once `vrkSetUseGUID` says so. */
bool vrkSetSelection(uintptr_t host, const wchar_t* selection);
/* After the player is created. */
bool vrkSetUseGUID(uintptr_t host, bool useGUID);

/* At any time, also before the player is created. A second callback replaces the first. */
bool vrkRegisterCallback(uintptr_t host, int32_t event, vrkCallback callback, void* userData);

#ifdef __cplusplus
}
#endif
