/*
 * Moves views, annotations and resource files between the document and files of their own. Names
 * pass through ResolveTarget before writing and FetchFile before reading, and the engine's
 * managers then do the work. Removing or updating a view is pushed to the command manager as a
 * command. ExportResources does more by itself: it collects the files that the document refers to,
 * chooses names for them and copies them into a folder.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "platform/DispatchTable.h"
#include "platform/SafeFile.h"

#include <QDir>
#include <QFileInfo>

#include <map>
#include <set>

// Views, annotations and resources in files of their own.

static const platform::MemberRegistrar<CLitVornicAPI> s_exchangeMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(224, "ExportAllViews", &Api::ExportAllViews, "strFilename");
    table.method(225, "ExportViews", &Api::ExportViews, "strViewsSelection", "strFilename");
    table.method(226, "ExportViewsPubs", &Api::ExportViewsPubs, "strViewsIDSelection",
                 "strFilename");
    table.method(227, "ExportAllPubs", &Api::ExportAllPubs, "strFilename", "Visibility");
    table.method(228, "ImportViewsData", &Api::ImportViewsData, "strFilename",
                 "strViewIDInsertAfter");
    table.method(229, "ImportPubs", &Api::ImportPubs, "strFilename");
    table.method(230, "RemoveViews", &Api::RemoveViews, "strViewsIDSelection");
    table.method(231, "UpdateView", &Api::UpdateView, "strViewID");
    table.method(256, "ExportResources", &Api::ExportResources, "strFolderName");
    table.method(275, "ImportViewsData2", &Api::ImportViewsData2, "strFilename",
                 "strViewIDInsertAfter", "bForceResolution", "bAllInstances");
});

namespace {

/// The copy can be written to, whatever the original allows.
bool CopyResource(const QString& from, const QString& to) {
    QFile source(from);
    // The folder of the target may not exist yet, because ExportedNames can answer with a name in
    // a subfolder.
    if (!source.open(QFile::ReadOnly) || !QDir().mkpath(CLitIO::GetFolder(to))) return false;
    const QByteArray content = source.readAll();
    // A read error would leave only part of the content, so the target is written only after the
    // whole source was read.
    return source.error() == QFile::NoError && platform::saveFile(to, content);
}

/// Gives each file the place in a folder at which documents there look for its path.
class ExportedNames {
public:
    // Files are served in the order of the calls. After a/x.png has taken x.png, b/x.png becomes
    // b/x.png, and a later c/b/x.png finds both places taken and becomes "x (2).png".
    QString Choose(const QString& path) {
        const QString name = CLitIO::GetFileName(path);
        const QString parent = CLitIO::GetFileName(CLitIO::GetFolder(path));
        const QString below = parent + u'/' + name;
        // Both places are reserved even if only one is used, so the answers for later files depend
        // on those given before.
        const bool isFree = m_taken.insert(name).second;
        // They look there first, so nobody else may have it.
        const bool isFreeBelow = m_taken.insert(below).second;
        if (isFree) return name;
        // An empty parent or "." gives no subfolder of its own, and ".." would lead out of the
        // target folder.
        if (isFreeBelow && !parent.isEmpty() && parent != u"." && parent != u"..") return below;
        const QString extension = CLitIO::GetExtension(name);
        QString numbered;
        // The first round only builds a name, as nothing is inserted while numbered is empty.
        // After that each check tries to reserve the name and goes on to the next number if it was
        // taken.
        for (int number = 2; numbered.isEmpty() || !m_taken.insert(numbered).second; ++number)
            numbered = CLitIO::GetFileTitle(name) + QStringLiteral(" (%1)").arg(number) +
                       (extension.isEmpty() ? QString() : u'.' + extension);
        return numbered;
    }

private:
    std::set<QString> m_taken;
};

} // namespace

bool CLitVornicAPI::ExportAllViews(const QString& path) {
    return m_pVornic && m_pVornic->GetObjGlobalServer()->SaveViews(ResolveTarget(path));
}

bool CLitVornicAPI::ExportViews(const QString& view, const QString& path) {
    // This relies on FindView giving null when there is no document, since m_pVornic isn't checked
    // here. The list may then hold a null pointer, but the return tests found before the list is
    // used.
    CLitView* const found = FindView(view);
    const std::vector<CLitView*> views{found};
    return found && m_pVornic->GetObjGlobalServer()->SaveViews(ResolveTarget(path), &views);
}

bool CLitVornicAPI::ExportViewsPubs(const QString& view, const QString& path) {
    CLitView* const found = FindView(view);
    return found &&
           m_pVornic->GetViewportManager()->ExportViewPublications(*found, ResolveTarget(path));
}

bool CLitVornicAPI::ExportAllPubs(const QString& path, std::int32_t visibility) {
    // The engine gets a value one lower than the script's, so 1 arrives as 0 and 0 as -1.
    return m_pVornic &&
           m_pVornic->GetSceneManager()->ExportPublications(ResolveTarget(path), visibility - 1);
}

bool CLitVornicAPI::ImportViewsData(const QString& path, const QString& insertAfter) {
    return ImportViewsData2(path, insertAfter, true, true);
}

bool CLitVornicAPI::ImportViewsData2(const QString& name, const QString& insertAfter,
                                     bool forceResolution, bool allInstances) {
    const QString path = FetchFile(name);
    const CLitView* const after = FindView(insertAfter);
    // A view that is named but not found fails the call, so that nothing is inserted at an
    // unexpected place. An empty name is allowed and reaches ImportViews as null.
    if (!m_pVornic || (!after && !insertAfter.isEmpty())) return false;
    return m_pVornic->GetViewportManager()->ImportViews(
        path, insertAfter.isEmpty() ? nullptr : after, forceResolution, allInstances);
}

bool CLitVornicAPI::ImportPubs(const QString& name) {
    const QString path = FetchFile(name);
    if (!m_pVornic || !m_pVornic->GetViewportManager()->ImportPublications(path)) return false;
    CLitKSelectionManager& selection = *m_pVornic->GetSelectionManager();
    // Observers are told of the groups only after an import that succeeded; a failed one has
    // returned above.
    selection.Send(&CLitIObsSelection::OnSelectionGroupsChanged, &selection,
                   &selection.GetGroups());
    return true;
}

bool CLitVornicAPI::RemoveViews(const QString& view) {
    CLitView* const found = FindView(view);
    if (!found) return false;
    const auto command = LitMake<CLitCmdChangeListViews>(m_pVornic->GetViewportManager());
    command->RemoveView(found);
    m_pVornic->GetCommandManager()->PushCommand(command);
    return true;
}

bool CLitVornicAPI::UpdateView(const QString& view) {
    CLitView* const former = FindView(view);
    CLitViewport* const viewport = former ? m_pVornic->GetCurrentViewport() : nullptr;
    if (!viewport) return false;
    // A script doesn't switch annotations off for a look alone.
    auto switchedOff = std::exchange(m_pVornic->m_toggledActors, {});
    const LitRef<CLitView> updated = m_pVornic->GetViewManager()->RecaptureView(*former, *viewport);
    // The set is put back before the result is checked, so it also survives a recapture that
    // fails.
    m_pVornic->m_toggledActors = std::move(switchedOff);
    if (!updated) return false;
    const auto command = LitMake<CLitCmdChangeListViews>(m_pVornic->GetViewportManager());
    command->ReplaceView(former, updated.get());
    m_pVornic->GetCommandManager()->PushCommand(command);
    return true;
}

bool CLitVornicAPI::ExportResources(const QString& name) {
    const QString folder = ResolveTarget(name);
    // The folder itself must exist already. Only subfolders are created later, when a file is
    // copied into one.
    if (!m_pVornic || !QFileInfo(folder).isDir()) return false;
    std::vector<QString> references;
    m_pVornic->GetSceneManager()->CollectFileReferences(references);
    // By the files that links to them lead to, the paths by which the document knows them.
    std::map<QString, QString> sources;
    CLitIOManager& io = *m_pVornic->GetIOManager();
    // The map is keyed by the canonical path, and emplace keeps the first entry. A file reached by
    // two references is therefore copied once, under the path of the first. References that lead
    // to no file are passed over without making the call fail.
    for (const QString& reference : references)
        if (const QFileInfo source(
                LitFindPresentState(io, reference, io.FindResourceFile(reference)));
            source.isFile())
            sources.emplace(source.canonicalFilePath(),
                            reference.contains(u"://") ? source.filePath()
                                                       : QString(reference).replace('\\', '/'));
    // What lies there already stays, whichever others are called the same.
    const QString place = QFileInfo(folder).canonicalFilePath();
    // One object serves both passes below, so names reserved in the first are taken in the second.
    ExportedNames names;
    // Choose runs only for files directly in the folder, and must do so before the copies ask for
    // names. If x.png lies there already, it reserves that name and leaves the map, and a/x.png
    // from elsewhere is then copied to a/x.png in the folder.
    std::erase_if(sources, [&](const auto& source) {
        const QFileInfo file(source.first);
        return file.path() == place && names.Choose(source.first) == file.fileName();
    });
    // Stays true if there is nothing to copy. One failure turns the result false, but the
    // remaining files are still copied.
    bool copied = true;
    for (const auto& [source, path] : sources) {
        const QString target = folder + u'/' + names.Choose(path);
        // Skips a target that leads back to its own source, which would otherwise be written over.
        // A target that doesn't exist has an empty canonical path and so never matches.
        if (QFileInfo(target).canonicalFilePath() == source) continue;
        const QString whole = LitMakeWhole(source, io.GetKnownPasswords());
        copied &= !whole.isEmpty() && CopyResource(whole, target);
    }
    return copied;
}
