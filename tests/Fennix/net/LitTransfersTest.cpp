/*
 * Runs HTTP and FTP transfers against servers on this machine and checks result codes, stored
 * bytes, requests and prompts. Make creates a transfer, Complete takes it through Prepare and Run,
 * and Fetch does both for an HTTP address. The transfers of a test share one local file, so an
 * earlier download decides whether a later one answers DONE or UP_TO_DATE. Unfinished data lies
 * beside it with .part added to the name. With no login listed in m_prompts, a request for one
 * counts as cancelled.
 */
#include "Fennix/net/LitFTPTransfer.h"
#include "Fennix/net/LitHttpDownload.h"
#include "Fennix/net/LitLogins.h"
#include "Fennix/net/LitRemoteFile.h"
#include "tests/Fennix/net/TestServers.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <sys/file.h>

#include <future>
#include <random>

using namespace servers;
using enum LitProcessResult;

namespace {

QByteArray Noise(int size) {
    QByteArray bytes(size, 0);
    std::ranges::generate(bytes, std::minstd_rand(std::uint32_t(size)));
    return bytes;
}

// Records the texts in the order they arrive. With m_pCancelled set, the first report of a
// position cancels that transfer; the pointer holds no reference, so the transfer has to outlive
// the reports.
struct Watcher : CLitProgressHandler {
    void SetPos(int) override {
        if (m_pCancelled) m_pCancelled->Cancel();
    }
    void SetTitle(const QString& text) override { m_texts << text; }
    void SetRate(const QString& text) override { m_texts << text; }
    void SetTimeLeft(const QString& text) override { m_texts << text; }

    CLitProcessHandler* m_pCancelled = nullptr;
    QStringList m_texts;
};

class LitTransfersTest : public testing::Test {
protected:
    template <class Transfer = CLitHttpDownload>
    LitRef<Transfer> Make(const QString& url) const {
        return LitMake<Transfer>(CLitURI(url), m_local);
    }
    // A result other than DONE from Prepare, such as UP_TO_DATE or CANCELLED, is final and Run is
    // skipped. The error text is kept in either case for the test to examine.
    LitProcessResult Complete(const LitRef<CLitDataTransfer>& transfer, bool cancels = false) {
        const auto watcher = LitMake<Watcher>();
        if (cancels) watcher->m_pCancelled = transfer.get();
        transfer->SetProgressHandler(watcher);
        LitProcessResult result = transfer->Prepare();
        if (result == DONE) result = transfer->Run();
        m_error = transfer->GetErrorText();
        return result;
    }
    LitProcessResult Fetch(const QString& url) { return Complete(Make(url)); }

    // Keeps a proxy set in the environment from getting between the tests and their local servers.
    const Variable m_direct{"no_proxy", "127.0.0.1,localhost"};
    ScriptedPrompts m_prompts;
    QTemporaryDir m_cache;
    const QString m_local = m_cache.filePath("a.vrk");
    QString m_error;
};

} // namespace

TEST_F(LitTransfersTest, ShowsPercentRateAndTimeLeft) {
    struct Counted : CLitDataTransfer {
        explicit Counted(std::int64_t total) : CLitDataTransfer(CLitURI("http://h/a.vrk"), {}) {
            m_nTotalSize = total;
        }
        LitProcessResult Transfer() override { return DONE; }
        using CLitDataTransfer::OnProgress;
    };
    // Percent counts the resumed bytes: 3976 + 1024 of 10000 is 50. After 500 ms rate and time
    // left are still missing, after 1001 ms they appear. Rates divide by 1000, sizes by 1024, so
    // 524288 bytes in 1.001 s are 524 KB/Sec but 512.0 KB. 1000 bytes in 61 s are 16.4 a second,
    // shown as 17, while the time left uses the unrounded rate. A total of -1 or 0 gives neither
    // percent nor time left.
    const struct {
        std::int64_t total, offset, bytes;
        double ms;
        const char* texts;
    } cases[] = {{1048576, 0, 524288, 1001,
                  "50% of a.vrk Completed|524 KB/Sec|1 sec (512.0 KB of 1.00 MB copied)"},
                 {10000, 3976, 1024, 500, "50% of a.vrk Completed"},
                 {-1, 0, 4000, 2000, "2.00 KB/Sec"},
                 {2000, 0, 1000, 61000,
                  "50% of a.vrk Completed|17 Bytes/Sec|1 min 1 sec (1000 Bytes of 2.0 KB copied)"},
                 {6LL << 30, 0, 3LL << 30, 60000,
                  "50% of a.vrk Completed|53687 KB/Sec|1 min (3072.00 MB of 6144.00 MB copied)"},
                 {0, 0, 0, 2000, "0 Bytes/Sec"}};
    for (const auto& test : cases) {
        const auto transfer = LitMake<Counted>(test.total);
        const auto watcher = LitMake<Watcher>();
        transfer->SetProgressHandler(watcher);
        transfer->m_nResumeOffset = test.offset;
        transfer->OnProgress(test.ms, test.bytes);
        EXPECT_EQ(watcher->m_texts.join(u'|').toStdString(), test.texts);
    }
}

TEST_F(LitTransfersTest, HttpFetchesOnlyWhatHasChanged) {
    const WebServer web;
    // The path is decoded to find the file, but the query has to reach the server with its %2B and
    // %26 untouched, or they would turn into a plus and a separator.
    const QString url = web.url("f%C3%BCr%20dich/100%25.vrk?token=a%2Bb%26c");
    web.write("für dich/100%.vrk", "first");
    EXPECT_EQ(Fetch(url), DONE);
    EXPECT_EQ(readFile(m_local), "first");
    EXPECT_TRUE(web.logs("?token=a%2Bb%26c 200"));
    EXPECT_EQ(Fetch(url), UP_TO_DATE);
    // Who fetches in the background doesn't look at the first answer.
    const auto unasked = Make(url);
    unasked->Prepare();
    EXPECT_EQ(unasked->Run(), UP_TO_DATE);

    // The new text is as long as the old one, so the size alone cannot show the change.
    web.write("für dich/100%.vrk", "again", 1'000'000'005);
    EXPECT_EQ(Fetch(url), DONE);
    EXPECT_EQ(Fetch(web.url("missing.vrk")), NETWORK_ERROR);
    EXPECT_TRUE(m_error.endsWith("Response Code:404"));
    EXPECT_EQ(readFile(m_local), "again");

    web.write("empty.vrk", "");
    EXPECT_EQ(Fetch(web.url("empty.vrk").mid(7)), DONE);
    EXPECT_EQ(QFileInfo(m_local).size(), 0);
}

TEST_F(LitTransfersTest, HttpResumesAfterCancel) {
    const WebServer web;
    const QByteArray bytes = Noise(300'000);
    // The first address answers a request for the rest with 206, the second sends everything with
    // 200. Both must end in the same bytes, so a 200 may not be appended to the partial file.
    for (const auto& [name, status] :
         {std::pair("slow/a.vrk", " 206"), {"slow/whole/a.vrk", " 200"}}) {
        SCOPED_TRACE(name);
        QFile::remove(m_local);
        web.write(name, bytes);
        EXPECT_EQ(Complete(Make(web.url(name)), true), CANCELLED);
        EXPECT_FALSE(QFile::exists(m_local));
        const qint64 kept = QFileInfo(m_local + ".part").size();
        ASSERT_LT(kept, bytes.size());
        EXPECT_EQ(Fetch(web.url(name)), DONE);
        EXPECT_TRUE(readFile(m_local) == bytes);
        // The resumed request starts 1024 bytes before the end of the partial file: with 100000
        // bytes kept it asks from 98976.
        EXPECT_TRUE(web.logs(name + (status + (" bytes=" + QByteArray::number(kept - 1024)))));
    }
}

TEST_F(LitTransfersTest, AConnectionThatGoesSilentIsGivenUp) {
    const CannedServer server("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf", false, true);
    const auto download = Make(server.url("a.vrk"));
    download->m_nPatience = 500;
    EXPECT_NE(Complete(download), DONE); // on a busy machine already before the first byte
    EXPECT_NE(m_error, "");
    EXPECT_FALSE(QFile::exists(m_local));
}

TEST_F(LitTransfersTest, HttpAsksForALoginOnlyWhenItHasNoneThatWorks) {
    const WebServer web;
    web.write("locked/a.vrk", "inside");
    const CLitURI locked(web.url("locked/a.vrk"));
    // A resource that wants a login counts as missing unless the caller asks for locked ones to
    // count as present.
    EXPECT_FALSE(CheckURLExists(locked));
    EXPECT_TRUE(CheckURLExists(locked, LitLockedResource::PRESENT));
    const auto download = Make(web.url("locked/a.vrk", "u:secret@"));
    EXPECT_EQ(Complete(download), DONE);
    EXPECT_EQ(m_prompts.texts.size(), 0);
    EXPECT_EQ(download->GetPlace().GetPassword(), "secret");

    // Made before the prompt is cancelled, this transfer accepts that cancellation as its own
    // answer, which is why one prompt serves both.
    const auto waiting = Make(locked.GetURL());
    EXPECT_EQ(Fetch(locked.GetURL()), CANCELLED);
    EXPECT_EQ(Complete(waiting), CANCELLED);
    EXPECT_EQ(m_prompts.texts.size(), 1);
    // The login in the address is refused, then the first typed one, and the second works: two
    // more prompts, three in all. The next fetch finds the working login remembered.
    m_prompts.logins = {{"u", "wrong again"}, {"u", "secret"}};
    EXPECT_EQ(Fetch(web.url("locked/a.vrk", "u:wrong@")), UP_TO_DATE);
    EXPECT_EQ(Fetch(locked.GetURL()), UP_TO_DATE);
    EXPECT_EQ(m_prompts.texts.size(), 3);
    // Also for what lies beside it.
    EXPECT_EQ(Fetch(web.url("locked/a.vrk", "u:wrong@")), UP_TO_DATE);
    EXPECT_EQ(m_prompts.texts.size(), 3);
}

TEST_F(LitTransfersTest, OneLoginIsEnoughForAllThatNeedItAtOnce) {
    const CLitURI address("http://h/a.png");
    const auto ask = [&address](const platform::Login& refused) {
        const auto login = LitLogins::Instance().AskForServer(
            address, refused, LitLogins::Instance().CountCancelled());
        return login ? login->password : "none";
    };
    const auto askTogether = [&] {
        QStringList given;
        std::vector<std::future<QString>> answers;
        for (int i = 0; i < 4; ++i)
            answers.push_back(std::async(std::launch::async, ask, platform::Login()));
        for (std::future<QString>& answer : answers) {
            // Blocking in get() at once would stop this thread's events, which the asking threads
            // may depend on.
            while (answer.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
                QCoreApplication::processEvents();
            given << answer.get();
        }
        return given.join(u' ');
    };
    m_prompts.logins = {{"u", "secret"}};
    EXPECT_EQ(askTogether(), "secret secret secret secret");
    EXPECT_EQ(m_prompts.texts.size(), 1);
    // Naming the remembered login as refused forces a new prompt; the list is used up, so the
    // answer is none.
    EXPECT_EQ(ask({"u", "secret"}), "none");
    EXPECT_EQ(m_prompts.texts.size(), 2);
}

TEST_F(LitTransfersTest, HttpsVerifiesTheServerAlsoThroughAProxy) {
    const WebServer web;
    web.write("a.vrk", "secure");
    // The certificate of the test server is unknown until SSL_CERT_FILE points to it, so the first
    // attempt must fail without leaving a file.
    EXPECT_EQ(Fetch(web.secureUrl("a.vrk")), NETWORK_ERROR);
    EXPECT_TRUE(m_error.contains("certificate")) << qPrintable(m_error);
    EXPECT_FALSE(QFile::exists(m_local));

    const Variable trusted("SSL_CERT_FILE", web.certificate());
    const auto download = Make(web.secureUrl("a.vrk"));
    // The login from the prompt is for the proxy, and the logged CONNECT shows that the encrypted
    // connection ran through it.
    download->m_proxy = {LitProxyChoice::THROUGH_PROXY, web.proxy()};
    m_prompts.logins = {{"u", "secret"}};
    EXPECT_EQ(Complete(download), DONE) << qPrintable(m_error);
    EXPECT_EQ(readFile(m_local), "secure");
    EXPECT_TRUE(web.logs("CONNECT"));
}

TEST_F(LitTransfersTest, ATypedLoginCountsMoreThanTheOneInTheAddressOfTheProxy) {
    const WebServer web;
    web.write("a.vrk", "through");
    // Takes the place of the fixture's no_proxy, under which local addresses would bypass the
    // proxy.
    const Variable everything("no_proxy", "");
    const Variable trusted("SSL_CERT_FILE", web.certificate());
    const QByteArray outdated = "http://u:former@" + web.proxy().toUtf8();
    const Variable proxy("http_proxy", outdated), secureProxy("HTTPS_PROXY", outdated);
    m_prompts.logins = {{"u", "secret"}};
    // The password in the proxy's address is refused with 407 and the typed one takes over, with
    // at most one prompt for both schemes.
    for (const QString& url : {web.url("a.vrk"), web.secureUrl("a.vrk")}) {
        QFile::remove(m_local);
        EXPECT_EQ(Fetch(url), DONE) << qPrintable(m_error);
        EXPECT_EQ(readFile(m_local), "through");
    }
    EXPECT_TRUE(web.logs("/a.vrk 407"));
    // Still only where one is wanted.
    const Variable direct("no_proxy", "127.0.0.1"), nobody("http_proxy", "http://u:x@127.0.0.1:1");
    // The proxy address now has a wrong login and another port, so this succeeds only by going
    // straight to the server.
    EXPECT_EQ(Fetch(web.url("a.vrk")), UP_TO_DATE) << qPrintable(m_error);
    EXPECT_LE(m_prompts.texts.size(), 1);
}

TEST_F(LitTransfersTest, AServerMayWantItsCookieBack) {
    // Without the cookie the server redirects to the same address again, so a client that forgets
    // it never gets past the redirect.
    const WebServer web(R"(
        <If "%{HTTP_COOKIE} != 'pass=1'">
            Header always set Set-Cookie "pass=1; Path=/"
            Redirect 302 /a.vrk
        </If>)");
    web.write("a.vrk", "let in");
    EXPECT_EQ(Fetch(web.url("a.vrk")), DONE) << qPrintable(m_error);
    EXPECT_EQ(readFile(m_local), "let in");
}

TEST_F(LitTransfersTest, HttpDoesNotTrustAnAnswer) {
    const QByteArray dated = "HTTP/1.1 200 OK\r\nLast-Modified: Sun, 09 Sep 2001 01:46:40 GMT\r\n";
    // The proposed name is decoded first and then cut to its last component, at slashes and
    // backslashes: %2E%2E%2Fz becomes ../z and then z. filename* wins over filename, but not where
    // it merely stands inside quotes. In encoded words an underscore is a space, and blanks
    // between two such words vanish. Two dots or an unknown charset give no usable name, so the
    // a.vrk of the address stays.
    for (const auto& [given, taken] :
         {std::pair("../../x", "x"),
          {"\"/etc/b c.vrk\"; size=1", "b c.vrk"},
          {"..\\\\y", "y"},
          {"..", "a.vrk"},
          {"P.vrk; filename*=UTF-8''P%C3%BCmpe%201.vrk", "Pümpe 1.vrk"},
          {"\"=?UTF-8?Q?P=C3=BCmpe.vrk?=\"; FileName*=iso-8859-1'de'P%FCmpe.vrk", "Pümpe.vrk"},
          {"\"=?UTF-8?Q?P=C3=BCmpe_1?=  =?utf-8?B?LnZyaw==?=\"", "Pümpe 1.vrk"},
          {"=?unknown?B?LnZyaw==?=", "a.vrk"},
          {"\"z; filename*=''q\"; filename*=UTF-8''%2E%2E%2Fz", "z"}}) {
        const CannedServer server(dated + "Content-Disposition: attachment; filename=" + given +
                                  "\r\n\r\nbody");
        const auto download = Make(server.url("a.vrk"));
        EXPECT_EQ(Complete(download), DONE);
        EXPECT_EQ(download->GetLocalPath(), m_cache.filePath(taken));
        EXPECT_EQ(readFile(m_cache.filePath(taken)), "body");
    }

    // The former copy stays, and what came isn't taken for a part of the resource.
    const CannedServer shortBody(dated + "Content-Length: 9\r\n\r\nhalf");
    // Four bytes instead of the nine announced are a FILE_ERROR; m_local still has the "body"
    // stored by the rounds above.
    EXPECT_EQ(Fetch(shortBody.url("a.vrk")), FILE_ERROR);
    EXPECT_EQ(readFile(m_local), "body");
    EXPECT_NE(QFileInfo(m_local + ".part").lastModified().date().year(), 2001);

    const CannedServer toFile("HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\n\r\n");
    EXPECT_EQ(Fetch(toFile.url("a.vrk")), NETWORK_ERROR);

    const CannedServer other(
        "HTTP/1.1 401 No\r\nWWW-Authenticate: Basic realm=x\r\nConnection: close\r\n\r\n");
    // The login belongs to the first server only. The second answers 401, and since no prompt is
    // answered the transfer ends as cancelled without having sent it a login.
    const CannedServer toOther("HTTP/1.1 302 Found\r\nLocation: " + other.url("b").toUtf8() +
                               "\r\n\r\n");
    EXPECT_EQ(Fetch(toOther.url("a.vrk").replace("//", "//u:secret@")), CANCELLED);
    EXPECT_FALSE(other.requests.contains("Authorization"));
}

TEST_F(LitTransfersTest, WhoeverWantsTheSameFileAsAnotherPlayerWaitsForItsCopy) {
    /// Ends the other one's download as soon as somebody waits for it.
    struct Other : Watcher {
        Other(const QString& path, bool completes) : m_path(path), m_bCompletes(completes) {
            // Writes without buffering and holds an exclusive lock on the .part file, which lasts
            // until the file is closed.
            EXPECT_TRUE(m_file.open(QFile::WriteOnly | QFile::Unbuffered));
            m_file.write("theirs");
            EXPECT_EQ(flock(m_file.handle(), LOCK_EX), 0);
        }
        void SetLine1(const QString& text) override {
            if (!text.startsWith("Waiting for another player")) return;
            // The rename comes before close() releases the lock, so that whoever waited finds the
            // finished file. Without the rename the waiting transfer must fetch the file itself.
            EXPECT_TRUE(!m_bCompletes || QFile::rename(m_file.fileName(), m_path));
            m_file.close();
        }
        const QString m_path;
        const bool m_bCompletes;
        QFile m_file{m_path + ".part"};
    };
    const CannedServer web("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nours");
    const FtpServer ftp;
    ftp.write("a.vrk", "ours");
    for (const bool completes : {true, false}) {
        for (const LitRef<CLitDataTransfer>& transfer :
             {LitRef<CLitDataTransfer>(Make(web.url("a.vrk"))),
              LitRef<CLitDataTransfer>(Make<CLitFTPTransfer>(ftp.url("a.vrk")))}) {
            QFile::remove(m_local);
            transfer->SetProgressHandler(LitMake<Other>(m_local, completes));
            EXPECT_EQ(transfer->Prepare(), DONE);
            EXPECT_EQ(transfer->Run(), completes ? UP_TO_DATE : DONE);
            EXPECT_EQ(readFile(m_local), completes ? "theirs" : "ours");
            EXPECT_EQ(m_prompts.texts, QStringList());
        }
    }
}

TEST_F(LitTransfersTest, FtpDownloadsResumesAndUploads) {
    const FtpServer ftp;
    const QByteArray bytes = Noise(3'000'000);
    ftp.write("sub/a.vrk", bytes);
    const QString url = ftp.url("sub/a.vrk");
    EXPECT_TRUE(CheckURLExists(url));
    EXPECT_FALSE(CheckURLExists(ftp.url("sub/b.vrk")));
    EXPECT_EQ(Complete(Make<CLitFTPTransfer>(url)), DONE);
    EXPECT_TRUE(readFile(m_local) == bytes);
    EXPECT_EQ(m_prompts.texts, QStringList());

    // A shortened copy makes the transfer ask; No leaves the 5000 bytes alone and counts as up to
    // date.
    QFile::resize(m_local, 5000);
    m_prompts.answers = {platform::PromptAnswer::No};
    EXPECT_EQ(Complete(Make<CLitFTPTransfer>(url)), UP_TO_DATE);
    EXPECT_EQ(QFileInfo(m_local).size(), 5000);
    const auto resumed = Make<CLitFTPTransfer>(url);
    // Continues at byte 4096, so the last 904 of the 5000 local bytes are fetched again. The
    // upload below proves the joined result against the original.
    resumed->m_nResumeOffset = 4096;
    EXPECT_EQ(Complete(resumed), DONE);

    const auto upload = Make<CLitFTPTransfer>(ftp.url("copy.vrk"));
    upload->m_bDownload = false;
    EXPECT_EQ(Complete(upload), DONE);
    EXPECT_TRUE(readFile(ftp.path("copy.vrk")) == bytes);
}

TEST_F(LitTransfersTest, FtpAsksForAPasswordThatTheAddressLacks) {
    const FtpServer ftp;
    ftp.write("a.vrk", "inside");
    // The address keeps its user but loses the password, so the server's refusal, reply 530, leads
    // to a prompt.
    const CLitURI address(ftp.url("a.vrk").remove(":secret"));
    EXPECT_FALSE(CheckURLExists(address));
    EXPECT_TRUE(CheckURLExists(address, LitLockedResource::PRESENT));
    EXPECT_EQ(Complete(Make<CLitFTPTransfer>(address.GetURL())), CANCELLED);
    EXPECT_TRUE(m_prompts.texts.value(0).contains("530 "));
    m_prompts.logins = {{"u", "secret"}};
    EXPECT_EQ(Complete(Make<CLitFTPTransfer>(address.GetURL())), DONE) << qPrintable(m_error);
    EXPECT_EQ(readFile(m_local), "inside");
    EXPECT_TRUE(CheckURLExists(address));
    EXPECT_EQ(m_prompts.texts.size(), 2);
}

TEST_F(LitTransfersTest, FtpLetsTheServerConnectWhenItWantsTo) {
    // In active mode the server opens the data connection to the client, so the transfer has to
    // listen for it.
    const FtpServer ftp(FtpServer::ACTIVE_MODE);
    const QByteArray bytes = Noise(300'000);
    ftp.write("a.vrk", bytes);
    EXPECT_TRUE(CheckURLExists(ftp.url("a.vrk")));
    EXPECT_EQ(Complete(Make<CLitFTPTransfer>(ftp.url("a.vrk"))), DONE) << qPrintable(m_error);
    EXPECT_TRUE(readFile(m_local) == bytes);
}

TEST_F(LitTransfersTest, FtpLeavesNoFileAfterAFailureOrCancel) {
    const FtpServer ftp;
    ftp.write("a.vrk", Noise(3'000'000));
    // The result is not checked; what counts is that nothing lies under the final name.
    Complete(Make<CLitFTPTransfer>(ftp.url("a.vrk")), true);
    EXPECT_FALSE(QFile::exists(m_local));
    EXPECT_EQ(Complete(Make<CLitFTPTransfer>(ftp.url("b.vrk"))), NETWORK_ERROR);
    EXPECT_TRUE(m_error.contains("remote file, Error:\n550")) << qPrintable(m_error);

    const Listener silent;
    const auto waiting = Make<CLitFTPTransfer>(QString("ftp://127.0.0.1:%1/a").arg(silent.port));
    waiting->m_nConnectionTimeout = 100;
    EXPECT_EQ(Complete(waiting), NETWORK_ERROR);
    EXPECT_TRUE(m_error.startsWith("An error occurred connecting")) << qPrintable(m_error);
    EXPECT_FALSE(QFile::exists(m_local));
}

TEST_F(LitTransfersTest, ASlashInANameSeparatesNothing) {
    const CannedServer server("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    // %2F is a slash within a name and %252F a percent sign followed by 2F. Decoding could confuse
    // them with separators, so the request must carry the name unchanged.
    const QString name = QStringLiteral("o/a%2Fb%20c%252F.vrk");
    EXPECT_TRUE(CheckURLExists(server.url(name)));
    EXPECT_TRUE(server.requests.startsWith("GET /" + name.toUtf8() + ' '))
        << server.requests.data();
}

TEST_F(LitTransfersTest, RemoteFilesHaveTheirOwnPlacesInTheCache) {
    QSet<QString> paths;
    for (const char* url :
         {"http://h/a/map.jpg", "http://h/b/map.jpg", "http://g/a/map.jpg", "https://h/a/map.jpg",
          "http://h/a/map.jpg?v=2", "http://h/..%5C..%5Cmap.jpg"}) {
        const QString path = LitGetCachePath("/cache", CLitURI(url));
        // Three slashes mean one folder between /cache and the file name. It differs by scheme,
        // host, directory and query, and encoded backslashes cannot lead out of it.
        EXPECT_TRUE(path.count(u'/') == 3 && path.endsWith("/map.jpg")) << qPrintable(path);
        EXPECT_FALSE(paths.contains(path)) << url;
        paths << path;
    }
    // The login ends at the last @ before the path, since a password may contain one itself; p@ss
    // goes as a whole. An @ in a path is no login, as in h:80/x@y.
    EXPECT_EQ(HidePasswords("at 'ftp://u:p@ss@h:21/a@b' and http://h:80/x@y"),
              "at 'ftp://u@h:21/a@b' and http://h:80/x@y");
}
