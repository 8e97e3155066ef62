/*
 * Runs a process on a worker thread while a modal dialog shows how far it is. The worker doesn't
 * touch the dialog: it speaks to a Reporter, which posts each call to the dialog's event loop.
 * SetProcess comes before DoModal, since OnInitDialog builds the controls and starts the worker at
 * once. The end of the worker arrives as OnWorkerEnded, which joins the thread and closes the
 * dialog. After a cancel a timer may close it earlier, and the destructor then lets the worker go
 * on alone.
 */
#include "gui/controls/transfers/LitDlgProcessThread.h"

#include "gui/controls/transfers/LitCopyAnimation.h"
#include "platform/Texts.h"

#include <QFormLayout>
#include <QLabel>
#include <QProgressBar>
#include <QTimer>
#include <QVBoxLayout>

#include <cassert>
#include <mutex>
#include <system_error>

namespace {

constexpr int PROGRESS_DIALOG = 12030;
constexpr int TEXT_ABORTING = 10051;
constexpr int CANCEL_PATIENCE_MS = 2000;
constexpr int PROGRESS_WIDTH_IN_CHARACTERS = 72;

} // namespace

/// What the worker knows of the dialog, which it may outlive: everything is posted.
class CLitDlgProcessThread::Reporter : public CLitProgressHandler {
public:
    using Dialog = CLitDlgProcessThread;

    explicit Reporter(Dialog* dialog) : m_pDialog(dialog) {}

    // Once this returns, nothing more is posted, since Post takes the same lock. Calls already
    // queued are discarded with the dialog that was to receive them.
    void Detach() {
        const std::lock_guard lock(m_mutex);
        m_pDialog = nullptr;
    }
    void ReportEnd(bool failed) {
        // Uses Post and not Show: the end must get through even while the dialog is cancelling, or
        // it would wait for the timer.
        Post([failed](Dialog& dialog) { dialog.OnWorkerEnded(failed); });
    }

    void SetRange(int low, int high) override {
        Show([=](Dialog& dialog) { dialog.findChild<QProgressBar*>()->setRange(low, high); });
    }
    void SetPos(int position) override {
        Show([=](Dialog& dialog) { dialog.findChild<QProgressBar*>()->setValue(position); });
    }
    void OpenAnimation() override {
        Show([](Dialog& dialog) { dialog.m_pAnimation->Open(); });
    }
    void PlayAnimation() override {
        Show([](Dialog& dialog) { dialog.m_pAnimation->Play(); });
    }
    void SetTitle(const QString& text) override {
        Show([text](Dialog& dialog) { dialog.setWindowTitle(text); });
    }
    void SetLine1(const QString& text) override { ShowText(LINE_1, text); }
    void SetLine2(const QString& text) override { ShowText(LINE_2, text); }
    void SetTimeLeft(const QString& text) override { ShowText(TIME_LEFT, text); }
    void SetRate(const QString& text) override { ShowText(RATE, text); }
    void SetRow3Label(const QString& text) override { ShowText(ROW_3_LABEL, text); }
    void SetRow3Value(const QString& text) override { ShowText(ROW_3_VALUE, text); }

private:
    using Action = std::function<void(Dialog&)>;

    void Post(const Action& action) {
        const std::lock_guard lock(m_mutex);
        if (Dialog* const dialog = m_pDialog)
            QMetaObject::invokeMethod(
                dialog, [dialog, action] { action(*dialog); }, Qt::QueuedConnection);
    }
    void Show(const Action& action) {
        Post([action](Dialog& dialog) {
            // Tested when the call arrives, not when it is posted. Progress that comes in after a
            // cancel would otherwise overwrite the text about aborting.
            if (dialog.HasControls() && !dialog.m_bCancelling) action(dialog);
        });
    }
    void ShowText(Control control, const QString& text) {
        Show([=](Dialog& dialog) { dialog.SetControlText(control, text); });
    }

    // Keeps the dialog from going while something is posted to it.
    std::mutex m_mutex;
    Dialog* m_pDialog;
};

CLitDlgProcessThread::CLitDlgProcessThread(QWidget* parent)
    : CLitDialog(PROGRESS_DIALOG, parent), m_reporter(LitMake<Reporter>(this)) {}

CLitDlgProcessThread::~CLitDlgProcessThread() {
    m_reporter->Detach();
    // Not joinable means never started or already joined. Otherwise the thread must be detached,
    // because destroying a joinable std::thread ends the program.
    if (!m_worker.joinable()) return;
    if (m_process) m_process->Cancel();
    m_worker.detach();
}

void CLitDlgProcessThread::SetProcess(const LitRef<CLitProcessHandler>& process) {
    assert(!m_worker.joinable());
    // The former process must no longer report to this dialog.
    if (m_process) m_process->SetProgressHandler({});
    m_process = process;
    if (m_process) m_process->SetProgressHandler(m_reporter);
}

void CLitDlgProcessThread::OnInitDialog() {
    // The controls come first: reports are dropped without them, and OnWorkerEnded uses the
    // animation.
    CreateControls();
    StartWorker();
}

void CLitDlgProcessThread::CreateControls() {
    const auto numbered = [](auto* widget, Control control) {
        // SetControlText finds a label by this name, such as "12026" for LINE_1.
        widget->setObjectName(QString::number(control));
        return widget;
    };
    const auto label = [&](Control control) {
        QLabel* const text = numbered(new QLabel, control);
        // Names of files and texts from servers may hold characters that a label would otherwise
        // take for markup.
        text->setTextFormat(Qt::PlainText);
        return text;
    };
    auto* const figures = new QFormLayout;
    figures->addRow(GetText(TIME_LEFT), label(TIME_LEFT));
    figures->addRow(GetText(RATE), label(RATE));
    // The label of this row is a control too, because the process sets its wording.
    figures->addRow(label(ROW_3_LABEL), label(ROW_3_VALUE));

    QProgressBar* const bar = numbered(new QProgressBar, PROGRESS);
    bar->setTextVisible(false);
    bar->setValue(0);
    bar->setFixedWidth(fontMetrics().averageCharWidth() * PROGRESS_WIDTH_IN_CHARACTERS);

    auto* const layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(m_pAnimation = numbered(new CLitCopyAnimation, ANIMATION));
    layout->addWidget(label(LINE_1));
    layout->addWidget(label(LINE_2));
    layout->addWidget(bar);
    layout->addLayout(figures);
    layout->addWidget(m_pButtons = CreateButtons(QDialogButtonBox::Cancel));
}

void CLitDlgProcessThread::SetControlText(Control control, const QString& text) {
    // The bar has a fixed width, so a long text is shortened to it and doesn't widen the dialog.
    // Cutting in the middle keeps the start and the end of a path.
    const int room = findChild<QProgressBar*>()->width();
    findChild<QLabel*>(QString::number(control))
        ->setText(fontMetrics().elidedText(text, Qt::ElideMiddle, room));
}

void CLitDlgProcessThread::StartWorker() {
    try {
        // Captures its own references and not this, as the worker may outlive the dialog.
        m_worker = std::thread([process = m_process, reporter = m_reporter] {
            const LitProcessResult result = process ? process->Run() : LitProcessResult::DONE;
            reporter->ReportEnd(result != LitProcessResult::DONE &&
                                result != LitProcessResult::UP_TO_DATE);
        });
    } catch (const std::system_error&) {
        // No thread could be started. The failure is posted like any other end, so the dialog
        // closes from its event loop.
        m_reporter->ReportEnd(true);
    }
}

void CLitDlgProcessThread::OnWorkerEnded(bool failed) {
    // Not joinable when the thread couldn't be started. The wait is short, as the report is the
    // worker's last step. It must precede SetProcess, which asserts that no worker is left.
    if (m_worker.joinable()) m_worker.join();
    m_pAnimation->Stop();
    // Read before the process is released below. A process that finished in spite of the cancel
    // still counts as rejected.
    const bool cancelled = m_process && m_process->IsCancelled();
    SetProcess({});
    done(failed || cancelled ? Rejected : Accepted);
}

void CLitDlgProcessThread::OnCancel() {
    if (std::exchange(m_bCancelling, true)) return;
    if (m_process) m_process->Cancel();
    m_pButtons->setEnabled(false);
    // Set directly, because Show drops texts once m_bCancelling is true.
    SetControlText(LINE_1, platform::text(TEXT_ABORTING));
    // If the worker ends sooner, OnWorkerEnded closes the dialog first. With this as context, the
    // timer does nothing once the dialog is gone.
    QTimer::singleShot(CANCEL_PATIENCE_MS, this, [this] { done(Rejected); });
}
