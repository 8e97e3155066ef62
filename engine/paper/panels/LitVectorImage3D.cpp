/*
 * Shows an SVG drawing on a panel in the scene, through an actor that holds the properties and a
 * drawable that paints, measures and exports the image. After a change of size, the line scale
 * follows in one of two ways. OnResized clears the drawable's m_bLineScaleSet, so that UpdateSizes
 * derives the scale from the pixels the panel covers; ChangeLineScale, during an edit, multiplies
 * it by the growth in height instead. The setters reach the drawable through GetDrawable and do
 * nothing without one, so the geode has to be set first.
 */
#include "engine/paper/panels/LitVectorImage3D.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/vectorimage/LitVectorImageRows.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitViewport.h"
#include "platform/Xml.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numbers>

#include <GL/gl.h>

namespace {

const LitWidgetRegistrar<CLitVectorImage3D, CLitDrawVectorImage3D> s_vectorPanels{
    "CLitVectorImage3D"};

constexpr std::int32_t VECTOR_PANEL_NAME = 10688;

} // namespace

// The drawable

CLitDrawVectorImage3D* CLitDrawVectorImage3D::Clone() const {
    // CopyFrom isn't overridden here, so the second base and the members this class declares are
    // copied one by one. A new member needs its own line, or clones lose it.
    auto* const copy = new CLitDrawVectorImage3D;
    copy->CopyFrom(*this);
    copy->CLitDrawVectorImageBase::operator=(*this);
    copy->m_bLineScaleSet = m_bLineScaleSet;
    copy->m_border = m_border;
    return copy;
}

// Derives the line scale once and then latches it, so later camera moves leave it alone until
// OnResized clears the flag. An image box 200 high shown on 100 pixels gives 0.5. Without a group,
// a world size or a positive pixel length the flag stays off, and the next call tries again.
void CLitDrawVectorImage3D::UpdateSizes(const CLitViewport* viewport) {
    CLitDrawPanelBase::UpdateSizes(viewport);
    if (m_bLineScaleSet || !GetGroup() || m_worldSize.isEmpty() || !(GetPixelLength(viewport) > 0))
        return;
    m_fLineScale = float(m_pixelSize.height() / GetImageBox().height());
    m_bLineScaleSet = true;
}

LitRef<CLitRasterSurfaceBase> CLitDrawVectorImage3D::CreateMaskSurface() const {
    return CreateShapeMask(GetExtent().size());
}

CLitDrawVectorImageBase::Layout CLitDrawVectorImage3D::GetLayout(float opacity) const {
    return {GetPageRect(), FitInto(GetPageRect()), ScreenToDrawnPixels(1), opacity};
}

// All of it lies in one plane: it is painted in order, and gets its depth afterwards.
void CLitDrawVectorImage3D::DrawBody(float opacity) {
    glDisable(GL_TEXTURE_2D);
    // The layers share one plane, so if they wrote depth, rounding could let one hide parts of
    // another.
    glDepthMask(GL_FALSE);
    DrawImage(GetLayout(opacity), *m_border);
    glDepthMask(GL_TRUE);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    CLitDraw2dWidget::DrawPoints(GL_POLYGON, GetOutline());
}

void CLitDrawVectorImage3D::WriteVector(CLitVectoWriter& writer, const CLitFrame& frame,
                                        const CLitViewport& viewport,
                                        const CLitMatRender& projector, float lineScale) const {
    // Writers can't foreshorten texts.
    const bool facesViewer =
        m_nBillboardMode == LIT_BILLBOARD_XYZ || m_nBillboardMode == LIT_BILLBOARD_SCREEN;
    WriteImage(GetLayout(GetOpacity()), *m_border,
               {.m_writer = writer,
                .m_fWidthFactor = lineScale,
                .m_pProjector = &projector,
                .m_bWithText = facesViewer},
               frame.GetMatrix() * GetPageMatrix(&viewport));
}

// The actor

LitRef<CLitVectorImage3D> CLitVectorImage3D::CreateAt(CLitViewport& viewport, const QRectF& rect,
                                                      const QString& path) {
    // The steps depend on each other: the geode brings the drawable that the setters need, the
    // width must be there before LoadImage, which reuses it, and CompleteNew comes last because it
    // takes the values as those at rest.
    CLitVornic* const core = viewport.GetVornic();
    assert(core);
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    if (!projection) return nullptr;
    const auto panel = LitMake<CLitVectorImage3D>(core);
    NameNewImage(*panel, VECTOR_PANEL_NAME);
    panel->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawVectorImage3D>().get()).get());

    // The scene's center only lends its depth; the position on the screen comes from the
    // rectangle. An empty scene uses the origin.
    const CLitBBox& scene = core->GetSceneManager()->GetSceneBounds();
    const sglVec3f middle =
        projection->Unproject({float(rect.center().x()), float(rect.center().y())},
                              scene.isEmpty() ? sglVec3f{0, 0, 0} : scene.GetCenter());
    // The absolute values allow a rectangle drawn up or to the left, whose sides are negative.
    // With 300 by -200 pixels and 0.01 units per pixel at the middle, the side is 2.
    const auto side = float(std::min(std::abs(rect.width()), std::abs(rect.height()))) *
                      projection->GetPixelLength(middle);
    CLitFrame frame = projection->GetCameraFrame();
    frame.SetOrigin(middle);
    // Only billboards lie around their origin.
    if (path.isEmpty()) frame.SetOrigin(frame.PointToGlobal({-side / 2, -side / 2, 0}));
    panel->SetLocalFrame(frame);
    panel->OnPanelWidthChanged(side);
    if (!path.isEmpty()) {
        panel->LoadImage(path);
        panel->SetBillboardMode(LIT_BILLBOARD_XYZ);
    }
    // Runs again after LoadImage, which used the document's current viewport and came before the
    // billboard mode was set. The line scale is now derived for the viewport the panel was made
    // in.
    panel->OnResized(&viewport);
    panel->CompleteNew();
    return panel;
}

// Null both when there is no drawable and when it is of another type.
CLitDrawVectorImage3D* CLitVectorImage3D::GetDrawable() const {
    return dynamic_cast<CLitDrawVectorImage3D*>(GetDrawPanel());
}

void CLitVectorImage3D::SetGeode(sglNode* node) {
    CLitPanelBase::SetGeode(node);
    const CLitPaperOutputManager* const paper =
        m_pVornic ? m_pVornic->GetPaperOutputManager() : nullptr;
    if (!paper || !GetDrawable()) return;
    float& width = GetDrawable()->m_border->m_pBorderStroke->m_fWidth;
    // The drawable's constructor leaves 0, which stands for a border without a width of its own.
    // Another width, such as one that came with a copy, is kept. A document line width of 3 gives
    // 1.5.
    if (width == 0) width = float(paper->GetLineWidth()) / 2;
}

// A file that can't be loaded leaves the size and the line scale as they were. Otherwise the
// present width is set again, so that a kept aspect gives the height that suits the new drawing,
// and OnResized then derives the line scale from that size.
void CLitVectorImage3D::LoadImage(const QString& path) {
    CLitDrawVectorImage3D* const drawable = GetDrawable();
    if (!drawable || !drawable->Load(m_pVornic, path)) return;
    OnPanelWidthChanged(float(drawable->GetSize().width()));
    OnResized(m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr);
}

QString CLitVectorImage3D::GetFilePath() const {
    return GetDrawable() ? GetDrawable()->GetFilePath() : QString();
}

void CLitVectorImage3D::RefreshDrawables(bool keepTextures) {
    CLitPanelBase::RefreshDrawables(keepTextures);
    // Until GetGroup returns a group again, UpdateSizes derives no line scale and ChangeLineScale
    // does nothing.
    if (!keepTextures && GetDrawable()) GetDrawable()->SetGroup(nullptr);
}

// Tells two cases apart: a new path, and the path already stored whose drawing wasn't shown yet.
// The first resets the zoom once there is a group; the second keeps the zoom and, if one had been
// set, the line scale.
void CLitVectorImage3D::OnFilePathChanged(const QString& path) {
    CLitDrawVectorImage3D* const drawable = GetDrawable();
    const QString file = CLitDrawVectorImageBase::ResolveFile(*this, path);
    if (!drawable || drawable->Shows(m_pVornic, file)) return;
    // What was set while it was on its way stays.
    const bool isLate = path == GetFilePath(), hasLineScale = drawable->m_bLineScaleSet;
    // Has to be read before LoadImage, whose OnResized clears the flag and derives another scale.
    // The former drawing size is kept for the same reason.
    const float lineScale = drawable->m_fLineScale;
    const QSizeF former = drawable->GetDrawingSize();
    LoadImage(file);
    if (!isLate && drawable->GetGroup())
        drawable->m_fZoom = CLitDrawVectorImageBase::DEFAULT_ZOOM;
    else if (isLate && hasLineScale)
        LitVectorImageRows<CLitVectorImage3D>::RestoreLineScale(*this, lineScale, former);
}

void CLitVectorImage3D::OnShapeChanged(LitVectorShape shape) {
    if (!GetDrawable()) return;
    GetDrawable()->m_nShape = shape;
    // The mask was cut to the outline of the former shape.
    GetDrawable()->InvalidateMaskTexture();
    // During an edit the lock is changed as a property, otherwise the flag is set directly. Going
    // back to another shape doesn't release the lock.
    if (shape == LIT_VECTOR_CIRCUMSCRIBED && !m_bKeepAspectRatio) {
        if (m_pVornic && LitIsEditing(*m_pVornic))
            ChangeProperty(LitVectorImageRows<CLitVectorImage3D>::MakeLock(), false);
        else
            m_bKeepAspectRatio = true;
    }
    OnExtentChanged();
}

void CLitVectorImage3D::OnLineScaleChanged(float scale) {
    if (!GetDrawable()) return;
    GetDrawable()->m_fLineScale = scale;
    // From now on UpdateSizes keeps this value instead of deriving one.
    GetDrawable()->m_bLineScaleSet = true;
}

// Expects the height from before the change, while the drawable already has the new one. Outside
// an edit nothing happens, so sizes set then don't alter the line scale.
void CLitVectorImage3D::ChangeLineScale(double formerHeight) {
    const CLitDrawVectorImage3D* const drawable = GetDrawable();
    if (!drawable || !drawable->GetGroup() || !(formerHeight > 0) || !m_pVornic ||
        !LitIsEditing(*m_pVornic))
        return;
    const auto scale = LitMake<CLitPropNumerical<float>>(u"VectorImage.Scale.Line");
    // A panel that grows from a height of 2 to 3 takes a scale of 0.5 to 0.75.
    scale->SetValue(drawable->m_fLineScale * float(drawable->GetSize().height() / formerHeight));
    ChangeProperty(scale, false);
}

// The former height is read first, since the setters below overwrite it. With the lock, the height
// is the width times the image's aspect: a width of 4 and an aspect of 0.5 give 2. A refused width
// leaves the ratio for ChangeLineScale at 1.
void CLitVectorImage3D::OnPanelWidthChanged(float width) {
    const double formerHeight = GetDrawable() ? GetDrawable()->GetSize().height() : 0;
    if (!m_bKeepAspectRatio)
        CLitPanelBase::OnPanelWidthChanged(width);
    else if (GetDrawable() && width > 0 && std::isfinite(width))
        SetSize({width, width * GetDrawable()->GetImageAspect()});
    ChangeLineScale(formerHeight);
}

void CLitVectorImage3D::OnPanelHeightChanged(float height) {
    const double formerHeight = GetDrawable() ? GetDrawable()->GetSize().height() : 0;
    if (!m_bKeepAspectRatio) CLitPanelBase::OnPanelHeightChanged(height);
    ChangeLineScale(formerHeight);
}

// The handle of a circumscribed circle lies on the corner of the square around it.
QSizeF CLitVectorImage3D::GetSizeForHandle(const QPointF& point, bool centered) const {
    const CLitDrawVectorImage3D* const drawable = GetDrawable();
    if (!drawable || drawable->m_nShape != LIT_VECTOR_CIRCUMSCRIBED)
        return CLitPanelBase::GetSizeForHandle(point, centered);
    const QPointF offset = centered ? point : point - drawable->GetPageRect().center();
    // The corner of a square lies half its side times the root of 2 from the middle, so the side,
    // which is the circle's diameter, is that distance times the root of 2. A handle at (3, 3)
    // gives 6; if the extent was 4 wide, the world size grows by 1.5 on both sides and keeps its
    // proportions.
    const double diameter = std::hypot(offset.x(), offset.y()) * std::numbers::sqrt2;
    return drawable->m_worldSize * (diameter / drawable->GetExtent().width());
}

void CLitVectorImage3D::OnResized(const CLitViewport* viewport) {
    if (!GetDrawable()) return;
    GetDrawable()->m_bLineScaleSet = false;
    GetDrawable()->UpdateSizes(viewport);
}

void CLitVectorImage3D::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = WriteAnnotationElement(parent, context);
    // The drawing size is written in addition to the annotation's own data; ReadAttributes takes
    // it back, so both have to change together.
    if (element && GetDrawable()) GetDrawable()->WriteDrawingSize(element);
}

void CLitVectorImage3D::ReadAttributes(const platform::XmlElement& element) {
    LitVectorImageRows<CLitVectorImage3D>::ReadDrawingSize(*this, element);
}

void CLitVectorImage3D::GetModifiers(CLitModifierList& list, bool all) {
    using Rows = LitVectorImageRows<CLitVectorImage3D>;
    using Panel = CLitVectorImage3D;
    // Both tables are built on the first call and shared by all panels, so their entries must get
    // the panel as an argument and can't capture one.
    static const auto s_shape = [] {
        Rows::Table table;
        Rows::AddShape(table);
        return table;
    }();
    static const auto s_drawing = [] {
        Rows::Table table;
        Rows::AddFile(table);
        Rows::AddScales(table);
        Rows::AddBackground(table);
        LitActorRows<Panel>::AddCurveBorder(table, [](Panel& panel) {
            return panel.GetDrawable() ? &*panel.GetDrawable()->m_border : nullptr;
        });
        return table;
    }();
    if (!all && !IsUpdateEnabled()) return;
    s_shape.Append(*this, list, all);
    AppendPanelModifiers(list, all,
                         {u"VectorImage.KeepAspectRatio", u"Actor.Name", u"Actor.ToolTip",
                          u"Actor.Location", u"Actor.Alpha", u"Billboard", u"Panel.Width"});
    // With the lock on, OnPanelHeightChanged drops its value, so the height is listed only when
    // everything is asked for.
    if (all || !m_bKeepAspectRatio) AppendPanelModifiers(list, all, {u"Panel.Height"});
    s_drawing.Append(*this, list, all);
    AppendCommonModifiers(list, all);
}
