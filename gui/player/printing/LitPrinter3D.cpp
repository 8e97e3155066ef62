#include "gui/player/printing/LitPrinter3D.h"

#include "engine/document/core/LitVornic.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/passes/images/LitImageSize.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewTour.h"
#include "engine/views/LitView.h"
#include "gui/controls/frame/LitFrameWnd.h"

#include <QDockWidget>
#include <QPainter>
#include <QScopeGuard>

#include <algorithm>

namespace {

constexpr int PREVIEW_WIDTH = 1400;
constexpr int CAPTION_HEIGHT = 12;

std::vector<CLitView*> GetPrintedViews(const CLitVornic* core) {
    std::vector<CLitView*> views;
    if (core && core->GetViewportManager()) core->GetViewportManager()->CollectUserViews(views);
    return views;
}

/// The size of the viewport without the panes around its window.
QSize MeasureWithoutPanes(const CLitViewport& viewport, const QWidget* window) {
    const QSize size = viewport.GetSize();
    const CLitRC* const rc = viewport.GetRenderContext();
    const CLitFrameWnd* const frame = window ? CLitFrameWnd::FindAbove(window) : nullptr;
    const CLitPaperOutputManager* const paper = viewport.GetVornic()->GetPaperOutputManager();
    const bool followsWindow = paper && paper->GetPaperFormatId() == CLitPaperServer::VIEWPORT;
    // Without frame buffers, nothing is drawn beyond the window.
    if (!frame || !frame->centralWidget() || followsWindow || !rc || !rc->UsesFrameBuffers())
        return size;
    QRect room = frame->centralWidget()->geometry();
    // Panes behind others lie outside of the frame.
    for (const QDockWidget* const pane : frame->findChildren<QDockWidget*>())
        if (pane->isVisible() && !pane->isFloating()) room |= pane->geometry() & frame->rect();
    const QSize client =
        window->contentsRect().size() + room.size() - frame->centralWidget()->size();
    const QSizeF whole =
        QSizeF(viewport.GetLetterboxRect({{}, client}).size()) * window->devicePixelRatio();
    if (LitShowsPaper(viewport)) return whole.toSize();

    // What is seen around the sheet is printed, too: there must be as many sheets' room for it.
    const auto countSheets = [&viewport](const QSizeF& area) {
        const double sheets = area.width() / area.height() / viewport.GetPaperAspect();
        return std::max(sheets, 1 / sheets);
    };
    const double more = std::max(countSheets(size) / countSheets(whole), 1.0);
    const bool isWide = whole.width() / whole.height() > viewport.GetPaperAspect();
    return QSizeF(whole.width() * (isWide ? more : 1), whole.height() * (isWide ? 1 : more))
        .toSize();
}

/// Below the picture's right corner, or inside of it where the page ends there.
void DrawPrintCaption(QPainter& painter, const QString& text, const QRectF& picture,
                      const QRectF& page) {
    QFont font = painter.font();
    font.setPixelSize(CAPTION_HEIGHT);
    QRectF place({}, QFontMetricsF(font).size(Qt::TextExpandTabs, text));
    place.moveTopRight(picture.bottomRight());
    if (place.bottom() > page.bottom()) place.translate(-1, -place.height() - 1);
    painter.setFont(font);
    painter.setPen(Qt::black);
    painter.drawText(place, Qt::AlignRight | Qt::TextDontClip | Qt::TextExpandTabs, text);
}

} // namespace

CLitPrinter3D::CLitPrinter3D(CLitVornic* core, const QString& documentName, QWidget* owner)
    : CLitPrinter(documentName, owner), m_pWindow(owner) {
    CLitVornicHandler::SetVornic(core);
}

int CLitPrinter3D::GetPageLimit() const {
    return std::max(int(GetPrintedViews(GetVornic()).size()), 1) + 1;
}

QPageLayout::Orientation CLitPrinter3D::GetOrientation() const {
    const CLitPaperOutputManager* const paper =
        GetVornic() ? GetVornic()->GetPaperOutputManager() : nullptr;
    return paper && paper->GetPaperAspect() > 1 ? QPageLayout::Landscape : QPageLayout::Portrait;
}

void CLitPrinter3D::PrintPreview() {
    m_preview = Capture(CURRENT_PAGE, PREVIEW_WIDTH);
    CLitPrinter::PrintPreview();
    m_preview = {};
}

QImage CLitPrinter3D::Capture(int page, int width) const {
    CLitViewport* const viewport = GetVornic() ? GetVornic()->GetCurrentViewport() : nullptr;
    if (!viewport) return {};
    // Texts keep their size on the screen, so that on paper they would be larger beside panes.
    const QSize size = viewport->GetSize(), room = MeasureWithoutPanes(*viewport, m_pWindow);
    viewport->OnSize(room.width(), room.height());
    const auto restore = qScopeGuard([&] {
        viewport->OnSize(size.width(), size.height());
        viewport->Redraw();
    });
    const std::vector<CLitView*> views = GetPrintedViews(GetVornic());
    std::optional<LitViewTour> tour;
    if (page >= 1 && page <= int(views.size()))
        tour.emplace(*GetVornic()).Show(LitRef<CLitView>(views[page - 1]));

    const auto settings = LitMake<CLitImageProperties>();
    settings->SetHiResolutionSizeX(width);
    const LitImageRequest request{.m_pSettings = settings.get(),
                                  .m_nBitsPerPixel = 24,
                                  .m_extent = LitImageExtent::LIT_SHOWN};
    // Under the lock it draws a frame of the tour's view first, by which its callouts are placed.
    if (tour) viewport->PushRedrawLock(true);
    LitRef<CLitBufferColor> picture = viewport->CaptureImage(request).get();
    if (!picture) {
        settings->SetHiResolution(false);
        picture = viewport->CaptureImage(request).get();
    }
    if (tour) viewport->PopRedrawLock();
    return picture ? picture->ToImage() : QImage();
}

void CLitPrinter3D::DrawPage(QPainter& painter, const QRectF& pageRect, bool preview, int page) {
    const double inches = pageRect.width() / painter.device()->logicalDpiX();
    const QImage picture = preview ? m_preview : Capture(page, LitGetPrintWidth(inches));
    if (picture.isNull()) return;

    QRectF place({}, QSizeF(picture.size()).scaled(pageRect.size(), Qt::KeepAspectRatio));
    place.moveCenter(pageRect.center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, picture);
    if (CLitImageManager* const images = GetVornic()->GetImageManager())
        DrawPrintCaption(painter, images->GetInlayText(), place, pageRect);
}
