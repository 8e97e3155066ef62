#pragma once

#include <cstdint>

/// Format version of the document that is being read: 0 for one that doesn't say, -1 while none is.
/// Loaders set it and put the former value back.
double& LoadingDocumentVersion();

/// Numbers outside 0 to 255 count as the nearer end. In documents of some writers, though, -1 is
/// 255.
std::uint8_t ParseByte(const char* text);

/// Size of the current paper in millimetres, set by the paper output. Old documents hold lengths in
/// parts of it.
struct LitPaperExtents {
    float m_fHorizontal = 297;
    float m_fVertical = 210;

    static LitPaperExtents& Current();
};
