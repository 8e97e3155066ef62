// From starting the player until its window shows the sample.

#include "benchmarks/support/Bench.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QPixmap>
#include <QProcess>
#include <QScreen>
#include <QTemporaryDir>
#include <QThread>

#include <memory>

namespace {

/// A program with settings of its own, whose window shows something dark blue in the middle of the
/// screen: the sample's motor, or the triangle.
class Program {
public:
    Program() {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", m_home.path());
        m_process.setProcessEnvironment(environment);
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    }
    ~Program() { Stop(); }

    void Start(const QString& name, const QStringList& arguments) {
        const QString folder = QCoreApplication::applicationDirPath() + '/';
        QStringList paths;
        for (const QString& argument : arguments)
            paths << folder + argument;
        m_process.start(folder + name, paths);
        while (!IsSeen()) {
            if (m_process.state() == QProcess::NotRunning) qFatal("%s ended", qPrintable(name));
            QThread::msleep(1);
            QCoreApplication::processEvents();
        }
    }
    void Stop() {
        m_process.kill();
        m_process.waitForFinished();
        while (IsSeen())
            QThread::msleep(10);
    }

private:
    static bool IsSeen() {
        // Without the lists at the left and the bottom, and without a window's title.
        QScreen& screen = *QGuiApplication::primaryScreen();
        const QSize size = screen.size() / 2;
        const QImage image =
            screen
                .grabWindow(0, size.width() * 2 / 3, size.height() / 2, size.width(), size.height())
                .toImage();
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
