/*
 * Builds an XML log step by step and keeps a stack of the elements whose end tags are still due.
 * OpenBlock pushes a name, CloseBlock pops one, and Close with its trailer pops the rest down to
 * the root, so that end tags come in the reverse order of the start tags. Messages and tags alike
 * pass through Write. The first call of Instance also hooks into Qt's message handler, so that
 * reports of the "registry" category reach the log.
 */
#include "Fennix/services/LitXmlLog.h"
#include "Fennix/net/LitURI.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QThread>

#include <cerrno>

#include <sys/file.h>

namespace {

QString Now() {
    return QDateTime::currentDateTime().toString(QStringLiteral("dd/MM/yyyy-HH:mm:ss"));
}

// What a message says can't break the file: neither markup nor characters that XML doesn't know. It
// tells no passwords either.
QString Escape(const QString& message) {
    QString text = HidePasswords(message);
    for (QChar& c : text)
        if (c < QLatin1Char(' ') && c != QLatin1Char('\t') && c != QLatin1Char('\n')) c = u' ';
    return text.toHtmlEscaped();
}

QString PlaceAndTime(int line) {
    return QStringLiteral("Line=\"%1\" Time=\"%2\"").arg(line).arg(Now());
}

// While it lives, the log also says what the settings registry reports.
class RegistryReports {
public:
    RegistryReports() { s_before = qInstallMessageHandler(&Take); }
    ~RegistryReports() { qInstallMessageHandler(s_before); }
    RegistryReports(const RegistryReports&) = delete;
    RegistryReports& operator=(const RegistryReports&) = delete;

private:
    static void Take(QtMsgType type, const QMessageLogContext& context, const QString& text) {
        // Qt calls the handler on whichever thread reports, while the log belongs to the thread of
        // the application object.
        const bool isHere = qApp && QThread::currentThread() == qApp->thread();
        if (isHere && qstrcmp(context.category, "registry") == 0)
            CLitXmlLog::Instance().WriteMessage(text);
        s_before(type, context, text);
    }

    static inline QtMessageHandler s_before = nullptr;
};

} // namespace

CLitXmlLog& CLitXmlLog::Instance() {
    static CLitXmlLog log;
    // Built after the log, so destroyed before it: the handler is gone by the time the log closes.
    static const RegistryReports reports;
    return log;
}

CLitXmlLog::~CLitXmlLog() { Close(); }

void CLitXmlLog::Open(const QString& path, bool append) {
    // If a file is still open, this writes its trailer and empties the stack, so going on with it
    // needs Close(false) beforehand.
    Close();
    m_file.setFileName(path);
    for (int number = 2;; ++number) {
        // Unbuffered: each entry is one write, and in the file at once.
        if (!m_file.open((append ? QFile::Append : QFile::ReadWrite) | QFile::Unbuffered)) return;
        // A lock held elsewhere leads to the next name: log.xml, then log2.xml, then log3.xml,
        // each made from the original path. Any other failure to lock ends the loop as well, with
        // the file open but not locked.
        if (::flock(m_file.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) break;
        m_file.close();
        m_file.setFileName(QString(path).insert(path.lastIndexOf(u'.'), QString::number(number)));
    }
    if (append) return;
    // Emptied only after the loop: ReadWrite doesn't truncate, so a log that another program has
    // locked keeps its contents.
    m_file.resize(0);
    m_openElements = QStringList(QStringLiteral("TrellaneLog"));
    Write(QStringLiteral("\uFEFF<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>"
                         "<TrellaneLog>"));
}

void CLitXmlLog::WriteMessage(const QString& text, bool raw) {
    if (text.isEmpty()) return;
    Write(raw ? HidePasswords(text)
              : QStringLiteral("<Message>") + Escape(text) + QStringLiteral("</Message>"));
}

void CLitXmlLog::OpenBlock(const QString& text, const QString& sourceFile, int line,
                           const QString& name) {
    // Without this test the name would land on the stack though its start tag was never written.
    if (!IsOpen()) return;
    QString start = QLatin1Char('<') + name + QLatin1Char(' ');
    if (!sourceFile.isEmpty())
        start += QStringLiteral("File=\"") + Escape(sourceFile) + QStringLiteral("\" ");
    Write(start + PlaceAndTime(line) + QLatin1Char('>') + Escape(text));
    m_openElements.append(name);
}

void CLitXmlLog::CloseBlock(const QString& text, int line) {
    if (!IsOpen()) return;
    // The closing text gets an End element of its own inside the block, ahead of the block's end
    // tag.
    if (!text.isEmpty())
        Write(QStringLiteral("<End ") + PlaceAndTime(line) + QLatin1Char('>') + Escape(text) +
              QStringLiteral("</End>"));
    CloseElement();
}

void CLitXmlLog::Close(bool withTrailer) {
    if (!IsOpen()) return;
    if (withTrailer) {
        WriteMessage(QStringLiteral("*** CLOSE OK ***"));
        Write(QStringLiteral("<End Time=\"%1\" />").arg(Now()));
        while (!m_openElements.isEmpty())
            CloseElement();
    }
    m_file.close();
}

void CLitXmlLog::CloseElement() {
    if (!m_openElements.isEmpty())
        Write(QStringLiteral("</") + m_openElements.takeLast() + QLatin1Char('>'));
}

void CLitXmlLog::Write(const QString& text) {
    if (!IsOpen()) return;
    QByteArray bytes = text.toUtf8();
    bytes.replace("\n", "\r\n");
    m_file.write(bytes);
}
