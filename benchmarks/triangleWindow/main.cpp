// The least that a program does to show something with OpenGL: a window with one triangle.

#include <QApplication>
#include <QOpenGLContext>
#include <QWindow>

#include <GL/gl.h>

namespace {

class TriangleWindow : public QWindow {
public:
    TriangleWindow() { setSurfaceType(OpenGLSurface); }

protected:
    void exposeEvent(QExposeEvent*) override {
        // The event also comes when the window gets hidden, and then there is nothing to draw on.
        if (!isExposed()) return;
        // The context is created at the first exposure and kept for later ones.
        if (!m_context.isValid()) m_context.create();
        m_context.makeCurrent(this);
        glViewport(0, 0, width(), height());
        glClear(GL_COLOR_BUFFER_BIT);
        glColor3f(0, 0.2f, 0.6f);
        glBegin(GL_TRIANGLES);
        // No matrix is set, so -1 to 1 spans the whole window: the base fills the lower edge and
        // the tip touches the middle of the upper one.
        glVertex2f(-1, -1);
        glVertex2f(1, -1);
        glVertex2f(0, 1);
        glEnd();
        m_context.swapBuffers(this);
    }

private:
    QOpenGLContext m_context;
};

} // namespace

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    TriangleWindow window;
    window.showMaximized();
    return QApplication::exec();
}
