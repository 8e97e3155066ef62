#include "engine/actors/ground/LitActorGround.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitFileSet.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLeftChanges.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitUnaskedChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitCrc32.h"
#include "Fennix/services/LitProgressBar.h"
#include "Fennix/services/LitXmlLog.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/pages/document/LitSettingsStep.h"
#include "gui/pages/LitDlgSave.h"
#include "gui/pages/LitDlgSaveImage.h"
#include "gui/pages/LitDlgVornicProperties.h"
#include "gui/player/LitErrorsLater.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "gui/player/LitTypingPause.h"
#include "gui/player/printing/LitPrinter3D.h"
#include "gui/player/printing/LitSeenSheets.h"
#include "gui/player/printing/LitWithoutPanes.h"
#include "platform/Folders.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <QDir>
#include <QFileInfo>
#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QStorageInfo>

#include <algorithm>
#include <optional>
#include <set>

// The commands of the File menu that act on the open document.

namespace {

constexpr int TEXT_SAVE_AS = 76002, TEXT_PACKAGE_FILTER = 76003;
constexpr int TEXT_FILE_PROTECTED = 75110, TEXT_FOLDER_PROTECTED = 75111;
constexpr int TEXT_CHANGED_SINCE_OPENING = 75112, TEXT_CHANGED_WHILE_SAVING = 70014;
constexpr int TEXT_WITHOUT_PASSWORD = 75114, TEXT_UPDATE_VIEW = 70015, TEXT_NOT_SAVED = 70019;
constexpr int TEXT_UPDATE_VIEWS = 70027, TEXT_INCOMPLETE = 71127;
constexpr int TEXT_KEEP_LOOKS = 70030, TEXT_ALSO_KEEP_LOOKS = 70031;
constexpr int TEXT_LOOK_IN_VIEW = 70032, TEXT_LOOK_AT_OPENING = 70033, TEXT_AND_MORE = 70028;

QString GetLowerExtension(const QString& path) { return CLitIO::GetExtension(path).toLower(); }

bool IsRemotePath(const QString& path) { return CLitURI(path).GetKind() == LIT_URI_URL; }

/// Files of other formats would be replaced by something that they aren't.
bool IsOwnFile(const QString& path) {
    return (ListXmlExtensions() << GetPackageExtension()).contains(GetLowerExtension(path)) &&
           !IsRemotePath(path);
}

/// The folder on which the disk or the share with the document is mounted.
QString FindVolume(const QString& path) {
    const QFileInfo file(FollowLink(CLitIO::FindUnpackedDocument(path)));
    return QStorageInfo(file.absolutePath()).rootPath();
}

/// False, too, for a folder that is gone, as that of a disk which was taken out.
bool IsWritableFolder(const QString& folder) {
    return QFileInfo(folder).isDir() && !IsWriteProtected(folder);
}

bool CanReplace(const CLitOGLWnd& view) {
    const QFileInfo file(FollowLink(view.GetPath()));
    return !view.IsVolumeAway() && !IsWriteProtected(file.filePath()) &&
           IsWritableFolder(file.absolutePath());
}

/// False, with the reason, when another file has to be found for the document.
bool MayReplace(const CLitOGLWnd& view) {
    if (CanReplace(view)) return true;
    const QString& path = view.GetPath();
    const QFileInfo file(FollowLink(path));
    const bool isProtected = IsWriteProtected(file.filePath());
    platform::tell(platform::text(isProtected ? TEXT_FILE_PROTECTED : TEXT_FOLDER_PROTECTED,
                                  {isProtected ? path : file.absolutePath()}));
    return false;
}

QString GetPackagePath(const QString& path) {
    return CLitIO::RemoveExtension(path) + u'.' + GetPackageExtension();
}

/// A copy that a download, a mail program, an archive's window or a PDF reader has made for the
/// player: whatever is saved there is lost.
bool IsPassingCopy(const CLitVornic& core, const QString& path) {
    if (path.isEmpty()) return false;
    return path == core.GetIOManager()->GetDownloadedPath() || CLitIO::FindWorkFolder(path) ||
           LitIsMadeForLook(path);
}

/// Without its extension.
QString GetProposedTitle(const CLitOGLWnd& view) {
    // What came in a package is looked for beside that.
    const QString document = CLitIO::FindUnpackedDocument(view.GetPath());
    const QFileInfo file(document);
    const bool staysThere = !IsRemotePath(document) &&
                            !IsPassingCopy(*view.GetVornic(), document) && file.isAbsolute() &&
                            !view.IsVolumeAway() && IsWritableFolder(file.path());
    const QDir folder(staysThere ? file.path() : platform::documentsFolder());
    return CLitIO::RemoveExtension(folder.filePath(LitGetDocumentName(view.GetPath())));
}

QString GetProposedPath(const CLitOGLWnd& view, const QString& extension) {
    if (view.GetPath().isEmpty()) return {};
    const QString title = GetProposedTitle(view);
    // The dialog would open a folder of that name.
    return QFileInfo(title).isDir() ? title + u'.' + extension : title;
}

/// For a document whose file has to stay as it is. The new one is of the same kind: a package would
/// hold copies of what loose files are linked to.
QString GetPathBeside(const CLitOGLWnd& view) {
    const QString title = GetProposedTitle(view);
    const QString extension = CLitIO::GetExtension(view.GetPath());
    QString beside = title + u'.' + extension;
    for (int number = 2; QFileInfo::exists(beside); ++number)
        beside = title + QStringLiteral(" %1.").arg(number) + extension;
    return beside;
}

/// While one lives, questions get the answer that keeps the most in a new file.
class NobodyToAsk final : public platform::PromptResponder {
public:
    NobodyToAsk() : m_former(platform::setPromptResponder(this)) {}
    ~NobodyToAsk() override { platform::setPromptResponder(m_former); }

    platform::PromptAnswer ask(const platform::Prompt& prompt) override {
        CLitXmlLog::Instance().WriteMessage("*** WARNING *** : not asked at the end : " +
                                            prompt.text);
        // The former file still has what this one may lack.
        if (prompt.text == platform::text(TEXT_INCOMPLETE)) return platform::PromptAnswer::Yes;
        if (prompt.onReturn) return *prompt.onReturn;
        switch (prompt.buttons) {
        case platform::PromptButtons::Ok:
            return platform::PromptAnswer::Ok;
        case platform::PromptButtons::YesNo:
            return platform::PromptAnswer::No;
        default:
            return platform::PromptAnswer::Cancel;
        }
    }
    platform::FileAnswer askForFile(const platform::FilePrompt&) override { return {}; }

private:
    platform::PromptResponder* const m_former;
};

using Objects = std::set<const CLitAssyGroup*>;

/// What people know the objects in the branch by, with their number: an assembly stands for all
/// that lies in it. Takes them out of the set. Returns how many other actors there are.
std::size_t CollectNamed(CLitAssyGroup& branch, Objects& objects,
                         std::vector<std::pair<std::size_t, const CLitAssyGroup*>>& named) {
    const std::size_t first = named.size();
    std::size_t others = branch.IsActor() ? 1 : 0;
    if (objects.erase(&branch)) {
        named.emplace_back(1, &branch);
        others = 0;
    }
    for (CLitAssyNode& child : branch.GetChildren())
        if (child.AsGroup()) others += CollectNamed(*child.AsGroup(), objects, named);
    if (others > 0 || named.size() < first + 2 || !branch.GetParent()) return others;
    std::size_t number = 0;
    for (std::size_t place = first; place < named.size(); ++place)
        number += named[place].first;
    named.resize(first);
    named.emplace_back(number, &branch);
    return 0;
}

/// Names the largest of the objects, and counts the others.
QString Summarize(const CLitVornic& core, Objects objects) {
    std::vector<std::pair<std::size_t, const CLitAssyGroup*>> named;
    CollectNamed(*core.GetSceneManager()->GetAssyRoot(), objects, named);
    for (const CLitAssyGroup* const other : objects)
        named.emplace_back(1, other);
    const auto getOrder = [](const auto& object) {
        return std::pair(-std::ptrdiff_t(object.first),
                         object.second->GetDisplayName().simplified());
    };
    const QString first = getOrder(*std::ranges::min_element(named, {}, getOrder)).second;
    return named.size() == 1
               ? first
               : platform::text(TEXT_AND_MORE, {first, QString::number(named.size() - 1)});
}

/// Settings of a document that change without a step to undo.
auto GetSettings(const CLitVornic& core) {
    platform::XmlDocument document;
    const platform::XmlElement settings = document.root().appendElement("Settings");
    CLitSaveContext context;
    core.WriteManagers(settings, &context);
    // Whoever only looks at it prepares the next version, too.
    for (const platform::XmlElement& manager : settings.children("Server"))
        if (const platform::XmlElement history = XmlSelectNode(manager, "VersionHistory"))
            history.remove();
    core.GetKeyframer()->WriteXml(settings);
    if (CLitActorGround* const ground = core.GetSceneManager()->GetEnvironmentActor())
        ground->SaveNeutral(settings, &context);
    const CLitProjectSet* const project = core.GetProjectSet();
    if (project) project->WriteXml(settings.appendElement("Project"));
    const CLitIOManager& io = *core.GetIOManager();
    return std::tuple(
        document.toText(), io.m_record.m_signature, io.m_record.m_nRights, io.GetPassword(),
        LitDescribeHistory(project ? &project->GetVersionHistory() : io.GetVersionHistory()));
}

/// Shows a dialog that may change such settings, also when what follows it fails.
auto EditSettings(const LitRef<CLitVornic>& core, auto& dialog) {
    const auto former = GetSettings(*core);
    const auto answer = dialog.DoModal();
    if (GetSettings(*core) != former) core->GetCommandManager()->SetModified();
    return answer;
}

/// The document has become a file of another kind. What its project has told of loading goes on as
/// the document's own.
void LeaveProject(CLitVornic& core) {
    const LitRef<CLitProjectSet> project = core.GetProjectSet();
    if (!project) return;
    CLitIOManager& io = *core.GetIOManager();
    // References still lead from the product that was read.
    const CLitURI product(project->GetProductRoot());
    io.SetProjectFiles({.m_product = CLitURI(core.GetDocumentPath()).Combine(product)});
    core.SetProjectSet(nullptr);
    core.GetProjectOptions().CopyProjectOptions(*project);
}

} // namespace

// Dialogs belong to the view: its window may be that of a program around the player, which goes on
// without it.
void CLitOGLWnd::AddFileCommands() {
    const auto maySave = [this](CLitUICommand& state) {
        const CLitIOManager* const io = GetVornic() ? GetVornic()->GetIOManager() : nullptr;
        state.Enable(io && GetLoadSaveFlags(io->m_record, 2) & LIT_RIGHT_SAVE);
    };
    AddCommand(
        COMMAND_SAVE, [this] { OnFileSave(); }, maySave);
    AddCommand(
        COMMAND_SAVE_AS, [this] { OnFileSaveAsDialog(); }, maySave);

    for (const int command : {COMMAND_DOCUMENT_PROPERTIES, COMMAND_DOCUMENT_PROPERTIES_2})
        AddCommand(
            command,
            [this] {
                const LitRef<CLitVornic> core = GetVornic();
                CLitDlgVornicProperties dialog(LitPageContext::Document, core.get(), this);
                EditSettings(core, dialog);
            },
            [this](CLitUICommand& state) { state.Enable(GetVornic()); });

    AddCommand(COMMAND_SAVE_IMAGE_AS, [this] { OnSaveImageAs(); });
    const auto printer = [this] {
        const QString folder = !GetVornic() || m_path.isEmpty()
                                   ? QString()
                                   : QFileInfo(GetProposedTitle(*this)).path();
        return CLitPrinter3D(GetVornic(), LitGetDocumentName(m_path), this, folder);
    };
    AddCommand(COMMAND_PRINT_PREVIEW, [printer] { printer().PrintPreview(); });
    AddCommand(COMMAND_PRINT, [printer] { printer().Print(false, false); });
    AddCommand(COMMAND_PRINT_ALL_VIEWS, [printer] { printer().Print(false, true); });
    AddCommand(COMMAND_PRINT_SETUP, [this, printer] { printer().PrintSetupCommand(this); });
}

void CLitOGLWnd::OnSaveImageAs() {
    const QString extension = CLitGUISettings::Instance().GetImageExtension();
    CLitDlgSaveImage dialog(GetProposedPath(*this, extension), this);
    dialog.SetVornic(GetVornic());
    if (!EditSettings(GetVornic(), dialog)) return;
    // A page that somebody has laid out is saved as it is printed, whatever panes are open. Other
    // pictures show what the window does.
    std::optional<LitWithoutPanes> whole;
    if (GetVornic()->GetImageManager()->GetCurrentProfile()->GetHiResolution() &&
        !FindShownImageArea(*m_viewport) && LitCountSeenSheets(*m_viewport))
        whole.emplace(*m_viewport, this);
    CLitUICommands(GetViewport(), GetVornic())
        .SaveHighResolutionImage(dialog.GetPathName(),
                                 whole && whole->IsSheetAlone() ? LitImageExtent::LIT_SHEET
                                                                : LitImageExtent::LIT_SHOWN,
                                 dialog.GetScale());
}

CLitOGLWnd::FileStates CLitOGLWnd::GetFileStates(const QString& path, const FileStates& former) {
    QStringList files{path};
    const auto add = [&files](const QString& file) {
        const QString present = CLitIO::FindPath(file);
        files << (present.isEmpty() ? file : present);
    };
    const bool isProject = GetLowerExtension(path) == GetProjectExtension();
    const auto project = LitMake<CLitProjectSet>();
    if (isProject && QFileInfo(path).isFile() && project->LoadFile(path))
        for (const QString& name :
             {project->GetProductRoot(), project->GetScenarioRoot(), project->GetViewRoot()})
            if (!name.isEmpty()) add(CLitURI(path).Combine(CLitURI(name)));
    // A save also replaces what others have put beside the document since.
    const QString document = files.value(isProject ? 1 : 0);
    if (ListXmlExtensions().contains(GetLowerExtension(document)) && !IsRemotePath(document)) {
        const QString title = CLitIO::RemoveExtension(FollowLink(document)) + u'.';
        add(title + GetGeometryExtension(false));
        if (!isProject) {
            add(title + GetScenarioExtension(false));
            add(title + GetViewsExtension(false));
        }
    }
    FileStates states;
    for (const QString& name : files) {
        // Somebody may be replacing it right now.
        LitFileSet::FinishSave(FollowLink(name));
        const QFileInfo file(name);
        FileState state{file.lastModified(), file.size()};
        state.m_bGeometry = GetLowerExtension(name) == GetGeometryExtension();
        const auto known = std::ranges::find_if(former, [&state](const FileState& other) {
            return other.m_written == state.m_written && other.m_size == state.m_size;
        });
        state.m_checksum = known == former.end() ? Crc32ComputeFile(name) : known->m_checksum;
        states.push_back(state);
    }
    return states;
}

void CLitOGLWnd::SetPath(const QString& path, const FileStates& states) {
    m_path = path;
    m_volume = FindVolume(path);
    m_fileStates = states;
    const bool isLocked = path.isEmpty() || GetLowerExtension(path) == GetPackageExtension();
    GetVornic()->GetIOManager()->SetLocksPackagesAlone(!isLocked);
}

bool CLitOGLWnd::IsVolumeAway() const { return FindVolume(m_path) != m_volume; }

void CLitOGLWnd::OnSaved(const QString& path) {
    GetVornic()->GetCommandManager()->SetSaved();
    GetVornic()->GetViewManager()->m_shownForLook.ForgetCuts();
    const bool isPackage = GetLowerExtension(path) == GetPackageExtension();
    GetVornic()->GetIOManager()->SetComplete(isPackage);
    if (GetLowerExtension(path) != GetProjectExtension()) LeaveProject(*GetVornic());
    GetVornic()->GetIOManager()->SetSavedPath(path);
    SetPath(path, GetFileStates(path));
    if (GetFrame()) GetFrame()->OnDocumentSaved(path);
}

bool CLitOGLWnd::HaveOthersSaved(const QString& path) const {
    if (!QFileInfo::exists(path) || LitGetRealPath(path) != LitGetRealPath(m_path)) return false;
    // Geometry that was missing when the document was opened has only come back.
    const bool awaitsGeometry = GetVornic()->GetIOManager()->AwaitsGeometry();
    const auto isSame = [awaitsGeometry](const FileState& present, const FileState& former) {
        return present == former ||
               (awaitsGeometry && former.m_bGeometry && !former.m_written.isValid());
    };
    return !std::ranges::equal(GetFileStates(m_path, m_fileStates), m_fileStates, isSame);
}

platform::PromptAnswer CLitOGLWnd::AskToReplace(int text, const QString& path) {
    return platform::ask({.text = platform::text(text, {path}),
                          .buttons = platform::PromptButtons::YesNoCancel,
                          .onReturn = platform::PromptAnswer::No,
                          .owner = this});
}

bool CLitOGLWnd::TakeIntoView(bool isSave) {
    const LitRef<CLitVornic> core = GetVornic();
    // What a script saves is as the script has left it.
    if (platform::Unattended::isScriptAtWork()) return true;
    const LitViewUpdates updates = LitFindViewUpdates(*core);
    const LitViewUpdates work = LitFindViewUpdates(*core, false);
    // The same without what was shown or hidden; null when there is nothing else.
    const auto findWork = [&work](const LitViewUpdate& update) {
        const auto found = std::ranges::find_if(work, [&](const LitViewUpdate& other) {
            return other.m_view.get() == update.m_view.get();
        });
        return found == work.end() ? nullptr : &*found;
    };
    QStringList changed, looks;
    for (const LitViewUpdate& update : updates) {
        const QString name = update.m_view->GetDisplayName();
        const LitViewUpdate* const own = findWork(update);
        if (own) changed << name;
        const LitViewObjects objects =
            LitFindShownOtherwise(own ? *own->m_updated : *update.m_view, *update.m_updated);
        Objects shown;
        for (const auto& object : objects.GetAll())
            shown.insert(object.get());
        if (!shown.empty())
            looks << platform::text(TEXT_LOOK_IN_VIEW, {name, Summarize(*core, shown)});
    }
    LitShownForLook& shownForLook = core->GetViewManager()->m_shownForLook;
    const bool isAtOpening = isSave && shownForLook.HasNews(*core);
    if (isAtOpening) {
        Objects shown;
        for (const auto& [view, actors] : shownForLook.FindFormer(*core))
            for (const auto& [actor, state] : actors)
                shown.insert(actor);
        looks << platform::text(TEXT_LOOK_AT_OPENING, {Summarize(*core, shown)});
    }
    if (changed.isEmpty() && looks.isEmpty()) return true;

    // People also hide parts for a look, and don't mean the author's view: Return leaves that out.
    const QString looksText = looks.join(u'\n');
    bool takesLooks = false;
    platform::Prompt prompt{
        .text = {}, .buttons = platform::PromptButtons::YesNoCancel, .owner = this};
    if (changed.isEmpty()) {
        prompt.text = platform::text(TEXT_KEEP_LOOKS, {looksText});
        prompt.onReturn = platform::PromptAnswer::No;
    } else {
        prompt.text = platform::text(changed.size() == 1 ? TEXT_UPDATE_VIEW : TEXT_UPDATE_VIEWS,
                                     {changed.join(QStringLiteral(", "))});
        // Controls take an ampersand for the mark of a key.
        if (!looks.isEmpty())
            prompt.option = platform::text(TEXT_ALSO_KEEP_LOOKS, {looksText})
                                .replace(u'&', QStringLiteral("&&"));
        prompt.isOptionChosen = &takesLooks;
    }
    const platform::PromptAnswer answer = platform::ask(prompt);
    if (answer == platform::PromptAnswer::Cancel) return false;
    const bool isYes = answer == platform::PromptAnswer::Yes;
    if (changed.isEmpty()) takesLooks = isYes;

    LitViewUpdates taken, leftOut;
    for (const LitViewUpdate& update : updates) {
        const LitViewUpdate* const own = findWork(update);
        ((own ? isYes : takesLooks) ? taken : leftOut)
            .push_back(own && !takesLooks ? *own : update);
    }
    LitLeaveOutUpdates(*core, leftOut);
    if (!taken.empty()) LitUpdateViews(*core, taken);
    if (isAtOpening && takesLooks)
        shownForLook.Keep(*core);
    else if (isAtOpening)
        shownForLook.LeaveOut(*core);
    return true;
}

void CLitOGLWnd::TakeIntoViewUnasked() {
    const LitTypingPause typing(*this);
    const CLitVornic& core = *GetVornic();
    LitUpdateViewsUnasked(core, LitFindViewWork(core));
}

bool CLitOGLWnd::OnFileSave() {
    const LitTypingPause typing(*this);
    if (GetFrame())
        if (const std::optional<bool> isSaved = GetFrame()->SaveInHost()) return *isSaved;
    if (!IsOwnFile(m_path) || IsPassingCopy(*GetVornic(), m_path) || !MayReplace(*this))
        return OnFileSaveAsDialog();
    if (HaveOthersSaved(m_path)) {
        const platform::PromptAnswer answer = AskToReplace(TEXT_CHANGED_SINCE_OPENING, m_path);
        if (answer == platform::PromptAnswer::No) return OnFileSaveAsDialog();
        if (answer != platform::PromptAnswer::Yes) return false;
    }
    return SaveDocumentAs(m_path, false, true);
}

bool CLitOGLWnd::OnFileSaveAsDialog() {
    const LitTypingPause typing(*this);
    const bool staysThere = IsOwnFile(m_path) && !IsPassingCopy(*GetVornic(), m_path) &&
                            (!CanReplace(*this) || HaveOthersSaved(m_path));
    CLitDlgSave dialog(
        {.filter = platform::text(TEXT_PACKAGE_FILTER) +
                   QStringLiteral("|*.%1|").arg(GetPackageExtension()),
         .title = platform::text(TEXT_SAVE_AS),
         .path = staysThere ? GetPathBeside(*this) : GetProposedPath(*this, GetPackageExtension()),
         .otherExtensions = ListXmlExtensions(),
         .owner = this,
         .askToReplace = [this](const QString& path) {
             return HaveOthersSaved(path) ? platform::text(TEXT_CHANGED_SINCE_OPENING, {path})
                                          : QString();
         }});
    const LitRef<CLitVornic> core = GetVornic();
    dialog.SetVornic(core.get());
    // They are for the new file: without it the document keeps its own.
    LitFormerSettings settings(*core);
    const auto formerState = GetSettings(*core);
    const LitFileOrigins::Answers answers = core->GetIOManager()->GetFileOrigins().m_answers;
    // Who gives up the dialog has answered nothing yet.
    if (dialog.DoModal() && SaveDocumentAs(dialog.GetPathName(), false, true)) return true;
    settings.Restore();
    core->GetIOManager()->GetFileOrigins().m_answers = answers;
    if (GetSettings(*core) != formerState) core->GetCommandManager()->SetModified();
    return false;
}

bool CLitOGLWnd::SaveDocumentAs(const QString& path, bool keepPath, bool asksAboutViews) {
    const LitTypingPause typing(*this);
    // Of this window alone: questions on the way have the usual one.
    if (!keepPath) window()->setCursor(Qt::WaitCursor);
    const auto end = qScopeGuard([this, keepPath] {
        if (!keepPath) window()->unsetCursor();
    });

    const QString extension = GetLowerExtension(path);
    const bool isGeometry =
        extension == GetGeometryExtension() || extension == GetShortGeometryExtension();
    const QString target = isGeometry ? GetPackagePath(path) : path;
    // What stands there now may be replaced. Questions and writing take a while.
    FileStates replaced = GetFileStates(target, m_fileStates);
    if (asksAboutViews && !TakeIntoView()) return false;
    CLitIOManager& io = *GetVornic()->GetIOManager();
    const QString password = io.GetPassword();
    const bool losesPassword = !password.isEmpty() && !io.LocksPackagesAlone() &&
                               ListXmlExtensions().contains(GetLowerExtension(target));
    if (losesPassword && platform::ask({.text = platform::text(TEXT_WITHOUT_PASSWORD, {target}),
                                        .buttons = platform::PromptButtons::YesNo,
                                        .onReturn = platform::PromptAnswer::No,
                                        .owner = this}) != platform::PromptAnswer::Yes)
        return false;
    platform::PromptAnswer answer = platform::PromptAnswer::Yes;
    {
        const LitErrorsLater errors(*GetVornic());
        const auto isChanged = [&] {
            const FileStates present = GetFileStates(target, replaced);
            const FileStates former = std::exchange(replaced, present);
            // What is gone can't be lost.
            return std::ranges::any_of(present, [&former](const auto& state) {
                return state.m_written.isValid() && !std::ranges::count(former, state);
            });
        };
        const auto ask = [&] {
            answer = AskToReplace(TEXT_CHANGED_WHILE_SAVING, target);
            return answer == platform::PromptAnswer::Yes;
        };
        // The answer holds for what was there when it was given.
        const QScopedValueRollback<LitMayReplace> lastWord(
            io.m_mayReplace, [&](const LitAskMeanwhile& askMeanwhile) {
                while (isChanged())
                    if (!askMeanwhile(ask)) return false;
                return true;
            });
        // A copy takes the place of nothing.
        if (io.SaveByExtension(keepPath ? target : m_path, target, password)) {
            if (!keepPath) OnSaved(target);
            return true;
        }
    }
    return answer == platform::PromptAnswer::No && OnFileSaveAsDialog();
}

QString CLitOGLWnd::KeepUnsavedWork() {
    const LitTypingPause typing(*this);
    const QScopedValueRollback drawing(GetVornic()->GetViewportManager()->m_bMayDraw, false);
    const LitRef<CLitProgressBar> progress = GetVornic()->GetProgressBar();
    GetVornic()->SetProgressBar(nullptr);
    const auto end = qScopeGuard([&] { GetVornic()->SetProgressBar(progress); });
    // That file alone has all as it is seen now: the user may go on, and be asked when he saves.
    const CLitVornic& core = *GetVornic();
    const LitViewForCopy views(LitFindViewUpdates(core));
    const QScopedValueRollback looks(core.GetViewManager()->m_shownForLook, LitShownForLook());
    NobodyToAsk nobody;
    const QString documents = platform::documentsFolder() + u'/';
    const QString proposed = m_path.isEmpty() ? documents + CLitAppInfo::Instance().GetProductName()
                                              : GetProposedPath(*this, GetPackageExtension());
    // A package has to take along the products of others, to which somebody would have to agree.
    // Loose files only lead there.
    QStringList extensions{GetDocumentXmlExtension(false)};
    if (!ListXmlExtensions().contains(GetLowerExtension(m_path)))
        extensions.prepend(GetPackageExtension());
    LitFileOrigins& origins = GetVornic()->GetIOManager()->GetFileOrigins();
    const QScopedValueRollback answers(origins.m_answers);
    const QString own = documents + CLitIO::GetFileName(proposed);
    for (const auto& [document, takesAll] :
         {std::pair(proposed, false), std::pair(own, false), std::pair(own, true)}) {
        // Loose files would lack the password of the document. Nobody else sees that folder.
        if (takesAll) {
            origins.AgreeToContent();
            extensions = {GetPackageExtension()};
        }
        // That of the document may be gone, or be on a server.
        const QFileInfo place(document);
        if (place.isRelative() || !place.dir().exists()) continue;
        const QString title = platform::text(TEXT_NOT_SAVED, {document});
        for (const QString& extension : extensions) {
            QString path = title + u'.' + extension;
            for (int number = 2; QFileInfo::exists(path); ++number)
                path = title + QStringLiteral(" %1.").arg(number) + extension;
            if (SaveDocumentAs(path, true)) return path;
        }
    }
    return {};
}
