#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "gui/controls/dialogs/LitFileDialog.h"

/// Save Image As: asks for the name, and lets the user set the image's anti-aliasing and make it
/// finer. It begins with the type of the last image.
class CLitDlgSaveImage : public CLitFileDialog, public CLitVornicHandler {
public:
    CLitDlgSaveImage(const QString& proposedPath, QWidget* owner);

    bool DoModal() override;
    /// LitImageRequest::m_nScale. Like the name, it is chosen for one image.
    int GetScale() const { return m_nScale; }

protected:
    void OnInitDialog(QFileDialog& dialog) override;
    bool OnFileNameOK() override;

private:
    int m_nScale = 1;
};
