// From starting the player until its window shows the finished picture of the sample.

#include "benchmarks/engine/GzipFloor.h"
#include "benchmarks/support/Bench.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QHash>
#include <QImage>
#include <QPixmap>
#include <QProcess>
#include <QScreen>
#include <QTemporaryDir>
#include <QThread>
#include <QWidget>

#include <memory>

namespace {

/// A program with settings of its own, whose window shows something dark blue in the middle of the
/// screen: the sample's motor, or the triangle. The first starts find out how the finished picture
/// looks, which then changes no more; the others end when it stands there.
class Program {
public:
    Program() {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", m_home.path());
        m_process.setProcessEnvironment(environment);
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        // What other benchmarks show would stand before it.
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible()) {
                window->hide();
                m_hidden << window;
            }
    }
    ~Program() {
        Stop();
        for (QWidget* window : m_hidden)
            window->show();
    }

    void Start(const QString& name, const QStringList& arguments) {
        const QString folder = QCoreApplication::applicationDirPath() + '/';
        QStringList paths;
        for (const QString& argument : arguments)
            paths << folder + argument;
        m_process.start(folder + name, paths);
        constexpr int REST = 2000;
        QImage& finished = m_finished[name];
        QImage picture;
        QElapsedTimer unchanged;
        for (;;) {
            const QImage now = Grab();
            if (AreAlike(now, finished)) return;
            if (now != picture || !IsSeen(now)) {
                picture = now;
                unchanged.start();
            } else if (unchanged.elapsed() > REST) {
                finished = now;
                return;
            }
            bench::require(m_process.state() != QProcess::NotRunning, "a program ended");
            QThread::msleep(1);
            QCoreApplication::processEvents();
        }
    }
    void Stop() {
        m_process.kill();
        m_process.waitForFinished();
        while (IsSeen(Grab()))
            QThread::msleep(10);
    }

private:
    static QImage Grab() {
        // Where each program has its 3D view: without bars and lists, whose pictures come later.
        QScreen& screen = *QGuiApplication::primaryScreen();
        const QSize size = screen.size() / 2;
        return screen
            .grabWindow(0, size.width() * 2 / 3, size.height() * 5 / 8, size.width(),
                        size.height() * 9 / 16)
            .toImage();
    }
    /// Drawn again, the same picture may differ in a pixel or two.
    static bool AreAlike(const QImage& a, const QImage& b) {
        if (a.size() != b.size()) return false;
        int different = 0;
        for (int y = 0; y < a.height(); ++y)
            for (int x = 0; x < a.width(); ++x)
                different += a.pixel(x, y) != b.pixel(x, y);
        return different < a.width() * a.height() / 1000;
    }
    static bool IsSeen(const QImage& image) {
        int blue = 0, all = 0;
        for (int y = 0; y < image.height(); y += 8)
            for (int x = 0; x < image.width(); x += 8) {
                const QColor color = image.pixelColor(x, y);
                blue += color.blue() > 50 && color.blue() > 2 * color.red();
                ++all;
            }
        return blue > all / 100;
    }

    QTemporaryDir m_home;
    QProcess m_process;
    QList<QWidget*> m_hidden;
    QHash<QString, QImage> m_finished;
};

const bench::Benchmark s_start("player.start", 2, [] {
    const auto program = std::make_shared<Program>();
    return bench::Comparison{.work = [=] { program->Start("KavroPlayer", {"sample.vrk"}); },
                             .floor = [=] { program->Start("triangleWindow", {}); },
                             .prepare = [=] { program->Stop(); }};
});

/// The same player in a window of a program in C.
const bench::Benchmark s_controlStart("control.start", 1.2, [] {
    const auto program = std::make_shared<Program>();
    return bench::Comparison{
        .work =
            [=] {
                program->Start("hostWindow", {"libKavroPlayerControl.so", "sample.vrk"});
            },
        .floor = [=] { program->Start("KavroPlayer", {"sample.vrk"}); },
        .prepare = [=] { program->Stop(); }};
});

} // namespace
