#pragma once

#include "engine/annotations/leaders/LitLeader.h"

#include <QPolygonF>
#include <QRectF>
#include <QTransform>

#include <optional>

class CLit2dWidgetPanel;

/// Units of a widget's rectangle. All count from the top left corner.
enum class LitWidgetUnits : std::uint8_t {
    /// Of an ordinary screen.
    LIT_PIXELS,
    /// Of the viewport's width and height.
    LIT_PERCENT,
    /// Of the sheet.
    LIT_MILLIMETRES
};

/// Maps such numbers to device pixels; the identity without a viewport that has a size.
QTransform GetWidgetMapping(LitWidgetUnits units, const CLitViewport* viewport);
/// Of the two points of a user-shaped leader, which are offsets from its origin. On the sheet they
/// are pixels of an ordinary screen that shows it in its true size, whatever the window shows.
QTransform GetLeaderMapping(LitWidgetUnits units, const CLitViewport* viewport);

/// "Widget.Freeze". A frozen widget can be neither selected nor moved.
enum LitFreezeMode : std::int32_t {
    LIT_NO_FREEZE = 0,
    LIT_FREEZE = 1,
    /// Authors can still move it; the player has none.
    LIT_FREEZE_IN_PLAYER = 2
};

/// The geometry and the look that all rectangular widgets have, in the units of their panel.
struct LitWidgetData {
    float m_fLeft = 0, m_fTop = 0, m_fWidth = 50, m_fHeight = 50;
    /// In the world: what the leader points at. Nobody knows where a missing part is.
    std::optional<sglVec3f> m_attachPoint = sglVec3f{0, 0, 0};
    /// Where the leader starts.
    sglVec3f m_arrowOrigin{0, 0, 0};
    bool m_bKeepAspectRatio = false;
    bool m_bClipForTechnicalIllustration = true;
    LitFreezeMode m_nFreezeMode = LIT_NO_FREEZE;
    /// Its border stroke is drawn while `m_bBorder` is on.
    LitValue<CLitDrawLineStyle> m_border;
    /// True once the line widths have been adapted to the document's paper.
    bool m_bPaperSized = false;
};

/// The drawable of a panel. It draws nothing through the scene graph and has no bound: the 2D
/// passes draw it over the picture, in device pixels from the viewport's top left corner.
///
/// Subclasses draw what the widget shows (DrawBody); the leader and the highlight are drawn here.
class CLitDraw2dWidget : public CLitDrawModifierAttach, public LitWidgetData {
public:
    CLitDraw2dWidget();

    std::size_t GetObjectSize() const override { return sizeof(CLitDraw2dWidget); }
    CLitDraw2dWidget* Clone() const override { return CloneAs<CLitDraw2dWidget>(); }
    /// The owner too.
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList&, bool) override {}
    void computeBound() override;

    /// Not owned; may be null.
    CLit2dWidgetPanel* GetPanel() const { return m_pPanel; }
    void SetPanel(CLit2dWidgetPanel* panel) { m_pPanel = panel; }

    /// The rectangle in the panel's units; sizes may be negative
    /// @{
    virtual float GetLeft() const { return m_fLeft; }
    virtual float GetTop() const { return m_fTop; }
    virtual float GetWidth() const { return m_fWidth; }
    virtual float GetHeight() const { return m_fHeight; }
    void SetPosition(float left, float top) { m_fLeft = left, m_fTop = top; }
    void SetSize(float width, float height) { m_fWidth = width, m_fHeight = height; }
    /// @}

    /// In device pixels of a viewport, which may be null
    /// @{
    QTransform GetMapping(const CLitViewport* viewport) const;
    QTransform GetOffsetMapping(const CLitViewport* viewport) const;
    /// What is picked, highlighted and resized. Its sizes are never negative.
    virtual QRectF GetPixelRect(const CLitViewport* viewport) const;
    /// Empty without a leader, and while its target is behind the camera.
    std::optional<LitLeader> GetLeader(const CLitViewport* viewport) const;
    /// @}
    /// Whether the widget is seen at a point of its rectangle, given in fractions of it.
    virtual bool IsOpaqueAt(const QPointF& /*point*/) const { return true; }

    /// For the pass of the drawing context. The colour is the widget's, with its opacity.
    virtual void Draw(const CLitDC& dc, const CLitColor& color);
    /// Gives the widget's shape the nearest depth, so that what is drawn in the scene afterwards
    /// stays behind it. For the current drawing context; `place` brings the viewport's pixels to
    /// those of a target that shows them elsewhere.
    virtual void WriteDepthMask(const QTransform& place);
    /// The outline, on the camera's near plane.
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;

    /// Flat shapes in the current coordinates
    /// @{
    static void DrawPoints(unsigned primitive, const QPolygonF& points);
    static QPolygonF GetCorners(const QRectF& rect);
    static QPolygonF GetEllipse(const QRectF& rect, int pointCount);
    /// Nothing while the style's border is off.
    static void DrawBorder(const CLitDrawLineStyle& style, const QPolygonF& outline, float opacity);
    /// A frame in the colour of the pass.
    static void DrawOutline(const CLitDC& dc, const QRectF& rect);
    /// @}
    /// "SelectionColor" or "HighLightColor" in these passes, else orange.
    static CLitColor GetPassColor(const CLitDC& dc);

protected:
    template <class Drawable>
    Drawable* CloneAs() const {
        auto* const copy = new Drawable;
        copy->CopyFrom(*this);
        return copy;
    }

    /// False while there is nothing to show; not even the leader is drawn then.
    virtual bool HasContent() const { return true; }
    /// The closed outline of the widget's shape in its pixel rectangle.
    virtual QPolygonF GetOutline(const QRectF& rect) const;

    /// These are called in the 2D projection, unlit and with blending on, with the pixel rectangle
    /// @{
    /// The ordinary pass, after the leader.
    virtual void DrawBody(const CLitViewport& /*viewport*/, const QRectF& /*rect*/,
                          const CLitColor& /*color*/) {}
    /// Fills the widget's shape, for the depth mask. Fragments without opacity don't count.
    virtual void DrawRect(const QRectF& rect);
    /// The selection and highlight passes.
    virtual void DrawHighlight(const CLitDC& dc, const QRectF& rect, const CLitColor& color);
    /// Along GetOutline, if the border is shown.
    void DrawBorder(const QRectF& rect, float opacity) const;
    /// @}

private:
    void DrawLeader(const CLitViewport& viewport, float opacity) const;

    CLit2dWidgetPanel* m_pPanel = nullptr;
};
