#pragma once

#include "engine/annotations/leaders/LitModifierAttach.h"
#include "engine/paper/LitIMagnet.h"
#include "engine/paper/widgets/Lit2dWidget.h"
#include "engine/scene/anchors/LitObservedGroups.h"
#include "engine/scene/drawn/LitDragTransaction.h"

#include <QTransform>

#include <functional>

class CLitImage;
class CLitSceneManager;

/// Anchors of a panel. All but the target are handles in device pixels of the current viewport,
/// which follow from the panel's geometry.
enum LitPanelHandle : std::int32_t {
    LIT_HANDLE_TOP_LEFT = 0,
    LIT_HANDLE_TOP_RIGHT = 1,
    LIT_HANDLE_BOTTOM_RIGHT = 2,
    LIT_HANDLE_BOTTOM_LEFT = 3,
    /// In space: what the leader points at.
    LIT_HANDLE_TARGET = 4,
    LIT_HANDLE_ARROW_ORIGIN = 5,
    /// The two points of a user-shaped leader.
    LIT_HANDLE_LEADER_MIDDLE = 1001,
    LIT_HANDLE_LEADER_CENTER = 1002,
    /// Bends a curved leader.
    LIT_HANDLE_CURVE = 1003
};

/// Groups of the property grid.
enum LitPanelGroup : std::int32_t { LIT_GROUP_PLACEMENT = 16, LIT_GROUP_SHADOW = 95 };

/// A rectangular widget with a border, a leader to a point of the model, and handles. Its geometry
/// is held by the first drawable of its geode (MakeAnnotationGeode), a CLitDraw2dWidget; until it
/// has one, getters return 0 and setters do nothing. Each drag is one step to undo.
class CLit2dWidgetPanel : public CLit2dWidget, public CLitModifierAttach, public CLitIMagnet {
public:
    /// How a corner handle resizes the panel.
    enum class ResizeMode : std::uint8_t {
        LIT_FREE,
        /// The handles lie on the square around the circle through the panel's corners.
        LIT_CIRCUMSCRIBED,
        LIT_PROPORTIONAL
    };

    explicit CLit2dWidgetPanel(CLitVornic* core);
    ~CLit2dWidgetPanel() override;

    std::size_t GetObjectSize() const override { return sizeof(CLit2dWidgetPanel); }
    CLit2dWidgetPanel* Clone() const override { return CloneAs<CLit2dWidgetPanel>(); }
    void CopyFrom(const CLitModifiable& source) override;

    /// The drawable
    /// @{
    CLitDraw2dWidget* GetDrawable2d() const override;
    CLitDrawModifierAttach* GetAttachDrawable() const override { return GetDrawable2d(); }
    /// Makes the handles. A new drawable gets the document's line widths and is white.
    void SetGeode(sglNode* node) override;
    /// @}

    /// Something else is shown in its place for a while.
    virtual bool IsReplaced() const { return false; }
    /// What isn't seen doesn't get the mouse either.
    bool IsSeen() const { return IsVisible() && GetAlpha() && !IsReplaced(); }

    /// Geometry, in the panel's units
    /// @{
    virtual LitWidgetUnits GetUnits() const;
    bool IsRelative() const { return m_bRelative; }
    /// A person changes the unit, not what is seen.
    void SetRelative(bool on);
    float GetLeft() const;
    float GetTop() const;
    float GetWidth() const;
    float GetHeight() const;
    float GetRight() const { return GetLeft() + GetWidth(); }
    float GetBottom() const { return GetTop() + GetHeight(); }
    QPointF GetCenter() const { return {GetLeft() + GetWidth() / 2, GetTop() + GetHeight() / 2}; }
    float GetMinimumSize() const { return m_bRelative ? 0 : MINIMUM_SIZE; }
    /// The setters of the properties. The height follows the width while the aspect is kept.
    /// @{
    virtual void OnWidthChanged(float width);
    virtual void OnHeightChanged(float height);
    void OnKeepAspectRatioChanged(bool on);
    /// @}
    /// Makes a change that may concern the rectangle. When a person makes it, the origin of the
    /// leader keeps its place in the panel.
    void ChangeGeometry(const std::function<void()>& change);
    /// In the proportions of the panel's image, or without one in its present ones.
    /// @{
    virtual float GetImageHeightForWidth(float width) const;
    float GetImageWidthForHeight(float height) const;
    void FitHeightToImage(float width);
    void FitWidthToImage(float height);
    /// @}
    /// @}

    /// Geometry in device pixels
    /// @{
    /// In the current viewport; empty without one.
    QRectF GetScreenRect() const;
    /// Places a new panel, with the origin of its leader in the middle.
    void SetPixelRect(const QRectF& rect, const CLitViewport* viewport);
    /// Moves the panel and the origin of its leader.
    void MoveBy(const QPointF& way, const CLitViewport* viewport);
    /// @}

    /// Mouse
    /// @{
    /// It shows something at the pixel of the current viewport.
    bool IsSeenAt(const QPointF& pixel) const;
    double GetScreenPickDepth(int x, int y) override;
    void AppendDragModifiers(CLitModifierList& list) override;
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    /// The part of the pointer's way that a drag goes: straight on while Shift is held, and no
    /// further than the edge of the sheet, or of the view for what is placed in that.
    QPointF LimitDrag(QPointF way, const CLitViewport& viewport) const;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLit2dWidget::OnClick;
    void OnClick(CLitViewport* viewport, const QPoint& press) override;
    /// @}

    /// Handles
    /// @{
    void UpdateHandles() override;
    /// The 2D anchors that texts have on the panel are given in fractions of its rectangle.
    bool PlaceAnchor2D(sglVec3f& origin, int width, int height) const override;
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    /// @}

    /// The leader's target, which follows the part that it is attached to
    /// @{
    /// The point is in the world; the owner may be null.
    void SetTarget(CLitActor* owner, const sglVec3f& point);
    void AppendAnchorModifiers(CLitModifierList& list) override;
    void MoveAnchor(CLitPropAnchor* property) override;
    void FollowAnchorOwner(CLitKAssyGroup& owner) override { m_observed.Observe(owner); }
    void UpdateFromAnchors() override;
    using CLit2dWidget::OnLocationChanged;
    void OnLocationChanged(CLitKAssyGroup*, CLitPropLocation*) override { UpdateFromAnchors(); }
    void SetDrawAnchor(CLitPropEnum* property) override;
    void OnAttachLineResized() override { UpdateHandles(); }
    /// @}

    /// Magnetic lines
    /// @{
    CLitIMagnet* AsMagnet() override { return this; }
    void GetMagnetPoints(std::vector<CLitMagnetPoint>& points) override;
    bool CanSnap() const override;
    void MoveByMagnet(const sglMatrixf& matrix) override;
    void AddAlignmentProperties(CLitPropertyMap& map) override;
    /// @}

    /// Properties
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    /// For subclasses that compose their own list: any "Widget." key of the geometry, the freeze
    /// mode and the clipping switch, and the keys of actors that widgets show. Without `all`,
    /// those that don't apply now are left out.
    void AppendPanelModifiers(CLitModifierList& list, bool all,
                              std::initializer_list<QStringView> keys);
    /// "ActorCurve.Border" and its details.
    void AppendBorderModifiers(CLitModifierList& list, bool all);
    using CLit2dWidget::ChangeProperty;
    /// @}

    /// Output
    /// @{
    /// The numbers of the framed components.
    enum ComponentNumber : std::int32_t { LEADER = 0, BODY = 1, LEADER_END = 3 };
    void GetFramedComponents(std::vector<FramedComponent>& list) override;
    /// @}

protected:
    /// In millimetres, for resizing by a corner.
    static constexpr float MINIMUM_SIZE = 9;

    /// False for panels that only have corner handles.
    virtual bool CanHaveLeader() const { return true; }
    /// False while the size follows from the content.
    virtual bool IsResizable() const { return true; }
    /// Where the corner handles go when one of them is dragged from `rect` to the point.
    virtual QRectF MoveHandle(const QRectF& rect, std::int32_t corner, const QPointF& point) const;
    /// Stores the geometry that has its corner handles on that rectangle of the current viewport.
    void UpdateRectFromHandles(const QRectF& rect);
    /// The values come from a person or a script, not from a file, the animation or an undo.
    bool IsBeingEdited() const;
    /// These set values as a part of the present edit
    /// @{
    void ChangeLength(QStringView key, double length);
    /// Places the panel on that pixel rectangle.
    void ChangeScreenRect(const QRectF& rect);
    /// @}
    static QPointF GetCorner(const QRectF& rect, std::int32_t corner);

    ResizeMode m_nResizeMode = ResizeMode::LIT_FREE;
    /// A corner handle is being dragged.
    bool m_bDraggingHandle = false;
    bool m_bChangingGeometry = false;

private:
    /// Where the leader starts that had that origin when the panel had that pixel rectangle.
    sglVec3f FollowRect(const sglVec3f& origin, const QRectF& before) const;
    void ChangePoint(QStringView key, const QPointF& point);
    void PlaceNewTarget();
    void CreateHandles();
    void CreateTextHandles();
    void UpdateLeaderHandles();
    void DragCorner(std::int32_t corner, const QPointF& point);
    void DragLeaderHandle(std::int32_t id, const QPointF& point);
    void AttachDroppedTarget(CLitAnchor& anchor);

    LitDragTransaction m_drag{*this};
    LitObservedGroups m_observed{*this};
};

/// The depth becomes 0 where panels lie in front of the scene. `place` is that of
/// CLitDraw2dWidget::WriteDepthMask.
void WritePanelDepthMasks(const CLitSceneManager& scene, const QTransform& place = {});

/// What a note is about that begins at the pixel: the topmost panel in front of the scene that
/// shows something there, frozen or not. With `blank`, since no part is seen there, else the
/// topmost one that is transparent there and not frozen, as the frame of a sheet would be.
CLit2dWidgetPanel* LitFindPanelAt(const CLitViewport& viewport, const QPoint& pixel, bool blank);
