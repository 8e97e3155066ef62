/*
 * Draws the current page on a scaled sheet, with the buttons of the preview dialog below it.
 * FitToPaper copies the sizes of paper and page from the printer, and painting uses those copies,
 * so it must be called again once the set-up has changed them. The dialog doesn't print: it notes
 * the wish and closes, and WantsToPrint tells its caller.
 */
#include "gui/player/printing/LitDlgPrintPreview.h"

#include "gui/player/printing/LitPrinter.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QPainter>
#include <QPushButton>
#include <QScreen>

namespace {

constexpr int PREVIEW_DIALOG = 12058;
constexpr QSize PREVIEW_DIALOG_SIZE(720, 680), LEAST_PREVIEW_SIZE(240, 240);
constexpr int DESK_MARGIN = 18, PAPER_SHADOW = 5;
constexpr QColor PAPER_SHADOW_COLOR(64, 64, 64);

} // namespace

CLitPrintPreviewCtrl::CLitPrintPreviewCtrl(CLitPrinter& printer, QWidget* parent)
    : QWidget(parent), m_printer(printer) {
    setMinimumSize(LEAST_PREVIEW_SIZE);
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Dark);
    FitToPaper();
}

void CLitPrintPreviewCtrl::FitToPaper() {
    m_paper = m_printer.GetPaperSize();
    m_page = m_printer.GetPageRect();
    update();
}

QRectF CLitPrintPreviewCtrl::GetPaperRect() const {
    const QRectF desk = rect().adjusted(DESK_MARGIN, DESK_MARGIN, -DESK_MARGIN, -DESK_MARGIN);
    // A window of 400 by 400 leaves a desk of 364 by 364, on which a paper of 210 by 297 becomes
    // about 257 by 364.
    QRectF paper({}, m_paper.scaled(desk.size(), Qt::KeepAspectRatio));
    paper.moveCenter(desk.center());
    return paper;
}

void CLitPrintPreviewCtrl::paintEvent(QPaintEvent*) {
    if (m_page.isEmpty()) return;
    const QRectF paper = GetPaperRect();
    QPainter painter(this);
    painter.fillRect(paper.translated(PAPER_SHADOW, PAPER_SHADOW), PAPER_SHADOW_COLOR);
    painter.fillRect(paper, Qt::white);

    painter.translate(paper.topLeft());
    // From here on lengths are in the units of m_paper and m_page, so the page's offset is applied
    // after the scaling, and DrawPage starts at the page's own corner.
    painter.scale(paper.width() / m_paper.width(), paper.height() / m_paper.height());
    painter.translate(m_page.topLeft());
    const QRectF page({}, m_page.size());
    m_printer.DrawPage(painter, page, true, CLitPrinter::CURRENT_PAGE);
    // A pen of width 0 stays one pixel wide at every scale.
    painter.setPen(QPen(PAPER_SHADOW_COLOR, 0, Qt::DotLine));
    painter.drawRect(page);
}

CLitDlgPrintPreview::CLitDlgPrintPreview(CLitPrinter& printer, QWidget* parent)
    : CLitDialog(PREVIEW_DIALOG, parent), m_printer(printer) {}

void CLitDlgPrintPreview::OnInitDialog() {
    auto* const column = new QVBoxLayout(this);
    auto* const preview = NewControl<CLitPrintPreviewCtrl>(ID_PREVIEW, m_printer);
    column->addWidget(preview, 1);

    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    const auto addButton = [&](int id, const auto& onClick) {
        auto* const button = NewControl<QPushButton>(id, GetText(id));
        // Keeps Enter from pressing this button in place of the default one.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, onClick);
        row->addWidget(button);
    };
    addButton(ID_PRINT, [this] {
        m_bPrint = true;
        accept();
    });
    addButton(ID_SETUP, [this, preview] {
        if (m_printer.PrintSetupCommand(this)) preview->FitToPaper();
    });
    auto* const fit = NewControl<QCheckBox>(ID_FIT, GetText(ID_FIT));
    fit->setChecked(true);
    fit->setEnabled(false);
    row->addWidget(fit);
    row->addWidget(CreateButtons(), 1);
    m_nInitialFocusId = LIT_ID_OK;
    resize(PREVIEW_DIALOG_SIZE.boundedTo(screen()->availableSize()));
}
