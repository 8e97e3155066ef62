#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "gui/controls/dialogs/LitFileDialog.h"

#include <cstdint>

/// Save As: asks for the name, and lets the user set the document's options of saving.
class CLitDlgSave : public CLitFileDialog, public CLitVornicHandler {
public:
    explicit CLitDlgSave(platform::FilePrompt prompt);

    /// For the first three types of file.
    bool CanApplyOptions() const override;

    /// What is saved, where it isn't the 3D document itself.
    /// @{
    bool m_bHtml = false;
    bool m_bDrawing = false;
    /// The drawing is shown by the viewer of drawings.
    bool m_bDrawingViewer = false;
    /// @}

protected:
    void OnInitDialog(QFileDialog& dialog) override;
    void OnTypeChange() override;
    /// Asks about the files that a document replaces beside it.
    bool OnFileNameOK() override;

private:
    std::uint32_t GetPageSet() const;
};
