/*
 * Runs the player on a sample document and feeds it hand-made device reports through a pipe, then
 * looks at the camera, its undo steps and the highlighting. PlugIn has to come before Send, which
 * writes one report and runs the events before it returns. A report with zeros, of the kind that
 * was deflected before, stands for letting go of the cap. The last test needs no player and only
 * checks how a device description is recognised.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/MotionDevices.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"

#include <QDockWidget>

#include <gtest/gtest.h>

#include <fcntl.h>
#include <unistd.h>

namespace {

class SpaceMouseTest : public testing::Test {
protected:
    enum Report : char { PUSH = 1, TWIST, BUTTONS };

    // The waits follow the order of opening: the document has a path, the timed camera move is
    // over, the first picture is painted. A test that began sooner could take a start frame that
    // is still changing.
    void SetUp() override {
        ASSERT_TRUE(WriteSample(m_user.path("a.vrk")));
        ASSERT_TRUE(m_player.InitInstance({m_user.path("a.vrk")}));
        ASSERT_TRUE(showActive(GetFrame()));
        ASSERT_TRUE(waitFor(
            [this] { return GetFrame().GetView() && !GetFrame().GetView()->GetPath().isEmpty(); }));
        ASSERT_TRUE(waitFor([this] { return !GetNavigator().IsTimedMove(); }));
        ASSERT_TRUE(waitFor([this] { return GetFrame().GetView()->GetViewport()->WasPainted(); }));
    }
    void TearDown() override {
        close(m_nDevice);
        m_player.ExitInstance();
    }

    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    CLitNavigator& GetNavigator() { return *GetFrame().GetView()->GetViewport()->GetNavigator(); }
    CLitCamera& GetCamera() { return *GetNavigator().GetCamera(); }
    bool IsHighlighting() {
        return GetFrame().GetVornic()->GetSelectionManager()->IsHighlightEnabled();
    }

    // Puts a pipe in place of the device. O_DIRECT keeps each write a packet of its own, so that
    // two reports in a row aren't read as one. The player gets the read end and the test keeps the
    // write end; the one from an earlier call is closed, so a second call replaces the device.
    void PlugIn(std::uint16_t vendor) {
        int ends[2];
        ASSERT_EQ(pipe2(ends, O_DIRECT | O_NONBLOCK | O_CLOEXEC), 0);
        close(std::exchange(m_nDevice, ends[1]));
        for (QObject* const child : GetFrame().children())
            if (auto* const devices = dynamic_cast<platform::MotionDevices*>(child))
                devices->addDevice(ends[0], vendor);
    }
    // Each axis goes out as 16 bits, low byte first: 300 is 0x012C and becomes 2C 01, while -5000
    // is 0xEC78 and becomes 78 EC. A report has 7 bytes whatever its kind.
    void Send(Report report, int x = 0, int y = 0, int z = 0) {
        const char bytes[] = {report,       char(x), char(x >> 8), char(y),
                              char(y >> 8), char(z), char(z >> 8)};
        ASSERT_EQ(write(m_nDevice, bytes, sizeof bytes), 7);
        runEvents();
    }

    UserFolder m_user;
    CtrellanePlayerApp m_player;
    int m_nDevice = -1;
};

} // namespace

TEST_F(SpaceMouseTest, the_cap_moves_the_camera_in_one_step_to_undo) {
    const CLitFrame start = GetCamera().GetFrame();
    PlugIn(0x1234);
    Send(PUSH, 300);
    EXPECT_TRUE(GetCamera().GetFrame().IsNear(start));

    PlugIn(0x046D);
    // The empty push between the twists must not end the movement, since the twist is still held.
    // The tilt adds up to 0.1 radians over both rounds, and the single undo below has to take back
    // all of it.
    for (int i = 0; i < 2; ++i) {
        Send(PUSH);
        Send(TWIST, 500);
    }
    EXPECT_FALSE(IsHighlighting());
    EXPECT_NEAR(start.PointToLocal(start.GetOrigin() + GetCamera().GetFrame().GetZAxis()).y,
                std::sin(0.1), 1e-3);
    Send(TWIST);
    EXPECT_TRUE(IsHighlighting());
    GetFrame().GetVornic()->GetCommandManager()->Undo();
    EXPECT_TRUE(waitFor([&] { return GetCamera().GetFrame().IsNearTol(start, 1e-2); }));
}

TEST_F(SpaceMouseTest, cap_and_arrow_keys_keep_what_lies_under_the_pointer) {
    PlugIn(0x046D);
    QWidget& view = *GetFrame().GetView();
    CLitViewport& viewport = *GetFrame().GetView()->GetViewport();
    ASSERT_TRUE(sendAndHandle(toCommands(view, {"at 400,300"})));
    const QPoint pointer = *viewport.GetCursorPos();
    // How much nearer a push brings the part.
    const auto push = [&] {
        sglVec3f part;
        viewport.RedrawNow();
        EXPECT_TRUE(viewport.ReadPointAtPixel(pointer, part));
        const float before = GetCamera().DistanceToPoint(part);
        Send(PUSH, 0, 300);
        Send(PUSH);
        return GetCamera().DistanceToPoint(part) / before;
    };
    // The share of the distance that is left after a push. It has to be the same again once the
    // wheel has changed the distance, so a push moves in proportion to it and not by a fixed
    // length.
    const float usual = push();
    EXPECT_LT(usual, 0.99f);
    GetNavigator().OnWheelZoom({pointer, {}, {}}, 20 * 120);
    GetNavigator().CancelInteraction();
    EXPECT_NEAR(push(), usual, 0.01);

    viewport.RedrawNow();
    sglVec3f part;
    ASSERT_TRUE(viewport.ReadPointAtPixel(pointer, part));
    // Takes the distance from the line of sight through the pointer to the point that was read
    // before the movement. Reading the picture again instead might hit another part.
    const auto expectInPlace = [&](const char* after) {
        const double miss = std::sqrt(viewport.GetPickAxis(pointer).SquaredDistanceTo(part));
        // A hundredth of the picture's height.
        EXPECT_LT(miss, GetCamera().GetScaleAtPoint(part) / 10) << after;
    };
    const CLitFrame start = GetCamera().GetFrame();
    Send(TWIST, 500, 500);
    expectInPlace("a twist");
    Send(TWIST);
    ASSERT_TRUE(sendAndHandle(toCommands(view, {"key ctrl+Left", "key ctrl+Left", "key ctrl+Up"})));
    expectInPlace("keys");
    EXPECT_FALSE(GetCamera().GetFrame().IsNearTol(start, 1e-2));
}

TEST_F(SpaceMouseTest, pushing_zooms_without_perspective_and_keeps_to_the_locks) {
    PlugIn(0x046D);
    GetCamera().SetOrthographic(true);
    GetNavigator().SetPanLock(true);
    const CLitFrame start = GetCamera().GetFrame();
    const double size = GetCamera().GetOrthoSize();
    // The pan lock holds the camera in place, yet the push still zooms: without perspective,
    // moving along the line of sight would change nothing to see, so the picture's size shrinks
    // instead.
    Send(PUSH, 300, 300, 300);
    EXPECT_TRUE(GetCamera().GetFrame().IsNearTol(start, 1e-3));
    EXPECT_LT(GetCamera().GetOrthoSize(), size);

    GetNavigator().SetPanLock(false);
    Send(PUSH, 300);
    EXPECT_LT(start.PointToLocal(GetCamera().GetFrame().GetOrigin()).x, 0);
    // The push is still held here, so it is the button report that has to bring the highlighting
    // back.
    Send(BUTTONS, 1);
    EXPECT_TRUE(IsHighlighting());
}

TEST_F(SpaceMouseTest, a_cap_that_is_held_leaves_the_model_in_reach) {
    PlugIn(0x046D);
    GetFrame().GetVornic()->GetViewportManager()->PushRedrawLockAll(true);
    const CLitBBox model = GetFrame().GetVornic()->GetSceneManager()->GetSceneBounds();
    for (const bool isOrthographic : {false, true})
        for (const int pull : {5000, -5000}) {
            SCOPED_TRACE(std::to_string(isOrthographic) + ' ' + std::to_string(pull));
            GetCamera().SetOrthographic(isOrthographic);
            const CLitNavigator::View former = GetNavigator().GetView();
            for (int i = 0; i < 25; ++i)
                Send(PUSH, 0, pull);
            // For a diagonal of 10, the camera has to stay within 1000 of the centre, and the
            // orthographic height between 0.0001 and 1000. Flying forward in perspective has the
            // tighter limit of 10.
            const float way = model.GetCenter().distance(GetCamera().GetFrame().GetOrigin());
            EXPECT_LT(way, 100 * model.GetDiagonal());
            if (isOrthographic) {
                EXPECT_GT(GetCamera().GetOrthoHeight(), model.GetDiagonal() / 1e5);
                EXPECT_LT(GetCamera().GetOrthoHeight(), model.GetDiagonal() * 100);
            } else if (pull > 0) {
                EXPECT_LT(way, model.GetDiagonal()) << "beyond what it has flown through";
            }
            // Let go before the view is put back, so that the next case starts with a movement of
            // its own.
            Send(PUSH);
            GetNavigator().SetView(former);
        }
    GetFrame().GetVornic()->GetViewportManager()->PopRedrawLockAll();
}

TEST_F(SpaceMouseTest, a_view_that_is_made_while_the_cap_is_held_highlights_as_others_do) {
    PlugIn(0x046D);
    Send(TWIST, 500);
    CLitVornic& core = *GetFrame().GetVornic();
    // Highlighting is off at this moment. If the view kept that, applying it after the release
    // would switch highlighting off again.
    const auto view = core.GetViewManager()->CaptureView(*core.GetCurrentViewport(), "View", false);
    Send(TWIST);
    core.GetViewportManager()->ApplyView(view);
    EXPECT_TRUE(IsHighlighting());
}

TEST_F(SpaceMouseTest, the_cap_moves_the_camera_while_a_floating_pane_has_the_keyboard) {
    PlugIn(0x046D);
    auto& pane = *GetFrame().findChild<QDockWidget*>();
    pane.setFloating(true);
    ASSERT_TRUE(showActive(pane));
    const CLitFrame start = GetCamera().GetFrame();
    Send(PUSH, 300);
    EXPECT_FALSE(GetCamera().GetFrame().IsNearTol(start, 1e-3));
}

TEST_F(SpaceMouseTest, what_else_moves_the_camera_while_the_cap_is_held_is_a_step_of_its_own) {
    PlugIn(0x046D);
    const CLitFrame start = GetCamera().GetFrame();
    Send(PUSH, 300);
    const CLitFrame pushed = GetCamera().GetFrame();
    // This closes the step of the first push although the cap is still held, and the next report
    // begins another. The history is then push, fit, push, so three undos lead back through fitted
    // and pushed to start.
    GetFrame().GetCommands().Run(COMMAND_ZOOM_FIT_ALL);
    const CLitFrame fitted = GetCamera().GetFrame();
    Send(PUSH, 300);
    Send(PUSH);
    EXPECT_FALSE(GetCamera().GetFrame().IsNearTol(fitted, 1e-3));
    for (const CLitFrame& former : {fitted, pushed, start}) {
        GetFrame().GetCommands().Run(COMMAND_UNDO);
        EXPECT_TRUE(waitFor([&] { return GetCamera().GetFrame().IsNearTol(former, 1e-2); }));
    }
}

TEST(MotionDevicesTest, an_ordinary_mouse_is_no_multi_axis_controller) {
    const auto isOne = [](const char* hex) {
        return platform::MotionDevices::describesMultiAxisController(QByteArray::fromHex(hex));
    };
    // The bytes 09 08 are in both descriptions. In the second they come only after a1 01, so
    // finding them just anywhere must not be enough.
    EXPECT_TRUE(isOne("0501 0908 a101"));
    EXPECT_FALSE(isOne("0501 0902 a101 7508 0509 0908 26"));
}
