#pragma once

#include <QString>
#include <QStringList>

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

class CLitVersionHistoryList;
class LitPackedDocuments;

/// Documents take along the packages to which they lead, each with those to which it leads itself.
/// Where chapters lead to each other, that would double with each of them. So a package that has
/// others inside it, of which the new package holds one anyway, is separated from them: they lie
/// side by side, each document once, and a list, LIT_ENTRY_LINKED, tells which of them leads to
/// which. A package that has nothing in common with the others stays as it is.
///
/// A link to an earlier state of a document that is being packed leads to the present one, when
/// both lie at one place, or did so until that one got another name or folder. An edition that is
/// kept elsewhere stays as it is, with the documents of its time.
///
/// What is unpacked has the list beside it.
class LitLinkedPackages {
public:
    /// By the names of their entries, or by references.
    using Files = std::map<QString, QString>;
    /// What the lists in folders say, by the folders and the names of the packages there.
    using Lists = std::map<QString, std::map<QString, Files>>;

    /// What tells which document it is, and in which state.
    struct Saves {
        /// Documents keep it when they are saved under another name.
        QString m_ident;
        /// When and by whom it was saved, by the numbers of the saves. Of a locked package they may
        /// be the marks alone.
        std::map<int, QString> m_all;
        /// The marks of those that people have cleaned from the history. They prove nothing about
        /// whoever made the document: anybody can try some.
        std::map<int, QString> m_cleaned = {};

        /// Both know of one. A stranger can name any file of this computer, but not tell when it
        /// was saved.
        bool SharesSave(const Saves& other) const;
        /// The document has been in the state of the other one. In doubt it hasn't: what it has not
        /// would be lost.
        bool HasState(const Saves& other) const;
        /// It has gone on since.
        bool IsLaterThan(const Saves& other) const {
            return HasState(other) && !other.HasState(*this);
        }
        /// Both have gone on, each by itself.
        bool HasPartedFrom(const Saves& other) const {
            return m_ident == other.m_ident && SharesSave(other) && !HasState(other) &&
                   !other.HasState(*this);
        }
        bool HasMarksAlone() const;
    };

    /// Of the document that is being written to `place`. It was read from the package `former`.
    /// `state` is that of a document which stays as it is. Linked packages that have the new one's
    /// password are like those without any. With the other passwords, locked ones are recognised.
    /// Those that have gone on in `packed` come from there.
    LitLinkedPackages(const QString& place, const QString& former, const Saves& saves,
                      const QString& state, const QString& password, const QStringList& others,
                      LitPackedDocuments* packed);

    /// Linked by the document itself, and to be called `entry`.
    void Add(const QString& package, const QString& entry, const QString& reference);
    /// All that the new package is to hold, with the list. `names` has those that are taken, in
    /// lower case. Nothing when one of them can't be written.
    std::optional<Files> Finish(std::set<QString>& names);
    /// Afterwards. What a locked package tells without its password: which document it is, and
    /// which ones it holds, each in which state. So links go on leading to a document whose
    /// password was changed or taken off, and locked documents that lead to each other don't grow.
    QByteArray WriteMarks() const;
    /// Names of locked packages that hold others as they were, and whose passwords aren't known.
    QStringList ListOutdated() const;
    /// Files beside the new package that have changes of their own, and aren't in it: it holds
    /// others of these documents.
    QStringList ListParted() const;

private:
    struct Document {
        QString m_file;
        QString m_place;
        /// In the new package. Empty for the document itself, and for what has none yet.
        QString m_entry = {};
        /// The linked package in which it came.
        std::size_t m_bundle = 0;
        /// From its references.
        std::map<QString, std::size_t> m_links = {};
        Saves m_saves = {};
        /// Entries that are there beside it.
        QStringList m_separated = {};
        /// Of a locked package, what was there beside it; null for others.
        const Files* m_beside = nullptr;
        /// What it holds has changed since.
        bool m_isOutdated = false;
    };
    void AddFormerPlaces();
    /// The document at that place, of which this is the state that is known.
    QString FindLater(const QString& place, const QString& file);
    /// The document is to lie beside the linked package that leads to it.
    void Open(std::size_t index, std::size_t bundle);
    void Explore(std::size_t index);
    /// Of a locked package, the documents that the new one has anyway. True if it has no others.
    bool LeaveOut(std::size_t index);
    /// Of a locked package, with its password: all that it leads to inside it, as that is now.
    /// False when it stays as it is.
    bool PutTogether(std::size_t index);
    /// An earlier state of one of these documents that was kept in a folder of its own.
    bool IsEdition(std::size_t index) const;
    /// `holder` leads to it.
    std::size_t Find(const QString& package, const QString& place, std::size_t holder);
    std::optional<QString> Separate(const Document& document);
    QString MakeFolder();

    /// The document itself is the first, followed by those that it links.
    std::vector<Document> m_documents;
    /// The package from which the document itself was read.
    const QString m_former;
    const QString m_password;
    const QStringList m_otherPasswords;
    LitPackedDocuments* const m_packed;
    /// Names of locked documents that are packed as they were, as they hold what would be lost.
    std::set<QString> m_keptLocked;
    /// By their files, by what they hold, and by their places and identifiers.
    /// @{
    std::map<QString, std::size_t> m_known;
    std::map<QString, std::size_t> m_states;
    std::map<std::pair<QString, QString>, std::size_t> m_present;
    /// @}
    /// Linked packages that have something in common with others.
    std::set<std::size_t> m_opened;
    std::size_t m_nLinked = 0;
    Lists m_lists;
    /// Bytes that may still be unpacked from the packages that the user has.
    std::uint64_t m_room = 0;
    std::shared_ptr<const QString> m_folder;
    int m_nFolders = 0;
};

/// What packages hold, also inside other packages there: each document as it came, whatever leads
/// to it. So the next save keeps, and links show, with what somebody else has gone on, while the
/// author has gone on with a document that leads there.
class LitPackedDocuments {
public:
    struct Document {
        QString m_file;
        LitLinkedPackages::Saves m_saves;
        /// Of the locked package in which it lies. Empty for others.
        QString m_password;
    };
    /// By the places where their authors had them, and their identifiers.
    using Documents = std::map<std::pair<QString, QString>, Document>;

    /// They are looked into as far as the passwords open them, for the document in that file. One
    /// that is kept as an earlier edition of what they hold goes on with the documents of its time.
    LitPackedDocuments(const QString& document, QStringList packages, QStringList passwords);
    /// Null unless somebody has gone on with the document since that state, or it may be any. The
    /// file stays as long as this object.
    const Document* Find(const QString& place, const LitLinkedPackages::Saves& saves, bool isAny);
    /// The new package has a document in this state, which its author has at that place.
    void AddHeld(const QString& place, const LitLinkedPackages::Saves& saves) {
        m_held.emplace_back(place, saves);
    }
    /// When the document is saved: what these packages, from which it came or which it replaces,
    /// hold of others, and neither the new one nor any file beside it has, stays beside it. `held`
    /// are packages that the saved document has. Locked, if there is a password. The names of the
    /// files; nothing when one can't be written.
    std::optional<QStringList> KeepLeftOut(const QString& target, const QStringList& packages,
                                           const QStringList& held, const QString& password);
    /// There was room in the work folder for all that the packages hold.
    bool IsWhole() const { return m_isWhole; }

private:
    /// What the package holds. Some of the files may be gone.
    Documents& List(const QString& package);
    /// Null when it can't be had any more.
    const Document* Unpack(const QString& package, const Documents::key_type& key);
    void Read(const QString& package, Documents& documents);
    bool HasOtherEdition(const Documents& documents) const;
    /// The package, and what is inside it.
    void AddHeld(const QString& file);

    const QString m_document;
    const QStringList m_packages, m_passwords;
    const LitLinkedPackages::Saves m_saves;
    std::vector<std::pair<QString, LitLinkedPackages::Saves>> m_held;
    bool m_isWhole = true;
    std::vector<std::shared_ptr<const QString>> m_folders;
};

/// Where the author had the file that a document names.
QString LitGetPlace(const QString& document, const QString& reference);

/// Tells a save from others of the same document. Too short to find out when it was made and by
/// whom: whoever knows that counts as the author of both documents.
QString LitGetSaveMark(const QString& save);
/// What a history goes on telling when it is cleaned: the numbers and marks of its saves.
QString LitMarkSaves(const CLitVersionHistoryList& history);
/// Either may be the mark alone.
bool LitIsSameSave(const QString& save, const QString& other);
/// From the beginning of a document.
LitLinkedPackages::Saves LitReadSaves(const QByteArray& xml);
/// So much of it is enough.
inline constexpr qsizetype LIT_START_OF_DOCUMENT = 1 << 20;
/// Of a package that none of the passwords opens only the marks, if it tells them.
LitLinkedPackages::Saves LitReadPackageSaves(const QString& package, const QStringList& passwords);

/// What tells the saved states of documents apart, whichever packages lie inside theirs. Empty for
/// locked packages and other files.
QString LitGetPackageState(const QString& package);

/// The name of the file as its author knows it, also when it came in another document's package.
QString LitGetDocumentName(const QString& path);

/// The package was unpacked into the folder: those inside it may lead to it.
/// @{
QString LitGetPackageOfFolder(const QString& folder);
void LitSetPackageOfFolder(const QString& folder, const QString& package);
/// The former one, if it was that, is the other one now.
void LitMovePackageOfFolder(const QString& folder, const QString& former, const QString& package);
/// @}
/// The files to which a package leads without having them inside it, by its references. It was
/// unpacked into the folder.
LitLinkedPackages::Files LitListBeside(const QString& package, const QString& folder);
/// Documents inside the package mean it by that reference.
bool LitIsLedBackTo(const QString& package, const QString& reference, const QStringList& passwords);
/// What a document that links these packages would lack: files to which they, or others that came
/// with them, lead, and which are gone.
QStringList LitListLostPackages(const QString& document, QStringList packages);
/// Unpacks what belongs to a linked package beside it. False when something is missing.
bool LitUnpackBeside(const QString& package, const QString& folder, const QString& password);
/// For whoever gives the file away: a copy that has everything inside it, or the file itself when
/// it has already. Empty when that can't be made, as when it is locked and none of the passwords
/// opens it.
QString LitMakeWhole(const QString& package, const QStringList& passwords);
