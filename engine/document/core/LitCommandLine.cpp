/*
 * Starts an external program and waits for it, up to a time limit and, if wanted, while events are
 * still handled. RunCommandLine splits a line into program and arguments and leaves the rest to
 * RunProgram. An open log is closed during the wait and opened again afterwards.
 */
#include "engine/document/core/LitCommandLine.h"

#include "Fennix/services/LitXmlLog.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QEventLoop>
#include <QFileInfo>
#include <QProcess>
#include <QTimer>

namespace {

constexpr int TEXT_NOT_STARTED = 11128;

/// The program and its arguments. A path with blanks needn't be quoted: the longest beginning that
/// names a file is the program.
QStringList Split(const QString& commandLine) {
    // For "/opt/my tools/run -x" the whole line is tried first, then "/opt/my tools/run"; if that
    // is a file, " -x" is split into the arguments.
    if (!commandLine.startsWith(u'"'))
        for (qsizetype end = commandLine.size(); end > 0;
             end = commandLine.lastIndexOf(u' ', end - 1))
            if (QFileInfo(commandLine.left(end)).isFile())
                return QStringList(commandLine.left(end)) +
                       QProcess::splitCommand(commandLine.mid(end));
    // Reached with a quoted program, or if no beginning is a file, as with a bare program name.
    return QProcess::splitCommand(commandLine);
}

} // namespace

void RunCommandLine(const QString& commandLine, bool handlesEvents, int timeout) {
    RunProgram(Split(commandLine), handlesEvents, timeout);
}

void RunProgram(QStringList arguments, bool handlesEvents, int timeout) {
    // Joined before the program is taken out of the list, so that the log and the error message
    // name it, too.
    const QString commandLine = arguments.join(u' ');
    CLitXmlLog& log = CLitXmlLog::Instance();
    const QString path = log.IsOpen() ? log.GetPath() : QString();
    log.OpenBlock(commandLine, QStringLiteral("LitCommandLine.cpp"), __LINE__);
    log.Close(false);

    // Lives until the program ends, which may be after the time limit.
    auto* const process = new QProcess;
    QObject::connect(process, &QProcess::finished, process, &QObject::deleteLater);
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    if (!arguments.isEmpty()) {
        const QString program = arguments.takeFirst();
        process->start(program, arguments);
    }
    // An empty list starts nothing and ends up here as well. A process that didn't start doesn't
    // emit finished, so it has to be deleted explicitly.
    if (!process->waitForStarted()) {
        process->deleteLater();
        platform::tell(commandLine + u'\n' + platform::text(TEXT_NOT_STARTED),
                       platform::PromptIcon::Error);
    } else if (handlesEvents) {
        QEventLoop loop;
        QObject::connect(process, &QProcess::finished, &loop, &QEventLoop::quit);
        // A negative limit sets no timer: the loop then runs until the program ends.
        if (timeout >= 0) QTimer::singleShot(timeout, &loop, &QEventLoop::quit);
        // The program may have ended already; its signal wouldn't come again, and without a limit
        // the loop would never quit.
        if (process->state() != QProcess::NotRunning) loop.exec();
    } else {
        process->waitForFinished(timeout);
    }

    // The path is empty if the log wasn't open before, and then it stays closed.
    if (path.isEmpty()) return;
    log.Open(path, true);
    log.WriteMessage(QStringLiteral("Re-Open Log file OK"));
    log.CloseBlock(QString(), __LINE__);
}
