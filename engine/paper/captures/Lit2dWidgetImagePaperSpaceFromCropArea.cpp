/*
 * Makes and retakes pictures of saved views that lie on the sheet. CreateViewImagePanel builds the
 * widget, commits it as one step and only then calls Update, which works out the print width and
 * goes through CLitUpdatableCapture::Update back into Capture here. Capture has SavePicture write
 * an image file, then loads that file as the widget's texture. A picture that is linked to its
 * view is taken of the whole sheet, another one only of the area that FindShownImageArea gives.
 */
#include "engine/paper/captures/Lit2dWidgetImagePaperSpaceFromCropArea.h"

#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeActorView.h"
#include "engine/commands/views/LitCmdFade.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/passes/images/LitImageSize.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropLink.h"
#include "platform/TellLater.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>
#include <array>

namespace {

using ViewPicture = CLit2dWidgetImagePaperSpaceFromCropArea;

const LitWidgetRegistrar<ViewPicture, CLitDraw2dWidgetImagePaperSpace> s_viewPictures{
    "CLit2dWidgetImagePaperSpaceFromCropArea"};

/// The former picture stays: copies of the widget show it, and so does an undo.
QString FindFreePath(const QString& wanted) {
    const QFileInfo file(wanted);
    // With "Image2D_7.jpg" and "Image2D_7_2.jpg" on disk, the result is "Image2D_7_3.jpg". Only
    // the last dot separates the suffix, so "a.b.jpg" becomes "a.b_2.jpg".
    QString path = wanted;
    for (int number = 2; QFile::exists(path); ++number)
        path = file.dir().filePath(
            QStringLiteral("%1_%2.%3").arg(file.completeBaseName()).arg(number).arg(file.suffix()));
    return path;
}

} // namespace

LitRef<ViewPicture> ViewPicture::CreateFromView(CLitViewport& viewport, const QPoint& point,
                                                CLitView& view) {
    CLitVornic* const core = viewport.GetVornic();
    const CLitPaperOutputManager* const paper = core ? core->GetPaperOutputManager() : nullptr;
    if (!paper) return nullptr;
    const auto widget = LitMake<ViewPicture>(core);
    // SetView reads the paper size from the widget's document, so the widget has to be made with
    // one. Being linked makes SavePicture take the whole sheet, and lets LeadsOn count this
    // picture among those that lead somewhere.
    widget->SetView(view, true);
    // The division is done in floating point: a sheet of 1200 by 900 pixels gives 200 by 150, one
    // of 1000 by 700 gives about 166.7 by 116.7.
    QRectF rect(QPointF(), QSizeF(paper->GetPaperScreenSize(viewport)) / 6);
    rect.moveCenter(point);
    // A point near the edge of the sheet would leave part of the centred rectangle outside, so it
    // is shifted before the widget gets it.
    widget->InitFromRectangle(viewport, paper->MoveOntoPaper(rect, viewport), nullptr);
    widget->GetDrawable2d()->m_bKeepAspectRatio = true;
    // ReleaseView removes only views that have this flag. Without it the view outlives the
    // picture.
    view.m_bUsedByUpdatableCapture = false;
    return widget;
}

void ViewPicture::SetupViewLink(const CLitView& view) {
    // Not as edits of their own, each of which could be undone.
    const auto set = [this]<class Property>(const LitRef<Property>& property, const auto& value) {
        // The modifier passes on the value that the property holds at that moment, so the value is
        // set first.
        property->SetValue(value);
        FindModifier(property->GetNameID(), true)->Apply(property.get());
    };
    set(LitMake<CLitProp<CLitLink>>(u"Link"), CLitLink(QStringLiteral("view://") + view.GetName()));
    set(LitMake<CLitProp<bool>>(u"ActorCurve.Border"), true);
    set(LitMake<CLitPropColor>(u"ActorCurve.Border.Color"), CLitColor(0, 0, 0));
    set(LitMake<CLitPropColor>(u"Actor.Color"), CLitColor(255, 255, 255));
}

// The view, its name, the link flag and the paper size belong to the second base class, which the
// image's own copying doesn't cover.
void ViewPicture::CopyFrom(const CLitModifiable& source) {
    CLit2dWidgetImagePaperSpace::CopyFrom(source);
    CopyCaptureFrom(source);
}

void ViewPicture::GetModifiers(CLitModifierList& list, bool all) {
    CLit2dWidgetImagePaperSpace::GetModifiers(list, all);
    // This gets the list once the base class has filled it, and before the properties of the
    // capture join.
    TakePathOutOfAnimation(list);
    AppendCaptureModifiers(list, all);
}

void ViewPicture::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (const platform::XmlElement element = WriteAnnotationElement(parent, context))
        WriteViewName(element);
}

bool ViewPicture::SavePicture(CLitViewport& viewport, const CLitImageProperties& profile,
                              const QString& path) const {
    const CLitView* const view = FindView();
    // Without its view there is nothing to take, and Capture then leaves the widget as it was.
    if (!view) return false;
    if (!IsLinkedToView())
        return viewport.SaveImage(path, {.m_pSettings = &profile,
                                         .m_nBitsPerPixel = 24,
                                         .m_pRegion = FindShownImageArea(viewport)});

    // From here on the whole sheet is taken, with settings of its own instead of the caller's
    // profile.
    const QSize sheet = m_pVornic->GetPaperOutputManager()->GetPaperScreenSize(viewport);
    LitValue<CLitImageProperties> settings; // the height follows from the width
    // At least half the sheet's width on the screen: for a sheet of 1600 pixels, a print width of
    // 500 gives 800, and one of 1200 stays 1200.
    settings->SetHiResolutionSizeX(std::max(sheet.width() / 2, m_nPrintWidth));
    return viewport.SaveImage(path, {.m_pSettings = &*settings, .m_nBitsPerPixel = 24});
}

bool ViewPicture::Update() {
    constexpr double MILLIMETRES_PER_INCH = 25.4;
    // While its view is applied, the picture may have another size.
    m_nPrintWidth = LitGetPrintWidth(
        CLitPaperOutputManager::ScreenToPaperLength(GetViewport(), GetScreenRect().width()) /
        MILLIMETRES_PER_INCH);
    return CLitUpdatableCapture::Update();
}

bool ViewPicture::Capture(CLitViewport& viewport) {
    CLitImageManager* const images = m_pVornic->GetImageManager();
    const CLitImageProperties* const profile = images ? images->GetCurrentProfile() : nullptr;
    CLitTextureManager* const textures = m_pVornic->GetTextureManager();
    // A new name for each picture also gives the widget a new path, by which a retake can be told
    // from the former picture and undone.
    const QString path = FindFreePath(BuildFilePath());
    // Up to here the widget is untouched, so a failure keeps the picture that it has.
    if (!profile || !textures || !SavePicture(viewport, *profile, path)) return false;

    m_pVornic->GetIOManager()->SetResource(path, path);
    // Dropped before the texture is asked for, so that the file just written is loaded and not an
    // image held under the same path.
    textures->RemoveImage(path);
    const LitRef<CLitTexture> texture = textures->GetTexture(path);
    if (!texture) return false;
    SetTexture(texture.get());
    KeepImagePath();
    return true;
}

/// People go on from one picture on the sheet to the next: those of the animation also lie where
/// they lead.
static void AppendWayOn(CLitCmdComposite& step, CLitVornic& core, ViewPicture& added) {
    // One command collects the records for all views. With two other pictures that lead on, there
    // are up to five: the new picture in its own view, and two for each of the others.
    const auto join = LitMake<CLitCmdChangeActorView>(core.GetViewportManager());
    const auto show = [&join](ViewPicture& picture, const ViewPicture& target) {
        CLitView* const view = target.FindView();
        // Others hide nothing.
        if (view && view->m_applied.m_bObject && view->m_applied.m_bVisibility &&
            !view->m_applied.m_bSelection)
            join->SetShown(picture, *view, true);
    };
    show(added, added);
    LitActorList actors;
    core.GetSceneManager()->GetAllActors(actors);
    for (CLitActor* const actor : actors)
        if (auto* const other = dynamic_cast<ViewPicture*>(actor); other && other->LeadsOn()) {
            // Both directions are needed: the new picture has to be there in the view of the other
            // one, and the other one in the view of the new.
            show(added, *other);
            show(*other, added);
        }
    if (!join->IsEmpty()) step.AddCommand(join);
}

ViewPicture* CreateViewImagePanel(CLitViewport& viewport, const QPoint& point, CLitView& view) {
    // Declared first, so it is destroyed last, after the undo limit has been restored.
    const platform::TellLater messages;
    const LitRef<ViewPicture> widget = ViewPicture::CreateFromView(viewport, point, view);
    if (!widget) return nullptr;
    CLitVornic& core = *viewport.GetVornic();
    // The link, border and colours are set before CaptureNeutralSet and before the widget is
    // added, so they belong to its initial state and need no commands.
    widget->SetupViewLink(view);
    const LitRef<CLitCmdComposite> step = MakeCompositeStep(core);
    widget->CaptureNeutralSet();
    const auto add = LitMake<CLitCmdChangeActors>(&core);
    add->AddActor(widget.get());
    step->AddCommand(add);
    // Only the opacity gets keys: the picture is still to come.
    AppendFadeIn(*step, core, std::array<CLitActor*, 1>{widget.get()}, false);
    // What is noted in a view stays there.
    if (LitFindKeeperOfNew(core) != LitKeeper::VIEW) AppendWayOn(*step, core, *widget);
    CLitCommandManager& history = *core.GetCommandManager();
    // Also where nothing can be undone later.
    const std::uint32_t limit = history.GetUndoLimit();
    // A limit of 0 becomes 1, so that the step stays in the history long enough for TakeBack; a
    // limit of 20 stays 20. The guard restores it on both ways out.
    history.SetUndoLimit(std::max(limit, 1u));
    const auto restoreLimit = qScopeGuard([&] { history.SetUndoLimit(limit); });
    CommitStep(core, step);
    widget->Update();
    // The widget was made without a picture, so a texture here means that Capture has succeeded.
    if (widget->GetTexture(0)) return widget.get();
    // Without its picture nobody would see it or find it with the mouse.
    history.TakeBack();
    return nullptr;
}
