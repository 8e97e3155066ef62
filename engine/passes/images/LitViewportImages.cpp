/*
 * Makes pictures of a viewport and saves them. The commands build a request from the current image
 * profile, SaveImage fits it to the file format, and CaptureImage waits for outlines and then
 * chooses: CreateHighResolutionImage renders in tiles, while otherwise the window's own picture is
 * read and cropped to the sheet. A null image stands for failure as well as for a user who pressed
 * Escape, and SaveImage tells these apart by the key that is still waiting. The region has to be
 * asked for only after zoom and pan were reset.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitOutlineThread.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/passes/images/LitImageSize.h"
#include "engine/passes/images/LitRendererHighResolution.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitPicturePause.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIO.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/Input.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QCursor>
#include <QFileInfo>
#include <QGuiApplication>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QSet>

#include <algorithm>
#include <chrono>

// Images of what a viewport shows, for files and for widgets.

namespace {

constexpr int TEXT_OUTLINING = 11138;
constexpr int TEXT_CANNOT_CREATE_IMAGE = 72402;
constexpr int TEXT_CANNOT_SAVE_IMAGE = 72403;

const CLitImageProperties* FindImageSettings(const CLitVornic* core) {
    CLitImageManager* const manager = core ? core->GetImageManager() : nullptr;
    return manager ? manager->GetCurrentProfile() : nullptr;
}

// LIT_SHOWN counts as the sheet only where paper is drawn; otherwise the surroundings stay in the
// picture.
bool CropsToSheet(const CLitViewport& viewport, LitImageExtent extent) {
    return extent == LitImageExtent::LIT_SHEET ||
           (extent == LitImageExtent::LIT_SHOWN && LitShowsPaper(viewport));
}

/// What the image shows, in the viewport's pixels, and its size on paper.
std::pair<QRectF, QSizeF> CreateRegion(const CLitViewport& viewport,
                                       const LitImageRequest& request) {
    // Without paper the second value is empty, and LitImageSize then keeps the millimetres of the
    // settings.
    const CLitIPaper* const paper = viewport.GetPaper();
    const QRectF whole({}, viewport.GetSize());
    const QRectF sheet = paper ? paper->GetPaperExtent(viewport) : whole;
    if (!paper || sheet.isEmpty())
        return {request.m_pRegion ? request.m_pRegion->GetImageRect(viewport) : whole, {}};
    // Millimetres for each pixel: a sheet 297 mm wide on 990 pixels gives 0.3, so a region of 200
    // pixels is 60 mm wide.
    const double scale = paper->GetPaperSize().width() / sheet.width();
    if (request.m_pRegion) {
        const QRectF region = request.m_pRegion->GetImageRect(viewport);
        return {region, region.size() * scale};
    }
    if (request.m_extent == LitImageExtent::LIT_WINDOW) return {whole, whole.size() * scale};
    if (CropsToSheet(viewport, request.m_extent)) return {sheet, paper->GetPaperSize()};
    // The sheet's proportions, enlarged until they cover the window, around its centre. For a
    // sheet of 300 by 200 and a window of 900 by 900 that is 1350 by 900, from x = -225 to 1125:
    // the image shows more than the window at both sides.
    QRectF shown({}, sheet.size().scaled(whole.size(), Qt::KeepAspectRatioByExpanding));
    shown.moveCenter(whole.center());
    return {shown, paper->GetPaperSize()};
}

/// Lets nothing happen meanwhile. False when the user has pressed Escape.
bool AwaitOutlineThread(const CLitSceneManager& scene) {
    constexpr std::chrono::milliseconds PAUSE{50};
    if (!scene.GetOutlineThread()) return true;
    CLitProgressBar* const progress = scene.GetVornic()->GetProgressBar();
    if (progress) {
        progress->SetHandlesEvents(false);
        progress->BeginStep(1, platform::text(TEXT_OUTLINING));
    }
    // Ends the step and gives events back on both ways out, the end of the work and Escape.
    const auto end = qScopeGuard([progress] {
        if (!progress) return;
        progress->EndStep();
        progress->SetHandlesEvents(true);
    });
    // The worker is asked for again in each round, as the scene may have dropped it meanwhile; the
    // loop ends when there is none.
    while (const CLitOutlineThread* const worker = scene.GetOutlineThread()) {
        // The key is only looked at and stays waiting, because SaveImage asks for it again to keep
        // quiet about a picture that the user gave up.
        if (platform::escapeWaiting()) return false;
        platform::paintChangedWidgets();
        if (progress) progress->SetPos(worker->GetProgress());
        worker->Wait(PAUSE);
    }
    return true;
}

/// The window is drawn again when the outlines of parts are made; an image has them at once. False
/// when the user doesn't wait for them.
bool FinishOutlines(CLitRenderer& renderer) {
    if (renderer.GetRenderMode() == LIT_RENDER_CUSTOM) renderer.EnableCustomModeOutlines();
    CLitSceneManager* const scene = renderer.GetSceneManager();
    // Nothing to wait for, which counts as success.
    if (!scene || !renderer.AreMeshOutlinesOn()) return true;
    // Parts that have come or changed since the worker began get theirs from a second one.
    for (int worker = 0; worker < 2; ++worker) {
        // The first round waits for a worker that is already running and then asks for the
        // outlines that are still lacking; the second waits for what that began.
        if (!AwaitOutlineThread(*scene)) return false;
        renderer.UpdateMeshOutlines(scene->GetActors(LitActorCategory::LIT_ALL));
    }
    return true;
}

/// In the lower left corner, as large as it would be on the screen.
LitRef<CLitBufferColor> StampInlay(const CLitBufferColor& picture, const QString& text) {
    // The text is painted on a QImage, which is then brought back into a buffer of the same size
    // and depth, so the picture passed in stays as it was.
    QImage image = picture.ToImage();
    QPainter painter(&image);
    QFont font = painter.font();
    // A sixtieth of the height, but at least 12 pixels: 2400 pixels give letters of 40 and a
    // margin of 20.
    font.setPixelSize(std::max(12, image.height() / 60));
    painter.setFont(font);
    const int margin = font.pixelSize() / 2;
    painter.drawText(image.rect().adjusted(margin, 0, 0, -margin), Qt::AlignBottom, text);
    painter.end();
    const auto stamped = LitMake<CLitBufferColor>(picture.GetSize(), picture.GetBitsPerPixel());
    CLitBufferColor(image).Resample(*stamped);
    // The new buffer knows nothing of the old one's resolution, which would be lost in the file.
    stamped->m_fHorizontalDpi = picture.m_fHorizontalDpi;
    stamped->m_fVerticalDpi = picture.m_fVerticalDpi;
    return stamped;
}

} // namespace

LitForwardRef<CLitBufferColor>
CLitViewport::CreateHighResolutionImage(const CLitImageProperties& settings,
                                        const LitImageRequest& request) {
    const LitCurrentRC current(m_renderContext.get());
    // A viewport that is just drawing can't begin another frame from within it.
    if (!current || !m_navigator || !GetVornic() || m_bRedrawing) return nullptr;

    // Callouts and the camera's planes are placed by a whole frame.
    const LitSheetPart shown = m_paper;
    const bool zoomed = shown != LitSheetPart();
    if (zoomed) ResetZoom();
    m_bDraft = false;
    // The kept picture will do only if it is complete, of the present size and without zoom; in
    // any other case a frame is drawn first.
    if (zoomed || m_requestedRedraw || m_bFrameRequested || m_picture == Picture::LIT_NONE ||
        m_pictureSize != GetSize() || IsRedrawLocked())
        Draw(false, false);
    {
        // The frame buffers have to suit the smoothing of the image, not that of the window. The
        // old values come back at the end of the block, and the tile renderer sets the image's own
        // again for its drawing.
        const QScopedValueRollback smooths(m_renderer->m_switches.m_bIdleAntiAliasing,
                                           settings.GetHiResolutionAA());
        const QScopedValueRollback kind(m_renderer->m_nAntiAliasingKind,
                                        std::int32_t(settings.GetHiResolutionAAType()));
        ResizeFrameBuffers();
    }

    // After ResetZoom, as a region gives its rectangle for the sheet without zoom and pan.
    const auto [region, paper] = CreateRegion(*this, request);
    const LitImageSize size(settings, region.width() / region.height(), paper, request.m_nScale);
    const LitRef<CLitBufferColor> image =
        CLitRendererHighResolution(*this, region)
            .Render(size.m_pixels, settings, request.m_nBitsPerPixel);
    // Without a resolution in the settings the image keeps the one it was made with.
    if (image && !size.m_resolution.isEmpty()) {
        image->m_fHorizontalDpi = float(size.m_resolution.width());
        image->m_fVerticalDpi = float(size.m_resolution.height());
    }

    if (zoomed) {
        m_paper = shown;
        ApplyPaper();
    }
    // The tiles have overwritten the kept picture, so it is declared lost and the window drawn
    // anew, also when no image came out.
    m_picture = Picture::LIT_NONE;
    Redraw();
    return image;
}

LitForwardRef<CLitBufferColor> CLitViewport::CaptureImage(const LitImageRequest& request) {
    const CLitImageProperties* const settings =
        request.m_pSettings ? request.m_pSettings : FindImageSettings(GetVornic());
    if (!settings || !m_pManager || !GetVornic()) return nullptr;
    const LitPicturePause typing(*GetVornic());
    GetVornic()->GetLinkManager()->TakeBackTexts();
    // Null here means that the user didn't wait.
    if (!FinishOutlines(*m_renderer)) return nullptr;
    // A region is always rendered, even if the settings ask for the screen's picture, since it is
    // to be enlarged and not cut out.
    if (settings->GetHiResolution() || request.m_pRegion)
        return CreateHighResolutionImage(*settings, request);

    LitForwardRef<CLitBufferColor> picture = ReadPicture();
    Redraw();
    if (!picture || !CropsToSheet(*this, request.m_extent)) return picture;
    // If cropping gives nothing, the uncropped picture is better than none.
    const LitForwardRef<CLitBufferColor> cropped = m_pManager->CropToPaper(*this, *picture);
    return cropped ? cropped : picture;
}

bool CLitViewport::SaveImage(const QString& path, const LitImageRequest& request) {
    // A copy, because the file's format may take the transparency away.
    LitImageRequest wanted = request;
    // All other formats have no transparency, or, like bitmaps, not every program expects it of
    // them: the background is part of these.
    static const QSet<QString> transparent{"png",  "rgb",  "rgba", "sgi",  "inta", "tga", "tif",
                                           "tiff", "webp", "ico",  "icns", "cur",  "xpm"};
    if (!transparent.contains(QFileInfo(path).suffix().toLower())) wanted.m_nBitsPerPixel = 24;
    LitRef<CLitBufferColor> image = CaptureImage(wanted).get();
    // Escape is a wish and not an error: the key is used up without a message. Everything else is
    // reported.
    if (!image) {
        if (platform::escapeWaiting())
            platform::dropEscape();
        else
            platform::tell(platform::text(TEXT_CANNOT_CREATE_IMAGE));
        return false;
    }
    // The document and its image manager are used without a test: CaptureImage gives no image
    // without a document.
    if (const QString inlay = GetVornic()->GetImageManager()->GetInlayText(); !inlay.isEmpty())
        image = StampInlay(*image, inlay);
    if (image->SaveImage(path)) return true;
    platform::tell(platform::text(TEXT_CANNOT_SAVE_IMAGE) +
                   LitExplainNotSaved(path, CLitIO::GetFolder(path)));
    return false;
}

bool CLitUICommands::SaveHighResolutionImage(const QString& path) {
    return SaveHighResolutionImage(path, LitImageExtent::LIT_SHOWN);
}

bool CLitUICommands::SaveHighResolutionImage(const QString& path, LitImageExtent extent,
                                             int scale) {
    const CLitImageProperties* const settings = FindImageSettings(m_pCore);
    if (!settings || !m_pViewport) return false;
    // An image area that is shown takes precedence over the extent, except when the whole window
    // is asked for. SaveImage may still lower the 32 bits to 24.
    LitImageRequest request{.m_nBitsPerPixel = settings->GetImageResolutionAlphaChannel() ? 32 : 24,
                            .m_extent = extent,
                            .m_pRegion = extent == LitImageExtent::LIT_WINDOW
                                             ? nullptr
                                             : FindShownImageArea(*m_pViewport),
                            .m_nScale = scale};
    // Declared outside the block because the request only points to it, and SaveImage reads it
    // further down.
    LitValue<CLitImageProperties> asOnScreen;
    // The profile asks for no high resolution, but an area is always rendered. It gets as many
    // pixels as it covers on the screen, so an area of 640 by 480 becomes an image of that size,
    // before the scale is applied.
    if (request.m_pRegion && !settings->GetHiResolution()) {
        const QSize size = request.m_pRegion->GetImageRect(*m_pViewport).toRect().size();
        asOnScreen->SetHiResolutionSlaveParameter(2); // the size on paper follows from the pixels
        asOnScreen->SetHiResolutionSizeX(size.width());
        asOnScreen->SetHiResolutionSizeY(size.height());
        request.m_pSettings = &*asOnScreen;
    }
    // Put on and taken off in pairs, since Qt keeps these cursors on a stack.
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const bool saved = m_pViewport->SaveImage(path, request);
    QGuiApplication::restoreOverrideCursor();
    return saved;
}
