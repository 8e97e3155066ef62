#pragma once

#include "engine/storage/geometryfile/LitWorkers.h"

#include <QString>

#include <zip.h>

/// A file as a source for an archive, deflated by several threads. With `isCompressed` it is only
/// wrapped: deflating it would cost time and gain nothing. Null when there is no such file; the
/// workers must outlive the archive.
zip_source_t* MakeDeflateSource(const QString& path, bool isCompressed, LitWorkers& workers);
