#pragma once

#include "engine/storage/LitVRKLoader.h"
#include "sgl/sglRef.h"

class CLitVornic;

/// Reads the geodes of a geometry file, or the wanted ones alone, and registers them with the
/// document's object server under the file's name, or without one for the document's own geometry.
/// False when nothing could be read; a damaged file leaves its mark on the IO manager.
bool LitReadGeometryFile(CLitVornic& core, const QString& path, const QString& sourceFile,
                         const CLitVRKLoader::Identifiers* wanted = nullptr);

/// For another actor with the same geometry: actors have nodes of their own and share the arrays.
sglRef<sglGeode> LitCopyGeode(sglGeode& geode);
