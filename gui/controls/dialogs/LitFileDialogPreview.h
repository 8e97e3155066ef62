#pragma once

#include "gui/controls/dialogs/LitFileDialog.h"

class QLabel;

/// A file dialog that shows a small picture of the selected document or image beside the files.
class CLitFileDialogPreview : public CLitFileDialog {
public:
    enum PreviewControl { ID_PICTURE = 13500, ID_PREVIEW = 13501 };

    using CLitFileDialog::CLitFileDialog;

protected:
    void OnInitDialog(QFileDialog& dialog) override;
    /// At the opening, and when a file is selected or typed, or none any more.
    virtual void OnFileNameChange();
    /// Empty for none.
    const QString& GetSelectedPath() const { return m_strSelected; }

private:
    void Select(const QString& path);
    void UpdatePreview();

    QString m_strSelected;
    QLabel* m_pPicture = nullptr; // of the open dialog
    bool m_bPreview = true;
};
