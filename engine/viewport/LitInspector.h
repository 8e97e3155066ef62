#pragma once

#include "engine/scene/tree/LitModifiable.h"
#include "sgl/sglMatrix.h"

#include <QPointF>

#include <optional>
#include <vector>

class CLitActor;
class CLitPropertyMap;
class CLitViewport;
class QRect;
struct LitMouse;
template <class T>
class CLitProp;

/// A lens over the 3D view: shows what lies below it in another way, and gets the mouse before the
/// viewport's navigation does.
class CLitInspector : public CLitModifiable {
public:
    /// The viewport isn't kept alive; it detaches the lens before it goes.
    explicit CLitInspector(CLitViewport* viewport) : m_pViewport(viewport) {}

    CLitViewport* GetViewport() const { return m_pViewport; }
    virtual void DetachViewport() { m_pViewport = nullptr; }
    /// "Inspector.Enabled": the viewport shows the lens and feeds it.
    bool IsEnabled() const { return m_bEnabled; }
    /// Has the map show the lens or take it away.
    void AppendEnabled(CLitPropertyMap& map, bool on);
    /// The same at once, without a step to undo or a key.
    void SetEnabled(bool on);

    /// Drawing
    /// @{
    /// Before each frame of the viewport, and when only the selection has changed.
    virtual void PrepareFrame() = 0;
    /// Renders what the lens shows into a picture of its own.
    virtual void DrawLensContent() = 0;
    /// The lens over the finished frame in the current target, for images.
    virtual void DrawLensOverlay() = 0;
    /// The same on the screen, with its handles. The viewport's stored picture has no lens in it.
    virtual void Draw() = 0;
    /// Highlights of the viewport stay away.
    virtual bool RefusesHighlights() const { return false; }
    virtual bool DrawsSelection() const { return false; }
    /// @}

    /// Of the centre, in millimetres of the sheet.
    /// @{
    const QPointF& GetPosition() const { return m_position; }
    virtual void SetPosition(const QPointF& position, bool redraw);
    /// @}
    /// Before the lens opens under the mouse: appends how it is to look then.
    virtual void PrepareOpening(const QPoint& /*mouse*/, CLitPropertyMap& /*map*/) {}
    /// Before it opens where it was: appends a place in the window if nothing of it is in sight.
    virtual void AppendPlaceInSight(CLitPropertyMap& /*map*/) {}
    /// Shows what lies below the lens, which may have several; null when it has none.
    virtual const CLitModifiable* GetTool() const { return nullptr; }
    /// It lies over a picture that was captured through it, and has that one's values meanwhile.
    virtual bool HasTarget() const { return false; }
    /// The viewport is about to take the lens away. True when it had objects set apart, which it
    /// has shown again: it then stays for this time.
    virtual bool ReleaseTarget(bool /*restore*/) { return false; }
    /// Opens the lens over a picture that was captured through it; false for other actors.
    virtual bool Reopen(CLitActor& /*picture*/) { return false; }

    /// Input. True when the lens took it for itself.
    /// @{
    virtual bool IsDragging() const = 0;
    virtual bool HasHandleAt(const QPoint& /*point*/) const { return false; }
    /// The lens stays as it is.
    virtual void CancelDrag() {}
    /// What is being dragged is again as it was at the press.
    virtual void TakeBackDrag() {}
    virtual bool OnMouseMove(const LitMouse& mouse) = 0;
    virtual bool OnLButtonDown(const LitMouse& mouse) = 0;
    virtual bool OnLButtonUp(const LitMouse& /*mouse*/) { return false; }
    virtual void SetCursor() {}
    /// @}

    /// Picking
    /// @{
    /// Inside the lens, replaces the actors by those that it shows.
    virtual void FilterPickList(const QPoint& /*point*/, std::vector<CLitActor*>& /*actors*/) {}
    virtual bool BeginPick(const QPoint& /*corner1*/, const QPoint& /*corner2*/) { return false; }
    virtual void EndPick() {}
    /// During a pick, the depths of what the lens shows in these pixels, which are counted from the
    /// bottom; none without a picture.
    virtual std::vector<float> ReadPickDepths(const QRect& /*pixels*/) const { return {}; }
    /// The pixel at which the lens shows a point of the world; empty when it doesn't.
    virtual std::optional<QPointF> FindPixel(const sglVec3f& /*point*/) const { return {}; }
    /// How much larger things are at the point.
    virtual double GetScaleAt(const QPoint& /*point*/) const { return 1; }
    /// @}

    void GetModifiers(CLitModifierList& list, bool all) override;
    /// Moves what a view, or a picture that was captured through the lens, keeps of where it looks
    /// in the model. False for other values.
    static bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place);

private:
    void ApplyEnabled(CLitProp<bool>* property);

    CLitViewport* m_pViewport;
    QPointF m_position;
    bool m_bEnabled = false;
};
