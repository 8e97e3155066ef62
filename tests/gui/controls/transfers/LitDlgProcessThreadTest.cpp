/*
 * Runs a process inside the modal progress dialog and checks the dialog's answer for each way it
 * can end. The process reports, blocks on a semaphore and reports again, so the test decides when
 * it may finish: a permit given beforehand lets it run through, a withheld one makes it hang.
 */
#include "gui/controls/transfers/LitDlgProcessThread.h"

#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"

#include <QLabel>
#include <QSemaphore>

#include <gtest/gtest.h>

namespace {

/// Reports, waits until it may go on, and reports again.
struct HeldProcess : CLitProcessHandler {
    LitProcessResult Run() override {
        Report("Retrieving the file");
        m_release.acquire();
        // In the hanging case this comes after the dialog has returned, so m_progress must still
        // take calls then.
        Report("too late");
        m_bEnded = true;
        return m_eResult;
    }
    void Report(const QString& line) {
        m_progress->OpenAnimation();
        m_progress->PlayAnimation();
        m_progress->SetPos(40);
        m_progress->SetLine2(QString(200, u'a') + ".vrk from host");
        m_progress->SetTimeLeft("1 min 1 sec (512.0 KB of 1.00 MB copied)");
        m_progress->SetRate("524 KB/Sec");
        m_progress->SetRow3Label("Now:");
        m_progress->SetRow3Value("500 Kb / s");
        // Set last because the cancel test waits for this text before it examines the layout, when
        // the other rows should be filled.
        m_progress->SetLine1(line);
    }

    LitProcessResult m_eResult = LitProcessResult::DONE;
    QSemaphore m_release;
    // Atomic because Run sets it on the worker while the test polls it.
    std::atomic<bool> m_bEnded = false;
};

int RunInDialog(const LitRef<CLitProcessHandler>& process) {
    CLitDlgProcessThread dialog;
    dialog.SetProcess(process);
    return dialog.DoModal();
}

} // namespace

TEST(LitDlgProcessThreadTest, EndsAsItsProcessDoes) {
    using enum LitProcessResult;
    // Without a process there is nothing to wait for, and the dialog ends as if it had succeeded.
    EXPECT_EQ(RunInDialog({}), LIT_ID_OK);
    for (const LitProcessResult result : {DONE, UP_TO_DATE, NETWORK_ERROR}) {
        const auto process = LitMake<HeldProcess>();
        process->m_eResult = result;
        process->m_release.release();
        EXPECT_EQ(RunInDialog(process), result == NETWORK_ERROR ? LIT_ID_CANCEL : LIT_ID_OK);
    }
}

TEST(LitDlgProcessThreadTest, CancelClosesItEvenUnderAWorkerThatHangs) {
    for (const bool hangs : {false, true}) {
        const auto process = LitMake<HeldProcess>();
        int result = 0;
        const auto cancel = [&](QWidget& dialog) {
            const QLabel& line = *FindControl<QLabel>(dialog, CLitDlgProcessThread::LINE_1);
            EXPECT_TRUE(waitFor([&] { return line.text() == "Retrieving the file"; }));
            runEvents();
            EXPECT_EQ(findLayoutFaults(dialog).join(u'\n').toStdString(), "");
            savePicture(dialog, "Progress");
            pressKeys("Escape");
            EXPECT_TRUE(waitFor([&] { return process->IsCancelled(); }));
            if (!hangs) process->m_release.release();
            waitFor([&] { return !dialog.isVisible(); });
            EXPECT_EQ(line.text(), "Aborting transfer");
        };
        EXPECT_TRUE(useModalDialog([&] { result = RunInDialog(process); }, cancel));
        EXPECT_EQ(result, LIT_ID_CANCEL);
        // Frees the worker that still hangs; in the other round the extra permit is simply left
        // over.
        process->m_release.release();
        EXPECT_TRUE(waitFor([&] { return process->m_bEnded.load(); }));
    }
}
