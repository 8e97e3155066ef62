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
    return panel->GetShownTexture() ? panel : nullptr;
}

LitRef<CLitActor> MakeDroppedActor(CLitViewport& viewport, const QRectF& rect, const QString& path,
                                   bool toPaperSpace) {
    if (CLitVectorImageManager::IsVectorImageFile(path))
        return MakeDroppedDrawing(viewport, rect, path, toPaperSpace);
    if (!CLitIO::IsImageFileExtension(path)) return nullptr;
    if (!toPaperSpace) return MakeDroppedPanel(viewport, rect.center().toPoint(), path);
    const LitRef<CLitImage> image = viewport.GetVornic()->GetTextureManager()->GetImage(path);
    if (!image) return nullptr;
    QRectF shown(
        {}, QSizeF(image->GetWidth(), image->GetHeight()).scaled(rect.size(), Qt::KeepAspectRatio));
    shown.moveCenter(rect.center());
    return CLit2dWidgetImagePaperSpace::Create(viewport, shown, nullptr, path);
}

CLitActor* DropInto(CLitViewport& viewport, const QRectF& place, const QString& path,
                    bool toPaperSpace, bool joinsLastStep) {
    const LitRef<CLitActor> actor = LitMakePicture(viewport, place, path, toPaperSpace);
    if (actor) AddAnnotationWithFade(*actor, joinsLastStep);
    return actor.get();
}

QRectF GetDropPlace(const CLitViewport& viewport, const QPoint& point) {
    QRectF place(QPointF(), QSizeF(100, 80) * viewport.GetPixelRatio());
    place.moveCenter(point);
    return place;
}

bool HasHistory(const CLitViewport& viewport) {
    return viewport.GetVornic() && viewport.GetVornic()->GetCommandManager();
}

} // namespace

LitRef<CLitActor> LitMakePicture(CLitViewport& viewport, const QRectF& place, const QString& path,
                                 bool toPaperSpace) {
    const CLitVornic& core = *viewport.GetVornic();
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

CLitActor* DropFile(CLitViewport& viewport, const QPoint& point, const QString& path,
                    bool toPaperSpace) {
    if (!HasHistory(viewport)) return nullptr;
    const QRectF place = GetDropPlace(viewport, point);
    const CLitPaperOutputManager& paper = *viewport.GetVornic()->GetPaperOutputManager();
    return DropInto(viewport, toPaperSpace ? paper.MoveOntoPaper(place, viewport) : place, path,
                    toPaperSpace, false);
}

QStringList DropFiles(CLitViewport& viewport, const QPoint& point, const QStringList& paths) {
    if (!HasHistory(viewport)) return paths;
    const CLitPaperOutputManager& paper = *viewport.GetVornic()->GetPaperOutputManager();
    const std::vector<QRectF> places = LitPlaceSideBySide(
        GetDropPlace(viewport, point), std::size_t(paths.size()), paper.GetPaperExtent(viewport));
    QStringList failed;
    std::size_t done = 0;
    for (const QString& path : paths)
        if (DropInto(viewport, places[done], path, true, done > 0))
            ++done;
        else
            failed << path;
    return failed;
}
