#pragma once

#include "gui/controls/dialogs/LitDialog.h"

/// Asks for one text. The caller sets the members first, and reads the value when DoModal returns
/// LIT_ID_OK.
class CLitDlgInput : public CLitDialog {
public:
    enum Control { ID_EDIT = 12021, ID_PROMPT = 12022 };

    explicit CLitDlgInput(QWidget* parent = nullptr);

    void SetMultiLine(bool on = true) { m_bMultiLine = on; }

    QString m_strPrompt;
    /// Lines that come with CR LF go back with it.
    QString m_strValue;
    /// Empty keeps the usual caption.
    QString m_strTitle;
    bool m_bPassword = false;
    /// The value can be read and copied, but not confirmed.
    bool m_bReadOnly = false;

protected:
    void OnInitDialog() override;
    bool DoDataExchange(bool save) override;

private:
    QWidget* CreateEdit();

    bool m_bMultiLine = false;
};
