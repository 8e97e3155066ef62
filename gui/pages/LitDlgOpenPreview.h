#pragma once

#include "gui/controls/dialogs/LitFileDialogPreview.h"

/// File > Open: beside the preview, the Project page says how much of the selected document will be
/// loaded. That waits in CLitProjectSet::Pending for the document to be opened.
class CLitDlgOpenPreview : public CLitFileDialogPreview {
public:
    explicit CLitDlgOpenPreview(platform::FilePrompt prompt);

    bool DoModal() override;
    /// For documents.
    bool CanApplyOptions() const override;

protected:
    void OnInitDialog(QFileDialog& dialog) override;
    void OnFileNameChange() override;
    void OnTypeChange() override;
};
