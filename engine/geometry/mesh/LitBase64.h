#pragma once

#include "Fennix/services/LitDigest.h"

#include <cstddef>

/// Vertex and index arrays as text, the way drawables store them in documents.

/// Appends the text of `count` bytes; nothing for null.
inline void Base64Encode(const void* bytes, std::size_t count, QString& text) {
    if (bytes)
        text += EncodeBase64String(
            QByteArray::fromRawData(static_cast<const char*>(bytes), qsizetype(count)));
}

/// The bytes up to the first fill character; empty for a text of fewer than four characters.
inline QByteArray Base64Decode(const QString& text) {
    return text.size() < 4 ? QByteArray() : DecodeBase64String(text.left(text.indexOf(u'=')));
}
