#include "Fennix/forms/LitReadingState.h"

double& LoadingDocumentVersion() {
    static double version = -1;
    return version;
}

LitPaperExtents& LitPaperExtents::Current() {
    static LitPaperExtents extents;
    return extents;
}
