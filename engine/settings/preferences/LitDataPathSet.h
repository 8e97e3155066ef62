#pragma once

#include "engine/settings/profiles/LitProfileProperties.h"
#include "Fennix/object/LitList.h"
#include "Fennix/property/LitPropertyList.h"
#include "Fennix/property/LitPropString.h"

/// The kinds of files that are looked for in lists of folders.
enum LitDataPathKind : std::int32_t {
    /// Its folders count for every kind of document file.
    LIT_PATH_GLOBAL = -1,
    LIT_PATH_STYLE = 0,
    LIT_PATH_VECTORIZATION = 1,
    LIT_PATH_FILTER = 2,
    LIT_PATH_HIGH_RESOLUTION = 3,
    LIT_PATH_CLASH = 4,
    LIT_PATH_CLASH_REAL_TIME = 5,
    LIT_PATH_SIMPLIFICATION = 6,
    LIT_PATH_BOM = 7,
    LIT_PATH_VIEW_PROFILE = 8,
    LIT_PATH_VIDEO_CAMERA = 9,
    LIT_PATH_PUBLISH_HTML = 10,
    LIT_PATH_PUBLICATION = 11,
    /// Its folders count for every kind of profile, which are those above.
    LIT_PATH_PROFILE = 12,
    LIT_PATH_PRODUCT = 13,
    LIT_PATH_SCENARIO = 14,
    LIT_PATH_GEOMETRY = 15,
    LIT_PATH_VIEW = 16,
    LIT_PATH_TEXTURE = 17,
    LIT_PATH_LINK = 18,
    LIT_PATH_META_PROPERTY = 19,
    /// Also for any other number.
    LIT_PATH_OTHER = 20,
};

struct LitDataPathKindInfo {
    std::int32_t kind;
    /// Name of the list's property.
    QString key;
    std::int32_t labelId;
};
LitDataPathKindInfo GetDataPathKindInfo(std::int32_t kind);
QString GetDataPathKey(std::int32_t kind);
/// Label of the path for the user.
QString GetDataPathLabel(std::int32_t kind);

using CLitDataPathList = CLitList<CLitPropDataPath>;

/// Where files are looked for that a document or a setting names without their folder: an ordered
/// list of folders for every kind of file.
class CLitDataPathSet : public CLitProfileProperties {
public:
    CLitDataPathSet();
    ~CLitDataPathSet() override;

    /// The program's data paths.
    static CLitDataPathSet& GetInstance();

    /// Null when the set has no such list.
    CLitPropertyList<CLitPropDataPath>* GetList(std::int32_t kind) const;
    /// Shares the entries.
    void SetList(std::int32_t kind, const CLitDataPathList& list);
    /// These share the entries with the set; empty without the list.
    CLitDataPathList CopyCommonGlobalList() const;
    CLitDataPathList CopyCommonProfileList() const;

    void ClearLists();
    /// Restores the defaults.
    void Reset();
    /// Appends the common folders and the user's own to the lists that lack them.
    void MergeCommonLists();

    /// Reads a data-path file. With `prune` the set loses lists that the file lacks.
    void LoadFile(const QString& path, bool prune);

    /// Folders that are searched before those of the lists, whatever the kind.
    const QStringList& GetExtraFolders() const { return m_extraFolders; }
    void SetExtraFolders(const QStringList& folders) { m_extraFolders = folders; }

    void ReadXml(const platform::XmlElement& element) override;
    void ReadXmlAndPrune(const platform::XmlElement& element,
                         const CLitPropertyContext& context = {}) override;

private:
    QStringList m_extraFolders;
};

/// The program's.
inline CLitDataPathSet& GetDataPathSet() { return CLitDataPathSet::GetInstance(); }
