#pragma once

#include <QString>

#include <zip.h>

/// Where a new archive is written: a file that isn't there yet. Unlike the library's own it writes
/// in large pieces and lets the disk begin at once. Whoever asked for it removes it after a
/// failure.
zip_source_t* MakeArchiveFile(const QString& path);
