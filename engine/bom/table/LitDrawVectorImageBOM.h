#pragma once

#include "engine/paper/vectorimage/LitDrawVectorImage.h"

class CLitVectorImageBOM;

/// The drawable of the BOM table: at its natural size in the middle of the widget, whose rectangle
/// follows from the sheet while it is docked. Shadow and highlight have the shape of the cells.
class CLitDrawVectorImageBOM : public CLitDrawVectorImage {
public:
    CLitDrawVectorImageBOM();

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawVectorImageBOM); }

    float GetLeft() const override { return float(GetRect().left()); }
    float GetTop() const override { return float(GetRect().top()); }
    float GetWidth() const override { return float(GetRect().width()); }
    float GetHeight() const override { return float(GetRect().height()); }

    bool IsOpaqueAt(const QPointF& point) const override;
    /// These bring the table up to date first
    /// @{
    void Draw(const CLitDC& dc, const CLitColor& color) override;
    void WriteDepthMask(const QTransform& place) override;
    /// @}

protected:
    bool HasContent() const override { return GetGroup(); }
    LitRef<CLitRasterSurfaceBase> GetShapeMask() const override;
    void DrawRect(const QRectF& rect) override;
    void DrawHighlight(const CLitDC& dc, const QRectF& rect, const CLitColor& color) override;

private:
    /// Null until the drawable has its widget.
    CLitVectorImageBOM* GetTable() const;
    QRectF GetRect() const;
    /// The blocks of rows with their titles, in a rectangle that stands for the widget's.
    std::vector<QRectF> GetBlocks(const QRectF& rect) const;
};
