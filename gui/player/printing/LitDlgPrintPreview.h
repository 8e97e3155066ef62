#pragma once

#include "gui/controls/dialogs/LitDialog.h"

class CLitPrinter;

/// The current page on a sheet of the chosen paper, as large as fits.
class CLitPrintPreviewCtrl : public QWidget {
public:
    explicit CLitPrintPreviewCtrl(CLitPrinter& printer, QWidget* parent = nullptr);

    /// Takes the paper that is chosen now.
    void FitToPaper();
    /// Where the sheet lies in the window.
    QRectF GetPaperRect() const;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    CLitPrinter& m_printer;
    QSizeF m_paper;
    /// Between the margins.
    QRectF m_page;
};

/// Shows what would be printed, and leads on to the paper's set-up and to printing.
class CLitDlgPrintPreview : public CLitDialog {
public:
    enum Control { ID_PREVIEW = 100, ID_FIT = 12054, ID_PRINT = 12055, ID_SETUP = 12056 };

    CLitDlgPrintPreview(CLitPrinter& printer, QWidget* parent);

    /// The user has left it in order to print.
    bool WantsToPrint() const { return m_bPrint; }

protected:
    void OnInitDialog() override;

private:
    CLitPrinter& m_printer;
    bool m_bPrint = false;
};
