/*
 * Collects characters in a string and hands them to the XML log at each flush, trimmed and as a
 * single message.
 */
#include "Fennix/services/LitXmlLogStream.h"

#include "Fennix/services/LitXmlLog.h"

#include <QCoreApplication>
#include <QThread>

#include <string>
#include <utility>

namespace {

class XmlLogBuffer final : public std::streambuf {
    static bool IsOnLogThread() {
        const QCoreApplication* const application = QCoreApplication::instance();
        return !application || application->thread() == QThread::currentThread();
    }
    int_type overflow(int_type character) override {
        // The buffer has no put area, so each character arrives here. One from another thread is
        // dropped but still reported as taken, which keeps the stream from failing.
        if (character != traits_type::eof() && IsOnLogThread()) m_text += char(character);
        return traits_type::not_eof(character);
    }
    int sync() override {
        // The string is emptied before the log writes, and a flush with nothing but blanks writes
        // no message.
        if (IsOnLogThread())
            CLitXmlLog::Instance().WriteMessage(
                QString::fromStdString(std::exchange(m_text, {})).trimmed());
        return 0;
    }

    std::string m_text;
};

} // namespace

std::ostream& GetXmlLogStream() {
    // Never destroyed: the scene graph may report while the process ends.
    static std::ostream* const s_pStream = new std::ostream(new XmlLogBuffer);
    return *s_pStream;
}
