#include "gui/player/printing/LitPrinter.h"

#include "gui/player/printing/LitDlgPrinting.h"
#include "gui/player/printing/LitDlgPrintPreview.h"
#include "platform/PrintPrompts.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QPainter>
#include <QPicture>
#include <QPrinter>

#include <memory>

namespace {

constexpr int TEXT_CANNOT_PRINT = 61702, TEXT_UNNAMED_PRINT_JOB = 76101;

bool SpoolPages(QPrinter& printer, const std::vector<QPicture>& pages) {
    QPainter painter;
    if (!painter.begin(&printer)) return false;
    for (const QPicture& page : pages) {
        if (&page != &pages.front() && !printer.newPage()) return false;
        painter.drawPicture(0, 0, page);
    }
    return painter.end() && printer.printerState() != QPrinter::Error;
}

} // namespace

CLitPrinter::CLitPrinter(const QString& documentName, QWidget* owner)
    : m_strDocumentName(documentName.isEmpty() ? platform::text(TEXT_UNNAMED_PRINT_JOB)
                                               : documentName),
      m_pOwner(owner) {}

QPrinter& CLitPrinter::GetPrinter() {
    static std::unique_ptr<QPrinter> s_printer;
    if (!s_printer) {
        s_printer = std::make_unique<QPrinter>(QPrinter::HighResolution);
        // It must not outlive the toolkit.
        qAddPostRoutine([] { s_printer.reset(); });
    }
    return *s_printer;
}

QSizeF CLitPrinter::GetPaperSize() {
    return GetPrinter().paperRect(QPrinter::Inch).size() * QPicture().logicalDpiX();
}

QRectF CLitPrinter::GetPageRect() {
    const QRectF inches = GetPrinter().pageRect(QPrinter::Inch);
    const int dots = QPicture().logicalDpiX();
    return {inches.topLeft() * dots, inches.size() * dots};
}

bool CLitPrinter::PrintSetupCommand(QWidget* owner) {
    return platform::askForPrinter(GetPrinter(), platform::PrinterTask::SetUp, owner);
}

void CLitPrinter::PrintPreview() {
    CLitDlgPrintPreview dialog(*this, m_pOwner);
    dialog.DoModal();
    if (dialog.WantsToPrint()) Print(false, false);
}

void CLitPrinter::NameJob(QPrinter& printer) const {
    const QFileInfo former(printer.outputFileName());
    if (!former.fileName().isEmpty() && printer.docName() != m_strDocumentName)
        printer.setOutputFileName(former.dir().filePath(
            QFileInfo(m_strDocumentName).completeBaseName() + QStringLiteral(".pdf")));
    printer.setDocName(m_strDocumentName);
}

bool CLitPrinter::Print(bool direct, bool allPages) {
    QPrinter& printer = GetPrinter();
    NameJob(printer);
    const bool asks = !direct || printer.printerName().isEmpty();
    if (asks && !platform::askForPrinter(printer, platform::PrinterTask::Print, m_pOwner))
        return false;
    // A job can't be taken back once it has begun, so it begins when all pages are there.
    const auto pages = RecordPages(allPages);
    if (!pages) return false;
    if (SpoolPages(printer, *pages)) return true;
    platform::tell(platform::text(TEXT_CANNOT_PRINT));
    return false;
}

std::optional<std::vector<QPicture>> CLitPrinter::RecordPages(bool allPages) {
    CLitDlgPrinting status(GetPrinter(), m_pOwner);
    status.show();
    std::vector<QPicture> pages;
    const int limit = allPages ? GetPageLimit() : 2;
    for (int page = 1; page < limit; ++page) {
        status.SetPage(page);
        if (!status.MayContinue()) return {};
        QPainter painter(&pages.emplace_back());
        DrawPage(painter, {{}, GetPageRect().size()}, false, allPages ? page : CURRENT_PAGE);
    }
    if (!status.MayContinue()) return {};
    return pages;
}
