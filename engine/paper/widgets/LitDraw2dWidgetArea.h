#pragma once

#include "engine/paper/widgets/LitDraw2dWidgetPaperSpace.h"

/// "ActorArea.Shape"
enum LitAreaShape : std::int32_t { LIT_AREA_RECTANGLE = 0, LIT_AREA_CIRCLE = 1 };

/// The dashed frame of an image area, with the view darkened around it. Only on the screen: images
/// and vector output don't show it.
class CLitDraw2dWidgetArea : public CLitDraw2dWidgetPaperSpace {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDraw2dWidgetArea); }
    CLitDraw2dWidgetArea* Clone() const override;

    void Draw(const CLitDC& dc, const CLitColor& color) override;

    /// In device pixels
    /// @{
    /// The square of a circle, in the middle of the rectangle.
    static QRectF GetCenteredSquare(const QRectF& rect);
    QRectF GetFitButton(const CLitViewport& viewport) const;
    /// The large one shows the button's prompt, the small one closes the area.
    QRectF GetCloseButton(const CLitViewport& viewport, bool large) const;
    /// @}

    LitAreaShape m_nShape = LIT_AREA_RECTANGLE;

private:
    /// The button's place is given from the top right corner, in pixels of an ordinary screen.
    QRectF PlaceButton(const CLitViewport& viewport, const QRectF& button) const;
    void DrawRectangleFrame(const CLitDC& dc, const QRectF& rect) const;
    void DrawCircleFrame(const CLitDC& dc, const QRectF& rect) const;
    void DrawButtons(const CLitViewport& viewport) const;
    /// With a cross in the middle of the rectangle.
    static void DrawDashedOutline(const QRectF& rect, const QPolygonF& outline,
                                  const CLitColor& color, float width);
};
