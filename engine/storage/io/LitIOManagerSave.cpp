#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitFileSet.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitLinksOutside.h"
#include "engine/storage/io/LitPassingContent.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/net/LitURI.h"
#include "platform/Prompts.h"
#include "platform/Xml.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/nodes/sglTransform.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>
#include <map>
#include <set>

namespace {

/// Formats that are written with fewer vertices where the user wants that.
const QStringList s_reducedFormats{"wrl", "stl", "obj", "3ds", "u3d", "xaml", "pdf", "dralith"};

/// Says what the writer of a format has to say, unless somebody listens already.
class ExportErrors {
public:
    ExportErrors() : m_bOurs(!sglErrorReportCallback) {
        if (m_bOurs)
            sglErrorReportCallback = [](const std::string& text, int) {
                platform::tell(QString::fromStdString(text));
            };
    }
    ~ExportErrors() {
        if (m_bOurs) sglErrorReportCallback = nullptr;
    }
    ExportErrors(const ExportErrors&) = delete;

private:
    const bool m_bOurs;
};

/// References of a document that lies beside its files.
CLitSaveContext MakeContext(const CLitVornic& core, const QString& path) {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    CLitSaveContext context(0, path, false, false, false, false);
    context.m_bTracks = false;
    context.m_bRelativeReferences = preferences.GetDataPathResolveRelativePath();
    context.m_bReferencesFromDocument = preferences.GetDataPathResolutionType() == 0;
    context.m_referenceBase = core.GetIOManager()->GetNamingPath();
    if (const CLitProjectSet* const project = core.GetProjectSet())
        context.m_referenceBase =
            CLitURI(core.GetDocumentPath()).Combine(CLitURI(project->GetProductRoot()));
    return context;
}

/// That file is read after the document, so views that stand behind one of its own go there, too.
/// Those of sub-assemblies stay with their documents. What stands behind them goes into this one,
/// which alone knows such places.
void KeepOrderOfViews(const CLitVornic& core) {
    bool isBehind = false, isBehindInstance = false;
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews()) {
        isBehindInstance |= core.GetObjGlobalServer()->IsNameOfInstance(view->GetName());
        if (view->m_bBuiltIn) continue;
        isBehind |= !view->m_bAlwaysSave;
        view->m_bAlwaysSave = isBehindInstance || !isBehind;
    }
}

/// Those that the document's XML leaves to the views file.
std::vector<CLitView*> ListLooseViews(const CLitViewportManager& viewports) {
    std::vector<CLitView*> views;
    for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind)
        for (const LitRef<CLitView>& view : viewports.GetViews(kind))
            if (!view->m_bAlwaysSave) views.push_back(view.get());
    return views;
}

/// Drawings that call the style sheet at one place the same may find different ones elsewhere.
bool HaveSameStyleSheets(const QString& a, const QString& b) {
    return std::ranges::equal(LitListStyleSheets(a), LitListStyleSheets(b), LitHaveSameContent);
}

bool IsSame(const QString& a, const QString& b) {
    return LitHaveSameContent(a, b) && HaveSameStyleSheets(a, b);
}

/// Pictures and the like that the objects of a document show, as it names them once it is saved
/// into a folder: by their ways from there, so that all can be moved together. What lies outside
/// the folder is copied beside the document when that goes to another one. While it lives, the
/// document is written with these names.
class LitFilesAlong {
public:
    /// The resources are the document's files by the names that it has had for them.
    LitFilesAlong(CLitVornic& core, const QString& document,
                  const std::map<QString, QString>& resources)
        : m_core(core),
          m_folder(CLitIO::GetFolder(document)),
          m_former(CLitIO::GetFolder(core.GetIOManager()->GetNamingPath())),
          m_bCopy(LitGetRealPath(m_former) != LitGetRealPath(m_folder)),
          m_links(*core.GetIOManager(), document, m_written) {
        for (const auto& [reference, file] : resources)
            if (reference.startsWith(u"../") && LitIsPassingFile(file))
                m_waysOutside.emplace(file, reference);
        std::map<QString, QString> chapters;
        if (QFile former(document); m_bCopy && former.open(QFile::ReadOnly))
            chapters = LitReadWaysToChapters(former.read(LIT_START_OF_DOCUMENT));
        std::vector<QString> references;
        core.GetSceneManager()->CollectFileReferences(references, false);
        CLitIOManager& io = *core.GetIOManager();
        io.FetchResources(references);
        for (const QString& reference : references) {
            const QString file = LitFindPresentState(io, reference, io.FindResourceFile(reference));
            for (const QString& name : LitListMissingStyleSheets(file))
                m_names[name.toLower()];
            if (const auto chapter = chapters.find(reference); chapter != chapters.end())
                m_waysOutside.emplace(file, chapter->second);
            if (file.isEmpty()) {
                // Nothing else may be found under the names of missing files.
                m_names[CLitIO::GetFileName(reference).toLower()];
                if (io.m_lostFiles.contains(reference) && !CLitURI(reference).IsRelative())
                    m_written.SetName(reference, GetNameOutside(reference, reference));
            } else if (IsFoundFrom(reference, file)) {
                m_staying.push_back({reference, file});
            } else if (!m_bCopy && IsOutside(reference, file)) {
                m_written.SetName(reference, GetNameOutside(reference, file));
                m_staying.push_back({reference, file});
            } else {
                m_files.push_back({reference, file});
            }
        }
    }

    /// Chooses the names. False when the user wants nothing to be saved.
    bool Confirm() {
        const auto isBelow = [this](const LitPackageResource& file) {
            return IsBelow(file.m_path);
        };
        const auto others = std::ranges::stable_partition(m_files, isBelow);
        std::vector<LitPackageResource> copied(others.begin(), others.end());
        m_files.erase(others.begin(), others.end());
        // Copies of these alone would open empty.
        std::erase_if(copied, [this](const LitPackageResource& file) {
            const bool isLoose = LitIsLooseDocument(file.m_path);
            if (isLoose && !LitIsPassingFile(file.m_path)) {
                m_written.SetName(file.m_reference, file.m_path);
                m_core.GetIOManager()->SetResource(file.m_reference, file.m_path);
            }
            return isLoose;
        });
        std::erase_if(copied, [this](const LitPackageResource& file) {
            const QString shared = FindShared(file.m_path);
            if (shared.isEmpty()) return false;
            m_written.SetName(file.m_reference, GetWay(shared));
            // Pictures stay as they are shown.
            if (IsDocument(shared)) m_staying.push_back({file.m_reference, shared});
            return true;
        });
        for (const LitPackageResource& file : copied)
            m_written.m_leftOut.insert(file.m_reference);
        if (!copied.empty() && !m_core.GetIOManager()->GetFileOrigins().ConfirmResources(copied))
            return false;
        for (const LitPackageResource& file : m_files)
            m_written.SetName(
                file.m_reference,
                QDir(LitGetRealPath(m_folder)).relativeFilePath(LitGetRealPath(file.m_path)));
        for (const LitPackageResource& file : copied) {
            m_written.m_leftOut.erase(file.m_reference);
            m_written.SetName(file.m_reference, ChooseName(file));
        }
        m_files.insert(m_files.end(), copied.begin(), copied.end());
        // Drawings name their style sheets and pictures, the document doesn't.
        for (const LitPackageResource& file : m_files)
            for (const QString& sheet : LitListStyleSheets(file.m_path))
                LitWrittenFiles::Write(sheet);
        return true;
    }

    /// The document has been written. Returns the files that can't be copied.
    QStringList Copy() {
        CLitIOManager& io = *m_core.GetIOManager();
        // From now on the document means these, and the copies.
        for (const auto& [reference, file] : m_staying)
            if (io.FindResourceFile(reference) != file) io.SetResource(reference, file);
        m_links.Keep();
        QStringList failed;
        for (const LitPackageResource& file : m_links.GetStaying())
            failed << file.m_path;
        std::vector<LitPackageResource> drawings;
        for (const LitPackageResource& file : m_files) {
            const QString* const name = m_written.FindWritten(file.m_reference);
            if (!name) continue;
            const QString place = QDir::cleanPath(QDir(m_folder).absoluteFilePath(*name));
            if (!CLitIO::PathExists(place)) {
                const QString whole = LitMakeWhole(file.m_path, io.GetKnownPasswords());
                if (whole.isEmpty() || !CLitIO::CopyFile(whole, place)) {
                    failed << file.m_path;
                    continue;
                }
                if (CLitIO::GetExtension(place).toLower() == u"svg")
                    drawings.push_back({file.m_path, place});
            }
            io.SetResource(file.m_reference, place);
            io.GetFileOrigins().AddChosen(place);
        }
        // Now the style sheets are there.
        for (const auto& [drawing, copy] : drawings)
            if (!HaveSameStyleSheets(drawing, copy) && !NameStyleSheets(drawing, copy))
                failed << drawing;
        return failed;
    }

    /// Copies of linked documents that differ from what was in their places.
    const QStringList& GetBesideOthers() const { return m_besideOthers; }

private:
    bool NameStyleSheets(const QString& drawing, const QString& copy) const {
        std::map<QString, QString> names;
        for (const QString& sheet : LitListStyleSheets(drawing))
            if (const QString* const name = m_written.FindWritten(sheet)) names[sheet] = *name;
        const QByteArray text = LitRenameStyleSheets(drawing, names);
        QFile file(copy);
        return text.isEmpty() ||
               (file.open(QFile::WriteOnly) && file.write(text) == text.size() && file.flush());
    }

    static bool IsDocument(const QString& file) {
        return CLitIO::GetExtension(file).toLower() == GetPackageExtension() ||
               LitIsLooseDocument(file);
    }

    bool IsBelow(const QString& file) const {
        return LitIsInFolder(LitGetRealPath(file), LitGetRealPath(m_folder));
    }

    /// Others may use it, too. What the document names as its own comes along wherever it lies.
    bool IsOutside(const QString& reference, const QString& file) const {
        const QString path = QString(reference).replace(u'\\', u'/');
        return (path.startsWith(u"../") || !CLitURI(path).IsRelative()) && !IsBelow(file) &&
               !LitIsPassingFile(file);
    }

    QString GetNameOutside(const QString& reference, const QString& file) const {
        // The document notes the ways to these beside their names.
        if (IsDocument(file) && !CLitURI(QString(reference).replace(u'\\', u'/')).IsRelative())
            return reference;
        return GetWay(file);
    }

    QString GetWay(const QString& file) const { return LitGetWay(m_folder, file); }

    /// The saved document leads to the file by the same name, also when its folder is moved.
    bool IsFoundFrom(const QString& reference, const QString& file) const {
        const QString maps = CLitPreferences::GetInstance().GetPathFolderMaps();
        if (LitIsInFolder(LitGetRealPath(file), LitGetRealPath(maps))) return true;
        const CLitURI path(QString(reference).replace(u'\\', u'/'));
        return path.IsRelative() && (!m_bCopy || IsBelow(file) || IsDocument(file)) &&
               LitGetRealPath(CLitIO::FindPath(m_folder + u'/' + path.ToString())) ==
                   LitGetRealPath(file);
    }

    /// The same lies there, or the linked document that came in a package as it was then.
    bool IsPresentAt(const QString& place, const QString& file) const {
        return IsSame(place, file) || (IsDocument(file) && LitIsPassingFile(file) &&
                                       LitHasStateOf(place, file, *m_core.GetIOManager()));
    }

    /// The file that lies on that way from the folder; empty for none.
    QString FindPlace(const QString& way) const {
        const QString place =
            CLitIO::FindPath(QDir::cleanPath(QDir(LitGetRealPath(m_folder)).absoluteFilePath(way)));
        return IsExistingFile(place) ? place : QString();
    }

    /// The same lies in the folder already, where the document's own name leads, or on the same way
    /// as in its former folder. Empty when something else does, or nothing.
    QString FindSame(const LitPackageResource& file) {
        const QString path = QString(file.m_reference).replace(u'\\', u'/');
        for (const QString& way :
             {path, CLitURI(path).IsRelative() ? path : QDir(m_former).relativeFilePath(path)})
            if (const QString place = FindPlace(way); IsBelow(place)) {
                if (IsPresentAt(place, file.m_path)) return GetWay(place);
                m_differing.insert(file.m_path);
            }
        return {};
    }

    /// The document comes back from a package to the place where it used the file together with
    /// others.
    QString FindShared(const QString& file) {
        const auto [begin, end] = m_waysOutside.equal_range(file);
        for (auto way = begin; way != end; ++way)
            if (const QString place = FindPlace(way->second);
                !place.isEmpty() && !LitIsPassingFile(place)) {
                if (IsPresentAt(place, file)) return place;
                m_differing.insert(file);
            }
        return {};
    }

    /// That of the file, unless another one has it.
    QString ChooseName(const LitPackageResource& resource) {
        if (const QString present = FindSame(resource); !present.isEmpty()) return present;
        const QString& file = resource.m_path;
        QString name = LitGetVisibleName(file);
        const QString title = CLitIO::GetFileTitle(name), extension = CLitIO::GetExtension(name);
        const auto isTaken = [&](const QString& wanted) {
            const QString present = CLitIO::FindPath(m_folder + u'/' + wanted);
            const auto [owner, isNew] = m_names.try_emplace(wanted.toLower(), file);
            const bool differs = !present.isEmpty() && !IsPresentAt(present, file);
            if (differs) m_differing.insert(file);
            return differs || owner->second.isEmpty() || !IsSame(owner->second, file);
        };
        for (int number = 1; isTaken(name); ++number)
            name = QStringLiteral("%1_%2.%3").arg(title, QString::number(number), extension);
        if (IsDocument(file) && m_differing.contains(file)) m_besideOthers << name;
        return name;
    }

    CLitVornic& m_core;
    const QString m_folder, m_former;
    const bool m_bCopy;
    std::vector<LitPackageResource> m_files;
    /// The saved document leads to these where they are.
    std::vector<LitPackageResource> m_staying;
    /// By the names of copies, in lower case, the files from which they are made; empty for those
    /// that are missing.
    std::map<QString, QString> m_names;
    /// By files, the ways on which the document has had them outside its folder.
    std::multimap<QString, QString> m_waysOutside;
    /// Files in whose places others lie.
    std::set<QString> m_differing;
    QStringList m_besideOthers;
    LitWrittenFiles m_written;
    LitLinksOutside m_links;
};

/// The files of one save. Those that are called otherwise than the document, as a project may want
/// it, are replaced each by itself.
class SavedFiles {
public:
    /// Where the new version of a file is to be written.
    QString Add(const QString& path) {
        LitFileSet& files = m_sets.try_emplace(CLitIO::RemoveExtension(path), path).first->second;
        return files.Add(CLitIO::GetFileName(path));
    }
    /// LitAskMeanwhile
    bool AskMeanwhile(std::function<bool()> ask) {
        for (auto& [title, files] : m_sets)
            ask = [&files, ask = std::move(ask)] { return files.AskMeanwhile(ask); };
        return ask();
    }
    /// Once all are written.
    bool Commit() {
        return std::ranges::all_of(m_sets, [](auto& entry) { return entry.second.Commit(); });
    }

private:
    /// By their paths without the extension.
    std::map<QString, LitFileSet> m_sets;
};

/// A copy elsewhere goes without the pictures that the document names but nobody has. In its own
/// place that is news only of files that the document has had.
void TellMissingFiles(CLitVornic& core, const QString& document, bool isCopy) {
    const bool isPackage = CLitIO::GetExtension(document).toLower() == GetPackageExtension();
    std::vector<QString> references;
    core.GetSceneManager()->CollectFileReferences(references, isPackage);
    // A package needs no server, other documents lead to what is there.
    const auto isOnServer = [isPackage](const QString& reference) {
        return reference.contains(u"://") &&
               !(isPackage &&
                 LitRemoteFolders::Instance().FindPicture(CLitURI(reference)).isEmpty());
    };
    QStringList missing, packages, loose;
    std::set<QString>& leftOut = core.GetIOManager()->GetFileOrigins().m_answers.m_leftOut;
    for (const QString& reference : references) {
        const QString extension = CLitIO::GetExtension(reference).toLower();
        if (isPackage && extension == GetPackageExtension())
            packages << core.GetIOManager()->FindResourceFile(reference);
        if (const QString file = core.GetIOManager()->FindResourceFile(reference);
            isPackage && LitIsLooseDocument(file) &&
            (leftOut.insert(LitGetOrigin(file)).second || isCopy))
            loose << reference;
        const CLitIOManager& io = *core.GetIOManager();
        const bool isNews = io.HasResource(reference) && !io.m_lostFiles.contains(reference);
        if ((isNews || (isCopy && LitIsPicture(reference))) && !reference.contains(u"%QM%") &&
            !isOnServer(reference) &&
            !QFileInfo(LitFindPicture(io, reference, LIT_MISSING_IGNORED)).isReadable())
            missing << CLitIO::GetFileName(QString(reference).replace(u'\\', u'/'));
    }
    if (!missing.isEmpty())
        LitReportFileError(&core, LIT_FILE_WITHOUT_PICTURES, {document, LitListFiles(missing)});
    QStringList lost = LitListLostPackages(core.GetDocumentPath(), packages);
    // What the document itself leads to has been told.
    lost.removeIf([&](const QString& file) { return std::ranges::count(references, file) > 0; });
    if (!lost.isEmpty())
        LitReportFileError(&core, LIT_FILE_WITHOUT_CHAPTERS, {document, LitListFiles(lost)});
    if (!loose.isEmpty())
        LitReportFileError(&core, LIT_FILE_WITHOUT_LOOSE, {document, LitListFiles(loose)});
}

/// Documents and geometry to which the parts below a group refer.
void CollectFiles(CLitAssyGroup& group, std::set<QString>& files) {
    for (CLitAssyNode& child : group.GetChildren()) {
        CLitAssyGroup* const below = child.AsGroup();
        if (!below) continue;
        const CLitActor* const actor = child.AsActor();
        const QString file = actor ? LitIsTakenIn(*actor) ? QString() : actor->GetSourceFile()
                                   : below->GetAbsoluteInstanceOfPath();
        if (!file.isEmpty()) files.insert(file);
        // What a document names there belongs to it.
        if (actor || file.isEmpty()) CollectFiles(*below, files);
    }
}

/// A copy in another folder refers to files that lie with the former document.
void TellOtherFiles(CLitVornic& core, const QString& document) {
    std::set<QString> files;
    CollectFiles(*core.GetSceneManager()->GetAssyRoot(), files);
    if (const CLitScenarioManager* const scenarios = core.GetScenarioManager())
        for (const LitRef<CLitScenario>& child : scenarios->GetRootScenario().GetChildren())
            files.insert(child->m_strAbsoluteFilename);
    if (const CLitKPropertyManager* const definitions = core.GetPropertyManager())
        files.insert(definitions->GetExternalFilePath());
    std::vector<QString> references;
    core.GetSceneManager()->CollectFileReferences(references, false);
    for (const QString& reference : references)
        if (const QString file = core.GetIOManager()->FindResourceFile(reference);
            LitIsLooseDocument(file))
            files.insert(file);
    const QString folder = LitGetRealPath(CLitIO::GetFolder(document));
    std::erase_if(files, [&folder](const QString& file) {
        return !IsExistingFile(file) || LitIsPassingFile(file) ||
               LitIsInFolder(LitGetRealPath(file), folder);
    });
    if (!files.empty())
        LitReportFileError(&core, LIT_FILE_USES_OTHERS,
                           {document, LitListFiles(QStringList(files.begin(), files.end()))});
}

/// Their next versions won't arrive in the document any more, which isn't what people expect.
void TellCopiedProducts(CLitVornic& core, const QString& document) {
    CLitIOManager& io = *core.GetIOManager();
    CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
    if (!demand) return;
    std::vector<CLitAssyNode*> nodes;
    core.GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
    LitEditedProducts& products = demand->GetEditedProducts();
    // The save has replaced these.
    const QSet<QString> own{LitGetRealPath(document),
                            LitGetRealPath(io.GetProjectFiles().m_product)};
    std::set<QString> files;
    for (CLitAssyNode* const node : nodes) {
        CLitAssyGroup* const group = node->IsActor() ? nullptr : node->AsGroup();
        if (!group || !group->GetInstanceOfPath().isEmpty()) continue;
        QString file = io.GetTakenIn(*group);
        if (file.isEmpty()) file = products.GetProductOfChangedCopy(*group, io.GetDocumentPath());
        if (!file.isEmpty() && !own.contains(LitGetRealPath(file)) && products.IsNews(*group))
            files.insert(file);
    }
    if (!files.empty())
        LitReportFileError(&core, LIT_FILE_HOLDS_COPIES,
                           {document, LitListFiles(QStringList(files.begin(), files.end()))});
}

/// Loose files take along what the document leads to itself. The package from which it came may
/// hold more.
void KeepLeftOut(CLitVornic& core, const QString& package, const QString& document) {
    const CLitIOManager& io = *core.GetIOManager();
    std::vector<QString> references;
    core.GetSceneManager()->CollectFileReferences(references, false);
    QStringList packages;
    for (const QString& reference : references)
        if (const QString file = io.FindResourceFile(reference);
            CLitIO::GetExtension(file).toLower() == GetPackageExtension())
            packages << file;
    const auto names = LitPackedDocuments(package, {}, io.GetKnownPasswords())
                           .KeepLeftOut(document, {package}, packages, {});
    if (!names)
        LitReportFileError(&core, LIT_FILE_LEFT_BEHIND, {document, package});
    else if (!names->isEmpty())
        LitReportFileError(&core, LIT_FILE_LEFT_OUT, {document, LitListFiles(*names)});
}

} // namespace

/// What the clock showed, which is all that files keep of it.
static QDateTime GetClockTime(const CLitVersionHistory& save) {
    const QDateTime date = save.GetDateTime();
    return {date.date(), date.time(), Qt::UTC};
}

/// The save in progress gets a version and a number after those of another one.
static void GoBeyond(CLitVersionHistoryList& history, const CLitVersionHistory& other) {
    const LitRef<CLitVersionHistory> next = LitClone(*history.m_pending);
    if (!CLitVersionHistoryList::IsVersionGreater(next->GetVersionNumber(),
                                                  other.GetVersionNumber())) {
        history.m_previousVersion = other.GetVersionNumber();
        history.m_currentVersion =
            CLitVersionHistoryList::NextVersionNumber(history.m_previousVersion);
        next->SetVersionNumber(history.m_currentVersion);
    }
    if (next->GetAutoSaveNumber() <= other.GetAutoSaveNumber()) {
        history.m_nSaveCounter = other.GetAutoSaveNumber();
        history.m_nSaveCounter = history.GetNextSaveNumber();
        next->SetAutoSaveNumber(history.m_nSaveCounter);
    }
    history.m_pending = next;
}

/// The saves that its document has had since the project's last one go into the project's history,
/// too, such as those of packages. False when there are none.
static bool AddDocumentSaves(CLitVersionHistoryList& project,
                             const CLitVersionHistoryList& document) {
    const auto& known = project.m_entries;
    std::vector<LitRef<CLitVersionHistory>> saves = document.m_entries;
    // Also when the clock was set back meanwhile, these come after the last one that both know.
    std::set<QDateTime> dates;
    for (const LitRef<CLitVersionHistory>& save : known)
        dates.insert(GetClockTime(*save));
    const auto common = std::find_if(saves.rbegin(), saves.rend(),
                                     [&dates](const LitRef<CLitVersionHistory>& save) {
                                         return dates.contains(GetClockTime(*save));
                                     });
    const QDateTime last = known.empty() ? QDateTime() : GetClockTime(*known.back());
    if (common != saves.rend())
        saves.erase(saves.begin(), common.base());
    else if (last.isValid())
        std::erase_if(saves, [&last](const LitRef<CLitVersionHistory>& save) {
            return GetClockTime(*save) <= last;
        });
    for (const LitRef<CLitVersionHistory>& save : saves) {
        // The user has prepared the last one.
        if (project.m_pending && save != saves.back()) {
            project.m_entries.push_back(save);
            GoBeyond(project, *save);
            continue;
        }
        project.EnsureCurrentEntry();
        CLitVersionHistory& entry = *known.back();
        entry.SetUserName(save->GetUserName());
        entry.SetDateTime(save->GetDateTime());
        entry.SetProduct(save->GetProduct());
        entry.SetComment(save->GetComment());
    }
    return !saves.empty();
}

/// The open project, or a new one, as it is saved with its document, which has been written.
static LitRef<CLitProjectSet> PrepareProject(CLitVornic& core, const LitProjectFiles& files) {
    LitRef<CLitProjectSet> project = core.GetProjectSet();
    const bool isNew = !project;
    if (isNew) {
        project = LitMake<CLitProjectSet>();
        project->CopyProjectOptions(core.GetProjectOptions());
    }
    // The project is opened by these alone.
    const auto refer = [folder = QDir(CLitIO::GetFolder(files.m_project))](const QString& path) {
        // Scripts name files as seen from the working folder.
        return folder.relativeFilePath(QFileInfo(path).absoluteFilePath());
    };
    project->SetProductRoot(refer(files.m_product));
    if (core.GetViewportManager()) project->SetViewRoot(refer(files.m_views));
    if (core.GetScenarioManager()) project->SetScenarioRoot(refer(files.m_scenario));
    const CLitIOManager& io = *core.GetIOManager();
    if (const auto own = isNew ? io.CopyVersionHistory() : nullptr)
        project->SetVersionHistory(own); // this save is its last
    else if (!io.GetVersionHistory() ||
             !AddDocumentSaves(project->GetVersionHistory(), *io.GetVersionHistory()))
        project->GetVersionHistory().EnsureCurrentEntry();
    return project;
}

bool CLitIOManager::SaveDocument(const QString& target, bool withGeometry,
                                 const LitProjectFiles& places) {
    // Its other files lie beside the document itself.
    const QString path = FollowLink(target);
    if (LitIsNameTooLong(path)) {
        LitReportNotSaved(m_pVornic, target, CLitIO::GetFolder(path));
        return false;
    }
    const QString title = CLitIO::RemoveExtension(path) + u'.';
    const QString geometry = title + GetGeometryExtension(false);
    CLitSceneManager& scene = *m_pVornic->GetSceneManager();
    if (CLitLoadOnDemandManager* const demand = m_pVornic->GetLoadOnDemandManager())
        demand->GetEditedProducts().LinkCopies(path, *this);
    LitPassingContent passing(*m_pVornic, {path, geometry});
    if (!scene.PrepareSave(false)) return false;
    LitFilesAlong along(*m_pVornic, path, m_resources);
    if (!along.Confirm()) return false;
    scene.StopOutlineThread();
    const auto end = qScopeGuard([&scene] { scene.StartOutlineThread(); });
    scene.IdentifyGeometry();

    const LitRef<CLitVersionHistoryList> history = CopyVersionHistory();
    const auto getPlace = [&title](const QString& place, const QString& extension) {
        return place.isEmpty() ? title + extension : FollowLink(place);
    };
    CLitScenarioManager* const scenarios = m_pVornic->GetScenarioManager();
    CLitSaveContext context = MakeContext(*m_pVornic, path);
    // Without scenarios there is no other place for them.
    context.m_bTracks = !scenarios;

    SavedFiles files;
    CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    if (viewports) {
        viewports->IdentifyViews();
        KeepOrderOfViews(*m_pVornic);
    }
    // A project names its files itself. Empty ones need not come along.
    const CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    const bool isAnimated =
        keyframer && (!keyframer->GetAnimatedObjects().empty() || !keyframer->GetMarkers().empty());
    if (scenarios && isAnimated && places.m_scenario.isEmpty())
        context.m_filesBeside << GetScenarioExtension(false);
    if (viewports && places.m_views.isEmpty() && !ListLooseViews(*viewports).empty())
        context.m_filesBeside << GetViewsExtension(false);
    bool isSaved = m_pVornic->GetObjGlobalServer()->Save(files.Add(path), context);
    if (isSaved && withGeometry) isSaved = scene.SaveGeometryFile(path, files.Add(geometry), false);
    if (isSaved && scenarios) {
        const QString scenario = getPlace(places.m_scenario, GetScenarioExtension(false));
        isSaved = scenarios->SaveScenario(scenario, files.Add(scenario));
    }
    if (isSaved && viewports) {
        const std::vector<CLitView*> views = ListLooseViews(*viewports);
        isSaved = m_pVornic->GetObjGlobalServer()->SaveViews(
            files.Add(getPlace(places.m_views, GetViewsExtension(false))), &views);
    }
    const bool isProject = isSaved && !places.m_project.isEmpty();
    const CLitProjectSet* const open = m_pVornic->GetProjectSet();
    const LitRef<CLitProjectSet> former = isProject && open ? LitClone(*open) : nullptr;
    const LitRef<CLitProjectSet> project = isProject ? PrepareProject(*m_pVornic, places) : nullptr;
    bool isRefused = false;
    const auto replace = [&] {
        isRefused = !MayReplace([&](const auto& ask) { return files.AskMeanwhile(ask); });
        return !isRefused && files.Commit();
    };
    isSaved = isSaved && (project ? project->SaveFile(places.m_project, replace) : replace());
    if (isProject) m_pVornic->SetProjectSet(isSaved ? project : former);
    if (isSaved && passing.KeepReplaced()) m_geometryFile = geometry;
    // The document is whole without the pictures of its views.
    if (isSaved && viewports) viewports->SaveViewThumbnails(CLitIO::GetFolder(path));
    if (const QStringList failed = isSaved ? along.Copy() : QStringList(); !failed.isEmpty())
        LitReportFileError(m_pVornic, LIT_FILE_LEFT_BEHIND, {target, LitListFiles(failed)});
    if (const QStringList& names = along.GetBesideOthers(); isSaved && !names.isEmpty())
        LitReportFileError(m_pVornic, LIT_FILE_BESIDE_OTHERS, {target, LitListFiles(names)});
    if (const QStringList lost = isSaved ? passing.ListLost() : QStringList(); !lost.isEmpty())
        LitReportFileError(m_pVornic, LIT_FILE_HOLDS_LOST, {target, LitListFiles(lost)});
    if (!isSaved) SetVersionHistory(history);
    if (!isSaved && !isRefused) {
        const QString& unsaved = isProject ? places.m_project : target;
        const QString place = FollowLink(unsaved);
        LitReportNotSaved(m_pVornic, unsaved, CLitIO::GetFolder(place), QFileInfo(place).size());
    }
    return isSaved;
}

// A project may come from anybody: it has nothing written outside its folder, and nothing replaced
// but what was read through it.
LitProjectFiles CLitIOManager::ChooseProjectFiles(const QString& path) const {
    const bool isOpen = LitGetRealPath(path) == LitGetRealPath(m_projectFiles.m_project);
    const LitProjectFiles former = isOpen ? m_projectFiles : LitProjectFiles();
    const auto findNamed = [&path](const QString& name, const QString& own,
                                   const QString& extension) {
        const QString reference = CLitURI(path).Combine(CLitURI(name));
        // Its name may differ in case.
        const QString present = CLitIO::FindPath(reference);
        const QString place = present.isEmpty() ? reference : present;
        const QString file = LitGetRealPath(place);
        const bool isOurs = CLitIO::GetExtension(file).toLower() == extension.toLower() &&
                            LitIsInFolder(file, LitGetRealPath(CLitIO::GetFolder(path))) &&
                            (!CLitIO::PathExists(file) || file == LitGetRealPath(own));
        return isOurs ? place : QString();
    };
    // Nobody is asked when an open project is saved in its place.
    const auto makePlace = [isOpen](const QString& title, const QString& extension) {
        QString place = title + u'.' + extension;
        for (int number = 1; isOpen && CLitIO::PathExists(place); ++number)
            place = QStringLiteral("%1_%2.%3").arg(title, QString::number(number), extension);
        return place;
    };

    const CLitProjectSet* const project = m_pVornic->GetProjectSet();
    LitProjectFiles files{.m_project = path};
    if (project)
        files.m_product =
            findNamed(project->GetProductRoot(), former.m_product, GetDocumentXmlExtension(false));
    // Beside another product the names may mean files of the former one.
    if (project && !files.m_product.isEmpty()) {
        files.m_scenario =
            findNamed(project->GetScenarioRoot(), former.m_scenario, GetScenarioExtension(false));
        files.m_views = findNamed(project->GetViewRoot(), former.m_views, GetViewsExtension(false));
    } else {
        files.m_product = makePlace(CLitIO::RemoveExtension(path), GetDocumentXmlExtension(false));
    }
    const QString title = CLitIO::RemoveExtension(files.m_product);
    if (files.m_scenario.isEmpty())
        files.m_scenario = makePlace(title, GetScenarioExtension(false));
    if (files.m_views.isEmpty()) files.m_views = makePlace(title, GetViewsExtension(false));
    return files;
}

QStringList CLitIOManager::ListReplacedFiles(const QString& target) const {
    const QString extension = CLitIO::GetExtension(target).toLower();
    const bool isProject = extension == GetProjectExtension();
    if (!isProject && extension != GetDocumentXmlExtension() && extension != u"xml") return {};
    if (isProject && LitGetRealPath(target) == LitGetRealPath(m_projectFiles.m_project)) return {};
    const QString document = isProject ? ChooseProjectFiles(target).m_product : FollowLink(target);
    if (CLitIO::PathExists(document)) return isProject ? QStringList(document) : QStringList();
    const QString title = CLitIO::RemoveExtension(document) + u'.';
    QStringList replaced;
    for (const QString& other :
         {GetGeometryExtension(false), GetScenarioExtension(false), GetViewsExtension(false)})
        if (const QString file = CLitIO::FindPath(title + other); !file.isEmpty()) replaced << file;
    return replaced;
}

bool CLitIOManager::SaveProject(const QString& path, bool withGeometry) {
    const LitProjectFiles files = ChooseProjectFiles(path);
    if (!SaveDocument(files.m_product, withGeometry, files)) return false;
    m_projectFiles = files;
    return true;
}

bool CLitIOManager::FollowFolder(const QString& target) {
    const QString document = GetDocumentPath();
    const QString former = CLitIO::GetFolder(document), folder = CLitIO::GetFolder(target);
    const auto follow = [&](QString& path) {
        const CLitURI address(path);
        if (address.GetKind() == LIT_URI_URL || address.IsRelative() || IsExistingFile(path))
            return false;
        const QString place = QDir::cleanPath(folder + u'/' + QDir(former).relativeFilePath(path));
        const bool isThere = IsExistingFile(place);
        if (isThere) path = place;
        return isThere;
    };
    QString moved = m_pVornic->GetProjectSet() ? m_projectFiles.m_product : document;
    if (document.isEmpty() || CLitIO::FolderExists(former) || !follow(moved)) return false;
    // Another document may lie there, or another state of this one, with other pictures.
    platform::XmlDocument saved;
    const auto history = LitMake<CLitVersionHistoryList>();
    if (!saved.load(moved) || saved.documentElement().attribute("FileIdent") != m_fileIdent)
        return false;
    for (const platform::XmlElement& section : saved.documentElement().children("Server"))
        history->ReadXml(section);
    if (m_history && history->GetHistoryText() != m_history->GetHistoryText()) return false;

    std::vector<QString> references;
    m_pVornic->GetSceneManager()->CollectFileReferences(references);
    for (const QString& reference : references) {
        // What hasn't gone along is where it was, seen from the former folder.
        QString place = QDir::cleanPath(QDir(former).absoluteFilePath(reference));
        if (!HasResource(reference) && (IsExistingFile(place) || follow(place)))
            m_resources[reference] = place;
    }
    for (std::map<QString, QString>* const files : {&m_resources, &m_missingFiles})
        for (auto& [reference, path] : *files)
            follow(path);
    std::vector<CLitAssyNode*> nodes;
    m_pVornic->GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes) {
        CLitActor* const actor = node->AsActor();
        if (QString source = actor ? actor->GetSourceFile() : QString(); follow(source))
            actor->SetSourceFile(source);
        CLitAssyGroup* const group = node->AsGroup();
        QString path = group ? group->GetAbsoluteInstanceOfPath() : QString();
        if (!follow(path)) continue;
        const QString reference = group->GetInstanceOfPath();
        group->SetInstance(CLitURI(reference).IsRelative() ? reference : path, path,
                           group->IsInstanceResolved(), group->IsInstanceLoaded());
    }
    if (const CLitScenarioManager* const scenarios = m_pVornic->GetScenarioManager())
        for (const LitRef<CLitScenario>& child : scenarios->GetRootScenario().GetChildren())
            follow(child->m_strAbsoluteFilename);
    for (QString* const path :
         {&m_geometryFile, &m_projectFiles.m_project, &m_projectFiles.m_product,
          &m_projectFiles.m_scenario, &m_projectFiles.m_views})
        follow(*path);
    QString opened = document;
    follow(opened);
    SetDocumentPath(opened);
    m_origins.AddOpened(opened);
    return true;
}

bool CLitIOManager::SaveByExtension(const QString& currentPath, const QString& target,
                                    const QString& password, bool output) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene || !m_pVornic->GetObjGlobalServer()) return false;
    if (FollowFolder(target)) return SaveByExtension(GetDocumentPath(), target, password, output);
    const auto reported = [&](bool isSaved) {
        if (!isSaved) LitReportNotSaved(m_pVornic, target, CLitIO::GetFolder(target));
        return isSaved;
    };
    const QString extension = CLitIO::GetExtension(target).toLower();
    const auto told = [&](bool isSaved) {
        CLitProjectSet* const project = isSaved ? m_pVornic->GetProjectSet() : nullptr;
        if (project && m_history) AddDocumentSaves(project->GetVersionHistory(), *m_history);
        if (!isSaved) return false;
        TellMissingFiles(*m_pVornic, target, target != currentPath);
        if (extension != GetPackageExtension()) {
            TellCopiedProducts(*m_pVornic, target);
            KeepLeftOut(*m_pVornic, currentPath, target);
        }
        if (target == currentPath) return true;
        if (extension != GetPackageExtension() &&
            CLitIO::GetFolder(target) != CLitIO::GetFolder(currentPath))
            TellOtherFiles(*m_pVornic, target);
        return true;
    };
    if (extension == GetPackageExtension())
        return told(scene->SavePackage(currentPath, target, password));
    if (extension == GetDocumentXmlExtension() || extension == u"xml")
        return told(SaveDocument(target, output));
    if (extension == GetProjectExtension()) return told(SaveProject(target, output));
    if (extension == GetGeometryExtension() || extension == GetShortGeometryExtension()) {
        if (!scene->PrepareSave(true)) return false;
        scene->StopOutlineThread();
        scene->IdentifyGeometry();
        const bool isSaved = scene->SaveGeometryFile(target, target, true);
        scene->StartOutlineThread();
        return reported(isSaved);
    }
    if (extension == GetViewsExtension())
        return reported(m_pVornic->GetObjGlobalServer()->SaveViews(target));
    if (extension == GetScenarioExtension()) {
        CLitScenarioManager* const scenarios = m_pVornic->GetScenarioManager();
        return reported(scenarios && scenarios->SaveScenario(target, target));
    }

    const bool isReduced = s_reducedFormats.contains(extension);
    if (!isReduced && extension != u"nerb") return false;
    const ExportErrors errors;
    if (isReduced && GetIOReduceAccuracy()) return scene->ExportViaTemporaryDocument(target);
    return sglWriteModelFile(ToSystemPath(target).toStdString(), scene->GetSceneRoot());
}
