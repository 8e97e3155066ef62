#pragma once

#include "engine/storage/io/LitProjectSet.h"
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

private:
    /// What the user has chosen for documents that have no options of their own, and the file whose
    /// options are shown.
    const LitRef<CLitProjectSet> m_chosen = LitMake<CLitProjectSet>();
    QString m_strShownFile;
};
