/*
 * Shows a raster image as a panel in the scene, from its creation at a screen point to drawing,
 * vector output and properties. The drawable asks its panel for the texture whenever it needs the
 * picture, so a changed picture is noticed by UpdateSizes at the next draw. The fill mode decides
 * whether the height is free or follows from the width and the picture's proportions. The actor
 * remembers the last height that was set, so that it can come back once the picture no longer
 * determines it.
 */
#include "engine/paper/panels/LitPanel.h"

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/vectorize/write/LitVectoWriter.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/texture/sglTexEnv.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include <GL/gl.h>

namespace {

const LitWidgetRegistrar<CLitPanel, CLitDrawPanel> s_imagePanels{"CLitPanel"};

enum ImagePanelText : std::int32_t {
    IMAGE_PANEL_NAME = 11193,
    IMAGE_PANEL_FILL_MODE = 72950,
    IMAGE_PANEL_NO_DEFORMATION = 72951,
    IMAGE_PANEL_STRETCH = 72952,
    IMAGE_PANEL_REPEAT = 72953
};

// Built at the first call and then shared. The order of the three choices has to match
// LitPanelFillMode, because the chosen index is cast to it.
const LitPropertyTable<CLitPanel>& GetImagePanelProperties() {
    static const auto properties = [] {
        LitPropertyTable<CLitPanel> table;
        table.Add(
            MakeChoicePrototype(
                u"Texture.Image.Fill.Mode", {IMAGE_PANEL_FILL_MODE, 1, 12},
                {IMAGE_PANEL_NO_DEFORMATION, IMAGE_PANEL_STRETCH, IMAGE_PANEL_REPEAT}),
            [](CLitPanel& panel) {
                return panel.GetDrawable() ? panel.GetDrawable()->m_nFillMode : LIT_FILL_STRETCH;
            },
            [](CLitPanel& panel, std::uint32_t mode) {
                if (mode <= LIT_FILL_REPEAT) panel.OnFillModeChanged(LitPanelFillMode(mode));
            });
        table.AddMaker(u"Texture.Map.Path", &CLitPanel::MakeTextureMapPathModifier);
        // The rows from here on are offered when the panel has a texture; the path stays outside,
        // so that a panel without a picture can still be given one.
        const std::size_t details = table.GetSize();
        table.AddMaker(u"Texture.Transparency", &CLitPanel::MakeTextureTransparencyModifier);
        table.AddMaker(u"Texture.UV.Scale", &CLitPanel::MakeTextureUVScaleModifier);
        table.AddMaker(u"Texture.UV.Ratio", &CLitPanel::MakeTextureUVRatioModifier);
        table.Since(details).When([](CLitPanel& panel) { return panel.GetTexture(0) != nullptr; });
        return table;
    }();
    return properties;
}

} // namespace

// The drawable

CLitDrawPanel::CLitDrawPanel() = default;
// Defined here because m_masked needs the complete sglDataPtr, which the header merely declares.
CLitDrawPanel::~CLitDrawPanel() = default;

CLitDrawPanel* CLitDrawPanel::Clone() const {
    auto* const copy = new CLitDrawPanel;
    copy->CopyFrom(*this);
    // CopyFrom is the base class's and doesn't know the fill mode.
    copy->m_nFillMode = m_nFillMode;
    return copy;
}

CLitImage* CLitDrawPanel::GetImage() const {
    const CLitTexture* const texture = GetPanel() ? GetPanel()->GetShownTexture() : nullptr;
    return texture && texture->GetImage()->HasPixels() ? texture->GetImage() : nullptr;
}

float CLitDrawPanel::GetContentAspect() const {
    const CLitImage* const image = GetImage();
    return image ? float(image->GetHeight()) / float(image->GetWidth()) : 0;
}

bool CLitDrawPanel::DeterminesHeight() const {
    return m_nFillMode == LIT_FILL_NO_DEFORMATION && GetContentAspect() > 0;
}

void CLitDrawPanel::UpdateSizes(const CLitViewport* viewport) {
    const CLitImage* const image = GetImage();
    // Pixels are compared by identity. m_masked holds a reference to the former ones, so new
    // pixels can't turn up at the same address and pass for them.
    if (const auto pixels = image ? image->GetPixels() : nullptr; pixels != m_masked) {
        m_masked = pixels;
        InvalidateMaskTexture();
    }
    // A width of 4 and a picture of 200 by 100 give a height of 2. This comes before the base
    // class derives the size in pixels, which would otherwise rest on the former height.
    const double height = m_worldSize.width() * GetContentAspect();
    if (DeterminesHeight() && height != m_worldSize.height()) {
        m_worldSize.setHeight(height);
        GetPanel()->OnExtentChanged();
    }
    CLitDrawPanelBase::UpdateSizes(viewport);
}

LitRef<CLitRasterSurfaceBase> CLitDrawPanel::CreateMaskSurface() const {
    const auto mask = LitMake<CLitRasterSurfaceBase>();
    // Null makes the highlight cover the whole extent. Repeat mode needs that, since the shape of
    // one picture wouldn't match its repetitions.
    return m_nFillMode != LIT_FILL_REPEAT && mask->FromImage(GetImage(), true) ? mask : nullptr;
}

void CLitDrawPanel::DrawBody(float opacity) {
    constexpr double REPETITIONS = 10;
    const double extent = m_nFillMode == LIT_FILL_REPEAT ? REPETITIONS : 1;
    glColor4f(1, 1, 1, opacity);
    glBegin(GL_QUADS);
    for (const QPointF& corner : CLitDraw2dWidget::GetCorners({0, 0, 1, 1})) {
        // Page y grows downwards and the texture's t upwards. In repeat mode the coordinates run
        // to 10 along both sides, whatever the size of the panel.
        glTexCoord2d(corner.x() * extent, (1 - corner.y()) * extent);
        glVertex2d(corner.x() * m_worldSize.width(), corner.y() * m_worldSize.height());
    }
    glEnd();
}

void CLitDrawPanel::WriteVector(CLitVectoWriter& writer, const CLitFrame& frame,
                                const CLitViewport& viewport, const CLitMatRender& projector,
                                float) const {
    if (!GetImage()) return;
    const sglMatrixf page = frame.GetMatrix() * GetPageMatrix(&viewport);
    const auto project = [&](const QPointF& corner) {
        return projector.GetProjected(CLitFrame::TransformPoint(page, ToVector(corner)), true);
    };
    const QRectF rect = GetPageRect();
    writer.WriteImage(GetImage(), {project(rect.bottomLeft()), project(rect.bottomRight()),
                                   project(rect.topRight()), project(rect.topLeft())});
}

// The actor

LitRef<CLitPanel> CLitPanel::CreateImagePanelAt(CLitViewport& viewport, const QPoint& point,
                                                const QString& path, Placement placement) {
    CLitVornic* const core = viewport.GetVornic();
    assert(core);
    const auto panel = LitMake<CLitPanel>(core);
    NameNewImage(*panel, IMAGE_PANEL_NAME);
    // The size and the billboard mode live in the drawable, so it has to be there before they are
    // set.
    panel->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawPanel>().get()).get());
    if (!path.isEmpty()) panel->SetTexture(core->GetTextureManager()->GetTexture(path).get());

    const CLitImage* const image =
        panel->GetShownTexture() ? panel->GetShownTexture()->GetImage() : nullptr;
    QSizeF size = image ? QSizeF(image->GetWidth(), image->GetHeight()) : QSizeF(100, 100);
    sglVec3f origin =
        core->GetSelectionManager()->UnprojectScreenPoint(point).value_or(sglVec3f{0, 0, 0});
    CLitFrame frame = viewport.GetCamera()->GetFrame();
    const CLitBBox scene = core->GetSceneManager()->GetSceneBounds();
    if (placement == Placement::LIT_AT_POINT) {
        frame.SetFromOriginAndZAxis(origin, {0, -1, 0});
        panel->SetBillboardMode(LIT_BILLBOARD_XYZ);
    } else if (!scene.isEmpty()) {
        const sglVec3f extent = scene.GetSize();
        // In a scene whose largest side is 30, a picture of 200 by 100 is scaled by 30 / 3 / 200 =
        // 0.05 to 10 by 5. In an empty scene it keeps one unit for each pixel, and the origin
        // stays under the point.
        size *= std::max({extent.x, extent.y, extent.z}) / 3 / size.width();
        if (placement == Placement::LIT_FITTED) origin = scene.GetCenter();
    }
    frame.SetOrigin(origin);
    panel->SetLocalFrame(frame);
    panel->SetSize(size);
    // Comes last, because it applies the current style and then captures the panel as it stands.
    panel->CompleteNew();
    return panel;
}

void CLitPanel::SetTexture(CLitTexture* texture) {
    if (texture) {
        const auto environment = sglMake<sglTexEnv>();
        // Modulation multiplies the picture by the colour that DrawBody sets, which is how the
        // panel's opacity reaches it.
        environment->setMode(GL_MODULATE);
        texture->SetTexEnv(environment);
    }
    CLitPanelBase::SetTexture(texture);
}

// Another picture has proportions of its own.
void CLitPanel::SetTextureMapPath(CLitPropPath* property) {
    CLitPanelBase::SetTextureMapPath(property);
    KeepProportions(true);
}

void CLitPanel::OnPanelHeightChanged(float height) {
    CLitPanelBase::OnPanelHeightChanged(height);
    // Kept even if the picture has already overruled it in the base class's call;
    // OnFillModeChanged may need it later.
    if (height > 0 && std::isfinite(height)) m_fHeight = height;
}

void CLitPanel::OnFillModeChanged(LitPanelFillMode mode) {
    CLitDrawPanel* const drawable = GetDrawable();
    if (!drawable) return;
    QSizeF size = drawable->GetSize();
    // A time or a view may have set the height before the mode that lets it count.
    const bool wasDetermined = drawable->DeterminesHeight();
    drawable->m_nFillMode = mode;
    const bool isEdited = m_pVornic && LitIsEditing(*m_pVornic);
    // Say a height of 3 was set and the picture gives 2. Outside an edit, leaving the mode brings
    // back 3; during one, 2 stays and is recorded below.
    if (wasDetermined && m_fHeight > 0 && m_pVornic && !isEdited) size.setHeight(m_fHeight);
    // Needed even if the size is the same: it lets the new mode determine the height and drops the
    // mask, which depends on the mode.
    SetSize(size);
    if (!wasDetermined || drawable->DeterminesHeight() || !isEdited) return;
    // From now on the height that the picture has given counts as one that was set.
    const auto height = LitMake<CLitPropNumerical<float>>(u"Panel.Height");
    height->SetValue(float(size.height()));
    ChangeProperty(height, false);
}

void CLitPanel::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    AppendPanelModifiers(list, all,
                         {u"VectorImage.KeepAspectRatio", u"Actor.Name", u"Actor.ToolTip",
                          u"Actor.Location", u"Actor.Alpha", u"Billboard", u"Panel.Width"});
    // Gathered apart, so that the height can be marked read-only while the picture determines it,
    // and still stands right after the width in the list.
    CLitModifierList height;
    AppendPanelModifiers(height, all, {u"Panel.Height"});
    const CLitDrawPanel* const drawable = GetDrawable();
    for (const LitRef<CLitIModifier>& modifier : height) {
        if (!all && drawable && drawable->DeterminesHeight())
            modifier->GetProperty()->SetMarks(LIT_PROP_READ_ONLY);
        list.push_back(modifier);
    }
    AppendPanelModifiers(list, all, {u"Panel.CenterFrame"});
    GetImagePanelProperties().Append(*this, list, all);
    AppendCommonModifiers(list, all);
}

void CLitPanel::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    WriteElement(parent, context);
}
