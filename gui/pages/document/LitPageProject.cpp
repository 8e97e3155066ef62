/*
 * Shows the files of a project, how much geometry is loaded and how the document starts, for four
 * kinds of dialog: properties, open, save and new project. The request's flags fix the host once,
 * in the constructor; the host, the file's extension and the chosen file type then decide which
 * rows are shown and which can be edited. LoadValues and SaveValues work on the option sets that
 * FindLoadOptions and FindLaunchOptions pick, either the document's or the defaults. A new project
 * has nothing to load, so the constructor fills its rows.
 */
#include "gui/pages/document/LitPageProject.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "platform/Texts.h"

#include <QDir>

namespace {

constexpr int PROJECT_DIALOG = 14029, PROJECT_CAPTION = 13569, PROJECT_ICON = 13610;
constexpr std::uint32_t NEW_PROJECT_HELP = 14449;
constexpr int TEXT_DETAIL_BY_SIZE = 13580, TEXT_DETAIL_LOW = 13577, TEXT_DETAIL_MEDIUM = 13578;
constexpr int TEXT_DETAIL_HIGH = 13579;
constexpr int TEXT_PROJECT_UNNAMED = 13570, TEXT_REPLACE_PROJECT_FILE = 13582;

/// Places in the file dialogs' lists of types.
constexpr int OPEN_TYPE_ALL = 1, OPEN_TYPE_PROJECT = 5, SAVE_TYPE_PROJECT = 3;
/// "LaunchAction"
constexpr std::uint32_t LAUNCH_PLAIN = 0, LAUNCH_VIEW_MODE = 1;

QString GetLowerCaseExtension(const QString& path) { return CLitIO::GetExtension(path).toLower(); }

// A document with a project set counts as a project, whatever its own path ends in.
QString GetDocumentExtension(const CLitVornic& core) {
    return core.GetProjectSet() ? GetProjectExtension()
                                : GetLowerCaseExtension(core.GetDocumentPath());
}

bool ShowsProjectPaths(const LitPageRequest& request) {
    if (request.m_context != LitPageContext::Document || !request.m_pVornic) return false;
    const QString extension = GetDocumentExtension(*request.m_pVornic);
    return extension != GetPackageExtension() && extension != GetDocumentXmlExtension();
}

// No page is made for the properties of a document that isn't a project, unless the request also
// asks for the project page. Requests to open or save without the document flag pass whatever the
// file is.
CLitPageRegistrar::Page MakeProjectPage(const LitPageRequest& request) {
    if (!request.HasAny(LIT_PAGES_PROJECT | LIT_PAGES_DOCUMENT | LIT_PAGES_DEFAULTS |
                        LIT_PAGES_SAVE | LIT_PAGES_OPEN))
        return nullptr;
    const bool isOtherFile = request.m_pVornic && request.m_context != LitPageContext::Defaults &&
                             GetDocumentExtension(*request.m_pVornic) != GetProjectExtension();
    if (isOtherFile && request.HasAny(LIT_PAGES_DOCUMENT) && !request.HasAny(LIT_PAGES_PROJECT))
        return nullptr;
    return std::make_unique<CLitPageProject>(request);
}

const CLitPageRegistrar s_projectPage(LitPropertiesPlace::Project, LitPageKey::Project,
                                      MakeProjectPage);

} // namespace

// The order of the tests matters: a request with both the document and the open flag belongs to
// the properties, and what matches none of the tests is taken as saving.
CLitPageProject::Host CLitPageProject::GetHostOf(const LitPageRequest& request) {
    if (request.HasAny(LIT_PAGES_DOCUMENT | LIT_PAGES_DEFAULTS)) return Host::Properties;
    if (request.HasAny(LIT_PAGES_PROJECT)) return Host::NewProjectDialog;
    return request.HasAny(LIT_PAGES_OPEN) ? Host::OpenDialog : Host::SaveDialog;
}

CLitPageProject::CLitPageProject(const LitPageRequest& request)
    : CLitPageVornic(PROJECT_DIALOG, PROJECT_CAPTION), m_host(GetHostOf(request)) {
    SetPageIconId(PROJECT_ICON);
    AddPathRows(m_host == Host::Properties ? ShowsProjectPaths(request)
                                           : m_host != Host::SaveDialog);
    AddOptionRows();
    if (m_host != Host::NewProjectDialog) return;
    // LoadValues skips this host, so the rows start here with the last folder used and the options
    // of a fresh project set. DerivePaths comes last, as LoadRows also covers the path rows.
    SetValue(ID_FOLDER, QDir::cleanPath(CLitGUISettings::Instance().GetProjectLastPath()));
    LoadRows(*LitMake<CLitProjectSet>());
    DerivePaths();
}

void CLitPageProject::AddPathRows(bool shown) {
    const bool isNew = m_host == Host::NewProjectDialog;
    // The three paths can't be edited in any host: they are derived from the name or loaded.
    const auto path = [shown](int id, Row::Key key) {
        return Row(Row::Text(id, key).ShownIf(shown).EnabledIf([] { return false; }));
    };
    AddRows({
        Row::Heading(ID_PROJECT_HEADING).ShownIf(isNew),
        Row::Text(ID_NAME).ShownIf(isNew).OnChange([this] { DerivePaths(); }),
        Row::Path(ID_FOLDER, {}, ID_BROWSE_FOLDER, {.task = platform::FileTask::ChooseFolder})
            .ShownIf(isNew),
        Row::Heading(ID_PATHS_HEADING).ShownIf(shown),
        path(ID_PRODUCT, "ProductRoot"),
        path(ID_SCENARIO, "ScenarioRoot"),
        path(ID_VIEWS, "ViewRoot"),
    });
}

void CLitPageProject::AddOptionRows() {
    const bool launches = m_host == Host::Properties;
    const auto parts = [this] { return CanChooseParts(); };
    const auto launch = [this] { return CanChooseLaunch(); };
    AddRows({
        Row::Heading(ID_GEOMETRY_HEADING),
        Row::Check(ID_LOAD, "LODProduct").EnabledIf([this] { return CanChooseLoad(); }),
        Row::Check(ID_VISIBLE_ONLY, "LODVisibleActorsOnly").EnabledIf(parts),
        Row::Check(ID_ON_VISIBILITY, "LODOnVisibility").Beside().EnabledIf(parts),
        Row::Choice(ID_DETAIL, "LODLevelOfDetailFunction",
                    {{0, platform::text(TEXT_DETAIL_BY_SIZE)},
                     {1, platform::text(TEXT_DETAIL_LOW)},
                     {2, platform::text(TEXT_DETAIL_MEDIUM)},
                     {3, platform::text(TEXT_DETAIL_HIGH)}})
            .EnabledIf([this] {
                // In the file dialogs a known extension is enough for this row, even where the
                // other options stay closed.
                const bool hasFile = m_host == Host::OpenDialog || m_host == Host::SaveDialog;
                return hasFile ? !GetExtension().isEmpty() : AreAllOptionsOpen();
            }),
        Row::Heading(ID_LAUNCH_HEADING).ShownIf(launches),
        Row::Check(ID_VIEW_MODE).ShownIf(launches).EnabledIf(launch),
        Row::Check(ID_OUTLINES).ShownIf(launches).EnabledIf(launch),
    });
}

// The name "Valve" gives "Valve/Valve." followed by each extension, relative to the project's
// folder. The extensions are asked for with false because the stem already ends in the dot.
void CLitPageProject::DerivePaths() {
    const QString stem = QStringLiteral("%1/%1.").arg(GetValue(ID_NAME).toString());
    SetValue(ID_PRODUCT, stem + GetDocumentXmlExtension(false));
    SetValue(ID_SCENARIO, stem + GetScenarioExtension(false));
    SetValue(ID_VIEWS, stem + GetViewsExtension(false));
}

// Adds the distance between the two topics, 14449 - 14029 = 420, to the base's id instead of
// replacing it.
std::uint32_t CLitPageProject::GetHelpId() const {
    const bool ownTopic = m_host == Host::NewProjectDialog || m_host == Host::OpenDialog;
    return CLitPageVornic::GetHelpId() + (ownTopic ? NEW_PROJECT_HELP - PROJECT_DIALOG : 0);
}

// What can be changed

void CLitPageProject::SetChosenFile(const QString& path, int fileType) {
    m_strChosenFile = path;
    m_nFileType = fileType;
    // The file may be set before the controls exist; then it is only remembered. Otherwise the
    // conditions of the rows are evaluated anew, as they depend on the extension and the type.
    if (HasControls()) EnableControls(IsEditable());
}

// The open dialog goes by the file chosen in it, the other hosts by the current document; empty
// without one.
QString CLitPageProject::GetExtension() const {
    if (m_host == Host::OpenDialog) return GetLowerCaseExtension(m_strChosenFile);
    return GetVornic() ? GetDocumentExtension(*GetVornic()) : QString();
}

// Opening needs both a project's extension and a list type that fits it. Saving goes by the list
// type alone, since the document's present extension says nothing about the file to come. The
// properties are also open for the defaults and for a document without an extension.
bool CLitPageProject::AreAllOptionsOpen() const {
    const QString extension = GetExtension();
    switch (m_host) {
    case Host::OpenDialog:
        return extension == GetProjectExtension() &&
               (m_nFileType == OPEN_TYPE_ALL || m_nFileType == OPEN_TYPE_PROJECT);
    case Host::SaveDialog:
        return m_nFileType == SAVE_TYPE_PROJECT;
    case Host::Properties:
        return EditsDefaults() || extension.isEmpty() || extension == GetProjectExtension();
    case Host::NewProjectDialog:
        break;
    }
    return true;
}

// Opening allows this for more than projects: only packages and geometry files are excluded, so it
// is open before a file is chosen, too.
bool CLitPageProject::CanChooseLoad() const {
    if (m_host != Host::OpenDialog) return AreAllOptionsOpen();
    return GetExtension() != GetPackageExtension() && GetExtension() != GetGeometryExtension();
}

bool CLitPageProject::CanChooseParts() const {
    return AreAllOptionsOpen() ||
           (m_host == Host::OpenDialog && GetExtension() == GetDocumentXmlExtension());
}

bool CLitPageProject::CanChooseLaunch() const {
    return AreAllOptionsOpen() || GetExtension() == GetPackageExtension() ||
           GetExtension() == GetDocumentXmlExtension();
}

// Values

CLitProjectPropSet* CLitPageProject::FindLoadOptions() const {
    // A project set that is pending takes precedence over the preferences when the defaults are
    // edited.
    if (!EditsDefaults()) return GetVornic() ? &GetVornic()->GetProjectOptions() : nullptr;
    if (CLitProjectSet::Pending()) return CLitProjectSet::Pending().get();
    return &CLitVornicPreferences::GetInstance();
}

CLitIOManagerPropSet* CLitPageProject::FindLaunchOptions() const {
    if (EditsDefaults()) return &CLitVornicPreferences::GetInstance();
    return GetVornic() ? GetVornic()->GetIOManager() : nullptr;
}

void CLitPageProject::LoadValues() {
    const CLitIOManagerPropSet* const launch = FindLaunchOptions();
    // Without a document, outside the defaults, both option sets are null, so this test also
    // covers the use of FindLoadOptions below.
    if (!launch || m_host == Host::NewProjectDialog || GetContext() == LitPageContext::Sync) return;
    SetValue(ID_VIEW_MODE, launch->GetLaunchAction() == LAUNCH_VIEW_MODE);
    SetValue(ID_OUTLINES, launch->GetOutlineOnDemand());
    // Cleared first, so that no path of an earlier load remains if LoadRows leaves a row alone.
    for (const int path : {ID_PRODUCT, ID_SCENARIO, ID_VIEWS})
        SetValue(path, QString());
    LoadRows(*FindLoadOptions());
}

void CLitPageProject::SaveValues() {
    CLitIOManagerPropSet* const launch = FindLaunchOptions();
    if (!launch || GetContext() == LitPageContext::Sync) return;
    if (m_host == Host::Properties) {
        const bool viewMode = GetValue(ID_VIEW_MODE).toBool();
        // Only a real change of the box is written: an action that is neither 0 nor 1 shows as
        // unchecked and survives as long as the box stays so.
        if (viewMode != (launch->GetLaunchAction() == LAUNCH_VIEW_MODE))
            launch->SetLaunchAction(viewMode ? LAUNCH_VIEW_MODE : LAUNCH_PLAIN);
        launch->SetOutlineOnDemand(GetValue(ID_OUTLINES).toBool());
    }
    if (m_host == Host::NewProjectDialog)
        CLitGUISettings::Instance().SetProjectLastPath(GetValue(ID_FOLDER).toString());

    if (!EditsDefaults()) {
        CLitVornic& core = *GetVornic();
        // A document that is opened, saved or created as a project gets its set here, before
        // FindLoadOptions asks it for its options. The properties dialog never adds one.
        if (m_host != Host::Properties && AreAllOptionsOpen() && !core.GetProjectSet())
            core.SetProjectSet(LitMake<CLitProjectSet>());
    }
    SaveRows(*FindLoadOptions());
}

// Only a new project has something to check. With report false existing files aren't looked for,
// so true then means just that name and folder are filled in.
bool CLitPageProject::Validate(bool report) {
    if (m_host != Host::NewProjectDialog) return true;
    const QString name = GetValue(ID_NAME).toString(), folder = GetValue(ID_FOLDER).toString();
    if (name.isEmpty() || folder.isEmpty()) {
        if (report) platform::tell(platform::text(TEXT_PROJECT_UNNAMED));
        return false;
    }
    // The project file lies directly in the folder, the other three in a subfolder with the
    // project's name: "Valve" is checked as "Valve." with the project's extension, then as the
    // three derived paths.
    for (const QString& file :
         {QString(name + u'.' + GetProjectExtension(false)), GetValue(ID_PRODUCT).toString(),
          GetValue(ID_SCENARIO).toString(), GetValue(ID_VIEWS).toString()}) {
        const QString path = QDir(folder).filePath(file);
        // Each existing file is asked about separately, Return means No, and the first refusal
        // ends the check.
        if (report && CLitIO::PathExists(path) &&
            platform::ask({.text = platform::text(TEXT_REPLACE_PROJECT_FILE, {path}),
                           .buttons = platform::PromptButtons::YesNo,
                           .onReturn = platform::PromptAnswer::No}) != platform::PromptAnswer::Yes)
            return false;
    }
    return true;
}
