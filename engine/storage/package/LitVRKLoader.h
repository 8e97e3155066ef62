#pragma once

#include "engine/storage/io/LitDocumentRecord.h"
#include "Fennix/values/LitUnit.h"
#include "sgl/base/sglRef.h"

#include <QString>
#include <QStringList>

#include <functional>
#include <memory>
#include <unordered_set>
#include <vector>

class CLitDBRoot;
class sglGeode;
class sglNode;

/// Reads and writes geometry files (".vrkGeom"): the tree of a document's geodes with their meshes
/// and materials. One object serves one file: set what writing needs, or read what loading found.
class CLitVRKLoader {
public:
    CLitVRKLoader();
    ~CLitVRKLoader();

    /// How positions, normals and the like are written.
    enum Quantisation : std::uint8_t {
        LIT_QUANTISE_FLOAT = 97, ///< 32-bit floats
        LIT_QUANTISE_16 = 98,
        LIT_QUANTISE_8 = 99,
    };

    /// @name Writing
    /// @{
    void SetQuantisationBits(int bits);
    Quantisation m_eQuantisation = LIT_QUANTISE_16;
    /// Vertices that lie within about a step become one. Normals aren't written then.
    bool m_bReduceAccuracy = false;
    /// The step, in the unit of the document's lengths.
    double m_dAccuracy = 0.1;
    CLitUnit m_lengthUnit;
    bool m_bWriteNormals = true;
    /// Identifier of the document's file.
    QString m_fileIdent;
    /// Geodes that have a file of their own and stay out of this one; null for none.
    std::function<bool(const sglGeode&)> m_isStoredElsewhere;
    /// Parts are written as their geometry came, not as the document shows them.
    bool m_bOwnLooks = false;
    /// Takes warnings, a line each; null shows them to the user.
    QStringList* m_pSaveLog = nullptr;

    /// Other work, which Save has done once on the calling thread while its threads compress and
    /// leave the scene alone. When it answers false, nothing is saved.
    std::function<bool()> m_meanwhile;

    /// Which rights the document has, and what kinds of data its geometry holds.
    void ComputeFileFlags(const sglNode* root, std::uint32_t& rights, std::uint32_t& content) const;
    /// Replaces the geometry file as a whole; after a failure the old one stands as it was. The
    /// document path is that of the document to which the geometry belongs. Threads read the scene
    /// until the call returns: nobody may change it from m_progress.
    bool Save(const QString& documentPath, const QString& geometryPath, sglNode* root);
    /// @}

    /// Rights and signature: to be written, or as they were read.
    LitDocumentRecord m_record;

    /// @name Reading
    /// @{
    /// Which form of a part is drawn when there are several, as the project's settings number them.
    std::int32_t m_nLevelOfDetail = 1;
    using Identifiers = std::unordered_set<QString>;
    /// The geometry of a file, or of the wanted geodes alone, under a new group. Null when nothing
    /// could be read. Geodes carry a CLitUserData with their identifier.
    std::unique_ptr<CLitDBRoot> Load(const QString& path, const Identifiers* wanted = nullptr);
    /// The same in steps, and without the tree, for a caller with other work meanwhile: threads
    /// decode the file from BeginLoad on. The wanted identifiers must stay until EndLoad.
    void BeginLoad(const QString& path, const Identifiers* wanted = nullptr);
    /// Appends the geodes that come next, when they are there; false at the end.
    bool LoadMore(std::vector<sglRef<sglGeode>>& geodes);
    /// Passes over what is left. False when the file is none that this program can use.
    bool EndLoad();
    /// The file was damaged: what it held complete was read.
    bool IsIncomplete() const { return m_bIncomplete; }
    /// Another version of the program has written the file, and nothing of it was read.
    bool HasUnknownVersion() const { return m_bUnknownVersion; }
    /// What the document's file was called when the geometry was written for it.
    const QString& GetFileIdent() const { return m_fileIdent; }
    /// In which the geometry is; a plain number where the file doesn't tell.
    const CLitUnit& GetLengthUnit() const { return m_unitRead; }
    /// @}

    /// Hears how much is done, from 0 to 1, on the calling thread.
    std::function<void(double)> m_progress;

private:
    struct Reading;
    class Writer;

    std::unique_ptr<Reading> m_reading;
    CLitUnit m_unitRead;
    bool m_bIncomplete = false;
    bool m_bUnknownVersion = false;
};
