// A document of 10,000 parts in the player's window: its first whole picture, the memory up to
// there, and how smoothly it turns under the mouse, also when everything is selected.

#include "benchmarks/engine/GeneratedParts.h"
#include "benchmarks/engine/GzipFloor.h"
#include "benchmarks/engine/PlainDraw.h"
#include "benchmarks/Products/OpenPlayer.h"
#include "benchmarks/support/Bench.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/gl/LitRC.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"
#include "platform/Xml.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "sgl/nodes/sglGroup.h"
#include "sgl/state/sglMaterial.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPoint>
#include <QProcess>
#include <QWindow>

#include <memory>

namespace {

using bench::OpenPlayer;

const bench::Benchmark s_first("view.first", 2, [] {
    OpenPlayer& player = OpenPlayer::GetInstance();
    const LitCurrentRC current(player.GetViewport().GetRenderContext());
    const auto plain = std::make_shared<bench::PlainDraw>(
        *bench::makeParts(OpenPlayer::PARTS, bench::MeshForm::Triangles));
    const auto material = sglMake<sglMaterial>();
    return bench::Comparison{[&player] { player.Open(); },
                             [&player, plain, material] {
                                 bench::inflateFile(player.GetGeometry());
                                 platform::XmlDocument document;
                                 bench::require(bool(document.load(player.GetDocument())),
                                                "the XML can't be parsed");
                                 plain->Draw(player.GetViewport(), *material);
                             }};
});

/// How far the peak grows, against the vertices and indices alone.
const bench::Figure s_memory("view.memory", 3, [] {
    OpenPlayer& player = OpenPlayer::GetInstance();
    return player.GetGrowth() / player.GetArraySize();
});

/// The time between two pictures while a real mouse turns the parts, against what the preferences
/// allow.
double MeasureDrag() {
    OpenPlayer& player = OpenPlayer::GetInstance();
    const CLitViewport& viewport = player.GetViewport();
    CLitNavigator& navigator = *viewport.GetNavigator();
    const CLitNavigator::View view = navigator.GetView();
    const QWindow& window = *viewport.GetWindow();
    const QPoint middle = window.mapToGlobal(QPoint(window.width() / 2, window.height() / 2));
    QStringList input{"mousemove", QString::number(middle.x()), QString::number(middle.y()),
                      "mousedown", "3"};
    for (int step = 0; step < 400; ++step)
        input << "mousemove_relative"
              << "--" << (step / 50 % 2 ? "-3" : "3") << "1"
              << "sleep"
              << "0.01";
    input << "mouseup"
          << "3";

    // A picture that was opened just now is still being smoothed.
    QCoreApplication::processEvents();
    player.Finish();
    QProcess mouse;
    mouse.start("xdotool", input);
    QElapsedTimer time;
    int first = 0, last = 0;
    qint64 elapsed = 0;
    while (mouse.state() != QProcess::NotRunning) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        // The picture of the parts at rest comes afterwards.
        if (viewport.GetFrameCount() == last || !navigator.IsDragged()) continue;
        last = viewport.GetFrameCount();
        // The first pictures find out how much there is time for.
        if (!time.isValid() && mouse.state() == QProcess::Running) {
            time.start();
            first = last;
        }
        elapsed = time.elapsed();
    }
    bench::require(time.isValid() && last > first + 1, "the parts don't turn");
    // Other benchmarks measure what they see.
    navigator.SetView(view);
    player.Redraw();
    const double allowed = 1000.0 / CLitPreferences::GetInstance().GetCameraFpsMin();
    return double(elapsed) / (last - first) / allowed;
}

const bench::Figure s_drag("view.drag", 1.2, [] { return MeasureDrag(); });

const bench::Figure s_selectionDrag("selection.drag", 1.2, [] {
    OpenPlayer& player = OpenPlayer::GetInstance();
    CLitKSelectionManager& selections = *player.GetFrame().GetVornic()->GetSelectionManager();
    selections.SelectAll();
    player.Finish();
    const double result = MeasureDrag();
    selections.Select(nullptr);
    player.Finish();
    return result;
});

} // namespace
