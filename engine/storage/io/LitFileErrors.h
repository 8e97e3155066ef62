#pragma once

#include <QSet>
#include <QStringList>

class CLitVornic;

/// Messages about files, by text number.
enum LitFileError : int {
    LIT_FILE_MISSING = 71120,
    LIT_FILE_UNREADABLE = 71121,
    LIT_FILE_WRONG_PASSWORD = 71122,
    /// Document, geometry file.
    LIT_FILE_WITHOUT_GEOMETRY = 71123,
    LIT_FILE_INCOMPLETE = 71124,
    LIT_FILE_UNKNOWN_KIND = 71125,
    LIT_FILE_NEEDS_DOCUMENT = 71147,
    LIT_FILE_OF_OTHER_PARTS = 70013,
    LIT_FILE_NOT_SAVED = 71128,
    /// Document, folder.
    LIT_FILE_NO_WORK_FOLDER = 71130,
    LIT_FILE_TOO_LARGE = 71131,
    /// Document, the file that it names.
    LIT_FILE_ENDLESS = 71132,
    LIT_FILE_LACKS_OTHER = 71133,
    /// Document, all files that it names.
    LIT_FILE_LACKS_ALL = 70051,
    /// Document, pictures.
    LIT_FILE_LACKS_PICTURES = 70021,
    /// Geometry file.
    LIT_FILE_UNKNOWN_VERSION = 71142,
    LIT_FILE_UNKNOWN_METHOD = 71143,
    /// Document, the files that it uses.
    LIT_FILE_LEFT_BEHIND = 71144,
    LIT_FILE_WITHOUT_PICTURES = 71145,
    LIT_FILE_USES_OTHERS = 71146,
    /// Document, files to which the packages in it lead.
    LIT_FILE_WITHOUT_CHAPTERS = 70006,
    /// Document, others to which it leads.
    LIT_FILE_WITHOUT_LOOSE = 70020,
    /// Document, names of others in it.
    LIT_FILE_HOLDS_FORMER = 70037,
    LIT_FILE_HOLDS_PARTED = 70040,
    /// Document, names of others to which it leads.
    LIT_FILE_BESIDE_OTHERS = 70036,
    LIT_FILE_LEFT_OUT = 70039,
    LIT_FILE_NOT_PACKED = 70041,
    LIT_FILE_HOLDS_LOST = 70007,
    LIT_FILE_HOLDS_COPIES = 70017,
    /// Address of a page, or of something else for which no program is found.
    LIT_ADDRESS_NOT_OPENED = 70011,
    /// Address, reason.
    LIT_FILE_NOT_DOWNLOADED = 77207
};

/// For a message: a line each, of many only the first ones.
QString LitListFiles(const QStringList& files);

/// Tells the document's error manager, and the log.
void LitReportFileError(CLitVornic* core, LitFileError error, const QStringList& arguments);

/// Of a file that has just not been fetched, unless the user knows already.
void LitReportNotFetched(CLitVornic* core, const QString& path);

/// Of a file that belongs to the document and can't be read: a save would lose what it holds, so
/// the user will be asked first.
void LitReportMissedFile(CLitVornic& core, const QString& document, const QString& file);

/// Of pictures that the document names, but nobody has: there is nothing to see in their places.
void LitReportMissingPictures(CLitVornic& core, const QString& document);

/// A file system can't take the files beside the document, which have its name and extensions of
/// their own.
bool LitIsNameTooLong(const QString& document);

/// Of a document that isn't saved: says why its folder took no files, or the one in which they are
/// prepared. The size is that of what was to be written, as far as it is known.
void LitReportNotSaved(CLitVornic* core, const QString& path, const QString& folder,
                       qint64 size = 0);
/// That reason alone, the second argument of LIT_FILE_NOT_SAVED; empty when none is found.
QString LitExplainNotSaved(const QString& path, const QString& folder, qint64 size = 0);

/// While a document is read, with all those that it names, its errors wait: the user hears of them
/// at once, when nothing is half made any more.
class LitFileErrorScope {
public:
    explicit LitFileErrorScope(CLitVornic& core);
    ~LitFileErrorScope();
    LitFileErrorScope(const LitFileErrorScope&) = delete;
    LitFileErrorScope& operator=(const LitFileErrorScope&) = delete;

    bool IsOutermost() const { return s_pOutermost == this; }
    /// Nothing was reported since this scope began.
    bool IsEmpty() const { return s_pOutermost->m_nReports == m_nReportsBefore; }
    /// The linked documents that couldn't be read since the outermost scope began. Each may be used
    /// many times, but is tried once: nobody is asked for its password again. Null outside of
    /// scopes.
    static QSet<QString>* GetUnread(const CLitVornic* core) {
        return s_pOutermost && &s_pOutermost->m_core == core ? &s_pOutermost->m_unread : nullptr;
    }

private:
    friend void LitReportFileError(CLitVornic*, LitFileError, const QStringList&);

    static inline LitFileErrorScope* s_pOutermost = nullptr;

    CLitVornic& m_core;
    const int m_nReportsBefore;
    // Kept by the outermost: the first few texts, each once.
    QStringList m_texts;
    bool m_bHasMore = false;
    int m_nReports = 0;
    QSet<QString> m_unread;
};
