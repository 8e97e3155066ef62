/*
 * Turns image and drawing files dropped on a viewport into widgets and adds them to the document.
 * DropFile places one file around a point, on the sheet or in the scene. DropFiles works for the
 * sheet alone and in two passes: it measures all files to find the widest, then makes the widgets
 * side by side. Files that give no widget are reported back, as a null pointer or in the returned
 * list.
 */
#include "engine/paper/images/LitDropFile.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/interaction/LitAddAnnotation.h"
#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/panels/LitPanel.h"
#include "engine/paper/panels/LitVectorImage3D.h"
#include "engine/paper/vectorimage/LitVectorImage.h"
#include "engine/render/images/LitChosenPicture.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/vectorize/LitVectorImageManager.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

/// The file may have been corrected: whatever shows it gets its path again.
void RefreshDrawings(const CLitVornic& core) {
    static const std::int32_t s_nPath = CLitPropIDServer::Instance().GetID(u"VectorImage.Filepath");
    for (CLitActor* const actor :
         core.GetSceneManager()->GetActors(LitActorCategory::LIT_SPECIAL)) {
        if (!dynamic_cast<CLitVectorImage*>(actor) && !dynamic_cast<CLitVectorImage3D*>(actor))
            continue;
        if (const LitRef<CLitIModifier> modifier = actor->FindModifier(s_nPath, true))
            modifier->Apply(modifier->GetProperty());
    }
}

LitRef<CLitActor> MakeDroppedDrawing(CLitViewport& viewport, const QRectF& rect,
                                     const QString& path, bool toPaperSpace) {
    CLitVectorImageManager* const images = viewport.GetVornic()->GetVectorImageManager();
    if (!images) return nullptr;
    // Whoever drops a damaged file again is told again.
    if (!images->FindImage(path)) images->RemoveImage(path);
    // Loaded before the refresh, so that drawings already shown find the new content. A file that
    // fails to load leaves them alone.
    if (!images->LoadImage(path)) return nullptr;
    RefreshDrawings(*viewport.GetVornic());
    if (toPaperSpace) return CLitVectorImage::CreateAt(viewport, rect, path);
    return CLitVectorImage3D::CreateAt(viewport, rect, path);
}

LitRef<CLitActor> MakeDroppedPanel(CLitViewport& viewport, const QPoint& point,
                                   const QString& path) {
    const auto panel =
        CLitPanel::CreateImagePanelAt(viewport, point, {}, CLitPanel::Placement::LIT_AT_POINT);
    panel->SetTexture(viewport.GetVornic()->GetTextureManager()->GetTexture(path).get());
    panel->CaptureNeutralSet();
    // Whether the image could be used shows only now; a panel with nothing to show is given up
    // before it reaches the document.
    return panel->GetShownTexture() ? panel : nullptr;
}

// Null for a file of neither kind or one that can't be loaded, on which MakePicture takes back its
// change of the resource.
LitRef<CLitActor> MakeDroppedActor(CLitViewport& viewport, const QRectF& rect, const QString& path,
                                   bool toPaperSpace) {
    if (CLitVectorImageManager::IsVectorImageFile(path))
        return MakeDroppedDrawing(viewport, rect, path, toPaperSpace);
    if (!CLitIO::IsImageFileExtension(path)) return nullptr;
    if (!toPaperSpace) return MakeDroppedPanel(viewport, rect.center().toPoint(), path);
    const LitRef<CLitImage> image = viewport.GetVornic()->GetTextureManager()->GetImage(path);
    if (!image) return nullptr;
    // Fits the image into the place without distortion: 400 by 200 in a place of 100 by 80 becomes
    // 100 by 50, around the same centre.
    QRectF shown(
        {}, QSizeF(image->GetWidth(), image->GetHeight()).scaled(rect.size(), Qt::KeepAspectRatio));
    shown.moveCenter(rect.center());
    return CLit2dWidgetImagePaperSpace::Create(viewport, shown, nullptr, path);
}

/// Within a place in pixels; it isn't in the document yet.
LitRef<CLitActor> MakePicture(CLitViewport& viewport, const QRectF& place, QString path,
                              bool toPaperSpace) {
    const CLitVornic& core = *viewport.GetVornic();
    // The chosen file is set and its image refreshed before anything looks it up by path. The
    // former entry is kept, because a failed drop has to put it back.
    const QString former = LitSetChosenPicture(*core.GetIOManager(), path);
    core.GetTextureManager()->RefreshImage(path);
    LitRef<CLitActor> actor = MakeDroppedActor(viewport, place, path, toPaperSpace);
    if (actor)
        // The document may take it along.
        core.GetIOManager()->GetFileOrigins().AddChosen(path);
    else
        core.GetIOManager()->SetResource(path, former);
    return actor;
}

/// On the sheet, at this height. 0 for a file that is no image or can't be read. Others are taken
/// into the document, where `path` is what they are called.
double MeasureWidth(const CLitVornic& core, QString& path, double height) {
    // Drawings are fitted into a square.
    if (CLitVectorImageManager::IsVectorImageFile(path)) return height;
    // The order counts: LitTakesPicture may change the path, and GetImage has to ask for the name
    // that results. The check of the extension comes first, so other files are not taken into the
    // document.
    const LitRef<CLitImage> image =
        CLitIO::IsImageFileExtension(path) && LitTakesPicture(core, path)
            ? core.GetTextureManager()->GetImage(path)
            : nullptr;
    // An image of 300 by 200 at height 100 is 150 wide. The height is a double, so nothing is cut
    // off by integer division.
    return image ? height * image->GetWidth() / image->GetHeight() : 0;
}

// Asked by both entry points before they touch a file, because added widgets go through the
// document's commands.
bool HasHistory(const CLitViewport& viewport) {
    return viewport.GetVornic() && viewport.GetVornic()->GetCommandManager();
}

} // namespace

CLitActor* DropFile(CLitViewport& viewport, const QPoint& point, const QString& path,
                    bool toPaperSpace) {
    if (!HasHistory(viewport)) return nullptr;
    // A place of 100 by 80 in device pixels at ratio 1, and of 200 by 160 at ratio 2, so it looks
    // equally large on either screen.
    QRectF place(QPointF(), QSizeF(100, 80) * viewport.GetPixelRatio());
    place.moveCenter(point);
    if (toPaperSpace)
        place = viewport.GetVornic()->GetPaperOutputManager()->MoveOntoPaper(place, viewport);
    const LitRef<CLitActor> actor = MakePicture(viewport, place, path, toPaperSpace);
    // Puts the actor into the document, which keeps it alive after the local reference ends; the
    // caller gets a bare pointer.
    if (actor) AddAnnotationWithFade(*actor);
    return actor.get();
}

QStringList DropFiles(CLitViewport& viewport, const QPoint& point, const QStringList& paths,
                      const std::function<void(CLitActor&)>& prepare) {
    // Nothing can be added, so all files count as failed.
    if (!HasHistory(viewport)) return paths;
    // The common height of all pictures: a quarter of the sheet, so 200 for a sheet 800 pixels
    // high. Without paper it is 100, scaled by the pixel ratio.
    const double height = viewport.GetPaper() ? viewport.GetPaperSizeInPixels().height() / 4.0
                                              : 100 * viewport.GetPixelRatio();
    QStringList failed;
    std::vector<std::pair<QString, double>> pictures; // with their widths
    double widest = 0;
    for (const QString& file : paths) {
        // A copy, since measuring may rename it; a file that fails here is reported under the name
        // it was dropped with.
        QString path = file;
        const double width = MeasureWidth(*viewport.GetVornic(), path, height);
        if (width > 0)
            pictures.emplace_back(path, width);
        else
            failed << file;
        // Failed files have width 0 and don't count.
        widest = std::max(widest, width);
    }
    QRectF place(0, 0, widest, height);
    place.moveCenter(point);
    // All places are as wide as the widest picture, so narrower ones fit with room to spare and
    // are centred in theirs below.
    const std::vector<QRectF> places =
        LitPlaceSideBySide(place, pictures.size(), LitGetSeenRoom(viewport, place.size()));
    std::size_t done = 0;
    for (const auto& [path, width] : pictures) {
        QRectF rect(0, 0, width, height);
        // Indexed by the widgets added so far, not by the pictures tried: after a failure the next
        // picture moves up and no gap is left.
        rect.moveCenter(places[done].center());
        LitRef<CLitActor> widget;
        // Measuring has already taken raster images into the document, so they are made directly.
        // Drawings were only given a width, and MakePicture still has to set and load their file.
        if (CLitVectorImageManager::IsVectorImageFile(path))
            widget = MakePicture(viewport, rect, path, true);
        else
            widget = CLit2dWidgetImagePaperSpace::Create(viewport, rect, nullptr, path);
        if (!widget) {
            failed << path;
            continue;
        }
        // Called while the widget is still outside the document, so it is added with the caller's
        // changes already made.
        if (prepare) prepare(*widget);
        // Counts added widgets alone. The flag is therefore false for the first one that succeeds,
        // even after failures, and true for those that follow.
        AddAnnotationWithFade(*widget, done++ > 0);
    }
    return failed;
}
