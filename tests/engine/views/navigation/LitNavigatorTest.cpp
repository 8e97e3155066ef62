/*
 * Drives a viewport's navigator the way a user does, with buttons, wheel, keys and commands, and
 * checks where the camera ends up and what the undo history records. The fixture shows eight small
 * parts at the corners of a cube and switches smooth moves off, so that most tests can compare
 * views right after a call. Tests of flights and spins set a smooth time themselves and let events
 * run. Pictures are judged by pixels turned into rays, through PointAt and GetMiss, and history by
 * the count of steps.
 */
#include "engine/views/navigation/LitNavigator.h"
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/shapes/LitActorPoint.h"
#include "engine/actors/shapes/LitDrawPoint.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QProcess>
#include <QScopeGuard>

#include <atomic>
#include <limits>
#include <random>
#include <thread>

namespace {

// Without a time, events count as simultaneous at 0; the tests that throw the view pass 120 to
// give the drag a speed.
constexpr LitMouse Mouse(int x, int y, Qt::MouseButtons buttons = Qt::NoButton,
                         std::uint32_t time = 0) {
    return {{x, y}, buttons, Qt::NoModifier, time};
}

// A part that reports itself as an annotation only, for the tests in which notes are left out of a
// fit or are faced by a double click.
struct FlatNote : PlainPart {
    using PlainPart::PlainPart;
    std::uint32_t GetKinds() const override { return LIT_KIND_PMI; }
};

// A part that reports itself as a light only. It is selected to check that a fit does not close in
// on it alone.
struct Lamp : PlainPart {
    using PlainPart::PlainPart;
    std::uint32_t GetKinds() const override { return LIT_KIND_LIGHT; }
};

} // namespace

/// A cube of corners whose middle is the origin, seen with perspective.
class LitNavigatorTest : public ViewportFixture {
protected:
    void SetUp() override {
        ViewportFixture::SetUp();
        LitActorList parts;
        for (const float z : {-0.5f, 0.5f})
            for (const float y : {-0.5f, 0.5f})
                for (const float x : {-0.5f, 0.5f}) {
                    const auto part = MakePart(MakeGeode({MakeLitTriangle()}));
                    // The axes are 0.1 long, which shrinks each triangle to a tenth, so the parts
                    // are small marks at the corners of a cube with edges of 1.
                    part->SetLocalFrame(CLitFrame({x, y, z}, {0.1f, 0, 0}, {0, 0.1f, 0}));
                    parts.push_back(part.get());
                }
        GetRoot().PublishChanges();
        GetManager().AddActorsToVisibilitySets(parts);
        // With no smooth time a move is over when its call returns; tests that need motion set
        // another value.
        GetManager().SetCameraSmoothTime(0);
        Show();
        m_viewport->SetInteractionMode(LitViewportMode::LIT_NAVIGATE);
        GetNavigator().SetMode(LIT_NAVIGATION_ROTATE);
        // All tests start from this fit of the whole cube. The events run afterwards, so nothing
        // of the setup is still pending when a test counts steps or frames.
        GetNavigator().ZoomAllSmooth();
        runEvents();
    }

    CLitNavigator& GetNavigator() { return *m_viewport->GetNavigator(); }
    CLitCamera& GetCamera() { return *m_viewport->GetCamera(); }
    std::size_t GetSteps() { return m_core->GetCommandManager()->GetDoneCount(); }
    /// Distance of a point from the line of sight through a pixel.
    double GetMiss(const sglVec3f& point, int x, int y) {
        // In world units, so tolerances relate to the cube's edge of 1: 0.02 is a fiftieth of it.
        return std::sqrt(m_viewport->GetPickAxis({x, y}).SquaredDistanceTo(point));
    }
    // Depth counts in lengths of the ray's direction, which is not a unit vector here: 1 reaches
    // the depth of the camera's target, 0 the start of the ray.
    sglVec3f PointAt(int x, int y, float depth) {
        const auto ray = m_viewport->ScreenToWorld({x, y});
        return ray->m_origin + ray->m_direction * depth;
    }
    /// The move would take days, unless somebody does this once the camera is on its way.
    void Interrupt(const QStringList& input, const std::function<void()>& move) {
        // Practically endless, so the move cannot finish by itself before the input arrives.
        GetManager().SetCameraSmoothTime(std::numeric_limits<std::uint32_t>::max());
        const int first = m_viewport->GetFrameCount();
        std::atomic<bool> ended = false, left = false;
        // A second thread plays the user, since the move keeps this one busy. It asks for the
        // frame count on the window's own thread, because a blocking queued call is run there
        // while the move handles events. After five new frames it sends real input. If the move
        // has returned early, the flag ended stops the waiting.
        std::thread user([&] {
            const auto isMoving = [&] { return m_viewport->GetFrameCount() >= first + 5; };
            for (bool moving = false; !moving && !ended;)
                QMetaObject::invokeMethod(&m_window, isMoving, Qt::BlockingQueuedConnection,
                                          &moving);
            QProcess::execute("xdotool", input);
            left = true;
        });
        move();
        ended = true;
        // Events must go on being handled until the thread has left its loop: it may still be
        // blocked in a call to this thread, and joining at once would then wait forever.
        while (!left)
            QCoreApplication::processEvents();
        user.join();
        // Without these frames the input would have come before or after the flight, and the test
        // would prove nothing about interrupting it.
        EXPECT_GE(m_viewport->GetFrameCount(), first + 5);
    }
    // Presses at the first point, moves through the others and releases at the last. At least one
    // point is needed; with exactly one it is a click without any movement.
    void DragLeft(std::initializer_list<QPoint> way) {
        auto at = way.begin();
        m_viewport->OnLButtonDown({*at, Qt::LeftButton, {}});
        for (++at; at != way.end(); ++at)
            m_viewport->OnMouseMove({*at, Qt::LeftButton, {}});
        // After the loop the iterator is at the end, so the last point is the one before it.
        m_viewport->OnLButtonUp({*std::prev(at), {}, {}});
    }
};

TEST_F(LitNavigatorTest, PannedThingsStayUnderThePointer) {
    for (const bool perspective : {true, false}) {
        GetCamera().SetPerspectiveMode(perspective);
        GetNavigator().SetMode(LIT_NAVIGATION_PAN);
        // The target is put in the middle of the cube, so the held point below lies at the depth
        // of the model.
        GetCamera().SetTargetPosition({});
        const sglVec3f held = PointAt(60, 40, 1); // as deep as the target
        m_viewport->OnLButtonDown(Mouse(60, 40, Qt::LeftButton));
        // Read after the press, so that only a change made by the moves themselves would show.
        const float depth = GetCamera().GetTargetDistance();
        m_viewport->OnMouseMove(Mouse(90, 70, Qt::LeftButton));
        m_viewport->OnMouseMove(Mouse(150, 20, Qt::LeftButton));
        EXPECT_NEAR(depth, GetCamera().GetTargetDistance(), 1e-3);
        // The point taken at (60, 40) must now lie under (150, 20), the last position, however
        // many moves led there.
        EXPECT_LT(GetMiss(held, 150, 20), 0.03) << perspective;
        m_viewport->OnLButtonUp(Mouse(150, 20));
    }
}

// What is one move to the user is one step, and comes back exactly.
TEST_F(LitNavigatorTest, EachMoveIsOneStep) {
    const CLitFrame before = GetCamera().GetFrame();
    const std::size_t steps = GetSteps();
    DragLeft({{100, 50}, {110, 52}, {130, 60}});
    // Two moves between press and release, but one step.
    EXPECT_EQ(steps + 1, GetSteps());
    const CLitFrame after = GetCamera().GetFrame();
    EXPECT_FALSE(after.IsNearTol(before, 0.01));
    m_core->GetCommandManager()->Undo();
    // The tolerance is far finer than the 0.01 by which the drag is known to have moved the
    // camera, so an approximate return fails.
    EXPECT_TRUE(GetCamera().GetFrame().IsNearTol(before, 1e-6));
    m_core->GetCommandManager()->Redo();
    EXPECT_TRUE(GetCamera().GetFrame().IsNearTol(after, 1e-6));

    DragLeft({{100, 50}}); // a click
    EXPECT_EQ(steps + 1, GetSteps());
    // A second button in the middle changes the move, not the step.
    m_viewport->OnRButtonDown(Mouse(50, 50, Qt::RightButton));
    m_viewport->OnMouseMove(Mouse(60, 50, Qt::RightButton));
    m_viewport->OnLButtonDown(Mouse(60, 50, Qt::RightButton | Qt::LeftButton));
    // Both buttons together zoom. Letting go of one of them below returns to turning, while the
    // other keeps the move open.
    EXPECT_EQ(LIT_NAVIGATION_ZOOM, GetNavigator().GetMode());
    m_viewport->OnMouseMove(Mouse(60, 60, Qt::RightButton | Qt::LeftButton));
    m_viewport->OnLButtonUp(Mouse(60, 60, Qt::RightButton));
    EXPECT_EQ(LIT_NAVIGATION_ROTATE, GetNavigator().GetMode());
    EXPECT_EQ(steps + 1, GetSteps());
    m_viewport->OnRButtonUp(Mouse(60, 60));
    // Only the release of the last button closes the move, so turning, zooming and turning again
    // add one step together.
    EXPECT_EQ(steps + 2, GetSteps());
}

// Nobody waits for the wheel, the keys or a spin to have come to their end.
TEST_F(LitNavigatorTest, UndoTakesBackWhatIsStillUnderWay) {
    // Wheel, keys, spin and change of projection. The loops below try all 16 ordered pairs, and
    // compare addresses within this table to tell which kinds are meeting.
    const std::function<void()> moves[] = {
        [&] { m_viewport->OnMouseWheel(Mouse(170, 20), 240); },
        [&] {
            GetNavigator().PanByPixels(5, 0);
            GetNavigator().Orbit(0.1f, 0);
        },
        [&] {
            GetNavigator().StartInertia(false);
            // A spin moves the camera only while events run, so this waits until there is
            // something that has not been recorded yet.
            EXPECT_TRUE(waitFor([&] { return GetNavigator().HasUnrecordedMove(); }));
        },
        [&] {
            // The switch happens within the lifetime of this object, which makes it a move of its
            // own.
            const CLitNavigator::Move move(GetNavigator());
            GetNavigator().SwitchProjection();
        }};
    for (const auto& first : moves)
        for (const auto& second : moves) {
            // A finished drag lies below both moves in the history, so two undos have to stop
            // exactly at its end.
            DragLeft({{100, 50}, {110, 52}});
            const CLitNavigator::View before = GetNavigator().GetView();
            first();
            // The first move may still be open at this moment. Starting the second has to close it
            // at this very view, or the first undo would go back too far.
            const CLitNavigator::View between = GetNavigator().GetView();
            // Steps of one kind, and keys after anything, would be one move.
            if (&first == &second || &second == &moves[1] || &second == &moves[2])
                GetNavigator().CancelInteraction();
            second();
            const CLitNavigator::View after = GetNavigator().GetView();
            // The differences of the addresses are the indices of the pair, such as "0 then 3" for
            // the wheel followed by a change of projection.
            SCOPED_TRACE(testing::Message() << &first - moves << " then " << &second - moves);
            CLitCommandManager& history = *m_core->GetCommandManager();
            // Called while the second move may still be under way: it has to be recorded first and
            // then taken back, not lost or skipped.
            history.Undo();
            EXPECT_TRUE(GetNavigator().GetView().LooksLike(between));
            history.Undo();
            EXPECT_TRUE(GetNavigator().GetView().LooksLike(before));
            history.Redo();
            history.Redo();
            EXPECT_TRUE(GetNavigator().GetView().LooksLike(after));
            // Undo and redo must leave no remainder that could be recorded later as a further
            // step.
            EXPECT_FALSE(GetNavigator().HasUnrecordedMove());
        }
}

TEST_F(LitNavigatorTest, EscapeTakesBackTheDragAndLeavesTheMode) {
    const CLitNavigator::View before = GetNavigator().GetView();
    const std::size_t steps = GetSteps();
    for (const std::int32_t mode : {LIT_NAVIGATION_ROTATE, LIT_NAVIGATION_AREA})
        for (const Qt::MouseButton button : {Qt::LeftButton, Qt::RightButton}) {
            // Set anew in each round, because Escape leaves the viewport in selection mode.
            m_viewport->SetInteractionMode(LitViewportMode::LIT_NAVIGATE);
            GetNavigator().SetMode(mode);
            const bool left = button == Qt::LeftButton;
            const LitMouse press = Mouse(40, 20, button), release = Mouse(120, 70);
            left ? m_viewport->OnLButtonDown(press) : m_viewport->OnRButtonDown(press);
            m_viewport->OnMouseMove(Mouse(80, 40, button));
            m_viewport->OnKeyDown(Qt::Key_Escape);
            m_viewport->OnKeyUp(Qt::Key_Escape);
            // The button is still held after Escape, as it would be in a real hand. Neither this
            // move nor the release may start the drag again or record it.
            m_viewport->OnMouseMove(Mouse(120, 70, button));
            left ? m_viewport->OnLButtonUp(release) : m_viewport->OnRButtonUp(release);
            EXPECT_TRUE(GetNavigator().GetView().LooksLike(before)) << mode << button;
            EXPECT_EQ(steps, GetSteps());
            EXPECT_EQ(LitViewportMode::LIT_SELECT, m_viewport->GetInteractionMode());
        }
}

TEST_F(LitNavigatorTest, ADragEndsThoughItsReleaseWentElsewhere) {
    m_viewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    const std::size_t steps = GetSteps();
    m_viewport->OnRButtonDown(Mouse(40, 20, Qt::RightButton));
    m_viewport->OnMouseMove(Mouse(80, 40, Qt::RightButton));
    const CLitNavigator::View view = GetNavigator().GetView();
    // A move without buttons is the only sign that the release was missed. It has to end the drag
    // without turning the camera to (150, 40), record the step, and return to selection, where the
    // right button had started.
    m_viewport->OnMouseMove(Mouse(150, 40));
    EXPECT_TRUE(GetNavigator().GetView().LooksLike(view));
    EXPECT_EQ(steps + 1, GetSteps());
    EXPECT_EQ(LitViewportMode::LIT_SELECT, m_viewport->GetInteractionMode());
}

TEST_F(LitNavigatorTest, NoKeyMovesALockedCamera) {
    const CLitNavigator::View before = GetNavigator().GetView();
    GetNavigator().SetRotationLock(true);
    GetNavigator().SetPanLock(true);
    GetNavigator().Orbit(0.1f, 0.1f);
    GetNavigator().Roll(0.1f);
    GetNavigator().PanByPixels(10, 10);
    m_viewport->OnKeyDown(Qt::Key_I);
    m_viewport->OnKeyUp(Qt::Key_I);
    // The view alone would not suffice: a timed move that has begun may not have drawn its first
    // frame yet.
    EXPECT_FALSE(GetNavigator().IsTimedMove());
    EXPECT_TRUE(GetNavigator().GetView().LooksLike(before));
}

TEST_F(LitNavigatorTest, AModelThatAKeyTurnsCanBeClicked) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const bool inertia = preferences.GetCameraInertia();
    // The preferences are shared by the whole process, so the user's value is put back even if the
    // test is left early.
    const auto restore = qScopeGuard([&] { preferences.SetCameraInertia(inertia); });
    preferences.SetCameraInertia(false);
    m_viewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    m_viewport->OnKeyDown(Qt::Key_I);
    m_viewport->OnKeyUp(Qt::Key_I);
    // The turn goes on after the key has been released, and the viewport stays in selection mode,
    // so that a click still reaches the model.
    EXPECT_TRUE(GetNavigator().IsTimedMove());
    EXPECT_EQ(m_viewport->GetInteractionMode(), LitViewportMode::LIT_SELECT);
    // The press itself stops the turn, so that the model stands still under the pointer.
    m_viewport->OnLButtonDown(Mouse(150, 40));
    EXPECT_FALSE(GetNavigator().IsTimedMove());
}

TEST_F(LitNavigatorTest, AClickIsNoRectangle) {
    GetNavigator().SetMode(LIT_NAVIGATION_AREA);
    const CLitNavigator::View before = GetNavigator().GetView();
    const std::size_t steps = GetSteps();
    // Only 3 by 2 pixels: a hand that trembles during a click must not zoom into a tiny rectangle.
    DragLeft({{40, 20}, {43, 22}});
    EXPECT_TRUE(GetNavigator().GetView().LooksLike(before));
    EXPECT_EQ(steps, GetSteps());
}

// Without perspective the eye is left amid the parts.
TEST_F(LitNavigatorTest, TheWholeModelTurnsAroundItsMiddleAfterALookAtADetail) {
    GetCamera().SetPerspectiveMode(false);
    // Taken once, while the whole cube is shown; its centre is what the camera should turn around
    // after each look at a corner.
    const CLitBBox model = GetManager().ComputeSceneBox();
    std::vector<sglVec3f> corners;
    model.GetCorners(corners);
    for (const sglVec3f& corner : corners) {
        GetNavigator().ZoomToBoxSmooth(CLitBBox(corner, corner + sglVec3f{0.1f, 0.1f, 0.1f}));
        // At 120 to a notch these are 15 notches outward, enough to bring the whole model back
        // into sight after the close look at one corner.
        m_viewport->OnMouseWheel(Mouse(WIDTH / 2, HEIGHT / 2), -1800);
        GetNavigator().CancelInteraction();
        // Compares depths along the line of sight only. The target may lie beside the middle of
        // the model, but in front of or behind it, turning would swing the model away.
        const auto expectMiddle = [&] {
            const CLitFrame& eye = GetCamera().GetFrame();
            EXPECT_NEAR(eye.PointToLocal(GetCamera().GetTargetPosition()).z,
                        eye.PointToLocal(model.GetCenter()).z, 0.01);
        };
        expectMiddle();
        // Pressing a button near the corner of the window starts a turn, and must not shift the
        // target to another depth.
        m_viewport->OnLButtonDown(Mouse(2, 2, Qt::LeftButton));
        expectMiddle();
        m_viewport->OnLButtonUp(Mouse(2, 2));
    }
}

TEST_F(LitNavigatorTest, TheWheelNeverLosesTheModel) {
    for (const bool perspective : {true, false})
        for (const int delta : {120, -120}) {
            GetCamera().SetPerspectiveMode(perspective);
            GetNavigator().ZoomAllSmooth();
            GetNavigator().UpdateTargetDistance();
            const sglVec3f pointed = PointAt(170, 20, 1);
            // At the factor of 0.8 a notch, 1000 notches would shrink the view to about 1e-97 of
            // its size, which no float can hold. The zoom therefore has to stop at a limit in both
            // directions.
            for (int notch = 0; notch < 1000; ++notch)
                m_viewport->OnMouseWheel(Mouse(170, 20), delta);
            for (int notch = 0; notch < 15; ++notch)
                m_viewport->OnMouseWheel(Mouse(170, 20), -delta);
            // The height of the picture at the depth of the target. The 15 notches back change it
            // by a factor of about 28, after which it has to be of the order of the model again,
            // and not stuck at the limit.
            const float height = PointAt(0, 0, 1).distance(PointAt(0, HEIGHT, 1));
            EXPECT_GT(height, 1e-3) << perspective << delta;
            EXPECT_LT(height, 10) << perspective << delta;
            // Even at the limits the wheel may not let the point slip away from under the pointer.
            EXPECT_LT(GetMiss(pointed, 170, 20), 0.05) << perspective << delta;
            GetNavigator().CancelInteraction();
        }
}

TEST_F(LitNavigatorTest, AnotherProjectionShowsTheSame) {
    GetCamera().SetPerspectiveMode(true);
    // The zoom is not reset between rounds: in notches the sums are 5, 0, 2, 12 and 10. As each
    // round switches the projection, both directions are tried, at different sizes.
    for (const int delta : {600, -600, 240, 1200, -240}) {
        m_viewport->OnMouseWheel(Mouse(110, 45), delta);
        GetNavigator().CancelInteraction();
        // A corner of the picture is the point that moves most if the size is not kept.
        const sglVec3f corner = PointAt(0, 0, 1);
        const double size = corner.distance(PointAt(0, HEIGHT, 1));
        GetNavigator().SwitchProjection();
        // A hundredth of the picture's height is allowed, so the tolerance grows and shrinks with
        // the zoom.
        EXPECT_LT(GetMiss(corner, 0, 0), size / 100) << delta;
    }
}

TEST_F(LitNavigatorTest, EachModeHasItsCursor) {
    std::vector<QImage> seen;
    for (const std::int32_t mode : {1, 2, 3, 4, 5, 6, 7, 11}) {
        GetNavigator().SetMode(mode);
        // QCursor has a pixmap only if it was made from a picture, so a mode that fell back to a
        // plain system shape fails here.
        const QImage picture = m_window.cursor().pixmap().toImage();
        EXPECT_FALSE(picture.isNull()) << mode;
        // Compared with all the earlier ones, so any two modes that look alike are found.
        EXPECT_EQ(0, std::ranges::count(seen, picture)) << mode;
        seen.push_back(picture);
    }
}

TEST_F(LitNavigatorTest, TheWheelZoomsWhereItPoints) {
    for (const bool perspective : {true, false}) {
        GetCamera().SetPerspectiveMode(perspective);
        GetNavigator().ZoomAllSmooth();
        m_viewport->RedrawNow();
        const std::size_t steps = GetSteps();
        const CLitFrame before = GetCamera().GetFrame();
        // Top divided by near is the tangent of half the vertical opening angle. With perspective
        // the wheel changes this angle, so it measures the zoom.
        const double height = GetCamera().GetFrustum().top / GetCamera().GetNear();
        const sglVec3f pointed = PointAt(170, 20, 1);
        for (int notch = 0; notch < 3; ++notch)
            m_viewport->OnMouseWheel(Mouse(170, 20), 120);
        EXPECT_LT(GetMiss(pointed, 170, 20), 0.02) << perspective;
        // Each notch inward leaves 0.8 of the tangent: three leave 0.8 * 0.8 * 0.8 = 0.512 of it.
        if (perspective) {
            EXPECT_NEAR(height * 0.8 * 0.8 * 0.8,
                        GetCamera().GetFrustum().top / GetCamera().GetNear(), height * 0.01);
        }
        // Level, though the camera has turned to the side.
        EXPECT_NEAR(
            0, GetCamera().GetFrame().GetXAxis().dot(GetNavigator().GetVerticalAxisVector()), 1e-4);
        // The same way back, and further out and in again.
        for (const int delta : {-120, -120, -120, -360, 360})
            m_viewport->OnMouseWheel(Mouse(170, 20), delta);
        // The notches add up to zero: 3 in, 3 out, 3 more out, 3 in. The camera has to be back, so
        // zooming out must undo the turn towards the pointer as well.
        EXPECT_TRUE(GetCamera().GetFrame().IsNearTol(before, 0.02)) << perspective;
        // All these notches are still one open move, so nothing has been recorded yet.
        EXPECT_EQ(steps, GetSteps());
        m_viewport->OnMouseWheel(Mouse(170, 20), 120);
        // The step appears by itself once the wheel has been still for a while.
        EXPECT_TRUE(waitFor([&] { return GetSteps() > steps; }));
        runEvents();
        // Checked again after further events, since the wheel's notches must not be followed by a
        // second step.
        EXPECT_EQ(steps + 1, GetSteps());
    }
}

TEST_F(LitNavigatorTest, TheModeStaysChosenWhileTheWheelTurns) {
    CLitUICommands commands(m_viewport.get(), m_core.get());
    m_viewport->OnMouseWheel(Mouse(170, 20), 120);
    // Turning the wheel zooms without choosing the zoom mode, so the buttons still show rotation
    // as the active one.
    EXPECT_TRUE(commands.IsNavigationMode(LIT_NAVIGATION_ROTATE));
    // Choosing the mode that is already active switches it off, which leads to selection. Had the
    // wheel changed the mode, this would have switched rotation on instead.
    commands.SetNavigationMode(LIT_NAVIGATION_ROTATE);
    EXPECT_TRUE(commands.IsSelectMode());
}

TEST_F(LitNavigatorTest, CornerViewsLookDownWhateverIsUp) {
    CLitUICommands commands(m_viewport.get(), m_core.get());
    for (int vertical = 0; vertical < 6; ++vertical) {
        GetNavigator().SetVerticalMode(vertical);
        // The same view before each round, so that the result does not depend on the previous
        // vertical axis.
        GetNavigator().LookAlong({1, 0, 0}, 0);
        sglVec3f sum;
        for (const auto corner :
             {CLitUICommands::LIT_CORNER_X_Y_Z, CLitUICommands::LIT_CORNER_X_NOT_Y_Z,
              CLitUICommands::LIT_CORNER_NOT_X_NOT_Y_Z, CLitUICommands::LIT_CORNER_NOT_X_Y_Z}) {
            commands.StandardView(corner);
            // Four corners around the vertical axis: what their directions have sideways cancels
            // out in the sum, and only the part along the axis remains.
            sum += GetCamera().GetViewDirection(true);
        }
        // A view from a corner goes down by 1 / sqrt(3) of its length, so four of them sum to 4 /
        // sqrt(3), about 2.31, against the vertical axis. A view from below would break the sum.
        const sglVec3f down = GetNavigator().GetVerticalAxisVector() * -4 / std::sqrt(3.0f);
        EXPECT_LT(sum.distance(down), 1e-3) << vertical;
    }
}

TEST_F(LitNavigatorTest, StandardViewsShowEverythingUpright) {
    for (int code = 0; code < 6; ++code) {
        const sglVec3f direction = GetNavigator().GetAxisDirection(code);
        GetNavigator().LookAlong(direction, 1);
        EXPECT_LT(GetCamera().GetViewDirection(true).distance(direction), 1e-4) << code;
        // The camera's own up direction measured along the vertical axis: 1 if it is upright, 0 if
        // it lies level.
        const float upright =
            GetCamera().GetFrame().GetYAxis().dot(GetNavigator().GetVerticalAxisVector());
        // Codes 0 and 1 look along the vertical axis itself, where the top of the picture can only
        // be level.
        EXPECT_NEAR(code < 2 ? 0 : 1, upright, 1e-4) << code;
        // Two opposite corners of the cube stand for the whole of it.
        for (const float corner : {-0.5f, 0.5f}) {
            const sglVec3f local = GetCamera().GetFrame().PointToLocal({corner, corner, corner});
            // The camera looks along its negative z, so -z is the depth. Near divided by depth
            // projects a point onto the near plane, where the frustum's top can be compared with
            // it.
            const double scale = GetCamera().GetNear() / -local.z;
            EXPECT_LT(std::abs(local.y * scale), GetCamera().GetFrustum().top) << code;
            // Both corners must also lie between the near and the far plane, or they would be cut
            // off although they fit the window.
            EXPECT_GT(-local.z, GetCamera().GetNear());
            EXPECT_LT(-local.z, GetCamera().GetFar());
        }
    }
}

TEST_F(LitNavigatorTest, StandardViewsShowWhatIsVisibleOfTheSelection) {
    const std::vector<CLitActor*> parts = GetManager().GetVisibilitySet(LIT_MODE_SHOWN);
    LitValue<CLitSelection> selection;
    for (const int part : {0, 1})
        selection->Add(parts.at(part));
    m_core->GetSelectionManager()->Select(*selection);
    GetManager().SetActorVisibilityMode(parts[0], LIT_MODE_HIDDEN);
    // With 2 as the last argument the view is fitted to the selection. One of the two selected
    // parts is hidden, so the centre has to be that of the other, not the middle of both.
    GetNavigator().LookAlong({0, 1, 0}, 2);
    const sglVec3f middle = parts[1]->GetWorldBound().GetCenter();
    EXPECT_LT(GetCamera().GetTargetPosition().distance(middle), 1e-3);
    GetManager().SetActorVisibilityMode(parts[1], LIT_MODE_HIDDEN);
    // Now nothing of the selection is visible, and the view falls back to the whole scene.
    GetNavigator().LookAlong({0, 1, 0}, 2);
    const sglVec3f all = GetManager().ComputeSceneBox().GetCenter();
    EXPECT_LT(GetCamera().GetTargetPosition().distance(all), 1e-3);
}

TEST_F(LitNavigatorTest, StandardAndUserViewsOnlyTurnWhileTheZoomIsLocked) {
    LitValue<CLitSelection> selection;
    selection->Add(GetManager().GetVisibilitySet(LIT_MODE_SHOWN).front());
    m_core->GetSelectionManager()->Select(*selection);
    // The other projection had another size.
    GetNavigator().SwitchProjection();
    // Switched there and back, so the camera has perspective again while the other projection
    // keeps the size it had. Dolly then makes the two differ, and a view that changes the
    // projection would show it if it used the old size.
    GetNavigator().SwitchProjection();
    GetNavigator().Dolly(20);
    GetNavigator().SetZoomLock(true);
    // The height of the picture at the target: with perspective twice the distance times the
    // tangent of half the opening angle, without it the stored size. This makes the two
    // projections comparable.
    const auto getHeight = [this] {
        const CLitCamera& camera = GetCamera();
        return camera.IsPerspective()
                   ? 2 * camera.GetTargetDistance() * std::tan(camera.GetFieldOfView() / 2)
                   : camera.GetOrthoSize();
    };
    const double height = getHeight();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    const std::pair<const char*, std::function<void()>> views[] = {
        {"standard", [&] { commands.StandardView(CLitUICommands::LIT_RIGHT_LEFT); }},
        {"without perspective", [&] { commands.UserView("30;40;ortho;"); }},
        {"with perspective", [&] { commands.UserView("60;10;persp;"); }}};
    // The views follow one another, so the last two change the projection to parallel and back
    // while the lock is on.
    for (const auto& [name, look] : views) {
        const sglVec3f before = GetCamera().GetViewDirection(true);
        look();
        // The camera must really have turned, or an unchanged height would be no achievement.
        EXPECT_GT(GetCamera().GetViewDirection(true).distance(before), 0.1) << name;
        // The height may differ by a tenth from the one before the lock, across all three views.
        EXPECT_NEAR(getHeight() / height, 1, 0.1) << name;
    }
}

TEST_F(LitNavigatorTest, SelectedSectionsAndAxesLeaveTheSceneInSight) {
    const auto axes = LitMake<CLitCS>(m_core.get());
    axes->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    const std::pair<const char*, LitRef<CLitActor>> cases[] = {
        {"section", CLitCuttingPlane::Create(*m_core)},
        {"axes", axes},
        {"lamp", MakePart<Lamp>(MakeGeode({MakeTriangle()}))}};
    const std::pair<const char*, std::function<void()>> fits[] = {
        {"standard view",
         [this] {
             GetNavigator().LookAlong({0, 1, 0}, 2);
         }},
        {"Zoom Selection",
         [this] { CLitUICommands(m_viewport.get(), m_core.get()).ZoomSelection(); }}};
    for (const auto& [name, actor] : cases) {
        // Well above the cube, so a fit to the actor alone would have its centre far from that of
        // everything together.
        actor->SetLocalFrame(At(0, 0, 5));
        GetRoot().AddChild(actor.get());
        GetRoot().PublishChanges();
        GetManager().AddActorToVisibilitySet(actor.get());
        LitValue<CLitSelection> selection;
        selection->Add(actor.get());
        m_core->GetSelectionManager()->Select(*selection);
        for (const auto& [command, fit] : fits) {
            // Moved away before each command, so that the target cannot be right merely because
            // the previous command left it there.
            GetCamera().SetTargetPosition({9, 9, 9});
            fit();
            // Computed anew for each case, since the actors of earlier cases stay in the scene.
            // The selected actor is merged in explicitly, so the expected centre covers it in any
            // case.
            CLitBBox all = GetManager().ComputeSceneBox();
            all.Merge(actor->GetWorldBound());
            EXPECT_LT(GetCamera().GetTargetPosition().distance(all.GetCenter()), 1e-3)
                << name << ", " << command;
        }
    }
}

TEST_F(LitNavigatorTest, MarksThatHaveASizeInPixelsTakeNoRoom) {
    const std::vector<CLitActor*> parts = GetManager().GetVisibilitySet(LIT_MODE_SHOWN);
    // The distance of the fit to the cube alone, before there are any marks.
    const float distance = GetCamera().GetTargetDistance();
    const auto axes = LitMake<CLitCS>(m_core.get());
    axes->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    const auto point = LitMake<CLitActorPoint>(m_core.get());
    point->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawPoint>().get()).get());
    for (const LitRef<CLitActor>& mark : {LitRef<CLitActor>(axes), LitRef<CLitActor>(point)}) {
        // Off the middle, so that it can be told below whether the view is centred on the mark or
        // on the cube.
        mark->SetLocalFrame(At(0.1f, 0, 0));
        GetRoot().AddChild(mark.get());
        GetRoot().PublishChanges();
        GetManager().AddActorToVisibilitySet(mark.get());
        GetNavigator().ZoomAllSmooth();
        // With the parts in sight the mark must not push the camera back, whatever room its
        // drawing seems to need.
        EXPECT_NEAR(GetCamera().GetTargetDistance(), distance, 1e-3);
        // A single one is found all the same.
        for (CLitActor* const part : parts)
            GetManager().SetActorVisibilityMode(part, LIT_MODE_HIDDEN);
        GetNavigator().ZoomAllSmooth();
        // With all the parts hidden the mark is the only thing left, and the fit has to go to it
        // instead of finding nothing.
        EXPECT_LT(GetCamera().GetTargetPosition().distance({0.1f, 0, 0}), 1e-3);
        for (CLitActor* const part : parts)
            GetManager().SetActorVisibilityMode(part, LIT_MODE_SHOWN);
        // Hidden before the next round, so that the second mark is also tested alone.
        GetManager().SetActorVisibilityMode(mark.get(), LIT_MODE_HIDDEN);
    }
}

TEST_F(LitNavigatorTest, AnAssemblyIsShownWithoutTheNotesThatLieInIt) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), group.get());
    // Turned or shifted against the part by its own triangle, so the centre of both together
    // differs from that of the part.
    const auto note = MakePart<FlatNote>(MakeGeode({MakeTriangle(90)}), group.get());
    GetRoot().PublishChanges();
    GetManager().AddActorsToVisibilitySets({part.get(), note.get()});
    LitValue<CLitSelection> selection;
    const auto expectMiddle = [&](CLitActor& actor) {
        m_core->GetSelectionManager()->Select(*selection);
        // Read while the actor is in its final state, and used for both commands, which have to
        // agree on what a selected group covers.
        const sglVec3f middle = actor.GetWorldBound().GetCenter();
        CLitUICommands(m_viewport.get(), m_core.get()).ZoomSelection();
        EXPECT_LT(GetCamera().GetTargetPosition().distance(middle), 1e-3);
        GetNavigator().LookAlong({0, 1, 0}, 2);
        EXPECT_LT(GetCamera().GetTargetPosition().distance(middle), 1e-3);
    };
    selection->Add(group.get());
    m_core->GetSelectionManager()->SetSelectionMode(true, false);
    // Both are visible, and only the part counts. Once it is hidden, the note is all that is left
    // of the group and has to be shown itself.
    expectMiddle(*part);
    GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_HIDDEN);
    expectMiddle(*note);
}

TEST_F(LitNavigatorTest, ZoomSelectionMakesNoRoomForHiddenPartsUnlessAllAreHidden) {
    const std::vector<CLitActor*> parts = GetManager().GetVisibilitySet(LIT_MODE_SHOWN);
    LitValue<CLitSelection> selection;
    for (const int part : {0, 1})
        selection->Add(parts.at(part));
    m_core->GetSelectionManager()->Select(*selection);
    const sglVec3f first = parts[0]->GetWorldBound().GetCenter(),
                   second = parts[1]->GetWorldBound().GetCenter();
    // The hiding adds up: first part 0 is hidden and the view goes to part 1, then both are and it
    // goes to the middle between them. LookAlong falls back to the whole scene in that case; this
    // command stays with the selection.
    for (const auto& [hidden, middle] : {std::pair(0, second), {1, (first + second) / 2}}) {
        GetManager().SetActorVisibilityMode(parts[hidden], LIT_MODE_HIDDEN);
        CLitUICommands(m_viewport.get(), m_core.get()).ZoomSelection();
        EXPECT_LT(GetCamera().GetTargetPosition().distance(middle), 1e-3) << hidden;
    }
}

TEST_F(LitNavigatorTest, ARectangleFillsTheView) {
    GetNavigator().SetMode(LIT_NAVIGATION_AREA);
    const CLitFrame before = GetCamera().GetFrame();
    // The rectangle from (40, 20) to (80, 40) has its middle at (60, 30) and its upper right
    // corner at (80, 20). Both points are fixed in the world before the zoom and looked for in the
    // picture afterwards.
    const sglVec3f middle = PointAt(60, 30, 1), corner = PointAt(80, 20, 1);
    DragLeft({{40, 20}, {80, 40}});
    EXPECT_LT(GetMiss(middle, WIDTH / 2, HEIGHT / 2), 0.02);
    // The corner of the rectangle arrives in the corner of the window. The tolerance is wider than
    // for the middle, as errors of size grow towards the edge.
    EXPECT_LT(GetMiss(corner, WIDTH, 0), 0.1);
    // Drawn to the left, the view goes back into the rectangle.
    DragLeft({{80, 40}, {40, 20}});
    // The opposite direction is the exact inverse: what filled the window is fitted into the same
    // rectangle, and the first camera returns.
    EXPECT_LT(GetMiss(middle, 60, 30), 0.02);
    EXPECT_TRUE(GetCamera().GetFrame().IsNearTol(before, 0.02));
}

// Whoever goes on working finds the camera where it was sent.
TEST_F(LitNavigatorTest, MovesSmoothlyAndNotInTheWay) {
    GetNavigator().LookAlong({1, 0, 0}, 1);
    // The shortest flight that is still one: the call has to return with the camera at its goal,
    // not at the last frame drawn on the way.
    GetManager().SetCameraSmoothTime(1);
    GetNavigator().LookAlong({0, 0, -1}, 1);
    EXPECT_LT(GetCamera().GetViewDirection(true).distance({0, 0, -1}), 1e-4);

    // The input tool works on the whole screen, so the place in the window is converted first.
    const QPoint place = m_window.mapToGlobal(QPoint(5, 5));
    Interrupt({"mousemove", QString::number(place.x()), QString::number(place.y()), "click", "1"},
              [this] {
                  GetNavigator().LookAlong({0, 1, 0}, 1);
              });
    // A click cuts the flight short but keeps its goal, unlike Escape, which returns to the start.
    EXPECT_LT(GetCamera().GetViewDirection(true).distance({0, 1, 0}), 1e-4);
}

TEST_F(LitNavigatorTest, ADoubleClickFacesANoteFromTheSameDistance) {
    const auto note = LitMake<FlatNote>(m_core.get());
    note->SetGeode(MakeGeode({MakeTriangle()}, "note").get());
    GetRoot().AddChild(note.get());
    m_viewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    const LitMouse middle = Mouse(WIDTH / 2, HEIGHT / 2);
    // The note is set as hovered by hand between press and release, so the test does not depend on
    // the pick finding it, even when it is seen from its edge.
    const auto doubleClick = [&] {
        m_viewport->OnLButtonDown(middle);
        m_core->GetSelectionManager()->SetHoveredSensor(note.get());
        CLitUICommands(m_viewport.get(), m_core.get()).OnLButtonUp(true, middle);
    };
    constexpr float DISTANCE = 5;
    // Looks at the origin from 5 away, tilted from the y axis towards negative z: 0 degrees gives
    // (0, 1, 0), which runs within the note's plane, and 60 gives about (0, 0.5, -0.87). The eye
    // lies opposite to the direction, so the distance is the same for each angle.
    const auto lookFrom = [&](double degrees) {
        const double angle = qDegreesToRadians(degrees);
        const sglVec3f way{0, float(std::cos(angle)), float(-std::sin(angle))};
        GetNavigator().OrientCameraDirection(way * -DISTANCE, way * DISTANCE, 0);
        return way;
    };
    for (const double degrees : {0.0, 5.0, 60.0}) {
        lookFrom(degrees);
        doubleClick();
        // From edge-on, almost edge-on and oblique, the camera has to end up looking straight at
        // the note, with the distance of 5 unchanged.
        EXPECT_LT(GetCamera().GetViewDirection(true).distance({0, 0, -1}), 1e-3) << degrees;
        EXPECT_NEAR(GetCamera().GetFrame().GetOrigin().z, DISTANCE, 0.1) << degrees;
    }
    GetNavigator().SetRotationLock(true);
    const sglVec3f way = lookFrom(30);
    doubleClick();
    // A lock on turning holds for a double click too: the view stays at its 30 degrees.
    EXPECT_LT(GetCamera().GetViewDirection(true).distance(way), 1e-3);
}

TEST_F(LitNavigatorTest, EscapeTakesBackAFlight) {
    CLitUICommands commands(m_viewport.get(), m_core.get());
    const LitRef<CLitView> view = m_core->GetViewManager()->CaptureView(*m_viewport, "View", false);
    GetManager().GetViews().AddUnique(view);
    m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    const auto system = LitMake<CLitCS>(m_core.get());
    system->SetName("Datum");
    system->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    GetRoot().AddChild(system.get());
    // A view that none of the flights leads to, so each has a way to go and a return can be
    // recognised.
    GetNavigator().LookAlong({-1, -2, 0}, 1);
    m_viewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    m_window.requestActivate();
    // The key is sent to whichever window has the focus, so the test cannot go on before this one
    // is active.
    ASSERT_TRUE(waitFor([this] { return m_window.isActive(); }));
    const CLitNavigator::View before = GetNavigator().GetView();
    const std::function<void()> flights[] = {
        [&] { commands.StandardView(CLitUICommands::LIT_TOP_BOTTOM); },
        [&] {
            const CLitNavigator::Move move(GetNavigator());
            // A step made at once, before the flight of the same move. Escape has to take it back
            // as well, not just the flight.
            GetNavigator().Dolly(2);
            GetNavigator().ZoomAllNoAbort();
        },
        [&] {
            m_core->GetSelectionManager()->SetHoveredSensor(system.get());
            commands.OnLButtonUp(true, {});
        },
        [&] { EXPECT_FALSE(commands.ApplyView(*view)); }};
    // The way back must not rely on the history: with a limit of 0 there is nothing there that
    // could be undone.
    for (const std::uint32_t undoable : {100, 0}) {
        m_core->GetCommandManager()->SetUndoLimit(undoable);
        for (const auto& fly : flights) {
            Interrupt({"key", "Escape"}, fly);
            EXPECT_TRUE(GetNavigator().GetView().LooksLike(before)) << &fly - flights;
            // A flight that was taken back leaves no step, and a view that was not reached does
            // not become the current one.
            EXPECT_TRUE(m_core->GetCommandManager()->GetHistory().empty()) << &fly - flights;
            EXPECT_FALSE(m_core->GetCurrentView());
        }
    }
}

// Let go in full motion the view turns on, comes to rest, and was one move.
TEST_F(LitNavigatorTest, AThrownViewComesToRest) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetCameraInertia(true);
    // Runs however the test ends, so the shared preferences do not carry a spin or a change of
    // mode into other tests.
    const auto restore = qScopeGuard([&] {
        preferences.SetCameraInertia(false);
        preferences.SetCameraModeVolatile(false);
    });
    GetManager().SetCameraSmoothTime(300);
    for (const bool selectsAfterwards : {false, true}) {
        preferences.SetCameraModeVolatile(selectsAfterwards);
        const std::size_t steps = GetSteps();
        m_viewport->OnLButtonDown(Mouse(100, 50, Qt::LeftButton));
        // Ten pixels in 120 units of time, and the release at the same moment and place: the hand
        // was still moving when it let go, which gives the view its speed.
        m_viewport->OnMouseMove(Mouse(110, 50, Qt::LeftButton, 120));
        m_viewport->OnLButtonUp(Mouse(110, 50, Qt::NoButton, 120));
        EXPECT_EQ(m_viewport->GetInteractionMode() == LitViewportMode::LIT_SELECT,
                  selectsAfterwards);
        EXPECT_TRUE(GetNavigator().IsTimedMove());
        const CLitFrame released = GetCamera().GetFrame();
        // The drag is over but its spin is not, so there is no step yet. Drag and spin are
        // recorded together when the view has come to rest.
        EXPECT_EQ(steps, GetSteps());
        EXPECT_TRUE(waitFor([&] { return !GetNavigator().IsTimedMove(); }));
        EXPECT_EQ(steps + 1, GetSteps());
        // The view went on after the release; a spin that ended where it began would pass the
        // other checks.
        EXPECT_FALSE(GetCamera().GetFrame().IsNearTol(released, 0.01));
    }
}

TEST_F(LitNavigatorTest, AThrownViewThatTurnsFreelyGoesOnAsItWasDragged) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetCameraInertia(true);
    preferences.SetCameraFreeRotation(true);
    const auto restore = qScopeGuard([&] {
        preferences.SetCameraInertia(false);
        preferences.SetCameraFreeRotation(false);
    });
    // The spin practically never fades, so the wait below does not depend on how fast the machine
    // draws.
    GetManager().SetCameraSmoothTime(std::numeric_limits<std::uint32_t>::max());
    // Tilts the camera, so that its own up direction differs from the scene's vertical axis.
    GetNavigator().Roll(1);
    const sglVec3f up = GetCamera().GetFrame().GetYAxis();
    for (const std::int32_t mode : {LIT_NAVIGATION_ROTATE, LIT_NAVIGATION_LOOK_AROUND}) {
        GetNavigator().SetMode(mode);
        m_viewport->OnLButtonDown(Mouse(100, 50, Qt::LeftButton));
        // The drag is exactly level, so a free turn goes around the camera's own up direction and
        // leaves it unchanged. A spin around the vertical axis would swing it, which the
        // comparison at the end of the round detects.
        m_viewport->OnMouseMove(Mouse(110, 50, Qt::LeftButton, 120));
        m_viewport->OnLButtonUp(Mouse(110, 50, Qt::NoButton, 120));
        const sglVec3f released = GetCamera().GetViewDirection(true);
        // Waits until the spin alone has turned the view noticeably, so that the direction is not
        // judged from the drag.
        EXPECT_TRUE(
            waitFor([&] { return GetCamera().GetViewDirection(true).distance(released) > 0.1; }));
        GetNavigator().CancelInteraction();
        EXPECT_LT(GetCamera().GetFrame().GetYAxis().distance(up), 1e-3) << mode;
    }
}

// Whatever a hand does, the picture is of the place where the camera came to rest.
TEST_F(LitNavigatorTest, NoFrameIsMissing) {
    const bool inertia = CLitPreferences::GetInstance().GetCameraInertia();
    const auto restore =
        qScopeGuard([=] { CLitPreferences::GetInstance().SetCameraInertia(inertia); });
    GetManager().SetCameraSmoothTime(20);
    // Seeded by default, so each run plays the same sequence and a failing round can be repeated.
    std::mt19937 random;
    // A whole number from 0 up to count - 1.
    const auto any = [&](int count) { return int(random() % unsigned(count)); };
    constexpr std::array BUTTONS{Qt::LeftButton, Qt::MiddleButton, Qt::RightButton};
    LitMouse mouse = Mouse(WIDTH / 2, HEIGHT / 2);
    // Flips the button, so the same call presses or releases it. The kind of event follows from
    // the state after the flip, which keeps the events consistent with the buttons that later
    // moves report.
    const auto press = [&](Qt::MouseButton button) {
        mouse.m_buttons ^= button;
        QMouseEvent event(
            mouse.m_buttons & button ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease,
            mouse.m_point, m_window.mapToGlobal(mouse.m_point), button, mouse.m_buttons, {});
        QCoreApplication::sendEvent(&m_window, &event);
    };
    for (int round = 0; round < 10; ++round) {
        CLitPreferences::GetInstance().SetCameraInertia(any(2));
        for (int step = 0; step < 60; ++step) {
            // Out of 20, on average: 12 moves, 3 buttons, 2 turns of the wheel, and one each of
            // another mode, a fit and a pause for events. Most input thus arrives without waiting
            // for frames, as from a fast hand.
            const int what = any(20);
            if (what < 12) {
                mouse.m_point = {any(WIDTH), any(HEIGHT)};
                m_viewport->OnMouseMove(mouse);
            } else if (what < 15) {
                press(BUTTONS[std::size_t(any(3))]);
            } else if (what < 17) {
                m_viewport->OnMouseWheel(mouse, any(2) ? 120 : -240);
            } else if (what < 18) {
                GetNavigator().SetMode(any(LIT_NAVIGATION_FLY));
            } else if (what < 19) {
                GetNavigator().ZoomAllSmooth();
            } else {
                runEvents(any(30));
            }
        }
        // Buttons that are still held are released, or a drag would stay open and the camera would
        // not be at rest.
        for (const Qt::MouseButton button : BUTTONS)
            if (mouse.m_buttons & button) press(button);
        GetNavigator().CancelInteraction();
        // Lets events run until a whole pause has passed without a new frame. Starting at -1 makes
        // sure that at least one pause is waited for.
        for (int frames = -1; frames != m_viewport->GetFrameCount();) {
            frames = m_viewport->GetFrameCount();
            runEvents(50);
        }
        // Taken from the screen and not from the renderer, as what counts is what the user sees.
        const auto grab = [&] {
            const QPoint place = m_window.mapToGlobal(QPoint(0, 0));
            return m_window.screen()->grabWindow(0, place.x(), place.y(), WIDTH, HEIGHT).toImage();
        };
        const QImage picture = grab();
        // Drawn once more without any change. If the two pictures differ, the last frame before it
        // was not of the final camera.
        m_viewport->RedrawNow();
        runEvents(50);
        EXPECT_EQ(picture, grab()) << "round " << round;
    }
}

TEST_F(LitNavigatorTest, AFittedFlatBoxIsWhollyInViewFromAnySide) {
    // 16 by 12 and only 0.5 thick, so its outline changes greatly with the direction; a fit by the
    // size of one side would cut off corners.
    const CLitBBox plate({-8, -6, 0}, {8, 6, 0.5f});
    std::vector<sglVec3f> corners;
    plate.GetCorners(corners);
    GetCamera().SetPerspectiveMode(true);
    // A wide and a tall window, so that once the height and once the width is the tighter limit.
    for (const QSize size : {QSize(900, 300), QSize(300, 900)})
        for (const sglVec3f direction :
             {sglVec3f{-1, -1, -1}, {-4, -3, -9}, {1, 0, 0}, {0, 0, -1}, {3, 4, 2}, {0, 1, -3}}) {
            m_viewport->OnSize(size.width(), size.height());
            // Only turns the camera; the fit follows separately, for the direction set here.
            GetNavigator().LookAlong(direction, 0);
            GetNavigator().ZoomToBox(GetCamera(), plate);
            const sglWindow& window = GetCamera().GetFrustum();
            for (const sglVec3f& corner : corners) {
                const sglVec3f local = GetCamera().GetFrame().PointToLocal(corner);
                // Projects the corner onto the near plane, where the window's edges are given. All
                // eight corners are tested in both directions, with a ten-thousandth allowed for
                // rounding.
                const double toNear = GetCamera().GetNear() / -local.z;
                EXPECT_LE(std::abs(local.x * toNear), window.right * 1.0001);
                EXPECT_LE(std::abs(local.y * toNear), window.top * 1.0001);
            }
        }
}

TEST_F(LitNavigatorTest, WhatIsSmallInALargeSceneIsSeenWholeFromAnySide) {
    const std::vector<CLitActor*> parts = GetManager().GetVisibilitySet(LIT_MODE_SHOWN);
    // One part is sent 3000 away, which makes the scene thousands of times larger than the part
    // looked at below. The planes of the camera have to cope with both.
    parts[0]->SetLocalFrame(CLitFrame({3000, 0, 0}, {0.1f, 0, 0}, {0, 0.1f, 0}));
    GetRoot().PublishChanges();
    GetCamera().SetPerspectiveMode(true);
    const CLitBBox box = parts[1]->GetWorldBound();
    GetNavigator().ZoomToBoxSmooth(box);
    for (const float angle : {0.0f, 1.0f, 2.0f, 3.0f}) {
        GetNavigator().Orbit(angle, 0);
        const double depth = -GetCamera().GetFrame().PointToLocal(box.GetCenter()).z;
        // Half the diagonal is the farthest that any point of the box can be from its centre. The
        // near plane has to lie before that, however the box is turned, or its front would be cut
        // off.
        EXPECT_LT(GetCamera().GetNear(), depth - box.GetDiagonal() / 2) << angle;
    }
}
