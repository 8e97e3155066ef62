/*
 * Shows the document, page and target of a print job in a form and tells the caller, through
 * MayContinue, whether to go on.
 */
#include "gui/player/printing/LitDlgPrinting.h"

#include "gui/controls/inputs/LitStatic.h"
#include "platform/Profile.h"
#include "platform/Texts.h"

#include <QFormLayout>
#include <QPrinter>

namespace {

constexpr int PRINTING_DIALOG = 30722, PRINTING_HEADING = 200;
constexpr int TEXT_PAGE_NUMBER = 61507, TEXT_PRINT_TO_FILE = 61512;
constexpr int PRINTING_LEAST_WIDTH = 320;

} // namespace

CLitDlgPrinting::CLitDlgPrinting(const QPrinter& printer, QWidget* parent)
    : CLitDialog(PRINTING_DIALOG, parent), m_hold(parent) {
    setWindowTitle(platform::programTitle());
    setModal(true);
    setMinimumWidth(PRINTING_LEAST_WIDTH);
    auto* const form = new QFormLayout(this);
    form->addRow(new CLitStatic(GetText(PRINTING_HEADING)));
    const auto add = [&](int id, const QString& text) {
        auto* const value = NewControl<CLitStatic>(id, text);
        form->addRow(GetText(id), value);
        return value;
    };
    const QString file = printer.outputFileName();
    add(ID_DOCUMENT, printer.docName());
    m_pPage = add(ID_PAGE, {});
    // With an output file the printer's name gives way to a general text, and the file gets a row
    // of its own.
    add(ID_PRINTER, file.isEmpty() ? printer.printerName() : platform::text(TEXT_PRINT_TO_FILE));
    if (!file.isEmpty()) add(ID_PORT, file);
    form->addRow(CreateButtons(QDialogButtonBox::Cancel));
}

void CLitDlgPrinting::SetPage(int page) {
    m_pPage->setText(platform::text(TEXT_PAGE_NUMBER, {QString::number(page)}));
}

bool CLitDlgPrinting::MayContinue() {
    // Lets a click on Cancel through, which hides the dialog. It must have been shown before, or
    // the answer is false at once.
    QCoreApplication::processEvents();
    return isVisible();
}
