#pragma once

#include <QString>

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

class CLitURI;

/// Files, folders and their names. Paths go out with forward slashes; they may come in with
/// backslashes.
class CLitIO {
public:
    /// @name Files and folders
    /// @{
    /// A file or a folder.
    static bool PathExists(const QString& path);
    /// The path, else the one there that differs from it in upper and lower case only, which
    /// authors on other systems never notice, or that has names escaped in it as in addresses.
    /// Empty when there is none. Not for what is to be written.
    static QString FindPath(const QString& path);
    /// While it is on, a path that was missing once stays missing: for many questions about a slow
    /// share.
    static void SetMissingPathCache(bool on);
    static bool FolderExists(const QString& path);
    static bool IsReadOnlyFile(const QString& path);
    static bool CreateFolder(const QString& path, bool withParents = false);
    /// Replaces the target, which can be written to afterwards.
    static bool CopyFile(const QString& source, const QString& target);
    static bool MoveFile(const QString& path, const QString& newPath);
    static bool DeleteFile(const QString& path);
    static void DeleteFolder(const QString& path, bool recursive);
    /// Appends the file's text, in pieces of so many bytes; 0 reads it at once.
    static bool ReadTextFile(const QString& path, QString& text, int length = 0);
    /// Names a local copy of the resource; false when there is none. Unless `local` is empty, the
    /// copy is made there.
    static bool DownloadResource(const CLitURI& resource, CLitURI& local);
    /// For a file that a browser keeps under an escaped name: a copy beside it under its real one.
    static QString UnescapeCachedFileName(const QString& path);
    /// Marks a file as coming from elsewhere, and hands such a mark on. A marked file is no
    /// program.
    /// @{
    static void MarkAsDownloaded(const QString& path, const QString& address);
    static void CopyDownloadMark(const QString& from, const QString& to);
    /// @}
    /// @}

    /// @name Names
    /// @{
    /// What follows the last dot, as it is written. With `compound`, "gear.prt.12" has "prt.12".
    static QString GetExtension(const QString& path, bool compound = false);
    static QString RemoveExtension(const QString& path, bool compound = false);
    static QString GetFileName(const QString& path);
    /// The file name without its extension.
    static QString GetFileTitle(const QString& path);
    /// Without a slash at its end; "." for a bare name.
    static QString GetFolder(const QString& path);
    /// Leaves what follows the first `marker`, or everything without one.
    static void KeepAfter(const QString& marker, QString& text);
    static QString CollapseBackslashes(const QString& path);
    /// Letters, digits, "-", "." and "_" stay, others become their code in hexadecimal.
    static QString CleanName(const QString& text);
    /// A package, a document or a geometry file, by its extension.
    static bool IsDocumentFile(const QString& path);
    static bool IsImageFileExtension(const QString& path);
    /// With `checkContent` the file must begin like a bitmap, too.
    static bool HasBmpExtension(const QString& path, bool checkContent = false);
    /// Extensions of files that links open, in lower case.
    static const std::set<QString>& GetKnownExtensions();
    /// Whether an address with the extension may lead to a web page, not to a file of another kind.
    static bool MayBePage(const QString& extension);
    /// @}

    /// @name Places
    /// @{
    /// The user's folder of the program; ends with a slash.
    static QString GetSpecialFolder();
    /// Ends with a slash.
    static QString GetTempFolder();
    static QString GetDocumentsFolder();
    static QString GetPicturesFolder();
    static QString GetCommonDataFolder();
    /// Where the running program lies.
    static QString GetModuleFolder();
    static QString GetLogPath();
    /// Starts the log there, unless another part of the process has. It ends with the application.
    static void OpenLog();
    /// Folder of the log file; empty for the temporary folder.
    static void SetLogFolder(const QString& folder);
    /// The version that a program file carries is that of this program, in three or four numbers.
    static bool MatchesProgramVersion(const QString& path, bool allFour);
    /// Appends the years of the CAD host's installed versions.
    static void ListBlockaraVersions(std::vector<int>& years, bool skipRegistration);
    /// @}

    /// @name New names
    /// @{
    /// Random identifier of `bytes` bytes as hexadecimal digits, at most 16; 0 stands for 4.
    static QString NewIdString(int bytes = 8);
    /// In the temporary folder. With `keep`, an empty file holds the name.
    static QString NewTempFileName(bool keep = false);
    static QString MakeTempFilePath(const QString& prefix, const QString& extension);

    enum IdentifierKind { LIT_IDENT_ACTOR, LIT_IDENT_INSTANCE, LIT_IDENT_PRODUCT };
    /// Identifiers given so far, each with the number to try next when it is wanted again.
    using IdentifierTable = std::unordered_map<QString, int>;
    /// An identifier from a text that users see, which the table doesn't hold yet.
    static QString BuildNodeIdentifier(const QString& text, IdentifierTable& used,
                                       IdentifierKind kind);
    /// 2 shortens long texts; set during a load or a conversion and put back afterwards.
    static std::int32_t& IdentifierMode();

    /// Deleted when the program ends.
    /// @{
    static void RegisterTemporaryFile(const QString& path);
    static void RegisterTemporaryFolder(const QString& path);
    static void DeleteTemporaryFiles();
    static void DeleteTemporaryFolders();
    /// @}
    /// The path of a folder for what the program unpacks, fetches and writes for a document. It is
    /// deleted with the last who holds it. For the user-interface thread.
    using WorkFolder = std::shared_ptr<const QString>;
    /// Null when there can't be one.
    static WorkFolder CreateWorkFolder(const QString& document);
    /// Makes it anew, empty, where somebody has deleted it. False when it can't be had.
    static bool RestoreWorkFolder(const QString& path);
    /// Those that programs left behind when they were killed.
    static void DeleteForgottenWorkFolders();
    /// The one in which a file lies; null for a file elsewhere.
    static WorkFolder FindWorkFolder(const QString& file);
    /// The document with which a file has come, also when that one came in another one; a file
    /// elsewhere itself.
    static QString FindUnpackedDocument(const QString& file);
    /// @}

    /// @name Filters of file dialogs
    /// Descriptions and patterns in turn, each closed by a NUL (mode 0) or "|" (mode 1).
    /// @{
    /// Puts the documents' filters in front of the text.
    static void GetOpenFilter(QString& text, int mode = 0);
    static void GetImageFilter(QString& text, bool withoutRgb = false,
                               QString* allPatterns = nullptr);
    static void GetAllFilesFilter(QString& text, int mode = 0);
    /// Which formats can be read and written; 4096 lets the document's own be written.
    static void SetFormatFlags(std::int32_t flags);
    static std::int32_t GetFormatFlags();
    /// In lower case.
    static bool IsReadableExtension(const QString& extension);
    static bool IsWritableExtension(const QString& extension);
    /// @}

    /// @name Packages
    /// @{
    /// Unpacks one entry into the work folder; tells the user why when it can't.
    static bool ExtractFromPackage(const QString& package, const QString& entry);
    /// A picture of the document; empty when there is none.
    static QString GetDocumentPreviewImage(const QString& path);
    /// @}
};
