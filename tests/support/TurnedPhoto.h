#pragma once

#include <QFile>

/// Adds to a JPEG file the camera's note that it is to be turned by a quarter, clockwise.
inline void NoteQuarterTurn(const QString& path) {
    constexpr QByteArrayView notes("\xFF\xE1\0\x22"
                                   "Exif\0\0MM\0\x2A\0\0\0\x08\0\1"
                                   "\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0",
                                   36);
    QFile file(path);
    file.open(QFile::ReadWrite);
    const QByteArray photo = file.readAll().insert(2, notes);
    file.seek(0);
    file.write(photo);
}
