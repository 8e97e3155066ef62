#include "Fennix/services/LitProgressBar.h"
#include "Fennix/services/LitDialogHelper.h"
#include "platform/Registry.h"
#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLabel>
#include <QMainWindow>
#include <QProgressBar>
#include <QStatusBar>

namespace {

/// Time goes on when the test says so.
class Progress : public CLitProgressBar {
public:
    explicit Progress(QWidget* parent = nullptr) : CLitProgressBar(parent) {
        AddRef();
        now = CLitProgressBar::GetTime() + 10000;
    }
    std::int64_t GetTime() const override { return now; }
    bool after(int milliseconds, double value, bool isForced = false) {
        now += milliseconds;
        return SetPos(value, isForced);
    }
    std::int64_t now;
};

struct Sink : CLitIProgressSink {
    Sink() { AddRef(); }
    void SetRange(std::int32_t, std::int32_t maximum) override {
        log += QString("0..%1 ").arg(maximum);
    }
    void SetPos(std::int32_t pos) override { log += QString::number(pos) + ' '; }
    void SetMessage(const QString& text) override { log += '"' + text + "\" "; }
    std::string take() { return std::exchange(log, QString()).trimmed().toStdString(); }
    QString log;
};

TEST(ProgressBarTest, ShowsWhatMakesADifference) {
    Progress progress;
    Sink sink;
    progress.SetSink(&sink);

    EXPECT_FALSE(progress.BeginStep(100));
    EXPECT_EQ(sink.take(), "0..4096 0 \"Process...\"");
    progress.after(0, 50);
    EXPECT_EQ(sink.take(), "") << "too soon";
    progress.after(250, 50);
    EXPECT_EQ(sink.take(), "2048");
    progress.after(250, 50.5);
    EXPECT_EQ(sink.take(), "") << "too little";
    progress.after(250, 150);
    EXPECT_EQ(sink.take(), "4096");
    progress.EndStep();
    EXPECT_EQ(sink.take(), "0 \"\"");

    progress.BeginStep(100, "Saving");
    sink.take();
    progress.after(0, 100);
    EXPECT_EQ(sink.take(), "") << "from nothing to everything";
    progress.after(0, 100, true);
    EXPECT_EQ(sink.take(), "4096");
}

TEST(ProgressBarTest, AnExclusiveStepHidesThoseInside) {
    Progress progress;
    Sink sink;
    progress.SetSink(&sink);
    progress.BeginStep(2, "Outer", true);
    sink.take();
    EXPECT_TRUE(progress.BeginStep(0, "Empty"));
    progress.BeginStep(10, "Inner");
    progress.after(300, 5);
    progress.EndStep();
    progress.EndStep();
    EXPECT_EQ(sink.take(), "");
    progress.now += 300;
    progress.Advance(1);
    EXPECT_EQ(sink.take(), "2048");
}

TEST(ProgressBarTest, WithoutAWindowAnotherProgramWatchesAndCancels) {
    const platform::RegistryKey key = platform::RegistryKey::currentUser().subkey(
        "Software\\Quillon Merquel\\KavroVornic\\Preferences");
    key.removeValue("ProgressBarCancel");
    Progress progress;
    progress.BeginStep(4, "Publishing");
    EXPECT_EQ(key.text("ProgressBarMessage").value_or("-").toStdString(), "Publishing");
    EXPECT_FALSE(progress.after(300, 1));
    EXPECT_EQ(key.text("ProgressBarPos").value_or("-").toStdString(), "0.25");
    key.setValue("ProgressBarCancel", 1u);
    EXPECT_TRUE(progress.after(300, 2));
    key.removeValue("ProgressBarCancel");
}

class ProgressWindowTest : public ::testing::Test {
protected:
    struct Window : QMainWindow {
        void keyPressEvent(QKeyEvent* event) override { keys += event->text(); }
        QString keys;
    };

    ProgressWindowTest() {
        window.resize(300, 100);
        window.statusBar();
        EXPECT_TRUE(showActive(window));
    }

    Window window;
};

TEST_F(ProgressWindowTest, EscapeCancelsAndNothingElseHappensMeanwhile) {
    Progress progress(window.statusBar());
    progress.SetMessageWindow(window.statusBar());
    progress.BeginStep(10, "Loading");
    EXPECT_EQ(window.statusBar()->currentMessage().toStdString(), "Loading");
    auto* bar = window.statusBar()->findChild<QProgressBar*>();
    ASSERT_TRUE(bar);

    EXPECT_FALSE(progress.after(2500, 3));
    EXPECT_TRUE(bar->isVisible());
    EXPECT_EQ(bar->value(), 1229);
    EXPECT_EQ(bar->x(), window.statusBar()->width() / 3);

    ASSERT_TRUE(sendInput(window, {"key a", "key Escape"}));
    bool isCancelled = false;
    QElapsedTimer timer;
    for (timer.start(); !isCancelled && timer.elapsed() < 10000;)
        isCancelled = progress.after(2500, 5, true);
    EXPECT_TRUE(isCancelled);
    EXPECT_EQ(window.keys.toStdString(), "");
    EXPECT_FALSE(CLitDialogHelper::IsInputBlocked());
    progress.EndStep();
    EXPECT_FALSE(window.statusBar()->findChild<QProgressBar*>());
}

TEST_F(ProgressWindowTest, ModalWorkBlocksUntilTheLastOneEnds) {
    CLitDialogHelper outer;
    EXPECT_EQ(outer.BeginModal(), &window);
    {
        CLitDialogHelper inner;
        inner.BeginModal();
    }
    EXPECT_TRUE(CLitDialogHelper::IsInputBlocked());
    EXPECT_FALSE(window.close());
    outer.EndModal();
    EXPECT_FALSE(CLitDialogHelper::IsInputBlocked());
}

} // namespace
