#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitFileSet.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/net/LitURI.h"
#include "platform/Prompts.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/nodes/sglTransform.h"

#include <QFileInfo>
#include <QScopeGuard>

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
    context.m_referenceBase = core.GetDocumentPath();
    if (const CLitProjectSet* const project = core.GetProjectSet())
        context.m_referenceBase =
            CLitURI(core.GetDocumentPath()).Combine(CLitURI(project->GetProductRoot()));
    return context;
}

/// Those that the document's XML leaves to the views file.
std::vector<CLitView*> ListLooseViews(const CLitViewportManager& viewports) {
    std::vector<CLitView*> views;
    for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind)
        for (const LitRef<CLitView>& view : viewports.GetViews(kind))
            if (!view->m_bAlwaysSave) views.push_back(view.get());
    return views;
}

/// Pictures from packages and from the clipboard lie in folders that go when the program ends:
/// copies beside the document are found by their names. Nothing is replaced.
void KeepPictures(CLitVornic& core, const QString& folder) {
    const QString passing = LitGetRealPath(CLitPreferences::GetInstance().GetPathFolderWork());
    std::vector<QString> references;
    core.GetSceneManager()->CollectFileReferences(references);
    for (const QString& reference : references) {
        const QString path = core.GetIOManager()->FindResourceFile(reference);
        const QString copy = folder + u'/' + CLitIO::GetFileName(reference);
        if (!path.isEmpty() && LitIsInFolder(LitGetRealPath(path), passing) &&
            !CLitIO::PathExists(copy))
            CLitIO::CopyFile(path, copy);
    }
}

} // namespace

bool CLitIOManager::SaveDocument(const QString& target, bool withGeometry) {
    // Its other files lie beside the document itself.
    const QString path = FollowLink(target);
    CLitSceneManager& scene = *m_pVornic->GetSceneManager();
    if (!scene.PrepareSave(false)) return false;
    scene.StopOutlineThread();
    const auto end = qScopeGuard([&scene] { scene.StartOutlineThread(); });
    scene.IdentifyGeometry();

    const LitRef<CLitVersionHistoryList> history = CopyVersionHistory();
    const QString title = CLitIO::GetFileTitle(path) + u'.';
    CLitScenarioManager* const scenarios = m_pVornic->GetScenarioManager();
    CLitSaveContext context = MakeContext(*m_pVornic, path);
    // Without scenarios there is no other place for them.
    context.m_bTracks = !scenarios;

    LitFileSet files(path);
    CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    if (viewports) viewports->IdentifyViews();
    bool isSaved =
        m_pVornic->GetObjGlobalServer()->Save(files.Add(CLitIO::GetFileName(path)), context);
    if (isSaved && withGeometry)
        isSaved =
            scene.SaveGeometryFile(path, files.Add(title + GetGeometryExtension(false)), false);
    if (isSaved && scenarios) {
        const QString name = title + GetScenarioExtension(false);
        isSaved = scenarios->SaveScenario(CLitIO::GetFolder(path) + u'/' + name, files.Add(name));
    }
    if (isSaved && viewports) {
        const std::vector<CLitView*> views = ListLooseViews(*viewports);
        isSaved = m_pVornic->GetObjGlobalServer()->SaveViews(
            files.Add(title + GetViewsExtension(false)), &views);
    }
    isSaved = isSaved && files.Commit();
    // The document is whole without the pictures of its views.
    if (isSaved && viewports) viewports->SaveViewThumbnails(CLitIO::GetFolder(path));
    if (isSaved) KeepPictures(*m_pVornic, CLitIO::GetFolder(path));
    if (!isSaved) {
        SetVersionHistory(history);
        LitReportNotSaved(m_pVornic, target, CLitIO::GetFolder(path), QFileInfo(path).size());
    }
    return isSaved;
}

bool CLitIOManager::SaveProject(const QString& path, bool withGeometry) {
    LitRef<CLitProjectSet> project = m_pVornic->GetProjectSet();
    if (!project) {
        project = LitMake<CLitProjectSet>();
        project->Merge(m_pVornic->GetProjectOptions());
    }
    // A project may come from anybody: it has nothing written outside its folder, and nothing
    // replaced but the product that was read through it.
    const QString reference = CLitURI(path).Combine(CLitURI(project->GetProductRoot()));
    // Its name may differ in case.
    const QString present = CLitIO::FindPath(reference);
    const QString named = LitGetRealPath(present.isEmpty() ? reference : present);
    const bool isOwn = CLitIO::GetExtension(named).toLower() == GetDocumentXmlExtension() &&
                       LitIsInFolder(named, LitGetRealPath(CLitIO::GetFolder(path))) &&
                       (!CLitIO::PathExists(named) || named == LitGetRealPath(m_productFile));
    const QString root = isOwn ? project->GetProductRoot()
                               : CLitIO::GetFileTitle(path) + u'.' + GetDocumentXmlExtension(false);
    const QString product =
        isOwn && !present.isEmpty() ? present : CLitURI(path).Combine(CLitURI(root));
    if (!SaveDocument(product, withGeometry)) return false;
    m_productFile = product;

    // The project is opened by these alone.
    const QString title = CLitIO::RemoveExtension(root) + u'.';
    project->SetProductRoot(root);
    if (m_pVornic->GetViewportManager()) project->SetViewRoot(title + GetViewsExtension(false));
    if (m_pVornic->GetScenarioManager())
        project->SetScenarioRoot(title + GetScenarioExtension(false));
    if (project->GetVersionHistory().m_pending) project->GetVersionHistory().EnsureCurrentEntry();
    if (!project->SaveFile(path)) {
        LitReportNotSaved(m_pVornic, path, CLitIO::GetFolder(path));
        return false;
    }
    m_pVornic->SetProjectSet(project);
    return true;
}

bool CLitIOManager::SaveByExtension(const QString& currentPath, const QString& target,
                                    const QString& password, bool output) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene || !m_pVornic->GetObjGlobalServer()) return false;
    const auto reported = [&](bool isSaved) {
        if (!isSaved) LitReportNotSaved(m_pVornic, target, CLitIO::GetFolder(target));
        return isSaved;
    };
    const QString extension = CLitIO::GetExtension(target).toLower();
    if (extension == GetPackageExtension())
        return scene->SavePackage(currentPath, target, password);
    if (extension == GetDocumentXmlExtension() || extension == u"xml")
        return SaveDocument(target, output);
    if (extension == GetProjectExtension()) return SaveProject(target, output);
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
