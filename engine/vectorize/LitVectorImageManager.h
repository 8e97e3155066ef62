#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QDateTime>
#include <QString>

#include <map>
#include <vector>

class CLitVectorGroup;

/// The vector drawings of a document, each read once and kept by its path as it was spelled.
class CLitVectorImageManager : public CLitObject, public CLitVornicHandler {
public:
    CLitVectorImageManager();
    ~CLitVectorImageManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitVectorImageManager); }

    /// True for SVG files only.
    static bool IsVectorImageFile(const QString& path);
    /// Appends to the filter of a file dialog.
    static void AppendFileFilter(QString& filter);

    /// Reads the file unless that was done and it wasn't written since; needs no GL context. Null
    /// for an extension without a reader, and for a file that can't be read, of which the reader
    /// has told the user once.
    CLitVectorGroup* LoadImage(const QString& path);
    CLitVectorGroup* FindImage(const QString& path) const;
    /// The file was written since that drawing was read from it.
    bool IsOutdated(const QString& path, const CLitVectorGroup* group) const;
    /// Never replaces an entry.
    void CacheImage(const QString& path, const LitRef<CLitVectorGroup>& group);
    /// Before the file is written anew.
    void RemoveImage(const QString& path);

private:
    /// Null for files that can't be read.
    std::map<QString, LitRef<CLitVectorGroup>> m_images;
    /// When the files were written that were read: the drawings and their style sheets.
    std::map<QString, std::vector<QDateTime>> m_times;
};
