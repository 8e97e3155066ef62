/*
 * Draws the BOM table and gives its mask, picking and highlight the shape of the cells instead of
 * the whole widget. GetBlocks is the common base: it joins the table's rows into blocks and maps
 * them into whatever rectangle the caller works in, be it a unit square, mask pixels or the
 * rectangle to draw. Draw and WriteDepthMask have the table rebuilt before the base class uses its
 * image.
 */
#include "engine/bom/table/LitDrawVectorImageBOM.h"

#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportPropSet.h"

#include <algorithm>
#include <cmath>

#include <GL/gl.h>

CLitDrawVectorImageBOM::CLitDrawVectorImageBOM() {
    m_bNaturalSize = true;
    m_bKeepAspectRatio = false;
    m_bBackground = false;
    m_fZoom = 100;
}

CLitVectorImageBOM* CLitDrawVectorImageBOM::GetTable() const {
    return dynamic_cast<CLitVectorImageBOM*>(GetPanel());
}

// A docked table overrides the stored values without changing them, so they apply again once it is
// undocked. The public getters for place and size go through here too.
QRectF CLitDrawVectorImageBOM::GetRect() const {
    const QRectF stored(m_fLeft, m_fTop, m_fWidth, m_fHeight);
    return GetTable() ? GetTable()->GetDockedRect().value_or(stored) : stored;
}

std::vector<QRectF> CLitDrawVectorImageBOM::GetBlocks(const QRectF& rect) const {
    std::vector<QRectF> blocks;
    const QRectF widget = GetRect().normalized();
    if (!GetTable() || widget.isEmpty()) return blocks;
    // A new block begins where the left edge changes, and is extended upwards by one row height
    // for its titles. Rows at 20 to 30 and 30 to 40 with the same left edge give one block from 10
    // to 40.
    for (const auto& [id, row] : GetTable()->GetRows())
        if (blocks.empty() || blocks.back().left() != row.left())
            blocks.push_back(row.adjusted(0, -row.height(), 0, 0));
        else
            blocks.back().setBottom(row.bottom());
    // The last operation is applied first: move to the origin, scale, then move to the target. For
    // a widget at (10, 20) of 200 by 100 and a unit square, (110, 70) becomes (0.5, 0.5).
    const QTransform mapping =
        QTransform::fromTranslate(rect.left(), rect.top())
            .scale(rect.width() / widget.width(), rect.height() / widget.height())
            .translate(-widget.left(), -widget.top());
    for (QRectF& block : blocks)
        block = mapping.mapRect(block);
    return blocks;
}

// What is seen beside the cells can be picked.
bool CLitDrawVectorImageBOM::IsOpaqueAt(const QPointF& point) const {
    return std::ranges::any_of(GetBlocks({0, 0, 1, 1}),
                               [&](const QRectF& block) { return block.contains(point); });
}

LitRef<CLitRasterSurfaceBase> CLitDrawVectorImageBOM::GetShapeMask() const {
    constexpr int LONGER_SIDE = 1024;
    const QSizeF size = GetRect().normalized().size();
    if (size.isEmpty() || !std::isfinite(size.width() + size.height())) return nullptr;
    // A widget of 200 by 100 gives 1024 by 512 pixels. A very flat one could round to a height of
    // 0, so each side is at least 1.
    const QSize pixels =
        size.scaled(LONGER_SIDE, LONGER_SIDE, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    const auto mask = LitMake<CLitRasterSurfaceBase>(pixels.width(), pixels.height(), 8);
    for (const QRectF& block : GetBlocks({{}, QSizeF(pixels)})) {
        const QRect cells = block.toRect();
        mask->FillRect(cells.x(), pixels.height() - 1 - cells.y(), cells.width(), cells.height(),
                       255);
    }
    return mask;
}

void CLitDrawVectorImageBOM::Draw(const CLitDC& dc, const CLitColor& color) {
    if (CLitVectorImageBOM* const table = GetTable()) table->Rebuild();
    // Resizing the widget leaves the rules as they are.
    m_fLineScale = 1;
    CLitDrawVectorImage::Draw(dc, color);
}

// The callouts are set before the table is drawn, and keep clear of what it will show.
void CLitDrawVectorImageBOM::WriteDepthMask(const QTransform& place) {
    if (CLitVectorImageBOM* const table = GetTable()) table->Rebuild();
    CLitDrawVectorImage::WriteDepthMask(place);
}

void CLitDrawVectorImageBOM::DrawRect(const QRectF& rect) {
    for (const QRectF& block : GetBlocks(rect))
        DrawPoints(GL_POLYGON, GetCorners(block));
}

void CLitDrawVectorImageBOM::DrawHighlight(const CLitDC& dc, const QRectF& rect,
                                           const CLitColor& color) {
    const CLitVectorImageBOM* const table = GetTable();
    // The base class handles other passes, and a table without a highlighted row. Otherwise just
    // that row is tinted, half transparent so that its text stays readable.
    if (!table || !table->GetHighlightedRow() || dc.m_nPass != LIT_PASS_HIGHLIGHT)
        return CLitDrawVectorImage::DrawHighlight(dc, rect, color);
    if (!table->IsFrozen()) DrawOutline(dc, rect);
    const CLitViewportPropSet& settings = CLitViewportPropSet::Of(table->GetVornic());
    CLitColor tint =
        table->IsAssemblyRow() ? settings.GetHighLightAssyColor() : settings.GetHighLightColor();
    tint.m_nAlpha = 127;
    ApplyColorGL(tint);
    // The row is in the table's coordinates and has to be mapped to the viewport before it is
    // drawn.
    const QRectF row = GetMapping(dc.GetViewport()).mapRect(table->GetHighlightedRow()->m_rect);
    DrawPoints(GL_POLYGON, GetCorners(row));
}
