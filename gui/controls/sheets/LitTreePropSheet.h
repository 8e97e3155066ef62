#pragma once

#include "gui/controls/dialogs/LitDialog.h"
#include "gui/controls/sheets/LitTreePropSheetCtrl.h"

class QHBoxLayout;

/// A dialog of settings: a page control above OK, Cancel, Apply and Help.
class CLitTreePropSheet : public CLitDialog {
public:
    enum Control { ID_APPLY = 12023 };

    explicit CLitTreePropSheet(int titleId, QWidget* parent = nullptr);

    /// Before the dialog is shown. At first it has a plain one without pages.
    void SetPageCtrl(std::unique_ptr<CLitTreePropSheetCtrl> control);
    CLitTreePropSheetCtrl& GetPageCtrl() const { return *m_pPageCtrl; }

    virtual bool Apply() { return m_pPageCtrl->Apply(); }
    /// Help topic of the active page.
    std::uint32_t GetHelpId() const override;

protected:
    /// Adds buttons at the left end of the row.
    virtual void CreateExtraControls(QHBoxLayout& /*row*/) {}

    void OnInitDialog() override;
    void OnOK() override;

private:
    CLitTreePropSheetCtrl* m_pPageCtrl; // a child
};
