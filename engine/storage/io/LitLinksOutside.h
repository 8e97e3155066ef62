#pragma once

#include "engine/storage/package/LitVRKPackage.h"
#include "Fennix/forms/LitWrittenFiles.h"

#include <QStringList>

#include <map>
#include <set>
#include <vector>

class CLitIOManager;

/// Links whose files a document doesn't take along, while it is saved: they go on leading to these,
/// also from another folder. What only the document's package has had lies beside it from then on.
class LitLinksOutside {
public:
    /// `written` asks for their names as long as this lives. The package takes some along for
    /// others who name them.
    LitLinksOutside(CLitIOManager& io, const QString& document, LitWrittenFiles& written,
                    std::set<QString> packed = {});
    /// Removes what was put beside a document that isn't saved after all.
    ~LitLinksOutside();
    LitLinksOutside(const LitLinksOutside&) = delete;
    LitLinksOutside& operator=(const LitLinksOutside&) = delete;

    /// Once all are written: files that can't lie beside the document, and have to stay in it.
    const std::vector<LitPackageResource>& GetStaying() const { return m_staying; }
    /// The document is saved. Returns the files that lie beside it now.
    QStringList Keep();

private:
    QString ChooseName(const QString& reference);
    QString PutBeside(const QString& reference, const QString& file);

    CLitIOManager& m_io;
    LitWrittenFiles& m_written;
    const QString m_folder;
    const bool m_bCopy, m_bPassing;
    const std::set<QString> m_packed;
    /// By the names that the objects know.
    std::map<QString, QString> m_names;
    /// What the saved document means by them.
    std::map<QString, QString> m_files;
    std::vector<LitPackageResource> m_staying;
    QStringList m_copies;
};
