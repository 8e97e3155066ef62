/*
 * Exercises the window that shows a document, together with its viewport: size and place of the
 * view, lifetime, keys, dragging and undo. The fixture makes a document with a scene, binds the
 * window to it before creating and showing it, and leaves 400 by 300 pixels for the view, on which
 * the expected sizes rest. The tests then call the viewport, send it Qt events or play real input,
 * and read the outcome from the viewport or the document.
 */
#include "gui/player/LitOGLWnd.h"

#include "engine/commands/LitCommandIds.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/controls/frame/LitCommands.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/RealInput.h"

#include <QDialog>
#include <QImage>
#include <QKeyEvent>
#include <QScopeGuard>
#include <QWindow>

namespace {

class LitOGLWndTest : public testing::Test {
protected:
    void SetUp() override {
        m_core->GetSceneManager()->CreateScene();
        m_window = std::make_unique<CLitOGLWnd>();
        m_window->SetVornic(m_core.get());
        ASSERT_TRUE(m_window->Create());
        m_window->ShowDocument();
        // One pixel of edge on every side.
        m_window->resize(402, 302);
        ASSERT_TRUE(showActive(*m_window));
    }

    // Declared before the window, so the window is destroyed while the document it was bound to is
    // still held.
    const LitRef<CLitVornic> m_core = MakeDocument();
    std::unique_ptr<CLitOGLWnd> m_window;
};

} // namespace

TEST_F(LitOGLWndTest, a_fixed_aspect_ratio_leaves_bands) {
    // The room is 400 by 300. A ratio of 2 keeps the width and gives a height of 400 / 2 = 200,
    // with bands of 50 above and below; 1 keeps the height and leaves bands of 50 at the sides.
    // Each outside point lies within a band. With 0 the view fills the room.
    const struct {
        float m_fRatio;
        QSize m_size;
        QPoint m_outside;
    } cases[] = {{2, {400, 200}, {200, 25}}, {1, {300, 300}, {25, 150}}, {0, {400, 300}, {0, 0}}};
    CLitViewport& viewport = *m_window->GetViewport();
    for (const auto& [ratio, size, outside] : cases) {
        viewport.SetAspectRatio(ratio);
        EXPECT_EQ(viewport.GetSize(), size) << ratio;
        if (ratio == 0) continue;
        const QWidget* const view = m_window->findChild<QWidget*>();
        EXPECT_EQ(view->geometry().center(), m_window->rect().center()) << ratio;
        const CLitColor& color = viewport.GetLetterboxColor();
        EXPECT_EQ(m_window->grab().toImage().pixelColor(outside),
                  QColor(color.m_nRed, color.m_nGreen, color.m_nBlue));
    }
}

TEST_F(LitOGLWndTest, behind_a_message_the_view_is_as_large_as_its_window) {
    CLitViewport& viewport = *m_window->GetViewport();
    const QSize size = viewport.GetSize();
    // Gives the view a size that doesn't fit, which showing a modal dialog must put right.
    viewport.OnSize(2 * size.width(), 2 * size.height());
    QDialog message;
    message.setModal(true);
    message.show();
    EXPECT_EQ(viewport.GetSize(), size);
}

TEST_F(LitOGLWndTest, the_document_loses_the_viewport_with_the_window) {
    EXPECT_EQ(m_core->GetMainViewport(), m_window->GetViewport());
    m_window.reset();
    EXPECT_EQ(m_core->GetMainViewport(), nullptr);
}

TEST_F(LitOGLWndTest, a_held_key_opens_the_lens_once_on_any_keyboard) {
    constexpr quint32 KEY_X = 53; // its place on a keyboard
    CLitViewport& viewport = *m_window->GetViewport();
    const auto send = [&viewport](QEvent::Type type, int key, bool repeated) {
        QKeyEvent event(type, key, Qt::NoModifier, KEY_X, 0, 0, QString(), repeated);
        QCoreApplication::sendEvent(viewport.GetWindow(), &event);
    };
    // On a Russian layout the key in the place of X types 0x0427, so only the scan code is the
    // same in both rounds.
    for (const int key : {int(Qt::Key_X), 0x0427}) { // Cyrillic
        const bool wasOpen = viewport.IsInspectorActive();
        send(QEvent::KeyPress, key, false);
        EXPECT_NE(viewport.IsInspectorActive(), wasOpen) << key;
        // A held key sends pairs of release and press marked as repeated. If they counted, the
        // lens would switch again. The second round starts from the state the first one left,
        // hence the comparison with wasOpen.
        send(QEvent::KeyRelease, key, true);
        send(QEvent::KeyPress, key, true);
        send(QEvent::KeyRelease, key, false);
        EXPECT_NE(viewport.IsInspectorActive(), wasOpen) << key;
    }
}

// However late a busy program hears of it.
TEST_F(LitOGLWndTest, a_view_that_rested_before_it_was_let_go_stays) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetCameraInertia(true);
    // The preferences are shared by all tests, so the guard resets them even when an assertion
    // ends this one early.
    const auto restore = qScopeGuard([&] { preferences.SetCameraInertia(false); });
    CLitNavigator& navigator = *m_window->GetViewport()->GetNavigator();
    const CLitNavigator::View before = navigator.GetView();
    // The pointer rests for 0.4 seconds before the button goes up, so no speed is left for the
    // view to glide on with.
    ASSERT_TRUE(sendInput(*m_window,
                          {"at 200,150", "mousedown 3", "at 230,150", "sleep 0.4", "mouseup 3"}));
    // That the view doesn't glide means something only once the drag has ended and has moved the
    // view.
    ASSERT_TRUE(
        waitFor([&] { return !navigator.IsDragged() && !navigator.GetView().LooksLike(before); }));
    EXPECT_FALSE(navigator.IsTimedMove());
}

TEST_F(LitOGLWndTest, a_tool_that_has_begun_can_be_undone_in_a_fresh_document) {
    CLitCommands commands(m_window.get(), [this](int command, CLitUICommand* state) {
        return m_window->OnCmdMsg(command, state);
    });
    EXPECT_FALSE(commands.Run(COMMAND_UNDO));
    // The history is still empty, so the query alone makes undo available, and undoing ends it.
    m_core->GetQueryManager()->PushQuery(LitMake<CLitQuery>());
    EXPECT_TRUE(commands.Run(COMMAND_UNDO));
    EXPECT_FALSE(m_core->GetQueryManager()->HasActiveQuery());
}
