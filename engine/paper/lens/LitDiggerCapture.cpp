#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/paper/lens/Lit2dWidgetImageFromDigger.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/paper/lens/LitLensVisit.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/drawn/LitDragTransaction.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/viewport/LitUnseen.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QScopedValueRollback>
#include <QUuid>

#include <algorithm>
#include <cmath>

namespace {

constexpr int TEXT_CANNOT_CAPTURE_LENS = 21050;

/// The square inside the ring.
class LensImageRegion : public LitIImageRegion {
public:
    explicit LensImageRegion(const CLitDigger& digger) : m_digger(digger) {}
    QRectF GetImageRect(const CLitViewport&) const override {
        LitLensCircle circle = m_digger.GetCircle();
        circle.m_dRadius -= 3 * circle.m_dPixelRatio;
        return circle.GetSquare();
    }

private:
    const CLitDigger& m_digger;
};

/// A new file, which goes with the document; empty when it can't be written.
QString SaveLensCapture(CLitVornic& core, CLitBufferColor& image) {
    const QString folder = core.GetWorkFolder();
    if (folder.isEmpty()) return {};
    // Not a temporary file, which only its owner may read: documents take it along with its rights.
    const QString path =
        folder + "/vrk" + QUuid::createUuid().toString(QUuid::Id128) + QStringLiteral(".jpg");
    return image.SaveImage(path) ? path : QString();
}

/// The part that the ordinary picture shows at a pixel, or null.
CLitActor* PickPartNear(CLitViewport& viewport, const QPoint& pixel) {
    CLitKSelectionManager* const selections = viewport.GetSelectionManager();
    const QRect area(pixel - QPoint(2, 2), QSize(5, 5));
    return selections ? dynamic_cast<CLitActor*>(selections->PickAt(area, false, true)) : nullptr;
}

} // namespace

// Views that are shown for a moment have the picture, and the lens lies over it again afterwards.
CLit2dWidgetImagePaperSpaceFromDigger* CLitDigger::GetSourceWidget() const {
    return m_sourceWidget && m_sourceWidget->GetAssyRoot() && !LitUnseen::IsOn()
               ? m_sourceWidget.get()
               : nullptr;
}

bool CLitDigger::Reopen(CLitActor& picture) {
    const LitRef<CLit2dWidgetImagePaperSpaceFromDigger> widget(
        dynamic_cast<CLit2dWidgetImagePaperSpaceFromDigger*>(&picture));
    if (!widget || !IsReady()) return false;
    CLitViewport& viewport = *GetViewport();
    const bool isOpen = IsEnabled() && !m_sourceWidget;
    const bool wasOpen = ReleaseTarget(true) || isOpen;
    const LitDiggerState own = SaveState();
    SetRendererIndex(widget->m_lens.m_nRenderer);
    const LitDiggerState ownRenderer = SaveState();

    // The picture may have been moved or resized since.
    LitDiggerState state = widget->m_lens;
    state.m_fRadius = widget->GetWidth() / 2;
    state.m_position = {widget->GetLeft() + state.m_fRadius, widget->GetTop() + state.m_fRadius, 0};
    RestoreState(state);
    CancelDrag();
    viewport.SetInteractionMode(LitViewportMode::LIT_SELECT);
    SetEnabled(true);
    // Not before: what the viewport takes away lets go of both.
    m_sourceWidget = widget;
    m_ownStates = {ownRenderer, own};
    m_bWasOpen = wasOpen;
    // It shows the picture's place at any time.
    SetAnimated(false);
    if (CLitKSelectionManager* const selections = viewport.GetSelectionManager()) {
        selections->DropHover();
        selections->SetSelection(*LitValue<CLitSelection>());
    }
    viewport.GetVornic()->GetCommandManager()->PushCommand(LitMake<LitLensVisit>(*this, *widget),
                                                           false);
    viewport.Redraw();
    return true;
}

bool CLitDigger::ReleaseTarget(bool restore) {
    if (LitUnseen::IsOn()) return false;
    const LitRef<CLit2dWidgetImagePaperSpaceFromDigger> widget(GetSourceWidget());
    const std::vector<LitDiggerState> own = std::exchange(m_ownStates, {});
    m_sourceWidget = nullptr;
    SetAnimated(true);
    m_pHovered = nullptr;
    if (!GetViewport()) return false;
    if (restore)
        for (const LitDiggerState& state : own)
            RestoreState(state);
    // A lens that was opened for the picture alone would only cover it.
    return widget && m_bWasOpen;
}

// As fine as the document's images are for the whole window, and at least as the lens itself.
LitRef<CLitBufferColor> CLitDigger::RenderCapture() {
    constexpr double LARGEST = 1 << 14;
    CLitViewport& viewport = *GetViewport();
    CLitImageManager* const images = viewport.GetVornic()->GetImageManager();
    const CLitImageProperties* const profile = images ? images->GetCurrentProfile() : nullptr;
    const LensImageRegion region(*this);
    double side = std::ceil(region.GetImageRect(viewport).width());
    if (profile)
        side *= std::max(1.0, double(profile->GetHiResolutionSizeX()) / viewport.GetSize().width());

    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionSlaveParameter(2); // the size on paper follows from the pixels
    settings->SetHiResolutionSizeX(int(std::clamp(side, 1.0, LARGEST)));
    settings->SetHiResolutionSizeY(settings->GetHiResolutionSizeX());
    const QScopedValueRollback capturing(viewport.GetManager()->m_bDiggerCapture, true);
    return viewport
        .CaptureImage({.m_pSettings = &*settings, .m_nBitsPerPixel = 24, .m_pRegion = &region})
        .get();
}

bool CLitDigger::CaptureToImageWidget() {
    if (!IsReady()) return false;
    CLitViewport& viewport = *GetViewport();
    CLitVornic& core = *viewport.GetVornic();

    // These read the depth of the picture on the screen, which the tiles overwrite.
    viewport.CatchUp();
    CLitActor* part = nullptr;
    if (!m_bInterestOn)
        ReadInterestAt(GetCircle().m_center.toPoint());
    else if (const std::optional<QPointF> pixel = MakeView().Project(m_interest))
        part = PickPartNear(viewport, pixel->toPoint());

    const LitRef<CLitBufferColor> image = RenderCapture();
    const QString path = image ? SaveLensCapture(core, *image) : QString();
    if (path.isEmpty()) {
        // The lens stays over its picture: the next try may succeed.
        viewport.Redraw();
        platform::tell(platform::text(TEXT_CANNOT_CAPTURE_LENS));
        return false;
    }

    LitRef<CLit2dWidgetImagePaperSpaceFromDigger> widget(GetSourceWidget());
    const bool isNew = !widget;
    if (isNew) {
        widget = LitMake<CLit2dWidgetImagePaperSpaceFromDigger>(&core);
        widget->InitFromRectangle(viewport, GetCircle().GetSquare(), nullptr);
    }
    LitDragTransaction change(*widget);
    if (!isNew) change.BeginAll();
    const LitRef<CLitTexture> former = widget->GetTexture(0);
    ShowCapture(*widget, path, part);
    viewport.SetInspector(nullptr);
    if (isNew) {
        widget->CaptureNeutralSet();
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(core);
        AppendCreation(*step, core, std::array<CLitActor*, 1>{widget.get()});
        CommitStep(core, step);
    }
    change.Commit();
    // Undoing reads it again.
    if (former) core.GetTextureManager()->RemoveImage(former->GetImagePath());
    viewport.Redraw();
    return true;
}

void CLitDigger::ShowCapture(CLit2dWidgetImagePaperSpaceFromDigger& widget, const QString& path,
                             CLitActor* partOfInterest) {
    CLitDraw2dWidget* const drawable = widget.GetDrawable2d();
    if (!drawable) return;
    const CLitColor black(0, 0, 0);
    widget.m_lens = SaveState();
    widget.SetTexture(widget.GetVornic()->GetTextureManager()->GetTexture(path).get());
    CLitViewport& viewport = *GetViewport();
    widget.SetPixelRect(widget.GetVornic()->GetPaperOutputManager()->MoveOntoPaper(
                            GetCircle().GetSquare(), viewport),
                        &viewport);
    GetPicture(widget)->SetShape(LIT_SHAPE_ELLIPSE);
    drawable->m_bKeepAspectRatio = true;
    drawable->m_border->m_bBorder = true;
    drawable->m_border->m_pBorderStroke->m_color = black;
    drawable->m_lineStyle->m_pLineStroke->m_color = black;
    drawable->m_nAttachKind = m_bInterestOn ? LIT_ATTACH_ARC_TOOLTIP : LIT_ATTACH_NONE;
    widget.SetTarget(partOfInterest, m_interest);
    widget.UpdateHandles();
}
