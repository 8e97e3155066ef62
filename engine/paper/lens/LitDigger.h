#pragma once

#include "engine/paper/lens/LitDigClipPlane.h"
#include "engine/paper/lens/LitDiggerState.h"
#include "engine/paper/lens/LitDigPushButton.h"
#include "engine/paper/lens/LitLensPicture.h"
#include "engine/viewport/LitInspector.h"
#include "engine/views/LitView.h"

#include <array>
#include <memory>
#include <optional>
#include <vector>

class CLit2dWidgetImagePaperSpaceFromDigger;
class CLitBufferColor;
class CLitCmdChangePropertyMap;
class CLitSensor;

/// The round lens of a viewport. One of four renderers decides what it shows; handles on its rim
/// move it, resize it and set the depth, and a fan of buttons does the rest.
///
/// Its place and radius are millimetres of the sheet. With a centre of interest it shows the scene
/// around that point instead of what lies under it.
class CLitDigger : public CLitInspector, public CLitILensRenderers, public CLitIKeyOwner {
public:
    using Actors = CLitDigRenderer::Actors;
    static constexpr std::uint32_t RENDERER_COUNT = LIT_BUTTON_ZOOM + 1;

    /// A new lens follows the pointer until it is given a place or the left button is released.
    explicit CLitDigger(CLitViewport& viewport);
    ~CLitDigger() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDigger); }
    void DetachViewport() override;

    /// Geometry
    /// @{
    float GetRadius() const { return m_fRadius; }
    std::int32_t GetRingWidth() const { return m_nRingWidth; }
    /// Position and radius in device pixels.
    LitLensCircle GetCircle() const;
    bool IsInLens(const QPoint& point) const { return GetCircle().Contains(point); }
    /// @}

    /// Renderers
    /// @{
    CLitDigRenderer& GetCurrentRenderer() const { return *m_renderers[m_nRenderer]; }
    CLitDigClipPlane& GetClipPlaneRenderer() const;
    CLitModifiable* GetLensRenderer(CLitView::Part kind) override;
    const CLitModifiable* GetTool() const override { return &GetCurrentRenderer(); }
    float GetDepth() const { return GetCurrentRenderer().m_fDepth; }
    /// @}

    /// Handles and buttons
    /// @{
    /// False while an animation plays, and in images.
    bool ShowTools() const;
    const CLitDigPushButton& GetButton(LitLensButton kind) const { return *m_buttons[kind]; }
    const CLitDigWgtDepth& GetDepthSlider() const { return m_slider; }
    bool IsButtonActive(LitLensButton kind) const;
    /// The others lie hidden under the tools button, or the document's author doesn't grant them.
    bool ShowsButton(LitLensButton kind) const;
    /// From 0, the buttons hidden under the tools button, to 1, all at their places.
    double GetToolsSpread() const { return m_dToolsSpread; }
    /// @}

    /// State
    /// @{
    LitDiggerState SaveState() const;
    /// Values that no lens can have are ignored.
    void RestoreState(const LitDiggerState& state);
    /// @}

    /// Captured pictures
    /// @{
    /// Lays a picture of what the lens shows over its place and takes the lens away; when it was
    /// reopened over a picture, renews that one. False, and the user is told, when it fails.
    bool CaptureToImageWidget();
    bool Reopen(CLitActor& picture) override;
    bool HasTarget() const override { return GetSourceWidget(); }
    bool ReleaseTarget(bool restore) override;
    /// The picture over which the lens was reopened, while that is in the document.
    CLit2dWidgetImagePaperSpaceFromDigger* GetSourceWidget() const;
    /// @}

    void PrepareFrame() override;
    void DrawLensContent() override;
    void DrawLensOverlay() override;
    void Draw() override;

    void PrepareOpening(const QPoint& mouse, CLitPropertyMap& map) override;
    void AppendPlaceInSight(CLitPropertyMap& map) override;
    bool IsDragging() const override { return m_drag != Drag::LIT_NONE; }
    bool HasHandleAt(const QPoint& point) const override {
        return IsDragging() || HitWidget(point);
    }
    void CancelDrag() override { m_drag = Drag::LIT_NONE; }
    void TakeBackDrag() override;
    bool OnMouseMove(const LitMouse& mouse) override;
    bool OnLButtonDown(const LitMouse& mouse) override;
    bool OnLButtonUp(const LitMouse& mouse) override;
    void SetCursor() override;

    void FilterPickList(const QPoint& point, Actors& actors) override;
    bool BeginPick(const QPoint& corner1, const QPoint& corner2) override;
    void EndPick() override;
    std::vector<float> ReadPickDepths(const QRect& pixels) const override;
    std::optional<QPointF> FindPixel(const sglVec3f& point) const override;
    double GetScaleAt(const QPoint& point) const override;

    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    LitKeyOwnerKind GetKeyOwnerKind() const override { return LIT_KEYS_OF_LENSES; }
    /// These reach the renderers too.
    /// @{
    void SetAnimated(bool on) override;
    void SetTracksInSync(bool on) override;
    void SetShown(bool on) override;
    /// @}

private:
    enum class Drag { LIT_NONE, LIT_PLACE, LIT_RADIUS, LIT_DEPTH, LIT_LIGHT, LIT_INTEREST };

    /// There are a document, a camera and a window with a size.
    bool IsReady() const;
    QPointF ToPaper(const QPointF& pixel) const;
    void SetRadius(float radius);
    void Place(const sglVec3f& position);
    void SetRendererIndex(std::uint32_t index);
    bool UsesInterest() const { return m_bInterestOn || m_drag == Drag::LIT_INTEREST; }
    LitLensView MakeView(double scale = 1) const;
    /// The shown actors that the view may hold, on demand sorted along the ray through its middle.
    Actors CollectLensActors(const LitLensView& view, bool rayOrder) const;
    void ReadInterestAt(const QPoint& pixel);

    // Drawing
    bool HasContent() const;
    bool IsOnScreen() const;
    CLitSensor* GetHighlightedSensor() const;
    /// The candidates are those that the picture was chosen from.
    void DrawSelection(const Actors& candidates);
    void DrawHandles() const;

    // Mouse
    /// The button or handle that is to be seen at the point, or null.
    const CLitDigWidget* HitWidget(const QPoint& point) const;
    Drag GetDragOf(const CLitDigWidget* widget) const;
    void DragTo(const QPoint& point);
    void CommitDrag();
    bool ClickButton(LitLensButton kind);
    /// To be filled and pushed.
    LitRef<CLitCmdChangePropertyMap> MakeStep();
    void ToggleLock();
    void AnimateTools(bool expand);
    void Repaint();

    // Captures
    LitRef<CLitBufferColor> RenderCapture();
    void ShowCapture(CLit2dWidgetImagePaperSpaceFromDigger& widget, const QString& path,
                     CLitActor* partOfInterest);

    float m_fRadius = 50;
    std::int32_t m_nRingWidth = 5;
    bool m_bInterestOn = false;
    sglVec3f m_interest{0, 0, 0};
    std::uint32_t m_nRenderer = 0; // always below RENDERER_COUNT
    const std::array<LitRef<CLitDigRenderer>, RENDERER_COUNT> m_renderers;

    CLitDigWgtRing m_ring{*this};
    CLitDigWgtRay m_tab{*this};
    CLitDigWgtDepth m_slider{*this};
    std::array<std::unique_ptr<CLitDigPushButton>, LIT_BUTTON_COUNT> m_buttons;
    double m_dToolsSpread = 0;
    const CLitDigWidget* m_pHovered = nullptr;
    /// Since the left button went down on it.
    const CLitDigWidget* m_pPressed = nullptr;

    Drag m_drag = Drag::LIT_PLACE;
    /// From the pointer to the centre, in device pixels.
    QPointF m_grip;
    LitDiggerState m_dragStart;
    double m_dTabStart = 0;

    LitLensPicture m_picture;
    bool m_bPictureStale = true;
    /// What the picture shows highlighted; only compared.
    const CLitSensor* m_pPictureHighlight = nullptr;
    /// Keeps the storage of its passes from frame to frame.
    const std::unique_ptr<sglView> m_view;
    /// While something is picked in the lens.
    /// @{
    std::optional<LitLensView> m_pickView;
    std::optional<LitLensView::Scope> m_pick;
    /// @}

    LitRef<CLit2dWidgetImagePaperSpaceFromDigger> m_sourceWidget;
    /// How the lens was before it opened over a picture: the renderer that the picture uses, then
    /// all else.
    std::vector<LitDiggerState> m_ownStates;
    bool m_bWasOpen = false;
};
