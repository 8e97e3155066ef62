/*
 * Starts the player program and answers the commands that need no open document. The open dialog,
 * the recent entries and OpenDocumentFile meet in OpenIfExists, which tells of a missing file
 * before the window is asked; the window in turn hands paths to AddToRecentFiles. The recent list
 * lives in the profile, not in a member, so it is loaded anew for each use. InitInstance must run
 * before the commands can work, since it makes the window they use, and ExitInstance takes that
 * window down.
 */
#include "Products/trellanePlayer/TrellanePlayerApp.h"

#include "engine/commands/LitCommandIds.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitDownloads.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/controls/dialogs/LitDlgHelpHandler.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/controls/frame/LitStyle.h"
#include "gui/pages/application/LitLanguages.h"
#include "gui/pages/LitDlgOpenPreview.h"
#include "gui/player/LitPWDlgAbout.h"
#include "platform/Folders.h"
#include "platform/GlContext.h"
#include "platform/KeyboardOwner.h"
#include "platform/Languages.h"
#include "platform/Profile.h"
#include "platform/Prompts.h"
#include "platform/RegistryList.h"
#include "platform/Texts.h"
#include "Products/trellanePlayer/MainFrame.h"

#include <QApplication>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include <algorithm>

namespace {

constexpr int RECENT_FILES = 8;
constexpr qsizetype RECENT_PATH_LENGTH = 64;

constexpr int PROGRAM_ICON = 128;

constexpr int TEXT_APPLICATION = 57344;
constexpr int TEXT_NOT_FOUND = 61858;
constexpr int TEXT_UNABLE_TO_OPEN = 11127;

/// The last one used stands first. All players that are running share the list.
platform::RegistryList GetRecentFiles() {
    return {platform::applicationProfile().subkey(QStringLiteral("Recent File List")),
            QStringLiteral("File"), 1, RECENT_FILES};
}

/// Where the user has opened a document last.
QString FindUsedFolder() {
    // From the newest entry on. A folder that is gone is passed over, and so is the address of a
    // document on a server, which names no folder here.
    for (const QString& path : GetRecentFiles().load())
        if (const QString folder = QFileInfo(path).path(); QFileInfo(folder).isDir()) return folder;
    return platform::documentsFolder();
}

void AddToRecentFiles(const QString& path) {
    // Hidden before the comparison, because the list holds this form: removing the path as it came
    // would miss its older entry and list the document twice.
    const QString listed = HidePasswords(path);
    QStringList files = GetRecentFiles().load();
    // Removing first makes a known path move up instead of appearing again: adding C to A, B, C
    // gives C, A, B.
    files.removeAll(listed);
    files.prepend(listed);
    GetRecentFiles().save(files);
}

/// In the language of the program, else in English, else the one without language; empty when there
/// is none.
QString FindInLanguage(const QString& stem, const QString& extension) {
    // The first file that exists wins. For the release notes the last two tries are
    // ReleaseNotesENU.pdf and ReleaseNotes.pdf.
    for (const QString& language : {platform::textLanguage(), QStringLiteral("ENU"), QString()})
        if (const QString path = stem + language + extension; CLitIO::PathExists(path)) return path;
    return {};
}

QString FindHelpFile() {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString players = preferences.GetPathFolderInstallPlayers();
    const QString folder =
        players.isEmpty() ? preferences.GetPathFolderHelp() : players + QStringLiteral("/Help");
    return FindInLanguage(folder + QStringLiteral("/KavroPlayer"), QStringLiteral(".chm"));
}

QString FindReleaseNotes() {
    const QString folder = CLitPreferences::GetInstance().GetPathFolderInstall();
    return FindInLanguage(folder + QStringLiteral("/Doc/ReleaseNotes"), QStringLiteral(".pdf"));
}

// fromLocalFile keeps characters such as # and % as part of the file name, where parsing the path
// as an address would give them a meaning.
void OpenWithSystem(const QString& path) {
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
        platform::tell(platform::text(TEXT_UNABLE_TO_OPEN) + u' ' + path);
}

// Shortening keeps the first 16 characters and puts one ellipsis for the surplus. Of 100
// characters, 37 are replaced: 16 + 1 + 47 leaves 64. For an address, toDisplayString also drops a
// password.
QString GetMenuText(qsizetype number, QString path) {
    if (CLitURI(path).GetKind() == LIT_URI_URL) path = QUrl(path).toDisplayString();
    // Of a long path the end tells most.
    if (path.size() > RECENT_PATH_LENGTH)
        path.replace(RECENT_PATH_LENGTH / 4, path.size() - RECENT_PATH_LENGTH + 1, u'…');
    // The single & makes the number the key of the entry, while those in the path are doubled to
    // show as themselves. That comes after the shortening, which could otherwise cut a pair in
    // two.
    return QStringLiteral("&%1 ").arg(number) + path.replace(u'&', QStringLiteral("&&"));
}

/// Of the arguments the first that is no switch.
QString GetDocumentArgument(const QStringList& arguments) {
    // The list must come without the program's own path, which would be taken for the document.
    const auto found = std::ranges::find_if(
        arguments, [](const QString& argument) { return !argument.startsWith(u'-'); });
    return found == arguments.end() ? QString() : CLitPWFrameWnd::FindFile(*found);
}

} // namespace

CtrellanePlayerApp::CtrellanePlayerApp() {
    AddCommand(COMMAND_OPEN, [this] { OnFileOpen(); });
    AddCommand(COMMAND_ABOUT, [this] { OnAppAbout(); });
    AddCommand(COMMAND_EXIT, [this] { m_frame->close(); });
    // Takes the member by reference, since it is still empty here and InitInstance fills it later;
    // a copy would leave the command disabled for good. So pass only strings that live as long as
    // this object.
    const auto addFile = [this](int command, const QString& path) {
        AddCommand(
            command, [&path] { OpenWithSystem(path); },
            [&path](CLitUICommand& state) { state.Enable(!path.isEmpty()); });
    };
    addFile(COMMAND_HELP, m_helpFile);
    addFile(COMMAND_HELP_TOPICS, m_helpFile);
    addFile(COMMAND_RELEASE_NOTES, m_releaseNotes);
    for (int place = 0; place < RECENT_FILES; ++place)
        AddCommand(
            COMMAND_FIRST_RECENT_FILE + place,
            [this, place] { OpenRecentFile(GetRecentFiles().entry(place)); },
            [place](CLitUICommand& state) {
                // Read again whenever the state is asked for, because another running player may
                // have changed the list. Place 0 gets the number 1.
                const QString path = GetRecentFiles().entry(place);
                state.Enable(!path.isEmpty());
                state.SetText(path.isEmpty() ? path : GetMenuText(place + 1, path));
            });
}

// Defined here because the header only declares CMainFrame, and unique_ptr needs the whole class
// to delete it.
CtrellanePlayerApp::~CtrellanePlayerApp() = default;

bool CtrellanePlayerApp::InitInstance(const QStringList& arguments) {
    CLitAppInfo& info = CLitAppInfo::Instance();
    info.SetBuildDate(QStringLiteral("Sep 19 2012"));
    info.SetKind(CLitAppInfo::LIT_APP_PLAYER);

    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // Before the graphics driver and the search for help and release notes, which ask the
    // preferences for settings and folders.
    preferences.Initialise(platform::programFolder());
    platform::GlContext::startDriver(preferences.GetHardwareSupportOGL());
    CLitIO::OpenLog();
    CLitIO::DeleteForgottenWorkFolders();
    LitDeleteOldDownloads();
    CLitVornicPreferences::GetInstance().LoadFromPreferencesKey();
    LoadInterfaceLanguage(QStringLiteral("KavroPlayer"));
    platform::translateToolkit();
    // Names the place where the program keeps what it remembers, the same in every language.
    QApplication::setApplicationName(QStringLiteral("Kavro Player"));
    platform::setProgramTitle(platform::text(TEXT_APPLICATION));
    CLitStyle::Install();
    platform::returnKeyboard();
    QApplication::setWindowIcon(GetCommandIcon(PROGRAM_ICON));
    m_helpFile = FindHelpFile();
    // The desktop's viewer can't be told a topic.
    if (!m_helpFile.isEmpty())
        CLitDlgHelpHandler::SetHelpViewer([file = m_helpFile](auto) { OpenWithSystem(file); });
    m_releaseNotes = FindReleaseNotes();

    m_frame = std::make_unique<CMainFrame>();
    m_frame->SetApplication(this);
    m_frame->Create();
    m_frame->SetFrameTitle(info.GetProductName() + QStringLiteral(" (64-bit)"));
    // Before the first document is opened: without this function the window skips the recent list.
    m_frame->SetRecentFiles(AddToRecentFiles);
    m_frame->showMaximized();

    if (const QString path = GetDocumentArgument(arguments); !path.isEmpty())
        m_frame->OpenDocument(path, true);
    // Also when the document could not be opened; the window then stays for the user to choose
    // another.
    return true;
}

void CtrellanePlayerApp::ExitInstance() {
    m_frame.reset();
    // Also what couldn't be saved before.
    GetRecentFiles().save(GetRecentFiles().load());
    // After the window is gone, whose document may have been unpacked into such a folder.
    CLitIO::DeleteTemporaryFolders();
}

void CtrellanePlayerApp::OnAppAbout() {
    CLitPWDlgAbout(m_frame->GetView() ? m_frame->GetVornic() : nullptr, m_frame.get()).exec();
}

// Opening

bool CtrellanePlayerApp::OpenDocumentFile(const QString& path) {
    return OpenIfExists(CLitIO::UnescapeCachedFileName(path));
}

// True means that the window was asked to open the path, not that the document could be read.
bool CtrellanePlayerApp::OpenIfExists(const QString& path) {
    // A download says better why there is nothing.
    if (CLitURI(path).GetKind() != LIT_URI_URL && !CLitIO::PathExists(path)) {
        platform::tell(platform::text(TEXT_NOT_FOUND, {path}));
        return false;
    }
    m_frame->OpenDocument(path, true);
    return true;
}

void CtrellanePlayerApp::OnFileOpen() {
    platform::FilePrompt prompt;
    CLitIO::GetOpenFilter(prompt.filter, 1);
    prompt.path = m_frame->GetDocumentPath();
    // A document from a server, or one that was unpacked with another, lies among no others.
    if (CLitURI(prompt.path).GetKind() == LIT_URI_URL || CLitIO::FindWorkFolder(prompt.path))
        prompt.path = FindUsedFolder();
    prompt.owner = m_frame.get();
    CLitDlgOpenPreview dialog(prompt);
    if (dialog.DoModal()) OpenIfExists(dialog.GetPathName());
}

// Drops an entry only when its file is missing although the folder still holds something, or when
// it was made just for a look. QDir::isEmpty is also true for a folder that doesn't exist, so an
// entry on an absent share stays.
void CtrellanePlayerApp::OpenRecentFile(const QString& path) {
    if (path.isEmpty() || OpenDocumentFile(path)) return;
    // While a share is away, its folders are, too, or there is only the empty place for it. What
    // came from an archive or a mail has gone for good.
    if (QFileInfo(path).dir().isEmpty() && !LitIsMadeForLook(path)) return;
    // Loaded after the message was shown, as another player may have saved the list meanwhile. The
    // path is removed as it was listed, not in the unescaped form that was tried.
    QStringList files = GetRecentFiles().load();
    files.removeAll(path);
    GetRecentFiles().save(files);
}
