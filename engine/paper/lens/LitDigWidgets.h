#pragma once

#include "engine/paper/lens/LitLensView.h"
#include "engine/render/renderer/LitFlatDrawing.h"

#include <QString>

#include <numbers>

class CLitDigger;

/// Flat, blended drawing in the lens's own coordinates (LitLensCircle::ToLocal) while it lives.
class LitLensDrawing {
public:
    explicit LitLensDrawing(const LitLensCircle& circle);

private:
    const LitFlatDrawing m_flat{true};
};

/// A handle of the lens, or one of its buttons. Angles are radians, counter-clockwise from the
/// right; points are device pixels of the viewport.
class CLitDigWidget {
public:
    explicit CLitDigWidget(const CLitDigger& digger) : m_digger(digger) {}
    virtual ~CLitDigWidget() = default;

    /// Within a LitLensDrawing.
    virtual void Draw(bool highlighted) const = 0;
    virtual bool HitTest(const QPointF& point) const = 0;
    /// Over the viewport's picture.
    virtual void ShowTooltip() const {}

protected:
    void PaintTooltip(const QString& text, const QPointF& target) const;

    const CLitDigger& m_digger; // owns the widget
};

/// The rim, by which the lens is moved.
class CLitDigWgtRing : public CLitDigWidget {
public:
    using CLitDigWidget::CLitDigWidget;
    void Draw(bool highlighted) const override;
    bool HitTest(const QPointF& point) const override;
};

/// The tab on the rim by which the lens is resized.
class CLitDigWgtRay : public CLitDigWidget {
public:
    static constexpr double SPAN = std::numbers::pi / 16;

    using CLitDigWidget::CLitDigWidget;
    void Draw(bool highlighted) const override;
    bool HitTest(const QPointF& point) const override;
    void ShowTooltip() const override;
    /// The radius, in the current colour.
    void DrawArrow() const;

    double m_dStartAngle = 5 * std::numbers::pi / 4;
};

/// The arc on the rim whose knob sets the depth.
class CLitDigWgtDepth : public CLitDigWidget {
public:
    static constexpr double DEFAULT_START = 7 * std::numbers::pi / 4;
    static constexpr double DEFAULT_SPAN = 3 * std::numbers::pi / 4;

    using CLitDigWidget::CLitDigWidget;
    void Draw(bool highlighted) const override;
    bool HitTest(const QPointF& point) const override;
    void ShowTooltip() const override;

    /// The arc gives way to the edges of the viewport.
    double GetStartAngle() const;
    double GetKnobAngle() const;
    /// The depth that has the knob at the point; beside the arc, that of the nearer end.
    float GetDepthAt(const QPointF& point) const;

    double m_dSpan = DEFAULT_SPAN;
};
