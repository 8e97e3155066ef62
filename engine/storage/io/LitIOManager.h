#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/settings/document/LitIOManagerPropSet.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIObsIOManager.h"
#include "engine/storage/io/LitMayReplace.h"
#include "engine/storage/io/LitPackedFiles.h"
#include "engine/storage/io/LitVersionHistory.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"

#include <QScopedValueRollback>
#include <QStringList>

#include <functional>
#include <map>
#include <memory>
#include <utility>
#include <vector>

class CLitAssyGroup;
class CLitProgressBar;
class CLitURI;

/// Whether a resource that can't be found is worth a line in the log.
enum LitMissingResource : std::int32_t {
    LIT_MISSING_IGNORED = 0,
    LIT_MISSING_WARNING = 1,
    LIT_MISSING_ERROR = 2
};

/// The files of a project, where they were read from or last written to.
struct LitProjectFiles {
    QString m_project = {};
    QString m_product = {};
    /// Empty where the project names none.
    /// @{
    QString m_scenario = {};
    QString m_views = {};
    /// @}
};

/// What files hold and the program hasn't read: a save in their place loses it.
struct LitLosses {
    /// A damaged file was read as far as it went.
    bool m_bIncomplete = false;
    /// The document's own geometry was missing when it was opened, or some of it: only parts that
    /// still wait for it are lost.
    bool m_bAwaitsGeometry = false;
    /// Objects of classes that this program lacks.
    bool m_bUnknownContent = false;
    /// Values of properties that nobody defines any more, or only a later version knows.
    bool m_bUndefinedValues = false;

    void Add(const LitLosses& other) {
        m_bIncomplete |= other.m_bIncomplete;
        m_bUnknownContent |= other.m_bUnknownContent;
        m_bUndefinedValues |= other.m_bUndefinedValues;
    }
};

/// The document's files: where it lies, where its resources are looked for, its password, rights,
/// signature and history; and the document's settings of import, export and loading.
class CLitIOManager : public CLitIOManagerPropSet,
                      public CLitManager,
                      public CLitDispatcher<CLitIObsIOManager>,
                      public CLitVornicHandler {
public:
    /// With the settings that new documents have.
    CLitIOManager();
    ~CLitIOManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitIOManager); }

    /// False, with the reason, when the model's file isn't there; of a remote one only a download
    /// can tell.
    bool FindModel(const QString& path, CLitURI& place) const;
    /// Queues the model for the next scene update; false without a core, and for a file that isn't
    /// there.
    bool OpenModel(const QString& path);
    /// Writes what the target's extension stands for. The output flag has the geometry written,
    /// too, beside a document that doesn't contain it.
    bool SaveByExtension(const QString& currentPath, const QString& target, const QString& password,
                         bool output = true);
    /// Files that this replaces besides the target itself, and that go with no document which it
    /// replaces.
    QStringList ListReplacedFiles(const QString& target) const;

    /// The document's files
    /// @{
    /// Kept by the core.
    QString GetDocumentPath() const;
    void SetDocumentPath(const QString& path);
    /// It was saved there, and stays. What came with it belongs to the new file.
    void SetSavedPath(const QString& path);
    /// The file from whose folder the document names others: of a project, the product; of what was
    /// saved elsewhere since, the one that was opened.
    QString GetNamingPath() const;
    /// Where a remote document was copied to.
    const QString& GetDownloadedPath() const { return m_downloadedPath; }
    void SetDownloadedPath(const QString& path) { m_downloadedPath = path; }
    /// Where the document's own geometry was read from, or can be.
    const QString& GetGeometryFile() const { return m_geometryFile; }
    void SetGeometryFile(const QString& path) { m_geometryFile = path; }
    /// Of other documents at most the product: see GetNamingPath.
    const LitProjectFiles& GetProjectFiles() const { return m_projectFiles; }
    void SetProjectFiles(const LitProjectFiles& files) { m_projectFiles = files; }
    /// The CAD file that the document was made from.
    const QString& GetCADSourceFile() const { return m_cadSourceFile; }
    void SetCADSourceFile(const QString& path) { m_cadSourceFile = path; }
    /// Identity of the document's file.
    const QString& GetFileIdent() const { return m_fileIdent; }
    /// An empty one is replaced by a new one.
    void SetFileIdent(const QString& ident);
    /// Of the package; empty for one that isn't encrypted.
    const QString& GetPassword() const { return m_password; }
    void SetPassword(const QString& password) {
        GivePassword(password);
        KeepPassword();
    }
    /// By a script, which may mean the next document: the present one can have its own back until
    /// somebody saves it, or otherwise makes clear that it is to keep the new one.
    /// @{
    void GivePassword(const QString& password) {
        m_bLocksPackagesAlone &= password == m_password;
        m_password = password;
        AddKnownPassword(password);
    }
    void KeepPassword() { m_ownPassword = m_password; }
    void ReturnPassword() { GivePassword(m_ownPassword); }
    const QString& GetOwnPassword() const { return m_ownPassword; }
    /// @}
    /// Nobody expects it to protect other files: these never had it, or the user has done without.
    bool LocksPackagesAlone() const { return m_bLocksPackagesAlone; }
    void SetLocksPackagesAlone(bool on) { m_bLocksPackagesAlone = on; }
    /// Tried with each package before anybody is asked for its password.
    const QStringList& GetKnownPasswords() const { return m_knownPasswords; }
    void AddKnownPassword(const QString& password) {
        if (!password.isEmpty() && !m_knownPasswords.contains(password))
            m_knownPasswords << password;
    }
    /// What a save of the document loses. Files that it only names keep theirs, unless they are
    /// packed with it.
    LitLosses GetLosses(bool withOthers) const;
    bool IsIncomplete() const { return m_losses.m_bIncomplete; }
    void SetIncomplete(bool on) { m_losses.m_bIncomplete = on; }
    bool AwaitsGeometry() const { return m_losses.m_bAwaitsGeometry; }
    void SetAwaitsGeometry(bool on) { m_losses.m_bAwaitsGeometry = on; }
    bool HasUnknownContent() const { return m_losses.m_bUnknownContent; }
    void SetUnknownContent() { m_losses.m_bUnknownContent = true; }
    bool HasUndefinedValues() const { return m_losses.m_bUndefinedValues; }
    void SetUndefinedValues() { m_losses.m_bUndefinedValues = true; }
    void SetOtherIncomplete(const QString& file) { m_lossesOfOthers[file].m_bIncomplete = true; }
    class OtherFilesScope;
    class InsertionScope;
    /// What the group has from a file is saved in the document itself from now on. An empty path:
    /// it stays in that file after all.
    void SetTakenIn(CLitAssyGroup& group, const QString& file);
    /// Empty when there is none, or the document was saved since.
    QString GetTakenIn(CLitAssyGroup& group) const;
    LitMayReplace m_mayReplace;
    bool MayReplace(const LitAskMeanwhile& askMeanwhile) {
        // Whoever saves while the question is open isn't asked.
        const auto ask = std::exchange(m_mayReplace, nullptr);
        return !ask || ask(askMeanwhile);
    }
    /// The document was saved in its file, which holds nothing else any more.
    void SetComplete(bool withOthers);
    LitFileOrigins& GetFileOrigins() { return m_origins; }
    LitPackedFiles& GetPackedFiles() { return m_packedFiles; }
    /// Linked documents that were moved or copied together with this one, by its references. Those
    /// that are with it on a server by their ways from it.
    std::map<QString, QString> m_movedChapters;
    /// What links to files outside mean in the document that was written last. The open one means
    /// it, too, once it goes on there.
    std::map<QString, QString> m_savedLinks;
    /// Documents whose links led to this one, the last one first.
    QStringList m_shownBefore;
    /// A file that was gone when the document was opened: where it lay, and a mark of what it held.
    struct LostFile {
        QString m_path;
        QString m_content;
    };
    /// By the document's references.
    std::map<QString, LostFile> m_lostFiles;
    /// Rights and signature.
    LitDocumentRecord m_record;
    /// Any line breaks will do. The mark of a modified signature is up to the caller.
    void SetSignature(bool on, const QString& picturePath, QString text, std::uint32_t mode,
                      std::uint32_t check);
    /// With CR LF.
    QString GetAgreementText() const;
    /// As the document names it when there is no such file, or it is on its way.
    QString GetSignaturePicturePath() const;
    /// May be null.
    CLitVersionHistoryList* GetVersionHistory() const { return m_history.get(); }
    void SetVersionHistory(const LitRef<CLitVersionHistoryList>& history) { m_history = history; }
    /// To be put back when a save fails.
    LitRef<CLitVersionHistoryList> CopyVersionHistory() const {
        return m_history ? LitClone(*m_history) : nullptr;
    }
    /// @}

    /// Feedback during long operations
    /// @{
    /// Shows the prompts of tools.
    using StatusWindow = std::function<void(const QString& text)>;
    void SetStatusWindow(StatusWindow window) { m_statusWindow = std::move(window); }
    /// An empty text clears it.
    void ShowPrompt(const QString& text);
    void SetAttachedObject(const LitRef<CLitObject>& object) { m_attachedObject = object; }
    CLitObject* GetAttachedObject() const { return m_attachedObject.get(); }
    /// @}

    /// Folders
    /// @{
    /// Folders that are searched for resources, beginning with those of unpacked packages.
    const QStringList& CopyPathList() const { return m_pathList; }
    void AddPath(const QString& folder);
    /// A new folder for what is unpacked and written for the document, with which it goes.
    QString CreateWorkFolder(const QString& file);
    /// Before a save: what the document means and somebody has taken away comes back from the
    /// packages that hold it, else as it is shown.
    void RestoreFiles();
    /// What a saved document takes along for the reference: the file, or what the document shows of
    /// it when somebody has overwritten it since.
    QString FindAsShown(const QString& reference, const QString& file) const;
    /// From a vector drawing that is shown, the file can be written again when it has gone.
    /// @{
    void KeepDrawing(const QString& file);
    void ForgetDrawing(const QString& file) { m_drawings.erase(file); }
    /// @}
    /// For pictures that are made or pasted.
    QString GetPictureFolder();
    /// Keeps the work folder in which a file lies, if that lies in one, as long as the document.
    void KeepWorkFolder(const QString& file);
    bool AreDataPathsUsed() const { return !m_pathList.isEmpty(); }
    /// References are relative to the folder of the file that they stand in: it is pushed while the
    /// file is read.
    /// @{
    void PushFolder(const CLitURI& file);
    void PopFolder();
    class FolderScope;
    /// @}
    /// Unpacked files by the texts with which their document refers to them: the package whose
    /// folder was added last. It is the open document itself, or one inside it.
    void AddResources(const std::map<QString, QString>& resources, bool isOwn);
    /// The file that the document means from now on.
    void SetResource(const QString& reference, const QString& file) {
        m_resources[reference] = file;
        m_missingFiles.erase(reference);
        m_packedFiles.SetContent(reference, file);
    }
    /// That file, also while a copy stands in for it; empty when there has been none.
    QString GetResource(const QString& reference) const {
        const auto missing = m_missingFiles.find(reference);
        return missing == m_missingFiles.end() ? FindResourceFile(reference) : missing->second;
    }
    /// The document has had a file of its own for the reference, which may be gone.
    bool HasResource(const QString& reference) const {
        const auto known = m_resources.find(reference);
        return known != m_resources.end() && !known->second.isEmpty();
    }
    /// The user has chosen a file: the document means that one, no longer what a package has
    /// brought of it. Returns what it meant before.
    QString SetChosenFile(const QString& path);
    /// @}

    /// References
    /// @{
    /// Looks for what a document refers to: at its place, beside the documents being read, and in
    /// the data paths of its kind (LitDataPathKind). Without `verify` the first place will do.
    bool ResolvePath(const CLitURI& reference, std::int32_t kind, CLitURI& resolved,
                     bool& foundInDataPath, bool verify = true, bool useDataPaths = true,
                     std::int32_t missing = LIT_MISSING_ERROR) const;
    bool ResolveURI(const CLitURI& reference, std::int32_t kind, CLitURI& resolved,
                    bool verify = true, bool useDataPaths = true,
                    std::int32_t missing = LIT_MISSING_ERROR) const;
    /// A picture, a text or the like that the document shows; empty when there is none.
    QString FindResourceFile(const QString& reference,
                             std::int32_t missing = LIT_MISSING_IGNORED) const;
    /// The same for a document inside another one, which lies at the path: what is beside it or
    /// came in its package. Later searches for the returned path find nothing else.
    QString FindOwnFile(const QString& document, const QString& reference);
    /// What that finds from now on.
    void SetOwnFile(const QString& document, const QString& reference, const QString& file);
    /// Downloads resources of a document on a web server that nobody has needed so far.
    void FetchResources(const std::vector<QString>& references);
    /// @}

    using CLitManager::WriteXml;
    void WriteXml(const platform::XmlElement& element, CLitSaveContext* context) const override;
    void ReadXml(const platform::XmlElement& element) override;

private:
    /// The document's XML with its files beside it, unless a project has places for them.
    bool SaveDocument(const QString& path, bool withGeometry, const LitProjectFiles& places = {});
    bool SaveProject(const QString& path, bool withGeometry);
    /// People rename folders while a loose document in them is open. When they save it where it
    /// lies now, just as it was saved last, it goes on with the files that went along. False when
    /// nothing of the kind has happened.
    bool FollowFolder(const QString& target);
    /// Into which files the document goes as a project.
    LitProjectFiles ChooseProjectFiles(const QString& path) const;

    /// The folders in which a document's own files lie, the innermost document first.
    QStringList ListOwnFolders() const;

    std::vector<std::shared_ptr<const QString>> m_workFolders;
    QStringList m_pathList;
    std::map<QString, QString> m_resources;
    /// By their references: copies stand in for them until they are there again.
    std::map<QString, QString> m_missingFiles;
    /// By the folders of other documents.
    std::map<QString, std::map<QString, QString>> m_resourcesOf;
    /// By the paths of drawings: their own contents and those of their style sheets, by file name.
    std::map<QString, std::map<QString, QByteArray>> m_drawings;
    QStringList m_folders;
    QString m_downloadedPath;
    QString m_geometryFile;
    LitProjectFiles m_projectFiles;
    LitFileOrigins m_origins;
    LitPackedFiles m_packedFiles;
    QString m_cadSourceFile;
    QString m_fileIdent;
    QString m_password;
    QString m_ownPassword;
    bool m_bLocksPackagesAlone = false;
    QStringList m_knownPasswords;
    LitRef<CLitVersionHistoryList> m_history;
    LitRef<CLitObject> m_attachedObject;
    StatusWindow m_statusWindow;
    LitLosses m_losses;
    std::map<QString, LitLosses> m_lossesOfOthers;
    std::map<LitRef<CLitAssyGroup>, QString> m_takenIn;
};

/// While it lives, what is read comes into the document from a file that stays as it is: no save
/// loses what that holds besides.
class CLitIOManager::InsertionScope {
public:
    explicit InsertionScope(CLitIOManager& manager)
        : m_losses(manager.m_losses), m_lossesOfOthers(manager.m_lossesOfOthers) {}

private:
    const QScopedValueRollback<LitLosses> m_losses;
    const QScopedValueRollback<std::map<QString, LitLosses>> m_lossesOfOthers;
};

/// While it lives, what is read comes from a file that the document only names. One that passes
/// will be the document's own: every save takes it in.
class CLitIOManager::OtherFilesScope {
public:
    OtherFilesScope(CLitIOManager* manager, const QString& file)
        : m_pManager(file.isEmpty() || LitIsPassingFile(file) ? nullptr : manager), m_file(file) {
        if (!m_pManager) return;
        m_losses = std::exchange(m_pManager->m_losses, {});
        m_password = m_pManager->m_password;
    }
    ~OtherFilesScope() {
        if (!m_pManager) return;
        m_pManager->m_lossesOfOthers[m_file].Add(std::exchange(m_pManager->m_losses, m_losses));
        m_pManager->m_bLocksPackagesAlone |= m_pManager->m_password != m_password;
    }
    OtherFilesScope(const OtherFilesScope&) = delete;
    OtherFilesScope& operator=(const OtherFilesScope&) = delete;

private:
    CLitIOManager* const m_pManager;
    const QString m_file;
    LitLosses m_losses;
    QString m_password;
};

/// While it lives, references are relative to a file's folder.
class CLitIOManager::FolderScope {
public:
    FolderScope(CLitIOManager* manager, const CLitURI& file) : m_pManager(manager) {
        if (m_pManager) m_pManager->PushFolder(file);
    }
    ~FolderScope() {
        if (m_pManager) m_pManager->PopFolder();
    }
    FolderScope(const FolderScope&) = delete;
    FolderScope& operator=(const FolderScope&) = delete;

private:
    CLitIOManager* m_pManager;
};
