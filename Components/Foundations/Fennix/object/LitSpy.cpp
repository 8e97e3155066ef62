/*
 * Creates the one process-wide dispatcher on first use and returns it thereafter.
 */
#include "Fennix/object/LitSpy.h"

CLitSpy& CLitSpy::Instance() {
    static CLitSpy spy;
    return spy;
}
