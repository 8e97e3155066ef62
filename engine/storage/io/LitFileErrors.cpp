/*
 * Turns errors about files into texts for the user and lines in the log. LitReportFileError is the
 * way that the other reports take: it writes to the log at once, then either sends the text to the
 * document's observers or leaves it with the outermost LitFileErrorScope of the same document.
 * That scope sends what it has gathered as one message when it ends. The static s_pOutermost is
 * the state they share: the first scope sets it, scopes inside that one leave it alone, and only
 * the one that set it clears it.
 */
#include "engine/storage/io/LitFileErrors.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/FennixGUIServices.h"
#include "Fennix/services/LitError.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/Texts.h"

#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>

#include <algorithm>

static void Tell(CLitVornic& core, const QString& text,
                 CLitError::Code code = CLitError::LIT_FILE_FAILED) {
    // The temporary reference keeps the error object alive until Send has returned.
    core.Send(&CLitIObsError::OnError, &core, LitMake<CLitError>(code, text).get());
}

// Whatever isn't listed counts as an error of loading. A new error that belongs to saving needs a
// case here, or the log says "loading" and observers get the wrong code.
static CLitError::Code GetCode(LitFileError error) {
    switch (error) {
    case LIT_FILE_NOT_SAVED:
        return CLitError::LIT_SAVE_FAILED;
    case LIT_FILE_LEFT_BEHIND:
    case LIT_FILE_WITHOUT_PICTURES:
    case LIT_FILE_WITHOUT_CHAPTERS:
    case LIT_FILE_WITHOUT_LOOSE:
    case LIT_FILE_HOLDS_FORMER:
    case LIT_FILE_HOLDS_PARTED:
    case LIT_FILE_BESIDE_OTHERS:
    case LIT_FILE_LEFT_OUT:
    case LIT_FILE_NOT_PACKED:
    case LIT_FILE_HOLDS_LOST:
    case LIT_FILE_HOLDS_COPIES:
    case LIT_FILE_USES_OTHERS:
        return CLitError::LIT_SAVED_IN_PART;
    default:
        return CLitError::LIT_FILE_FAILED;
    }
}

// With 15 files there are 12 names and a last line that gets the number 3. An empty list gives an
// empty text.
QString LitListFiles(const QStringList& files) {
    constexpr qsizetype maxLines = 12;
    constexpr int moreText = 71137;
    // The size is limited first, because first() must not be asked for more than the list holds.
    QStringList lines = files.first(std::min(files.size(), maxLines));
    if (files.size() > maxLines)
        lines << platform::text(moreText, {QString::number(files.size() - maxLines)});
    return lines.join(u'\n');
}

void LitReportFileError(CLitVornic* core, LitFileError error, const QStringList& arguments) {
    // People know downloaded files by their addresses.
    QStringList shown = arguments;
    // Only the copy gets addresses. The log line below still begins with the path as the caller
    // gave it.
    for (QString& argument : shown)
        if (const QString address = LitRemoteFolders::Instance().FindAddress(argument);
            !address.isEmpty())
            argument = address;
    // The error's value is the number of its text. Passwords are hidden after the addresses have
    // been put in, so that those are covered as well.
    const QString text = HidePasswords(platform::text(error, shown));
    CLitXmlLog::Instance().WriteMessage(
        (GetCode(error) == CLitError::LIT_FILE_FAILED ? QStringLiteral("*** ERROR *** loading ")
                                                      : QStringLiteral("*** ERROR *** saving ")) +
        arguments.value(0) + QStringLiteral(": ") + text.section(u'\n', -1));
    // Errors of another document don't wait for this scope, since its message goes to the
    // observers of its own document. Without any document an error is only logged.
    LitFileErrorScope* const scope = LitFileErrorScope::s_pOutermost;
    if (!scope || &scope->m_core != core) {
        if (core) Tell(*core, text, GetCode(error));
        return;
    }
    constexpr qsizetype maxTexts = 3;
    // Counted before repeated texts are dropped, so that IsEmpty() of an inner scope also notices
    // an error whose text is already waiting.
    ++scope->m_nReports;
    // Tested before the limit: a fourth report that repeats one of the three kept texts doesn't
    // announce further errors.
    if (scope->m_texts.contains(text)) return;
    if (scope->m_texts.size() < maxTexts)
        scope->m_texts << text;
    else
        scope->m_bHasMore = true;
}

void LitReportNotFetched(CLitVornic* core, const QString& path) {
    // The last download says something about this file only if it was to come from an address. For
    // a path on this computer it would be the result of some other file.
    const CFennixGUIServices* const services =
        CLitURI(path).GetKind() == LIT_URI_URL ? CFennixGUIServices::Instance() : nullptr;
    const auto failure =
        services ? services->GetLastDownload() : CFennixGUIServices::DownloadResult();
    if (failure.m_bKnown) return;
    if (failure.m_reason.isEmpty())
        LitReportFileError(core, LIT_FILE_MISSING, {path});
    else
        LitReportFileError(core, LIT_FILE_NOT_DOWNLOADED, {path, failure.m_reason});
}

void LitReportMissedFile(CLitVornic& core, const QString& document, const QString& file) {
    // Set apart from the message, which may wait in a scope or be dropped there as a repeated one.
    if (CLitIOManager* const io = core.GetIOManager()) io->SetIncomplete(true);
    LitReportFileError(&core, LIT_FILE_LACKS_OTHER, {document, file});
}

void LitReportMissingPictures(CLitVornic& core, const QString& document) {
    const CLitIOManager* const io = core.GetIOManager();
    // What a server doesn't have was looked for when it was drawn.
    if (!io || !core.GetSceneManager() ||
        LitRemoteFolders::Instance().Contains(CLitIO::GetFolder(io->GetDocumentPath())))
        return;
    // All missing pictures go into a single report, so they take up only one of the few texts that
    // a scope keeps.
    std::vector<QString> references;
    core.GetSceneManager()->CollectFileReferences(references);
    QStringList missing;
    for (const QString& reference : references)
        if (LitIsPicture(reference) && !reference.contains(u"://") &&
            !reference.contains(u"%QM%") &&
            !QFileInfo(LitFindPicture(*io, reference, LIT_MISSING_IGNORED)).isFile())
            missing << reference;
    if (!missing.isEmpty())
        LitReportFileError(&core, LIT_FILE_LACKS_PICTURES, {document, LitListFiles(missing)});
}

// Counts bytes as the file system stores them, not characters: in UTF-8 an umlaut takes two. The
// ending ".vrkGeom" takes 8 bytes, so a title of 247 bytes still fits and one of 248 doesn't.
bool LitIsNameTooLong(const QString& document) {
    constexpr qsizetype longest = 255; // bytes
    const QString name = CLitIO::GetFileTitle(document) + u'.' + GetGeometryExtension(false);
    return QFile::encodeName(name).size() > longest;
}

/// Of those that a save replaces together; empty when there is none.
static QString FindProtectedFile(const QString& document) {
    // A package is replaced alone. For a loose document such as "Plan.vrkXml", "Plan.vrkGeom",
    // "Plan.vrkSce" and "Plan.vrkView" are tested as well, since one protected file among them is
    // enough to stop the save.
    const QString title = CLitIO::RemoveExtension(document) + u'.';
    QStringList files{document};
    if (CLitIO::GetExtension(document).toLower() != GetPackageExtension())
        files << title + GetGeometryExtension(false) << title + GetScenarioExtension(false)
              << title + GetViewsExtension(false);
    const auto found = std::ranges::find_if(
        files, [](const QString& file) { return IsWriteProtected(ToSystemPath(file)); });
    return found == files.end() ? QString() : *found;
}

QString LitExplainNotSaved(const QString& path, const QString& folder, qint64 size) {
    constexpr int noFolderText = 71139, protectedText = 71140, fullText = 71141,
                  tooLongText = 71148, fileText = 70008;
    // Used when the size is unknown or small: with size 0 a disk counts as full below 1 MiB, with
    // 5 MiB to write below 5 MiB.
    constexpr qint64 littleRoom = 1 << 20;
    const QString place = ToSystemPath(folder);
    // Negative when the volume can't be determined. The test for a full disk below then doesn't
    // apply.
    const qint64 room = QStorageInfo(place).bytesAvailable();
    const QString protectedFile = FindProtectedFile(path);
    // The first reason that holds is the one shown, so the order matters: in a folder that doesn't
    // exist, the later tests would say nothing useful.
    const int reason = !QFileInfo(place).isDir()                                ? noFolderText
                       : !QFileInfo(place).isWritable()                         ? protectedText
                       : !protectedFile.isEmpty()                               ? fileText
                       : room >= 0 && room < std::max(size, qint64(littleRoom)) ? fullText
                       : LitIsNameTooLong(path)                                 ? tooLongText
                                                                                : 0;
    return reason ? platform::text(reason, {reason == fileText ? protectedFile : folder})
                  : QString();
}

void LitReportNotSaved(CLitVornic* core, const QString& path, const QString& folder, qint64 size) {
    LitReportFileError(core, LIT_FILE_NOT_SAVED, {path, LitExplainNotSaved(path, folder, size)});
}

// An inner scope remembers how many reports the outermost had at its start. If there were 2 and a
// third comes, its IsEmpty() turns false, while errors from before don't count against it.
LitFileErrorScope::LitFileErrorScope(CLitVornic& core)
    : m_core(core), m_nReportsBefore(s_pOutermost ? s_pOutermost->m_nReports : 0) {
    if (!s_pOutermost) s_pOutermost = this;
}

LitFileErrorScope::~LitFileErrorScope() {
    // Inner scopes end silently; their errors stay with the outermost.
    if (!IsOutermost()) return;
    // Cleared before the message goes out, so that an error reported by an observer meanwhile is
    // sent directly and not added to a scope that is ending.
    s_pOutermost = nullptr;
    constexpr int moreText = 71134;
    if (m_bHasMore) m_texts << platform::text(moreText);
    if (!m_texts.isEmpty()) Tell(m_core, m_texts.join(QStringLiteral("\n\n")));
}
