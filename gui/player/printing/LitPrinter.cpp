#include "gui/player/printing/LitPrinter.h"

#include "engine/storage/io/LitFileReplace.h"
#include "gui/player/printing/LitDlgPrinting.h"
#include "gui/player/printing/LitDlgPrintPreview.h"
#include "platform/PrintPrompts.h"
#include "platform/PrintServer.h"
#include "platform/Prompts.h"
#include "platform/SafeFile.h"
#include "platform/Texts.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QPageRanges>
#include <QPainter>
#include <QPicture>
#include <QPrintEngine>
#include <QPrinter>
#include <QScopeGuard>

#include <algorithm>
#include <memory>

namespace {

constexpr int TEXT_CANNOT_PRINT = 61702, TEXT_UNNAMED_PRINT_JOB = 76101;

/// Key of the toolkit's print engine for what a print server is told, names and values in turn.
/// Files have no such property.
constexpr auto SERVER_OPTIONS = QPrintEngine::PrintEnginePropertyKey(0xfe00);

/// Takes an option out of what a print server is told. Empty when there is none.
QString TakeServerOption(QPrinter& printer, const QString& name) {
    QStringList options = printer.printEngine()->property(SERVER_OPTIONS).toStringList();
    const qsizetype place = options.indexOf(name);
    if (place < 0 || place + 1 >= options.size()) return {};
    const QString value = options.takeAt(place + 1);
    options.removeAt(place);
    printer.printEngine()->setProperty(SERVER_OPTIONS, options);
    return value;
}

std::shared_ptr<QPrinter>& GetKeptPrinter() {
    static std::shared_ptr<QPrinter> s_printer;
    if (!s_printer) {
        s_printer = std::make_shared<QPrinter>(QPrinter::HighResolution);
        // It must not outlive the toolkit.
        qAddPostRoutine([] { s_printer.reset(); });
    }
    return s_printer;
}

/// Printer, file and paper stay; copies, colours and the like are chosen for one job. They can't be
/// set back: a value that was ever set goes with the user to the next printer or file, in place of
/// what is usual there.
void ForgetFormerJob() {
    std::shared_ptr<QPrinter>& kept = GetKeptPrinter();
    auto next = std::make_shared<QPrinter>(QPrinter::HighResolution);
    if (const QString name = kept->printerName(); !name.isEmpty()) next->setPrinterName(name);
    if (const QString file = kept->outputFileName(); !file.isEmpty()) next->setOutputFileName(file);
    next->setDocName(kept->docName());
    next->setPageLayout(kept->pageLayout());
    if (const QVariant options = kept->printEngine()->property(SERVER_OPTIONS); options.isValid())
        next->printEngine()->setProperty(SERVER_OPTIONS, options);
    kept = std::move(next);
}

/// Leaves nothing for a server to choose: it would go by the pages' places in the job.
std::vector<int> ListChosenPages(QPrinter& printer, int limit) {
    const bool isRange = printer.printRange() == QPrinter::PageRange;
    const int first = isRange ? printer.fromPage() : 1;
    TakeServerOption(printer, QStringLiteral("page-ranges"));
    // The toolkit has named it by the places, too.
    const QString half = TakeServerOption(printer, QStringLiteral("page-set"));
    std::vector<int> pages;
    for (int page = first; page < limit; ++page) {
        const bool isOdd = (page - first) % 2 == 0;
        if ((!isRange || printer.pageRanges().contains(page)) &&
            half != (isOdd ? QStringLiteral("even") : QStringLiteral("odd")))
            pages.push_back(page);
    }
    return pages;
}

bool SpoolPages(QPrinter& printer, std::vector<QPicture> pages) {
    QPrintEngine& engine = *printer.printEngine();
    const QVariant options = engine.property(SERVER_OPTIONS);
    const auto restore = qScopeGuard([&] { engine.setProperty(SERVER_OPTIONS, options); });
    if (printer.pageOrder() == QPrinter::LastPageFirst) {
        // A server knows how to turn sheets with two sides.
        if (options.isValid())
            engine.setProperty(SERVER_OPTIONS,
                               options.toStringList() + QStringList{"outputorder", "reverse"});
        else
            std::ranges::reverse(pages);
    }

    const int copies = printer.supportsMultipleCopies() ? 1 : printer.copyCount();
    const int count = int(pages.size());
    QPainter painter;
    if (!painter.begin(&printer)) return false;
    for (int sheet = 0; sheet < copies * count; ++sheet) {
        if (sheet && !printer.newPage()) return false;
        painter.drawPicture(0, 0, pages[printer.collateCopies() ? sheet % count : sheet / copies]);
    }
    return painter.end() && printer.printerState() != QPrinter::Error &&
           (!printer.outputFileName().isEmpty() || platform::hasServerTakenJob());
}

/// The toolkit doesn't notice when a disk is full.
bool IsWholePdf(const QString& path) {
    constexpr qint64 tail = 16;
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.seek(std::max<qint64>(file.size() - tail, 0)) &&
           file.readAll().trimmed().endsWith("%%EOF");
}

/// A former file of that name stays until the new one is whole.
bool SpoolToFile(QPrinter& printer, std::vector<QPicture> pages) {
    const QString chosen = printer.outputFileName();
    const QString target = FollowLink(chosen);
    const QString written = platform::passingPath(target, QStringLiteral(".part"));
    printer.setOutputFileName(written);
    const bool isPrinted = SpoolPages(printer, std::move(pages));
    printer.setOutputFileName(chosen);
    if (isPrinted && IsWholePdf(written) && ReplaceFile(written, target)) return true;
    QFile::remove(written);
    return false;
}

} // namespace

CLitPrinter::CLitPrinter(const QString& documentName, QWidget* owner, const QString& folder)
    : m_strDocumentName(documentName.isEmpty() ? platform::text(TEXT_UNNAMED_PRINT_JOB)
                                               : documentName),
      m_pOwner(owner),
      m_folder(folder) {}

std::shared_ptr<QPrinter> CLitPrinter::GetPrinter() const {
    std::shared_ptr<QPrinter> printer = GetKeptPrinter();
    if (!s_turned || s_turned != m_pOwner) {
        s_turned.clear();
        printer->setPageOrientation(GetOrientation());
    }
    if (!s_isPaperChosen && printer->outputFormat() == QPrinter::PdfFormat) {
        if (!s_usualPaper) s_usualPaper = printer->pageLayout().pageSize();
        const QSizeF sheet = GetSheetSize();
        const QSizeF upright = sheet.width() > sheet.height() ? sheet.transposed() : sheet;
        printer->setPageSize(sheet.isEmpty() ? *s_usualPaper
                                             : QPageSize(upright, QPageSize::Millimeter));
    }
    return printer;
}

bool CLitPrinter::Ask(platform::PrinterTask task, QWidget* owner, int pageCount) const {
    const std::shared_ptr<QPrinter> held = GetPrinter();
    QPrinter& printer = *held;
    const QPageLayout proposed = printer.pageLayout();
    const bool answer = platform::askForPrinter(
        printer, task, owner, pageCount,
        m_folder.isEmpty() ? QString() : QDir(m_folder).filePath(GetFileName()));
    const QPageLayout chosen = printer.pageLayout();
    if (answer && chosen.orientation() != proposed.orientation()) s_turned = m_pOwner;
    // Another printer brings a paper of its own.
    s_isPaperChosen |=
        answer && !chosen.pageSize().isEquivalentTo(proposed.pageSize()) &&
        (task == platform::PrinterTask::SetUp || printer.outputFormat() == QPrinter::PdfFormat);
    return answer;
}

QSizeF CLitPrinter::GetPaperSize() const {
    return GetPrinter()->paperRect(QPrinter::Inch).size() * QPicture().logicalDpiX();
}

QRectF CLitPrinter::GetPageRect() const {
    const QRectF inches = GetPrinter()->pageRect(QPrinter::Inch);
    const int dots = QPicture().logicalDpiX();
    return {inches.topLeft() * dots, inches.size() * dots};
}

bool CLitPrinter::PrintSetupCommand(QWidget* owner) const {
    return Ask(platform::PrinterTask::SetUp, owner);
}

void CLitPrinter::PrintPreview() {
    CLitDlgPrintPreview dialog(*this, m_pOwner);
    dialog.DoModal();
    if (dialog.WantsToPrint()) Print(false, false);
}

void CLitPrinter::NameJob(QPrinter& printer) const {
    const QString formerFolder = std::exchange(s_formerFolder, m_folder);
    const QFileInfo former(printer.outputFileName());
    if (!former.fileName().isEmpty() &&
        (printer.docName() != m_strDocumentName || formerFolder != m_folder)) {
        const bool isChosen =
            m_folder.isEmpty() || formerFolder.isEmpty() || former.dir() != QDir(formerFolder);
        printer.setOutputFileName(
            (isChosen ? former.dir() : QDir(m_folder)).filePath(GetFileName()));
    }
    printer.setDocName(m_strDocumentName);
}

QString CLitPrinter::GetFileName() const {
    return QFileInfo(m_strDocumentName).completeBaseName() + QStringLiteral(".pdf");
}

bool CLitPrinter::Print(bool direct, bool allPages) {
    const std::shared_ptr<QPrinter> former = GetPrinter();
    NameJob(*former);
    ForgetFormerJob();
    const std::shared_ptr<QPrinter> held = GetPrinter();
    QPrinter& printer = *held;
    const int limit = allPages ? GetPageLimit() : 2;
    const bool asks = !direct || printer.printerName().isEmpty();
    if (asks && !Ask(platform::PrinterTask::Print, m_pOwner, limit - 1)) {
        // The dialog has taken every printer that was chosen in it.
        GetKeptPrinter() = former;
        return false;
    }
    // A job can't be taken back once it has begun, so it begins when all pages are there.
    std::vector<int> chosen = ListChosenPages(printer, limit);
    if (!allPages) std::ranges::fill(chosen, CURRENT_PAGE);
    auto pages = RecordPages(chosen);
    if (!pages) return false;
    const auto spool = printer.outputFileName().isEmpty() ? &SpoolPages : &SpoolToFile;
    if (!pages->empty() && spool(printer, std::move(*pages))) return true;
    platform::tell(platform::text(TEXT_CANNOT_PRINT));
    return false;
}

std::optional<std::vector<QPicture>> CLitPrinter::RecordPages(const std::vector<int>& pages) {
    CLitDlgPrinting status(*GetPrinter(), m_pOwner);
    status.show();
    std::vector<QPicture> pictures;
    for (const int page : pages) {
        status.SetPage(page == CURRENT_PAGE ? 1 : page);
        if (!status.MayContinue()) return {};
        QPainter painter(&pictures.emplace_back());
        DrawPage(painter, {{}, GetPageRect().size()}, false, page);
    }
    if (!status.MayContinue()) return {};
    return pictures;
}
