/* Shows documents side by side in windows of its own:
 *
 *     hostWindow LIBRARY DOCUMENT...
 *
 * Prints what the players tell ("2: 6 Bolt" is event 6 of the second), and takes commands from the
 * standard input, answering each with "= 1" for success or "= 0":
 *
 *     create 2 [SETTINGS]      create the player of the second window, to fill it
 *     place 2 10 20 110 220    create it with these edges
 *     open 2 [DOCUMENT]        select 2 NAME      guid 2 1      refresh 2 0
 *     move 2 0 0 300 200       resize 2 300 200   delete 2      quit
 *     destroy 2                the window, whatever is in it
 *     leave                    end at once, without deleting the players
 *     exit                     end so when a player next tells something, on its thread
 */

#include "Products/trellaneControl/KavroPlayerControl.h"

#include <dlfcn.h>
#include <locale.h>
#include <poll.h>
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

enum { WIDTH = 1000, HEIGHT = 600, BORDER = 20, MAXIMUM_PLAYERS = 8, LINE_LENGTH = 4096 };

/* The functions of the library, under their own names. */
#define FUNCTIONS(each)                                                                            \
    each(vrkCreateGUI) each(vrkCreateGUIRect) each(vrkDeleteGUI) each(vrkMoveWindow)               \
        each(vrkRefreshScene) each(vrkRegisterCallback) each(vrkResize) each(vrkSetFileName)       \
            each(vrkSetSelection) each(vrkSetUseGUID)
#define DECLARE(name) __typeof__(&name) name;
#define LOAD(name) player.name = (__typeof__(player.name))dlsym(library, #name);

static struct { FUNCTIONS(DECLARE) } player;

static Display* display;
static Window hosts[MAXIMUM_PLAYERS];
static int count;
static bool leaves, exits;

/* Comes on the thread of the players. */
static bool onEvent(const wchar_t* text, void* data) {
    const int code = (int)(intptr_t)data;
    printf("%d: %d %ls\n", code / 100, code % 100, text);
    fflush(stdout);
    if (exits) exit(0);
    return false;
}

static void registerCallbacks(int number) {
    for (int event = VRK_LINK_ACTIVATED; event <= VRK_NOT_OPENED; ++event)
        player.vrkRegisterCallback(hosts[number - 1], event, onEvent,
                                   (void*)(intptr_t)(number * 100 + event));
}

/* One beside the other, with a border that stays the host's. */
static void layOut(int width, int height) {
    for (int i = 0; i < count; ++i) {
        const int left = BORDER + i * (width - BORDER) / count;
        const int right = (i + 1) * (width - BORDER) / count;
        if (right - left < 1 || height <= 2 * BORDER) continue;
        XMoveResizeWindow(display, hosts[i], left, BORDER, (unsigned)(right - left),
                          (unsigned)(height - 2 * BORDER));
        player.vrkMoveWindow(hosts[i], 0, 0, right - left, height - 2 * BORDER);
    }
}

/* On a thread that ends with it; the players stay. */
static void* showDocuments(void* paths) {
    for (int i = 0; i < count; ++i) {
        registerCallbacks(i + 1);
        if (!player.vrkCreateGUI(hosts[i], NULL)) return NULL;
        wchar_t path[LINE_LENGTH];
        if (mbstowcs(path, ((char**)paths)[i], LINE_LENGTH) != (size_t)-1)
            player.vrkSetFileName(hosts[i], path);
    }
    return paths;
}

/* False for "quit" and "leave". */
static bool run(const char* line) {
    char name[16] = "";
    int number = 0, rest = 0, values[4] = {0};
    if (sscanf(line, "%15s %d %n", name, &number, &rest) < 2 || number < 1 || number > count) {
        leaves = !strcmp(name, "leave");
        exits = !strcmp(name, "exit");
        return !leaves && strcmp(name, "quit") != 0;
    }
    wchar_t text[LINE_LENGTH];
    if (mbstowcs(text, line + rest, LINE_LENGTH) == (size_t)-1) return true;
    sscanf(line + rest, "%d %d %d %d", &values[0], &values[1], &values[2], &values[3]);

    const Window host = hosts[number - 1];
    bool done = false;
    if (!strcmp(name, "create"))
        done = player.vrkCreateGUI(host, *text ? text : NULL);
    else if (!strcmp(name, "place"))
        done = player.vrkCreateGUIRect(host, values[0], values[1], values[2], values[3], NULL);
    else if (!strcmp(name, "open"))
        done = player.vrkSetFileName(host, text);
    else if (!strcmp(name, "select"))
        done = player.vrkSetSelection(host, text);
    else if (!strcmp(name, "guid"))
        done = player.vrkSetUseGUID(host, values[0]);
    else if (!strcmp(name, "refresh"))
        done = player.vrkRefreshScene(host, values[0]);
    else if (!strcmp(name, "move"))
        done = player.vrkMoveWindow(host, values[0], values[1], values[2], values[3]);
    else if (!strcmp(name, "resize"))
        done = player.vrkResize(host, values[0], values[1]);
    else if (!strcmp(name, "delete"))
        done = player.vrkDeleteGUI(host);
    else if (!strcmp(name, "destroy"))
        done = XDestroyWindow(display, host) && XSync(display, False);
    printf("= %d\n", done);
    fflush(stdout);
    return true;
}

/* Runs the lines that have come; false at "quit" and at the end of the input. */
static bool readCommands(void) {
    static char buffer[LINE_LENGTH];
    static size_t length;
    const ssize_t more = read(STDIN_FILENO, buffer + length, sizeof buffer - 1 - length);
    if (more <= 0) return false;
    length += (size_t)more;
    buffer[length] = 0;
    for (char* end; (end = strchr(buffer, '\n'));) {
        *end = 0;
        if (!run(buffer)) return false;
        length -= (size_t)(end + 1 - buffer);
        memmove(buffer, end + 1, length + 1);
    }
    return true;
}

/* False when the user closes the window. */
static bool handleEvents(Atom close) {
    while (XPending(display)) {
        XEvent event;
        XNextEvent(display, &event);
        if (event.type == ClientMessage && (Atom)event.xclient.data.l[0] == close) return false;
        if (event.type == ConfigureNotify) layOut(event.xconfigure.width, event.xconfigure.height);
        if (event.type == KeyPress) {
            printf("host: key %lu\n", XLookupKeysym(&event.xkey, 0));
            fflush(stdout);
        }
    }
    return true;
}

int main(int argc, char** argv) {
    if (argc < 3 || argc - 2 > MAXIMUM_PLAYERS) {
        fprintf(stderr, "Usage: %s LIBRARY DOCUMENT...\n", argv[0]);
        return 2;
    }
    setlocale(LC_ALL, "");
    void* const library = dlopen(argv[1], RTLD_NOW);
    display = XOpenDisplay(NULL);
    if (!library || !display) {
        fprintf(stderr, "%s\n", library ? "No display" : dlerror());
        return 1;
    }
    FUNCTIONS(LOAD)

    const Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, WIDTH,
                                              HEIGHT, 0, 0, 0xc0d0e0);
    XStoreName(display, window, "Players in a window");
    XSelectInput(display, window, KeyPressMask | StructureNotifyMask);
    Atom close = XInternAtom(display, "WM_DELETE_WINDOW", False);
    XSetWMProtocols(display, window, &close, 1);
    count = argc - 2;
    for (int i = 0; i < count; ++i)
        hosts[i] = XCreateSimpleWindow(display, window, 0, 0, 100, 100, 0, 0, 0xffffff);
    layOut(WIDTH, HEIGHT);
    XMapSubwindows(display, window);
    XMapWindow(display, window);
    /* The players have a connection of their own: the windows must be there before. */
    XSync(display, False);

    pthread_t thread;
    void* shown = NULL;
    if (pthread_create(&thread, NULL, showDocuments, argv + 2) || pthread_join(thread, &shown) ||
        !shown)
        return 1;

    struct pollfd inputs[] = {{ConnectionNumber(display), POLLIN, 0}, {STDIN_FILENO, POLLIN, 0}};
    bool goesOn = true;
    while (goesOn) {
        goesOn = handleEvents(close);
        XFlush(display);
        if (goesOn && poll(inputs, 2, -1) > 0 && inputs[1].revents) goesOn = readCommands();
    }
    for (int i = 0; i < count && !leaves; ++i)
        player.vrkDeleteGUI(hosts[i]);
    XCloseDisplay(display);
    return 0;
}
