/*
 * Carries out a script's calls for images, printing, saving and merging. Targets pass through
 * ResolveTarget and sources through ResolveSource, which share a record of the names written so
 * far. SaveVRK first decides whether the path is the document's own or that of a copy, and refuses
 * combinations that don't fit. After writing, it marks the document as saved, or leaves it as it
 * was with the help of CopyScope. The print calls pass commands to the view window and do nothing
 * without one.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitUnaskedChanges.h"
#include "Fennix/net/LitURI.h"
#include "gui/player/LitErrorsLater.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWEmbedFrameWnd.h"
#include "gui/player/LitTypingPause.h"
#include "platform/DispatchTable.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <vector>

// Images, printing, saving and merging.

namespace {

/// While it lives, the document is written elsewhere, and stays that of its own files, with their
/// versions and resources.
class CopyScope {
public:
    explicit CopyScope(CLitVornic& core)
        : m_core(core),
          m_history(core.GetIOManager()->CopyVersionHistory()),
          m_files(core.GetIOManager()->GetProjectFiles()),
          m_project(core.GetProjectSet()) {
        // The document works with a clone while the copy is written, so changes to the set don't
        // reach the original, which the destructor puts back.
        if (m_project) core.SetProjectSet(LitClone(*m_project));
        std::vector<QString> references;
        core.GetSceneManager()->CollectFileReferences(references);
        // Has to come before the loop, which notes the files that the manager knows after
        // fetching.
        core.GetIOManager()->FetchResources(references);
        for (const QString& reference : references)
            m_resources[reference] = core.GetIOManager()->GetResource(reference);
    }
    ~CopyScope() {
        CLitIOManager& io = *m_core.GetIOManager();
        // Only references whose file has changed are set again. An empty name means that no file
        // was known at the start, so there is nothing to put back.
        for (const auto& [reference, file] : m_resources)
            if (!file.isEmpty() && io.GetResource(reference) != file)
                io.SetResource(reference, file);
        // Of those that aren't there, copies stand in again.
        io.RestoreFiles();
        m_core.GetIOManager()->SetVersionHistory(m_history);
        m_core.GetIOManager()->SetProjectFiles(m_files);
        m_core.SetProjectSet(m_project);
    }
    CopyScope(const CopyScope&) = delete;
    CopyScope& operator=(const CopyScope&) = delete;

private:
    CLitVornic& m_core;
    const LitRef<CLitVersionHistoryList> m_history;
    const LitProjectFiles m_files;
    const LitRef<CLitProjectSet> m_project;
    /// Files by the names that the document has for them.
    std::map<QString, QString> m_resources;
    // Declared last, so it is made after the other fields but before the constructor's body runs,
    // and it ends only after the destructor's body has put everything back.
    const LitViewForCopy m_view{m_core};
};

bool SavePicture(const QString& path, CLitVornic* core, bool isWhole) {
    return core && CLitUICommands(core->GetCurrentViewport(), core)
                       .SaveHighResolutionImage(path, isWhole ? LitImageExtent::LIT_WINDOW
                                                              : LitImageExtent::LIT_SHOWN);
}

} // namespace

static const platform::MemberRegistrar<CLitVornicAPI> s_fileMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(142, "Merge", &Api::Merge, "sFileName");
    table.method(148, "SaveVRK", &Api::SaveVRK, "strFilePath", "strPassword");
    table.property(149, "Password", &Api::GetPassword, &Api::SetPassword);
    table.method(150, "SaveImage", &Api::SaveImage, "strPathName");
    table.method(202, "PrintPreview", &Api::PrintPreview);
    table.method(203, "Print", &Api::Print);
    table.method(204, "PrintSetup", &Api::PrintSetup);
    table.method(268, "SaveImageFullViewport", &Api::SaveImageFullViewport, "strPathName");
});

QString CLitVornicAPI::ResolveTarget(const QString& name) const {
    const QString path = ResolveName(name);
    // If a name resolves to a URL, the name itself becomes the target, as the script gave it. It
    // is noted so that ResolveSource later finds the file written here and not the one at the URL.
    if (CLitURI(path).GetKind() != LIT_URI_URL) return path;
    m_written.insert(name);
    return name;
}

// A name that was written counts as the local file only while that file exists; once it is gone,
// the name is resolved like others.
QString CLitVornicAPI::ResolveSource(const QString& name) const {
    // Others' files of that name aren't meant.
    return m_written.contains(name) && IsExistingFile(name) ? name : ResolveName(name);
}

// Gives a path that can be opened locally, which for a URL is that of a downloaded copy. If the
// download fails, the path is empty, and callers have to cope with that.
QString CLitVornicAPI::FetchFile(const QString& name) const {
    const QString path = ResolveSource(name);
    const CLitURI place(path);
    if (place.GetKind() != LIT_URI_URL) return CLitIO::FindPath(path);
    CLitURI copy;
    if (!CLitIO::DownloadResource(place, copy)) return {};
    LitRemoteFolders::Instance().AddLast(copy.ToString());
    return copy.ToString();
}

bool CLitVornicAPI::SaveImage(const QString& path) {
    return SavePicture(ResolveTarget(path), m_pVornic, false);
}

bool CLitVornicAPI::SaveImageFullViewport(const QString& path) {
    return SavePicture(ResolveTarget(path), m_pVornic, true);
}

void CLitVornicAPI::PrintPreview() {
    if (CLitOGLWnd* const view = GetViewWindow()) view->OnCmdMsg(COMMAND_PRINT_PREVIEW, nullptr);
}

void CLitVornicAPI::Print() {
    if (CLitOGLWnd* const view = GetViewWindow()) view->OnCmdMsg(COMMAND_PRINT, nullptr);
}

void CLitVornicAPI::PrintSetup() {
    if (CLitOGLWnd* const view = GetViewWindow()) view->OnCmdMsg(COMMAND_PRINT_SETUP, nullptr);
}

bool CLitVornicAPI::SaveVRK(const QString& name, const QString& password) {
    CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    if (!io || !(GetLoadSaveFlags(io->m_record, 2) & LIT_RIGHT_SAVE)) return false;
    const QString path = ResolveTarget(name);
    if (!MaySaveTo(path)) return false;
    const QString ownPath = GetDocumentPath();
    // Both paths go through LitGetRealPath, so two spellings of one place count as the same. A
    // document without a path of its own can only be saved as a copy here.
    const bool isOwn = !ownPath.isEmpty() && LitGetRealPath(path) == LitGetRealPath(ownPath);
    const QString extension = CLitIO::GetExtension(path).toLower();
    const bool isXml = ListXmlExtensions().contains(extension);
    // The extension is put in lower case and the comparison respects case, so the getters have to
    // answer in lower case.
    const auto isPartFile = [](const QString& file) {
        return QStringList{GetGeometryExtension(), GetShortGeometryExtension(), GetViewsExtension(),
                           GetScenarioExtension()}
            .contains(CLitIO::GetExtension(file).toLower());
    };
    const bool isPart = isPartFile(path);
    const bool isLoose = isXml || isPart;
    // A password given for such a file fails the call, so the script doesn't take the file for a
    // locked one.
    if (isLoose && !password.isEmpty()) return false;
    // A package would be no substitute for the model of another program, nor a part for all.
    if (isOwn && !isXml && extension != GetPackageExtension()) return false;
    // The document's own parts go with the document alone.
    if (isPart && ListXmlExtensions().contains(CLitIO::GetExtension(ownPath).toLower()) &&
        CLitIO::RemoveExtension(LitGetRealPath(path)) ==
            CLitIO::RemoveExtension(LitGetRealPath(ownPath)))
        return false;
    // Nor does a copy take the place of parts that were saved alone.
    if (!isOwn && std::ranges::any_of(io->ListReplacedFiles(path), isPartFile)) return false;
    CLitOGLWnd* const view = GetViewWindow();
    // Nobody answers a script whether what others have saved there may go, before or while it
    // writes.
    const auto mayReplace = [&] { return !isOwn || !view || !view->HaveOthersSaved(path); };
    // This early answer spares the work if it is already no. The hook below asks again during the
    // writing, as others may save in between.
    if (!mayReplace()) return false;
    // The hook refers to mayReplace, which is declared before it and so outlives it. The former
    // hook returns on every way out of the method.
    const QScopedValueRollback<LitMayReplace> lastWord(
        io->m_mayReplace, [&mayReplace](const auto&) { return mayReplace(); });
    // A locked document stays locked, unless the script has emptied its "Password" before.
    const bool keepsLock = isOwn && !isXml && password.isEmpty() && !io->GetPassword().isEmpty();
    // For a copy only the argument counts, so an empty one writes it without a password even if
    // the document has one. For the document's own package, an argument "b" replaces the old
    // password, and an empty argument keeps it.
    const QString lock = keepsLock ? io->GetOwnPassword() : password;
    std::optional<LitTypingPause> typing;
    if (view) typing.emplace(*view);
    const LitErrorsLater errors(*m_pVornic);
    {
        // The inner block ends before the steps that follow the save, so the document has its own
        // state back by then. That also holds when the save fails and returns from within.
        // Declared first, the scope ends after the two rollbacks below.
        std::optional<CopyScope> copy;
        if (!isOwn)
            copy.emplace(*m_pVornic);
        else if (view)
            view->TakeIntoViewUnasked();
        // What is answered to a script holds for no save of the user's own.
        const QScopedValueRollback answers(io->GetFileOrigins().m_answers);
        // Nobody answers a script whether values without a definition may go.
        const QScopedValueRollback unasked(m_pVornic->GetPropertyManager()->m_bLosesUnasked, true);
        // A copy takes the place of nothing.
        const QString replaced = isOwn ? ownPath : QString();
        // Parts and XML files are written by their extension. Everything else becomes a package,
        // including a copy with an unknown extension.
        if (!(isLoose ? io->SaveByExtension(ownPath, path, lock)
                      : m_pVornic->GetSceneManager()->SavePackage(replaced, path, lock)))
            return false;
    }
    // A copy can be opened with its password, and the document keeps its own.
    io->AddKnownPassword(lock);
    // A copy returns here, before the modified mark is cleared and the password set, because
    // changes in the document may still be unsaved in its own file.
    if (!isOwn) {
        if (auto* const frame = dynamic_cast<CLitPWEmbedFrameWnd*>(GetFrame()))
            frame->OnCopySaved(path);
        return true;
    }
    SetModified(false);
    // An XML file is written with an empty lock, and setting that would wipe the password that the
    // document holds.
    if (!isXml) io->SetPassword(lock);
    if (view) view->OnSaved(ownPath);
    return true;
}

QString CLitVornicAPI::GetPassword() const {
    return m_pVornic ? m_pVornic->GetIOManager()->GetPassword() : QString();
}

void CLitVornicAPI::SetPassword(const QString& password) {
    if (!m_pVornic) return;
    // While a link is followed, the password only joins the known ones. The current document
    // doesn't get it as its own, and no change is announced.
    if (IsFollowingLink()) return m_pVornic->GetIOManager()->AddKnownPassword(password);
    m_pVornic->GetIOManager()->GivePassword(password);
    OnDocumentChanged();
}

void CLitVornicAPI::Merge(const QString& name) {
    // MergeFile takes over whenever DownloadAndMerge answers false.
    if (m_pVornic && !DownloadAndMerge(name)) MergeFile(name);
}

void CLitVornicAPI::MergeFile(const QString& path) {
    if (!m_pVornic) return;
    m_pVornic->GetIOManager()->KeepWorkFolder(path);
    // A model that can't be opened ends the merge here, so the document isn't marked as modified.
    if (!m_pVornic->GetIOManager()->OpenModel(path)) return;
    m_pVornic->GetIOManager()->GetFileOrigins().AddChosen(path);
    m_pVornic->GetSceneManager()->UpdateScene();
    SetModified(true);
}
