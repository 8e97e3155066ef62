/*
 * Puts a vector drawing into a sheet widget and keeps the width of its lines in proportion to the
 * widget. A path set as a property goes through OnFilePathChanged, which resolves it and passes
 * the local file to LoadImage; InitNew calls LoadImage directly. The line scale is the ratio of
 * the widget's height to the drawing's, so it is worked out after the height is settled. Loading
 * and dragging set it at once through FitLineScale, while the size setters use ChangeLineScale,
 * which acts only during an edit.
 */
#include "engine/paper/vectorimage/LitVectorImage.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/paper/vectorimage/LitVectorImageRows.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitQueryManager.h"
#include "platform/Xml.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <cassert>
#include <cmath>

namespace {

const LitWidgetRegistrar<CLitVectorImage, CLitDrawVectorImage> s_vectorImages{"CLitVectorImage"};

constexpr std::int32_t VECTOR_WIDGET_NAME = 10687, VECTOR_WIDGET_LABEL_KEEP_ASPECT = 11298;

void AddVectorAspectLock(LitPropertyTable<CLitVectorImage>& table) {
    table
        .Add(
            MakePropertyPrototype<CLitProp<bool>>(
                u"VectorImage.KeepAspectRatio",
                {VECTOR_WIDGET_LABEL_KEEP_ASPECT, LIT_GROUP_PLACEMENT, 22, LIT_PROP_ANIMATABLE}),
            [](CLitVectorImage& image) {
                return image.GetDrawable() && image.GetDrawable()->m_bKeepAspectRatio;
            },
            &CLitVectorImage::OnKeepAspectRatioChanged)
        .When([](CLitVectorImage& image) {
            // Circles switch the lock on themselves in OnShapeChanged, so the choice is offered
            // for rectangles only. GetImage is null without a drawable, which is why the second
            // test can dereference it.
            return image.GetImage() && image.GetDrawable()->m_nShape == LIT_VECTOR_RECTANGLE;
        });
}

} // namespace

LitRef<CLitVectorImage> CLitVectorImage::CreateAt(CLitViewport& viewport, const QRectF& rect,
                                                  const QString& path) {
    const auto widget = LitMake<CLitVectorImage>(viewport.GetVornic());
    widget->InitNew(viewport, rect, path);
    // Comes after InitNew, so that the size, line scale and style set there are part of what is
    // captured.
    widget->CaptureNeutralSet();
    return widget;
}

void CLitVectorImage::InitNew(const CLitViewport& viewport, const QRectF& rect,
                              const QString& path) {
    // The document is dereferenced below without a further check.
    assert(m_pVornic);
    NameNewImage(*this, VECTOR_WIDGET_NAME);
    const auto drawable = sglMake<CLitDrawVectorImage>();
    drawable->m_bShadow = true;
    drawable->m_shadow = *CLitShadowProperties::GetPreset(0);
    // LoadImage and FitLineScale do nothing while GetDrawable is null, so the drawable has to be
    // in place before either is called.
    SetGeode(MakeAnnotationGeode(drawable.get()).get());
    if (CLitSceneManager* const scene = m_pVornic->GetSceneManager();
        scene && !scene->GetSceneBounds().isEmpty())
        SetTarget(nullptr, scene->GetSceneBounds().GetCenter());
    // Loaded before the size is worked out, which needs the drawing's proportions. Without a path
    // the default box of 100 by 100 applies and the widget becomes a square.
    if (!path.isEmpty()) LoadImage(path);

    // The shorter side gives the square, and copysign keeps the direction in which the rectangle
    // extends. For a rectangle at (50, 400) of 300 by -200 and a drawing of 100 by 50, the side is
    // 200, the fitted size 200 by 100 and its centre (150, 300).
    const double side = std::min(std::abs(rect.width()), std::abs(rect.height()));
    QRectF fitted(QPointF(), GetImageSize().scaled(side, side, Qt::KeepAspectRatio));
    fitted.moveCenter(
        rect.topLeft() +
        QPointF(std::copysign(side, rect.width()), std::copysign(side, rect.height())) / 2);
    SetPixelRect(fitted, &viewport);
    // LoadImage fitted the lines to the size from before SetPixelRect, so they are fitted again to
    // the final one.
    FitLineScale();
    if (CLitQueryManager* const queries = m_pVornic->GetManager<CLitQueryManager>())
        queries->ApplyCurrentStyle(this, true);
}

CLitDrawVectorImage* CLitVectorImage::GetDrawable() const {
    return dynamic_cast<CLitDrawVectorImage*>(GetDrawable2d());
}

// The drawing

void CLitVectorImage::LoadImage(const QString& path) {
    CLitDrawVectorImage* const drawable = GetDrawable();
    // A file that can't be shown leaves the height and the line scale as they were.
    if (!drawable || !drawable->Load(m_pVornic, path)) return;
    // The width stays and the height follows the new drawing. This has to precede FitLineScale,
    // which divides by way of that height.
    if (drawable->m_bKeepAspectRatio) FitHeightToImage(drawable->m_fWidth);
    FitLineScale();
}

// A drawing 50 units high in a widget of height 100 gets 2. The width plays no part, even when the
// drawing is stretched unevenly.
float CLitVectorImage::GetFittingLineScale() const {
    return std::abs(GetHeight()) / float(GetImageSize().height());
}

void CLitVectorImage::FitLineScale() {
    if (GetImage()) OnLineScaleChanged(GetFittingLineScale());
}

// During an edit the scale is changed as a property, along with the size. Otherwise it stays, so
// that merely applying a stored width or height doesn't replace a line scale that was chosen
// separately.
void CLitVectorImage::ChangeLineScale() {
    if (GetImage() && IsBeingEdited())
        ChangeLength(u"VectorImage.Scale.Line", GetFittingLineScale());
}

QString CLitVectorImage::GetFilePath() const {
    return GetDrawable() ? GetDrawable()->GetFilePath() : QString();
}

CLitVectorGroup* CLitVectorImage::GetImage() const {
    return GetDrawable() ? GetDrawable()->GetGroup() : nullptr;
}

// Without a drawable a temporary supplies the default box; its size is copied out before the
// temporary ends.
QSizeF CLitVectorImage::GetImageSize() const {
    return (GetDrawable() ? GetDrawable()->GetImageBox() : CLitDrawVectorImageBase().GetImageBox())
        .size();
}

// A box of 200 by 100 has the aspect 0.5, so a width of 80 gives 40. Without a drawable the image
// counts as square.
float CLitVectorImage::GetImageHeightForWidth(float width) const {
    return GetDrawable() ? width * GetDrawable()->GetImageAspect() : width;
}

std::int32_t CLitVectorImage::GetImagePathPropertyId() const {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"VectorImage.Filepath");
    return s_nId;
}

void CLitVectorImage::RefreshDrawables(bool keepTextures) {
    CLit2dWidgetPanelPaperSpace::RefreshDrawables(keepTextures);
    // Once the drawing is released GetImage is null, so fitting the line scale has no effect until
    // a file is loaded again.
    if (!keepTextures && GetDrawable()) GetDrawable()->SetGroup(nullptr);
}

// Properties

void CLitVectorImage::OnFilePathChanged(const QString& path) {
    CLitDrawVectorImage* const drawable = GetDrawable();
    const QString file = CLitDrawVectorImageBase::ResolveFile(*this, path);
    // The resolved file is compared, not the path, so setting a path that leads to what is already
    // on show keeps the zoom and line scale.
    if (!drawable || drawable->Shows(m_pVornic, file)) return;
    // What was set while it was on its way stays.
    const bool isLate = path == GetFilePath();
    // Both values are read before LoadImage, which fits the line scale anew.
    const float lineScale = drawable->m_fLineScale;
    const QSizeF former = drawable->GetDrawingSize();
    LoadImage(file);
    // With the aspect kept, a line scale of 2 for a drawing 100 wide becomes 1 if the file now
    // holds one 200 wide. A different path keeps the newly fitted scale and resets the zoom,
    // unless nothing could be loaded.
    if (isLate)
        LitVectorImageRows<CLitVectorImage>::RestoreLineScale(*this, lineScale, former);
    else if (GetImage())
        drawable->m_fZoom = CLitDrawVectorImageBase::DEFAULT_ZOOM;
}

void CLitVectorImage::OnShapeChanged(LitVectorShape shape) {
    CLitDrawVectorImage* const drawable = GetDrawable();
    if (!drawable) return;
    drawable->m_nShape = shape;
    drawable->InvalidateShapeMask();
    m_nResizeMode = shape == LIT_VECTOR_CIRCUMSCRIBED ? ResizeMode::LIT_CIRCUMSCRIBED
                    : shape == LIT_VECTOR_INSCRIBED   ? ResizeMode::LIT_PROPORTIONAL
                                                      : ResizeMode::LIT_FREE;
    // Going back to a rectangle leaves the lock on; only the resize mode becomes free again.
    if (shape != LIT_VECTOR_RECTANGLE && !drawable->m_bKeepAspectRatio) {
        if (IsBeingEdited())
            ChangeProperty(LitVectorImageRows<CLitVectorImage>::MakeLock(), false);
        else
            drawable->m_bKeepAspectRatio = true;
    }
    UpdateHandles();
}

void CLitVectorImage::OnLineScaleChanged(float scale) {
    if (GetDrawable()) GetDrawable()->m_fLineScale = scale;
}

void CLitVectorImage::OnWidthChanged(float width) {
    CLit2dWidgetPanelPaperSpace::OnWidthChanged(width);
    // Asked for after the base has dealt with the width, because the scale is computed from the
    // height, which may follow.
    ChangeLineScale();
}

void CLitVectorImage::OnHeightChanged(float height) {
    if (!GetDrawable() || GetDrawable()->m_bKeepAspectRatio) return;
    GetDrawable()->m_fHeight = height;
    ChangeLineScale();
}

void CLitVectorImage::OnAnchorDrag(CLitAnchor* anchor) {
    CLit2dWidgetPanelPaperSpace::OnAnchorDrag(anchor);
    // Set directly, without the property change that ChangeLineScale makes.
    if (m_bDraggingHandle) FitLineScale();
}

void CLitVectorImage::AppendVectorModifiers(CLitModifierList& list, bool all,
                                            std::initializer_list<QStringView> keys) {
    // Built on the first call and shared by all images. The result follows the order of the keys,
    // not that of the rows.
    static const auto s_properties = [] {
        using Rows = LitVectorImageRows<CLitVectorImage>;
        Rows::Table table;
        Rows::AddShape(table);
        AddVectorAspectLock(table);
        Rows::AddFile(table).Adjust([](CLitVectorImage& image, CLitProperty& path) {
            path.SetVisible(image.m_bPathEditable);
        });
        Rows::AddScales(table);
        Rows::AddBackground(table);
        return table;
    }();
    for (const QStringView key : keys)
        if (auto modifier = s_properties.Find(*this, CLitPropIDServer::Instance().GetID(key), all))
            list.push_back(std::move(modifier));
}

void CLitVectorImage::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = WriteAnnotationElement(parent, context);
    if (element && GetDrawable()) GetDrawable()->WriteDrawingSize(element);
}

void CLitVectorImage::ReadAttributes(const platform::XmlElement& element) {
    // Multiplies the line scale already read if the drawing's size has changed since saving, so
    // the property values must be in place first.
    LitVectorImageRows<CLitVectorImage>::ReadDrawingSize(*this, element);
}

// The file precedes the zoom and the size, and the line scale comes last. Loading resets the zoom
// and refits the lines, and an edited size refits them too, so the entries further down have the
// final word.
void CLitVectorImage::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    CLit2dWidgetPanelPaperSpace::GetModifiers(list, all);
    AppendVectorModifiers(list, all,
                          {u"VectorImage.Shape", u"VectorImage.KeepAspectRatio",
                           u"VectorImage.Filepath", u"VectorImage.Scale"});
    AppendPanelModifiers(
        list, all,
        {u"Widget.Left", u"Widget.Top", u"Widget.Width", u"Widget.Height", u"Widget.Arrow.Origin"});
    AppendBorderModifiers(list, all);
    AppendVectorModifiers(list, all,
                          {u"VectorImage.BackGround.Enable", u"VectorImage.BackGround.Opacity",
                           u"VectorImage.BackGround.Color", u"VectorImage.Scale.Line"});
}
