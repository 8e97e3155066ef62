/*
 * Turns the current view, or each saved view in turn, into a picture and lays it on a printer's
 * page. Capture shows the view, gives the viewport the size it has without panes and takes the
 * image; DrawPage fits that image into the page and writes the caption. The preview is captured
 * once before the base class shows it, and DrawPage then reuses that picture instead of capturing
 * again.
 */
#include "gui/player/printing/LitPrinter3D.h"

#include "engine/document/core/LitVornic.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/passes/images/LitImageSize.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewTour.h"
#include "engine/views/LitLeftChanges.h"
#include "engine/views/LitView.h"
#include "gui/player/printing/LitWithoutPanes.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr int PREVIEW_WIDTH = 1400;
// In the units of DrawPage, so the text has the same size on paper whatever the printer's
// resolution.
constexpr int CAPTION_HEIGHT = 12;

// Page n shows the element n - 1; empty without a core or a viewport manager.
std::vector<CLitView*> GetPrintedViews(const CLitVornic* core) {
    std::vector<CLitView*> views;
    if (core && core->GetViewportManager()) core->GetViewportManager()->CollectUserViews(views);
    return views;
}

/// Below the picture's right corner, or inside of it where the page ends there.
void DrawPrintCaption(QPainter& painter, const QString& text, const QRectF& picture,
                      const QRectF& page) {
    QFont font = painter.font();
    font.setPixelSize(CAPTION_HEIGHT);
    QRectF place({}, QFontMetricsF(font).size(Qt::TextExpandTabs, text));
    place.moveTopRight(picture.bottomRight());
    // On a page 1000 high that the picture fills, a text 15 high would begin at 1000; moved up by
    // 16, it ends at 999.
    if (place.bottom() > page.bottom()) place.translate(-1, -place.height() - 1);
    painter.setFont(font);
    painter.setPen(Qt::black);
    painter.drawText(place, Qt::AlignRight | Qt::TextDontClip | Qt::TextExpandTabs, text);
}

} // namespace

CLitPrinter3D::CLitPrinter3D(CLitVornic* core, const QString& documentName, QWidget* owner,
                             const QString& folder)
    : CLitPrinter(documentName, owner, folder), m_pWindow(owner) {
    CLitVornicHandler::SetVornic(core);
}

int CLitPrinter3D::GetPageLimit() const {
    // Three views give 4. No views give 2, so that page 1 remains, for which Capture leaves the
    // view as it is.
    return std::max(int(GetPrintedViews(GetVornic()).size()), 1) + 1;
}

QPageLayout::Orientation CLitPrinter3D::GetOrientation() const {
    const CLitPaperOutputManager* const paper =
        GetVornic() ? GetVornic()->GetPaperOutputManager() : nullptr;
    return paper && paper->GetPaperAspect() > 1 ? QPageLayout::Landscape : QPageLayout::Portrait;
}

QSizeF CLitPrinter3D::GetSheetSize() const {
    const CLitViewport* const viewport = GetVornic() ? GetVornic()->GetCurrentViewport() : nullptr;
    return viewport && LitShowsPaper(*viewport)
               ? GetVornic()->GetPaperOutputManager()->GetPaperSize()
               : QSizeF();
}

void CLitPrinter3D::PrintPreview() {
    // Must come before the base class call, since DrawPage takes m_preview whenever it draws a
    // preview.
    m_preview = Capture(CURRENT_PAGE, PREVIEW_WIDTH);
    CLitPrinter::PrintPreview();
    m_preview = {};
}

QImage CLitPrinter3D::Capture(int page, int width) const {
    CLitViewport* const viewport = GetVornic() ? GetVornic()->GetCurrentViewport() : nullptr;
    if (!viewport) return {};
    const std::vector<CLitView*> views = GetPrintedViews(GetVornic());
    // Declared before `whole`, so it is destroyed after it: the viewport gets its former size back
    // while the tour still exists.
    std::optional<LitViewTour> tour;
    // CURRENT_PAGE and the single page of a document without views fail this test and get no tour.
    if (page >= 1 && page <= int(views.size())) {
        const LitRef<CLitView> view = LitGetAsSeen(*views[page - 1]);
        tour.emplace(*GetVornic()).Show(view);
    }
    // What stands beside the sheet is known once a frame has put labels and parts in their places.
    viewport->Draw(false, false);
    // The view may have brought a format of its own.
    const LitWithoutPanes whole(*viewport, m_pWindow);

    const auto settings = LitMake<CLitImageProperties>();
    settings->SetHiResolutionSizeX(width);
    const LitImageRequest request{.m_pSettings = settings.get(),
                                  .m_nBitsPerPixel = 24,
                                  .m_extent = whole.IsSheetAlone() ? LitImageExtent::LIT_SHEET
                                                                   : LitImageExtent::LIT_SHOWN};
    // Under the lock it draws a frame of the tour's view first, by which its callouts are placed.
    if (tour) viewport->PushRedrawLock(true);
    LitRef<CLitBufferColor> picture = viewport->CaptureImage(request).get();
    // A second try without high resolution. The request points to the same settings, so the change
    // reaches it.
    if (!picture) {
        settings->SetHiResolution(false);
        picture = viewport->CaptureImage(request).get();
    }
    if (tour) viewport->PopRedrawLock();
    return picture ? picture->ToImage() : QImage();
}

void CLitPrinter3D::DrawPage(QPainter& painter, const QRectF& pageRect, bool preview, int page) {
    // A page 960 wide at 96 dots per inch makes 10 inches.
    const double inches = pageRect.width() / painter.device()->logicalDpiX();
    const QImage picture = preview ? m_preview : Capture(page, LitGetPrintWidth(inches));
    // Capture gives no picture without a document, so GetVornic() isn't null below.
    if (picture.isNull()) return;

    // A picture of 1600 x 900 on a page of 800 x 1000 becomes 800 x 450, with 275 left above and
    // below; the caption goes into the lower part.
    QRectF place({}, QSizeF(picture.size()).scaled(pageRect.size(), Qt::KeepAspectRatio));
    place.moveCenter(pageRect.center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, picture);
    if (CLitImageManager* const images = GetVornic()->GetImageManager())
        DrawPrintCaption(painter, images->GetInlayText(), place, pageRect);
}
