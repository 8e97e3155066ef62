/*
 * Gives tests a document with a real OpenGL window on the screen. The window turns Qt's expose,
 * resize, mouse and wheel events into calls of its viewport, and the fixture connects window,
 * viewport and viewport manager in SetUp and takes them apart in TearDown. SetUp leaves the window
 * hidden: a test calls Show, which places the camera and waits for the first painting, before it
 * reads pixels. Window and fixture both hold a reference to the one viewport.
 */
#pragma once

#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "tests/engine/scene/ActorFixture.h"
#include "tests/support/RealInput.h"

#include <QExposeEvent>
#include <QMouseEvent>
#include <QResizeEvent>
#include <QScreen>
#include <QWindow>

/// What a window does for its viewport.
class ViewportWindow : public QWindow {
public:
    ViewportWindow() { setSurfaceType(QSurface::OpenGLSurface); }

    LitRef<CLitViewport> m_viewport;

protected:
    void exposeEvent(QExposeEvent*) override {
        // Qt sends this event also when a window gets hidden, hence the question whether it is
        // exposed.
        if (isExposed() && m_viewport) m_viewport->OnPaint();
    }
    void resizeEvent(QResizeEvent* event) override {
        if (m_viewport) m_viewport->OnSize(event->size().width(), event->size().height());
    }
    bool event(QEvent* event) override {
        // QWindow::event is what calls exposeEvent and resizeEvent, so whatever is not handled
        // below has to go on to it.
        if (!m_viewport) return QWindow::event(event);
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseMove: {
            const auto& mouse = *static_cast<QMouseEvent*>(event);
            const LitMouse what{mouse.position().toPoint(), mouse.buttons(), mouse.modifiers()};
            if (event->type() == QEvent::MouseMove)
                m_viewport->OnMouseMove(what);
            else
                OnButton(mouse.button(), event->type() == QEvent::MouseButtonPress, what);
            return true;
        }
        case QEvent::Wheel: {
            const auto& wheel = *static_cast<QWheelEvent*>(event);
            m_viewport->OnMouseWheel(
                {wheel.position().toPoint(), wheel.buttons(), wheel.modifiers()},
                wheel.angleDelta().y());
            return true;
        }
        default:
            return QWindow::event(event);
        }
    }

private:
    // Buttons other than these three reach no handler of the viewport, though event() still
    // reports them as handled.
    void OnButton(Qt::MouseButton button, bool down, const LitMouse& mouse) {
        if (button == Qt::LeftButton)
            down ? m_viewport->OnLButtonDown(mouse) : m_viewport->OnLButtonUp(mouse);
        else if (button == Qt::MiddleButton)
            down ? m_viewport->OnMButtonDown(mouse) : m_viewport->OnMButtonUp(mouse);
        else if (button == Qt::RightButton)
            down ? m_viewport->OnRButtonDown(mouse) : m_viewport->OnRButtonUp(mouse);
    }
};

/// A document with a scene that a real window shows from the front: x to the right, y up.
class ViewportFixture : public ActorFixture {
protected:
    static constexpr int WIDTH = 200, HEIGHT = 100;

    // Documents that are opened would get a ground behind what is being looked at.
    ViewportFixture() { CLitVornicPreferences::GetInstance().SetViewportRenderGroundGrid(false); }
    // The preferences are one instance for the whole process, so the grid is switched on again for
    // whoever comes next.
    ~ViewportFixture() override {
        CLitVornicPreferences::GetInstance().SetViewportRenderGroundGrid(true);
    }

    void SetUp() override {
        ActorFixture::SetUp();
        m_viewport = LitMake<CLitViewport>();
        // It would cover a third of so small a view.
        m_viewport->GetRenderer().m_switches.m_bCompassAllowed = false;
        m_window.m_viewport = m_viewport;
        m_window.setFlags(Qt::FramelessWindowHint);
        m_window.setGeometry(40, 40, WIDTH, HEIGHT);
        m_viewport->SetRenderWindow(&m_window);
        ASSERT_TRUE(GetManager().AddViewport(m_viewport.get()));
        // OpenGL can be asked about itself just while a context is current on this thread, so this
        // has to stay in scope until LogOpenGLInfo has run.
        const LitCurrentRC current(m_viewport->GetRenderContext());
        ASSERT_TRUE(current);
        CLitPreferences::GetInstance().SetHardwareSupportOGL(true); // as the player finds it
        GetScene().LogOpenGLInfo();
    }
    void TearDown() override {
        m_viewport->OnDestroy();
        // Events that arrive while the window is being destroyed must not reach a viewport that
        // has had its OnDestroy, so the reference goes before destroy().
        m_window.m_viewport = nullptr;
        m_window.destroy();
    }

    void Show() {
        LookFromFront();
        m_window.show();
        ASSERT_TRUE(waitFor([&] { return m_viewport->WasPainted(); }));
    }
    /// Without perspective: two units high, with the origin in the middle.
    void LookFromFront() {
        CLitCamera& camera = *m_viewport->GetCamera();
        camera.SetPerspectiveMode(false);
        camera.SetFrame(At(0, 0, 10));
        // Two units on 100 pixels make 50 pixels a unit: the origin is at pixel (100, 50), and x =
        // 1 is at pixel column 150.
        camera.SetOrthoSizeAndApply(2, 1, 20);
        camera.SetTargetPosition({0, 0, 0});
    }

    /// Red, and lit from the front.
    static sglRef<sglTriangleSet> MakeLitTriangle(float z = 0) {
        const auto triangle = MakeTriangle(z);
        triangle->setNormals(SGL_OVERALL, MakeArray<sglVec3f>({{0, 0, 1}}));
        return triangle;
    }

    CLitViewportManager& GetManager() { return *m_core->GetViewportManager(); }
    /// As it is on the screen.
    QColor GetPixel(int x, int y) {
        // Reads the screen and not the window's buffer, so another window on top would be seen as
        // well.
        const QPoint place = m_window.mapToGlobal(QPoint(x, y));
        return m_window.screen()
            ->grabWindow(0, place.x(), place.y(), 1, 1)
            .toImage()
            .pixelColor(0, 0);
    }

    // Leaves room for shading: red 200 with green 90 passes, red 200 with green 100 does not.
    // Grey, white and black fail, and blue is not looked at.
    bool IsRed(int x, int y) {
        const QColor color = GetPixel(x, y);
        return color.red() > 2 * color.green();
    }

    ViewportWindow m_window;
    LitRef<CLitViewport> m_viewport;
};
