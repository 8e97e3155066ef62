#pragma once

#include "engine/storage/package/LitVRKLoader.h"
#include "sgl/base/sglRef.h"

class CLitVornic;
class sglNode;

/// A geometry file whose geodes are registered with the document's object server as they are
/// needed, while threads decode those that follow: under the name of a source file, or without one
/// for the document's own geometry.
class LitGeometryFile {
public:
    LitGeometryFile(CLitVornic& core, const QString& path, const QString& sourceFile)
        : m_core(core), m_path(path), m_sourceFile(sourceFile) {}

    /// Lets the threads begin before anything is needed; with identifiers, for these alone.
    void Begin(const CLitVRKLoader::Identifiers* wanted = nullptr);
    /// Registers the geodes that come next; false when there are no more.
    bool ReadMore();
    /// Registers the rest, if the reading has begun. False when nothing could be read; a damaged
    /// file leaves its mark on the IO manager.
    bool End();
    /// Rights and signature, as the file has them.
    const LitDocumentRecord& GetRecord() const { return m_loader.m_record; }

private:
    CLitVornic& m_core;
    const QString m_path;
    const QString m_sourceFile;
    CLitVRKLoader m_loader;
    bool m_bBegun = false;
};

/// The whole file, or the wanted geodes, at once.
bool LitReadGeometryFile(CLitVornic& core, const QString& path, const QString& sourceFile,
                         const CLitVRKLoader::Identifiers* wanted = nullptr);

/// Gives the textures of geometry from this file the paths of the pictures beside it, or in its
/// package, whatever is called the same elsewhere.
void LitFindTextures(CLitVornic& core, const QString& path, sglNode& geometry);

/// For another actor with the same geometry: actors have nodes of their own and share the arrays.
sglRef<sglGeode> LitCopyGeode(sglGeode& geode);
