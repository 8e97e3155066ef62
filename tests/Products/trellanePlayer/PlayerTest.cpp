/*
 * Tests the player from start to exit: opening, dropping and closing documents, recent files,
 * animation, keys, full screen and the questions in between. The fixture saves a plain and a
 * password-protected sample once for the suite and gives each test a fresh player, which Start
 * initialises. Tests then act through commands, sent events or real input, and wait with waitFor,
 * since many effects arrive later through the event loop. Messages, file names and passwords run
 * through scripted prompts, so a test sets the answers before it causes the question.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIO.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitLink.h"
#include "gui/controls/frame/LitToolBar.h"
#include "gui/controls/frame/LitToolButton.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "samples/sample/GearMotor.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QAction>
#include <QApplication>
#include <QDir>
#include <QDockWidget>
#include <QDropEvent>
#include <QKeyEvent>
#include <QListWidget>
#include <QMenuBar>
#include <QMimeData>
#include <QProcess>
#include <QScopeGuard>
#include <QScreen>
#include <QSlider>
#include <QStatusBar>
#include <QStyleHints>
#include <QTimer>
#include <QUrl>
#include <QWindow>

#include <gtest/gtest.h>

namespace {

// The player is created in SetUp but initialised in Start, so a test can write files and script
// answers first. TearDown calls ExitInstance on whatever player m_player holds by then.
class PlayerTest : public testing::Test {
protected:
    PlayerTest() {
        // Shares lie elsewhere.
        QDir().mkpath(m_user.path("temporary"));
        // Puts the temporary folder inside the user folder of this test. A path elsewhere in
        // m_user, such as "share", then doesn't count as temporary, which the tests of the recent
        // files rely on.
        qputenv("TMPDIR", QFile::encodeName(m_user.path("temporary")));
    }
    ~PlayerTest() override {
        // A null value means that the variable wasn't set before, so it is removed instead of
        // being set to an empty string.
        m_temporary.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", m_temporary);
    }

    // Runs once for the suite, because building and saving the gear motor for each test would be
    // repeated work with the same result. The two files differ in their name and in the password
    // "gear".
    static void SetUpTestSuite() {
        s_folder = std::make_unique<QTemporaryDir>();
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        AnimateGearMotor(*core, BuildGearMotor(*core));
        core->GetSceneManager()->GetSceneRoot();
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, Sample(), {}));
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, Locked(), "gear"));
    }
    static void TearDownTestSuite() { s_folder.reset(); }
    static QString Sample() { return s_folder->filePath("sample.vrk"); }
    static QString Locked() { return s_folder->filePath("locked.vrk"); }

    void SetUp() override { m_player = std::make_unique<CtrellanePlayerApp>(); }
    void TearDown() override { m_player->ExitInstance(); }

    // A failed assertion in here leaves only Start, not the test that called it.
    void Start(const QStringList& arguments = {}) {
        ASSERT_TRUE(m_player->InitInstance(arguments));
        ASSERT_TRUE(showActive(GetFrame()));
        runEvents();
    }
    CMainFrame& GetFrame() { return *m_player->GetMainFrame(); }
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    // Is satisfied by a document that is already open and painted. A test that replaces one has to
    // wait for the new path or another sign of the change first.
    bool WaitForDocument() {
        return waitFor([this] {
            const CLitOGLWnd* const view = GetFrame().GetView();
            return view && !view->GetPath().isEmpty() && view->GetViewport()->WasPainted();
        });
    }
    std::size_t CountActors() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        return actors.size();
    }
    QStringList GetRecentFiles() {
        QStringList files;
        // The actions keep their last text and visibility until the states are updated, so this
        // has to come before they are read.
        GetFrame().GetCommands().UpdateStates();
        for (int place = 0; place < 8; ++place) {
            const QAction* const file =
                GetFrame().GetCommands().GetAction(COMMAND_FIRST_RECENT_FILE + place);
            // Drops the text up to the first space and keeps later ones: "1 /a/b c.vrk" becomes
            // "/a/b c.vrk".
            if (file->isVisible()) files << file->text().section(u' ', 1);
        }
        return files;
    }

    // Sends the enter event before the drop, in the order of a real drag. Both events merely point
    // to the mime data on the stack; that is enough, as sendEvent returns after the target has
    // handled them.
    static void Drop(QObject* target, const QStringList& names) {
        QList<QUrl> urls;
        for (const QString& name : names)
            urls << QUrl::fromLocalFile(s_folder->filePath(name));
        QMimeData files;
        files.setUrls(urls);
        QDragEnterEvent enter({100, 100}, Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(target, &enter);
        QDropEvent drop({100, 100}, Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(target, &drop);
    }

    // Shared by the tests of the suite, so a file that one test writes is still there for the
    // next. Names that are used twice, such as "damaged.svg", must be written anew.
    static inline std::unique_ptr<QTemporaryDir> s_folder;
    UserFolder m_user;
    // Initialised before the constructor's body runs, so it holds the value from before the
    // variable is changed.
    const QByteArray m_temporary = qgetenv("TMPDIR");
    ScriptedPrompts m_prompts;
    // Declared last and so destroyed first, while the prompts and the user folder still exist.
    std::unique_ptr<CtrellanePlayerApp> m_player;
};

} // namespace

TEST_F(PlayerTest, opens_documents_from_everywhere) {
    // An argument that is a switch isn't taken for a document: there is no view afterwards.
    Start({"-switch"});
    EXPECT_EQ(GetFrame().windowTitle(), "Kavro Vornic Player (64-bit)");
    EXPECT_FALSE(GetFrame().GetView());

    // From the menu, by its keys.
    m_prompts.files.push_back({{Sample()}});
    ASSERT_TRUE(sendInput(GetFrame(), {"key ctrl+o"}));
    ASSERT_TRUE(WaitForDocument());
    EXPECT_EQ(GetFrame().windowTitle(), "Kavro Vornic Player (64-bit) - sample.vrk");
    const std::size_t parts = CountActors();
    EXPECT_GT(parts, 50u);
    EXPECT_EQ(GetRecentFiles().join(u' ').toStdString(), Sample().toStdString());
    // A second player that was never initialised fills in the text of the same command. The list
    // must therefore be available outside the first player object.
    CtrellanePlayerApp other;
    CLitCommands commands(&GetFrame(), [&other](int command, CLitUICommand* state) {
        return other.OnCmdMsg(command, state);
    });
    commands.UpdateState(*commands.GetAction(COMMAND_FIRST_RECENT_FILE));
    EXPECT_TRUE(commands.GetAction(COMMAND_FIRST_RECENT_FILE)->text().endsWith(Sample()));

    // Again from the list; the 3D view gets the keyboard.
    GetCore().SetName("before");
    EXPECT_TRUE(GetFrame().GetCommands().Run(COMMAND_FIRST_RECENT_FILE));
    // Path and title stay the same when the same file is opened again. The changed name is what
    // tells the new document from the old one.
    ASSERT_TRUE(waitFor([&] { return GetCore().GetName() != "before"; }));
    ASSERT_TRUE(WaitForDocument());
    EXPECT_EQ(CountActors(), parts);
    // The drop below goes to the focused window, so the test may go on only when that is the 3D
    // surface.
    ASSERT_TRUE(waitFor([] {
        const QWindow* const focus = QGuiApplication::focusWindow();
        return focus && focus->surfaceType() == QSurface::OpenGLSurface;
    }));

    // Dropped on the 3D view: only the first one, whatever lies beside it.
    QMimeData files;
    files.setUrls({QUrl::fromLocalFile(s_folder->filePath(QStringLiteral("photo.png"))),
                   QUrl::fromLocalFile(Locked()), QUrl::fromLocalFile(Sample())});
    // Scripted before the drop, because the locked document asks for its password while it opens.
    m_prompts.passwords.push_back("gear");
    QDropEvent drop({10, 10}, Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(QGuiApplication::focusWindow(), &drop);
    ASSERT_TRUE(waitFor([&] { return GetFrame().windowTitle().endsWith("locked.vrk"); }));
    ASSERT_TRUE(waitFor([&] { return GetFrame().GetView()->GetPath() == Locked(); }));
    EXPECT_EQ(CountActors(), parts);
    // The newest comes first: after the sample, the locked document was opened.
    const QString recent = Locked() + u' ' + Sample();
    EXPECT_EQ(GetRecentFiles().join(u' ').toStdString(), recent.toStdString());

    // Unpacked for another document.
    const CLitIO::WorkFolder folder = CLitIO::CreateWorkFolder(Locked());
    const QString packed = *folder + "/packed.vrk";
    ASSERT_TRUE(QFile::copy(Sample(), packed));
    GetFrame().OpenDocument(packed, true);
    ASSERT_TRUE(waitFor([&] { return GetFrame().GetView()->GetPath() == packed; }));
    // The unpacked copy is the open document, yet the list stays as it was.
    EXPECT_EQ(GetRecentFiles().join(u' ').toStdString(), recent.toStdString());
    GetFrame().GetCommands().Run(COMMAND_OPEN);
    // The file dialog starts in the folder of the listed documents, not in the work folder of the
    // copy that is open now.
    EXPECT_EQ(m_prompts.filePrompts.back().path, s_folder->path());

    // The password was typed before.
    GetFrame().OpenDocument(Locked(), true);
    // No second password is scripted, so the one that was given at the drop has to serve again.
    EXPECT_TRUE(waitFor([&] { return GetFrame().GetView()->GetPath() == Locked(); }));
}

TEST_F(PlayerTest, of_files_that_are_dropped_together_the_one_that_leads_to_the_others_is_opened) {
    ASSERT_TRUE(WriteSample(s_folder->filePath("loose.vrkproj")));
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    // A project goes before the other files, and without one the .vrkXml goes before the .vrkGeom
    // and the unrelated sample, wherever they stand in the list. The middle case opens something
    // else, so the last can't pass on the path that the first has left.
    const struct {
        QStringList m_names;
        QString m_opened;
    } cases[] = {
        {{"sample.vrk", "loose.vrkGeom", "loose.vrkXml", "loose.vrkproj"}, "loose.vrkproj"},
        {{"sample.vrk", "loose.vrkGeom", "loose.vrkXml"}, "loose.vrkXml"},
        {{"photo.png", "loose.vrkproj"}, "loose.vrkproj"}};
    for (const auto& [names, opened] : cases) {
        Drop(&GetFrame(), names);
        EXPECT_TRUE(waitFor([&] {
            return GetFrame().GetView()->GetPath() == s_folder->filePath(opened);
        })) << qPrintable(GetFrame().GetView()->GetPath());
    }
    // Messages are collected in texts. An empty list means that nothing was reported about the
    // files left aside.
    EXPECT_TRUE(m_prompts.texts.isEmpty()) << qPrintable(m_prompts.texts.join(u'\n'));
}

TEST_F(PlayerTest, views_that_are_dropped_with_their_pictures_join_the_document) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    const std::size_t present = CountActors();
    QFile views(s_folder->filePath("new.vrkView"));
    ASSERT_TRUE(views.open(QFile::WriteOnly));
    // The view has the Ident "new", and the picture dropped with it is named "View" plus that
    // Ident. This name marks it as belonging to the view.
    views.write(R"(<ViewsVRK Version="6.9"><Server Type="CLitList">)"
                R"(<CLitView Ident="new" Name="New"/></Server></ViewsVRK>)");
    views.close();
    Drop(&GetFrame(), {"Viewnew.jpg", "new.vrkView"});
    EXPECT_TRUE(
        waitFor([&] { return GetCore().GetViewportManager()->FindViewByReference("New"); }));
    // An unchanged count shows that the picture wasn't put into the scene as an actor of its own.
    EXPECT_EQ(CountActors(), present);
    EXPECT_TRUE(m_prompts.texts.isEmpty()) << qPrintable(m_prompts.texts.join(u'\n'));
}

TEST_F(PlayerTest, pictures_that_are_dropped_on_the_view_are_put_there) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    QWindow* surface = nullptr;
    // The 3D view has a native window of its own, which is found by its surface type. Events for
    // the view go there, not to the frame.
    for (QWindow* const window : QGuiApplication::allWindows())
        if (window->isVisible() && window->surfaceType() == QSurface::OpenGLSurface)
            surface = window;
    ASSERT_TRUE(surface);
    const std::size_t present = CountActors();
    QObject* target = surface;
    // Writes the same content to each name, so the extension alone tells a picture from another
    // file. It takes target by reference, and the loop below changes where the files land.
    const auto drop = [&](const QStringList& names, const QByteArray& content) {
        for (const QString& name : names) {
            QFile file(s_folder->filePath(name));
            EXPECT_TRUE(file.open(QFile::WriteOnly));
            file.write(content);
        }
        Drop(target, names);
    };
    // The frame gets what is let go over a pane or a bar.
    const std::pair<QObject*, QStringList> cases[] = {
        {surface, {"drawing.svg"}},
        {&GetFrame(), {"drawing.svg"}},
        {surface, {"a.svg", "notes.txt", "b.svg", "c.svg"}},
    };
    for (const auto& [place, names] : cases) {
        target = place;
        drop(names, R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">)"
                    R"(<path d="M0 0h9v9h-9z" fill="#0f0"/></svg>)");
        // Other files in the drop are passed over: of "a.svg", "notes.txt", "b.svg" and "c.svg"
        // three become actors.
        EXPECT_EQ(CountActors(), present + std::size_t(names.filter(".svg").size()));
        EXPECT_EQ(GetFrame().GetView()->GetPath(), Sample());
        // A single undo takes back the whole drop, also when it has brought three pictures.
        GetCore().GetCommandManager()->Undo();
        EXPECT_EQ(CountActors(), present);
    }
    EXPECT_TRUE(m_prompts.texts.isEmpty());
    for (const char* const name : {"damaged.svg", "damaged.jpg"}) {
        drop({name}, "<svg><path");
        // One message for each damaged picture. The list is cleared afterwards, so that the next
        // count starts from zero.
        EXPECT_EQ(m_prompts.texts.size(), 1) << qPrintable(m_prompts.texts.join(u'\n'));
        m_prompts.texts.clear();
    }
    drop({"text.png"}, "no picture");
    // Compares the whole list, so it demands this one message and no other.
    EXPECT_EQ(m_prompts.texts, QStringList("This file type is not supported!"));
    EXPECT_EQ(CountActors(), present);
}

TEST_F(PlayerTest, a_picture_is_no_document_however_often_it_is_dropped) {
    Start();
    QImage red(40, 25, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(red.save(s_folder->filePath("red.png")));
    // The messages aren't cleared between the rounds: the first drop brings their number to 1 and
    // the second to 2. A player that remembered the refused file and kept silent would stay at 1.
    for (const int messages : {1, 2}) {
        Drop(&GetFrame(), {"red.png"});
        EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() == messages; }));
        runEvents();
    }
}

// Saved references are relative to it.
TEST_F(PlayerTest, a_document_named_from_the_present_folder_has_its_whole_path) {
    // The argument is relative to the working folder, while the view and the recent files must
    // show the absolute path.
    Start({QDir::current().relativeFilePath(Sample())});
    ASSERT_TRUE(WaitForDocument());
    EXPECT_EQ(GetFrame().GetView()->GetPath(), Sample());
    EXPECT_EQ(GetRecentFiles(), QStringList(Sample()));
}

TEST_F(PlayerTest, what_cannot_be_opened_leaves_the_window_usable) {
    QFile damaged(s_folder->filePath("damaged.vrk"));
    {
        QFile sample(Sample());
        ASSERT_TRUE(sample.open(QFile::ReadOnly) && damaged.open(QFile::WriteOnly));
        // Half of a real document starts like a good one and breaks off in the middle, so the
        // failure comes during reading and not at the first look.
        damaged.write(sample.read(sample.size() / 2));
        damaged.close();
    }
    const struct {
        QString m_path;
        const char* m_text;
    } cases[] = {{s_folder->filePath("missing.vrk"), "There is no such file."},
                 {damaged.fileName(), "damaged"},
                 {Locked(), "password"}};
    for (const auto& [path, text] : cases) {
        SCOPED_TRACE(path.toStdString());
        // Each case gets a new player, as each is about a document named at the start. The one
        // from SetUp was never initialised here and can simply be replaced.
        m_player = std::make_unique<CtrellanePlayerApp>();
        m_prompts.texts.clear();
        m_prompts.passwords = {"wrong"};
        Start({path});
        ASSERT_TRUE(waitFor([&] { return !m_prompts.texts.isEmpty(); }));
        EXPECT_TRUE(m_prompts.texts.join(u' ').contains(text))
            << m_prompts.texts.join(u' ').toStdString();
        // Gives a late change of the path time to show. The path has to stay empty, or saving
        // would write to the file that couldn't be read.
        runEvents(200);
        EXPECT_EQ(GetFrame().GetDocumentPath(), QString()) << "could be saved over the file";
        // The failure must leave a player that can still open a good document.
        GetFrame().OpenDocument(Sample(), false);
        EXPECT_TRUE(WaitForDocument());
        EXPECT_GT(CountActors(), 50u);
        // Has to be called before the next round replaces the player; TearDown reaches just the
        // last one.
        m_player->ExitInstance();
    }

    // What has gone since it was listed.
    m_player = std::make_unique<CtrellanePlayerApp>();
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    m_prompts.texts.clear();
    // Here the failure is known at once, so the return value and the message can be checked
    // without waiting.
    EXPECT_FALSE(m_player->OpenDocumentFile(s_folder->filePath("gone.vrk")));
    // value(0) yields an empty string when there is no message, so the check fails without reading
    // past the end of the list.
    EXPECT_TRUE(m_prompts.texts.value(0).endsWith("gone.vrk was not found."));
    runEvents();
    EXPECT_GT(CountActors(), 50u) << "the open document stays";
}

TEST_F(PlayerTest, recent_files_stay_listed_while_their_share_is_away) {
    const QString share = m_user.path("share");
    const QString document = share + "/pump.vrk";
    ASSERT_TRUE(QDir().mkdir(share) && QFile::copy(Sample(), document));
    Start({document});
    ASSERT_TRUE(WaitForDocument());
    const QStringList listed = GetRecentFiles();
    ASSERT_EQ(listed.size(), 1);
    // Renaming takes the whole folder away, as when a network share isn't mounted. The document
    // isn't deleted.
    ASSERT_TRUE(QDir().rename(share, m_user.path("away")));
    // Tries the first entry, expects exactly one message that it wasn't found, and returns what is
    // listed afterwards.
    const auto openAgain = [this] {
        m_prompts.texts.clear();
        GetFrame().GetCommands().Run(COMMAND_FIRST_RECENT_FILE);
        EXPECT_EQ(m_prompts.texts.filter("was not found").size(), 1);
        return GetRecentFiles();
    };
    EXPECT_EQ(openAgain(), listed);
    ASSERT_TRUE(QDir().mkdir(share));
    // The folder exists again but is empty, like a mount point without its share. That is no proof
    // that the document has gone, so the entry stays.
    EXPECT_EQ(openAgain(), listed);
    // The share is there, the document has gone.
    m_user.write("share/other.vrk", "");
    // With another file in the folder the share is evidently there, so the missing document is
    // dropped from the list.
    EXPECT_EQ(openAgain(), QStringList());
}

TEST_F(PlayerTest, recent_files_lose_what_was_unpacked_for_a_look_and_has_gone) {
    // Lies below the TMPDIR that the fixture has set. This is the difference from the share in the
    // test before.
    const QString folder = m_user.path("temporary/mail");
    ASSERT_TRUE(QDir().mkpath(folder) && QFile::copy(Sample(), folder + "/pump.vrk"));
    Start({folder + "/pump.vrk"});
    ASSERT_TRUE(WaitForDocument());
    ASSERT_EQ(GetRecentFiles().size(), 1);
    ASSERT_TRUE(QDir(folder).removeRecursively());
    GetFrame().GetCommands().Run(COMMAND_FIRST_RECENT_FILE);
    EXPECT_EQ(m_prompts.texts.filter("was not found").size(), 1);
    // The folder is missing here as well, but what lay in the temporary folder won't come back, so
    // the entry goes at once.
    EXPECT_EQ(GetRecentFiles(), QStringList());
}

TEST_F(PlayerTest, closing_stops_what_plays_unless_the_user_stays) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    runEvents(100);
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    // A modified document makes closing ask a question. The scripted Cancel is the user who stays.
    GetCore().GetCommandManager()->SetModified();
    m_prompts.answers = {platform::PromptAnswer::Cancel};
    // Must be set up before Play, which handles events until the playing ends and returns only
    // then. The first close is cancelled and leaves the animation running, the second ends it.
    QTimer::singleShot(300, &GetFrame(), [&] {
        GetFrame().close();
        EXPECT_TRUE(keyframer.IsRunning()) << "who stays goes on watching";
        GetFrame().close();
    });
    keyframer.Play();
    EXPECT_FALSE(keyframer.IsRunning());
    EXPECT_TRUE(waitFor([this] { return !GetFrame().isVisible(); }));
}

TEST_F(PlayerTest, views_play_until_they_are_stopped) {
    const QString path = s_folder->filePath("views.vrk");
    ASSERT_TRUE(WriteSample(path));
    Start({path});
    ASSERT_TRUE(WaitForDocument());
    CLitCommands& commands = GetFrame().GetCommands();
    ASSERT_TRUE(commands.Run(COMMAND_GO_TO_NEXT_VIEW));
    // The command needs a present view, which the step to the next view has just provided.
    EXPECT_TRUE(commands.GetAction(COMMAND_UPDATE_VIEW)->isEnabled());
    ASSERT_TRUE(commands.Run(COMMAND_PLAY_VIEWS));
    EXPECT_TRUE(commands.GetAction(COMMAND_PLAY_VIEWS)->isChecked());
    ASSERT_TRUE(commands.Run(COMMAND_STOP_VIEWS));
    EXPECT_FALSE(commands.GetAction(COMMAND_PLAY_VIEWS)->isChecked());

    ASSERT_TRUE(commands.Run(COMMAND_PLAY_VIEWS));
    // Closing is refused while the views play, but the wish isn't lost: the window disappears
    // later without a second call.
    EXPECT_FALSE(GetFrame().close()) << "first they stop";
    EXPECT_TRUE(waitFor([this] { return !GetFrame().isVisible(); }));
}

TEST_F(PlayerTest, the_wheel_on_the_timeline_moves_the_animation_in_one_step) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    const auto* const slider = GetFrame().findChild<QSlider*>();
    const QPoint place = slider->mapTo(&GetFrame(), slider->rect().center());
    ASSERT_TRUE(
        sendInput(GetFrame(), {QString("at %1,%2").arg(place.x()).arg(place.y()), "click 4"}));
    ASSERT_TRUE(waitFor([&] { return slider->value() > 0; }));
    EXPECT_EQ(GetCore().GetKeyframer()->GetTime(), slider->value());
    // How far one notch goes is measured instead of assumed. If it were 10, the two further
    // notches would have to lead to 30.
    const int notch = slider->value();
    ASSERT_TRUE(sendInput(GetFrame(), {"click 4", "click 4"}));
    ASSERT_TRUE(waitFor([&] { return slider->value() == 3 * notch; }));
    CLitCommandManager& history = *GetCore().GetCommandManager();
    // Three notches in the same direction form one step, so a single undo goes back to the start
    // and a single redo to the third notch.
    history.Undo();
    EXPECT_EQ(GetCore().GetKeyframer()->GetTime(), 0);
    history.Redo();
    EXPECT_EQ(GetCore().GetKeyframer()->GetTime(), 3 * notch);
    EXPECT_EQ(slider->value(), 3 * notch);

    // There and back again is no step.
    const std::size_t steps = history.GetDoneCount();
    ASSERT_TRUE(sendInput(GetFrame(), {"click 4"}));
    ASSERT_TRUE(waitFor([&] { return slider->value() == 4 * notch; }));
    EXPECT_EQ(history.GetDoneCount(), steps + 1);
    ASSERT_TRUE(sendInput(GetFrame(), {"click 5"}));
    ASSERT_TRUE(waitFor([&] { return slider->value() == 3 * notch; }));
    EXPECT_EQ(history.GetDoneCount(), steps);
}

TEST_F(PlayerTest, the_wheel_zooms_the_view_also_while_alt_is_held) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    CLitOGLWnd& view = *GetFrame().GetView();
    ASSERT_TRUE(waitFor([&] { return view.GetViewport()->WasPainted(); }));
    const CLitNavigator& navigator = *view.GetViewport()->GetNavigator();
    const QPoint place = view.mapTo(&GetFrame(), view.rect().center());
    const QString at = QString("at %1,%2").arg(place.x()).arg(place.y());
    // The toolkit takes Alt for held until the next event: windows to come would, too.
    const QStringList rolls[] = {{at, "keydown alt", "click 4", "keyup alt"}, {at, "click 4"}};
    for (const QStringList& roll : rolls) {
        const CLitNavigator::View before = navigator.GetView();
        ASSERT_TRUE(sendInput(GetFrame(), roll));
        // The size of the list tells the two cases apart in a failure: 4 is the one with Alt, 2
        // the one without.
        EXPECT_TRUE(waitFor([&] { return !navigator.GetView().LooksLike(before); })) << roll.size();
    }
}

TEST_F(PlayerTest, the_first_key_makes_an_animation_that_plays) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    // Takes the sample's own animation away, so that playing is disabled until a key is made.
    keyframer.ClearAllTracks(false);
    CLitCommands& commands = GetFrame().GetCommands();
    commands.UpdateStates();
    EXPECT_FALSE(commands.GetAction(COMMAND_PLAY)->isEnabled());
    // The time is moved before the property is changed. The change then goes through the command
    // manager like any edit, and no key is set directly.
    keyframer.SetTimePos(5, &keyframer, true);
    const auto opacity = LitMake<CLitPropUChar>(u"Actor.Alpha");
    opacity->SetValue(100);
    const auto command = LitMake<CLitCmdChangePropertyMap>(GetCore().GetPropertyManager());
    command->GetMap().SetProperty(
        GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).front(), opacity);
    GetCore().GetCommandManager()->PushCommand(command);
    // The states of the actions are those of the last update, so they have to be refreshed before
    // the check.
    commands.UpdateStates();
    EXPECT_TRUE(commands.GetAction(COMMAND_PLAY)->isEnabled());
    EXPECT_TRUE(GetFrame().findChild<QSlider*>()->isEnabled());
}

TEST_F(PlayerTest, another_document_may_come_while_one_plays) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    runEvents(100);
    // Keeps the old document alive while Play is still running on it, even after the frame has let
    // go of it. It also makes sure that the new document can't get the same address, on which the
    // comparison below relies.
    const LitRef<CLitVornic> before = &GetCore();
    // Opens the document from within Play, which handles events while it runs.
    QTimer::singleShot(300, &GetFrame(), [this] { GetFrame().OpenDocument(Sample(), false); });
    before->GetKeyframer()->Play();
    ASSERT_TRUE(waitFor([&] { return GetFrame().GetVornic() != before.get(); }));
    EXPECT_TRUE(WaitForDocument());
    EXPECT_GT(CountActors(), 50u);
}

TEST_F(PlayerTest, the_animation_goes_on_when_no_other_document_is_opened_after_all) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    const LitRef<CLitVornic> present = &GetCore();
    CLitKKeyframer& keyframer = *present->GetKeyframer();
    // Without looping the animation could come to its own end during the cases, and that would
    // look like a failure to go on.
    CLitKeyframer::SetLooping(true);
    keyframer.Start();
    present->GetCommandManager()->SetModified();
    // Three ways for the opening to fail: the question about changes is cancelled, the changes are
    // discarded but no password is given, and the file doesn't exist. Each has to leave the same
    // document playing.
    const struct {
        const char* m_name;
        QString m_path;
        platform::PromptAnswer m_answer;
    } cases[] = {{"the user stays", Sample(), platform::PromptAnswer::Cancel},
                 {"no password", Locked(), platform::PromptAnswer::Discard},
                 {"no such file", Sample() + "x.vrk", platform::PromptAnswer::Ok}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.m_name);
        m_prompts.texts.clear();
        m_prompts.answers = {c.m_answer};
        GetFrame().OpenDocument(c.m_path, false);
        // The message shows that the attempt has got as far as a question or an error. Without
        // this wait the animation might be seen running before anything was tried.
        ASSERT_TRUE(waitFor([this] { return !m_prompts.texts.isEmpty(); }));
        EXPECT_TRUE(waitFor([&] { return keyframer.IsRunning(); }));
        EXPECT_EQ(&GetCore(), present.get());
    }
}

TEST_F(PlayerTest, a_double_click_on_a_link_follows_none_at_that_place_in_the_next_document) {
    // Each document holds a part at the same place that links to the other, so a click taken twice
    // would lead straight back.
    const QString documents[] = {m_user.path("one.vrk"), m_user.path("two.vrk")};
    for (const QString& path : documents) {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        const LitRef<CLitActorMesh> part =
            AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "part", "Part", 0);
        CLitLink link(path == documents[0] ? documents[1] : documents[0]);
        link.m_bResourcePack = false;
        part->SetLink(link);
        part->AddNeutralProperty(IdOf(u"Link"));
        TakeInEverything(*core);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
    }
    // However long the documents take.
    QStyleHints& hints = *QGuiApplication::styleHints();
    // The interval belongs to the whole application. The guard keeps the old value and restores it
    // even if an assertion leaves the test early.
    const auto end = qScopeGuard([&hints, interval = hints.mouseDoubleClickInterval()] {
        hints.setMouseDoubleClickInterval(interval);
    });
    // Ten minutes in milliseconds: the second click counts as part of a double click even if
    // loading takes long.
    hints.setMouseDoubleClickInterval(600'000);

    Start({documents[0]});
    ASSERT_TRUE(WaitForDocument());
    const auto click = [this] {
        CLitOGLWnd& view = *GetFrame().GetView();
        // Projects a point on the part into the view and converts it to the frame, so the click
        // hits the part in either document.
        const sglVec2f part = LitViewProjection::Of(view.GetViewport())->Project({0.3f, 0.3f, 0});
        const QPoint place = view.mapTo(&GetFrame(), QPointF(part.x, part.y).toPoint());
        const QString at = QString("at %1,%2").arg(place.x()).arg(place.y());
        // The input is handled before this returns, so the path can be checked directly after a
        // click.
        ASSERT_TRUE(sendAndHandle(toCommands(GetFrame(), {at, "click 1"})));
    };
    const auto isShown = [this](const QString& path) {
        const CLitOGLWnd& view = *GetFrame().GetView();
        return view.GetPath() == path && view.GetViewport()->WasPainted();
    };
    click();
    ASSERT_TRUE(waitFor([&] { return isShown(documents[1]); }));
    // This is the second half of the double click that opened the other document. It falls on the
    // link there and must not follow it.
    click();
    EXPECT_EQ(GetFrame().GetDocumentPath(), documents[1]);
    // A click of its own again, so it follows the link back to the first document.
    click();
    EXPECT_EQ(GetFrame().GetDocumentPath(), documents[0]);
}

TEST_F(PlayerTest, a_document_that_comes_during_a_question_waits_for_its_turn) {
    class Prompts : public ScriptedPrompts {
    public:
        std::function<void()> m_meanwhile;
        // Opens another document while the question is still open and then answers with no
        // password, so the locked document isn't opened.
        std::optional<QString> askForPassword(const QString&) override {
            m_meanwhile();
            return std::nullopt;
        }
    } prompts;
    Start();
    prompts.m_meanwhile = [this] {
        const LitRef<CLitVornic> asking = &GetCore();
        GetFrame().OpenDocument(Sample(), false);
        runEvents();
        // The document that asks must still be there during its own question; replacing it now
        // would take it away from the code that waits for the answer.
        EXPECT_EQ(&GetCore(), asking.get());
    };
    GetFrame().OpenDocument(Locked(), false);
    // Nothing is opened again here. The sample that was asked for during the question has to come
    // by itself when the question is over.
    ASSERT_TRUE(WaitForDocument());
    EXPECT_EQ(GetFrame().GetView()->GetPath(), Sample());
}

TEST_F(PlayerTest, the_button_of_the_render_modes_shows_the_present_one) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    const CLitToolButton* const button =
        static_cast<CLitToolBar*>(GetFrame().findChild<QToolBar*>("ToolBar13020"))
            ->GetButton(COMMAND_SHADOW);
    ASSERT_TRUE(GetFrame().GetCommands().Run(COMMAND_RENDER_WIREFRAME));
    // Whether shadows are available is read at run time, so the expectation holds in both cases:
    // the button keeps COMMAND_SHADOW if it is enabled and otherwise shows the wireframe mode.
    const bool hasGround = GetFrame().GetCommands().GetAction(COMMAND_SHADOW)->isEnabled();
    EXPECT_EQ(button->GetCommand(), hasGround ? COMMAND_SHADOW : COMMAND_RENDER_WIREFRAME);
}

TEST_F(PlayerTest, what_the_user_has_closed_stays_closed) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    auto* const markers = GetFrame().findChild<QDockWidget*>("Markers");
    markers->close();
    GetFrame().GetCommands().Run(COMMAND_STATUS_BAR);
    // The same command switches full screen on and then off. The wait in between keeps the second
    // switch from overtaking the first.
    for (const bool isFull : {true, false}) {
        GetFrame().GetCommands().Run(COMMAND_FULL_SCREEN);
        ASSERT_TRUE(waitFor([&] { return GetFrame().IsFullScreenMode() == isFull; }));
    }
    EXPECT_TRUE(markers->isHidden());
    EXPECT_TRUE(GetFrame().statusBar()->isHidden());
    // A pane that was closed can still be brought back by its command.
    GetFrame().GetCommands().Run(COMMAND_MARKERS_PANE);
    EXPECT_FALSE(markers->isHidden());
}

TEST_F(PlayerTest, a_floating_pane_has_its_context_menu) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    auto* const markers = GetFrame().findChild<QDockWidget*>("Markers");
    markers->setFloating(true);
    bool shown = false;
    // Set up before the click, because a menu may run its own event loop and return only when it
    // is closed. The timer then fires inside that loop and closes the menu.
    QTimer::singleShot(0, markers, [&] {
        shown = QApplication::activePopupWidget() && QApplication::activePopupWidget()->close();
    });
    QContextMenuEvent click(QContextMenuEvent::Mouse, {10, 10}, {100, 100});
    // The event goes to the viewport, the child widget of a Qt item view on which the mouse acts.
    QCoreApplication::sendEvent(markers->findChild<QListWidget*>()->viewport(), &click);
    runEvents();
    EXPECT_TRUE(shown);
}

TEST_F(PlayerTest, the_key_that_plays_also_stops) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    bool played = false;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        // Presses the key a second time when the animation is first seen running. The exchange
        // sets the flag in the same step, so later ticks don't press it again.
        if (keyframer.IsRunning() && !std::exchange(played, true)) sendInput(GetFrame(), {"key p"});
    });
    watch.start(50);
    // Ends a run that the key doesn't stop, so the test fails after a minute instead of hanging.
    // As the timer is bound to watch, it can't fire after the test.
    QTimer::singleShot(60000, &watch, [&] {
        ADD_FAILURE() << "It plays on.";
        keyframer.Stop();
    });
    ASSERT_TRUE(sendInput(GetFrame(), {"key p"}));
    EXPECT_TRUE(waitFor([&] { return played; }));
    // An armed automatic start would set the animation going again, so that must be off, too.
    EXPECT_FALSE(keyframer.IsRunning() || keyframer.IsAutoPlayArmed());
}

TEST_F(PlayerTest, the_view_keeps_its_keys_when_a_menu_is_used) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    ASSERT_TRUE(sendInput(*GetFrame().menuBar(), {"at 10,10", "click 1"}));
    // Waits until the menu is really on the screen, else the second click could come before there
    // is something to close.
    ASSERT_TRUE(waitFor([] {
        const QWidget* const menu = QApplication::activePopupWidget();
        return menu && menu->windowHandle()->isExposed();
    }));
    // In another place, else it's a double-click.
    ASSERT_TRUE(sendInput(*GetFrame().menuBar(), {"at 20,10", "click 1"}));
    ASSERT_TRUE(waitFor([] { return !QApplication::activePopupWidget(); }));
    // Goes to the frame as a whole, without a click on the view in between. The undoable step it
    // leaves shows that the view has received it.
    ASSERT_TRUE(sendInput(GetFrame(), {"key ctrl+Right"}));
    EXPECT_TRUE(waitFor([&] { return GetCore().GetCommandManager()->CanUndo(); }));
}

TEST_F(PlayerTest, escape_leaves_a_mode_of_the_mouse_wherever_the_focus_is) {
    constexpr int PAN = COMMAND_PAN;
    Start();
    ASSERT_TRUE(sendInput(GetFrame(), {"key Escape"})); // there is no view yet
    runEvents();
    GetFrame().OpenDocument(Sample(), false);
    ASSERT_TRUE(WaitForDocument());
    ASSERT_TRUE(GetFrame().GetCommands().Run(PAN));
    // Takes the focus from the 3D view, which is a window of its own, to the frame. The wait below
    // is needed because the window system grants the activation later.
    GetFrame().setFocus();
    GetFrame().windowHandle()->requestActivate();
    ASSERT_TRUE(
        waitFor([&] { return QGuiApplication::focusWindow() == GetFrame().windowHandle(); }));
    ASSERT_TRUE(sendInput(GetFrame(), {"key Escape"}));
    EXPECT_TRUE(waitFor([&] {
        return GetCore().GetCurrentViewport()->GetInteractionMode() == LitViewportMode::LIT_SELECT;
    }));
}

TEST_F(PlayerTest, an_escape_that_is_held_after_it_has_closed_a_dialog_leaves_the_selection) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    CLitKSelectionManager& selections = *GetCore().GetSelectionManager();
    selections.SelectAll();
    // The time is set by hand, as the check for a repetition depends on the times of the events.
    const auto send = [this](QEvent::Type type, quint64 time) {
        QKeyEvent key(type, Qt::Key_Escape, Qt::NoModifier);
        key.setTimestamp(time);
        QCoreApplication::sendEvent(GetFrame().GetView()->GetViewport()->GetWindow(), &key);
    };
    // A repetition, as a busy program gets it.
    send(QEvent::KeyRelease, 10);
    // A held key arrives as a release and a press with the same time, here 10. The first press
    // went to the dialog, so nothing up to the release at 20 may clear the selection.
    send(QEvent::KeyPress, 10);
    send(QEvent::KeyRelease, 20);
    EXPECT_FALSE(selections.GetSelection()->GetSingleViewport());
    // A press at 30, apart from the release at 20, is a new one and does clear the selection.
    send(QEvent::KeyPress, 30);
    send(QEvent::KeyRelease, 40);
    EXPECT_TRUE(selections.GetSelection()->GetSingleViewport());
}

TEST_F(PlayerTest, escape_leaves_full_screen_and_the_bars_come_back) {
    Start({Sample()});
    ASSERT_TRUE(WaitForDocument());
    // Lists the visible named children of the frame in their order, so comparing two lists also
    // notices a bar that has changed its place among them.
    const auto getBars = [this] {
        QStringList shown;
        for (const QWidget* const bar :
             GetFrame().findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (bar->isVisible() && !bar->objectName().isEmpty()) shown << bar->objectName();
        return shown;
    };
    const QStringList before = getBars();
    EXPECT_TRUE(before.contains("Markers"));
    EXPECT_FALSE(before.contains("Views")) << "the document has none";
    // Size, bars and activation don't change at the same moment. Waiting for them together avoids
    // going on in the middle of the change.
    const auto isFull = [&] {
        return GetFrame().size() == GetFrame().screen()->size() &&
               getBars().size() < before.size() && GetFrame().isActiveWindow();
    };
    const auto isBack = [&] {
        return GetFrame().size() != GetFrame().screen()->size() && getBars() == before;
    };
    EXPECT_TRUE(GetFrame().GetCommands().Run(COMMAND_FULL_SCREEN));
    ASSERT_TRUE(waitFor(isFull)) << getBars().join(u' ').toStdString();
    ASSERT_TRUE(sendInput(GetFrame(), {"key Escape"}));
    ASSERT_TRUE(waitFor(isBack)) << getBars().join(u' ').toStdString();

    // The window manager can begin and end it, too.
    ASSERT_TRUE(sendInput(GetFrame(), {"key super+F11"}));
    ASSERT_TRUE(waitFor(isFull)) << getBars().join(u' ').toStdString();
    ASSERT_TRUE(sendInput(GetFrame(), {"key super+F11"}));
    EXPECT_TRUE(waitFor(isBack)) << getBars().join(u' ').toStdString();

    // And end it before the program has heard that it began.
    GetFrame().GetCommands().Run(COMMAND_FULL_SCREEN);
    // The call blocks, so the program handles no events while the window manager begins full
    // screen and ends it again. The pause of 0.2 seconds gives it the time to do so.
    ASSERT_EQ(QProcess::execute("xdotool", {"key", "super+F11", "sleep", "0.2"}), 0);
    EXPECT_TRUE(waitFor(isBack)) << getBars().join(u' ').toStdString();
    // A single command must lead to full screen again. If the program still believed itself to be
    // in it, this would go the wrong way.
    GetFrame().GetCommands().Run(COMMAND_FULL_SCREEN);
    EXPECT_TRUE(waitFor(isFull)) << getBars().join(u' ').toStdString();

    // A busy program gets a key that was pressed twice before the window manager's answer.
    GetFrame().GetCommands().Run(COMMAND_FULL_SCREEN);
    // No events are handled between the two commands, so the second comes before the first is
    // answered. It must not reverse the first: from full screen the result is the normal window.
    GetFrame().GetCommands().Run(COMMAND_FULL_SCREEN);
    // Just a pause without event handling, in which the window manager can answer before the
    // program looks.
    ASSERT_EQ(QProcess::execute("xdotool", {"sleep", "0.2"}), 0);
    runEvents();
    EXPECT_TRUE(waitFor(isBack)) << getBars().join(u' ').toStdString();
}
