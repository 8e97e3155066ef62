#pragma once

#include "Fennix/net/LitProcessHandler.h"
#include "gui/controls/dialogs/LitDialog.h"

#include <thread>

class CLitCopyAnimation;

/// Runs a process on a worker thread and shows its progress. DoModal returns LIT_ID_OK when the
/// process has succeeded. After Cancel it waits two seconds at most: a worker that takes longer
/// goes on alone, and keeps the process alive.
class CLitDlgProcessThread : public CLitDialog {
public:
    enum Control {
        ANIMATION = 12025,
        LINE_1,
        LINE_2,
        PROGRESS,
        TIME_LEFT,
        RATE,
        ROW_3_VALUE,
        ROW_3_LABEL
    };

    explicit CLitDlgProcessThread(QWidget* parent = nullptr);
    ~CLitDlgProcessThread() override;

    /// Before DoModal; may be null.
    void SetProcess(const LitRef<CLitProcessHandler>& process);

protected:
    void OnInitDialog() override;
    void OnOK() override {}
    void OnCancel() override;

private:
    class Reporter;

    void CreateControls();
    void StartWorker();
    void OnWorkerEnded(bool failed);
    void SetControlText(Control control, const QString& text);

    const LitRef<Reporter> m_reporter;
    LitRef<CLitProcessHandler> m_process;
    std::thread m_worker;
    // Children.
    CLitCopyAnimation* m_pAnimation = nullptr;
    QDialogButtonBox* m_pButtons = nullptr;
    bool m_bCancelling = false;
};
