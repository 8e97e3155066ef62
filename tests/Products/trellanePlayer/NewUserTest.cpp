/*
 * Lets a scripted user work with the whole player by pointer and keys: open documents, move the
 * camera, play, cut, mark, save and carry on after bad files. The suite first writes its documents
 * into one temporary folder that the tests share. Each test starts the player with InitInstance
 * and hands a script to RealUser::Run. The script runs on another thread, so it reads the player
 * through See and WaitUntil, and waits for the effect of an input before it relies on it.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/controls/frame/LitToolButton.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/properties/LitPropList.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/Products/trellanePlayer/RealUser.h"
#include "tests/samples/SampleDocument.h"

#include <QApplication>
#include <QDrag>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QMouseEvent>
#include <QScreen>
#include <QThread>
#include <QWindow>

#include <algorithm>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>

namespace {

constexpr int PLAY = 53002, STOP = 53003;

/// A file that can be dragged away, as a file manager shows it.
class FileIcon : public QLabel {
public:
    explicit FileIcon(const QString& path) : QLabel(QFileInfo(path).fileName()), m_path(path) {
        // The tool tip type makes the label a window of its own without a frame, so it can be put
        // over the player and picked up.
        setWindowFlags(Qt::ToolTip);
        setMargin(8);
    }

protected:
    // Mouse tracking is off by default, so moves arrive only while a button is held, and the first
    // one can start the drag.
    void mouseMoveEvent(QMouseEvent*) override {
        QDrag drag(this);
        // The drag takes ownership of the data, and exec returns only when the drag is over, so
        // the local object lives long enough.
        auto* const data = new QMimeData;
        data->setUrls({QUrl::fromLocalFile(m_path)});
        drag.setMimeData(data);
        drag.exec(Qt::CopyAction);
    }

private:
    QString m_path;
};

/// What the camera sees.
struct Sight {
    sglMatrixf m_place;
    // Stays 0 for a perspective camera, which has no such height, so two perspective sights differ
    // by their matrices alone.
    double m_dHeight = 0;

    // The largest single difference among the 16 matrix values and the height. With equal matrices
    // and heights of 10 and 10.5 it is 0.5.
    double GetDifference(const Sight& other) const {
        double difference = std::abs(m_dHeight - other.m_dHeight);
        for (int i = 0; i < 16; ++i)
            difference = std::max<double>(difference, std::abs(m_place[i] - other.m_place[i]));
        return difference;
    }
    // Leaves room for rounding when a camera returns to a place: a difference of 0.005 is the same
    // sight, one of 0.02 is not.
    bool IsAt(const Sight& other) const { return GetDifference(other) < 0.01; }
};

class NewUserTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        s_folder = std::make_unique<QTemporaryDir>();
        ASSERT_TRUE(WriteSample(GetPath("sample.vrk")));
        // This copy opens only with the password gear, which the tests type later.
        ASSERT_TRUE(WriteSample(GetPath("locked.vrk"), "gear"));
        QFile sample(GetPath("sample.vrk")), damaged(GetPath("damaged.vrk"));
        ASSERT_TRUE(sample.open(QFile::ReadOnly) && damaged.open(QFile::WriteOnly));
        // Only the first half is kept, so the archive lacks its end, where the directory stands.
        damaged.write(sample.read(sample.size() / 2));

        const auto write = [](const char* name, const QByteArray& bytes) {
            QFile file(GetPath(name));
            ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
        };
        // Back to the start, since the read above stopped in the middle and readAll would give
        // only the second half.
        sample.reset();
        // The file name stands before the packed data and again in the directory at the end, so
        // the last one is taken. In a ZIP directory entry the name starts at byte 46 and the
        // unpacked size at byte 24, which is 22 bytes earlier. The new bytes, lowest first, claim
        // almost 4 GiB.
        QByteArray bomb = sample.readAll();
        // The size of the XML, in the directory of the archive.
        write("bomb.vrk",
              bomb.replace(bomb.lastIndexOf("product.vrkXml") - 22, 4, "\xf0\xff\xff\xff"));
        // The @ is a place for the one element in which the next two documents differ. Each works
        // on a copy, so the pattern stays as it is.
        const QByteArray document = R"(<DocumentVRK><Server Type="CLitServerModifiable">)"
                                    "<CLitAssyRoot>@</CLitAssyRoot></Server></DocumentVRK>";
        // The mesh refers to a geometry 1 that the document does not contain.
        write("bare.vrkXml",
              QByteArray(document).replace("@", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)"));
        // The group is an instance of the very file it stands in, so following the reference leads
        // back to the same group without end.
        write("loop.vrkXml", QByteArray(document).replace(
                                 "@", R"(<CLitAssyGroup Ident="a" IsInstanceOf="loop.vrkXml"/>)"));
    }
    // Destroying the QTemporaryDir also deletes the folder on disk, together with the document
    // that a test saves there.
    static void TearDownTestSuite() { s_folder.reset(); }
    static QString GetPath(const QString& name) { return s_folder->filePath(name); }

    // GoogleTest calls this also after a failed ASSERT, so the player is shut down however far the
    // test came.
    void TearDown() override { m_player.ExitInstance(); }

    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }

    // Looks of the user, who is on another thread

    bool WaitForDocument(RealUser& user, const QString& name) {
        // The path alone is not enough: the view must also have painted, so that later clicks meet
        // a model that is on the screen. The view can be null while there is no document.
        const bool there = user.WaitUntil([&] {
            const CLitOGLWnd* const view = GetFrame().GetView();
            return view && view->GetPath() == GetPath(name) && view->GetViewport()->WasPainted();
        });
        EXPECT_TRUE(there) << name.toStdString();
        return there;
    }
    // Reads the camera directly, so it is called inside See or WaitUntil. GetSight is the same for
    // the script itself.
    Sight LookThroughCamera() {
        const CLitCamera& camera = *GetFrame().GetView()->GetViewport()->GetCamera();
        return Sight{camera.GetFrame().GetMatrix(),
                     camera.IsPerspective() ? 0 : camera.GetOrthoHeight()};
    }
    Sight GetSight(RealUser& user) {
        return user.See([this] { return LookThroughCamera(); });
    }
    /// Once the camera has come to rest, which makes its move a step to undo.
    Sight GetNewSight(RealUser& user) {
        EXPECT_TRUE(user.WaitUntil([this] {
            const CLitNavigator& camera = *GetFrame().GetView()->GetViewport()->GetNavigator();
            return !camera.IsTimedMove() && !camera.HasUnrecordedMove();
        }));
        return GetSight(user);
    }
    // Gives a place on the screen for the pointer, shifted by fromCenter from the middle of the
    // view.
    QPoint FindView(RealUser& user, QPoint fromCenter = {}) {
        return user.FindPlace(user.See([this]() -> QWidget* { return GetFrame().GetView(); }),
                              fromCenter);
    }
    /// On a toolbar.
    QPoint FindButton(RealUser& user, int command) {
        // A disabled button ignores clicks, and commands such as play become enabled only in the
        // right state.
        EXPECT_TRUE(user.WaitUntil([&] {
            return GetFrame().GetCommands().GetAction(command)->isEnabled();
        })) << command;
        return user.FindPlace(user.See([&] {
            // The frame stands in when no visible button has the command, so FindPlace still gets
            // a widget. Hidden buttons are passed over, because a click could not reach them.
            QWidget* button = &GetFrame();
            for (auto* const tool : GetFrame().findChildren<CLitToolButton*>())
                if (tool->isVisible() && tool->GetCommand() == command) button = tool;
            return button;
        }));
    }
    bool IsChecked(RealUser& user, int command) {
        return user.See([&] { return GetFrame().GetCommands().GetAction(command)->isChecked(); });
    }
    /// What the user can still take back, or do again.
    bool CanRun(RealUser& user, int command) {
        return user.See([&] { return GetFrame().GetCommands().GetAction(command)->isEnabled(); });
    }
    /// Labels, redlines, measurements and cutting planes.
    std::size_t CountMarks() {
        return GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_COLLABORATIONS).size();
    }
    std::size_t CountShownParts() {
        const auto& parts = GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
        // Goes by the visibility mode of the parts and not by what is in the picture, so a part
        // outside the view still counts.
        return std::size_t(std::ranges::count_if(parts, [](const CLitActor* part) {
            return part->GetVisibilityMode() == LIT_MODE_SHOWN;
        }));
    }
    /// Clicks on places of the view with a tool that is chosen by its captions, then leaves it.
    void Mark(RealUser& user, const QStringList& tool, const std::vector<QPoint>& places) {
        // Taken before the tool starts, so that a higher count after the clicks proves that a mark
        // was made.
        const std::size_t before = user.See([this] { return CountMarks(); });
        EXPECT_TRUE(user.Choose(tool));
        const CLitQueryManager& queries = *GetFrame().GetView()->GetViewport()->GetQueries();
        // Clicks that come before the tool is active would go to the view as plain clicks and
        // change the selection.
        EXPECT_TRUE(user.WaitUntil([&] { return queries.HasActiveQuery(); }));
        for (const QPoint& place : places)
            user.Click(place);
        EXPECT_TRUE(user.WaitUntil([&] { return CountMarks() > before; }))
            << tool.back().toStdString();
        // Some tools stay active for a next mark and others end by themselves. Escape goes out
        // only while one is active, so that it does not act on something else.
        if (user.See([&] { return queries.HasActiveQuery(); })) user.Do({"key Escape"});
        EXPECT_TRUE(user.WaitUntil([&] { return !queries.HasActiveQuery(); }));
        user.TakePicture(tool.back());
    }
    float GetTime(RealUser& user) {
        return user.See([this] { return GetCore().GetKeyframer()->GetTime(); });
    }
    // Read without See, so it belongs inside the condition of a wait.
    bool IsPlaying() { return GetCore().GetKeyframer()->IsRunning(); }

    /// Types a path into the dialog that asks for a file.
    bool ChooseFile(RealUser& user, const QString& path) {
        // Finds the name field of Qt's own file dialog, and gives null when no such dialog is
        // open. The same lambda therefore also tells below when the dialog has closed.
        const auto getLine = [] {
            const auto* const dialog =
                qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            return dialog ? dialog->findChild<QLineEdit*>("fileNameEdit") : nullptr;
        };
        // Keys that come before the dialog has the focus are not for it.
        if (!user.WaitUntil([&] { return getLine() && getLine()->hasFocus(); })) return false;
        user.Type(path);
        // The keys arrive one by one, and a Return before the last of them would ask for a
        // shortened path. On failure the message shows what the field holds.
        EXPECT_TRUE(user.WaitUntil([&] { return getLine() && getLine()->text() == path; }))
            << user.See([&] { return getLine() ? getLine()->text() : "gone"; }).toStdString();
        user.TakePicture("open");
        user.Do({"key Return"});
        return user.WaitUntil([&] { return !getLine(); });
    }
    bool AnswerPassword(RealUser& user, const QString& password) {
        const bool asked = user.WaitUntil([] {
            const QWidget* const dialog = QApplication::activeModalWidget();
            const auto* const line = dialog ? dialog->findChild<QLineEdit*>() : nullptr;
            // The hidden echo tells the password field from the name field of a file dialog, which
            // may have been open just before.
            return line && line->hasFocus() && line->echoMode() == QLineEdit::Password;
        });
        user.Type(password);
        user.TakePicture("password");
        user.Do({"key Return"});
        return asked;
    }
    /// Reads the message box and closes it.
    QString ReadMessage(RealUser& user) {
        QString text;
        user.WaitUntil([&] {
            const QWidget* const box = QApplication::activeModalWidget();
            // Keys go to it only once the window manager has given it the focus.
            if (!box || QGuiApplication::focusWindow() != box->windowHandle()) return false;
            // Reading the text as a property needs no cast to a certain class of box. A dialog
            // without such a property gives an empty string, and the wait goes on.
            text = box->property("text").toString();
            return !text.isEmpty();
        });
        user.TakePicture("message");
        user.Do({"key Return"});
        // Waits until the box is gone, so that the next keys of the script go to the window behind
        // it. If no box came in time, the returned text is empty and the caller's contains check
        // fails.
        EXPECT_TRUE(user.WaitUntil([] { return !QApplication::activeModalWidget(); }));
        return text;
    }

    // Static, so the documents are written once for the suite and the tests find them under the
    // same paths.
    static inline std::unique_ptr<QTemporaryDir> s_folder;
    // Declared before the player, so it is constructed before it and destroyed after it.
    UserFolder m_user;
    CtrellanePlayerApp m_player;
};

} // namespace

TEST_F(NewUserTest, looks_around_in_documents) {
    ASSERT_TRUE(m_player.InitInstance({}));
    RealUser::Run([this](RealUser& user) {
        ASSERT_TRUE(user.WaitUntil([this] { return GetFrame().isActiveWindow(); }));
        user.TakePicture("empty");
        ASSERT_TRUE(user.Choose({"File", "Open..."}));
        ASSERT_TRUE(ChooseFile(user, GetPath("sample.vrk")));
        ASSERT_TRUE(WaitForDocument(user, "sample.vrk"));
        user.TakePicture("sample");

        // Every way to move the view is one step to undo.
        const QPoint center = FindView(user);
        // Works as a stack: the start view lies at the bottom and each move adds the sight it came
        // to rest at.
        std::vector<Sight> sights{GetNewSight(user)};
        const auto expectMove = [&](const char* what) {
            // Right after the input the camera may still stand at the old place and look at rest,
            // so GetNewSight would return too early. This wait lets the move begin first.
            user.WaitUntil([&] { return !LookThroughCamera().IsAt(sights.back()); });
            sights.push_back(GetNewSight(user));
            // The new sight is already on the stack, so the one before it is at size minus 2.
            EXPECT_FALSE(sights.back().IsAt(sights[sights.size() - 2])) << what;
            user.TakePicture(what);
        };
        // The keys are the view's as soon as there is a document.
        user.Do({"key ctrl+Right"});
        expectMove("key");
        // The last argument is the X11 number of the button: 3 is the right one, 2 below the
        // middle one, and 4 in the click a turn of the wheel.
        user.Drag(center, center + QPoint(150, 60), 3);
        expectMove("orbit");
        user.Drag(center, center + QPoint(-120, 40), 2);
        expectMove("pan");
        // One notch: whether several are one step depends on how soon they arrive.
        user.Click(center + QPoint(50, 0), 4);
        expectMove("zoom");
        // The order counts, since each of these views must differ from the one before it for
        // expectMove to pass.
        const struct {
            QStringList m_captions;
            const char* m_name;
        } moves[] = {{{"Camera", "Zoom Fit All"}, "fit"},
                     {{"Camera", "Standard Views", "Front/Back"}, "front"},
                     {{"Camera", "Standard Views", "Right/Left"}, "right"},
                     {{"Camera", "Standard Views", "Top/Bottom"}, "top"},
                     {{"Camera", "Standard Views", "3/4 X+ Y- Z+"}, "three-quarters"}};
        for (const auto& [captions, name] : moves) {
            EXPECT_TRUE(user.Choose(captions)) << name;
            expectMove(name);
        }
        // Four moves by hand and five from the menu lie above the start view, which makes ten
        // sights and nine undos. The top is removed first, so each undo is compared with the sight
        // that lay under it.
        while (sights.size() > 1) {
            sights.pop_back();
            user.Do({"key ctrl+z"});
            user.WaitUntil([&] { return LookThroughCamera().IsAt(sights.back()); });
            EXPECT_TRUE(GetNewSight(user).IsAt(sights.back())) << sights.size();
        }
        user.TakePicture("undone");
    });
}

TEST_F(NewUserTest, sees_it_in_every_way) {
    ASSERT_TRUE(m_player.InitInstance({GetPath("sample.vrk")}));
    RealUser::Run([this](RealUser& user) {
        ASSERT_TRUE(WaitForDocument(user, "sample.vrk"));
        // Each caption stands with the command whose action must be checked afterwards, which
        // proves that the menu entry reached the right mode. Smooth comes last, so the saved views
        // below are shown in it.
        const struct {
            QString m_caption;
            int m_nCommand;
        } modes[] = {{"Smooth with Outline", 53536},
                     {"Flat", 53540},
                     {"Wireframe", 53535},
                     {"Points", 53541},
                     {"Technical", 53538},
                     {"Flat Technical", 53539},
                     {"Silhouette", 53537},
                     {"Shaded Illustration", 53816},
                     {"Shaded Illustration with Color", 53817},
                     {"Shaded Illustration Without Silhouette", 53818},
                     {"Custom", 53874},
                     {"Smooth", 53534}};
        for (const auto& [caption, command] : modes) {
            EXPECT_TRUE(user.Choose({"Render", caption})) << caption.toStdString();
            EXPECT_TRUE(user.WaitUntil([&] {
                return GetFrame().GetCommands().GetAction(command)->isChecked();
            })) << caption.toStdString();
            // Makes a picture name without spaces, such as Smooth-with-Outline.
            user.TakePicture(QString(caption).replace(u' ', u'-'));
        }

        // Each saved view.
        auto* const views = user.See([this] { return GetFrame().findChild<CLitViewListCtrl*>(); });
        // A hidden list counts as empty, so the check below fails instead of the script clicking
        // on places nobody can see.
        const int count = user.See([&] { return views->isVisible() ? views->count() : 0; });
        EXPECT_GE(count, 5);
        for (int i = 0; i < count; ++i) {
            QString name;
            // The item is scrolled into sight first, because its rectangle depends on the scroll
            // position. Qt gives logical pixels and the pointer needs those of the screen: with a
            // ratio of 2, (100, 50) becomes (200, 100).
            const QPoint place = user.See([&] {
                QListWidgetItem* const item = views->item(i);
                views->scrollToItem(item);
                name = item->text();
                return views->viewport()->mapToGlobal(views->visualItemRect(item).center()) *
                       views->devicePixelRatio();
            });
            const Sight before = GetNewSight(user);
            user.DoubleClick(place);
            EXPECT_TRUE(user.WaitUntil([&] {
                const CLitView* const view = GetCore().GetCurrentView();
                return view && view->GetDisplayName() == name;
            })) << name.toStdString();
            const Sight after = GetNewSight(user);
            // The camera may already stand where the first view puts it, so only the later ones
            // have to move it.
            EXPECT_TRUE(i == 0 || !after.IsAt(before)) << name.toStdString();
            user.TakePicture("view-" + name.replace(u' ', u'-'));
        }
    });
}

TEST_F(NewUserTest, plays_the_animation_and_leaves) {
    ASSERT_TRUE(m_player.InitInstance({GetPath("sample.vrk")}));
    // Made before the script starts, because widgets must be created on the thread of the
    // application. The script then touches it only through See and waits.
    FileIcon file(GetPath("locked.vrk"));
    RealUser::Run([&](RealUser& user) {
        ASSERT_TRUE(WaitForDocument(user, "sample.vrk"));
        user.Click(FindButton(user, PLAY));
        ASSERT_TRUE(user.WaitUntil(
            [this] { return IsPlaying() && GetCore().GetKeyframer()->GetTime() > 20; }));
        user.TakePicture("playing");
        user.Click(FindButton(user, STOP));
        ASSERT_TRUE(user.WaitUntil([this] { return !IsPlaying(); }));
        const float stopped = GetTime(user);
        // Gives a clock that still runs the time to show itself. The comparison after it is exact,
        // since a stopped animation must not move at all.
        QThread::msleep(300);
        EXPECT_EQ(GetTime(user), stopped);

        // Holds the time of the stop and then the three markers. The step back starts from
        // markers[3] and must land exactly on markers[2].
        std::vector<float> markers{stopped};
        for (int i = 0; i < 3; ++i) {
            user.Do({"key ctrl+alt+Right"});
            EXPECT_TRUE(user.WaitUntil(
                [&] { return GetCore().GetKeyframer()->GetTime() > markers.back(); }));
            markers.push_back(GetTime(user));
            user.TakePicture("marker");
        }
        user.Do({"key ctrl+alt+Left"});
        EXPECT_TRUE(
            user.WaitUntil([&] { return GetCore().GetKeyframer()->GetTime() == markers[2]; }));

        // A second document, dropped on the view while the first one plays.
        user.Click(FindButton(user, PLAY));
        ASSERT_TRUE(user.WaitUntil([this] { return IsPlaying(); }));
        user.See([&] {
            // From the top right corner 200 to the left and 200 down: a corner at (1000, 0) gives
            // (800, 200), which lies over the player.
            file.move(GetFrame().geometry().topRight() - QPoint(200, -200));
            file.show();
        });
        // The pointer can pick the icon up only after the window system has put it on the screen.
        ASSERT_TRUE(user.WaitUntil([&] { return file.windowHandle()->isExposed(); }));
        user.Drag(user.FindPlace(&file), FindView(user), 1);
        user.See([&] { file.hide(); });
        EXPECT_TRUE(AnswerPassword(user, "gear"));
        ASSERT_TRUE(WaitForDocument(user, "locked.vrk"));

        // The player is closed while the animation runs, so leaving has to cope with a running
        // clock.
        user.Click(FindButton(user, PLAY));
        ASSERT_TRUE(user.WaitUntil([this] { return IsPlaying(); }));
        user.Do({"key alt+F4"});
        EXPECT_TRUE(user.WaitUntil([this] { return !GetFrame().isVisible(); }));
    });
}

TEST_F(NewUserTest, finds_cuts_marks_and_saves) {
    ASSERT_TRUE(m_player.InitInstance({GetPath("sample.vrk")}));
    RealUser::Run([this](RealUser& user) {
        ASSERT_TRUE(WaitForDocument(user, "sample.vrk"));
        ASSERT_TRUE(user.Choose({"View", "Properties"}));
        const auto* const properties =
            user.See([this] { return GetFrame().findChild<CLitPropList*>(); });
        // The list has rows when something with properties is selected, so it shows that the panel
        // follows the selection.
        const auto getRows = [&] { return properties->model()->rowCount(); };

        // A bearing, alone and with the others again.
        const std::size_t parts = user.See([this] { return CountShownParts(); });
        user.Do({"key ctrl+f"});
        // Keys that come before the dialog has the focus are not for it.
        const QWidget* search = nullptr;
        // The search window is known only as the active window that is not the frame. It is kept
        // in search, because its closing is waited for later.
        ASSERT_TRUE(user.WaitUntil([&] {
            search = QApplication::activeWindow();
            return search && search != &GetFrame() && search->focusWidget() &&
                   search->focusWidget()->hasFocus();
        }));
        user.Type("bearing");
        user.Do({"key Return"});
        ASSERT_TRUE(user.WaitUntil([&] {
            return !GetCore().GetSelectionManager()->GetSelection()->IsEmpty() && getRows() > 0;
        }));
        user.TakePicture("found");
        user.Do({"key Escape"});
        // An Escape that is still on its way would close the menu, and so would the focus.
        ASSERT_TRUE(
            user.WaitUntil([&] { return !search->isVisible() && GetFrame().isActiveWindow(); }));
        ASSERT_TRUE(user.Choose({"Visibility", "Show Selection and Hide Others"}));
        // With 40 parts shown before, fewer than 10 may be left.
        EXPECT_TRUE(user.WaitUntil([&] { return CountShownParts() < parts / 4; }));
        // Called only for its wait: the camera must rest before the picture and the next undo.
        GetNewSight(user);
        user.TakePicture("alone");
        user.Do({"key ctrl+z"});
        EXPECT_TRUE(user.WaitUntil([&] { return CountShownParts() == parts; }));
        GetNewSight(user);

        // With a part selected, a plane would cut only that one.
        const QPoint corner = user.See([this] {
            // A place 30 pixels inside the corner, where no part lies, so a click there clears the
            // selection.
            const QWidget& view = *GetFrame().GetView();
            return (view.mapToGlobal(QPoint(30, 30)) * view.devicePixelRatio());
        });
        user.Click(corner);
        ASSERT_TRUE(user.WaitUntil(
            [this] { return !GetCore().GetSelectionManager()->GetSingleSelectedGroup(); }));
        // Counted before the first mark, because the sample may bring some of its own. The later
        // counts are compared with this one.
        const std::size_t marks = user.See([this] { return CountMarks(); });
        const QPoint center = FindView(user);
        Mark(user, {"Tools", "Cutting Plane", "Create"}, {center});
        // Undone, the view is selected as before.
        user.Do({"key ctrl+z"});
        EXPECT_TRUE(user.WaitUntil([this] {
            return GetCore().GetSelectionManager()->GetSelection()->GetSingleViewport();
        }));
        user.Do({"key ctrl+y"});
        // The origin of the first plane, or the zero vector when there is none, so a place other
        // than zero tells that the redo has brought the plane back.
        const auto getPlace = [this] {
            const auto& planes = GetCore().GetViewportManager()->GetCuttingPlanes();
            return planes.empty() ? sglVec3f{} : planes.front()->GetWorldFrame().GetOrigin();
        };
        EXPECT_TRUE(user.WaitUntil([&] { return getPlace() != sglVec3f{}; }));
        const sglVec3f place = user.See(getPlace);
        // The selected plane lies over the parts there.
        user.Drag(center, center + QPoint(-30, 30), 1);
        EXPECT_TRUE(user.WaitUntil([&] { return getPlace() != place; }));
        user.TakePicture("cut");
        Mark(user, {"Tools", "Measurement", "Distance Between 2 Points"},
             {center + QPoint(20, 0), center + QPoint(60, 0), corner + QPoint(0, 60)});
        Mark(user, {"Tools", "Annotation", "Label"}, {center - QPoint(40, 0), corner});
        Mark(user, {"Tools", "Redline", "Circle"}, {center, center + QPoint(50, 30)});
        EXPECT_TRUE(user.WaitUntil([&] { return getRows() > 0; }));
        user.Click(FindButton(user, PLAY));
        EXPECT_TRUE(user.WaitUntil(
            [this] { return IsPlaying() && GetCore().GetKeyframer()->GetTime() > 5; }));
        user.Click(FindButton(user, STOP));
        ASSERT_TRUE(user.WaitUntil([this] { return !IsPlaying(); }));

        // All the way back, and again.
        for (const int command : {COMMAND_UNDO, COMMAND_REDO}) {
            // The limit of 50 keeps the script from running forever if a step never used up the
            // list. The check below then reports that something is still left.
            for (int i = 0; i < 50 && CanRun(user, command); ++i)
                user.Do({command == COMMAND_UNDO ? "key ctrl+z" : "key ctrl+y"});
            EXPECT_FALSE(CanRun(user, command));
            // The four marks are the plane, the distance, the label and the circle. With all
            // undone the count is that of the sample, with all redone it is 4 higher.
            EXPECT_EQ(user.See([this] { return CountMarks(); }),
                      command == COMMAND_UNDO ? marks : marks + 4);
            user.TakePicture(command == COMMAND_UNDO ? "undone" : "redone");
        }
        // The circle is selected again, and nothing besides.
        EXPECT_TRUE(user.See([this] {
            return GetCore().GetSelectionManager()->GetSingleSelectedGroup() != nullptr;
        }));
        EXPECT_TRUE(user.WaitUntil([&] { return getRows() > 0; }));

        ASSERT_TRUE(user.Choose({"File", "Save As..."}));
        ASSERT_TRUE(ChooseFile(user, GetPath("marked.vrk")));
        // The view takes the new path once the document is saved, so opening another one before
        // that could come too early.
        ASSERT_TRUE(user.WaitUntil(
            [this] { return GetFrame().GetView()->GetPath() == GetPath("marked.vrk"); }));
        user.Do({"key ctrl+o"});
        ASSERT_TRUE(ChooseFile(user, GetPath("sample.vrk")));
        ASSERT_TRUE(WaitForDocument(user, "sample.vrk"));
        // The marks went into the new file only, so the sample still has its first count.
        EXPECT_EQ(user.See([this] { return CountMarks(); }), marks);
        user.Do({"key ctrl+o"});
        ASSERT_TRUE(ChooseFile(user, GetPath("marked.vrk")));
        ASSERT_TRUE(WaitForDocument(user, "marked.vrk"));
        EXPECT_EQ(user.See([this] { return CountMarks(); }), marks + 4);
        user.TakePicture("saved");
    });
}

TEST_F(NewUserTest, goes_on_after_files_that_cannot_be_opened) {
    // A missing file does not keep the player from starting: it opens and then shows a message
    // that names the file.
    ASSERT_TRUE(m_player.InitInstance({GetPath("missing.vrk")}));
    RealUser::Run([this](RealUser& user) {
        EXPECT_TRUE(ReadMessage(user).contains("missing.vrk"));
        const auto open = [&](const QString& name) {
            // The frame is active again only after the last message has closed, and ctrl+o would
            // be lost before that.
            ASSERT_TRUE(user.WaitUntil([this] { return GetFrame().isActiveWindow(); }));
            user.Do({"key ctrl+o"});
            ASSERT_TRUE(ChooseFile(user, GetPath(name)));
        };
        for (const char* name : {"damaged.vrk", "bomb.vrk", "bare.vrkXml", "loop.vrkXml"}) {
            open(name);
            // The message must name the file that was just asked for, so one left over from the
            // round before does not pass.
            EXPECT_TRUE(ReadMessage(user).contains(name)) << name;
        }
        open("locked.vrk");
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(AnswerPassword(user, "wrong"));
        // After the third wrong password comes a message instead of a fourth question.
        EXPECT_TRUE(ReadMessage(user).contains("password"));
        open("sample.vrk");
        ASSERT_TRUE(WaitForDocument(user, "sample.vrk"));
        const Sight before = GetNewSight(user);
        const QPoint center = FindView(user);
        // That the document is shown is not enough: the drag proves that the view still takes
        // input after all the failures.
        user.Drag(center, center + QPoint(100, 0), 3);
        EXPECT_TRUE(user.WaitUntil([&] { return !LookThroughCamera().IsAt(before); }));
    });
}
