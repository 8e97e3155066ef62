#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "gui/controls/dialogs/LitFileDialog.h"

/// Save As: asks for the name, and lets the user set the document's options of saving.
class CLitDlgSave : public CLitFileDialog, public CLitVornicHandler {
public:
    explicit CLitDlgSave(platform::FilePrompt prompt);

    /// For the first three types of file.
    bool CanApplyOptions() const override;

protected:
    void OnInitDialog(QFileDialog& dialog) override;
    void OnTypeChange() override;
    /// Asks about the files that a document replaces beside it.
    bool OnFileNameOK() override;
};
