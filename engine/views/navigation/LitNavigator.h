#pragma once

#include "engine/animation/LitKeyOwner.h"
#include "engine/document/core/LitForwardRef.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitLocation.h"
#include "engine/viewport/LitMouse.h"
#include "engine/viewport/LitTextRoom.h"
#include "engine/views/camera/LitCameraModifiers.h"

#include <QElapsedTimer>
#include <QPointF>
#include <QSize>

#include <array>
#include <optional>

class CLitCamera;
class CLitCameraActor;
class CLitPropLocation;
class CLitPropertySet;
class CLitViewport;
class CLitVornic;

/// What a drag does to the view. The numbers of CLitNavigationMap, and those that only navigators
/// know.
enum LitNavigation : std::int32_t {
    LIT_NAVIGATION_NONE = 0,
    LIT_NAVIGATION_PAN = 1,
    LIT_NAVIGATION_ZOOM = 2,
    /// While the wheel turns.
    LIT_NAVIGATION_WHEEL = 3,
    /// A rectangle to zoom to: before it is dragged, and dragged to zoom in or out.
    /// @{
    LIT_NAVIGATION_AREA = 4,
    LIT_NAVIGATION_AREA_IN = 5,
    LIT_NAVIGATION_AREA_OUT = 6,
    /// @}
    LIT_NAVIGATION_ROTATE = 7,
    LIT_NAVIGATION_ROLL = 8,
    LIT_NAVIGATION_LOOK_AROUND = 9,
    LIT_NAVIGATION_ROTATE_FREE = 10,
    LIT_NAVIGATION_FLY = 11,
    LIT_NAVIGATION_PAN_PAPER = 14,
    LIT_NAVIGATION_ZOOM_PAPER = 15
};

/// The number after that of flying means the same.
constexpr bool IsFlyMode(std::int32_t mode) {
    return mode == LIT_NAVIGATION_FLY || mode == LIT_NAVIGATION_FLY + 1;
}

constexpr bool IsAreaMode(std::int32_t mode) {
    return mode >= LIT_NAVIGATION_AREA && mode <= LIT_NAVIGATION_AREA_OUT;
}

/// Turns mouse, wheel and timers of a viewport into motion of the camera, which it holds. Each
/// finished motion is one step that can be undone. Its properties are those of the camera and of
/// the compass.
class CLitNavigator : public CLitCameraModifiers, public CLitIKeyOwner {
public:
    /// With a new camera. The viewport isn't kept alive: it detaches the navigator before it goes.
    explicit CLitNavigator(CLitViewport* viewport);
    ~CLitNavigator() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitNavigator); }

    /// Place and projection of the camera. Of field of view and size, one is what the other kind of
    /// projection had last, or -1.
    struct View {
        CLitLocation m_location;
        bool m_bPerspective = true;
        double m_dFieldOfView = 0;
        double m_dOrthoSize = 0;
        /// The user has turned or zoomed to it, and nothing has brought another picture since.
        bool m_bLook = false;
        /// Comes back with it.
        LitWindowRoom m_room;

        bool LooksLike(const View& other) const;
        /// So many times as much is seen, from the same place.
        void Widen(double scale);
    };
    /// There must be a camera. Setting draws nothing and can't be undone.
    /// @{
    View GetView() const;
    void SetView(const View& view);
    /// @}
    /// The view: some settings turn the camera.
    void AppendUntold(std::vector<std::unique_ptr<LitUntold>>& list) override;

    /// How the viewport shows its sheet.
    struct Sheet {
        float m_fZoom = 1;
        std::array<float, 2> m_pan{};
        bool m_bShown = false;
        bool operator==(const Sheet&) const = default;
    };

    /// Whatever is done to the camera while one lives is one step to undo. Escape during a
    /// transition takes it back. With Ctrl or Shift held, nothing else cuts its transitions short.
    /// Where something is fitted into the view, the whole sheet comes into the window, too.
    class Move {
    public:
        /// The navigator must have a camera.
        explicit Move(CLitNavigator& navigator);
        ~Move();
        Move(const Move&) = delete;
        Move& operator=(const Move&) = delete;

    private:
        const LitRef<CLitNavigator> m_navigator;
        View m_start;
        const Sheet m_sheet;
        const bool m_bKeptGliding;
    };
    /// While one lives, the user goes through the time step by step: he keeps what he has turned or
    /// zoomed to. Play, a marker or a view brings the next picture.
    class Stepping {
    public:
        explicit Stepping(const CLitVornic& core);
        ~Stepping();
        Stepping(const Stepping&) = delete;
        Stepping& operator=(const Stepping&) = delete;

    private:
        LitRef<CLitNavigator> m_navigator;
    };
    /// The user has turned or zoomed away from what the animation's camera sees.
    bool IsAwayFromAnimation() const;
    /// The user has moved the camera, and more may follow that belongs to the same step.
    bool HasUnrecordedMove() const { return m_start.has_value(); }
    /// It becomes that step now. Only a drag goes on, as another one.
    void RecordMove();
    /// Begins one whose end the caller knows, who calls CancelInteraction then. Whatever else moves
    /// the camera or changes the document ends it, too.
    void BeginOpenMove();

    CLitViewport* GetViewport() const { return m_pViewport; }
    void DetachViewport();
    CLitCamera* GetCamera() const { return m_camera.get(); }
    /// Moves from the old camera's view to that of the new one.
    void SetCamera(const LitForwardRef<CLitCamera>& camera, bool redraw = true);

    /// Modes
    /// @{
    /// LitNavigation; with the left button alone and a key held, what the key makes of it.
    std::int32_t GetMode() const;
    /// `spread` lets it hold for all viewports, if the preferences say so.
    void SetMode(std::int32_t mode, bool spread = false);
    void UpdateCursor();
    /// A drag or the wheel is at work.
    bool IsBusy() const;
    /// A button is down for the navigator.
    bool IsDragged() const;
    /// A drag turns the camera around a point of the model, which is its target then.
    bool ShowsPivot() const;
    /// Flies while a button is down.
    bool IsFlying() const;
    /// A timer moves the camera: flight, inertia, or a transition to another view.
    bool IsTimedMove() const;
    /// The user's camera moves are recorded as changes of the camera actor.
    bool IsLinkedToCameraActor() const { return m_bCameraActorLinked; }
    void SetLinkedToCameraActor(bool on) { m_bCameraActorLinked = on; }
    /// The timeline moves the camera of the view along with what it animates.
    bool GetCameraPlayMode() const { return m_bCameraPlayMode; }
    void SetCameraPlayMode(bool on) { m_bCameraPlayMode = on; }
    /// @}

    /// Locks of the viewport
    /// @{
    bool IsRotationLocked() const { return m_bRotationLocked; }
    void SetRotationLock(bool on) { m_bRotationLocked = on; }
    bool IsPanLocked() const { return m_bPanLocked; }
    void SetPanLock(bool on) { m_bPanLocked = on; }
    bool IsZoomLocked() const { return m_bZoomLocked; }
    void SetZoomLock(bool on) { m_bZoomLocked = on; }
    /// @}

    /// Input, handed on by the viewport
    /// @{
    void OnButtonDown(const LitMouse& mouse);
    void OnButtonUp(const LitMouse& mouse);
    void OnMiddleButtonDown(const LitMouse& mouse);
    void OnMiddleButtonUp(const LitMouse& mouse);
    void OnRightButtonDown(const LitMouse& mouse);
    void OnRightButtonUp(const LitMouse& mouse);
    void OnMouseMove(const LitMouse& mouse);
    void OnWheelZoom(const LitMouse& mouse, int delta);
    /// One step of the paper's zoom.
    void StepViewZoom(int delta);
    void OnTimer(int timer);
    void OnViewportSize(int width, int height);
    /// Whatever moves by itself or waits for more input ends now; a drag goes on.
    void CancelInteraction();
    /// Buttons that aren't down any more, though their release never came, are let go.
    void FollowButtons(const LitMouse& mouse);
    /// Camera and sheet return to where the drag began; a flight ends where it is.
    void CancelDrag();
    /// The rectangle that is being dragged, over the picture that is about to be shown.
    void DrawZoomAreaFrame() const;
    void StartInertia(bool decays);
    void StopInertia();
    /// @}

    /// Single steps, each with a frame. Those that follow each other closely are undone together.
    /// @{
    /// Radians about the vertical axis and the camera's own x axis; around the target unless told
    /// otherwise.
    void Orbit(float horizontal, float vertical, bool constrained = true,
               const std::optional<sglVec3f>& pivot = {});
    /// About the view axis.
    void Roll(float angle);
    void PanByPixels(float x, float y);
    void Translate(const sglVec3f& way);
    /// Backward; the target stays.
    void Dolly(float distance);
    /// @}

    /// Axes of the scene
    /// @{
    /// Which axis points up: X, Y, Z, -X, -Y, -Z, or that of the active coordinate system.
    std::int32_t GetVerticalMode() const;
    /// A view that keeps the axes of a former coordinate system has them beside the nearest mode.
    const std::optional<CLitFrame>& GetOwnAxes() const { return m_ownAxes; }
    /// Only stores it.
    void SetVerticalMode(std::int32_t mode, const std::optional<CLitFrame>& ownAxes = {});
    /// The world's axis that counts when no coordinate system is active any more.
    std::int32_t GetWorldVerticalMode() const { return m_nWorldVerticalMode; }
    void SetWorldVerticalMode(std::int32_t mode) { m_nWorldVerticalMode = mode; }
    sglVec3f GetVerticalAxisVector() const;
    sglVec3f GetUpAxis() const;
    sglVec3f GetFrontAxis() const;
    /// 0 vertical, 1 its opposite, 2 back, 3 front, 4 and 5 the sides.
    sglVec3f GetAxisDirection(int code) const;
    /// @}

    /// What is to be seen at the pixel becomes the target until the move is over; where nothing is,
    /// the middle of what is in sight. A locked zoom keeps the target.
    void PickPivot(const QPoint& pixel);
    /// What was taken hold of last. In the world.
    const std::optional<sglVec3f>& GetLastPivot() const { return m_lastPivot; }
    /// With perspective: how far back the camera has to go until the target is so many times as far
    /// away. Right before the target it is more, so that the camera can pass.
    float GetWayBack(double scale) const;
    /// The scale by which what is seen at that depth may become larger or smaller: the model stays
    /// in reach. Without perspective the depth doesn't matter.
    double LimitScale(double scale, double depth) const;

    /// Planes between which the scene is seen, and the depth of the target
    /// @{
    void UpdateClipPlanes();
    void ExtendClipPlanes(const CLitBBox& bound);
    void UpdateTargetDistance();
    /// What was measured of the scene is measured again.
    void InvalidateBoxes() { m_bBoxesValid = false; }
    /// @}

    /// Moving to a view; smooth unless the settings say otherwise. Whatever the user presses
    /// meanwhile finds the camera there at once.
    /// @{
    /// From where it is to the place and projection of another camera.
    void MoveTo(const CLitCamera& target, const LitWindowRoom& room = {});
    /// 1 fits the whole scene, 2 the selection, 0 leaves the distance. So does a locked zoom.
    /// @{
    void OrientCamera(const sglVec3f& eye, const sglVec3f& direction, const sglVec3f& up, int fit);
    void OrientCameraDirection(const sglVec3f& eye, const sglVec3f& direction, int fit);
    void LookAlong(const sglVec3f& direction, int fit);
    /// @}
    void ZoomAllSmooth(bool redraw = true, bool defaultFieldOfView = true, bool fitPlanes = true);
    void ZoomToBoxSmooth(const CLitBBox& box, bool redraw = true, bool defaultFieldOfView = true,
                         bool fitPlanes = true);
    void ZoomToSphereSmooth(const sglVec3f& center, float radius, bool redraw = true,
                            bool defaultFieldOfView = true, bool fitPlanes = true,
                            bool withTexts = false);
    void ZoomAllNoAbort();
    void ZoomToRectSmooth(const QPoint& corner1, const QPoint& corner2);
    /// @}

    /// To the other kind of projection, at once. What lies at the target stays as large as it is.
    void SwitchProjection();

    /// Parts are shown, but all of them lie beside the picture.
    bool MissesScene() const;
    /// Annotations or images lie in the picture, or over it.
    bool ShowsNotes() const;

    /// Fitting any camera, at once
    /// @{
    void FitClipPlanes(CLitCamera& camera);
    void ZoomAll(CLitCamera& camera, bool defaultFieldOfView = true, bool fitPlanes = true);
    void ZoomToBox(CLitCamera& camera, const CLitBBox& box, bool defaultFieldOfView = true,
                   bool fitPlanes = true);
    void ZoomAllWide(CLitCamera& camera, const QSize& size, bool defaultFieldOfView = true,
                     bool fitPlanes = true);
    void ZoomAllAlongAxis(CLitCamera& camera, const QSize& size, bool defaultFieldOfView = true,
                          bool fitPlanes = true);
    /// @}

    /// Properties
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    void SetShown(bool on) override;
    void ResetToNeutral(std::int32_t id) override;
    /// Viewports write theirs.
    bool IsSavedByServer() const override { return false; }
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    bool IsPerspective() const override;
    void SetPerspective(CLitProp<bool>* property) override;
    void SetHeight(CLitPropNumerical<float>* property) override;
    void SetFov(CLitPropNumerical<float>* property) override;
    void SetRoom(CLitPropString* property) override;
    void SetCameraLocation(CLitPropLocation* property);
    /// Shows what a camera actor sees from its new place. While an animation plays, a camera that
    /// the user has taken elsewhere comes back gently.
    void FollowCamera(const CLitCameraActor& camera, CLitPropLocation* property);
    /// The kind of projection that comes back with the camera of an animation; empty leaves it as
    /// the user has it.
    /// @{
    const std::optional<bool>& GetProjectionOfAnimation() const { return m_animationPerspective; }
    void SetProjectionOfAnimation(const std::optional<bool>& perspective) {
        m_animationPerspective = perspective;
    }
    /// @}
    LitRef<CLitIModifier> MakeLocationModifier() override;
    LitRef<CLitIModifier> MakePerspectiveModifier() override;
    LitRef<CLitIModifier> MakeHeightModifier() override;
    LitRef<CLitIModifier> MakeFovModifier() override;
    LitRef<CLitIModifier> MakeRoomModifier() override;
    void AddCompassProperties(CLitPropertySet& set);
    float GetFlySpeed() const { return m_fFlySpeed; }
    /// Changes of the properties don't reach the camera.
    void SetModifiersBlocked(bool on) { SuspendModifiers(on); }
    /// @}

    LitKeyOwnerKind GetKeyOwnerKind() const override { return LIT_KEYS_OF_NAVIGATORS; }

private:
    View GetViewOf(const CLitCamera& camera) const;
    View GetViewOf(const CLitCameraActor& camera, const CLitLocation& location,
                   bool perspective) const;
    View GetViewInOtherProjection() const;
    void SetProjection(const View& view);
    /// `time` goes from 0 to 1; the camera starts and stops gently.
    static View Blend(const View& from, const View& to, float time);
    void Glide(const View& from, const View& to);
    bool CanGlide() const;

    // Drags
    static std::int32_t GetRightButtonAction(const LitMouse& mouse);
    static std::int32_t GetMiddleButtonAction();
    void BeginDrag(Qt::MouseButton button, std::int32_t mode, const LitMouse& mouse);
    void EndDrag(Qt::MouseButton button, const LitMouse& mouse);
    void LetGo();
    void BeginMove();
    void FinishMove();
    void Record(const View& start);
    void RecordSheet(const Sheet& start, bool chained);
    void NoteSheet();
    void RecordSheetMove();
    void LeaveNavigation();
    bool IsLocked(std::int32_t mode) const;
    void Drag(std::int32_t mode, float x, float y);
    void DragZoom(float y);
    void DragPaper(float x, float y);
    void TakeBackSheet();
    void DragArea();
    void EndSteps();
    void EndViewZoom();
    double GetLensFactor() const;

    // Motion
    void MoveCamera(const CLitFrame& frame);
    void OnCameraMoved();
    void Fly();
    void InertiaStep();
    void LookAround(float horizontal, float vertical, bool constrained);

    // Framing
    void FitSheet();
    /// Scales what a camera shows, so that what lay under one pixel, at that depth, then lies under
    /// another.
    void Rescale(CLitCamera& camera, double scale, const QPointF& before, const QPointF& after,
                 double depth);
    void StepBackFor(LitTextRoom& room);
    void StepOutOfScene();
    void CenterTarget();
    double GetStepsBack(const CLitCamera& camera, double scale) const;
    std::optional<sglVec3f> FindSurface(const QPoint& pixel) const;
    double GetDepthAt(const QPoint& pixel) const;
    void SetFieldOfView(CLitCamera& camera, double fieldOfView) const;
    void ZoomToRect(const QPoint& corner1, const QPoint& corner2);
    QRectF FitRectToViewAspect(const QPoint& corner1, const QPoint& corner2) const;
    CLitBBox GetSceneBox(const CLitCamera& camera) const;
    CLitBBox GetBoxInSight(const CLitCamera& camera) const;
    bool GetSelectionBox(CLitBBox& box) const;
    void ZoomToSphere(CLitCamera& camera, const sglVec3f& center, float radius, const QSize& size,
                      bool defaultFieldOfView, bool fitPlanes, bool alongAxis = false);

    // Properties
    bool IsUserBusy() const;
    bool KeepsLook() const;
    template <class Property>
    LitRef<CLitIModifier> MakeCompassModifier(QStringView key,
                                              const typename Property::ValueType& value,
                                              std::int32_t label);
    void AppendCompassModifiers(CLitModifierList& list);
    LitRef<CLitIModifier> MakeFlySpeedModifier();
    void SetFlySpeed(CLitPropNumerical<float>* property);
    void SetCompassProperty(CLitProperty* property);

    CLitViewport* m_pViewport; // not owned
    LitForwardRef<CLitCamera> m_camera;
    std::int32_t m_nMode = LIT_NAVIGATION_ROTATE;
    std::int32_t m_nVerticalMode = 2;
    // What that of a coordinate system has replaced.
    std::int32_t m_nWorldVerticalMode = m_nVerticalMode;
    std::optional<CLitFrame> m_ownAxes;
    float m_fFlySpeed = 0.005f;
    // What the other kind of projection had; -1 for nothing yet.
    float m_fFormerHeight = -1;
    float m_fFormerFov = -1;
    bool m_bRotationLocked = false;
    bool m_bPanLocked = false;
    bool m_bZoomLocked = false;
    bool m_bCameraActorLinked = false;
    bool m_bCameraPlayMode = true;
    // What the picture shows, in the camera's coordinates.
    CLitBBox m_sight;
    bool m_bBoxesValid = false;
    bool m_bGliding = false;
    bool m_bKeepGliding = false;
    // A Move lives.
    bool m_bMoving = false;

    // The way back to the camera of an animation.
    struct Return {
        View m_from;
        float m_fMilliseconds = 0;
        QElapsedTimer m_sinceStep;
    };
    std::optional<Return> m_return;
    // What following has shown last, and when.
    std::optional<View> m_followed;
    float m_fFollowedTime = 0;
    std::optional<bool> m_animationPerspective;
    // Of the present view.
    bool m_bLook = false;
    bool m_bStepping = false;

    // Of the present drag or turn of the wheel
    Qt::MouseButtons m_buttons;
    std::int32_t m_nDragMode = LIT_NAVIGATION_NONE;
    // Where the camera was before the moves that can't be undone yet.
    std::optional<View> m_start;
    // When the drag or the zoom of the sheet began.
    Sheet m_sheet;
    QPoint m_pressPoint;
    QPoint m_lastPoint;
    bool m_bPivotPicked = false;
    std::optional<sglVec3f> m_lastPivot;
    bool m_bMoved = false;
    bool m_bWheel = false;
    bool m_bViewZoom = false;
    double m_dWheelDepth = 0;
    // Valid if it was turned while an animation played.
    QElapsedTimer m_sinceWheel;
    std::uint32_t m_nPressTime = 0;
    std::optional<std::uint32_t> m_moveTime;

    // The last step of a drag goes on when the button is let go in full motion.
    struct Step {
        std::int32_t m_nMode = LIT_NAVIGATION_NONE;
        float m_fHorizontal = 0;
        float m_fVertical = 0;
        sglVec3f m_way;
        float m_fDolly = 0;
    };
    Step m_step;
    bool m_bCoasting = false;
    bool m_bDecays = true;
    QElapsedTimer m_sinceCoast;
    QElapsedTimer m_sinceTick;
};
