/*
 * Loads a vector drawing, fits it into a rectangle under a zoom and a shape, and draws or exports
 * it. SetGroup measures the drawing, and FitInto relies on that box to map it into the widget.
 * DrawImage and WriteImage both go from background to drawing to border, around an outline from
 * GetShapeRect and BuildOutline. While no drawing is loaded, the screen shows a crossed
 * placeholder. The drawing's last known size is kept apart, so that it can be stored with the
 * document.
 */
#include "engine/paper/vectorimage/LitDrawVectorImageBase.h"

#include "engine/document/core/LitVornic.h"
#include "engine/paper/widgets/Lit2dWidget.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/vectorize/LitVectorImageManager.h"
#include "engine/vectorize/write/LitVectoWriter.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <optional>

#include <GL/gl.h>

namespace {

constexpr int TEXT_UNSUPPORTED_DRAWING = 10543;
constexpr char DRAWING_SIZE[] = "DrawingSize";

QRectF MakeCenteredRect(const QPointF& center, const QSizeF& size) {
    return {center - QPointF(size.width(), size.height()) / 2, size};
}

/// A drawing of one straight line gets a square around it, so that it has proportions.
QRectF MeasureDrawing(const CLitVectorGroup* group) {
    constexpr QRectF EMPTY_DRAWING(0, 0, 10, 10);
    if (!group) return EMPTY_DRAWING;
    const CLitBBox bound = group->GetBound();
    if (bound.isEmpty()) return EMPTY_DRAWING;
    const QRectF box(ToPoint(bound.min), ToPoint(bound.max));
    const double side = std::max(box.width(), box.height());
    if (side == 0 || !std::isfinite(box.width() + box.height())) return EMPTY_DRAWING;
    return box.isEmpty() ? MakeCenteredRect(box.center(), {side, side}) : box;
}

// QTransform multiplies row vectors, so its rows become the columns here. The z column stays as
// the matrix was constructed.
sglMatrixf MakePlacementMatrix(const QTransform& placement) {
    sglMatrixf matrix;
    matrix.setColumn(0, {float(placement.m11()), float(placement.m12()), 0});
    matrix.setColumn(1, {float(placement.m21()), float(placement.m22()), 0});
    matrix.setColumn(3, {float(placement.dx()), float(placement.dy()), 0});
    return matrix;
}

// Drawing smooths its own edges only when this is false.
bool IsTargetMultisampled() {
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    return samples > 1 && glIsEnabled(GL_MULTISAMPLE);
}

/// While it lives, only what lies within a shape is drawn. One bit of the stencil buffer is enough,
/// and 0 again afterwards.
class WithinShape {
public:
    explicit WithinShape(QPolygonF shape) : m_shape(std::move(shape)) {
        glPushAttrib(GL_STENCIL_BUFFER_BIT);
        glEnable(GL_STENCIL_TEST);
        // Limits writing to the one bit, so the other stencil bits keep their contents.
        glStencilMask(BIT);
        Mark(GL_REPLACE);
        // Mark leaves its own stencil function and operation in force, so the test is set up after
        // it.
        glStencilFunc(GL_EQUAL, BIT, BIT);
        glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    }
    ~WithinShape() {
        // Clears the bit while the mask and the stencil test still apply, hence before the state
        // is popped.
        Mark(GL_ZERO);
        glPopAttrib();
    }
    // A copy would clear the bit and pop the state a second time.
    WithinShape(const WithinShape&) = delete;
    WithinShape& operator=(const WithinShape&) = delete;

private:
    // Draws the shape into the stencil buffer alone, with colour and depth writes off. The same
    // operation serves for all three outcomes, so a failed depth test marks the pixel too. The
    // shape has to be convex, as GL_POLYGON requires.
    void Mark(GLenum operation) const {
        glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        glDepthMask(GL_FALSE);
        glStencilFunc(GL_ALWAYS, BIT, BIT);
        glStencilOp(operation, operation, operation);
        CLitDraw2dWidget::DrawPoints(GL_POLYGON, m_shape);
        glPopAttrib();
    }

    static constexpr GLuint BIT = 0x80;
    const QPolygonF m_shape;
};

} // namespace

// The drawing

QString CLitDrawVectorImageBase::ResolveFile(CLitActor& image, const QString& path) {
    static const std::int32_t s_nPath = CLitPropIDServer::Instance().GetID(u"VectorImage.Filepath");
    const CLitIOManager* const files =
        image.GetVornic() ? image.GetVornic()->GetIOManager() : nullptr;
    // Without a file manager the path comes back unchanged.
    if (!files) return path;
    LitAwaitPicture(*files, path, image, s_nPath);
    return LitFindPicture(*files, path, LIT_MISSING_ERROR);
}

bool CLitDrawVectorImageBase::Load(const CLitVornic* core, const QString& path) {
    // Path and drawing are replaced before the checks, so a failed load remembers the new path and
    // shows the placeholder rather than the previous drawing.
    m_filePath = path;
    m_group = nullptr;
    CLitVectorImageManager* const images = core ? core->GetVectorImageManager() : nullptr;
    // The name of a missing file may be that of another one where the program was started.
    const QFileInfo file(path);
    if (!images || file.isRelative() || !file.isFile()) return false;
    if (!CLitVectorImageManager::IsVectorImageFile(path)) {
        platform::tell(platform::text(TEXT_UNSUPPORTED_DRAWING));
        return false;
    }
    SetGroup(images->LoadImage(path));
    return true;
}

// Tells whether the current drawing still stands for the path. Without an image manager, equal
// paths are enough.
bool CLitDrawVectorImageBase::Shows(const CLitVornic* core, const QString& path) const {
    const CLitVectorImageManager* const images = core ? core->GetVectorImageManager() : nullptr;
    return path == m_filePath && !(images && images->IsOutdated(path, m_group.get()));
}

void CLitDrawVectorImageBase::SetGroup(const LitRef<CLitVectorGroup>& group) {
    m_group = group;
    m_imageBox = MeasureDrawing(group.get());
    // Without a group the image box falls back to the default, but the last real size stays, so
    // WriteDrawingSize can still store it.
    if (group) m_drawingSize = m_imageBox.size();
}

void CLitDrawVectorImageBase::WriteDrawingSize(const platform::XmlElement& element) const {
    if (m_filePath.isEmpty() || m_drawingSize.isEmpty()) return;
    XmlSetAttribute(element, DRAWING_SIZE,
                    QStringLiteral("%1 %2").arg(m_drawingSize.width()).arg(m_drawingSize.height()));
}

QSizeF CLitDrawVectorImageBase::ReadDrawingSize(const platform::XmlElement& element) {
    // Reads what WriteDrawingSize wrote, such as "120 80". A single number serves as both sides;
    // text that isn't a number becomes 0, which makes the size empty and the result invalid.
    const QStringList sides = XmlGetAttribute(element, DRAWING_SIZE).split(u' ');
    const QSizeF size(sides.first().toDouble(), sides.last().toDouble());
    return std::isfinite(size.width() + size.height()) && !size.isEmpty() ? size : QSizeF();
}

// Geometry

QRectF CLitDrawVectorImageBase::GetShapeRect(const QRectF& rect) const {
    if (m_nShape != LIT_VECTOR_CIRCUMSCRIBED) return rect;
    // The diagonal, so that the circle passes through the corners: 60 by 80 gives 100.
    const double diameter = std::hypot(rect.width(), rect.height());
    return MakeCenteredRect(rect.center(), {diameter, diameter});
}

// The steps apply from last to first, and each direction has its own scale. A 200 by 100 drawing
// in a 100 by 50 rectangle at zoom 50 shrinks to 50 by 25, a scale of 0.25 about the centre.
QTransform CLitDrawVectorImageBase::FitInto(const QRectF& rect) const {
    const QSizeF size = rect.size() * (m_fZoom / 100);
    return QTransform::fromTranslate(rect.center().x(), rect.center().y())
        .scale(size.width() / m_imageBox.width(), size.height() / m_imageBox.height())
        .translate(-m_imageBox.center().x(), -m_imageBox.center().y());
}

// Expects a rectangle that went through GetShapeRect. A circumscribed one is square by then, so
// the shorter side is its full diameter; for an inscribed circle in 80 by 60 it gives 60.
QPolygonF CLitDrawVectorImageBase::BuildOutline(const QRectF& shapeRect) const {
    constexpr int CIRCLE_POINTS = 64;
    if (m_nShape == LIT_VECTOR_RECTANGLE) return CLitDraw2dWidget::GetCorners(shapeRect);
    const double diameter = std::min(shapeRect.width(), shapeRect.height());
    return CLitDraw2dWidget::GetEllipse(MakeCenteredRect(shapeRect.center(), {diameter, diameter}),
                                        CIRCLE_POINTS);
}

LitRef<CLitRasterSurfaceBase> CLitDrawVectorImageBase::CreateShapeMask(const QSizeF& size) const {
    constexpr int LONGER_SIDE = 256;
    if (size.isEmpty() || !std::isfinite(size.width() + size.height())) return nullptr;
    // Keeps the proportions: 400 by 100 becomes 256 by 64. A very narrow shape could round to 0,
    // hence the minimum of one pixel.
    const QSize pixels =
        size.scaled(LONGER_SIDE, LONGER_SIDE, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    const int width = pixels.width(), height = pixels.height();
    const auto mask = LitMake<CLitRasterSurfaceBase>(width, height, 8);
    // A rectangle is filled completely, so the disc below changes nothing in it; for circles it is
    // the only filled part.
    std::fill_n(mask->GetPixels(), width * height, m_nShape == LIT_VECTOR_RECTANGLE ? 255 : 0);
    mask->FillDisc(width / 2, height / 2, std::min(width, height) / 2, 255);
    return mask;
}

// Drawing

CLitColor CLitDrawVectorImageBase::GetFillColor(float opacity) const {
    CLitColor color = m_backgroundColor;
    // The background's opacity replaces the colour's own alpha: 200 at an opacity of 0.5 gives
    // 100. The product has to stay within a byte.
    color.m_nAlpha = std::uint8_t(float(m_nBackgroundOpacity) * opacity);
    return color;
}

void CLitDrawVectorImageBase::DrawImage(const Layout& layout,
                                        const CLitDrawLineStyle& border) const {
    const bool smooth = !IsTargetMultisampled();
    const QPolygonF outline = BuildOutline(GetShapeRect(layout.m_rect));
    if (m_bBackground) DrawBackground(outline, layout.m_fOpacity, smooth);
    {
        // The other shapes hold the whole drawing.
        std::optional<WithinShape> cut;
        // The cut ends with this block, before the border is drawn. The border runs along the
        // outline, and its outer half would be lost otherwise.
        if (m_nShape == LIT_VECTOR_INSCRIBED) cut.emplace(outline);
        m_group ? DrawGroup(layout, smooth) : DrawPlaceholder(layout);
    }
    CLitDraw2dWidget::DrawBorder(border, outline, layout.m_fOpacity);
}

void CLitDrawVectorImageBase::DrawBackground(const QPolygonF& outline, float opacity,
                                             bool smooth) const {
    ApplyColorGL(GetFillColor(opacity));
    CLitDraw2dWidget::DrawPoints(GL_POLYGON, outline);
    // Filled polygons get no smoothing here, so a smoothed line one screen pixel wide in the same
    // colour softens the edge.
    if (!smooth) return;
    CLitRenderer::SmoothLines();
    glDisable(GL_LINE_STIPPLE);
    glLineWidth(ScreenToDrawnPixels(1));
    CLitDraw2dWidget::DrawPoints(GL_LINE_LOOP, outline);
}

void CLitDrawVectorImageBase::DrawGroup(const Layout& layout, bool smooth) const {
    glPushMatrix();
    glMultMatrixf(MakePlacementMatrix(layout.m_placement).data());
    // The matrix doesn't affect GL line widths, so the zoom is multiplied in: a unit of 4 at line
    // scale 1 and zoom 50 gives 2.
    m_group->Draw(layout.m_fLineUnit * m_fLineScale * m_fZoom / 100, layout.m_fOpacity, smooth);
    glPopMatrix();
}

void CLitDrawVectorImageBase::DrawPlaceholder(const Layout& layout) const {
    const QRectF rect = FitInto(layout.m_rect).mapRect(m_imageBox);
    CLitRenderer::SmoothLines();
    glDisable(GL_LINE_STIPPLE);
    glLineWidth(ScreenToDrawnPixels(1));
    glColor4f(0, 0, 0, layout.m_fOpacity);
    CLitDraw2dWidget::DrawPoints(
        GL_LINES, {{rect.topLeft(), rect.bottomRight(), rect.topRight(), rect.bottomLeft()}});
    // The border of this shape is a circle, so the drawing's rectangle is outlined separately.
    if (m_nShape == LIT_VECTOR_CIRCUMSCRIBED)
        CLitDraw2dWidget::DrawPoints(GL_LINE_LOOP, CLitDraw2dWidget::GetCorners(rect));
}

// Output

void CLitDrawVectorImageBase::WriteImage(const Layout& layout, const CLitDrawLineStyle& border,
                                         const LitVectorExport& output,
                                         const sglMatrixf& matrix) const {
    std::vector<sglVec3f> outline;
    for (const QPointF& corner : BuildOutline(GetShapeRect(layout.m_rect))) {
        // Corners go through the matrix first and then, if there is one, through the projector, so
        // background and border share the same points.
        const sglVec3f point = CLitFrame::TransformPoint(matrix, ToVector(corner));
        outline.push_back(output.m_pProjector ? output.m_pProjector->GetProjected(point, true)
                                              : point);
    }
    // The override colour is for the border alone: the drawing keeps its own colours.
    CLitVectoWriter& writer = output.m_writer;
    const std::optional<CLitColor> overrideColor = writer.GetOverrideColor();
    writer.SetOverrideColor({});

    if (m_bBackground) writer.WritePolygon(outline, {.m_fill = GetFillColor(layout.m_fOpacity)});
    if (m_group) {
        // Fades a copy, so the caller's settings stay as they were.
        LitVectorExport faded = output;
        faded.m_fAlpha = layout.m_fOpacity;
        // The placement applies first, then the caller's matrix. The layout's line unit isn't used
        // for output, where the border takes its width factor from the export settings.
        m_group->Export(faded, {.m_matrix = matrix * MakePlacementMatrix(layout.m_placement),
                                .m_fLineScale = m_fLineScale * m_fZoom / 100});
    }
    if (border.m_bBorder) {
        const CLitDrawLineStippleStyle& stroke = *border.m_pBorderStroke;
        CLitColor color = stroke.m_color;
        color.m_nAlpha = std::uint8_t(float(color.m_nAlpha) * layout.m_fOpacity);
        // An override colour replaces the border's colour together with its faded alpha.
        const CLitVectoLineStyle line{overrideColor.value_or(color),
                                      stroke.m_fWidth * output.m_fWidthFactor,
                                      ClassifyStipplePattern(GetStipplePattern(stroke.m_nPattern))};
        writer.WritePolygon(outline, {.m_stroke = line});
    }
    // Gives the writer back its colour for whatever is written next.
    writer.SetOverrideColor(overrideColor);
}
