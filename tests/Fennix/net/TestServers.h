#pragma once

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QThread>

#include <semaphore>
#include <thread>
#include <vector>

#include <csignal>
#include <netinet/in.h>
#include <sys/prctl.h>
#include <unistd.h>

/// Real servers as peers. All listen on 127.0.0.1 only; user "u" has the password "secret".
namespace servers {

inline sockaddr_in loopback(int port) {
    return {AF_INET, htons(std::uint16_t(port)), {htonl(INADDR_LOOPBACK)}, {}};
}

/// A socket that listens on a free port.
class Listener {
public:
    Listener() {
        sockaddr_in address = loopback(0);
        socklen_t size = sizeof address;
        if (bind(file, reinterpret_cast<sockaddr*>(&address), size) == 0) listen(file, 8);
        getsockname(file, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
    }
    ~Listener() { close(file); }
    Listener(const Listener&) = delete;

    const int file = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int port = 0;
};

inline QByteArray readFile(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

/// Answers every request with the same bytes, and hangs up unless told to stay on the line.
class CannedServer {
public:
    explicit CannedServer(const QByteArray& answer, bool isSilent = false, bool stays = false)
        : m_thread([this, answer, stays] {
              m_mayAnswer.acquire();
              std::vector<int> peers;
              const auto hangUp = qScopeGuard([&peers] { std::ranges::for_each(peers, close); });
              for (int peer; (peer = accept(m_listener.file, nullptr, nullptr)) >= 0;) {
                  peers.push_back(peer);
                  char request[4096];
                  requests.append(request,
                                  std::max<ssize_t>(read(peer, request, sizeof request), 0));
                  send(peer, answer.constData(), std::size_t(answer.size()), MSG_NOSIGNAL);
                  if (stays) continue;
                  close(peer);
                  peers.pop_back();
              }
          }) {
        if (!isSilent) Answer();
    }
    ~CannedServer() {
        shutdown(m_listener.file, SHUT_RDWR);
        Answer();
        m_thread.join();
    }
    QString url(const QString& path) const {
        return QStringLiteral("http://127.0.0.1:%1/").arg(m_listener.port) + path;
    }

    /// Until then a silent one lets everybody wait.
    void Answer() { m_mayAnswer.release(); }

    QByteArray requests;

private:
    Listener m_listener;
    std::counting_semaphore<> m_mayAnswer{0};
    std::thread m_thread;
};

/// A program that serves a folder of its own.
class Server {
public:
    Server() {
        QFile::setPermissions(m_folder.path(), QFile::Permissions(0x7755));
        QDir(m_folder.path()).mkdir("files");
    }
    ~Server() {
        m_process.kill();
        m_process.waitForFinished();
    }

    QString path(const QString& name) const { return m_folder.filePath("files/" + name); }
    /// With a time long ago, so that a copy's time can't equal it by chance.
    void write(const QString& name, const QByteArray& bytes, qint64 time = 1'000'000'000) const {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        if (!file.open(QFile::WriteOnly | QFile::Unbuffered)) return;
        file.write(bytes);
        file.setFileTime(QDateTime::fromSecsSinceEpoch(time), QFile::FileModificationTime);
    }

    const int port = Listener().port;

protected:
    void start(const QString& program, const QStringList& arguments) {
        m_process.setStandardErrorFile(m_folder.filePath("errors"));
        m_process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
        m_process.start(program, arguments);
        const sockaddr_in address = loopback(port);
        for (bool listens = false; !listens && !m_process.waitForFinished(20);) {
            if (m_process.state() == QProcess::NotRunning) break;
            const int probe = socket(AF_INET, SOCK_STREAM, 0);
            listens =
                connect(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
            close(probe);
        }
        if (m_process.state() == QProcess::NotRunning)
            qFatal("%s doesn't run: %s", qPrintable(program),
                   readFile(m_folder.filePath("errors")).constData());
    }

    // Without blanks, which the name of the application would bring.
    QTemporaryDir m_folder{QDir::temp().filePath("server-XXXXXX")};
    QProcess m_process;
};

class FtpServer : public Server {
public:
    enum Mode { BOTH_MODES, ACTIVE_MODE };

    explicit FtpServer(Mode mode = BOTH_MODES) {
        QString program = "from pyftpdlib import handlers, __main__\n";
        if (mode == ACTIVE_MODE)
            program += "refuse = lambda self, line: self.respond('502 Not here.')\n"
                       "handlers.FTPHandler.ftp_PASV = handlers.FTPHandler.ftp_EPSV = refuse\n";
        start("/usr/bin/python3",
              {"-c", program + "__main__.main()", "-i", "127.0.0.1", "-p", QString::number(port),
               "-d", path({}), "-u", "u", "-P", "secret", "-w"});
    }
    QString url(const QString& name) const {
        return QStringLiteral("ftp://u:secret@127.0.0.1:%1/").arg(port) + name;
    }
};

/// HTTP, HTTPS, and a proxy that wants the login. Below "locked/" the login is needed, below
/// "slow/" the bytes trickle, and below "slow/whole/" ranges are ignored.
class WebServer : public Server {
public:
    explicit WebServer(const QString& directives = {}) {
        QProcess openssl;
        openssl.setWorkingDirectory(m_folder.path());
        openssl.start("openssl", QProcess::splitCommand(
                                     u"req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 "
                                     "-nodes -keyout key -out certificate -subj /CN=test "
                                     "-addext subjectAltName=IP:127.0.0.1"));
        openssl.waitForFinished();
        write("../users", "u:{SHA}5en6G6MezRroT3XKqkdPOmY/BfQ=\n");

        QString text = "ServerRoot @\nPidFile pid\nErrorLog errors\nServerName 127.0.0.1\n";
        for (const QString& name : QString("mpm_event authn_core authn_file authz_core authz_user "
                                           "auth_basic alias env headers ratelimit ssl proxy "
                                           "proxy_http proxy_connect")
                                       .split(u' '))
            text += QString("LoadModule %1_module /usr/lib/apache2/modules/mod_%1.so\n").arg(name);
        if (getuid() == 0) text += "User nobody\nGroup nogroup\n";
        text += QString(R"(
            Listen 127.0.0.1:%1
            Listen 127.0.0.1:%2
            Listen 127.0.0.1:%3
            DocumentRoot @/files
            CustomLog requests "%m %U%q %s %{Range}i"
            <VirtualHost 127.0.0.1:%2>
                SSLEngine on
                SSLCertificateFile certificate
                SSLCertificateKeyFile key
            </VirtualHost>
            <VirtualHost 127.0.0.1:%3>
                ProxyRequests on
                AllowCONNECT %2
                <Proxy *>
                    %4
                </Proxy>
            </VirtualHost>
            <Location /locked>
                %4
            </Location>
            <Location /slow>
                SetOutputFilter RATE_LIMIT
                SetEnv rate-limit 400
            </Location>
            <Location /slow/whole>
                MaxRanges none
            </Location>
            )")
                    .arg(port)
                    .arg(securePort)
                    .arg(proxyPort)
                    .arg("AuthType Basic\nAuthName test\nAuthUserFile @/users\nRequire valid-user");
        write("../conf", (text.replace(u'@', m_folder.path()) + directives + u'\n').toUtf8());
        start("/usr/sbin/apache2", {"-X", "-f", m_folder.filePath("conf")});
    }

    QString url(const QString& name, const QString& login = {}) const {
        return QStringLiteral("http://%1127.0.0.1:%2/").replace("%1", login).arg(port) + name;
    }
    QString secureUrl(const QString& name) const {
        return QStringLiteral("https://127.0.0.1:%1/").arg(securePort) + name;
    }
    QString proxy() const { return QStringLiteral("127.0.0.1:%1").arg(proxyPort); }
    QByteArray certificate() const { return QFile::encodeName(m_folder.filePath("certificate")); }
    /// Whether a line "GET /path status range" of the log comes to hold the text.
    bool logs(const QByteArray& text) const {
        for (int i = 0; i < 500; ++i, QThread::msleep(20))
            if (readFile(m_folder.filePath("requests")).contains(text)) return true;
        return false;
    }

    const int securePort = Listener().port;
    const int proxyPort = Listener().port;
};

/// Sets a variable of the environment while it lives.
class Variable {
public:
    Variable(const char* name, const QByteArray& value) : m_name(name), m_former(qgetenv(name)) {
        qputenv(name, value);
    }
    ~Variable() { m_former.isNull() ? qunsetenv(m_name) : qputenv(m_name, m_former); }
    Variable(const Variable&) = delete;

private:
    const char* m_name;
    QByteArray m_former;
};

} // namespace servers
