#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/viewport/LitMouse.h"
#include "engine/viewport/LitTextRoom.h"
#include "engine/views/camera/LitIObsCamera.h"
#include "Fennix/values/LitColor.h"
#include "platform/Timers.h"
#include "sgl/sglVec.h"

#include <QRect>
#include <QSize>

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

class CLitActor;
class CLitAxis;
class CLitBBox;
class CLitBufferColor;
class CLitCamera;
class CLitCameraActor;
class CLitDigger;
class CLitImageProperties;
class CLitInspector;
class CLitNavigator;
class CLitPropEnum;
class CLitPropString;
class CLitRC;
class CLitRenderer;
class CLitIHotSpot;
class CLitIPaper;
class CLitQueryManager;
class CLitKSelectionManager;
class CLitITextEditing;
class CLitViewportManager;
class CLitVornic;
class QWindow;
struct LitImageRequest;
template <class T>
class CLitProp;
template <class T>
class CLitPropNumerical;

/// What receives the mouse and key events of a viewport.
enum class LitViewportMode : std::int32_t {
    LIT_NAVIGATE = 1,
    LIT_SELECT = 2,
    /// The active tool
    LIT_QUERY = 3,
    /// The active tool, while clicks select objects
    LIT_QUERY_SELECT = 4
};

/// How much of the frame a redraw renders again.
enum LitRedraw : int {
    /// The scene and all that lies over it.
    LIT_REDRAW_FULL = 0,
    /// Selection and highlights, over the last image of the scene
    LIT_REDRAW_OVERLAY = 1,
    /// Only highlights, over the last frame
    LIT_REDRAW_REPAINT = 2,
    /// The scene in the best quality, however long it takes
    LIT_REDRAW_HIGH_QUALITY = 3
};

/// One 3D view of the document in a window: it decides when what is drawn and shown, shares the
/// mouse and the keys among navigator, selection, tools and lens, and says what lies under a pixel.
/// Points and sizes are device pixels, counted from the upper left corner.
///
/// Whatever an operation needs (window, manager, document, camera) may be missing; it then does
/// nothing, or answers that there is nothing.
class CLitViewport : public CLitModifiable, public CLitIObsCamera {
public:
    CLitViewport();
    ~CLitViewport() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitViewport); }
    bool IsViewport() const override { return true; }

    /// Parts of the viewport; all but the renderer may be null
    /// @{
    /// Called before the window is shown. Null releases the render context.
    void SetRenderWindow(QWindow* window);
    /// An offscreen viewport renders images that can be read back.
    void SetOffscreen();
    QWindow* GetWindow() const { return m_pWindow; }
    CLitRC* GetRenderContext() const { return m_renderContext.get(); }
    CLitRenderer& GetRenderer() const { return *m_renderer; }
    /// Called by the manager, which lists the viewport.
    void SetManager(CLitViewportManager* manager);
    CLitViewportManager* GetManager() const { return m_pManager; }
    CLitVornic* GetVornic() const;
    CLitNavigator* GetNavigator() const { return m_navigator.get(); }
    /// The navigator's.
    CLitCamera* GetCamera() const;
    /// Managers of the document that take part in its input and its paper.
    /// @{
    CLitKSelectionManager* GetSelectionManager() const;
    CLitQueryManager* GetQueries() const;
    CLitIPaper* GetPaper() const;
    /// @}
    /// The camera actor that it follows; the document's own in place of a missing one.
    CLitCameraActor* GetCameraActor() const;
    /// Counts all viewports of the process from 0.
    std::int32_t GetSerialNumber() const { return m_nSerialNumber; }
    /// Identifier that saved views use for the viewport.
    std::uint32_t GetNumber() const { return m_nNumber; }
    /// Called before the window is destroyed; the viewport can't be used afterwards.
    void OnDestroy();
    /// @}

    /// Drawing
    /// @{
    /// Handles a paint event of the window.
    void OnPaint();
    /// Redraws once control returns to the event loop; several calls lead to one redraw. Ignored
    /// while redraws are locked, before the first paint event, and while an animation plays.
    ///
    /// LIT_REDRAW_HIGH_QUALITY is drawn at once, and so is every mode while presenting is locked.
    void Redraw(int mode = LIT_REDRAW_FULL);
    void RedrawNow(int mode = LIT_REDRAW_FULL);
    /// Starts a full redraw after half a second without another request.
    void RedrawLater();
    /// Drivers need long for the first frame of a scene, so it is drawn without anti-aliasing and
    /// smoothed afterwards.
    void HurryNextPicture() { m_bHurried = true; }
    /// Draws one frame at once, for drags and animations. `overlay` adds the selection, `present`
    /// shows the frame. With `intoFrameBuffer` the frame can be read from the scene's frame buffer,
    /// otherwise it is drawn to the bound target.
    void Draw(bool overlay = true, bool present = true, bool intoFrameBuffer = true);
    /// Draws such a frame once control returns to the event loop; several calls lead to one frame.
    void DrawSoon();
    /// Draws pending redraws at once, for callers that read the image.
    void CatchUp();
    /// Shows the last frame with temporary drawings over it, which the next frame doesn't contain.
    void ShowWith(const std::function<void()>& draw, bool withHighlights = false);
    /// Stacks of locks for redrawing and for presenting frames; the top entry counts. Pushing false
    /// lifts an outer lock for a while.
    /// @{
    void PushRedrawLock(bool locked) { m_redrawLocks.push_back(locked); }
    void PopRedrawLock();
    bool IsRedrawLocked() const { return !m_redrawLocks.empty() && m_redrawLocks.back(); }
    void PushPresentLock(bool locked) { m_presentLocks.push_back(locked); }
    void PopPresentLock();
    bool IsPresentLocked() const { return !m_presentLocks.empty() && m_presentLocks.back(); }
    /// @}
    /// True once the first frame has been drawn.
    bool WasPainted() const { return !m_bFirstPaintPending; }
    bool IsRedrawing() const { return m_bRedrawing; }
    bool IsPreparingFrame() const { return m_bPreparingFrame; }
    /// The line that the preference "StatsDisplay" shows.
    QString GetStatisticsText() const;
    float GetFps() const { return m_fFps; }
    float GetAverageFps() const { return m_fAverageFps; }
    /// Number of frames in the average.
    int GetFrameCount() const { return m_nFrames; }
    void ResetAverageFps() { m_nFrames = 0; }
    /// The next whole picture is drawn anew, with the shadow on the ground.
    void DropCachedImage();
    /// @}

    /// Images; null when they can't be made
    /// @{
    /// A frame that isn't shown, without compass and selection, at the window's size.
    LitForwardRef<CLitBufferColor> ReadPicture();
    /// Rendered in tiles, at the size given by the settings.
    LitForwardRef<CLitBufferColor> CreateHighResolutionImage(const CLitImageProperties& settings,
                                                             const LitImageRequest& request);
    /// One of the two, depending on the settings.
    LitForwardRef<CLitBufferColor> CaptureImage(const LitImageRequest& request);
    /// The same into a file, in the format of its extension and with the profile's inlay text.
    /// Tells the user when it fails.
    bool SaveImage(const QString& path, const LitImageRequest& request);
    /// @}

    /// Input, as the window gets it
    /// @{
    /// `isSecond`: of a double-click.
    void OnLButtonDown(const LitMouse& mouse, bool isSecond = false);
    void OnLButtonUp(const LitMouse& mouse);
    /// The click that is being handled has followed a link, and begins no double-click. A second
    /// one right after it does nothing, unless that `repeats` a step.
    void EndClick(bool repeats);
    void OnMButtonDown(const LitMouse& mouse);
    void OnMButtonUp(const LitMouse& mouse);
    void OnRButtonDown(const LitMouse& mouse);
    void OnRButtonUp(const LitMouse& mouse);
    void OnMouseMove(const LitMouse& mouse);
    /// 120 a notch, positive away from the user.
    void OnMouseWheel(const LitMouse& mouse, int delta);
    /// `key` is a Qt::Key. Auto-repeated presses are passed on, auto-repeated releases aren't.
    /// @{
    void OnKeyDown(int key);
    void OnKeyUp(int key);
    /// @}
    /// Ctrl, Shift and Alt as they are: their own press or release may have gone elsewhere.
    void TrackModifierKeys(Qt::KeyboardModifiers keys);
    void OnChar(const QString& text);
    /// Called after the second press, in addition to the press and release events.
    /// @{
    /// False when a text editor, the compass, the lens, a tool or a link has taken a press.
    bool OnLButtonDblClk(const LitMouse& mouse);
    void OnOtherButtonDblClk(const LitMouse& mouse);
    /// @}
    /// True when the two points are within the click tolerance.
    bool IsWithinClick(const QPoint& first, const QPoint& second) const;
    /// Position of the last press of the left button.
    const QPoint& GetPressPoint() const { return m_pressPoint; }
    void OnMouseLeave();
    void OnSetFocus();
    void OnSize(int width, int height);

    /// Commands of the window that have a key here: the window says how to run them.
    enum ViewCommand { LIT_HIDE_SELECTION, LIT_TOGGLE_COLLABORATION, LIT_TOGGLE_PMI };
    void SetCommandHandler(std::function<void(ViewCommand)> handler) {
        m_runCommand = std::move(handler);
    }

    bool IsCtrlDown() const { return m_bCtrlDown; }
    bool IsShiftDown() const { return m_bShiftDown; }
    bool IsAltDown() const { return m_bAltDown; }
    Qt::KeyboardModifiers GetKeys() const;
    /// @}

    /// Numbered timers of the window. The viewport handles the numbers below, the navigator all
    /// others.
    /// @{
    enum Timer : int {
        LIT_TIMER_TOOLTIP = 11002,
        LIT_TIMER_REDRAW = 11057,
        LIT_TIMER_THUMBNAILS = 11058,
        LIT_TIMER_RESET_DISPLAY = 11249,
        LIT_TIMER_QUERY = 11324,
        LIT_TIMER_BLINK = 11351,
    };
    void SetTimer(int timer, int milliseconds) { m_timers.start(timer, milliseconds); }
    void KillTimer(int timer) { m_timers.stop(timer); }
    void OnTimer(int timer);
    /// @}

    /// Modes and cursor
    /// @{
    LitViewportMode GetInteractionMode() const { return m_nMode; }
    /// With `spread` the mode is set in all viewports if the preferences say so.
    void SetInteractionMode(LitViewportMode mode, bool spread = true);
    /// A drag, a tool, a mode of the mouse, an edited text or a moving camera, which Escape ends.
    bool IsAtWork() const;
    /// The cursor that fits what the mouse would do now.
    void UpdateCursor();
    /// A number of the program's cursors, for this window.
    void SetCursor(int cursor);
    /// Counted mouse capture: every call that starts it needs one that ends it.
    /// @{
    void BeginCapture();
    void EndCapture();
    /// @}
    /// Where the mouse is now; empty without a window.
    std::optional<QPoint> GetCursorPos() const;
    /// @}

    /// Picking
    /// @{
    struct Ray {
        sglVec3f m_origin;
        /// Its length is the distance between the eye and its target.
        sglVec3f m_direction;
    };
    std::optional<Ray> ScreenToWorld(const QPoint& pixel) const;
    CLitAxis GetPickAxis(const QPoint& pixel) const;
    /// False when nothing is drawn there: the point then lies in the middle of the depth that the
    /// camera sees, and stays as it was without a camera.
    bool ReadPointAtPixel(const QPoint& pixel, sglVec3f& point) const;
    /// How far along the view axis the surfaces lie that the picture shows in these pixels, from
    /// where their rays begin. Row by row; infinite where nothing is drawn.
    std::vector<double> ReadDistances(const QRect& pixels) const;
    /// The same as values of the depth buffer.
    std::vector<float> ReadDepths(const QRect& pixels) const;
    /// Also tests the pixel's surroundings: rings up to the radius, with one pixel for each sector.
    bool ReadPointNearPixel(const QPoint& pixel, sglVec3f& point, float radius, int rings,
                            int sectors) const;
    /// Nearest first, followed by those in the lens.
    /// `hidden` asks for those behind the surface that is seen there too.
    void GetPickCandidates(const QPoint& pixel, std::vector<CLitActor*>& actors,
                           bool hidden = false) const;
    /// True when one of the actors has a link, of its own or from a hot spot.
    bool HasLinkAt(const QPoint& pixel) const;
    /// @}

    /// Size and paper
    /// @{
    QSize GetSize() const;
    /// Device pixels per logical pixel.
    double GetPixelRatio() const;
    /// Width by height; 0 without a size.
    double GetAspect() const;
    /// From 0.25 to 10. Shows the paper.
    void SetZoom(float factor, bool redraw);
    float GetZoom() const { return m_paper.m_fZoom; }
    /// In paper units.
    std::array<float, 2> GetPan() const { return m_paper.m_pan; }
    void SetPan(const std::array<float, 2>& pan);
    /// Zoom and pan together with the room that the window gives to texts beside a hidden sheet
    /// @{
    float GetSeenZoom() const { return m_paper.m_fZoom * m_room.m_shown.m_fZoom; }
    std::array<float, 2> GetSeenPan() const;
    /// In parts of the viewport's width and height.
    std::array<float, 2> GetPanFraction() const;
    /// @}
    /// Until the window gets another size.
    void SetRoom(const LitSheetPart& room);
    LitWindowRoom GetRoom() const;
    /// If the window had another size, the texts that were whole there are whole here from the next
    /// frame on, when they have their places.
    void ReturnToRoom(const LitWindowRoom& room);
    /// Texts follow the camera, and get their room at once.
    void PrepareTexts();
    const LitTextRoom& GetTextRoom() const { return m_room; }
    void SaveZoom();
    void RestoreZoom();
    void ResetZoom();
    /// Of the paper, what the viewport shows, in paper units; kept by the paper output.
    const QRectF& GetPaperRect() const { return m_paperRect; }
    void SetPaperRect(const QRectF& rect) { m_paperRect = rect; }
    /// True when the point lies outside the paper, while a paper is used.
    bool IsOutsidePaper(const QPoint& pixel) const;
    QSize GetPaperSizeInPixels() const;
    double GetPaperAspect() const;

    /// Width by height of the part of the window that is drawn in; 0 or less for all of it.
    float GetAspectRatio() const { return m_fAspectRatio; }
    void SetAspectRatio(float ratio);
    /// The window layer lays itself out anew when that part or the colour around it changes.
    void SetLayoutHandler(std::function<void()> handler) { m_layOut = std::move(handler); }
    enum AspectClass : std::int32_t {
        LIT_ASPECT_FREE = 0,
        LIT_ASPECT_OTHER = 1,
        LIT_ASPECT_16_9 = 2,
        LIT_ASPECT_4_3 = 3
    };
    AspectClass GetAspectClass() const;
    /// Of the window's area the part that is drawn in; the rest has the letterbox colour.
    QRect GetLetterboxRect(const QRect& client) const;
    const CLitColor& GetLetterboxColor() const { return m_letterboxColor; }
    void SetLetterboxColor(const CLitColor& color);
    /// The background where neither the document nor a view has one: that of new documents, unless
    /// the program around the viewport has its own.
    void SetPageColor(const CLitColor& color) { m_pageColor = color; }
    /// @}

    /// While a large image is drawn tile by tile, what is measured in pixels grows by these; 1
    /// otherwise
    /// @{
    double GetHighResLineScale() const;
    double GetHighResSizeScale() const;
    int GetHighResTileColumn() const;
    int GetHighResTileRow() const;
    /// @}

    /// The lens
    /// @{
    CLitInspector* GetInspector() const { return m_inspector.get(); }
    bool IsInspectorActive() const;
    void SetInspector(LitForwardRef<CLitInspector> inspector, bool restore = true);
    bool InspectorPickRect(const QPoint& corner1, const QPoint& corner2);
    void InspectorEndPick();
    /// Created on first use; null in a program without the lens.
    CLitDigger* GetDigger();
    /// The lens through the interface that viewports know; null before its first use.
    CLitInspector* GetDiggerAsInspector() const;
    using DiggerMaker = LitForwardRef<CLitDigger> (*)(CLitViewport& viewport);
    static inline DiggerMaker s_pMakeDigger = nullptr;
    /// False when a lens is put aside already.
    bool ShowDigger();
    bool HideDigger();
    /// @}

    /// Actors that the next picture highlights
    /// @{
    using HotSpotMap = std::map<CLitActor*, CLitIHotSpot*>;
    const HotSpotMap& GetHotSpotMap() const { return m_hotSpots; }
    void ClearHotSpotMap() { m_hotSpots.clear(); }
    /// The first enabled one that holds the actor, or null.
    CLitIHotSpot* FindHotSpot(const CLitActor& actor) const;
    /// @}

    /// The navigator's camera and the scene
    /// @{
    void UpdateClipPlanes();
    void UpdateTargetDistance();
    void FitNavigatorToBox(const CLitBBox& bound);
    /// Switched off while the user drags the camera actor.
    void SetCameraObserved(bool on) { m_bCameraObserved = on; }
    /// Whether the camera does now what its camera actor does.
    bool ForwardsCameraEvents() const;
    /// @}
    void CollectShownActors(std::vector<CLitActor*>& actors) const;
    void CollectDisplayedActors(std::vector<CLitActor*>& actors) const;
    void ResetDisplayWithPrompt();

    /// Properties
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    void ApplyNeutralValue(CLitIModifier* modifier) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    /// The number of the camera actor to follow.
    void SetCameraActorIndex(CLitPropEnum* number);
    /// @}

    void OnCameraLocationChanged(CLitActor* camera, CLitPropLocation* location) override;
    void OnCameraProjectionChanged(CLitActor* camera, CLitProp<bool>* on) override;
    void OnCameraHeightChanged(CLitActor* camera, CLitPropNumerical<float>* height) override;
    void OnCameraFovChanged(CLitActor* camera, CLitPropNumerical<float>* fov) override;

private:
    class Scheduler;
    /// Where the last frame is stored.
    enum class Picture {
        LIT_NONE,
        /// In the frame buffer of the scene, without what lies over it.
        LIT_SCENE,
        /// Beside it, with the selection.
        LIT_WITH_OVERLAY
    };

    void ReleaseResources();
    void EnableInspector(CLitInspector& inspector, bool on);
    CLitITextEditing* GetTextEditing() const;
    bool IsPlaying() const;
    bool HasActiveQuery() const;

    // Drawing
    bool CanRedraw() const;
    void RunRequestedRedraw();
    void DrawWholeScene(bool highQuality);
    void DrawScene(bool intoFrameBuffer);
    void ResizeFrameBuffers();
    void DrawContents();
    void PrepareFrame();
    bool TakeRoom();
    void FinishFrame();
    void KeepPicture(bool overlay);
    void ShowPicture(bool fresh);
    void ShowResized();
    bool HasSelectionOverlay() const;
    void DrawSelectionOverlay();
    void Present();
    void MeasureFrame(double milliseconds);
    void UpdateHotSpotMap();
    void DrawHighlights();
    void HighlightHovered(CLitKSelectionManager& selections);
    void DrawHotSpotHighlights(const CLitKSelectionManager& selections);
    void ShowHoverPrompt(CLitActor* actor, bool hovering);
    void DrawStatistics();
    void DrawFrameBufferThumbnails();
    bool LacksThumbnails() const;
    void MakeThumbnails();

    // Input
    bool PressCompass(const QPoint& point);
    bool HoverCompass(const LitMouse& mouse);
    bool OfferToInspector(bool (CLitInspector::*handler)(const LitMouse&), const LitMouse& mouse);
    void StartTemporaryNavigation();
    void EndTemporaryNavigation(const LitMouse& mouse);
    void EditClickedText(CLitKSelectionManager& selections);
    bool TrackModifierKey(int key, bool down);
    bool HandleShortcut(int key);
    void KeyboardNavigate(int key);
    void ChangeFlySpeed(float factor);
    bool TogglePlay(bool paused);
    void RunCommand(ViewCommand command) {
        if (m_runCommand) m_runCommand(command);
    }
    void ToggleDigger();
    void ToggleInertia();

    // Paper
    void ApplyPaper();

    // Properties
    struct Listing;
    void AddCamera(Listing& properties);
    void AddDepthOfField(Listing& properties);
    void AddFormat(Listing& properties);
    void AddBackground(Listing& properties);
    void AddLights(Listing& properties);
    void AddRendering(Listing& properties);
    void AddGroundShadow(Listing& properties);
    void AddEffects(Listing& properties);
    void AddGround(Listing& properties);
    void AddBackgroundImage(Listing& properties);
    void AddAxes(Listing& properties);
    void AddLighting(Listing& properties);
    void AddLocks(Listing& properties);
    void StoreNeutralLook();
    void SetAspectFormat(CLitPropEnum* format);
    void SetAspect(CLitPropNumerical<float>* ratio);
    void SetVerticalAxis(CLitPropEnum* axis);
    void SetActiveCSByIndex(CLitPropEnum* index);
    void SetActiveCSByGuid(CLitPropString* guid);
    void SetShowSharedEdges(CLitPropEnum* level);
    void SetStyleProperty(CLitPropString* style);

    const std::int32_t m_nSerialNumber;
    std::uint32_t m_nNumber = 0;
    CLitViewportManager* m_pManager = nullptr; // not owned
    QWindow* m_pWindow = nullptr;              // not owned
    LitForwardRef<CLitRC> m_renderContext;
    LitForwardRef<CLitRenderer> m_renderer;
    LitForwardRef<CLitNavigator> m_navigator;
    platform::Timers m_timers;
    std::unique_ptr<Scheduler> m_scheduler;

    LitViewportMode m_nMode = LitViewportMode::LIT_SELECT;
    // What the middle or right button interrupted.
    std::optional<LitViewportMode> m_savedMode;
    int m_nCaptures = 0;
    std::optional<QPoint> m_lastMouse;
    QPoint m_pressPoint;
    // Keys that went down here, and alone: releases also come of those that a menu has taken.
    std::set<int> m_plainKeys;
    bool m_bCtrlDown = false;
    bool m_bShiftDown = false;
    bool m_bAltDown = false;
    bool m_bLeftClickPending = false;
    bool m_bClickChangedSelection = false;
    bool m_bCompassHit = false;
    // The lens took the last mouse move, and with it the cursor.
    bool m_bInspectorHasMouse = true;
    // How many of the last two presses of the left button, in a row, nobody else has taken.
    std::uint8_t m_nScenePresses = 0;
    // The last press of the left button was for a tool or a link: the second one of a double-click
    // does nothing.
    bool m_bOneClick = false;

    LitForwardRef<CLitInspector> m_inspector;
    LitForwardRef<CLitInspector> m_savedInspector;
    LitForwardRef<CLitDigger> m_digger;

    std::vector<bool> m_redrawLocks;
    std::vector<bool> m_presentLocks;
    std::optional<int> m_requestedRedraw;
    bool m_bFrameRequested = false;
    Picture m_picture = Picture::LIT_NONE;
    QSize m_pictureSize;
    bool m_bFirstPaintPending = true;
    bool m_bRedrawing = false;
    /// One sample a pixel until the next whole frame.
    bool m_bDraft = false;
    bool m_bHurried = true;
    bool m_bResetDisplay = true;
    bool m_bPreparingFrame = false;
    float m_fFps = 100.0f;
    float m_fAverageFps = 100.0f;
    int m_nFrames = 0;

    HotSpotMap m_hotSpots;

    LitSheetPart m_paper, m_savedPaper;
    LitTextRoom m_room, m_savedRoom;
    QRectF m_paperRect{0, 0, 100, 100};
    float m_fAspectRatio = -1.0f;
    CLitColor m_letterboxColor{0, 0, 0};
    std::optional<CLitColor> m_pageColor;
    std::function<void()> m_layOut;
    std::function<void(ViewCommand)> m_runCommand;

    std::int32_t m_nCameraActor = -1;
    bool m_bCameraObserved = true;
};
