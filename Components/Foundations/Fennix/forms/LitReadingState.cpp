#include "Fennix/forms/LitReadingState.h"

#include "Fennix/forms/LitXml.h"

#include <algorithm>

double& LoadingDocumentVersion() {
    static double version = -1;
    return version;
}

std::uint8_t ParseByte(const char* text) {
    const std::int32_t number = std::min(ParseInteger(text), 255);
    return std::uint8_t(LoadingDocumentVersion() >= 0 ? number : std::max(number, 0));
}

LitPaperExtents& LitPaperExtents::Current() {
    static LitPaperExtents extents;
    return extents;
}
