#include "engine/actors/axes/LitActorCompass.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/images/LitChosenPicture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitLinkTarget.h"
#include "Fennix/net/LitRemoteFile.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitXmlLog.h"
#include "Fennix/values/LitLink.h"
#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/player/LitDlgSignatureSplash.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/Folders.h"
#include "platform/Profile.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "sgl/nodes/sglGroup.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/engine/storage/written/DocumentWriter.h"
#include "tests/Fennix/net/TestServers.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/Controls.h"
#include "tests/support/Photograph.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QAction>
#include <QApplication>
#include <QDesktopServices>
#include <QProgressBar>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTextBrowser>
#include <QUrl>

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

using namespace servers;

namespace {

class RemoteDocumentsTest : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(m_player.InitInstance({}));
        ASSERT_TRUE(showActive(GetFrame()));
    }
    void TearDown() override { m_player.ExitInstance(); }

    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }

    /// Whether there is a document afterwards.
    bool Open(const QString& address) {
        m_prompts.texts.clear();
        GetCore().SetName("before");
        GetFrame().OpenDocument(address, false);
        EXPECT_TRUE(waitFor([&] { return GetCore().GetName() != "before"; }));
        return !GetFrame().GetView()->GetPath().isEmpty();
    }
    QImage ReadView() {
        CLitViewport& viewport = *GetFrame().GetView()->GetViewport();
        EXPECT_TRUE(waitFor([&] { return viewport.WasPainted(); }));
        // The first frame of a document is a draft.
        viewport.RedrawNow();
        viewport.RedrawNow();
        return viewport.ReadPicture()->ToImage();
    }
    /// But for single pixels on the edges of parts.
    void ExpectPicture(const QImage& expected) {
        EXPECT_LE(test::CountDifferentPixels(ReadView(), expected), 10);
    }
    void ExpectSameAs(const QString& path) {
        const LitRef<CLitVornic> local = OpenDocument(path);
        EXPECT_EQ(same::ListNodes(GetCore()).size(), same::ListNodes(*local).size());
        EXPECT_EQ(same::ListViews(GetCore()).size(), same::ListViews(*local).size());
        EXPECT_EQ(GetCore().GetKeyframer()->GetAnimatedObjects().size(),
                  local->GetKeyframer()->GetAnimatedObjects().size());
        EXPECT_EQ(GetCore().GetPropertyManager()->GetDefinitions().size(),
                  local->GetPropertyManager()->GetDefinitions().size());
        EXPECT_FALSE(GetCore().GetIOManager()->IsIncomplete());
    }

    const Variable m_direct{"no_proxy", "127.0.0.1"};
    UserFolder m_user;
    ScriptedPrompts m_prompts;
    CtrellanePlayerApp m_player;
    const WebServer m_web;
};

} // namespace

TEST_F(RemoteDocumentsTest, a_package_opens_from_every_kind_of_server) {
    const FtpServer ftp;
    const QString sample = m_user.path("sample.vrk");
    ASSERT_TRUE(WriteSample(sample));
    for (const char* name : {"a.vrk", "locked/a.vrk", "far/a.vrk"})
        m_web.write(name, readFile(sample));
    ftp.write("a.vrk", readFile(sample));
    ASSERT_TRUE(Open(sample));
    const QImage picture = ReadView();

    const Variable trusted("SSL_CERT_FILE", m_web.certificate());
    for (const QString& url : {m_web.url("a.vrk"), m_web.url("locked/a.vrk", "u:secret@"),
                               m_web.secureUrl("a.vrk"), ftp.url("a.vrk")}) {
        SCOPED_TRACE(qPrintable(url));
        ASSERT_TRUE(Open(url));
        EXPECT_EQ(m_prompts.texts, QStringList());
        ExpectSameAs(sample);
        ExpectPicture(picture);

        const QFileInfo copy(GetCore().GetDocumentPath());
        const QDateTime written = copy.lastModified();
        m_prompts.answers = {platform::PromptAnswer::No};
        ASSERT_TRUE(Open(url));
        EXPECT_EQ(m_prompts.texts.size(), url.startsWith("ftp") ? 1 : 0);
        EXPECT_EQ(QFileInfo(copy.filePath()).lastModified(), written);
    }

    const Variable everything("no_proxy", "");
    const Variable proxy("http_proxy", "http://u:secret@" + m_web.proxy().toUtf8());
    EXPECT_TRUE(Open(m_web.url("far/a.vrk")));
    EXPECT_TRUE(m_web.logs("far/a.vrk 407"));
    ExpectPicture(picture);
}

TEST_F(RemoteDocumentsTest, an_address_needs_no_name_where_the_server_says_one) {
    const QString sample = m_user.path("sample.vrk");
    ASSERT_TRUE(WriteSample(sample));
    const CannedServer server("HTTP/1.1 200 OK\r\nContent-Disposition: attachment; "
                              "filename=pump.vrk\r\n\r\n" +
                              readFile(sample));
    ASSERT_TRUE(Open(server.url("download/?id=42")));
    EXPECT_EQ(m_prompts.texts, QStringList());
    EXPECT_TRUE(GetCore().GetDocumentPath().endsWith("/pump.vrk"));
    ExpectSameAs(sample);

    m_web.write("store/valve.vrk", readFile(sample));
    const CannedServer numbers(
        "HTTP/1.1 302 Found\r\nLocation: " + m_web.url("store/valve.vrk").toUtf8() + "\r\n\r\n");
    for (const char* number : {"document/4711", "document.php?id=42"}) {
        ASSERT_TRUE(Open(numbers.url(number))) << number;
        EXPECT_TRUE(GetCore().GetDocumentPath().endsWith("/valve.vrk"));
    }

    const CannedServer nameless("HTTP/1.1 200 OK\r\n\r\n" + readFile(sample));
    ASSERT_TRUE(Open(nameless.url("get.php?f=x.vrk")));
    EXPECT_EQ(m_prompts.texts, QStringList());
    ExpectSameAs(sample);
}

TEST_F(RemoteDocumentsTest, a_server_that_does_not_answer_can_be_given_up) {
    const CannedServer silent({}, true);
    bool cancelled = false;
    const auto cancel = [&](QWidget& dialog) {
        clickOn(*FindControl(dialog, LIT_ID_CANCEL));
        cancelled = true;
    };
    const auto open = [&] {
        GetFrame().OpenDocument(silent.url("a.vrk"), false);
        EXPECT_TRUE(waitFor([&] { return cancelled && !QApplication::activeModalWidget(); }));
    };
    EXPECT_TRUE(useModalDialog(open, cancel));
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(RemoteDocumentsTest, a_cancelled_download_goes_on_where_it_stopped) {
    const WebServer slow("<Location /slow>\nSetEnv rate-limit 120\n</Location>");
    const QString sample = m_user.path("sample.vrk");
    ASSERT_TRUE(WriteSample(sample));
    ASSERT_TRUE(Open(sample));
    const QImage picture = ReadView();
    for (const auto& [name, status] :
         {std::pair("slow/a.vrk", " 206"), {"slow/whole/a.vrk", " 200"}}) {
        SCOPED_TRACE(name);
        slow.write(name, readFile(sample));
        bool cancelled = false;
        const auto cancel = [&](QWidget& dialog) {
            const auto& bar = *dialog.findChild<QProgressBar*>();
            EXPECT_TRUE(waitFor([&] { return bar.value() > 0; }));
            savePicture(dialog, "Download");
            clickOn(*FindControl(dialog, LIT_ID_CANCEL));
            cancelled = true;
        };
        const auto open = [&] {
            GetFrame().OpenDocument(slow.url(name), false);
            EXPECT_TRUE(waitFor([&] { return cancelled && !QApplication::activeModalWidget(); }));
        };
        EXPECT_TRUE(useModalDialog(open, cancel));

        ASSERT_TRUE(Open(slow.url(name)));
        EXPECT_TRUE(slow.logs(name + (status + QByteArray(" bytes="))));
        EXPECT_TRUE(readFile(GetCore().GetDocumentPath()) == readFile(sample));
        ExpectPicture(picture);
        EXPECT_EQ(m_prompts.texts, QStringList());
    }
}

TEST_F(RemoteDocumentsTest, the_files_beside_a_document_come_with_it) {
    QDir().mkpath(m_web.path("locked"));
    ASSERT_TRUE(WriteSample(m_web.path("locked/a.vrkProj")));
    QProcess::execute("chmod", {"-R", "a+rX", m_web.path({})});
    m_prompts.logins = {{"u", "secret"}};
    for (const char* name : {"locked/a.vrkProj", "locked/a.vrkXml"}) {
        ASSERT_TRUE(Open(m_web.url(name))) << name;
        ExpectSameAs(m_web.path(name));
        EXPECT_GT(GetCore().GetKeyframer()->GetLastKeyTime(), 0);
    }
    EXPECT_EQ(m_prompts.texts, QStringList());

    QFile::remove(m_web.path("locked/a.vrkSce"));
    ASSERT_TRUE(Open(m_web.url("locked/a.vrkXml")));
    EXPECT_EQ(GetCore().GetKeyframer()->GetLastKeyTime(), 0);
}

TEST_F(RemoteDocumentsTest, a_document_shows_the_product_on_its_server_to_its_author_too) {
    const QString former = m_user.path("pump.vrk");
    ASSERT_TRUE(WriteSample(former));
    const QString text = R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                         R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="%1"/></CLitAssyRoot>)"
                         R"(</Server></DocumentVRK>)";
    m_web.write("pump.vrkXml", text.arg("new").toUtf8());
    const QString product = R"(pump" Way="pump.vrkXml" IsInstanceOf="%1)";
    m_web.write("a.vrkXml", text.arg(product.arg(former)).toUtf8());
    ASSERT_TRUE(Open(m_web.url("a.vrkXml")));
    EXPECT_TRUE(GetCore().GetSceneManager()->FindNodeByPath("pump.new"));
}

TEST_F(RemoteDocumentsTest, one_answer_holds_for_all_former_copies_of_a_documents_files) {
    const FtpServer ftp;
    ASSERT_EQ(RunDocumentWriter("scatter", ftp.path({})), "");
    const QString folder = QStringLiteral("Entwürfe 2024");
    const QString address = ftp.url(QUrl::toPercentEncoding(folder) + "/Main.vrkXml");
    ASSERT_TRUE(Open(address));
    EXPECT_EQ(m_prompts.texts, QStringList());

    const QDir there(ftp.path(folder));
    ExpectSameAs(there.filePath("Main.vrkXml"));
    for (const char* name : {"Main.vrkGeom", "Parts #2/Far.vrkGeom"})
        ftp.write(folder + '/' + name, "not these");
    m_prompts.answers = {platform::PromptAnswer::No};
    ASSERT_TRUE(Open(address));
    EXPECT_EQ(m_prompts.texts.size(), 1);
    EXPECT_FALSE(GetCore().GetIOManager()->IsIncomplete());

    m_prompts.answers = {platform::PromptAnswer::Yes};
    Open(address);
    EXPECT_EQ(m_prompts.texts.filter("already exists").size(), 1);
    EXPECT_TRUE(GetCore().GetIOManager()->IsIncomplete());
}

TEST_F(RemoteDocumentsTest, copies_that_nobody_has_used_for_long_make_room) {
    ASSERT_TRUE(WriteSample(m_web.path("a.vrk")));
    const QDir cache(CLitPreferences::GetInstance().GetPathFolderCache());
    const auto setUse = [](const QString& folder, const QString& day) {
        EXPECT_EQ(QProcess::execute("touch", {"-d", day, folder}), 0);
    };
    const QString today(24, u'a'), lately(24, u'b'), longAgo(24, u'c'), others = "photos";
    constexpr qint64 MEGABYTE = 1 << 20;
    const struct {
        QString m_folder;
        const char* m_day;
        qint64 m_size;
    } copies[] = {{today, "now", 1500 * MEGABYTE},
                  {lately, "2020-02-02", 100 * MEGABYTE},
                  {longAgo, "2020-01-01", 1500 * MEGABYTE},
                  {others, "2019-01-01", 1500 * MEGABYTE}};
    for (const auto& [folder, day, size] : copies) {
        ASSERT_TRUE(cache.mkpath(folder));
        QFile copy(cache.filePath(folder + "/b.vrk"));
        // Nothing is written: the disk needn't have the room.
        ASSERT_TRUE(copy.open(QFile::WriteOnly) && copy.resize(size));
        setUse(cache.filePath(folder), day);
    }

    // Another player may still show one of them.
    const int other =
        ::open(QFile::encodeName(cache.filePath("lock")), O_RDONLY | O_CREAT | O_CLOEXEC, 0600);
    ASSERT_EQ(::flock(other, LOCK_SH), 0);
    ASSERT_TRUE(Open(m_web.url("a.vrk")));
    EXPECT_TRUE(cache.exists(longAgo));
    ::close(other);

    // The copy is used again, as it is.
    setUse(QFileInfo(GetCore().GetDocumentPath()).path(), "2018-01-01");
    ASSERT_TRUE(Open(m_web.url("a.vrk")));
    EXPECT_TRUE(QFile::exists(GetCore().GetDocumentPath()));
    for (const QString& folder : {today, lately, others})
        EXPECT_TRUE(cache.exists(folder)) << qPrintable(folder);
    EXPECT_FALSE(cache.exists(longAgo));
}

TEST_F(RemoteDocumentsTest, a_failure_gives_its_reason_and_no_password) {
    m_web.write("taken.vrk", "x");
    // Nothing can be written there.
    QDir().mkpath(LitGetCachePath(CLitPreferences::GetInstance().GetPathFolderCache(),
                                  CLitURI(m_web.url("taken.vrk"))));
    const CannedServer shortBody("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nPK");
    const CannedServer signOn("HTTP/1.1 200 OK\r\nContent-Type: text/html\r\n\r\n<html>Sign on");
    for (const auto& [url, reason] : {std::pair(m_web.secureUrl("a.vrk"), "certificate"),
                                      {m_web.url("a.vrk", "u:secret@"), "404"},
                                      {shortBody.url("a.vrk"), "while downloading"},
                                      {signOn.url("a.vrk"), "sign on"},
                                      {m_web.url("taken.vrk"), "directory"},
                                      {"telnet://u:secret@127.0.0.1/a.vrk", "a.vrk"}}) {
        EXPECT_FALSE(Open(url));
        ASSERT_EQ(m_prompts.texts.size(), 1) << reason;
        EXPECT_TRUE(m_prompts.texts[0].contains(reason)) << qPrintable(m_prompts.texts[0]);
        EXPECT_FALSE(m_prompts.texts[0].contains("secret"));
    }
    const QString log = CLitXmlLog::Instance().GetPath();
    CLitXmlLog::Instance().Close();
    const QByteArray text = readFile(log).replace('\0', "");
    EXPECT_TRUE(text.contains("u@127.0.0.1"));
    EXPECT_FALSE(text.contains("secret"));
}

TEST_F(RemoteDocumentsTest, what_is_remembered_of_a_document_has_no_password) {
    ASSERT_TRUE(WriteSample(m_web.path("a.vrkXml")));
    QByteArray document = readFile(m_web.path("a.vrkXml"));
    const QByteArray part = "IPlanet stage.AKey 6x6x26\"";
    ASSERT_TRUE(document.contains(part));
    m_web.write("a.vrkXml", document.replace(part, "IPlanet stage.ARemoved\""));
    const platform::RegistryKey lost = platform::applicationProfile().subkey("Lost Parts");
    lost.setValue("http://u:former@server/b.vrk", QString("ARemoved"));

    ASSERT_TRUE(Open(m_web.url("a.vrkXml", "u:secret@")));
    EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() == 1; }));
    EXPECT_EQ(lost.valueNames(), QStringList(m_web.url("a.vrkXml", "u@")));
    // As the list of recent files has it. Nobody is told again.
    ASSERT_TRUE(Open(m_web.url("a.vrkXml", "u@")));
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(RemoteDocumentsTest, links_lead_to_the_documents_on_their_server) {
    ASSERT_TRUE(WriteSample(m_web.path("a.vrk")) && WriteSample(m_web.path("b.vrk")) &&
                WriteSample(m_web.path("Pump #2.vrk")));
    const QString target = m_web.url("b.vrk");
    for (const auto& [text, address] :
         {std::pair(QStringLiteral("Pump #2.vrk"), QStringLiteral("Pump %232.vrk")),
          {target, "b.vrk"},
          {"file://b.vrk", "b.vrk"}}) {
        SCOPED_TRACE(qPrintable(text));
        ASSERT_TRUE(Open(m_web.url("a.vrk")));
        CLitLink link;
        link.m_strValue = text;
        link.m_bAutoLink = true;
        GetCore().GetLinkManager()->Activate(link);
        ASSERT_TRUE(waitFor([&] { return GetFrame().GetView()->GetPath() == m_web.url(address); }));
        EXPECT_EQ(m_prompts.texts, QStringList());
    }
    // What is saved needs a place of its own.
    m_prompts.files = {{{m_user.path("mine.vrk")}}};
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    EXPECT_TRUE(QFile::exists(m_user.path("mine.vrk")));

    GetFrame().GetCommands().Run(COMMAND_FIRST_RECENT_FILE + 1);
    EXPECT_TRUE(waitFor([&] { return GetFrame().GetView()->GetPath() == target; }));
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(RemoteDocumentsTest, a_manual_behind_a_sign_on_page_opens_in_the_browser) {
    ASSERT_TRUE(WriteSample(m_web.path("a.vrk")) && Open(m_web.url("a.vrk")));
    QTextBrowser programs;
    for (const char* scheme : {"file", "http"})
        QDesktopServices::setUrlHandler(scheme, &programs, "setSource");
    const auto end = qScopeGuard([] {
        for (const char* scheme : {"file", "http"})
            QDesktopServices::unsetUrlHandler(scheme);
    });
    const QByteArray page = "HTTP/1.1 200 OK\r\nContent-Type: text/html; charset=utf-8\r\n\r\n";
    // Some servers call everything a page.
    for (const auto& [content, isSignOn] :
         {std::pair("%PDF-1.7\n", false), {"<!DOCTYPE html><html>Sign on</html>", true}}) {
        const CannedServer server(page + content);
        const QUrl address(server.url("manual.pdf"));
        const QString copy = LitGetCachePath(CLitPreferences::GetInstance().GetPathFolderCache(),
                                             CLitURI(address.toString()));
        QDir().mkpath(QFileInfo(copy).path());
        ASSERT_TRUE(QFile::copy(QStringLiteral("/dev/null"), copy));
        GetCore().GetLinkManager()->Activate(CLitLink(address.toString()));
        EXPECT_EQ(programs.source().toString(),
                  (isSignOn ? address : QUrl::fromLocalFile(copy)).toString());
        EXPECT_EQ(readFile(copy), isSignOn ? "" : content);
        EXPECT_EQ(m_prompts.texts, QStringList());
    }
}

TEST_F(RemoteDocumentsTest, links_to_chapters_in_other_folders_lead_to_those_on_the_server) {
    for (const char* const folder : {"book", "chapters"})
        QDir(m_web.path({})).mkdir(folder);
    ASSERT_TRUE(WriteSample(m_web.path("chapters/b.vrk")));
    const QString former = m_user.path("b.vrk");
    m_web.write("book/a.vrkXml",
                QStringLiteral(R"(<DocumentVRK Version="6.9"><Chapters>)"
                               R"(<Chapter Reference="%1" Way="../chapters/b.vrk"/></Chapters>)"
                               R"(<Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1">)"
                               R"(<CLitAssyGroup Ident="g"/></CLitAssyRoot></Server>)"
                               R"(</DocumentVRK>)")
                    .arg(former)
                    .toUtf8());
    for (const bool isAuthor : {false, true}) {
        SCOPED_TRACE(isAuthor);
        ASSERT_TRUE(!isAuthor || WriteSample(former));
        ASSERT_TRUE(Open(m_web.url("book/a.vrkXml")));
        CLitLink link("file://" + former, true);
        EXPECT_TRUE(LitHasTarget(GetCore(), link));
        GetCore().GetLinkManager()->Activate(link);
        EXPECT_TRUE(waitFor(
            [&] { return GetFrame().GetView()->GetPath() == m_web.url("chapters/b.vrk"); }));
        EXPECT_EQ(m_prompts.texts, QStringList());
    }
}

TEST_F(RemoteDocumentsTest, names_are_shown_and_proposed_in_plain_letters) {
    ASSERT_TRUE(WriteSample(m_web.path("Prüf stück.vrk")));
    GetFrame().OpenDocument(m_web.url("Pr%C3%BCf%20st%C3%BCck.vrk"), true);
    EXPECT_TRUE(waitFor([this] { return GetFrame().windowTitle().endsWith("- Prüf stück.vrk"); }))
        << qPrintable(GetFrame().windowTitle());
    CLitCommands& commands = GetFrame().GetCommands();
    QAction& recent = *commands.GetAction(COMMAND_FIRST_RECENT_FILE);
    EXPECT_TRUE(waitFor([&] {
        commands.UpdateState(recent);
        return recent.text().endsWith("/Prüf stück.vrk");
    })) << qPrintable(recent.text());
    EXPECT_FALSE(GetFrame().GetView()->OnFileSave());
    ASSERT_EQ(m_prompts.filePrompts.size(), 1u);
    EXPECT_EQ(m_prompts.filePrompts[0].path, platform::documentsFolder() + "/Prüf stück");
}

TEST_F(RemoteDocumentsTest, what_lies_beside_a_document_is_found_where_redirects_lead) {
    const WebServer web("Redirect /motor.vrkXml /v7/motor.vrkXml\n"
                        "Redirect /latest.vrkXml /v7/motor.vrkXml");
    QDir().mkpath(web.path("v7"));
    ASSERT_TRUE(WriteSample(web.path("v7/motor.vrkXml")));
    for (const char* name : {"motor.vrkXml", "latest.vrkXml"}) {
        ASSERT_TRUE(Open(web.url(name))) << name;
        EXPECT_EQ(m_prompts.texts, QStringList());
        ExpectSameAs(web.path("v7/motor.vrkXml"));
    }
}

TEST_F(RemoteDocumentsTest, a_picture_comes_when_its_server_answers) {
    const QByteArray picture = readFile(CLitTextureManager::GetMapPath("TexCheck.bmp"));
    CannedServer server("HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(picture.size()) +
                            "\r\n\r\n" + picture,
                        true);
    const LitRef<CLitVornic> core = MakeSample();
    const auto path = LitMake<CLitPropPath>(u"Texture.Map.Path");
    path->SetValue(server.url("logo.bmp"));
    const auto findPart = [](const CLitVornic& document) {
        return document.GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).front();
    };
    findPart(*core)->SetNeutralValue(path.get());
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("a.vrk"), {}));

    ASSERT_TRUE(Open(m_user.path("a.vrk")));
    const CLitActor& part = *findPart(GetCore());
    EXPECT_FALSE(part.GetShownTexture());
    server.Answer();
    EXPECT_TRUE(waitFor([&] { return part.GetShownTexture(); }));
    EXPECT_FALSE(GetCore().GetCommandManager()->IsModified());
    EXPECT_EQ(m_prompts.texts, QStringList());

    // From now on the document has it, if the user agrees.
    m_prompts.answers = {platform::PromptAnswer::Yes};
    EXPECT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("b.vrk")));
    ASSERT_EQ(m_prompts.texts.size(), 1);
    EXPECT_TRUE(m_prompts.texts[0].contains(path->GetValue()));
    ASSERT_TRUE(Open(m_user.path("b.vrk")));
    EXPECT_NE(GetCore().GetIOManager()->FindResourceFile(path->GetValue()), "");
}

TEST_F(RemoteDocumentsTest, background_ground_and_logo_come_from_data_folders_and_the_web) {
    const QString name = CLitTextureManager::GetMapPath("TexCheck.bmp");
    const QByteArray picture = readFile(name);
    const QTemporaryDir library;
    ASSERT_TRUE(QFile::copy(name, library.filePath("shared.bmp")));
    GetDataPathSet().SetExtraFolders({library.path()});
    const auto reset = qScopeGuard([] { GetDataPathSet().SetExtraFolders({}); });
    ASSERT_TRUE(WriteSample(m_user.path("a.vrk")) && Open(m_user.path("a.vrk")));
    QString shared = QStringLiteral("shared.bmp");
    EXPECT_TRUE(LitTakesPicture(GetCore(), shared));
    CLitViewport& viewport = *GetCore().GetCurrentViewport();
    CLitSceneManager& scene = *GetCore().GetSceneManager();
    CLitViewportManager& viewports = *GetCore().GetViewportManager();
    scene.SetGroundGrid(true);
    viewports.SetBkLogo(true);
    const auto set = [&](const QString& path) {
        viewport.GetRenderer().LoadBackgroundImage(path);
        scene.SetGroundTexture(path);
        viewports.SetBkLogoPath(path);
    };
    set({});
    const QImage without = ReadView();
    viewports.SetBkLogoPath("gone.bmp");
    ExpectPicture(without);
    // It is looked for whenever the user rests.
    EXPECT_FALSE(readFile(CLitXmlLog::Instance().GetPath()).replace('\0', "").contains("gone.bmp"));
    set(name);
    const QImage expected = ReadView();
    set("shared.bmp");
    ExpectPicture(expected);
    CannedServer server("HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(picture.size()) +
                            "\r\n\r\n" + picture,
                        true);
    set(server.url("picture.bmp"));
    ExpectPicture(without);
    server.Answer();
    EXPECT_TRUE(waitFor([&] { return test::CountDifferentPixels(expected, ReadView()) <= 10; }));
}

TEST_F(RemoteDocumentsTest, the_agreement_and_the_compass_show_what_is_on_the_web) {
    const QString sample = m_user.path("a.vrk");
    ASSERT_TRUE(WriteSample(sample) && Open(sample));
    ASSERT_TRUE(QFile::copy(CLitTextureManager::GetMapPath("TexCheck.bmp"), m_web.path("a.bmp")));
    CLitIOManager& io = *GetCore().GetIOManager();
    io.SetSignature(true, m_web.url("a.bmp"), "Yes", 1, 0);
    const CLitDlgSignatureSplash agreement(io.GetSignaturePicturePath(), "Yes", true);
    const auto* const picture = FindControl<>(agreement, CLitDlgSignatureSplash::ID_PICTURE);
    EXPECT_TRUE(picture->isHidden());
    EXPECT_TRUE(waitFor([&] { return !picture->isHidden(); }));

    const auto arrow = sglMake<sglGroup>();
    ASSERT_TRUE(CLitVRKLoader().Save({}, m_web.path("arrow.vrkGeom"), arrow.get()));
    auto& compass = dynamic_cast<CLitActorCompass&>(*GetCore().GetSceneManager()->GetCompass());
    compass.SetGeomPath(m_web.url("arrow.vrkGeom"));
    EXPECT_TRUE(waitFor([&] { return bool(compass.GetDrawCompass().m_pCustomGeometry); }));
}

TEST_F(RemoteDocumentsTest, a_picture_on_the_sheet_comes_with_its_mask) {
    const QString name = m_user.path("mask.png");
    QImage mask(8, 8, QImage::Format_RGB32);
    mask.fill(Qt::black);
    ASSERT_TRUE(mask.save(name));
    const QByteArray content = readFile(name);
    CannedServer server("HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(content.size()) +
                            "\r\n\r\n" + content,
                        true);
    ASSERT_TRUE(WriteSample(m_user.path("a.vrk")) && Open(m_user.path("a.vrk")));
    for (const QString& path : {name, server.url("mask.png")}) {
        const auto picture = CLit2dWidgetImagePaperSpace::Create(
            *GetCore().GetCurrentViewport(), {10, 10, 80, 80}, nullptr, QString());
        GetPicture(*picture)->SetShape(LIT_SHAPE_USER);
        const auto property = LitMake<CLitPropPath>(u"Texture.Mask");
        property->SetValue(path);
        picture->FindModifier(property->GetNameID(), true)->Apply(property.get());
        picture->CaptureNeutralSet();
        const auto add = LitMake<CLitCmdChangeActors>(&GetCore());
        add->AddActor(picture.get());
        add->Apply();
    }
    ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_web.path("a.vrkXml")));
    ASSERT_TRUE(Open(m_web.url("a.vrkXml")));
    LitActorList pictures;
    GetCore().GetSceneManager()->GetActorsByClassName("CLit2dWidgetImagePaperSpace", pictures);
    ASSERT_EQ(pictures.size(), 2u);
    const auto isCut = [&](int i) {
        return !GetPicture(dynamic_cast<CLit2dWidgetPanel&>(*pictures[i]))->IsOpaqueAt({0.5, 0.5});
    };
    EXPECT_TRUE(isCut(0));
    EXPECT_FALSE(isCut(1));
    server.Answer();
    EXPECT_TRUE(waitFor([&] { return isCut(1); }));
}

TEST_F(RemoteDocumentsTest, files_that_a_server_has_in_small_letters_are_found) {
    ASSERT_TRUE(WriteSample(m_web.path("A.vrkXml")));
    for (const QString& name : QDir(m_web.path({})).entryList({"A.*"}, QDir::Files))
        if (name != "A.vrkXml") QFile::rename(m_web.path(name), m_web.path(name.toLower()));
    ASSERT_TRUE(Open(m_web.url("A.vrkXml")));
    EXPECT_EQ(m_prompts.texts, QStringList());
    ExpectSameAs(m_web.path("A.vrkXml"));
    EXPECT_GT(GetCore().GetKeyframer()->GetLastKeyTime(), 0);
}

TEST_F(RemoteDocumentsTest, pictures_beside_a_document_are_found_whatever_folder_its_author_had) {
    ASSERT_TRUE(WriteSample(m_web.path("a.vrkXml")));
    ASSERT_TRUE(Open(m_web.url("a.vrkXml")));
    for (const auto& [name, picture] :
         {std::pair("C:\\Maps\\wood.jpg", "wood.jpg"), {"../common/steel.jpg", "steel.jpg"}}) {
        m_web.write(picture, picture);
        CLitURI found;
        EXPECT_TRUE(GetCore().GetIOManager()->ResolveURI(CLitURI(name), LIT_PATH_TEXTURE, found));
        EXPECT_EQ(readFile(found.ToString()), picture);
    }
}

TEST_F(RemoteDocumentsTest, background_and_logo_come_from_beside_a_document) {
    const LitRef<CLitVornic> core = MakeSample();
    core->GetViewportManager()->SetBkLogo(true);
    core->GetViewportManager()->SetBkLogoPath("logo.bmp");
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_web.path("a.vrkXml"), {}));
    const QByteArray none = "<Viewport.Bk.Image.Path Value=\"\"";
    const QByteArray document = readFile(m_web.path("a.vrkXml"));
    ASSERT_TRUE(document.contains(none));
    m_web.write("a.vrkXml",
                QByteArray(document).replace(none, "<Viewport.Bk.Image.Path Value=\"back.bmp\""));
    const QByteArray picture = readFile(CLitTextureManager::GetMapPath("TexCheck.bmp"));
    m_web.write("logo.bmp", picture);
    m_web.write("back.bmp", picture);
    ASSERT_TRUE(Open(m_web.url("a.vrkXml")));
    EXPECT_NE(GetCore().GetIOManager()->FindResourceFile("logo.bmp"), "");
    GetFrame().GetCommands().Run(COMMAND_GO_TO_NEXT_VIEW);
    EXPECT_TRUE(waitFor([this] {
        return GetCore().GetCurrentViewport()->GetRenderer().GetBackgroundImage() != nullptr;
    }));
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(RemoteDocumentsTest, a_projects_files_are_fetched_from_beside_its_product) {
    QDir().mkpath(m_web.path("parts"));
    ASSERT_TRUE(WriteSample(m_web.path("parts/a.vrkXml")));
    m_web.write("parts/manual.pdf", "pages");
    m_web.write("a.vrkProj", R"(<CLitProjectSet Version="6.9">)"
                             R"(<ProductRoot Value="parts/a.vrkXml"/></CLitProjectSet>)");
    ASSERT_TRUE(Open(m_web.url("a.vrkProj")));
    GetCore().GetIOManager()->FetchResources({"manual.pdf"});
    EXPECT_EQ(readFile(GetCore().GetIOManager()->FindResourceFile("manual.pdf")), "pages");
}

TEST_F(RemoteDocumentsTest, a_search_for_dead_links_fetches_nothing) {
    ASSERT_TRUE(WriteSample(m_web.path("a.vrkXml")));
    m_web.write("manual.pdf", "pages");
    ASSERT_TRUE(Open(m_web.url("a.vrkXml")));
    EXPECT_TRUE(LitHasTarget(GetCore(), CLitLink("manual.pdf")));
    EXPECT_FALSE(LitHasTarget(GetCore(), CLitLink("gone.pdf")));
    EXPECT_FALSE(
        QFile::exists(QFileInfo(GetCore().GetDocumentPath()).dir().filePath("manual.pdf")));
}

TEST_F(RemoteDocumentsTest, folders_may_have_any_name) {
    ASSERT_EQ(RunDocumentWriter("scatter", m_web.path({})), "");
    const QDir files(m_web.path({}));
    int count = 0;
    for (const QString& folder : files.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString name = folder + "/Main.vrkXml";
        if (!files.exists(name)) continue;
        SCOPED_TRACE(qPrintable(name));
        ++count;
        ASSERT_TRUE(Open(m_web.url(QUrl::toPercentEncoding(name, "/"))));
        EXPECT_EQ(m_prompts.texts, QStringList());
        ExpectSameAs(files.filePath(name));

        // What is missing is missing there, not in the cache.
        EXPECT_TRUE(QFile::remove(files.filePath(folder + "/Parts #2/Far.vrkGeom")));
        Open(m_web.url(QUrl::toPercentEncoding(name, "/")));
        EXPECT_TRUE(m_prompts.texts.join(u' ').contains(m_web.url({})));
    }
    EXPECT_EQ(count, 4);
}

TEST_F(RemoteDocumentsTest, a_saved_document_needs_no_server) {
    ASSERT_EQ(RunDocumentWriter("scatter", m_web.path({})), "");
    ASSERT_EQ(RunDocumentWriter("write", m_web.path({})), "");
    for (const QString name :
         {"Entwürfe 2024/Main", "user properties from a file", "beside scenario of a sub-assembly"})
        for (const char* copy : {"copy.vrkXml", "copy.vrk"}) {
            SCOPED_TRACE(qPrintable(name + ' ' + copy));
            const QTemporaryDir folder;
            ASSERT_TRUE(Open(m_web.url(QUrl::toPercentEncoding(name + ".vrkXml", "/"))));
            EXPECT_TRUE(GetFrame().GetView()->SaveDocumentAs(folder.filePath(copy)));
            EXPECT_EQ(m_prompts.texts, QStringList());

            QDir(CLitPreferences::GetInstance().GetPathFolderCache()).removeRecursively();
            ASSERT_TRUE(Open(folder.filePath(copy)));
            EXPECT_EQ(m_prompts.texts, QStringList());
            ExpectSameAs(m_web.path(name + ".vrkXml"));
            EXPECT_EQ(GetCore().GetIOManager()->FindResourceFile("C:\\Pictures\\Maß 100%.png") !=
                          "",
                      name.endsWith("Main"));
        }
}
