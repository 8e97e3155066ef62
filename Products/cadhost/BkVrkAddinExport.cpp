/*
 * Exports the active part or assembly and guards the document that may already be at the chosen
 * place. The menu and the two calls by name settle a path and whether a user can be asked, then
 * share ExportActiveDocument. It checks write protection, finds the former document's password and
 * asks about others' work before the long conversion begins. The start of the former document is
 * read before the conversion and again just before the replacement; if it has changed, or others'
 * work is there and no user could be asked, its files are copied first. Those copies outlast only
 * a finished export.
 */
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/TypedLine.h"
#include "platform/Xml.h"
#include "Products/cadhost/BkVrkAddin.h"
#include "Products/cadhost/conversion/LitBkToVrk.h"
#include "Products/cadhost/LitBkDocumentWriter.h"

#include <QFileInfo>
#include <QTemporaryDir>
#include <QWidget>

#include <algorithm>
#include <array>
#include <new>
#include <optional>
#include <utility>

using platform::Status;
using platform::cad::DocumentType;

namespace {

constexpr int TEXT_FILE_PROTECTED = 75110;
constexpr int TEXT_FOLDER_PROTECTED = 75111;
constexpr int TEXT_REPLACE_FILE = 76004;
constexpr int TEXT_DIALOG_TITLE = 83303;
constexpr int TEXT_DIALOG_FILTER = 83304;
constexpr int TEXT_RESOLVING = 83305;
constexpr int TEXT_EXPORTING = 83306;
constexpr int TEXT_REPLACE_WORK = 70009;
constexpr int TEXT_BEFORE_EXPORT = 70023;
constexpr int TEXT_SAVED_MEANWHILE = 70026;
constexpr int TEXT_WORK_KEPT = 70034;
constexpr int TEXT_PASSWORD = 71126;
constexpr int TEXT_WRONG_PASSWORD = 71129;

/// The document's title, without the extension that the CAD program may show.
QString GetName(const platform::cad::Document& document) {
    // A document without a title is called "BkRoot". Other endings than these two stay, so "Plate
    // 2.5" isn't cut to "Plate 2".
    const QString title = document.title().value_or(QStringLiteral("BkRoot"));
    const QString extension = CLitIO::GetExtension(title).toLower();
    return extension == u"blkprt" || extension == u"blkasm" ? CLitIO::RemoveExtension(title)
                                                            : title;
}

/// Files that lie side by side instead of a package.
bool IsLoose(const QString& document) {
    return CLitIO::GetExtension(document).toLower() == GetDocumentXmlExtension();
}

// Serves two purposes: the list of saves is read from these bytes, and comparing them before and
// after a conversion shows whether somebody has saved meanwhile. A loose file that can't be opened
// gives an empty array, so one that is missing both times counts as unchanged.
QByteArray ReadStart(const QString& document, const QString& password) {
    if (!IsLoose(document))
        return CLitVRKReader::ReadStart(document, QString::fromUtf16(LIT_ENTRY_XML), password,
                                        LIT_START_OF_DOCUMENT);
    QFile xml(document);
    return xml.open(QFile::ReadOnly) ? xml.read(LIT_START_OF_DOCUMENT) : QByteArray();
}

/// Animations and views may be saved without the document that they lie beside. Exports leave them
/// empty.
bool HasWorkBeside(const QString& document) {
    // A file that can't be loaded counts as no work, and so does a root element without children,
    // which is what an export leaves behind.
    return std::ranges::any_of(std::array{GetScenarioExtension(false), GetViewsExtension(false)},
                               [&](const QString& extension) {
                                   platform::XmlDocument beside;
                                   return beside.load(CLitIO::RemoveExtension(document) + u'.' +
                                                      extension) &&
                                          beside.documentElement().firstChild();
                               });
}

/// It was last saved by another program than this one. Nobody knows without its password.
bool HasOthersWork(const QString& document, const QString& password = {}) {
    if (IsLoose(document) && HasWorkBeside(document)) return true;
    // Without a readable list of saves the answer is false. Callers that find a password later
    // must therefore ask again with it.
    const auto saves = LitReadSaves(ReadStart(document, password)).m_all;
    // AddHistory writes the same text with the CAD program's revision in it. Here the revision is
    // left empty so that exports from any revision match, which needs the revision to stand at an
    // end of the text, not in its middle.
    return !saves.empty() &&
           !saves.rbegin()->second.contains(platform::text(TEXT_EXPORTED, {QString()}));
}

/// Of the document that will be replaced: empty when there is none, nothing when nobody knows it.
std::optional<QString> FindPassword(const QString& document, bool hasUser) {
    const QTemporaryDir folder;
    // Only the explicit answer "wrong password" counts as wrong. Any other failure, such as a
    // document that can't be read, ends the search with the password just tried.
    const auto isWrong = [&](const QString& password) {
        QString xml;
        return CLitVRKReader::UnpackEntry(document, QString::fromUtf16(LIT_ENTRY_XML),
                                          folder.path(), password,
                                          xml) == CLitVRKReader::LIT_WRONG_PASSWORD;
    };
    // The empty password is tried first, so a document without one never leads to a question.
    QStringList passwords{QString()};
    int text = TEXT_PASSWORD;
    for (;;) {
        const auto right = std::ranges::find_if_not(passwords, isWrong);
        if (right != passwords.end()) return *right;
        const std::optional<QString> answer =
            hasUser
                ? platform::askForPassword(platform::text(text, {CLitIO::GetFileName(document)}))
                : std::nullopt;
        // Either the user has cancelled, or there is no user to ask.
        if (!answer) return {};
        // One answer may stand for several passwords, which are all tried before the next
        // question. That question then says that the last answer was wrong.
        passwords = platform::meantPasswords(*answer);
        text = TEXT_WRONG_PASSWORD;
    }
}

QString GetReplaceQuestion(const QString& path, bool hasOthersWork) {
    return platform::text(hasOthersWork ? TEXT_REPLACE_WORK : TEXT_REPLACE_FILE,
                          {CLitIO::GetFileName(path)});
}

// The Return key means No, so that a hasty key press doesn't replace anything.
bool AskToReplace(const QString& path, bool hasOthersWork) {
    return platform::ask({.text = GetReplaceQuestion(path, hasOthersWork),
                          .buttons = platform::PromptButtons::YesNo,
                          .onReturn = platform::PromptAnswer::No}) == platform::PromptAnswer::Yes;
}

/// Copies of somebody's work, about which nobody was asked. They stay beside a finished export.
class WorkBeside {
public:
    WorkBeside() = default;
    // Two objects with the same list would both delete the files.
    WorkBeside(const WorkBeside&) = delete;
    // Whatever Keep hasn't taken out of the list is deleted, so each early return and each
    // exception after Copy cleans up by itself.
    ~WorkBeside() {
        for (const QString& copy : m_copies)
            QFile::remove(copy);
    }
    bool Copy(const QString& document);
    /// Returns the copied document; empty when there is none.
    QString Keep() { return std::exchange(m_copies, {}).value(0); }

private:
    // In the order in which Copy makes them: the document, if it exists, comes before the files
    // beside it, and Keep relies on that.
    QStringList m_copies;
};

// Returns false at the first file that can't be copied; the copies made until then stay in the
// list and go with the object. With no files to copy it returns true.
bool WorkBeside::Copy(const QString& document) {
    QStringList extensions{CLitIO::GetExtension(document)};
    if (IsLoose(document))
        extensions << GetGeometryExtension(false) << GetViewsExtension(false)
                   << GetScenarioExtension(false);
    // A title is taken as soon as one of the extensions exists with it, because the copies of a
    // loose document must share one title to belong together.
    const auto exists = [&](const QString& title) {
        return std::ranges::any_of(extensions, [&](const QString& extension) {
            return QFileInfo::exists(title + u'.' + extension);
        });
    };
    const QString former = CLitIO::RemoveExtension(document);
    const QString title = platform::text(TEXT_BEFORE_EXPORT, {former});
    QString free = title;
    // If the title is taken, " 2" is appended to it, then " 3" and so on, always to the first
    // title and not to the last attempt.
    for (int number = 2; exists(free); ++number)
        free = title + QStringLiteral(" %1").arg(number);
    for (const QString& extension : extensions) {
        const QString file = former + u'.' + extension, copy = free + u'.' + extension;
        // The files beside a loose document are optional.
        if (!QFileInfo::exists(file)) continue;
        if (!QFile::copy(file, copy)) return false;
        m_copies << copy;
    }
    return true;
}

/// The file, or its folder, in which a new one takes its place. Empty when neither is protected.
QString FindProtected(const QString& path) {
    if (IsWriteProtected(path)) return path;
    // A link is followed, since the new file is made in the folder that it leads to.
    const QString folder = QFileInfo(FollowLink(path)).absolutePath();
    return IsWriteProtected(folder) ? folder : QString();
}

/// Before a long export, which would fail.
bool MayReplace(const QString& path) {
    const QString place = FindProtected(path);
    if (place.isEmpty()) return true;
    platform::tell(
        platform::text(place == path ? TEXT_FILE_PROTECTED : TEXT_FOLDER_PROTECTED, {place}));
    return false;
}

// Both checks run while the dialog is open, so the user can still choose another name.
// HasOthersWork gets no password here; a document that has one is therefore looked at again in
// ExportActiveDocument.
QString AskForPath(const platform::cad::Document& document, QWidget* owner) {
    const QString path =
        platform::askForFile(
            {.task = platform::FileTask::Save,
             .filter = platform::text(TEXT_DIALOG_FILTER) + QStringLiteral("|*.vrk|"),
             .title = platform::text(TEXT_DIALOG_TITLE),
             .path = GetName(document) + QStringLiteral(".vrk"),
             .owner = owner,
             .askToReplace =
                 [](const QString& file) { return GetReplaceQuestion(file, HasOthersWork(file)); },
             .confirm =
                 [](const platform::FileAnswer& answer) { return MayReplace(answer.path()); }})
            .path();
    // The export that follows keeps this thread busy, so the area that the dialog has covered is
    // painted now.
    if (owner) owner->repaint();
    return path;
}

} // namespace

// The empty path makes ExportActiveDocument show the dialog. It hands the chosen path back through
// the same variable, which the message about a failure needs. Clearing m_bFromConverter makes the
// user's preferences count instead of options set by calls.
Status CBkVrkAddin::MenuCallback() {
    m_options.m_bFromConverter = false;
    QString path;
    const Status status = ExportActiveDocument(path, true);
    if (!succeeded(status)) {
        const QString target = CLitBkDocumentWriter::GetTarget(path);
        platform::tell(platform::text(
            LIT_FILE_NOT_SAVED, {path, LitExplainNotSaved(target, CLitIO::GetFolder(target))}));
    }
    return status;
}

// Leaves m_bFromConverter as it is, so options that a converter has set by name hold for this
// export. Nobody is asked anything about the document that is replaced.
Status CBkVrkAddin::WriteVrk(const QString& fileName) {
    QString path = fileName;
    return ExportActiveDocument(path, false);
}

Status CBkVrkAddin::WriteVrk2(const QString& fileName) {
    m_options.m_bFromConverter = false;
    const QString extension = QStringLiteral(".vrk");
    // The last match counts, in any case: "Gear.VRK copy" becomes "Gear.vrk".
    const qsizetype end = fileName.lastIndexOf(extension, -1, Qt::CaseInsensitive);
    if (end < 0) return Status::False;
    QString path = fileName.left(end) + extension;
    // The CAD program has asked about the file of the name that was typed, but can't know what is
    // in it.
    const bool hasOthersWork = HasOthersWork(path);
    // A path that was changed above is one about which the CAD program hasn't asked, so an
    // existing file needs a question here. Others' work needs one in any case, as the program's
    // own question doesn't mention it.
    if ((hasOthersWork || (path != fileName && QFileInfo::exists(path))) &&
        !AskToReplace(path, hasOthersWork))
        return Status::False;
    return ExportActiveDocument(path, true);
}

Status CBkVrkAddin::ExportActiveDocument(QString& path, bool hasUser) try {
    platform::cad::Document* const document =
        m_pApplication ? m_pApplication->activeDocument() : nullptr;
    const platform::cad::View* const view = document ? document->activeView() : nullptr;
    // Nothing is open that could be exported. That is an error only for a caller who has named a
    // file.
    if (!view) return path.isEmpty() ? Status::Ok : Status::Failed;
    if (path.isEmpty()) path = AskForPath(*document, view->window());
    // The user has cancelled the dialog, which isn't a failure.
    if (path.isEmpty()) return Status::Ok;
    const QString target = CLitBkDocumentWriter::GetTarget(path);
    // Checked again, because a path from a call hasn't passed the dialog, and GetTarget may have
    // added an extension to one that has.
    if (!FindProtected(target).isEmpty()) return Status::Failed;
    const std::optional<QString> password = FindPassword(target, hasUser);
    // The user has given up on the password; the former document stays.
    if (!password && hasUser) return Status::False;
    if (!password) {
        // The program may tell whoever has called.
        if (platform::cad::StatusBar* const statusBar = m_pApplication->statusBar())
            statusBar->setText(platform::text(LIT_FILE_WRONG_PASSWORD, {target}));
        return Status::Failed;
    }
    // Without the password nobody could ask before.
    if (hasUser && !password->isEmpty() && HasOthersWork(target, *password) &&
        !AskToReplace(target, true))
        return Status::False;
    // Declared before the converter, whose m_mayReplace refers to it and to the other locals here.
    WorkBeside work;
    // Read after the last question, so that it shows the state the user has agreed to replace.
    const QByteArray former = ReadStart(target, *password);

    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    // The player may have changed them since.
    if (!m_options.m_bFromConverter) defaults.LoadFromPreferencesKey();
    m_bLightweight = defaults.GetIOImportBKLightweight();
    auto converter = LitMake<CLitBkToVrk>(GetName(*document));
    LitBkExport& task = converter->m_task;
    task.m_options = m_options;
    // Changes the task's copy only; m_options keeps what was set by calls.
    if (!m_options.m_bFromConverter) task.m_options.Load(defaults);
    task.m_pDocument = document;
    task.m_pStatusBar = m_pApplication->statusBar();
    task.m_hostRevision = m_pApplication->revision();
    // "18.0.0" gives 18; a revision that doesn't start with a number gives 0.
    task.m_nHostMajorRevision = task.m_hostRevision.section(u'.', 0, 0).toInt();
    task.m_password = *password;
    // An export takes a while, in which others may have saved the document.
    task.m_mayReplace = [&] {
        // The former document may go without a copy if it is unchanged and either a user could be
        // asked or it holds no others' work. Otherwise Copy decides: if it fails, the answer is
        // false and the former files stay. A call without a user onto somebody's unchanged work
        // thus replaces it, but leaves a copy.
        const bool isKnown = ReadStart(target, *password) == former;
        return (isKnown && (hasUser || !HasOthersWork(target, *password))) || work.Copy(target);
    };
    task.m_location = document->path().value_or(document->title().value_or(QString()));

    bool isWritten = false;
    if (const platform::cad::Part* const part = document->asPart();
        part && document->type() == DocumentType::Part) {
        task.ShowStatus(platform::text(TEXT_EXPORTING));
        isWritten = converter->ExportPart(path, part);
    } else if (const platform::cad::Configuration* const configuration =
                   document->activeConfiguration();
               configuration && document->type() == DocumentType::Assembly) {
        // Must come before the conversion, which otherwise takes the lightweight components as
        // they are.
        if (!m_bLightweight) {
            task.ShowStatus(platform::text(TEXT_RESOLVING));
            ResolveLightweight(*document);
        }
        task.ShowStatus(platform::text(TEXT_EXPORTING));
        isWritten = converter->ExportAssembly(path, configuration);
    }
    // Also reached by documents that are neither part nor assembly. The copies are deleted on
    // return.
    if (!isWritten) return Status::Failed;
    // It empties the status bar when it goes.
    converter = nullptr;
    // Taken only now that the export is written. The converter has to be gone before the message
    // below, or it would wipe that text from the status bar.
    const QString copy = work.Keep();
    if (copy.isEmpty()) return Status::Ok;
    const QString name = CLitIO::GetFileName(target);
    // A prompt would hold up a calling program with nobody there to close it, so the status bar
    // has to do.
    if (hasUser)
        platform::tell(platform::text(TEXT_SAVED_MEANWHILE, {name, copy}));
    else if (platform::cad::StatusBar* const statusBar = m_pApplication->statusBar())
        statusBar->setText(platform::text(TEXT_WORK_KEPT, {name, copy}));
    return Status::Ok;
} catch (const std::bad_alloc&) {
    // The locals are already destroyed here, and the copies of former work with them.
    return Status::OutOfMemory;
}

void CBkVrkAddin::ResolveLightweight(platform::cad::Document& document) {
    platform::cad::Assembly* const assembly = document.asAssembly();
    if (!assembly) return;
    // When the CAD program doesn't say, the direct call is used.
    if (m_pApplication->resolvesAtOnce().value_or(true)) {
        assembly->resolveLightweight(false);
    } else {
        // The option has to be set before the call that goes by it.
        assembly->setResolveOption(1);
        assembly->resolveLightweightByOption();
    }
}
